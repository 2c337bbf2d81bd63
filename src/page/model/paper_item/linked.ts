import { LIST_POSITION_INCREMENT } from '../../../shared/derive/list_position';
import type { LinkedEntity } from '../../../shared/protocol/fields/entries';
import { type LinkedEntityType, LinkedEntityTypes } from '../../../shared/protocol/fields/paper_item';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { EntityStore } from '../../collection/entities';
import type { CollectionPaperItem } from '../../collection/paper_item';
import { calculateNextPaperItemTaskListPosition, getPaperItemOrderedTasks } from '../list_positions/list_positions';
import { PicturedPaperItem } from './pictured';

/** What an item is linked to: tasks, other items, and the categories around it. */
export abstract class LinkedPaperItem extends PicturedPaperItem {
  getLinkedEntityIdsByType(type: string): string[] {
    return this.get('linkedEntities')
      .filter(({ entityType }) => entityType === type)
      .map(({ entityId }) => entityId);
  }

  /** Links to other items; links of older records go to whole maps. */
  getLinkIds(): string[] {
    return this.get('linkedEntities')
      .filter(({ entityType }) => entityType === 'PAPER_ITEM' || entityType === 'PAPER')
      .map(({ entityId }) => entityId);
  }

  getLinksCount(): number {
    return this.getLinkIds().length;
  }

  /** With `previous`, as they were before the change that is being told. */
  getTasks(previous = false): LinkedEntity[] {
    const entries = previous ? this.previous('linkedEntities') : this.get('linkedEntities');
    return entries.filter(({ entityType }) => entityType === 'TASK');
  }

  getTaskIds(previous = false): string[] {
    // In older records one may stand twice, linked by two people at once.
    return [...new Set(this.getTasks(previous).map(({ entityId }) => entityId))];
  }

  getLinkedTaskIds(previous = false): string[] {
    return this.getTaskIds(previous);
  }

  getTaskListPosition(taskId: string): number | null | undefined {
    return this.getTasks().find(({ entityId }) => entityId === taskId)?.listPosition;
  }

  /** Whether a task is linked that is neither archived itself nor in something that is. */
  hasTasks(entityManager: EntityStore, previous = false): boolean {
    const ids = this.getTaskIds(previous);
    if (!ids.length) return false;
    const paperItem = {
      getPaperId: () => this.getPaperId(),
      getTaskIds: () => ids,
      getTaskListPosition: () => null,
    };
    return !getPaperItemOrderedTasks({ paperItem, entityManager }).isEmpty();
  }

  hasTasksAndBoardSupportsTaskBarV2(entityManager: EntityStore): boolean {
    return this.#supportsTaskBarV2(entityManager) && this.hasTasks(entityManager);
  }

  addLinkedEntity(entityManager: EntityStore, entityId: string, type: LinkedEntityType, builder?: PatchBuilder): void {
    if (!isLinkedEntityType(type) || this.#isLinked(entityId, type)) return;
    const patches = builder ?? new PatchBuilder();
    const entry: LinkedEntity = { entityId, entityType: type };
    if (type === 'TASK' && this.#supportsTaskBarV2(entityManager)) {
      // Tasks that the same list adds stand between the last one and this one.
      const added = patches
        .getPatches()
        .filter(({ op, path }) => op === 'ADD' && path === '/linkedEntities/_p0').length;
      const next = calculateNextPaperItemTaskListPosition({ paperItem: this, entityManager });
      entry.listPosition = next + added * LIST_POSITION_INCREMENT;
      // On an organic map the first one makes a box of a name.
      if (!added && this.isNode() && !this.get('clearOfLines')) patches.update('clearOfLines', true);
    }
    // Somebody else may link the same at this moment.
    patches.add('linkedEntities', entry, { entityId, entityType: type });
    if (!builder) this.endEdit(entityManager, patches);
  }

  removeLinkedEntity(
    entityManager: EntityStore,
    entityId: string,
    type: LinkedEntityType,
    builder?: PatchBuilder,
  ): void {
    if (!isLinkedEntityType(type) || !this.#isLinked(entityId, type)) return;
    const patches = builder ?? new PatchBuilder();
    patches.removeByObject('linkedEntities', { entityId, entityType: type });
    if (!builder) this.endEdit(entityManager, patches);
  }

  addLinkedPaperItem(entityManager: EntityStore, itemId: string): void {
    this.addLinkedEntity(entityManager, itemId, 'PAPER_ITEM');
  }

  removeLinkedPaperItem(entityManager: EntityStore, itemId: string): void {
    this.removeLinkedEntity(entityManager, itemId, 'PAPER_ITEM');
  }

  addTask(entityManager: EntityStore, taskId: string): void {
    this.addLinkedEntity(entityManager, taskId, 'TASK');
  }

  removeTask(entityManager: EntityStore, taskId: string): void {
    this.removeLinkedEntity(entityManager, taskId, 'TASK');
  }

  addTasks(entityManager: EntityStore, taskIds: readonly string[], builder?: PatchBuilder): void {
    const patches = builder ?? new PatchBuilder();
    for (const taskId of new Set(taskIds)) this.addLinkedEntity(entityManager, taskId, 'TASK', patches);
    if (!builder) this.endEdit(entityManager, patches);
  }

  removeTasks(entityManager: EntityStore, taskIds: readonly string[]): void {
    const patches = new PatchBuilder();
    for (const taskId of new Set(taskIds)) this.removeLinkedEntity(entityManager, taskId, 'TASK', patches);
    this.endEdit(entityManager, patches);
  }

  getCategoryMembers(): string[] {
    return this.get('categoryMembers');
  }

  /** The categories that list the item. */
  getCategoryModels(entityManager: EntityStore): CollectionPaperItem {
    return entityManager.getCollection('PAPER_ITEM').filterCategoriesByMemberId(this.id);
  }

  addCategoryMember(entityManager: EntityStore, itemId: string, builder?: PatchBuilder): void {
    this.addCategoryMembers(entityManager, [itemId], builder);
  }

  removeCategoryMember(entityManager: EntityStore, itemId: string, builder?: PatchBuilder): void {
    this.removeCategoryMembers(entityManager, [itemId], builder);
  }

  addCategoryMembers(entityManager: EntityStore, itemIds: readonly string[], builder?: PatchBuilder): void {
    const patches = builder ?? new PatchBuilder();
    const members = new Set(this.getCategoryMembers());
    for (const itemId of itemIds) if (!members.has(itemId)) patches.add('categoryMembers', itemId);
    if (!builder) this.endEdit(entityManager, patches);
  }

  removeCategoryMembers(entityManager: EntityStore, itemIds: readonly string[], builder?: PatchBuilder): void {
    const patches = builder ?? new PatchBuilder();
    const members = new Set(this.getCategoryMembers());
    for (const itemId of itemIds) if (members.has(itemId)) patches.removeByValue('categoryMembers', itemId);
    if (!builder) this.endEdit(entityManager, patches);
  }

  /** Called on an item that is being removed: it leaves its category, and a category without members goes with it. */
  cleanUpRemovedPaperItem(entityManager: EntityStore): void {
    const category = this.getCategoryModels(entityManager).first();
    if (!category) return;
    category.removeCategoryMember(entityManager, this.id);
    if (!category.getCategoryMembers().length) category.updateProperty(entityManager, 'deleted', true);
  }

  #isLinked(id: string, type: LinkedEntityType): boolean {
    return this.getLinkedEntityIdsByType(type).includes(id);
  }

  #supportsTaskBarV2(entityManager: EntityStore): boolean {
    return this.getPaper(entityManager)?.supportsTaskBarV2() ?? false;
  }
}

function isLinkedEntityType(type: string): boolean {
  const isValid = Object.hasOwn(LinkedEntityTypes, type);
  if (!isValid) console.log('type must be valid LinkedEntityTypes');
  return isValid;
}
