/*
 * Runs the list of archived tasks against a service whose calls the tests answer by hand. A test
 * starts the screen, waits for the call that the view makes when it is built, answers it, and then
 * reads the names on the page. The numbers in the names are ages in days, so a page of records is
 * already in the order in which the list has to show it.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { find } from '../../base/test_page';
import { startScreen } from '../../test_screen';
import { expectNames, namesIn } from '../project/test_board';
import { Completed } from './completed';

/**
 * A higher number is an older day: dayOf(49) lies 49 days before dayOf(0).
 */
const dayOf = (at: number): string => new Date(Date.UTC(2024, 5, 1) - at * 86_400_000).toISOString();

async function start() {
  const screen = await startScreen();
  const project = screen.aBoard('PROJECT');
  const record = (at: number) =>
    ({
      _id: `t${at}`,
      version: 1,
      name: `T${at}`,
      projectId: project.id,
      status: 'ARCHIVED',
      archivedAt: dayOf(at),
    }) as const;
  const page = (from: number, count: number) => Array.from({ length: count }, (_, at) => record(from + at));
  const view = screen.show(new Completed({ entityManager: screen.entityManager, project }));
  return { screen, project, view, record, page, nextCall: () => screen.call('tasks/archived') };
}

test('pages follow each other, and a held task waits until the gap before it is filled', async () => {
  const { screen, view, record, page, nextCall } = await start();
  // Held by the client from the start, but older than T49, where the first page ends. T50 to T58
  // are still unknown, so 50 names show and not 51.
  screen.aTask(record(59));
  (await nextCall()).answer(200, { tasks: page(0, 50), more: true });
  await expect.poll(() => namesIn().length).toBe(50);
  view.el.scrollTo(0, 1e6);
  const second = await nextCall();
  // The second page begins before the oldest task of the first one, T49.
  expect(second.url.searchParams.get('lt')).toBe(dayOf(49));
  second.answer(200, { tasks: page(50, 10), more: false });
  const names = page(0, 60).map(({ name }) => name);
  await expectNames(undefined, names);

  // T1 and T10 to T19 match, which makes 11 of 60 and leaves 49 hidden.
  view.setFilters({ keywords: ['T1'] });
  await expectNames(
    undefined,
    names.filter((name) => name.startsWith('T1')),
  );
  expect(find('[role=status]')).toHaveTextContent('The filter hides 49 archived tasks.');
  view.setFilters({ keywords: ['nothing like it'] });
  await expect.poll(() => find('.empty').textContent).toContain('The filter hides 60 archived tasks.');
});

test('a task that is archived comes in at the top, and one that is restored goes', async () => {
  const { screen, project, nextCall } = await start();
  (await nextCall()).answer(200, { tasks: [], more: false });
  await expect.poll(() => document.querySelector('.empty')?.textContent).toContain('No Archived Tasks');
  const task = screen.aTask({ projectId: project.id });
  task.updateStatus(screen.entityManager, 'ARCHIVED');
  await expectNames(undefined, ['Buy wood']);
  expect(find('.completed-period > h2')).toHaveTextContent('Today');
  find('.uncomplete-button').click();
  await expectNames(undefined, []);
});

test('a failed page ends the spinner with a message, shows what is held, and can be tried again', async () => {
  const { screen, record, page, nextCall } = await start();
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => logged.mockRestore());
  screen.aTask(record(1));
  // The failure lifts the lower limit, so T1 shows although no page has told of it.
  (await nextCall()).answer(404, {});
  await expectNames(undefined, ['T1']);
  expect(document.querySelector('.spinner')).toBeNull();
  find('.completed-view-load-failed .btn').click();
  // The page brings T1 once more; it must not stand there twice.
  (await nextCall()).answer(200, { tasks: page(0, 2), more: false });
  await expectNames(undefined, ['T0', 'T1']);
});

test('a call that another person replaces is no failure', async () => {
  const { screen, view, nextCall } = await start();
  await nextCall();
  // Replaces the call that is still open. Its end must not be taken for a failure of the new one.
  view.setAssignedUserId('nobody');
  await expect.poll(() => screen.calls.map(({ url }) => url.searchParams.get('assignedUserId'))).toEqual(['nobody']);
  expect(document.querySelector('.completed-view-load-failed')).toBeNull();
});
