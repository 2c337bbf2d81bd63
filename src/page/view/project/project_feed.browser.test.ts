/*
 * Runs the history of a board in a browser against answers that the tests give by hand, and reads
 * the result back as one flat string. The tests with a screen call start first, which fixes the
 * clock, makes a board with two tasks and shows the feed; they then answer its requests and
 * compare what is drawn. The last two tests call the helpers for the range of days and for the
 * label of the kinds directly, without a screen.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { addDays } from '../../../shared/days';
import type { TaskFeedItemType } from '../../../shared/protocol/fields/task_feed_item';
import { today } from '../../base/date/today';
import { serverNow } from '../../base/server_time/server_time';
import { setClock } from '../../base/test_page';
import { startScreen } from '../../test_screen';
import { pickEnd } from './feed/choice';
import { describeKinds } from './feed/kinds';
import { ProjectFeed } from './project_feed';

/**
 * Padding to twelve digits makes the ids sort as strings in the order of their numbers: idOf(9)
 * comes before idOf(10). The feed compares ids with >, so unpadded numbers would break the order.
 */
const idOf = (at: number): string => `00000000-0000-7000-8000-${String(at).padStart(12, '0')}`;

async function start(lastSeen?: number) {
  setClock('2026-05-06T12:00');
  const screen = await startScreen();
  const { entityManager, user } = screen;
  const board = screen.aBoard('PROJECT', {}, { members: [screen.aUser('Ben')] });
  const [wood, nails] = [
    screen.aTask({ name: 'Wood', projectId: board.id }),
    screen.aTask({ name: 'Nails', projectId: board.id }),
  ];
  // This has to be stored before the feed is made, since the feed reads the stored id in its
  // constructor to place the divider.
  if (lastSeen) user.setLastSeenProjectFeedItemId(entityManager, board.id, idOf(lastSeen));
  screen.show(new ProjectFeed({ entityManager, model: board }));
  // The number serves as id and as text, so the string from read tells which records are drawn.
  // Without a task the taskId is null, which makes it a change to the board itself.
  const record = (at: number, task?: { id: string }, type: TaskFeedItemType = 'UPDATE_NOTES') => ({
    _id: idOf(at),
    version: 1,
    type,
    text: `${at}`,
    taskId: task?.id ?? null,
    projectId: board.id,
    user: { _id: 'ben' },
    createdAt: serverNow(),
  });
  // Waits for a request for records, answers it with one page, and returns the query of that
  // request so that a test can check what was asked for.
  const answer = async (taskFeedItems: object[], more = false): Promise<URLSearchParams> => {
    const call = await screen.call('task-feed-items');
    call.answer(200, { taskFeedItems, more });
    return call.url.searchParams;
  };
  const lastSeenId = (): unknown => user.getProjectSettings2(board.id)?.lastSeenProjectFeedItemId;
  return { screen, wood, nails, record, answer, lastSeenId };
}

/**
 * Takes headings, texts, the "+n more" button and the divider in document order, so the string
 * checks their sequence too.
 */
const read = (): string =>
  [...document.querySelectorAll('h3, .feed-text, .more-updates, .unseen-feed-items-marker')]
    .map((el) => el.textContent.replace('Updates to', '').trim())
    .join(', ');

test('a run of one task stays one block across pages, until the divider or a change to the board cuts it', async () => {
  const { screen, wood, nails, record, answer, lastSeenId } = await start(5);
  // The first page ends inside the run of Wood (8, 7) and the second goes on with 6 and 5, so the
  // block has to grow over the border between pages.
  await answer([record(9, nails), record(8, wood), record(7, wood)], true);
  const query = await answer([record(6, wood), record(5, wood), record(4), record(3, wood)]);
  expect(query.get('lt')).toBe(idOf(7));
  // Last seen is 5, so the run 8, 7, 6, 5 is cut before 5. The upper part shows two records and
  // hides 6 behind "+1 more". Record 4 has no task: it stands without a heading and keeps 5 and 3
  // in separate blocks.
  await expect.poll(read).toBe('Nails, 9, Wood, 8, 7, +1 more, Unseen history, Wood, 5, 4, Wood, 3');
  expect(lastSeenId()).toBe(idOf(9));
  await page.getByText('+1 more').click();
  expect(read()).toContain('8, 7, 6, Unseen');
  // Without Wood the divider moves to 4, the first seen record that is left. Once Nails is gone
  // too, nothing unseen stands above it and the divider goes as well.
  screen.changeElsewhere(wood, { deleted: true });
  await expect.poll(read).toBe('Nails, 9, Unseen history, 4');
  screen.changeElsewhere(nails, { deleted: true });
  await expect.poll(read).toBe('4');
});

test('a task that one may not read keeps its block without its name; one that is gone has none', async () => {
  const { screen, record, answer } = await start();
  const [secret, gone] = [{ id: crypto.randomUUID() }, { id: crypto.randomUUID() }];
  await answer([record(2, secret), record(1, gone)]);
  // Neither task was put on the screen, so the feed asks for each by its id, and the status of the
  // answer decides whether the block stays.
  (await screen.call(secret.id)).answer(403);
  (await screen.call(gone.id)).answer(404);
  await expect.poll(read).toBe("a task you don't have access to, 2");
});

test('filters go to the service, mark nothing as seen, and decide what is announced', async () => {
  const { screen, wood, record, answer, lastSeenId } = await start();
  (await screen.call('task-feed-items')).answer(500);
  await expect.element(page.getByText('The history could not be loaded.')).toBeVisible();
  // The names go in pairs: the present label of a chip, which opens its list, then the entry to
  // choose there.
  for (const name of ['Everyone', 'Ben', 'All changes', 'Checklists', 'Anytime', 'Last week'])
    await page.getByText(new RegExp(`${name}\\s*$`)).click();
  const query = await answer([record(5, wood, 'UPDATE_SUBTASKS_ADD')]);
  expect(query.get('userId')).toBe('ben');
  expect(query.toString()).toContain('task-checklists');
  // The clock stands at 2026-05-06, so the range runs from the start of 2026-04-29 to the last
  // millisecond of 2026-05-06, in local time turned into UTC.
  expect(query.get('gte')).toBe(new Date(`${addDays(today(), -7)}T00:00`).toISOString());
  expect(query.get('lte')).toBe(new Date(`${today()}T23:59:59.999`).toISOString());
  await expect.poll(read).toBe('Wood, 5');
  expect(lastSeenId()).toBeUndefined();

  const checked = (at: number) => record(at, wood, 'UPDATE_SUBTASKS_ADD');
  // None of these may count: 4 is older than the loaded 5, 6 is of another kind, 7 is by another
  // user and 8 belongs to another board. That leaves 9 as the one new change.
  const others = [
    checked(4),
    record(6, wood),
    { ...checked(7), user: { _id: 'ann' } },
    { ...checked(8), projectId: 'other' },
  ];
  for (const item of [...others, checked(9)]) screen.put('TASK_FEED_ITEM', item);
  await page.getByText('1 new change').click();
  // A refresh begins at the newest record again, so its query has no upper bound.
  expect((await answer([checked(9), checked(5)])).has('lt')).toBe(false);
  await expect.poll(read).toBe('Wood, 9, 5');
});

// A start before the life of the board is raised to 2025-03-01, and one after the chosen end is
// lowered to that end. An end before the start is raised to the start, while one past the life of
// the board becomes undefined, not 2025-04-01.
test.each([
  ['start', '2025-02-01', { start: '2025-03-01', end: '2025-03-20' }],
  ['start', '2025-03-25', { start: '2025-03-20', end: '2025-03-20' }],
  ['start', undefined, { start: '2025-03-01', end: '2025-03-20' }],
  ['end', '2025-03-05', { start: '2025-03-10', end: '2025-03-10' }],
  ['end', '2025-05-01', { start: '2025-03-10', end: undefined }],
] as const)('the %s %s is brought inside the life of the board and the other end', (which, day, expected) => {
  const life = { start: '2025-03-01', end: '2025-04-01' };
  expect(pickEnd({ start: '2025-03-10', end: '2025-03-20' }, which, day, life)).toEqual(expected);
});

test('of many kinds the first three are named', () => {
  expect(describeKinds(['comments', 'task-dates', 'task-progress', 'task-notes', 'task-urgency'])).toEqual({
    label: 'Comments, Dates, Progress and 2 more',
    title: 'Comments, Dates, Progress, Notes and Urgency',
  });
});
