import { expect, test } from 'vitest';
import { report } from '../../../../tools/bench/figure';
import { flushViews } from '../../base/halvoran/view';
import { assignedTo, startTask } from './test_details';

test('the sidebar opens on a board of 5,000 tasks', async () => {
  const addedAt = '2024-05-01T00:00:00.000Z';
  const stamp = (at: number) => ({ _id: `entry-${at}`, addedBy: 'ben', addedAt });
  const { entityManager, board, group, open } = await startTask({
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
  });
  const place = { projectId: board.id, groupId: group.id };
  const tasks = Array.from({ length: 5000 }, (_, at) => ({
    _id: crypto.randomUUID(),
    version: 1,
    ...place,
    projectListPosition: at,
  }));
  entityManager.loadEntities({ data: { tasks } });
  await entityManager.whenWritten();
  for (const tab of ['info', 'comment', 'list']) {
    const times = Array.from({ length: 7 }, () => {
      const start = performance.now();
      const sidebar = open(tab);
      flushViews();
      sidebar.el.getBoundingClientRect();
      const time = performance.now() - start;
      expect(sidebar.activeTab).toBe(tab);
      sidebar.remove();
      return time;
    });
    report({ name: `opening on "${tab}" for the first time`, value: times[0] ?? NaN, unit: 'ms', limit: 100 });
    report({ name: `opening on "${tab}"`, value: times.toSorted((a, b) => a - b)[3] ?? NaN, unit: 'ms', limit: 100 });
  }
});
