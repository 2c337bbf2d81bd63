/*
 * Shows one period of a person's task list as a column group with its date as heading. The group
 * holds no tasks of its own: it asks the column through getTasks, getView and canAdd whenever it
 * needs them. Tasks of earlier weeks also get a line with their date, because the heading there
 * covers a whole week or month.
 */
import { html, type TemplateResult } from 'lit-html';
import { startOfWeek } from '../../../shared/days';
import { i18n } from '../../../shared/i18n/current';
import { today } from '../../base/date/today';
import { createMomentFast, getFormattedMyPeopleColumnGroupHeader } from '../../base/date/util';
import type { PeopleView } from '../../collection/task';
import type { Task } from '../../model/task';
import type { User } from '../../model/user';
import type { ShellEntityManager } from '../app/contracts';
import type { AddTaskOptions } from '../column/add_task';
import { ColumnGroup } from '../column/column_group';
import { type Exchange, peopleQueryOf } from './tasks/periods';

interface PeriodOptions {
  entityManager: ShellEntityManager;
  person: User;
  exchange: Exchange;
  isArchived: boolean;
  /** Its first day. */
  periodStart: string;
  getView: () => PeopleView;
  getTasks: () => readonly Task[];
  canAdd: () => boolean;
}

/**
 * Follows the same order as timeOfTask, so the date shown is the one that put the task in its
 * period: completion if finished or archived, else the last assignment, else creation.
 */
function describe(view: PeopleView, task: Task): string {
  const dateOf = (time: string): { date: string } => ({ date: i18n.formatDate(createMomentFast(time), 'D MMM YYYY') });
  const completedAt = (task.isCompleted() || task.isArchived()) && task.get('completedAt');
  if (completedAt) return i18n.getSingular('Completed on {{date}}', dateOf(completedAt));
  const { userIds, byUserIds } = peopleQueryOf(view, task);
  const assignedAt = task.getLastAssigned(userIds, byUserIds)?.addedAt;
  if (!assignedAt) return i18n.getSingular('Created on {{date}}', dateOf(task.get('createdAt')));
  // With several possible receivers the date is merely the latest of perhaps many assignments,
  // hence the other wording.
  return userIds.length > 1
    ? i18n.getSingular('Last assigned on {{date}}', dateOf(assignedAt))
    : i18n.getSingular('Assigned on {{date}}', dateOf(assignedAt));
}

/** The tasks between people of one period. It shows only while it has some, or the form for a new one. */
export class PersonOverviewTasksColumnGroup extends ColumnGroup {
  constructor(private readonly options: PeriodOptions) {
    const { entityManager, person, exchange, periodStart, getView } = options;
    // In this week a period is a single day, so the heading already says what the extra line
    // would.
    const isThisWeek = periodStart >= startOfWeek(today());
    super({
      entityManager,
      identifier: `person-column-group-${exchange}-${periodStart}`,
      sortable: false,
      connectWithSelectors: null,
      hideAssignmentUserId: person.id,
      showAssignedByAvatar: exchange === 'received' && person === entityManager.user,
      ...(!isThisWeek && { additionalDetails: (task: Task) => describe(getView(), task) }),
    });
    this.el.classList.add('person-overview-tasks-column-group');
    // Decided after tasks are drawn, when their number is known. An open form keeps an otherwise
    // empty group visible.
    this.on('event:tasksRendered', () => (this.el.hidden = !this.tasks.length && !this.entry.isOpen));
  }

  filterTasks(): readonly Task[] {
    return this.options.getTasks();
  }

  override canCreateTask(): boolean {
    // A task made now belongs to today, so in an earlier group it would vanish from where it was
    // typed.
    return this.options.canAdd() && this.options.periodStart === today();
  }

  override getInlineAddTaskOpts(): AddTaskOptions {
    return { assignedUserId: this.options.person.id, canChangeAssignee: false, allowAddingProjectless: true };
  }

  protected override drawLabel(): TemplateResult {
    const { periodStart, isArchived } = this.options;
    // The time makes the date local. A bare '2026-06-02' is read as UTC and would show 1 June to
    // anyone west of it.
    const date = getFormattedMyPeopleColumnGroupHeader(new Date(`${periodStart}T00:00`));
    return html`<h3 class="period-label">${isArchived ? i18n.getSingular('Archived {{date}}', { date }) : date}</h3>`;
  }
}
