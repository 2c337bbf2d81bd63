import { expect, test } from 'vitest';
import type { EntityStore } from '../../collection/entities';
import { Events } from '../halvoran/events';
import { Cache } from './cache';
import { forgetSignedIn } from './drafts';
import { lasting, openLasting } from './lasting';

const signedIn = (id: string): EntityStore['user'] => ({ id }) as unknown as EntityStore['user'];

/**
 * Keeps texts by _id in a Map, so onDisk lists them in the order of their first writing; a
 * rewritten text keeps its place.
 */
function aStore() {
  const texts = new Map<unknown, unknown>();
  const disk = { isFull: false };
  // Being async, it turns the error of a full disk into a rejected promise, while a change that
  // succeeds is done before the call returns.
  const change = async <T>(run: () => T): Promise<T> => {
    if (disk.isFull) throw new Error('disk I/O error');
    return run();
  };
  const of = (document: object): [id: unknown, text: unknown] => [
    Reflect.get(document, '_id'),
    Reflect.get(document, 'text'),
  ];
  const store = {
    load: () => Promise.resolve(undefined),
    find: () => Promise.resolve([...texts].map(([_id, text]) => ({ _id, text }))),
    put: (_query: object, document: object) => change(() => void texts.set(...of(document))),
    remove: (query: object) => change(() => Number(texts.delete(of(query)[0]))),
  };
  return { store, disk, onDisk: (): unknown[] => [...texts.values()] };
}

test('a draft waits for the next input of the same field, entity and person', () => {
  // Changed in place below: a Cache asks for the user's id at each call, so an existing one
  // follows whoever is signed in.
  const entityManager = { user: signedIn('ann') };
  const cache = new Cache({ entityManager });
  cache.updateTaskAddTagCache('task', 'gard');
  const other = new Cache({ entityManager });
  expect(other.getTaskAddTagCache('task')).toBe('gard');
  expect([other.getTaskAddNoteCache('task'), other.getTaskAddTagCache('else')]).toEqual(['', '']);
  entityManager.user = signedIn('ben');
  expect(other.getTaskAddTagCache('task')).toBe('');
  entityManager.user = signedIn('ann');
  cache.updateTaskAddTagCache('task');
  expect(other.getTaskAddTagCache('task')).toBe('');
});

test('what a crash must not take is on the disk soon, a mark at once; drafts of earlier versions come along', async () => {
  // The key is put together as the drafts do it: prefix, person, field, entity. It moves to the
  // store only because that is still empty.
  localStorage.setItem('draft ann tag task', 'old');
  const { store, onDisk } = aStore();
  await openLasting(store);
  const cache = new Cache({ entityManager: { user: signedIn('ann') } });
  expect([cache.getTaskAddTagCache('task'), localStorage.getItem('draft ann tag task')]).toEqual(['old', null]);

  cache.updateTaskAddCommentCache('task', 'Hell');
  cache.updateTaskAddCommentCache('task', 'Hello');
  lasting.set('mark', 'true');
  // The comment waits for the one-second pause, and of its two texts only the last is written.
  expect(onDisk()).toEqual(['old', 'true']);
  await expect.poll(onDisk).toEqual(['old', 'true', 'Hello']);

  cache.updateTaskAddCommentCache('task', 'Hello!');
  cache.updateTaskAddTagCache('task');
  // A removal is written at once, while 'Hello!' still waits behind the older 'Hello'.
  expect(onDisk()).toEqual(['true', 'Hello']);
  Events.trigger('app:closing');
  // At the end of this turn, not after the usual pause.
  await Promise.resolve();
  expect(onDisk()).toEqual(['true', 'Hello!']);
  await openLasting(store);
  expect([cache.getTaskAddCommentCache('task'), cache.getTaskAddTagCache('task')]).toEqual(['Hello!', '']);
});

test('what a full disk has refused is written when the program ends', async () => {
  const { store, disk, onDisk } = aStore();
  await openLasting(store);
  lasting.set('mark', 'true');
  disk.isFull = true;
  lasting.remove('mark');
  lasting.set('address', 'home');
  // Gives the two refused writes time to put their keys back among the waiting ones. A refusal
  // starts no timer, so the closing has to write them.
  await expect.poll(onDisk).toEqual(['true']);
  disk.isFull = false;
  Events.trigger('app:closing');
  // The retry uses the present state of each key: 'mark' has no text any more and is removed,
  // 'address' is put.
  await expect.poll(onDisk).toEqual(['home']);
});

test('a sign-out leaves the words of others, and those of whoever has not asked for it', async () => {
  await openLasting(aStore().store);
  const drafts = ['ann', 'ben'].map((id) => new Cache({ entityManager: { user: signedIn(id) } }));
  const words = (): (string | undefined)[] => drafts.map((cache) => cache.getAddTaskNameCache());
  drafts.forEach((cache) => cache.updateAddTaskNameCache('Saw'));
  lasting.set('router_fragment', 'tasks/1');
  forgetSignedIn('ann', { keepsDrafts: true });
  // With drafts kept, only keys that are not drafts go, here the last address.
  expect([words(), lasting.get('router_fragment')]).toEqual([['Saw', 'Saw'], null]);
  forgetSignedIn('ann', { keepsDrafts: false });
  expect(words()).toEqual(['', 'Saw']);
});

test('of a browser’s tabs each has its own marks of boards, also when it is loaded again, and all have the same drafts', async () => {
  // Without a store the mark goes to sessionStorage and the draft to localStorage.
  await openLasting();
  const [mark, draft] = ['unfinished-drawing/shed', 'draft ann tag task'] as const;
  [mark, draft].forEach((key) => lasting.set(key, 'here'));
  await openLasting();
  expect([mark, draft].map(lasting.get)).toEqual(['here', 'here']);
  // What another tab begins with.
  sessionStorage.clear();
  await openLasting();
  expect([mark, draft].map(lasting.get)).toEqual([null, 'here']);
  // localStorage outlasts the test, and a later opening with an empty store would take the draft
  // over.
  lasting.remove(draft);
});
