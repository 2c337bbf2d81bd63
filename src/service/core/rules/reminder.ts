import { updatePatch } from '../../../shared/derive/change';
import { remindAtOf, remindedDate } from '../../../shared/derive/date_reminder';
import type { Entity } from '../entity';
import { timeZoneOf } from '../people';
import type { Work } from '../work';

/** One whose time was over when somebody chose it has nothing left to say. What waited for a connection since then is due. */
const wasOver = ({ actor }: Work, at: string): boolean => at < (actor.madeAt ?? actor.now);

export function afterReminder(work: Work, before: Entity<'REMINDER'> | undefined, after: Entity<'REMINDER'>): void {
  if (after.deleted || (before && before.remindAt?.date === after.remindAt?.date)) return;
  const processed = !after.remindAt || wasOver(work, after.remindAt.date);
  if (after.processed !== processed) {
    work.update('REMINDER', after._id, [updatePatch('processed', processed)], { isWhole: true });
  }
}

/** When a reminder falls due that follows a date of its task. */
function instantOf(work: Work, reminder: Entity<'DATE_REMINDER'>): string | null {
  const task = work.find('TASK', reminder.entityId);
  const date = task ? remindedDate(task, reminder.type, reminder.data) : null;
  return date && remindAtOf(reminder, date, timeZoneOf(work, reminder.userId));
}

/** Works out anew when the reminder falls due. */
export function judgeDateReminder(work: Work, reminder: Entity<'DATE_REMINDER'>): void {
  if (reminder.deleted || !work.find('TASK', reminder.entityId)) return;
  const at = instantOf(work, reminder);
  if ((reminder.remindAt?.date ?? null) === at && at !== null) return;
  const patches = [
    updatePatch('remindAt', at === null ? null : { date: at, hasTime: true }),
    updatePatch('processed', !at || wasOver(work, at)),
  ];
  work.apply([{ type: 'DATE_REMINDER', id: reminder._id, patches }], { isWhole: true });
}

export function judgeRemindersOf(work: Work, taskId: string): void {
  for (const reminder of work.linked('DATE_REMINDER.entityId', taskId)) judgeDateReminder(work, reminder);
}

/** Days begin by the clock of where a person is. What that clock has passed already is due at once. */
export function moveRemindersOf(work: Work, userId: string): void {
  for (const reminder of work.linked('DATE_REMINDER.user', userId)) {
    const at = reminder.processed ? null : instantOf(work, reminder);
    if (!at) continue;
    const patches = [updatePatch('remindAt', { date: at, hasTime: true })];
    work.apply([{ type: 'DATE_REMINDER', id: reminder._id, patches }], { isWhole: true });
  }
}
