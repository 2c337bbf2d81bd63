/*
 * Checks that the messages of a chat come in time order and follow later changes, how pages are
 * cut, and what the time filters do at their bounds and without a time. Small numbers stand for
 * minutes, from which the ids and times of the messages are made.
 */
import { expect, test } from 'vitest';
import { DiscussionMessage } from '../model/discussion_message';
import { CollectionDiscussionMessage } from './discussion_message';

/**
 * Takes a single digit, since the zero before it is fixed.
 */
const at = (minute: number): string => `2026-03-04T10:0${minute}:00.000Z`;
const aMessage = (minute: number, discussionId = 'chat'): DiscussionMessage =>
  new DiscussionMessage({ _id: `${discussionId}-${minute}`, discussionId, createdAt: at(minute) });

test('the messages of a chat stand in time order, also after the service has corrected a time', () => {
  const messages = new CollectionDiscussionMessage();
  messages.add([aMessage(3), aMessage(1), aMessage(0, 'other'), aMessage(2)]);
  const minutes = (): string[] => messages.inTimeOrder('chat').map(({ id }) => id);
  expect(minutes()).toEqual(['chat-1', 'chat-2', 'chat-3']);
  // The same array comes back while nothing has changed, so a second call does not sort again.
  expect(messages.inTimeOrder('chat')).toBe(messages.inTimeOrder('chat'));
  messages.get('chat-1')?.set({ createdAt: at(4) });
  expect(minutes()).toEqual(['chat-2', 'chat-3', 'chat-1']);
  messages.get('chat-3')?.set({ deleted: true });
  expect(minutes()).toEqual(['chat-2', 'chat-1']);
});

test.each([
  ['the newest', null, false, [4, 3]],
  ['those before a time', at(3), false, [2, 1]],
  ['those from a time on', at(1), true, [4, 3]],
])('a page holds %s', (_what, boundary, isReversed, minutes) => {
  const messages = new CollectionDiscussionMessage([1, 4, 2, 3].map((minute) => aMessage(minute)));
  // Two messages make a page. The boundary itself is left out going back and kept going forward,
  // where the newest two, 4 and 3, win over those next to it.
  const page = messages.paginate(2, boundary, isReversed);
  expect(page.pluck('createdAt')).toEqual(minutes.map(at));
});

test('without a time no message was created before or after it', () => {
  const messages = new CollectionDiscussionMessage([aMessage(1)]);
  expect(messages.filterByCreatedOnOrAfter(undefined).length).toBe(0);
  expect(messages.filterByCreatedOnOrBefore(null).length).toBe(0);
  // Both bounds are included, so a range of a single moment still holds the message.
  expect(messages.filterByCreatedOnOrAfter(at(1)).filterByCreatedAt(at(1), at(1)).length).toBe(1);
});
