import { isLeftSide } from '../../../../shared/derive/branch_order';
import { isEqual } from '../../../../shared/json';
import type { Point } from '../../../../shared/protocol/fields/entries';
import type { PaperItem } from '../../../model/paper_item';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import type { BranchPlace, MovedBranch, Placed } from '../edit/step';
import type { MindMap } from '../mindmap';

/*
 * On an organic map a record says where somebody has put a branch. The room that others need is worked out anew by each screen, and never
 * stored: so an undo brings back what was there. But a new place is chosen among what is seen. What makes room there must then be stored
 * where it is seen, or it would fall back to the other side of the new one.
 */

/** The branches on the same side of the parent. */
export function besides(map: MindMap, { parentId, relative }: BranchPlace): PaperItem[] {
  const isLeft = isLeftSide(relative?.x ?? 0);
  return parentId
    ? map.paperItems.childrenOf(parentId).filter((item) => isLeftSide(map.placeOf(item).x) === isLeft)
    : [];
}

const isAmongOthers = (place: BranchPlace, before: BranchPlace | undefined): boolean =>
  place.parentId !== before?.parentId ||
  place.relative?.y !== before?.relative?.y ||
  isLeftSide(place.relative?.x ?? 0) !== isLeftSide(before?.relative?.x ?? 0);

/** Those beside a branch stay where they are seen, and what hangs on one that has changed sides changes them, too. */
export function placesAround(map: MindMap, placed: readonly Placed[]): MovedBranch[] {
  if (!map.model.isOrganicTheme() || !map.may('paperItem/update/relative')) return [];
  const own = new Set(placed.map(({ item }) => item));
  const moved = new Map<PaperItem, MovedBranch>();
  const put = (item: PaperItem, relative: Point): void => {
    const from = item.get('relative');
    if (!own.has(item) && !isEqual(from, relative)) moved.set(item, { paperItemId: item.id, relative, from });
  };
  const rows = new Map<string, PaperItem>();
  for (const { item, before } of placed) {
    const { parentId, relative } = item.attributes;
    if (isAmongOthers(item.attributes, before)) rows.set(`${parentId} ${isLeftSide(relative?.x ?? 0)}`, item);
    if (isTurned(map, item, own)) {
      for (const below of item.getDescendantModels(map.entityManager)) {
        // Not "-x", which makes 0 a negative zero.
        put(below, { x: 0 - below.getX(), y: below.getY() });
      }
    }
  }
  for (const { attributes } of rows.values()) {
    for (const item of besides(map, attributes)) put(item, map.placeOf(item));
  }
  return [...moved.values()];
}

/** All branches that are seen elsewhere than where they are stored. */
export function seenPlaces(map: MindMap): MovedBranch[] {
  const items = map.layout.visibleNodes.filter(({ parent }) => parent).map(({ model }) => model);
  return items
    .map((item) => ({ paperItemId: item.id, relative: map.placeOf(item), from: item.get('relative') }))
    .filter(({ relative, from }) => !isEqual(relative, from));
}

/**
 * On a capture map all stand on the right. Elsewhere each is still on the side that was chosen for its main branch, where these are as
 * close together as all were before.
 */
export function placeOnOwnSide({ layout }: MindMap, item: PaperItem, { x, y }: Point): Point {
  let main = layout.lookupNode(item.id, true);
  while (main?.parent?.parent) main = main.parent;
  if (!main?.parent) return { x, y };
  const isLeft = ({ model }: LayoutTreeNode): boolean => isLeftSide(model.getX());
  const side = isLeft(main);
  const own = side ? -x : x;
  if (main.model !== item) return { x: own, y };
  const all = main.parent.children;
  const besides = all.filter((each) => isLeft(each) === side);
  const middle = ((besides[0]?.dy ?? 0) + (besides.at(-1)?.dy ?? 0)) / 2;
  return { x: own, y: Math.round(((y - middle) * besides.length) / all.length) };
}

/** The branch goes to the other side, and most of what hangs on it would now stand behind it. */
function isTurned({ layout, paperItems }: MindMap, item: PaperItem, placed: ReadonlySet<PaperItem>): boolean {
  const node = layout.lookupNode(item.id, true);
  const isLeft = isLeftSide(item.getX());
  if (!node?.parent || node.right !== isLeft) return false;
  const children = paperItems.childrenOf(item.id);
  const behind = children.filter((child) => isLeftSide(child.getX()) !== isLeft);
  return behind.length * 2 > children.length && !children.some((child) => placed.has(child));
}
