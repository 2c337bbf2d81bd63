import type { LabelLine } from '../../tvl/layout/label';
import type { LayoutTreeNode } from '../../tvl/layout/tree_node';

/** Of the bar that stands for words too small to be read, in sizes of their font. */
export const barHeight = 0.45;
/** The part of the free room that lies before a line of text. */
const starts: Partial<Record<string, number>> = { left: 0, right: 1 };

/** Where the lines of a label stand in its box: from the left, and with their middle. */
export function linesInBox(node: LayoutTreeNode): { line: LabelLine; left: number; middle: number }[] {
  const { label, room, width, height, model } = node;
  const start = starts[model.getFontAlign() ?? ''] ?? 0.5;
  let top = (room.top + height - room.bottom - label.height) / 2;
  return label.lines.map((line) => {
    const middle = top + line.height / 2;
    top += line.height;
    return { line, left: room.left + start * (width - room.left - room.right - line.width), middle };
  });
}
