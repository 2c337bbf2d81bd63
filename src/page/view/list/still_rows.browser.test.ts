/*
 * Checks in a browser that the rows of the urgency lists stand still after a tick while the tick
 * itself is written. Each test starts with a board of four tasks, A to D, at positions 0 to 3, and
 * then moves a held clock by hand. As ticking archives here, a ticked task has to leave the list,
 * which shows when the rows may move again.
 */
import { expect, test, vi } from 'vitest';
import { flushViews } from '../../base/halvoran/view';
import { find, holdClock } from '../../base/test_page';
import { cardOf, namesIn, toursSeen } from '../project/test_board';
import { startScreen } from '../../test_screen';
import { List } from './list';
import { tickDelayMs } from './task_ticks';

/** Whatever is ticked is archived, and goes. */
async function start() {
  const user = { ...toursSeen, settings: { autoArchiveTasks: true } };
  const screen = await startScreen({ user });
  const project = screen.aBoard('PROJECT');
  const add = (name: string, urgencyListPosition: number) =>
    screen.aTask({ name, projectId: project.id, urgencyListPosition });
  const tasks = ['A', 'B', 'C', 'D'].map((name, at) => add(name, at));
  const list = screen.show(new List({ entityManager: screen.entityManager, filterState: {}, project }));
  holdClock();
  const tick = (name: string): void => {
    const task = tasks.find((each) => each.getName() === name);
    if (task) cardOf(task).querySelector<HTMLElement>('.complete')?.click();
  };
  const pass = (ms: number): void => {
    vi.advanceTimersByTime(ms);
    flushViews();
  };
  return { screen, add, list, tasks, tick, pass };
}

test('no row comes, goes or moves within 3 seconds of the last tick, which is written all the same', async () => {
  const { add, tasks, tick, pass } = await start();
  tick('A');
  pass(tickDelayMs);
  // 0.5 lies between A at 0 and B at 1, so News comes first once A has gone.
  add('News', 0.5);
  pass(1800);
  tick('C');
  pass(tickDelayMs);
  expect(tasks.map((task) => task.get('status'))).toEqual(['ARCHIVED', 'NOT_STARTED', 'ARCHIVED', 'NOT_STARTED']);
  // With the tickDelayMs just passed this makes 2999 ms since the tick on C. The wait counts from
  // that last tick, so A and News are held back too, although A was ticked more than 1800 ms
  // earlier.
  pass(2999 - tickDelayMs);
  expect(namesIn()).toEqual(['A', 'B', 'C', 'D']);
  // The 3000th ms lets the rows move; the 500 ms after it give the leaving ones time to go.
  pass(1);
  pass(500);
  expect(namesIn()).toEqual(['News', 'B', 'D']);
});

test.each([
  ['NOT_STARTED', 'COMPLETED'],
  ['COMPLETED', 'NOT_STARTED'],
] as const)(
  'a click on a task that shows as %s takes nothing back where others have made it %s',
  async (seen, status) => {
    const { screen, tasks, tick, pass } = await start();
    const change = (to: typeof seen): unknown => tasks[1] && screen.changeElsewhere(tasks[1], { status: to });
    change(seen);
    pass(1500);
    // Makes the rows stand still, so the next change to B does not reach its card, and the click
    // on B answers what the card showed before.
    tick('A');
    change(status);
    pass(1500);
    tick('B');
    pass(tickDelayMs);
    expect(tasks[1]?.get('status')).toBe(status);
  },
);

test('the rows move as soon as the pointer leaves them; a finger leaves with each tap', async () => {
  const { list, tick, pass } = await start();
  const leave = (pointerType: string) => list.el.dispatchEvent(new PointerEvent('pointerleave', { pointerType }));
  tick('A');
  pass(tickDelayMs);
  // Had this counted as leaving, A would be gone after the next 500 ms, just as it is after the
  // mouse has left.
  leave('touch');
  pass(500);
  expect(namesIn()).toEqual(['A', 'B', 'C', 'D']);
  leave('mouse');
  flushViews();
  pass(500);
  expect(namesIn()).toEqual(['B', 'C', 'D']);
});

test('a tick that has archived its task can be taken back where it was made', async () => {
  const { tasks, tick, pass } = await start();
  tick('A');
  pass(tickDelayMs);
  expect(tasks[0]?.get('status')).toBe('ARCHIVED');
  // The archived task still has its row, so the same circle takes the tick back. The card shows
  // that at once; the status follows after the delay.
  tick('A');
  expect(find('.pill-task-wrapper')).not.toHaveClass('completed');
  pass(tickDelayMs);
  expect(tasks[0]?.get('status')).toBe('NOT_STARTED');
});
