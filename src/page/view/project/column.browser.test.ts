/*
 * Checks the board of columns in the browser by dragging, clicking and typing while its data
 * changes. Each test builds a small board with start() or a list of 120 tasks with startLong(),
 * acts on it, and reads the result from the page, the models or the recorded writes. Changes
 * through changeElsewhere play the part of other people; in the drag tests they often fall between
 * press and release, so that the drop meets a board that is no longer the one the drag began on.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { flushViews } from '../../base/halvoran/view';
import { find } from '../../base/test_page';
import { drags, makeDraggable } from '../../kit/drag/drag';
import { nextFrame, TestMouse } from '../../kit/drag/test_mouse';
import { startScreen } from '../../test_screen';
import { createTaskDrag } from '../column/drag_kinds';
import { HeaderCreateTask } from '../header/create_task';
import { Column } from './column';
import { cardOf, expectNames, namesIn, pointAt, toursSeen, watchWrites } from './test_board';

/**
 * Builds the columns To do and Done, with the sub-category Soon under To do. A and B lie in To do,
 * C in Soon and D in Done. Unless sub-lists are switched on, C is shown in the list of To do,
 * which is why that list is expected to read A, B, C.
 */
async function start({ hasSubLists = false, role = 'ADMIN' as 'ADMIN' | 'READ_ONLY' } = {}) {
  const screen = await startScreen({ user: toursSeen });
  const { entityManager } = screen;
  const board = screen.aBoard('PROJECT', { allowWorkflowSubCategories: hasSubLists }, { role });
  const [todo, done] = [screen.aGroup(board, { name: 'To do' }), screen.aGroup(board, { name: 'Done' })];
  const sub = screen.aGroup(board, { name: 'Soon', parentId: todo.id });
  // A position of 0 is falsy and would be left out like a missing one; the negative positions used
  // further down get through.
  const aTask = (name: string, groupId: string | null, projectListPosition?: number) =>
    screen.aTask({ name, groupId, projectId: board.id, ...(projectListPosition && { projectListPosition }) });
  const [a, b, c, d] = [aTask('A', todo.id), aTask('B', todo.id), aTask('C', sub.id), aTask('D', done.id)];
  const view = screen.show(new Column({ entityManager, model: board }));
  // Keeps the warning from showing but records its calls, and puts the real one back when the test
  // ends.
  const warn = vi.spyOn(Alert, 'warn').mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  // The writes are watched from here on, once the board has been built and shown.
  return { screen, entityManager, board, todo, done, sub, a, b, c, d, aTask, view, warn, writes: watchWrites(screen) };
}

const mouse = new TestMouse();
/**
 * The child selector keeps to the header right under the group's own element, so the header of a
 * sub-category nested in it doesn't match.
 */
const headerOf = ({ id }: { id: string }): HTMLElement => find(`[data-group-id="${id}"] > .group-header`);
const headings = (): string[] =>
  [...document.querySelectorAll('.header-text-wrapper')]
    .filter((el) => el.checkVisibility())
    .map((el) => el.textContent);

/**
 * Sends the event to whatever lies on top at that point, and lets it bubble to listeners further
 * up. Where there is no element, nothing is sent.
 */
function doubleClickAt({ x, y }: { x: number; y: number }): void {
  document.elementFromPoint(x, y)?.dispatchEvent(new MouseEvent('dblclick', { bubbles: true, clientX: x, clientY: y }));
}

test('a card that is renamed during its drag takes the place in one write, and stays in its sub-category', async () => {
  const { screen, todo, sub, a, c, writes } = await start();
  await mouse.press(cardOf(c));
  await mouse.move(pointAt(cardOf(a), 'top'));
  screen.changeElsewhere(c, { name: 'C2' });
  await mouse.release();
  await expectNames(todo.id, ['C2', 'A', 'B']);
  // C is shown in To do but belongs to Soon, so a drop within that list may write the order alone
  // and not the group.
  expect(writes()).toEqual([['/projectListPosition']]);
  expect(c.get('groupId')).toBe(sub.id);
  // A second change from elsewhere makes sure that the new place also holds after the drop is
  // over.
  screen.changeElsewhere(c, { name: 'C3' });
  await expectNames(todo.id, ['C3', 'A', 'B']);
});

test.each(['list', 'header'])('a card dropped on the %s of another column moves there in one write', async (place) => {
  const { todo, done, a, d, writes } = await start();
  await mouse.drag(cardOf(a), place === 'list' ? pointAt(cardOf(d), 'top') : headerOf(done));
  // The upper part of D puts A before it, while the header puts A behind the last card. Both write
  // the group and the positions together.
  await expectNames(done.id, place === 'list' ? ['A', 'D'] : ['D', 'A']);
  expect(namesIn(todo.id)).toEqual(['B', 'C']);
  expect(writes()).toEqual([['/groupId', '/position', '/projectListPosition']]);
});

test('in the order by date a card goes back with a warning, but may change its column', async () => {
  const { entityManager, board, todo, done, a, c, d, warn, writes } = await start();
  board.setOrderTasksBy(entityManager, 'date');
  await mouse.drag(cardOf(c), pointAt(cardOf(a), 'top'));
  await expectNames(todo.id, ['A', 'B', 'C']);
  expect(warn).toHaveBeenCalledOnce();
  // This one write is the change of the order itself; the refused drop has added none.
  expect(writes()).toHaveLength(1);
  await expect.poll(() => document.querySelector('.drag-picture')).toBeNull();
  await mouse.drag(cardOf(a), pointAt(cardOf(d), 'top'));
  // A was dropped at the top of D and yet stands below it: in this order a drop decides the column
  // but not the place.
  await expectNames(done.id, ['D', 'A']);
});

// Each row is a change that comes while A hangs over the top of D. Whatever it does to A, its old
// column or its new neighbour, the drop has to win.
test.each<[string, (board: Awaited<ReturnType<typeof start>>) => void]>([
  ['is moved elsewhere', ({ screen, a }) => screen.changeElsewhere(a, { groupId: null })],
  ['is moved to the same column', ({ screen, a, done }) => screen.changeElsewhere(a, { groupId: done.id })],
  ['is archived', ({ screen, a }) => screen.changeElsewhere(a, { status: 'ARCHIVED' })],
  [
    'loses its column',
    ({ screen, a, todo }) => {
      // The task leaves first, so it is no longer in the column when that is deleted.
      screen.changeElsewhere(a, { groupId: null });
      screen.changeElsewhere(todo, { deleted: true });
    },
  ],
  [
    'is pushed out of the window by new ones',
    ({ aTask, todo }) => {
      // Positions falling from -1 to -29 put each new task above the one before, which pushes A
      // down its list.
      for (let at = 1; at < 30; at++) aTask(`New ${at}`, todo.id, -at);
    },
  ],
  ['loses its new neighbour', ({ screen, d }) => screen.changeElsewhere(d, { groupId: null })],
])('a card goes where it is dropped, although it %s during the drag', async (_, change) => {
  const board = await start();
  const { done, a, b, d } = board;
  await mouse.press(cardOf(a));
  await mouse.move(pointAt(cardOf(d), 'top'));
  change(board);
  // Lets a frame pass, so that the release comes after the page has had time to take up the
  // change.
  await nextFrame();
  await mouse.release();
  await expect.poll(() => document.querySelector('.drag-picture')).toBeNull();
  expect(a.get('groupId')).toBe(done.id);
  // B must not have gone in place of A, as it could if the drag remembered a place in the list and
  // not the task.
  expect(b.get('groupId')).not.toBe(done.id);
});

test('a card goes between two others, although somebody has deleted the one above it meanwhile', async () => {
  const { screen, done, a, aTask } = await start();
  const e = aTask('E', done.id);
  aTask('F', done.id);
  await expectNames(done.id, ['D', 'E', 'F']);
  await mouse.press(cardOf(a));
  await mouse.move(pointAt(cardOf(e), 'below'));
  // The gap was pointed out by way of E. With E gone, A must still land between D and F and not at
  // an end of the list.
  screen.changeElsewhere(e, { deleted: true });
  await mouse.release();
  await expectNames(done.id, ['D', 'A', 'F']);
  expect(a.get('groupId')).toBe(done.id);
});

test('a card that is let go where it was stays there, although somebody has moved it meanwhile', async () => {
  const { screen, todo, a } = await start();
  const place = pointAt(cardOf(a), 'top');
  await mouse.press(place);
  // Going 30 pixels aside and back makes this a drag that ends where it began, not a mere click.
  await mouse.move({ ...place, x: place.x + 30 });
  await mouse.move(place);
  screen.changeElsewhere(a, { groupId: null });
  await mouse.release();
  await expectNames(todo.id, ['A', 'B', 'C']);
  // The drop counts as a choice of the place where the card was let go, so it undoes the move that
  // came from elsewhere.
  expect(a.get('groupId')).toBe(todo.id);
});

test('a card is not dropped on a column that somebody has deleted meanwhile, which is said', async () => {
  const { screen, todo, done, a, d, writes } = await start();
  await mouse.press(cardOf(a));
  await mouse.move(pointAt(cardOf(d), 'top'));
  screen.changeElsewhere(done, { deleted: true });
  await mouse.release();
  await expectNames(todo.id, ['A', 'B', 'C']);
  expect([writes(), find('#toast').textContent]).toEqual([[], 'This can no longer be dropped here.']);
});

test('a card that is deleted during its drag writes nothing, and it is said', async () => {
  const { screen, done, a, d, writes } = await start();
  await mouse.press(cardOf(a));
  await mouse.move(pointAt(cardOf(d), 'top'));
  screen.changeElsewhere(a, { deleted: true });
  await mouse.release();
  await expectNames(done.id, ['D']);
  // The message differs from the one for a deleted column: here the thing that is moved is gone,
  // there it was the target.
  expect([writes(), find('#toast').textContent]).toEqual([[], 'What you were moving has been deleted or moved away.']);
});

test('sub-categories get lists of their own while the board allows them', async () => {
  const { screen, board, todo, sub, c, writes } = await start({ hasSubLists: true });
  expect([headings(), namesIn(todo.id), namesIn(sub.id)]).toEqual([['To do', 'Soon', 'Done'], ['A', 'B'], ['C']]);
  await mouse.drag(cardOf(c), headerOf(sub));
  // C is already the last card of Soon, and a drop on a header means the end of that list, so
  // there is nothing to write.
  expect(writes()).toEqual([]);
  // The setting changes while the board is open: Soon loses its header and C joins the list of To
  // do behind A and B.
  screen.changeElsewhere(board, { allowWorkflowSubCategories: false });
  await expectNames(todo.id, ['A', 'B', 'C']);
  expect(headings()).toEqual(['To do', 'Done']);
});

test('a column is dragged to another place, also when its new neighbour is archived meanwhile', async () => {
  const { screen, board, todo, done } = await start();
  const last = screen.aGroup(board, { name: 'Last' });
  // Draws the added column now, as its header is measured below.
  flushViews();
  await userEvent.hover(headerOf(todo));
  await mouse.press(find('.handle', headerOf(todo)));
  await mouse.move({ x: headerOf(last).getBoundingClientRect().right, y: 20 });
  screen.changeElsewhere(last, { archived: true });
  await mouse.release();
  await expect.poll(headings).toEqual(['Done', 'To do']);
  // If Done had no position, the fallback of Infinity would make this check fail and not pass by
  // accident.
  expect(todo.get('listPosition')).toBeGreaterThan(done.get('listPosition') ?? Infinity);
});

test('names typed with Enter stand in that order in the gap; a click beside keeps the last one', async () => {
  const { todo, a } = await start();
  doubleClickAt(pointAt(cardOf(a), 'below'));
  // Three names are ended with Enter and the fourth is still in the form, so it is the click
  // beside that has to keep it.
  await userEvent.keyboard('one{Enter}two{Enter}three{Enter}four');
  await mouse.click({ x: 1300, y: 600 });
  await expectNames(todo.id, ['A', 'one', 'two', 'three', 'four', 'B', 'C']);
  expect(document.querySelector('.add-task-wrapper')).toBeNull();
});

test('the form keeps text and focus while others change its list, and Escape discards', async () => {
  const { screen, todo, a, aTask } = await start();
  doubleClickAt(pointAt(cardOf(a), 'below'));
  await userEvent.keyboard('half');
  // The form was opened below A. Deleting A takes away the card it stood next to, yet the text
  // typed so far must survive.
  screen.changeElsewhere(a, { deleted: true });
  aTask('E', todo.id);
  await expectNames(todo.id, ['B', 'C', 'E']);
  expect(document.activeElement).toHaveValue('half');
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => document.querySelector('.add-task-wrapper')).toBeNull();
  expect(namesIn(todo.id)).toEqual(['B', 'C', 'E']);
});

test('a new task dropped into a list opens the only form there, with its name', async () => {
  const { screen, todo, done, d } = await start();
  // Comes before the drop, so that a form opened here would be counted as a second one if it
  // stayed open.
  doubleClickAt(pointAt(headerOf(todo), 'top'));
  const handle = Object.assign(document.createElement('p'), { textContent: 'A message' });
  handle.style.cssText = 'position: fixed; right: 0; bottom: 0';
  screen.el.append(handle);
  // Any element can be the source: the list learns what is dropped from what the drag carries,
  // here just a name.
  onTestFinished(makeDraggable(handle, { onStart: (drag) => createTaskDrag.carry(drag, { name: 'Call Ben' }) }));
  await mouse.press(handle);
  await mouse.move(cardOf(d));
  // A placeholder that is sliding away still has its class, so it is left out of the search.
  expect(find('.add-task-placeholder:not(.sliding-up)')).toHaveTextContent('Drop to add a task here');
  await mouse.release();
  await expect.poll(() => document.querySelectorAll('.add-task-wrapper').length).toBe(1);
  await userEvent.keyboard('{Enter}');
  await expectNames(done.id, ['D', 'Call Ben']);
});

test('the picture of a new task takes the colour of the top-level category that it is over', async () => {
  const { screen, board, todo, c } = await start({ hasSubLists: true });
  // Gives To do the style whose colour is expected below as hue-3.
  screen.changeElsewhere(todo, { style: 'STYLE_3' });
  const button = new HeaderCreateTask({ project: board, viewType: 'column' }).render();
  onTestFinished(() => button.remove());
  button.el.style.cssText = 'position: fixed; right: 0; bottom: 0';
  screen.el.append(button.el);
  let picture: HTMLElement | undefined;
  // The picture is made by the drag itself, so it is caught from the start event for the checks
  // that follow.
  button.listenTo(drags, 'start', ({ helper }) => (picture = helper));
  await mouse.press(button.el);
  await mouse.move(cardOf(c));
  // C lies in Soon, but the colour comes from To do above it. Away from the columns the picture
  // goes back to hue-10.
  expect(picture).toHaveClass('hue-3');
  await mouse.move(button.el);
  expect(picture).toHaveClass('hue-10');
  await mouse.release();
});

test('a reader can neither drag nor add, and is told why', async () => {
  const { todo, a, d, warn, writes } = await start({ role: 'READ_ONLY' });
  await mouse.drag(cardOf(a), cardOf(d));
  doubleClickAt(pointAt(cardOf(a), 'below'));
  // A drag and a double-click have both been tried, and together they may warn just once.
  expect(warn).toHaveBeenCalledExactlyOnceWith("This Task Board is read only and tasks can't be edited");
  expect([writes(), namesIn(todo.id), headings()]).toEqual([[], ['A', 'B', 'C'], ['To do', 'Done']]);
  expect(document.querySelector('.handle, .add-category, .add-task-wrapper')).toBeNull();
});

test('the column without a category comes back when the filter goes', async () => {
  const { view, aTask } = await start();
  aTask('Loose', null);
  await expect.poll(headings).toContain('Uncategorized');
  // The keyword finds D but not Loose, so nothing is left in the column without a category and it
  // goes.
  view.setFilters({ keywords: ['d'] });
  await expectNames(undefined, ['D']);
  expect(headings()).not.toContain('Uncategorized');
  view.setFilters({});
  await expectNames(undefined, ['A', 'B', 'C', 'D', 'Loose']);
});

test('collapsing shows at once, and clicks on two headers make one write', async () => {
  const { screen, view, board, todo, done, writes } = await start();
  for (const group of [todo, done]) find('.group-expand-collapse', headerOf(group)).click();
  flushViews();
  // The cards have gone at once while nothing has been written yet. Removing the view sends what
  // was held back, as one write for both clicks.
  expect([namesIn(), writes()]).toEqual([[], []]);
  view.remove();
  expect(writes()).toHaveLength(1);
  expect(screen.user.getProjectSettings2(board.id)?.groupsCollapsedInWorkflow).toEqual([todo.id, done.id]);
});

async function startLong() {
  const screen = await startScreen({ user: toursSeen });
  const board = screen.aBoard('PROJECT');
  const tasks = Array.from({ length: 120 }, (_, at) => screen.aTask({ name: `T${at}`, projectId: board.id }));
  screen.show(new Column({ entityManager: screen.entityManager, model: board }));
  // With all 120 names in the page the tests of long lists would prove nothing, so this makes sure
  // that only a part is drawn.
  expect(namesIn().length).toBeLessThan(60);
  return { screen, tasks };
}

test('a long list goes on without gap or repeat while tasks come and go', async () => {
  const { screen, tasks } = await startLong();
  // The array is kept in step with the board: three are cut from its front and one is put there,
  // so it holds the 118 names expected at the end, in their order.
  for (const task of tasks.splice(0, 3)) screen.changeElsewhere(task, { deleted: true });
  tasks.unshift(screen.aTask({ name: 'New', projectId: tasks[0]?.get('projectId') ?? null, projectListPosition: 0 }));
  const scrollOn = (): string[] => {
    // A distance far beyond the end stops at the bottom. Each poll scrolls again, because the list
    // grows as more of it is drawn.
    find('.column-body').scrollTo(0, 1e6);
    return namesIn();
  };
  await expect.poll(scrollOn).toEqual(tasks.map((task) => task.getName()));
});

test('a task that is selected far down is drawn and in view', async () => {
  const { tasks } = await startLong();
  // At most 59 cards are drawn at first, so T100 has to be drawn before it can be shown as
  // selected.
  Events.trigger('task:select', { taskId: tasks[100]?.id ?? null });
  flushViews();
  expect(find('.selected')).toHaveTextContent('T100');
  // At once: a slide past a hundred others would take its time.
  expect(find('.selected').getBoundingClientRect().bottom).toBeLessThan(innerHeight);
});

test('End and Home lead from a card to the last and the first one, drawn or not', async () => {
  const { tasks } = await startLong();
  find('.pill-task-wrapper').focus();
  await userEvent.keyboard('{End}');
  expect(document.activeElement).toHaveAccessibleName(tasks.at(-1)?.getName());
  await userEvent.keyboard('{Home}');
  expect(document.activeElement).toHaveAccessibleName(tasks[0]?.getName());
});

test('a card is moved by keys, and hands the focus on when it is archived', async () => {
  const { entityManager, done, a, d } = await start();
  cardOf(a).focus();
  await userEvent.keyboard('{Alt>}{ArrowRight}{/Alt}');
  // Moved by keys, A stands above D, unlike a drop on the header, which puts it last.
  await expectNames(done.id, ['A', 'D']);
  await expect.poll(() => document.activeElement).toBe(cardOf(a));
  a.updateStatus(entityManager, 'ARCHIVED');
  flushViews();
  // The archived card is still in the page while it fades, so the focus has to move on to D before
  // it disappears.
  expect(cardOf(a)).toHaveClass('fade-out');
  await expect.poll(() => document.activeElement).toBe(cardOf(d));
  expect(namesIn(done.id)).toEqual(['D']);
});

test('a column far to the right shows its cards once it is panned to', async () => {
  const { screen, board, view, aTask } = await start();
  // Twelve more columns push the last one far to the right.
  const groups = Array.from({ length: 12 }, () => screen.aGroup(board));
  const groupId = groups.at(-1)?.id ?? '';
  aTask('Far', groupId);
  flushViews();
  // The number in the header is already right here, although the cards are only waited for after
  // the panning.
  expect(find('.column-tasks-count', headerOf({ id: groupId }))).toHaveTextContent('1');
  view.onClickPanToCategory({ groupId });
  await expect.poll(() => namesIn(groupId)).toEqual(['Far']);
});

test('one column under the other, the tasks without a category come first and have no header', async () => {
  const { screen, entityManager, board, view, aTask } = await start();
  // Takes the first board away, or its names and headers would be read along with those of the
  // second.
  view.remove();
  aTask('Loose', null);
  screen.show(new Column({ entityManager, model: board, vertical: true }));
  expect([headings(), namesIn()]).toEqual([
    ['To do', 'Done'],
    ['Loose', 'A', 'B', 'C', 'D'],
  ]);
  const tops = [...document.querySelectorAll('.title')].map((el) => el.getBoundingClientRect().top);
  // The set drops equal values and the sort puts them in ascending order, so this holds only if
  // each title lies strictly below the one before. Two cards side by side would fail it.
  expect(tops).toEqual([...new Set(tops)].toSorted((a, b) => a - b));
});
