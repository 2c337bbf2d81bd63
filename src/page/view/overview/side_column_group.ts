import type { TaskRight } from '../../../shared/protocol/rights';
import { makeDropTarget } from '../../kit/drag/drop_target';
import type { CollectionTask } from '../../collection/task';
import type { Task } from '../../model/task';
import type { UploadStore } from '../../sync/upload/attachments';
import { ColumnGroup } from '../column/column_group';
import { taskDrag } from '../column/drag_kinds';

/** What the person has narrowed the list to. */
export interface SideChoices {
  /** Empty for all boards. */
  projectId: string;
  searchText: string;
  sortBy: 'recent' | 'due-date';
}

export interface SideListOptions {
  entityManager: UploadStore;
  identifier: 'someday' | 'unscheduled';
  name: string;
  assignedUserId: string;
  /** What it takes to give a task a place in the main columns; tasks without it are not listed. */
  right: TaskRight;
  /** Those that the main columns can't hold. */
  select: (tasks: CollectionTask) => CollectionTask;
}

/** Open tasks that wait for a place. Cards leave it by dragging; it has no order of its own, and the filter bar doesn't narrow it. */
export class SideColumnGroup extends ColumnGroup {
  constructor(
    private readonly options: SideListOptions,
    private readonly choices: Readonly<SideChoices>,
  ) {
    const ownId = options.entityManager.user?.id;
    const sortable = options.assignedUserId === ownId;
    super({ ...options, sortable, hideAssignmentUserId: ownId, autoscrollDelay: 2000 });
    // Comes before the sorting, so that a card over its own list stays in its place.
    this.own(makeDropTarget(this.area, { accept: taskDrag }));
  }

  filterTasks(): readonly Task[] {
    const { entityManager, assignedUserId, select, right } = this.options;
    const { projectId, searchText, sortBy } = this.choices;
    let tasks = select(entityManager.getCollection('TASK').filterByAssignedUserId(assignedUserId))
      .filterByNotCompleted(entityManager, false)
      .filterByNotArchived()
      .filterByNotInArchivedGroup(entityManager)
      .filterByNotInArchivedProject(entityManager)
      .filterByProjectTypesOrNoProject(entityManager, ['NORMAL', 'INBOX']);
    if (projectId) tasks = tasks.filterByProjectId(projectId);
    if (searchText) tasks = tasks.filterByKeywords([searchText], 'OR', false);
    tasks = tasks.filterByHasTaskPermission(entityManager, right).orderByCreatedAt();
    return (sortBy === 'due-date' ? tasks.orderByDueAt() : tasks).models;
  }

  override canReceive(): boolean {
    return false;
  }
}
