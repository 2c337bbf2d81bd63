/*
 * Drives the manager with made-up messages and reads back which numbers it hands on, which ranges
 * it asks for and how often it raises its event. It starts at 10 before each test, so 11 is the
 * next number it accepts. Time is faked, so the gap delay passes only when a test moves the clock,
 * and a fetch stays open until the test answers it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Events } from '../base/halvoran/events';
import { type ArrivingMessage, InboundMessageManager } from './inbound_message_manager';
import { FakeApi } from './test_client';

const message = (sequenceNumber: number, more = {}): ArrivingMessage =>
  ({ _id: `s${sequenceNumber}`, type: 'RELOAD_ENTITY', timestamp: '', sequenceNumber, ...more }) as ArrivingMessage;
const messages = (...numbers: number[]): ArrivingMessage[] => numbers.map((number) => message(number));

describe('the order of server messages', () => {
  let api: FakeApi;
  let inbound: InboundMessageManager;
  const arrived = vi.fn();

  beforeEach(() => {
    vi.spyOn(console, 'log').mockReturnValue();
    vi.spyOn(console, 'error').mockReturnValue();
    vi.useFakeTimers();
    api = new FakeApi();
    inbound = new InboundMessageManager({ sequenceNumber: 10, api });
    arrived.mockReset();
    Events.on('inbound_message_manager/message', arrived);
  });
  afterEach(() => {
    // Events is shared by all tests here, so a listener left on would also hear the next one.
    Events.off('inbound_message_manager/message', arrived);
    vi.useRealTimers();
  });

  const take = (): number[] => inbound.takeMessages(100).map(({ sequenceNumber }) => sequenceNumber);

  it('hands on each message once and in order, however they arrive', async () => {
    for (const number of [13, 12, 13, 9, 11, 12, 14]) await inbound.queueMessage(message(number), 'live');
    // The timer set when 13 was parked still fires here, but the range would then run from 15 to
    // 13, so nothing is asked for.
    await vi.advanceTimersByTimeAsync(5000);

    expect(take()).toEqual([11, 12, 13, 14]);
    // 11 pulls the parked 12 and 13 in with it and raises one event for the three; 14 raises the
    // second. 9 and the late 12 are dropped as old.
    expect(arrived).toHaveBeenCalledTimes(2);
    expect(api.asked).toEqual([]);
  });

  it('fetches a gap once nothing newer has come for a while', async () => {
    await inbound.queueMessage(message(15), 'live');
    await vi.advanceTimersByTimeAsync(1500);
    await inbound.queueMessage(message(17), 'live');
    // 17 started the wait over at 1500, so the fetch is due at 3500 and this stops at 3499.
    await vi.advanceTimersByTimeAsync(1999);
    expect(api.asked).toEqual([]);
    await vi.advanceTimersByTimeAsync(1);
    // The range runs from the next expected number to the highest parked one, so 15 and 17 are
    // fetched again although they are held.
    expect(api.asked[0]?.path).toBe('messages/11-17');
    api.answer({ status: 200, body: { messages: messages(11, 12, 13, 14, 15, 16, 17) } });
    await vi.advanceTimersByTimeAsync(0);

    expect(take()).toEqual([11, 12, 13, 14, 15, 16, 17]);
  });

  it('fetches a message whole that came only in part, unless it is old', async () => {
    await inbound.queueMessage(message(10, { partial: true }), 'live');
    // Not awaited yet: the promise ends only after the fetch, which is answered further down.
    const queued = inbound.queueMessage(message(11, { partial: true }), 'live');
    await inbound.queueMessage(message(12), 'live');
    expect(api.asked.map(({ path }) => path)).toEqual(['messages/11-11']);
    api.answer({ status: 200, body: { messages: messages(11) } });
    await queued;

    expect(take()).toEqual([11, 12]);
  });

  it('begins anew with a reset: nothing parked, no fetch of the former gap, new gaps are fetched', async () => {
    await inbound.queueMessage(message(50), 'live');
    inbound.reset(20);
    await vi.advanceTimersByTimeAsync(5000);
    expect(api.asked).toEqual([]);
    // 23 counts as a new highest only because the reset also forgot the parked 50; otherwise no
    // timer would start.
    await inbound.queueMessage(message(23), 'live');
    await vi.advanceTimersByTimeAsync(2000);

    expect(api.asked[0]?.path).toBe('messages/21-23');
  });

  it('does not expect again what a reload has made needless', async () => {
    await inbound.queueMessages(messages(11, 12, 13), 'poll');
    inbound.emptyQueue();
    // Emptying leaves the number at 13, so 12 is old and 14 follows directly.
    await inbound.queueMessages(messages(12, 14), 'poll');

    expect(take()).toEqual([14]);
  });

  it('accepts the number 0, and refuses only a missing one', () => {
    expect(new InboundMessageManager({ sequenceNumber: 0, api }).getExpectedSequenceNumber()).toBe(1);
    const none: { sequenceNumber?: number } = {};
    expect(() => new InboundMessageManager({ api, sequenceNumber: none.sequenceNumber as number })).toThrow(
      'sequenceNumber is required',
    );
  });
});
