import { scheduleFields } from '../../../../shared/derive/list_position';
import { isSameUserDate } from '../../../../shared/derive/task_dates';
import type { Zone } from '../../../../shared/protocol/fields/task';
import type { UserDate } from '../../../../shared/protocol/fields/user_date';
import type { Repeats } from '../date_time_choice';
import type { TaskAttributes } from './create_task';

/** What a create form shows, and so what its task gets. */
export interface TaskChoices {
  projectId: string | null;
  groupId: string | null;
  assignedUserId: string | null;
  /** In the signed-in user's planner. */
  zone: Zone | null;
  startAt: UserDate | null;
  dueAt: UserDate | null;
  repeats: Repeats | null;
}

/** The opener's attributes with the person's choices. A place that the opener gave holds only in the list that it was for. */
export function applyChoices(base: TaskAttributes, choices: TaskChoices, userId: string): TaskAttributes {
  const { projectId, groupId, assignedUserId, zone, startAt, dueAt, repeats } = choices;
  const isSameBoard = projectId === (base.projectId ?? null);
  const isSameCategory = isSameBoard && groupId === (base.groupId ?? null);

  const { [userId]: planned, ...zones } = base.zones ?? {};
  if (zone) zones[userId] = planned?.zone === zone ? planned : { zone };

  const schedule = structuredClone(base.schedule ?? {});
  for (const attribute of ['startAt', 'dueAt'] as const) {
    if (isSameUserDate(base[attribute], choices[attribute])) continue;
    for (const entry of Object.values(schedule)) entry[scheduleFields[attribute]] = null;
  }

  return {
    ...base,
    ...(!isSameBoard && { urgencyListPosition: null }),
    ...(!isSameCategory && { projectListPosition: null, position: null }),
    projectId,
    groupId,
    assigned: assignedUserId ? [{ userId: assignedUserId, byUserId: userId }] : [],
    zones,
    schedule,
    startAt,
    dueAt,
    repeats: dueAt && repeats ? { ...repeats, start: dueAt } : null,
  };
}
