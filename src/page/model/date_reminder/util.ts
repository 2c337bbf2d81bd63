import { defaultRemindBefore, isRemindedByTime, remindBeforePatches } from '../../../shared/derive/date_reminder';
import {
  type DateReminderData,
  dateReminderDefaults,
  type DateReminderFields,
  type DateReminderType,
} from '../../../shared/protocol/fields/date_reminder';
import type { UserDate } from '../../../shared/protocol/fields/user_date';
import type { Patch } from '../../../shared/protocol/patch';
import type { EntityStore } from '../../collection/entities';
import { DateReminder } from '../date_reminder';
import type { User } from '../user';

/** A new reminder for a date of a task, made from the user's settings; none when the task has no such date. */
export function generateAttributes({
  entityManager,
  type,
  entityId,
  data,
  user,
}: {
  entityManager: EntityStore;
  type: DateReminderType;
  entityId: string;
  data?: DateReminderData | null;
  user: User;
}): DateReminderFields | undefined {
  const attributes = { ...dateReminderDefaults(), type, entityId, userId: user.id, data: data ?? {} };
  const date = new DateReminder(attributes).getDate(entityManager);
  return date ? { ...attributes, ...defaultRemindBefore(user.get('settings'), isRemindedByTime(date)) } : undefined;
}

/** What the reminder needs to go with its changed date: without a time it comes some days before, at a time of day. */
export const createRemindBeforeUpdatePatches = ({
  reminder,
  user,
  date,
}: {
  entityManager?: EntityStore;
  reminder: DateReminder;
  user: User;
  date: UserDate;
}): Patch[] => remindBeforePatches(reminder.attributes, user.get('settings'), isRemindedByTime(date));
