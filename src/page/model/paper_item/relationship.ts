/*
 * Models a line that joins two map items by their ids and looks those items up in the store when
 * asked. Its style getters take the inherited answer first and fall back to the usual dashed line
 * with dot and arrow only while the record itself holds no line style. New ends pass through
 * `validateId` before they become patches.
 */
import type { ArrowStyle, EdgeStyle } from '../../../shared/protocol/fields/paper_item';
import type { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { EntityStore } from '../../collection/entities';
import type { PaperItem } from '../paper_item';
import { BentPaperItem } from './bent';
import type { PaperItemAttributes } from './record';

/** How a new one is drawn. */
const usualLine = { edgeStyle: 'dashed', arrowStartStyle: 'dot', arrowEndStyle: 'arrow' } as const;

/** A line between two items. */
export class Relationship extends BentPaperItem {
  constructor(attributes?: PaperItemAttributes) {
    super(attributes && { ...attributes, type: 'relationship' }, { boxShape: null, ...usualLine });
  }

  /** Earlier versions took all three at each change of the map's style. Whoever wants none of them has chosen "none". */
  get #lineWithoutChoice(): Partial<typeof usualLine> {
    const { edgeStyle, arrowStartStyle, arrowEndStyle } = this.attributes;
    // One choice switches off the whole fallback: with `arrowStartStyle` 'none' and the other two
    // null, the result is empty, so the edge doesn't turn dashed.
    return (edgeStyle ?? arrowStartStyle ?? arrowEndStyle) ? {} : usualLine;
  }

  override getEdgeStyle(): EdgeStyle | undefined {
    return super.getEdgeStyle() ?? this.#lineWithoutChoice.edgeStyle;
  }

  override getArrowStartStyle(): ArrowStyle | null | undefined {
    return super.getArrowStartStyle() ?? this.#lineWithoutChoice.arrowStartStyle;
  }

  override getArrowEndStyle(): ArrowStyle | null | undefined {
    return super.getArrowEndStyle() ?? this.#lineWithoutChoice.arrowEndStyle;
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
    // A refused id leaves the present end as it was and adds nothing to the builder; the caller
    // gets no error, only a log entry.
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
    // An id that the collection doesn't hold gives no type and is refused like a category, a
    // floating idea or another relationship.
    const type = entityManager.getCollection('PAPER_ITEM').get(id)?.getType();
    const isEnd = type === 'node' || type === 'mainidea';
    if (!isEnd) console.log('source/target id must be existing model');
    return isEnd;
  }
}
