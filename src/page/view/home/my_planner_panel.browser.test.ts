import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { assignedTo, startPlanner } from '../overview/test_planner';
import { fitRows, MyPlannerPanel } from './my_planner_panel';

test.each([
  [[3, 5, 2], 260, [3, 2, 0]],
  [[0, 0, 2], 260, [0, 0, 2]],
  [[0, 4, 2], 20, [0, 1, 0]],
])('of zones with %j tasks, %i pixels show %j', (counts, height, shown) => {
  expect(fitRows(counts, height)).toEqual(shown);
});

test('the first completed task brings the way to the completed ones, and its bubble', async () => {
  const screen = await startPlanner();
  const zones = { ann: { zone: 'NOW', listPosition: 1 } } as const;
  const task = screen.aTask({ name: 'Paint', percentComplete: 40, zones, ...assignedTo('ann') });
  screen.show(new MyPlannerPanel(screen));
  await page.getByRole('checkbox', { name: 'Paint' }).click();
  expect(task.attributes).toMatchObject({ status: 'COMPLETED', percentComplete: 100 });
  await expect.element(page.getByRole('button', { name: 'Completed Tasks' })).toBeVisible();
  await expect.poll(() => screen.user.hasSeenInfoMessage('WEBAPP_ONBOARDING_COMPLETED')).toBe(true);
});
