import { isLeftSide } from '../../../../shared/derive/branch_order';
import { yieldingPatches } from '../../../../shared/derive/change';
import { LIST_POSITION_INCREMENT, type ListItem, positionAt } from '../../../../shared/derive/list_position';
import type { Point } from '../../../../shared/protocol/fields/entries';
import { reachFrom } from '../../../tvl/layout/reach';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import { inOneStep } from '../edit/step';
import type { MindMap } from '../mindmap';
import type { PaperView } from '../paper';

/** Only the central idea has two sides to choose from. */
export const isRightOf = (parent: LayoutTreeNode, wantsRight: boolean): boolean =>
  parent.parent ? parent.right : wantsRight || parent.isOneSided;

/** The children on one side from top to bottom, but for one that is being moved. */
export function childrenOn(parent: LayoutTreeNode, isRight: boolean, moved?: LayoutTreeNode): LayoutTreeNode[] {
  return parent.allChildren
    .filter((child) => child !== moved && (parent.parent !== undefined || child.depth > 0 === isRight))
    .toSorted((a, b) => a.dy - b.dy);
}

/** From the parent to a new branch that has `index` of these siblings above it. The tree styles read only the side. */
export function placeAmong(
  parent: LayoutTreeNode,
  isRight: boolean,
  siblings: readonly LayoutTreeNode[],
  index: number,
): Point {
  const { x, first, gap } = reachFrom(parent);
  const [above, below] = [siblings[index - 1], siblings[index]];
  const across = (isRight ? 1 : -1) * (x + (parent.parent ? 0 : parent.width / 2));
  if (above && below) return { x: across, y: (above.dy + below.dy) / 2 };
  if (above) return { x: across, y: above.dy + gap };
  return { x: across, y: below ? below.dy - gap : first };
}

type Sibling = Pick<LayoutTreeNode, 'id' | 'model'>;

/** The list position between those of the neighbours. */
export const getInsertListPosition = (map: PaperView, siblings: readonly Sibling[], index: number, part = 1): number =>
  siblings.length ? positionAt(spacedOut(map, siblings), index, part) : part * LIST_POSITION_INCREMENT;

/** Siblings that leave no room between them, as imported ones may, are numbered anew. */
export function spacedOut(map: PaperView, siblings: readonly Sibling[]): ListItem[] {
  const items = () => siblings.map(({ id, model }) => ({ id, listPosition: model.getListPosition() }));
  const hasRoom = items().every(
    ({ listPosition }, at, all) =>
      listPosition !== null && (all[at - 1]?.listPosition ?? -Infinity) < listPosition - 1e-6,
  );
  const renumbered = hasRoom ? [] : siblings.filter(({ model }) => map.may('paperItem/update/listPosition', model));
  if (renumbered.length === siblings.length) {
    inOneStep(
      map,
      (step) =>
        siblings.forEach(({ model }, at) => {
          const place = { listPosition: (at + 1) * LIST_POSITION_INCREMENT };
          step.patch(model, yieldingPatches(model.attributes, place));
        }),
      { undoable: false },
    );
  }
  return items();
}

/** Where among the children of a parent a point of the map lies. */
export interface Slot {
  parent: LayoutTreeNode;
  isRight: boolean;
  siblings: readonly LayoutTreeNode[];
  /** How many of them stand above. */
  index: number;
}

export function slotAt(parent: LayoutTreeNode, { x, y }: Point, moved?: LayoutTreeNode): Slot {
  const isRight = isRightOf(parent, x > parent.x);
  const siblings = childrenOn(parent, isRight, moved);
  return { parent, isRight, siblings, index: siblings.filter((sibling) => parent.y + sibling.dy <= y).length };
}

export function lastSlot(parent: LayoutTreeNode, wantsRight: boolean, moved?: LayoutTreeNode): Slot {
  const isRight = isRightOf(parent, wantsRight);
  const siblings = childrenOn(parent, isRight, moved);
  return { parent, isRight, siblings, index: siblings.length };
}

export function valuesInSlot(
  map: MindMap,
  { parent, isRight, siblings, index }: Slot,
  part?: number,
): { relative: Point; listPosition: number } {
  // On a map with one side, a branch is still to follow its parent when the map gets two.
  const isStoredLeft = parent.isOneSided && parent.parent !== undefined && isLeftSide(parent.model.getX());
  return {
    relative: placeAmong(parent, isRight && !isStoredLeft, siblings, index),
    listPosition: getInsertListPosition(map, siblings, index, part),
  };
}

/** The slot that a branch stands in. */
export function slotOf(node: LayoutTreeNode, parent: LayoutTreeNode): Slot {
  const slot = lastSlot(parent, node.depth > 0, node);
  return { ...slot, index: childrenOn(parent, slot.isRight).indexOf(node) };
}
