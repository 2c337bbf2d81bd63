/*
 * Drives the project screen in a browser, from pointer, clicks and events to what stands in the
 * page. Each test takes a board with one category and two tasks from start(), sets its
 * preconditions and then has the board opened. Server answers and changes made elsewhere are
 * played by the test screen. Many effects arrive later than the call that causes them, so the
 * tests wait for a selector or poll a value instead of reading it at once.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { Events } from '../../base/halvoran/events';
import { find } from '../../base/test_page';
import { TestMouse } from '../../kit/drag/test_mouse';
import type { Project } from '../../model/project';
import { loadScreen, startScreen } from '../../test_screen';
import { awaitContents } from '../board/filling';
import { exportBoard, takeExportWish } from '../board/kinds';
import { cardOf, expectNames, pointAt, toursSeen } from './test_board';

/**
 * Wood at 1 stands before Nails at 2, and the order checks below rest on that. The board is not
 * opened here, so a test can still change it, say mark it as not loaded, before the view is
 * constructed and reads it.
 */
async function start(given: Partial<Project['attributes']> = {}, role: 'ADMIN' | 'READ_ONLY' = 'ADMIN') {
  await loadScreen('project');
  const screen = await startScreen({ user: toursSeen, abilities: ['CSV_EXPORT'] });
  const board = screen.aBoard('PROJECT', given, { role, members: [screen.aUser('Ben')] });
  const group = screen.aGroup(board);
  const aTask = (name: string, at: number) =>
    screen.aTask({ name, projectId: board.id, groupId: group.id, urgencyListPosition: at });
  const [wood, nails] = [aTask('Wood', 1), aTask('Nails', 2)];
  const app = screen.showShell();
  const open = async (selector = '.project-columns'): Promise<void> => {
    app.renderContent('project', { projectId: board.id, projectView: 'column' });
    await shows(selector);
  };
  return { screen, board, group, wood, nails, app, open };
}

/**
 * querySelector gives null while the element is absent, which keeps waitUntil trying; if it never
 * comes, the wait times out and fails the test.
 */
const shows = (selector: string): Promise<unknown> => vi.waitUntil(() => document.querySelector(selector));

async function pickMode(label: string, selector: string): Promise<void> {
  find(`.project-view-switcher > [aria-label="${label}"]`).click();
  await shows(selector);
}

test('the picture of a dragged card stays under the pointer', async () => {
  const { wood, nails, open } = await start();
  await open();
  const mouse = new TestMouse();
  const point = pointAt(cardOf(wood), 'top');
  // Nails is dropped at the top of Wood, hence the order Nails, Wood at the end. The picture has
  // to be measured before the release, while the drag still runs.
  await mouse.press(cardOf(nails));
  await mouse.move(point);
  const { top, bottom } = find('.drag-picture').getBoundingClientRect();
  await mouse.release();
  // With -1 digits, toBeCloseTo allows a difference below 5 pixels: for a pointer at 200 a middle
  // of 204 passes and one of 206 fails.
  expect((top + bottom) / 2).toBeCloseTo(point.y, -1);
  await expectNames(undefined, ['Nails', 'Wood']);
});

test('a board that is exported from elsewhere opens with its export dialog, that once', async () => {
  const { app, board } = await start();
  // This test does not call open(); the board comes up through this listener, which hands the load
  // request to the shell.
  app.listenTo(Events, 'controller/load/view', (type, options) => app.renderContent(type, options));
  exportBoard(board);
  await shows('[name=include-subtasks]');
  // The constructor of the project view has already taken the wish, so a second opening would find
  // none.
  expect(takeExportWish(board)).toBe(false);
});

test('filter and selection go along into the list, and the filter ends at the archive', async () => {
  const { app, wood, open } = await start();
  await open();
  app.filters.trigger('filters:updated', { keywords: ['wood'] });
  Events.trigger('task:select', { taskId: wood.id });
  await pickMode('List', '.urgency-lists');
  await expectNames(undefined, ['Wood']);
  expect(cardOf(wood)).toHaveClass('selected');
  await pickMode('Archived', '.completed-tasks');
  await pickMode('Workflow', '.project-columns');
  // Entering the archive emptied the filter, so Nails is back although nobody cleared the
  // keywords.
  await expectNames(undefined, ['Wood', 'Nails']);
});

test('each view has its own tools to create with, and the switch stays where it is', async () => {
  const { open } = await start();
  await open();
  // The first entry is the left edge of the switcher, so the comparisons with place also prove
  // that it has not moved.
  const seen = (): unknown[] => {
    const tools = [...document.querySelectorAll('.create-tools button')];
    const names = tools.flatMap((el) =>
      el.checkVisibility({ visibilityProperty: true }) ? el.textContent.trim() : [],
    );
    return [find('.project-view-switcher').getBoundingClientRect().left, ...names];
  };
  const [place] = seen();
  expect(seen()).toEqual([place, 'Task', 'Category']);
  await pickMode('List', '.urgency-lists');
  expect(seen()).toEqual([place, 'Task']);
  await pickMode('Gantt', '.gantt-chart');
  await expect.poll(seen).toEqual([place, 'New']);
});

test('a board that is not held says so while offline, and opens once it has come', async () => {
  const { screen, board, open } = await start();
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => logged.mockRestore());
  board.loaded = false;
  await open('.task-board .spinner');
  // Status 0 counts as offline and leaves a failure behind; the online event below retries only
  // because of that failure.
  (await screen.call(board.id)).answer(0);
  await shows('.task-board [role="alert"]');
  Events.trigger('app:network', 'online');
  (await screen.call(board.id)).answer(200, { project: board.attributes });
  await shows('.project-columns');
  expect(board.loaded).toBe(true);
});

test('a board whose contents do not come says why it waits, and opens with them; until then nothing can be added', async () => {
  const { board, open } = await start();
  // The wait has to begin before the view is built, as its constructor decides whether to retrieve
  // the board or to wait. The alert comes only after the patience of the view has run out; until
  // then the loading view stands.
  const endWait = awaitContents(board);
  await open('.task-board [role="alert"]');
  expect(find('.task-board')).toHaveTextContent('once you are back online');
  const offered = (): boolean[] =>
    ['.create-task', '.create-group'].map((tool) => find(tool).checkVisibility({ visibilityProperty: true }));
  expect(offered()).toEqual([false, false]);
  endWait();
  await expectNames(undefined, ['Wood', 'Nails']);
  expect(offered()).toEqual([true, true]);
});

test('a reader gets no create buttons to press', async () => {
  const { open } = await start({}, 'READ_ONLY');
  await open();
  expect(find('.create-task')).toBeDisabled();
  expect(find('.create-group')).toBeDisabled();
});

test("the presenter's mode and selection go to the board", async () => {
  const { board, group, wood, open } = await start({ presentation: { presenter: 'ann', followers: [], selected: [] } });
  await open();
  Events.trigger('task:select', { taskId: wood.id });
  await expect.poll(() => board.getPresentation()).toMatchObject({ view: 'column', selected: [wood.id] });
  // The first click replaces the selected task by the category; the second finds the category in
  // focus and clears the selection. The button acts after a delay, hence the polling.
  find('.presenter-focus').click();
  await expect.poll(() => board.getPresentation()?.selected).toEqual([group.id]);
  find('.presenter-focus').click();
  await expect.poll(() => board.getPresentation()?.selected).toEqual([]);
});

test("a follower goes along with the presenter's selection and mode, and is let go at the history", async () => {
  const presentation = { presenter: 'ben', followers: ['ann'], selected: [], view: 'column' };
  const { screen, board, nails, open } = await start({ presentation });
  await open();
  screen.changeElsewhere(board, { presentation: { ...presentation, selected: [nails.id] } });
  await expect.poll(() => cardOf(nails).className).toContain('selected');

  const asked = vi.fn<(...request: unknown[]) => void>();
  Events.on('controller/load/view', asked);
  onTestFinished(() => void Events.off('controller/load/view', asked));
  screen.changeElsewhere(board, { presentation: { ...presentation, view: 'feed' } });
  await expect.poll(() => asked.mock.calls).toEqual([['project', { projectId: board.id, projectView: 'feed' }]]);
  expect(board.getPresentation()?.followers).toEqual([]);
});
