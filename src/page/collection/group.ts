import { Collection } from '../base/halvoran/collection';
import type { Group } from '../model/group';
import { ancestorIds } from './ancestors';
import type { EntityStore } from './entities';

export class CollectionGroup extends Collection<Group> {
  protected override get indexRules() {
    return indexRules;
  }

  filterByProjectId(projectId: string): this {
    return this.result(this.indexed('projectId', projectId));
  }

  /** The categories directly below, or all that have it above them. Null gives those of the top level. */
  filterByParentId(parentId: string | null, areDescendantsIncluded = false): this {
    if (parentId === null) return this.filtered((group) => !group.hasParent());
    if (!areDescendantsIncluded) return this.result(this.indexed('parentId', parentId));
    return this.filtered((group) => this.getParentIds(group).includes(parentId));
  }

  filterByNotArchived(entityManager: EntityStore): this {
    return this.filtered((group) => !group.isArchived(entityManager));
  }

  filterByArchived(entityManager: EntityStore): this {
    return this.filtered((group) => group.isArchived(entityManager));
  }

  orderByName(): this {
    return this.sortedByName(({ attributes }) => attributes.name);
  }

  /** Categories without a position come last. */
  orderByListPosition(): this {
    return this.sortedByPlace(({ attributes }) => attributes.listPosition);
  }

  /** The known categories above this one, from the top-most to the direct parent. */
  getParentIds(group: Group): string[] {
    return ancestorIds(group, (id) => this.get(id));
  }

  /** The top-most category known above this one, or the category itself. */
  getFirstParent(group: Group): Group {
    return this.get(this.getParentIds(group)[0]) ?? group;
  }
}

const indexRules = {
  projectId: {
    reads: ['projectId'],
    keysOf: ({ projectId }: Group['attributes']) => [projectId],
  },
  parentId: {
    reads: ['parentId'],
    keysOf: ({ parentId }: Group['attributes']) => [parentId],
  },
} as const;
