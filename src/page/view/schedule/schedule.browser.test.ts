import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { userDateOfDay } from '../../../shared/user_dates';
import { Events } from '../../base/halvoran/events';
import { find, setClock } from '../../base/test_page';
import { makeDraggable } from '../../kit/drag/drag';
import { middleOf, nextFrame, TestMouse } from '../../kit/drag/test_mouse';
import type { DateAttribute } from '../../model/task_reader';
import { createTaskDrag } from '../column/drag_kinds';
import { assignedTo, modeOptions, startPlanner } from '../overview/test_planner';
import { cardOf, expectNames, namesIn, pointAt, watchWrites } from '../project/test_board';
import { Schedule } from './schedule';

/** It is Saturday, the 9th of May. */
async function start(viewBy: DateAttribute = 'dueAt') {
  setClock('2026-05-09T23:30');
  const screen = await startPlanner();
  const { id: projectId } = screen.aBoard('PROJECT');
  let at = 0;
  const aTask = (name: string, day?: string) =>
    screen.aTask({
      name,
      projectId,
      ...assignedTo('ann'),
      ...(day && { [viewBy]: userDateOfDay(day), schedule: { ann: { listPosition: ++at, dueAtListPosition: at } } }),
    });
  const show = (isOpen = false) => screen.show(new Schedule(modeOptions(screen, { viewBy, sidePanel: { isOpen } })));
  return { screen, aTask, show };
}

const headerOf = (day: string): HTMLElement => find(`.schedule-day:has([data-id="${day}"]) > .column-label`);
const labels = (): string[] => [...document.querySelectorAll('.this-week h3')].map((el) => el.textContent);

test.each([
  ['dueAt', '2026-05-08'],
  ['startAt', '2026-05-09'],
] as const)('by %s, reordering the list that gathers earlier days leaves their dates', async (viewBy, list) => {
  const { screen, aTask, show } = await start(viewBy);
  const [a, b] = [aTask('A', '2026-05-01'), aTask('B', '2026-05-03')];
  show();
  const writes = watchWrites(screen);
  await new TestMouse().drag(cardOf(b), pointAt(cardOf(a), 'top'));
  await expectNames(list, ['B', 'A']);
  expect([b.get(viewBy), writes().length]).toEqual([userDateOfDay('2026-05-03'), 1]);
});

test('the overdue list takes no card; its last one goes to today by the header of the week, and the list with it', async () => {
  const { aTask, show } = await start();
  const [late, coming] = [aTask('Late', '2026-05-01'), aTask('Coming', '2026-05-10')];
  show();
  await new TestMouse().drag(cardOf(coming), headerOf('2026-05-08'));
  expect(coming.get('dueAt')?.date).not.toContain('05-08');
  await expect.poll(() => document.querySelector('.drag')).toBeNull();
  await expectNames('2026-05-08', ['Late']);
  await new TestMouse().drag(cardOf(late), find('.this-week > .column-header'));
  await expect.poll(labels).toEqual(['Today 9th', 'Tomorrow 10th']);
  expect(late.get('dueAt')).toEqual(userDateOfDay('2026-05-09'));
});

test('the only overdue card goes where it is dropped, although somebody has given it another day meanwhile', async () => {
  const { screen, aTask, show } = await start();
  const late = aTask('Late', '2026-05-01');
  show();
  const mouse = new TestMouse();
  await mouse.press(cardOf(late));
  await mouse.move(headerOf('2026-05-12'));
  screen.changeElsewhere(late, { dueAt: userDateOfDay('2026-05-14') });
  await nextFrame();
  await mouse.release();
  await expectNames('2026-05-12', ['Late']);
  expect(late.get('dueAt')).toEqual(userDateOfDay('2026-05-12'));
});

test.each([
  ['the last overdue card', '2026-05-01', undefined],
  ['a card that is held over midnight', '2026-05-09', '2026-05-10'],
  ['an overdue card that is held over midnight', '2026-05-08', '2026-05-10'],
  ['a card that is held into the next week', '2026-05-09', '2026-05-11'],
])('%s stands only where it is dropped, among others', async (_, from, midnight) => {
  const { aTask, show } = await start();
  const [card] = [aTask('Card', from), aTask('A', '2026-05-12'), aTask('B', '2026-05-12')];
  const view = show();
  const mouse = new TestMouse();
  await mouse.press(cardOf(card));
  await mouse.move(pointAt(find('[data-id="2026-05-12"] > :first-child'), 'below'), 20);
  if (midnight) {
    setClock(`${midnight}T00:00:01`);
    Events.trigger('day:changed', midnight);
    await nextFrame();
    // As at the right end, where more weeks come.
    view.render();
    await nextFrame();
  }
  await mouse.release();
  await expectNames('2026-05-12', ['A', 'Card', 'B']);
  await expectNames(undefined, ['A', 'Card', 'B']);
  expect(card.get('dueAt')).toEqual(userDateOfDay('2026-05-12'));
});

test('a double-click on "This Week" adds to today, although something is overdue', async () => {
  const { aTask, show } = await start();
  aTask('Late', '2026-05-01');
  show();
  await userEvent.dblClick(find('.this-week h2'));
  await userEvent.keyboard('Fresh{Enter}');
  await expectNames('2026-05-09', ['Fresh']);
  expect(namesIn('2026-05-08')).toEqual(['Late']);
});

test('the days follow midnight, into the next week too, and what is being typed stays', async () => {
  const { aTask, show } = await start();
  aTask('A', '2026-05-09');
  show();
  await userEvent.dblClick(headerOf('2026-05-12'));
  await userEvent.keyboard('Half a');
  for (const [day, first] of [
    ['2026-05-10', ['Overdue', 'Today 10th']],
    ['2026-05-11', ['Overdue', 'Today 11th']],
  ] as const) {
    setClock(`${day}T00:00:01`);
    Events.trigger('day:changed', day);
    await expect.poll(() => labels().slice(0, 2)).toEqual(first);
  }
  await expectNames('2026-05-10', ['A']);
  await userEvent.keyboard(' name{Enter}');
  await expectNames('2026-05-12', ['Half a name']);
});

test('a card gets its day from the someday column, and loses it there', async () => {
  const { aTask, show } = await start();
  const task = aTask('A');
  show(true);
  await new TestMouse().drag(cardOf(task), headerOf('2026-05-10'));
  await expectNames('2026-05-10', ['A']);
  await expect.poll(() => document.querySelector('.drag')).toBeNull();
  await new TestMouse().drag(cardOf(task), find('.side-column'));
  await expectNames('someday', ['A']);
  expect(task.get('dueAt')).toBeNull();
});

test.each([
  ['on the closed someday column', 20],
  ['just past it', -8],
])('a card that is let go %s keeps its day', async (_, x) => {
  const { aTask, show } = await start();
  const task = aTask('A', '2026-05-12');
  show();
  const mouse = new TestMouse();
  await mouse.press(cardOf(task));
  await mouse.move({ x, y: 300 }, 4);
  await mouse.release();
  await expectNames('2026-05-12', ['A']);
  expect(task.get('dueAt')).toEqual(userDateOfDay('2026-05-12'));
});

test('a card that is let go on the label of a day gets that day, however slowly it comes there', async () => {
  const { aTask, show } = await start();
  const [first, other] = [aTask('A', '2026-05-12'), aTask('B', '2026-05-09')];
  show();
  const mouse = new TestMouse();
  const release = async (): Promise<void> => {
    await mouse.release();
    await expect.poll(() => document.querySelector('.drag')).toBeNull();
  };
  // Over the gaps between empty days, in steps of two pixels.
  const monday = middleOf(headerOf('2026-05-11'));
  await mouse.press(cardOf(first));
  await mouse.move({ x: monday.x, y: monday.y + 100 });
  await mouse.move({ ...monday, y: monday.y - 20 }, 60);
  await mouse.move(monday, 10);
  expect(middleOf(headerOf('2026-05-11'))).toEqual(monday);
  await release();
  expect(first.get('dueAt')).toEqual(userDateOfDay('2026-05-11'));

  // Out of the gap that has opened in the list above.
  await mouse.press(cardOf(other));
  await mouse.move(pointAt(cardOf(first), 'below'), 20);
  const tuesday = middleOf(headerOf('2026-05-12'));
  await mouse.move(tuesday, 40);
  await mouse.move({ ...tuesday, y: tuesday.y + 2 }, 4);
  expect(middleOf(headerOf('2026-05-12'))).toEqual(tuesday);
  await release();
  expect(other.get('dueAt')).toEqual(userDateOfDay('2026-05-12'));
});

test('the label of a day stays where it is while something from elsewhere comes to it over the cards above', async () => {
  const { screen, aTask, show } = await start();
  const [above, card] = [aTask('Above', '2026-05-12'), aTask('Card', '2026-05-09')];
  show();
  const handle = document.createElement('p');
  handle.textContent = 'A message';
  handle.style.cssText = 'position: fixed; right: 0; bottom: 0';
  screen.el.append(handle);
  onTestFinished(makeDraggable(handle, { onStart: (drag) => createTaskDrag.carry(drag, { name: 'Call Ben' }) }));
  const wednesday = middleOf(headerOf('2026-05-13'));
  const mouse = new TestMouse();
  for (const dragged of [handle, cardOf(card)]) {
    await mouse.press(dragged);
    await mouse.move(pointAt(cardOf(above), 'below'), 20);
    await mouse.move(wednesday, 20);
    expect(middleOf(headerOf('2026-05-13'))).toEqual(wednesday);
    await mouse.release();
    await expect.poll(() => document.querySelector('.drag')).toBeNull();
    if (dragged === handle) await userEvent.keyboard('{Enter}{Escape}');
  }
  await expectNames('2026-05-13', ['Call Ben', 'Card']);
});

test('a collapsed day keeps its count, also in a later schedule; at the right end more weeks come', async () => {
  const { aTask, show } = await start();
  aTask('A', '2026-05-10');
  const first = show();
  await userEvent.click(find('button', headerOf('2026-05-10')));
  first.remove();
  show();
  await expectNames('2026-05-10', []);
  expect(find('.column-tasks-count', headerOf('2026-05-10')).textContent).toBe('1');
  find('.scroller').scrollLeft = 1e6;
  await expect.poll(() => document.querySelectorAll('.schedule-column').length).toBe(11);
});
