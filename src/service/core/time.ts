import { toInstant } from '../../shared/days';
import { updatePatch } from '../../shared/derive/change';
import { remindedDate } from '../../shared/derive/date_reminder';
import { presenceResetPatches } from '../../shared/derive/user';
import type { NotificationData } from '../../shared/protocol/fields/notification';
import type { Core } from './core';
import { held } from './entity';
import { endVisit, visitMs } from './guests';
import { type LinkName, linksOf } from './links';
import { entityXml } from './markup';
import { createNotification } from './notify';
import { sightOf } from './sight';
import { dueUnread, tellUnread } from './unread';
import type { Delivery, Work } from './work';

/** So much takes a few milliseconds, of which the disk needs most. */
const inOneTurn = 5;

/** Something due, done in the name of a person. */
interface Due {
  userOf: () => string | undefined;
  run: (work: Work) => void;
}

/**
 * Does what is due by now, part by part, so that others can be answered between them. What fell due while nothing ran comes with the
 * start.
 */
export function* afterTime(core: Core): Generator<Delivery[], void> {
  const waiting = findDue(core);
  for (let start = 0; start < waiting.length; start += inOneTurn) {
    yield waiting.slice(start, start + inOneTurn).flatMap(({ userOf, run }) =>
      attempt(core, () => {
        const userId = userOf();
        return userId ? core.change({ userId }, run) : [];
      }),
    );
  }
}

/** What fails holds up nothing else, and comes again. */
function attempt<T>({ environment }: Core, run: () => T[]): T[] {
  try {
    return run();
  } catch (error) {
    environment.report('something due failed', error);
    return [];
  }
}

/** Reminders, unread chats, and visits and presence statuses that end. Whatever comes late looks anew: people may have changed it. */
function findDue(core: Core): Due[] {
  const now = core.environment.now();
  const reader = core.work({ userId: '' });
  const due = (
    name: LinkName,
    run: (work: Work, id: string) => void,
    userOf: (id: string) => string | undefined = (id) => id,
    to = now,
  ): Due[] =>
    attempt(core, () =>
      core.storage.findIds({ name, value: 'all', to }).map((id) => ({
        userOf: () => userOf(id),
        run: (work) => {
          const one = work.get(id);
          const links = one ? linksOf(one.kind, one.entity) : [];
          if (links.some((link) => link.name === name && link.sort <= to)) run(work, id);
        },
      })),
    );
  return [
    ...due('REMINDER.due', remind, (id) => reader.find('REMINDER', id)?.userId),
    ...due('DATE_REMINDER.due', remindOfDate, (id) => reader.find('DATE_REMINDER', id)?.userId),
    ...attempt(core, () => dueUnread(core.storage, now)).map((unread) => ({
      userOf: () => unread.userId,
      run: (work: Work) => tellUnread(work, unread),
    })),
    ...due('USER.guest', endVisit, undefined, toInstant(Date.parse(now) - visitMs)),
    ...due('USER.due', (work, id) => work.update('USER', id, presenceResetPatches(work.require('USER', id)))),
  ];
}

function remind(work: Work, id: string): void {
  const { taskId, notes } = work.require('REMINDER', id);
  work.update('REMINDER', id, [updatePatch('processed', true)], { isWhole: true });
  notifyOfReminder(work, taskId, { notes });
}

function remindOfDate(work: Work, id: string): void {
  const reminder = work.require('DATE_REMINDER', id);
  const { entityId, type, data, remindBeforeDuration, remindBeforeType, remindBeforeAtTime } = reminder;
  work.update('DATE_REMINDER', id, [updatePatch('processed', true)], { isWhole: true });
  const task = work.find('TASK', entityId);
  const date = task && remindedDate(task, type, data);
  if (!type || !date) return;
  const reminderData = { type, remindBeforeDuration, remindBeforeType, remindBeforeAtTime, date };
  // Several important dates of a task differ by their notes alone.
  const notes =
    type === 'TASK_IMPORTANT_DATE' && task.importantDates.find(({ _id }) => _id === data.importantDateId)?.notes;
  notifyOfReminder(work, entityId, { reminderData, ...(notes && { notes }) });
}

/** Tells only the person whose reminder it is, and only of a task outside the archive that still waits and that they still see. */
function notifyOfReminder(work: Work, taskId: string, data: NotificationData): void {
  const { userId } = work.actor;
  const task = work.find('TASK', taskId);
  if (!task || task.status === 'COMPLETED' || task.status === 'ARCHIVED') return;
  if (work.find('PROJECT', task.projectId)?.archived) return;
  if (sightOf(work, held('TASK', task), userId) !== 'yes') return;
  const taskEntityXml = entityXml('TASK', taskId, task.name);
  createNotification(work, userId, {
    type: 'REMINDER',
    data: { ...data, taskId, taskEntityXml },
    text: `Reminder for ${taskEntityXml}.`,
  });
}
