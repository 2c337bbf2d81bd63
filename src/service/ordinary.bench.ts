import { type ChildProcess, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { report } from '../../tools/bench/figure';
import { build } from '../../tools/build';
import { root } from '../../tools/parts';
import { projectDefaults } from '../shared/protocol/fields/project';
import { taskDefaults } from '../shared/protocol/fields/task';
import type { Patch } from '../shared/protocol/patch';
import { PatchBuilder } from '../shared/protocol/patch_builder';
import type { ServiceReport } from '../shared/service_report';
import { type Json, set, TestClient } from './test_service';

// What people do all day on the board of a large team, while somebody else asks every 50 ms.

vi.setConfig({ testTimeout: 600_000, hookTimeout: 600_000 });

const [taskCount, memberCount, linkedCount, offlineCount] = [5000, 50, 300, 100];
const limit = 250;

const folder = mkdtempSync(join(tmpdir(), 'ordinary-bench-'));
const projectId = randomUUID();
const tasks = Array.from({ length: taskCount }, () => randomUUID());
let service: ChildProcess;
let asker: Worker;
let ann: TestClient;
let bob: TestClient;

/** Another client, in a thread of its own: what this one does would hold it up. */
const asking = `
  const { parentPort, workerData: { url, headers } } = require('node:worker_threads');
  let [longest, start] = [0, performance.now()];
  parentPort.on('message', () => {
    parentPort.postMessage(Math.max(longest, performance.now() - start));
    longest = 0;
  });
  (async () => {
    for (;;) {
      start = performance.now();
      await (await fetch(url, { headers })).text();
      longest = Math.max(longest, performance.now() - start);
      await new Promise((next) => setTimeout(next, 50));
      start = performance.now();
    }
  })();
`;

async function longestWait(): Promise<number> {
  const answer = new Promise<number>((resolve) => asker.once('message', resolve));
  asker.postMessage('');
  return answer;
}

const create = (by: TestClient, type: 'TASK' | 'DEPENDENCY' | 'PROJECT', attributes: Json): Json =>
  by.message('CREATE_ENTITY', { type, attributes, version: 1 });
const update = (by: TestClient, id: string, patches: Patch[]): Json =>
  by.message('UPDATE_ENTITY', { type: 'TASK', id, patches });

async function send(by: TestClient, messages: readonly Json[]): Promise<void> {
  for (let start = 0; start < messages.length; start += 100) {
    expect(await by.sync(...messages.slice(start, start + 100))).toBe(204);
  }
  // A refused message would be quick.
  const results = (await by.news()).flatMap((news) => (news.type === 'SYNC_RESULTS' ? news.data.results : []));
  expect(results.filter(({ status }) => status !== 200)).toEqual([]);
}

const dayAt = (day: number): Json => ({ date: new Date(Date.UTC(2026, 4, 1 + day)).toISOString(), hasTime: false });

const aTask = (index: number, more: Json = {}): Json => ({
  ...taskDefaults(),
  _id: randomUUID(),
  name: `Task ${index}: order paper, pencils and everything else that has run out`,
  notes: 'Ask twice. '.repeat(20),
  projectId,
  projectListPosition: index * 1024,
  urgencyListPosition: index * 1024,
  ...more,
});

async function signUp(url: string, name: string): Promise<TestClient> {
  const client = new TestClient(url);
  const person = { fullname: name, email: `${name}@example.org`, password: 'correct horse' };
  client.token = String((await client.post('/auth/signup', person)).body['authToken']);
  await client.register();
  client.userId = String(((await client.init())['user'] as Json)['_id']);
  return client;
}

beforeAll(async () => {
  await build(['service']);
  const args = [join(root, 'dist/service/main.js'), '--data', folder, '--with-parent'];
  const program = spawn(process.execPath, args, { stdio: ['pipe', 'pipe', 'inherit'] });
  service = program;
  const port = await new Promise<number>((resolve) =>
    createInterface({ input: program.stdout }).on('line', (line) => {
      const told = JSON.parse(line) as ServiceReport;
      if ('port' in told) resolve(told.port);
    }),
  );
  const url = `http://127.0.0.1:${port}`;
  ann = await signUp(url, 'ann');
  bob = await signUp(url, 'bob');

  const add = (names: readonly string[]): Json =>
    ann.message('ADD_PROJECT_MEMBERS', {
      projectId,
      members: names.map((name) => ({
        _id: randomUUID(),
        userId: null,
        email: `${name}@example.org`,
        permissionGroup: 'DEFAULT',
      })),
    });
  const board = { ...projectDefaults(), _id: projectId, name: 'Team', autoUpdateDependantTaskDates: true };
  await send(ann, [create(ann, 'PROJECT', board), add(['bob'])]);
  const all = tasks.map((_id, index) =>
    aTask(index, { _id, ...(index < linkedCount && { startAt: dayAt(index), dueAt: dayAt(index) }) }),
  );
  for (const [by, own] of [
    [ann, all.slice(0, taskCount / 2)],
    [bob, all.slice(taskCount / 2)],
  ] as const) {
    await send(
      by,
      own.map((task) => create(by, 'TASK', task)),
    );
  }
  const links = tasks.slice(1, linkedCount).map((successorTaskId, index) => {
    const ends = { predecessorTaskId: tasks[index], successorTaskId };
    return create(ann, 'DEPENDENCY', { _id: randomUUID(), projectId, ...ends });
  });
  await send(ann, links);
  await send(ann, [add(Array.from({ length: memberCount - 2 }, (_, index) => `member${index}`))]);

  const other = await signUp(url, 'cid');
  const headers = { 'X-Auth-Token': other.token, 'X-Client-Id': other.clientId };
  asker = new Worker(asking, { eval: true, workerData: { url: `${url}/api/v2/notifications`, headers } });
});
afterAll(async () => {
  await asker?.terminate();
  service?.kill('SIGKILL');
  rmSync(folder, { recursive: true, force: true });
});

/** Measured from when the service rests, as after a pause of everybody. */
async function measure(name: string, run: () => Promise<unknown>): Promise<void> {
  await wait(300);
  await longestWait();
  await run();
  const value = await longestWait();
  report({ name: `the longest wait of others while ${name}`, value, unit: 'ms', limit });
}

const read = (path: string) => async (): Promise<void> => {
  expect((await ann.get(path)).status).toBe(200);
};

test('nobody waits long for what others do on the board of a large team', async () => {
  await measure('a board is opened', read(`/api/v2/projects/${projectId}`));
  await measure('all tasks are listed', read('/api/v2/tasks'));
  await measure('the first of 300 linked tasks is moved', () =>
    send(ann, [update(ann, tasks[0] ?? '', [set('startAt', dayAt(9)), set('dueAt', dayAt(9))])]),
  );

  const copyId = randomUUID();
  await send(ann, [create(ann, 'PROJECT', { ...projectDefaults(), _id: copyId, name: 'Copy' })]);
  const copy = { sourceProjectId: projectId, destinationProjectId: copyId };
  await measure('the board is duplicated', () => send(ann, [ann.message('IMPORT_PROJECT_INTO_PROJECT', copy)]));
  expect((await ann.entity('projects', copyId)).body['tasks']).toHaveLength(taskCount);

  const id = tasks[1000] ?? '';
  const notes = `<p>${'word and more '.repeat(40)}</p>`.repeat(350);
  const rewritten = (from: string, to: string): Patch[] => {
    const text = notes.replaceAll(from, (word, at: number) => (at % 5 ? word : to));
    return new PatchBuilder().rewrite('richNotes', notes, text).getPatches();
  };
  await send(ann, [update(ann, id, [set('richNotes', notes)]), update(ann, id, rewritten('more', 'less'))]);
  await measure('notes of 200 KB are written by two', () => send(bob, [update(bob, id, rewritten('word', 'term'))]));

  const start = dayAt(1);
  const repeating = Array.from({ length: offlineCount }, (_, index) =>
    aTask(index + 0.5, { dueAt: start, repeats: { type: 'DAY', frequency: 1, start } }),
  );
  await send(
    ann,
    repeating.map((task) => create(ann, 'TASK', task)),
  );
  const ids = repeating.map((task) => String(task['_id']));
  await measure('an offline day arrives', () =>
    send(ann, [
      ...ids.map((taskId) => update(ann, taskId, [set('status', 'COMPLETED')])),
      ...ids.map((taskId) => ann.message('DUPLICATE_TASK', { taskId, projectId })),
      ...ids.map((taskId) => update(ann, taskId, [set('deleted', true)])),
    ]),
  );

  const leaving = new PatchBuilder().removeByObject('members', { userId: bob.userId }).getPatches();
  await measure('a member leaves who has made half of the tasks', () =>
    send(bob, [bob.message('UPDATE_ENTITY', { type: 'PROJECT', id: projectId, patches: leaving })]),
  );
});
