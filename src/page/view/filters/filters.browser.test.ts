/*
 * Drives the filter bar in a real browser by buttons, options and keys, and checks what follows:
 * the record raised, the chips in view and the tasks that pass. start() mounts the bar and hands
 * back functions that read these afresh at each call. Records are raised in a microtask, so a test
 * that clicks directly lets one pass before it counts, and changes made elsewhere are polled for.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { find, setClock } from '../../base/test_page';
import type { FilterState } from '../../collection/filter_state';
import { type ScreenOptions, startScreen } from '../../test_screen';
import { fitChips } from './chips';
import { Filters } from './filters';

async function start(options?: ScreenOptions) {
  await page.viewport(1400, 800);
  const screen = await startScreen(options);
  const bar = screen.show(new Filters({ entityManager: screen.entityManager }));
  bar.el.style.alignSelf = 'start';
  const records: FilterState[] = [];
  bar.on('filters:updated', (record) => records.push(record));
  const raised = (): FilterState => bar.filterState;
  // Folded chips are left out, so this list can be shorter than the selection.
  const chips = () => [...bar.el.querySelectorAll('.filter-item:not(.folded)')].map((chip) => chip.textContent.trim());
  const kept = () => screen.entityManager.getCollection('TASK').filterByState(raised()).pluck('name');
  return { screen, bar, records, raised, chips, kept };
}

/**
 * Exact, because the button on a chip has a name such as "Remove Keyword: WOOD", which would
 * otherwise answer to "Keyword" too.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const pick = (name: string) => page.getByRole('option', { name }).click();

test('a keyword narrows the tasks and shows their count; without its chip all are back', async () => {
  const { screen, bar, chips, kept } = await start();
  screen.aTask({ name: 'Buy wood' });
  screen.aTask({ name: 'Paint' });
  await press('Keyword');
  // Enter makes the word a choice and Escape closes the popover. The capitals show that case does
  // not matter, as the task says "wood".
  await userEvent.keyboard('WOOD{Enter}{Escape}');
  expect([chips(), kept()]).toEqual([['WOOD'], ['Buy wood']]);
  bar.setTasksShownCount({ shown: 1, total: 2 });
  await expect.element(page.getByText('1 of 2 tasks shown')).toBeVisible();
  await press('Remove Keyword: WOOD');
  expect([chips(), kept()]).toEqual([[], ['Buy wood', 'Paint']]);
  // The chip took its focused button with it, so the bar has to catch the focus.
  expect(bar.el.contains(document.activeElement)).toBe(true);
});

test('each choice is raised at once, with one status only; unticking the last leaves the popover open', async () => {
  const { records, chips, raised } = await start();
  await press('Status');
  await press('Not Started');
  find('.filter-choices [value="IN_PROGRESS"]').click();
  // The click above is a direct one and awaits nothing; this lets the queued record go out before
  // the count.
  await Promise.resolve();
  expect([records.length, chips()]).toEqual([2, ['In Progress']]);
  expect(raised()).toMatchObject({ statusNotStarted: false, statusInProgress: true });
  await press('In Progress');
  expect(raised().statusInProgress).toBe(false);
  await expect.element(page.getByRole('dialog', { name: 'Status' })).toBeVisible();
});

test('"Nobody" sets "Must match all" aside without changing the setting, and stays when members leave', async () => {
  const { screen, bar, raised, chips } = await start();
  bar.updateUsers([screen.user, screen.aUser('Ben')]);
  await press('Assignee');
  await pick('Ben');
  await page.getByLabelText('Must match all').click();
  expect(raised()).toMatchObject({ users: ['ben'], usersOperator: 'AND' });
  await pick('Nobody');
  expect(raised().usersOperator).toBe('OR');
  await expect.element(page.getByLabelText('Must match all')).toBeDisabled();
  // The setting was sent once, by the tick. Choosing "Nobody" turns only the operator in the
  // record.
  expect([screen.user.getSetting('assigneesMustMatchAll'), screen.sent.length]).toEqual([true, 1]);
  // Ben is no longer offered and leaves the filter, while "Nobody" is an option whoever the
  // members are.
  bar.updateUsers([screen.user]);
  await Promise.resolve();
  expect([raised().users, chips()]).toEqual([['nobody'], ['Nobody']]);
});

test('a board or tag that is no longer offered leaves the filter', async () => {
  const { screen, raised, chips } = await start();
  const board = screen.aBoard('PROJECT');
  const task = screen.aTask({ tags: ['oak'] });
  await press('Task Board');
  await pick('Garden');
  await press('Tags');
  await userEvent.keyboard('oa{Tab}');
  // The newest choice comes first, and the tag was chosen after the board.
  expect(chips()).toEqual(['oak', 'Garden']);
  screen.changeElsewhere(board, { archived: true });
  await expect.poll(raised).toMatchObject({ projects: [], tags: ['oak'] });
  // No other task here carries the tag, so with this change it is no longer offered.
  screen.changeElsewhere(task, { tags: [] });
  await expect.poll(() => [raised().tags, chips()]).toEqual([[], []]);
});

test('a date filter is a day or "Not set", and a second press takes it back', async () => {
  // Set before the bar exists, so that the day marked as today is the one compared below, where
  // month 4 is May.
  setClock('2026-05-06T12:00');
  const { raised } = await start();
  await press('Due');
  await press('Not set');
  expect(raised().due).toBeNull();
  const today = page.elementLocator(document.querySelector('.day.today') ?? document.body);
  await today.click();
  expect(Number(raised().due)).toBe(new Date(2026, 4, 6).getTime());
  await today.click();
  // Undefined means no filter on the date, unlike null, which is the choice "Not set".
  expect(raised().due).toBeUndefined();
});

test('zones name the user; a reset forgets all and raises nothing', async () => {
  const { bar, records, raised, chips } = await start();
  await press('More');
  await press('Planner');
  await press('Unplanned');
  expect(raised()).toMatchObject({ zones: ['UNSCHEDULED'], loggedInUserId: 'ann' });
  find('.filter-choices [value="NOW"]').click();
  // Runs before the microtask of the click above, so the record with NOW is dropped and only the
  // one for "Unplanned" is counted.
  bar.reset();
  await Promise.resolve();
  expect([raised(), records.length, chips(), document.querySelector('.filters-popover')]).toEqual([{}, 1, [], null]);
});

test('chips that find no room are counted in one', async () => {
  const { bar, chips } = await start();
  const words = Array.from({ length: 12 }, (_, index) => `keyword ${index}`);
  await press('Keyword');
  await userEvent.keyboard(`${words.join('{Enter}')}{Enter}{Escape}`);
  expect(chips()[0]).toBe('keyword 11');
  expect(bar.el.querySelector('.overflow')?.textContent.trim()).toBe(`+${words.length - chips().length} more`);
  // Equal widths mean that no chip sticks out of the bar.
  expect(bar.el.scrollWidth).toBe(bar.el.clientWidth);
});

// The button for the rest is 40 wide in these cases. At 240 the second chip needs 100 + 40 against
// the 140 left; the comparison is strict, so it goes.
test.each([
  [[100, 100, 100], 300, [true, true, true]],
  [[100, 100, 100], 250, [true, true, false]],
  [[100, 100, 100], 240, [true, false, false]],
  [[100, 200, 50], 250, [true, false, true]],
])('of the chips %o in %i pixels stay %o', (widths, available, stays) => {
  expect(fitChips(widths, available, 40)).toEqual(stays);
});
