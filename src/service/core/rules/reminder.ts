import { updatePatch } from '../../../shared/derive/change';
import { remindAtOf, remindedDate } from '../../../shared/derive/date_reminder';
import type { Entity } from '../entity';
import type { Work } from '../work';

/** A reminder whose time was over when somebody set it has nothing left to say. */
export function afterReminder(work: Work, before: Entity<'REMINDER'> | undefined, after: Entity<'REMINDER'>): void {
  if (after.deleted || (before && before.remindAt?.date === after.remindAt?.date)) return;
  const processed = !after.remindAt || after.remindAt.date < work.actor.now;
  if (after.processed !== processed) {
    work.update('REMINDER', after._id, [updatePatch('processed', processed)], { isWhole: true });
  }
}

/** Works out anew when a reminder falls due that follows a date of its task. */
export function judgeDateReminder(work: Work, reminder: Entity<'DATE_REMINDER'>): void {
  const task = work.find('TASK', reminder.entityId);
  if (reminder.deleted || !task) return;
  const date = remindedDate(task, reminder.type, reminder.data);
  const timeZone = work.find('USER', reminder.userId)?.timezone ?? 'UTC';
  const at = date && remindAtOf(reminder, date, timeZone);
  if ((reminder.remindAt?.date ?? null) === at && at !== null) return;
  const patches = [
    updatePatch('remindAt', at && { date: at, hasTime: true }),
    updatePatch('processed', !at || at < work.actor.now),
  ];
  work.apply([{ type: 'DATE_REMINDER', id: reminder._id, patches }], { isWhole: true });
}

export function judgeRemindersOf(work: Work, taskId: string): void {
  for (const reminder of work.linked('DATE_REMINDER.entityId', taskId)) judgeDateReminder(work, reminder);
}
