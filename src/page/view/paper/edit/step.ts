import { changedPatches, updatePatch, withFrom } from '../../../../shared/derive/change';
import { isPlace } from '../../../../shared/protocol/kinds';
import type { BranchPosition } from '../../../../shared/protocol/message';
import type { Patch } from '../../../../shared/protocol/patch';
import { settle } from '../../../base/halvoran/settle';
import type { PaperItem } from '../../../model/paper_item';
import type { PaperView } from '../paper';

export type ItemValues = Partial<PaperItem['attributes']>;

export type BranchPlace = Pick<ItemValues, 'parentId' | 'relative'>;

/** A branch that a step has put somewhere, and where it was stored before. */
export interface Placed {
  item: PaperItem;
  before?: BranchPlace;
}

/** What a step moves besides its own things: it stays where somebody else has put it meanwhile. */
export type MovedBranch = Required<BranchPosition>;

export interface Step {
  /** On this map and by this person, unless the attributes say otherwise. */
  add(attributes: ItemValues): PaperItem;
  /** Writes the values that differ. */
  update(item: PaperItem, values: ItemValues): void;
  patch(item: PaperItem, patches: readonly Patch[]): void;
  /** Stores an item that has waited for its text. */
  keep(draft: PaperItem): void;
}

export const patchesFor = (item: PaperItem, values: ItemValues): Patch[] => changedPatches(item.attributes, values);

/** The map need not be on screen. */
type Writer = Pick<PaperView, 'model' | 'entityManager'> & Partial<Pick<PaperView, 'placesAround'>>;

export const newItem = ({ model, entityManager }: Writer, attributes: ItemValues) =>
  ({
    entityType: 'PAPER_ITEM',
    attributes: {
      paperId: model.id,
      createdBy: entityManager.user?.id ?? '',
      ...(attributes.type === 'node' && { clearOfLines: true }),
      ...attributes,
    },
    populateCreatedByObject: true,
  }) as const;

const placing: readonly string[] = ['/relative', '/parentId'];

/**
 * Whoever moves a branch means its parent, too, from which the place counts. Where only its box grows, it stays with whoever has moved it
 * meanwhile.
 */
function placedPatches(item: PaperItem, patches: readonly Patch[]): readonly Patch[] {
  const names = patches.map(({ path }) => path.slice(1));
  if (!names.includes('relative') || names.includes('parentId')) return patches;
  if (names.every(isPlace)) return [updatePatch('parentId', item.getParentId()), ...patches];
  return patches.map((patch) => (patch.path === '/relative' ? withFrom(patch, item.get('relative')) : patch));
}

const shaping: readonly string[] = ['/text', '/richText', '/boxShape'];

/** What gets another name or a box is from then on laid out with room for all lines, which an undo takes back. */
function clearedPatches(item: PaperItem, patches: readonly Patch[]): readonly Patch[] {
  const isNew = item.isNode() && !item.get('clearOfLines') && patches.some(({ path }) => shaping.includes(path));
  return isNew ? [...patches, updatePatch('clearOfLines', true)] : patches;
}

/** Stores where branches stand, in the step that is open. */
export function storePlaces(
  { model, entityManager }: Writer,
  moved: readonly MovedBranch[],
  { undoable = true, follows }: { undoable?: boolean; follows?: readonly string[] } = {},
): void {
  if (!moved.length) return;
  const data = (paperItems: readonly BranchPosition[]) => ({ paperId: model.id, paperItems: [...paperItems] });
  const before = moved.map(({ paperItemId, relative, from }) => ({ paperItemId, relative: from ?? relative }));
  if (undoable) entityManager.undoManager.addPlaces('SYNC_POSITIONS', data(before), data(moved));
  entityManager.queueCustomMessage({ messageType: 'SYNC_POSITIONS', data: data(moved), ...(follows && { follows }) });
}

/**
 * One action of a person: its changes are sent together, laid out once and undone at once. If it fails, none of them is left. What it
 * puts somewhere stays there among the others.
 */
export function inOneStep<T>(map: Writer, run: (step: Step) => T, { undoable = true } = {}): T {
  const { entityManager } = map;
  const batchId = entityManager.beginBatch();
  const placed = new Map<PaperItem, Placed>();
  const place = (item: PaperItem, before?: BranchPlace): void => {
    if (item.isNode() && !placed.has(item)) placed.set(item, { item, ...(before && { before }) });
  };
  const step: Step = {
    add: (attributes) => {
      const item = entityManager.addEntity({ ...newItem(map, attributes), batchId });
      place(item);
      return item;
    },
    update: (item, values) => step.patch(item, patchesFor(item, values)),
    patch: (entity, patches) => {
      if (!patches.length) return;
      if (patches.some(({ path }) => placing.includes(path))) place(entity, { ...entity.attributes });
      entityManager.updateEntity({
        entity,
        patches: clearedPatches(entity, placedPatches(entity, patches)),
        batchId,
        undoable,
      });
    },
    keep: (draft) => {
      entityManager.keepDraft(draft, { batchId });
      place(draft);
    },
  };
  return entityManager.compound(() =>
    settle(() => {
      try {
        const result = run(step);
        const follows = entityManager.commitBatch({ batchId });
        storePlaces(map, map.placesAround?.([...placed.values()]) ?? [], { undoable, follows });
        return result;
      } catch (error) {
        entityManager.rollbackBatch(batchId);
        throw error;
      }
    }),
  );
}

/** What is put into a folded branch is to be seen there. */
export function unfold(map: PaperView, step: Step, item: PaperItem): void {
  if (!item.isCollapsed()) return;
  if (map.may('paperItem/update/collapsed', item)) step.update(item, { collapsed: false });
  else item.setCollapsed(map.entityManager, false);
}
