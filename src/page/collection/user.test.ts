/*
 * Checks what the signed-in user's model records about chats, contacts and public boards, and how
 * the collection of users orders and finds people by it. Each test signs in a user of its own
 * through `signIn`, changes it, and then reads either the attributes or the updates that the store
 * recorded. The counts of updates matter as much as the values, because a call that changes
 * nothing must record none.
 */
import { expect, test } from 'vitest';
import type { ContactEntry } from '../../shared/protocol/fields/user';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { MemoryStore } from './memory_store';

const contact = (userId: string, fields: Partial<ContactEntry> = {}): ContactEntry => ({
  userId,
  status: 'CURRENT',
  ...fields,
});

/**
 * The check is also what lets the tests use `user` without testing for undefined each time.
 */
function signIn(contacts: ContactEntry[] = []) {
  const store = new MemoryStore({ _id: 'me', fullname: 'Mia', contacts });
  if (!store.user) throw new Error('nobody is signed in');
  return { store, user: store.user };
}

test('the first mark on a chat makes its entry, which counts as never seen and not closed', () => {
  const { store, user } = signIn();
  user.setDiscussionFavourite(store, 'chat', true);
  // Only the mark is stored. `getDiscussion` fills in the rest when read, with the start of 1970
  // as the time last seen, so that later messages count as unseen.
  expect(user.get('discussions')).toEqual({ chat: { favourite: true } });
  expect(user.getDiscussion('chat')).toEqual({
    closedAt: null,
    lastSeenDiscussionMessageCreatedAt: '1970-01-01T00:00:00.000Z',
    favourite: true,
    lastInteractedAt: null,
  });
});

// Viewing at the very moment of the update is enough, while one millisecond earlier is not.
test.each([
  { viewed: '2026-03-01T10:00:00.000Z', isNews: false },
  { viewed: '2026-03-01T09:59:59.999Z', isNews: true },
  { viewed: undefined, isNews: true },
])('tasks received at 10:00 and viewed at $viewed are news: $isNews', ({ viewed, isNews }) => {
  const updated = '2026-03-01T10:00:00.000Z';
  // The spread leaves the field out when `viewed` is undefined, so that row has a contact without
  // the key. Cleo has the same news and shows that viewing ben's tasks leaves hers alone.
  const { store, user } = signIn([
    contact('ben', { receivedLastUpdatedAt: updated, ...(viewed && { receivedLastViewedAt: viewed }) }),
    contact('cleo', { receivedLastUpdatedAt: updated }),
  ]);
  user.updateLastViewedAt(store, 'ben', ['sent', 'received']);
  expect(store.updates).toHaveLength(isNews ? 1 : 0);
  expect(user.getContact('ben')?.receivedLastViewedAt).toBe(isNews ? updated : viewed);
  expect(user.getContact('cleo')?.receivedLastViewedAt).toBeUndefined();
});

test('dealing with several people is one change, which only this client makes, and only for contacts', () => {
  const { store, user } = signIn([contact('ben'), contact('cleo')]);
  user.updateLocalContactLastInteractedValues(store, ['nobody']);
  expect(store.updates).toEqual([]);
  user.updateLocalContactLastInteractedValues(store, ['cleo', 'nobody', 'ben']);
  // One entry for two contacts proves a single change, and false that it stays on this client. The
  // unknown id is skipped without stopping the others.
  expect(store.updates.map(({ sendToServer }) => sendToServer)).toEqual([false]);
  expect(user.get('contacts').every(({ lastInteractedAt }) => lastInteractedAt)).toBe(true);
});

test('a public board of somebody else is kept once, and one of an unknown kind is refused', () => {
  const { user } = signIn();
  // A plain object with just the two methods that the decision needs.
  const board = { id: 'board', isPublic: () => true, isUserMember: () => false };
  const open = (entityType: string, entity = board): number => {
    const patchBuilder = new PatchBuilder();
    user.maybeAddPublicDocument({ patchBuilder, entityType, entity });
    return patchBuilder.getPatches().length;
  };
  expect(open('PROJECT')).toBe(1);
  // A member has the board anyway, so it is not added to the public ones.
  expect(open('PROJECT', { ...board, isUserMember: () => true })).toBe(0);
  expect(() => open('FOLDER')).toThrow('Unxpected entity type. entityType=FOLDER.');
  user.set({ publicProjects: [{ projectId: 'board', addedAt: '' }] });
  expect(open('PROJECT')).toBe(0);
});

test('people are listed by when the user last dealt with them, oneself before strangers', () => {
  const { store } = signIn([
    contact('old', { lastInteractedAt: '2025-01-01T00:00:00.000Z' }),
    contact('never', { favourite: true }),
    contact('new', { lastInteractedAt: '2026-01-01T00:00:00.000Z' }),
  ]);
  for (const _id of ['never', 'old', 'stranger', 'new']) store.put('USER', { _id, email: `${_id}@example.org` });
  const users = store.getCollection('USER');
  // "never" is a contact without a date and "stranger" no contact at all; both rank last and keep
  // the order in which they were put into the store.
  expect(users.orderByLastInteractedAtContact(store).pluck('_id')).toEqual(['new', 'old', 'me', 'never', 'stranger']);
  // Recent dealings play no part here: behind the favourite, the rest stay in the order of the
  // store.
  expect(users.orderByFavouriteContacts(store).pluck('_id')).toEqual(['me', 'never', 'old', 'stranger', 'new']);
  expect(users.getByEmail('OLD@example.org')?.id).toBe('old');
  // `getByEmail` lowers the case of its argument, but `filterByEmails` compares as given, so the
  // address in capitals finds nobody.
  expect(users.filterByEmails(['OLD@example.org', 'new@example.org']).pluck('_id')).toEqual(['new']);
});
