import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { afterAll, beforeAll, test, vi } from 'vitest';
import { report } from '../../tools/bench/figure';
import { type AnyCheck, wrong } from '../shared/protocol/check';
import { projectDefaults } from '../shared/protocol/fields/project';
import { type EntityKind, entityKinds } from '../shared/protocol/kinds';
import { limits } from '../shared/protocol/limits';
import type { Patch } from '../shared/protocol/patch';
import { checksOf } from '../shared/protocol/shapes';
import { SqliteStorage } from './storage/sqlite_storage';
import { type Json, set, startTestService, type TestClient, type TestService } from './test_service';

/*
 * Eve sends the largest that she may, while another client asks every 50 ms. What counts is how long that one waits.
 */
vi.setConfig({ testTimeout: 1_800_000 });

const folder = mkdtempSync(join(tmpdir(), 'flood-bench-'));
let service: TestService;
let eve: TestClient;
/** In a thread of its own: what this one is busy with holds it up no less than the service. */
let asking: Worker;

beforeAll(async () => {
  service = await startTestService(new SqliteStorage(join(folder, 'service.db')));
  eve = await service.signUp('eve');
  asking = new Worker(
    `const { parentPort, workerData } = require('node:worker_threads');
     let longest = 0;
     const ask = async () => {
       const start = performance.now();
       await (await fetch(workerData)).text();
       longest = Math.max(longest, performance.now() - start);
     };
     setInterval(ask, 50);
     parentPort.on('message', async () => {
       await ask();
       parentPort.postMessage(longest);
       longest = 0;
     });`,
    { eval: true, workerData: `${service.url}/api/v2/status` },
  );
});
afterAll(async () => {
  await asking.terminate();
  service.close();
  rmSync(folder, { recursive: true, force: true });
});

const longestWait = (): Promise<number> =>
  new Promise((resolve) => {
    asking.once('message', resolve);
    asking.postMessage('');
  });

/** A request as it goes over the wire: making it is not the service's work. */
interface Request {
  path: string;
  body?: string;
}
const post = (path: string, body: unknown): Request => ({ path, body: JSON.stringify(body) });
const sync = (...messages: Json[]): Request => post('/api/v2/sync', { messages });
const update = (type: EntityKind, id: string, ...patches: Patch[]): Request =>
  sync(eve.message('UPDATE_ENTITY', { type, id, patches }));

async function waitDuring({ path, body }: Request): Promise<{ wait: number; status: number }> {
  await longestWait();
  const cpu = process.cpuUsage();
  const headers = { 'X-Client-Id': eve.clientId, 'X-Auth-Token': eve.token };
  const method = body === undefined ? 'GET' : 'POST';
  const response = await fetch(service.url + path, { method, headers, ...(body !== undefined && { body }) });
  await response.arrayBuffer();
  const used = process.cpuUsage(cpu);
  process.stderr.write(
    `${((used.user + used.system) / 1000).toFixed(0)} cpu ${response.status} ${path.slice(0, 30)} ${body?.length} ${body?.slice(150, 330)}\n`,
  );
  return { wait: await longestWait(), status: response.status };
}

const many = <T>(count: number, one: (index: number) => T): T[] =>
  Array.from({ length: count }, (_, index) => one(index));
const texts = (count: number, letters: number): string[] => many(count, (index) => `${index} `.padEnd(letters, 'ab '));

/** An entry of any list: whatever a kind's entries need is in it. */
function anEntry(index: number): Json {
  const [date, id] = ['2026-01-01T00:00:00.000Z', `entry-${index}`];
  const people = { userId: id, addedBy: eve.userId, byUserId: eve.userId, addedAt: date };
  const places = { paperId: id, projectId: id, projectBoardId: id, entityId: id, entityType: 'PAPER', token: id };
  const words = {
    name: 'Step',
    text: 'Word',
    emoji: '+',
    status: 'COMPLETED',
    permissionGroup: 'DEFAULT',
    style: 'BOLD',
  };
  const numbers = { x: index, y: index, count: index, offset: index, length: 10, listPosition: index };
  return { _id: id, ...people, ...places, ...words, ...numbers, startAt: { date, hasTime: false }, models: [id] };
}

/** From the largest down to a single word or number. */
const candidates = (): unknown[] => [
  {
    blocks: [{ text: 'a b '.repeat(limits.text / 4), inlineStyleRanges: many(limits.change, anEntry) }],
    align: 'left',
  },
  '<b>a</b> '.repeat(limits.text / 9),
  many(limits.change, anEntry),
  texts(limits.change, 1500),
  many(limits.change, (index) => `entry-${index}`),
  Object.fromEntries(many(limits.list, (index) => [`entry-${index}`, { ...anEntry(index), text: undefined }])),
  Object.fromEntries(many(limits.list, (index) => [`entry-${index}`, true])),
  Object.fromEntries(many(limits.list, (index) => [`entry-${index}`, '2026-01-01T00:00:00.000Z'])),
  { ...anEntry(0), largeUrl: 'x'.repeat(limits.text), date: '2026-01-01T00:00:00.000Z' },
  true,
  1,
  '2026-01-01T00:00:00.000Z',
];
const fits = (check: AnyCheck, value: unknown): boolean => check.read(value, false) !== wrong;

interface Slow {
  name: string;
  wait: number;
}
function tell(what: string, waits: readonly Slow[], limit = 100): void {
  const slowest = waits.toSorted((a, b) => b.wait - a.wait);
  const [first] = slowest;
  for (const { name, wait } of slowest.slice(1, 6)) console.log(`  ${name}: ${wait.toFixed(0)} ms`);
  if (first) report({ name: `longest wait ${what} (${first.name})`, value: first.wait, unit: 'ms', limit });
}

/** One entity of each kind that a client changes. */
async function entities(): Promise<Partial<Record<EntityKind, string>>> {
  const [PROJECT, PAPER] = [await eve.createBoard('Board'), await eve.createMap('Map')];
  const PROJECT_BOARD = await eve.create('PROJECT_BOARD', { ...projectDefaults(), name: 'Whiteboard' });
  const [TASK, other] = [await eve.createTask({ projectId: PROJECT }), await eve.createTask({ projectId: PROJECT })];
  const dependency = { projectId: PROJECT, predecessorTaskId: TASK, successorTaskId: other };
  const members = [{ userId: eve.userId, addedBy: eve.userId }];
  const DISCUSSION = await eve.create('DISCUSSION', { type: 'MULTI_USER', members });
  const reminder = { remindBeforeDuration: 1, remindBeforeType: 'DAYS', type: 'TASK_START' };
  return {
    USER: eve.userId,
    PROJECT,
    PAPER,
    PROJECT_BOARD,
    TASK,
    DISCUSSION,
    GROUP: await eve.create('GROUP', { projectId: PROJECT, name: 'Category' }),
    DEPENDENCY: await eve.create('DEPENDENCY', dependency),
    PAPER_ITEM: await eve.createBranch({ paperId: PAPER }),
    PROJECT_BOARD_ITEM: await eve.create('PROJECT_BOARD_ITEM', {
      projectBoardId: PROJECT_BOARD,
      position: { x: 0, y: 0 },
    }),
    FOLDER: await eve.create('FOLDER', { name: 'Folder', documents: [] }),
    USER_GROUP: await eve.create('USER_GROUP', { name: 'Team', members }),
    DISCUSSION_MESSAGE: await eve.create('DISCUSSION_MESSAGE', { discussionId: DISCUSSION, text: 'Hi' }),
    REMINDER: await eve.create('REMINDER', { taskId: TASK, notes: '' }),
    DATE_REMINDER: await eve.create('DATE_REMINDER', { entityId: TASK, ...reminder }),
    FROG: await eve.create('FROG', { taskId: TASK }),
    VIDEO_MEETING: await eve.create('VIDEO_MEETING', { entityType: 'DISCUSSION', entityId: DISCUSSION }),
  };
}

test('the largest value of every field', async () => {
  const ids = await entities();
  const given = candidates();
  const waits: Slow[] = [];
  for (const kind of entityKinds) {
    const id = ids[kind];
    if (id === undefined) continue;
    for (const [name, check] of checksOf(kind)) {
      const value = given.find((candidate) => fits(check, candidate));
      if (value === undefined || name === 'deleted') continue;
      const first = await waitDuring(update(kind, id, set(name, value)));
      waits.push({ name: `${kind} ${name}`, wait: first.wait });
      if (typeof value === 'number' || typeof value === 'boolean') continue;
      // One letter more, while the record is as large as it gets.
      const again = await waitDuring(update(kind, id, set(kind === 'USER' ? 'jobTitle' : 'name', randomUUID())));
      waits.push({ name: `${kind} with ${name}`, wait: again.wait });
      await waitDuring(update(kind, id, set(name, Array.isArray(value) ? [] : typeof value === 'string' ? '' : null)));
    }
  }
  tell('for the largest value of a field', waits);
});

test('what is too much, and the most that is allowed', async () => {
  const ids = await entities();
  const [taskId = '', itemId = '', paperId = ''] = [ids.TASK, ids.PAPER_ITEM, ids.PAPER];
  const reactions = (): Json[] =>
    many(limits.change, () => ({ addedBy: eve.userId, emoji: randomUUID(), addedAt: '' }));
  const patches = (count: number, one: (index: number) => Partial<Patch>): Patch[] =>
    many(count, (index) => ({ op: 'ADD', path: '/tags/_p0', ...one(index) }));
  const documents = many(1600, () => ({ entityType: 'FOLDER', entityId: randomUUID() }));
  const contacts = many(16, (batch) =>
    eve.message('ADD_CONTACTS', { emails: many(100, (index) => `${batch}-${index}@example.org`) }),
  );
  const places = many(limits.list, () => ({ paperItemId: itemId, relative: { x: 1, y: 1 } }));
  const objects = `[${'{},'.repeat(5_000_000)}{}]`;

  const requests: [string, () => Request][] = [
    [
      'an address with thousands of values',
      () => ({ path: `/api/v2/status?${many(5000, (n) => `a[${n}x]=`).join('&')}` }),
    ],
    ['the same task 25,000 times', () => post('/api/v2/tasks/by-ids', { taskIds: many(25_000, () => taskId) })],
    ['tags in each other', () => update('TASK', taskId, set('richNotes', '</i>'.repeat(50_000)))],
    [
      'tags in each other, merged',
      () => update('TASK', taskId, { ...set('richNotes', '<b>'.repeat(66_000)), base: 'x' }),
    ],
    ['100,000 members', () => update('PAPER_ITEM', itemId, set('categoryMembers', many(100_000, String)))],
    ...many(4, (part): [string, () => Request] => [
      'members of a category',
      () =>
        update(
          'PAPER_ITEM',
          itemId,
          ...patches(limits.change, (n) => ({ path: '/categoryMembers/_p0', value: `${part}-${n}` })),
        ),
    ]),
    ['one letter beside 10,000 members', () => update('PAPER_ITEM', itemId, set('text', 'x'))],
    ['a long word searched', () => ({ path: `/api/v2/tasks/search?query=${'ab'.repeat(20_000)}` })],
    ['reactions', () => update('PAPER_ITEM', itemId, set('reactions', reactions()))],
    ['reactions in place of others', () => update('PAPER_ITEM', itemId, set('reactions', reactions()))],
    ['12,000 patches', () => update('TASK', taskId, ...patches(12_000, (n) => ({ value: `${n}` })))],
    ['2,500 tags', () => update('TASK', taskId, ...patches(limits.change, (n) => ({ value: `tag ${n}` })))],
    [
      'tags that come and go in turns',
      () =>
        update(
          'TASK',
          taskId,
          ...patches(limits.change, (n) =>
            n % 2 ? { value: `${n}` } : { op: 'REMOVE', _p0: { matchValue: `tag ${n}` } },
          ),
        ),
    ],
    [
      'the same person 2,500 times',
      () =>
        update(
          'TASK',
          taskId,
          set(
            'assigned',
            many(limits.change, () => ({ userId: eve.userId, byUserId: eve.userId })),
          ),
        ),
    ],
    ['a folder of missing folders', () => update('FOLDER', ids.FOLDER ?? '', set('documents', documents))],
    ['1,600 new contacts', () => sync(...contacts)],
    ['a body of 15 MB of empty records', () => ({ path: '/api/v2/sync', body: objects })],
    ['a body of 60 MB', () => ({ path: '/api/v2/sync', body: objects.repeat(4) })],
    ['places of 10,000 branches', () => sync(eve.message('SYNC_POSITIONS', { paperId, paperItems: places }))],
  ];
  const waits: Slow[] = [];
  for (const [name, request] of requests.filter(
    ([name]) => !process.env['ROW'] || new RegExp(process.env['ROW']).test(name),
  ))
    waits.push({ name, wait: (await waitDuring(request())).wait });
  tell('for one request', waits);
});
