import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { report } from '../../tools/bench/figure';
import { wrong } from '../shared/protocol/check';
import { projectDefaults } from '../shared/protocol/fields/project';
import { type EntityKind, entityKinds } from '../shared/protocol/kinds';
import { limits } from '../shared/protocol/limits';
import type { Patch } from '../shared/protocol/patch';
import { checksOf } from '../shared/protocol/shapes';
import { BenchService } from './bench_service';
import { type Json, set, type TestClient } from './test_service';

// Eve sends as much as she may, and more, while somebody else asks every 50 ms.

vi.setConfig({ testTimeout: 1_800_000, hookTimeout: 600_000 });

const limit = 100;
const service = new BenchService();
let eve: TestClient;

beforeAll(async () => {
  await service.start();
  eve = await service.signUp('eve');
  await service.beginAsking();
});
afterAll(() => service.close());

interface Request {
  path: string;
  body?: string;
}
const post = (path: string, body: unknown): Request => ({ path, body: JSON.stringify(body) });
const sync = (...messages: Json[]): Request => post('/api/v2/sync', { messages });
const update = (type: EntityKind, id = '', ...patches: Patch[]): Request =>
  sync(eve.message('UPDATE_ENTITY', { type, id, patches }));

const waits: { name: string; wait: number }[] = [];
async function measure(name: string, { path, body }: Request): Promise<number> {
  await service.longestWait();
  const headers = { 'X-Client-Id': eve.clientId, 'X-Auth-Token': eve.token };
  const response = await fetch(service.url + path, { headers, ...(body !== undefined && { method: 'POST', body }) });
  await response.arrayBuffer();
  waits.push({ name, wait: await service.longestWait() });
  return response.status;
}

function tell(what: string): void {
  const slowest = waits.splice(0).toSorted((a, b) => b.wait - a.wait);
  for (const { name, wait } of slowest.slice(0, 3))
    report({ name: `${what}: ${name}`, value: wait, unit: 'ms', limit });
}

const many = <T>(count: number, one: (index: number) => T): T[] =>
  Array.from({ length: count }, (_, index) => one(index));
const day = '2026-01-01T00:00:00.000Z';

/** An entry of any list: it has whatever the entries of some list need. */
function anEntry(index: number): Json {
  const id = `entry-${index}`;
  const people = { userId: id, addedBy: eve.userId, byUserId: eve.userId, addedAt: day };
  const places = { paperId: id, projectId: id, projectBoardId: id, entityId: id, entityType: 'PAPER', token: id };
  const words = {
    name: 'Step',
    text: 'Word',
    emoji: '👍',
    status: 'COMPLETED',
    permissionGroup: 'DEFAULT',
    style: 'BOLD',
  };
  const numbers = { x: index, y: index, count: index, offset: index, length: 10, listPosition: index };
  return { _id: id, ...people, ...places, ...words, ...numbers, startAt: { date: day, hasTime: false }, models: [id] };
}
const byId = (one: (index: number) => unknown): Json =>
  Object.fromEntries(many(limits.list, (index) => [`entry-${index}`, one(index)]));

/** The first that a field takes is about the largest that it may hold. */
const candidates = (): unknown[] => [
  {
    blocks: [{ text: 'a b '.repeat(limits.written / 4), inlineStyleRanges: many(limits.change, anEntry) }],
    align: 'left',
  },
  '<b>a</b> '.repeat(limits.text / 9),
  'a b '.repeat(limits.written / 4),
  many(limits.change, anEntry),
  many(limits.change, (index) => `${index} `.padEnd(1500, 'ab ')),
  many(limits.change, (index) => `entry-${index}`),
  byId((index) => ({ listPosition: index, lastOpenedAt: day, zone: 'NOW' })),
  byId(() => true),
  byId(() => day),
  { ...anEntry(0), largeUrl: 'x'.repeat(limits.written), date: day },
];

/** One entity of each kind that a client changes. */
async function entities(): Promise<Partial<Record<EntityKind, string>>> {
  const [PROJECT, PAPER] = [await eve.createBoard('Board'), await eve.createMap('Map')];
  const PROJECT_BOARD = await eve.create('PROJECT_BOARD', { ...projectDefaults(), name: 'Whiteboard' });
  const [TASK, other] = [await eve.createTask({ projectId: PROJECT }), await eve.createTask({ projectId: PROJECT })];
  const members = [{ userId: eve.userId, addedBy: eve.userId }];
  const DISCUSSION = await eve.create('DISCUSSION', { type: 'MULTI_USER', members });
  const reminder = { entityId: TASK, remindBeforeDuration: 1, remindBeforeType: 'DAYS', type: 'TASK_START' };
  return {
    USER: eve.userId,
    PROJECT,
    PAPER,
    PROJECT_BOARD,
    TASK,
    DISCUSSION,
    GROUP: await eve.create('GROUP', { projectId: PROJECT, name: 'Category' }),
    DEPENDENCY: await eve.create('DEPENDENCY', { projectId: PROJECT, predecessorTaskId: TASK, successorTaskId: other }),
    PAPER_ITEM: await eve.createBranch({ paperId: PAPER }),
    PROJECT_BOARD_ITEM: await eve.create('PROJECT_BOARD_ITEM', {
      projectBoardId: PROJECT_BOARD,
      position: { x: 0, y: 0 },
    }),
    FOLDER: await eve.create('FOLDER', { name: 'Folder', documents: [] }),
    USER_GROUP: await eve.create('USER_GROUP', { name: 'Team', members }),
    DISCUSSION_MESSAGE: await eve.create('DISCUSSION_MESSAGE', { discussionId: DISCUSSION, text: 'Hi' }),
    REMINDER: await eve.create('REMINDER', { taskId: TASK, notes: '' }),
    DATE_REMINDER: await eve.create('DATE_REMINDER', reminder),
    FROG: await eve.create('FROG', { taskId: TASK }),
    VIDEO_MEETING: await eve.create('VIDEO_MEETING', { entityType: 'DISCUSSION', entityId: DISCUSSION }),
  };
}

test('the largest value of every field', async () => {
  const ids = await entities();
  const given = candidates();
  for (const kind of entityKinds) {
    const id = ids[kind];
    for (const [name, check] of id === undefined ? [] : checksOf(kind)) {
      const value = given.find((candidate) => check.read(candidate, false) !== wrong);
      if (value === undefined) continue;
      expect(await measure(`${kind} ${name}`, update(kind, id, set(name, value)))).toBe(204);
      const small = kind === 'USER' ? 'jobTitle' : kind === 'DISCUSSION_MESSAGE' ? 'text' : 'name';
      await measure(`${kind} with ${name}`, update(kind, id, set(small, randomUUID())));
      await eve.update(kind, id ?? '', set(name, Array.isArray(value) ? [] : typeof value === 'string' ? '' : null));
    }
  }
  tell('The largest value of every field');
});

test('what one small request could stop the service with', async () => {
  const ids = await entities();
  const { TASK: taskId = '', PAPER: paperId = '' } = ids;
  const ofTask = (...patches: Patch[]): Request => update('TASK', taskId, ...patches);
  const ofBranch = (...patches: Patch[]): Request => update('PAPER_ITEM', ids.PAPER_ITEM, ...patches);
  const adding = (attribute: string, count: number): Patch[] =>
    many(count, () => ({ op: 'ADD', path: `/${attribute}/_p0`, value: randomUUID() }));
  const reactions = (): Patch =>
    set(
      'reactions',
      many(limits.change, () => ({ addedBy: eve.userId, emoji: `:${randomUUID()}:`, addedAt: day })),
    );
  const comment = { _id: 'comment', addedBy: eve.userId, addedAt: day, text: 'Hi', reactions: reactions().value };
  const inComment = { ...set('comments/_p0/reactions', []), listBase: [], _p0: { matchObject: { _id: 'comment' } } };
  const styles = many(50, (index) => ({ offset: 0, length: 50_000, style: `${index}`.padEnd(100, 'x') }));
  const styledLabel = { blocks: [{ text: 'a '.repeat(25_000), inlineStyleRanges: styles }], entityMap: {} };
  const branches = many(3000, () => randomUUID());
  const branch = (_id: string): Json => {
    const attributes = { _id, type: 'node', text: 'Branch', paperId, userIdEditingRichNotes: null };
    return eve.message('CREATE_ENTITY', { type: 'PAPER_ITEM', attributes, version: 1 });
  };
  for (let start = 0; start < branches.length; start += 100) {
    expect(await eve.sync(...branches.slice(start, start + 100).map(branch))).toBe(204);
  }
  const emptyRecords = `[${'{},'.repeat(5_000_000)}{}]`;

  const requests: [name: string, request: Request, status: number][] = [
    [
      'an address of thousands of values',
      { path: `/api/v2/status?${many(5000, (index) => `a[${index}x]=`).join('&')}` },
      200,
    ],
    ['one task 25,000 times', post('/api/v2/tasks/by-ids', { taskIds: many(25_000, () => taskId) }), 200],
    ['a long word searched', { path: `/api/v2/tasks/search?query=${'ab'.repeat(20_000)}` }, 200],
    ['100,000 members', ofBranch(set('categoryMembers', many(100_000, String))), 204],
    ...many(4, (): [string, Request, number] => [
      'members',
      ofBranch(...adding('categoryMembers', limits.change)),
      204,
    ]),
    ['one letter beside 10,000 members', ofBranch(set('text', 'x')), 204],
    ['reactions', ofBranch(reactions()), 204],
    ['reactions in place of others', ofBranch(reactions()), 204],
    ['reactions to a comment', ofBranch(set('comments', [comment])), 204],
    ['the same merged in turns', ofBranch(...many(limits.merged, () => inComment)), 204],
    ['tags within each other', ofTask(set('richNotes', '</i>'.repeat(50_000))), 204],
    ['the same merged', ofTask({ ...set('richNotes', '<b>'.repeat(66_000)), base: 'x' }), 204],
    ['a label merged in fifty styles', ofBranch({ ...set('richText', styledLabel), base: 'x' }), 204],
    ['12,000 patches', ofTask(...adding('tags', 12_000)), 204],
    ['2,500 tags', ofTask(...adding('tags', limits.change)), 204],
    [
      'one person 2,500 times',
      ofTask(
        set(
          'assigned',
          many(limits.change, () => ({ userId: eve.userId, byUserId: eve.userId })),
        ),
      ),
      204,
    ],
    [
      'a folder of folders that are missing',
      update(
        'FOLDER',
        ids.FOLDER,
        set(
          'documents',
          many(1600, () => ({ entityType: 'FOLDER', entityId: randomUUID() })),
        ),
      ),
      204,
    ],
    ...many(16, (): [string, Request, number] => [
      'a hundred new contacts',
      sync(eve.message('ADD_CONTACTS', { emails: many(100, () => `${randomUUID()}@example.org`) })),
      204,
    ]),
    [
      'the places of 3,000 branches',
      sync(
        ...many(3, (part) =>
          eve.message('SYNC_POSITIONS', {
            paperId,
            paperItems: branches
              .slice(part * 1000, part * 1000 + 1000)
              .map((paperItemId, index) => ({ paperItemId, relative: { x: index, y: index } })),
          }),
        ),
      ),
      204,
    ],
    ['15 MB of empty records', { path: '/api/v2/sync', body: emptyRecords }, 400],
    ['60 MB of them', { path: '/api/v2/sync', body: emptyRecords.repeat(4) }, 400],
  ];
  for (const [name, request, status] of requests) expect([name, await measure(name, request)]).toEqual([name, status]);

  const marks = branches.map((id) => {
    const patches = [set('userIdEditingRichNotes', eve.userId)];
    return eve.message('UPDATE_ENTITY', { type: 'PAPER_ITEM', id, patches });
  });
  for (let start = 0; start < marks.length; start += 100)
    await measure('marks', sync(...marks.slice(start, start + 100)));
  // Nobody follows with this client: the service ends its marks by itself.
  const isMarked = async (): Promise<boolean> =>
    JSON.stringify((await eve.entity('paper-items', branches.at(-1) ?? '')).body).includes(`RichNotes":"${eve.userId}`);
  await service.longestWait();
  await expect.poll(isMarked, { timeout: 120_000, interval: 500 }).toBe(false);
  waits.push({ name: 'the end of 3,000 marks', wait: await service.longestWait() });
  tell('The most that one request may hold');
});
