/*
 * Checks how `UserPresence` turns the last activity into status, text and colour, and when it
 * wakes its owner. Fake timers hold the clock still, so ages are exact to the millisecond.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { storeLocalServerTimeDifference } from '../base/server_time/server_time';
import { UserPresence } from '../base/user/presence';
import { User } from './user';

const minute = 60_000;
const aUser = (activeAgoMs: number | undefined, attributes: Partial<User['attributes']> = {}): User =>
  new User({
    lastActiveAt: activeAgoMs === undefined ? null : new Date(Date.now() - activeAgoMs).toISOString(),
    ...attributes,
  });

beforeEach(() => void vi.useFakeTimers({ now: new Date('2026-03-04T10:00:00.700Z') }));
afterEach(() => void vi.useRealTimers());

// The border lies at 15 * 60,000 = 900,000 ms: one second less is still busy, exactly that much is
// offline. A text of the person's own outlasts the change, while the colour turns to that of
// offline.
it.each([
  ['never active', undefined, 'ONLINE', '', 'OFFLINE', 'Offline', '#747474'],
  ['active 14:59 ago', 15 * minute - 1000, 'BUSY', '', 'BUSY', 'Busy', '#ff676c'],
  ['active 15 minutes ago', 15 * minute, 'BUSY', 'On lunch', 'OFFLINE', 'On lunch', '#747474'],
] as const)('somebody %s', (_title, ago, presenceStatusType, presenceStatusText, status, text, colour) => {
  const presence = new UserPresence({ user: aUser(ago, { presenceStatusType, presenceStatusText }) });
  expect([presence.getStatus(), presence.getStatusText(), presence.getStatusColor()]).toEqual([status, text, colour]);
  presence.destroy();
});

it('wakes its owner once when the person turns offline, and later after new activity', () => {
  const user = aUser(10 * minute);
  const listeners: Record<string, () => void> = {};
  const onStatusChange = vi.fn<() => void>();
  // Keeps one handler for each event name, so the test can fire an event by calling it.
  const node = { listenTo: (_source: unknown, event: string, run: () => void) => (listeners[event] = run) };
  const presence = new UserPresence({ user, node: node as never, onStatusChange });
  // 10 + 4 = 14 minutes idle, one short of the limit. The new activity starts the count again, so
  // 14 more minutes still wake nobody.
  vi.advanceTimersByTime(4 * minute);
  user.set({ lastActiveAt: new Date().toISOString() });
  // The node only records handlers, so `set` alone doesn't reach them.
  listeners['change:lastActiveAt']?.();
  vi.advanceTimersByTime(14 * minute);
  expect([onStatusChange.mock.calls.length, presence.isOnline()]).toEqual([0, true]);
  vi.advanceTimersByTime(60 * minute);
  expect([onStatusChange.mock.calls.length, presence.isOnline()]).toEqual([1, false]);

  // The computer sleeps, and its timers with it.
  user.set({ lastActiveAt: new Date().toISOString() });
  listeners['change:lastActiveAt']?.();
  // Moves the clock without running the timers that fall due; the `clock:set` handler has to
  // notice the lost time.
  vi.setSystemTime(Date.now() + 60 * minute);
  listeners['clock:set']?.();
  expect([onStatusChange.mock.calls.length, presence.isOnline()]).toEqual([2, false]);
});

it('compares with the time of the service, whatever the clock here shows', () => {
  // 61 minutes by the clock here, less the difference of 60, leaves 1 minute of idleness.
  storeLocalServerTimeDifference(60 * minute);
  const presence = new UserPresence({ user: aUser(61 * minute) });
  expect(presence.getStatus()).toBe('ONLINE');
  storeLocalServerTimeDifference(0);
  presence.destroy();
});
