import { beforeEach, expect, test } from 'vitest';
import { groupDefaults } from '../shared/protocol/fields/group';
import { projectDefaults } from '../shared/protocol/fields/project';
import { ann, service } from './test_people';
import { type Json, list, type Reply, set } from './test_service';
import { upgradeData } from './upgrade';

// People delete a category by archiving it.
const deletion = set('archived', true);

let projectId: string;
let beds: string;
let herbs: string;
let shed: string;
beforeEach(async () => {
  projectId = await ann.createBoard('Garden');
  const category = (name: string, parentId: string | null = null): Promise<string> =>
    ann.create('GROUP', { ...groupDefaults(), name, projectId, parentId });
  [beds, shed] = [await category('Beds'), await category('Shed')];
  herbs = await category('Herbs', beds);
});

const addTask = (name: string, groupId: string, more: Json = {}): Promise<string> =>
  ann.createTask({ name, projectId, groupId, ...more });
const task = async (id: string): Promise<unknown> => (await ann.entity('tasks', id)).body['task'];
const namesOf = ({ body }: Reply): unknown[] => list(body['tasks']).map(({ name }) => name);
const namesOn = async (boardId: string): Promise<unknown> => namesOf(await ann.entity('projects', boardId));

test('a deleted category takes its tasks and those below it to the archive, and the history of the board tells it', async () => {
  await addTask('Dig', beds);
  await addTask('Sow', herbs, { status: 'COMPLETED', percentComplete: 100 });
  await addTask('Paint', shed);
  expect(await ann.update('GROUP', beds, deletion)).toMatchObject({ status: 200 });
  const archive = await ann.get(`/api/v2/tasks/archived?projectId=${projectId}`);
  expect(new Set(namesOf(archive))).toEqual(new Set(['Dig', 'Sow']));
  expect(await namesOn(projectId)).toEqual(['Paint']);
  const history = list((await ann.get(`/api/v2/task-feed-items?projectId=${projectId}`)).body['taskFeedItems']);
  const deleted = history.filter(({ type }) => type === 'GROUP_DELETE').map(({ data }) => (data as Json)['value']);
  expect(new Set(deleted)).toEqual(new Set(['Beds', 'Herbs']));

  const id = await ann.create('PROJECT', { ...projectDefaults(), name: 'Copy' });
  await ann.send('IMPORT_TEMPLATE_INTO_PROJECT', { templateProjectId: projectId, destinationProjectId: id });
  expect(await namesOn(id)).toEqual(['Paint']);
});

test('what comes into a category that somebody deletes meanwhile is in the archive with it', async () => {
  const moved = await addTask('Dig', shed);
  const below = await addTask('Paint', shed);
  await ann.update('GROUP', beds, deletion);
  await ann.update('TASK', moved, set('groupId', herbs));
  expect(await task(moved)).toMatchObject({ status: 'ARCHIVED', groupId: herbs, archivedBy: ann.userId });
  await ann.update('GROUP', shed, set('parentId', herbs));
  expect(await task(below)).toMatchObject({ status: 'ARCHIVED', groupId: shed });
});

test.each([
  ['from the archive', set('status', 'IN_PROGRESS')],
  ['after its deletion', set('deleted', false)],
])('a task that comes back %s stands without the category that was deleted', async (_, comeBack) => {
  const id = await addTask('Dig', beds);
  if (comeBack.path === '/deleted') await ann.update('TASK', id, set('deleted', true));
  await ann.update('GROUP', beds, deletion);
  await ann.update('TASK', id, comeBack);
  expect(await task(id)).toMatchObject({ groupId: null, deleted: false });
});

test('tasks of categories that an earlier version has deleted come to light in the archive', async () => {
  const ids = [await addTask('Dig', beds), await addTask('Sow', herbs), await addTask('Paint', shed)];
  const archivedAt = '2026-01-02T03:04:05.000Z';
  service.core.change(ann, (work) =>
    work.update('GROUP', beds, [deletion, set('archivedAt', archivedAt), set('archivedBy', ann.userId)], {
      isWhole: true,
    }),
  );
  await ann.news();
  Array.from(upgradeData(service.core));
  const stamps = { status: 'ARCHIVED', archivedAt, archivedBy: ann.userId };
  expect(await Promise.all(ids.map(task))).toMatchObject([stamps, stamps, { status: 'NOT_STARTED' }]);
  const told = (await ann.news()).flatMap(({ type, data }) => (type === 'UPDATE_ENTITY' ? data.id : []));
  expect(told).toEqual(expect.arrayContaining([ids[0], ids[1], herbs]));
});
