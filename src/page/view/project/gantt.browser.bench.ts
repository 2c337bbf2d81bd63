/*
 * Measures how fast a large timeline appears, scrolls and follows a dragged bar, and reports each
 * figure with its limit in milliseconds. The steps build on each other: the data is loaded and
 * written, the chart is shown once, and scrolling and dragging then use that same chart. Frames
 * are awaited between the steps so that the work of one doesn't count in the next.
 */
import { expect, test } from 'vitest';
import { report } from '../../../../tools/bench/figure';
import { frames, measureFrames as measureDrawnFrames, percentile } from '../../base/measure/test_frames';
import { measureFrames, nextFrame, TestMouse } from '../../kit/drag/test_mouse';
import { startScreen } from '../../test_screen';
import { inDays, partOf, pointIn, tourSeen } from '../gantt/test_chart';
import { BoardGantt } from './gantt';

test('figures of a timeline of 5,000 tasks with 1,000 links', async () => {
  const screen = await startScreen({ user: tourSeen });
  const { entityManager } = screen;
  const model = screen.aBoard('PROJECT');
  const groups = Array.from({ length: 20 }, (_, at) => screen.aGroup(model, { name: `Category ${at}` }));
  const assigned = [{ userId: 'ann', byUserId: 'ann', addedAt: '2024-05-01T00:00:00.000Z' }];
  const common = () => ({ _id: crypto.randomUUID(), version: 1, projectId: model.id });
  // 250 tasks go to each of the 20 categories: task 249 is the last of the first, task 250 begins
  // the second. Each lasts two days, and the starts repeat after 30 tasks.
  const tasks = Array.from({ length: 5000 }, (_, at) => ({
    ...common(),
    name: `Measure the space under pear tree number ${at}`,
    groupId: groups[Math.floor(at / 250)]?.id,
    projectListPosition: at * 1024,
    startAt: inDays(at % 30),
    dueAt: inDays((at % 30) + 2),
    assigned,
  }));
  // Links tasks 0 and 3, 5 and 8, up to 4995 and 4998. Both ends lie in one category, and the
  // successor starts a day after its predecessor is due.
  const dependencies = Array.from({ length: 1000 }, (_, at) => ({
    ...common(),
    predecessorTaskId: tasks[at * 5]?._id,
    successorTaskId: tasks[at * 5 + 3]?._id,
  }));
  entityManager.loadEntities({ data: { tasks, dependencies } });
  // Waits for the writing, so that it doesn't weigh on the first picture.
  await entityManager.whenWritten();
  const figure = (name: string, value: number, limit: number): void => report({ name, value, unit: 'ms', limit });

  const start = performance.now();
  const { chart } = screen.show(new BoardGantt({ entityManager, model }));
  await nextFrame();
  await nextFrame();
  figure('first picture', performance.now() - start, 300);
  // Makes sure that the links were part of the picture just timed.
  expect(document.querySelector('.gantt-link')).not.toBeNull();

  const { scrollLeft } = chart.el;
  const { times: drawn } = await measureDrawnFrames((part) =>
    chart.el.scrollTo(scrollLeft + part * 900, part * frames * 60),
  );
  figure('between drawn frames while scrolling (95 of 100)', percentile(drawn, 0.95), 20);
  // Moves 60 pixels down per frame, without the sideways part of the run before.
  const scrolling = await measureFrames(async () => {
    for (let step = 0; step < frames; step++) {
      chart.el.scrollBy(0, 60);
      await nextFrame();
    }
  });
  figure('a frame while scrolling (95 of 100)', percentile(scrolling, 0.95), 16);
  // Back to the top, since the bar of the first task has to be on screen to be pressed.
  chart.el.scrollTo(scrollLeft, 0);
  await nextFrame();
  await nextFrame();

  const mouse = new TestMouse();
  const from = pointIn(partOf({ id: tasks[0]?._id ?? '' }, '.gantt-bar'));
  await mouse.press(from);
  // The height stays the same, so the bar is moved in time alone. Press and release stay outside
  // the measured span.
  const dragging = await measureFrames(() => mouse.move({ x: from.x + 400, y: from.y }, 90));
  figure('a frame while dragging (95 of 100)', percentile(dragging, 0.95), 16);
  await mouse.release();
});
