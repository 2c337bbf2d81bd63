/*
 * Measures how fast the canvas takes in a moved task, how long it needs to open, and how evenly it
 * pans and zooms. Both tests fill a sample board first and open the canvas only when told to.
 * Frame times are set against those of a nearly empty page in the same browser, so the limit
 * follows the machine.
 */
import { expect, test } from 'vitest';
import { medianMs, report, reportFirstOpening } from '../../../../tools/bench/figure';
import { type Frames, frames, measureFrames, percentile } from '../../base/measure/test_frames';
import { loadFonts } from '../../base/measure/text_width';
import type { ScrollEngine } from '../../canvas/scroller/engine';
import { nextFrame } from '../../kit/drag/test_mouse';
import { startScreen } from '../../test_screen';
import { GroupCanvas } from './group_canvas';
import { sampleBoard } from './test_board';

const pause = (ms: number): Promise<unknown> => new Promise((done) => setTimeout(done, ms));

/**
 * Fonts and stored entities are ready before this returns, so neither is counted in the opening.
 * The caller gets a function and decides when the canvas opens.
 */
async function aFullBoard(counts: { groups: number; tasks: number }) {
  await loadFonts([400, 600, 700].map((weight) => ({ family: 'Open Sans', weight })));
  const screen = await startScreen();
  const { entityManager } = screen;
  const model = screen.aBoard('PROJECT');
  entityManager.loadEntities({ data: sampleBoard(model.id, 'ann', counts) });
  await entityManager.whenWritten();
  return { screen, open: () => screen.show(new GroupCanvas({ entityManager, model })) };
}

test('a drop among 1,000 tasks', async () => {
  const { screen, open } = await aFullBoard({ groups: 1, tasks: 1000 });
  open().scroller.getScroller().zoomTo(0.8);
  await pause(700);
  let drops = 0;
  const value = await medianMs(9, async () => {
    // Steps of 97 reach a different task on each drop, from task-97 to task-970, and stay within
    // the 1,000.
    const task = screen.entityManager.getCollection('TASK').get(`task-${++drops * 97}`);
    if (task) screen.changeElsewhere(task, { position: { x: 310 + drops * 27, y: -150 + drops * 13 } });
    // Lets work queued as microtasks run. Reading the box after it forces the layout, so both fall
    // within the measured time.
    await Promise.resolve();
    document.body.getBoundingClientRect();
  });
  // The callback is expected to run ten times for a median of nine.
  expect(drops).toBe(10);
  report({ name: 'a drop among 1,000 tasks, until all know their places', value, unit: 'ms', limit: 100 });
});

test('a canvas of 5,000 tasks in 50 categories opens fast and moves as smoothly as an empty page', async () => {
  const { screen, open } = await aFullBoard({ groups: 50, tasks: 5000 });
  const timeToOpen = async (): Promise<{ canvas: GroupCanvas; ms: number }> => {
    const start = performance.now();
    const canvas = open();
    await nextFrame();
    await nextFrame();
    return { canvas, ms: performance.now() - start };
  };
  const first = await timeToOpen();
  report({ name: 'the first picture', value: first.ms, unit: 'ms', limit: 600 });
  await pause(1000);
  first.canvas.remove();
  await pause(300);
  const later = await timeToOpen();
  reportFirstOpening('a canvas of 5,000 tasks', first.ms, later.ms);
  const { scroller } = later.canvas;

  const place = screen.el;
  const dot = document.createElement('div');
  dot.style.cssText = 'position: fixed; width: 40px; height: 40px; background: teal; will-change: transform';
  const engine = scroller.getScroller();

  const onEmptyPage = async (): Promise<Frames> => {
    // Only one of the two, the dot or the screen, is in the page during a measurement, so the
    // canvas can't slow its own yardstick.
    place.remove();
    document.body.append(dot);
    await pause(300);
    return measureFrames((part) => (dot.style.transform = `translate(${part * 900}px, 0)`));
  };
  const onCanvas = async (move: (engine: ScrollEngine, part: number) => void): Promise<Frames> => {
    dot.remove();
    document.body.append(place);
    scroller.panToAll(false);
    // Goes to the starting place before the pause, so that this jump is not among the measured
    // frames.
    move(engine, 0);
    await pause(700);
    return measureFrames((part) => move(engine, part));
  };
  const pan = (zoom: number) => (target: ScrollEngine, part: number) => {
    // The path circles around 6000, 6000. At part 0 it is at 6000, 6600, which with zoom 0.9 gives
    // left 4680 and top 5490.
    const [x, y] = [6000 + 900 * Math.sin(part * 5), 6000 + 600 * Math.cos(part * 5)];
    target.place({ left: x * zoom - 720, top: y * zoom - 450, zoom });
  };
  // The zoom goes from 0.09 at part 0 to 1.08 at part 0.5 and back at part 1, by equal factors
  // rather than equal steps.
  const moves: Record<string, (target: ScrollEngine, part: number) => void> = {
    'panning near by': pan(0.9),
    'panning from afar': pan(0.25),
    'zooming in and out': (target, part) => target.zoomTo(0.09 * 12 ** Math.sin(part * Math.PI)),
  };

  for (const [name, move] of Object.entries(moves)) {
    const [empty, full]: [number[], number[]] = [[], []];
    // Taking turns spreads a slow spell of the machine over both sides.
    for (let round = 0; round < 3; round++) {
      empty.push(...(await onEmptyPage()).times);
      full.push(...(await onCanvas(move)).times);
    }
    expect(full.length).toBeGreaterThan(frames);
    // The limit is 15 percent above this: 16.7 ms on the empty page allows 19.2 ms on the canvas.
    const yardstick = percentile(empty, 0.95);
    const value = percentile(full, 0.95);
    report({
      name: `a frame while ${name}, 95th percentile`,
      value,
      unit: 'ms',
      limit: Number((yardstick * 1.15).toFixed(1)),
      yardstick: { name: 'empty page', value: yardstick },
    });
    // Here the limit is fixed, and the empty page is only given for comparison.
    report({
      name: `the longest frame while ${name}`,
      value: Math.max(...full),
      unit: 'ms',
      limit: 50,
      yardstick: { name: 'empty page', value: Math.max(...empty) },
    });
  }
});
