import type { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { EntityStore } from '../../collection/entities';
import type { PaperItem } from '../paper_item';
import { BentPaperItem } from './bent';
import type { PaperItemAttributes } from './record';

/** A line between two items. */
export class Relationship extends BentPaperItem {
  constructor(attributes?: PaperItemAttributes) {
    super(attributes && { ...attributes, type: 'relationship' }, {
      boxShape: null,
      edgeStyle: 'dashed',
      arrowStartStyle: 'dot',
      arrowEndStyle: 'arrow',
    });
  }

  getSourceId(): string | null {
    return this.get('sourceId');
  }

  getTargetId(): string | null {
    return this.get('targetId');
  }

  getSourceModel(entityManager: EntityStore): PaperItem | undefined {
    return entityManager.getCollection('PAPER_ITEM').get(this.getSourceId());
  }

  getTargetModel(entityManager: EntityStore): PaperItem | undefined {
    return entityManager.getCollection('PAPER_ITEM').get(this.getTargetId());
  }

  setSourceId(entityManager: EntityStore, id: string, builder?: PatchBuilder): void {
    if (this.validateId(entityManager, id)) this.updateProperty(entityManager, 'sourceId', id, builder);
  }

  setTargetId(entityManager: EntityStore, id: string, builder?: PatchBuilder): void {
    if (this.validateId(entityManager, id)) this.updateProperty(entityManager, 'targetId', id, builder);
  }

  /** Only the central idea and branches can be an end. */
  validateId(entityManager: EntityStore, id: string | null | undefined): boolean {
    if (!id) {
      console.log('source/target id cannot be null');
      return false;
    }
    const type = entityManager.getCollection('PAPER_ITEM').get(id)?.getType();
    const isEnd = type === 'node' || type === 'mainidea';
    if (!isEnd) console.log('source/target id must be existing model');
    return isEnd;
  }
}
