/*
 * Shows the tasks linked to a map item as a column of cards and lets them be put in another order.
 * Which tasks are listed, and where, comes from the links of the item, so both a change of those
 * links and a change of a linked task can ask for a new drawing. A drop writes a position into the
 * item's link and leaves the task itself as it is.
 */
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { Settled } from '../../base/halvoran/collection';
import type { EntityStore } from '../../collection/entities';
import {
  calculatePaperItemTaskListPosition,
  getPaperItemOrderedTasks,
} from '../../model/list_positions/list_positions';
import type { PaperItem } from '../../model/paper_item';
import type { Task } from '../../model/task';
import { ColumnGroup, type TaskDrop } from '../column/column_group';
import type { PaperView } from '../paper/paper';

export const listedTasksOf = (paperItem: PaperItem, entityManager: EntityStore): Task[] =>
  getPaperItemOrderedTasks({ paperItem, entityManager }).models.filter(
    (task) => !task.isCompletedAndHidden(entityManager),
  );

/** The tasks in the box of a branch, in the order of its links. */
export class TaskListColumnGroupView extends ColumnGroup {
  constructor(
    private readonly map: PaperView,
    private readonly paperItem: PaperItem,
  ) {
    super({
      entityManager: map.entityManager,
      identifier: `${paperItem.id}-task-list`,
      name: paperItem.getText(),
      connectWithSelectors: null,
      scrollOpts: null,
      limit: Infinity,
      showZone: false,
      showProjectBreadcrumb: false,
    });
    this.el.classList.add('task-list-column-group');
    this.listenTo(paperItem, 'change:linkedEntities', () => this.renderTasks());
    // The right to move cards is asked of the map, so cards already drawn may show the wrong state
    // after this change.
    this.listenTo(map.model, 'change:permissions', () => this.cards.redrawAll());
  }

  filterTasks(): readonly Task[] {
    return listedTasksOf(this.paperItem, this.entityManager);
  }

  protected override isColumnUpdateNeeded({ added, changed, removed }: Settled<Task>): boolean {
    const ids = new Set(this.paperItem.getTaskIds());
    // Tasks that this item does not link to leave the column as it is.
    return [added, changed, removed].some((tasks) => tasks.some(({ id }) => ids.has(id)));
  }

  override isTaskReadOnly(): boolean {
    // Moving a card changes the links of the item, so the right to do that decides, and the answer
    // is the same for each card.
    return !this.map.may('paperItem/update/linkedEntities', this.paperItem);
  }

  /** The map takes the cards of other lists. */
  override canReceive(): boolean {
    return false;
  }

  override onTaskDrop({ task, previousTaskId, nextTaskId }: TaskDrop): void {
    const { paperItem, entityManager } = this;
    // The link may have gone while the card was dragged, and the patch below would have no entry
    // to change.
    if (!paperItem.getTaskIds().includes(task.id)) return;
    const place = { previousTaskId, nextTaskId, ignoreTaskId: task.id };
    const position = calculatePaperItemTaskListPosition({ ...place, paperItem, entityManager });
    // A card dropped back into its old place writes nothing.
    if (position === paperItem.getTaskListPosition(task.id)) return;
    const builder = new PatchBuilder().updateByObject(
      'linkedEntities',
      { entityId: task.id },
      'listPosition',
      position,
    );
    entityManager.updateEntity({ entity: paperItem, patches: builder.getPatches() });
  }
}
