/*
 * Deletes branches and ideas of a map, after a question where more than a lone childless branch
 * would go. `offerDeleting` sorts a request by what is left of the selection and passes it on to
 * the fitting path. What goes is marked with `deleted: true` inside one step, and the selection
 * moves before that. Questions are answered later, so the paths that ask check again afterwards
 * that the map and the items still stand.
 */
import { withFrom, yieldingPatches } from '../../../../shared/derive/change';
import { LIST_POSITION_INCREMENT } from '../../../../shared/derive/list_position';
import { placeAboveParent } from '../../../../shared/derive/paper_item';
import type { Patch } from '../../../../shared/protocol/patch';
import { i18n } from '../../../../shared/i18n/current';
import { Alert } from '../../../base/alert/alert';
import type { PaperItem } from '../../../model/paper_item';
import { showUpdatePaperItemAlert } from '../../common/permission_alerts';
import { askToDelete, deletionLook } from '../../paper_item/deletion';
import { isIdea } from '../menus/item_entries';
import { isGenerating } from '../ai/generating_indicator';
import type { PaperView } from '../paper';
import { asLastChild } from './adding';
import { inOneStep, type ItemValues, patchesFor, type Step } from './step';

/** Those that stand below none of the others, in their order. */
export function getRootsForSelectionSubtree({ paperItems }: PaperView, items: readonly PaperItem[]): PaperItem[] {
  const ids = new Set(items.map(({ id }) => id));
  // With "A", "A2" and "B" given, "A2" has the id of "A" among its parents and drops out, which
  // leaves "A" and "B".
  return items.filter((item) => !paperItems.getParentIds(item).some((id) => ids.has(id)));
}

/** While a question was open somebody else may have been quicker. */
const isThere = (map: PaperView, item: PaperItem): boolean => !map.isRemoved && map.paperItems.get(item.id) === item;

export function offerDeleting(map: PaperView): void {
  map.provide({
    deleteItems: (given) => {
      // The service may be adding branches to them.
      if (isGenerating(map)) return;
      // Comes before the filter: closing the editor can take away a new item that has no words
      // yet, and that one must not be counted below.
      map.commands.stopEditing?.();
      // The central idea drops out here. If it was given alone, `first` is undefined and nothing
      // happens; with one branch beside it, `given.length` is 2 and the question for several is
      // asked, about 1 idea.
      const items = given.filter((item) => isThere(map, item) && item.getType() !== 'mainidea');
      const [first] = items;
      // Of several it is said how many, also when the central idea is among them, which stays.
      if (first && given.length > 1) deleteSeveral(map, items);
      else if (first && !isIdea(first)) askToDelete({ entityManager: map.entityManager, model: first });
      else if (first && map.commands.deleteBranch) map.commands.deleteBranch(first);
      else if (first) maybeDeleteSoon(map, first);
    },
  });
}

/**
 * Checks permission, then deletes a childless branch without a question. One with children gets a
 * question with two ways to go on: confirming keeps the children, the other button deletes them
 * too.
 */
function maybeDeleteSoon(map: PaperView, item: PaperItem): void {
  const { entityManager } = map;
  // Direct children, not all descendants: two children with three twigs each are announced as 2.
  const count = map.paperItems.childrenOf(item.id).length;
  if (!map.may('paperItem/update/deleted', item)) {
    return Alert.warn(i18n.getSingular('You do not have the permission to delete this branch.'));
  }
  if (!count) return deleteSoon(map, item, false);
  // Stands before the question, so a refusal here also rules out keeping the children.
  if (refusesForCaptureMode(map, item.getDescendantModels(entityManager))) return;
  Alert.custom(
    {
      type: 'warning',
      ...deletionLook('branch'),
      title: i18n.getSingular('Delete'),
      text: i18n.getPlural(
        'This branch contains {{count}} child branch.',
        'This branch contains {{count}} child branches.',
        {
          count,
        },
      ),
      showCancelButton: true,
      confirmButtonText: i18n.getSingular('Delete and keep children'),
      otherButton: { text: i18n.getSingular('Delete all'), run: () => deleteSoon(map, item, false) },
    },
    (isConfirmed) => isConfirmed && deleteSoon(map, item, true),
  );
}

/** With all below it, and without a question. `heir` is selected in its place. */
export function deleteAtOnce(map: PaperView, item: PaperItem, heir?: PaperItem): void {
  const { model, entityManager } = map;
  if (!model.canDeletePaperItems({ paperItems: [item], entityManager })) {
    return Alert.warn(i18n.getSingular('You do not have the permission to delete this branch.'));
  }
  if (refusesForCaptureMode(map, item.getDescendantModels(entityManager))) return;
  // The selection leaves the item before it is deleted; without an heir nothing stays selected.
  map.selectionHandler.selectModels(heir ? [heir] : [], { pan: false });
  inOneStep(map, (step) => step.update(item, { deleted: true }));
}

function refusesForCaptureMode({ model, entityManager }: PaperView, below: readonly PaperItem[]): boolean {
  // `every` holds for an empty list, so a branch with nothing below it is not refused.
  if (!model.get('captureMode') || below.every((item) => item.canEditInCaptureMode(entityManager))) return false;
  Alert.warn(
    i18n.getSingular(
      'This branch contains child branches that you are unable to delete due to the Mind Map being in Brainstorm Solo mode',
    ),
  );
  return true;
}

function deleteSoon(map: PaperView, item: PaperItem, keepsChildren: boolean): void {
  if (!isThere(map, item)) return;
  // Read while the item still stands, because the parent is selected in its place.
  const parent = item.getParentModel(map.entityManager);
  if (!keepsChildren) return deleteAtOnce(map, item, parent);
  const permissionName = 'paperItem/update/parentId';
  // A child whose move is refused would go with its parent.
  if (!map.paperItems.childrenOf(item.id).every((child) => map.may(permissionName, child))) {
    return showUpdatePaperItemAlert({ paper: map.model, permissionName });
  }
  map.selectionHandler.selectModels(parent ? [parent] : [], { pan: false });
  inOneStep(map, (step) => deleteImmediatelyKeepChildren(map, step, item));
}

/** A child that moves up keeps what somebody else has made of its place meanwhile, and stays where they have put it below another branch. */
const risingPatches = (child: PaperItem, place: ItemValues): Patch[] =>
  patchesFor(child, place).map((patch) => {
    // These two patches carry the parent and the offset that the child has now, next to the new
    // values. Patches for other paths pass unchanged.
    if (patch.path === '/parentId') return withFrom(patch, child.getParentId());
    return patch.path === '/relative' ? { ...patch, base: child.get('relative') } : patch;
  });

/** The children take the branch's place among its siblings, and stay where they are on the map. */
export function deleteImmediatelyKeepChildren(
  map: Pick<PaperView, 'entityManager' | 'may' | 'paperItems' | 'placeOf'>,
  step: Step,
  item: PaperItem,
): void {
  const childrenOf = (parent: PaperItem): readonly PaperItem[] => map.paperItems.childrenOf(parent.id);
  const parent = item.getParentModel(map.entityManager);
  // If the parent has A, B, C and B with children B1, B2 goes, the row is A, B1, B2, C. Without a
  // parent the row is empty and the loop does nothing.
  const row = parent ? childrenOf(parent).flatMap((sibling) => (sibling === item ? childrenOf(item) : sibling)) : [];
  for (const [index, each] of row.entries()) {
    // The row is numbered afresh from one increment upwards, so in the row A, B1, B2, C the last
    // gets four increments.
    const listPosition = (index + 1) * LIST_POSITION_INCREMENT;
    if (parent && each.getParentId() === item.id) {
      const relative = placeAboveParent(map.placeOf(each), map.placeOf(item));
      // The order of the spread matters: the position, offset and cleared control points must
      // override what `asLastChild` gives.
      const place = { ...asLastChild(map, parent), listPosition, relative, controlPoints: null };
      step.patch(each, risingPatches(each, place));
    } else if (map.may('paperItem/update/listPosition', each)) {
      step.patch(each, yieldingPatches(each.attributes, { listPosition }));
    }
  }
  // Last, when the children already have their new parent.
  step.update(item, { deleted: true });
}

function deleteSeveral(map: PaperView, items: readonly PaperItem[]): void {
  const { model, entityManager } = map;
  const roots = getRootsForSelectionSubtree(map, items).filter(
    (item) => item.isNode() || item.getType() === 'floatingidea',
  );
  const below = roots.flatMap((item) => item.getDescendantModels(entityManager));
  // The descendants are already in the list, hence `checkDescendants: false`.
  if (!model.canDeletePaperItems({ paperItems: [...roots, ...below], checkDescendants: false, entityManager })) {
    return showUpdatePaperItemAlert({ paper: model, permissionName: 'paperItem/update/deleted' });
  }
  if (refusesForCaptureMode(map, below)) return;
  Alert.custom(
    {
      type: 'warning',
      ...deletionLook('branch'),
      title: i18n.getSingular('Delete ideas?'),
      text: i18n.getPlural(
        'Really delete {{count}} idea? Undo brings it back.',
        'Really delete {{count}} ideas? Undo brings them back.',
        { count: items.length },
      ),
      showCancelButton: true,
      confirmButtonColor: '#e76b55',
      confirmButtonText: i18n.getSingular('Yes, delete ideas'),
      cancelButtonText: i18n.getSingular('No, keep ideas'),
    },
    (isConfirmed) => {
      // The roots were found before the question, so the map is checked here and each root again
      // below.
      if (!isConfirmed || map.isRemoved) return;
      map.deselectAllModels();
      inOneStep(map, (step) => {
        for (const item of roots) if (isThere(map, item)) step.update(item, { deleted: true });
      });
    },
  );
}
