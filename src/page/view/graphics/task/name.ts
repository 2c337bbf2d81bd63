import { layoutTextBox, type TextBox } from '../../../base/measure/text_box';
import { canvasFont } from '../drawing';

export const nameLineHeight = 1.18;
const [minSize, maxSize] = [10, 14];
/** Boxes that fit into the disc: the more lines, the narrower. */
const boxes = [
  { maxLines: 2, width: 80, height: 34 },
  { maxLines: 3, width: 74, height: 48 },
  { maxLines: 4, width: 66, height: 58 },
];

/** A name as large as it fits into a task's disc; cut off only when it does not fit in the smallest size. */
export function fitName(name: string, mostLines: number): TextBox {
  const options = { font: { family: canvasFont }, minSize, maxSize, lineHeight: nameLineHeight };
  const squeezed = name.replaceAll(/\s+/g, '');
  let best: { box: TextBox; worth: number } | undefined;
  for (const room of boxes.filter(({ maxLines }) => maxLines <= mostLines)) {
    const box = layoutTextBox(name, { ...options, ...room });
    const isTorn = box.lines.some((line) => !` ${name.replaceAll(/\s+/g, ' ')} `.includes(` ${line} `));
    const shown = box.isCut ? box.lines.join('').length / (squeezed.length + name.length) : 1;
    const worth = box.isCut ? shown : box.size + (isTorn ? 0 : maxSize);
    if (!best || worth > best.worth) best = { box, worth };
    if (box.size === maxSize) break;
  }
  if (!best) throw new Error(`No box holds at most ${mostLines} lines`);
  return best.box;
}
