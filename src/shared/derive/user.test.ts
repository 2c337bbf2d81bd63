/*
 * Runs the functions that derive patches for chats and users on small records, and mostly applies
 * the patches with patchedAttributes, so that an expectation names the attributes that change and
 * their new values. An empty object or list means that nothing is to be written.
 */
import { expect, test } from 'vitest';
import type { Assignment } from '../protocol/fields/task';
import type { ContactEntry, UserFields } from '../protocol/fields/user';
import { patchedAttributes } from '../protocol/patch';
import { memberPatchesAfterMessage, lastSeenChanges, newestMessagePatches } from './discussion';
import { presenceResetPatches, taskExchangePatches } from './user';

const now = '2026-03-04T10:00:00.000Z';
const contact = (userId: string): ContactEntry => ({ userId, status: 'CURRENT' });
const assignment = (byUserId: string, userId: string): Assignment => ({ byUserId, userId });

test('a changed task is news for the one who gave it and the one who got it, not for whoever changed it', () => {
  // Ann's assignment to herself is skipped, so only the pair of ann giving to ben counts below.
  const assigned = [assignment('ann', 'ben'), assignment('ann', 'ann')];
  const newsFor = (_id: string, others: string[], actingUserId: string): unknown => {
    const user = { _id, contacts: others.map(contact) };
    return patchedAttributes(user, taskExchangePatches(user, assigned, { userId: actingUserId, now }));
  };
  // Ann is the giver, so her own stamp and the one on ben's entry are both set; cleo has no part
  // in the task.
  expect(newsFor('ann', ['ben', 'cleo'], 'ben')).toEqual({
    sentLastUpdatedAt: now,
    contacts: [{ ...contact('ben'), sentLastUpdatedAt: now }, contact('cleo')],
  });
  // A receiver gets a stamp on the giver's entry alone. Cleo acts here, since ben would get
  // nothing for a change of his own.
  expect(newsFor('ben', ['ann'], 'cleo')).toEqual({ contacts: [{ ...contact('ann'), receivedLastUpdatedAt: now }] });
  expect(newsFor('ann', ['ben'], 'ann')).toEqual({});
  expect(newsFor('cleo', ['ann', 'ben'], 'ben')).toEqual({});
});

test('a message brings a chat up for a member who had no entry for it, and the contact with a direct chat', () => {
  const user = { _id: 'ann', contacts: [contact('ben')], discussions: {} };
  const members = ['ann', 'ben'].map((userId) => ({ userId, addedBy: 'ben', addedAt: now }));
  const after = (type: 'ONE_TO_ONE' | 'MULTI_USER'): unknown =>
    patchedAttributes(user, memberPatchesAfterMessage(user, { _id: 'chat', type, members }, now));
  const discussions = { chat: { lastInteractedAt: now } };
  // Ben is a contact and a member here too, yet a group chat leaves the contact's clock alone.
  expect(after('MULTI_USER')).toEqual({ discussions });
  expect(after('ONE_TO_ONE')).toEqual({ discussions, contacts: [{ ...contact('ben'), lastInteractedAt: now }] });
});

test('a message that arrives late does not set the clock of its chat back', () => {
  // One millisecond older than the stored time is already too late.
  expect(newestMessagePatches({ lastDiscussionMessageCreatedAt: now }, '2026-03-04T09:59:59.999Z')).toEqual([]);
  expect(newestMessagePatches({}, now)).toHaveLength(1);
});

test('only the chats that were read on are told how far', () => {
  // The time of "read" stays equal, "closed" gains another field only, and "fresh" had no entry
  // before.
  const before: UserFields['discussions'] = { read: { lastSeenDiscussionMessageCreatedAt: now }, closed: {} };
  const after = { ...before, closed: { closedAt: now }, fresh: { lastSeenDiscussionMessageCreatedAt: now } };
  const changes = lastSeenChanges('ann', before, after);
  expect(changes.map(({ id }) => id)).toEqual(['fresh']);
  expect(patchedAttributes({}, changes[0]?.patches ?? [])).toEqual({
    lastSeenDiscussionMessageCreatedAts: { ann: now },
  });
});

test('a presence status ends completely, and only once', () => {
  const busy = {
    presenceStatusType: 'BUSY',
    presenceStatusText: 'In a meeting',
    presenceStatusClearType: 'ONE_HOUR',
    presenceStatusClearAt: now,
  } as const;
  const online = patchedAttributes(busy, presenceResetPatches(busy));
  expect(online).toEqual({
    presenceStatusType: 'ONLINE',
    presenceStatusText: '',
    presenceStatusClearType: 'NEVER',
    presenceStatusClearAt: null,
  });
  // With the reset laid over the old values all four fields agree, so nothing is left to write.
  expect(presenceResetPatches({ ...busy, ...online })).toEqual([]);
});
