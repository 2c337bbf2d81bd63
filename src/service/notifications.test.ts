import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { hourMs, minuteMs } from '../shared/days';
import { discussionIdOfBoard, discussionIdOfUsers } from '../shared/ids';
import { groupDefaults } from '../shared/protocol/fields/group';
import { projectDefaults } from '../shared/protocol/fields/project';
import type { EntityKind } from '../shared/protocol/kinds';
import type { Patch } from '../shared/protocol/patch';
import { PatchBuilder } from '../shared/protocol/patch_builder';
import { boardKinds } from './core/entity';
import { ann, bob, service } from './test_people';
import { add, type Json, list, set, type TestClient } from './test_service';

/** The data of the person's notifications of one kind, the oldest first. */
async function told(client: TestClient, kind: string): Promise<Json[]> {
  const { body } = await client.get('/api/v2/notifications?dismissed=false');
  const ofKind = list(body['notifications']).filter(({ type }) => type === kind);
  return ofKind.map(({ data }) => data as Json).toReversed();
}
const events = async (client: TestClient, kind: string): Promise<unknown[]> =>
  (await told(client, kind)).map(({ type }) => type);

const day = (date: string): Json => ({ date: `${date}T00:00:00.000Z`, hasTime: false });
async function pass(minutes: number): Promise<void> {
  service.clock.aheadMs += minutes * minuteMs;
  await service.service.tick();
}

test.for(boardKinds)('what happens to a %s is told to its other members', async (kind) => {
  const id = await ann.create(kind, { ...projectDefaults(), name: 'Old' });
  await ann.invite(kind, id, 'bob');
  if (kind === 'PAPER') await ann.post(`/api/v2/papers/${id}/linked-project`, {});
  const changes = [set('name', 'New'), set('visibility', 'PUBLIC'), set('archived', true), set('archived', false)];
  for (const change of [...changes, set('deleted', true), set('deleted', false)]) await ann.update(kind, id, change);
  const all = ['MEMBER_ADDED', 'NAME_UPDATED', 'VISIBILITY_UPDATED', 'ARCHIVED', 'UNARCHIVED', 'DELETED', 'UNDELETED'];
  expect(await events(bob, kind)).toEqual(all);
  const [, renamed, opened] = await told(bob, kind);
  expect(JSON.stringify(renamed)).toMatch(/EntityXml":"<entity [^>]*>New<.*"old\w+EntityXml":"<entity [^>]*>Old</);
  expect(opened).toMatchObject({ visibility: 'PUBLIC' });
  expect(await told(ann, kind)).toEqual([]);
  // The task board of a map goes through all of it too, in silence.
  expect(await events(bob, 'PROJECT')).toEqual(kind === 'PROJECT' ? all : []);
});

test('members are called to a live share by those who may present, and nobody else is', async () => {
  const cleo = await service.signUp('cleo');
  const entityId = await ann.createMap('Map');
  await ann.invite('PAPER', entityId, 'bob', 'READ_ONLY');
  const call = async (client: TestClient, userIds: string[]): Promise<unknown> =>
    (await client.send('INVITE_TO_PRESENTATION', { entityType: 'PAPER', entityId, userIds }))['status'];
  expect([await call(bob, [ann.userId]), await call(cleo, [ann.userId])]).toEqual([403, 403]);
  expect(await call(ann, [bob.userId, cleo.userId])).toBe(200);
  const [, invitation] = await told(bob, 'PAPER');
  expect(invitation).toMatchObject({ type: 'INVITE_TO_PRESENTATION', paperId: entityId });
  expect(invitation?.['presenterUserEntityXml']).toContain(ann.userId);
  expect([await told(cleo, 'PAPER'), await told(ann, 'PAPER')]).toEqual([[], []]);
});

test('a new name of a chat or a team, and files in a chat, are told to the others', async () => {
  await ann.send('ADD_CONTACTS', { emails: ['bob@example.org'] });
  const members = [{ userId: ann.userId }, { userId: bob.userId }];
  const chat = await ann.create('DISCUSSION', { type: 'MULTI_USER', name: 'Old', members });
  await ann.update('DISCUSSION', chat, set('name', 'New'), set('attachments', [{ _id: 'a', addedBy: ann.userId }]));
  expect(await told(bob, 'DISCUSSION')).toMatchObject([
    { type: 'CREATED' },
    { discussionNameData: { discussionName: 'New' }, oldDiscussionNameData: { discussionName: 'Old' } },
    { type: 'ATTACHMENT_ADDED', attachmentIds: ['a'] },
  ]);
  const team = await ann.create('USER_GROUP', { name: 'Old', members, visibility: 'MEMBERS' });
  await ann.update('USER_GROUP', team, set('name', 'New'));
  expect(await events(bob, 'USER_GROUP')).toEqual(['MEMBER_ADDED', 'NAME_UPDATED']);
});

test('a comment on a branch is told to its maker and to those who commented before, unless it mentions them', async () => {
  const cleo = await service.signUp('cleo');
  const paperId = await ann.createMap('Map');
  for (const name of ['bob', 'cleo']) await ann.invite('PAPER', paperId, name);
  const id = await ann.createBranch({ paperId });
  const comment = (client: TestClient, notifiedUsers: Json[] = []): Promise<Json> => {
    const entry = { _id: randomUUID(), addedBy: client.userId, text: 'Hm', notifiedUsers };
    return client.update('PAPER_ITEM', id, add('comments', entry));
  };
  await comment(bob);
  await comment(cleo, [{ userId: ann.userId }]);
  const added = { type: 'COMMENT_ADDED', paperItemId: id };
  expect(await Promise.all([ann, bob, cleo].map((client) => told(client, 'PAPER_ITEM')))).toMatchObject([
    [added],
    [added],
    [],
  ]);
  expect(await told(ann, 'PAPER_ITEM_MENTION')).toHaveLength(1);
});

test('whose tasks a dependency has moved is told once, with what became of each', async () => {
  const projectId = await ann.createBoard('Plan');
  await ann.invite('PROJECT', projectId, 'bob', 'ASSIGNED_TASKS');
  await ann.update('PROJECT', projectId, set('autoUpdateDependantTaskDates', true));
  const assigned = [{ userId: bob.userId, byUserId: ann.userId }];
  const first = await ann.createTask({ projectId, name: 'Secret', dueAt: day('2030-01-01') });
  const second = await ann.createTask({ projectId, assigned, dueAt: day('2030-01-02') });
  const third = await ann.createTask({ projectId, assigned, dueAt: day('2030-01-03') });
  await ann.create('DEPENDENCY', { projectId, predecessorTaskId: first, successorTaskId: second });
  await ann.create('DEPENDENCY', { projectId, predecessorTaskId: second, successorTaskId: third });
  await ann.update('TASK', first, set('dueAt', day('2030-02-01')));
  const notices = await told(bob, 'DEPENDANT_TASKS');
  expect(notices).toHaveLength(1);
  const taskFeedItemIds = list(notices[0]?.['taskFeedItems']).map(({ taskFeedItemId }) => taskFeedItemId);
  const { body } = await bob.post('/api/v2/task-feed-items/by-ids', { taskFeedItemIds });
  expect(body['taskFeedItems']).toMatchObject([second, third].map((taskId) => ({ taskId, type: 'UPDATE_DUE_AT' })));
});

test('the history of a milestone tells one date, though the start that it has kept moves, too', async () => {
  const startAt = day('2030-01-01');
  const id = await ann.createTask({ name: 'Opening', milestone: true, startAt, dueAt: startAt });
  const next = day('2030-01-02');
  await ann.update('TASK', id, set('startAt', next), set('dueAt', next));
  const { taskFeedItems } = (await ann.get(`/api/v2/task-feed-items?taskId=${id}`)).body;
  expect(list(taskFeedItems).map(({ type }) => type)).toEqual(['UPDATE_DUE_AT', 'CREATE']);
});

test('a task counts for whoever completed it and for its assignees, and whoever completed it is congratulated', async () => {
  const cleo = await service.signUp('cleo');
  const projectId = await ann.createBoard('Garden');
  for (const name of ['bob', 'cleo']) await ann.invite('PROJECT', projectId, name);
  const assigned = [ann, bob].map(({ userId }) => ({ userId, byUserId: ann.userId }));
  const taskId = await ann.createTask({ name: 'Dig', projectId, assigned });
  const countOf = async (client: TestClient): Promise<unknown[]> => {
    const user = (await client.init())['user'] as Json;
    return ['Count', 'ChangeUserId', 'ChangeTaskId'].map((name) => user[`completedTasksAchievementCurrent${name}`]);
  };
  // Somebody who ticks it again counts it again, but not for the others.
  for (const status of ['COMPLETED', 'NOT_STARTED', 'COMPLETED'])
    await cleo.update('TASK', taskId, set('status', status));
  expect(await countOf(bob)).toEqual([1, cleo.userId, taskId]);
  expect(await countOf(cleo)).toEqual([2, cleo.userId, taskId]);

  for (const client of [ann, bob]) {
    const { userId } = client;
    const entry = { userId, addedAt: new Date().toISOString() };
    await client.update('TASK', taskId, ...new PatchBuilder().add('congrats', entry, { userId }).getPatches());
  }
  expect(await told(cleo, 'CONGRATS')).toMatchObject([{ taskId, congratsUserIds: [ann.userId, bob.userId] }]);
  expect(await told(bob, 'CONGRATS')).toEqual([]);
});

test('who has made a task hears of its comments, until they mute it', async () => {
  const projectId = await ann.createBoard('Garden');
  await ann.invite('PROJECT', projectId, 'bob');
  const id = await ann.createTask({ projectId });
  const comment = (): Promise<Json> => {
    const entry = { _id: randomUUID(), addedBy: bob.userId, text: 'Hm' };
    return bob.update('TASK', id, add('comments', entry));
  };
  await comment();
  const heard = await told(ann, 'TASK');
  expect(heard).toMatchObject([{ taskId: id }]);
  await ann.update('TASK', id, ...new PatchBuilder().removeByObject('followers', { userId: ann.userId }).getPatches());
  await comment();
  expect(await told(ann, 'TASK')).toEqual(heard);
});

test('a new contact is told once, with the tasks that came along', async () => {
  const assignToTaskId = await ann.createTask({ name: 'Dig' });
  await ann.send('ADD_CONTACTS', { emails: ['bob@example.org', 'Bob@example.org'], assignToTaskId });
  await ann.send('ADD_CONTACTS', { emails: ['bob@example.org'] });
  expect(await told(bob, 'CONTACT_INVITE')).toMatchObject([{ inviterUserId: ann.userId, numberTasksReceived: 1 }]);
});

test('a chat that stays unread for a quarter of an hour is told of once, and again only after it was read', async () => {
  await ann.send('ADD_CONTACTS', { emails: ['bob@example.org'] });
  const discussionId = discussionIdOfUsers([ann.userId, bob.userId]);
  const members = [{ userId: ann.userId }, { userId: bob.userId }];
  await ann.create('DISCUSSION', { _id: discussionId, type: 'ONE_TO_ONE', members });
  let createdAt = '';
  const write = (client = ann): Promise<string> => {
    createdAt = service.core.environment.now();
    return client.create('DISCUSSION_MESSAGE', { discussionId, text: 'Hi', createdAt });
  };
  const read = (client = bob): Promise<Json> =>
    client.update(
      'USER',
      client.userId,
      set(`discussions/${discussionId}/lastSeenDiscussionMessageCreatedAt`, createdAt),
    );
  const after = async (minutes: number): Promise<number> => {
    await pass(minutes);
    return (await told(bob, 'UNREAD_DISCUSSION')).length;
  };
  await write();
  await read();
  expect(await after(16)).toBe(0);
  await write();
  expect(await after(10)).toBe(0);
  await write();
  // Whoever writes without a connection has not read.
  await write(bob);
  await read(ann);
  expect(await after(6)).toBe(1);
  await write();
  expect(await after(16)).toBe(1);
  await read();
  await write();
  expect(await after(16)).toBe(2);
  expect(await told(ann, 'UNREAD_DISCUSSION')).toEqual([]);
});

test('a reminder that is moved after it has fired fires again', async () => {
  const soon = (): Json => {
    const date = new Date(Date.parse(service.core.environment.now()) + 5 * minuteMs).toISOString();
    return { date, hasTime: true };
  };
  const id = await ann.create('REMINDER', { taskId: await ann.createTask({ name: 'Call' }), remindAt: soon() });
  await pass(6);
  await ann.update('REMINDER', id, set('remindAt', soon()));
  await pass(6);
  expect(await told(ann, 'REMINDER')).toHaveLength(2);
});

test('a reminder names the date that it was for, however late it comes', async () => {
  const dueAt = day('2030-01-10');
  const fair = { _id: 'fair', notes: 'Fair', startAt: dueAt, endAt: null };
  const entityId = await ann.createTask({ name: 'Call', dueAt, importantDates: [fair] });
  const remindBefore = { remindBeforeDuration: 1, remindBeforeType: 'DAYS', remindBeforeAtTime: '09:00' };
  await ann.create('DATE_REMINDER', { type: 'TASK_DUE', entityId, data: {}, ...remindBefore });
  const data = { importantDateId: fair._id };
  await ann.create('DATE_REMINDER', { type: 'TASK_IMPORTANT_DATE', entityId, data, ...remindBefore });
  service.clock.aheadMs += Date.parse('2030-01-12') - Date.parse(service.core.environment.now());
  await service.service.tick();
  const reminderData = { ...remindBefore, date: dueAt };
  expect(await told(ann, 'REMINDER')).toMatchObject([{ reminderData }, { reminderData, notes: 'Fair' }]);
});

test('a reminder whose time has passed before the connection is back comes then', async () => {
  const hour = Math.ceil(Date.parse(service.core.environment.now()) / hourMs);
  const at = (hours: number): string => new Date((hour + hours) * hourMs).toISOString();
  const taskId = await ann.createTask({ name: 'Call', dueAt: { date: at(1), hasTime: true } });
  const create = (type: EntityKind, attributes: Json): Json =>
    ann.message('CREATE_ENTITY', { type, version: 1, attributes: { _id: randomUUID(), ...attributes } });
  const remind = async (timestamp: string): Promise<void> => {
    const _id = randomUUID();
    const before = { remindBeforeDuration: 9, remindBeforeType: 'HOURS', remindBeforeAtTime: null };
    const messages = [
      create('REMINDER', { taskId, remindAt: { date: at(-2), hasTime: true } }),
      // The usual time is over, and is changed at once.
      create('DATE_REMINDER', { _id, type: 'TASK_DUE', entityId: taskId, data: {}, ...before }),
      ann.message('UPDATE_ENTITY', { type: 'DATE_REMINDER', id: _id, patches: [set('remindBeforeDuration', 3)] }),
    ];
    expect(await ann.sync(...messages.map((message) => ({ ...message, timestamp })))).toBe(204);
  };
  await remind(service.core.environment.now());
  await pass(1);
  expect(await told(ann, 'REMINDER')).toEqual([]);
  await remind(at(-4));
  await pass(1);
  expect(await told(ann, 'REMINDER')).toHaveLength(2);
});

test.for([
  ['task', 2],
  ['board', 2],
  ['board as a template', 1],
] as const)('the copy of a %s reminds its maker of dates that are still to come', async ([copied, count]) => {
  const projectId = await ann.createBoard('Garden');
  await ann.invite('PROJECT', projectId, 'bob');
  const fair = { _id: 'fair', notes: 'Fair', startAt: day('2030-01-11'), endAt: null };
  const [startAt, dueAt] = [day('2020-01-10'), day('2030-01-10')];
  const taskId = await ann.createTask({ name: 'Dig', projectId, startAt, dueAt, importantDates: [fair] });
  const before = { remindBeforeDuration: 1, remindBeforeType: 'DAYS', remindBeforeAtTime: '09:00' };
  const remind = (client: TestClient, type: string, data = {}): Promise<string> =>
    client.create('DATE_REMINDER', { type, entityId: taskId, data, ...before });
  for (const type of ['TASK_START', 'TASK_DUE']) await remind(ann, type);
  await remind(ann, 'TASK_IMPORTANT_DATE', { importantDateId: fair._id });
  await remind(bob, 'TASK_DUE');

  const type = copied === 'board as a template' ? 'TEMPLATE' : 'NORMAL';
  const destinationProjectId = await ann.create('PROJECT', { ...projectDefaults(), name: 'Copy', type });
  if (copied === 'task') await ann.send('DUPLICATE_TASK', { taskId });
  else await ann.send('IMPORT_PROJECT_INTO_PROJECT', { sourceProjectId: projectId, destinationProjectId });
  service.clock.aheadMs += Date.parse('2030-01-12') - Date.parse(service.core.environment.now());
  await service.service.tick();
  const notices = await told(ann, 'REMINDER');
  const dates = notices.map(({ reminderData }) => String((reminderData as Json)['type']));
  expect(dates.toSorted()).toEqual(['TASK_DUE', 'TASK_IMPORTANT_DATE'].flatMap((one) => Array(count).fill(one)));
  expect(new Set(notices.map((notice) => notice['taskId'])).size).toBe(count);
  expect(await told(bob, 'REMINDER')).toMatchObject([{ taskId }]);
});

test('a reminder leaves the sight of its owner with the task, and comes back with it', async () => {
  const [shared, own] = [await ann.createBoard('Garden'), await ann.createBoard('Own')];
  await ann.invite('PROJECT', shared, 'bob');
  const taskId = await ann.createTask({ name: 'Dig', projectId: shared, dueAt: day('2030-01-10') });
  const id = await bob.create('DATE_REMINDER', { type: 'TASK_DUE', entityId: taskId, data: {} });
  const toldAfter = async (kind: 'TASK' | 'PROJECT', changed: string, patches: Patch[]): Promise<string[]> => {
    await bob.news();
    await ann.update(kind, changed, ...patches);
    return (await bob.news()).filter((news) => JSON.stringify(news.data).includes(id)).map(({ type }) => type);
  };
  expect(await toldAfter('TASK', taskId, [set('projectId', own)])).toEqual(['DELETE_ENTITY']);
  expect(await toldAfter('TASK', taskId, [set('projectId', shared)])).toEqual(['CREATE_ENTITY']);
  const limiting = new PatchBuilder().updateByObject(
    'members',
    { userId: bob.userId },
    'permissionGroup',
    'ASSIGNED_TASKS',
  );
  expect(await toldAfter('PROJECT', shared, limiting.getPatches())).toEqual(['DELETE_ENTITY']);
});

test('whoever was taken off a board is not told of its tasks and its chat any more', async () => {
  const projectId = await ann.createBoard('Garden');
  await ann.invite('PROJECT', projectId, 'bob');
  const taskId = await ann.createTask({ name: 'Dig', projectId });
  const date = new Date(Date.parse(service.core.environment.now()) + 5 * minuteMs).toISOString();
  await bob.create('REMINDER', { taskId, remindAt: { date, hasTime: true } });
  const _id = discussionIdOfBoard('PROJECT', projectId);
  const discussionId = await ann.create('DISCUSSION', { _id, type: 'PROJECT', parentId: projectId });
  await ann.create('DISCUSSION_MESSAGE', { discussionId, text: 'Hi' });
  const removal = new PatchBuilder().removeByObject('members', { userId: bob.userId }).getPatches();
  await ann.update('PROJECT', projectId, ...removal);
  await pass(20);
  expect([await told(bob, 'REMINDER'), await told(bob, 'UNREAD_DISCUSSION')]).toEqual([[], []]);
});

test('nobody is reminded of a task that went to the archive with its category', async () => {
  const projectId = await ann.createBoard('Garden');
  const groupId = await ann.create('GROUP', { ...groupDefaults(), name: 'Beds', projectId });
  const date = new Date(Date.parse(service.core.environment.now()) + 5 * minuteMs).toISOString();
  for (const place of [groupId, null]) {
    const taskId = await ann.createTask({ name: place ? 'Dig' : 'Call', projectId, groupId: place });
    await ann.create('REMINDER', { taskId, remindAt: { date, hasTime: true } });
  }
  await ann.update('GROUP', groupId, set('archived', true));
  await pass(6);
  expect((await told(ann, 'REMINDER')).map(({ taskEntityXml }) => taskEntityXml)).toEqual([
    expect.stringContaining('Call'),
  ]);
});

test('a board in the archive reminds nobody, and after its return only of what is still to come', async () => {
  const projectId = await ann.createBoard('Garden');
  for (const minutes of [5, 15]) {
    const taskId = await ann.createTask({ name: `In ${minutes}`, projectId });
    const date = new Date(Date.parse(service.core.environment.now()) + minutes * minuteMs).toISOString();
    await ann.create('REMINDER', { taskId, remindAt: { date, hasTime: true } });
  }
  await ann.update('PROJECT', projectId, set('archived', true));
  await pass(10);
  await ann.update('PROJECT', projectId, set('archived', false));
  await pass(1);
  expect(await told(ann, 'REMINDER')).toEqual([]);
  await pass(10);
  expect(await told(ann, 'REMINDER')).toMatchObject([{ taskEntityXml: expect.stringContaining('In 15') as string }]);
});
