/*
 * Checks what the service refuses to tell or change when a person's role, or the lack of one,
 * doesn't allow it. One service with the clients ann and eve is shared by all tests, so records
 * pile up, and a test that needs a certain role makes a fresh board through `share`. A refused
 * `create` throws, whereas a refused `update` or `send` comes back with a status, and both forms
 * are checked. Many tests also send the same change from somebody who may make it, to show that
 * the person and not the form of the request was the reason.
 */
import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { discussionIdOfBoard, discussionIdOfUsers } from '../shared/ids';
import type { EntityKind } from '../shared/protocol/kinds';
import type { Patch } from '../shared/protocol/patch';
import { PatchBuilder } from '../shared/protocol/patch_builder';
import { piecesOf } from './exports/conversion';
import { boardSource, taskRows } from './exports/task_csv';
import { add, type Json, list, set, startTestService, type TestClient, type TestService } from './test_service';

/** Ann has a board of her own; Eve knows its ids from the time when she was a member, and Ann as a contact. */
let service: TestService;
let ann: TestClient;
let eve: TestClient;
let projectId: string;
let taskId: string;
let chatId: string;
let messageId: string;
/**
 * Midnight in UTC without a time of day, in the form in which tasks keep their dates.
 */
const day = (date: string): Json => ({ date: `${date}T00:00:00.000Z`, hasTime: false });

beforeAll(async () => {
  service = await startTestService();
  ann = await service.signUp('ann');
  eve = await service.signUp('eve');
  await ann.send('ADD_CONTACTS', { emails: ['eve@example.org'] });
  projectId = await ann.createBoard('Secret board');
  taskId = await ann.createTask({
    name: 'Secret task',
    projectId,
    startAt: day('2222-01-04'),
    dueAt: day('2222-01-05'),
  });
  // The id of a board's chat is worked out from that of the board, so eve can name the chat
  // without ever having been told of it.
  chatId = discussionIdOfBoard('PROJECT', projectId);
  await ann.create('DISCUSSION', { _id: chatId, type: 'PROJECT', parentId: projectId });
  messageId = await ann.create('DISCUSSION_MESSAGE', { discussionId: chatId, text: 'Secret', type: 'USER' });
});
afterAll(() => service.close());

/** A board of Ann's on which Eve has this role. */
async function share(permissionGroup: string): Promise<string> {
  const shared = await ann.createBoard('Shared');
  const members = [{ _id: randomUUID(), userId: eve.userId, email: '', fullname: '', permissionGroup }];
  // Checked within the helper, as a failed invitation would otherwise show up later as a refusal
  // and let a test pass for the wrong reason.
  expect(await ann.send('ADD_PROJECT_MEMBERS', { projectId: shared, members })).toMatchObject({ status: 200 });
  return shared;
}

/** Everything of Ann's that Eve tries to reach. */
async function secrets(): Promise<unknown> {
  // Read as ann, by way of the chat, its messages and the board. The result is compared before and
  // after an attempt, so a trace left in any of these makes the test fail, even if the attempt
  // itself was answered kindly.
  const chat = (await ann.entity('discussions', chatId)).body;
  const { discussionMessages } = (await ann.get(`/api/v2/discussions/${chatId}/discussion-messages`)).body;
  const { tasks, discussions } = (await ann.entity('projects', projectId)).body;
  return [tasks, discussions, chat['discussion'], discussionMessages];
}

const own = async (): Promise<{ boardId: string; ownTaskId: string }> => {
  const boardId = await eve.createBoard('Eve');
  // Makes dates on eve's board follow dependencies, without which the test on dependencies of
  // another board would prove nothing.
  await eve.update('PROJECT', boardId, set('autoUpdateDependantTaskDates', true));
  return { boardId, ownTaskId: await eve.createTask({ name: 'Mine', projectId: boardId }) };
};

/**
 * Each key completes the title of the test below. What an attempt returns is what eve has learned
 * by it; those that return nothing are judged by ann's view alone.
 */
const attempts: Record<string, () => Promise<unknown>> = {
  'reads dates through a reminder': async () => {
    const { ownTaskId } = await own();
    const reminder = { entityId: ownTaskId, type: 'TASK_DUE', remindBeforeType: 'DAYS', remindBeforeDuration: 1 };
    const id = await eve.create('DATE_REMINDER', reminder);
    // The reminder is made for a task of her own and turned to ann's afterwards, so it is the
    // update that has to withhold the date, not the creation.
    await eve.update('DATE_REMINDER', id, set('entityId', taskId));
    return (await eve.entity('date-reminders', id)).body['dateReminder'];
  },
  'calls people into a meeting on their board': async () => {
    const group = await eve.create('DISCUSSION', { type: 'MULTI_USER', members: [{ userId: eve.userId }] });
    const meeting = { entityType: 'DISCUSSION', entityId: group, status: 'NOT_STARTED', joinedUsers: [] };
    const id = await eve.create('VIDEO_MEETING', meeting);
    // Again a valid record is made first and then turned to the foreign chat, with the start of
    // the meeting in the same update.
    await eve.update('VIDEO_MEETING', id, set('entityId', chatId), set('status', 'IN_PROGRESS'));
  },
  'leaves marks of having seen a chat': async () => {
    const seen = { lastSeenDiscussionMessageCreatedAt: '2027-01-01T00:00:00.000Z' };
    // The mark is written into eve's own user record, which she may change, but it names a chat
    // that she isn't in.
    await eve.update('USER', eve.userId, set(`discussions/${chatId}`, seen));
  },
  'answers a message from another chat': async () => {
    const group = await eve.create('DISCUSSION', { type: 'MULTI_USER', members: [{ userId: eve.userId }] });
    const reply = { discussionId: group, text: 'Hi', type: 'USER', replyDiscussionMessageId: messageId };
    await eve.create('DISCUSSION_MESSAGE', reply);
  },
  'moves a message of their own into the chat': async () => {
    const group = await eve.create('DISCUSSION', { type: 'MULTI_USER', members: [{ userId: eve.userId }] });
    const id = await eve.create('DISCUSSION_MESSAGE', { discussionId: group, text: 'Hi', type: 'USER' });
    await eve.update('DISCUSSION_MESSAGE', id, set('discussionId', chatId));
  },
  'makes a chat of their own one of the board': async () => {
    const group = await eve.create('DISCUSSION', { type: 'MULTI_USER', members: [{ userId: eve.userId }] });
    await eve.update('DISCUSSION', group, set('parentId', projectId));
  },
};

test.for(Object.entries(attempts))('nobody who is no member %s', async ([, attempt]) => {
  const before = await secrets();
  // JSON.stringify gives undefined for undefined, which `toContain` can't search; hence the empty
  // text for attempts that return nothing.
  const learned = JSON.stringify((await attempt()) ?? '');
  expect(await secrets()).toEqual(before);
  // Far from any day on which this runs: what Eve has made herself tells when she made it.
  expect(learned).not.toContain('2222-01-0');
});

test('who may only read a board moves no dates on it by dependencies of another board', async () => {
  const shared = await share('READ_ONLY');
  await ann.update('PROJECT', shared, set('autoUpdateDependantTaskDates', true));
  const dates = { projectId: shared, startAt: day('2027-01-04') };
  const [first, second] = [
    await ann.createTask({ name: 'a', ...dates }),
    await ann.createTask({ name: 'b', ...dates }),
  ];
  const { boardId, ownTaskId } = await own();
  // The dependency claims eve's own board, where she may do anything, but ties two tasks of the
  // board she may only read.
  const foreign = { projectId: boardId, predecessorTaskId: first, successorTaskId: second };
  await expect(eve.create('DEPENDENCY', foreign)).rejects.toThrow('INVALID_REQUEST');
  const other = await eve.createTask({ name: 'Next', projectId: boardId });
  const id = await eve.create('DEPENDENCY', { ...foreign, predecessorTaskId: ownTaskId, successorTaskId: other });
  // Both ends change in one update, so there is no state in between with one end on each board.
  const ends = (from: string, to: string): Promise<Json> =>
    eve.update('DEPENDENCY', id, set('predecessorTaskId', from), set('successorTaskId', to));
  expect(await ends(first, second)).toMatchObject({ status: 422 });
  // Swapping the ends within her own board is accepted, so the 422 before came from whose tasks
  // they were and not from changing ends as such.
  expect(await ends(other, ownTaskId)).toMatchObject({ status: 200 });
});

test('who may only read a board reacts to nothing there, but takes back an earlier reaction', async () => {
  // She starts with a role that may react, and is made a reader further down; otherwise there
  // would be no earlier reaction to take back.
  const shared = await share('DEFAULT');
  await ann.createTask({ name: 'Dig', projectId: shared });
  // Making the task has left an entry in the history of the board, which serves as the first
  // target.
  const feed = list((await eve.get(`/api/v2/task-feed-items?projectId=${shared}`)).body['taskFeedItems']);
  const discussionId = discussionIdOfBoard('PROJECT', shared);
  await ann.create('DISCUSSION', { _id: discussionId, type: 'PROJECT', parentId: shared });
  const message = await ann.create('DISCUSSION_MESSAGE', { discussionId, text: 'Hi', type: 'USER' });
  const targets = [
    ['TASK_FEED_ITEM', String(feed[0]?.['_id'])],
    ['DISCUSSION_MESSAGE', message],
  ] as const;
  const reaction = { addedBy: eve.userId, emoji: '👍' };
  // Sends one patch to both targets, a history entry and a chat message, as the same rule is to
  // hold for both.
  const statuses = async (patch: Patch): Promise<unknown[]> => {
    const results: unknown[] = [];
    for (const [type, id] of targets) {
      results.push((await eve.update(type, id, patch))['status']);
    }
    return results;
  };
  expect(await statuses(add('reactions', reaction, reaction))).toEqual([200, 200]);
  const isEve = { userId: eve.userId };
  const role = new PatchBuilder().updateByObject('members', isEve, 'permissionGroup', 'READ_ONLY');
  await ann.update('PROJECT', shared, ...role.getPatches());
  const other = { ...reaction, emoji: '🎉' };
  const [taken] = new PatchBuilder().removeByObject('reactions', reaction).getPatches() as [Patch];
  // With the role lowered, a new reaction is refused while the removal of her own is still
  // accepted. The two expectations together keep the check from being a plain "readers write
  // nothing".
  expect(await statuses(add('reactions', other, other))).toEqual([403, 403]);
  expect(await statuses(taken)).toEqual([200, 200]);
});

test('what others have said stays, also when the whole list is written anew', async () => {
  const shared = await share('DEFAULT');
  const comments = [{ _id: 'c', addedBy: ann.userId, text: 'Mine', attachments: [] }];
  const id = await ann.createTask({ name: 'Dig', projectId: shared, comments });
  const reason = { code: 'PERMISSION_DENIED', reasonCode: 'NOT_ADDED_BY' };
  // An empty list amounts to deleting ann's comment, though the patch names no comment at all.
  expect(await eve.update('TASK', id, set('comments', []))).toMatchObject({ status: 403, error: reason });
  // The entry keeps its id but claims eve as its author. The refusal shows that authorship is
  // judged by the stored comment and not by what is sent.
  const taken = [{ ...comments[0], addedBy: eve.userId, text: 'Hers' }];
  expect(await eve.update('TASK', id, set('comments', taken))).toMatchObject({ status: 403, error: reason });
  expect(await ann.update('TASK', id, set('comments', []))).toMatchObject({ status: 200 });
});

test('a visitor writes nothing into the list of members', async () => {
  const open = await ann.createBoard('Open');
  await ann.update('PROJECT', open, set('visibility', 'PUBLIC'));
  const { members } = (await eve.entity('projects', open)).body['project'] as Json;
  // Everybody stays on the list, and just `addedBy` is changed to eve, so not even a claim to have
  // added the members helps. The same list is accepted from ann.
  const written = list(members).map((member) => ({ ...member, addedBy: eve.userId }));
  expect(await eve.update('PROJECT', open, set('members', written))).toMatchObject({ status: 403 });
  expect(await ann.update('PROJECT', open, set('members', written))).toMatchObject({ status: 200 });
});

test('the names of categories are told on their own board only', async () => {
  const groupId = randomUUID();
  const { boardId, ownTaskId } = await own();
  // The parent is named before any group has this id, so there is nothing yet to check it against.
  // Ann's group takes the id afterwards, and from then on eve's points into a foreign board.
  const below = await eve.create('GROUP', { name: 'Below', projectId: boardId, parentId: groupId });
  await ann.create('GROUP', { _id: groupId, name: 'Secret category', projectId, parentId: null });
  await eve.createTask({ name: 'Next', projectId: boardId, groupId: below });
  // The second way: a task of eve's is put straight into ann's group.
  await eve.update('TASK', ownTaskId, set('groupId', groupId));
  const history = (await eve.get(`/api/v2/task-feed-items?projectId=${boardId}`)).body;
  const options = { includeSubtasks: false, includeArchivedTasks: false, removeNotesNewlines: false };
  // The rows of the export are built directly on the core as eve, without starting an export job.
  // History, rows and the group itself are three separate ways by which the name could come out.
  const rows = taskRows(boardSource(service.core.work(eve), { projectId: boardId, ...options }));
  const category = (await eve.entity('groups', below)).body;
  expect(JSON.stringify([history, rows, category])).not.toContain('Secret');
});

test('what stands for a board of others on a whiteboard does not tell its name', async () => {
  const wall = await eve.create('PROJECT_BOARD', { name: 'Wall', visibility: 'PRIVATE' });
  const element = { projectBoardId: wall, type: 'note', referencedEntityId: projectId };
  const id = await eve.create('PROJECT_BOARD_ITEM', element);
  // Left out of the pieces altogether, as eve can't see the board it refers to.
  expect(piecesOf(service.core.work(eve), wall, [id])).toEqual([]);
});

test('a board is not made the task board of a map that belongs to others', async () => {
  const paperId = await ann.create('PAPER', { name: 'Map', visibility: 'PRIVATE' });
  const { boardId } = await own();
  expect(await eve.update('PROJECT', boardId, set('parentBoardId', paperId))).toMatchObject({ status: 403 });
  // Asks from ann's side as well: the task board that her map is given must not be the one that
  // eve tried to tie to it.
  const { project } = (await ann.post(`/api/v2/papers/${paperId}/linked-project`, {})).body;
  expect((project as Json)['_id']).not.toBe(boardId);
});

test('with sight of assigned tasks only, nobody copies the others', async () => {
  const shared = await share('ASSIGNED_TASKS');
  const assigned = [{ userId: eve.userId, byUserId: ann.userId, addedAt: new Date().toISOString() }];
  await ann.createTask({ name: 'Hers', projectId: shared, assigned });
  await ann.createTask({ name: 'Not hers', projectId: shared });
  // Bears the same name as the task that eve may not see, so one search for the name covers both.
  await ann.create('GROUP', { name: 'Not hers', projectId: shared, parentId: null });
  const { boardId } = await own();
  const data = { sourceProjectId: shared, destinationProjectId: boardId, includeCompletedTasks: true };
  // The import succeeds; the limit shows in what is copied, not in a refusal. 'Mine' among the
  // names below is the task that `own` has put on the board.
  expect(await eve.send('IMPORT_PROJECT_INTO_PROJECT', data)).toMatchObject({ status: 200 });
  const { tasks } = (await eve.entity('projects', boardId)).body;
  expect(new Set(list(tasks).map(({ name }) => name))).toEqual(new Set(['Hers', 'Mine']));
  const history = (await eve.get(`/api/v2/task-feed-items?projectId=${shared}`)).body;
  expect(JSON.stringify(history)).not.toContain('Not hers');
});

test('the history of a board says that a task has left, and nothing of what became of it', async () => {
  const shared = await ann.createBoard('Shared');
  await ann.send('ADD_PROJECT_MEMBERS', {
    projectId: shared,
    members: [{ _id: randomUUID(), userId: eve.userId }] as never,
  });
  const id = await ann.createTask({ name: 'Moving', projectId: shared });
  // The target is the board 'Secret board', which eve isn't on, and the task is renamed once it is
  // there. A search for 'Secret' thus covers the name of the new board as well as the new name of
  // the task.
  await ann.update('TASK', id, set('projectId', projectId));
  await ann.update('TASK', id, set('name', 'Secret name'));
  const { body } = await eve.get(`/api/v2/task-feed-items?projectId=${shared}`);
  expect(JSON.stringify(body)).not.toContain('Secret');
  // Who sees both boards reads of the one move once in the history of the task.
  const { taskFeedItems } = (await ann.get(`/api/v2/task-feed-items?taskId=${id}`)).body;
  expect(list(taskFeedItems).filter(({ text }) => String(text).startsWith('Moved'))).toHaveLength(1);
});

test('the address of a file opens nothing, whatever it is attached to', async () => {
  // The size matches the file sent below: 'secret' has 6 bytes.
  const request = { filename: 'a.txt', filesize: 6, contentType: 'text/plain' };
  const { url, form } = (await ann.post('/api/v2/upload-locations', request)).body as {
    url: string;
    form: { url: string };
  };
  const body = new FormData();
  body.append('file', new Blob(['secret']));
  await fetch(form.url, { method: 'POST', body });
  const attachment = { _id: 'a', url, thumbnailUrl: url };
  await ann.update('TASK', taskId, add('attachments', attachment));
  const id = await eve.createTask({ name: 'Mine' });
  // Eve attaches the very same address to a task of her own, to which she has full access. What
  // follows tries the ways from there to the file: its link, the thumbnails, and a copy made
  // through the cover image.
  await eve.update('TASK', id, add('attachments', attachment));
  expect((await eve.get(`/api/v2/tasks/${id}/attachments/a/url`)).status).toBe(404);
  // The task is listed, as it is hers, but without an address.
  expect((await eve.get(`/api/v2/tasks/thumbnail-urls?taskIds[]=${id}`)).body).toEqual({ [id]: {} });
  await eve.update('TASK', id, set('coverImage', { largeUrl: url, attachmentId: 'a' }));
  const copy = { attachmentId: 'b', entityId: id, entityType: 'TASK', isCoverImage: true };
  expect((await eve.post('/api/v2/attachments/duplicate', copy)).status).toBe(404);
});

test('the ids of chats that are still to come are kept for them', async () => {
  const bob = await service.signUp('bob');
  await ann.send('ADD_CONTACTS', { emails: ['bob@example.org'] });
  // The chat of two people has an id worked out from theirs, so a third person can know it before
  // the chat exists.
  const id = discussionIdOfUsers([ann.userId, bob.userId]);
  const members = [{ userId: eve.userId }];
  await expect(eve.create('DISCUSSION', { _id: id, type: 'MULTI_USER', members })).rejects.toThrow('INVALID_REQUEST');
  // The id is kept from other kinds of records too, not just from chats of another type.
  await expect(eve.create('TASK', { _id: id, name: 'x' })).rejects.toThrow('403');
  const pair = [{ userId: ann.userId }, { userId: bob.userId }];
  // Succeeds only if neither attempt has taken the id, so this also checks that the refusals left
  // nothing behind.
  await ann.create('DISCUSSION', { _id: id, type: 'ONE_TO_ONE', members: pair });
  expect((await bob.entity('discussions', id)).status).toBe(200);
  // Whether they have it by now can't be told from the refusal.
  await expect(eve.create('DISCUSSION', { _id: id, type: 'ONE_TO_ONE', members })).rejects.toThrow('INVALID_REQUEST');
  // Deleted or left, the chat opens again: there is no other id for these two.
  await bob.update('DISCUSSION', id, set('deleted', true));
  // Bob opens it again after deleting it, and ann must be able to read it too, not just the one
  // who reopened it.
  await bob.create('DISCUSSION', { _id: id, type: 'ONE_TO_ONE', members: pair });
  expect((await ann.entity('discussions', id)).status).toBe(200);
});

test('whoever knows somebody by nothing but their id learns no name, and sends them nothing', async () => {
  const stranger = await service.signUp('nobody-known');
  const { boardId } = await own();
  const id = await eve.createTask({ name: 'Any text', projectId: boardId });
  // Empties the stranger's news, so that the empty list at the end speaks of this update alone.
  await stranger.news();
  const given = add('assigned', { userId: stranger.userId, byUserId: eve.userId });
  const congrats = add('congrats', { userId: eve.userId, addedAt: '2026-01-01T00:00:00.000Z' });
  // The update is accepted with all its parts: being assigned, the completion and the
  // congratulations. It is in the history and the news that the name and the messages must be
  // missing.
  expect(await eve.update('TASK', id, given, set('status', 'COMPLETED'), congrats)).toMatchObject({ status: 200 });
  expect(JSON.stringify((await eve.get(`/api/v2/task-feed-items?taskId=${id}`)).body)).not.toContain('nobody-known');
  expect(await stranger.news()).toEqual([]);
});

test('what others hung on a branch stays when somebody deletes it, or takes it away, who may do so with their own only', async () => {
  const paperId = await ann.createMap('Open');
  // Lets visitors add branches, so eve can hang hers on ann's map without being a member of it.
  await ann.update('PAPER', paperId, set('visibility', 'PUBLIC'), set('publicPermissions/addBranch', true));
  const top = await ann.createBranch({ paperId });
  const other = await eve.createMap('Own');
  const elsewhere = [set('paperId', other), set('parentId', null)];
  // Three ways for the branch to leave: deleted, moved to eve's own map, or brought back there
  // after ann has deleted it. They consist of one, two and three patches, and the length of the
  // list tells them apart below.
  for (const leaving of [[set('deleted', true)], elsewhere, [...elsewhere, set('deleted', false)]]) {
    const branch = await eve.createBranch({ paperId, parentId: top });
    const [hers, anns] = [
      await eve.createBranch({ paperId, parentId: branch }),
      await ann.createBranch({ paperId, parentId: branch }),
    ];
    // A relationship that ends at eve's branch; once the branch is deleted it has nothing to point
    // at.
    const tie = await ann.createBranch({ paperId, type: 'relationship', sourceId: top, targetId: branch });
    // What others have deleted with it doesn't follow her when she brings hers back on a map of her own.
    const comesBack = leaving.length > 2;
    if (comesBack) await ann.update('PAPER_ITEM', branch, set('deleted', true));
    expect(await eve.update('PAPER_ITEM', branch, ...leaving)).toMatchObject({ status: 200 });
    const { paperItems } = (await ann.entity('papers', paperId)).body;
    // What is left on ann's map, by id. An item that is gone gives undefined here and a root gives
    // null, so the comparison at the end tells a lost branch from one without a parent.
    const left = new Map(list(paperItems).map(({ _id, parentId }) => [_id, parentId]));
    // The line is examined in the first case only; in the other two this is false whatever has
    // become of it.
    const isTied = leaving.length === 1 && left.has(tie);
    const parentId = comesBack ? null : top;
    expect([left.has(branch), left.has(hers), left.get(anns), isTied]).toEqual([false, false, parentId, false]);
  }
});

test('a deleted board leaves the tasks that a map of its members shows, and none that a stranger names on their own', async () => {
  const boardId = await ann.createBoard('Leaving');
  const [shown, named] = [
    await ann.createTask({ name: 'Shown', projectId: boardId }),
    await ann.createTask({ name: 'Named', projectId: boardId }),
  ];
  // A link from a branch of a map to a task; it is what may keep a task when its board goes.
  const linked = (entityId: string): Json => ({ linkedEntities: [{ entityId, entityType: 'TASK' }] });
  await ann.createBranch({ paperId: await ann.createMap('Mine'), ...linked(shown) });
  // Eve knows the task by its id alone. If her link counted like ann's, naming a task would be
  // enough to keep it from being deleted.
  await eve.createBranch({ paperId: await eve.createMap('Theirs'), ...linked(named) });
  await ann.update('PROJECT', boardId, set('deleted', true));
  expect([(await ann.entity('tasks', shown)).status, (await ann.entity('tasks', named)).status]).toEqual([200, 403]);
});

test('the id of a client, which everybody reads in its changes, is of no use to others', async () => {
  const client = await eve.another();
  // Registers a second client of eve's under ann's id. It must get a channel of its own, and ann's
  // next sync must still go through.
  client.clientId = ann.clientId;
  await client.register();
  expect(client.channelId).not.toBe(ann.channelId);
  expect(await ann.sync()).toBe(204);
});

test('whoever makes somebody a contact is not invited into their team', async () => {
  await eve.send('ADD_CONTACTS', { emails: ['ann@example.org'] });
  // The id of a person is offered as the token of an invitation, once that person has become a
  // contact.
  expect((await eve.post('/auth/signup/join-team', { token: ann.userId })).status).toBe(422);
});

test('two people go on in a new chat when a third one joins them', async () => {
  const id = discussionIdOfUsers([ann.userId, eve.userId]);
  await ann.create('DISCUSSION', {
    _id: id,
    type: 'ONE_TO_ONE',
    members: [{ userId: ann.userId }, { userId: eve.userId }],
  });
  await ann.create('DISCUSSION_MESSAGE', { discussionId: id, text: 'Between us', type: 'USER' });
  // Cleo is invited by address before she has an account, so the new chat has to wait for her
  // until she signs up.
  const members = [{ email: 'cleo@example.org', fullname: 'Cleo' }];
  expect(await ann.send('ADD_DISCUSSION_MEMBERS', { discussionId: id, members })).toMatchObject({ status: 200 });
  const cleo = await service.signUp('cleo');
  const { discussions } = await cleo.init();
  // `toMatchObject` wants arrays of equal length, so apart from the type filtered out she finds
  // exactly one chat, and the talk of the two isn't among them.
  expect(list(discussions).filter(({ type }) => type !== 'PULSE')).toMatchObject([
    { type: 'MULTI_USER', members: [{ userId: ann.userId }, { userId: eve.userId }, { userId: cleo.userId }] },
  ]);
  // No different from two people without a chat.
  expect(await cleo.entity('discussions', id)).toEqual(
    await cleo.entity('discussions', discussionIdOfUsers([ann.userId, 'nobody'])),
  );
});

test('visitors of a public board read what stands on it, not what its members tell each other', async () => {
  const shared = await ann.createBoard('Open');
  await ann.update('PROJECT', shared, set('visibility', 'PUBLIC'));
  const id = discussionIdOfBoard('PROJECT', shared);
  await ann.create('DISCUSSION', { _id: id, type: 'PROJECT', parentId: shared });
  await ann.create('DISCUSSION_MESSAGE', { discussionId: id, text: 'Among us', type: 'USER' });
  // Eve keeps the public board in her own list, as a regular visitor would, so it also comes with
  // what she loads at the start.
  await eve.update('USER', eve.userId, add('publicProjects', { projectId: shared }));
  // Gives the history something to tell, without which the empty list below would prove nothing.
  await ann.createTask({ name: 'Dig', projectId: shared });
  const board = await eve.entity('projects', shared);
  // The board itself opens with 200, but its chats are left out. History, chat and initial data
  // are then asked for separately, as each is answered by a request of its own.
  expect([board.status, board.body['discussions']]).toEqual([200, []]);
  expect((await eve.get(`/api/v2/task-feed-items?projectId=${shared}`)).body['taskFeedItems']).toEqual([]);
  expect((await eve.entity('discussions', id)).status).toBe(403);
  expect(JSON.stringify(await eve.init({ projectIds: [shared] }))).not.toContain('Among us');
});

test('what somebody has said in a chat is theirs, and a talk of two takes in nobody else', async () => {
  // These are the same two people as in the test of the third one joining, hence the same id. On
  // the shared service the chat can be there already, and creating it has to work all the same.
  const pair = discussionIdOfUsers([ann.userId, eve.userId]);
  const members = [{ userId: ann.userId }, { userId: eve.userId }];
  await ann.create('DISCUSSION', { _id: pair, type: 'ONE_TO_ONE', members });
  const id = await ann.create('DISCUSSION_MESSAGE', { discussionId: pair, text: 'Mine', type: 'USER' });
  expect(await eve.update('DISCUSSION_MESSAGE', id, set('text', 'Hers'))).toMatchObject({ status: 403 });
  const reaction = { addedBy: ann.userId, addedAt: '2026-01-01T00:00:00.000Z', emoji: '👍' };
  // The reaction bears ann's name, though it is eve who sends it.
  expect(await eve.update('DISCUSSION_MESSAGE', id, add('reactions', reaction))).toMatchObject({ status: 403 });
  expect(await ann.update('DISCUSSION_MESSAGE', id, set('text', 'Still mine'))).toMatchObject({ status: 200 });

  await service.signUp('cid');
  await eve.send('ADD_CONTACTS', { emails: ['cid@example.org'] });
  const { users } = await eve.init();
  // Eve learns the id from her own contacts, so the person is known to her and the refusal below
  // must come from the chat.
  const userId = String(list(users).find(({ email }) => email === 'cid@example.org')?.['_id']);
  const member = add('members', { userId, addedBy: eve.userId }, { userId });
  // The same patch is refused for the talk of two and accepted for a group.
  expect(await eve.update('DISCUSSION', pair, member)).toMatchObject({ status: 403 });
  const group = await eve.create('DISCUSSION', { type: 'MULTI_USER', members: [{ userId: eve.userId }] });
  expect(await eve.update('DISCUSSION', group, member)).toMatchObject({ status: 200 });
});

test('nobody takes a chat, its files or a team from who has made them', async () => {
  const members = [{ userId: ann.userId }, { userId: eve.userId }];
  const chat = await ann.create('DISCUSSION', { type: 'MULTI_USER', members });
  const file = { _id: 'file', addedBy: ann.userId };
  await ann.update('DISCUSSION', chat, add('attachments', file));
  const team = await ann.create('USER_GROUP', { name: 'Team', members });
  // The entry removed is that of ann, who has made both the chat and the team. The fallback just
  // satisfies the type of an indexed access.
  const [deletion, removal] = [set('deleted', true), new PatchBuilder().removeByObject('members', members[0] ?? {})];
  // The same aim is tried in several forms, such as removing one file and writing an empty list,
  // because a rule that looks at one form of patch could miss the other. The third adds a file in
  // ann's name.
  const attempted: [EntityKind, string, Patch[]][] = [
    ['DISCUSSION', chat, new PatchBuilder().removeByObject('attachments', { _id: 'file' }).getPatches()],
    ['DISCUSSION', chat, [set('attachments', [])]],
    ['DISCUSSION', chat, [add('attachments', { ...file, _id: 'other' })]],
    ['DISCUSSION', chat, removal.getPatches()],
    ['DISCUSSION', chat, [deletion]],
    ['USER_GROUP', team, removal.getPatches()],
    ['USER_GROUP', team, [deletion]],
  ];
  for (const [kind, id, patches] of attempted) {
    // The patches stand on both sides so that a failure shows which attempt went through.
    expect([patches, (await eve.update(kind, id, ...patches))['status']]).toEqual([patches, 403]);
  }
  for (const [kind, id] of [['DISCUSSION', chat] as const, ['USER_GROUP', team] as const]) {
    expect(await ann.update(kind, id, deletion)).toMatchObject({ status: 200 });
    // Ann's own deletion is final for eve: she may no more undo it than make it.
    expect(await eve.update(kind, id, set('deleted', false))).toMatchObject({ status: 403 });
  }
});

test('an archived public board is closed to strangers, and open to its members', async () => {
  const open = await share('READ_ONLY');
  await ann.update('PROJECT', open, set('visibility', 'PUBLIC'));
  const stranger = await service.signUp('stranger');
  // Must succeed first, so that the refusal after archiving can be put down to the archiving. Eve,
  // who is a member with the lowest of rights to write, goes on reading.
  expect(await stranger.entity('projects', open)).toMatchObject({ status: 200 });
  await ann.update('PROJECT', open, set('archived', true));
  expect((await stranger.entity('projects', open)).status).not.toBe(200);
  expect(await eve.entity('projects', open)).toMatchObject({ status: 200 });
});

test('who loses sight of a task that moves is told to drop it, and who keeps it is told of the move', async () => {
  const [shared, other] = [await share('DEFAULT'), await share('DEFAULT')];
  const id = await ann.createTask({ name: 'Dig', projectId: shared });
  // The types of the news about this one task, in order. Some messages carry no `id`, hence the
  // test for it. Reading takes the news away, so each call reports what has come since the one
  // before.
  const told = async (): Promise<string[]> =>
    (await eve.news()).flatMap(({ type, data }) => ('id' in data && data.id === id ? type : []));
  await eve.news();
  await ann.update('TASK', id, set('projectId', other));
  expect(await told()).toEqual(['UPDATE_ENTITY']);
  // The task now goes to the board eve isn't on. An ordinary update would tell her where it went
  // and leave it on her screen, so she gets a deletion instead.
  await ann.update('TASK', id, set('projectId', projectId));
  expect(await told()).toEqual(['DELETE_ENTITY']);
});

test.for(['ADMIN', 'DEFAULT', 'READ_ONLY', 'ASSIGNED_TASKS'])(
  'whoever was put on a board as %s gets off it alone, also when it is archived',
  async (role) => {
    // Each round needs a new board, since eve is off the old one by the end of it.
    for (const isArchived of [false, true]) {
      const id = await share(role);
      if (isArchived) await ann.update('PROJECT', id, set('archived', true));
      const leave = (userId: string): Promise<Json> =>
        eve.update('PROJECT', id, ...new PatchBuilder().removeByObject('members', { userId }).getPatches());
      // Tried while she is still a member. Even as ADMIN she can't remove ann, whose board it is,
      // with a patch that differs from the accepted one in the user id alone.
      expect(await leave(ann.userId)).toMatchObject({ status: 403 });
      expect(await leave(eve.userId)).toMatchObject({ status: 200 });
      expect((await eve.entity('projects', id)).status).not.toBe(200);
    }
  },
);

test('a task that a stranger has given to somebody is theirs to delete', async () => {
  const assigned = [{ userId: eve.userId, byUserId: ann.userId }];
  // The task lies on no board, so being assigned is the one tie that eve has to it.
  const id = await ann.createTask({ name: 'Unwanted', assigned });
  expect(await eve.update('TASK', id, set('deleted', true))).toMatchObject({ status: 200 });
});

test('one message reaches at most 100 addresses', async () => {
  const boardId = await eve.createBoard('Eve');
  // One more than is allowed. Dropping the first leaves 100, which passes, so the limit itself is
  // still within bounds.
  const emails = Array.from({ length: 101 }, (_, index) => `stranger-${index}@example.org`);
  const members = emails.map((email) => ({ _id: randomUUID(), email }));
  expect(await eve.send('ADD_CONTACTS', { emails })).toMatchObject({ status: 422 });
  expect(await eve.send('ADD_PROJECT_MEMBERS', { projectId: boardId, members })).toMatchObject({ status: 422 });
  const fewer = members.slice(1);
  expect(await eve.send('ADD_PROJECT_MEMBERS', { projectId: boardId, members: fewer })).toMatchObject({ status: 200 });
});

test('a new layout of one map moves nothing on another', async () => {
  const [hers, own] = [await ann.createMap('Hers'), await eve.createMap('Own')];
  const branch = await ann.createBranch({ paperId: hers, relative: { x: 0, y: 0 } });
  const paperItems = [{ paperItemId: branch, relative: { x: 9, y: 9 } }];
  // The request is accepted as a whole, since the map is eve's. The branch that isn't on that map
  // is passed over, which shows in its position staying at 0, 0.
  expect(await eve.send('SYNC_POSITIONS', { paperId: own, paperItems })).toMatchObject({ status: 200 });
  expect((await ann.entity('paper-items', branch)).body['paperItem']).toMatchObject({ relative: { x: 0, y: 0 } });
});

test.for(['ZUVO_TEMPLATE', 'INBOX'])('nobody makes a %s of their own', async (type) => {
  // `create` throws with the status in its message, so the number is looked for in the text.
  await expect(eve.create('PROJECT', { name: 'For everybody', type })).rejects.toThrow('403');
});

test('nobody comes to people, talks and files of others by records that are their own', async () => {
  const { userId } = await service.signUp('unknown');
  const { boardId } = await own();
  const shared = await share('DEFAULT');
  // Two chats that eve may read and write in; being a member doesn't make their type or their
  // existence hers to change.
  const [pair, ofBoard] = [discussionIdOfUsers([ann.userId, eve.userId]), discussionIdOfBoard('PROJECT', shared)];
  const members = [{ userId: ann.userId }, { userId: eve.userId }];
  await ann.create('DISCUSSION', { _id: pair, type: 'ONE_TO_ONE', members });
  await ann.create('DISCUSSION', { _id: ofBoard, type: 'PROJECT', parentId: shared });
  const [history] = list((await eve.get(`/api/v2/task-feed-items?projectId=${shared}`)).body['taskFeedItems']);
  const { exportJobId } = (await eve.post('/api/v2/export/csv', { projectId: boardId })).body;
  const asContact = { userId: ann.userId };
  // Records that eve owns or can reach, each with a patch to a part that she may not write. The
  // ids are typed as unknown because some are read from answers, and become strings when sent.
  const attempted: [EntityKind, unknown, Patch[]][] = [
    ['USER', eve.userId, [add('contacts', { userId, status: 'CURRENT' })]],
    ['USER', eve.userId, new PatchBuilder().updateByObject('contacts', asContact, 'userId', userId).getPatches()],
    ['PROJECT', boardId, [add('members', { userId, permissionGroup: 'DEFAULT' })]],
    ['DISCUSSION', pair, [set('type', 'MULTI_USER')]],
    ['DISCUSSION', ofBoard, [set('deleted', true)]],
    ['TASK_FEED_ITEM', history?.['_id'], [set('text', 'Another story')]],
    ['EXPORT_JOB', exportJobId, [set('items', [])]],
  ];
  const statuses: unknown[] = [];
  for (const [kind, id, patches] of attempted) {
    // Results are gathered first and compared at once, so a failure lists each attempt with its
    // kind and path instead of stopping at the first.
    statuses.push([kind, patches[0]?.path, (await eve.update(kind, String(id), ...patches))['status']]);
  }
  expect(statuses).toEqual(attempted.map(([kind, , patches]) => [kind, patches[0]?.path, 403]));
});

test('an ordinary member takes nobody off a board, and puts people on it only where it lets them', async () => {
  const shared = await share('DEFAULT');
  await ann.invite('PROJECT', shared, 'dora');
  // With both as her contacts, eve finds their ids in her initial data, and neither is a stranger
  // whom she could be refused for that reason.
  await eve.send('ADD_CONTACTS', { emails: ['dora@example.org', 'emil@example.org'] });
  const { users } = await eve.init();
  const [dora, emil] = ['dora', 'emil'].map((name) =>
    String(list(users).find(({ email }) => email === `${name}@example.org`)?.['_id']),
  );
  const remove = new PatchBuilder().removeByObject('members', { userId: dora }).getPatches();
  expect(await eve.update('PROJECT', shared, ...remove)).toMatchObject({ status: 403 });
  const entry = { userId: emil, permissionGroup: 'DEFAULT', addedBy: eve.userId };
  const adding = add('members', entry, { userId: emil });
  // The same patch is sent under both settings, so the answer can depend on nothing but the
  // setting of the board.
  await ann.update('PROJECT', shared, set('defaultPermissionGroupAddMembers', 'NO'));
  expect(await eve.update('PROJECT', shared, adding)).toMatchObject({ status: 403 });
  await ann.update('PROJECT', shared, set('defaultPermissionGroupAddMembers', 'YES'));
  expect(await eve.update('PROJECT', shared, adding)).toMatchObject({ status: 200 });
});
