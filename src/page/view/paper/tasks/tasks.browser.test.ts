/*
 * Checks in a real browser how tasks show on the branches of a map, how they get there by sending,
 * linking, fetching or dragging, and how the boxes of the branches keep up with them. Most tests
 * start from a map whose branch "Permit" holds two tasks, change models as if somebody else had
 * done it, and poll the page, since cards are drawn and measured some time after a change.
 * Requests are answered by hand, so a test decides what is known at which moment.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Events } from '../../../base/halvoran/events';
import { makeDraggable } from '../../../kit/drag/drag';
import { TestMouse } from '../../../kit/drag/test_mouse';
import { letRowsMove } from '../../../kit/still_rows';
import type { PaperItem } from '../../../model/paper_item';
import { startScreen } from '../../../test_screen';
import { SidebarTasks } from '../../paper_item/sidebar/tasks';
import { openGarden, outlineOf } from '../edit/test_editing';
import { shapeForExport } from '../export_shape';
import { MindMap } from '../mindmap';

/**
 * The exact name matters: "Tasks" would otherwise match a button such as "Hide tasks" as well.
 */
const click = (name: string): Promise<void> => page.getByRole('button', { name, exact: true }).click();
/**
 * Reads the page anew at each call, so a poll sees cards that have been redrawn. The id is escaped
 * because it becomes part of a selector.
 */
const cardsOn = ({ id }: PaperItem): HTMLElement[] => [
  ...document.querySelectorAll<HTMLElement>(`#node-${CSS.escape(id)} .pill-task-wrapper`),
];
const namesOn = (item: PaperItem): (string | null)[] => cardsOn(item).map((card) => card.ariaLabel);
/**
 * Counts from 0, and waits until that many cards have been drawn: index 1 waits for the second
 * card.
 */
const cardOn = (item: PaperItem, index: number): Promise<HTMLElement> => vi.waitUntil(() => cardsOn(item)[index]);

/** "Permit" has the tasks "Ask" and "Sign". */
async function openWithTasks(themeId = 'box') {
  const garden = await openGarden({ taskBarV2: true, themeId });
  const { screen, map, permit } = garden;
  const board = screen.aBoard('PROJECT');
  const aTask = (name: string) => screen.aTask({ name, projectId: board.id });
  const tasks = [aTask('Ask'), aTask('Sign')];
  // Has to be measured before the tasks are linked, as the size to which the box must return once
  // they are gone.
  const bare = [garden.nodeOf(permit).width, garden.nodeOf(permit).height];
  // The positions are 1024 and 2048, which leaves room to put another task between them or behind
  // them.
  const linkedEntities = tasks.map(({ id }, at) => ({
    entityId: id,
    entityType: 'TASK' as const,
    listPosition: 1024 * (at + 1),
  }));
  screen.changeElsewhere(permit, { linkedEntities });
  // Without animation the new sizes stand as soon as this returns.
  map.runLayout({ animate: false });
  return { ...garden, tasks, bare, aTask };
}

test.each(['box', 'organic'])('a %s branch grows around its tasks, and shrinks without a write', async (themeId) => {
  const { screen, permit, tasks, bare, nodeOf, written } = await openWithTasks(themeId);
  // The second card is the lowest one, so the edge of the box is measured against it.
  const last = await cardOn(permit, 1);
  const box = (): DOMRect | undefined => last.closest('.node')?.getBoundingClientRect();
  // A missing box counts as 0, which gives a negative distance and keeps the poll waiting instead
  // of passing.
  await expect.poll(() => (box()?.bottom ?? 0) - last.getBoundingClientRect().bottom).toBeGreaterThan(4);
  await click('Hide tasks');
  await expect.poll(() => namesOn(permit)).toEqual([]);
  await click('Show tasks');
  await expect.poll(() => namesOn(permit)).toEqual(['Ask', 'Sign']);
  // Archived tasks keep their links but lose their cards, so the box must fall back to its bare
  // size.
  for (const task of tasks) screen.changeElsewhere(task, { status: 'ARCHIVED' });
  await expect.poll(() => [nodeOf(permit).width, nodeOf(permit).height]).toEqual(bare);
  // Growing and shrinking follow from what is drawn on this screen; had the size been saved, every
  // viewer would send an update for it.
  expect(written()).toEqual([]);
});

test('a box fits its tasks, also when it leaves the picture as soon as their height is known', async () => {
  const { map, permit, nodeOf } = await openWithTasks();
  const card = await cardOn(permit, 1);
  await expect.poll(() => card.offsetHeight).toBeGreaterThan(0);
  const { height } = nodeOf(permit);
  // Hears of the new size right after the map.
  const observer = new ResizeObserver(() => {
    // An observer also reports once when it starts to observe. The card is still low then, and the
    // map must not move yet.
    if (card.offsetHeight < 200) return;
    map.setScrollerValues({ left: 9000, top: 9000, zoom: 1 });
    map.scene.redraw();
  });
  observer.observe(card.parentElement ?? card);
  // New letters would have all boxes measured anew.
  await document.fonts.ready;
  // Lets measurements that are still under way finish, so that the next change of size is the one
  // made by this test.
  await new Promise((resolve) => setTimeout(resolve, 100));
  card.style.height = '200px';
  // The card grew to 200 pixels while the map went elsewhere; the box must take up that growth
  // although it is no longer in the picture.
  await expect.poll(() => nodeOf(permit).height).toBeGreaterThan(height + 100);
  // Proves that the card really left the page, as the test would otherwise show nothing about
  // boxes out of sight.
  expect(card.isConnected).toBe(false);
  observer.disconnect();
});

test('the tools of the last card can be pressed where they stand out of its box, and take no room from the cards', async () => {
  const { screen, permit, tasks } = await openWithTasks();
  const last = await cardOn(permit, 1);
  // Taken before the tools exist, to show at the end that they do not narrow the card.
  const width = last.offsetWidth;
  for (const task of tasks) screen.changeElsewhere(task, { status: 'COMPLETED' });
  const tools = await vi.waitUntil(() => last.querySelector('.done-tools'));
  // The pointer has to rest on the card before its tools are tested for a hit.
  await userEvent.hover(last);
  const { right, bottom } = tools.getBoundingClientRect();
  // Asks which element lies at a point 9 pixels from the right edge and 2 from the bottom of the
  // tools. If the box clipped them or something covered them, another element would be found.
  await expect.poll(() => tools.contains(document.elementFromPoint(right - 9, bottom - 2))).toBe(true);
  expect(last.offsetWidth).toBe(width);
});

test('while the tasks of a branch are ticked one after the other, its box keeps its size and its place', async () => {
  const { screen, map, shelves, permit, tasks, nodeOf } = await openWithTasks();
  const last = await cardOn(permit, 1);
  // Both values are the ones that must survive the ticking, the loss of a sibling and a forced
  // layout.
  const { height, y } = nodeOf(permit);
  last.querySelector<HTMLElement>('.complete')?.click();
  await new Promise((resolve) => setTimeout(resolve, 200));
  // Taking away a sibling would normally shift the branches that remain.
  screen.changeElsewhere(shelves, { deleted: true });
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(nodeOf(permit).y).toBe(y);
  for (const task of tasks) screen.changeElsewhere(task, { status: 'ARCHIVED' });
  // Even a layout that is asked for outright must respect the hold, so the archived cards still
  // count in the height.
  map.runLayout({ animate: false });
  expect([nodeOf(permit).height, namesOn(permit)]).toEqual([height, ['Ask', 'Sign']]);
  // Ends the hold; only now may the archived tasks go and the box shrink.
  letRowsMove();
  await expect.poll(() => nodeOf(permit).height).toBeLessThan(height);
});

// The second value says whether the map may count as loaded while its tasks are still being
// fetched.
test.each([
  ['ACTIVE', true],
  ['RENDERER', false],
] as const)('a map gets the tasks that it lacks; an %s person sees it meanwhile: %s', async (status, isSeen) => {
  const screen = await startScreen({ user: { status } });
  const { paper, idea } = screen.aMap({ themeId: 'box', taskBarV2: true });
  // Neither id is in the store, so the map has to ask for both, and does so in one request.
  const linkedEntities = (['far', 'refused'] as const).map((entityId) => ({ entityId, entityType: 'TASK' as const }));
  const permit = screen.aBranch(idea, 'Permit', { linkedEntities });
  const map = screen.show(new MindMap({ model: paper, entityManager: screen.entityManager }));
  const fetching = await screen.call('tasks/by-ids');
  expect(fetching.body).toEqual({ taskIds: ['far', 'refused'] });
  // A picture without them would be wrong.
  await (isSeen ? vi.waitUntil(() => map.modelLoaded) : new Promise((resolve) => setTimeout(resolve, 300)));
  // For the renderer the fixed wait of 300 milliseconds must pass without the map being reported
  // as loaded.
  expect(map.modelLoaded).toBe(isSeen);
  const tasks = [{ _id: 'far', name: 'Ask', projectId: 'board', version: 1 }];
  // The reply leaves out "refused", as for a task that this user may not see.
  fetching.answer(200, { projects: [{ _id: 'board', version: 1 }], tasks, sequenceNumber: 1 });
  await expect.poll(() => namesOn(permit)).toEqual(['Ask']);
  // The request that was answered is no longer in this list, so an empty result means that the
  // task left out is not asked for again.
  expect(screen.calls.filter(({ url }) => url.pathname.includes('tasks'))).toEqual([]);
});

test('the picture of a map waits for the faces on its tasks, also for those far out of sight', async () => {
  const { screen, map, permit, tasks } = await openWithTasks();
  const { id: userId } = screen.user;
  screen.changeElsewhere(screen.user, { avatarUrl: '/images/browser-notification.png' });
  for (const task of tasks) screen.changeElsewhere(task, { assigned: [{ userId, byUserId: userId }] });
  // Scrolls the branch far out of the window, where its cards would not be drawn for a person.
  map.setScrollerValues({ left: 0, top: 20_000, zoom: 1 });
  // A function, since the cards may be drawn anew between the checks.
  const faces = (): HTMLImageElement[] => cardsOn(permit).flatMap((card) => [...card.querySelectorAll('img')]);
  map.drawForExport(undefined);
  await expect.poll(() => faces().length).toBe(2);
  // Shows that the images are still loading at this point; otherwise the wait below would prove
  // nothing.
  expect(faces().map(({ complete }) => complete)).toEqual([false, false]);
  await shapeForExport(map, {});
  // An image that failed to load is also complete, but has a natural width of 0, so the width is
  // what tells.
  expect(faces().map(({ naturalWidth }) => naturalWidth > 0)).toEqual([true, true]);
});

test('a card is put in order within its branch, and moves to another in one step', async () => {
  const { permit, shelves, at, travel } = await openWithTasks();
  (await cardOn(permit, 0)).focus();
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  // The order of the links stays and only a position changes: "Ask" goes from 1024 to 3072, which
  // is 1024 behind "Sign" at 2048.
  await expect.poll(() => permit.getTasks().map(({ listPosition }) => listPosition)).toEqual([3072, 2048]);

  const mouse = new TestMouse();
  // After the reordering the first card is "Sign", so that is the one dragged to the other branch.
  await mouse.press(await cardOn(permit, 0));
  await mouse.move(at(shelves));
  await expect.element(page.getByText('Drop to link task')).toBeVisible();
  await mouse.release();
  await expect.poll(() => [namesOn(shelves), namesOn(permit)]).toEqual([['Sign'], ['Ask']]);
  await expect.element(page.getByText('Drop to link task')).not.toBeInTheDocument();
  await travel('undo');
  // One undo brings the card back to its branch but keeps the earlier reordering, hence "Sign"
  // before "Ask".
  await expect.poll(() => [namesOn(shelves), namesOn(permit)]).toEqual([[], ['Sign', 'Ask']]);
});

test('a task that is selected elsewhere selects its branch', async () => {
  const { map, permit, tasks } = await openWithTasks();
  // The event carries a task and no branch; the map has to find the branch that links to it.
  Events.trigger('task:select', { taskId: tasks[0]?.id ?? null });
  await expect.poll(() => map.getSelectionIds()).toEqual([permit.id]);
});

test('branches that are sent become linked tasks of their names, in one step', async () => {
  const { map, screen, add, idea, books, undoManager } = await openGarden();
  // A branch without text still needs a task with a name, which is checked below.
  const unnamed = add(idea, '');
  map.commands.sendToTaskBoard?.([books, unnamed]);
  await click('Create 2 tasks');
  const tasks = screen.entityManager.getCollection('TASK');
  const names = [books, unnamed].map((item) => item.getTaskIds().map((id) => tasks.get(id)?.getName()));
  expect(names).toEqual([['Books'], ['Unnamed branch']]);
  // Two new tasks and two links must go back with a single undo.
  expect(undoManager.undoStack).toHaveLength(1);
});

test("branches go to the map's own task board unless another is chosen", async () => {
  const { map, screen, books } = await openGarden({ taskBarV2: true });
  // The parent id is what ties this board to the map, so sending finds it instead of creating one.
  const own = screen.aBoard('PROJECT', { name: 'Garden jobs', parentBoardId: map.model.id });
  map.commands.sendToTaskBoard?.([books]);
  await click('Create 1 task');
  // The form was confirmed without choosing a board, so the preset board must have been used.
  expect(screen.entityManager.getCollection('TASK').get(books.getTaskIds()[0])?.get('projectId')).toBe(own.id);
});

test('the tab fetches what is not held, links what is found and unlinks what is chosen', async () => {
  const { map, screen, permit, aTask } = await openWithTasks();
  // The cards of the map carry the same names as those in the tab, and a click by text needs a
  // single match.
  map.remove();
  const far = { entityId: 'far', entityType: 'TASK' } as const;
  // The link is kept next to the two others, though no task with this id is in the store.
  screen.changeElsewhere(permit, { linkedEntities: [...permit.get('linkedEntities'), far] });
  const found = aTask('Sign again');
  screen.show(new SidebarTasks({ entityManager: screen.entityManager, model: permit }));
  const fetching = await screen.call('tasks');
  expect(JSON.stringify([fetching.body, fetching.url])).toContain('far');

  await click('Link existing tasks');
  await userEvent.keyboard('sign');
  // Matches a part of the text, and so finds "Sign again".
  await page.getByText('Sign').click();
  await click('ADD 1 TASK');
  expect(permit.getTaskIds()).toContain(found.id);
  await click('Unlink');
  // Here the match must be exact, since "Sign again" is now in the list, too.
  for (const name of ['Ask', 'Sign']) await page.getByText(name, { exact: true }).click();
  await click('REMOVE 2 TASKS');
  // The link to the task that never arrived has to survive the removal of the others.
  expect(permit.getTaskIds()).toEqual(['far', found.id]);
});

test('a search for tasks to link goes on behind the first that are drawn', async () => {
  const { map, screen, permit, aTask } = await openWithTasks();
  // Otherwise the two cards on the map would be counted with those of the list.
  map.remove();
  // More tasks than the list draws at first, so that scrolling is needed to reach them all.
  for (let index = 1; index <= 70; index++) aTask(`Lamp ${index}`);
  screen.show(new SidebarTasks({ entityManager: screen.entityManager, model: permit })).el.style.height = '300px';
  await click('Link existing tasks');
  // At once: a busy machine may take so long between two letters that the first ones are asked for, too.
  await page.getByRole('searchbox').fill('lamp');
  // Each round scrolls the last card into view, which makes the list draw more, until all 70 are
  // there.
  await expect
    .poll(() => {
      const cards = document.querySelectorAll('.pill-task-wrapper');
      cards[cards.length - 1]?.scrollIntoView();
      return cards.length;
    })
    .toBe(70);
  // The second search starts at 51 although the first reply held a single task: the start moves by
  // 50 and not by the number found. "Hook" matches through its notes alone.
  for (const [start, task] of [
    ['1', { _id: 'hall', name: 'Lamp of the hall' }],
    ['51', { _id: 'hook', name: 'Hook', notes: 'For the lamp' }],
  ] as const) {
    const search = await screen.call('search');
    expect(search.url.searchParams.get('start')).toBe(start);
    search.answer(200, { tasks: [task], more: true });
    await expect.poll(() => screen.entityManager.getCollection('TASK').has(task._id)).toBe(true);
    // Reaching the end of the list is what sends the next search.
    [...document.querySelectorAll('.pill-task-wrapper')].at(-1)?.scrollIntoView();
  }
  await new Promise((done) => setTimeout(done, 200));
  // The second reply also promises more and its end was scrolled to, yet no third search may
  // follow.
  expect(screen.calls.filter(({ url }) => url.pathname.includes('search'))).toEqual([]);
});

test('the task bar of an older map fetches the board that was chosen, and says when that fails', async () => {
  const { map, screen } = await openGarden();
  // The board is known by name but marked as not loaded, which makes the task bar fetch it.
  const board = Object.assign(screen.aBoard('PROJECT', { name: 'Chores' }), { loaded: false });
  map.updateSettings('taskBarProjectId', board.id);
  await click('Tasks');
  // Status 0 plays a request that got no reply at all.
  (await screen.call(board.id)).answer(0);
  await click('Try again');
  // The task is in the store before the board arrives, so the second reply needs to bring only the
  // board.
  screen.aTask({ name: 'Rake', projectId: board.id });
  (await screen.call(board.id)).answer(200, { project: board.attributes });
  await expect.element(page.getByText('Rake')).toBeVisible();
});

test('a message that is dropped on the left half of the central idea becomes a branch there', async () => {
  const { map, at, idea } = await openGarden();
  // Imitates what is dragged from outside the map: the class and the text in the dataset are what
  // the drop goes by.
  const maker = Object.assign(document.createElement('div'), { className: 'create-paper-item' });
  maker.dataset['text'] = 'Benches';
  maker.style.cssText = 'position: absolute; inset: 0 auto auto 0; width: 60px; height: 60px';
  map.el.append(maker);
  map.own(makeDraggable(maker));
  // The offset of -30 puts the drop left of the middle of the idea, which decides the side of the
  // new branch.
  await new TestMouse().drag(maker, at(idea, -30));
  map.commands.stopEditing?.();
  expect(outlineOf(map)).toContain('<Books <Benches');
});

test("a chat's file that is dropped on a branch is copied there", async () => {
  const { map, screen, at, permit } = await openGarden();
  const file = Object.assign(document.createElement('div'), { className: 'attachment-draggable' });
  // The file and the place it comes from travel as JSON in the dataset.
  file.dataset['attachment'] = JSON.stringify({ _id: 'plan', filename: 'plan.pdf' });
  file.dataset['sourceEntity'] = JSON.stringify({ id: 'said', type: 'DISCUSSION' });
  file.style.cssText = 'position: absolute; inset: 0 auto auto 0; width: 60px; height: 60px';
  map.el.append(file);
  map.own(makeDraggable(file));
  await new TestMouse().drag(file, at(permit));
  // The branch gets its attachment after the server has made a copy, so the test answers that
  // request first.
  (await screen.call('duplicate')).answer(200, { newUrl: 'https://files.example.org/copy' });
  await expect.poll(() => permit.get('attachments').map(({ filename }) => filename)).toEqual(['plan.pdf']);
});
