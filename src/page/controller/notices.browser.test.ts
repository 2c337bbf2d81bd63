/*
 * Feeds messages and notifications from an in-memory store to Notices and checks what would be
 * shown natively and what a click asks for. The store takes the place of the entity manager, and
 * spies on NativeNotification collect title, body and click handler in a list instead of creating
 * anything. Store, list and Notices are made anew before every test. Clicks are run by hand from
 * that list, while a listener on Events records what they trigger.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { Origin } from '../base/halvoran/collection';
import { Events } from '../base/halvoran/events';
import { NativeNotification } from '../base/notification/native_notification';
import { MemoryStore } from '../collection/memory_store';
import type { EntityManager } from '../sync/entity_manager';
import { Notices } from './notices';

/**
 * The hour is padded to two digits so that stamps compared as strings stand in time order: at(5)
 * comes before at(10).
 */
const at = (hour: number): string => `2026-01-01T${String(hour).padStart(2, '0')}:00:00.000Z`;

let store: MemoryStore;
let entityManager: EntityManager;
let notices: Notices;
let shown: { title: string; body: string; name?: string; click?: (() => void) | undefined }[];

beforeEach(() => {
  // In the chat 'seen' everything up to hour 5 counts as read.
  store = new MemoryStore({ _id: 'me', discussions: { seen: { lastSeenDiscussionMessageCreatedAt: at(5) } } });
  entityManager = store as unknown as EntityManager;
  shown = [];
  // Without permission both methods return early, and the list would stay empty for the wrong
  // reason.
  vi.spyOn(NativeNotification, 'IsAllowed').mockReturnValue(true);
  // Spied on the prototype, because Notices makes its own instance in a private field.
  vi.spyOn(NativeNotification.prototype, 'create').mockImplementation((title, body, click) => {
    shown.push({ title, body, click });
  });
  vi.spyOn(NativeNotification.prototype, 'createDiscussionNotification').mockImplementation(
    (_store, title, body, _id, name, click) => void shown.push({ title, body, name, click }),
  );
  notices = new Notices();
});
afterEach(() => {
  vi.restoreAllMocks();
});

describe('a chat message', () => {
  beforeEach(() => {
    store.put('USER', { _id: 'u2', fullname: 'Ann <b>' });
    // Both joined at hour 3, so in a group chat a message of hour 2 is older than their
    // membership.
    const members = [
      { userId: 'me', addedBy: 'u2', addedAt: at(3) },
      { userId: 'u2', addedBy: 'u2', addedAt: at(3) },
    ];
    for (const _id of ['direct', 'seen'])
      store.put('DISCUSSION', { _id, type: 'ONE_TO_ONE', createdAt: at(1), members });
    store.put('DISCUSSION', { _id: 'group', type: 'MULTI_USER', name: 'Garden', createdAt: at(1), members });
    store.put('DISCUSSION', { _id: 'strangers', type: 'MULTI_USER', createdAt: at(1) });
    // They are a member here too, so that the type of the chat alone keeps it silent.
    store.put('DISCUSSION', { _id: 'pulse', type: 'PULSE', createdAt: at(1), members });
  });

  const arrive = (attributes: object, origin: Origin = 'live'): void => {
    // As it stands this message is announced; each row of the table below changes what should
    // silence it.
    const given = { discussionId: 'direct', createdBy: 'u2', createdAt: at(6), text: 'Hello', ...attributes };
    notices.createNativeNotificationForChat(entityManager, store.put('DISCUSSION_MESSAGE', given), origin);
  };

  it.each<[string, object, Origin?]>([
    ['of their own', { createdBy: 'me' }],
    ['that is a notice', { type: 'NOTICE' }],
    ['that mentions them, which is told apart', { notifiedUsers: [{ userId: 'me' }] }],
    ['that they have read', { discussionId: 'seen', createdAt: at(5) }],
    ['from before they came', { discussionId: 'group', createdAt: at(2) }],
    ['in a chat without them', { discussionId: 'strangers' }],
    ['in a pulse', { discussionId: 'pulse' }],
    ['in an unknown chat', { discussionId: 'gone' }],
    ['that a screen loads', {}, 'load'],
  ])('%s is not announced to a person', (_what, attributes, origin) => {
    arrive(attributes, origin);
    expect(shown).toEqual([]);
  });

  it('is announced as plain text, and a click opens its chat', () => {
    // The mock is listener and context at once, so that the later off() removes just this
    // listener.
    const opened = vi.fn<(id: string, isDirect?: boolean) => void>();
    Events.on('people/sidebar/chat/open', opened, opened);
    arrive({ text: '<p>Tea &amp; cake 👍 :slightly_smiling_face:</p>' });
    // No such user is stored, which gives 'Someone', and 200 letters are cut to 130 and an
    // ellipsis.
    arrive({ discussionId: 'group', createdBy: 'unknown', text: 'x'.repeat(200) });
    shown.forEach(({ click }) => click?.());
    Events.off(undefined, undefined, opened);
    expect(shown.map(({ body, name }) => [body, name])).toEqual([
      ['Message from: Ann <b>\n"Tea & cake 👍 🙂"', 'Ann <b>'],
      [`Message from: Someone\n"${'x'.repeat(130)}…"`, 'Garden'],
    ]);
    // The flag is passed for the one-to-one chat alone; for the group the argument is left out.
    expect(opened.mock.calls).toEqual([['direct', true], ['group']]);
  });

  it('is announced when it comes, also if they have read what was written later', () => {
    // Written at hour 4, before the last seen hour 5, but arrived at hour 6: the arrival decides.
    arrive({ discussionId: 'seen', createdAt: at(4), arrivedAt: at(6) });
    expect(shown).toHaveLength(1);
  });

  it('names a sender with a long name by its start', () => {
    // One letter over the limit of 30: 29 are kept, and the ellipsis makes it 30 again.
    store.put('USER', { _id: 'u3', fullname: 'n'.repeat(31) });
    arrive({ createdBy: 'u3' });
    expect(shown[0]?.name).toBe(`${'n'.repeat(29)}…`);
  });
});

it('tells of a task with the last that was done to it, and a click shows the task', async () => {
  // The author u9 is not among the stored users, so the name must come from the item itself.
  store.put('TASK_FEED_ITEM', { _id: 'f1', text: 'Comment added', user: { _id: 'u9', fullname: 'Cleo', email: '' } });
  const data = { taskId: 't1', taskFeedItems: [{ taskFeedItemId: 'f0' }, { taskFeedItemId: 'f1' }] };
  const notification = store.put('NOTIFICATION', { type: 'TASK', text: 'Task <b>Dig</b> updated', data });
  await notices.createNativeNotificationForAppNotification(entityManager, notification);
  const asked = vi.fn<(contentId: string, options?: object) => void>();
  Events.on('controller/load/view', asked, asked);
  shown[0]?.click?.();
  Events.off(undefined, undefined, asked);
  expect(shown[0]).toMatchObject({ title: 'Zuvo Notification', body: 'Task Dig updated\nCleo Comment added' });
  expect(asked.mock.calls).toEqual([['task', { taskId: 't1' }]]);
});

it('words a notification as the feed does', async () => {
  // The notes are no markup: the angle brackets must survive, while the emoji code is still
  // converted.
  const data = { taskEntityXml: 'Dig', notes: 'Spade & <fork> :+1:' };
  const notification = store.put('NOTIFICATION', { type: 'REMINDER', text: 'Stored', data });
  await notices.createNativeNotificationForAppNotification(entityManager, notification);
  expect(shown[0]?.body).toBe('Reminder for Dig: Spade & <fork> 👍.');
});
