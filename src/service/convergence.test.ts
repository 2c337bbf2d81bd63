import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { minuteMs } from '../shared/days';
import { groupDefaults } from '../shared/protocol/fields/group';
import { taskDefaults } from '../shared/protocol/fields/task';
import type { ProjectPermissionGroup } from '../shared/protocol/fields/project';
import type { EntityKind } from '../shared/protocol/kinds';
import type { ServerMessageRecord } from '../shared/protocol/message';
import type { Patch } from '../shared/protocol/patch';
import { PatchBuilder } from '../shared/protocol/patch_builder';
import { StorageFault } from './core/storage';
import { SqliteStorage } from './storage/sqlite_storage';
import { Replica } from './test_replica';
import { type Json, set, startTestService, type TestClient, type TestService } from './test_service';

let service: TestService;
beforeEach(async () => {
  service = await startTestService();
});
afterEach(() => service.close());

/** A small generator with a seed: a failing run can be repeated. */
function random(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff;
    return state / 0x7fffffff;
  };
}

const steps: Record<
  string,
  (by: TestClient, world: World, pick: <T>(list: readonly T[]) => T | undefined) => Promise<unknown>
> = {
  createTask: async (by, world, pick) => {
    const attributes = {
      ...taskDefaults(),
      name: 'task',
      projectId: world.projectId,
      groupId: pick(world.groups) ?? null,
    };
    const _id = randomUUID();
    world.tasks.push(_id);
    return by.sync(
      by.message('CREATE_ENTITY', { type: 'TASK', attributes: { ...attributes, _id, createdAt: now() }, version: 1 }),
    );
  },
  createGroup: async (by, world, pick) => {
    const parentId = pick([...world.groups, null]) ?? null;
    const attributes = {
      ...groupDefaults(),
      name: 'category',
      projectId: world.projectId,
      parentId,
      _id: randomUUID(),
      createdAt: now(),
    };
    world.groups.push(attributes._id);
    return by.sync(by.message('CREATE_ENTITY', { type: 'GROUP', attributes, version: 1 }));
  },
  status: async (by, world, pick) => {
    const status = pick(['NOT_STARTED', 'IN_PROGRESS', 'COMPLETED', 'ARCHIVED']);
    return update(by, 'TASK', pick(world.tasks), [set('status', status)]);
  },
  notes: async (by, world, pick) => {
    const texts = ['', '<p>a</p>', '<p>a b</p>', '<p>a</p><p>c</p>', '<h2>b</h2>'];
    const patches = new PatchBuilder().rewrite('richNotes', pick(texts) ?? '', pick(texts)).getPatches();
    return update(by, 'TASK', pick(world.tasks), patches);
  },
  assign: async (by, world, pick) => {
    const userId = pick(world.people) ?? by.userId;
    const value = { userId, byUserId: by.userId, addedAt: now() };
    return update(by, 'TASK', pick(world.tasks), new PatchBuilder().add('assigned', value, { userId }).getPatches());
  },
  unassign: async (by, world, pick) =>
    update(
      by,
      'TASK',
      pick(world.tasks),
      new PatchBuilder().removeByObject('assigned', { userId: pick(world.people) }).getPatches(),
    ),
  style: async (by, world, pick) =>
    update(by, 'GROUP', pick(world.groups), [set('style', pick(['STYLE_1', 'STYLE_2', 'STYLE_3']))]),
  archiveGroup: async (by, world, pick) =>
    update(by, 'GROUP', pick(world.groups), [set('archived', pick([true, false]))]),
  deleteTask: async (by, world, pick) => update(by, 'TASK', pick(world.tasks), [set('deleted', pick([true, false]))]),
  tag: async (by, world, pick) =>
    update(by, 'TASK', pick(world.tasks), new PatchBuilder().add('tags', pick(['a', 'b', 'c']) ?? 'a').getPatches()),
  due: async (by, world, pick) => {
    const date = pick([
      null,
      { date: '2026-05-04T00:00:00.000Z', hasTime: false },
      { date: '2026-05-05T08:00:00.000Z', hasTime: true },
    ]);
    return update(by, 'TASK', pick(world.tasks), [set('dueAt', date)]);
  },
  rename: async (by, world, pick) =>
    update(by, 'PROJECT', world.projectId, [set('name', pick(['one', 'two', 'three']))]),
  role: async (by, world, pick) => {
    const group = pick(['ADMIN', 'DEFAULT', 'READ_ONLY'] as const) ?? 'ADMIN';
    const patches = new PatchBuilder()
      .updateByObject('members', { userId: pick(world.people.slice(1)) }, 'permissionGroup', group)
      .getPatches();
    return update(by, 'PROJECT', world.projectId, patches);
  },
  archiveBoard: async (by, world, pick) =>
    update(by, 'PROJECT', world.projectId, [set('archived', pick([true, false, false]))]),
};

/** People come and go while tasks move between two boards. */
const moveSteps: typeof steps = {
  createTask: async (by, world, pick) =>
    steps['createTask']?.(by, { ...world, projectId: pick(world.boards) ?? '' }, pick),
  createGroup: async (by, world, pick) =>
    steps['createGroup']?.(by, { ...world, projectId: pick(world.boards) ?? '' }, pick),
  assign: async (by, world, pick) => steps['assign']?.(by, world, pick),
  rename: async (by, world, pick) => update(by, 'TASK', pick(world.tasks), [set('name', pick(['a', 'b', 'c']))]),
  move: async (by, world, pick) =>
    update(by, 'TASK', pick(world.tasks), [set('projectId', pick(world.boards)), set('groupId', null)]),
  takeOut: async (by, world, pick) =>
    update(by, 'TASK', pick(world.tasks), [set('projectId', null), set('groupId', null)]),
  remove: async (by, world, pick) => {
    const patches = new PatchBuilder().removeByObject('members', { userId: world.people[1] }).getPatches();
    return update(by, 'PROJECT', pick(world.boards), patches);
  },
  invite: async (by, world, pick) =>
    by.sync(by.message('ADD_PROJECT_MEMBERS', { projectId: pick(world.boards) ?? '', members: [invite] })),
  deleteBoard: async (by, world, pick) =>
    update(by, 'PROJECT', pick(world.boards), [set('deleted', pick([true, false, false]))]),
};

const mapSteps: typeof steps = {
  branch: async (by, world, pick) => createItem(by, world, { type: 'node', parentId: pick(world.groups) ?? null }),
  relationship: async (by, world, pick) =>
    createItem(by, world, { type: 'relationship', sourceId: pick(world.groups), targetId: pick(world.groups) }),
  category: async (by, world, pick) =>
    createItem(by, world, { type: 'category', categoryMembers: [pick(world.groups), pick(world.groups)] }),
  text: async (by, world, pick) => update(by, 'PAPER_ITEM', pick(world.groups), [set('text', pick(['a', 'b']))]),
  delete: async (by, world, pick) => update(by, 'PAPER_ITEM', pick(world.tasks), [set('deleted', true)]),
  undo: async (by, world, pick) => update(by, 'PAPER_ITEM', pick(world.tasks), [set('deleted', false)]),
  style: async (by, world, pick) =>
    update(by, 'PAPER_ITEM', pick(world.groups), [set('textColour', pick(['#ff0000', null]))]),
  cascade: async (by, world, pick) => by.sync(by.message('CASCADE_STYLES', { paperItemId: pick(world.groups) ?? '' })),
  positions: async (by, world, pick) => {
    const paperItems = [pick(world.groups), pick(world.groups)].map((id) => ({
      paperItemId: id ?? '',
      relative: { x: 1, y: 2 },
      from: pick([null, undefined]),
    }));
    return by.sync(by.message('SYNC_POSITIONS', { paperId: world.projectId, paperItems }));
  },
  importance: async (by, world, pick) =>
    by.sync(
      by.message('UPDATE_IMPORTANCE', {
        paperId: world.projectId,
        paperItemAId: pick(world.groups) ?? '',
        paperItemAImportance: 2,
        paperItemBId: pick(world.groups) ?? '',
        paperItemBImportance: 0.5,
      }),
    ),
  archive: async (by, world, pick) =>
    update(by, 'PAPER', world.projectId, [set('archived', pick([true, false, false]))]),
  publish: async (by, world, pick) =>
    update(by, 'PAPER', world.projectId, [set('visibility', pick(['PUBLIC', 'PRIVATE']))]),
};

/** Of a map that two share, one sees tasks on boards that only the other works on. */
const shownSteps: typeof steps = {
  rename: async (by, world, pick) => moveSteps['rename']?.(by, world, pick),
  move: async (by, world, pick) => moveSteps['move']?.(by, world, pick),
  takeOut: async (by, world, pick) => moveSteps['takeOut']?.(by, world, pick),
  createTask: async (by, world, pick) => moveSteps['createTask']?.(by, world, pick),
  createGroup: async (by, world, pick) => moveSteps['createGroup']?.(by, world, pick),
  style: async (by, world, pick) => steps['style']?.(by, world, pick),
  deleteTask: async (by, world, pick) => steps['deleteTask']?.(by, world, pick),
  file: async (by, world, pick) => update(by, 'TASK', pick(world.tasks), [set('groupId', pick(world.groups))]),
  renameBoard: async (by, world, pick) => update(by, 'PROJECT', pick(world.boards), [set('name', pick(['a', 'b']))]),
  open: async (by, world, pick) =>
    update(by, 'PROJECT', pick(world.boards), [set('visibility', pick(['PUBLIC', 'PUBLIC', 'PRIVATE']))]),
  lock: async (by, world, pick) => {
    const path = `/api/v2/projects/${pick(world.boards)}/public-password`;
    return by.post(path, { password: pick(['', '', 'secret']) });
  },
  archiveBoard: async (by, world, pick) =>
    update(by, 'PROJECT', pick(world.boards), [set('archived', pick([true, false, false]))]),
  deleteBoard: async (by, world, pick) => moveSteps['deleteBoard']?.(by, world, pick),
  show: async (by, world, pick) => show(by, world, pick),
  showMore: async (by, world, pick) => show(by, world, pick),
  hide: async (by, world, pick) => {
    const patches = new PatchBuilder().removeByObject('linkedEntities', { entityId: pick(world.tasks) }).getPatches();
    return update(by, 'PAPER_ITEM', pick(world.branches), patches);
  },
  deleteBranch: async (by, world, pick) =>
    update(by, 'PAPER_ITEM', pick(world.branches), [set('deleted', pick([true, false, false]))]),
};

async function show(by: TestClient, world: World, pick: <T>(list: readonly T[]) => T | undefined): Promise<unknown> {
  const entityId = pick(world.tasks) ?? '';
  const patches = new PatchBuilder().add('linkedEntities', { entityId, entityType: 'TASK' }, { entityId }).getPatches();
  return entityId && update(by, 'PAPER_ITEM', pick(world.branches), patches);
}

/** `groups` are the items that others may hang on, `tasks` all of them. */
async function createItem(by: TestClient, world: World, given: Json): Promise<unknown> {
  const _id = randomUUID();
  world.tasks.push(_id);
  if (given['type'] === 'node') world.groups.push(_id);
  const attributes = { _id, paperId: world.projectId, importance: 1, text: '', createdAt: now(), ...given };
  return by.sync(by.message('CREATE_ENTITY', { type: 'PAPER_ITEM', attributes, version: 1 }));
}

interface World {
  projectId: string;
  boards: string[];
  people: string[];
  tasks: string[];
  groups: string[];
  branches: string[];
}

const now = (): string => new Date().toISOString();

async function update(by: TestClient, type: EntityKind, id: string | undefined, patches: Patch[]): Promise<unknown> {
  return id && by.sync(by.message('UPDATE_ENTITY', { type, id, patches }));
}

async function play(
  seed: number,
  moves: typeof steps,
  boards: string[],
  ann: TestClient,
  bob: TestClient,
  shown?: { paperId: string; branches: string[]; tasks: string[] },
): Promise<void> {
  const next = random(seed);
  const pick = <T>(list: readonly T[]): T | undefined => list[Math.floor(next() * list.length)];
  const clients = [ann, bob, await ann.another()];
  const paperIds = shown ? [shown.paperId] : boards;
  const replicas = await Promise.all(
    clients.map((client) => Replica.of(client, { paperIds, projectIds: shown && client === bob ? [] : boards })),
  );
  const world: World = {
    projectId: boards[0] ?? '',
    boards,
    people: [ann.userId, bob.userId],
    tasks: shown?.tasks ?? [],
    groups: [],
    branches: shown?.branches ?? [],
  };
  const names = Object.keys(moves);
  const done: string[] = [];
  for (let count = 0; count < 60; count++) {
    const name = pick(names) ?? '';
    const by = pick([ann, ann, bob]) ?? ann;
    done.push(`${by === ann ? 'ann' : 'bob'} ${name}`);
    await moves[name]?.(by, world, pick);
    if (next() < 0.3) await pick(replicas)?.catchUp();
  }
  for (const replica of replicas) {
    await replica.catchUp();
    expect({ done, differences: await replica.differences() }).toEqual({ done, differences: [] });
  }
  expect(service.logged.filter((line) => line.includes(' at '))).toEqual([]);
}

const invite = {
  _id: randomUUID(),
  userId: null,
  email: 'bob@example.org',
  fullname: 'Bob',
  permissionGroup: 'DEFAULT',
};

test.for([1, 2, 3, 4, 5])(
  'whatever people do to a task board, all clients end with what the service holds (seed %i)',
  async (seed) => {
    const [ann, bob] = [await service.signUp('ann'), await service.signUp('bob')];
    const projectId = await ann.createBoard('Shared');
    expect(await ann.send('ADD_PROJECT_MEMBERS', { projectId, members: [invite] })).toMatchObject({ status: 200 });
    await play(seed, steps, [projectId], ann, bob);
  },
);

test.for([1, 2, 3, 4, 5])(
  'whatever people do to a mind map, all clients end with what the service holds (seed %i)',
  async (seed) => {
    const [ann, bob] = [await service.signUp('ann'), await service.signUp('bob')];
    const paperId = await ann.create('PAPER', { name: 'Shared', type: 'NORMAL', visibility: 'PRIVATE' });
    expect(await ann.send('ADD_PAPER_MEMBERS', { paperId, members: [invite] })).toMatchObject({ status: 200 });
    await play(seed, mapSteps, [paperId], ann, bob);
  },
);

test.for([1, 2, 3, 4, 5, 6, 7, 8])(
  'whoever comes and goes, clients hold all that their person sees (seed %i)',
  async (seed) => {
    const [ann, bob] = [await service.signUp('ann'), await service.signUp('bob')];
    const boards = [await ann.createBoard('One'), await ann.createBoard('Two')];
    expect(await ann.send('ADD_PROJECT_MEMBERS', { projectId: boards[0] ?? '', members: [invite] })).toMatchObject({
      status: 200,
    });
    await play(seed, moveSteps, boards, ann, bob);
  },
);

test.for([1, 2, 3, 4, 5, 6, 7, 8])(
  'whoever sees tasks of public boards on a map holds them as they are, and no longer than they see them (seed %i)',
  async (seed) => {
    const [ann, bob] = [await service.signUp('ann'), await service.signUp('bob')];
    const boards = [await ann.createBoard('One'), await ann.createBoard('Two')];
    const paperId = await ann.createMap('Shared');
    await ann.invite('PAPER', paperId, 'bob');
    const tasks: string[] = [];
    const branches: string[] = [];
    for (const projectId of boards) {
      expect(await ann.update('PROJECT', projectId, set('visibility', 'PUBLIC'))).toMatchObject({ status: 200 });
      const entityId = await ann.createTask({ name: 'task', projectId });
      const linkedEntities = [{ entityId, entityType: 'TASK' }];
      branches.push(await ann.createBranch({ paperId, linkedEntities }));
      tasks.push(entityId);
    }
    await play(seed, shownSteps, boards, ann, bob, { paperId, branches, tasks });
  },
);

test('whoever sees one task of a public board on a map is not told whenever somebody works on the others', async () => {
  const [ann, bob] = [await service.signUp('ann'), await service.signUp('bob')];
  const projectId = await ann.createBoard('Public');
  await ann.update('PROJECT', projectId, set('visibility', 'PUBLIC'));
  const [shown = '', ...others] = await Promise.all(
    ['shown', 'first', 'second'].map((name) => ann.createTask({ name, projectId })),
  );
  const paperId = await ann.createMap('Shared');
  await ann.invite('PAPER', paperId, 'bob');
  await ann.createBranch({ paperId, linkedEntities: [{ entityId: shown, entityType: 'TASK' }] });
  await bob.news();
  // Who changed a board last is noted once a minute.
  service.clock.aheadMs += 2 * minuteMs;
  await ann.update('TASK', others[0] ?? '', set('name', 'renamed'));
  await ann.create('DEPENDENCY', { projectId, predecessorTaskId: others[0], successorTaskId: others[1] });
  expect(await bob.news()).toEqual([]);
  await ann.update('TASK', shown, set('name', 'renamed'));
  expect(await bob.news()).toHaveLength(1);
});

test('categories come and go with the tasks of a member who sees no others', async () => {
  const [ann, bob] = [await service.signUp('ann'), await service.signUp('bob')];
  const projectId = await ann.createBoard('Shared');
  const createGroup = (name: string, parentId: string | null): Promise<string> =>
    ann.create('GROUP', { ...groupDefaults(), name, projectId, parentId });
  const top = await createGroup('top', null);
  const [low, other] = [await createGroup('low', top), await createGroup('other', null)];
  const role = (permissionGroup: ProjectPermissionGroup): Patch[] =>
    new PatchBuilder()
      .updateByObject('members', { userId: bob.userId }, 'permissionGroup', permissionGroup)
      .getPatches();
  const bobsWork = { userId: bob.userId, byUserId: ann.userId, addedAt: now() };
  await ann.send('ADD_PROJECT_MEMBERS', { projectId, members: [invite] });
  const replica = await Replica.of(bob, { projectIds: [projectId] });
  const sees = async (): Promise<string[]> => {
    await replica.catchUp();
    expect(await replica.differences()).toEqual([]);
    const names = [...replica.entities.values()].map(({ kind, attributes }) => kind === 'GROUP' && attributes['name']);
    return names.filter(Boolean).map(String).toSorted();
  };
  await ann.update('PROJECT', projectId, ...role('ASSIGNED_TASKS'));
  expect(await sees()).toEqual([]);

  const taskId = await ann.createTask({ name: 'For Bob', projectId, groupId: low, assigned: [bobsWork] });
  expect(await sees()).toEqual(['low', 'top']);
  await ann.update('TASK', taskId, set('deleted', true));
  expect(await sees()).toEqual([]);
  await ann.update('GROUP', top, set('name', 'renamed'));
  await ann.update('TASK', taskId, set('deleted', false));
  expect(await sees()).toEqual(['low', 'renamed']);
  await ann.update('GROUP', low, set('deleted', true));
  expect(await sees()).toEqual([]);
  await ann.update('GROUP', low, set('deleted', false));
  expect(await sees()).toEqual(['low', 'renamed']);
  await ann.update('TASK', taskId, set('groupId', other));
  expect(await sees()).toEqual(['other']);
  await ann.update(
    'TASK',
    taskId,
    ...new PatchBuilder().removeByObject('assigned', { userId: bob.userId }).getPatches(),
  );
  expect(await sees()).toEqual([]);
  await ann.update('TASK', taskId, ...new PatchBuilder().add('assigned', bobsWork).getPatches());
  expect(await sees()).toEqual(['other']);
  await ann.send('CONVERT_TASK_TO_GROUP', { taskId });
  expect(await sees()).toEqual([]);
});

test('batches let others in between two messages, and a client has each of its messages applied once', async () => {
  service.close();
  service = await startTestService(undefined, [], undefined, 0);
  const [ann, bob] = [await service.signUp('ann'), await service.signUp('bob')];
  const projectId = await ann.createBoard('Shared');
  await ann.send('ADD_PROJECT_MEMBERS', { projectId, members: [invite] });
  const taskId = await ann.createTask({ name: 'Start', projectId });
  const replicas = await Promise.all([ann, bob].map((client) => Replica.of(client, { projectIds: [projectId] })));
  const renamings = (by: TestClient, count: number): Json[] =>
    Array.from({ length: count }, (_, index) =>
      by.message('UPDATE_ENTITY', {
        type: 'TASK',
        id: taskId,
        patches: [set('name', `${by === ann ? 'ann' : 'bob'} ${index}`)],
      }),
    );
  const [long, short, next] = [renamings(ann, 20), renamings(bob, 1), renamings(ann, 1)];
  const sent = [ann.sync(...long), ann.sync(...long), ann.sync(...next), bob.sync(...short)];
  expect(await Promise.all(sent)).toEqual([204, 204, 204, 204]);
  const news = (await ann.get('/api/v2/messages?start=2')).body['messages'] as ServerMessageRecord[];
  const told = news.flatMap(({ type, data }) =>
    type === 'UPDATE_ENTITY' && data.id === taskId ? data.patches.map(({ value }) => value) : [],
  );
  expect(told.filter((name) => name !== 'bob 0')).toEqual([...long.map((_, index) => `ann ${index}`), 'ann 0']);
  expect(told.indexOf('bob 0')).toBeLessThan(20);
  for (const replica of replicas) {
    await replica.catchUp();
    expect(await replica.differences()).toEqual([]);
  }
});

test('a batch that a full disk breaks off in its middle comes again, and each of its messages is applied once', async () => {
  service.close();
  const storage = new SqliteStorage(':memory:');
  service = await startTestService(storage, [], undefined, 0);
  const ann = await service.signUp('ann');
  const projectId = await ann.createBoard('Plan');
  const start = { date: '2026-05-04T00:00:00.000Z', hasTime: false };
  const repeating = { projectId, dueAt: start, repeats: { type: 'DAY', frequency: 1, start } };
  const names = ['a', 'b', 'c', 'd', 'e', 'f'];
  const ids: string[] = [];
  for (const name of names) ids.push(await ann.createTask({ name, ...repeating }));
  const replica = await Replica.of(ann, { projectIds: [projectId] });

  const write = storage.writeEntity.bind(storage);
  let writes = 0;
  vi.spyOn(storage, 'writeEntity').mockImplementation((...given) => {
    if (++writes === 9 || writes === 20) throw new StorageFault('disk full');
    write(...given);
  });
  const messages = ids.flatMap((id) => [
    ann.message('UPDATE_ENTITY', { type: 'TASK', id, patches: [set('status', 'COMPLETED')] }),
    ann.message('DUPLICATE_TASK', { taskId: id, projectId }),
  ]);
  const statuses: number[] = [];
  for (let time = 0; time < 3; time++) statuses.push(await ann.sync(...messages));
  expect(statuses).toEqual([500, 500, 204]);

  const tasks = (await ann.entity('projects', projectId)).body['tasks'] as Json[];
  // Each with its next turn and its copy.
  expect(tasks.map(({ name }) => String(name)).toSorted()).toEqual(names.flatMap((name) => [name, name, name]));
  await replica.catchUp();
  expect(await replica.differences()).toEqual([]);
});
