/*
 * Puts times on three paths of the service: applying a batch of 100 messages, building the first
 * answer for 20,000 tasks, and bringing a change to 50 open streams. The first two tests drive a
 * Core directly in this process and set a yardstick beside their figure, so that a slow machine
 * slows both sides. The third goes over HTTP through a started test service. The stores are SQLite
 * files in one temporary folder, which goes when the tests are over.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { medianMs, report } from '../../tools/bench/figure';
import { projectDefaults } from '../shared/protocol/fields/project';
import { taskDefaults } from '../shared/protocol/fields/task';
import { PatchBuilder } from '../shared/protocol/patch_builder';
import { createPerson } from './core/account';
import { Core, type Session } from './core/core';
import type { Storage } from './core/storage';
import { SqliteStorage } from './storage/sqlite_storage';
import { startTestService } from './test_service';

// What tests are given is too short for thousands of tasks on a busy machine.
vi.setConfig({ testTimeout: 600_000 });

const folder = mkdtempSync(join(tmpdir(), 'service-bench-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/**
 * The counter gives the stores the files 0.db, 1.db and so on, so two stores of one test share no
 * content.
 */
let files = 0;
const newStorage = (): SqliteStorage => new SqliteStorage(join(folder, `${files++}.db`));
const now = (): string => new Date().toISOString();
const environment = { now, newId: () => randomUUID(), report: () => undefined };

const writes = ['writeEntity', 'appendMessages', 'writeRecord'] as const;
type Write = (storage: Storage) => void;

/** Notes what is written, to write it again without anything around it. */
function recording(storage: Storage): { storage: Storage; rows: Write[] } {
  const rows: Write[] = [];
  // Calls run with the real store as their `this`. What the store calls on itself therefore
  // bypasses the recorder, and a nested write is not noted a second time.
  const recorder = new Proxy(storage, {
    get: (target, name) => {
      const member: unknown = Reflect.get(target, name);
      if (typeof member !== 'function') return member;
      return (...args: unknown[]): unknown => {
        if (writes.some((write) => write === name)) rows.push((other) => Reflect.apply(member, other, args));
        return Reflect.apply(member, target, args) as unknown;
      };
    },
  });
  return { storage: recorder, rows };
}

function person(core: Core, name: string): Session {
  const { userId } = createPerson(core, { fullname: name, email: `${name}@example.org`, signupStep: null });
  const session = { userId, clientId: randomUUID() };
  core.register(session);
  return session;
}

const message = (type: string, data: unknown): object => ({ _id: randomUUID(), type, timestamp: now(), data });
const create = (type: string, attributes: object): object => message('CREATE_ENTITY', { type, attributes, version: 1 });

/**
 * Fresh ids keep repeated batches from meeting the same task twice. Positions are 1024 apart:
 * index 3 lies at 3072.
 */
const aTask = (projectId: string | null, index: number): ReturnType<typeof taskDefaults> & { _id: string } => ({
  ...taskDefaults(),
  _id: randomUUID(),
  name: `Task ${index}: order paper, pencils and everything else that has run out`,
  notes: 'Ask twice. '.repeat(20),
  projectId,
  // Whoever makes a task on a board that they see puts it somewhere.
  projectListPosition: index * 1024,
  urgencyListPosition: index * 1024,
});

test('100 messages of one request', async () => {
  const { storage, rows } = recording(newStorage());
  const core = new Core(storage, environment);
  const ann = person(core, 'ann');
  const board = { ...projectDefaults(), _id: randomUUID(), name: 'Board' };
  core.sync(ann, { messages: [create('PROJECT', board)] });
  const tasks = Array.from({ length: 50 }, (_, index) => aTask(board._id, index));
  core.sync(ann, { messages: tasks.map((task) => create('TASK', task)) });

  // Built before the clock starts, so that making ids and patches is not measured. The time in the
  // new name makes the updates real changes in each run.
  const batch = (): object[] => [
    ...Array.from({ length: 50 }, (_, index) => create('TASK', aTask(board._id, index))),
    ...tasks.map(({ _id: id }, index) =>
      message('UPDATE_ENTITY', {
        type: 'TASK',
        id,
        patches: new PatchBuilder().update('name', `${now()} ${index}`).getPatches(),
      }),
    ),
  ];
  // A second store with the same content takes the same rows, without anything around them.
  const other = newStorage();
  // Taking the rows out with splice leaves the list empty, so a replay writes just what was
  // recorded since the one before. `count` is declared further down, which works because the first
  // call comes after that line.
  const replay = (): number => {
    const written = rows.splice(0);
    const start = performance.now();
    other.transaction(() => {
      for (const write of written) write(other);
    });
    count = written.length;
    return performance.now() - start;
  };
  let count = 0;
  // Brings the second store level with the person, the board and the first 50 tasks. Its time is
  // thrown away, since it would distort the median.
  replay();
  const [applied, bare]: [number[], number[]] = [[], []];
  for (let run = 0; run < 30; run++) {
    const messages = batch();
    const start = performance.now();
    core.sync(ann, { messages });
    applied.push(performance.now() - start);
    bare.push(replay());
  }
  // A refused message would be quick.
  expect(core.storage.countEntities({ name: 'TASK.projectId', value: board._id })).toBe(50 + 30 * 50);
  report({
    name: '100 messages applied and on disk',
    value: median(applied),
    unit: 'ms',
    limit: 100,
    yardstick: { name: `SQLite writing the same ${count} rows`, value: median(bare) },
    minRatio: 1 / 3,
  });
});

/**
 * With 30 times this takes index 15 of the sorted list, the upper of the two in the middle. An
 * empty list gives NaN.
 */
const median = (times: readonly number[]): number =>
  times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? NaN;

test('init with 20,000 visible tasks', async () => {
  const core = new Core(newStorage(), environment);
  const ann = person(core, 'ann');
  const inbox = core.work(ann).linked('PROJECT.member', ann.userId)[0]?._id ?? null;
  for (let start = 0; start < 20_000; start += 100) {
    const tasks = Array.from({ length: 100 }, (_, index) => create('TASK', aTask(inbox, start + index)));
    core.sync(ann, { messages: tasks });
  }
  // Kept outside the measured function so that the answer can be parsed afterwards for the check
  // and the yardstick.
  let text = '';
  const value = await medianMs(5, () => (text = core.init(ann, {}).join('')));
  const answer: unknown = JSON.parse(text);
  expect(answer).toMatchObject({ tasks: { length: 20_000 } });
  const stringify = await medianMs(5, () => JSON.stringify(answer));
  report({
    name: `init with 20,000 tasks (${(text.length / 1e6).toFixed(0)} MB)`,
    value,
    unit: 'ms',
    limit: 2000,
    yardstick: { name: 'JSON.stringify of the answer', value: stringify },
    minRatio: 1 / 4,
  });
});

test('a change on its way to 50 clients', async () => {
  const service = await startTestService(newStorage());
  const ann = await service.signUp('ann');
  const clients = await Promise.all(Array.from({ length: 50 }, () => ann.another()));
  const arrivals: (() => void)[] = [];
  const controller = new AbortController();
  for (const { channelId } of clients) {
    const response = await fetch(`${service.url}/realtime/channels/${channelId}?key=x`, { signal: controller.signal });
    const reader = response.body?.getReader();
    const read = async (): Promise<void> => {
      for (;;) {
        const { done, value } = (await reader?.read()) ?? { done: true, value: undefined };
        if (done) return;
        // Whichever waiter is released, the run ends when as many arrivals have been seen as there
        // are clients.
        if (Buffer.from(value ?? []).includes('SYNC_RESULTS')) arrivals.pop()?.();
      }
    };
    // The abort at the end rejects the read that is still waiting. Without this catch it would
    // surface as an unhandled rejection.
    read().catch(() => undefined);
  }
  const delays: number[] = [];
  for (let run = 0; run < 20; run++) {
    // The waiters must stand before the change is sent, since a stream may deliver it before the
    // answer to the request is here.
    const all = Promise.all(clients.map(() => new Promise<void>((resolve) => arrivals.push(resolve))));
    await ann.sync(ann.message('ADD_CONTACTS', { emails: [`${run}@example.org`] }));
    const accepted = performance.now();
    await all;
    delays.push(performance.now() - accepted);
  }
  controller.abort();
  service.close();
  expect(delays).toHaveLength(20);
  // The figure is the slowest of the 20 runs, not their median.
  report({
    name: 'a change at the last of 50 clients after its 204',
    value: Math.max(...delays),
    unit: 'ms',
    limit: 50,
  });
});
