/*
 * Runs the planner inside the app's shell and plays the server: requests are picked up with
 * `screen.call` and answered by hand. `start` opens a screen by its type, and `choose` picks the
 * person in the menu. The tests then follow what a change of person, contacts, date or mode does
 * to the page and to the requests.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { userDateOfDay } from '../../../shared/user_dates';
import { Events } from '../../base/halvoran/events';
import { today } from '../../base/date/today';
import { find, setClock } from '../../base/test_page';
import { loadScreen } from '../../test_screen';
import { cardOf, expectNames } from '../project/test_board';
import { assignedTo, startPlanner } from './test_planner';

async function start(typeId: string, options = {}) {
  await loadScreen(typeId);
  setClock('2026-05-06T12:00');
  const screen = await startPlanner();
  const app = screen.showShell();
  app.renderContent(typeId, options);
  // Modes are loaded on demand, so a first child other than the loading sign tells that one is
  // there.
  await vi.waitUntil(() => document.querySelector('.overview > :not(.loading)'));
  return { screen, app };
}

async function choose(name: string): Promise<void> {
  await userEvent.click(find('.view-tasks-for-user'));
  await page.getByRole('menuitemradio', { name }).click();
}

test("a contact's schedule is fetched and can't be changed; once they are no contact, one's own is back", async () => {
  const { screen } = await start('overview-calendar');
  await choose('Ben');
  const call = await screen.call('/tasks/scheduled');
  expect(call.url.search).toContain('userId=ben');
  // The place in the schedule is kept under the id of the person shown, here "ben".
  const dated = { startAt: userDateOfDay(today()), schedule: { ben: { listPosition: 1 } } };
  call.answer(200, {
    tasks: [
      { _id: 'his', version: 1, name: 'Paint', projectId: screen.aBoard('PROJECT').id, ...assignedTo('ben'), ...dated },
    ],
  });
  await expectNames(today(), ['Paint']);
  cardOf({ id: 'his' }).dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, isPrimary: true }));
  // The press must start no drag, and nothing for creating tasks may stand there.
  expect(document.querySelector('.drag-pressed, .create-task')).toBeNull();

  // No other person is picked here; losing the contact alone must bring the planner back to the
  // user.
  screen.changeElsewhere(screen.user, { contacts: [] });
  await expectNames(today(), []);
  await expect.element(page.getByRole('button', { name: 'Task', exact: true })).toBeVisible();
  await expect.element(page.getByRole('radio', { name: 'Due dates' })).toBeVisible();
});

test('a request that gives way to a newer one is no failure; a real one says so, and can be repeated', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const { screen, app } = await start('overview-list');
  await choose('Nobody');
  // Chosen before the request for "Nobody" is answered, which makes that one give way.
  await choose('Anybody');
  const call = await screen.call('/tasks');
  expect(call.url.search).toMatch(/^\?assignedAnybody=true&includeTasksWithoutProjects=true/);
  expect(document.querySelector('.load-failed')).toBeNull();
  // Status 0 stands for a request that got no response.
  call.answer(0);
  await page.getByRole('button', { name: 'Try again' }).click();
  // An answer without tasks is enough for the headings to appear.
  (await screen.call('/tasks')).answer(200, {});
  await expect.element(page.getByRole('heading', { name: 'Very high' })).toBeInTheDocument();

  // Only a person has a plan.
  app.renderContent('overview-action-zone');
  await expect.element(page.getByRole('heading', { name: 'Now' })).toBeVisible();
  // "Anybody" is still chosen, so no request for a zoned plan may go out.
  expect(screen.calls.filter(({ url }) => url.pathname.includes('zoned'))).toEqual([]);
});

test('the planner is also a chart, from which the same choice leads back', async () => {
  const { screen } = await start('overview-action-zone');
  screen.aTask({ name: 'Paint', ...assignedTo('ann'), zones: { ann: { zone: 'NEXT', listPosition: 1 } } });
  await page.getByRole('radio', { name: 'Gantt' }).click();
  await expect.element(page.getByRole('row', { name: /^Paint/ })).toBeVisible();
  // The chart offers no choice of order; it must come back with the zones.
  expect(page.getByRole('radio', { name: 'By due date' }).elements()).toEqual([]);
  await page.getByRole('radio', { name: 'Zones' }).click();
  await expect.element(page.getByRole('heading', { name: 'Next' })).toBeVisible();
  await expect.element(page.getByRole('radio', { name: 'By due date' })).toBeVisible();
});

test('the date of the address survives a reload of the data, until another is chosen; the filter bar goes home at the end', async () => {
  const { screen, app } = await start('overview-calendar', { initialViewBy: 'dueAt' });
  // The task has a due date but no start date, so it shows which of the two the calendar goes by.
  const dated = { dueAt: userDateOfDay(today()), schedule: { ann: { dueAtListPosition: 1 } } };
  screen.aTask({ name: 'Due', ...assignedTo('ann'), ...dated });
  Events.trigger('app:reloaded');
  await expectNames(undefined, ['Due']);
  await page.getByRole('radio', { name: 'Start dates' }).click();
  await expectNames(undefined, []);
  // The choice made by hand must also reach the user's settings.
  expect(screen.user.getSetting('calendarViewBy')).toBe('startAt');

  app.renderContent('all');
  // Another screen has taken over, and the bar must stand in `#filters` again rather than go with
  // the planner.
  expect(find('.filter-bar').parentElement?.id).toBe('filters');
});
