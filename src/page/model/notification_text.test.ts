/*
 * Pins the sentences that getText builds for each kind of notification, mostly as plain text with
 * the markup taken off. Rows of data are laid over a common set of names, and reminders get theirs
 * from a small helper. Where the wording depends on the present time, the clock is set before the
 * text is built and given back after the test. The last two tests look at the markup itself and
 * therefore call getText directly.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { textOfHtml } from '../../shared/html_text';
import type { NotificationData, NotificationType } from '../../shared/protocol/fields/notification';
import { getText } from './notification_text';

// Without this a test that sets the clock would leave its date to those after it, even when it
// fails.
afterEach(() => void vi.useRealTimers());

/**
 * Different names for different roles show at once when a sentence takes the wrong field: Ben
 * acts, Cy adds, Di presents, and Plank is the former name of Board.
 */
const named: NotificationData = {
  sourceUserEntityXml: 'Ben',
  addedByUserEntityXml: 'Cy',
  presenterUserEntityXml: 'Di',
  paperEntityXml: 'Map',
  projectEntityXml: 'Board',
  oldProjectEntityXml: 'Plank',
  projectBoardEntityXml: 'Wall',
  userGroupEntityXml: 'Crew',
  taskEntityXml: 'Saw',
  taskName: 'Saw',
  discussionNameData: { discussionName: 'Shed' },
};

/**
 * The row's data wins over `named`, and whole fields are replaced: a row with its own
 * `discussionNameData` no longer has the name Shed.
 */
function read(type: NotificationType, data: NotificationData): string | undefined {
  const text = getText({ type, data: { ...named, ...data } });
  // Keeps undefined as it is, so that a row can expect no sentence at all.
  return text && textOfHtml(text);
}

/**
 * Carries no date, so the wording can rest only on the duration. A time of day makes it count in
 * days whatever the unit says: 2 'MINUTES' with '09:00' reads "Due in 2 days".
 */
const due = (
  remindBeforeDuration: number,
  remindBeforeType: 'MINUTES' | 'DAYS',
  remindBeforeAtTime?: string,
): NotificationData => ({
  reminderData: {
    type: 'TASK_DUE',
    remindBeforeDuration,
    remindBeforeType,
    remindBeforeAtTime: remindBeforeAtTime ?? null,
  },
});

// Undefined stands for kinds that are left to the service's own text. The type 'constructor' is a
// name that plain objects inherit, and it must not be taken for a sentence. Notes go before the
// due time, even empty ones: with 5 minutes and '' the reminder is just "Reminder for Saw." Of
// three people who congratulate, the last is named and 3 - 1 = 2 are counted as others.
test.each<[NotificationType, NotificationData, string | undefined]>([
  ['PROJECT', { type: 'NAME_UPDATED' }, 'Ben changed name of Task Board Plank to Board.'],
  ['PROJECT', { type: 'MEMBER_ADDED', isTemplate: true }, 'Cy added you to Task Board Board.'],
  [
    'PROJECT',
    { type: 'MEMBER_PERMISSION_GROUP_UPDATED', permissionGroup: 'READ_ONLY' },
    'Ben changed your permission level on Task Board Board to Read Only.',
  ],
  ['PROJECT', { type: 'VISIBILITY_UPDATED', visibility: 'SECRET' }, undefined],
  ['PROJECT', { type: 'constructor' }, undefined],
  ['PAPER', { type: 'MEMBER_ADDED', isTemplate: true }, 'Cy shared Mind Map Template Map.'],
  ['PAPER', { type: 'VIDEO_MEETING_STARTED', videoServiceType: 'ZOOM' }, 'Ben started a Zoom meeting in Map.'],
  ['PROJECT_BOARD', { type: 'VIDEO_MEETING_STARTED', videoServiceType: 'ZOOM' }, undefined],
  ['PROJECT_BOARD', { type: 'INVITE_TO_PRESENTATION' }, 'Di is Live Sharing the Whiteboard Wall. Follow online'],
  ['USER_GROUP', { type: 'MEMBER_REMOVED' }, 'Ben removed you from group Crew.'],
  ['DISCUSSION', { type: 'ATTACHMENT_ADDED', attachmentIds: ['a', 'b', 'c'] }, 'Ben uploaded 3 attachments to Shed.'],
  ['UNREAD_DISCUSSION', {}, 'You have unread messages in Shed'],
  [
    'UNREAD_DISCUSSION',
    { discussionNameData: { discussionType: 'ONE_TO_ONE', userNames: ['Ben'] } },
    'You have unread messages in your chat with Ben',
  ],
  ['UNREAD_DISCUSSION', { discussionNameData: { discussionType: 'PULSE' } }, undefined],
  ['INBOX_TASK', { origin: 'GMAIL_GADGET' }, 'Task created by GMail: Saw'],
  ['INBOX_TASK', {}, 'Task created: Saw'],
  ['REMINDER', { ...due(5, 'MINUTES'), notes: '' }, 'Reminder for Saw.'],
  ['REMINDER', { notes: '<b>oil</b> & rag' }, 'Reminder for Saw: <b>oil</b> & rag.'],
  ['REMINDER', due(0, 'MINUTES'), 'Reminder for Saw: Due Now.'],
  ['REMINDER', due(0, 'DAYS', '09:00'), 'Reminder for Saw: Due Today.'],
  ['REMINDER', due(90, 'MINUTES'), 'Reminder for Saw: Due in 1 hour 30 minutes.'],
  ['REMINDER', due(2, 'MINUTES', '09:00'), 'Reminder for Saw: Due in 2 days.'],
  ['CONGRATS', { congratsUserIds: ['a'], congratsUserNames: ['<Al>'] }, '<Al> congratulated you on completing Saw.'],
  [
    'CONGRATS',
    { congratsUserIds: ['a', 'b', 'c'], congratsUserNames: ['Al', 'Bo', 'Cy'] },
    'Cy and 2 others congratulated you on completing Saw.',
  ],
  ['TASK', {}, undefined],
])('%s %j reads %s', (type, data, sentence) => {
  expect(read(type, data)).toBe(sentence);
});

// April has 30 days, so 10 April leads to 10 May, a full month. From 10 January the same 30 days
// end on 9 February, one day short of a month, and stay days.
test.each([
  ['2025-04-10T12:00', '1 month'],
  ['2025-01-10T12:00', '30 days'],
])('thirty days from %s are %s', (now, duration) => {
  vi.useFakeTimers({ now: new Date(now) });
  expect(read('REMINDER', due(30, 'DAYS'))).toBe(`Reminder for Saw: Due in ${duration}.`);
});

/**
 * Month 11 is December. Midday is taken in local time, so the expected hours hold in whatever time
 * zone the tests run.
 */
const midday = (day: number): string => new Date(2026, 11, day, 12).toISOString();
// Each row has the same reminder of one day before, yet the words follow the date and the clock.
// Dates without a time are given as midnight UTC and are expected to keep that calendar day.
test.each([
  ['TASK_DUE', { date: '2026-12-29T00:00:00.000Z', hasTime: false }, 'Due in 1 day'],
  ['TASK_DUE', { date: '2026-12-28T00:00:00.000Z', hasTime: false }, 'Due Today'],
  ['TASK_DUE', { date: '2026-12-27T00:00:00.000Z', hasTime: false }, 'Was due 27 Dec'],
  ['TASK_DUE', { date: midday(28), hasTime: true }, 'Due in 3 hours'],
  ['TASK_DUE', { date: midday(27), hasTime: true }, 'Was due 27 Dec 12:00'],
  ['TASK_START', { date: '2026-12-28T00:00:00.000Z', hasTime: false }, 'Start Today'],
  ['TASK_START', { date: '2026-12-27T00:00:00.000Z', hasTime: false }, 'Was to start 27 Dec'],
] as const)('a reminder of %s %j that is read late says what is left', (type, date, words) => {
  // Four seconds past nine leave 2:59:56 until midday, which must still read as 3 hours.
  vi.useFakeTimers({ now: new Date(2026, 11, 28, 9, 0, 4) });
  const { reminderData } = due(1, 'DAYS', date.hasTime ? undefined : '09:00');
  // The check is for the type only, where the field is optional; `due` fills it each time.
  const data: NotificationData = { reminderData: reminderData && { ...reminderData, type, date } };
  expect(read('REMINDER', data)).toBe(`Reminder for Saw: ${words}.`);
});

test('only a renaming keeps the name that a chat had then', () => {
  const text = (type: string): string | undefined => getText({ type: 'DISCUSSION', data: { ...named, type } });
  expect(text('MEMBER_ADDED')).toContain('DISCUSSION_NAME');
  expect(text('NAME_UPDATED')).not.toContain('DISCUSSION_NAME');
});

test('an id cannot end its attribute', () => {
  // The quote and bracket would close the attribute and let `<value>` stand as an element of its
  // own. The names of `named` are left out, so these ids are the only data.
  const data = { taskId: '"><value>', congratsUserIds: ['"><value>', '"><value>'] };
  expect(getText({ type: 'CONGRATS', data })).not.toContain('<value>');
});
