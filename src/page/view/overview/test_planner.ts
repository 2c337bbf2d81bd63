/*
 * Gives planner tests a started screen, a task's assignment and the options for a planner mode.
 * The screen comes first, since the options take its entity manager, and what a test passes is
 * spread last and so wins over the defaults.
 */
import type { Task } from '../../model/task';
import { type ScreenOptions, startScreen, type TestScreen } from '../../test_screen';
import { toursSeen } from '../project/test_board';
import type { PlannerModeOptions } from './modes';

// Setting up a planner in tests.

const addedAt = '2024-05-01T00:00:00.000Z';

export const assignedTo = (userId: string): Pick<Task['attributes'], 'assigned'> => ({
  assigned: [{ userId, byUserId: 'ann', addedAt }],
});

/** Ann has seen the tours, and may look at the tasks of Ben. */
export async function startPlanner(user: ScreenOptions['user'] = {}): Promise<TestScreen> {
  // A passed field replaces the whole default: a test that gives its own contacts loses Ben unless
  // it lists him again.
  const screen = await startScreen({
    user: {
      seenInfoMessages: [...toursSeen.seenInfoMessages, 'WEBAPP_ONBOARDING_AZ', 'WEBAPP_ONBOARDING_GANTT'],
      legacyFeatures: ['ALL_TASKS_USER_PICKER'],
      contacts: [{ userId: 'ben', status: 'CURRENT' }],
      ...user,
    },
  });
  screen.aUser('Ben');
  return screen;
}

export const modeOptions = (
  { entityManager }: TestScreen,
  given: Partial<PlannerModeOptions> = {},
): PlannerModeOptions => ({
  entityManager,
  filterState: {},
  filterView: undefined,
  slots: undefined,
  assignedUserId: 'ann',
  orderTasksBy: 'custom',
  viewBy: 'dueAt',
  sidePanel: { isOpen: false },
  ...given,
});
