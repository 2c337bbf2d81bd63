import { changedPatches } from '../../../../shared/derive/change';
import type { Patch } from '../../../../shared/protocol/patch';
import { settle } from '../../../base/halvoran/settle';
import type { PaperItem } from '../../../model/paper_item';
import type { PaperView } from '../paper';

export type ItemValues = Partial<PaperItem['attributes']>;

export interface Step {
  /** On this map and by this person, unless the attributes say otherwise. */
  add(attributes: ItemValues): PaperItem;
  /** Writes the values that differ. */
  update(item: PaperItem, values: ItemValues): void;
  patch(item: PaperItem, patches: readonly Patch[]): void;
}

export const patchesFor = (item: PaperItem, values: ItemValues): Patch[] => changedPatches(item.attributes, values);

/** The map need not be on screen. */
type Writer = Pick<PaperView, 'model' | 'entityManager'>;

export const newItem = ({ model, entityManager }: Writer, attributes: ItemValues) =>
  ({
    entityType: 'PAPER_ITEM',
    attributes: { paperId: model.id, createdBy: entityManager.user?.id ?? '', ...attributes },
    populateCreatedByObject: true,
  }) as const;

/** One action of a person: its changes are sent together, laid out once and undone at once. If it fails, none of them is left. */
export function inOneStep<T>(map: Writer, run: (step: Step) => T, { undoable = true } = {}): T {
  const { entityManager } = map;
  const batchId = entityManager.beginBatch();
  const step: Step = {
    add: (attributes) => entityManager.addEntity({ ...newItem(map, attributes), batchId }),
    update: (item, values) => step.patch(item, patchesFor(item, values)),
    patch: (entity, patches) => {
      if (patches.length) entityManager.updateEntity({ entity, patches, batchId, undoable });
    },
  };
  return entityManager.compound(() =>
    settle(() => {
      try {
        const result = run(step);
        entityManager.commitBatch({ batchId });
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
