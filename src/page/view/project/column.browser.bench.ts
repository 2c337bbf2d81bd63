/*
 * Measures in the browser how long a board of 5,000 tasks takes to be drawn, scrolled, dragged
 * over, dropped on, ticked and filtered, and reports each figure in milliseconds with its limit.
 * The steps build on each other: the drop leaves a task in another column, and the ticks and
 * filters that follow work on the board in that state.
 */
import { expect, test } from 'vitest';
import { medianMs, report } from '../../../../tools/bench/figure';
import { find } from '../../base/test_page';
import { measureFrames, nextFrame, TestMouse } from '../../kit/drag/test_mouse';
import { startScreen } from '../../test_screen';
import { Column } from './column';
import { cardOf, toursSeen } from './test_board';

/** Until the page has been laid out with what was asked for. */
async function shown(run: () => unknown): Promise<void> {
  run();
  // Lets work that waits in microtasks run first. Reading the box of the body then forces the
  // layout, so the time covers that too.
  await Promise.resolve();
  document.body.getBoundingClientRect();
}

test('figures of a board of 5,000 tasks in 20 columns', async () => {
  const screen = await startScreen({ user: toursSeen });
  const { entityManager } = screen;
  const model = screen.aBoard('PROJECT');
  const groups = Array.from({ length: 20 }, (_, at) => screen.aGroup(model, { name: `Column ${at}` }));
  const assigned = [{ userId: 'ann', byUserId: 'ann', addedAt: '2024-05-01T00:00:00.000Z' }];
  // The remainder by 20 gives each column 250 tasks. Three of seven also carry a person, a date
  // and progress, so the cards are not all alike.
  const records = Array.from({ length: 5000 }, (_, at) => ({
    _id: crypto.randomUUID(),
    version: 1,
    name: `Measure the space under pear tree number ${at}`,
    projectId: model.id,
    groupId: groups[at % 20]?.id,
    projectListPosition: at * 1024,
    urgencyListPosition: at * 1024,
    tags: [at % 3 ? 'wood' : 'paint'],
    ...(at % 7 < 3 && { assigned, dueAt: { date: '2030-05-23T00:00:00.000Z', hasTime: false }, percentComplete: 40 }),
  }));
  entityManager.loadEntities({ data: { tasks: records } });
  await entityManager.whenWritten();
  const figure = (name: string, value: number, limit: number): void => report({ name, value, unit: 'ms', limit });
  const slowFrame = async (run: () => Promise<void>): Promise<number> => {
    const times = await measureFrames(run);
    // Takes it that the times come in ascending order: of 240 the one at index 228 is picked.
    // Without any times the figure is NaN.
    return times[Math.floor(times.length * 0.95)] ?? NaN;
  };

  const start = performance.now();
  const view = screen.show(new Column({ entityManager, model }));
  await nextFrame();
  await nextFrame();
  figure('first picture', performance.now() - start, 500);

  const body = find('.column-body');
  const scroll = async (): Promise<void> => {
    for (let step = 0; step < 240; step++) {
      body.scrollBy(0, 60);
      await nextFrame();
    }
  };
  figure('a frame while scrolling (95 of 100)', await slowFrame(scroll), 16);
  body.scrollTo(0, 0);

  const task = entityManager.getCollection('TASK').get(records[1]?._id);
  if (!task) throw new Error('The tasks were not taken');
  const mouse = new TestMouse();
  await mouse.press(cardOf(task));
  const drag = async (): Promise<void> => {
    await mouse.move({ x: 150, y: 700 }, 60);
    await mouse.move({ x: 760, y: 300 }, 60);
  };
  figure('a frame while dragging (95 of 100)', await slowFrame(drag), 16);
  let dropMs = NaN;
  // A message posted from an animation frame arrives as a task of its own, after the callbacks of
  // that frame, so the time reaches past the script of the drop.
  const timeDrop = (): void => {
    const at = performance.now();
    const { port1, port2 } = new MessageChannel();
    port1.addEventListener('message', () => (dropMs = performance.now() - at));
    port1.start();
    requestAnimationFrame(() => port2.postMessage(undefined));
  };
  // Capturing on the window starts the clock before handlers further down get the event.
  window.addEventListener('pointerup', timeDrop, { capture: true, once: true });
  await mouse.release();
  await expect.poll(() => dropMs).toBeGreaterThan(0);
  expect(task.get('groupId')).toBe(groups[2]?.id);
  figure('a drop', dropMs, 50);

  figure('a tick', await medianMs(9, () => shown(() => find('.complete').click())), 50);
  // Flips the status at each run, so no run writes the value that is already there.
  const write = (): void => task.updateStatus(entityManager, task.isCompleted() ? 'NOT_STARTED' : 'COMPLETED');
  figure('the write of a tick', await medianMs(9, () => shown(write)), 50);
  const times: number[] = [];
  // Neighbours differ, so each run really changes the filter. Index 2 of the five sorted times is
  // the median.
  for (const tag of ['wood', 'paint', 'wood', 'paint', 'wood']) {
    const at = performance.now();
    await shown(() => view.setFilters({ tags: [tag] }));
    times.push(performance.now() - at);
    await nextFrame();
  }
  figure('a filter change', times.toSorted((a, b) => a - b)[2] ?? NaN, 50);
}, 120_000);
