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

let context: CanvasRenderingContext2D | undefined;
let contextFont = '';
const widths = new Map<string, number>();

export const cssFont = ({ style = 'normal', weight = 'normal', family }: TextFont, size: number): string =>
  `${style} ${weight} ${size}px ${family}`;

/** How wide a line of text is drawn, without laying out the page. Ask after `loadFonts`. */
export function textWidth(text: string, font: TextFont, size: number): number {
  const css = cssFont(font, measuredSize);
  const key = `${css}\n${text}`;
  let width = widths.get(key);
  if (width === undefined) {
    context ??= makeContext();
    if (contextFont !== css) context.font = contextFont = css;
    width = context.measureText(text).width;
    if (widths.size >= mostWidths) widths.clear();
    widths.set(key, width);
  }
  return (width * size) / measuredSize;
}

function makeContext(): CanvasRenderingContext2D {
  const made = document.createElement('canvas').getContext('2d');
  if (!made) throw new Error('HV: this browser can not measure texts');
  made.textRendering = 'geometricPrecision';
  // What was measured with a font that stood in for this one is wrong from now on.
  document.fonts.addEventListener('loadingdone', () => widths.clear());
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
  widths.clear();
}
