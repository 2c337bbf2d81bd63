import type { Dayjs } from 'dayjs';
import { daysBetween } from '../../../shared/days';
import { isRemindedByTime } from '../../../shared/derive/date_reminder';
import { dayOfUserDate } from '../../../shared/user_dates';
import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import type { NotificationData, NotificationOriginType } from '../../../shared/protocol/fields/notification';
import { localTimeZone, today } from '../../base/date/today';
import { createMomentFast, formatUserDate, localNow } from '../../base/date/util';
import { getEntityXml } from '../../base/i18n/util';

type ReminderData = NonNullable<NotificationData['reminderData']>;

const serviceNames = new Map<NotificationOriginType | undefined, string>([
  ['TAVORELL', 'Tavorell'],
  ['GMAIL_GADGET', 'GMail'],
  ['OUTLOOK', 'Outlook'],
  ['EVERNOTE', 'Evernote'],
]);

export function inboxTaskText({ origin, taskEntityXml: taskName = '' }: NotificationData): string {
  if (origin === 'EMAIL') return i18n.getSingular('Task created from email: {{taskName}}', { taskName });
  const serviceName = serviceNames.get(origin);
  return serviceName
    ? i18n.getSingular('Task created by {{serviceName}}: {{taskName}}', { serviceName, taskName })
    : i18n.getSingular('Task created: {{taskName}}', { taskName });
}

export function reminderText({ notes, reminderData, taskEntityXml: taskName = '' }: NotificationData): string {
  const text = notes ?? (reminderData && dateText(reminderData));
  if (!text) return i18n.getSingular('Reminder for {{taskName}}.', { taskName });
  const userReminderText = `<remindernotes>${escapeHtml(text)}</remindernotes>`;
  return i18n.getSingular('Reminder for {{taskName}}: {{userReminderText}}.', { taskName, userReminderText });
}

function dateText(reminder: ReminderData): string | undefined {
  const { type, date, remindBeforeAtTime } = reminder;
  if (type === 'TASK_IMPORTANT_DATE') return undefined;
  const isStart = type === 'TASK_START';
  // To the nearest minute: a notice comes some seconds after its time.
  const now = localNow().add(30, 'second').startOf('minute');
  const end = endOf(reminder, now);
  if (date && end.isBefore(now)) {
    const day = formatUserDate(date);
    return isStart ? i18n.getSingular('Was to start {{day}}', { day }) : i18n.getSingular('Was due {{day}}', { day });
  }
  const time = durationText(now, end);
  if (time) {
    return isStart
      ? i18n.getSingular('Start in {{timeUntilStart}}', { timeUntilStart: time })
      : i18n.getSingular('Due in {{timeUntilDue}}', { timeUntilDue: time });
  }
  if (date ? isRemindedByTime(date) : !remindBeforeAtTime)
    return isStart ? i18n.getSingular('Start Now') : i18n.getSingular('Due Now');
  return isStart ? i18n.getSingular('Start Today') : i18n.getSingular('Due Today');
}

const units = { MINUTES: 'minute', HOURS: 'hour', DAYS: 'day' } as const;

/** The date itself, for the notice may be read long after its time. Older notices know only how long before it they were to come. */
function endOf({ date, remindBeforeDuration, remindBeforeType, remindBeforeAtTime }: ReminderData, now: Dayjs): Dayjs {
  if (date && isRemindedByTime(date)) return createMomentFast(date.date).startOf('minute');
  if (date) return now.add(daysBetween(today(), dayOfUserDate(date, localTimeZone())), 'day');
  return now.add(remindBeforeDuration, remindBeforeAtTime ? 'day' : units[remindBeforeType]);
}

const parts = [
  ['year', '1 year', '{{count}} years'],
  ['month', '1 month', '{{count}} months'],
  ['day', '1 day', '{{count}} days'],
  ['hour', '1 hour', '{{count}} hours'],
  ['minute', '1 minute', '{{count}} minutes'],
] as const;

/** By the calendar: 30 days are a month in April and not in January. */
function durationText(now: Dayjs, end: Dayjs): string {
  let from = now;
  const texts: string[] = [];
  for (const [unit, singular, plural] of parts) {
    const count = end.diff(from, unit);
    if (count > 0) texts.push(i18n.getPlural(singular, plural, { count }));
    from = from.add(count, unit);
  }
  return texts.join(' ');
}

export function congratsText(data: NotificationData): string {
  const { congratsUserIds: ids = [], congratsUserNames = [] } = data;
  const userName = getEntityXml('USER', ids.at(-1), congratsUserNames.at(-1), 'USER_NAME');
  const taskName = getEntityXml('TASK', data.taskId, data.taskName);
  if (ids.length < 2)
    return i18n.getSingular('{{userName}} congratulated you on completing {{taskName}}.', { userName, taskName });
  const count = i18n.getPlural('1 other', '{{count}} others', { count: ids.length - 1 });
  const others = `<entities type="USER" ids="${escapeHtml(ids.slice(0, -1).join(','))}">${count}</entities>`;
  return i18n.getSingular('{{userName}} and {{others}} congratulated you on completing {{taskName}}.', {
    userName,
    others,
    taskName,
  });
}
