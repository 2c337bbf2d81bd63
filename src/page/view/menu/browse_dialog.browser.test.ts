/*
 * Tests the dialog that lists mind maps or task boards: searching per list, ordering by keyboard,
 * and loading statistics. Each test fills a test screen with boards, opens the dialog through
 * browse and reads the drawn rows as plain text. Searches and requests finish later, so those
 * results are polled for.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openDialog } from '../../base/overlay/dialog';
import { startScreen, type TestScreen } from '../../test_screen';
import { BrowseDialog } from './browse_dialog';
import type { BrowsedKind } from './browse_kinds';

async function browse({ entityManager }: TestScreen, kind: BrowsedKind): Promise<BrowseDialog> {
  await page.viewport(1000, 700);
  const dialog = new BrowseDialog(kind, { entityManager, type: 'active' });
  onTestFinished(() => dialog.remove());
  // Not awaited, so the test gets the dialog while it is open and can work in it.
  void openDialog(dialog);
  return dialog;
}
/**
 * Runs of white space become one space, so the line breaks of the templates do not matter in
 * comparisons.
 */
const texts = (selector: string): string[] =>
  [...document.querySelectorAll(`.browse-dialog ${selector}`)].map((el) => el.textContent.trim().replace(/\s+/g, ' '));

test('each list keeps its own search, and Escape empties the field before it closes the dialog', async () => {
  const screen = await startScreen();
  for (const name of ['Garden', 'Shed']) screen.aBoard('PAPER', { name });
  const dialog = await browse(screen, 'PAPER');
  // Matches the end of the first syllable in Garden whatever the case, and nothing in Shed.
  await userEvent.keyboard('RD');
  await expect.poll(() => texts('.name')).toEqual(['Garden']);
  await page.getByRole('tab', { name: 'Archived' }).click();
  // The wording for an empty list, not for a failed search: RD belongs to the active list alone.
  expect(texts('h3')).toEqual(['No Archived Mind Maps']);
  await page.getByRole('tab', { name: 'Active' }).click();
  await page.getByRole('textbox').click();
  // The field has its RD back, so this makes RDx, which no name contains.
  await userEvent.keyboard('{End}x');
  await expect.poll(() => texts('h3')).toEqual(['No Mind Maps Found']);
  await userEvent.keyboard('{Escape}');
  expect([texts('.name'), dialog.modal.isOpen]).toEqual([['Garden', 'Shed'], true]);
  await page.getByText('Shed').click();
  expect(dialog.modal.isOpen).toBe(false);
});

test('moving a row stores the order from the other end when the list falls, and keeps the entries of unlisted boards', async () => {
  const screen = await startScreen({ user: { paperSettings: [{ paperId: 'archived', listPosition: 0 }] } });
  for (const name of ['a', 'b', 'c']) screen.aBoard('PAPER', { _id: name, name });
  await browse(screen, 'PAPER');
  await page.getByRole('button', { name: 'Ascending' }).click();
  expect(texts('.name')).toEqual(['c', 'b', 'a']);
  document.querySelector<HTMLElement>('.browse-dialog .name')?.focus();
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  // The screen now reads b, c, a. Falling order is stored reversed, as a, c, b, and the entry of
  // the board that is not listed follows at the end.
  await expect.poll(() => screen.user.getBoardOrder('PAPER')).toEqual(['a', 'c', 'b', 'archived']);
  expect(texts('.name')).toEqual(['b', 'c', 'a']);
});

test('statistics are asked for the rows in sight, go on after a refusal, and follow the tasks', async () => {
  const screen = await startScreen();
  const boards = Array.from({ length: 30 }, (_, at) => screen.aBoard('PROJECT', { _id: `board-${at}` }));
  await browse(screen, 'PROJECT');
  // A refused request must not stop the queue: board-1 is asked for next.
  (await screen.call('board-0/stats')).answer(404);
  (await screen.call('board-1/stats')).answer(200, { stats: { IN_PROGRESS: 2, OVERDUE: 1, ASSIGNED: { ann: 3 } } });
  await screen.call('board-2/stats');
  expect(texts('.project-stats').slice(0, 2)).toEqual([
    'Unable to load Task Board statistics',
    '0 Not Started 0 On Hold 2 In Progress 0 Complete',
  ]);
  expect([texts('.mark.due'), texts('.member .badge')]).toEqual([['1 overdue'], ['3']]);

  // A new task makes the numbers of board-1 stale, so they are asked for once more.
  screen.aTask({ projectId: boards[1]?.id ?? '' });
  const asked: string[] = [];
  // The slash keeps board-10 to board-19 from ending the loop. The other calls are answered on the
  // way to let the queue move on.
  while (!asked.at(-1)?.includes('board-1/')) {
    const call = await screen.call('/stats');
    asked.push(call.url.pathname);
    call.answer(0);
  }
  // Far fewer than the 30 boards, as rows out of sight are not asked for.
  expect(asked.length).toBeLessThan(10);
  await expect.poll(() => texts('.project-stats')[1]).toContain('Unable');
  // After a failed reload the text reports it, but the marks from the last good answer stay.
  expect(texts('.mark.due')).toEqual(['1 overdue']);
});
