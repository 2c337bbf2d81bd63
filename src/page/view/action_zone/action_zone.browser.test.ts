/*
 * Drives the planner in a browser, with the mouse and keyboard, from dragging cards between zones
 * to searching, adding tasks and handling the frog. The tests call `start` for a fresh screen, put
 * tasks on it and then call `show`, which draws an `ActionZone` over them. Most then read the
 * names in a column, while some look at the stored zones, the frog's record or the number of
 * writes. Because the page follows a change with a delay, many checks poll until the expected
 * state has come.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Zone } from '../../../shared/protocol/fields/task';
import { Alert } from '../../base/alert/alert';
import { find, setClock } from '../../base/test_page';
import { TestMouse } from '../../kit/drag/test_mouse';
import type { PlannerModeOptions } from '../overview/modes';
import { assignedTo, modeOptions, startPlanner } from '../overview/test_planner';
import { cardOf, expectNames, pointAt, watchWrites } from '../project/test_board';
import { ActionZone } from './action_zone';

async function start() {
  const screen = await startPlanner();
  let at = 0;
  // Planned tasks get the positions 1, 2, 3 in the order in which they are made, so a zone lists
  // them in that order. A task without a zone uses up no position and lands in the unscheduled
  // column.
  const aTask = (name: string, zone?: Zone) =>
    screen.aTask({ name, ...assignedTo('ann'), ...(zone && { zones: { ann: { zone, listPosition: ++at } } }) });
  const show = (given?: Partial<PlannerModeOptions>) => screen.show(new ActionZone(modeOptions(screen, given)));
  return { screen, aTask, show };
}

test('without a connection an unscheduled card is planned between two others, in one write', async () => {
  const { screen, aTask, show } = await start();
  const [, b, fresh] = [aTask('A', 'NOW'), aTask('B', 'NOW'), aTask('Fresh')];
  show({ sidePanel: { isOpen: true } });
  // The request for tasks ends as it does without a connection, so the drag has to work with what
  // the screen already holds.
  (await screen.call('/tasks')).answer(0);
  // Counting starts after the tasks are made, so that only the drop is counted. A drop that sent
  // its zone and its position separately would show up as two writes.
  const writes = watchWrites(screen);
  await new TestMouse().drag(cardOf(fresh), pointAt(cardOf(b), 'top'));
  await expectNames('NOW', ['A', 'Fresh', 'B']);
  await expectNames('unscheduled', []);
  expect(writes()).toHaveLength(1);
});

test('ordered by due date, a card changes its zone but not its place', async () => {
  // The stub keeps an alert from opening over the columns, which the second drag still needs, and
  // records the text of the refusal.
  const warn = vi.spyOn(Alert, 'warn').mockReturnValue();
  const { aTask, show } = await start();
  const [a, b] = [aTask('A', 'NOW'), aTask('B', 'NOW')];
  show({ orderTasksBy: 'date' });
  await new TestMouse().drag(cardOf(b), pointAt(cardOf(a), 'top'));
  await expectNames('NOW', ['A', 'B']);
  expect(warn).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('cannot custom order'));
  // The card slides back first.
  await expect.poll(() => document.querySelector('.drag')).toBeNull();
  // The drop goes to the body of an empty column, where there is no card to aim at and no
  // neighbour to take a position from, hence the 0 below.
  await new TestMouse().drag(cardOf(b), find('.next > .column-body'));
  await expectNames('NEXT', ['B']);
  expect(b.getZones('ann')).toEqual({ zone: 'NEXT', listPosition: 0 });
});

test('"Add" plans a task of the inbox at the top', async () => {
  const { screen, aTask, show } = await start();
  // The inbox has to exist before the task is added, as the column looks it up to fill in the
  // project.
  const inbox = screen.aBoard('PROJECT', { type: 'INBOX' });
  aTask('A', 'NEXT');
  show();
  await userEvent.click(find('.next > .column-header > .btn'));
  await userEvent.keyboard('Fresh{Enter}');
  await expectNames('NEXT', ['Fresh', 'A']);
  expect(screen.entityManager.getCollection('TASK').last()?.get('projectId')).toBe(inbox.id);
});

test('an empty planner tells where the unplanned tasks are, and leads there', async () => {
  const { aTask, show } = await start();
  aTask('Fresh');
  show();
  await page.getByRole('button', { name: 'Unscheduled', exact: true }).click();
  await expectNames('unscheduled', ['Fresh']);
  // One planned task is enough to take the hint away, even though it goes to "Later" and the hint
  // stands under "Now".
  aTask('A', 'LATER');
  await expect.poll(() => document.querySelector('.unplanned-hint')).toBeNull();
});

test('the unscheduled column is searched by name', async () => {
  const { aTask, show } = await start();
  for (const name of ['Buy wood', 'Paint']) aTask(name);
  show();
  await userEvent.click(find('.planner-side-toggle'));
  // The spaces and capitals show that the search trims its text and ignores case.
  await page.getByRole('searchbox').fill(' WOOD ');
  await expectNames('unscheduled', ['Buy wood']);
  await page.getByRole('searchbox').fill('');
  await expect.poll(() => document.querySelectorAll('.side-column .title').length).toBe(2);
});

test('the frog moves from task to task, reminds the next day, and is eaten', async () => {
  setClock('2026-05-09T12:00');
  const { screen, aTask, show } = await start();
  const [a, b] = [aTask('A', 'NOW'), aTask('B', 'NEXT')];
  const first = show();
  await new TestMouse().drag(find('.etf-draggable'), cardOf(a));
  await userEvent.click(find('.etf-draggable'));
  await page.getByRole('menuitem', { name: 'B' }).click();
  const frogs = screen.entityManager.getCollection('FROG').models;
  // Moving the frog must leave a single record that names the new task, not one for A and another
  // for B.
  expect(frogs.map((frog) => frog.get('taskId'))).toEqual([b.id]);

  // The reminder belongs to a planner that is opened on the next day, so the old view goes before
  // the clock moves on.
  first.remove();
  setClock('2026-05-10T08:00');
  show();
  await page.getByRole('button', { name: "It's complete" }).click();
  expect(b.isCompleted()).toBe(true);
  await expect.element(page.getByText('Eaten for today.')).toBeVisible();
});

test('a long list stays where it is while the frog is taken to a task in it', async () => {
  const { aTask, show } = await start();
  const first = aTask('First', 'NOW');
  // Thirty more cards make the list long enough to scroll, with the target left at the top.
  for (let at = 0; at < 30; at++) aTask(`Task ${at}`, 'NOW');
  show();
  const card = cardOf(first);
  const mouse = new TestMouse();
  await mouse.press(find('.etf-draggable'));
  await mouse.move(card, 60);
  // This is read while the button is still down, because scrolling during the drag is what must
  // not happen.
  expect(card.closest('.column-body')?.scrollTop).toBe(0);
  await mouse.release();
});

test('who has eaten the frog is named until the next click', async () => {
  const { screen, aTask, show } = await start();
  const frog = screen.put('FROG', { taskId: aTask('B', 'NOW').id });
  show();
  // The completion arrives as a change from outside, by a person other than the owner of the
  // planner.
  screen.changeElsewhere(frog, { completedAt: new Date().toISOString(), completedBy: 'ben' });
  await expect.element(find('body')).toHaveTextContent('Ben completed the task B with your frog on it!');
  await userEvent.click(find('.now h2'));
  await expect.poll(() => document.querySelector('.etf-welldone-anim')).toBeNull();
});

test('eating the frog is praised without the service, and not again when that answers', async () => {
  const { screen, aTask, show } = await start();
  const task = aTask('B', 'NOW');
  const frog = screen.put('FROG', { taskId: task.id });
  show();
  const praise = (): Element | null => document.querySelector('.etf-welldone-anim');
  await userEvent.click(find('.now .complete'));
  await expect.poll(praise).not.toBeNull();
  // The first praise must be gone before the change arrives, or the last check could not tell it
  // from a second one.
  await expect.poll(praise).toBeNull();
  screen.changeElsewhere(frog, { completedAt: new Date().toISOString(), completedBy: 'ann' });
  expect(praise()).toBeNull();
});
