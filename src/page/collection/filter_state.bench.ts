/*
 * Times a combined filter over 5,000 tasks and reports the median with a limit of 25 ms.
 */
import { expect, test } from 'vitest';
import { medianMs, report } from '../../../tools/bench/figure';
import { Task } from '../model/task';
import { taskFilter } from './filter_state';

test('a keyword, a tag and a day over 5,000 tasks with notes', async () => {
  const dueAt = { date: '2026-02-05T00:00:00.000Z', hasTime: false };
  const notes = 'Measure twice, then cut.\n'.repeat(20);
  const tasks = Array.from(
    { length: 5000 },
    (_, index) => new Task({ name: `Task ${index}`, notes, tags: ['home'], dueAt }),
  );
  // The filter is built anew in each run, so the figure includes building it.
  const filter = () => tasks.filter(taskFilter({ keywords: ['task 499'], tags: ['home'], due: '5 Feb 2026' }));
  // Found are Task 499 and Task 4990 to Task 4999: 1 + 10 = 11.
  expect(filter()).toHaveLength(11);
  report({ name: 'filtering 5000 tasks with notes', value: await medianMs(15, filter), unit: 'ms', limit: 25 });
});
