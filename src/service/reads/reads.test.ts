/*
 * Drives the read routes of the service through two test clients, ann and bob, and checks the
 * lists, searches, histories, statistics and linked boards that come back. A test first writes its
 * own data through these clients, then reads it over paths below `/api/v2/` and compares names,
 * types or ids with literal values. Most reads go through one helper that throws on a status other
 * than 200; where a refusal is the point, the client is called directly. Expected results are
 * exact, so a test relies on meeting nothing from the others: one wants 52 tasks named "Weed",
 * though another creates two more.
 */
import { randomUUID } from 'node:crypto';
import { describe, expect, test } from 'vitest';
import { discussionIdOfUsers } from '../../shared/ids';
import { taskDefaults } from '../../shared/protocol/fields/task';
import { type EntityKind, payloadKeys } from '../../shared/protocol/kinds';
import { ann, bob, service } from '../test_people';
import { type Json, list, set, type TestClient } from '../test_service';
import { upgradeData } from '../upgrade';

/**
 * Keeps the order of the payload. Cases where the order carries no meaning wrap the result in a
 * Set.
 */
const names = (value: unknown): unknown[] => list(value).map(({ name }) => name);

/**
 * A refused or failed read throws with its path and status, so it can't pass for an empty list.
 */
async function get(reader: TestClient, path: string): Promise<Json> {
  const { status, body } = await reader.get(`/api/v2/${path}`);
  if (status !== 200) throw new Error(`${path}: ${status}`);
  return body;
}

/**
 * Makes bob a member of the board; ann stays the one who writes. It has to be awaited before bob
 * reads, since his view rests on the membership.
 */
async function share(projectId: string): Promise<void> {
  const members = [{ _id: randomUUID(), email: 'bob@example.org', permissionGroup: 'DEFAULT' }];
  await ann.send('ADD_PROJECT_MEMBERS', { projectId, members });
}

describe('lists of tasks', () => {
  test('hold what their options ask for, as far as the reader sees it', async () => {
    // Only the first board is shared. What stands on the second, or on none, must stay out of
    // bob's lists.
    const [shared, own] = [await ann.createBoard('Shared'), await ann.createBoard('Own')];
    await share(shared);
    const assigned = [{ userId: bob.userId, byUserId: ann.userId }];
    // A day long past, so that a task due then counts as overdue whenever the test runs.
    const dueAt = { date: '2020-05-04T00:00:00.000Z', hasTime: false };
    await ann.createTask({ name: 'given', projectId: shared, assigned, dueAt });
    const zones = { [ann.userId]: { zone: 'NOW' } };
    // This task has a start but no due date. The statistics below still expect two overdue tasks,
    // "given" and this one, because it is a milestone.
    await ann.createTask({ name: 'free', projectId: shared, zones, milestone: true, startAt: dueAt });
    await ann.createTask({ name: 'done', projectId: shared, status: 'COMPLETED' });
    await ann.createTask({ name: 'secret', projectId: own });
    await ann.createTask({ name: 'loose' });
    // Reader, path and the names wanted. An unseen board gives bob an empty list, not an error,
    // and "loose" turns up only where tasks without projects are asked for.
    const cases: [TestClient, string, string[]][] = [
      [ann, 'tasks?includeTasksWithoutProjects=true', ['given', 'free', 'done', 'secret', 'loose']],
      [ann, 'tasks?completedTasks=NONE', ['given', 'free', 'secret']],
      [bob, 'tasks?includeTasksWithoutProjects=true', ['given', 'free', 'done']],
      [bob, `tasks?projectId=${own}`, []],
      [ann, `tasks?projectId=${own}`, ['secret']],
      [ann, `tasks?assignedUserId=${bob.userId}`, ['given']],
      [ann, 'tasks?assignedAnybody=true', ['given']],
      [bob, 'tasks?assignedNobody=true&completedTasks=NONE', ['free']],
      [bob, `tasks/zoned?userId=${ann.userId}`, ['free']],
      [ann, `tasks/scheduled?userId=${bob.userId}&taskAttribute=dueAt`, ['given']],
      [ann, `tasks/scheduled?userId=${bob.userId}&taskAttribute=startAt`, []],
    ];
    for (const [reader, path, wanted] of cases) {
      // The path stands on both sides so that a failure tells which case broke.
      expect([path, new Set(names((await get(reader, path))['tasks']))]).toEqual([path, new Set(wanted)]);
    }
    // Seen from bob's side: ann gave him "given", so the exchange is found though ann is not its
    // assignee.
    const people = await bob.post('/api/v2/tasks/people', { userIds: [ann.userId] });
    expect(names(people.body['tasks'])).toEqual(['given']);
    // "done" is counted under COMPLETED and nowhere else. "given" and "free" are the overdue ones,
    // and "secret" stands on another board.
    expect((await get(bob, `projects/${shared}/stats`))['stats']).toMatchObject({
      COMPLETED: 1,
      OVERDUE: 2,
      ASSIGNED: { [bob.userId]: 1 },
    });
  });

  test('from the archive come in pages that tear no instant apart', async () => {
    const projectId = await ann.createBoard('Old');
    // The calls below create the tasks out of their archive order, so the pages can only be right
    // if they are sorted by `archivedAt`.
    const archived = async (name: string, archivedAt: string): Promise<string> =>
      ann.createTask({ name, projectId, status: 'ARCHIVED', archivedAt });
    await archived('c', '2026-01-03T00:00:00.000Z');
    await archived('a1', '2026-01-01T00:00:00.000Z');
    await archived('b1', '2026-01-02T00:00:00.000Z');
    await archived('b2', '2026-01-02T00:00:00.000Z');
    // A limit of 2 would end between b2 and b1, which share an instant. The page grows to three
    // entries, and `more` is true because a1 is left.
    const first = await get(ann, `tasks/archived?projectId=${projectId}&limit=2&lt=`);
    expect([names(first['tasks']), first['more']]).toEqual([['c', 'b2', 'b1'], true]);
    // The next page starts strictly below the last instant, 2 January. Had b1 been cut off the
    // first page, it would be lost here.
    const last = await get(
      ann,
      `tasks/archived?projectId=${projectId}&limit=2&lt=${String(list(first['tasks']).at(-1)?.['archivedAt'])}`,
    );
    expect([names(last['tasks']), last['more']]).toEqual([['a1'], false]);
  });

  test('a search finds an accent whether or not it is a sign of its own', async () => {
    // The first form writes each accent as a combining sign after its letter, the second as one
    // sign with the letter.
    const forms = ['Cre\u0300me bru\u0302le\u0301e', 'Cr\u00E8me br\u00FBl\u00E9e'];
    const projectId = await ann.createBoard('Sweets');
    for (const name of forms) await ann.createTask({ name, projectId });
    for (const form of forms) {
      // Upper case as well, so one query checks that both case and the form of the accent are
      // passed over. Each form must find both tasks.
      const query = encodeURIComponent(form.toUpperCase());
      const { tasks } = await get(ann, `tasks/search?query=${query}&start=1`);
      expect(new Set(names(tasks))).toEqual(new Set(forms));
    }
  });

  test('a search of the planner finds what is assigned to one, as the planner shows it', async () => {
    const projectId = await ann.createBoard('Garden');
    // The zone goes to the task that is assigned to nobody. It must not be found, since the
    // planner search asks for the assignee and not for the zone.
    const zones = { [ann.userId]: { zone: 'NOW', listPosition: 0 } };
    await ann.createTask({ name: 'Weed', projectId, assigned: [{ userId: ann.userId, byUserId: ann.userId }] });
    await ann.createTask({ name: 'Weed for Bob', projectId, zones });
    const found = await get(ann, 'tasks/search?query=weed&start=1&plannerTasks=true');
    expect(names(found['tasks'])).toEqual(['Weed']);
  });

  test('a search finds all words, best hits first, fifty to the page', async () => {
    const projectId = await ann.createBoard('Garden');
    // Has both words only in its notes, so it ranks below the task that has them in its name.
    // "Paint" lacks "red" and is no hit at all.
    await ann.createTask({ name: 'Buy seeds', notes: 'and red paint', projectId });
    await ann.createTask({ name: 'Red paint for the fence', projectId });
    await ann.createTask({ name: 'Paint', projectId });
    const found = await get(ann, `tasks/search?query=red%20PAINT&start=1&includeTasksWithoutProjects=true`);
    expect([names(found['tasks']), found['more']]).toEqual([['Red paint for the fence', 'Buy seeds'], false]);
    // Bob is no member of this board, so the same tasks give him nothing.
    expect(names((await get(bob, 'tasks/search?query=paint&start=1'))['tasks'])).toEqual([]);
    // Two more than a page holds, so the second page is short and ends the list.
    for (let index = 0; index < 52; index++) {
      await ann.sync(
        ann.message('CREATE_ENTITY', {
          type: 'TASK',
          attributes: {
            _id: randomUUID(),
            name: `Weed ${index}`,
            status: 'NOT_STARTED',
            percentComplete: 0,
            projectId,
          },
          version: 1,
        }),
      );
    }
    // `start` counts from 1: 51 is the first hit after a full page of fifty.
    const pages = [
      await get(ann, 'tasks/search?query=weed&start=1'),
      await get(ann, 'tasks/search?query=weed&start=51'),
    ];
    expect(pages.map(({ tasks, more }) => [list(tasks).length, more])).toEqual([
      [50, true],
      [2, false],
    ]);
  });
});

/**
 * What the subtask needs besides its name; the name alone carries the word searched for.
 */
const subtask = { _id: 'a', status: 'NOT_STARTED', listPosition: 0 };

/** All texts by which each kind is found. */
test.for<[EntityKind, string, Json, Json]>([
  [
    'TASK',
    'tasks',
    { projectId: 'board' },
    { name: 'one', notes: 'two', richNotes: '<p>three</p>', tags: ['four'], subtasks: [{ ...subtask, name: 'five' }] },
  ],
  [
    'PAPER_ITEM',
    'paper-items',
    { paperId: 'map', type: 'node', importance: 1 },
    { text: 'one', description: '<p>two</p>', richNotes: '<p>three</p>' },
  ],
  [
    'PROJECT_BOARD_ITEM',
    'project-board-items',
    { projectBoardId: 'wall', type: 'note' },
    { name: 'one', plainText: 'two', text: '<p>three</p>', description: '<p>four</p>', richNotes: '<p>five</p>' },
  ],
])('a %s is found by each of its texts, new, changed, and after an upgrade', async ([kind, words, home, texts]) => {
  // The `home` objects refer to these three by their fixed ids, so they have to exist before any
  // item is created.
  await ann.create('PROJECT', { _id: 'board', name: '' });
  await ann.create('PAPER', { _id: 'map', name: '' });
  await ann.create('PROJECT_BOARD', { _id: 'wall', name: '' });
  const wanted: Record<string, unknown> = {};
  // Two entities for each text: one gets it by an update, the other is created with it. Both must
  // be found, so both ways of writing have to note the words.
  for (const [name, value] of Object.entries(texts)) {
    const changed = await ann.create(kind, home);
    await ann.update(kind, changed, set(name, value));
    wanted[name] = new Set([changed, await ann.create(kind, { ...home, [name]: value })]);
  }
  const found = async (): Promise<unknown> => {
    const hits = Object.entries(texts).map(async ([name, value]) => {
      // Picks the bare word out of the value, whatever wraps it: `<p>three</p>` gives "three", and
      // the subtask gives "five".
      const [word] = /one|two|three|four|five/.exec(JSON.stringify(value)) ?? [];
      const answer = await get(ann, `${words}/search?query=${word}&start=1`);
      return [name, new Set(list(answer[payloadKeys[kind].many]).map(({ _id }) => _id))];
    });
    return Object.fromEntries(await Promise.all(hits)) as unknown;
  };
  expect(await found()).toEqual(wanted);
  // Overwrites the words noted for the listed entities. The same expectation can then hold again
  // only if the upgrade notes them anew from the entities themselves.
  const { storage } = service.core;
  // As an earlier version has left them.
  for (const { id } of storage.listEntities(0, 1000)) storage.noteWords(id, { title: '', rest: '', createdAt: '' });
  // The result is dropped; `Array.from` is there to run through the upgrade to its end.
  Array.from(upgradeData(service.core));
  expect(await found()).toEqual(wanted);
});

test('chat history is read back from any point, and forward from a hit', async () => {
  const member = { userId: ann.userId, addedBy: ann.userId, addedAt: '2026-01-01T00:00:00.000Z' };
  // The id is made from ann twice: a chat with herself, which leaves bob outside.
  const discussionId = await ann.create('DISCUSSION', {
    _id: discussionIdOfUsers([ann.userId, ann.userId]),
    type: 'ONE_TO_ONE',
    members: [member],
  });
  // Fits single-digit minutes only; 10 would give a malformed time.
  const at = (minute: number): string => `2026-01-01T00:0${minute}:00.000Z`;
  const post = async (text: string, minute: number, replyDiscussionMessageId: string | null = null): Promise<string> =>
    ann.create('DISCUSSION_MESSAGE', { discussionId, text, createdAt: at(minute), replyDiscussionMessageId });
  const first = await post('one', 1);
  // Index 0 becomes minute 2, so "two" to "five" stand at minutes 2 to 5, after "one" at 1 and
  // before the answer at 7.
  for (const [index, text] of ['two', 'three', 'four', 'five'].entries()) await post(text, index + 2);
  await post('answer', 7, first);
  const read = async (query: string): Promise<unknown[]> => {
    const { discussionMessages, more } = await get(ann, `discussions/${discussionId}/discussion-messages?${query}`);
    return [list(discussionMessages).map(({ text }) => text), more];
  };
  // The answer is the newest message, yet it is missing: an empty reply id asks for messages that
  // reply to none.
  expect(await read('lt=&limit=2&replyDiscussionMessageId=')).toEqual([['five', 'four'], true]);
  // Both bounds are strict. Backwards from minute 4 leaves out "four" and runs newest first;
  // forward from minute 1 leaves out "one" and runs oldest first.
  expect(await read(`lt=${at(4)}&limit=9`)).toEqual([['three', 'two', 'one'], false]);
  expect(await read(`gt=${at(1)}&limit=2`)).toEqual([['two', 'three'], true]);
  expect(await read(`replyDiscussionMessageId=${first}`)).toEqual([['answer'], false]);
  // The chat's own notice of its name is no hit.
  await ann.update('DISCUSSION', discussionId, set('name', 'four'));
  expect(await read('search=FOUR')).toEqual([['four'], false]);
  // To one who is no member the chat doesn't exist: 404, not 403.
  expect((await bob.get(`/api/v2/discussions/${discussionId}/discussion-messages`)).status).toBe(404);
});

test('the history of a board is paged by id and filtered by kind and person', async () => {
  const projectId = await ann.createBoard('Garden');
  await share(projectId);
  const taskId = await ann.createTask({ name: 'Dig', projectId });
  // One update with two patches leaves two entries in the history, the later patch on top.
  await bob.update('TASK', taskId, set('importance', 'HIGH'), set('notes', 'deep'));
  const read = async (query: string): Promise<unknown[]> =>
    list((await get(ann, `task-feed-items?${query}`))['taskFeedItems']).map(({ type }) => type);
  expect(await read(`projectId=${projectId}`)).toEqual([
    'UPDATE_NOTES',
    'UPDATE_IMPORTANCE',
    'CREATE',
    'UPDATE_MEMBER_ADD',
    'PROJECT_CREATE',
  ]);
  // Bob made both changes to the task, so only its creation is left for ann.
  expect(await read(`taskId=${taskId}&userId=${ann.userId}`)).toEqual(['CREATE']);
  // Several filters add up: an entry is wanted if it fits one of them.
  expect(await read(`projectId=${projectId}&filter[]=task-notes&filter[]=task-created`)).toEqual([
    'UPDATE_NOTES',
    'CREATE',
  ]);
  const [latest] = list((await get(ann, `task-feed-items?taskId=${taskId}`))['taskFeedItems']);
  // Here `lt` is the id of an entry, not an instant as in the chat, and that entry itself is left
  // out.
  expect(await read(`taskId=${taskId}&lt=${String(latest?.['_id'])}`)).toEqual(['UPDATE_IMPORTANCE', 'CREATE']);
  // Only the second comment has an attachment, so the filter for attachments must bring one entry
  // and pass over the plain comment.
  const comment = (attachments: Json[]): Json => ({ _id: randomUUID(), addedBy: ann.userId, text: 'x', attachments });
  const comments = [comment([]), comment([{ attachmentId: 'a' }])];
  await ann.update('TASK', taskId, set('status', 'IN_PROGRESS'), set('comments', comments));
  // The status changes twice, but the filter for completed tasks may bring only this second
  // change.
  await ann.update('TASK', taskId, set('status', 'COMPLETED'));
  expect(await read(`projectId=${projectId}&filter[]=task-completed&filter[]=task-attachment-added`)).toEqual([
    'UPDATE_STATUS',
    'UPDATE_COMMENTS_ADD',
  ]);
  // Progress that was set by hand counts also when the status changes with it.
  await ann.update('TASK', taskId, set('percentComplete', 35), set('status', 'IN_PROGRESS'));
  expect(await read(`projectId=${projectId}&filter[]=task-progress`)).toEqual(['UPDATE_PERCENT_COMPLETE']);
});

test('the task board of a map is made once, for those who may change the map', async () => {
  const paperId = await ann.create('PAPER', { name: 'Plan', visibility: 'PUBLIC' });
  // The map is public, so bob is refused for lack of the right to change it: 403.
  expect((await bob.post(`/api/v2/papers/${paperId}/linked-project`, {})).status).toBe(403);
  // The second request starts only after the first was answered, so it must find the board already
  // made and return the same id.
  const [first, second] = [
    await ann.post(`/api/v2/papers/${paperId}/linked-project`, {}),
    await ann.post(`/api/v2/papers/${paperId}/linked-project`, {}),
  ];
  expect(first.body['project']).toMatchObject({
    name: 'Plan',
    parentBoardId: paperId,
    members: [{ userId: ann.userId }],
  });
  expect((second.body['project'] as Json)['_id']).toBe((first.body['project'] as Json)['_id']);
});

test('nothing that a member writes keeps the others from finding and exporting', async () => {
  const [projectId, paperId, projectBoardId] = [
    await ann.createBoard('Shared'),
    await ann.create('PAPER', { name: 'Map', visibility: 'PRIVATE' }),
    await ann.create('PROJECT_BOARD', { name: 'Board', visibility: 'PRIVATE' }),
  ];
  const discussionId = await ann.create('DISCUSSION', { type: 'MULTI_USER', members: [{ userId: ann.userId }] });
  const texts = ['name', 'text', 'plainText', 'cleanText', 'description', 'richNotes'];
  // For a task, each attribute that has a default is tried; for the other kinds, only those that
  // may hold text.
  const targets = [
    ['TASK', await ann.createTask({ name: 'a', projectId }), Object.keys(taskDefaults())],
    ['PAPER_ITEM', await ann.create('PAPER_ITEM', { type: 'mainidea', paperId, importance: 1 }), texts],
    [
      'PROJECT_BOARD_ITEM',
      await ann.create('PROJECT_BOARD_ITEM', { type: 'note', projectBoardId, position: { x: 0, y: 0 } }),
      texts,
    ],
    ['DISCUSSION_MESSAGE', await ann.create('DISCUSSION_MESSAGE', { discussionId, text: 'a', type: 'USER' }), texts],
  ] as const;
  for (const [type, id, attributes] of targets) {
    // A number, an object and a list for each attribute, each in a message of its own, so that one
    // turned down takes no other with it. `projectId` is spared to keep the task on the board that
    // is exported below.
    const odd = attributes
      .filter((name) => name !== 'projectId')
      .flatMap((name) => [5, { odd: true }, [{ _id: 'odd' }]].map((value) => set(name, value)));
    await ann.sync(...odd.map((patch) => ann.message('UPDATE_ENTITY', { type, id, patches: [patch] })));
  }
  // A status other than 200 throws here. The exports further down are not checked for their
  // status, only through the log.
  for (const words of ['tasks', 'paper-items', 'project-board-items'])
    await get(ann, `${words}/search?query=b&start=1`);
  await get(ann, `discussions/${discussionId}/discussion-messages?search=b`);
  await ann.post('/api/v2/export/csv', { projectId, includeSubtasks: true });
  await ann.post('/api/v2/export/doc', { paperId });
  // The frames of a stack trace contain " at ", so an empty result means that no error was logged
  // with its stack.
  expect(service.logged.filter((line) => line.includes(' at '))).toEqual([]);
});
