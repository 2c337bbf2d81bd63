import { get } from 'node:http';
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { report, reportFirstOpening } from '../tools/bench/figure';
import { createFolder, removeFolder } from './program';
import { Seat, waitForHome } from './seat';
import { type RunningService, startService } from './service_line';
import { fillYear, largest } from './year';

const ann = { fullname: 'Ann Archer', email: 'ann@example.org', password: 'correct horse' };
const limits = { action: 200, block: 100, request: 50 };
/** So long after an action the page may still be busy with it. */
const aftermathMs = 700;

const folder = createFolder();
let service: RunningService;
let seat: Seat;

beforeAll(async () => {
  await fillYear(folder, ann);
  service = await startService(['--data', folder]);
  seat = await Seat.take(service);
}, 600_000);
afterAll(async () => {
  await seat.leave();
  await service.end();
  removeFolder(folder);
});

interface Watched {
  /** From the click, which is the release of the button, or the key until the sign of what it leads to is on the window. */
  action: number;
  /** The longest time without a frame or an answer to an input. */
  block: number;
}

/** Watches the page from the next click or key there. */
const watch = (page: Page, sign: string): Promise<Watched> =>
  page.evaluate(`(async () => {
    const blocks = [0];
    const observer = new PerformanceObserver((list) => blocks.push(...list.getEntries().map(({ duration }) => duration)));
    observer.observe({ type: 'longtask' });
    const begin = await new Promise((resolve) => {
      const options = { capture: true, once: true };
      for (const type of ['click', 'keydown']) addEventListener(type, ({ timeStamp }) => resolve(timeStamp), options);
    });
    while (!document.querySelector(${JSON.stringify(sign)})) await new Promise(requestAnimationFrame);
    // That frame is drawn when the page gets on with its tasks.
    await new Promise((resolve) => setTimeout(resolve));
    const action = performance.now() - begin;
    await new Promise((resolve) => setTimeout(resolve, ${aftermathMs}));
    observer.disconnect();
    return { action, block: Math.max(...blocks) };
  })()`);

/** Asks the service for next to nothing again and again. Answers how long the slowest answer took, once it is told to end. */
function askAllTheTime(port: number): () => number {
  let [longest, isOver] = [0, false];
  const ask = (): void => {
    const start = performance.now();
    get({ port, path: '/api/v2/server-time' }, (response) => {
      response.resume().on('end', () => {
        longest = Math.max(longest, performance.now() - start);
        if (!isOver) setTimeout(ask, 5);
      });
    }).on('error', () => undefined);
  };
  ask();
  return () => {
    isOver = true;
    return longest;
  };
}

/** So long do people hold the button down. The program may use that time, for whatever it opens. */
const press = { delay: 90 };
const linkTo = (page: Page, name: string) => page.getByRole('main').getByRole('link', { name, exact: true });
const goHome = (page: Page): Promise<void> => page.locator('#header').getByRole('link', { name: 'Home' }).click(press);
const view = (page: Page, name: string): Promise<void> =>
  page.getByRole('group', { name: 'View' }).getByRole('button', { name }).click(press);

/** What people do, with the sign that it is there. */
type Action = readonly [name: string, act: (page: Page) => Promise<void>, sign: string];
const home: Action = ['the home', goHome, '#home-wrapper .board-rows li'];
const largeBoard: Action = [
  `a task board of ${largest.tasks}`,
  (page) => linkTo(page, 'Plan 0').click(press),
  '.task-board .pill-task',
];
const largeMap: Action = [
  `a map of ${largest.branches}`,
  (page) => linkTo(page, 'Map 0').click(press),
  '[data-item-id], .map-from-afar',
];
/** A day of it. A large screen comes again, to compare its first opening with a later one. */
const actions: readonly Action[] = [
  ['a task board', (page) => linkTo(page, 'Plan 7').click(press), '.task-board .pill-task'],
  home,
  largeBoard,
  ['its list', (page) => view(page, 'List'), '.list-column .pill-task'],
  ['its canvas', (page) => view(page, 'Canvas'), '.board-canvas .task-circle'],
  ['its chart', (page) => view(page, 'Gantt'), '.gantt-body .gantt-row'],
  ['its columns', (page) => view(page, 'Workflow'), '.task-board .pill-task'],
  ['details of a task', (page) => page.locator('.pill-task').first().click(press), '.task-sidebar'],
  [
    'the emoji',
    (page) => page.getByRole('button', { name: 'Choose an emoji' }).last().click(press),
    '.emoji-grid [data-emoji]',
  ],
  ['a group of emoji', (page) => page.locator('[data-show-group=flags]').click(press), '[data-emoji=checkered_flag]'],
  ['the home again', goHome, '#home-wrapper .board-rows li'],
  largeBoard,
  home,
  ['maps only', (page) => page.getByRole('main').getByText('Mind Maps').click(press), '.board-rows .icon-mind-map'],
  largeMap,
  ['the home after a map', goHome, '#home-wrapper .board-rows li'],
  largeMap,
  home,
  [
    'notifications',
    (page) => page.getByRole('button', { name: /^Notifications/ }).click(press),
    '.notification-list > *',
  ],
];

test('a year of a busy team', async () => {
  const { page } = seat;
  await page.setViewportSize({ width: 1440, height: 900 });
  await page.emulateMedia({ reducedMotion: 'reduce' });
  const start = performance.now();
  await seat.signIn(ann);
  await waitForHome(page, 120_000);
  report({ name: 'a year: the home on a fresh device', value: performance.now() - start, unit: 'ms', limit: 3000 });
  // Everything is stored, and the code of all screens is there.
  await page.waitForTimeout(10_000);

  const endAsking = askAllTheTime(service.port);
  const openings = new Map<Action, number>();
  for (const each of actions) {
    const [name, act, sign] = each;
    const watched = watch(page, sign);
    await act(page);
    const { action, block } = await watched;
    const first = openings.get(each);
    openings.set(each, action);
    if (first === undefined) {
      report({ name: `a year: ${name}`, value: action, unit: 'ms', limit: limits.action });
      report({ name: `a year: ${name}, the longest block`, value: block, unit: 'ms', limit: limits.block });
    } else if (each !== home) reportFirstOpening(`a year: ${name}`, first, action);
  }
  const value = endAsking();
  expect(value).toBeGreaterThan(0);
  report({ name: 'a year: the longest wait for the service', value, unit: 'ms', limit: limits.request });

  const endAskingAgain = askAllTheTime(service.port);
  await page.getByRole('button', { name: 'Dismiss all' }).click(press);
  await page.waitForTimeout(3000);
  const name = 'a year: the wait for the service while all notifications are dismissed';
  report({ name, value: endAskingAgain(), unit: 'ms', limit: limits.request });
});
