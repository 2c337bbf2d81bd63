export interface TextFont {
  /** As in CSS, with what stands in for it: "'Open Sans', Arial, sans-serif". */
  family: string;
  weight?: string | number;
  style?: string;
}

/** Widths grow evenly with the size, so that one measurement serves all of them. */
const measuredSize = 100;
/** Names and words come back again and again; whole documents would fill the memory. */
const mostWidths = 50_000;
/** What is longer fills any screen: its beginning tells about how wide it is. */
const mostLetters = 5000;

let context: CanvasRenderingContext2D | undefined;
let contextFont = '';
const widths = new Map<string, number>();
/** By font and code: how wide each letter is on its own. */
const letterWidths = new Map<string, (number | undefined)[]>();
/** The end of the Latin letters that stand alone. */
const lastLetter = 0x17f;
/** Some neighbours stand further apart than each on its own: whole words become this much wider at most, in any packaged font. */
const kerning = 1.04;

export const cssFont = ({ style = 'normal', weight = 'normal', family }: TextFont, size: number): string =>
  `${style} ${weight} ${size}px ${family}`;

/** How wide a line of text is drawn, without laying out the page. Ask after `loadFonts`. */
export function textWidth(text: string, font: TextFont, size: number): number {
  if (text.length > mostLetters) return (textWidth(text.slice(0, mostLetters), font, size) * text.length) / mostLetters;
  const css = cssFont(font, measuredSize);
  const key = `${css}\n${text}`;
  let width = widths.get(key);
  if (width === undefined) {
    width = measured(text, css);
    if (widths.size >= mostWidths) widths.clear();
    widths.set(key, width);
  }
  return (width * size) / measuredSize;
}

/** Whether the text is surely no wider. It is told from its letters, which takes a fraction of the time; a no may be wrong. */
export function surelyFits(text: string, font: TextFont, size: number, width: number): boolean {
  const css = cssFont(font, measuredSize);
  let letters = letterWidths.get(css);
  if (!letters) letterWidths.set(css, (letters = []));
  let room = (width * measuredSize) / size / kerning;
  for (let index = 0; index < text.length && room >= 0; index++) {
    const code = text.charCodeAt(index);
    if (code > lastLetter) return false;
    room -= letters[code] ??= measured(String.fromCharCode(code), css);
  }
  return room >= 0;
}

function measured(text: string, css: string): number {
  context ??= makeContext();
  if (contextFont !== css) context.font = contextFont = css;
  return context.measureText(text).width;
}

function forget(): void {
  widths.clear();
  letterWidths.clear();
}

function makeContext(): CanvasRenderingContext2D {
  const made = document.createElement('canvas').getContext('2d');
  if (!made) throw new Error('HV: this browser can not measure texts');
  made.textRendering = 'geometricPrecision';
  // What was measured with a font that stood in for this one is wrong from now on.
  document.fonts.addEventListener('loadingdone', forget);
  return made;
}

/**
 * Waits for the packaged fonts, since a text measured earlier has the widths of another font. A font comes in pieces by alphabet:
 * the texts tell which ones are needed. A font that is missing is no failure: another one stands in.
 */
export async function loadFonts(fonts: readonly TextFont[], texts: readonly string[] = []): Promise<void> {
  const letters = [...new Set(['Aa', ...texts].join(''))].join('');
  const loading = fonts.map((font) => document.fonts.load(cssFont(font, measuredSize), letters));
  await Promise.allSettled(loading);
  forget();
}
