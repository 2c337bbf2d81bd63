/*
 * Starts the whole program again and again and reports how long a person with 50,000 tasks waits
 * for the home, with a shared service, offline and with a local service. The data is written into
 * the folder before the service opens it, and each person has a seat whose folder the measured
 * starts use. Every start is a process of its own, and its figures are read from the performance
 * entries of its page. The tests share the service and the seats and must run in this order: the
 * first cuts the line of the seat, the second opens it again, and the last ends the service and
 * takes its folder.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { renameSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { findFreePort } from '../src/main/local_service';
import { taskDefaults } from '../src/shared/protocol/fields/task';
import { report } from '../tools/bench/figure';
import { DataWriter } from './data_writer';
import { attach, createFolder, removeFolder } from './program';
import { type Person, Seat, waitForHome } from './seat';
import { type RunningService, startService } from './service_line';

const ann = { fullname: 'Ann', email: 'ann@example.org', password: 'correct horse' };
const ben = { ...ann, fullname: 'Ben', email: 'ben@example.org' };
const entityCount = 50_000;
/** A test that is attached slows the page down, so it stays away until the start is over. */
const undisturbedMs = 4500;

const serviceFolder = createFolder();
let service: RunningService;
let seat: Seat;
/** Of a person without any tasks. */
let emptySeat: Seat;

/** Tasks of the person's own, which every start has to show. */
async function fill(): Promise<void> {
  const data = await DataWriter.open(serviceFolder);
  const createdAt = new Date().toISOString();
  const tasks = Array.from({ length: entityCount }, (_, at) => ({ ...taskDefaults(), name: `Task ${at}`, createdAt }));
  data.make(await data.signUp(ann), 'TASK', tasks);
  await data.signUp(ben);
  // Closed before `startService` opens the same folder.
  data.close();
}

beforeAll(async () => {
  await fill();
  service = await startService(['--data', serviceFolder]);
  [seat, emptySeat] = [await takeSeat(ann), await takeSeat(ben)];
}, 600_000);
afterAll(async () => {
  await seat.leave();
  await emptySeat.leave();
  await service.end();
  removeFolder(serviceFolder);
});

async function takeSeat(person: Person): Promise<Seat> {
  const taken = await Seat.take(service);
  await taken.signIn(person);
  await taken.ready(120_000);
  return taken;
}

interface Start {
  /** From the command until the home is drawn, with everything loaded. */
  whole: number;
  /** The same from the first request of the page. */
  page: number;
  /** The longest time for which the page is busy afterwards; 50 when it never is for longer. */
  pause: number;
}

/** Runs in the page. */
function readStart(commandAt: number): Start | undefined {
  // Undefined until the page has made this entry, which keeps the `waitUntil` in `startOnce`
  // asking.
  const page = performance.getEntriesByName('first-screen')[0]?.startTime;
  if (page === undefined) return undefined;
  const frames = performance.getEntries().filter(({ name }) => name === 'long-animation-frame');
  // A frame that began before the home was drawn counts only with its part after that. With the
  // home at 800, a frame from 700 that lasts 250 ends at 950 and gives min(250, 150) = 150.
  const pauses = frames.filter(({ startTime, duration }) => startTime + duration > page);
  const pause = Math.max(
    50,
    ...pauses.map(({ startTime, duration }) => Math.min(duration, startTime + duration - page)),
  );
  // `startTime` counts from `timeOrigin`, which is wall-clock time like `commandAt`. A command at
  // 10,000, an origin at 10,400 and a home at 800 make 1200.
  return { whole: performance.timeOrigin + page - commandAt, page, pause };
}

async function startOnce(args: readonly string[]): Promise<Start> {
  const port = await findFreePort();
  const commandAt = Date.now();
  // The output is piped only to learn when it closes. `resume` drains it, as a full pipe would
  // hold the program up.
  const npm = spawn('npm', ['start', '--', '--headless', '--devtools-port', String(port), ...args], {
    stdio: ['ignore', 'pipe', 'inherit'],
    shell: process.platform === 'win32',
  });
  // The program outlives npm for a moment, and holds the output open.
  const ended = once(npm.stdout.resume(), 'close');
  try {
    await wait(undisturbedMs);
    const page = (await attach(npm, port)).contexts()[0]?.pages()[0];
    if (!page) throw new Error('The program has no window');
    // Playwright dismisses a dialog by itself when nobody listens. This empty listener leaves it
    // alone.
    page.on('dialog', () => undefined);
    await waitForHome(page);
    return await vi.waitUntil(() => page.evaluate(readStart, commandAt));
  } finally {
    // Waiting for the end keeps two starts from overlapping in the same user data folder.
    npm.kill();
    await ended;
  }
}

/** The middle of five starts. */
async function measureStart(of: Seat, isServiceLocal: boolean): Promise<Start> {
  // The program of the seat has to let go of its folder before the measured starts use it.
  await of.end();
  const args = ['--user-data', of.folder, ...(isServiceLocal ? [] : ['--service', of.line.url])];
  const starts: Start[] = [];
  while (starts.length < 5) starts.push(await startOnce(args));
  // Each figure is sorted by itself, so the three middles may come from different starts. Of 900,
  // 1500, 1000, 950 and 1100 it takes 1000.
  const middle = (part: keyof Start): number => starts.map((start) => start[part]).toSorted((a, b) => a - b)[2] ?? NaN;
  return { whole: middle('whole'), page: middle('page'), pause: middle('pause') };
}

function reportStart(name: string, start: Start, empty?: Start): void {
  const figure = (part: keyof Start, what: string, limit: number): void => {
    const yardstick = empty && { name: 'with none', value: empty[part] };
    report({ name: `${name}, ${what}`, value: start[part], unit: 'ms', limit, ...(yardstick && { yardstick }) });
  };
  figure('whole', 'from "npm start" to the home', 2000);
  figure('page', 'the part of the page', 2000);
  figure('pause', 'the longest pause afterwards', 100);
}

const countStored = async (of: Seat): Promise<number> => (await of.stored('TASK')).length;

test('a start with 50,000 entities', async () => {
  // The starts are to show all tasks from the seat's own store, so it must hold every one of them
  // before the first is measured.
  await expect.poll(() => countStored(seat), { timeout: 120_000, interval: 1000 }).toBe(entityCount);
  const empty = await measureStart(emptySeat, false);
  reportStart('50,000 entities, shared service', await measureStart(seat, false), empty);
  // The starts that follow still get the address of this line, but nothing answers there.
  await seat.line.cut();
  reportStart('50,000 entities, offline', await measureStart(seat, false));
});

test('a change made in another window of the person', async () => {
  await seat.line.open();
  // `measureStart` ended the program of this seat, so it needs a new one.
  await seat.start();
  const other = await Seat.take(service);
  try {
    await other.signIn(ann);
    await other.ready(120_000);
    await other.createBoard('Alpha');
    // The board has to be there under its old name first, or its arrival would be counted along
    // with the new name.
    await expect.poll(() => seat.boards(), { timeout: 60_000 }).toEqual(['Alpha']);
    await other.rename('Alpha', 'Beta');
    // The clock starts when `rename` is through in the other window. Asking every 5 ms keeps the
    // error of the figure small.
    const start = performance.now();
    await expect.poll(() => seat.boards(), { timeout: 60_000, interval: 5 }).toEqual(['Beta']);
    const value = performance.now() - start;
    report({ name: 'a new name in another window, with 50,000 entities', value, unit: 'ms', limit: 1000 });
  } finally {
    await other.leave();
  }
});

test('a start with 50,000 entities and the local service', async () => {
  await service.end();
  const own = new Seat();
  try {
    // The service has ended, so nothing holds the folder any more. It is moved before the first
    // start, so that the local service finds the tasks when it opens.
    renameSync(serviceFolder, join(own.folder, 'Service'));
    await own.start();
    await own.signIn(ann);
    await own.ready(120_000);
    await expect.poll(() => countStored(own), { timeout: 120_000, interval: 1000 }).toBe(entityCount);
    reportStart('50,000 entities, local service', await measureStart(own, true));
  } finally {
    await own.leave();
  }
});
