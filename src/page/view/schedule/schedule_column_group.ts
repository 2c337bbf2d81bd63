/*
 * Keeps the list of one day in the schedule: it draws the day's header, decides which cards may be
 * dropped or added, and writes the result of a drop to the task. The tasks come from a shared
 * source that has already filtered and ordered them, so a new order takes effect through a patch
 * on the task and not in the list itself. Two comparisons steer the rest: the list's day against
 * today, which makes it overdue, and the assigned user against the store's own user, which allows
 * sorting and new tasks.
 */
import dayjs from 'dayjs';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { scheduleFields } from '../../../shared/derive/list_position';
import { i18n } from '../../../shared/i18n/current';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { userDateOfDay } from '../../../shared/user_dates';
import { today } from '../../base/date/today';
import { getFormattedScheduleColumnHeader } from '../../base/date/util';
import { calculateTaskScheduleListPosition } from '../../model/list_positions/list_positions';
import type { Task } from '../../model/task';
import type { DateAttribute } from '../../model/task_reader';
import type { UploadStore } from '../../sync/upload/attachments';
import type { AddTaskOptions } from '../column/add_task';
import { ColumnGroup, type ListPlace, type TaskDrop } from '../column/column_group';
import { askOnTask, mayOnTask } from '../list/task_rights';
import { boardForNewTasks } from '../overview/settings';
import { isDayCollapsed, setDayCollapsed } from './collapsed_days';
import { moveToDay } from './move_to_day';

export interface ScheduleSource {
  entityManager: UploadStore;
  viewBy: DateAttribute;
  assignedUserId: string;
  /** Filtered and in order. What is overdue stands under yesterday, what should have begun under today. */
  tasksOn: (day: string) => readonly Task[];
}

/** The list of one day under its header. That of yesterday is the overdue list, so at midnight today's list turns into it. */
export class ScheduleColumnGroup extends ColumnGroup {
  /**
   * Made by a field initialiser, which runs after super() has returned. Until then neither this
   * element nor source exists, so the base constructor must not reach drawLabel or filterTasks.
   */
  readonly #header = Object.assign(document.createElement('div'), { className: 'column-label column-header-content' });

  constructor(
    private readonly source: ScheduleSource,
    readonly day: string,
  ) {
    const { entityManager, viewBy, assignedUserId } = source;
    // Without a signed-in user the right side is undefined, which equals no id, so the list isn't
    // sortable. The spread of false below then adds no key at all.
    const sortable = assignedUserId === entityManager.user?.id;
    super({
      entityManager,
      identifier: day,
      viewBy,
      sortable,
      limit: 8,
      ...(sortable && { hideAssignmentUserId: assignedUserId }),
    });
    this.el.classList.add('schedule-day');
    this.setCollapsed(isDayCollapsed(day));
    this.takeHeader(this.#header);
  }

  get isOverdue(): boolean {
    // Days compare correctly as text because they are written "YYYY-MM-DD": "2024-09-30" <
    // "2024-10-01". The answer is worked out at each read, so it changes at midnight without a new
    // list.
    return this.day < today();
  }

  filterTasks(): readonly Task[] {
    return this.source.tasksOn(this.day);
  }

  override isTaskReadOnly(task: Task): boolean {
    return !mayOnTask(this.entityManager, task, `task/update/${this.source.viewBy}`);
  }

  override canReceive(task: Task): boolean {
    return !this.isOverdue && task.isUserAssigned(this.source.assignedUserId);
  }

  override canCreateTask(): boolean {
    return this.source.assignedUserId === this.entityManager.user?.id;
  }

  override onTaskDrop({ task, isHere, isOnHeader, ...place }: TaskDrop): void {
    const { entityManager, viewBy, assignedUserId } = this.source;
    // A card let go on the header of its own list stays where it was, and the right to change it
    // isn't even asked for.
    if ((isHere && isOnHeader) || !askOnTask(entityManager, task, `task/update/${viewBy}`)) return;
    if (!isHere) return moveToDay(task, { ...place, entityManager, viewBy, day: this.day });
    // Only the place changes: some lists gather earlier days too.
    const position = this.#positionAt(place, task.id);
    // The patch names one field in one user's entry, so the places that other users gave this task
    // are not touched.
    const patches = new PatchBuilder().updateByKey('schedule', assignedUserId, scheduleFields[viewBy], position);
    entityManager.updateEntity({ entity: task, patches: patches.getPatches() });
  }

  override getInlineAddTaskOpts(place: ListPlace): AddTaskOptions {
    const { entityManager, viewBy, assignedUserId } = this.source;
    // In an empty list the date decides on the place.
    const position = place.previousTaskId || place.nextTaskId ? this.#positionAt(place) : null;
    // Both places start as null and the computed key overwrites one of them. It has to come last,
    // or the null would win.
    const entry = { listPosition: null, dueAtListPosition: null, [scheduleFields[viewBy]]: position };
    return {
      attributes: {
        projectId:
          boardForNewTasks(entityManager)?.id ?? entityManager.getCollection('PROJECT').findInbox()?.id ?? null,
        [viewBy]: userDateOfDay(this.day),
        schedule: { [assignedUserId]: entry },
      },
      saveSelectedProject: true,
      assignedUserId,
      canChangeAssignee: false,
      showSections: { project: true, group: true },
    };
  }

  #positionAt(place: ListPlace, ignoreTaskId?: string): number {
    const { entityManager, viewBy: taskAttribute, assignedUserId: userId } = this.source;
    // The spread comes first, so the named values win over whatever else the place carries. A new
    // task has no id to ignore yet.
    return calculateTaskScheduleListPosition({ ...place, ignoreTaskId, userId, taskAttribute, entityManager });
  }

  protected override drawLabel(): HTMLElement {
    const { isOverdue, day, el } = this;
    const label = isOverdue ? i18n.getSingular('Overdue') : getFormattedScheduleColumnHeader(dayjs(day));
    el.classList.toggle('overdue', isOverdue);
    el.classList.toggle('today', day === today());
    el.classList.toggle('empty-day', !this.tasks.length);
    this.list.ariaLabel = label;
    render(this.#drawHeader(label), this.#header);
    return this.#header;
  }

  #drawHeader(label: string): TemplateResult {
    const isCollapsed = this.collapsedInView;
    const count = this.getTasksCount();
    // The click reverses the state as it was drawn. It is stored under the day as well, from where
    // the constructor reads it for a later list of the same day.
    const toggle = (): void => {
      setDayCollapsed(this.day, !isCollapsed);
      this.setCollapsed(!isCollapsed);
    };
    // With no tasks there is nothing to fold, so the button hides, but a collapsed list keeps it
    // even at a count of 0, or it couldn't be opened again. A count of 0 is left blank.
    return html`<button
        type="button"
        class="btn btn-quiet btn-icon small day-toggle"
        ?hidden=${!count && !isCollapsed}
        aria-expanded=${!isCollapsed}
        aria-label=${label}
        @click=${toggle}
      >
        <i class=${isCollapsed ? 'icon-chevron-down' : 'icon-chevron-up'}></i>
      </button>
      <span class="column-tasks-count numbers">${count || nothing}</span>
      <h3 class="clip">${label}</h3>`;
  }
}
