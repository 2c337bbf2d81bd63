/*
 * Takes branches off a map by cut or copy, and puts them, or lines of plain text, below the
 * selected items. Cut and copy both go through fill, which leaves a record in the shared
 * PaperClipboard together with the words of the branches. Paste looks that record up by the words
 * it is given: a match brings the branches themselves, other text is read as an outline. A cut
 * record moves its items once and serves as a copy from then on. What a paste or a deleting cut
 * does to the tree runs inside one inOneStep, and later branches are placed by the siblings that
 * earlier ones have become.
 */
import { updatePatch } from '../../../../shared/derive/change';
import type { Point } from '../../../../shared/protocol/fields/entries';
import { i18n } from '../../../../shared/i18n/current';
import { readWords } from '../../../base/clipboard/own_copies';
import { hasOpenDialogs } from '../../../base/overlay/modal';
import { showToast } from '../../../base/overlay/toast';
import { fields } from '../../../kit/drag/drag';
import { tellFull } from '../../../kit/text_limits';
import { PaperItem } from '../../../model/paper_item';
import {
  type ClipboardRecord,
  cloneTree,
  createCloneData,
  mirrored,
  PaperClipboard,
  readOutline,
  type Snapshot,
  wordsOf,
  type Written,
} from '../../../tvl/view/utils/paper_clipboard';
import { showUpdatePaperItemAlert } from '../../common/permission_alerts';
import type { PaperView } from '../paper';
import { asLastChild, doAddPermissionCheck, labelValues, parentStyles, takesChildren } from './adding';
import { cloneAttachmentsAndCoverImage } from './copied_files';
import { getRootsForSelectionSubtree } from './deleting';
import { inOneStep, type ItemValues, patchesFor, type Step, unfold } from './step';

/** From one sibling down to the next, until the layout has had its say. */
const siblingGap = 60;
/** From its parent to a branch that has stood nowhere yet. */
const reach = 240;
/** Whoever pastes more has hardly meant branches. */
const mostLines = 1000;
/**
 * Goes to moved items and relationships alike when the cut had deleted them.
 */
const restoration = updatePatch('deleted', false);

export function offerClipboard(map: PaperView): void {
  const selected = (): PaperItem[] => {
    // An edit still open is ended before the selection is read, as the commands work on items and
    // not on the text being typed.
    map.commands.stopEditing?.();
    return map.getSelectionModels();
  };
  map.provide({
    cut: (data) => cut(map, selected(), { data }),
    copy: (data) => copy(map, selected(), data),
    paste: (data) => {
      // Taken before the clipboard is read: the targets are those selected when the command was
      // given, even if the selection changes during the wait.
      const items = selected();
      if (data) return paste(map, items, data.getData('text/plain'));
      // The map may have been closed by the time the words arrive.
      void readWords().then((words) => words && !map.isRemoved && paste(map, items, words));
    },
  });
}

/** What is pasted on the map itself: neither into a field or dialog, nor while it is presented. */
export function pastedOn(
  map: PaperView,
  { target, clipboardData, defaultPrevented }: ClipboardEvent,
): DataTransfer | null {
  const isOfOthers = defaultPrevented || hasOpenDialogs() || (target instanceof Element && target.closest(fields));
  return isOfOthers || map.presentingBookmarks ? null : clipboardData;
}

/** The branches among them that stand below none of the others. */
const filterRoots = (map: PaperView, items: readonly PaperItem[]): PaperItem[] =>
  getRootsForSelectionSubtree(
    map,
    items.filter((item) => item.isNode() && item.getParentId()),
  );

/**
 * A copy has no deletedModels, so for its record this neither marks nor triggers anything.
 */
function mark(map: PaperView, { paperItems, deletedModels }: ClipboardRecord, isCut: boolean): void {
  for (const { marks } of deletedModels) marks.cut = isCut;
  if (deletedModels.length) map.trigger('clipboardChanged', paperItems, 'marked');
}

function fill(
  map: PaperView,
  roots: readonly PaperItem[],
  data: DataTransfer | undefined,
  ofCut?: Partial<ClipboardRecord>,
): ClipboardRecord {
  const { entityManager, model } = map;
  // What a tree has stored says little of where its branches are seen.
  const placeOf = (item: PaperItem): Point | null =>
    model.isOrganicTheme() ? item.get('relative') : map.placeOf(item);
  const { last } = PaperClipboard;
  // A cut that left its items in place is about to be forgotten, so their marks have to go first.
  // Deleted items carry none.
  if (last && !last.deleted) mark(map, last, false);
  const record: ClipboardRecord = {
    action: 'copy',
    paperItems: roots,
    clonedTree: cloneTree(entityManager, roots, placeOf),
    deletedModels: [],
    relationships: [],
    deleted: false,
    ...ofCut,
  };
  PaperClipboard.keep(record, wordsOf(entityManager, roots), entityManager, data);
  return record;
}

/** What takes nothing leaves the clipboard as it is: that may hold all that is left of an earlier cut. */
export function copy(map: PaperView, items: readonly PaperItem[], data?: DataTransfer): void {
  const roots = filterRoots(map, items);
  if (!roots.length) return;
  fill(map, roots, data);
  map.trigger('clipboardChanged', roots, 'copied');
}

interface CutOptions {
  data?: DataTransfer | undefined;
  keepModels?: boolean;
}

export function cut(map: PaperView, items: readonly PaperItem[], { data, keepModels = false }: CutOptions = {}): void {
  const { entityManager, model } = map;
  const roots = filterRoots(map, items);
  // Each root comes before its own descendants, which move relies on when it hands a root's side
  // down to them.
  const deletedModels = roots.flatMap((root) => root.getDescendantModels(entityManager, [root]));
  if (!roots.length) return;
  // One item that may not go stops the whole cut, before the clipboard or the map has changed.
  const mayDelete = model.canDeletePaperItems({ paperItems: deletedModels, checkDescendants: false, entityManager });
  if (!mayDelete || !deletedModels.every((item) => item.canEditInCaptureMode(entityManager))) {
    return showUpdatePaperItemAlert({ paper: model, permissionName: 'paperItem/update/deleted' });
  }
  // A relationship between two cut items is found from both ends; the Set keeps it once.
  const relationships = [...new Set(deletedModels.flatMap((item) => item.getRelationshipModels(entityManager).models))];
  // Has to come before the deletion, because the snapshot reads the tree and its places from the
  // map.
  const record = fill(map, roots, data, { action: 'cut', deletedModels, relationships, deleted: !keepModels });
  // On a capture map the typing goes on from the parent.
  const heir = model.isCaptureTheme() && roots.length === 1 ? roots[0]?.getParentModel(entityManager) : undefined;
  map.selectionHandler.selectModels(heir ? [heir] : []);
  if (keepModels) return mark(map, record, true);
  // Only the roots are updated, yet pasteBranches expects the descendants to have left the map as
  // well.
  inOneStep(map, (step) => {
    for (const root of roots) step.update(root, { deleted: true });
  });
}

/** The branches, while these are still the words that were copied with them; else a branch for each line. */
export function paste(map: PaperView, items: readonly PaperItem[], words: string): void {
  const record = PaperClipboard.find(words, map.entityManager);
  // Leaves out items that are no longer on the map, and those marked as cut, which would otherwise
  // end up below themselves.
  const targets = items.filter(
    (item) => map.paperItems.get(item.id) === item && takesChildren(map, item) && !item.marks.cut,
  );
  if (!targets.length || !words.trim() || !doAddPermissionCheck(map)) return;
  const pasted = record ? pasteBranches(map, record, targets) : pasteWords(map, words, targets);
  if (pasted?.length) map.trigger('branchesPlaced', pasted);
}

/** Not when the map that the branches were cut from is gone since, or closed to this person: copies have to do. */
function canMove({ entityManager }: PaperView, { deletedModels: paperItems }: ClipboardRecord): boolean {
  // A cut takes from one map, so the first item speaks for all of them.
  const from = entityManager.getCollection('PAPER').get(paperItems[0]?.getPaperId());
  return from?.canDeletePaperItems({ paperItems, checkDescendants: false, entityManager }) ?? false;
}

/** What was cut moves to the first target; every further one, and every further paste, gets copies. */
function pasteBranches(
  map: PaperView,
  record: ClipboardRecord,
  targets: readonly PaperItem[],
): readonly PaperItem[] | undefined {
  const { paperItems, model } = map;
  const isMove = record.action === 'cut' && canMove(map, record);
  // Something has been brought back, or deleted, since the cut.
  if (isMove && record.deletedModels.some(({ id }) => record.deleted === Boolean(paperItems.get(id)))) return undefined;
  // Only a deleted cut gets this far from another map. Items that were merely marked are not found
  // in this one, so the check above compares false with false and ends the paste.
  const isFromElsewhere = isMove && record.paperItems.some((root) => root.getPaperId() !== model.id);
  const pasted = inOneStep(
    map,
    (step) =>
      targets.flatMap((target, index) => {
        unfold(map, step, target);
        if (isMove && index === 0) return move(map, step, record, target);
        return record.clonedTree.map((tree) => {
          // Asked anew for each tree, since the one added before it is now the lowest sibling.
          const { values, flips } = placeUnder(map, target, tree.attributes);
          return addCopy(map, step, tree, values, flips);
        });
      }),
    { undoable: !isFromElsewhere },
  );
  // Also when copies had to do: after its first paste a cut never moves anything.
  record.action = 'copy';
  if (isMove && !record.deleted) mark(map, record, false);
  return pasted;
}

function pasteWords(map: PaperView, words: string, targets: readonly PaperItem[]): readonly PaperItem[] | undefined {
  // A run of line breaks counts as one, so empty lines and the pairs of other systems make no
  // branches.
  const lines = words.split(/[\r\n]+/);
  const isLong = lines.some((line) => line.trim().length > PaperItem.MaxTextLength);
  if (isLong) tellFull(PaperItem.MaxTextLength);
  else if (lines.length > mostLines) showToast(i18n.getSingular('This text has too many lines to become branches.'));
  if (isLong || lines.length > mostLines) return undefined;
  const outline = readOutline(lines);
  return inOneStep(map, (step) => {
    const add = ({ text, children }: Written, parent: PaperItem, place: Place): PaperItem => {
      const { values } = placeUnder(map, parent, place);
      // The place and parent in values come last, so that they win over the styles taken from the
      // parent.
      const item = step.add({ type: 'node', ...parentStyles(map, parent), ...labelValues(text), ...values });
      // Twigs get the place of their main branch, which keeps them on its side.
      for (const child of children) add(child, item, place);
      return item;
    };
    return targets.flatMap((target) => {
      unfold(map, step, target);
      // placeForNew counts the children again for each branch, which is what spreads a list over
      // both sides.
      return outline.map((branch) => add(branch, target, placeForNew(map, target)));
    });
  });
}

type Place = Pick<PaperItem['attributes'], 'relative' | 'position'>;

/** Main branches are to share both sides of the central idea. */
export function placeForNew({ paperItems }: PaperView, parent: PaperItem): Place {
  const children = paperItems.childrenOf(parent.id);
  const onRight = children.filter((child) => child.getX() > 0).length;
  // With two of three children on the right 4 > 3 sends the next one left. A tie goes right, and
  // so does the first child of all.
  const place = { x: 2 * onRight > children.length ? -reach : reach, y: 0 };
  return { relative: place, position: place };
}

/** As the last child, on the side of the target. Below the central idea a branch keeps its side. */
export function placeUnder(map: PaperView, target: PaperItem, source: Place): { values: ItemValues; flips: boolean } {
  const { x } = source.relative ?? source.position;
  // The central idea is no node, so nothing flips there. Below a branch on the left (x = -240) a
  // source at x = 240 flips.
  const flips = target.isNode() && map.placeOf(target).x > 0 !== x > 0;
  // Subtracting from 0 keeps an x of 0 from becoming -0.
  const side = flips ? 0 - x : x;
  const siblings = map.paperItems.childrenOf(target.id).map((child) => map.placeOf(child));
  const lowest = siblings.reduce((most, at) => (at.x > 0 === side > 0 ? Math.max(most, at.y) : most), -Infinity);
  // Below a lowest sibling at 40 the branch gets y = 100; with none on that side the maximum stays
  // -Infinity and y becomes -30.
  const relative = { x: side, y: Number.isFinite(lowest) ? lowest + siblingGap : -siblingGap / 2 };
  return { values: { ...asLastChild(map, target), relative, controlPoints: null }, flips };
}

function addCopy(
  map: PaperView,
  step: Step,
  { attributes, children }: Snapshot,
  values: ItemValues,
  flips: boolean,
): PaperItem {
  // The order counts: values override the mirrored place, so a root stands where placeUnder put
  // it.
  const item = step.add({ ...createCloneData(attributes), ...(flips && mirrored(attributes)), ...values });
  // Not awaited: the files follow after the step, on an item that already exists.
  void cloneAttachmentsAndCoverImage(map, attributes, item);
  // Children keep their place towards the parent, at most mirrored, so a new parentId is all they
  // need.
  for (const child of children) addCopy(map, step, child, { parentId: item.id }, flips);
  return item;
}

function move(map: PaperView, step: Step, record: ClipboardRecord, target: PaperItem): readonly PaperItem[] {
  const paperId = map.model.id;
  const roots = new Set(record.paperItems);
  let flips = false;
  for (const item of record.deletedModels) {
    const place = roots.has(item) ? placeUnder(map, target, item.attributes) : undefined;
    // A descendant has no place of its own here and keeps the answer of the root before it.
    flips = place?.flips ?? flips;
    const values = { ...(flips && mirrored(item.attributes)), ...place?.values, paperId };
    step.patch(item, [...(record.deleted ? [restoration] : []), ...patchesFor(item, values)]);
  }
  // Asked after the loop, when the moved items belong to this map. A relationship with one end
  // elsewhere is left as it is.
  const isHere = (id: string | null): boolean => map.paperItems.get(id)?.getPaperId() === paperId;
  for (const line of record.relationships) {
    const hasEnds = isHere(line.get('sourceId')) && isHere(line.get('targetId'));
    if (!hasEnds || !map.may('paperItem/update/deleted', line)) continue;
    step.patch(line, [...(record.deleted ? [restoration] : []), ...patchesFor(line, { paperId })]);
  }
  return record.paperItems;
}
