import type { Rect } from '../../../canvas/scroller/idea_scroller';
import { defaultFontSize, lineHeight } from '../../../tvl/layout/label';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';

/** What stands around an item without being measured: marks, pictures on lines, the swing of a curve. */
const overhang = 40;
const bentOverhang = 400;
/** Of words over their line, at most. */
const lift = 6;
/** Over the outside of a bend letters gape. */
const slack = 4;

export function touches(rect: Rect, left: number, top: number, right: number, bottom: number, pad: number): boolean {
  const { x, y, width, height } = rect;
  return right + pad >= x && left - pad <= x + width && bottom + pad >= y && top - pad <= y + height;
}

const isBent = ({ model: { attributes } }: LayoutTreeNode): boolean =>
  Boolean(attributes.controlPoints || attributes.coverImage);

/** Most of thousands are far away, which is told without a look at their items. */
const reaches = (node: LayoutTreeNode, rect: Rect, left: number, top: number, right: number, bottom: number): boolean =>
  touches(rect, left, top, right, bottom, bentOverhang) &&
  (touches(rect, left, top, right, bottom, overhang) || isBent(node));

export function touchesBox(node: LayoutTreeNode, rect: Rect): boolean {
  const left = node.left + node.shiftX;
  const top = node.top + node.shiftY;
  return reaches(node, rect, left, top, left + node.width, top + node.height);
}

export function touchesLine(node: LayoutTreeNode, rect: Rect): boolean {
  const { parent = node } = node;
  const x1 = parent.x + parent.shiftX;
  const y1 = parent.y + parent.shiftY;
  const x2 = node.x + node.shiftX;
  const y2 = node.y + node.shiftY;
  return reaches(node, rect, Math.min(x1, x2), Math.min(y1, y2), Math.max(x1, x2), Math.max(y1, y2));
}

/** Where the name of the item stands as it is drawn. */
export const nameRectOf = (node: LayoutTreeNode): Rect | undefined =>
  node.organic ? node.branchShape?.labelBounds : labelRectOf(node);

/** Whether the words of an organic branch stand there: above the line, in reading direction. */
export function isOnWords({ label, branchShape }: LayoutTreeNode, x: number, y: number): boolean {
  const path = branchShape?.labelPath ?? [];
  return path.slice(1).some((to, index) => {
    const from = path[index] ?? to;
    const [dx, dy] = [to.x - from.x, to.y - from.y];
    const way = Math.hypot(dx, dy);
    const along = ((x - from.x) * dx + (y - from.y) * dy) / way;
    const above = ((x - from.x) * dy - (y - from.y) * dx) / way;
    return along >= -slack && along <= way + slack && above >= 0 && above <= label.height + lift;
  });
}

/** In a box the room for the text; on a line a level place above its outer part. */
export function labelRectOf(node: LayoutTreeNode): Rect {
  const { room, label, left, top } = node;
  if (!node.organic) {
    const [width, height] = [node.width - room.left - room.right, node.height - room.top - room.bottom];
    return { x: left + room.left, y: top + room.top, width, height };
  }
  const width = Math.max(label.width, 100);
  const height = label.height || (node.model.getFontSize() ?? defaultFontSize) * lineHeight;
  const inset = 20;
  return { x: node.right ? node.x - inset - width : node.x + inset, y: node.y - height - 4, width, height };
}
