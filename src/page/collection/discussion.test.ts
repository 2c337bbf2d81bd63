/*
 * Checks how chats are named, when they count as open or unread, how the members of a pulse are
 * ordered, and how lists of chats are filtered and sorted. The tests fill a fresh store in memory,
 * whose signed-in user is "me", and ask the models or the collection for the result. Ben's contact
 * carries a time of its own and Dan's is hidden, and several expectations rest on that.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import type { DiscussionFields, DiscussionMember } from '../../shared/protocol/fields/discussion';
import type { UserDiscussionEntry } from '../../shared/protocol/fields/user';
import { Discussion } from '../model/discussion';
import { MemoryStore } from './memory_store';

const at = (time: string): string => `2026-03-04T${time}:00.000Z`;
const members = (...userIds: string[]): DiscussionMember[] =>
  userIds.map((userId) => ({ userId, addedBy: 'me', addedAt: at('08:00') }));

/**
 * The entries are what the user keeps about chats, by the id of the chat. Without an argument
 * there are none.
 */
function aStore(entries: Record<string, UserDiscussionEntry> = {}): MemoryStore {
  const store = new MemoryStore({
    _id: 'me',
    fullname: 'Mia',
    discussions: entries,
    contacts: [
      { userId: 'ben', status: 'CURRENT', lastInteractedAt: at('10:05') },
      { userId: 'dan', status: 'CURRENT', hidden: true },
    ],
  });
  for (const fullname of ['Ben', 'Cleo', 'Dan', 'Eva', 'Finn <3']) {
    // The first four letters give the id, so "Finn <3" becomes "finn", while the full name keeps
    // its sign for the HTML test.
    const _id = fullname.slice(0, 4).trim().toLowerCase();
    store.put('USER', { _id, fullname, email: `${_id}@example.org` });
  }
  return store;
}

describe('the name of a chat', () => {
  const nameOf = (fields: Partial<DiscussionFields>, isWithOthers = true): unknown => {
    const store = aStore();
    store.put('PAPER', { _id: 'map', name: 'Roadmap' });
    return store.put('DISCUSSION', fields).getDiscussionName(store, isWithOthers);
  };
  // Five people besides the user, two more than a name lists.
  const everybody = members('me', 'ben', 'cleo', 'dan', 'eva', 'finn');

  // A name lists three others at most: with four it ends in "1 other", with five in "2 others".
  // The id "x" is never put into the store, so it stands for a person or a board that is unknown.
  test.each<[string, Partial<DiscussionFields>, string]>([
    ['is its own before all', { type: 'ONE_TO_ONE', name: 'Lunch', members: members('me', 'ben') }, 'Lunch'],
    ['is the other person', { type: 'ONE_TO_ONE', members: members('me', 'ben') }, 'Ben'],
    ['is oneself in the personal chat', { type: 'ONE_TO_ONE', members: members('me') }, 'Mia'],
    ['is nothing while the other person is unknown', { type: 'ONE_TO_ONE', members: members('me', 'x') }, ''],
    ['is the people of a group', { members: members('me', 'cleo', 'ben') }, 'Cleo, Ben'],
    ['counts one person too many', { members: everybody.slice(0, -1) }, 'Ben, Cleo, Dan and 1 other'],
    ['counts those left out', { members: everybody }, 'Ben, Cleo, Dan and 2 others'],
    ['is "yourself" alone in a group', { members: members('me', 'x') }, 'yourself'],
    ['is that of the board', { type: 'PAPER', parentId: 'map' }, 'Roadmap'],
    ['is nothing while the board is unknown', { type: 'PAPER', parentId: 'x' }, ''],
  ])('%s', (_what, fields, name) => {
    expect(nameOf(fields)).toMatchObject({ name });
  });

  test('leaves the count out when asked, and shows names as text in HTML', () => {
    expect(nameOf({ members: everybody }, false)).toMatchObject({ name: 'Ben, Cleo, Dan' });
    // Both forms are compared in full here: the plain name keeps the "<", the HTML has it escaped.
    expect(nameOf({ members: members('me', 'ben', 'finn') })).toEqual({
      name: 'Ben, Finn <3',
      nameHtml: '<bdi>Ben</bdi>, <bdi>Finn &lt;3</bdi>',
    });
  });
});

// The columns are the user's entry for the chat, the other person if it is a direct one, and the
// answer. In the last row the entry alone would mean closed, as 09:55 is before 10:00, but the
// contact with Ben has 10:05.
test.each([
  ['without an entry', undefined, undefined, false],
  ['never closed', {}, undefined, true],
  ['closed before something happened', { closedAt: at('10:00'), lastInteractedAt: at('10:05') }, undefined, true],
  ['closed after that', { closedAt: at('10:00'), lastInteractedAt: at('09:55') }, undefined, false],
  ['a direct one goes by the person', { closedAt: at('10:00'), lastInteractedAt: at('09:55') }, 'ben', true],
])('whether a chat is open: %s', (_what, entry, other, isOpen) => {
  // An undefined entry makes the whole argument undefined, and the default then gives a store
  // without entries.
  const store = aStore(entry && { chat: entry });
  const chat = store.put('DISCUSSION', {
    _id: 'chat',
    type: other ? 'ONE_TO_ONE' : 'MULTI_USER',
    members: members('me', other ?? 'cleo'),
  });
  expect(chat.isOpen(store)).toBe(isOpen);
});

// The message is written at 10:00 and compared with the time up to which the user has looked. In
// the third row it arrives at 11:30, after the look at 11:00, and so counts as unread although it
// was written before.
test.each([
  ['a message of somebody else since then', 'ben', {}, at('09:00'), true],
  ['one that was seen', 'ben', {}, at('11:00'), false],
  ['one from before, which came only now', 'ben', { arrivedAt: at('11:30') }, at('11:00'), true],
  ['never looked', 'ben', {}, undefined, true],
  ['nobody else has written', 'me', {}, at('09:00'), false],
  ['somebody joined', 'ben', { type: 'NOTICE', data: { type: 'MEMBER_ADDED' } } as const, at('09:00'), false],
  ['somebody added a file', 'ben', { type: 'NOTICE', data: { type: 'ATTACHMENT_ADDED' } } as const, at('09:00'), true],
])('whether a chat is unread: %s', (_what, createdBy, fields, seenAt, isUnread) => {
  // Spreading undefined adds nothing, so "never looked" leaves an empty entry rather than none.
  const store = aStore({ chat: { ...(seenAt && { lastSeenDiscussionMessageCreatedAt: seenAt }) } });
  const chat = store.put('DISCUSSION', { _id: 'chat' });
  store.put('DISCUSSION_MESSAGE', { discussionId: 'chat', createdBy, createdAt: at('10:00'), ...fields });
  // Whoever writes has not read what others have written meanwhile.
  store.put('DISCUSSION_MESSAGE', { discussionId: 'chat', createdBy: 'me', createdAt: at('11:00') });
  expect(chat.hasUnreadMessages(store)).toBe(isUnread);
  // This is the only chat in the store, so the count can be checked as 1 or 0.
  expect(store.getCollection('DISCUSSION').getUnreadCount(store)).toBe(isUnread ? 1 : 0);
});

test('the pulse lists oneself, then who wrote today, the latest first, then the others by name', () => {
  // Noon in local time, built from its parts, so that the hours below fall on the same days in any
  // time zone.
  vi.useFakeTimers({ now: new Date(2026, 2, 4, 12) });
  // The real timers come back even when an expectation fails.
  onTestFinished(() => void vi.useRealTimers());
  const store = aStore();
  const wrote = (createdBy: string, hoursAgo: number): unknown =>
    store.put('DISCUSSION_MESSAGE', {
      discussionId: 'pulse',
      createdBy,
      createdAt: new Date(2026, 2, 4, 12 - hoursAgo).toISOString(),
    });
  // Thirteen hours before noon is 23:00 of the day before, so Ben has not written today; Cleo,
  // with 01:00, has.
  wrote('ben', 13);
  wrote('eva', 0);
  wrote('cleo', 11);
  const all = members('eva', 'x', 'dan', 'me', 'cleo', 'ben');
  const pulse = store.put('DISCUSSION', { _id: 'pulse', type: 'PULSE', members: all });
  const team = store.put('USER_GROUP', { members: members('dan', 'cleo', 'finn', 'me'), createdBy: 'dan' });
  // The unknown "x" drops out, and Ben and Dan follow by name.
  expect(pulse.getMemberUserIds(store)).toEqual(['me', 'eva', 'cleo', 'ben', 'dan']);
  // Finn is in the group but not in the pulse, and is missing from the list.
  expect(team.getPulseSortedMemberUserIds(store)).toEqual(['me', 'cleo', 'dan']);
});

describe('lists of chats', () => {
  const aList = (): MemoryStore => {
    const store = aStore({ group: { lastInteractedAt: at('11:00') }, old: { lastInteractedAt: at('07:00') } });
    store.put('DISCUSSION', { _id: 'fresh', members: members('me', 'eva') });
    store.put('DISCUSSION', { _id: 'own', type: 'ONE_TO_ONE', members: members('me') });
    store.put('DISCUSSION', { _id: 'old', name: 'Old plans', members: members('me', 'cleo') });
    store.put('DISCUSSION', { _id: 'ben', type: 'ONE_TO_ONE', members: members('ben', 'me') });
    store.put('DISCUSSION', { _id: 'group', name: 'New lamps', members: members('me', 'ben') });
    store.put('DISCUSSION', { _id: 'dan', type: 'ONE_TO_ONE', members: members('me', 'dan') });
    // No such project is put into the store, so this chat has lost its board.
    store.put('DISCUSSION', { _id: 'gone', type: 'PROJECT', parentId: 'gone' });
    return store;
  };

  test('put the latest first and keep the order of the others', () => {
    const store = aList();
    const ids = store.getCollection('DISCUSSION').orderByRecent(store).pluck('_id');
    // The times are 11:00 from the entry, 10:05 from Ben's contact and 07:00 from the entry. The
    // other four have none and stay as they were put in.
    expect(ids).toEqual(['group', 'ben', 'old', 'fresh', 'own', 'dan', 'gone']);
  });

  test('leave out hidden people, oneself, and boards that are gone', () => {
    const store = aList();
    // The first filter drops the personal chat and the one without a board, the second the chat
    // with Dan.
    const shown = store.getCollection('DISCUSSION').filterByChatSidebarChats(store).filterByNotHidden(store);
    expect(shown.pluck('_id')).toEqual(['fresh', 'old', 'ben', 'group']);
  });

  test('put the chat first in which the text comes earliest, be it in a name or an address', () => {
    const store = aList();
    const chats = store.getCollection('DISCUSSION').filterByNameOrMemberContaining(store, 'LA');
    // The text starts at position 4 in "New lamps" and at 5 in "Old plans", which turns round the
    // order of the store.
    expect(chats.orderBySearchText(store, 'la').pluck('_id')).toEqual(['group', 'old']);
    expect(store.getCollection('DISCUSSION').orderBySearchText(store, 'ben').first()?.id).toBe('ben');
  });

  test('find a direct chat by the person, whoever stands first in it', () => {
    const store = aList();
    const chats = store.getCollection('DISCUSSION');
    // Eva shares only a chat without the direct type with the user, so nothing is found for her.
    expect(['ben', 'me', 'eva'].map((userId) => chats.getOneToOneByUserId(store, userId)?.id)).toEqual([
      'ben',
      'own',
      undefined,
    ]);
  });

  test('find no chat for new people who are not all in it', () => {
    const store = aList();
    const [ben, eva] = ['ben', 'eva'].map((id) => store.getCollection('USER').get(id));
    const chats = store.getCollection('DISCUSSION');
    const found = (people: (typeof ben)[]): string[] =>
      chats
        .filterByNameOrMemberContaining(
          store,
          '',
          people.filter((user) => user !== undefined),
        )
        .pluck('_id');
    expect(found([ben])).toEqual(['ben', 'group']);
    // Ben and Eva each share a chat with the user, but none holds both of them.
    expect(found([ben, eva])).toEqual([]);
  });
});

// A discussion made without a type is not a direct one, so asking it for the other member throws.
test('only direct chats have another member', () => {
  expect(() => new Discussion().getOtherMember(new MemoryStore())).toThrow('type=ONE_TO_ONE');
});
