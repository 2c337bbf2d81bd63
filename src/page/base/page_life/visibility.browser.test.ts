/*
 * Sends focus and blur events to the window under a faked `hasFocus`, and records which changes
 * are told.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { Events } from '../halvoran/events';
import { watchVisibility } from './visibility';

afterEach(() => void vi.restoreAllMocks());

it('tells once when the person turns away, and when they are back', async () => {
  const focus = vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  const told: boolean[] = [];
  Events.on('app:visibility', (isVisible) => void told.push(isVisible));
  watchVisibility();
  for (const [type, hasFocus] of [
    // Into an embedded page: the window keeps the focus.
    ['blur', true],
    ['blur', false],
    ['blur', false],
    ['focus', true],
  ] as const) {
    focus.mockReturnValue(hasFocus);
    dispatchEvent(new Event(type));
    // The listener checks in a timeout of its own, so each step waits for it; otherwise several
    // events would be judged by the last faked value.
    await new Promise((done) => setTimeout(done, 5));
  }
  expect(told).toEqual([false, true]);
});
