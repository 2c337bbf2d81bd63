import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Events } from '../base/halvoran/events';
import { PubnubClient } from './pubnub_client';

/** A line that says only what the test lets it say. */
class Stream extends EventTarget {
  static readonly opened: Stream[] = [];
  readonly CLOSED = 2;
  readyState = 0;
  constructor() {
    super();
    Stream.opened.push(this);
  }
  close(): void {
    this.readyState = 2;
  }
  tell(type: string): void {
    this.dispatchEvent(Object.assign(new Event(type), { data: '{}' }));
  }
}

const heard: string[] = [];
let client: PubnubClient;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('EventSource', Stream);
  vi.spyOn(console, 'log').mockReturnValue();
  Stream.opened.length = 0;
  heard.length = 0;
  for (const name of ['lost', 'silent'] as const) Events.on(`pubnub_client/${name}`, () => heard.push(name), heard);
  client = new PubnubClient({ channelId: 'ann', subscribeKey: 'key' }).connect();
});
afterEach(() => {
  client.disconnect();
  Events.off(undefined, undefined, heard);
  vi.unstubAllGlobals();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const [minute, hour] = [60_000, 3_600_000];

it('tells when the signs of life stay away, but expects none of an earlier service', () => {
  const [stream] = Stream.opened;
  stream?.tell('open');
  vi.advanceTimersByTime(hour);
  stream?.tell('alive');
  for (const sign of ['alive', 'message', 'alive', 'message']) {
    vi.advanceTimersByTime(minute / 2);
    stream?.tell(sign);
  }
  expect(heard).toEqual([]);
  vi.advanceTimersByTime(minute);
  expect([heard, stream?.readyState]).toEqual([['silent'], 2]);
});

it('opens a stream anew that does not open, more and more patiently, and takes nobody offline for it', () => {
  vi.advanceTimersByTime(10 * minute);
  expect(heard).toEqual([]);
  expect(Stream.opened.length).toBeGreaterThan(9);
  expect(Stream.opened.length).toBeLessThan(14);
  expect(Stream.opened.filter(({ readyState }) => readyState !== 2)).toHaveLength(1);
  // The browser takes it up again by itself, which can hang as well.
  Stream.opened.at(-1)?.tell('open');
  Stream.opened.at(-1)?.tell('error');
  const before = Stream.opened.length;
  vi.advanceTimersByTime(minute / 4);
  expect(Stream.opened.length).toBe(before + 1);
});
