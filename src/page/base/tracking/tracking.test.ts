/*
 * Follows one sequence of sign-ins through the tracking module and records what reaches the
 * client. The module keeps its state between calls, so the order of the steps matters.
 */
import { expect, test, vi } from 'vitest';
import { identify, increment, setClients, track } from './tracking';

const user = (createdAt: string, id = 'ann') => ({ id, get: () => createdAt });

test('only users who came after the set time are tracked, and named once', () => {
  const calls = vi.fn();
  setClients({
    profileClient: {
      identify: (id) => calls('identify', id),
      setProfile: () => {},
      track: (name, properties) => calls('track', name, properties),
      increment: (counter, amount) => calls('increment', counter, amount),
    },
  });
  track('too early');
  // A user who came too early is not remembered as named, so the same id can still be named below.
  identify(user('2018-08-07T13:55:00.000Z'));
  track('not tracked');
  expect(calls).not.toHaveBeenCalled();

  identify(user('2018-08-07T13:56:00.000Z'));
  identify(user('2018-08-07T13:56:00.000Z'));
  track('task completed');
  increment('#tasks completed');

  // Switches tracking off again, although `ann` was tracked before.
  identify(user('2017-01-01T00:00:00.000Z', 'old'));
  track('not tracked');
  identify(user('2026-01-01T00:00:00.000Z', 'new'));
  expect(calls.mock.calls).toEqual([
    ['identify', 'ann'],
    ['track', 'task completed', {}],
    ['increment', '#tasks completed', 1],
    ['identify', 'new'],
  ]);
});
