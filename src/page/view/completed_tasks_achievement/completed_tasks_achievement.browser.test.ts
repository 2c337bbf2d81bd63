/*
 * Checks when the praise for completed shared tasks appears, what it says and what closing it
 * keeps. The first test changes the user as if from another device and moves a held clock by hand;
 * the second opens the popup directly.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { find, holdClock } from '../../base/test_page';
import { startScreen } from '../../test_screen';
import { CompletedTasksAchievement } from './completed_tasks_achievement';

test('the praise comes once for a threshold, when nobody has moved the pointer for 10 seconds, names who reached it, and keeps its token', async () => {
  const screen = await startScreen();
  const { user, entityManager } = screen;
  screen.showShell();
  holdClock();
  screen.changeElsewhere(user, {
    completedTasksAchievementCurrentCount: 5,
    completedTasksAchievementCurrentChangeUserId: screen.aUser('Ben', { fullname: 'Okafor,Ben' }).id,
    completedTasksAchievementCurrentChangeTaskId: screen.aTask({ name: '<i>Paint</i>' }).id,
  });
  // The pointer moves after 5 seconds, so the wait starts over: nothing may show 9,999
  // milliseconds later, and one more brings the praise.
  vi.advanceTimersByTime(5000);
  document.body.dispatchEvent(new PointerEvent('pointermove', { bubbles: true }));
  vi.advanceTimersByTime(9999);
  expect(document.querySelector('.achievement')).toBeNull();
  vi.advanceTimersByTime(1);
  // The name of the task holds markup, which has to appear as plain text.
  await expect.element(page.getByText('Okafor just completed your shared task, <i>Paint</i>.')).toBeVisible();
  vi.advanceTimersByTime(1500);
  vi.useRealTimers();
  await expect.element(page.getByRole('link', { name: 'Open page' })).toBeVisible();
  const link = find('[data-service="Page"]').getAttribute('href');
  await page.getByRole('button', { name: 'Close' }).click();
  // A count of 6 is no reason for praise.
  screen.changeElsewhere(user, { completedTasksAchievementCurrentCount: 6 });
  expect(user.getCompletedTaskAchievementCount()).toBeUndefined();

  // Opened again for the same count, it must still have the one token that the first link ended
  // with.
  screen.show(new CompletedTasksAchievement({ entityManager, count: 5 }));
  const tokens = user.get('completedTasksAchievementShareTokens') ?? [];
  expect(tokens.map(({ token }) => link?.endsWith(`/achievements/${token}`))).toEqual([true]);
});

// A click turns the setting round, and without one it stays as it was.
test.each([
  [false, false, false],
  [false, true, true],
  [true, true, false],
])('popups on: %s, box clicked: %s; after closing from outside they are on: %s', async (wasOn, isClicked, isOn) => {
  const screen = await startScreen({ user: { completedTasksAchievementShow: wasOn } });
  const popup = screen.show(new CompletedTasksAchievement({ entityManager: screen.entityManager, count: 5 }));
  if (isClicked) await page.getByRole('checkbox').click();
  // Closed by the code and not by its button, the popup still has to save the box.
  popup.close();
  expect(screen.user.get('completedTasksAchievementShow')).toBe(isOn);
});
