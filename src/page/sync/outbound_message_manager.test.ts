/*
 * Runs the outbound queue against a fake service and an in-memory store, with time moved by hand.
 * Messages are added, the queue is started, and the latest open request is answered through its
 * `done`, after which the clock is advanced past the queue's pause or retry wait. Before each case
 * the service, the bridge and the queue are made anew. A second `startQueue` on the same bridge
 * plays a restart, because the next queue loads what the former one stored.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { HostBridge } from '../../shared/bridge/host_bridge';
import { Events } from '../base/halvoran/events';
import { Message } from './message';
import { OutboundMessageManager } from './outbound_message_manager';
import { MemoryBridge } from './storage/memory_bridge';
import { FakeApi } from './test_client';

const ended = vi.fn();

describe('the outbound queue', () => {
  let api: FakeApi;
  let bridge: MemoryBridge;
  let queue: OutboundMessageManager;

  // Ends the former queue first, so that its run and timers can't act beside the new one. The user
  // is set only after loading, and the queue is left stopped: a case that wants posts calls
  // `start`, which does nothing without a user.
  const startQueue = async (userId = 'u1'): Promise<void> => {
    queue?.destroy();
    queue = new OutboundMessageManager({ api });
    await queue.setupDatabase();
    queue.setUser({ id: userId });
  };

  beforeEach(async () => {
    vi.spyOn(console, 'log').mockReturnValue();
    vi.spyOn(console, 'error').mockReturnValue();
    // Has to come before `startQueue`, so that the timers which the queue sets fall under the fake
    // clock.
    vi.useFakeTimers();
    api = new FakeApi();
    bridge = new MemoryBridge();
    globalThis.hostBridge = bridge as unknown as HostBridge;
    bridge.databases.set('STORE', new Map());
    ended.mockReset();
    Events.on('outbound_message_manager/sync:end', ended);
    await startQueue();
  });

  afterEach(() => {
    queue.destroy();
    Events.off('outbound_message_manager/sync:end', ended);
    vi.useRealTimers();
  });

  // Loading leaves the delivered record out of the queue. Were it kept, `sendUnansweredAgain`
  // would turn its `sent` back to false and it would be posted along with 'waiting'.
  it('never posts what a former client has delivered, not after a full load either', async () => {
    const timestamp = '2020-01-01T00:00:00.000Z';
    const old = { type: 'UPDATE_ENTITY', userId: 'u1', data: {}, timestamp };
    const delivered = { ...old, _id: 'delivered', delivered: 1, sent: true, sentAt: timestamp };
    const waiting = { ...old, _id: 'waiting', delivered: 0 };
    bridge.databases.set('OUTBOUND_MESSAGES', new Map([delivered, waiting].map((each) => [each._id, each])));
    await startQueue();
    queue.sendUnansweredAgain();
    queue.start();
    expect(api.posted.flatMap(({ body }) => body.messages.map(({ _id }) => _id))).toEqual(['waiting']);
  });

  // The prefix keeps ids apart: the queue is a map by id, so a repeated id would replace the
  // earlier message. `queueMessages` adds the whole group before it syncs once.
  const add = (count: number, prefix = 'm'): void => {
    const data = { language: 'en' };
    queue.queueMessages(
      Array.from({ length: count }, (_, index) => ({
        message: { ...Message.BuildBaseMessage('c1', 'UPDATE_USER_LANGUAGE', data), _id: `${prefix}${index}` },
      })),
    );
  };
  const lastPost = (): string[] => api.posted.at(-1)?.body.messages.map(({ _id }) => _id) ?? [];
  // Moving the clock by 0 ms lets the promise steps after the answer run, such as marking the
  // batch as sent and ending the run, before anything is checked.
  const answer = async (status: number, code?: string): Promise<void> => {
    api.posted.at(-1)?.done({ status, ...(code && { body: { error: { code } } }) });
    await vi.advanceTimersByTimeAsync(0);
  };

  it('sends a backlog in order, a hundred at a time, and keeps what was sent until its result', async () => {
    add(250);
    queue.start();
    const sizes: number[] = [];
    for (let run = 0; run < 3; run++) {
      sizes.push(api.posted.at(-1)?.body.numberQueuedMessage ?? 0);
      await answer(204);
      // A run covers one batch. With 250 messages, 150 and then 50 are still unsent after the
      // first two answers, so the end is told only after the third; the other times a new run
      // follows after 1000 ms.
      expect(ended).toHaveBeenCalledTimes(run === 2 ? 1 : 0);
      await vi.advanceTimersByTimeAsync(1000);
    }

    expect(sizes).toEqual([100, 100, 50]);
    // The queue's own record is marked as sent by now, but the posted one still says false, so
    // posting must not share the object. The queue number serves local order only and stays out of
    // the request.
    expect(api.posted[1]?.body.messages[0]).toMatchObject({ _id: 'm100', sent: false, userId: 'u1' });
    expect(api.posted[1]?.body.messages[0]).not.toHaveProperty('queueNumber');
    expect(queue.messageQueue).toHaveLength(250);
    expect(bridge.documents('OUTBOUND_MESSAGES').every(({ sent }) => sent === true)).toBe(true);
  });

  // Reloading raises the round while the first request is open. Its 204 then belongs to an older
  // round and marks nothing, so m0 goes again after the pause; the second 204 counts.
  it('sends again what was on its way while everything was loaded anew', async () => {
    add(1);
    queue.start();
    queue.sendUnansweredAgain();
    await answer(204);
    await vi.advanceTimersByTimeAsync(1000);
    expect([api.posted.length, lastPost()]).toEqual([2, ['m0']]);
    await answer(204);
    expect(queue.countUnsentMessages('u1')).toBe(0);
    // The next load may pass over the result.
    queue.sendUnansweredAgain();
    expect([api.posted.length, lastPost()]).toEqual([3, ['m0']]);
  });

  // 'bad' is the last of the first hundred. Refused batches are halved: 100, 50, 25, 12, 6, 3, 1,
  // with the valid first halves accepted on the way. Since the first half goes before the second,
  // the order holds.
  it('drops only the message that the service refuses, and tells who waits for it', async () => {
    const refused = vi.fn();
    add(99);
    queue.queueMessage(
      { ...Message.BuildBaseMessage('c1', 'UPDATE_USER_LANGUAGE', { language: 'xx' }), _id: 'bad' },
      refused,
    );
    add(150, 'n');
    queue.start();
    const accepted: string[] = [];
    // The limit of 40 ends the loop should the queue never empty; this case needs 15 posts, 13 for
    // the first hundred and 2 for the rest.
    for (let post = 0; post < 40 && queue.countUnsentMessages('u1') > 0; post++) {
      const ids = lastPost();
      if (!ids.includes('bad')) accepted.push(...ids);
      await answer(ids.includes('bad') ? 400 : 204, 'INVALID_REQUEST');
      await vi.advanceTimersByTimeAsync(1000);
    }

    expect(accepted).toEqual([
      ...Array.from({ length: 99 }, (_, index) => `m${index}`),
      ...Array.from({ length: 150 }, (_, index) => `n${index}`),
    ]);
    expect(refused).toHaveBeenCalledExactlyOnceWith({
      messageId: 'bad',
      status: 400,
      error: { code: 'INVALID_REQUEST' },
    });
    expect(queue.getMessage('bad')).toBeNull();
  });

  // An unregistered client ends the run, and the next begins after the 1000 ms pause. Status 0
  // waits 2 ** 1 seconds within the same run. The last two stop the queue itself, so even ten
  // minutes bring no further post.
  it.each([
    ['unregistered', 400, 'CLIENT_NOT_REGISTERED', 1000, 1],
    ['unreachable', 0, undefined, 2000, 1],
    ['signed out', 401, undefined, 600_000, 0],
    ['too old for the service', 400, 'MIN_VERSION', 600_000, 0],
  ])('keeps its messages while %s, and tries again when that can help', async (_, status, code, waitMs, posts) => {
    add(2);
    queue.start();
    await answer(status, code);
    await vi.advanceTimersByTimeAsync(waitMs - 1);
    expect(api.posted).toHaveLength(1);
    await vi.advanceTimersByTimeAsync(1);

    expect(api.posted).toHaveLength(1 + posts);
    expect(queue.countUnsentMessages('u1')).toBe(2);
  });

  // The wait is 2 ** attempt seconds, capped at 60, so the sixth gives 60 instead of 64. A new
  // message cuts the wait short, and the next run, 1000 ms later, takes old and new together.
  it('waits longer after each failure, but not when there is something new to send', async () => {
    add(1);
    queue.start();
    for (const seconds of [2, 4, 8, 16, 32, 60, 60]) {
      const posts = api.posted.length;
      await answer(500);
      await vi.advanceTimersByTimeAsync(seconds * 1000 - 1);
      expect(api.posted).toHaveLength(posts);
      await vi.advanceTimersByTimeAsync(1);
      expect(api.posted).toHaveLength(posts + 1);
    }
    await answer(500);
    add(1, 'new');
    await vi.advanceTimersByTimeAsync(1000);

    expect(lastPost()).toEqual(['m0', 'new0']);
  });

  // The run is already registered when the event fires. An error that escaped there would leave it
  // open without a delivery, blocking later syncs until a stop.
  it('sends although a screen fails that shows it', () => {
    Events.once('outbound_message_manager/sync:start', () => {
      throw new Error('A screen is broken');
    });
    add(1);
    queue.start();
    expect(lastPost()).toEqual(['m0']);
  });

  it('sends nothing once stopped, and the same again when started', async () => {
    add(1);
    queue.start();
    queue.stop();
    // Longer than the longest retry wait of 60 seconds, so a retry left over from the stopped run
    // would show.
    await vi.advanceTimersByTimeAsync(100_000);
    expect(api.posted).toHaveLength(1);
    queue.start();

    expect(api.posted).toHaveLength(2);
    expect(lastPost()).toEqual(['m0']);
  });

  // Order follows the queue number, not the clock. m0 to late1 get 1 to 4; after the restart
  // counting resumes from the highest stored number, so after0 gets 5 instead of clashing with m0.
  it('keeps the order of the edits over a restart with a shifted clock, after what former clients left', async () => {
    add(2);
    vi.setSystemTime(Date.now() - 3_600_000);
    add(2, 'late');
    await vi.advanceTimersByTimeAsync(0);
    const old = { type: 'UPDATE_USER_LANGUAGE', userId: 'u1', data: { language: 'de' } };
    // These have no queue number, so they go ahead of the numbered ones despite their late dates,
    // and by timestamp among themselves; storing old2 first shows that the store's order doesn't
    // decide.
    bridge.databases.get('OUTBOUND_MESSAGES')?.set('old2', { ...old, _id: 'old2', timestamp: '2099-01-02T00:00:00Z' });
    bridge.databases.get('OUTBOUND_MESSAGES')?.set('old1', { ...old, _id: 'old1', timestamp: '2099-01-01T00:00:00Z' });
    await startQueue();
    add(1, 'after');
    await vi.advanceTimersByTimeAsync(0);
    await startQueue();

    expect(queue.messageQueue.map(({ _id }) => _id)).toEqual(['old1', 'old2', 'm0', 'm1', 'late0', 'late1', 'after0']);
  });

  // A failed read is tried once more after reopening. When that fails too, setup rejects, since an
  // empty queue would hide messages that were never sent.
  it('is not taken for empty when its store can not be read', async () => {
    bridge = new MemoryBridge({
      failureOf: (operation) => (operation === 'storeFind' ? new Error('EIO') : undefined),
    });
    globalThis.hostBridge = bridge as unknown as HostBridge;
    await expect(startQueue()).rejects.toThrow('EIO');
  });

  it('writes all that waits once more after the store has failed and begun anew', async () => {
    let isDamaged = false;
    const failure = new Error('The disk image is malformed');
    bridge = new MemoryBridge({ failureOf: (_, name) => (isDamaged && name !== 'STORE' ? failure : undefined) });
    bridge.databases.set('STORE', new Map());
    globalThis.hostBridge = bridge as unknown as HostBridge;
    await startQueue();
    add(2);
    await vi.advanceTimersByTimeAsync(0);
    isDamaged = true;
    add(1, 'late');
    await vi.advanceTimersByTimeAsync(0);
    isDamaged = false;
    // The store has begun anew without m0 and m1, which were written before the damage. The failed
    // write of late0 set a 5000 ms timer that writes the whole queue again, not just late0.
    bridge.databases.set('OUTBOUND_MESSAGES', new Map());
    await vi.advanceTimersByTimeAsync(10_000);

    const ids = new Set(bridge.documents('OUTBOUND_MESSAGES').map(({ _id }) => _id));
    expect(ids).toEqual(new Set(['m0', 'm1', 'late0']));
    expect(bridge.valueOf('fullLoadNeeded')).toBe(true);
  });

  it('keeps the messages of another person for their return', async () => {
    add(1);
    await vi.advanceTimersByTimeAsync(0);
    await startQueue('u2');
    add(1, 'other');
    queue.start();
    expect(lastPost()).toEqual(['other0']);
    // Not awaited at once: timers that the writing may depend on fire only when the clock is
    // moved.
    const emptied = queue.emptyDatabase();
    await vi.advanceTimersByTimeAsync(0);
    await emptied;

    expect(bridge.documents('OUTBOUND_MESSAGES').map(({ _id }) => _id)).toEqual(['m0']);
  });

  // The queue is never started here, so m0 stays unsent with no run open, and it is the watchdog
  // that speaks up within the minute.
  it('asks to go online when messages are stuck although the service answers', async () => {
    const online = vi.fn();
    Events.on('setAppOnline', online);
    add(1);
    await vi.advanceTimersByTimeAsync(60_000);
    Events.off('setAppOnline', online);

    expect(online).toHaveBeenCalledOnce();
  });
});
