/*
 * Works the date pickers through the page by their accessible names, as a person would, with the
 * date held at 4 March 2026, 14:03 local time. Most tests go through open, which shows a picker,
 * records what it reports and opens its panel; they then compare that record with the expected
 * dates. A picker is reused within a test by giving it new options and opening it again. The marks
 * of days and the comparison with a related date are called directly, without a page.
 */
import dayjs from 'dayjs';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { startScreen } from '../../test_screen';
import { DateRangePickerPopover } from './date_range_picker_popover';
import { DateReminders } from './date_reminders';
import { dayMarks, passesRelated } from './date_time_choice';
import { type DateTimeChoice, DateTimePicker, type DateTimePickerOptions } from './date_time_picker';

// Setting the time without fake timers replaces the date alone, so waiting and timeouts still run.
// The returned function is run after the test and brings the real clock back. Months count from
// zero: 2 is March.
beforeEach(async () => {
  await page.viewport(1000, 800);
  vi.setSystemTime(new Date(2026, 2, 4, 14, 3));
  return () => vi.useRealTimers();
});

/**
 * A pattern may match a part of the name, and a click needs a single match: /March 1/ would fit
 * March 12 as well.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();
const select = (name: string, text: string) => page.getByRole('combobox', { name, exact: true }).selectOptions(text);
/**
 * No date gives undefined, which is how a cleared picker appears in the records.
 */
const minute = (date: dayjs.Dayjs | null) => date?.format('YYYY-MM-DD HH:mm');

/**
 * Listens before the panel opens, and keeps dates as text so that they compare by value. The array
 * goes on filling while the test runs.
 */
async function open(options: Partial<DateTimePickerOptions>) {
  const screen = await startScreen();
  screen.el.style.placeItems = 'start';
  const picker = screen.show(new DateTimePicker({ entityManager: screen.entityManager, timePicker: true, ...options }));
  const choices: (Omit<DateTimeChoice, 'date'> & { date: string | undefined })[] = [];
  picker.on('event:datetimepicker-change', (choice) => choices.push({ ...choice, date: minute(choice.date) }));
  picker.showDateTimePickerPopover();
  return { screen, picker, choices };
}

test('a date with time and repetition is reported as chosen, and without the time at midnight', async () => {
  const { picker, choices } = await open({ date: dayjs('2026-03-10T09:17'), hasTime: true, recurringPicker: true });
  await press(/March 12/);
  await select('Hour', '18');
  await select('Repeat', 'Weekly');
  await select('Repeat every', '2');
  await press('Done');
  // Opening again starts from the date in the options, not from the one just reported: that is why
  // the second record is on the 10th and not the 12th. The owner passes on a new date with update.
  picker.showDateTimePickerPopover();
  await press('Remove time');
  await press('Done');
  picker.showDateTimePickerPopover();
  await press('Clear');
  expect(choices).toMatchObject([
    { date: '2026-03-12 18:17', hasTime: true, repeats: { type: 'WEEK', frequency: 2 } },
    { date: '2026-03-10 00:00', hasTime: false, repeats: null },
    { date: undefined, repeats: null },
  ]);
});

test.each([0, 250, 500])('in a small window all of it is seen, also of a field at %i px', async (top) => {
  await page.viewport(960, 540);
  const { picker } = await open({ date: dayjs('2026-03-10'), recurringPicker: true });
  // The field is moved while the panel is closed, so that opening it places it by the new
  // position.
  picker.close();
  picker.el.style.cssText = `position: fixed; top: ${top}px`;
  picker.showDateTimePickerPopover();
  const panel = page.getByRole('dialog', { name: 'Choose a date' });
  for (const name of [/^(Previous|Next) month/, 'Done', 'Clear']) {
    // A ratio of 1 asks for the whole button, not just an edge of it.
    for (const button of panel.getByRole('button', { name }).all())
      await expect.element(button).toBeInViewport({ ratio: 1 });
  }
});

// With keepsChanges a press on the backdrop reports like Done, but only if something differs from
// the date and repetition given. Of the five times the panel is left here, two write.
test('a click beside the panel keeps what was changed; Escape and an unchanged panel write nothing', async () => {
  const { picker, choices } = await open({ keepsChanges: true, recurringPicker: true });
  const leave = () => userEvent.click(document.querySelector('.popover-backdrop') ?? document.body);
  const reopen = (date?: dayjs.Dayjs) => picker.update({ date }).showDateTimePickerPopover();
  expect(document.querySelector('.day.selected')).toBeNull();
  await leave();
  reopen();
  await press(/March 12/);
  // Escape drops the chosen 12th, even though keepsChanges is set.
  await userEvent.keyboard('{Escape}');
  expect([picker.isOpen, choices]).toEqual([false, []]);

  reopen();
  await page.getByRole('button', { name: /March 4/ }).click();
  expect(document.querySelector('.day.selected')?.textContent.trim()).toBe('4');
  await leave();
  reopen(dayjs('2026-03-04'));
  // Choosing the day that is already set is no change, so leaving adds no record.
  await press(/March 4/);
  await leave();
  reopen(dayjs('2026-03-04'));
  // The date stays the same, yet a new repetition alone is enough to be reported.
  await select('Repeat', 'Weekly');
  await leave();
  expect(choices).toMatchObject([
    { date: '2026-03-04 00:00', repeats: null },
    { date: '2026-03-04 00:00', repeats: { type: 'WEEK' } },
  ]);
});

// The proposal is the next multiple of five minutes after now, never now itself: 14:05 goes on to
// 14:10, and 23:58 runs into the next day.
test.each([
  [14, 3, '2026-03-04 14:05'],
  [14, 5, '2026-03-04 14:10'],
  [23, 58, '2026-03-05 00:00'],
])('a reminder at %i:%i proposes %s', async (hour, minutes, proposed) => {
  // Replaces the time set before each test, and must come before the panel opens, as the proposal
  // is reckoned from it.
  vi.setSystemTime(new Date(2026, 2, 4, hour, minutes));
  const { choices } = await open({ reminder: true, timeRequired: true });
  await press('Done');
  expect(choices[0]?.date).toBe(proposed);
});

// A day without a time becomes 23:59 when a time is added, and so does a day chosen under
// forceTime beside a start at 10:00.
test('a due date ends with its day when it gets a time, by itself or beside a start that has one', async () => {
  const { picker, choices } = await open({ date: dayjs.utc('2026-03-10'), dateChangeLabel: 'start' });
  await press('Add time');
  await press('Done');
  picker.update({ date: undefined, forceTime: true, minDateChange: dayjs('2026-03-12T10:00') });
  picker.showDateTimePickerPopover();
  await press(/March 12/);
  await press('Done');
  picker.update({ date: dayjs('2026-03-12T23:59'), hasTime: true });
  picker.showDateTimePickerPopover();
  // From 23:59, choosing hour 17 gives 17:00 and not 17:59. An ordinary time keeps its minutes: in
  // the first test 09:17 becomes 18:17.
  await select('Hour', '17');
  await press('Done');
  expect(choices.map(({ date }) => date)).toEqual(['2026-03-10 23:59', '2026-03-12 23:59', '2026-03-12 17:00']);
});

test('the panel tells where the start goes that a due date passes', async () => {
  const start = dayjs('2026-03-12T09:00');
  const { picker } = await open({ date: dayjs('2026-03-12T23:59'), hasTime: true, minDateChange: start });
  // The due date is now the 10th at 23:59, before the start on the 12th. The start follows to that
  // day and keeps its 09:00; once the due date has an hour of its own, the start takes 17:00 from
  // it.
  await press(/March 10/);
  await expect.element(page.getByText('The start date will move to 10 Mar 09:00')).toBeVisible();
  await select('Hour', '17');
  await expect.element(page.getByText('The start date will move to 10 Mar 17:00')).toBeVisible();
  picker.close();
});

test('a past time and a missing note are refused, and the panel keeps its choices', async () => {
  const { choices } = await open({ reminder: true, timeRequired: true, showNotes: true, notesRequired: true });
  // The proposal is 14:05, so hour 13 means 13:05, which is past at 14:03. Hour 15 keeps the
  // minutes and gives 15:05.
  await select('Hour', '13');
  await expect.element(page.getByRole('button', { name: 'Done' })).toBeDisabled();
  await select('Hour', '15');
  await press('Done');
  expect(choices).toEqual([]);
  // Nothing is clicked first, so the refusal must have put the focus into the note. Enter submits,
  // and the spaces around the text are dropped.
  await userEvent.keyboard(' Call Ben {Enter}');
  expect(choices).toMatchObject([{ date: '2026-03-04 15:05', notes: 'Call Ben' }]);
});

test.each([false, true])(
  'a panel (standing in a container: %s) closes by Escape and when the right is lost',
  async (isInline) => {
    const containerEl = document.body.appendChild(document.createElement('div'));
    const { picker, choices } = await open({ containerEl: isInline ? containerEl : undefined });
    // The container exists in both runs but is handed over in one, so it holds one child or none.
    expect(containerEl.childElementCount).toBe(Number(isInline));
    await userEvent.keyboard('{Escape}');
    expect(picker.isOpen).toBe(false);
    picker.showDateTimePickerPopover();
    // Losing the right closes the open panel, and the next call to show it does nothing. Neither
    // reports a choice.
    picker.setEditable(false);
    picker.showDateTimePickerPopover();
    expect([document.querySelector('.date-time-picker'), choices]).toEqual([null, []]);
    containerEl.remove();
  },
);

// First and last follow the calendar, not start and due: with a due date on the 8th, the 8th is
// first and the 10th last, and the span is negative. On the same day there is no span and nothing
// is passed.
test.each([
  ['2026-03-12', ['', '', 'first range', 'range', 'range last'], false],
  ['2026-03-08', ['first range negative', 'range negative', 'range negative last', '', ''], true],
  ['2026-03-10', ['', '', '', '', ''], false],
])('a due date on %s marks the span to a start on the 10th', (selected, marks, passes) => {
  const related = { minDateChange: dayjs.utc('2026-03-10') };
  expect(['08', '09', '10', '11', '12'].map((day) => dayMarks(`2026-03-${day}`, selected, related))).toEqual(marks);
  expect(passesRelated(selected, undefined, related)).toBe(passes);
});

// Here the related date is an upper limit at 09:00: 10:00 passes it, while a day without a time
// does not.
test('on the day of the related date only times can pass it', () => {
  const related = { maxDateChange: dayjs('2026-03-10T09:00') };
  expect([{ hour: 10, minute: 0 }, undefined].map((time) => passesRelated('2026-03-10', time, related))).toEqual([
    true,
    false,
  ]);
});

test('a range goes on to its end, and an end before the start takes the start along', async () => {
  const screen = await startScreen();
  const popover = screen.show(
    new DateRangePickerPopover({ triggerEl: screen.el, showEndDateAfterStartDateClick: true }),
  );
  const ranges: unknown[] = [];
  popover.on('event:submit', ({ startDate, endDate }) => ranges.push([minute(startDate), minute(endDate)]));
  await expect.element(page.getByRole('button', { name: 'Start Today' })).toBeVisible();
  // The 20th becomes the start and the panel goes on to the end. The 17th lies before it, so the
  // start moves there too; the 19th then sets the end alone.
  for (const day of [20, 17, 19]) await press(new RegExp(`March ${day}`));
  await press('Apply');
  expect(ranges).toEqual([['2026-03-17 00:00', '2026-03-19 00:00']]);
});

test('reminders of one date are added, changed and removed, and follow the rights', async () => {
  const screen = await startScreen();
  const { entityManager } = screen;
  const board = screen.aBoard('PROJECT');
  const date = { date: '2026-03-10T00:00:00.000Z', hasTime: false };
  const entity = screen.aTask({ projectId: board.id, startAt: date, dueAt: date });
  // A reminder of the start of the same task, which the view for TASK_DUE must not list: one item
  // is expected below.
  screen.put('DATE_REMINDER', { type: 'TASK_START', entityId: entity.id, userId: 'ann' });
  const view = screen.show(new DateReminders({ entityManager, entity, type: 'TASK_DUE' }));
  const due = () => entityManager.getCollection('DATE_REMINDER').filterByType('TASK_DUE').pluck('remindBeforeAtTime');
  await press('Add reminder');
  // Each choice is written at once, without Done, so the collection can be read right after.
  await select('Minute', '05');
  await select('Hour', '08');
  expect([due(), view.el.querySelectorAll('li').length]).toEqual([['08:05'], 1]);
  await press('Remove reminder');
  expect(due()).toEqual([]);
  await press('Add reminder');
  screen.changeElsewhere(board, { permissions: { project: { value: 'NO' } } });
  // The click is forced, which skips the check that the field can be acted on. The field is still
  // there after the right is lost, and answers with the message, while the buttons are gone.
  await page.getByRole('combobox', { name: 'Hour' }).click({ force: true });
  await expect.element(page.getByText("This task is read only and can't be edited")).toBeVisible();
  expect(view.el.querySelector('button')).toBeNull();
  await userEvent.keyboard('{Escape}');
});
