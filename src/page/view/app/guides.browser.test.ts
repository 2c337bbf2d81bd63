/*
 * Checks that a guide cannot be left by accident: a request to quit opens a question, and only
 * agreeing ends the guide. Each case opens one screen as a person who has seen the older guides,
 * answers no and then yes, and compares three things after each answer: whether the guide is still
 * there, how often the waiting action ran, and which guides were newly noted as seen.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { Events } from '../../base/halvoran/events';
import { onScreen } from '../../base/on_screen';
import { loadScreen, startScreen } from '../../test_screen';

const former = ['WEBAPP_WELCOME', 'WEBAPP_WELCOME_NEW', 'WEBAPP_ONBOARDING_WELCOME', 'WEBAPP_ONBOARDING_FIRST_PROJECT'];

test.each([
  ['project', 'visual', 'CANVAS'],
  ['project', 'workflow', 'WORKFLOW'],
  ['project', 'gantt', 'GANTT'],
  ['overview-action-zone', undefined, 'AZ'],
])('the guide of "%s" in the mode %s stays until the person agrees to leave it', async (typeId, projectView, name) => {
  await loadScreen(typeId);
  const screen = await startScreen({ user: { seenInfoMessages: former } });
  const seen = (): string[] => screen.user.get('seenInfoMessages').filter((key) => !former.includes(key));
  const { id: projectId } = screen.aBoard('PROJECT');
  screen.showShell().renderContent(typeId, { projectId, projectView });
  await vi.waitFor(() => expect(onScreen.hasGuide).toBe(true));
  const goOn = vi.fn();
  // Asks to quit, answers, and waits until the question is gone, so that the second round cannot
  // click in the first one's dialog.
  const answer = async (label: string): Promise<void> => {
    Events.trigger('onboarding:quit', goOn);
    await page.getByRole('button', { name: label }).click();
    await vi.waitFor(() => expect(document.querySelector('.onboarding-quit-confirm')).toBeNull());
  };
  await answer('No, continue');
  expect([onScreen.hasGuide, goOn.mock.calls.length, seen()]).toEqual([true, 0, []]);
  await answer('Yes, quit guide');
  expect([onScreen.hasGuide, goOn.mock.calls.length, seen()]).toEqual([false, 1, [`WEBAPP_ONBOARDING_${name}`]]);
});
