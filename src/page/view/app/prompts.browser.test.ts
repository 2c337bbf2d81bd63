/*
 * Checks in a browser, on faked timers, that the sign-up prompt waits for ten seconds in which the
 * visitor has no dialog open, no text field in focus and gives no sign of work.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { startScreen } from '../../test_screen';
import { startShell } from './test_shell';

test('the sign-up prompt falls on no visitor who answers a question, types or looks around', async () => {
  const screen = await startScreen({ user: { status: 'ANONYMOUS' } });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { prompts } = startShell(screen);
  const isPrompted = (afterMs: number): boolean => {
    vi.advanceTimersByTime(afterMs);
    return document.body.textContent.includes('Make boards of your own');
  };
  prompts.maybeShowPublicUserNamePopup({ attributes: { publicPermissions: { vote: true } } });
  expect(isPrompted(20_000)).toBe(false);
  document.querySelector<HTMLElement>('.public-form')?.closest('.modal')?.querySelector<HTMLElement>('.close')?.click();
  const field = document.body.appendChild(document.createElement('textarea'));
  onTestFinished(() => field.remove());
  field.focus();
  expect(isPrompted(20_000)).toBe(false);
  field.blur();
  for (const type of ['keydown', 'pointerdown', 'pointermove', 'wheel']) {
    document.dispatchEvent(new Event(type));
    // Each event starts the pause anew, so 9999 ms fall one short. The single millisecond after
    // the loop completes the 10 000 since the last event.
    expect(isPrompted(9999)).toBe(false);
  }
  expect(isPrompted(1)).toBe(true);
});
