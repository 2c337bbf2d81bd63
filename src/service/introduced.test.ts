/*
 * Compares what an open client has gathered about people from its messages with what a fresh start
 * would tell it at the same moment. The table of happenings is checked with a map of people kept
 * by hand, the other tests let a Replica follow the messages. The windows are opened before the
 * change under test, since a later start would learn of the people anyway.
 */
import { beforeEach, expect, test } from 'vitest';
import type { ServerMessageRecord } from '../shared/protocol/message';
import type { Patch } from '../shared/protocol/patch';
import { PatchBuilder } from '../shared/protocol/patch_builder';
import { ann, bob, service } from './test_people';
import { Replica } from './test_replica';
import { add, type Json, list, set, type TestClient } from './test_service';

let cleo: TestClient;
beforeEach(async () => {
  cleo = await service.signUp('cleo');
  await ann.send('ADD_CONTACTS', { emails: ['bob@example.org', 'cleo@example.org'] });
});

const given = ({ userId }: TestClient): Json => ({ userId, byUserId: ann.userId, addedAt: '2026-01-01T00:00:00.000Z' });
/**
 * Ids are left out and the order is levelled by sorting. An absent title turns into null within
 * the JSON, so that missing and null count as the same, while two equal faces still count as two.
 */
const facesIn = (users: unknown): string[] =>
  list(users)
    .map(({ fullname, email, jobTitle }) => JSON.stringify([fullname, email, jobTitle]))
    .toSorted();

/** What Bob's window, which is open all the time, makes of a message: the people in it, or in what it has to load. */
async function peopleIn({ type, data }: ServerMessageRecord): Promise<Json[]> {
  if (type === 'CREATE_ENTITY' && data.type === 'USER') return [data.attributes];
  if (type === 'UPDATE_ENTITY' && data.type === 'USER') {
    // The path without its slash serves as the name of the attribute: /jobTitle with 'Gardener'
    // becomes { jobTitle: 'Gardener' }. This fits patches that set a whole attribute; a deeper
    // path would end up as a key with a slash in it.
    return [{ _id: data.id, ...Object.fromEntries(data.patches.map(({ path, value }) => [path.slice(1), value])) }];
  }
  // The message names just the entity, so its people are fetched as the window would do. The id is
  // looked up among tasks whatever its type, so a happening that reloads something else needs more
  // here.
  return type === 'RELOAD_ENTITY' ? list((await bob.entity('tasks', data.id)).body['users']) : [];
}

/** To a board with Bob on which Cleo never was. */
async function bringTaskOfCleo(...patches: Patch[]): Promise<string> {
  const [garden, yard] = [await ann.createBoard('Garden'), await ann.createBoard('Yard')];
  await ann.invite('PROJECT', garden, 'cleo');
  await ann.invite('PROJECT', yard, 'bob');
  const taskId = await cleo.createTask({ name: 'Dig', projectId: garden });
  // Cleo has to make the task while it stands on Garden, where she is a member. The further
  // patches travel in the same update as the move, so Bob meets the task and its new state in one
  // step.
  await ann.update('TASK', taskId, set('projectId', yard), ...patches);
  return taskId;
}

/** Each makes ready what Bob's window begins with, and answers what happens then. Bob and Cleo don't know each other. */
const happenings: Record<string, () => Promise<() => Promise<unknown>>> = {
  'his task is given to somebody else, too': async () => {
    const taskId = await ann.createTask({ name: 'Dig', assigned: [given(bob)] });
    return () => ann.update('TASK', taskId, add('assigned', given(cleo)));
  },
  'he is given a new task together with somebody': () =>
    Promise.resolve(() => ann.createTask({ name: 'Dig', assigned: [given(bob), given(cleo)] })),
  'his task leaves a board on which its maker never was': async () => {
    const taskId = await bringTaskOfCleo(add('assigned', given(bob)));
    return () => ann.update('TASK', taskId, set('projectId', null));
  },
  'he takes a task for himself from such a board': async () => {
    const taskId = await bringTaskOfCleo();
    const change = bob.message('UPDATE_ENTITY', { type: 'TASK', id: taskId, patches: [set('projectId', null)] });
    return () => bob.sync(change);
  },
  'somebody joins a board that he only visits': async () => {
    const boardId = await ann.createBoard('Garden');
    await ann.update('PROJECT', boardId, set('visibility', 'PUBLIC'));
    await bob.update('USER', bob.userId, add('publicProjects', { projectId: boardId }));
    return () => ann.invite('PROJECT', boardId, 'cleo');
  },
  'somebody in a team of his plan gets another title': async () => {
    const members = [{ userId: cleo.userId }];
    await ann.create('USER_GROUP', { name: 'Gardeners', visibility: 'PLAN_MEMBERS', members });
    // The plan is written straight into the core instead of being sent by a client. Ann and Bob
    // get the same teamOwner; Cleo doesn't, and is tied to them through the group alone.
    service.core.change(ann, (work) => {
      for (const { userId } of [ann, bob]) work.update('USER', userId, [set('teamOwner', ann.userId)]);
    });
    return () => cleo.update('USER', cleo.userId, set('jobTitle', 'Gardener'));
  },
};

test.each(Object.entries(happenings))(
  'who has a window open when %s knows whom a new one would',
  async (_, prepare) => {
    const happen = await prepare();
    const known = new Map(list((await bob.init())['users']).map((user) => [user['_id'], user]));
    // News left over from the preparation is fetched and dropped, so that the loop below sees what
    // the happening itself brings.
    await bob.news();
    await happen();
    for (const message of await bob.news()) {
      // An update holds nothing but the changed attributes, so it is laid over what is known: a
      // new title must not cost the person their name. For somebody unknown there is nothing to
      // spread, and the message has to bring it all.
      for (const user of await peopleIn(message)) known.set(user['_id'], { ...known.get(user['_id']), ...user });
    }
    const faces = facesIn([...known.values()]);
    expect(faces).toEqual(facesIn((await bob.init())['users']));
    // Both sides would also be equal if both lacked Cleo, so she is looked for separately.
    expect(faces.join()).toContain('cleo');
  },
);

test('who sees a task of a public board on a map learns whom it is given to', async () => {
  const projectId = await ann.createBoard('Garden');
  await ann.update('PROJECT', projectId, set('visibility', 'PUBLIC'));
  await ann.invite('PROJECT', projectId, 'cleo');
  const taskId = await ann.createTask({ name: 'Dig', projectId });
  const paperId = await ann.createMap('Plan');
  await ann.createBranch({ paperId, linkedEntities: [{ entityId: taskId, entityType: 'TASK' }] });
  // Bob is invited to the map and not to the board, so the linked task is his way to Cleo. He gets
  // her name, while her address stays empty.
  await ann.invite('PAPER', paperId, 'bob');
  const window = await Replica.of(bob, { paperIds: [paperId] });
  await ann.update('TASK', taskId, add('assigned', given(cleo)));
  await window.catchUp();
  expect(window.entities.get(cleo.userId)?.attributes).toMatchObject({ fullname: 'cleo', email: '' });
  expect(await window.differences()).toEqual([]);
});

test('whom the description of a board mentions is known there by name, also after leaving it, and nobody else is', async () => {
  const projectId = await ann.createBoard('Garden');
  await ann.invite('PROJECT', projectId, 'cleo');
  const dee = await service.signUp('dee');
  const mentions = [cleo, dee].map(
    ({ userId }) => `<entity type="USER" id="${userId}" mention="true">@Somebody</entity>`,
  );
  await ann.update('PROJECT', projectId, set('description', `Ask ${mentions.join(' or ')}`));
  const leaving = new PatchBuilder().removeByObject('members', { userId: cleo.userId }).getPatches();
  await ann.update('PROJECT', projectId, ...leaving);
  const window = await Replica.of(bob);
  await ann.invite('PROJECT', projectId, 'bob');
  await window.catchUp();
  expect(window.entities.get(cleo.userId)?.attributes).toMatchObject({ fullname: 'cleo', email: '' });
  expect(window.entities.has(dee.userId)).toBe(false);
  expect(await window.differences()).toEqual([]);
});

test('somebody who waits has the given name for those on a board with them, and for strangers none', async () => {
  const email = 'eve@example.org';
  const [dee, fay] = [await service.signUp('dee'), await service.signUp('fay')];
  const boardId = await ann.createBoard('Garden');
  await ann.update('PROJECT', boardId, set('visibility', 'PUBLIC'));
  const windows = await Promise.all([ann, bob, cleo, dee, fay].map((client) => Replica.of(client)));
  /** In each open window, and in one that is opened now. */
  const namesOfEve = async (): Promise<string[]> => {
    // Her id is looked up by address each time, so that nothing depends on the `_id` sent with the
    // invitation being kept.
    const eveId = list((await ann.init())['users']).find((user) => user['email'] === email)?.['_id'];
    const nameIn = ({ entities }: Replica): unknown => entities.get(String(eveId))?.attributes['fullname'];
    for (const window of windows) await window.catchUp();
    // An entry holds two names, the one in the open window and the one in a fresh Replica: 'eve,
    // eve' means that they agree. A person who is missing shows as 'undefined'.
    return Promise.all(
      windows.map(async (window) => `${String(nameIn(window))}, ${String(nameIn(await Replica.of(window.client)))}`),
    );
  };
  // Whoever sends something takes in the news with its result, which a window would lack.
  const sender = await ann.another();
  const eve = { _id: 'eve', userId: null, email, fullname: 'Eve Adams', permissionGroup: 'DEFAULT' };
  await ann.sync(ann.message('ADD_PROJECT_MEMBERS', { projectId: boardId, members: [eve] }));
  // Bob and Dee know the address, which yields 'eve', the part before the @. Cleo and Fay merely
  // visit the public board and see 'Invited person'.
  for (const one of [bob, dee]) await one.sync(one.message('ADD_CONTACTS', { emails: [email] }));
  for (const one of [cleo, fay]) {
    const patches = [add('publicProjects', { projectId: boardId })];
    await one.sync(one.message('UPDATE_ENTITY', { type: 'USER', id: one.userId, patches }));
  }
  const [given, ofAddress, open] = ['Eve Adams', 'eve', 'Invited person'].map((name) => `${name}, ${name}`);
  expect(await namesOfEve()).toEqual([given, ofAddress, open, ofAddress, open]);

  // Membership outweighs both: Bob goes from 'eve' to 'Eve Adams' and Cleo from 'Invited person'
  // to the same, while Dee and Fay keep what they had.
  for (const name of ['bob', 'cleo']) await sender.invite('PROJECT', boardId, name);
  expect(await namesOfEve()).toEqual([given, given, given, ofAddress, open]);
  const change = (...patches: Patch[]): Promise<Json> => sender.update('PROJECT', boardId, ...patches);
  const leave = (userId: string): Promise<Json> =>
    change(...new PatchBuilder().removeByObject('members', { userId }).getPatches());
  await leave(bob.userId);
  expect(await namesOfEve()).toEqual([given, ofAddress, given, ofAddress, open]);
  const nameForAnn = async (): Promise<unknown> => (await namesOfEve())[0];
  // A deleted board no longer counts as shared, so even Ann falls back to the part of the address
  // until it is restored.
  await change(set('deleted', true));
  expect(await nameForAnn()).toBe(ofAddress);
  await change(set('deleted', false));
  expect(await nameForAnn()).toBe(given);
  await leave(String(list((await ann.init())['users']).find((user) => user['email'] === email)?.['_id']));
  expect(await nameForAnn()).toBe(ofAddress);
  await sender.invite('PROJECT', boardId, 'eve');
  // Once Eve has an account, the name she chose replaces the given one and both substitutes, also
  // for Dee and Fay, who are on no board with her.
  await ann.post('/auth/signup', { fullname: 'Eve', email, password: 'correct horse' });
  expect(await namesOfEve()).toEqual(windows.map(() => 'Eve, Eve'));
});
