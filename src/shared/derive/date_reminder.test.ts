import { describe, expect, it } from 'vitest';
import { patchedAttributes } from '../protocol/patch';
import { userDateOfDay } from '../user_dates';
import { defaultRemindBefore, remindAtOf, remindBeforePatches, remindersAfterTaskChange } from './date_reminder';

const day = userDateOfDay('2026-03-09');
const time = { date: '2026-03-09T13:00:00.000Z', hasTime: true };
const before = (duration: number, type: 'MINUTES' | 'HOURS' | 'DAYS', atTime: string | null = null) => ({
  remindBeforeDuration: duration,
  remindBeforeType: type,
  remindBeforeAtTime: atTime,
});

describe('a reminder whose date gains or loses its time', () => {
  it.each([
    ['default minutes', before(10, 'MINUTES'), false, before(1, 'DAYS', '09:00')],
    ['hours, which a day knows nothing of', before(3, 'HOURS'), false, before(1, 'DAYS', '09:00')],
    ['chosen days', before(4, 'DAYS'), false, before(4, 'DAYS', '09:00')],
    ['the default for days', before(1, 'DAYS', '09:00'), true, before(10, 'MINUTES')],
    ['chosen days of a day', before(2, 'DAYS', '18:30'), true, before(2, 'DAYS')],
    ['days that fit already', before(2, 'DAYS', '18:30'), false, before(2, 'DAYS', '18:30')],
    ['minutes that fit already', before(5, 'MINUTES'), true, before(5, 'MINUTES')],
  ])('%s', (_, reminder, hasTime, expected) => {
    const patches = remindBeforePatches(reminder, {}, hasTime);
    expect({ ...reminder, ...patchedAttributes(reminder, patches) }).toEqual(expected);
  });

  it('takes the defaults that the person has chosen', () => {
    const settings = { defaultRemindBeforeDuration: 2, defaultRemindBeforeType: 'HOURS' } as const;
    expect(defaultRemindBefore(settings, true)).toEqual(before(2, 'HOURS'));
  });
});

it.each([
  ['Asia/Tokyo', day, before(1, 'DAYS', '09:00'), '2026-03-08T00:00:00.000Z'],
  ['America/New_York', day, before(1, 'DAYS', '09:00'), '2026-03-08T13:00:00.000Z'],
  ['America/New_York', time, before(2, 'DAYS'), '2026-03-07T14:00:00.000Z'],
  // At 23:59.
  [
    'America/New_York',
    { ...time, date: '2026-03-10T03:59:00.000Z' },
    before(1, 'DAYS', '09:00'),
    '2026-03-08T13:00:00.000Z',
  ],
  [
    'Asia/Kolkata',
    { ...time, date: '2026-03-09T18:29:00.000Z' },
    before(1, 'DAYS', '09:00'),
    '2026-03-08T03:30:00.000Z',
  ],
  ['America/New_York', time, before(48, 'HOURS'), '2026-03-07T13:00:00.000Z'],
  // Due at 23:59 in London.
  [
    'Europe/Berlin',
    { ...time, date: '2026-03-10T23:59:00.000Z' },
    before(0, 'DAYS', '09:00'),
    '2026-03-10T08:00:00.000Z',
  ],
])('tells in %s when a reminder falls due', (timeZone, date, reminder, expected) => {
  expect(remindAtOf(reminder, date, timeZone)).toBe(expected);
});

it('lets reminders go with their date, and adjusts only those whose date changed its kind', () => {
  const reminder = (
    _id: string,
    type: 'TASK_START' | 'TASK_DUE' | 'TASK_IMPORTANT_DATE',
    importantDateId?: string,
  ) => ({
    _id,
    version: 1,
    createdAt: '',
    deleted: false,
    deletedBy: null,
    deletedAt: null,
    type,
    entityId: 'task',
    userId: 'me',
    data: importantDateId ? { importantDateId } : {},
    processed: false,
    ...before(10, 'MINUTES'),
  });
  const important = (startAt: typeof day) => [{ _id: 'fair', notes: '', startAt, endAt: null }];
  const changes = remindersAfterTaskChange(
    { milestone: false, startAt: time, dueAt: time, importantDates: important(time) },
    {
      milestone: false,
      startAt: null,
      dueAt: { ...time, date: '2026-03-10T13:00:00.000Z' },
      importantDates: important(day),
    },
    [reminder('start', 'TASK_START'), reminder('due', 'TASK_DUE'), reminder('fair', 'TASK_IMPORTANT_DATE', 'fair')],
    () => ({}),
  );
  expect(changes.map(({ id, patches }) => [id, patches[0]?.path])).toEqual([
    ['start', '/deleted'],
    ['fair', '/remindBeforeDuration'],
  ]);
  const [whole, ending] = [day, { ...time, date: '2026-03-09T23:59:00.000Z' }].map((dueAt) => ({
    milestone: false,
    startAt: null,
    dueAt,
    importantDates: [],
  }));
  const due = { ...reminder('due', 'TASK_DUE'), ...before(1, 'DAYS', '09:00') };
  expect(whole && ending && remindersAfterTaskChange(whole, ending, [due], () => ({}))).toEqual([]);
});
