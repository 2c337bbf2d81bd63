/*
 * Runs the search view in a browser with real typing and clicks, while the tests answer the
 * service calls by hand. That lets a test choose the order of answers, hold one back or make it
 * fail. start() shows the view, asked() waits for a call by a part of its query, and the checks
 * read the drawn page or the events that were sent.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Events } from '../../base/halvoran/events';
import { find } from '../../base/test_page';
import { type ServiceCall, startScreen } from '../../test_screen';
import { expectNames } from '../project/test_board';
import { Search, type SearchOptions } from './search';

/**
 * The tests type straight after this without a click, so they rely on show() to put the focus into
 * the field.
 */
async function start(options: Partial<SearchOptions> = {}) {
  const screen = await startScreen();
  const search = screen.show(new Search({ entityManager: screen.entityManager, ...options }));
  search.show();
  /** The open call with this in its query. */
  const asked = (part: string): Promise<ServiceCall> =>
    vi.waitUntil(() => screen.calls.find(({ url }) => url.search.includes(part)));
  return { screen, search, asked };
}

/**
 * The name serves as the id too, so the same name on two pages stands for the same task.
 */
const tasks = (names: readonly string[], more = false) => ({
  tasks: names.map((name) => ({ _id: name, version: 1, name })),
  more,
});

test('what is typed during a slow search is searched, and only its answer shows', async () => {
  const { screen, asked } = await start();
  await userEvent.keyboard('sh');
  // The "&" ends the value; without it the part would match the query for "shed" as well.
  const slow = await asked('query=sh&');
  // The space at the end is typed on purpose: the query that is awaited next doesn't have it.
  await userEvent.keyboard('ed ');
  (await asked('query=shed&')).answer(200, tasks(['Shed']));
  // The older search is answered last, and its task must not appear. The checks also want no call
  // left open.
  slow.answer(200, tasks(['Shelf']));
  await expectNames(undefined, ['Shed']);
  expect([find('.search-state').textContent.trim(), screen.calls]).toEqual(['No more Tasks', []]);
  expect(find('[role=status]').textContent).toBe('1 result');
});

test('who finds nothing is led to the other tabs, and the chosen one stays open for the next search', async () => {
  const { screen, search } = await start();
  await userEvent.keyboard('shed');
  (await screen.call('tasks/search')).answer(200, tasks([]));
  // This button stands in the empty result itself, and pressing it searches the same text in the
  // other kind.
  await page.getByRole('button', { name: 'Search in Branches' }).click();
  (await screen.call('paper-items/search')).answer(200, { paperItems: [], more: false });
  await expect.poll(() => find('[role=status]').textContent).toBe('No Branches Found');
  search.hide();
  search.show();
  expect(find('[role=tab][aria-selected=true]').textContent.trim()).toBe('Branches');
});

test('pages follow each other without doubles and ignored tasks; a failed one can be asked for again', async () => {
  const { asked } = await start({ taskResultsOnly: true, ignoreList: ['B'] });
  await userEvent.keyboard('x');
  (await asked('start=1')).answer(200, tasks(['A', 'B'], true));
  // No status at all, as when the connection fails. The first page stays, and the repeat must ask
  // from 51 again, not from 1.
  (await asked('start=51')).answer(0);
  await page.getByRole('button', { name: 'Try again' }).click();
  (await asked('start=51')).answer(200, tasks(['A', 'C']));
  await expectNames(undefined, ['A', 'C']);
  expect(document.querySelector('.tabs, .segmented')).toBeNull();
  // The focus was last on the button for the repeat, so the field needs it back before Escape can
  // clear the search.
  await userEvent.click(find('input'));
  await userEvent.keyboard('{Escape}');
  await expectNames(undefined, []);
});

test('within a map branches are searched, and a hit is opened by the keys', async () => {
  const { screen, search, asked } = await start();
  // The tags in the name must show up as plain text, in the choice of scope and in the
  // placeholder.
  const { paper, idea } = screen.aMap({ name: '<b>Orchard</b>' });
  const branch = screen.aBranch(idea, 'Paint the shed');
  search.setOpenEntity('PAPER', paper.id);
  await page.getByRole('radio', { name: '<b>Orchard</b>' }).click();
  await page.getByPlaceholder('Search for branches in <b>Orchard</b>').fill('shed');
  (await asked(`paperId=${paper.id}`)).answer(200, { paperItems: [branch.attributes], more: false });
  await expect.poll(() => document.querySelector('.search-match-highlight')?.textContent).toBe('shed');
  // One mock hears all three events, so its list of calls also proves their order: details closed,
  // route changed, search hidden. The last comes without arguments, hence the empty array.
  const heard = vi.fn<(...args: unknown[]) => void>();
  search.listenTo(Events, 'router/navigate', heard).on('event:hide', heard);
  search.listenTo(Events, 'close/entity/details', () => heard('details closed'));
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(heard.mock.calls).toEqual([
    ['details closed'],
    [`branches/${branch.id}`, { trigger: true, isSearch: true }],
    [],
  ]);

  // Without a board on screen it searches everywhere.
  search.setOpenEntity();
  // The text is still in the field, so dropping the scope alone starts a new search. Answered
  // calls are gone from the list, so this finds the new one.
  expect((await asked('query=shed')).url.search).not.toContain('paperId');
});
