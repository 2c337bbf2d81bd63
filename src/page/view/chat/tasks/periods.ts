import { addDays, startOfWeek } from '../../../../shared/days';
import type { PeopleView } from '../../../collection/task';
import type { Task } from '../../../model/task';
import type { PeopleQuery } from '../../../model/task_reader';
import type { User } from '../../../model/user';

export type Exchange = 'received' | 'sent';

/** Whose assignments by whom make a list. In the user's own overview the other end is all their contacts. */
export function peopleViewOf(user: User, person: User, exchange: Exchange): PeopleView {
  const others = person === user ? user.getContactIds() : [person.id];
  const own = [user.id];
  const isSent = exchange === 'sent';
  return {
    userIdsForProjectTasks: isSent ? others : own,
    userIdsForProjectlessTasks: isSent ? others : own,
    byUserIdsForProjectTasks: isSent ? own : others,
    byUserIdsForProjectlessTasks: isSent ? own : others,
    filterByCreatedAt: isSent && person === user,
  };
}

export function peopleQueryOf(view: PeopleView, task: Task): PeopleQuery {
  const isOnBoard = Boolean(task.get('projectId'));
  return {
    userIds: isOnBoard ? view.userIdsForProjectTasks : view.userIdsForProjectlessTasks,
    byUserIds: isOnBoard ? view.byUserIdsForProjectTasks : view.byUserIdsForProjectlessTasks,
    filterByCreatedAt: view.filterByCreatedAt ?? false,
  };
}

/** The time by which a task stands in a period. Archived ones go by their completion too, as their pages do. */
export const timeOfTask = (view: PeopleView, task: Task): string =>
  ((task.isCompleted() || task.isArchived()) && task.get('completedAt')) ||
  (task.getLastAssignedAtOrCreatedAt(peopleQueryOf(view, task)) ?? task.get('createdAt'));

/** The first day of the period that a day lies in: each day of this week is one, then last week, then months. */
export function periodStartOf(day: string, now: string): string {
  const monday = startOfWeek(now);
  if (day >= monday) return day;
  const lastMonday = addDays(monday, -7);
  return day >= lastMonday ? lastMonday : `${day.slice(0, 8)}01`;
}
