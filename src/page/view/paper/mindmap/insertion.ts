/*
 * Turns requests for branches and floating ideas into stored items. A request for a branch passes
 * through insert, which drops it while the layout is busy or when it repeats the last one, and
 * then through doInsert, which finds the parent and the slot. From there it becomes a further
 * child, or a new branch between the parent and the current one; both take their values from
 * branchValues. Pending layout work is flushed beforehand, because slots are read from the
 * layout's nodes.
 */
import { updatePatch } from '../../../../shared/derive/change';
import { partOfTyped } from '../../../../shared/derive/list_position';
import { Events } from '../../../base/halvoran/events';
import type { PaperItem } from '../../../model/paper_item';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import type { InsertRequest } from '../contracts';
import {
  asLastChild,
  doAdd,
  doAddPermissionCheck,
  floatingValues,
  isDraft,
  labelValues,
  parentStyles,
  takesChildren,
} from '../edit/adding';
import { inOneStep, type ItemValues } from '../edit/step';
import type { MindMap } from '../mindmap';
import { lastSlot, placeAmong, type Slot, slotOf, valuesInSlot } from './placement';

/** So soon after a branch that has no text yet, another request is the same one twice. */
const repeatMs = 500;

/**
 * Where two spreads name the same field the later one wins, so the values of the slot stand over
 * those of asLastChild. A wish for a box counts on organic maps only.
 */
export function branchValues(map: MindMap, slot: Slot, { text = '', box = false } = {}): ItemValues {
  const parent = slot.parent.model;
  return {
    type: 'node',
    ...parentStyles(map, parent),
    ...asLastChild(map, parent),
    ...valuesInSlot(map, slot, partOfTyped()),
    ...labelValues(text),
    ...(box && map.model.isOrganicTheme() && { boxShape: 'rounded' }),
  };
}

/** New branches and floating ideas, and what the layout does when this person has changed the tree. */
export function offerInsertion(map: MindMap): void {
  const { layout, model } = map;
  let last: { branch: PaperItem | undefined; at: number } | undefined;

  const insert = (request: InsertRequest, successCallback?: (branch: PaperItem) => void): PaperItem | undefined => {
    const isRepeated = last?.branch && isDraft(last.branch) && performance.now() - last.at < repeatMs;
    if (layout.isBusy() || isRepeated) return undefined;
    map.commands.stopEditing?.();
    map.flushLayout();
    // The time is taken once doInsert has returned, so slow work does not use up the 500 ms. A
    // refused request leaves branch undefined, and the next one is then not held for a repeat.
    last = { branch: doInsert(map, request, successCallback), at: performance.now() };
    return last.branch;
  };
  map.provide({
    insert,
    insertBranch: (item, as) => {
      const parentId = as === 'child' ? item.id : item.getParentId();
      // An item without a parent gets neither a sibling nor a new parent.
      if (parentId) insert({ parentId, currentId: as === 'child' ? undefined : item.id, parent: as === 'parent' });
    },
    addFloatingIdea: (at) => {
      // It grows with its text, until somebody gives it a size.
      doAdd(map, { ...floatingValues(map, { at, width: 130, height: 80 }), nodeWidth: 'auto-w', nodeHeight: 'auto-h' });
    },
  });
  map.listenTo(Events, 'paper:freehandToggle', () => {
    if (!model.isOrganicTheme() || !map.may('update/freehand')) return;
    // How lines are drawn from now on is nobody's step to undo.
    const patches = [updatePatch('freehand', !model.get('freehand'))];
    map.entityManager.updateEntity({ entity: model, patches, undoable: false });
  });
  map.on('foldShown', (item) => {
    layout.invalidate(item);
    map.requestLayout();
  });
  map.on('branchesPlaced', (branches) => {
    map.runLayout();
    const [first] = branches;
    if (first) map.bringIntoView([first, ...map.paperItems.childrenOf(first.id)], true, true);
  });
}

function doInsert(
  map: MindMap,
  request: InsertRequest,
  successCallback?: (branch: PaperItem) => void,
): PaperItem | undefined {
  const { parentId, currentId, offset = 1 } = request;
  const parent = map.layout.lookupNode(parentId);
  const current = map.layout.lookupNode(currentId);
  // A currentId that is not found, or that stands under another parent, ends the request rather
  // than letting the branch land elsewhere.
  if (!parent || !takesChildren(map, parent.model) || (currentId && current?.parent !== parent)) return undefined;
  if (!doAddPermissionCheck(map)) return undefined;
  const slot = current ? slotOf(current, parent) : lastSlot(parent, offset > 0);
  if (current && request.parent) {
    const branch = insertParent(map, current, slot, request);
    if (branch) successCallback?.(branch);
    return branch;
  }
  // With siblings [A, C] and current B at index 1 the list becomes [A, B, C]; the new branch gets
  // index 2, after B, or 1 with above. Without current the slot stays as lastSlot gave it, and
  // only the sign of offset mattered, for the side.
  const siblings = current ? slot.siblings.toSpliced(slot.index, 0, current) : slot.siblings;
  const index = slot.index + (current && !request.above ? 1 : 0);
  return doAdd(map, branchValues(map, { ...slot, siblings, index }, request), successCallback);
}

/** The new branch takes the place of the present one, which becomes its child. Others need it at once, to see that one. */
function insertParent(
  map: MindMap,
  current: LayoutTreeNode,
  slot: Slot,
  request: InsertRequest,
): PaperItem | undefined {
  const { model: moved, dx: x, dy: y } = current;
  if (!map.movePermissionCheck(moved)) return undefined;
  const values = branchValues(map, slot, request);
  const branch = inOneStep(map, (step) => {
    const added = step.add({ ...values, relative: { x, y }, creationIndex: moved.getCreationIndex() });
    // The moved branch is now an only child, so its x is worked out with no siblings and its y is
    // 0. Its former offset from the parent has gone to the new branch.
    const relative = { x: placeAmong(current, current.right, [], 0).x, y: 0 };
    step.update(moved, { ...asLastChild(map, added), relative, controlPoints: null });
    return added;
  });
  map.runLayout();
  map.selectionHandler.selectModel(branch, { animated: true });
  map.commands.edit?.(branch, { isNew: true });
  return branch;
}
