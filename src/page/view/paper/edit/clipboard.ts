import { updatePatch } from '../../../../shared/derive/change';
import { Events } from '../../../base/halvoran/events';
import type { PaperItem } from '../../../model/paper_item';
import {
  type ClipboardRecord,
  cloneTree,
  copyToClipboard,
  createCloneData,
  mirrored,
  PaperClipboard,
  type Snapshot,
} from '../../../tvl/view/utils/paper_clipboard';
import { showUpdatePaperItemAlert } from '../../common/permission_alerts';
import type { PaperView } from '../paper';
import { asLastChild, doAddPermissionCheck, takesChildren } from './adding';
import { cloneAttachmentsAndCoverImage } from './copied_files';
import { getRootsForSelectionSubtree } from './deleting';
import { inOneStep, type ItemValues, patchesFor, type Step, unfold } from './step';

/** From one sibling down to the next, until the layout has had its say. */
const siblingGap = 60;
const restoration = updatePatch('deleted', false);

function recordOf({ entityManager }: PaperView): ClipboardRecord | undefined {
  const record = PaperClipboard.Clipboard;
  return record?.store === entityManager ? record : undefined;
}

export function offerClipboard(map: PaperView): void {
  const onSelection = (run: (map: PaperView, items: readonly PaperItem[]) => void) => (): void => {
    map.commands.stopEditing?.();
    const items = map.getSelectionModels();
    if (items.length) run(map, items);
  };
  map.provide({
    cut: onSelection(cut),
    copy: onSelection(copy),
    paste: onSelection(paste),
    canPaste: () => recordOf(map) !== undefined,
  });
}

/** The branches among them that stand below none of the others. */
const filterRoots = (map: PaperView, items: readonly PaperItem[]): PaperItem[] =>
  getRootsForSelectionSubtree(
    map,
    items.filter((item) => item.isNode() && item.getParentId()),
  );

function mark(map: PaperView, { paperItems, deletedModels }: ClipboardRecord, isCut: boolean): void {
  for (const { marks } of deletedModels) marks.cut = isCut;
  if (deletedModels.length) map.trigger('clipboardChanged', paperItems, 'marked');
}

export function resetClipboard(map: PaperView): void {
  const record = PaperClipboard.Clipboard;
  if (!record) return;
  PaperClipboard.Clipboard = null;
  if (!record.deleted) mark(map, record, false);
  Events.trigger('clipboardCleared');
}

function fill(map: PaperView, roots: readonly PaperItem[], ofCut?: Partial<ClipboardRecord>): ClipboardRecord {
  const store = map.entityManager;
  const record: ClipboardRecord = {
    store,
    action: 'copy',
    paperItems: roots,
    clonedTree: cloneTree(store, roots),
    deletedModels: [],
    relationships: [],
    deleted: false,
    ...ofCut,
  };
  PaperClipboard.Clipboard = record;
  copyToClipboard(roots);
  Events.trigger('clipboardPopulated');
  return record;
}

export function copy(map: PaperView, items: readonly PaperItem[]): void {
  const roots = filterRoots(map, items);
  resetClipboard(map);
  if (!roots.length) return;
  fill(map, roots);
  map.trigger('clipboardChanged', roots, 'copied');
}

/** A cut that takes nothing leaves the clipboard as it is: that may hold all that is left of an earlier one. */
export function cut(map: PaperView, items: readonly PaperItem[], { keepModels = false } = {}): void {
  const { entityManager, model } = map;
  const roots = filterRoots(map, items);
  const deletedModels = roots.flatMap((root) => root.getDescendantModels(entityManager, [root]));
  if (!roots.length) return;
  const mayDelete = model.canDeletePaperItems({ paperItems: deletedModels, checkDescendants: false, entityManager });
  if (!mayDelete || !deletedModels.every((item) => item.canEditInCaptureMode(entityManager))) {
    return showUpdatePaperItemAlert({ paper: model, permissionName: 'paperItem/update/deleted' });
  }
  resetClipboard(map);
  const relationships = [...new Set(deletedModels.flatMap((item) => item.getRelationshipModels(entityManager).models))];
  const record = fill(map, roots, { action: 'cut', deletedModels, relationships, deleted: !keepModels });
  // On a capture map the typing goes on from the parent.
  const heir = model.isCaptureTheme() && roots.length === 1 ? roots[0]?.getParentModel(entityManager) : undefined;
  map.selectionHandler.selectModels(heir ? [heir] : []);
  if (keepModels) return mark(map, record, true);
  inOneStep(map, (step) => {
    for (const root of roots) step.update(root, { deleted: true });
  });
}

/** What was cut moves to the first target; every further one, and every further paste, gets copies. */
export function paste(map: PaperView, items: readonly PaperItem[]): void {
  const { paperItems, model } = map;
  const record = recordOf(map);
  const targets = items.filter((item) => takesChildren(map, item) && !item.marks.cut);
  const [first] = targets;
  if (!record || !first || !doAddPermissionCheck(map)) return;
  const isMove = record.action === 'cut';
  // Something has been brought back, or deleted, since the cut.
  if (isMove && record.deletedModels.some(({ id }) => record.deleted === Boolean(paperItems.get(id))))
    return resetClipboard(map);
  const isFromElsewhere = isMove && record.paperItems.some((root) => root.getPaperId() !== model.id);
  const pasted = inOneStep(
    map,
    (step) =>
      targets.flatMap((target) => {
        unfold(map, step, target);
        if (isMove && target === first) return move(map, step, record, target);
        return record.clonedTree.map((tree) => {
          const { values, flips } = placeUnder(map, target, tree.attributes);
          return addCopy(map, step, tree, values, flips);
        });
      }),
    { undoable: !isFromElsewhere },
  );
  record.action = 'copy';
  if (isMove && !record.deleted) mark(map, record, false);
  map.trigger('branchesPlaced', pasted);
}

/** As the last child, on the side of the target. Below the central idea a branch keeps its side. */
export function placeUnder(
  map: PaperView,
  target: PaperItem,
  source: Pick<PaperItem['attributes'], 'relative' | 'position'>,
): { values: ItemValues; flips: boolean } {
  const { x } = source.relative ?? source.position;
  const flips = target.isNode() && target.getX() > 0 !== x > 0;
  const side = flips ? 0 - x : x;
  const siblings = map.paperItems.childrenOf(target.id).filter((child) => child.getX() > 0 === side > 0);
  const lowest = siblings.reduce((most, child) => Math.max(most, child.getY()), -Infinity);
  const relative = { x: side, y: siblings.length ? lowest + siblingGap : -siblingGap / 2 };
  return { values: { ...asLastChild(map, target), relative, controlPoints: null }, flips };
}

function addCopy(
  map: PaperView,
  step: Step,
  { attributes, children }: Snapshot,
  values: ItemValues,
  flips: boolean,
): PaperItem {
  const item = step.add({ ...createCloneData(attributes), ...(flips && mirrored(attributes)), ...values });
  void cloneAttachmentsAndCoverImage(map, attributes, item);
  for (const child of children) addCopy(map, step, child, { parentId: item.id }, flips);
  return item;
}

function move(map: PaperView, step: Step, record: ClipboardRecord, target: PaperItem): readonly PaperItem[] {
  const paperId = map.model.id;
  const roots = new Set(record.paperItems);
  let flips = false;
  for (const item of record.deletedModels) {
    const place = roots.has(item) ? placeUnder(map, target, item.attributes) : undefined;
    flips = place?.flips ?? flips;
    const values = { ...(flips && mirrored(item.attributes)), ...place?.values, paperId };
    step.patch(item, [...(record.deleted ? [restoration] : []), ...patchesFor(item, values)]);
  }
  const isHere = (id: string | null): boolean => map.paperItems.get(id)?.getPaperId() === paperId;
  for (const line of record.relationships) {
    const hasEnds = isHere(line.get('sourceId')) && isHere(line.get('targetId'));
    if (!hasEnds || !map.may('paperItem/update/deleted', line)) continue;
    step.patch(line, [...(record.deleted ? [restoration] : []), ...patchesFor(line, { paperId })]);
  }
  return record.paperItems;
}
