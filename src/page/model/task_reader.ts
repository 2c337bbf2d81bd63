import type { Dayjs } from 'dayjs';
import { daysBetween } from '../../shared/days';
import { completersOf } from '../../shared/derive/task_status';
import { i18n } from '../../shared/i18n/current';
import type {
  Assignment,
  FollowerReason,
  Size,
  Status,
  Urgency,
  Zone,
  ZoneChoice,
  ZoneEntry,
} from '../../shared/protocol/fields/task';
import type { EntityStore } from '../collection/entities';
import type { CollectionGroup } from '../collection/group';
import { localDayOf, today } from '../base/date/today';
import {
  compareDates,
  getMomentDateFromUserDate,
  isSameDateOrAfter,
  isSameDateOrBefore,
  localNow,
} from '../base/date/util';
import { PillTask } from '../style/pill_task';
import { TaskStyle } from '../style/task';
import { TaskSidebar } from '../style/task_sidebar';
import { getThemeFromProjectId, palettes } from '../style/theme/themes';
import type { Project } from './project';
import { TaskContent } from './task_content';
import { GetFriendlyZoneName, GetStatusLabel } from './task_labels';

/** Stand for "no assignee" and "some assignee" wherever a user id chooses tasks by their assignees. */
export const nobody = 'nobody';
export const anybody = 'anybody';

/** Whose assignments by whom count in the lists of tasks that people send each other. */
export interface PeopleQuery {
  userIds: readonly string[];
  byUserIds: readonly string[];
  /** Also count tasks without a board that one of the assigners made and gave to none of them. */
  filterByCreatedAt?: boolean;
}

export interface PeopleRange extends PeopleQuery {
  start?: Dayjs | undefined;
  end?: Dayjs | undefined;
  rangeInclusivity?: '()' | '[]' | '[)' | '(]';
}

/** The kinds of dates and of board orders under which tasks have a place. */
export type DateAttribute = 'startAt' | 'dueAt';
export type BoardOrderAttribute = 'groupId' | 'urgency';

export const boardPositions = { groupId: 'projectListPosition', urgency: 'urgencyListPosition' } as const;

/** How a task stands: its state, dates, people and places in lists. */
export abstract class TaskReader extends TaskContent {
  isNotStarted(): boolean {
    return this.attributes.status === 'NOT_STARTED';
  }

  isInProgress(): boolean {
    return this.attributes.status === 'IN_PROGRESS';
  }

  isOnHold(): boolean {
    return this.attributes.status === 'ON_HOLD';
  }

  /** An archived task does not count as completed. */
  isCompleted(): boolean {
    return this.attributes.status === 'COMPLETED';
  }

  isArchived(): boolean {
    return this.attributes.status === 'ARCHIVED';
  }

  isMilestone(): boolean {
    return this.attributes.milestone === true;
  }

  isSize(size: Size): boolean {
    return this.attributes.size === size;
  }

  isUrgency(urgency: Urgency): boolean {
    return this.attributes.urgency === urgency;
  }

  isOnWorkspace(projectId: string): boolean {
    return this.attributes.projectId === projectId;
  }

  /** Whether the task sits in a category; packed layouts ask tasks and categories alike. */
  hasParent(): boolean {
    return this.attributes.groupId !== null;
  }

  getProject(projectId: string | null | undefined, entityManager: EntityStore): Project | undefined {
    return entityManager.getCollection('PROJECT').get(projectId);
  }

  /** The colours of the task's top category: as a circle and in the sidebar by the theme of its board, as a pill always alike. */
  getTaskStyle(
    entityManager: EntityStore,
    groups: CollectionGroup,
  ): { default: TaskStyle; pill: PillTask; taskSidebar: TaskSidebar } {
    const group = groups.get(this.attributes.groupId);
    const styleId = group && groups.getFirstParent(group).get('style');
    const palette = getThemeFromProjectId({ entityManager, projectId: this.attributes.projectId });
    return {
      default: TaskStyle.createStyle(styleId, palette),
      pill: PillTask.createStyle(styleId, palettes.DEFAULT),
      taskSidebar: TaskSidebar.createStyle(styleId, palette),
    };
  }

  getStatusLabel(status: Status): string {
    return GetStatusLabel(status);
  }

  getFriendlyTypeName(): string {
    return i18n.getSingular('Task');
  }

  // Dates

  hasStartAt(): boolean {
    return Boolean(this.attributes.startAt);
  }

  hasDueAt(): boolean {
    return Boolean(this.attributes.dueAt);
  }

  hasStartAtTime(): boolean {
    return this.attributes.startAt?.hasTime === true;
  }

  hasDueAtTime(): boolean {
    return this.attributes.dueAt?.hasTime === true;
  }

  /** In local time when the date has a time, else its day in UTC. */
  getStartAt(): Dayjs | null {
    return getMomentDateFromUserDate(this.attributes.startAt);
  }

  getDueAt(): Dayjs | null {
    return getMomentDateFromUserDate(this.attributes.dueAt);
  }

  /** Whether the task lies at least partly between the two days. */
  isStartAtOrDueAtInRange(start: Dayjs, end: Dayjs): boolean {
    const startAt = this.getStartAt();
    const dueAt = this.getDueAt();
    if (startAt && dueAt) {
      return (
        isSameDateOrBefore(end, startAt, this.hasStartAtTime()) && isSameDateOrAfter(start, dueAt, this.hasDueAtTime())
      );
    }
    if (startAt) return compareDates(start, end, startAt, this.hasStartAtTime());
    return dueAt !== null && compareDates(start, end, dueAt, this.hasDueAtTime());
  }

  /** Where the start would lie if it were today, at the same time of day. */
  getStartAtIfToday(): { date: Dayjs; hasTime: boolean } {
    const day = localNow().startOf('day');
    const startAt = this.hasStartAtTime() ? this.getStartAt() : null;
    return startAt
      ? { date: day.hour(startAt.hour()).minute(startAt.minute()), hasTime: true }
      : { date: day, hasTime: false };
  }

  isCompletedToday(): boolean {
    return this.isCompleted() && this.attributes.completedAt !== null && this.daysSinceCompleted() === 0;
  }

  /** Whole local days; 0 for a task whose time of completion is not known. */
  daysSinceCompleted(_entityManager?: EntityStore): number {
    const { completedAt } = this.attributes;
    return completedAt ? daysBetween(localDayOf(completedAt), today()) : 0;
  }

  /** Age alone hides no completed task; only one completed on a day still to come is hidden. */
  isCompletedAndHidden(_entityManager?: EntityStore): boolean {
    return this.isCompleted() && this.daysSinceCompleted() < 0;
  }

  // People

  hasAssigned(): boolean {
    return this.attributes.assigned.length > 0;
  }

  getAssignedUserIds(): string[] {
    return this.attributes.assigned.map(({ userId }) => userId);
  }

  /** With assigners, only what one of them assigned counts. Knows "nobody" and "anybody". */
  isUserAssigned(userId: string, byUserIds?: readonly string[]): boolean {
    const { assigned } = this.attributes;
    if (userId === nobody) return assigned.length === 0;
    if (userId === anybody) return assigned.length > 0;
    return assigned.some((entry) => entry.userId === userId && (byUserIds?.includes(entry.byUserId) ?? true));
  }

  hasOtherAssignee(userId: string): boolean {
    return this.attributes.assigned.some((entry) => entry.userId !== userId);
  }

  getCompleterIds(): string[] {
    return completersOf(this.attributes);
  }

  isUserFollowing(userId: string): boolean {
    return this.attributes.followers.some((follower) => follower.userId === userId);
  }

  getUserFollowerReason(userId: string): FollowerReason | false {
    const follower = this.attributes.followers.find((entry) => entry.userId === userId);
    if (!follower) return false;
    if (follower.reason) return follower.reason;
    if (this.attributes.createdBy === userId) return 'AUTHOR';
    return this.isUserAssigned(userId) ? 'ASSIGNED' : 'SUBSCRIBED';
  }

  /** The latest assignment of one of the users by one of the assigners; the first among equal times. */
  getLastAssigned(
    userIds: readonly string[],
    byUserIds: readonly string[],
    usePreviousAttribute = false,
  ): Assignment | undefined {
    let last: Assignment | undefined;
    for (const entry of usePreviousAttribute ? this.previous('assigned') : this.attributes.assigned) {
      if (!entry.addedAt || !userIds.includes(entry.userId) || !byUserIds.includes(entry.byUserId)) continue;
      if (!last?.addedAt || entry.addedAt > last.addedAt) last = entry;
    }
    return last;
  }

  isProjectlessTaskCreatedByAndNotAssignedToSelf(byUserIds: readonly string[]): boolean {
    const { projectId, createdBy, assigned } = this.attributes;
    if (projectId || createdBy === undefined || !byUserIds.includes(createdBy)) return false;
    return !assigned.some((entry) => byUserIds.includes(entry.byUserId) && byUserIds.includes(entry.userId));
  }

  /** The time by which the task stands in the lists of tasks that people send each other. */
  getLastAssignedAtOrCreatedAt({ userIds, byUserIds, filterByCreatedAt = false }: PeopleQuery): string | undefined {
    const assignedAt = this.getLastAssigned(userIds, byUserIds)?.addedAt;
    if (assignedAt || !filterByCreatedAt) return assignedAt;
    return this.isProjectlessTaskCreatedByAndNotAssignedToSelf(byUserIds) ? this.attributes.createdAt : undefined;
  }

  /** An archived task is tested by the time at which it was archived. A bound that is missing stands for now. */
  isCreatedAtOrLastAssignedAtInRange(range: PeopleRange): boolean {
    const peopleTime = this.getLastAssignedAtOrCreatedAt(range);
    const { start, end, rangeInclusivity = '[]' } = range;
    if (!peopleTime) return false;
    if (!start && !end) return true;
    const time = this.isArchived() ? this.attributes.archivedAt : peopleTime;
    if (!time) return false;
    const from = (start ?? localNow()).toISOString();
    const to = (end ?? localNow()).toISOString();
    return (
      (rangeInclusivity.startsWith('[') ? time >= from : time > from) &&
      (rangeInclusivity.endsWith(']') ? time <= to : time < to)
    );
  }

  // Places in lists

  /** The user's place in the planner, if the user has planned the task. A plan holds only what is assigned to its owner. */
  getZones(userId: string): ZoneEntry | undefined {
    const entry = this.attributes.zones[userId];
    return entry && this.isUserAssigned(userId) ? entry : undefined;
  }

  getFriendlyZoneName(zone: ZoneChoice | null | undefined): string {
    return GetFriendlyZoneName(zone);
  }

  getZoneListPosition(zone: Zone, userId: string): number | null | undefined {
    const entry = this.getZones(userId);
    return entry?.zone === zone ? entry.listPosition : undefined;
  }

  /** "Nobody" and "anybody" have put nothing in order: for them tasks stand by their dates. */
  getScheduleListPosition(userId: string, taskAttribute: DateAttribute): number | null | undefined {
    if (userId === nobody || userId === anybody) {
      const date = this.attributes[taskAttribute];
      return date && Date.parse(date.date);
    }
    const entry = this.attributes.schedule[userId];
    return taskAttribute === 'startAt' ? entry?.listPosition : entry?.dueAtListPosition;
  }

  hasScheduleListPosition(userId: string, taskAttribute: DateAttribute): boolean {
    return typeof this.getScheduleListPosition(userId, taskAttribute) === 'number';
  }

  getProjectListPosition(taskAttribute: BoardOrderAttribute): number | null {
    return this.attributes[boardPositions[taskAttribute]];
  }

  hasProjectListPosition(taskAttribute: BoardOrderAttribute): boolean {
    return typeof this.getProjectListPosition(taskAttribute) === 'number';
  }
}
