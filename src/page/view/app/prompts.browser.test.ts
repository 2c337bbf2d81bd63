import { expect, onTestFinished, test, vi } from 'vitest';
import { startScreen } from '../../test_screen';
import { startShell } from './test_shell';

test('the sign-up prompt falls on no visitor who answers a question or types', async () => {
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
  for (let key = 0; key < 5; key++) {
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'a' }));
    expect(isPrompted(2500)).toBe(false);
  }
  expect(isPrompted(6000)).toBe(true);
});
