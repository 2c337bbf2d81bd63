import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { projectDefaults } from '../shared/protocol/fields/project';
import type { EntityKind } from '../shared/protocol/kinds';
import type { Patch } from '../shared/protocol/patch';
import { PatchBuilder } from '../shared/protocol/patch_builder';
import { type Json, list, set, startTestService, type TestClient, type TestService } from './test_service';

/** Eve tries what a client can by naming ids and values of her choice. */
let service: TestService;
let ann: TestClient;
let eve: TestClient;

beforeAll(async () => {
  service = await startTestService();
  [ann, eve] = await Promise.all([service.signUp('ann'), service.signUp('eve')]);
});
afterAll(() => service.close());

const stored = (id: string): Json => ({ ...service.core.work(ann).get(id)?.entity });

const trees = {
  PAPER_ITEM: { board: 'PAPER', home: 'paperId', fields: { type: 'node', importance: 1 } },
  PROJECT_BOARD_ITEM: { board: 'PROJECT_BOARD', home: 'projectBoardId', fields: { position: { x: 0, y: 0 } } },
  GROUP: { board: 'PROJECT', home: 'projectId', fields: {} },
} as const;
type TreeKind = keyof typeof trees;

const aBoard = (client: TestClient, kind: TreeKind): Promise<string> =>
  client.create(trees[kind].board, { ...projectDefaults(), name: 'Board' });
const anItem = (client: TestClient, kind: TreeKind, boardId: string, more: Json = {}): Promise<string> =>
  client.create(kind, { ...trees[kind].fields, [trees[kind].home]: boardId, ...more });

test.for<[TreeKind, (otherBoardId: string) => Patch]>([
  ['PAPER_ITEM', (id) => set('paperId', id)],
  ['PAPER_ITEM', () => set('deleted', true)],
  ['PROJECT_BOARD_ITEM', () => set('deleted', true)],
  ['GROUP', () => set('archived', true)],
  ['GROUP', () => set('style', 'STYLE_9')],
])('what happens to a %s reaches nothing on another board that names it as its parent', async ([kind, change]) => {
  const [shared, own, other] = [await aBoard(ann, kind), await aBoard(eve, kind), await aBoard(eve, kind)];
  await ann.invite(trees[kind].board, shared, 'eve');
  const victim = await anItem(ann, kind, shared);
  const deleted = await anItem(eve, kind, own);
  await eve.update(kind, deleted, set('deleted', true));
  expect(await eve.update(kind, victim, set('parentId', deleted))).toMatchObject({ status: 422 });

  const later = randomUUID();
  expect(await eve.update(kind, victim, set('parentId', later))).toMatchObject({ status: 200 });
  await anItem(eve, kind, own, { _id: later });
  const before = stored(victim);
  expect(await eve.update(kind, later, change(other))).toMatchObject({ status: 200 });
  expect(stored(victim)).toEqual(before);
});

test('who may not delete on a board takes nothing away from it, but for what they made', async () => {
  const [projectId, paperId] = [await ann.createBoard('Shared'), await ann.createMap('Shared')];
  const [ownBoard, ownMap] = [await eve.createBoard('Own'), await eve.createMap('Own')];
  const boards = [['PROJECT', projectId] as const, ['PAPER', paperId] as const];
  for (const [kind, id] of boards) {
    await ann.invite(kind, id, 'eve');
    await ann.update(kind, id, set('defaultPermissionGroupDeleteEntities', 'CREATED_BY'));
  }
  const [task, branch] = [await ann.createTask({ projectId }), await ann.createBranch({ paperId })];
  expect(await eve.update('TASK', task, set('projectId', ownBoard))).toMatchObject({ status: 403 });
  expect(await eve.update('TASK', task, set('projectId', null))).toMatchObject({ status: 403 });
  expect(await eve.update('PAPER_ITEM', branch, set('paperId', ownMap))).toMatchObject({ status: 403 });
  expect(await eve.send('CONVERT_TASK_TO_GROUP', { taskId: task })).toMatchObject({ status: 403 });
  const parentId = await eve.createBranch({ paperId: ownMap });
  expect(await eve.update('PAPER_ITEM', branch, set('parentId', parentId))).toMatchObject({ status: 422 });
  const hers = await eve.createTask({ projectId });
  expect(await eve.update('TASK', hers, set('projectId', ownBoard))).toMatchObject({ status: 200 });
});

test('whoever makes the task board of a map decides nothing about it', async () => {
  const parentBoardId = await ann.createMap('Private');
  await ann.invite('PAPER', parentBoardId, 'eve');
  const board = { ...projectDefaults(), parentBoardId, name: 'Mine', type: 'TEMPLATE' };
  await expect(eve.create('PROJECT', { ...board, visibility: 'PUBLIC' })).rejects.toThrow('403');
  const made = stored(await eve.create('PROJECT', board));
  expect(made).toMatchObject({ name: 'Private', type: 'NORMAL', ownerUserId: ann.userId });
});

test.for(['READ_ONLY', 'visitor'])('a %s stores nothing in a board', async (role) => {
  const projectId = await ann.createBoard('Open');
  await ann.update('PROJECT', projectId, set('visibility', 'PUBLIC'));
  if (role !== 'visitor') await ann.invite('PROJECT', projectId, 'eve', role);
  const taskId = await ann.createTask({ projectId });
  const before = [stored(projectId), stored(taskId)];
  const follower = {
    op: 'ADD',
    path: '/presentation/followers/_p0',
    value: 'junk',
    _p0: { matchValue: eve.userId },
  } as const;
  for (const patches of [
    [set('membersNote', 'junk')],
    [set('members', stored(projectId)['members'])],
    [follower],
    [],
  ]) {
    expect(await eve.update('PROJECT', projectId, ...patches)).toMatchObject({ status: 403 });
  }
  expect(await eve.update('TASK', taskId)).toMatchObject({ status: 403 });
  expect([stored(projectId), stored(taskId)]).toEqual(before);
  expect(await ann.update('TASK', taskId)).toMatchObject({ status: 200 });
});

test('naming somebody in a message tells nothing about them', async () => {
  const stranger = await service.signUp('stranger');
  const discussionId = await eve.create('DISCUSSION', { type: 'MULTI_USER', members: [{ userId: eve.userId }] });
  await eve.create('DISCUSSION_MESSAGE', { discussionId, text: 'Hi', data: { createdBy: stranger.userId } });
  const told = JSON.stringify([await eve.init(), await eve.entity('discussions', discussionId)]);
  expect(told).not.toContain('stranger@');
});

/** A picture within its address can take a browser for ever to draw. */
const drawing = 'data:image/svg+xml,<svg/>';

test.for<[EntityKind, string, unknown]>([
  ['PAPER_ITEM', 'listPosition', { toString: 1 }],
  ['PAPER_ITEM', 'richText', { blocks: 'none' }],
  [
    'PAPER_ITEM',
    'richText',
    { blocks: [{ text: 'a', inlineStyleRanges: [{ offset: 0, length: 1, style: 'fontsize-1e9' }] }] },
  ],
  ['PAPER_ITEM', 'attachments', [{ _id: 'a', type: 'LINK', filename: {} }]],
  ['PAPER_ITEM', 'attachments', [{ _id: 'a', type: 'UPLOAD', filename: 'a.png', url: drawing }]],
  ['PAPER_ITEM', 'attachments', [{ _id: 'a', type: 'UPLOAD', filename: 'a.png', url: '', thumbnailUrl: drawing }]],
  ['PAPER_ITEM', 'coverImage', { largeUrl: drawing, smallUrl: null }],
  ['PAPER_ITEM', 'coverImage', { largeUrl: 'http://elsewhere.example/a.png', smallUrl: null }],
  ['PAPER_ITEM', 'fillStartColour', `url("${drawing}")`],
  ['PAPER_ITEM', 'textProperties', { size: 1e308 }],
  ['PAPER_ITEM', 'width', 1e308],
  ['PAPER_ITEM', 'boxShape', '__proto__'],
  ['PAPER_ITEM', 'reactions', [{ addedBy: 'x' }]],
  ['PROJECT_BOARD_ITEM', 'text', { blocks: [{ text: 7 }] }],
  ['PROJECT_BOARD_ITEM', 'width', '12'],
  ['PROJECT_BOARD_ITEM', 'type', 'constructor'],
  ['GROUP', 'position', { x: 'left' }],
  ['GROUP', 'style', 'STYLE_99'],
  ['PAPER', 'previewImageUrl', drawing],
  ['PAPER', 'backgroundColor', `url(${drawing})`],
  ['PAPER', 'boardFontSize', 1e308],
  ['PAPER', 'branchThickness', 'thick'],
  ['PAPER', 'levelWidths', { 1: 'HUGE' }],
  ['PROJECT', 'defaultView', 'NONSENSE'],
])('a %s takes no wrong %s', async ([kind, name, value]) => {
  const make = async (more: Json = {}): Promise<string> =>
    kind in trees
      ? anItem(eve, kind as TreeKind, await aBoard(eve, kind as TreeKind), more)
      : eve.create(kind, { ...projectDefaults(), name: 'Board', ...more });
  const refusal = { status: 422, error: { code: 'INVALID_REQUEST' } };
  expect(await eve.update(kind, await make(), set(name, value))).toMatchObject(refusal);
  await expect(make({ [name]: value })).rejects.toThrow('422');
});

test.for(['__proto__', 'constructor', 'prototype'])(
  'nothing has the id %s, by which nobody could keep settings',
  async (_id) => {
    await expect(eve.create('PAPER', { name: 'Board', visibility: 'PRIVATE', _id })).rejects.toThrow('422');
  },
);

test('no member says whether the account of the owner is active', async () => {
  const id = await eve.create('PROJECT', { ...projectDefaults(), name: 'Board', inactiveOwner: true });
  expect(await eve.update('PROJECT', id, set('inactiveOwner', true))).toMatchObject({ status: 403 });
  expect(stored(id)['inactiveOwner']).toBeUndefined();
});

test('null where a field has none becomes empty, for everybody, and a field that no type names is left out', async () => {
  const paperId = await ann.createMap('Shared');
  await ann.invite('PAPER', paperId, 'eve');
  const id = await eve.createBranch({ paperId, reactions: null, junk: 1 });
  const nulls = [set('reactions', null), set('strokeWidth', null), set('text', 'Roses'), set('more', 'junk')];
  await ann.news();
  expect(await eve.update('PAPER_ITEM', id, ...nulls)).toMatchObject({ status: 200 });
  expect(stored(id)).toMatchObject({ reactions: [], strokeWidth: 8, text: 'Roses' });
  expect(Object.keys(stored(id))).not.toEqual(expect.arrayContaining(['junk']));
  const told = (await ann.news()).flatMap((news) => (news.type === 'UPDATE_ENTITY' ? news.data.patches : []));
  expect(told).toEqual(expect.arrayContaining([set('reactions', []), set('strokeWidth', 8), set('text', 'Roses')]));
  expect(JSON.stringify(told)).not.toContain('more');
  expect(await eve.update('PAPER', paperId, set('levelWidths', null), set('presentation', { a: null }))).toMatchObject({
    status: 200,
  });
  expect(stored(paperId)).toMatchObject({ levelWidths: {}, presentation: null });
});

test('a patch without a value takes an optional field away', async () => {
  const id = await anItem(eve, 'PAPER_ITEM', await aBoard(eve, 'PAPER_ITEM'), { boxShape: 'cloud' });
  expect(await eve.update('PAPER_ITEM', id, set('boxShape', undefined))).toMatchObject({ status: 200 });
  expect(stored(id)['boxShape']).toBeUndefined();
});

test('what an earlier version has let in is opened, edited and copied', async () => {
  const paperId = await ann.createMap('Old');
  const id = await ann.createBranch({ paperId, text: 'Roses' });
  const bad = { textProperties: { size: 1e308 }, reactions: [{ type: 'a' }], comments: null, boxShape: '__proto__' };
  const text = JSON.stringify({ ...stored(id), ...bad });
  service.core.storage.writeEntity({ id, kind: 'PAPER_ITEM', text }, { isNew: false, added: [], removed: [] });
  expect(list((await ann.entity('papers', paperId)).body['paperItems'])).toMatchObject([{ _id: id, text: 'Roses' }]);
  const reaction = { addedBy: ann.userId, emoji: '👍', addedAt: new Date().toISOString() };
  const patches = new PatchBuilder().add('reactions', reaction, reaction).getPatches();
  expect(await ann.update('PAPER_ITEM', id, ...patches)).toMatchObject({ status: 200 });
  expect(stored(id)).toMatchObject({ text: 'Roses', comments: [], reactions: [reaction] });
  const copy = { sourcePaperId: paperId, destinationPaperId: await ann.createMap('New') };
  expect(await ann.send('IMPORT_PAPER_INTO_PAPER', copy)).toMatchObject({ status: 200 });
});

test('the text of a whiteboard element may be a rich document, and is found', async () => {
  const text = { blocks: [{ key: 'k', text: 'Plant roses', type: 'unstyled' }], entityMap: {} };
  const _id = await anItem(ann, 'PROJECT_BOARD_ITEM', await aBoard(ann, 'PROJECT_BOARD_ITEM'), { text });
  const { body } = await ann.get('/api/v2/project-board-items/search?query=roses&start=1');
  expect(body['projectBoardItems']).toMatchObject([{ _id, text }]);
});

test('of the comment of another only the reactions change', async () => {
  const projectId = await ann.createBoard('Shared');
  await ann.invite('PROJECT', projectId, 'eve');
  const id = await ann.createTask({ projectId, comments: [{ _id: 'c', addedBy: ann.userId, text: 'Mine' }] });
  const change = async (name: string, value: unknown): Promise<unknown> => {
    const patch = { ...set(`comments/_p0/${name}`, value), _p0: { matchObject: { _id: 'c' } } };
    return (await eve.update('TASK', id, patch))['status'];
  };
  expect(await change('addedAt', '2020-01-01T00:00:00.000Z')).toBe(403);
  expect(await change('attachments', [{ attachmentId: 'a' }])).toBe(403);
  expect(await change('reactions', [{ addedBy: eve.userId, emoji: '👍' }])).toBe(200);
});

test('who reacts to a comment leaves what others have given and taken back since', async () => {
  const projectId = await ann.createBoard('Shared');
  await ann.invite('PROJECT', projectId, 'eve');
  const id = await ann.createTask({ projectId, comments: [{ _id: 'c', addedBy: ann.userId, text: 'Mine' }] });
  const by = (addedBy: string, emoji: string): unknown => ({ addedBy, emoji });
  const [old, fresh, forged] = [by(ann.userId, '👍'), by(ann.userId, '🎉'), by(ann.userId, '💤')];
  const own = by(eve.userId, '🔥');
  const write = async (client: typeof ann, listBase: unknown[], value: unknown[]): Promise<unknown> => {
    const patch = { ...set('comments/_p0/reactions', value), listBase, _p0: { matchObject: { _id: 'c' } } };
    return (await client.update('TASK', id, patch))['status'];
  };
  expect(await write(ann, [], [old])).toBe(200);
  expect(await write(ann, [old], [fresh])).toBe(200);
  expect(await write(eve, [old], [old, own])).toBe(200);
  expect(await write(eve, [old], [old, forged])).toBe(403);
  expect(await write(eve, [fresh], [])).toBe(403);
  expect(stored(id)).toMatchObject({ comments: [{ reactions: [fresh, own] }] });
});

test.for(['DAY', 'WEEKDAY', 'WEEK', 'MONTH', 'YEAR'])(
  'a task that repeats by %s ends with the calendar',
  async (type) => {
    const projectId = await eve.createBoard('Far');
    const dueAt = { date: '9999-12-31T00:00:00.000Z', hasTime: false };
    const id = await eve.createTask({ projectId, dueAt, repeats: { type, frequency: 1, start: dueAt } });
    expect(await eve.update('TASK', id, set('status', 'COMPLETED'))).toMatchObject({ status: 200 });
    expect(list((await eve.entity('projects', projectId)).body['tasks'])).toHaveLength(1);
  },
);

test('an upload that ends within a part of another name is refused, and the service goes on', async () => {
  const { body } = await eve.post('/api/v2/upload-locations', {
    filename: 'a',
    filesize: 9,
    contentType: 'text/plain',
  });
  const { status } = await fetch(String((body['form'] as Json)['url']), {
    method: 'POST',
    headers: { 'Content-Type': 'multipart/form-data; boundary=x' },
    body: '--x\r\nContent-Disposition: form-data; name="other"; filename="a"\r\n\r\ncut',
  });
  expect(status).toBe(422);
});
