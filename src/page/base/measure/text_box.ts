import { type TextFont, textWidth } from './text_width';

export interface TextBoxOptions {
  font: TextFont;
  width: number;
  height: number;
  /** The largest size at which everything fits is taken. */
  minSize: number;
  maxSize: number;
  maxLines?: number;
  /** In sizes of the font. */
  lineHeight?: number;
  /** What the last line becomes when text is missing after it; an ellipsis when not given. It is shortened until this fits. */
  cutOff?: (lastLine: string) => string;
}

export interface TextBox {
  readonly size: number;
  readonly lines: readonly string[];
  /** The room that the lines take. */
  readonly width: number;
  readonly height: number;
  readonly isCut: boolean;
}

/** More than any of the boxes holds. A name may come in that is as long as a book. */
const mostLetters = 3000;

const withEllipsis = (line: string): string => `${line.replace(/(?<![\s.,;:])[\s.,;:]+$/, '')}…`;

/** Lays a text out in lines inside a box, for circles, branches and whatever else places its lines itself. */
export function layoutTextBox(text: string, options: TextBoxOptions): TextBox {
  const { font, width, height, minSize, maxSize, maxLines = Infinity, lineHeight = 1.2 } = options;
  const paragraphs = text
    .slice(0, mostLetters)
    .split(/\r\n?|\n/)
    .map((paragraph) => splitWords(paragraph, font))
    .filter((words) => words.length > 0);
  const roomAt = (size: number): number => Math.max(1, Math.min(maxLines, Math.floor(height / (size * lineHeight))));
  const fits = (size: number): boolean => {
    const lines = wrap(paragraphs, font, size, width);
    return lines.length <= roomAt(size) && lines.every((line) => !line.isBroken);
  };

  // Halving finds it in few steps: what fits in one size fits in all smaller ones.
  let size = minSize;
  if (fits(maxSize)) size = maxSize;
  else {
    for (let low = Math.ceil(minSize), high = Math.floor(maxSize); low <= high;) {
      const middle = (low + high) >> 1;
      if (fits(middle)) {
        size = middle;
        low = middle + 1;
      } else high = middle - 1;
    }
  }

  const all = wrap(paragraphs, font, size, width);
  const shown = all.slice(0, roomAt(size));
  const last = shown.at(-1);
  const isCut = last !== undefined && shown.length < all.length;
  if (isCut) {
    const widthOf = (line: string): number => textWidth(line, font, size);
    const text = cutToFit(last.text, options.cutOff ?? withEllipsis, (line) => widthOf(line) <= width);
    shown[shown.length - 1] = { text, width: widthOf(text), isBroken: false };
  }
  return {
    size,
    lines: shown.map((line) => line.text),
    width: Math.max(0, ...shown.map((line) => line.width)),
    height: shown.length * size * lineHeight,
    isCut,
  };
}

interface Word {
  readonly text: string;
  /** In size 1. */
  readonly width: number;
  readonly hasSpace: boolean;
}

/** Scripts without blanks may go on in the next line after each sign; a sign that ends a phrase stays with its own. */
const word =
  /(\s?)([\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}][\p{Po}\p{Pe}ー]*|[^\s\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]+)/gu;

const splitWords = (paragraph: string, font: TextFont): Word[] =>
  Array.from(paragraph.matchAll(word), ([, space = '', text = '']) => ({
    text,
    width: textWidth(text, font, 1),
    hasSpace: space !== '',
  }));

interface Line {
  readonly text: string;
  readonly width: number;
  /** A word wider than the box was torn apart. */
  readonly isBroken: boolean;
}

function wrap(paragraphs: readonly (readonly Word[])[], font: TextFont, size: number, width: number): Line[] {
  const lines: Line[] = [];
  const space = textWidth(' ', font, size);
  for (const words of paragraphs) {
    let text = '';
    let used = 0;
    for (const { text: next, width: unit, hasSpace } of words) {
      const nextWidth = unit * size;
      const gap = text && hasSpace ? space : 0;
      if (text && used + gap + nextWidth <= width) {
        text += (gap ? ' ' : '') + next;
        used += gap + nextWidth;
        continue;
      }
      if (text) lines.push({ text, width: used, isBroken: false });
      const pieces = nextWidth > width ? tear(next, font, size, width) : [next];
      for (const piece of pieces.slice(0, -1)) lines.push({ text: piece, width, isBroken: true });
      text = pieces.at(-1) ?? '';
      used = pieces.length > 1 ? textWidth(text, font, size) : nextWidth;
    }
    if (text) lines.push({ text, width: used, isBroken: false });
  }
  return lines;
}

let segmenter: Intl.Segmenter | undefined;

/** What a reader sees as single characters, joined emoji among them. */
function charactersOf(text: string): string[] {
  segmenter ??= new Intl.Segmenter();
  return Array.from(segmenter.segment(text), ({ segment }) => segment);
}

function tear(long: string, font: TextFont, size: number, width: number): string[] {
  const pieces: string[] = [];
  let piece = '';
  let used = 0;
  for (const character of charactersOf(long)) {
    const characterWidth = textWidth(character, font, size);
    if (piece && used + characterWidth > width) {
      pieces.push(piece);
      piece = '';
      used = 0;
    }
    piece += character;
    used += characterWidth;
  }
  return [...pieces, piece];
}

function cutToFit(line: string, cutOff: (line: string) => string, fits: (line: string) => boolean): string {
  let cut = cutOff(line);
  if (fits(cut)) return cut;
  const characters = charactersOf(line);
  while (characters.length > 1 && !fits(cut)) {
    characters.pop();
    cut = cutOff(characters.join(''));
  }
  return cut;
}
