import { clockwise, siblingsInOrder } from '../../shared/derive/branch_order';
import type { MapItems } from '../../shared/derive/forwarded_changes';
import type { PaperItemType } from '../../shared/protocol/fields/paper_item';
import type { Paper } from '../model/paper';
import type { PaperItem } from '../model/paper_item';
import { Category } from '../model/paper_item/category';
import { FloatingIdea } from '../model/paper_item/floatingidea';
import { Idea } from '../model/paper_item/mainidea';
import { Node } from '../model/paper_item/node';
import type { PaperItemAttributes } from '../model/paper_item/record';
import { Relationship } from '../model/paper_item/relationship';
import { CollectionTree } from './tree_queries';

type PaperItemClass = new (attributes?: PaperItemAttributes) => PaperItem;

const classes: Readonly<Record<PaperItemType, PaperItemClass>> = {
  mainidea: Idea,
  node: Node,
  relationship: Relationship,
  category: Category,
  floatingidea: FloatingIdea,
};

const attributesOf = ({ attributes }: PaperItem): PaperItem['attributes'] => attributes;

/** The items of all loaded maps. */
export class CollectionPaperItem extends CollectionTree<PaperItem> {
  /**
   * The items of one map as plain records, for the rules that the service shares. Those of others may name them too, but nothing that
   * happens here reaches there.
   */
  sourceOf(paperId: string | null | undefined): MapItems {
    const here = (items: readonly PaperItem[]) =>
      items.filter(({ attributes }) => attributes.paperId === paperId).map(({ attributes }) => attributes);
    return {
      get: (id) => here(this.modelsByIds([id]))[0],
      childrenOf: (id) => here(this.childrenOf(id)),
      relationshipsOf: (id) => here(this.indexed('end', id)),
      categoriesOf: (id) => here(this.indexed('member', id)),
    };
  }

  protected override get indexRules() {
    return indexRules;
  }

  protected override siblingsInOrder(siblings: readonly PaperItem[]): readonly PaperItem[] {
    return siblingsInOrder(siblings, attributesOf);
  }

  /** The class that a stored record becomes; none for a kind that this program does not know. */
  getModelForType(attributes: { type?: unknown } | null | undefined): PaperItemClass | undefined {
    const type = attributes?.type;
    return typeof type === 'string' && isKnownType(type) ? classes[type] : undefined;
  }

  getModelById(id: string | null | undefined): PaperItem | undefined {
    return this.get(id);
  }

  filterByPaperId(paperId: string): this {
    return this.result(this.indexed('paperId', paperId));
  }

  filterByType(type: PaperItemType): this {
    return this.filtered(({ attributes }) => attributes.type === type);
  }

  filterByPaperIdAndType(paperId: string, type: PaperItemType): this {
    return this.filterByPaperId(paperId).filterByType(type);
  }

  filterByPaperIdAndTypes(paperId: string, types: readonly PaperItemType[]): this {
    return this.filterByPaperId(paperId).filtered(({ attributes }) => types.includes(attributes.type));
  }

  /** The items of the map without a parent, the central idea first. */
  filterRootsByPaperId(paperId: string): this {
    return this.filterByPaperId(paperId)
      .filtered(({ attributes }) => !attributes.parentId)
      .sorted(({ attributes }) => attributes.type !== 'mainidea');
  }

  filterRootsByPaperIdAndType(paperId: string, type: PaperItemType): this {
    return this.filterRootsByPaperId(paperId).filterByType(type);
  }

  /** Central ideas and branches that hang on something; ideas kept for later have no parent. */
  filterOutOrphans(): this {
    return this.filtered(
      ({ attributes: { type, parentId } }) => type === 'mainidea' || (type === 'node' && Boolean(parentId)),
    );
  }

  filterOutOrphansForPaperId(paperId: string): this {
    return this.filterByPaperId(paperId).filterOutOrphans();
  }

  /** The relationships that start or end at the item. */
  filterRelationshipsById(id: string): this {
    return this.result(this.indexed('end', id));
  }

  filterCategoriesByMemberId(id: string): this {
    return this.result(this.indexed('member', id));
  }

  /** The ideas to be seen where these are presented: a category or relationship alone would be a line around or between nothing. */
  presentedBy(items: readonly PaperItem[]): PaperItem[] {
    const ids = items.flatMap(({ id, attributes: { type, sourceId, targetId, categoryMembers } }) =>
      type === 'category' ? categoryMembers : type === 'relationship' ? [sourceId, targetId] : [id],
    );
    return [...new Set(ids)].flatMap((id) => this.get(id) ?? []);
  }

  filterByLinkedEntities(entityId: string): this {
    return this.result(this.indexed('linkedEntity', entityId));
  }

  /** The oldest first, in whatever order they have come here. */
  filterByLinkedTaskId(taskId: string): this {
    return this.filterByLinkedEntities(taskId)
      .sorted(({ id }) => id)
      .sorted(({ attributes }) => attributes.createdAt);
  }

  filterByHasTasks(): this {
    return this.filtered((item) => item.getTaskIds().length > 0);
  }

  /** Levels from the central idea as the layout counted them: positive on its right, negative on its left. */
  filterByDepth(depth: number): this {
    return this.filtered(({ marks }) => marks.depth === depth);
  }

  excludePaperItem(id: string): this {
    return this.filtered((item) => item.id !== id);
  }

  /** Siblings down the right side and up the left side, as the main branches stand around the central idea. */
  orderByPositionClockwise({ model }: { model: Pick<Paper, 'getThemeId'> }): this {
    return this.result(clockwise(this.models, attributesOf, model.getThemeId()));
  }
}

const isKnownType = (type: string): type is PaperItemType => Object.hasOwn(classes, type);

type Attributes = PaperItem['attributes'];

const indexRules = {
  paperId: { reads: ['paperId'], keysOf: ({ paperId }: Attributes) => [paperId] },
  parentId: { reads: ['parentId'], keysOf: ({ parentId }: Attributes) => [parentId] },
  end: { reads: ['sourceId', 'targetId'], keysOf: ({ sourceId, targetId }: Attributes) => [sourceId, targetId] },
  member: { reads: ['categoryMembers'], keysOf: ({ categoryMembers }: Attributes) => categoryMembers },
  linkedEntity: {
    reads: ['linkedEntities'],
    keysOf: ({ linkedEntities }: Attributes) => linkedEntities.map(({ entityId }) => entityId),
  },
} as const;
