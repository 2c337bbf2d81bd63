import type { Point } from '../../../../shared/protocol/fields/entries';
import type { PaperItem } from '../../../model/paper_item';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import type { MindMap } from '../mindmap';
import { touches, touchesBox, touchesLine } from './geometry';

type Anchors = readonly { node: LayoutTreeNode; x: number; y: number }[];

/** What the view is held to during a layout, and where it stood before. */
export interface Held {
  item: PaperItem;
  /** Should the first ones be gone afterwards, the next count. */
  places: readonly Anchors[];
  /** It comes out of a fold, and is written in. */
  isUnfolded?: boolean;
}

/** What the person works on now: the hand comes first, then what is being written. */
function heldItems({ layout, edited, selectionHandler }: MindMap): readonly PaperItem[] {
  const item = layout.inHand ?? edited;
  return item ? [item] : selectionHandler.getSelectionModels();
}

/** Relationships and categories stand between and around others. */
function nodesOf({ layout }: MindMap, item: PaperItem): LayoutTreeNode[] {
  const ids = [item.id, item.get('sourceId'), item.get('targetId'), ...item.getCategoryMembers()];
  return ids.flatMap((id) => layout.lookupNode(id) ?? []);
}

/** In the tree styles a box grows outwards. */
function anchorOn({ model }: MindMap, node: LayoutTreeNode): Anchors[number] {
  const { parent, right, width, x, y } = node;
  return { node, x: parent && !model.isOrganicTheme() ? x - (right ? width : -width) : x, y };
}

function isInSight({ layout, scroller }: MindMap, node: LayoutTreeNode): boolean {
  const window = scroller.getVisibleRect();
  // Of thousands that are selected most are far away: no line is worked out for those.
  if (!touchesBox(node, window) && !touchesLine(node, window)) return false;
  const { x, y, width, height } = layout.getBoundsForNode(node);
  return touches(window, x, y, x + width, y + height, 0);
}

/** To be asked before a layout, with the answer before the last one. */
export function heldOn(map: MindMap, last: Held | undefined): Held | undefined {
  const { inHand } = map.layout;
  // What is written in a fold stands still, and has its place again with the one that unfolds it.
  if (!inHand && last && last.item === map.edited && !nodesOf(map, last.item).length)
    return { ...last, isUnfolded: true };
  const item = heldItems(map).find((each) => inHand || nodesOf(map, each).some((node) => isInSight(map, node)));
  if (!item) return undefined;
  const nodes = nodesOf(map, item);
  const above: LayoutTreeNode[] = [];
  for (let node = nodes[0]?.parent; node; node = node.parent) above.push(node);
  // What a person puts somewhere stays there, also if somebody else has taken its parent away.
  if (inHand && map.model.isOrganicTheme() && [...nodes, ...above].some(({ hasBeenPut }) => hasBeenPut))
    return undefined;
  const places = inHand || map.edited ? [nodes] : [nodes, ...above.map((node) => [node])];
  return { item, places: places.map((each) => each.map((node) => anchorOn(map, node))) };
}

/** How far the layout has taken it. */
export function slideOf(map: MindMap, { places }: Held): Point {
  const shown = places.find((anchors) => anchors.every(({ node }) => map.layout.lookupNode(node.id) === node)) ?? [];
  const way = { x: 0, y: 0 };
  for (const { node, x, y } of shown) {
    const now = anchorOn(map, node);
    way.x += (now.x - x) / shown.length;
    way.y += (now.y - y) / shown.length;
  }
  return way;
}
