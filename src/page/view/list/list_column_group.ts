/*
 * Keeps the list of one urgency and turns a drop or an inline add into an urgency and a position.
 * Its tasks are filtered out of the list that the options supply. A drop gathers its changes in
 * one builder, so the task is updated once or not at all. Positions exist just for boards: without
 * a project a drop can change the urgency alone.
 */
import type { Urgency } from '../../../shared/protocol/fields/task';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import { calculateTaskUrgencyListPosition } from '../../model/list_positions/list_positions';
import type { Task } from '../../model/task';
import type { AddTaskOptions } from '../column/add_task';
import { ColumnGroup, type ColumnGroupOptions, type ListPlace, type TaskDrop } from '../column/column_group';
import { mayOnTask } from './task_rights';

/**
 * The identifier is left out because the constructor sets it to the urgency.
 */
export interface ListColumnGroupOptions extends Omit<ColumnGroupOptions, 'identifier'> {
  urgency: Urgency;
  /** Those of all three urgencies, filtered and in order. */
  getTasks: () => readonly Task[];
}

/** The tasks of one urgency. A board has one order over all three; each list shows its share of it. */
export class ListColumnGroup extends ColumnGroup {
  constructor(private readonly options: ListColumnGroupOptions) {
    super({ ...options, identifier: options.urgency, viewBy: 'list' });
    this.el.classList.add('list-column-group');
  }

  filterTasks(): readonly Task[] {
    const { getTasks, urgency } = this.options;
    return getTasks().filter((task) => task.isUrgency(urgency));
  }

  /**
   * Goes by the right to change the urgency, since that is what a move to another list writes.
   */
  override isTaskReadOnly(task: Task): boolean {
    return !mayOnTask(this.entityManager, task, 'task/update/urgency');
  }

  override canFollow(task: Task): boolean {
    return this.canReceive(task);
  }

  override onTaskDrop({ task, isHere, isOnHeader, previousTaskId, nextTaskId }: TaskDrop): void {
    // Both must hold: a drop on the header that is not from here goes on and changes the urgency.
    if (isHere && isOnHeader) return;
    const { entityManager, project } = this;
    const { urgency } = this.options;
    const builder = new PatchBuilder();
    // A HIGH task dropped in the VHIGH list gets an urgency patch; dropped in its own list it gets
    // a position at most.
    if (!task.isUrgency(urgency)) {
      builder.update('urgency', urgency);
      if (project?.get('type') === 'TEMPLATE') sendWebEvent('Templates', 'Task - Edit Urgency', 'List View');
      else sendWebEvent('Task', 'Edit Urgency', 'List View');
    }
    // The moved task is named as the one to ignore, so that its old place does not count among its
    // new neighbours.
    const position = this.#positionAt({ previousTaskId, nextTaskId }, task.id);
    // Compared with undefined because 0 is a valid position. An unchanged position is not written
    // again.
    if (position !== undefined && position !== task.get('urgencyListPosition'))
      builder.update('urgencyListPosition', position);
    const patches = builder.getPatches();
    if (!patches.length) return;
    entityManager.updateEntity({ entity: task, patches });
  }

  override getInlineAddTaskOpts(place: ListPlace): AddTaskOptions {
    const { project } = this;
    // Without a board there is no position, and the new task gets null.
    const urgencyListPosition = this.#positionAt(place) ?? null;
    return {
      attributes: { projectId: project?.id ?? null, groupId: null, urgency: this.options.urgency, urgencyListPosition },
      type: project?.get('type'),
      label: project?.getTypeLabel(),
    };
  }

  #positionAt(place: ListPlace, ignoreTaskId?: string): number | undefined {
    const { entityManager, project } = this;
    return (
      project && calculateTaskUrgencyListPosition({ ...place, ignoreTaskId, projectId: project.id, entityManager })
    );
  }
}
