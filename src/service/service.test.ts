/*
 * Checks the service as its clients see it: people send messages, and the tests compare the
 * answers, the news that reaches them, and the entities or the initial load read afterwards. Where
 * news is compared, an earlier call of news() usually takes out what the preparation caused, so
 * its place in a test matters. Preparation goes through the same messages as the changes under
 * test. A few tests also reach inside: they call tick() by hand, set the clock ahead, or count
 * reads of the storage.
 */
import { projectDefaults } from '../shared/protocol/fields/project';
import { randomUUID } from 'node:crypto';
import { describe, expect, test, vi } from 'vitest';
import { discussionIdOfBoard, discussionIdOfUsers } from '../shared/ids';
import { isRecord } from '../shared/json';
import { dateReminderDefaults } from '../shared/protocol/fields/date_reminder';
import { groupDefaults } from '../shared/protocol/fields/group';
import { taskDefaults } from '../shared/protocol/fields/task';
import type { EntityKind } from '../shared/protocol/kinds';
import type { Patch } from '../shared/protocol/patch';
import { PatchBuilder } from '../shared/protocol/patch_builder';
import { ann, bob, service } from './test_people';
import { add, type Json, list, set, type TestClient } from './test_service';

/**
 * Lets a chain of lookups go on where something is missing: record(undefined)['date'] is
 * undefined, so the assertion fails with a readable difference instead of a TypeError.
 */
const record = (value: unknown): Json => (isRecord(value) ? value : {});
const ids = (value: unknown): unknown[] => list(value).map(({ _id }) => _id);
const patches = (build: (builder: PatchBuilder) => PatchBuilder): Patch[] => build(new PatchBuilder()).getPatches();

/**
 * It is ann who invites, so she must be allowed to on that board. The answer is checked here,
 * because a failed invitation would otherwise show up later as a puzzling refusal of the invited
 * person.
 */
async function invite(boardId: string, person: TestClient, permissionGroup = 'DEFAULT'): Promise<void> {
  const members = [{ _id: randomUUID(), email: await emailOf(person), permissionGroup }];
  expect(await ann.send('ADD_PROJECT_MEMBERS', { projectId: boardId, members })).toMatchObject({ status: 200 });
}
const emailOf = async (person: TestClient): Promise<string> => String(((await person.init())['user'] as Json)['email']);
/**
 * The cast hides that an answer without a task gives undefined. Tests that expect a refusal
 * therefore ask reader.entity for the status instead.
 */
const task = async (reader: TestClient, id: string): Promise<Json> =>
  (await reader.entity('tasks', id)).body['task'] as Json;
const notifications = async (reader: TestClient): Promise<Json[]> => list((await reader.init())['notifications']);

test('a new account starts with an inbox, a pulse and the rights that clients ask for', async () => {
  const { user, projects, discussions, undismissedNotificationCount, sequenceNumber } = await ann.init();
  expect(user).toMatchObject({ fullname: 'ann', email: 'ann@example.org', status: 'ACTIVE', signupStep: null });
  expect((user as Json)['defaultPermissions']).toMatchObject({ normalPaper: { paper: { value: 'YES' } } });
  // toMatchObject compares the length of arrays too, so this also says that there is exactly one
  // board, and the next line that there is exactly one discussion.
  expect(projects).toMatchObject([{ type: 'INBOX', permissions: { project: { value: 'YES' } } }]);
  expect(discussions).toMatchObject([{ type: 'PULSE' }]);
  expect(undismissedNotificationCount).toBe(0);
  expect(sequenceNumber).toBeGreaterThanOrEqual(1);
});

describe('client messages', () => {
  test('come back to their sender, who is named only where it made the change itself', async () => {
    const projectId = await ann.createBoard('Garden');
    const taskId = await ann.createTask({ name: 'Dig', projectId });
    // Takes out the news of the two creations, so that the sequence numbers and the last entry
    // below belong to the update alone.
    await ann.news();
    await ann.sync(ann.message('UPDATE_ENTITY', { type: 'TASK', id: taskId, patches: [set('status', 'COMPLETED')] }));
    const news = await ann.news();
    const changes = news.filter(({ type, data }) => type === 'UPDATE_ENTITY' && 'id' in data && data.id === taskId);
    // One message leads to two changes: the sender's own patch raises the task from version 1 to 2
    // and carries the clientId, and what the service adds to it raises it to 3 and names just the
    // person.
    expect(changes).toMatchObject([
      { clientId: ann.clientId, userId: ann.userId, data: { version: 2, patches: [{ path: '/status' }] } },
      { userId: ann.userId, data: { version: 3 } },
    ]);
    expect(changes[1]).not.toHaveProperty('clientId');
    expect(news.at(-1)).toMatchObject({ type: 'SYNC_RESULTS', data: { results: [{ status: 200 }] } });
    // The numbers must run on without a gap: if the first is 7, the others have to be 8, 9 and so
    // on, in the order in which they came.
    const numbers = news.map(({ sequenceNumber }) => sequenceNumber);
    expect(numbers).toEqual(numbers.map((_, index) => (numbers[0] ?? 0) + index));
  });

  test('sent twice count once; the result is told again and the entity loaded anew', async () => {
    const attributes = { ...taskDefaults(), _id: randomUUID(), name: 'Once', createdAt: new Date().toISOString() };
    // The same message objects are sent twice below, with the same ids, as a client does that did
    // not get the first answer. An update without patches still counts as a version, which makes a
    // second application visible.
    const batch = [
      ann.message('CREATE_ENTITY', { type: 'TASK', attributes, version: 1 }),
      ann.message('UPDATE_ENTITY', { type: 'TASK', id: attributes._id, patches: [] }),
    ];
    expect(await ann.sync(...batch)).toBe(204);
    await ann.news();
    expect(await ann.sync(...batch)).toBe(204);
    // The repetition brings two news and no more: the stored results, and one reload although two
    // messages named the task. The version read below is still 2, from one creation and one
    // update.
    expect(await ann.news()).toMatchObject([
      { type: 'SYNC_RESULTS', data: { results: [{ messageId: batch[0]?.['_id'], status: 200 }, { status: 200 }] } },
      { type: 'RELOAD_ENTITY', data: { id: attributes._id } },
    ]);
    expect(await task(ann, attributes._id)).toMatchObject({ version: 2 });
  });

  test('of an unknown client are refused as a whole, and accepted once it has registered', async () => {
    const client = await ann.another();
    // A new id that the service has not been told of stands for a client that it does not know.
    // The request goes out through post, since the body of the refusal is compared as well.
    client.clientId = randomUUID();
    const message = client.message('ADD_CONTACTS', { emails: ['cid@example.org'] });
    const { status, body } = await client.post('/api/v2/sync', { messages: [message], numberQueuedMessage: 1 });
    expect({ status, body }).toEqual({ status: 400, body: { error: { code: 'CLIENT_NOT_REGISTERED' } } });
    await client.register();
    // The very same message is accepted after registering, so the refusal must not have marked its
    // id as dealt with.
    expect(await client.sync(message)).toBe(204);
    expect(list((await client.init())['users']).map(({ email }) => email)).toContain('cid@example.org');
  });

  const addedAt = '2026-01-01T00:00:00.000Z';
  // The rows hold a title, the expected status as text for the title, and a function that makes
  // type, id and patches from the ids of a fresh board and task. In these rows 422 answers values
  // or paths that do not fit, 403 fields or entries that the sender may not touch, and 404 a
  // target that is not there. Comment 'd' exists on the task and belongs to ann, while subtask 's'
  // does not exist.
  const hostile: [string, string, (boardId: string, taskId: string) => [EntityKind, string, Patch[]]][] = [
    ['the prototype', '422', (_, id) => ['TASK', id, [set('__proto__/polluted', true)]]],
    ['the maker', '403', (_, id) => ['TASK', id, [set('createdBy', bob.userId)]]],
    ['rights', '403', (id) => ['PROJECT', id, [set('permissions', {})]]],
    ['the members as a whole', '403', (id) => ['PROJECT', id, [set('members', [])]]],
    ['the owner', '403', (id) => ['PROJECT', id, [set('ownerUserId', bob.userId)]]],
    ['whose it is', '403', (_, id) => ['TASK', id, [set('userId', bob.userId)]]],
    ['whether it has a password', '403', (id) => ['PROJECT', id, [set('publicPasswordSet', true)]]],
    ['a board for everybody', '403', (id) => ['PROJECT', id, [set('type', 'ZUVO_TEMPLATE')]]],
    [
      'to a depth without end',
      '422',
      (_, id) => ['TASK', id, [set('x', JSON.parse('['.repeat(999) + ']'.repeat(999)))]],
    ],
    ['a list into a text', '422', (_, id) => ['TASK', id, [set('assigned', 'everybody')]]],
    ['an unknown state', '422', (_, id) => ['TASK', id, [set('status', 'WON')]]],
    ['to clocks that nobody has', '422', () => ['USER', ann.userId, [set('timezone', 'Mars/Olympus')]]],
    ['the sign-up step', '403', () => ['USER', ann.userId, [set('signupStep', null)]]],
    ['somebody else', '403', () => ['USER', bob.userId, [set('theme', 'NEON')]]],
    [
      'the text of another comment',
      '403',
      (_, id) => [
        'TASK',
        id,
        patches((builder) => builder.updateByObject('comments', { _id: 'd' }, 'addedBy', bob.userId)),
      ],
    ],
    [
      'assignees in another name',
      '403',
      (_, id) => ['TASK', id, [set('assigned', [{ userId: ann.userId, byUserId: bob.userId, addedAt }])]],
    ],
    [
      'reactions in another name',
      '403',
      (_, id) => [
        'TASK',
        id,
        patches((builder) =>
          builder.rewriteByObject(
            'comments',
            { _id: 'd' },
            'reactions',
            [{ addedBy: bob.userId, addedAt, emoji: '👍' }],
            [],
          ),
        ),
      ],
    ],
    ['congratulations in another name', '403', (_, id) => ['TASK', id, [set('congrats', [{ userId: bob.userId }])]]],
    ['nothing that is there', '404', () => ['TASK', randomUUID(), [set('name', 'x')]]],
    [
      'only an entry that is gone',
      '404',
      (_, id) => ['TASK', id, patches((builder) => builder.updateByObject('subtasks', { _id: 's' }, 'name', 'x'))],
    ],
    [
      'a comment in another name',
      '403',
      (_, id) => ['TASK', id, [add('comments', { _id: 'c', addedBy: bob.userId, text: 'I agree', attachments: [] })]],
    ],
  ];
  test('that copy what others have said leave it out, and the sender learns of it', async () => {
    // Of the three comments only 'd' stays. 'c' was said by bob, and 'e', though by ann, carries a
    // reaction of bob and is left out whole. The assignment is kept, but the one who assigned
    // becomes ann, because she is the one who sends it.
    const foreign = { _id: 'c', addedBy: bob.userId, text: 'Mine', attachments: [] };
    const own = { ...foreign, _id: 'd', addedBy: ann.userId };
    const id = await ann.createTask({
      name: 'Copy',
      comments: [foreign, own, { ...own, _id: 'e', reactions: [{ addedBy: bob.userId, addedAt, emoji: '👍' }] }],
      congrats: [{ userId: bob.userId }],
      assigned: [{ userId: ann.userId, byUserId: bob.userId, addedAt }],
    });
    expect(await task(ann, id)).toMatchObject({
      comments: [{ _id: 'd' }],
      congrats: [],
      assigned: [{ byUserId: ann.userId }],
    });
  });

  // test.for hands over a row as one array, hence the destructuring. The title is skipped there,
  // since the name of the test has already used it.
  test.for(hostile)('that change %s are refused with %s and hold up nobody', async ([, status, change]) => {
    const projectId = await ann.createBoard('Garden');
    const comments = [{ _id: 'd', addedBy: ann.userId, text: 'Deep', attachments: [] }];
    const taskId = await ann.createTask({ name: 'Dig', projectId, comments });
    // Both entities are kept as they were, because a row may aim at either. The comparison at the
    // end is a strict toEqual, so a version that went up unnoticed would fail it too.
    const before = [await task(ann, taskId), (await ann.entity('projects', projectId)).body['project']];
    const [type, id, list] = change(projectId, taskId);
    const refused = ann.message('UPDATE_ENTITY', { type, id, patches: list });
    // Sent behind the refused message in the same request, to show that a refusal does not stop
    // what follows. The request as a whole is answered with 204, and the fate of a message stands
    // in its own result.
    const good = ann.message('ADD_CONTACTS', { emails: ['cid@example.org'] });
    await ann.news();
    expect(await ann.sync(refused, good)).toBe(204);
    const news = await ann.news();
    const results = news.find((message) => message.type === 'SYNC_RESULTS');
    expect(results).toMatchObject({ data: { results: [{ status: Number(status) }, { status: 200 }] } });
    // The reload comes last and names the entity of the refused message, so that the sender can
    // replace what it had already changed on its side.
    expect(news.at(-1)).toMatchObject({ type: 'RELOAD_ENTITY', data: { type, id } });
    expect([await task(ann, taskId), (await ann.entity('projects', projectId)).body['project']]).toEqual(before);
  });
});

describe('members of a board', () => {
  test('who may only read give back the tasks that they were given, and no others', async () => {
    const projectId = await ann.createBoard('Garden');
    await invite(projectId, bob, 'READ_ONLY');
    // Both are assigned, so that there is one entry that bob may take away, his own, and one that
    // he may not.
    const assigned = [ann, bob].map(({ userId }) => ({ userId, byUserId: ann.userId }));
    const taskId = await ann.createTask({ name: 'Dig', projectId, assigned });
    const without = (userId: string) => patches((builder) => builder.removeByObject('assigned', { userId }));
    expect(await bob.update('TASK', taskId, ...without(ann.userId))).toMatchObject({ status: 403 });
    // On an archived board even the right to give back one's own task rests. The identical patch
    // is accepted once the board is active again, so the refusal comes from the board and not from
    // the patch.
    await ann.update('PROJECT', projectId, set('archived', true));
    expect(await bob.update('TASK', taskId, ...without(bob.userId))).toMatchObject({ status: 403 });
    await ann.update('PROJECT', projectId, set('archived', false));
    expect(await bob.update('TASK', taskId, ...without(bob.userId))).toMatchObject({ status: 200 });
    expect(await task(ann, taskId)).toMatchObject({ assigned: [{ userId: ann.userId }] });
  });

  test('see it from the invitation to the removal, with what their role allows', async () => {
    const projectId = await ann.createBoard('Garden');
    const taskId = await ann.createTask({ name: 'Dig', projectId });
    // Before the invitation both reading and writing are refused, which gives the later steps
    // something to differ from.
    expect((await bob.entity('tasks', taskId)).status).toBe(403);
    expect(await bob.update('TASK', taskId, set('name', 'Mine'))).toMatchObject({ status: 403 });

    await bob.news();
    await invite(projectId, bob, 'READ_ONLY');
    // News whose data has no type gives false in the second place, so the pairs can be compared
    // without narrowing first.
    expect((await bob.news()).map(({ type, data }) => [type, 'type' in data && data.type])).toContainEqual([
      'RELOAD_ENTITY',
      'PROJECT',
    ]);
    expect(await task(bob, taskId)).toMatchObject({ name: 'Dig' });
    expect(await notifications(bob)).toMatchObject([{ type: 'PROJECT', data: { type: 'MEMBER_ADDED', projectId } }]);
    // The reason code tells a role that allows too little from other refusals. Reading the task
    // already works at this point, so it is not a missing membership that refuses here.
    expect(await bob.update('TASK', taskId, set('name', 'Mine'))).toMatchObject({
      status: 403,
      error: { code: 'PERMISSION_DENIED', reasonCode: 'PERMISSION_GROUP' },
    });

    const role = patches((builder) =>
      builder.updateByObject('members', { userId: bob.userId }, 'permissionGroup', 'DEFAULT'),
    );
    await ann.update('PROJECT', projectId, ...role);
    expect(await bob.update('TASK', taskId, set('name', 'Ours'))).toMatchObject({ status: 200 });
    // A pasted invitation changes nothing for somebody who is there already.
    await invite(projectId, bob, 'ADMIN');
    // The role stays DEFAULT although the second invitation said ADMIN, and the list still has two
    // entries. The right to delete the board shows that the permissions follow the stored role.
    expect((await bob.entity('projects', projectId)).body['project']).toMatchObject({
      members: [{ userId: ann.userId }, { userId: bob.userId, permissionGroup: 'DEFAULT' }],
      permissions: { 'project/update/deleted': { value: 'NO' } },
    });

    await ann.update(
      'PROJECT',
      projectId,
      ...patches((builder) => builder.removeByObject('members', { userId: bob.userId })),
    );
    // The notification closes what bob hears of the board. Reading the news here also empties
    // them, so that the renaming below must leave them empty.
    expect((await bob.news()).at(-1)).toMatchObject({ type: 'CREATE_ENTITY', data: { type: 'NOTIFICATION' } });
    await ann.update('TASK', taskId, set('name', 'Secret'));
    expect(await bob.news()).toEqual([]);
    expect((await bob.entity('projects', projectId)).status).toBe(403);
    // Asking for the board by its id is not an error for somebody who has left it. The answer
    // simply contains no tasks.
    expect(ids((await bob.init({ projectIds: [projectId] }))['tasks'])).toEqual([]);
  });

  // The functions get the id of bob, who tries the change with the role DEFAULT. Several patches
  // pick their entry by the role ADMIN, which on this board is ann, so a wrongly applied patch
  // would hit the owner without naming her.
  test.for([
    [
      'takes over the place of an administrator',
      (by: string) =>
        patches((builder) => builder.updateByObject('members', { permissionGroup: 'ADMIN' }, 'userId', by)),
    ],
    [
      'makes itself an administrator',
      (by: string) => [add('members', { userId: by, permissionGroup: 'ADMIN' }, { userId: by })],
    ],
    [
      'replaces the owner by adding',
      (by: string) => [add('members', { userId: by, permissionGroup: 'DEFAULT' }, { permissionGroup: 'ADMIN' })],
    ],
    [
      'removes everybody else',
      () => patches((builder) => builder.removeByObject('members', { permissionGroup: 'ADMIN' })),
    ],
  ] as const)('who %s, is refused', async ([, change]) => {
    const projectId = await ann.createBoard('Garden');
    await invite(projectId, bob);
    // The rows may be refused as not allowed or as not valid. The test accepts both statuses,
    // since what matters is that the list of members stays as it was.
    expect(await bob.update('PROJECT', projectId, ...change(bob.userId))).toMatchObject({
      status: expect.toSatisfy((status) => status === 403 || status === 422),
    });
    const { project } = (await ann.entity('projects', projectId)).body;
    // Both the number and the order of roles are compared, which covers a replaced owner, a raised
    // role and a removed member at once.
    expect(list(record(project)['members']).map(({ permissionGroup }) => permissionGroup)).toEqual([
      'ADMIN',
      'DEFAULT',
    ]);
    // Leaving is everybody's right.
    const leave = patches((builder) => builder.removeByObject('members', { userId: bob.userId }));
    expect(await bob.update('PROJECT', projectId, ...leave)).toMatchObject({ status: 200 });
  });

  test('with sight of their own tasks only get nothing else', async () => {
    const projectId = await ann.createBoard('Garden');
    // Two categories, one with a task for bob and one with a task that is not his. Only the first
    // may reach him, since the mere name of the other would tell of work that he cannot see.
    const [groupId, otherId] = [randomUUID(), randomUUID()];
    for (const _id of [groupId, otherId]) await ann.create('GROUP', { ...groupDefaults(), _id, name: 'x', projectId });
    const assigned = [{ userId: bob.userId, byUserId: ann.userId }];
    await invite(projectId, bob, 'ASSIGNED_TASKS');
    const own = await ann.createTask({ name: 'For Bob', projectId, groupId, assigned });
    const other = await ann.createTask({ name: 'Not for Bob', projectId, groupId: otherId });
    const { tasks, groups } = await bob.init({ projectIds: [projectId] });
    expect([ids(tasks), ids(groups)]).toEqual([[own], [groupId]]);
    expect((await bob.entity('tasks', other)).status).toBe(403);
    await bob.news();
    await ann.update('TASK', other, set('name', 'Still not'));
    // Other kinds of news are left aside. What must not arrive is an update of the hidden task.
    expect((await bob.news()).filter(({ type }) => type === 'UPDATE_ENTITY')).toEqual([]);
  });

  test('who come by address wait as pending people and find everything after signing up', async () => {
    const projectId = await ann.createBoard('Garden');
    const members = [
      { _id: randomUUID(), userId: null, email: 'Eve@Example.org', fullname: 'Eve', permissionGroup: 'DEFAULT' },
    ];
    await ann.news();
    expect(await ann.send('ADD_PROJECT_MEMBERS', { projectId, members })).toMatchObject({ status: 200 });
    expect(list((await ann.init())['users'])).toContainEqual(
      expect.objectContaining({ email: 'eve@example.org', status: 'PENDING' }),
    );
    // Nobody invites her again: the board is in her first load, and the pending contact of ann
    // turns into a current one with the id of the new account.
    const eve = await service.signUp('eve');
    expect(ids((await eve.init())['projects'])).toContain(projectId);
    expect(((await ann.init())['user'] as Json)['contacts']).toMatchObject([{ userId: eve.userId, status: 'CURRENT' }]);
  });
});

describe('what follows from a change', () => {
  test('a completed task is stamped, counted, and followed by its next turn', async () => {
    const projectId = await ann.createBoard('Garden');
    // A date that lies in the past. The next turn must not simply be a week later, but a day that
    // has not gone by, which the last line of this test checks.
    const dueAt = { date: '2026-01-05T00:00:00.000Z', hasTime: false };
    const repeats = { type: 'WEEK', frequency: 1, start: dueAt };
    const fair = { _id: 'fair', notes: 'Fair', startAt: dueAt, endAt: null };
    const taskId = await ann.createTask({ name: 'Mow', projectId, dueAt, repeats, importantDates: [fair] });
    // The reminder hangs on an entry inside the task, not on its due date. It has to be carried
    // over to the matching entry of the next turn.
    const reminder = { ...dateReminderDefaults(), type: 'TASK_IMPORTANT_DATE', data: { importantDateId: fair._id } };
    await ann.create('DATE_REMINDER', { ...reminder, entityId: taskId, userId: ann.userId, remindBeforeType: 'DAYS' });
    await ann.update('TASK', taskId, set('status', 'COMPLETED'));
    // The rule of repetition has left the completed task. If it stayed there as well, completing
    // the task again could start a second series.
    expect(await task(ann, taskId)).toMatchObject({ completedBy: ann.userId, repeats: null, archivedAt: null });
    const { user, tasks, dateReminders } = await ann.init({ projectIds: [projectId] });
    expect(user).toMatchObject({ completedTasksAchievementCurrentCount: 1 });
    const next = list(tasks).find(({ _id }) => _id !== taskId);
    expect(next).toMatchObject({ name: 'Mow', status: 'NOT_STARTED', repeats });
    // The id is read from the new task instead of assuming 'fair', so the check is that its
    // reminder points to an entry that the new task really has.
    const importantDateId = list(next?.['importantDates'])[0]?.['_id'];
    const reminders = list(dateReminders).filter(({ entityId }) => entityId === next?.['_id']);
    expect(reminders).toMatchObject([{ data: { importantDateId }, remindBeforeType: 'DAYS' }]);
    // ISO texts sort like the times they name. With 2026-02-01 as today,
    // '2026-02-01T00:00:00.000Z' is already greater, since it is the longer text with the same
    // beginning, so today itself passes.
    expect(String(record(next?.['dueAt'])['date']) > new Date().toISOString().slice(0, 10)).toBe(true);
  });

  test('a task that is archived in place of being completed counts as done, one that was given up does not', async () => {
    const projectId = await ann.createBoard('Garden');
    const dueAt = { date: '2026-01-05T00:00:00.000Z', hasTime: false };
    const repeats = { type: 'DAY', frequency: 1, start: dueAt };
    const givenUpId = await ann.createTask({ name: 'Weed', projectId, dueAt, repeats });
    // Archived before the setting below is switched on, so this counts as giving up. The list at
    // the end has one entry, which means that no next turn of 'Weed' has come into being.
    await ann.update('TASK', givenUpId, set('status', 'ARCHIVED'));
    await ann.update('USER', ann.userId, set('settings/autoArchiveTasks', true));
    const taskId = await ann.createTask({ name: 'Water', projectId, dueAt, repeats });
    await ann.create('FROG', { taskId });
    // The same status as above, but now with autoArchiveTasks on, where archiving takes the place
    // of completing. The frog shows it by the name of the person who completed it.
    await ann.update('TASK', taskId, set('status', 'ARCHIVED'));
    expect((await ann.init())['frogs']).toMatchObject([{ completedBy: ann.userId }]);
    // The task is already done, so the change from archived to completed must not bring another
    // turn. Exactly one 'Water' beside the original is expected below.
    await ann.update('TASK', taskId, set('status', 'COMPLETED'));
    const { tasks } = await ann.init({ projectIds: [projectId] });
    expect(list(tasks).filter(({ _id }) => _id !== taskId)).toMatchObject([{ name: 'Water', repeats }]);
  });

  test('tasks and categories get the places in lists that their sender could not know', async () => {
    const projectId = await ann.createBoard('Garden');
    await invite(projectId, bob);
    const dueAt = { date: '2026-01-05T00:00:00.000Z', hasTime: false };
    const assigned = [{ userId: bob.userId, byUserId: ann.userId }];
    const unplaced = { ...taskDefaults(), projectId, dueAt, assigned };
    // The elements of the array are awaited one after the other, so the first task exists before
    // the second is sent and has to come earlier in the lists.
    const tasks = [await ann.create('TASK', unplaced), await ann.create('TASK', unplaced)];
    const [first, second] = await Promise.all(tasks.map((id) => task(bob, id)));
    // Two places stand on the task itself and one in the schedule of the assigned person. A
    // missing place turns into NaN, and as comparisons with NaN are false, it fails the test
    // instead of slipping through.
    const places = ({ projectListPosition, urgencyListPosition, schedule }: Json = {}): number[] =>
      [projectListPosition, urgencyListPosition, record(record(schedule)[bob.userId])['dueAtListPosition']].map(Number);
    for (const [index, place] of places(first).entries()) expect(place).toBeLessThan(places(second)[index] ?? NaN);
    await ann.create('GROUP', { ...groupDefaults(), projectId });
    expect((await ann.init({ projectIds: [projectId] }))['groups']).toMatchObject([
      { listPosition: expect.any(Number) },
    ]);
  });

  test('dependent tasks make way where the board wants it', async () => {
    const projectId = await ann.createBoard('Garden');
    await ann.update('PROJECT', projectId, set('autoUpdateDependantTaskDates', true));
    const day = (date: number): Json => ({
      date: `2026-03-${String(date).padStart(2, '0')}T00:00:00.000Z`,
      hasTime: false,
    });
    const first = await ann.createTask({ name: 'Dig', projectId, startAt: day(2), dueAt: day(3) });
    const second = await ann.createTask({ name: 'Plant', projectId, startAt: day(4), dueAt: day(5) });
    await ann.create('DEPENDENCY', { projectId, predecessorTaskId: first, successorTaskId: second });
    // The first task now ends on day 9, so the second starts on day 10. It keeps its length of one
    // day and ends on day 11 in place of day 5.
    await ann.update('TASK', first, set('dueAt', day(9)));
    expect(await task(ann, second)).toMatchObject({ startAt: day(10), dueAt: day(11) });
    // One that overlaps the next moves it with its own dates alone.
    await ann.update('PROJECT', projectId, set('autoUpdateDependantTaskDates', false));
    // The switch of the board is off while the overlap is made: the second task starts on day 8,
    // the first ends on day 9. It is on again before the important date is added, so that only
    // this addition could move anything.
    await ann.update('TASK', second, set('startAt', day(8)));
    await ann.update('PROJECT', projectId, set('autoUpdateDependantTaskDates', true));
    await ann.update(
      'TASK',
      first,
      add('importantDates', { _id: 'fair', notes: 'Fair', startAt: day(6), endAt: null }),
    );
    expect(await task(ann, second)).toMatchObject({ startAt: day(8) });
  });

  test('a task that is filed by one person while another moves it lies in no category of its former board', async () => {
    const [former, projectId] = [await ann.createBoard('Garden'), await ann.createBoard('Balcony')];
    const groupId = await ann.create('GROUP', { ...groupDefaults(), name: 'Beds', projectId: former });
    const taskId = await ann.createTask({ name: 'Dig', projectId: former });
    // Board and category change in one message, as a client does that moves a task.
    await ann.update('TASK', taskId, set('projectId', projectId), set('groupId', null));
    // This stands for a message written before its sender had heard of the move. The category
    // belongs to the former board, so it must not end up on the task, which keeps its new board.
    await ann.update('TASK', taskId, set('groupId', groupId));
    expect(await task(ann, taskId)).toMatchObject({ projectId, groupId: null });
  });

  test('two people who write in the same notes both keep their words, beside a client that sends whole texts', async () => {
    const projectId = await ann.createBoard('Garden');
    await invite(projectId, bob);
    const taskId = await ann.createTask({ name: 'Dig', projectId, notes: 'Spade', richNotes: '<p>Spade</p>' });
    // The third argument of rewrite is the text from which the writer started. Both people name
    // the same base, although the second message arrives when the stored text has already changed,
    // and this makes merging possible.
    const write = (by: TestClient, name: 'notes' | 'richNotes', text: string, base: string): Promise<unknown> =>
      by.update('TASK', taskId, ...patches((builder) => builder.rewrite(name, text, base)));
    await bob.news();
    await write(ann, 'notes', 'A spade', 'Spade');
    await write(bob, 'notes', 'Spade and gloves', 'Spade');
    await write(ann, 'richNotes', '<p>Spade, fork</p>', '<p>Spade</p>');
    await write(bob, 'richNotes', '<p>Spade</p><p>Gloves</p>', '<p>Spade</p>');
    const richNotes = '<p>Spade, fork</p><p>Gloves</p>';
    // From the base 'Spade', ann put 'A' in front and bob added 'and gloves' behind, and both
    // changes are in the result. In the rich text her fork stays in the first paragraph and his
    // gloves form the second.
    expect(await task(ann, taskId)).toMatchObject({ notes: 'A spade and gloves', richNotes });
    // A client that does not merge needs the finished text. So ann must be told the merged rich
    // notes as a plain value, and not merely the difference that bob sent.
    const told = (await ann.news()).flatMap(({ type, data }) => (type === 'UPDATE_ENTITY' ? data.patches : []));
    expect(told).toContainEqual(set('richNotes', richNotes));
    // A patch without a base replaces the whole text, even though others have written in it. This
    // is the way of a client that sends whole texts.
    await ann.update('TASK', taskId, set('notes', 'Nothing'));
    expect(await task(bob, taskId)).toMatchObject({ notes: 'Nothing' });
  });

  test('whoever writes in notes is named there until they stop or are gone, and nobody marks for others', async () => {
    const taskId = await ann.createTask({ name: 'Dig' });
    const mark = (value: string | null): Patch => set('userIdEditingRichNotes', value);
    // Sent by ann, but with the id of bob. The mark may name its sender and is refused for another
    // person.
    expect(await ann.send('UPDATE_ENTITY', { type: 'TASK', id: taskId, patches: [mark(bob.userId)] })).toMatchObject({
      status: 403,
    });
    await ann.update('TASK', taskId, mark(ann.userId));
    const window = new AbortController();
    const { body } = await fetch(`${ann.url}/realtime/channels/${ann.channelId}?key=x`, { signal: window.signal });
    // Waiting for the first piece of the stream makes sure that the connection stands before
    // tick() looks at who is still there. Without it the mark could be cleared at once.
    await body?.getReader().read();
    await service.service.tick();
    expect(await task(ann, taskId)).toMatchObject({ userIdEditingRichNotes: ann.userId });
    window.abort();
    // The service learns of the closed connection some time after the abort. Each round of the
    // poll therefore ticks again before it reads the task.
    await expect
      .poll(async () => {
        await service.service.tick();
        return task(ann, taskId);
      })
      .toMatchObject({ userIdEditingRichNotes: null });
  });

  test('whoever may only read from now on is no longer named as writing there', async () => {
    const projectId = await ann.createBoard('Garden');
    await invite(projectId, bob);
    const taskId = await ann.createTask({ name: 'Dig', projectId });
    await bob.update('TASK', taskId, set('userIdEditingRichNotes', bob.userId));
    // The stream of bob stays open until the end of the test. The mark can then not go because he
    // has left, and the changed role remains as the reason.
    const window = new AbortController();
    const { body } = await fetch(`${bob.url}/realtime/channels/${bob.channelId}?key=x`, { signal: window.signal });
    await body?.getReader().read();
    await service.service.tick();
    expect(await task(ann, taskId)).toMatchObject({ userIdEditingRichNotes: bob.userId });
    const role = patches((b) => b.updateByObject('members', { userId: bob.userId }, 'permissionGroup', 'READ_ONLY'));
    await ann.update('PROJECT', projectId, ...role);
    await service.service.tick();
    expect(await task(ann, taskId)).toMatchObject({ userIdEditingRichNotes: null });
    window.abort();
  });

  test('nobody is named as writing in what comes back after a deletion', async () => {
    const taskId = await ann.createTask({ name: 'Dig' });
    // The mark is set and not taken back before the deletion. Nothing but deleting and restoring
    // can have cleared it when the task is read below.
    await ann.update('TASK', taskId, set('userIdEditingRichNotes', ann.userId));
    await ann.update('TASK', taskId, set('deleted', true));
    await ann.update('TASK', taskId, set('deleted', false));
    expect(await task(ann, taskId)).toMatchObject({ deleted: false, userIdEditingRichNotes: null });
    // Nor in what comes back with it.
    const projectBoardId = await ann.create('PROJECT_BOARD', { name: 'Wall' });
    const section = await ann.create('PROJECT_BOARD_ITEM', { projectBoardId, type: 'section' });
    const note = await ann.create('PROJECT_BOARD_ITEM', { projectBoardId, type: 'note', parentId: section });
    await ann.update('PROJECT_BOARD_ITEM', note, set('userIdEditing', ann.userId));
    // Only the section is deleted and restored. The note below it is not named in either message,
    // yet it comes back with it and has lost its mark on the way.
    for (const deleted of [true, false]) await ann.update('PROJECT_BOARD_ITEM', section, set('deleted', deleted));
    const { body } = await ann.entity('project-board-items', note);
    expect(body['projectBoardItem']).toMatchObject({ deleted: false, userIdEditing: null });
  });

  test('tasks that move to another board one after the other keep the dependency between them', async () => {
    const [from, to] = [await ann.createBoard('Garden'), await ann.createBoard('Balcony')];
    const first = await ann.createTask({ name: 'Dig', projectId: from });
    const second = await ann.createTask({ name: 'Sow', projectId: from });
    const link = { projectId: from, predecessorTaskId: first, successorTaskId: second };
    const id = await ann.create('DEPENDENCY', link);
    // After the first move the two ends stand on different boards for a moment. The dependency has
    // to survive that state, and follows once the second task has arrived.
    for (const taskId of [first, second]) await ann.update('TASK', taskId, set('projectId', to));
    // The id is the one from before, so the dependency was moved and not made anew.
    expect((await ann.entity('projects', to)).body['dependencies']).toMatchObject([{ _id: id, projectId: to }]);
  });

  test('a branch that is cut out and put into another map takes along those below it, and what others add there', async () => {
    const [from, to] = await Promise.all(
      ['A', 'B'].map((name) => ann.create('PAPER', { name, visibility: 'PRIVATE' })),
    );
    // The order matters for what follows: target lies in the second map, and cut, child and
    // grandchild hang below one another in the first.
    const branch = (paperId: unknown, parentId: string | null): Promise<string> =>
      ann.create('PAPER_ITEM', { paperId, parentId, type: 'node', text: '', importance: 1 });
    const target = await branch(to, null);
    const cut = await branch(from, null);
    const child = await branch(from, cut);
    const grandchild = await branch(from, child);
    const back = set('deleted', false);
    await ann.update('PAPER_ITEM', cut, set('deleted', true));
    // One message restores the branch, hangs it below the target and changes its map. The lower
    // branches are restored afterwards without a word about the map, and must still arrive there.
    await ann.update('PAPER_ITEM', cut, back, set('parentId', target), set('paperId', to));
    for (const id of [child, grandchild]) await ann.update('PAPER_ITEM', id, back);
    // Sent as by somebody who still has the old map open: it names the former map, but a parent
    // that has moved. The parent decides, and the new branch appears in the second map.
    const added = await branch(from, child);
    const { paperItems } = (await ann.entity('papers', String(to))).body;
    expect(new Set(ids(paperItems))).toEqual(new Set([target, cut, child, grandchild, added]));
  });

  test('a deleted board is out of sight with all that stands on it, and whole when that is undone', async () => {
    const projectId = await ann.createBoard('Garden');
    const taskId = await ann.createTask({
      name: 'Dig',
      projectId,
      assigned: [{ userId: ann.userId, byUserId: ann.userId }],
    });
    await ann.update('PROJECT', projectId, set('deleted', true));
    // A task that is asked for by its id is refused with 403 while its board is deleted, and is
    // missing from the initial load as well. The task itself was not touched by a message.
    expect([(await ann.entity('tasks', taskId)).status, ids((await ann.init())['tasks'])]).toEqual([403, []]);
    await ann.update('PROJECT', projectId, set('deleted', false));
    expect(ids((await ann.init())['tasks'])).toEqual([taskId]);
  });

  test('a deleted map takes along the tasks of its branches, but a branch keeps those of a deleted board', async () => {
    const paperId = await ann.create('PAPER', { name: 'Map', visibility: 'PRIVATE' });
    // A board that belongs to the map through parentBoardId. Its tasks share the fate of the map,
    // unlike those of the ordinary board below, although one branch links to both kinds.
    const linkedId = await ann.create('PROJECT', { ...projectDefaults(), parentBoardId: paperId });
    const boardId = await ann.createBoard('Garden');
    const assigned = [{ userId: ann.userId, byUserId: ann.userId }];
    const ofMap = await ann.createTask({ name: 'Dig', projectId: linkedId, assigned });
    const ofBoard = await ann.createTask({ name: 'Sow', projectId: boardId, assigned });
    const linkedEntities = [ofMap, ofBoard].map((entityId) => ({ entityId, entityType: 'TASK' }));
    await ann.create('PAPER_ITEM', { paperId, type: 'node', importance: 1, linkedEntities });
    await ann.update('PROJECT', boardId, set('deleted', true));
    await ann.update('PAPER', paperId, set('deleted', true));
    // The task of the deleted board is kept by the branch that links to it, but loses its board.
    // It also stays when the map goes, whereas the task of the map disappears with it.
    expect((await ann.init())['tasks']).toMatchObject([{ _id: ofBoard, projectId: null }]);
    await ann.update('PAPER', paperId, set('deleted', false));
    expect(new Set(ids((await ann.init())['tasks']))).toEqual(new Set([ofMap, ofBoard]));
  });

  test('a board that comes back lies in its folders again, with the tasks that a branch had kept', async () => {
    const projectId = await ann.createBoard('Garden');
    const groupId = await ann.create('GROUP', { ...groupDefaults(), name: 'Beds', projectId });
    const taskId = await ann.createTask({ name: 'Dig', projectId, groupId });
    const paperId = await ann.create('PAPER', { name: 'Map', visibility: 'PRIVATE' });
    const linkedEntities = [{ entityId: taskId, entityType: 'TASK' }];
    await ann.create('PAPER_ITEM', { paperId, type: 'node', importance: 1, linkedEntities });
    const documents = [{ entityId: projectId, entityType: 'PROJECT' }];
    const folderId = await ann.create('FOLDER', { name: 'Home', documents });
    // The task is linked from a branch and so outlives its board, and the folder lets go of the
    // board. Neither may be forgotten, since restoring has to put both back.
    await ann.update('PROJECT', projectId, set('deleted', true));
    expect((await ann.entity('folders', folderId)).body['folder']).toMatchObject({ documents: [] });
    await ann.update('PROJECT', projectId, set('deleted', false));
    expect((await ann.entity('folders', folderId)).body['folder']).toMatchObject({ documents });
    // Board and category are both back on the task, so the service must have kept where it stood
    // while it had no board.
    expect(await task(ann, taskId)).toMatchObject({ projectId, groupId });
  });

  test('whoever may only read a map follows its live share, and stops again, without having changed the map', async () => {
    const presentation = { presenter: ann.userId, followers: [], selected: [] };
    const paperId = await ann.create('PAPER', { name: 'Map', visibility: 'PRIVATE', presentation });
    // The cast gets past the type that send expects for members.
    const members = [{ _id: randomUUID(), email: await emailOf(bob), permissionGroup: 'READ_ONLY' } as never];
    await ann.send('ADD_PAPER_MEMBERS', { paperId, members });
    const list = 'presentation/followers';
    const follow = patches((builder) => builder.add(list, bob.userId));
    // Followers are plain ids and not objects, so an entry is taken out by its value.
    const stop = (userId: string): Patch[] => patches((builder) => builder.removeByValue(list, userId));
    expect(await bob.update('PAPER', paperId, ...follow)).toMatchObject({ status: 200 });
    // Being allowed to stop following covers one's own entry only. That ann is not among the
    // followers does not turn the request into a harmless one: it is refused.
    expect(await bob.update('PAPER', paperId, ...stop(ann.userId))).toMatchObject({ status: 403 });
    expect(await bob.update('PAPER', paperId, ...stop(bob.userId))).toMatchObject({ status: 200 });
    // Following and stopping were accepted from a reader, so they must not leave his name as the
    // last to have changed the map.
    expect((await ann.entity('papers', paperId)).body['paper']).toMatchObject({ lastUpdatedBy: ann.userId });
  });
});

describe('chats', () => {
  test('reach somebody who has never seen them, and make both people contacts', async () => {
    // The common board makes the two known to each other. Without it the chat would be refused, as
    // a later test of this group shows.
    await invite(await ann.createBoard('Garden'), bob);
    const members = [ann, bob].map(({ userId }) => ({
      userId,
      addedBy: ann.userId,
      addedAt: new Date().toISOString(),
    }));
    // The id is worked out from the ids of both people, so whoever opens the chat between them
    // arrives at the same one.
    const _id = discussionIdOfUsers([ann.userId, bob.userId]);
    const discussionId = await ann.create('DISCUSSION', { _id, type: 'ONE_TO_ONE', name: '', members });
    await ann.create('DISCUSSION_MESSAGE', { discussionId, text: 'Hello', notifiedUsers: [{ userId: bob.userId }] });
    const { user, discussions, discussionMessages } = await bob.init();
    expect(user).toMatchObject({
      discussions: { [discussionId]: { lastInteractedAt: expect.any(String) } },
      contacts: [{ userId: ann.userId }],
    });
    expect(ids(discussions)).toContain(discussionId);
    expect(discussionMessages).toMatchObject([{ text: 'Hello', createdBy: ann.userId, type: 'USER' }]);
    expect((await notifications(bob)).map(({ type }) => type)).toContain('DISCUSSION_MENTION');
    // The person writes the time into the own account, under the key of the discussion. The
    // service copies it to the discussion under the id of the person, where the other one can read
    // it.
    const seen = patches((builder) =>
      builder.updateByKey(
        'discussions',
        discussionId,
        'lastSeenDiscussionMessageCreatedAt',
        '2026-01-01T00:00:00.000Z',
      ),
    );
    await bob.update('USER', bob.userId, ...seen);
    expect((await ann.entity('discussions', discussionId)).body['discussion']).toMatchObject({
      lastSeenDiscussionMessageCreatedAts: { [bob.userId]: '2026-01-01T00:00:00.000Z' },
    });
  });

  test('tell of files that came without a message', async () => {
    const parentId = await ann.createBoard('Garden');
    const discussionId = await ann.create('DISCUSSION', {
      _id: discussionIdOfBoard('PROJECT', parentId),
      type: 'PROJECT',
      parentId,
    });
    expect((await ann.init())['user']).toMatchObject({ discussions: { [discussionId]: {} } });
    const file = { type: 'LINK', filename: 'Plan', url: 'https://example.org/', addedBy: ann.userId };
    // The second file names the message with which it came and needs no notice. The one notice
    // expected below lists 'a' alone, although both files arrive in the same update.
    const added = [
      { _id: 'a', ...file },
      { _id: 'b', ...file, discussionMessageId: 'm' },
    ];
    await ann.update('DISCUSSION', discussionId, ...added.map((entry) => add('attachments', entry)));
    expect((await ann.init())['discussionMessages']).toMatchObject([
      { type: 'NOTICE', data: { type: 'ATTACHMENT_ADDED', attachmentIds: ['a'] } },
    ]);
  });

  test('come with what somebody else wrote last, also behind notices and one’s own words', async () => {
    // Makes bob a contact first, since a chat can be opened only with people whom its maker knows.
    await ann.send('ADD_CONTACTS', { emails: [await emailOf(bob)] });
    const members = [ann, bob].map(({ userId }) => ({ userId }));
    const discussionId = await ann.create('DISCUSSION', { type: 'MULTI_USER', name: 'Old', members });
    for (const text of ['One', 'Two']) await bob.create('DISCUSSION_MESSAGE', { discussionId, text });
    await ann.create('DISCUSSION_MESSAGE', { discussionId, text: 'Mine' });
    // The renamings put further entries behind the last words of both people. The load has to look
    // past them and past 'Mine' to find 'Two'.
    for (const name of ['New', 'Newer']) await ann.update('DISCUSSION', discussionId, set('name', name));
    const messages = list((await ann.init())['discussionMessages']);
    expect(messages).toHaveLength(2);
    expect(messages.map(({ text }) => text)).toContain('Two');
    // This window loads before the deletion, so it holds 'Two' but not 'One'. When 'Two' goes, the
    // service has to send it the message that takes its place.
    const window = await ann.another();
    // Installed after everything has been prepared and loaded, so that it counts the reads that
    // the deletion causes and no earlier ones.
    const reading = vi.spyOn(service.core.storage, 'findEntities');
    await bob.update(
      'DISCUSSION_MESSAGE',
      String(messages.find(({ text }) => text === 'Two')?.['_id']),
      set('deleted', true),
    );
    // The newest and those before it: once for both readers.
    expect(reading.mock.calls.filter(([{ name }]) => name === 'DISCUSSION_MESSAGE.discussionId')).toHaveLength(2);
    const shown = (await window.news()).flatMap(({ type, data }) =>
      type === 'CREATE_ENTITY' ? data.attributes['text'] : [],
    );
    expect(shown).toContain('One');
  });

  test('count a message that comes after a newer one from then on, and tell of it whoever has read the others', async () => {
    await ann.send('ADD_CONTACTS', { emails: [await emailOf(bob)] });
    // A negative number gives a time to come: minutesAgo(-60) is an hour from now.
    const minutesAgo = (minutes: number): string => new Date(Date.now() - minutes * 60_000).toISOString();
    const members = [ann, bob].map(({ userId }) => ({ userId }));
    const chat = { type: 'ONE_TO_ONE', createdAt: minutesAgo(60), members };
    const discussionId = await ann.create('DISCUSSION', {
      _id: discussionIdOfUsers([ann.userId, bob.userId]),
      ...chat,
    });
    const write = async (client: TestClient, text: string, minutes: number): Promise<Json> => {
      // Only the service says when something came.
      const given = { discussionId, text, createdAt: minutesAgo(minutes), arrivedAt: minutesAgo(-60) };
      const id = await client.create('DISCUSSION_MESSAGE', given);
      await client.update('DISCUSSION_MESSAGE', id, set('arrivedAt', minutesAgo(-60)));
      return (await client.entity('discussion-messages', id)).body['discussionMessage'] as Json;
    };
    // Does what a client does when somebody reads the chat: it takes the time of the last message
    // from the discussion and stores it as seen. The time is returned so that the test can compare
    // it.
    const look = async (): Promise<unknown> => {
      const { body } = await ann.entity('discussions', discussionId);
      const time = (body['discussion'] as Json)['lastDiscussionMessageCreatedAt'];
      await ann.update('USER', ann.userId, set(`discussions/${discussionId}/lastSeenDiscussionMessageCreatedAt`, time));
      return time;
    };
    const held = async (): Promise<unknown[]> => list((await ann.init())['discussionMessages']).map(({ text }) => text);

    const before = await write(bob, 'On the platform', 30);
    const own = await write(ann, 'Have a good trip', 10);
    // These two came in the order in which they were written, so neither has a time of arrival,
    // and the one that the sender made up has been dropped.
    expect([before, own].map(({ arrivedAt }) => arrivedAt)).toEqual([undefined, undefined]);
    expect(await look()).toBe(own['createdAt']);
    // Written 20 and 15 minutes ago, both before the message of ann from 10 minutes ago, which she
    // has already seen. By their time of writing they would count as read, so they are given a
    // time of arrival.
    const late = [await write(bob, 'In the tunnel', 20), await write(bob, 'Still there', 15)].map((message) =>
      String(message['arrivedAt']),
    );
    // Sorts the arrivals between two bounds, five minutes either side of now, and cuts the bounds
    // off again. What is left equals `late` only if both lie between them and in the order of
    // sending. The invented time, an hour ahead, would fall outside.
    expect([minutesAgo(5), ...late, minutesAgo(-5)].toSorted((a, b) => (a < b ? -1 : 1)).slice(1, -1)).toEqual(late);
    // The two late messages count as unread, and the last one by time of writing comes as well.
    // 'On the platform' was read before and is not loaded again.
    expect(new Set(await held())).toEqual(new Set(['Have a good trip', 'In the tunnel', 'Still there']));
    expect(await look()).toBe(late[1]);
    // From a computer that had no connection.
    const seen = `discussions/${discussionId}/lastSeenDiscussionMessageCreatedAt`;
    // Sets the mark of what was seen back to an earlier time, as a delayed message would. The late
    // messages must not become unread again through it.
    await ann.update('USER', ann.userId, set(seen, own['createdAt']));
    expect(await held()).toEqual(['Have a good trip']);
  });

  test('show the founder of a team whom others have taken in', async () => {
    const eve = await service.signUp('eve');
    // The chain of acquaintance matters: bob knows eve, and ann knows bob, but ann does not know
    // eve. So it must be the team that makes eve visible to her.
    await bob.send('ADD_CONTACTS', { emails: [await emailOf(eve)] });
    await ann.send('ADD_CONTACTS', { emails: [await emailOf(bob)] });
    const now = new Date().toISOString();
    const [asBob, asEve] = [bob, eve].map(({ userId }) => ({ userId, addedBy: bob.userId, addedAt: now }));
    // The list of members contains bob alone. As the founder, ann is not in it, and must still get
    // to see whom he takes in.
    const team = await ann.create('USER_GROUP', { name: 'Gardeners', visibility: 'MEMBERS', members: [asBob] });
    expect((await ann.entity('users', eve.userId)).status).toBe(404);
    await bob.update('USER_GROUP', team, add('members', asEve));
    expect((await ann.entity('users', eve.userId)).status).toBe(200);
  });

  test('take in only people whom their maker knows', async () => {
    const members = [ann, bob].map(({ userId }) => ({
      userId,
      addedBy: ann.userId,
      addedAt: new Date().toISOString(),
    }));
    // Nothing has brought the two together in this test, unlike in those above that first invite
    // bob or add him as a contact. The helper throws on a refusal, with the status in its message,
    // and bob hears nothing of the attempt.
    await expect(ann.create('DISCUSSION', { type: 'MULTI_USER', name: 'Spam', members })).rejects.toThrow('403');
    expect(await bob.news()).toEqual([]);
  });
});

test('a task comes with the dependencies of the board on which it stands', async () => {
  const [garden, kitchen] = [await ann.createBoard('Garden'), await ann.createBoard('Kitchen')];
  const [dig, cook] = [
    await ann.createTask({ name: 'Dig', projectId: garden }),
    await ann.createTask({ name: 'Cook', projectId: garden }),
  ];
  const ends = { predecessorTaskId: dig, successorTaskId: cook };
  const dependency = await ann.create('DEPENDENCY', { projectId: garden, ...ends });
  // Only one end moves, so the dependency stays with the first board. Compare the test above in
  // which both ends move and it goes with them.
  await ann.update('TASK', cook, set('projectId', kitchen), set('groupId', null));
  const dependenciesOf = async (id: string): Promise<unknown[]> =>
    ids((await ann.entity('tasks', id)).body['dependencies'] ?? []);
  // The task that stayed still comes with the dependency, while the one that left comes without
  // it, although it is still one of its ends.
  expect([await dependenciesOf(dig), await dependenciesOf(cook)]).toEqual([[dependency], []]);
});

test('of a public board, all maps with its tasks are looked for once in a batch, and for no box that goes from one of them', async () => {
  const [projectId, paperId] = [await ann.createBoard('Plan'), await ann.createMap('Map')];
  await ann.update('PROJECT', projectId, set('visibility', 'PUBLIC'));
  // Through the map bob gets to see a board of which he is not a member. To find out who must be
  // told of a change there, the service has to look for the maps that link to its tasks.
  await ann.send('ADD_PAPER_MEMBERS', {
    paperId,
    members: [{ _id: randomUUID(), email: await emailOf(bob), permissionGroup: 'DEFAULT' }],
  });
  const boxes: string[] = [];
  for (let index = 0; index < 4; index++) {
    const entityId = await ann.createTask({ projectId, name: 'Task' });
    boxes.push(await ann.createBranch({ paperId, linkedEntities: [{ entityId, entityType: 'TASK' }] }));
  }
  const groupId = await ann.create('GROUP', { ...groupDefaults(), projectId });
  // The spy starts after the boxes and the category exist, so their creation does not count.
  const looking = vi.spyOn(service.core.storage, 'findTexts');
  const change = (type: 'GROUP' | 'PAPER_ITEM', id: string, patch: Patch): Json =>
    ann.message('UPDATE_ENTITY', { type, id, patches: [patch] });
  await bob.news();
  await ann.sync(...['a', 'b', 'c'].map((name) => change('GROUP', groupId, set('name', name))));
  // Three renamings in one batch share a single search, and bob still gets three news.
  expect([looking.mock.calls.length, (await bob.news()).length]).toEqual([1, 3]);
  // Three of the four boxes go, and the first one stays in the map with its task. The count runs
  // on from above, so 1 means that no further search took place.
  await ann.sync(...boxes.slice(1).map((id) => change('PAPER_ITEM', id, set('deleted', true))));
  expect(looking).toHaveBeenCalledTimes(1);
});

test('who sees only their own tasks on a board loses a dependency with the task that leaves it, wherever that goes', async () => {
  const [garden, kitchen] = [await ann.createBoard('Garden'), await ann.createBoard('Kitchen')];
  await invite(garden, bob, 'ASSIGNED_TASKS');
  await invite(kitchen, bob);
  // On the first board bob sees the dependency merely because one of its ends is assigned to him.
  // The first line that reads it makes sure of that before the task moves.
  const assigned = [{ userId: bob.userId, byUserId: ann.userId }];
  const dig = await ann.createTask({ name: 'Dig', projectId: garden });
  const cook = await ann.createTask({ name: 'Cook', projectId: garden, assigned });
  const ends = { predecessorTaskId: dig, successorTaskId: cook };
  const dependency = await ann.create('DEPENDENCY', { projectId: garden, ...ends });
  expect((await bob.entity('dependencies', dependency)).status).toBe(200);
  await bob.news();
  // He is a full member of the second board and keeps sight of the task. The dependency stays
  // behind on the first, where nothing is his any more, so he has to be told that it is gone.
  await ann.update('TASK', cook, set('projectId', kitchen), set('groupId', null));
  expect(await bob.news()).toContainEqual(
    expect.objectContaining({ type: 'DELETE_ENTITY', data: expect.objectContaining({ id: dependency }) }),
  );
  expect((await bob.entity('dependencies', dependency)).status).toBe(403);
});

describe('notifications', () => {
  test('tell of a task once, with everything that has happened since', async () => {
    const projectId = await ann.createBoard('Garden');
    await invite(projectId, bob);
    const taskId = await ann.createTask({ name: 'Dig', projectId });
    const entry = { userId: bob.userId, byUserId: ann.userId };
    // The third argument picks the entry by its person, so that adding somebody who is there
    // already does not give a second one.
    await ann.update('TASK', taskId, ...patches((builder) => builder.add('assigned', entry, { userId: bob.userId })));
    const comment = {
      _id: randomUUID(),
      addedBy: ann.userId,
      addedAt: '',
      text: 'Deep!',
      attachments: [],
      notifiedUsers: [],
    };
    await ann.update('TASK', taskId, ...patches((builder) => builder.add('comments', comment)));
    // Assignment and comment are two events, but bob must find one notification about the task. A
    // second one would end up in `older`.
    const [latest, ...older] = (await notifications(bob)).filter(({ type }) => type === 'TASK');
    expect(older).toEqual([]);
    const items = list(record(latest?.['data'])['taskFeedItems']).map(({ taskFeedItemId }) => taskFeedItemId);
    const feed = list((await bob.init())['taskFeedItems']).filter(({ _id }) => items.includes(_id));
    // The single notification refers to both events through the items of its feed. They are
    // compared as a set, since their order is of no concern here.
    expect(new Set(feed.map(({ type }) => type))).toEqual(new Set(['UPDATE_ASSIGNED_ADD', 'UPDATE_COMMENTS_ADD']));
  });

  test('remind a person once, when the time has come, and follow the date', async () => {
    const minute = 60_000;
    // People choose times in steps of five minutes, and 23:59 is the end of a day somewhere: an odd minute could be one.
    const at = (minutes: number): Json => ({
      date: new Date(Math.ceil(Date.now() / (5 * minute) + minutes / 5) * 5 * minute).toISOString(),
      hasTime: true,
    });
    const taskId = await ann.createTask({ name: 'Call', dueAt: at(60) });
    await ann.create('DATE_REMINDER', {
      type: 'TASK_DUE',
      entityId: taskId,
      data: {},
      remindBeforeDuration: 10,
      remindBeforeType: 'MINUTES',
      remindBeforeAtTime: null,
    });
    await ann.create('REMINDER', { taskId, remindAt: at(5), notes: 'Find the number' });
    // Who has loaded everything in between no longer holds the reminders of a task that is deleted.
    await ann.update('TASK', taskId, set('deleted', true));
    const window = await ann.another();
    await ann.update('TASK', taskId, set('deleted', false));
    const shown = (await window.news()).flatMap(({ type, data }) => (type === 'CREATE_ENTITY' ? data.type : []));
    expect(shown).toEqual(expect.arrayContaining(['REMINDER', 'DATE_REMINDER']));
    // The offset is counted from the real time and not from the last call. Ticking twice shows
    // that a reminder already given is not given again. Reminders without notes are listed as
    // 'due'.
    const remindersAfter = async (minutes: number): Promise<unknown[]> => {
      service.clock.aheadMs = minutes * minute;
      await service.service.tick();
      await service.service.tick();
      return (await notifications(ann)).map(({ data }) => (data as Json)['notes'] ?? 'due');
    };
    expect(await remindersAfter(1)).toEqual([]);
    // at(5) lies at most 10 minutes ahead, so it has passed after 11. The due date is at least 60
    // minutes ahead and its reminder 50, so that one must still be missing.
    expect(await remindersAfter(11)).toEqual(['Find the number']);
    await ann.update('TASK', taskId, set('dueAt', at(120)));
    // The old date would have reminded after 55 minutes at the latest. That nothing new has come
    // after 56 shows that the reminder has moved with the date.
    expect(await remindersAfter(56)).toEqual(['Find the number']);
    // The new date lies 120 to 125 minutes ahead, its reminder 10 minutes earlier, at 115 at the
    // latest. After 116 both must be there.
    expect(new Set(await remindersAfter(116))).toEqual(new Set(['Find the number', 'due']));
  });
});

test.each([
  ['PROJECT', 'TASK', (projectId: string) => ann.createTask({ projectId })],
  ['PAPER', 'PAPER_ITEM', (paperId: string) => ann.createBranch({ paperId })],
  [
    'PROJECT_BOARD',
    'PROJECT_BOARD_ITEM',
    (projectBoardId: string) => ann.create('PROJECT_BOARD_ITEM', { type: 'note', projectBoardId }),
  ],
] as const)('what somebody writes on a %s is refused as deleted with it, or as no longer allowed', async (...row) => {
  const [kind, content, make] = row;
  // Makes a new board with its content for each change, so that the deletion of one case cannot
  // influence the other. The change comes after the invitation and before the comment, as if bob
  // had written while it was on its way.
  const statusAfter = async (change: Patch): Promise<unknown> => {
    const board = await ann.create(kind, { name: 'Trip', visibility: 'PRIVATE' });
    const item = await make(board);
    await ann.invite(kind, board, 'bob');
    await ann.update(kind, board, change);
    // The comment is in his own name, so nothing about it is a reason to refuse. The status
    // depends on what happened to the board.
    const comment = { _id: randomUUID(), addedBy: bob.userId, text: 'Why?' };
    return (await bob.update(content, item, add('comments', comment)))['status'];
  };
  const matchObject = { userId: bob.userId };
  expect(await statusAfter(set('deleted', true))).toBe(404);
  // The part _p0 of the path refers to the property of that name, whose matchObject picks the
  // entry of bob among the members. The board still exists afterwards, which is why the answer is
  // 403 and not 404.
  expect(await statusAfter({ op: 'REMOVE', path: '/members/_p0', _p0: { matchObject } })).toBe(403);
});
