/*
 * Narrows a collection of tasks by one condition per call, and each answer is again such a
 * collection, so calls can be chained. A lookup of one board, one category or one assignee goes
 * through an index, while filters built on `filtered` test the tasks one after another. Filters
 * that ask about the state of a board or category take the store as an argument and look these up
 * by id, so their answer reflects what the store holds at that moment. Dates are compared as text,
 * against bounds prepared once per call. Choices of several people or tags share one helper for OR
 * and AND.
 */
import type { Dayjs } from 'dayjs';
import type { Importance, Size, Urgency, Zone, ZoneChoice } from '../../shared/protocol/fields/task';
import { UnscheduledZone } from '../../shared/protocol/fields/task';
import type { ProjectType } from '../../shared/protocol/fields/project';
import type { UserDate } from '../../shared/protocol/fields/user_date';
import type { TaskRight } from '../../shared/protocol/rights';
import { localNow } from '../base/date/util';
import { Collection } from '../base/halvoran/collection';
import { hasTaskPermission } from '../model/permissions/permissions';
import type { Task } from '../model/task';
import { anybody, type BoardOrderAttribute, type DateAttribute, nobody } from '../model/task_reader';
import type { EntityStore } from './entities';

/** How several chosen values combine; any other text matches no task. */
export type Operator = 'OR' | 'AND';

type Attributes = Task['attributes'];

/**
 * The name of an entry is what `indexed` is called with, and `reads` names the attribute that
 * `keysOf` takes its keys from, so the two must change together. A task can have several keys:
 * with ann and bob assigned it stands under both in `assignee`, and with nobody assigned it has no
 * key there.
 */
const indexRules = {
  projectId: { reads: ['projectId'], keysOf: ({ projectId }: Attributes) => [projectId] },
  groupId: { reads: ['groupId'], keysOf: ({ groupId }: Attributes) => [groupId] },
  assignee: { reads: ['assigned'], keysOf: ({ assigned }: Attributes) => assigned.map(({ userId }) => userId) },
  assigner: { reads: ['assigned'], keysOf: ({ assigned }: Attributes) => assigned.map(({ byUserId }) => byUserId) },
} as const;

/** A bound of days in both forms in which dates compare as text: its instant, and its calendar day. */
interface Bound {
  /**
   * UTC text of fixed width down to the millisecond, so that comparing characters gives the order
   * in time.
   */
  instant: string;
  /**
   * The day in the zone of the given value, which can differ from the day at the start of
   * `instant`.
   */
  day: string;
}

/**
 * For 23:30 on 4 March 2026 in a zone five hours behind UTC, `instant` is 2026-03-05T04:30:00.000Z
 * while `day` stays 2026-03-04. Cutting the day out of the instant would move whole-day dates to
 * the wrong side of the bound.
 */
export const boundOf = (value: Dayjs): Bound => ({ instant: value.toISOString(), day: value.format('YYYY-MM-DD') });

/**
 * A date with a time compares by instant. One without compares by its first ten characters, the
 * calendar day, so no time zone can shift it. The bound itself is included: a whole-day 2026-03-04
 * is not after any moment of 4 March.
 */
const isNotAfter = ({ date, hasTime }: UserDate, bound: Bound): boolean =>
  hasTime ? date <= bound.instant : date.slice(0, 10) <= bound.day;
const isNotBefore = ({ date, hasTime }: UserDate, bound: Bound): boolean =>
  hasTime ? date >= bound.instant : date.slice(0, 10) >= bound.day;

/** Answers again what was answered for the same id before: thousands of tasks share a few boards and categories. */
function remembered<T>(find: (id: string) => T): (id: string) => T {
  // Lives as long as the returned function. Each filter call makes its own, so a board archived
  // between two calls is seen by the second.
  const answers = new Map<string, T>();
  return (id) => {
    const held = answers.get(id);
    // `undefined` is a valid answer, given for a board or category that is not held. The check
    // with `has` tells it from an id not asked before; without it such ids would be looked up
    // again for each of their tasks.
    if (held !== undefined || answers.has(id)) return held as T;
    const answer = find(id);
    answers.set(id, answer);
    return answer;
  };
}

/** The filters of tasks. Each answers a detached collection in the same order. */
export abstract class TaskFilters extends Collection<Task, Collection<Task, unknown>> {
  protected override get indexRules() {
    return indexRules;
  }

  /** In the order of the ids. */
  override filterByIds(ids: readonly string[]): this {
    return this.result(this.modelsByIds(ids));
  }

  /**
   * Ids that no task has are ignored, and an empty list keeps all tasks.
   */
  filterByNotIds(ids: readonly string[]): this {
    const left = new Set(ids);
    return this.filtered(({ id }) => !left.has(id));
  }

  // Board and category

  filterByProjectId(projectId: string): this {
    return this.result(this.indexed('projectId', projectId));
  }

  /**
   * The set admits null only so that a task's nullable `projectId` can be looked up in it. As the
   * given ids are strings, tasks without a board do not match.
   */
  filterByProjectIds(projectIds: readonly string[]): this {
    const wanted = new Set<string | null>(projectIds);
    return this.filtered(({ attributes }) => wanted.has(attributes.projectId));
  }

  filterByHasProject(): this {
    return this.filtered(({ attributes }) => Boolean(attributes.projectId));
  }

  filterByNoProject(): this {
    return this.filtered(({ attributes }) => !attributes.projectId);
  }

  /** Null gives the tasks without a category. */
  filterByGroupId(groupId: string | null): this {
    // Tasks without a category are found by testing each one; a given id goes through the index.
    return groupId === null
      ? this.filtered(({ attributes }) => !attributes.groupId)
      : this.result(this.indexed('groupId', groupId));
  }

  filterByGroupIds(groupIds: readonly string[]): this {
    const wanted = new Set<string | null>(groupIds);
    return this.filtered(({ attributes }) => wanted.has(attributes.groupId));
  }

  /** Tasks without a board stay; those whose board is not held on this client go. */
  filterByNotInArchivedProject(
    entityManager: EntityStore,
    isCompletedAllowed = false,
    ignoredProjectIds: readonly string[] = [],
  ): this {
    const projects = entityManager.getCollection('PROJECT');
    // Has three outcomes: true, false, and undefined when the store does not hold the board.
    const isArchived = remembered((id) => projects.get(id)?.isArchived());
    return this.filtered((task) => {
      const { projectId } = task.attributes;
      if (!projectId) return true;
      const answer = isArchived(projectId);
      // Must come before the next line, where `!answer` would be true for undefined and keep the
      // tasks of boards that are not held.
      if (answer === undefined) return false;
      // In an archived board a task stays for either of two reasons: it is completed and such
      // tasks are allowed, or its board is among the ignored ones. With `isCompletedAllowed` an
      // open task of an archived board still goes.
      return !answer || (isCompletedAllowed && task.isCompleted()) || ignoredProjectIds.includes(projectId);
    });
  }

  /** The same for categories, where an archived one archives all below it. */
  filterByNotInArchivedGroup(entityManager: EntityStore, isCompletedAllowed = false): this {
    const groups = entityManager.getCollection('GROUP');
    const isArchived = remembered((id) => groups.get(id)?.isArchived(entityManager));
    return this.filtered((task) => {
      const { groupId } = task.attributes;
      if (!groupId) return true;
      const answer = isArchived(groupId);
      // Unlike the filter for boards, this one has no list of exceptions, so a completed task is
      // the only kind that can stay in an archived category.
      return answer !== undefined && (!answer || (isCompletedAllowed && task.isCompleted()));
    });
  }

  /**
   * A task whose board is not held goes, because its type is unknown. An empty list of types
   * leaves just the tasks without a board.
   */
  filterByProjectTypesOrNoProject(entityManager: EntityStore, types: readonly ProjectType[]): this {
    const projects = entityManager.getCollection('PROJECT');
    const isWanted = remembered((id) => {
      const type = projects.get(id)?.get('type');
      return type !== undefined && types.includes(type);
    });
    return this.filtered(({ attributes }) => !attributes.projectId || isWanted(attributes.projectId));
  }

  /** The tasks on which the signed-in user has the right. */
  filterByHasTaskPermission(entityManager: EntityStore, permissionName: TaskRight): this {
    const projects = entityManager.getCollection('PROJECT');
    // Undefined when nobody is signed in; the permission check receives it as it is, just as it
    // receives a missing board.
    const userId = entityManager.user?.id;
    return this.filtered((task) =>
      hasTaskPermission(permissionName, task, projects.get(task.attributes.projectId), userId),
    );
  }

  // Status

  filterByNotStarted(): this {
    return this.filtered((task) => task.isNotStarted());
  }

  filterByInProgress(): this {
    return this.filtered((task) => task.isInProgress());
  }

  filterByOnHold(): this {
    return this.filtered((task) => task.isOnHold());
  }

  filterByCompleted(): this {
    return this.filtered((task) => task.isCompleted());
  }

  filterByArchived(): this {
    return this.filtered((task) => task.isArchived());
  }

  /**
   * Asks the task alone. A task that is not archived itself but lies in an archived board stays
   * here and has to be removed by `filterByNotInArchivedProject`.
   */
  filterByNotArchived(_entityManager?: EntityStore): this {
    return this.filtered((task) => !task.isArchived());
  }

  /** Lists show no archived task: those stand in the archive. */
  filterByShowInListViewOrNotArchived(entityManager?: EntityStore): this {
    return this.filterByNotArchived(entityManager);
  }

  /** Completed tasks stay, unless they are hidden; without the check of days they all go. */
  filterByNotCompleted(_entityManager?: EntityStore, isCheckingDays = true): this {
    if (!isCheckingDays) return this.filtered((task) => !task.isCompleted());
    // The local midnight that ends today, written as a UTC instant so that it compares as text
    // with `completedAt`. Two hours ahead of UTC, on 4 March 2026, it is 2026-03-04T22:00:00.000Z.
    const tomorrow = localNow().startOf('day').add(1, 'day').toISOString();
    return this.filtered((task) => !task.isCompleted() || (task.attributes.completedAt ?? '') < tomorrow);
  }

  // People

  filterByHasAssigned(): this {
    return this.filtered((task) => task.hasAssigned());
  }

  filterByNotAssigned(): this {
    return this.filtered((task) => !task.hasAssigned());
  }

  /** Knows "nobody" and "anybody". */
  filterByAssignedUserId(userId: string): this {
    // These two words are conditions and not ids, so the index, whose keys come from the
    // assignments, cannot answer them.
    if (userId === nobody || userId === anybody) return this.filtered((task) => task.isUserAssigned(userId));
    return this.result(this.indexed('assignee', userId));
  }

  /**
   * Goes through `isUserAssigned` and therefore takes the two special words as well: excluding
   * "nobody" leaves the tasks that have somebody.
   */
  filterByNotAssignedUserId(userId: string): this {
    return this.filtered((task) => !task.isUserAssigned(userId));
  }

  /**
   * With no ids given, OR keeps no task and AND keeps them all. A caller for whom an empty choice
   * means no restriction must skip the call.
   */
  filterByAssignedUserIds(userIds: readonly string[], operator: Operator = 'OR'): this {
    return this.#combined(operator, userIds, (task, userId) => task.isUserAssigned(userId));
  }

  // Contents

  filterByTags(tags: readonly string[], operator: Operator = 'OR'): this {
    return this.#combined(operator, tags, ({ attributes }, tag) => attributes.tags.includes(tag));
  }

  /**
   * The whole list is handed to the task, which searches its own text, instead of going word by
   * word through `#combined`. The operators are told apart here in the same way, and an unknown
   * one gives an empty collection.
   */
  filterByKeywords(keywords: readonly string[], operator: Operator = 'OR', isSearchingNotes = true): this {
    if (operator === 'OR') return this.filtered((task) => task.hasAnyKeyword(keywords, isSearchingNotes));
    if (operator === 'AND') return this.filtered((task) => task.hasAllKeywords(keywords, isSearchingNotes));
    return this.result([]);
  }

  filterByHasAttachments(): this {
    return this.filtered((task) => task.hasAttachments());
  }

  /**
   * An empty list matches no task; the same holds for importances and urgencies.
   */
  filterBySizes(sizes: readonly Size[]): this {
    return this.filtered(({ attributes }) => sizes.includes(attributes.size));
  }

  filterByImportances(importances: readonly Importance[]): this {
    return this.filtered(({ attributes }) => importances.includes(attributes.importance));
  }

  filterByUrgencies(urgencies: readonly Urgency[]): this {
    return this.filtered(({ attributes }) => urgencies.includes(attributes.urgency));
  }

  // Dates

  filterByHasStartAt(): this {
    return this.filtered((task) => task.hasStartAt());
  }

  filterByHasDueAt(): this {
    return this.filtered((task) => task.hasDueAt());
  }

  filterByHasStartAtOrDueAtOrTagsOrAssigned(): this {
    return this.filtered((task) => task.hasStartAt() || task.hasDueAt() || task.hasTags() || task.hasAssigned());
  }

  /** The tasks without such a date. */
  filterBySomeday(attribute: DateAttribute): this {
    // Keeps exactly the tasks that `filterByHasStartAt` or `filterByHasDueAt` would drop.
    return this.filtered((task) => !(attribute === 'startAt' ? task.hasStartAt() : task.hasDueAt()));
  }

  filterByStartAt(start: Dayjs, end: Dayjs): this {
    return this.#inRange('startAt', start, end);
  }

  filterByDueAt(start: Dayjs, end: Dayjs): this {
    return this.#inRange('dueAt', start, end);
  }

  /** Today's and what should have begun before. */
  filterByStartAtToday(): this {
    // There is no lower bound, which is what brings in the earlier dates. For today alone, use
    // `filterByStartAt` with both ends of the day.
    return this.#until('startAt', localNow().endOf('day'));
  }

  /**
   * Overdue tasks are included, as nothing limits how old the date may be.
   */
  filterByDueAtToday(): this {
    return this.#until('dueAt', localNow().endOf('day'));
  }

  // Planner and list positions

  /** The unscheduled zone stands for tasks that the user has not planned. */
  filterByZones(zones: readonly ZoneChoice[], userId: string): this {
    // A task without an entry for this user counts as unscheduled. Without this default it could
    // match no choice, not even the unscheduled one.
    return this.filtered((task) => zones.includes(task.getZones(userId)?.zone ?? UnscheduledZone));
  }

  filterByZoned(userId: string): this {
    return this.filtered((task) => Boolean(task.getZones(userId)?.zone));
  }

  filterByUnzoned(userId: string): this {
    return this.filtered((task) => !task.getZones(userId)?.zone);
  }

  filterByZone(zone: Zone, userId: string): this {
    return this.filtered((task) => task.getZones(userId)?.zone === zone);
  }

  filterByHasScheduleListPosition(userId: string, taskAttribute: DateAttribute): this {
    return this.filtered((task) => task.hasScheduleListPosition(userId, taskAttribute));
  }

  /**
   * Tasks without a board pass whether or not they have a position, since there is no board whose
   * order they could lack a place in.
   */
  filterByHasProjectListPositionOrNoProject(taskAttribute: BoardOrderAttribute): this {
    return this.filtered((task) => !task.attributes.projectId || task.hasProjectListPosition(taskAttribute));
  }

  /**
   * For a task tagged "a" and the values "a" and "b", OR keeps it because one test succeeds, and
   * AND drops it because the test for "b" fails. The last line catches operators that are neither,
   * which can arrive as plain text at run time.
   */
  #combined<V>(operator: Operator, values: readonly V[], test: (task: Task, value: V) => boolean): this {
    if (operator === 'OR') return this.filtered((task) => values.some((value) => test(task, value)));
    if (operator === 'AND') return this.filtered((task) => values.every((value) => test(task, value)));
    return this.result([]);
  }

  /**
   * Both ends are included, and a task without the date goes. From 14:00 to 15:00 on 4 March, a
   * task timed at 16:00 is out, but a whole-day date of 4 March is in, because only its day is
   * compared.
   */
  #inRange(attribute: DateAttribute, start: Dayjs, end: Dayjs): this {
    const from = boundOf(start);
    const to = boundOf(end);
    return this.filtered(({ attributes }) => {
      const date = attributes[attribute];
      return date !== null && isNotBefore(date, from) && isNotAfter(date, to);
    });
  }

  /**
   * As `#inRange` with an open beginning; the check for null keeps undated tasks from counting as
   * old ones.
   */
  #until(attribute: DateAttribute, end: Dayjs): this {
    const to = boundOf(end);
    return this.filtered(({ attributes }) => {
      const date = attributes[attribute];
      return date !== null && isNotAfter(date, to);
    });
  }
}
