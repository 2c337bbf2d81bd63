/*
 * Fills one board with 5,000 tasks, then lets people do heavy things on it and reports the longest
 * wait that others met meanwhile. The setup signs people up, stores the board with its links and
 * members, and starts the background asking last. Each figure goes through `measure`, which runs
 * one action between two readings of the wait, and bulk writes go through `send`, which checks
 * that they were accepted. The tests share one service and one board, so later steps find what
 * earlier ones left behind.
 */
import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { report } from '../../tools/bench/figure';
import { projectDefaults } from '../shared/protocol/fields/project';
import { taskDefaults } from '../shared/protocol/fields/task';
import type { Patch } from '../shared/protocol/patch';
import { PatchBuilder } from '../shared/protocol/patch_builder';
import { BenchService } from './bench_service';
import { type Json, set, type TestClient } from './test_service';

// What people do all day on the board of a large team, while somebody else asks every 50 ms.

vi.setConfig({ testTimeout: 600_000, hookTimeout: 600_000 });

/**
 * `taskCount` has to stay at 1,500 or more: later steps pick task 1000 and the first 1,500 by
 * position.
 */
const [taskCount, memberCount, linkedCount, offlineCount] = [5000, 50, 300, 100];
const limit = 250;

const service = new BenchService();
const projectId = randomUUID();
const tasks = Array.from({ length: taskCount }, () => randomUUID());
let ann: TestClient;
let bob: TestClient;

const create = (by: TestClient, type: 'TASK' | 'DEPENDENCY' | 'PROJECT', attributes: Json): Json =>
  by.message('CREATE_ENTITY', { type, attributes, version: 1 });
const update = (by: TestClient, id: string, patches: Patch[]): Json =>
  by.message('UPDATE_ENTITY', { type: 'TASK', id, patches });

/**
 * Sends batches of at most 100 and waits for each before the next, so the order of `messages` is
 * kept: 250 messages go as 100, 100 and 50.
 */
async function send(by: TestClient, messages: readonly Json[]): Promise<void> {
  for (let start = 0; start < messages.length; start += 100) {
    expect(await by.sync(...messages.slice(start, start + 100))).toBe(204);
  }
  // A refused message would be quick.
  const results = (await by.news()).flatMap((news) => (news.type === 'SYNC_RESULTS' ? news.data.results : []));
  // The 204 above answers for a whole batch; how each message fared comes with the news.
  expect(results.filter(({ status }) => status !== 200)).toEqual([]);
}

/**
 * Months count from zero, so 4 is May, and `Date.UTC` carries surplus days over: day 31 becomes
 * the first of June. That lets the linked tasks run up to day 299.
 */
const dayAt = (day: number): Json => ({ date: new Date(Date.UTC(2026, 4, 1 + day)).toISOString(), hasTime: false });

/**
 * `more` is spread last, so it replaces any field above it, such as the random `_id` where the
 * caller needs to know the id.
 */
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

beforeAll(async () => {
  await service.start();
  ann = await service.signUp('ann');
  bob = await service.signUp('bob');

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
  // Bob has to be a member before he creates his half of the tasks.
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
  // The slice starts at 1 while `index` starts at 0, so the first link leads from task 0 to task
  // 1. The 300 tasks become one chain of 299 links.
  const links = tasks.slice(1, linkedCount).map((successorTaskId, index) => {
    const ends = { predecessorTaskId: tasks[index], successorTaskId };
    return create(ann, 'DEPENDENCY', { _id: randomUUID(), projectId, ...ends });
  });
  await send(ann, links);
  // Ann and Bob are the other two of the 50.
  await send(ann, [add(Array.from({ length: memberCount - 2 }, (_, index) => `member${index}`))]);

  await service.beginAsking();
});
afterAll(() => service.close());

/** Measured from when the service rests, as after a pause of everybody. */
async function measure(name: string, run: () => Promise<unknown>, most = limit): Promise<void> {
  await wait(300);
  // This reading is dropped; the one taken after `run` is reported.
  await service.longestWait();
  await run();
  const value = await service.longestWait();
  report({ name: `the longest wait of others while ${name}`, value, unit: 'ms', limit: most });
}

/**
 * Gives back a function, so the request starts inside `measure` and not while its arguments are
 * put together.
 */
const read = (path: string) => async (): Promise<void> => {
  expect((await ann.get(path)).status).toBe(200);
};

test('nobody waits long for what others do on the board of a large team', async () => {
  await measure('a board is opened', read(`/api/v2/projects/${projectId}`));
  await measure('all tasks are listed', read('/api/v2/tasks'));
  // The head of the chain goes from day 0 to day 9, past the days of the next eight tasks.
  await measure('the first of 300 linked tasks is moved', () =>
    send(ann, [update(ann, tasks[0] ?? '', [set('startAt', dayAt(9)), set('dueAt', dayAt(9))])]),
  );

  const copyId = randomUUID();
  await send(ann, [create(ann, 'PROJECT', { ...projectDefaults(), _id: copyId, name: 'Copy' })]);
  const copy = { sourceProjectId: projectId, destinationProjectId: copyId };
  await measure('the board is duplicated', () => send(ann, [ann.message('IMPORT_PROJECT_INTO_PROJECT', copy)]));
  // An import that was quick because it left tasks out would fail here.
  expect((await ann.entity('projects', copyId)).body['tasks']).toHaveLength(taskCount);

  const id = tasks[1000] ?? '';
  // A paragraph has 40 × 14 + 7 = 567 characters, and 350 of them make 198,450.
  const notes = `<p>${'word and more '.repeat(40)}</p>`.repeat(350);
  // Replaces a word only where its offset is a multiple of 5. The word comes back every 14
  // characters, so one in five is hit: 8 in a paragraph, 2,800 small edits spread over the whole
  // text.
  const rewritten = (from: string, to: string): Patch[] => {
    const text = notes.replaceAll(from, (word, at: number) => (at % 5 ? word : to));
    return new PatchBuilder().rewrite('richNotes', notes, text).getPatches();
  };
  await send(ann, [update(ann, id, [set('richNotes', notes)]), update(ann, id, rewritten('more', 'less'))]);
  // Bob's patches start from the same `notes` as Ann's, although her edit is already stored, so
  // his have to be merged into a text that has moved on.
  await measure('notes of 200 KB are written by two', () => send(bob, [update(bob, id, rewritten('word', 'term'))]));

  const start = dayAt(1);
  // The half puts these tasks between existing positions: 0.5 × 1024 = 512 lies between 0 and
  // 1024.
  const repeating = Array.from({ length: offlineCount }, (_, index) =>
    aTask(index + 0.5, { dueAt: start, repeats: { type: 'DAY', frequency: 1, start } }),
  );
  await send(
    ann,
    repeating.map((task) => create(ann, 'TASK', task)),
  );
  const ids = repeating.map((task) => String(task['_id']));
  // 300 messages make three batches: all completions, then all duplicates, then all deletions, so
  // each task is copied before it is deleted.
  await measure('an offline day arrives', () =>
    send(ann, [
      ...ids.map((taskId) => update(ann, taskId, [set('status', 'COMPLETED')])),
      ...ids.map((taskId) => ann.message('DUPLICATE_TASK', { taskId, projectId })),
      ...ids.map((taskId) => update(ann, taskId, [set('deleted', true)])),
    ]),
  );

  // This comes last because Bob still writes to the board in the steps above.
  const leaving = new PatchBuilder().removeByObject('members', { userId: bob.userId }).getPatches();
  await measure('a member leaves who has made half of the tasks', () =>
    send(bob, [bob.message('UPDATE_ENTITY', { type: 'PROJECT', id: projectId, patches: leaving })]),
  );
});

test('nor for what goes with thousands of others, or from the lists of a hundred people', async () => {
  const eve = await service.signUp('eve');
  // Eve is no member of the board, and her branches are about to link to its tasks.
  await ann.update('PROJECT', projectId, set('visibility', 'PUBLIC'));
  const paperId = await eve.createMap('Map');
  const parentId = await eve.createBranch({ paperId });
  const branches = tasks.slice(0, 1500).map((entityId) => {
    const linkedEntities = [{ entityId, entityType: 'TASK' }];
    const attributes = { _id: randomUUID(), type: 'node', text: 'Idea', paperId, parentId, linkedEntities };
    return eve.message('CREATE_ENTITY', { type: 'PAPER_ITEM', attributes, version: 1 });
  });
  await send(eve, branches);
  const remove = (by: TestClient, type: 'PAPER_ITEM' | 'DISCUSSION_MESSAGE', id: string): Promise<void> =>
    send(by, [by.message('UPDATE_ENTITY', { type, id, patches: [set('deleted', true)] })]);
  await measure(
    'a branch goes above 1,500 with tasks of a public board',
    () => remove(eve, 'PAPER_ITEM', parentId),
    1000,
  );
  // Only the parent was deleted, so an empty list shows that its 1,500 branches went with it.
  expect((await eve.entity('papers', paperId)).body['paperItems']).toEqual([]);

  const discussionId = await ann.create('DISCUSSION', { type: 'MULTI_USER', members: [{ userId: ann.userId }] });
  const invite = (names: readonly string[]): Promise<unknown> => {
    const members = names.map((name) => ({ _id: randomUUID(), email: `${name}@example.org` }));
    return send(ann, [ann.message('ADD_DISCUSSION_MEMBERS', { discussionId, members })]);
  };
  await invite(Array.from({ length: 99 }, (_, index) => `reader${index}`));
  // 90,000 characters, but 162,000 bytes in UTF-8, as each Greek letter takes two.
  const text = 'λέξη '.repeat(18_000);
  let latest = '';
  // One after the other, so `latest` ends as the id of the thirtieth message.
  for (let count = 0; count < 30; count++) latest = await ann.create('DISCUSSION_MESSAGE', { discussionId, text });
  // A notice says so at the end of the chat.
  await invite(['late']);
  await measure('a long message goes from a chat of 100', () => remove(ann, 'DISCUSSION_MESSAGE', latest), 1000);
});
