import { toInstant } from '../../shared/days';
import { updatePatch } from '../../shared/derive/change';
import { presenceResetPatches } from '../../shared/derive/user';
import type { NotificationData } from '../../shared/protocol/fields/notification';
import type { Core } from './core';
import { held } from './entity';
import { endVisit, visitMs } from './guests';
import type { LinkName } from './links';
import { entityXml } from './markup';
import { createNotification } from './notify';
import { sightOf } from './sight';
import { dueUnread, tellUnread } from './unread';
import type { Delivery, Work } from './work';

/** What is due by now: reminders, unread chats, and visits and presence statuses that end. What fell due while nothing ran comes with the start. */
export function afterTime(core: Core): Delivery[] {
  const now = core.environment.now();
  /** What fails holds up nothing else, and comes again. */
  const attempt = <T>(run: () => T[]): T[] => {
    try {
      return run();
    } catch (error) {
      core.environment.report('something due failed', error);
      return [];
    }
  };
  const due = (name: LinkName, to = now): string[] =>
    attempt(() => core.storage.findEntities({ name, value: 'all', to }).map(({ id }) => id));
  const dueOf = (userId: string | undefined, run: (work: Work) => void): Delivery[] =>
    userId ? attempt(() => core.change({ userId }, run)) : [];
  const reader = core.work({ userId: '' });
  return [
    ...due('REMINDER.due').flatMap((id) => dueOf(reader.find('REMINDER', id)?.userId, (work) => remind(work, id))),
    ...due('DATE_REMINDER.due').flatMap((id) =>
      dueOf(reader.find('DATE_REMINDER', id)?.userId, (work) => remindOfDate(work, id)),
    ),
    ...attempt(() => dueUnread(core.storage, now)).flatMap((unread) =>
      dueOf(unread.userId, (work) => tellUnread(work, unread)),
    ),
    ...due('USER.guest', toInstant(Date.parse(now) - visitMs)).flatMap((id) => dueOf(id, endVisit)),
    ...due('USER.due').flatMap((id) =>
      dueOf(id, (work) => work.update('USER', id, presenceResetPatches(work.require('USER', id)))),
    ),
  ];
}

function remind(work: Work, id: string): void {
  const { taskId, notes } = work.require('REMINDER', id);
  work.update('REMINDER', id, [updatePatch('processed', true)], { isWhole: true });
  notifyOfReminder(work, taskId, { notes });
}

function remindOfDate(work: Work, id: string): void {
  const reminder = work.require('DATE_REMINDER', id);
  const { entityId, type, remindBeforeDuration, remindBeforeType, remindBeforeAtTime } = reminder;
  work.update('DATE_REMINDER', id, [updatePatch('processed', true)], { isWhole: true });
  if (!type) return;
  const reminderData = { type, remindBeforeDuration, remindBeforeType, remindBeforeAtTime };
  notifyOfReminder(work, entityId, { reminderData });
}

/** Tells only the person whose reminder it is, and only of a task that still waits and that they still see. */
function notifyOfReminder(work: Work, taskId: string, data: NotificationData): void {
  const { userId } = work.actor;
  const task = work.find('TASK', taskId);
  if (!task || task.status === 'COMPLETED' || task.status === 'ARCHIVED') return;
  if (sightOf(work, held('TASK', task), userId) !== 'yes') return;
  const taskEntityXml = entityXml('TASK', taskId, task.name);
  createNotification(work, userId, {
    type: 'REMINDER',
    data: { ...data, taskId, taskEntityXml },
    text: `Reminder for ${taskEntityXml}.`,
  });
}
