import { expect, onTestFinished, test, vi } from 'vitest';
import { report } from '../../../../tools/bench/figure';
import { flushViews } from '../../base/halvoran/view';
import { nextFrame } from '../../kit/drag/test_mouse';
import { warmIconsWhenIdle } from '../../kit/warm_icons';
import { detailsByKind } from '../app/details_views';
import { toursSeen } from '../project/test_board';
import { assignedTo, startTask } from './test_details';

test('the sidebar opens on a board of 5,000 tasks', async () => {
  const addedAt = '2024-05-01T00:00:00.000Z';
  const stamp = (at: number) => ({ _id: `entry-${at}`, addedBy: 'ben', addedAt });
  const { screen, entityManager, board, group, task } = await startTask(
    {
      ...assignedTo('ann', 'ben'),
      dueAt: { date: addedAt, hasTime: true },
      comments: Array.from({ length: 200 }, (_, at) => ({
        ...stamp(at),
        text: `Word ${at}`,
        notifiedUsers: [],
        attachments: [],
      })),
      subtasks: Array.from({ length: 30 }, (_, at) => ({
        ...stamp(at),
        name: `Step ${at}`,
        status: 'NOT_STARTED',
        listPosition: at,
      })),
    },
    { user: toursSeen },
  );
  const place = { projectId: board.id, groupId: group.id };
  const tasks = Array.from({ length: 5000 }, (_, at) => ({
    _id: crypto.randomUUID(),
    version: 1,
    ...place,
    projectListPosition: at,
  }));
  entityManager.loadEntities({ data: { tasks } });
  await entityManager.whenWritten();
  // As in the program: over its board, and after what the page prepares when it is idle.
  await detailsByKind.TASK?.code?.load();
  const icons = await warmIconsWhenIdle();
  onTestFinished(() => icons.remove());
  const app = screen.showShell();
  app.renderContent('project', { projectId: board.id, projectView: 'column' });
  await vi.waitUntil(() => app.regions.content.querySelector('.task-list > [data-id]'), { timeout: 20_000 });
  await document.fonts.ready;
  for (const tab of ['info', 'comment', 'list'] as const) {
    const times: number[] = [];
    while (times.length < 7) {
      await nextFrame();
      const start = performance.now();
      app.entityDetailsOpen(task, { editorTabId: tab });
      flushViews();
      app.regions.taskDetails.getBoundingClientRect();
      times.push(performance.now() - start);
      expect(app.panel.view?.activeTab).toBe(tab);
      app.entityDetailsClose({ sidebarAnimationDuration: 0 });
      await vi.waitUntil(() => !app.panel.view);
    }
    report({ name: `opening on "${tab}" for the first time`, value: times[0] ?? NaN, unit: 'ms', limit: 100 });
    report({ name: `opening on "${tab}"`, value: times.toSorted((a, b) => a - b)[3] ?? NaN, unit: 'ms', limit: 100 });
  }
});
