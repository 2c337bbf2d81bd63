import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Point } from '../../../../shared/protocol/fields/entries';
import { Events } from '../../../base/halvoran/events';
import { find } from '../../../base/test_page';
import { nextFrame, TestMouse } from '../../../kit/drag/test_mouse';
import type { PaperItem } from '../../../model/paper_item';
import { editorEl, garden, oneStepTo, openGarden, outlineOf } from '../edit/test_editing';
import { convertFloatingIdeaToChildBranch } from './floating_ideas';
import { panStep } from './gesture';
import { lingerMs } from './pointer';
import { resizedPicture, turnAround, withPoint } from './shape_rules';

const mouse = new TestMouse();
type Garden = Awaited<ReturnType<typeof openGarden>>;

test.each([
  ['onto another branch', 'books', 'permit', 0, 0, 'Garden(Shelves(Boards Paint) Permit(Books))'],
  ['across the centre', 'shelves', 'books', 0, -80, 'Garden(Permit <Shelves(Boards Paint) <Books)'],
  ['across the centre from further out', 'paint', 'books', 0, 80, 'Garden(Shelves(Boards) Permit <Books <Paint)'],
  ['below its sibling', 'shelves', 'permit', 0, 70, 'Garden(Permit Shelves(Boards Paint) <Books)'],
  ['onto the central idea', 'boards', 'idea', 20, 0, 'Garden(Shelves(Paint) Permit Boards <Books)'],
] as const)('dragging %s is one step', async (_, name, target, dx, dy, outline) => {
  const open = await openGarden();
  await mouse.drag(open.at(open[name]), open.at(open[target], dx, dy));
  expect(open.map.getSelectedModel()).toBe(open[name]);
  expect(await open.thereAndBack()).toEqual(oneStepTo(outline));
});

test('a branch that is dropped on its own child, or given up with Escape, writes nothing', async () => {
  const { map, at, nodeOf, shelves, paint, books, written } = await openGarden();
  await mouse.drag(at(shelves), at(paint));
  await vi.waitUntil(() => !nodeOf(shelves).shiftX);
  await mouse.press(at(shelves));
  await mouse.move(at(books));
  await userEvent.keyboard('{Escape}');
  await mouse.release();
  await vi.waitUntil(() => !nodeOf(shelves).shiftX);
  expect([outlineOf(map), written(), map.scene.getState(books)]).toEqual([garden, [], {}]);
});

test('a target that is deleted before the drop takes nothing along', async () => {
  const { screen, map, at, paint, permit } = await openGarden();
  await mouse.press(at(paint));
  await mouse.move(at(permit));
  screen.changeElsewhere(permit, { deleted: true });
  await mouse.release();
  expect(outlineOf(map)).toBe('Garden(Shelves(Boards Paint) <Books)');
});

test('a drag ends when its branch is deleted elsewhere', async () => {
  const { screen, map, at, shelves, paint, books, written } = await openGarden();
  await mouse.press(at(paint));
  await mouse.move(at(books));
  screen.changeElsewhere(shelves, { deleted: true });
  await expect.element(page.getByText('Remote delete received')).toBeInTheDocument();
  await mouse.release();
  expect([map.layout.isBusy(), written()]).toEqual([false, []]);
});

test('an organic branch takes its children to the other side, and back at an undo', async () => {
  const { at, select, nodeOf, shelves, paint, books, travel } = await openGarden({ themeId: 'organic' });
  select(shelves);
  await mouse.drag(find('#moveTarget'), at(books, 0, -200));
  expect([nodeOf(shelves).right, nodeOf(paint).right, Math.round(nodeOf(shelves).y)]).toEqual([false, false, -200]);
  expect(await travel('undo')).toBe(garden);
  expect(nodeOf(paint).right).toBe(true);
});

test.each([
  ['its parent', ({ shelves }) => [shelves, { relative: { x: 320, y: -200 } }]],
  ['it to another parent', ({ paint, books }) => [paint, { parentId: books.id, relative: { x: -180, y: 0 } }]],
] satisfies [string, (garden: Garden) => [PaperItem, Partial<PaperItem['attributes']>]][])(
  'an organic branch stays where it is dropped, though somebody else has moved %s meanwhile',
  async (_, changeOf) => {
    const open = await openGarden({ themeId: 'organic' });
    const { screen, map, at, nodeOf, paint } = open;
    const end = at(paint, 60, 250);
    const { x, y } = map.scroller.toMap({ clientX: end.x, clientY: end.y });
    await mouse.press(at(paint));
    await mouse.move(end);
    screen.changeElsewhere(...changeOf(open));
    await mouse.release();
    expect([nodeOf(paint).cx, nodeOf(paint).y].map(Math.round)).toEqual([x, y].map(Math.round));
  },
);

test('a branch whose end lies close to another one is only shifted a little', async () => {
  const { add, at, nodeOf, shelves } = await openGarden({ themeId: 'organic', layoutType: 'NONE' });
  const pegs = add(shelves, 'Pegs', { relative: { x: 180, y: -20 } });
  const { x, y } = nodeOf(pegs);
  await mouse.drag(at(pegs), at(pegs, -8, 2));
  expect(pegs.getParentId()).toBe(shelves.id);
  expect([nodeOf(pegs).x - x, nodeOf(pegs).y - y].map(Math.round)).toEqual([-8, 2]);
});

test('the map pans while the pointer is held at its edge, and the branch stays in the hand', async () => {
  const { map, at, nodeOf, permit } = await openGarden();
  const { top } = map.getScrollerValues();
  const edge = { x: at(permit).x, y: innerHeight - 5 };
  await mouse.press(at(permit));
  await mouse.move(edge);
  await vi.waitUntil(() => map.getScrollerValues().top > top + 100);
  expect(at(permit, 0, nodeOf(permit).shiftY).y).toBeCloseTo(edge.y, -1);
  await mouse.release();
});

test('the ring that keys bring is gone after a press, and the keys stay with the map', async () => {
  const { map, at, permit } = await openGarden();
  map.focus();
  await userEvent.keyboard('{Escape}');
  const hasRing = (): boolean => map.focusEl.matches(':focus-visible');
  expect(hasRing()).toBe(true);
  await mouse.click(at(permit));
  expect([document.activeElement === map.focusEl, hasRing()]).toEqual([true, false]);
});

test('a floating idea gives its content to a branch, or becomes one', async () => {
  const { screen, map, at, nodeOf, idea, permit, thereAndBack } = await openGarden();
  const linkedEntities = [{ entityId: 'task', entityType: 'TASK' as const }];
  const richText = { blocks: [{ text: 'Rain' }] };
  const place = { paperId: map.model.id, relative: { x: 0, y: 200 } };
  const floating = screen.put('PAPER_ITEM', { type: 'floatingidea', text: 'Rain', richText, linkedEntities, ...place });
  map.runLayout({ animate: false });
  await mouse.drag(at(floating), at(permit));
  expect([permit.get('linkedEntities'), map.paperItems.get(floating.id)]).toEqual([linkedEntities, undefined]);
  expect(await thereAndBack()).toEqual(oneStepTo('Garden(Shelves(Boards Paint) Rain <Books)'));
  const other = screen.put('PAPER_ITEM', { type: 'floatingidea', text: 'Sun', linkedEntities, ...place });
  convertFloatingIdeaToChildBranch(map, other, nodeOf(idea));
  expect(outlineOf(map)).toContain('<Books <Sun');
  expect(map.getSelectedModel()?.get('linkedEntities')).toEqual(linkedEntities);
});

describe('to the branch of an admin, in Brainstorm Solo mode, a member', () => {
  const openForMember = async () => {
    const open = await openGarden({ captureMode: true }, 'DEFAULT');
    const { screen, map, permit, idea, select } = open;
    const eve = { _id: 'eve', userId: 'eve', permissionGroup: 'ADMIN', addedBy: 'eve', addedAt: '' } as const;
    screen.changeElsewhere(map.model, { members: [...map.model.get('members'), eve] });
    for (const item of [permit, idea]) screen.changeElsewhere(item, { createdBy: 'eve' });
    select();
    map.runLayout({ animate: false });
    return open;
  };

  test('adds a child, and goes on from that', async () => {
    const { map, at, permit } = await openForMember();
    await mouse.hover(at(permit));
    expect(find('#resizeTarget').hidden).toBe(true);
    await userEvent.click(find('#addChildRight'));
    await userEvent.keyboard('Fee{Enter}{Enter}');
    await userEvent.keyboard('Form{Enter}{Tab}');
    await userEvent.keyboard('Page 1{Enter}');
    expect(outlineOf(map)).toContain('Permit(Fee Form(Page 1))');
  });

  test.each([
    ['gives none of its own words', false, 'Permit <Books'],
    ['adds an idea of its own with Ctrl', true, 'Permit(Rain) <Books'],
  ])('%s', async (_, hasCtrl, outline) => {
    const { screen, map, at, permit } = await openForMember();
    const floating = screen.put('PAPER_ITEM', {
      type: 'floatingidea',
      text: 'Rain',
      paperId: map.model.id,
      createdBy: screen.user.id,
      relative: { x: 0, y: 200 },
    });
    map.runLayout({ animate: false });
    const hand = Object.assign(new TestMouse(), { hasCtrl });
    await hand.press(at(floating));
    await hand.move(at(permit));
    expect(map.scene.getState(permit).hint).toBe(hasCtrl ? 'Add child branch' : undefined);
    await hand.release();
    expect(outlineOf(map)).toContain(outline);
  });
});

test('a double click on the plus adds one branch on its side', async () => {
  const { select, idea, thereAndBack } = await openGarden();
  select(idea);
  await userEvent.dblClick(find('#addChildLeft'));
  await userEvent.keyboard('New{Enter}');
  expect(await thereAndBack()).toEqual(oneStepTo('Garden(Shelves(Boards Paint) Permit <Books <New)'));
});

test('the plus of the selected branch waits for a hand that touches lines and other branches on its way', async () => {
  const { map, at, select, shelves, boards, permit } = await openGarden({ themeId: 'speed' });
  select(shelves);
  const owner = (): string | undefined => find('#addChildRight').dataset['itemId'];
  // However busy the machine is, the hand is quick.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  for (const place of [at(permit), at(boards)]) {
    await mouse.hover(place);
    expect([map.hoverModel === shelves, owner()]).toEqual([false, shelves.id]);
  }
  // Neither does it go to what was only crossed.
  const free = at(boards, 0, -70);
  expect(document.elementFromPoint(free.x, free.y)?.closest('[data-item-id]')).toBeNull();
  await mouse.hover(free);
  vi.advanceTimersByTime(lingerMs - 50);
  expect([map.hoverModel, owner()]).toEqual([boards, shelves.id]);
  const line = find<SVGPathElement>(`#edge-${boards.id}`);
  const beside = map.scroller.toClient(line.getPointAtLength(line.getTotalLength() / 4));
  expect(document.elementFromPoint(beside.x, beside.y)).toBe(line);
  await mouse.hover(beside);
  vi.advanceTimersByTime(2 * lingerMs);
  expect(owner()).toBe(shelves.id);
  vi.useRealTimers();
  await mouse.click(find('#addChildRight'));
  await userEvent.keyboard('Nails{Enter}');
  expect(outlineOf(map)).toContain('Shelves(Boards Paint Nails)');
  await mouse.hover(at(permit));
  await expect.poll(owner).toBe(permit.id);
});

test('in a tree style a drawn branch goes between its siblings, before one of them, or nowhere', async () => {
  const { map, at, select, nodeOf, shelves, paint, travel } = await openGarden();
  select(shelves);
  await mouse.drag(find('#addChildRight'), at(shelves, 110, 120));
  expect([outlineOf(map), editorEl()]).toEqual([garden, null]);
  await mouse.drag(
    find('#addChildRight'),
    map.scroller.toClient(nodeOf(paint).branchShape?.getCenter() ?? { x: 0, y: 0 }),
  );
  await userEvent.keyboard('Tins{Enter}');
  expect(outlineOf(map)).toContain('Shelves(Boards Tins(Paint))');
  await travel('undo');
  select(shelves);
  await vi.waitUntil(() => !nodeOf(shelves).shiftY);
  await mouse.drag(find('#addChildRight'), at(shelves, 250));
  await userEvent.keyboard('Nails{Enter}');
  expect(outlineOf(map)).toContain('Shelves(Boards Nails Paint)');
});

test('drawing freehand is switched on and off without a step to undo', async () => {
  const { map, undoManager } = await openGarden({ themeId: 'organic' });
  Events.trigger('paper:freehandToggle');
  expect([map.model.get('freehand'), undoManager.hasUndo()]).toEqual([true, false]);
});

test('a freehand branch runs the way of the hand, and is bent in one step', async () => {
  const { map, at, select, nodeOf, permit, written, travel } = await openGarden({ themeId: 'organic' });
  Events.trigger('paper:freehandToggle');
  select(permit);
  await mouse.press(find('#addChildRight'));
  await mouse.move(at(permit, 60, 160));
  await mouse.move(at(permit, 280, 160));
  await mouse.release();
  await userEvent.keyboard('Fee{Enter}');
  const drawn = map.getSelectedModel() ?? permit;
  const bends = drawn.get('controlPoints');
  const corner = { x: nodeOf(permit).x + 60, y: nodeOf(permit).y + 160 };
  expect(nodeOf(drawn).branchShape?.pointIntersectsPath(corner.x, corner.y, 25)).toBe(true);
  await nextFrame();
  await mouse.drag(find(`#control-1-${drawn.id}`), at(permit, -40, 200));
  expect(drawn.get('controlPoints')).not.toEqual(bends);
  expect(written().map(({ type }) => type)).toEqual(['CREATE_ENTITY', 'UPDATE_ENTITY']);
  await travel('undo');
  expect(drawn.get('controlPoints')).toEqual(bends);
});

test('a relationship is selected by a click on its middle, where it is also bent', async () => {
  const { screen, map, boards, permit, written } = await openGarden({ themeId: 'organic' });
  const ends = { sourceId: boards.id, targetId: permit.id };
  const line = screen.put('PAPER_ITEM', { type: 'relationship', paperId: map.model.id, ...ends });
  const path = await vi.waitUntil(() => document.querySelector<SVGPathElement>(`#relationship-${line.id} .line`));
  const middle = (): Point => {
    const place = path.getPointAtLength(path.getTotalLength() / 2);
    return map.scroller.toClient(place);
  };
  await mouse.hover(middle());
  await vi.waitUntil(() => document.querySelector(`#relationship-${line.id} .control-point`));
  await mouse.click(middle());
  expect([map.getSelectedModel(), written()]).toEqual([line, []]);
  await mouse.drag(middle(), { x: middle().x + 40, y: middle().y });
  expect(line.get('controlPoints')).toHaveLength(1);
});

test('with Shift, a click on the words of an organic branch selects it too, and one on its line bends it', async () => {
  const { map, select, permit, shelves } = await openGarden({ themeId: 'organic' });
  const shiftMouse = new TestMouse();
  shiftMouse.hasShift = true;
  select(permit);
  const { x, y, width, height } = find<SVGTextElement>(`#edge-svg-${shelves.id} text`).getExtentOfChar(2);
  await shiftMouse.click(map.scroller.toClient({ x: x + width / 2, y: y + height / 2 }));
  expect([map.getSelectionModels(), shelves.get('controlPoints')]).toEqual([[permit, shelves], null]);
  const path = find<SVGPathElement>(`#edge-${shelves.id}`);
  await shiftMouse.click(map.scroller.toClient(path.getPointAtLength(path.getTotalLength() / 4)));
  expect([map.getSelectionModels(), shelves.get('controlPoints')]).toEqual([[permit, shelves], expect.any(Array)]);
});

test('a box on the left grows outwards, in one step', async () => {
  const { at, select, nodeOf, books, written, travel } = await openGarden();
  const { left, width, height } = nodeOf(books);
  select(books);
  await mouse.drag(find('#resizeTarget'), at(books, -width / 2 - 34, height / 2 + 10));
  expect(nodeOf(books)).toMatchObject({ left: left - 30, width: width + 30, height: height + 20 });
  expect(written()).toHaveLength(1);
  await travel('undo');
  expect(nodeOf(books)).toMatchObject({ left, width, height });
});

test('a box on an organic map makes room while it is sized, and what stands beside it is stored where it was before', async () => {
  const { map, add, at, select, nodeOf, idea, travel } = await openGarden({ themeId: 'organic' });
  const [box, below] = [0, 10].map((y) => {
    return add(idea, `Soil ${y}`, { relative: { x: -300, y: 300 + y }, ...(!y && { boxShape: 'rounded' }) });
  });
  if (!box || !below) throw new Error('Two branches');
  const [before, { width, height }] = [map.placeOf(below), nodeOf(box)];
  expect(before.y).toBeGreaterThan(310);
  select(box);
  await mouse.drag(find('#resizeTarget'), at(box, -width / 2 - 4, height / 2 + 60));
  expect([map.placeOf(below).y > before.y + 20, below.get('relative')]).toEqual([true, before]);
  await travel('undo');
  expect([map.placeOf(below), below.get('relative')]).toEqual([before, { x: -300, y: 310 }]);
});

test('the picture on a branch is moved and sized by what shows it', async () => {
  const { screen, map, nodeOf, permit, written } = await openGarden({ themeId: 'organic' });
  screen.changeElsewhere(permit, { coverImage: { largeUrl: '', smallUrl: null, width: 100, height: 50 } });
  map.runLayout({ animate: false });
  const { x = 0, y = 0 } = nodeOf(permit).branchShape?.imageBounds ?? {};
  const handle = map.layers.overlay.appendChild(document.createElement('div'));
  handle.style.cssText =
    'position: absolute; left: 0; top: 200px; width: 20px; height: 20px; margin: 0; translate: none; pointer-events: auto';
  Object.assign(handle.dataset, { itemId: permit.id, index: '3' });
  for (const name of ['branch-image', 'image-control']) {
    handle.className = name;
    await mouse.drag(handle, map.scroller.toClient({ x: 60, y: 210 }));
  }
  const near = (value: number): unknown => expect.closeTo(value, 0);
  expect(nodeOf(permit).branchShape?.imageBounds).toMatchObject({
    x: near(x + 50),
    y: near(y),
    width: near(150),
    height: near(75),
  });
  expect(written()).toHaveLength(2);
});

test.each([
  [0, 0],
  [-15, -9],
  [-60, -18],
  [60, 18],
])('%i pixels in the band at the edge the map pans by %i', (reach, step) => expect(panStep(reach)).toBe(step));

test.each([
  [3, 50, 0, true, { x: 0, y: 0, width: 150, height: 50 }],
  [1, -50, 0, false, { x: -50, y: -25, width: 150, height: 75 }],
  [3, -90, 0, true, undefined],
  [3, 2000, 0, false, undefined],
])('corner %i of a picture, moved by %i and %i (freely: %s)', (corner, dx, dy, isFree, rect) => {
  expect(resizedPicture({ x: 0, y: 0, width: 100, height: 50 }, corner, dx, dy, isFree)).toEqual(rect);
});

test('a picture that is lower than the least size can still grow', () => {
  const grown = resizedPicture({ x: 0, y: 0, width: 160, height: 20 }, 3, 80, 0, false);
  expect(grown).toMatchObject({ width: 240, height: 30 });
});

test('the handle below a picture turns it against the clock on its way right', () => {
  const turn = (x: number, y: number): number => turnAround({ x: 0, y: 0 }, { x: 0, y: 50 }, { x, y });
  expect([turn(0, 90), turn(50, 0), Math.abs(turn(0, -50))]).toEqual([0, -90, 180]);
});

test('a new bend goes into the nearest part of the line', () => {
  const line = [0, 100, 200].map((x) => ({ x, y: 0 }));
  expect(withPoint(line, { x: 40, y: 9 }).map(({ x }) => x)).toEqual([0, 40, 100, 200]);
});
