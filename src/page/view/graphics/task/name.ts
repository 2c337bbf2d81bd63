import { layoutTextBox, type TextBox } from '../../../base/measure/text_box';
import { textWidth } from '../../../base/measure/text_width';
import { taskRadius } from '../board_tree';
import { canvasFont } from '../drawing';
import type { Mark } from './circle_labels';

export const discRadius = taskRadius - 6;
const lineHeight = 1.18;
const [minSize, maxSize] = [10, 14];
/** Of a letter, from the line that it stands on, in sizes of the font. */
const [ascent, descent, middleOfLetters] = [0.76, 0.22, 0.36];
/** Between a letter and a mark. */
const gap = 1.5;
/** Boxes that fit into the disc: the more lines, the narrower. */
const boxes = [
  { maxLines: 2, width: 80, height: 34 },
  { maxLines: 3, width: 74, height: 48 },
  { maxLines: 4, width: 66, height: 58 },
];
/** Of their widths, where marks are in the way. */
const narrower = [1, 0.92, 0.84, 0.76, 0.68];

export interface NameRoom {
  mostLines: number;
  /** Where the middle of so many lines stands. */
  middleOf?: (lines: number) => number;
  marks?: readonly Mark[];
}

/** Its lines are centred on `x`, around the height `y`. */
export interface FittedName extends TextBox {
  x: number;
  y: number;
}

/** What a line of letters stands on. */
export const footOf = ({ y, size, lines }: Omit<FittedName, 'x'>, line: number): number =>
  y + (line - (lines.length - 1) / 2) * size * lineHeight + size * middleOfLetters;

/** A name as large as it fits into a task's disc, clear of the marks on it; cut off only when it does not fit in the smallest size. */
export function fitName(name: string, { mostLines, middleOf = () => 0, marks = [] }: NameRoom): FittedName {
  const options = { font: { family: canvasFont }, minSize, maxSize, lineHeight };
  const letters = name.replaceAll(/\s+/g, '').length + name.length;
  const words = ` ${name.replaceAll(/\s+/g, ' ')} `;
  let best: { name: FittedName; worth: number } | undefined;
  for (const part of narrower) {
    let isAllClear = true;
    for (const room of boxes.filter(({ maxLines }) => maxLines <= mostLines)) {
      const box = layoutTextBox(name, { ...options, ...room, width: room.width * part });
      const placed = { ...box, y: middleOf(box.lines.length) };
      const x = marks.length ? clearPlaceOf(placed, marks) : 0;
      const isTorn = box.lines.some((line) => !words.includes(` ${line} `));
      const fitted = box.isCut ? box.lines.join('').length / letters : box.size + (isTorn ? 0 : maxSize);
      const worth = x === undefined ? fitted - 2 * maxSize : fitted;
      if (!best || worth > best.worth) best = { name: { ...placed, x: x ?? 0 }, worth };
      isAllClear &&= x !== undefined;
      if (worth === 2 * maxSize) return best.name;
    }
    if (isAllClear) break;
  }
  if (!best) throw new Error(`No box holds at most ${mostLines} lines`);
  return best.name;
}

interface Line {
  width: number;
  top: number;
  bottom: number;
}

function clearPlaceOf(name: Omit<FittedName, 'x'>, marks: readonly Mark[]): number | undefined {
  const { lines, size } = name;
  const font = { family: canvasFont };
  return clearPlace(
    lines.map((line, i) => {
      const foot = footOf(name, i);
      return { width: textWidth(line, font, size), top: foot - ascent * size, bottom: foot + descent * size };
    }),
    marks,
  );
}

/** The middle of all lines, as near to that of the disc as the marks allow; none where there is no room between them. */
export function clearPlace(lines: readonly Line[], marks: readonly Mark[]): number | undefined {
  let [from, to] = [-Infinity, Infinity];
  for (const { width, top, bottom } of lines) {
    const inDisc = Math.sqrt(Math.max(0, discRadius ** 2 - Math.max(-top, bottom) ** 2)) - width / 2;
    [from, to] = [Math.max(from, -inDisc), Math.min(to, inDisc)];
    for (const { x, y, r } of marks) {
      const beside = Math.max(top - y, y - bottom, 0);
      if (beside >= r + gap) continue;
      const reach = Math.sqrt((r + gap) ** 2 - beside ** 2) + width / 2;
      if (x > 0) to = Math.min(to, x - reach);
      else from = Math.max(from, x + reach);
    }
  }
  return from <= to ? Math.min(Math.max(0, from), to) : undefined;
}
