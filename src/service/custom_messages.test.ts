import { randomUUID } from 'node:crypto';
import { describe, expect, test } from 'vitest';
import { groupDefaults } from '../shared/protocol/fields/group';
import { projectDefaults } from '../shared/protocol/fields/project';
import { PatchBuilder } from '../shared/protocol/patch_builder';
import { ann, bob, service } from './test_people';
import { type Json, list, set, type TestClient } from './test_service';

const createPaper = (name: string): Promise<string> => ann.create('PAPER', { name, visibility: 'PRIVATE' });
const done = { status: 200 };

async function board(): Promise<{ projectId: string; groupId: string; taskId: string }> {
  const projectId = await ann.createBoard('Garden');
  const groupId = await ann.create('GROUP', { ...groupDefaults(), name: 'Beds', projectId, style: 'STYLE_4' });
  const taskId = await ann.createTask({
    name: 'Plant',
    tags: ['spring'],
    projectId,
    groupId,
    assigned: [{ userId: ann.userId, byUserId: ann.userId }],
    subtasks: [
      { _id: 'a', name: 'Dig', status: 'COMPLETED', listPosition: 0 },
      { _id: 'b', name: 'Water', status: 'NOT_STARTED', listPosition: 1024 },
    ],
    comments: [{ _id: 'c', addedBy: ann.userId, text: 'Soon', attachments: [] }],
  });
  return { projectId, groupId, taskId };
}

const contents = async (projectId: string): Promise<Json> => ann.init({ projectIds: [projectId] });
const tasksOf = async (projectId: string): Promise<Json[]> =>
  list((await contents(projectId))['tasks']).filter((task) => task['projectId'] === projectId);

describe('tasks', () => {
  test('are duplicated without what has happened to them', async () => {
    const { projectId, groupId, taskId } = await board();
    expect(await ann.send('DUPLICATE_TASK', { taskId })).toMatchObject(done);
    const copy = (await tasksOf(projectId)).find(({ _id }) => _id !== taskId);
    expect(copy).toMatchObject({ name: 'Plant', tags: ['spring'], groupId, comments: [], createdBy: ann.userId });
    expect(list(copy?.['subtasks'])).toMatchObject([
      { _id: expect.not.stringMatching(/^a$/) as string, name: 'Dig', status: 'NOT_STARTED' },
      { _id: expect.not.stringMatching(/^b$/) as string, name: 'Water', status: 'NOT_STARTED' },
    ]);
    const other = await ann.createBoard('Balcony');
    expect(await ann.send('DUPLICATE_TASK', { taskId, projectId: other })).toMatchObject(done);
    expect(await tasksOf(other)).toMatchObject([{ name: 'Plant', groupId: null }]);
    await ann.send('DUPLICATE_TASK', { taskId, projectId });
    expect((await tasksOf(projectId)).map((task) => task['groupId'])).toContain(null);
  });

  test('become a category with their checklist as tasks', async () => {
    const { projectId, groupId, taskId } = await board();
    expect(await ann.send('CONVERT_TASK_TO_GROUP', { taskId })).toMatchObject(done);
    const { groups } = await contents(projectId);
    const made = list(groups).find(({ _id }) => _id !== groupId);
    expect(made).toMatchObject({ name: 'Plant', parentId: groupId, style: 'STYLE_4' });
    expect(
      (await tasksOf(projectId)).map(({ name, status, groupId: id }) => [name, status, id === made?.['_id']]),
    ).toEqual([
      ['Dig', 'COMPLETED', true],
      ['Water', 'NOT_STARTED', true],
    ]);
  });
});

test('copies of a task have places of their own, right behind it', async () => {
  const projectId = await ann.createBoard('Garden');
  const assigned = [{ userId: ann.userId, byUserId: ann.userId }];
  const dueAt = { date: '2026-01-05T00:00:00.000Z', hasTime: false };
  const at = (position: number): Json => ({
    projectId,
    assigned,
    dueAt,
    projectListPosition: position,
    urgencyListPosition: position,
    schedule: { [ann.userId]: { listPosition: null, dueAtListPosition: position } },
  });
  const subtasks = ['Dig', 'Sow', 'Water'].map((name, index) => ({
    _id: name,
    name,
    status: 'NOT_STARTED',
    listPosition: -index,
  }));
  const repeats = { type: 'WEEK', frequency: 1, start: dueAt };
  const taskId = await ann.createTask({ name: 'Plant', ...at(0), subtasks, repeats });
  // Two that share a place, as copies once did.
  for (const name of ['Mow', 'Weed']) await ann.createTask({ name, ...at(0.5) });
  await ann.send('DUPLICATE_TASK', { taskId });
  await ann.update('TASK', taskId, set('status', 'COMPLETED'));

  const placesOf = async (path: readonly string[]): Promise<[place: number, name: unknown][]> =>
    (await tasksOf(projectId))
      .map((task): [number, unknown] => [
        Number(path.reduce<unknown>((value, name) => Reflect.get(Object(value), name), task)),
        task['name'],
      ])
      .toSorted(([a], [b]) => a - b);
  for (const path of [
    ['projectListPosition'],
    ['urgencyListPosition'],
    ['schedule', ann.userId, 'dueAtListPosition'],
  ]) {
    const places = await placesOf(path);
    expect(places.slice(0, 3).map(([, name]) => name)).toEqual(['Plant', 'Plant', 'Plant']);
    expect(new Set(places.slice(0, 4).map(([place]) => place)).size).toBe(4);
  }
  await ann.send('CONVERT_TASK_TO_GROUP', { taskId });
  const names = (await placesOf(['projectListPosition'])).map(([, name]) => name);
  expect(names.slice(0, 5)).toEqual(['Water', 'Sow', 'Dig', 'Plant', 'Plant']);
});

test('the tasks of a template are open and nobody’s, and so are those of its copies', async () => {
  const sourceProjectId = await ann.createBoard('Garden');
  const statusesOf = async (projectId: string): Promise<unknown[]> =>
    (await tasksOf(projectId)).map(({ name, status, percentComplete, assigned }) => [
      name,
      status,
      percentComplete,
      assigned,
    ]);
  const templateProjectId = await ann.create('PROJECT', { ...projectDefaults(), name: 'Gardens', type: 'TEMPLATE' });
  for (const name of ['Dig', 'Sow']) {
    const id = await ann.createTask({ name, projectId: sourceProjectId });
    if (name === 'Dig') await ann.update('TASK', id, set('status', 'COMPLETED'), set('percentComplete', 100));
  }
  await ann.update('USER', ann.userId, set('settings', { importTemplateIntoProjectAssignUserToTasks: true }));
  const toTemplate = { destinationProjectId: templateProjectId, sourceProjectId, includeCompletedTasks: true };
  await ann.send('IMPORT_PROJECT_INTO_PROJECT', toTemplate);
  const open = (...names: string[]): unknown[] => names.map((name) => [name, 'NOT_STARTED', 0, []]);
  expect(await statusesOf(templateProjectId)).toEqual(open('Dig', 'Sow'));

  const id = String((await tasksOf(templateProjectId))[0]?.['_id']);
  for (const patch of [set('status', 'COMPLETED'), set('percentComplete', 100)]) {
    expect(await ann.update('TASK', id, patch)).toMatchObject({ status: 403 });
  }

  // One that was ticked when templates still allowed it.
  const subtasks = [{ _id: 'a', name: 'Leaves', status: 'COMPLETED', listPosition: 0 }];
  const ticked = { name: 'Rake', status: 'COMPLETED', percentComplete: 100, subtasks };
  const taskId = await ann.createTask({ ...ticked, projectId: templateProjectId });
  await ann.update('USER', ann.userId, set('settings', {}));
  const destinationProjectId = await ann.createBoard('New');
  await ann.send('IMPORT_TEMPLATE_INTO_PROJECT', { destinationProjectId, templateProjectId });
  expect(await statusesOf(destinationProjectId)).toEqual(open('Dig', 'Sow', 'Rake'));
  const copied = (await tasksOf(destinationProjectId)).flatMap((task) => list(task['subtasks']));
  expect(copied).toMatchObject([{ name: 'Leaves', status: 'NOT_STARTED' }]);

  await ann.send('CONVERT_TASK_TO_GROUP', { taskId });
  expect(await statusesOf(templateProjectId)).toEqual(open('Dig', 'Sow', 'Leaves'));
});

test('a board is copied with everything pointing at the copies, and loaded before the sender hears of it', async () => {
  const { projectId } = await board();
  const destinationProjectId = await ann.createBoard('Copy');
  const message = ann.message('IMPORT_PROJECT_INTO_PROJECT', { destinationProjectId, sourceProjectId: projectId });
  await ann.sync(message);
  expect((await ann.news()).map(({ type }) => type)).toEqual(['RELOAD_ENTITY', 'SYNC_RESULTS']);
  const { groups, tasks } = (await ann.entity('projects', destinationProjectId)).body;
  expect(tasks).toMatchObject([{ name: 'Plant', groupId: list(groups)[0]?.['_id'], assigned: [] }]);
  // Without a place of its own a task is in nobody's schedule.
  const dueAt = { date: '2026-01-05T00:00:00.000Z', hasTime: false };
  await ann.update('TASK', String(list(tasks)[0]?.['_id']), set('dueAt', dueAt));
  await ann.update('USER', ann.userId, set('settings', { importTemplateIntoProjectAssignUserToTasks: true }));
  const mine = await ann.createBoard('Mine');
  await ann.send('IMPORT_PROJECT_INTO_PROJECT', {
    destinationProjectId: mine,
    sourceProjectId: destinationProjectId,
  });
  expect(await tasksOf(mine)).toMatchObject([
    { schedule: { [ann.userId]: { dueAtListPosition: expect.any(Number) } } },
  ]);
  const unasked = await ann.createBoard('Unasked');
  const data = { destinationProjectId: unasked, sourceProjectId: projectId, assignToNobody: true };
  await ann.send('IMPORT_PROJECT_INTO_PROJECT', data);
  expect(await tasksOf(unasked)).toMatchObject([{ assigned: [], followers: [] }]);
  // Somebody who sees the copy only can't take more out of the original.
  const stolen = { destinationProjectId: await bob.createBoard('Mine'), sourceProjectId: projectId };
  expect(await bob.send('IMPORT_PROJECT_INTO_PROJECT', stolen)).toMatchObject({ status: 403 });
});

test('who copies something onto a board has changed it last', async () => {
  const [{ projectId: sourceProjectId }, destinationProjectId] = [await board(), await ann.createBoard('Balcony')];
  service.clock.aheadMs = 3_600_000;
  await ann.send('IMPORT_PROJECT_INTO_PROJECT', { sourceProjectId, destinationProjectId });
  const { project } = (await ann.entity('projects', destinationProjectId)).body;
  const { lastUpdatedAt } = project as Json;
  expect(Date.parse(String(lastUpdatedAt))).toBeGreaterThan(Date.now() + 3_000_000);
});

test('a map is copied with its lines and categories, and without its comments', async () => {
  const create = (attributes: Json): Promise<string> =>
    ann.create('PAPER_ITEM', { text: '', importance: 1, ...attributes });
  const [paperId, destinationPaperId] = [await createPaper('A'), await createPaper('B')];
  const root = await create({ paperId, type: 'mainidea', text: 'Root' });
  const elsewhere = await create({ paperId: await createPaper('C'), type: 'mainidea' });
  const taskId = await ann.createTask({ name: 'Dig' });
  const linkTo = (entityId: unknown, entityType = 'PAPER_ITEM'): Json => ({ entityId, entityType });
  const node = await create({
    paperId,
    type: 'node',
    parentId: root,
    text: 'Node',
    comments: [{ _id: 'c' }],
    linkedEntities: [linkTo(root), linkTo(elsewhere), linkTo(taskId, 'TASK')],
  });
  await create({ paperId, type: 'relationship', sourceId: root, targetId: node });
  await create({ paperId, type: 'category', categoryMembers: [node] });
  expect(await ann.send('IMPORT_PAPER_INTO_PAPER', { destinationPaperId, sourcePaperId: paperId })).toMatchObject(done);
  const items = list((await ann.entity('papers', destinationPaperId)).body['paperItems']);
  const byType = Object.fromEntries(items.map((item) => [item['type'], item]));
  const [newRoot, newNode] = [byType['mainidea']?.['_id'], byType['node']?.['_id']];
  expect(byType).toMatchObject({
    node: { parentId: newRoot, comments: [], linkedEntities: [linkTo(newRoot), linkTo(elsewhere)] },
    relationship: { sourceId: newRoot, targetId: newNode },
    category: { categoryMembers: [newNode] },
  });
});

test('only an admin ends capture mode, and a copy of the map has no idea that is hidden from its maker', async () => {
  const cat = await service.signUp('cat');
  const paperId = await ann.createMap('Trip');
  for (const name of ['bob', 'cat']) await ann.invite('PAPER', paperId, name);
  const root = await ann.createBranch({ paperId, type: 'mainidea', text: 'Trip' });
  const hidden = await cat.createBranch({ paperId, parentId: root, text: 'Of Cat' });
  const answer = await ann.createBranch({ paperId, parentId: hidden, text: 'To Cat' });
  await ann.createBranch({ paperId, parentId: answer, text: 'To Cat, too' });
  const own = await bob.createBranch({ paperId, parentId: root, text: 'Of Bob' });
  await bob.create('PAPER_ITEM', { paperId, type: 'category', text: 'Ours', categoryMembers: [own, hidden] });
  await ann.update('PAPER', paperId, set('captureMode', true));
  expect(await bob.update('PAPER', paperId, set('captureMode', false))).toMatchObject({ status: 403 });
  expect(await bob.update('PAPER', paperId, set('themeId', 'radial'), set('captureMode', false))).toMatchObject(done);
  expect((await ann.entity('papers', paperId)).body['paper']).toMatchObject({ themeId: 'radial', captureMode: true });
  const copyFor = async (client: TestClient): Promise<string[]> => {
    const destinationPaperId = await client.createMap('Copy');
    await client.send('IMPORT_PAPER_INTO_PAPER', { destinationPaperId, sourcePaperId: paperId });
    const items = list((await client.entity('papers', destinationPaperId)).body['paperItems']);
    return items.map(({ text, categoryMembers }) => `${String(text)} ${list(categoryMembers).length}`).toSorted();
  };
  expect(await copyFor(bob)).toEqual(['Of Bob 0', 'Ours 1', 'Trip 0']);
  expect(await copyFor(ann)).toHaveLength(6);
});

test('a whiteboard is copied with its files, but without those of comments, also of deleted ones', async () => {
  const [sourceProjectBoardId, destinationProjectBoardId] = [
    await ann.create('PROJECT_BOARD', { name: 'A', visibility: 'PRIVATE' }),
    await ann.create('PROJECT_BOARD', { name: 'B', visibility: 'PRIVATE' }),
  ];
  const link = (filename: string): Json => ({ _id: filename, type: 'LINK', filename, url: 'https://example.org' });
  for (const type of ['link', 'note']) {
    const element = { type, projectBoardId: sourceProjectBoardId, position: { x: 0, y: 0 } };
    await ann.create('PROJECT_BOARD_ITEM', { ...element, attachments: [link('First'), link('Later')] });
  }
  const request = { sourceProjectBoardId, destinationProjectBoardId };
  expect(await ann.send('IMPORT_PROJECT_BOARD_INTO_PROJECT_BOARD', request)).toMatchObject(done);
  const copies = list((await ann.entity('project-boards', destinationProjectBoardId)).body['projectBoardItems']);
  const files = copies.map(({ type, attachments }) => [type, list(attachments).map(({ filename }) => filename)]);
  expect(Object.fromEntries(files)).toEqual({ link: ['First'], note: [] });
});

test('what an edit moves besides its own thing stays where somebody else has put it since', async () => {
  const paperId = await createPaper('Map');
  const make = (given: object): Promise<string> => ann.create('PAPER_ITEM', { paperId, type: 'node', ...given });
  const [old, here, there] = [
    { x: 1, y: 1 },
    { x: 2, y: 2 },
    { x: 3, y: 3 },
  ];
  const parentId = await make({ relative: null });
  const [free, moved] = [await make({ relative: old }), await make({ relative: here })];
  const places = async (): Promise<unknown[]> => {
    const items = list((await ann.entity('papers', paperId)).body['paperItems']);
    return [free, moved].map((id) => {
      const item = items.find(({ _id }) => _id === id);
      return [item?.['relative'], item?.['parentId'] ?? null, item?.['text']];
    });
  };
  const paperItems = [free, moved].map((paperItemId) => ({ paperItemId, relative: there, from: old }));
  expect(await ann.send('SYNC_POSITIONS', { paperId, paperItems })).toMatchObject(done);
  expect(await places()).toEqual([
    [there, null, ''],
    [here, null, ''],
  ]);
  for (const id of [free, moved]) {
    const patches = [set('text', 'new'), set('parentId', parentId), { ...set('relative', old), from: there }];
    expect(await ann.send('UPDATE_ENTITY', { type: 'PAPER_ITEM', id, patches })).toMatchObject(done);
  }
  expect(await places()).toEqual([
    [old, parentId, 'new'],
    [here, null, 'new'],
  ]);
});

test('what was moved because of a refused edit stays where it was', async () => {
  const paperId = await createPaper('Map');
  const relative = { x: 1, y: 1 };
  const make = (given: object): Promise<string> =>
    ann.create('PAPER_ITEM', { paperId, type: 'node', relative, ...given });
  const id = await make({});
  const [below, beside] = [await make({ parentId: id }), await make({})];
  const places = { paperId, paperItems: [{ paperItemId: beside, relative: { x: 2, y: 2 } }] };
  const statusesAfter = async (parentId: string | null): Promise<unknown[]> => {
    const move = ann.message('UPDATE_ENTITY', { type: 'PAPER_ITEM', id, patches: [set('parentId', parentId)] });
    await ann.sync(move, { ...ann.message('SYNC_POSITIONS', places), follows: [move['_id']] });
    const results = (await ann.news()).flatMap((news) => (news.type === 'SYNC_RESULTS' ? news.data.results : []));
    return results.slice(-2).map(({ status }) => status);
  };
  const placeOfBeside = async (): Promise<unknown> =>
    list((await ann.entity('papers', paperId)).body['paperItems']).find(({ _id }) => _id === beside)?.['relative'];
  expect([await statusesAfter(below), await placeOfBeside()]).toEqual([[409, 409], relative]);
  expect([await statusesAfter(null), await placeOfBeside()]).toEqual([[200, 200], { x: 2, y: 2 }]);
});

test('a map and its task board have the same members', async () => {
  const paperId = await createPaper('Map');
  const projectId = await ann.create('PROJECT', {
    name: 'Map',
    type: 'NORMAL',
    visibility: 'PRIVATE',
    parentBoardId: paperId,
  });
  const email = 'bob@example.org';
  const members = [{ _id: randomUUID(), email, permissionGroup: 'DEFAULT' }];
  expect(await ann.send('ADD_PAPER_MEMBERS', { paperId, members })).toMatchObject(done);
  expect((await bob.entity('projects', projectId)).status).toBe(200);
  const patches = new PatchBuilder().removeByObject('members', { userId: bob.userId }).getPatches();
  expect(await ann.update('PAPER', paperId, ...patches)).toMatchObject(done);
  expect((await bob.entity('projects', projectId)).status).toBe(403);
  await ann.update('PAPER', paperId, set('name', 'New'), set('archived', true));
  expect((await ann.entity('projects', projectId)).body['project']).toMatchObject({ name: 'New', archived: true });
});

test('whoever is invited to a task of a map stays a member of the map and of its task board', async () => {
  const paperId = await createPaper('Map');
  const invite = (email: string): never[] => [{ _id: randomUUID(), email, permissionGroup: 'DEFAULT' } as never];
  await ann.send('ADD_PAPER_MEMBERS', { paperId, members: invite('bob@example.org') });
  const board = { name: 'Map', type: 'NORMAL', visibility: 'PRIVATE', parentBoardId: paperId };
  const projectId = await ann.create('PROJECT', board);
  expect((await bob.entity('projects', projectId)).status).toBe(200);
  const taskId = await ann.createTask({ name: 'Dig', projectId });
  const members = invite('cid@example.org');
  expect(await ann.send('ADD_PROJECT_MEMBERS', { projectId, members, assignToTaskId: taskId })).toMatchObject(done);
  await ann.update('PAPER', paperId, set('name', 'New'));
  const cid = await service.signUp('cid');
  expect((await cid.entity('tasks', taskId)).body['task']).toMatchObject({ assigned: [{ userId: cid.userId }] });
  expect((await cid.entity('papers', paperId)).status).toBe(200);
});

test('the address of somebody who is a member already gives them the task and leaves their role', async () => {
  const projectId = await ann.createBoard('Garden');
  await ann.invite('PROJECT', projectId, 'bob', 'ADMIN');
  const assignToTaskId = await ann.createTask({ name: 'Dig', projectId });
  const members = [{ _id: randomUUID(), email: 'bob@example.org', permissionGroup: 'DEFAULT' }];
  await ann.send('ADD_PROJECT_MEMBERS', { projectId, members, assignToTaskId });
  expect((await bob.entity('projects', projectId)).body).toMatchObject({
    project: { members: [{}, { userId: bob.userId, permissionGroup: 'ADMIN' }] },
    tasks: [{ assigned: [{ userId: bob.userId }] }],
  });
});

test('an invitation gives no role that its sender could not give', async () => {
  const projectId = await ann.createBoard('Garden');
  const invite = (email: string, permissionGroup: string): object => ({ _id: randomUUID(), email, permissionGroup });
  await ann.send('ADD_PROJECT_MEMBERS', { projectId, members: [invite('bob@example.org', 'DEFAULT') as never] });
  await bob.send('ADD_PROJECT_MEMBERS', { projectId, members: [invite('cid@example.org', 'ADMIN') as never] });
  const { project } = (await ann.entity('projects', projectId)).body;
  expect(list((project as Json)['members']).map(({ permissionGroup }) => permissionGroup)).toEqual([
    'ADMIN',
    'DEFAULT',
    'DEFAULT',
  ]);
});

test('all notifications up to a time are dismissed at once', async () => {
  const projectId = await ann.createBoard('Garden');
  await ann.send('ADD_PROJECT_MEMBERS', { projectId, members: [{ _id: randomUUID(), email: 'bob@example.org' }] });
  const { notifications } = await bob.init();
  const timestamp = String(list(notifications)[0]?.['timestamp']);
  expect(await bob.send('DISMISS_ALL_NOTIFICATIONS', { timestamp })).toMatchObject(done);
  expect(await bob.init()).toMatchObject({ undismissedNotificationCount: 0, notifications: [{ dismissed: true }] });
});

test.for([
  ['AI', { prompt: 'x', generationType: 'x', entityId: 'x', quantity: 1 }, 501],
  ['MOVE_TASK', {}, 422],
  ['ADD_CONTACTS', { emails: ['no address'] }, 422],
  ['ADD_PROJECT_MEMBERS', { projectId: 5, members: 'all' }, 422],
  ['ADD_CONTACTS', { emails: ['cid@example.org'], assignToTaskId: randomUUID() }, 404],
  ['CASCADE_STYLES', { paperItemId: randomUUID() }, 404],
] as const)('%s with %j is answered with %i and never fails the request', async ([type, data, status]) => {
  expect(await ann.send(type, data as never)).toMatchObject({ status });
  expect(service.logged.join()).not.toContain(' at ');
});

test('a message with nonsense in its depths is refused by itself', async () => {
  const projectId = await ann.createBoard('Garden');
  const paperId = await createPaper('Map');
  const nonsense = { deep: [] };
  const messages = [
    ann.message('ADD_PROJECT_MEMBERS', { projectId, members: [{ _id: nonsense, userId: nonsense } as never] }),
    ann.message('SYNC_POSITIONS', { paperId, paperItems: [{ paperItemId: nonsense, relative: nonsense } as never] }),
    ann.message('UPDATE_ENTITY', {
      type: 'TASK',
      id: projectId,
      patches: [{ op: 'ADD', path: '/x/_p0', _p0: nonsense } as never],
    }),
    ann.message('CREATE_ENTITY', { type: 'TASK', attributes: { _id: randomUUID(), name: nonsense }, version: 1 }),
    ann.message('UPDATE_IMPORTANCE', {
      paperId,
      paperItemAId: null as never,
      paperItemAImportance: 1,
      paperItemBId: randomUUID(),
      paperItemBImportance: 1,
    }),
  ];
  expect(await ann.sync(...messages)).toBe(204);
  const results = (await ann.news()).flatMap((news) => (news.type === 'SYNC_RESULTS' ? news.data.results : []));
  expect(results.map(({ status }) => status)).toEqual([404, 200, 404, 422, 422]);
});
