import { expect, test } from 'vitest';
import { discussionIdOfBoard } from '../shared/ids';
import { PatchBuilder } from '../shared/protocol/patch_builder';
import { ann, bob, service } from './test_people';
import { add, type Json, list, set, type TestClient } from './test_service';
import { upgradeData } from './upgrade';

const leave = (kind: 'PROJECT' | 'PAPER' | 'PROJECT_BOARD', id: string): Promise<Json> =>
  ann.update(kind, id, ...new PatchBuilder().removeByObject('members', { userId: bob.userId }).getPatches());
const remark = (by: TestClient): Json => ({ _id: 'remark', addedBy: by.userId, text: 'Nice', attachments: [] });
const congratulate = (by: TestClient): Json => ({ userId: by.userId, addedAt: '2026-01-01T00:00:00.000Z' });

/** What an answer tells of Bob. */
const bobIn = (body: Json): Json | undefined => list(body['users']).find(({ _id }) => _id === bob.userId);

const ways = [
  ['PROJECT', 'TASK', 'projects', 'tasks', 'projectId', { name: 'Dig' }],
  ['PAPER', 'PAPER_ITEM', 'papers', 'paper-items', 'paperId', { type: 'node', text: 'Dig' }],
  [
    'PROJECT_BOARD',
    'PROJECT_BOARD_ITEM',
    'project-boards',
    'project-board-items',
    'projectBoardId',
    { type: 'note', plainText: 'Dig' },
  ],
] as const;

test.for(ways.flatMap((way) => [[way[0], 'now', way] as const, [way[0], 'in an earlier version', way] as const]))(
  'who has left a %s (%s) keeps name and picture beside what is there, and tells nothing else',
  async ([, time, [kind, itemKind, word, itemWord, home, fields]]) => {
    const cleo = await service.signUp('cleo');
    const boardId = await ann.create(kind, { name: 'Garden', visibility: 'PRIVATE' });
    await ann.invite(kind, boardId, 'bob');
    await bob.update('USER', bob.userId, set('avatarUrl', 'https://example.org/bob.png'), set('jobTitle', 'Gardener'));
    const made = await bob.create(itemKind, { ...fields, [home]: boardId });
    const remarked = await ann.create(itemKind, { ...fields, [home]: boardId });
    await bob.update(itemKind, remarked, add('comments', remark(bob)));
    await leave(kind, boardId);
    const { storage } = service.core;
    for (const { key } of time === 'now' ? [] : storage.findRecords('was-on-board', '')) {
      storage.writeRecord('was-on-board', key, undefined);
    }
    Array.from(upgradeData(service.core));
    await ann.invite(kind, boardId, 'cleo');

    const answers = [
      (await cleo.entity(word, boardId)).body,
      (await cleo.entity(itemWord, made)).body,
      (await cleo.entity(itemWord, remarked)).body,
      await cleo.init({ [`${home}s`]: [boardId] }),
    ];
    for (const answer of answers) {
      expect(bobIn(answer)).toMatchObject({ fullname: 'bob', avatarUrl: 'https://example.org/bob.png', email: '' });
      expect(JSON.stringify(answer)).not.toMatch(/Gardener|bob@/);
    }
    expect((await cleo.entity('users', bob.userId)).status).toBe(404);

    // Elsewhere nobody has met him.
    const other = await ann.create(kind, { name: 'Other', visibility: 'PRIVATE' });
    await ann.invite(kind, other, 'cleo');
    await ann.update(itemKind, made, set(home, other));
    expect(bobIn((await cleo.entity(word, other)).body)).toBeUndefined();
    expect(bobIn((await cleo.entity(itemWord, made)).body)).toBeUndefined();
  },
);

test('a newcomer finds who did what in lists, histories, chats and the first load', async () => {
  const cleo = await service.signUp('cleo');
  const projectId = await ann.createBoard('Garden');
  await ann.invite('PROJECT', projectId, 'bob');
  const taskId = await ann.createTask({ projectId, name: 'Dig' });
  await bob.update('TASK', taskId, set('status', 'COMPLETED'));
  await bob.createTask({ projectId, name: 'Sow', status: 'ARCHIVED' });
  const thanked = await ann.createTask({ projectId, name: 'Mow', status: 'COMPLETED' });
  await bob.update('TASK', thanked, add('congrats', congratulate(bob)));
  const discussionId = discussionIdOfBoard('PROJECT', projectId);
  await ann.create('DISCUSSION', { _id: discussionId, type: 'PROJECT', parentId: projectId });
  await bob.create('DISCUSSION_MESSAGE', { discussionId, type: 'USER', text: 'Hello' });
  await leave('PROJECT', projectId);
  await ann.invite('PROJECT', projectId, 'cleo');
  await ann.update('TASK', thanked, add('assigned', { userId: cleo.userId, byUserId: ann.userId }));

  const get = async (path: string): Promise<Json> => (await cleo.get(`/api/v2/${path}`)).body;
  const answers = {
    'the first load': await cleo.init(),
    'tasks by their ids': (await cleo.post('/api/v2/tasks/by-ids', { taskIds: [taskId] })).body,
    'the congratulated task': (await cleo.post('/api/v2/tasks/by-ids', { taskIds: [thanked] })).body,
    'found tasks': await get('tasks/search?query=Dig'),
    'the archive': await get(`tasks/archived?projectId=${projectId}`),
    'the history': await get(`task-feed-items?projectId=${projectId}`),
    'the chat': await get(`discussions/${discussionId}/discussion-messages`),
  };
  const names = Object.entries(answers).map(([name, answer]) => [name, bobIn(answer)?.['fullname']]);
  expect(names).toEqual(Object.keys(answers).map((name) => [name, 'bob']));
  expect(JSON.stringify(answers)).not.toContain('bob@');
});
