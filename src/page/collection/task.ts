import dayjs, { type Dayjs } from 'dayjs';
import { addDays, startOfDay } from '../../shared/days';
import { shownDates } from '../../shared/derive/task_dates';
import type { Urgency, Zone } from '../../shared/protocol/fields/task';
import type { UserDate } from '../../shared/protocol/fields/user_date';
import { localDayOf, localTimeZone, today } from '../base/date/today';
import { serverNow } from '../base/server_time/server_time';
import type { PaperItem } from '../model/paper_item';
import type { Task } from '../model/task';
import type { BoardOrderAttribute, DateAttribute, PeopleQuery, PeopleRange } from '../model/task_reader';
import type { EntityStore } from './entities';
import { type FilterState, isFiltering, taskFilter } from './filter_state';
import { TaskFilters } from './task_filters';

export type { FilterState };

/** Whose assignments by whom count, apart for tasks on a board and for those without one. */
export interface PeopleView {
  userIdsForProjectTasks: readonly string[];
  userIdsForProjectlessTasks: readonly string[];
  byUserIdsForProjectTasks: readonly string[];
  byUserIdsForProjectlessTasks: readonly string[];
  filterByCreatedAt?: boolean;
}

type Range = Pick<PeopleRange, 'start' | 'end' | 'rangeInclusivity'>;

/** Importance and urgency have the same levels. */
const levels: Readonly<Record<Urgency, number>> = { VHIGH: 0, HIGH: 1, NORMAL: 2 };

/** "YYYYMMDD" */
const dayKey = (day: string): string => day.replaceAll('-', '');
const dayKeyOf = ({ date, hasTime }: UserDate): string => dayKey(hasTime ? localDayOf(date) : date.slice(0, 10));

/** What the clocks of the computer show, as a number; a date without a time stands at the start of its day. */
function wallClockOf(userDate: UserDate | null): number | undefined {
  if (!userDate) return undefined;
  const date = new Date(userDate.date);
  return date.getTime() - (userDate.hasTime ? date.getTimezoneOffset() * 60_000 : 0);
}

/** What to ask of a task: one of two questions, made once for thousands of tasks. */
function questionOf<R extends object>(view: PeopleView, range: R): (task: Task) => PeopleQuery & R {
  const common = { ...range, filterByCreatedAt: view.filterByCreatedAt ?? false };
  const onBoard = { ...common, userIds: view.userIdsForProjectTasks, byUserIds: view.byUserIdsForProjectTasks };
  const free = { ...common, userIds: view.userIdsForProjectlessTasks, byUserIds: view.byUserIdsForProjectlessTasks };
  return ({ attributes }) => (attributes.projectId ? onBoard : free);
}

/** All tasks held on this client, and every list that screens make of them. */
export class CollectionTask extends TaskFilters {
  /** On a page of the archive: there are older tasks. */
  more = false;

  /** Answers this very collection when nothing is chosen. */
  filterByState(state: FilterState): this {
    return isFiltering(state) ? this.filtered(taskFilter(state)) : this;
  }

  // Archive

  filterByArchivedAt(start: Dayjs, end: Dayjs): this {
    const from = start.toISOString();
    const to = end.toISOString();
    return this.filterByArchived().filtered(({ attributes: { archivedAt } }) =>
      Boolean(archivedAt && archivedAt >= from && archivedAt <= to),
    );
  }

  /**
   * One page of the archive, the latest first, before the time at which the page before it ended. Tasks archived together
   * stand on one page, so that none is lost between two.
   */
  filterByArchivedAtLimit(start: Dayjs | Date | string | undefined, limit: number): this {
    const before = start === undefined ? serverNow() : dayjs(start).toISOString();
    const tasks = this.filterByArchived()
      .filtered(({ attributes: { archivedAt } }) => Boolean(archivedAt && archivedAt < before))
      .orderByArchivedAt('desc');
    if (tasks.length <= limit + 1) return tasks;
    const last = tasks.at(limit - 1)?.attributes.archivedAt;
    const page = tasks.result(
      tasks.models.filter(({ attributes }, index) => index < limit || attributes.archivedAt === last),
    );
    page.more = page.length < tasks.length;
    return page;
  }

  // Orders

  orderById(): this {
    return this.sorted(({ id }) => id);
  }

  orderByCreatedAt(): this {
    return this.sorted(({ attributes }) => attributes.createdAt);
  }

  /** By calendar day as the user sees it, and within the day by time; tasks without a due date last. */
  orderByDueAt(): this {
    return this.sorted(({ attributes }) => wallClockOf(shownDates(attributes).dueAt));
  }

  /** The earliest first with "asc", else the latest; tasks without the time count as the earliest of all. */
  orderByCompletedAt(direction = 'asc'): this {
    return this.sorted(({ attributes }) => attributes.completedAt ?? '', { isDescending: direction !== 'asc' });
  }

  orderByArchivedAt(direction = 'asc'): this {
    return this.sorted(({ attributes }) => attributes.archivedAt ?? '', { isDescending: direction !== 'asc' });
  }

  orderByUrgency(): this {
    return this.sorted(({ attributes }) => levels[attributes.urgency]);
  }

  orderByImportance(): this {
    return this.sorted(({ attributes }) => levels[attributes.importance]);
  }

  orderByProjectListPosition(taskAttribute: BoardOrderAttribute): this {
    return this.sortedByPlace((task) => task.getProjectListPosition(taskAttribute));
  }

  orderByScheduleListPosition(userId: string, taskAttribute: DateAttribute): this {
    return this.sortedByPlace((task) => task.getScheduleListPosition(userId, taskAttribute));
  }

  orderByZoneListPosition(zone: Zone, userId: string): this {
    return this.sortedByPlace((task) => task.getZoneListPosition(zone, userId));
  }

  orderByPaperItemListPosition(paperItem: Pick<PaperItem, 'getTaskListPosition'>): this {
    return this.sortedByPlace(({ id }) => paperItem.getTaskListPosition(id));
  }

  /** Tasks of other boards and those without a board come last. */
  orderByProjectIdList(projectIds: readonly string[]): this {
    const places = new Map<string | null, number>(projectIds.map((id, index) => [id, index]));
    return this.sorted(({ attributes }) => places.get(attributes.projectId));
  }

  // Groups by day

  /** What should have begun before today stands under today. */
  groupByStartAt(): Record<string, this> {
    return this.#groupedByDay('startAt', today());
  }

  /** All that is overdue stands under yesterday. */
  groupByDueAt(): Record<string, this> {
    return this.#groupedByDay('dueAt', addDays(today(), -1));
  }

  groupByArchivedAt(keyOf: (task: Task) => string): Record<string, this> {
    return this.grouped(keyOf);
  }

  // Tasks that people send each other

  getPeopleTasks({
    entityManager,
    periodStart,
    periodEnd,
    rangeInclusivity,
    filterByArchived = false,
    orderTasks = false,
    ...view
  }: PeopleView & {
    entityManager: EntityStore;
    periodStart?: Dayjs | undefined;
    periodEnd?: Dayjs | undefined;
    rangeInclusivity?: Range['rangeInclusivity'];
    filterByArchived?: boolean;
    orderTasks?: boolean;
  }): this {
    const sent = this.#between(view)
      .filterByProjectTypesOrNoProject(entityManager, ['NORMAL', 'INBOX'])
      .filterForPeopleView({
        ...view,
        start: periodStart,
        end: periodEnd,
        ...(rangeInclusivity && { rangeInclusivity }),
      });
    const tasks = filterByArchived
      ? sent.filterByArchived()
      : sent
          .filterByNotArchived()
          .filterByNotInArchivedGroup(entityManager)
          .filterByNotInArchivedProject(entityManager);
    return orderTasks ? tasks.orderById().orderForPeopleView(view) : tasks;
  }

  filterForPeopleView({ start, end, rangeInclusivity = '[]', ...view }: PeopleView & Range): this {
    const question = questionOf(view, { start, end, rangeInclusivity });
    return this.filtered((task) => task.isCreatedAtOrLastAssignedAtInRange(question(task)));
  }

  /** The latest first: completed tasks by their completion, all others by the time at which they were sent. */
  orderForPeopleView(view: PeopleView): this {
    const question = questionOf(view, {});
    return this.sorted(
      (task) => (task.isCompleted() ? task.attributes.completedAt : task.getLastAssignedAtOrCreatedAt(question(task))),
      { isDescending: true },
    );
  }

  /** By the local days of the same times; tasks that nobody sent are left out, even completed ones. */
  groupForPeopleView(view: PeopleView): Record<string, this> {
    const question = questionOf(view, {});
    return this.grouped((task) => {
      const peopleTime = task.getLastAssignedAtOrCreatedAt(question(task));
      if (!peopleTime) return [];
      return dayKey(localDayOf((task.isCompleted() && task.attributes.completedAt) || peopleTime));
    });
  }

  /** Fewer tasks to look at, all that can lie between these people among them: at one end usually stands one person. */
  #between(view: PeopleView): this {
    if (view.filterByCreatedAt) return this;
    const sides = {
      assignee: [...view.userIdsForProjectTasks, ...view.userIdsForProjectlessTasks],
      assigner: [...view.byUserIdsForProjectTasks, ...view.byUserIdsForProjectlessTasks],
    };
    const found = (['assignee', 'assigner'] as const).flatMap((side) => {
      const [userId, ...others] = new Set(sides[side]);
      return userId === undefined || others.length ? [] : [this.indexed(side, userId)];
    });
    const [fewest] = found.toSorted((a, b) => a.length - b.length);
    return fewest ? this.result(fewest) : this;
  }

  /** Everything up to the end of `first` stands under that day, but for what has been done before today: it is late no longer. */
  #groupedByDay(attribute: DateAttribute, first: string): Record<string, this> {
    const [firstKey, todayKey] = [dayKey(first), dayKey(today())];
    const midnight = startOfDay(today(), localTimeZone());
    return this.grouped((task) => {
      const { [attribute]: held, completedAt } = task.attributes;
      // By either, a milestone stands on its one date.
      const date = held && task.isMilestone() ? shownDates(task.attributes).dueAt : held;
      if (!date) return [];
      const key = dayKeyOf(date);
      if (key < todayKey && task.isCompleted() && (completedAt ?? '') < midnight) return [];
      return key < firstKey ? firstKey : key;
    });
  }
}
