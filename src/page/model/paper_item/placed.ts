import type { Point } from '../../../shared/protocol/fields/entries';
import type { EntityStore } from '../../collection/entities';
import type { CollectionPaperItem } from '../../collection/paper_item';
import type { PaperItem } from '../paper_item';
import { PaperItemRecord } from './record';

/** Where an item stands among the others, as its record has it. Where it is seen, with the room that others need, only an open map knows. */
export abstract class PlacedPaperItem extends PaperItemRecord {
  getPosition(): Point | null {
    return this.get('relative');
  }

  getX(): number {
    return this.#place().x;
  }

  getY(): number {
    return this.#place().y;
  }

  getParentModel(entityManager: EntityStore): PaperItem | undefined {
    return entityManager.getCollection('PAPER_ITEM').get(this.getParentId());
  }

  getParent(entityManager: EntityStore): PaperItem | undefined {
    return this.getParentModel(entityManager);
  }

  getChildModels(entityManager: EntityStore): CollectionPaperItem {
    return entityManager.getCollection('PAPER_ITEM').filterChildModelsById(this.id);
  }

  isLeaf(entityManager: EntityStore): boolean {
    return this.getChildModels(entityManager).isEmpty();
  }

  isMainBranch(entityManager: EntityStore): boolean {
    return this.getParentModel(entityManager)?.getType() === 'mainidea';
  }

  /** Appends everything below the item, each item before its own children. */
  getDescendantModels(entityManager: EntityStore, list: PaperItem[] = []): PaperItem[] {
    return entityManager.getCollection('PAPER_ITEM').appendDescendants(this.id, list);
  }

  getRelationshipModels(entityManager: EntityStore): CollectionPaperItem {
    return entityManager.getCollection('PAPER_ITEM').filterRelationshipsById(this.id);
  }

  #place(): Point {
    return this.get('relative') ?? this.get('position');
  }
}
