import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { taskDefaults } from '../src/shared/protocol/fields/task';
import { report } from '../tools/bench/figure';
import { createAccount, type Person, Seat } from './seat';
import { type RunningService, startService } from './service_line';

const ann = { fullname: 'Ann', email: 'ann@example.org', password: 'correct horse' };
const ben = { ...ann, fullname: 'Ben', email: 'ben@example.org' };
const entityCount = 50_000;
const messagesInOneRequest = 100;

let service: RunningService;
let seat: Seat;
/** Of a person without any tasks. */
let emptySeat: Seat;

/** Tasks of the person's own, which every start has to show. */
async function fill(authToken: string): Promise<void> {
  const headers = { 'content-type': 'application/json', 'X-Client-Id': randomUUID(), 'X-Auth-Token': authToken };
  const post = async (path: string, body: unknown): Promise<void> => {
    const request = { method: 'POST', headers, body: JSON.stringify(body) };
    const { status } = await fetch(`http://127.0.0.1:${service.port}/api/v2/${path}`, request);
    if (status >= 300) throw new Error(`${path}: ${status}`);
  };
  await post('register', {});
  for (let count = 0; count < entityCount; count += messagesInOneRequest) {
    const messages = Array.from({ length: messagesInOneRequest }, (_, index) => ({
      _id: randomUUID(),
      type: 'CREATE_ENTITY',
      timestamp: new Date().toISOString(),
      data: {
        type: 'TASK',
        version: 1,
        attributes: {
          ...taskDefaults(),
          _id: randomUUID(),
          name: `Task ${count + index}`,
          createdAt: new Date().toISOString(),
        },
      },
    }));
    await post('sync', { messages, numberQueuedMessage: messages.length });
  }
}

beforeAll(async () => {
  service = await startService();
  await fill(await createAccount(service, ann));
  await createAccount(service, ben);
  [seat, emptySeat] = [await takeSeat(ann), await takeSeat(ben)];
}, 600_000);
afterAll(async () => {
  await seat.leave();
  await emptySeat.leave();
  await service.end();
});

async function takeSeat(person: Person): Promise<Seat> {
  const taken = await Seat.take(service);
  await taken.signIn(person);
  await taken.ready(120_000);
  return taken;
}

/** From the first request of the page to the list of boards, in the middle of three starts. */
async function measureStart(of: Seat): Promise<number> {
  const times: number[] = [];
  for (let start = 0; start < 3; start++) {
    await of.end();
    await of.start();
    await of.ready();
    times.push(await of.page.evaluate(() => performance.now()));
  }
  return times.toSorted((a, b) => a - b)[1] ?? NaN;
}

async function reportStart(name: string): Promise<void> {
  const yardstick = { name: 'with none', value: await measureStart(emptySeat) };
  report({ name, value: await measureStart(seat), unit: 'ms', limit: 2000, yardstick });
}

test('a start with 50,000 entities', async () => {
  const countStored = async (): Promise<number> => (await seat.stored('TASK')).length;
  await expect.poll(countStored, { timeout: 120_000, interval: 1000 }).toBe(entityCount);
  await reportStart('start with 50,000 entities');
  await Promise.all([seat.line.cut(), emptySeat.line.cut()]);
  await reportStart('start with 50,000 entities, offline');
});

test('a change made in another window of the person', async () => {
  await seat.line.open();
  const other = await Seat.take(service);
  try {
    await other.signIn(ann);
    await other.ready(120_000);
    await other.createBoard('Alpha');
    await expect.poll(() => seat.boards(), { timeout: 60_000 }).toEqual(['Alpha']);
    await other.rename('Alpha', 'Beta');
    const start = performance.now();
    await expect.poll(() => seat.boards(), { timeout: 60_000, interval: 5 }).toEqual(['Beta']);
    const value = performance.now() - start;
    report({ name: 'a new name in another window, with 50,000 entities', value, unit: 'ms', limit: 1000 });
  } finally {
    await other.leave();
  }
});
