/*
 * Measures how long the panel takes to open when 1,000 task notifications, each with a feed record
 * of its own, are already held, and reports the median of five openings against a limit of 150 ms.
 */
import { expect, test } from 'vitest';
import { medianMs, report } from '../../../../tools/bench/figure';
import { startScreen } from '../../test_screen';
import { aNotification, openPanel } from './test_notifications';

test('the feed with 1,000 notifications held', async () => {
  const screen = await startScreen();
  const { id: projectId } = screen.aBoard('PROJECT');
  for (let age = 0; age < 1000; age++) {
    const { id: taskId } = screen.aTask({ projectId });
    const record = screen.put('TASK_FEED_ITEM', { taskId, projectId, text: 'changed it', user: { _id: 'ann' } });
    aNotification(screen, 'TASK', { taskId, taskFeedItems: [{ taskFeedItemId: record.id }] }, 'Changed', age);
  }
  const value = await medianMs(5, async () => {
    const panel = openPanel(screen);
    // A timeout set inside a frame callback runs after that frame, so the layout is part of the
    // time.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    expect(panel.el.textContent).toContain('changed it');
    panel.remove();
  });
  report({ name: 'notifications: open with 1,000 held', value, unit: 'ms', limit: 150 });
});
