/*
 * Drives a board in the browser with pointer, keys and events, and checks what is drawn, what is
 * written and which views are asked for. Each test opens the same small board through one helper,
 * which also hands out functions to find places, links and drawn names. Circles glide to their
 * places, so a test has to wait for them to rest before it reads or grabs one after a change.
 * Changes made elsewhere do not count as writes of this client.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { find, hear } from '../../base/test_page';
import type { Point } from '../../canvas/math/vector';
import { TestMouse } from '../../kit/drag/test_mouse';
import { startScreen, type TestScreen } from '../../test_screen';
import { Avatar } from '../avatar/avatar';
import { HeaderCreateGroup } from '../header/create_group';
import { HeaderCreateTask } from '../header/create_task';
import { toursSeen, watchWrites } from '../project/test_board';
import { Visual } from '../project/visual';
import { isAt } from './glides';

/**
 * Taken from the parameters of aBoard, so that the two cannot drift apart.
 */
type Role = NonNullable<Parameters<TestScreen['aBoard']>[2]>['role'];
type Entity = { id: string };

/**
 * Shelves on the left holds two tasks, Opening day on the right is empty, and Saw lies below and
 * between them in no category. Inside a category a position counts from its middle, so Buy wood at
 * -60 is drawn around x = 5640; outside of one it is a place on the canvas.
 */
async function openCanvas(role: Role = 'ADMIN') {
  const screen = await startScreen({ user: toursSeen });
  const ben = screen.aUser('Ben');
  const board = screen.aBoard('PROJECT', {}, { role, members: [ben] });
  const shelves = screen.aGroup(board, { style: 'STYLE_7', position: { x: 5700, y: 6000 } });
  const day = screen.aGroup(board, { name: 'Opening day', style: 'STYLE_2', position: { x: 6300, y: 6000 } });
  const aTask = (name: string, group: Entity | null, x = 0, y = 0) =>
    screen.aTask({ name, projectId: board.id, groupId: group?.id ?? null, position: { x, y } });
  const [wood, build, saw] = [
    aTask('Buy wood', shelves, -60),
    aTask('Build', shelves, 60),
    aTask('Saw', null, 6000, 6250),
  ];
  const { entityManager } = screen;
  const { canvas } = screen.show(new Visual({ entityManager, model: board }));
  // Else the screen is looked for by its text, which changes as names are drawn.
  screen.el.dataset['testid'] = 'screen';
  const link = (from: Entity, to: Entity) =>
    screen.put('DEPENDENCY', { projectId: board.id, predecessorTaskId: from.id, successorTaskId: to.id });
  // Gives the circle as it should end up, not the node on its way there. An entity that is not
  // drawn throws with its id, so a test fails at the cause.
  const circleOf = ({ id }: Entity) => {
    const node = canvas.nodes.get(id);
    if (!node) throw new Error(`${id} has no circle`);
    return node.circle;
  };
  // The scroller counts left and top in zoomed pixels, so the zoom comes first: at zoom 0.5 and
  // left 2500, x = 6000 lies at 500. No offset of the canvas itself is added.
  const inWindow = (point: Point): Point => {
    const { left, top, zoom } = canvas.scroller.getScrollerValues();
    return { x: point.x * zoom - left, y: point.y * zoom - top };
  };
  const at = (entity: Entity, dy = 0): Point => inWindow({ x: circleOf(entity).x, y: circleOf(entity).y + dy });
  // Straight below the middle and 14 inside the outer edge, where a category is taken by its ring.
  const ringOf = (group: Entity): Point => at(group, circleOf(group).r - 14);
  // The first await lets waiting microtasks run, as the circles might otherwise still be the old
  // ones and seem at rest. After that each node must have reached its circle, and elements on
  // their way out must be gone.
  const rest = async (): Promise<void> => {
    await Promise.resolve();
    const isStill = (): boolean => [...canvas.nodes.values()].every((node) => isAt(node, node.circle));
    await expect.poll(() => isStill() && !canvas.el.querySelector('.leaving')).toBe(true);
  };
  /** By what is really drawn. */
  const shown = (): string[] =>
    [...canvas.el.querySelectorAll<SVGElement>('.task-circle, .category-circle')]
      .map((el) => canvas.nodeOf(el)?.circle.model.getName() ?? '?')
      .toSorted();
  // Read from the store, while the count of arrows is read from the drawing: a dependency can
  // exist without an arrow.
  const links = (): string[][] =>
    entityManager
      .getCollection('DEPENDENCY')
      .models.map(({ attributes: a }) => [a.predecessorTaskId, a.successorTaskId]);
  const arrowCount = (): number => canvas.arrows.el.childElementCount;
  const mouse = new TestMouse();
  const click = (place: Point | Element): Promise<void> => mouse.click(place);
  const helpers = { aTask, link, links, arrowCount, circleOf, inWindow, at, ringOf, rest, shown, mouse, click };
  return { screen, board, ben, shelves, day, wood, build, saw, canvas, ...helpers };
}

test('a task has one circle or none, however it is archived, collapsed, filtered and moved', async () => {
  const { screen, shelves, day, wood, build, canvas, aTask, link, arrowCount, rest, shown } = await openCanvas();
  link(wood, build);
  // Returns a function, so that the setting changes when its step comes and not while the table is
  // built. What is collapsed is stored with the user, under the id of the board.
  const collapse = (ids: string[]) => () =>
    screen.changeElsewhere(screen.user, { projectSettings2: { [canvas.model.id]: { groupsCollapsedInCanvas: ids } } });
  // The steps build on each other, so their order matters. The filter for 'bu' stays on from the
  // fourth step to the last, which is why Build vanishes when it is renamed to Paint. It hides
  // tasks but no categories. An archived category hides all that lies in it, so moving Shelves
  // into the archived Opening day empties the canvas. The one arrow needs both of its tasks drawn,
  // and stays away once dependencies are hidden.
  const steps: [change: () => unknown, names: string, arrows: number][] = [
    [() => 0, 'Build, Buy wood, Opening day, Saw, Shelves', 1],
    [collapse([day.id]), 'Build, Buy wood, Opening day, Saw, Shelves', 1],
    [() => screen.changeElsewhere(build, { groupId: day.id }), 'Buy wood, Opening day, Saw, Shelves', 0],
    [() => canvas.setFilter({ keywords: ['bu'] }), 'Buy wood, Opening day, Shelves', 0],
    [() => [aTask('Bulbs', shelves), aTask('Nails', shelves)], 'Bulbs, Buy wood, Opening day, Shelves', 0],
    [collapse([]), 'Build, Bulbs, Buy wood, Opening day, Shelves', 1],
    [
      () => screen.changeElsewhere(screen.user, { 'task-dependency-filter': 'HIDE_ALL' }),
      'Build, Bulbs, Buy wood, Opening day, Shelves',
      0,
    ],
    [() => screen.changeElsewhere(day, { archived: true }), 'Bulbs, Buy wood, Shelves', 0],
    [() => screen.changeElsewhere(wood, { groupId: day.id }), 'Bulbs, Shelves', 0],
    [() => screen.changeElsewhere(shelves, { parentId: day.id }), '', 0],
    [() => screen.changeElsewhere(day, { archived: false }), 'Build, Bulbs, Buy wood, Opening day, Shelves', 0],
    [() => screen.changeElsewhere(build, { name: 'Paint' }), 'Bulbs, Buy wood, Opening day, Shelves', 0],
    [() => screen.changeElsewhere(wood, { status: 'ARCHIVED' }), 'Bulbs, Opening day, Shelves', 0],
  ];
  const writes = watchWrites(screen);
  for (const [change, names, arrows] of steps) {
    change();
    await rest();
    expect([shown().join(', '), arrowCount()]).toEqual([names, arrows]);
  }
  // Each change came from elsewhere or only set the filter, so drawing it must not write anything
  // back.
  expect(writes()).toEqual([]);
});

test('a collapsed category counts what it holds at all depths, and a click opens it again', async () => {
  const { screen, board, shelves, aTask, at, rest, click, shown } = await openCanvas();
  aTask('Deep', screen.aGroup(board, { parentId: shelves.id }));
  aTask('Gone', screen.aGroup(board, { parentId: shelves.id, archived: true }));
  const writes = watchWrites(screen);
  Events.trigger('event:groups:collapse-all');
  // The second call finds all categories collapsed already and must not write again: one write is
  // expected below.
  Events.trigger('event:groups:collapse-all');
  await rest();
  // The three tasks are Buy wood, Build and Deep, which lies one level further down. The archived
  // category and its task Gone are left out of both counts.
  expect(find(`[data-id="${shelves.id}"] .summary-count`).textContent).toBe('3 Tasks / 1 Category');
  expect(writes()).toHaveLength(1);
  await expect.poll(() => find('.canvas-scroller').matches('.moving')).toBe(false);
  await click(at(shelves));
  await expect.poll(shown).toContain('Buy wood');
  // The click opens Shelves alone. The category inside it is still collapsed, so its task stays
  // hidden.
  expect(shown()).not.toContain('Deep');
});

test('a drop writes the place, and the category only when that changes', async () => {
  const { screen, shelves, day, wood, saw, mouse, at, inWindow, ringOf, circleOf, rest } = await openCanvas();
  const writes = watchWrites(screen);
  // Gives the paths of the latest write. A drag that writes nothing would give those of the drag
  // before, so the number of writes is checked at the end.
  const drag = async (from: Point, to: Point): Promise<string[] | undefined> => {
    await mouse.drag(from, to);
    await rest();
    return writes().at(-1);
  };
  // Saw was in no category and lands in none, so the position is enough.
  expect(await drag(at(saw), inWindow({ x: 6000, y: 5780 }))).toEqual(['/position']);
  expect(Math.hypot(circleOf(saw).x - 6000, circleOf(saw).y - 5780)).toBeLessThan(4);
  // Let go 80 below the middle of Opening day, the task changes its category and takes that
  // category's style.
  expect(await drag(at(wood), at(day, 80))).toEqual(['/groupId', '/projectListPosition', '/position']);
  expect([wood.get('groupId'), circleOf(wood).style]).toEqual([day.id, 'STYLE_2']);
  // The stored place counts from the middle of the new category: about 80, not 6080. A precision
  // of -1 allows a difference of less than 5.
  expect(wood.get('position')?.y).toBeCloseTo(80, -1);
  // A category is no target for itself.
  expect(await drag(ringOf(day), at(day, 120))).toEqual(['/position']);
  expect(await drag(ringOf(day), at(shelves, 100))).toEqual(['/style', '/parentId', '/listPosition', '/position']);
  // Only the style of Opening day was written, yet the task inside it is drawn in the new one too.
  expect([day.get('parentId'), circleOf(wood).style]).toEqual([shelves.id, 'STYLE_7']);
  expect(writes()).toHaveLength(4);
});

// Three drags in a row, each ended in another way, with one check for all of them at the end.
test('a drag that is given up, ends outside the canvas or loses its task writes nothing', async () => {
  const { screen, canvas, day, saw, mouse, at, ringOf, circleOf, rest } = await openCanvas();
  const writes = watchWrites(screen);
  await mouse.press(at(saw));
  await mouse.move(at(day));
  // Shows that a release here would have counted, so it is the Escape key that prevents the write.
  expect(find('.indicate-drop').dataset['id']).toBe(day.id);
  await userEvent.keyboard('{Escape}');
  await mouse.release();
  await rest();
  await mouse.press(at(saw));
  await mouse.move(at(day));
  screen.changeElsewhere(saw, { deleted: true });
  // The button is still held: the drag has to end by itself when its task is deleted, before the
  // release comes.
  await expect.poll(() => document.querySelector('.canvas-picture')).toBeNull();
  await mouse.release();
  // Leaves a strip of 60 pixels below the canvas. The drag ends 20 pixels above the lower edge of
  // the window, so inside that strip.
  screen.el.style.bottom = '60px';
  await mouse.drag(ringOf(day), { x: 200, y: innerHeight - 20 });
  await rest();
  expect([writes(), circleOf(day).x, canvas.el.querySelector('.lifted, .indicate-drop')]).toEqual([[], 6300, null]);
});

test('a hold makes a dependency, unless it is too short, there already, a cycle or not allowed', async () => {
  const { screen, board, shelves, wood, build, saw, mouse, at, links, arrowCount, rest } = await openCanvas();
  // Waits with the button held until the dependency is either offered or refused, then lets go.
  // Gives the text of the refusal, or undefined where it was offered.
  const hold = async (from: Entity, to: Entity): Promise<string | undefined> => {
    await mouse.press(at(from));
    await mouse.move(at(to));
    await expect.poll(() => document.querySelector('.offered, .canvas-message')).not.toBeNull();
    const message = document.querySelector('.canvas-message')?.textContent;
    await mouse.release();
    await rest();
    return message;
  };
  const writes = watchWrites(screen);
  // The name holds characters that HTML would read as markup; the message has to show them as they
  // were typed.
  screen.changeElsewhere(wood, { name: 'Wood & <nails>' });
  expect(await hold(wood, build)).toBeUndefined();
  expect(await hold(wood, build)).toBe("A dependency already exists from 'Wood & <nails>' to 'Build'");
  // Buy wood already comes before Build, so the way back would close a circle.
  expect(await hold(build, wood)).toContain('cyclic dependency');
  screen.changeElsewhere(board, {
    permissions: { ...board.get('permissions'), 'project/dependency/create': { value: 'NO' } },
  });
  expect(await hold(saw, wood)).toContain("don't have permission");
  // Of four holds only the first made a dependency. No task was moved by them, and the new
  // dependency does not show up among the writes watched here.
  expect([links(), arrowCount(), writes()]).toEqual([[[wood.id, build.id]], 1, []]);

  // Only the timeouts are faked; animation frames, promises and the clock run on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  await mouse.press(at(saw));
  await mouse.move(at(wood));
  // Let go after 499 ms, the hold is too short and counts as a plain drop: Saw joins the category
  // of the task beneath it, and there is still one dependency.
  vi.advanceTimersByTime(499);
  await mouse.release();
  // Runs what may still be waiting, so that a hold which outlives the release would be noticed.
  vi.runOnlyPendingTimers();
  expect([saw.get('groupId'), links().length, document.querySelector('[data-hold]')]).toEqual([shelves.id, 1, null]);
});

test('the controls of an arrow flip it, refuse a cycle, and delete it after a question', async () => {
  const { screen, canvas, wood, build, saw, link, links, arrowCount, click, rest } = await openCanvas();
  const arrow = link(saw, build);
  screen.changeElsewhere(saw, { name: '<i>Saw</i>' });
  // The controls show only while the arrow is pointed at. The circles must rest first, as the
  // arrow and its controls would otherwise move away from the click.
  const use = async (action: string): Promise<void> => {
    await rest();
    canvas.arrows.get(arrow.id)?.el.dispatchEvent(new PointerEvent('pointerover', { bubbles: true }));
    await click(find(`.visible[data-id="${arrow.id}"] [data-action="${action}"]`));
  };
  await use('flip');
  expect(links()).toEqual([[build.id, saw.id]]);
  link(build, wood);
  link(wood, saw);
  // The arrow runs from Build to Saw. Turned round, it would close the circle Saw, Build, Buy
  // wood, Saw, so it has to stay as it is.
  await use('flip');
  expect([find('.canvas-message').textContent, links()[0]]).toEqual([
    expect.stringContaining('Unable to flip'),
    [build.id, saw.id],
  ]);
  await use('delete');
  // The question names the tasks in their order after the first flip, and shows the tags in the
  // name as text.
  expect(find('.delete-confirm').textContent).toContain("between 'Build' and '<i>Saw</i>'");
  await userEvent.click(
    [...document.querySelectorAll('.delete-confirm button')].find((el) => /Yes/.test(el.textContent)) ?? document.body,
  );
  // Three dependencies were there, and one is deleted.
  await expect.poll(arrowCount).toBe(2);
});

test('new tasks and categories are asked for where the buttons are dropped, and at a double click', async () => {
  const { screen, board, day, wood, mouse, at, inWindow, click } = await openCanvas();
  const [tasks, groups, details] = [hear('task/create/view'), hear('group/create/view'), hear('entity/details/view')];
  const task = screen.show(new HeaderCreateTask({ project: board })).el;
  const group = screen.show(new HeaderCreateGroup({ entityManager: screen.entityManager, project: board })).el;
  task.style.cssText = 'position: fixed; top: 0; left: 0';
  group.style.cssText = 'position: fixed; top: 0; right: 0';
  // Within 5 units, as the precision is -1.
  const near = (x: number, y: number) => ({ x: expect.closeTo(x, -1), y: expect.closeTo(y, -1) });
  await mouse.drag(task, inWindow({ x: 6000, y: 5900 }));
  expect(tasks.mock.lastCall?.[0].attributes).toEqual({
    projectId: board.id,
    groupId: null,
    position: near(6000, 5900),
  });
  // Dropped on a category, the new one gets it as parent, takes its style, and counts its place
  // from its middle.
  await mouse.drag(group, at(day, 40));
  expect(groups.mock.lastCall?.[0].attributes).toMatchObject({
    parentId: day.id,
    style: 'STYLE_2',
    position: near(0, 40),
  });
  const doubleClick = ({ x, y }: Point) => userEvent.dblClick(screen.el, { position: { x, y } });
  await doubleClick(at(day, -50));
  expect(tasks.mock.lastCall?.[0].attributes).toMatchObject({ groupId: day.id, position: near(0, -50) });
  await doubleClick(at(wood));
  await click(at(wood));
  // Two requests for a task in all, from the drop and from the double click on the category: the
  // one on a task adds none. A single click on a task opens its details.
  expect([tasks.mock.calls.length, details.mock.lastCall]).toEqual([2, [wood]]);
});

test('a member is assigned by a drop on a task, not by a tap or a drag that is given up', async () => {
  const { screen, board, ben, wood, mouse, at } = await openCanvas();
  const options = { entityManager: screen.entityManager, project: board, draggable: true };
  const avatar = screen.show(new Avatar({ ...options, model: ben, viewType: 'visual' }));
  avatar.el.style.cssText = 'position: fixed; top: 0; left: 0';
  avatar.el.dataset['id'] = ben.id;
  // The avatar stands alone here, so the test itself passes its drag events on under the names by
  // which the canvas hears of them.
  for (const name of ['drag:drag', 'drag:end', 'release'] as const) {
    avatar.on(name, (view, event) => Events.trigger(`member:${name}`, view, event));
  }
  await mouse.press(avatar.el);
  await mouse.move(at(wood));
  expect(find('.indicate-drop').dataset['id']).toBe(wood.id);
  await userEvent.keyboard('{Escape}');
  await mouse.release();
  // The task was marked as the target before, so it is again the Escape key that keeps the member
  // from being assigned.
  expect(wood.getAssignedUserIds()).toEqual([]);
  avatar.revert(false);
  await mouse.drag(avatar.el, at(wood));
  expect(wood.getAssignedUserIds()).toEqual([ben.id]);
});

test('files show where they would be attached, and only a task takes them', async () => {
  const { screen, canvas, day, wood, at } = await openCanvas();
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File(['plan'], 'plan.txt'));
  // Gives the text of the hint right after the event, without waiting, so the canvas has to answer
  // at once.
  const send = (type: string, { x: clientX, y: clientY }: Point): string | undefined => {
    canvas.scroller.el.dispatchEvent(
      new DragEvent(type, { dataTransfer, clientX, clientY, bubbles: true, cancelable: true }),
    );
    return document.querySelector('.drop-effect')?.textContent;
  };
  // The second value also shows that the hint from the task before goes away over a category.
  expect([send('dragover', at(wood)), send('dragover', at(day)), send('drop', at(day))]).toEqual([
    'Drop to attach',
    undefined,
    undefined,
  ]);
  expect(send('drop', at(wood))).toBe('Uploading...');
  onTestFinished(() => Alert.close());
  (await screen.call('upload')).answer(500);
  // The upload is answered with an error, and the notice has to vanish all the same.
  await expect.poll(() => document.querySelector('.drop-effect')).toBeNull();
});

test('who may only read moves the canvas, not its circles, and gets no controls', async () => {
  const { screen, canvas, wood, day, mouse, at } = await openCanvas('READ_ONLY');
  const [writes, tasks] = [watchWrites(screen), hear('task/create/view')];
  await userEvent.dblClick(screen.el, { position: at(day) });
  const { left } = canvas.scroller.getScrollerValues();
  await mouse.drag(at(wood), at(day));
  // Buy wood lies to the left of Opening day, so the drag goes to the right. It pulls the canvas
  // along, which makes left smaller.
  expect(canvas.scroller.getScrollerValues().left).toBeLessThan(left);
  expect([writes(), tasks.mock.calls, document.querySelector('.hover-controls')]).toEqual([[], [], null]);
});

test('the keys go from circle to circle, open one and collapse a category', async () => {
  const { wood, build, shelves, shown } = await openCanvas();
  const [details, dialog] = [hear('entity/details/view'), hear('group/details/view')];
  Events.trigger('task:select', { taskId: wood.id });
  expect(find('.task-circle.selected').dataset['id']).toBe(wood.id);
  find('.canvas-keys').focus();
  await userEvent.keyboard('{Enter}{ArrowRight}{Enter}{ArrowUp}{Enter} ');
  // The lists are compared whole, so any further opening of either view would fail as well.
  expect([details.mock.calls, dialog.mock.calls]).toEqual([[[build, { takesFocus: true }]], [[shelves]]]);
  // The space at the end of the typed keys collapses Shelves, and its tasks go with it.
  await expect.poll(shown).not.toContain('Build');
});

test('the hint shows on an empty board, not on one that is filtered empty', async () => {
  const { screen, canvas, shelves, day, saw } = await openCanvas();
  for (const group of [shelves, day]) screen.changeElsewhere(group, { archived: true });
  // With both categories archived, Saw is the last task on the board. The filter hides it, but the
  // board is not empty, so the hint must stay away.
  canvas.setFilter({ keywords: ['nothing'] });
  await expect.poll(() => canvas.circles).toEqual([]);
  expect(document.querySelector('.canvas-hint')).toBeNull();
  screen.changeElsewhere(saw, { deleted: true });
  // The filter is still set: what brings the hint is that the last task is gone. The archived
  // categories do not count.
  await expect.poll(() => document.querySelector('.canvas-hint')?.textContent).toContain('Drag new tasks');
});

test('the tabs of a category take the colours of a new theme at once', async () => {
  const { screen, shelves, mouse, ringOf } = await openCanvas();
  await mouse.hover(ringOf(shelves));
  const look = (): string | null => find('.hover-controls').getAttribute('style');
  const before = look();
  screen.changeElsewhere(screen.user, { theme: 'NEON' });
  // The pointer does not move in between, so the tabs have to change while they are shown.
  await expect.poll(look).not.toBe(before);
});
