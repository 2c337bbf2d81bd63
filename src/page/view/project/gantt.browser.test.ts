/*
 * Drives a project board's timeline in a browser with mouse drags, keys and wheel turns, and reads
 * the outcome from task attributes, recorded writes, heard events and the drawn page. The tests
 * build on one small board with two categories and two dated tasks, and add what they need to it.
 * Bars and rows are drawn some time after the data changes, so the tests wait a frame before they
 * measure and poll where they expect a new drawing.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Events } from '../../base/halvoran/events';
import { find, hear, setClock } from '../../base/test_page';
import { nextFrame, TestMouse } from '../../kit/drag/test_mouse';
import type { Task } from '../../model/task';
import { startScreen } from '../../test_screen';
import { listenForDelete } from '../app/delete_key';
import { makeAttachmentsDraggable } from '../attachment/attachment_drag';
import { dayWidth, dragPart, inDays, partOf, pointIn, rowNames, tourSeen } from '../gantt/test_chart';
import { BoardGantt } from './gantt';
import { watchWrites } from './test_board';

/**
 * The clock is set before anything is built, because the dates and the mark for today depend on
 * it. Wood fills days 0 and 1, Nails days 2 and 3, both under Shelves, while Permit stays empty;
 * the rows therefore read Shelves, Wood, Nails, Permit.
 */
async function start(role: 'ADMIN' | 'READ_ONLY' = 'ADMIN') {
  setClock('2026-05-06T12:00');
  // The reader starts without the admin's settings, so that in the read-only test the role, and
  // not a tour already seen, keeps the tour away.
  const screen = await startScreen({ user: role === 'ADMIN' ? tourSeen : {} });
  const { entityManager } = screen;
  const board = screen.aBoard('PROJECT', { autoUpdateDependantTaskDates: true }, { role });
  const [shelves, permit] = [screen.aGroup(board), screen.aGroup(board, { name: 'Permit', style: 'STYLE_2' })];
  // What is given is spread last and so wins over the defaults, the category included.
  const aTask = (name: string, given: Partial<Task['attributes']> = {}): Task =>
    screen.aTask({ name, projectId: board.id, groupId: shelves.id, ...given });
  const wood = aTask('Wood', { startAt: inDays(0), dueAt: inDays(1) });
  const nails = aTask('Nails', { startAt: inDays(2), dueAt: inDays(3) });
  const view = screen.show(new BoardGantt({ entityManager, model: board }));
  return { screen, entityManager, board, shelves, permit, wood, nails, aTask, view };
}

const datesOf = ({ attributes }: Task): unknown[] => [attributes.startAt, attributes.dueAt];

/** Along a row, from the middle of one day to that of another. */
async function drawOn(row: { id: string }, first: number, last: number): Promise<void> {
  // Rows added just before need a frame to be laid out, or the places measured below would be
  // stale.
  await nextFrame();
  // At noon the mark for now stands inside today's column; rounding its offset down to whole day
  // widths gives the left edge of that column.
  const today =
    find('.gantt-backdrop').getBoundingClientRect().x +
    Math.floor(find('.gantt-today').offsetLeft / dayWidth) * dayWidth;
  const { y } = pointIn(partOf(row), 0.05);
  // Drawing from 3 to 1 runs from 3.5 to 1.5 day widths right of today's edge, that is, backwards.
  // Half a width keeps both ends well clear of the neighbouring days.
  await new TestMouse().drag({ x: today + (first + 0.5) * dayWidth, y }, { x: today + (last + 0.5) * dayWidth, y });
}

test('a linked task gives way when the first one is moved, and its bar follows', async () => {
  const { wood, nails } = await start();
  // Letting go of the grip behind Wood on the bar of Nails makes Nails depend on Wood.
  await dragPart(wood, '.gantt-grip-link.after', partOf(nails, '.gantt-bar'));
  const left = partOf(nails, '.gantt-bar').offsetLeft;
  // A pull of 1.2 days snaps to one. Wood then covers days 1 and 2, which would overlap Nails on
  // day 2, so Nails is pushed on to days 3 and 4.
  await dragPart(wood, '.gantt-bar', 1.2 * dayWidth);
  expect([datesOf(wood), datesOf(nails)]).toEqual([
    [inDays(1), inDays(2)],
    [inDays(3), inDays(4)],
  ]);
  // The dates change at once, but the bar follows with the next drawing, hence the poll.
  await expect.poll(() => partOf(nails, '.gantt-bar').offsetLeft).toBe(left + dayWidth);

  // A second link between the same two would close a circle. It is refused with a message, and the
  // first link is still the one link drawn.
  await dragPart(nails, '.gantt-grip-link.before', partOf(wood, '.gantt-bar'));
  await expect.element(page.getByText(/from 'Nails' to 'Wood' as this would create a cyclic/)).toBeVisible();
  await page.getByRole('button', { name: 'Ok' }).click();
  expect(document.querySelectorAll('.gantt-link')).toHaveLength(1);
});

test('an end stops at the other one, progress snaps to steps of five, and Escape takes a drag back', async () => {
  const { screen, wood, nails } = await start();
  // Three days back from day 3 would be day 0, before the start on day 2. The end stops at day 2
  // and leaves a task of one day.
  await dragPart(nails, '.gantt-grip-end', -3 * dayWidth);
  expect(datesOf(nails)).toEqual([inDays(2), inDays(2)]);
  // The pull aims at 37 percent, which snaps to 35. Progress above zero also puts the task in
  // progress.
  await dragPart(wood, '.gantt-grip-progress', 0.37 * (2 * dayWidth - 26));
  expect(wood.attributes).toMatchObject({ percentComplete: 35, status: 'IN_PROGRESS' });

  // Watching begins after the two drags above, so that whatever is recorded can come from the
  // cancelled drag alone.
  const writes = watchWrites(screen);
  const mouse = new TestMouse();
  await mouse.press(partOf(wood, '.gantt-text'));
  await mouse.move(partOf(nails, '.gantt-bar'));
  // Escape is pressed while the button is still down; the release that follows must not count as a
  // drop.
  await userEvent.keyboard('{Escape}');
  await mouse.release();
  expect(writes()).toEqual([]);
});

test('drawing dates a task, keeps the repeat rule of a milestone, and asks for a new task below all rows', async () => {
  const { aTask, permit } = await start();
  const asked = hear('task/create/view');
  // The rule is there to show that drawing a new date over a repeating milestone does not wipe it
  // out.
  const repeats = { type: 'WEEK', frequency: 1, start: inDays(0) } as const;
  const [paint, opening] = [aTask('Paint'), aTask('Opening', { milestone: true, dueAt: inDays(0), repeats })];
  // Drawn from right to left, the dates still come out in order: start on day 1, due on day 3.
  await drawOn(paint, 3, 1);
  // A milestone has a single date. It takes day 2, where the drag began, and its start stays null
  // although the mouse went on to day 3.
  await drawOn(opening, 2, 3);
  // This id belongs to the space below the rows, not to a task. Drawing there writes nothing
  // itself but asks for a new task in Permit, the last category.
  await drawOn({ id: 'zuvo-gantt-spacer' }, 0, 2);
  expect(datesOf(paint)).toEqual([inDays(1), inDays(3)]);
  expect(opening.attributes).toMatchObject({ startAt: null, dueAt: inDays(2), repeats: { type: 'WEEK' } });
  expect(asked.mock.calls).toMatchObject([
    [{ attributes: { groupId: permit.id, startAt: inDays(0), dueAt: inDays(2) } }],
  ]);
});

test('a row changes its category only when it leaves it, and a category takes the style of its new parent', async () => {
  const { screen, wood, nails, shelves, permit } = await start();
  // One watch covers all five drops, so drops that change nothing show up as missing entries in
  // the list below.
  const writes = watchWrites(screen);
  const drop = async (row: { id: string }, on: { id: string }): Promise<void> => {
    // The drop before may have reordered the rows, so they are measured afresh.
    await nextFrame();
    await new TestMouse().drag(partOf(row, '.name'), pointIn(partOf(on, '.gantt-cells'), 0.8));
  };
  await drop(nails, wood);
  await drop(wood, nails);
  await drop(nails, permit);
  await drop(shelves, permit);
  await drop(permit, shelves);
  // Five drops, three writes. Nails already stands behind Wood, and Permit cannot go into Shelves,
  // by then its own child, so the first and the last drop write nothing.
  expect(writes()).toEqual([
    ['/projectListPosition'],
    ['/groupId', '/position', '/projectListPosition'],
    ['/style', '/parentId', '/listPosition'],
  ]);
  expect(shelves.get('style')).toBe('STYLE_2');
  // Nails comes before Shelves because the tasks of a category stand above the categories inside
  // it.
  await expect.poll(rowNames).toEqual(['Permit', 'Nails', 'Shelves', 'Wood']);
});

test('the Delete key asks about the selected link alone, which stays selected when it is kept', async () => {
  const { screen, board, wood, nails } = await start();
  const onClickDeleteEntity = vi.fn<() => void>();
  // This stands for the app's own Delete key, which would delete the open entity. The chart must
  // handle the key first, so the mock may never run.
  onTestFinished(listenForDelete(() => ({ onClickDeleteEntity }) as never));
  const link = screen.put('DEPENDENCY', { projectId: board.id, predecessorTaskId: wood.id, successorTaskId: nails.id });
  await nextFrame();
  const mouse = new TestMouse();
  await mouse.click(find('.gantt-backdrop').querySelector('.gantt-link') ?? document.body);
  // The first round keeps the link, the second deletes it. Between them there is no new click, so
  // the second Delete works only if the link is still selected.
  for (const name of ['No, keep dependency', 'Yes, delete dependency']) {
    expect(link.isDeleted()).toBe(false);
    // Focus has to be back on the chart before the key is pressed, or the key would go elsewhere.
    await expect.poll(() => document.activeElement).toBe(find('.gantt-chart'));
    await userEvent.keyboard('{Delete}');
    await page.getByRole('button', { name }).click();
    // The dialog has to be gone before the next round looks for its own button.
    await expect.poll(() => document.querySelector('.delete-confirm')).toBeNull();
  }
  await expect.poll(() => document.querySelector('.gantt-link')).toBeNull();
  expect(onClickDeleteEntity).not.toHaveBeenCalled();
});

test('a row is judged again after every change', async () => {
  const { screen, view, board, wood, nails, shelves } = await start();
  // The steps build on one another: each change stays in force for those after it, the filter
  // included.
  const step = async (change: () => unknown, names: string[]): Promise<void> => {
    change();
    await expect.poll(rowNames).toEqual(names);
  };
  await step(() => screen.changeElsewhere(wood, { status: 'ARCHIVED' }), ['Shelves', 'Nails', 'Permit']);
  await step(() => screen.changeElsewhere(wood, { status: 'IN_PROGRESS' }), ['Shelves', 'Wood', 'Nails', 'Permit']);
  await step(() => screen.changeElsewhere(wood, { name: 'Oak' }), ['Shelves', 'Oak', 'Nails', 'Permit']);
  // No task carries the tag yet, so both tasks go, but their categories stay.
  await step(() => view.setFilters({ tags: ['iron'] }), ['Shelves', 'Permit']);
  // The filter still stands; a tag that arrives later brings the row back without a new call.
  await step(() => screen.changeElsewhere(nails, { tags: ['iron'] }), ['Shelves', 'Nails', 'Permit']);
  // An archived category takes its tasks out of sight with it.
  await step(() => screen.changeElsewhere(shelves, { archived: true }), ['Permit']);
  screen.changeElsewhere(shelves, { archived: false });
  // Sorted by date, the rows stand without categories. Oak is still held back by the filter, which
  // leaves Nails.
  await step(() => view.setSortBy('DATE'), ['Nails']);
  board.trigger('gantt:toggleShowUnscheduled', false);
  // Tasks without dates are hidden now, so losing its dates costs Nails its row. The placeholder
  // counts this one task and not Oak, which the filter holds back.
  await step(() => screen.changeElsewhere(nails, { startAt: null, dueAt: null }), []);
  expect(find('.gantt-empty-placeholder h2').textContent).toBe('You have 1 hidden task');
});

test('who may only read can open a task and change nothing', async () => {
  const { screen, wood, nails, view } = await start('READ_ONLY');
  const [writes, opened] = [watchWrites(screen), hear('entity/details/view')];
  // Even a replay, asked for outright, must not bring up the tour for a reader.
  view.maybeRenderOnboarding(true);
  // Three ways to change something are tried in turn: moving the bar, moving the row and drawing
  // new dates.
  await dragPart(wood, '.gantt-bar', 3 * dayWidth);
  await dragPart(wood, '.name', partOf(nails, '.gantt-bar'));
  await drawOn(nails, 0, 1);
  expect(writes()).toEqual([]);
  await userEvent.click(partOf(nails, '.name'));
  // Listening began before the drags, so a single entry also proves that none of them was taken
  // for a click.
  expect(opened.mock.calls).toEqual([[nails]]);
  expect(document.querySelector('.onboarding-container')).toBeNull();
});

test('the keys walk through the rows, move bars and rows, and close a category', async () => {
  const { wood } = await start();
  find('.gantt-chart').focus();
  // There is one stop above Shelves, so the third step down reaches Wood. Shift with the right
  // arrow then moves its bar by a day, and Alt with the down arrow puts its row behind Nails.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowDown}{Shift>}{ArrowRight}{/Shift}{Alt>}{ArrowDown}{/Alt}');
  expect(datesOf(wood)).toEqual([inDays(1), inDays(2)]);
  await expect.poll(rowNames).toEqual(['Shelves', 'Nails', 'Wood', 'Permit']);
  // Home and one step down stand on Shelves; the left arrow closes it and hides both of its tasks.
  await userEvent.keyboard('{Home}{ArrowDown}{ArrowLeft}');
  await expect.poll(rowNames).toEqual(['Shelves', 'Permit']);
});

test('over a panel the chart stays, and a bar that is let go there goes back', async () => {
  const { screen, wood, view } = await start();
  // The panel covers the right 300 pixels of the window, above the chart. A string assigned to
  // style is taken as its CSS text.
  const panel = Object.assign(document.createElement('aside'), {
    style: 'position: fixed; inset: 0 0 0 auto; width: 300px; z-index: 9',
  });
  screen.el.append(panel);
  await nextFrame();
  const [writes, left] = [watchWrites(screen), view.chart.el.scrollLeft];
  const mouse = new TestMouse();
  await mouse.press(partOf(wood, '.gantt-text'));
  await mouse.move(panel);
  // Five pixels from the window's edge the chart would be likely to scroll along with the bar;
  // under the panel it must stay.
  await mouse.move({ x: innerWidth - 5, y: 300 }, 20);
  await mouse.release();
  expect([writes(), view.chart.el.scrollLeft]).toEqual([[], left]);
});

test('held beside the chart, a bar moves it on beyond its range, and is let go there, in sight beside the names', async () => {
  const { screen, wood, view } = await start();
  const { viewport } = view.chart;
  // Shifting the screen by 200 pixels leaves free space on its left, so that x = 100 lies beside
  // the chart and not on it.
  screen.el.style.left = '200px';
  await nextFrame();
  // The number is taken now, because the range is read again from the viewport while it grows.
  const { start: first } = viewport.scale.range;
  const mouse = new TestMouse();
  await mouse.press(partOf(wood, '.gantt-text'));
  await mouse.move({ x: 100, y: 300 });
  // The mouse rests here: the chart has to move on by itself until more than seven days have been
  // added before the old start.
  await vi.waitUntil(() => viewport.scale.range.start < first - 7);
  await mouse.release();
  expect(datesOf(wood)).not.toEqual([inDays(0), inDays(1)]);
  await nextFrame();
  // The names begin 200 pixels in and are gridWidth wide. A right edge beyond that shows that the
  // bar is not hidden behind them.
  expect(partOf(wood, '.gantt-bar').getBoundingClientRect().right).toBeGreaterThan(200 + viewport.gridWidth);
});

test('the range grows at both ends and the dates in view stay in their places', async () => {
  const { view } = await start();
  const { el, viewport } = view.chart;
  const { start: first, end } = viewport.scale.range;
  // Scrolling to the very left makes the range grow by at least seven days at its start.
  el.scrollLeft = 0;
  await expect.poll(() => viewport.scale.range.start).toBeLessThanOrEqual(first - 7);
  // Days added on the left push the content to the right. The scroll position must grow by as
  // much, so that the old first day is still at the left edge.
  expect(viewport.scale.timeAt(el.scrollLeft)).toBeCloseTo(first);
  el.scrollLeft = el.scrollWidth;
  await expect.poll(() => viewport.scale.range.end).toBeGreaterThanOrEqual(end + 7);

  // The span lies about 100 days past the old end, so the range has to reach it before the chart
  // can scroll there.
  view.chart.fit({ start: end + 100, end: end + 102 });
  expect([viewport.scale.timeAt(el.scrollLeft), viewport.shownSpan.end].map(Math.round)).toEqual([
    end + 100,
    end + 102,
  ]);
});

test('the wheel with Ctrl zooms in when it turns away from the person, and out towards them', async () => {
  const { view } = await start();
  await nextFrame();
  const { viewport, el } = view.chart;
  const { x, y, width } = el.getBoundingClientRect();
  const turn = (deltaY: number): void => {
    // The point lies near the right edge, over the days and away from the names.
    const place = { clientX: x + width - 100, clientY: y + 100 };
    el.dispatchEvent(new WheelEvent('wheel', { ...place, deltaY, ctrlKey: true, bubbles: true, cancelable: true }));
  };
  // A positive deltaY is a turn towards the person, which goes one level out, from days to weeks.
  turn(100);
  expect(viewport.scale.level.name).toBe('week');
  // One pinch is many turns.
  await new Promise((resolve) => setTimeout(resolve, 200));
  // After the pause this counts as a gesture of its own and goes one level back in.
  turn(-100);
  expect(viewport.scale.level.name).toBe('day');
});

test('only rows in view are drawn, but a page has all of them', async () => {
  const { view, aTask } = await start();
  for (let at = 0; at < 80; at++) aTask(`Plank ${at}`, { dueAt: inDays(at) });
  const drawn = view.drawPage(3000);
  // Eighty planks plus Wood and Nails make 82 bars.
  expect(drawn.querySelectorAll('.gantt-bar')).toHaveLength(82);
  // Drawing the page must leave the screen as it was, with the far rows still undrawn.
  expect(rowNames()).not.toContain('Plank 79');
  view.chart.el.scrollTop = view.chart.el.scrollHeight;
  await expect.poll(rowNames).toContain('Plank 79');
});

test('a name stands before its bar where the page ends too soon after it', async () => {
  const { view, aTask } = await start();
  aTask('Drive in the very last nail of the roof', { dueAt: inDays(0) });
  aTask('Drive in the very first nail of the floor', { dueAt: inDays(-5) });
  const today = Math.floor(view.now);
  // The page ends right after today, so the bar on day 0 has no room behind it for its name, while
  // the one on day -5 has several days.
  const drawn = view.drawPage(1700, { start: today - 6, end: today + 1 });
  const names = [...drawn.querySelectorAll('.gantt-text.before')].map((name) => name.textContent);
  // Looking for 'nail' in small letters leaves out the task Nails from the start.
  expect(names.filter((name) => name.includes('nail'))).toEqual(['Drive in the very last nail of the roof']);
});

test('the name of a bar that began before the page begins with the page', async () => {
  const { view, aTask } = await start();
  // The bar begins nine days before the page does and reaches into it up to day 5.
  aTask('Season the wood', { startAt: inDays(-9), dueAt: inDays(5) });
  const today = Math.floor(view.now);
  // Boxes can be measured only once the page hangs in the document.
  const drawn = document.body.appendChild(view.drawPage(1700, { start: today, end: today + 7 }));
  onTestFinished(() => drawn.remove());
  const name = [...drawn.querySelectorAll('.gantt-text')].find((text) => text.textContent.includes('Season'));
  // If the name were missing, the sum would be NaN and the expectation would fail, so no check of
  // its own is needed.
  const gap =
    Number(name?.getBoundingClientRect().left) - Number(name?.closest('.gantt-lane')?.getBoundingClientRect().left);
  expect(gap).toBeCloseTo(0);
});

test('a task that is opened elsewhere comes into view, above the tray; a click on the chart moves nothing', async () => {
  const { view, aTask, wood } = await start();
  const tasks = Array.from({ length: 40 }, (_, at) => aTask(`Plank ${at}`));
  const far = aTask('Paint', { dueAt: inDays(60) });
  // The same event is sent by other parts of the app; lookAtTask asks the chart to scroll to the
  // task.
  const select = (taskId: string): void => void Events.trigger('task:select', { taskId, lookAtTask: true });
  await nextFrame();
  const { el } = view.chart;
  const opened = hear('entity/details/view');
  await userEvent.click(partOf(wood, '.gantt-bar'));
  expect(opened).toHaveBeenCalledWith(wood);
  el.scrollLeft += 300;
  // Taken after the click and the extra 300 pixels: selecting the task just clicked must not pull
  // the chart back to its bar.
  const place = [el.scrollLeft, el.scrollTop];
  select(wood.id);
  await nextFrame();
  expect([el.scrollLeft, el.scrollTop]).toEqual(place);

  // Plank 30 has no dates, so here the chart needs to scroll down to its row and nothing more.
  select(tasks[30]?.id ?? '');
  await expect.poll(() => rowNames()).toContain('Plank 30');
  // The tray lies over the lower part of the chart, so a row counts as in view only if it ends
  // above the tray.
  const isAbove = (task: Task | undefined): boolean =>
    task !== undefined && partOf(task).getBoundingClientRect().bottom <= find('.tray.zoom').getBoundingClientRect().top;
  await expect.poll(() => isAbove(tasks[30])).toBe(true);
  // Paint stands last and 60 days ahead, so both directions have to scroll.
  select(far.id);
  await expect.poll(() => view.chart.viewport.shownSpan.end).toBeGreaterThan(view.now + 60);
  await expect.poll(() => isAbove(far)).toBe(true);
});

test('archived tasks show after their last page; a failed page is told and can be asked for again', async () => {
  const { screen, board, shelves } = await start();
  const told = hear('gantt:loadedAllArchivedTasks');
  const archivedAt = '2024-06-01T00:00:00.000Z';
  const tasks = [
    {
      _id: crypto.randomUUID(),
      version: 1,
      name: 'Saw',
      projectId: board.id,
      groupId: shelves.id,
      status: 'ARCHIVED',
      archivedAt,
    },
  ];
  // In the first round the second page fails, in the second it arrives. Each round asks for the
  // first page again.
  for (const status of [500, 200]) {
    board.trigger('boardOptions:loadAllArchivedTasks');
    (await screen.call('archived')).answer(200, { tasks, more: true });
    const second = await screen.call('archived');
    // The next page is asked for by the archive time of the last task received.
    expect(second.url.searchParams.get('lt')).toBe(archivedAt);
    // The first page has arrived, yet nothing shows until the loading is complete.
    expect(rowNames()).not.toContain('Saw');
    // An empty page ends the loading, even though it claims that there is more.
    second.answer(status, { tasks: [], more: true });
    if (status === 500) await page.getByRole('button', { name: 'Ok' }).click();
  }
  await expect.poll(rowNames).toContain('Saw');
  // Once in two rounds: the failed one must not announce that everything is loaded.
  expect(told).toHaveBeenCalledOnce();
  // Without a listener the board's menu stops offering the load.
  expect(board.hasListeners('boardOptions:loadAllArchivedTasks')).toBe(false);
});

test.for(['ADMIN', 'READ_ONLY'] as const)(
  'a file dropped on a bar is copied only with the right (%s)',
  async (role) => {
    const { screen, wood } = await start(role);
    const chat = document.body.appendChild(document.createElement('div'));
    const file = chat.appendChild(document.createElement('div'));
    file.className = 'attachment-draggable';
    // A small square in the top left corner, above the chart, gives the drag a place to start
    // from.
    file.style.cssText = 'position: fixed; z-index: 100; inset: 0 auto auto 0; width: 40px; height: 40px';
    // The drag reads the file and its source from these two data attributes, as JSON.
    file.dataset['attachment'] = JSON.stringify({ _id: 'plan', filename: 'plan.pdf' });
    file.dataset['sourceEntity'] = JSON.stringify({ id: 'chat', type: 'DISCUSSION' });
    onTestFinished(makeAttachmentsDraggable(chat));
    onTestFinished(() => chat.remove());
    await nextFrame();
    await new TestMouse().drag(file, partOf(wood, '.gantt-bar'));
    // With the right to change the task, the server is asked for a copy; without it, a message
    // appears that has to be closed.
    if (role === 'ADMIN') (await screen.call('duplicate')).answer(200, { newUrl: 'copy' });
    else await page.getByRole('button', { name: 'Ok' }).click();
    await expect.poll(() => wood.get('attachments').length).toBe(role === 'ADMIN' ? 1 : 0);
  },
);

test('a task is renamed in its row, by the button or by F2, and its name is never empty', async () => {
  const { wood, nails } = await start();
  await userEvent.hover(partOf(wood, '.name'));
  await userEvent.click(partOf(wood, '.edit-name'));
  // One Backspace empties the field, so the whole name is selected when it opens.
  await userEvent.keyboard('{Backspace}{Enter}');
  await expect.element(page.getByText('Task title cannot be empty')).toBeVisible();
  // After the refusal the field is still open and takes the new name. Enter then hands the keys
  // back to the chart, where the arrow steps down to Nails.
  await userEvent.keyboard('Oak{Enter}{ArrowDown}');
  await nextFrame();
  await userEvent.keyboard('{F2}Screws{Enter}');
  expect([wood.getName(), nails.getName()]).toEqual(['Oak', 'Screws']);
});
