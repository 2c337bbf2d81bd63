/*
 * Lists the tasks that one person has planned for one zone, and turns drops and new entries into
 * changes of that plan. A plan is an entry in the task's `zones` under the person's id, holding a
 * zone and a list position. Dropping a card checks the order, the rights and the assignment before
 * it writes to that entry, and adding a task prepares the same entry in advance. Both get their
 * position from `#positionAt`.
 */
import { i18n } from '../../../shared/i18n/current';
import type { Zone } from '../../../shared/protocol/fields/task';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Alert } from '../../base/alert/alert';
import type { Settled } from '../../base/halvoran/collection';
import { increment, track } from '../../base/tracking/tracking';
import type { FilterState } from '../../collection/filter_state';
import { calculateTaskZoneListPosition, getZoneOrderedTasks } from '../../model/list_positions/list_positions';
import type { OrderTasksBy } from '../../model/project';
import { Task } from '../../model/task';
import type { UploadStore } from '../../sync/upload/attachments';
import type { AddTaskOptions } from '../column/add_task';
import { ColumnGroup, type ListPlace, type TaskDrop } from '../column/column_group';
import { askOnTask, mayOnTask } from '../list/task_rights';

export interface ZoneOptions {
  entityManager: UploadStore;
  zone: Zone;
  assignedUserId: string;
  orderTasksBy: OrderTasksBy;
  filterState: FilterState;
}

/** The tasks that a person has planned for one zone. Only one's own can be changed. */
export class ActionZoneColumnGroup extends ColumnGroup {
  constructor(private readonly options: ZoneOptions) {
    const { zone, assignedUserId, entityManager } = options;
    const ownId = entityManager.user?.id;
    // Cards can be sorted only if the planner belongs to the signed-in user, whose own face is
    // also left off the cards.
    super({
      ...options,
      identifier: zone,
      name: Task.GetFriendlyZoneName(zone),
      sortable: assignedUserId === ownId,
      hideAssignmentUserId: ownId,
      showZone: false,
    });
  }

  filterTasks(): readonly Task[] {
    const { assignedUserId: userId } = this.options;
    // The options carry the zone and the order, by date or by position; the person's id is passed
    // under the name that the function expects.
    return getZoneOrderedTasks({ ...this.options, userId })
      .filterByState(this.filterState)
      .filterByNotCompleted().models;
  }

  /**
   * A task that has just left for another zone no longer passes `isHere`, since its entry already
   * names the new zone. The second check catches it through the change of `zones`, at the price
   * that any such change updates all three columns. It also catches a change of assignees.
   */
  protected override isColumnUpdateNeeded(news: Settled<Task>): boolean {
    const { zone, assignedUserId } = this.options;
    const isHere = (task: Task): boolean => task.getZones(assignedUserId)?.zone === zone;
    return (
      [news.added, news.changed, news.removed].some((tasks) => tasks.some(isHere)) ||
      news.changed.some((task) => news.hasChanged(task, 'zones', 'assigned'))
    );
  }

  override isTaskReadOnly(task: Task): boolean {
    return !mayOnTask(this.entityManager, task, 'task/update/zones');
  }

  override canCreateTask(): boolean {
    return this.options.assignedUserId === this.entityManager.user?.id;
  }

  override onTaskDrop({ task, isHere, isOnHeader, ...place }: TaskDrop): void {
    const { entityManager, zone, assignedUserId: userId, orderTasksBy } = this.options;
    // In a list ordered by date a drop cannot set a place. A card from elsewhere is still let in,
    // because its zone changes.
    if (isHere && orderTasksBy === 'date') {
      return Alert.warn(i18n.getSingular('You cannot custom order tasks if they are already ordered by due date'));
    }
    // The order matters: a card put back on its own header ends here before anything is asked, and
    // `#assign` comes last because it may already change the task.
    if ((isHere && isOnHeader) || !askOnTask(entityManager, task, 'task/update/zones') || !this.#assign(task)) return;
    const former = task.getZones(userId);
    // The task itself is ignored, as it may stand in this list already and must not count as its
    // own neighbour.
    const position = this.#positionAt(place, task.id);
    const builder = new PatchBuilder();
    // From "Now" to "Next" both the zone and the position are written, in one update. Within a
    // zone the position alone is written, and if that is unchanged the drop ends without a write.
    if (former?.zone !== zone) {
      builder.updateByKey('zones', userId, 'zone', zone);
      track('task planned', { zone });
      increment('#tasks planned');
    } else if (former.listPosition === position) return;
    builder.updateByKey('zones', userId, 'listPosition', position);
    entityManager.updateEntity({ entity: task, patches: builder.getPatches() });
  }

  override getInlineAddTaskOpts(place: ListPlace): AddTaskOptions {
    const { entityManager, zone, assignedUserId } = this.options;
    // Without an inbox the new task has no project.
    const projectId = entityManager.getCollection('PROJECT').findInbox()?.id ?? null;
    return {
      attributes: { projectId, zones: { [assignedUserId]: { zone, listPosition: this.#positionAt(place) } } },
      saveSelectedProject: false,
      assignedUserId,
      canChangeAssignee: false,
      allowAddingToInbox: true,
      showSections: { project: true, group: true, dates: true },
    };
  }

  /** A planner shows only what its owner is assigned to. */
  #assign(task: Task): boolean {
    const { entityManager, assignedUserId } = this.options;
    // Someone already assigned needs no further right. Otherwise a refusal, or an assignment that
    // fails, gives false and stops the drop.
    if (task.isUserAssigned(assignedUserId)) return true;
    return (
      askOnTask(entityManager, task, 'task/update/assigned/add') && task.addAssignee(entityManager, assignedUserId)
    );
  }

  #positionAt(place: ListPlace, ignoreTaskId?: string): number {
    const { entityManager, zone, assignedUserId: userId } = this.options;
    return calculateTaskZoneListPosition({ ...place, ignoreTaskId, zone, userId, entityManager });
  }
}
