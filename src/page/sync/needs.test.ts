/*
 * Checks when missing tasks are asked for, when a finished answer counts and what makes it lapse,
 * with a whole client started anew before each test. Calls to needs answer at once whether
 * everything is here, while the request itself goes out a turn later, so the tests poll for its
 * path. Answering a request takes it off the list that paths reads, which is why a later check
 * sees only what was asked since.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { Events } from '../base/halvoran/events';
import { startTestClient, type TestClient } from './test_client';
import { MemoryBridge } from './storage/memory_bridge';

let client: TestClient;
const paths = (): string[] => client.api.asked.map(({ path }) => path);

beforeEach(async () => {
  client = await startTestClient(new MemoryBridge());
});

test('what is named in one turn is fetched with one request, and once', async () => {
  const { needs } = client.entityManager;
  const changed = vi.fn();
  needs.on('changed', changed);
  expect(needs.tasks(['a', 'b'])).toBe(false);
  // b is already waiting for the next request, so only c is added to it.
  expect(needs.tasks(['b', 'c'])).toBe(false);
  await expect.poll(paths).toEqual(['tasks/a,b,c']);
  // a has been asked for but not answered, so this stays false and sends nothing more.
  expect(needs.tasks(['a'])).toBe(false);
  client.api.answer({ status: 200, body: { tasks: [{ _id: 'a', name: 'A' }], sequenceNumber: 1 } });
  expect(client.entityManager.getCollection('TASK').get('a')?.get('name')).toBe('A');
  expect(changed).toHaveBeenCalledOnce();
  // The service gives neither of the others: they aren't there for this person.
  expect(needs.tasks(['a', 'b', 'c'])).toBe(true);
  // Branches are never looked up among what is held; only an answer of the service makes this
  // true.
  expect(needs.branchesOf(['a'])).toBe(false);
  await expect.poll(paths).toEqual(['branches/a']);
});

test('after a load of everything it is told that it is worth asking again, also where nothing had to be fetched before', () => {
  const { entityManager } = client;
  entityManager.loadEntities({ data: { tasks: [{ _id: 'a' }] } });
  // Needed although a is held: the first call to tasks also starts the listening for app:reloaded.
  expect(entityManager.needs.tasks(['a'])).toBe(true);
  const changed = vi.fn();
  entityManager.needs.on('changed', changed);
  Events.trigger('app:reloaded');
  expect(changed).toHaveBeenCalledOnce();
});

test('what has gone out of sight is asked for again when it is shown again', async () => {
  const { entityManager, api } = client;
  entityManager.needs.tasks(['a']);
  await expect.poll(paths).toEqual(['tasks/a']);
  api.answer({ status: 200, body: { tasks: [{ _id: 'a', version: 1 }], sequenceNumber: 1 } });
  // Finding a held also forgets its earlier answer, which lets the next call ask anew once it is
  // gone.
  expect(entityManager.needs.tasks(['a'])).toBe(true);
  const hide = (sequenceNumber: number): void => {
    const message = { _id: 'm', timestamp: '2026-01-01T00:00:00.000Z', userId: 'u2', sequenceNumber };
    entityManager.applyServerMessage({ ...message, type: 'DELETE_ENTITY', data: { type: 'TASK', id: 'a' } });
  };
  hide(2);
  expect(entityManager.needs.tasks(['a'])).toBe(false);
  await expect.poll(paths).toEqual(['tasks/a']);
  // Now it goes while the answer with it is on the way.
  hide(4);
  // The answer stands at 3 but the removal came with 4, so a is not marked as answered and can be
  // asked for again.
  api.answer({ status: 200, body: { tasks: [{ _id: 'a', version: 1 }], sequenceNumber: 3 } });
  expect(entityManager.needs.tasks(['a'])).toBe(false);
  await expect.poll(paths).toEqual(['tasks/a']);
});

test('without a connection nothing is asked for until it is back', async () => {
  const { needs } = client.entityManager;
  needs.tasks(['a']);
  await expect.poll(paths).toEqual(['tasks/a']);
  client.api.answer({ status: 0 });
  // Status 0 starts a rest of 30 seconds in which calls answer false without sending anything.
  expect([needs.tasks(['a']), needs.isCutOff]).toEqual([false, true]);
  // Plays a screen that draws again on every change; coming online ends the rest early and
  // triggers it.
  needs.on('changed', () => void needs.tasks(['a']));
  Events.trigger('app:network', 'online');
  await expect.poll(paths).toEqual(['tasks/a']);
});

test('what was refused is asked for again once the person belongs to another board', async () => {
  const { entityManager, api } = client;
  entityManager.needs.tasks(['a']);
  await expect.poll(paths).toEqual(['tasks/a']);
  // An empty list with status 200 is still an answer: a isn't there, so nothing more is to be
  // waited for.
  api.answer({ status: 200, body: { tasks: [], sequenceNumber: 1 } });
  expect(entityManager.needs.tasks(['a'])).toBe(true);
  // A board that comes in touches the members, and with that the finished answers are forgotten.
  entityManager.loadEntities({ data: { projects: [{ _id: 'p' }] } });
  expect(entityManager.needs.tasks(['a'])).toBe(false);
});

test('of a public board that the person has not opened nobody tells, so its tasks are fetched again after a while', async () => {
  const { entityManager, api } = client;
  const { needs } = entityManager;
  const board = { _id: 'p', version: 1, visibility: 'PUBLIC' };
  const nameOf = (id: string): unknown => entityManager.getCollection('TASK').get(id)?.get('name');
  const answer = (version: number, ...ids: string[]): void => {
    const tasks = ids.map((_id) => ({ _id, name: `Version ${version}`, version, projectId: 'p' }));
    api.answer({ status: 200, body: { projects: [board], tasks, sequenceNumber: 1 } });
  };
  entityManager.loadEntities({ data: { users: [{ _id: 'u1' }], projects: [{ _id: 'own' }] } });
  // This one was never fetched through needs, so by time alone it would be due at once; it is left
  // out because its board isn't public.
  entityManager.loadEntities({ data: { tasks: [{ _id: 'told', projectId: 'own' }] } });
  needs.tasks(['a', 'b', 'told']);
  await expect.poll(paths).toEqual(['tasks/a,b']);
  answer(1, 'a', 'b');
  expect(needs.tasks(['a', 'b', 'told'])).toBe(true);
  expect(paths()).toEqual([]);

  // Only Date is faked, since polling needs real timers. 60 seconds are well past the 30 after
  // which a fetched task is due again.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  expect(needs.tasks(['a', 'b', 'told'])).toBe(true);
  // Read without polling, because a renewal is sent within the call itself and the tasks held
  // meanwhile still count as here.
  expect(paths()).toEqual(['tasks/a,b']);
  answer(2, 'a');
  expect(nameOf('a')).toBe('Version 2');
  // Whether it has gone from sight is told by its own address.
  expect(paths()).toEqual(['TASK/b']);
  api.answer({ status: 404 });
  await expect.poll(() => nameOf('b')).toBeUndefined();
});
