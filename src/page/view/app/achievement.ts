/*
 * Watches the person's count of completed tasks and offers congratulations at a quiet moment. The
 * conditions are checked when the wait is over, not when the count changes, and if no dialog came
 * of it the rating popup gets its chance.
 */
import type { App } from './app';
import { onScreen } from '../../base/on_screen';

const name = 'completed-tasks-achievement';

/** Congratulates when the person has completed many tasks, unless something else has to be said. */
export function followAchievements(app: App): void {
  const { user } = app.entityManager;
  if (!user) return;
  // Lets one wait serve several changes: five tasks ticked in a row lead to one callback, which
  // reads the count as it then stands.
  let isWaiting = false;
  app.listenTo(user, 'change:completedTasksAchievementCurrentCount', () => {
    if (isWaiting || app.hasView(name)) return;
    isWaiting = true;
    // Whoever ticks one task after the other would click on it.
    app.prompts.whenNobodyIsBusy(() => {
      isWaiting = false;
      maybeShowAchievement(app);
      if (!app.hasView(name)) app.prompts.maybeShowSecondRatePopup();
    });
  });
}

/**
 * Forcing takes the latest achievement and passes over the show flag. An open guide, a due release
 * notice or a due rating popup still holds the dialog back.
 */
export function maybeShowAchievement(app: App, isForced = false): void {
  const { entityManager, parts, prompts } = app;
  const { user } = entityManager;
  if (!user || !parts.dialogs.completedTasksAchievement || onScreen.hasGuide) return;
  const count = isForced ? user.getCompletedTaskAchievementLatest() : user.getCompletedTaskAchievementCount();
  if (!count || !(isForced || user.get('completedTasksAchievementShow'))) return;
  if (app.hasView(name) || prompts.isReleaseNoticeDue() || prompts.isFirstRatePopupDue()) return;
  const changeUserId = user.get('completedTasksAchievementCurrentChangeUserId');
  const changeTaskId = user.get('completedTasksAchievementCurrentChangeTaskId');
  app.launchers.hold(name, 'completedTasksAchievement', { count, changeUserId, changeTaskId });
}
