/*
 * Checks in a real browser that what a person works on stays put in the window while somebody else
 * changes the map. Most tests open the same garden, select, write in or drag a twig, make the
 * other person's change with changeElsewhere, then lay out with flushLayout and compare places
 * before and after. The first tests cover what is selected or written, the later ones what is in
 * the hand, where the change comes between press and release.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Point } from '../../../../shared/protocol/fields/entries';
import { find } from '../../../base/test_page';
import { nextFrame, TestMouse } from '../../../kit/drag/test_mouse';
import type { PaperItem } from '../../../model/paper_item';
import { editorEl, openGarden } from '../edit/test_editing';

/**
 * Shared by all tests that drag, so a press needs its release before the next test begins.
 */
const mouse = new TestMouse();

/** "Shelves" with four twigs, above a branch with many, and the window somewhat further away. */
async function openFullGarden(themeId: string) {
  const open = await openGarden({ themeId });
  const { screen, map, add, shelves, boards, paint, permit, books, at } = open;
  for (const [index, item] of [shelves, permit, books].entries()) {
    screen.changeElsewhere(item, { creationIndex: index + 1 });
  }
  const twigs = [boards, paint, add(shelves, 'Pegs', { relative: { x: 180, y: 120 } })];
  const last = add(shelves, 'Nails', { relative: { x: 180, y: 200 } });
  // Eight twigs, at relative y from -80 to 270: folding or deleting this branch frees enough
  // height to shift "Shelves".
  for (let y = 0; y < 400; y += 50) add(permit, `Fee ${y}`, { relative: { x: 180, y: y - 80 } });
  const { width, height } = map.scroller.size;
  const { x, y } = open.nodeOf(last);
  // Scroll values count zoomed pixels, hence the factor 0.8. This brings the last twig to the
  // middle: x = 1000 in a window 800 wide gives left = 400.
  map.setScrollerValues({ left: x * 0.8 - width / 2, top: y * 0.8 - height / 2, zoom: 0.8 });
  const rounded = ({ x: left, y: top }: Point): number[] => [Math.round(left), Math.round(top)];
  return { ...open, twigs, last, placeOf: (item: PaperItem) => rounded(at(item)) };
}
type FullGarden = Awaited<ReturnType<typeof openFullGarden>>;

/**
 * The keys complete the test title, and the prefix "folds the" also decides below which item is
 * watched.
 */
const others: Record<string, (garden: FullGarden) => void> = {
  folds: ({ screen, permit }) => screen.changeElsewhere(permit, { collapsed: true }),
  'folds the branch that it hangs on': ({ screen, shelves }) => screen.changeElsewhere(shelves, { collapsed: true }),
  deletes: ({ screen, permit }) => screen.changeElsewhere(permit, { deleted: true }),
  moves: ({ screen, idea, shelves }) => {
    screen.changeElsewhere(shelves, { parentId: idea.id, listPosition: 1e6, relative: { x: 260, y: 500 } });
  },
  adds: ({ screen, shelves }) => {
    for (let y = -300; y < 0; y += 50) screen.aBranch(shelves, 'Tin', { listPosition: y, relative: { x: 180, y } });
  },
  'chooses another style': ({ screen, map }) => {
    // Switches away from the current style, so that both starting styles get a real change.
    screen.changeElsewhere(map.model, { themeId: map.model.isOrganicTheme() ? 'speed' : 'organic' });
  },
  restyles: ({ screen, map }) => screen.changeElsewhere(map.model, { boardFontSize: 30 }),
};

test.each(
  Object.keys(others).flatMap((what) => ['speed', 'organic'].map((themeId): [string, string] => [what, themeId])),
)(
  'what is selected or written stays where it is in the window when somebody else %s on a map in the style "%s"',
  async (what, themeId) => {
    // Each pass needs a fresh garden, as the change can't be taken back. The first pass only
    // selects, the second also opens the editor.
    for (const isWritten of [false, true]) {
      const open = await openFullGarden(themeId);
      const { map, last, shelves, select, at, nodeOf } = open;
      select(last);
      if (isWritten) map.commands.edit?.(last);
      // With its parent folded the twig has no place left, and heldOn falls back to the nearest
      // ancestor that is still laid out. While writing, the editor is measured instead.
      const watched = what.startsWith('folds the') ? shelves : last;
      // A missing editor gives NaN, which fails the comparison below instead of passing unnoticed.
      const seenAt = (): number =>
        isWritten ? (editorEl()?.getBoundingClientRect().top ?? Number.NaN) : at(watched, 0, nodeOf(watched).shiftY).y;
      const before = seenAt();
      others[what]?.(open);
      map.flushLayout();
      await nextFrame();
      // Larger letters grow around their middle, and on a line a name stands above its end.
      expect(Math.abs(seenAt() - before)).toBeLessThan(20);
      map.remove();
    }
  },
);

test('what is written stays where it is in the window when somebody else folds it away and unfolds it again', async () => {
  const { screen, map, last, shelves, permit } = await openFullGarden('speed');
  map.commands.edit?.(last);
  const top = (): number => editorEl()?.getBoundingClientRect().top ?? Number.NaN;
  const before = top();
  // Folds both, then unfolds both in the same order. The second fold causes a layout while the
  // written twig is already hidden, so its old place must outlast more than one layout.
  for (const [item, collapsed] of [shelves, permit, shelves, permit].map((each, index) => [each, index < 2] as const)) {
    screen.changeElsewhere(item, { collapsed });
    map.flushLayout();
    await nextFrame();
    expect(Math.abs(top() - before)).toBeLessThanOrEqual(1);
  }
});

test('nothing moves when somebody else deletes the selected branch, and the one before it is selected again', async () => {
  const { screen, map, last, twigs, select, placeOf, nodeOf } = await openFullGarden('speed');
  const [first = last] = twigs;
  // Leaves the first twig 110 pixels below the top of the window and keeps left and zoom.
  map.setScrollerValues({ ...map.getScrollerValues(), top: nodeOf(first).y * 0.8 - 110 });
  // The order matters: the first twig must be the earlier selection, to be returned to when the
  // last is deleted.
  for (const item of [first, last]) select(item);
  const before = placeOf(first);
  screen.changeElsewhere(last, { deleted: true });
  map.flushLayout();
  expect(map.getSelectedModel()).toBe(first);
  // Longer than the map waits before it moves.
  await new Promise((done) => setTimeout(done, 500));
  expect(placeOf(first)).toEqual(before);
});

test.each(['speed', 'organic'])(
  'a branch that is dragged a little on a map in the style "%s" keeps its place among its siblings, though its parent has made room',
  async (themeId) => {
    const open = await openFullGarden(themeId);
    const { screen, map, at, twigs, last, shelves, permit } = open;
    const [from, parentBefore, way] = [at(last), open.nodeOf(shelves).y, open.nodeOf(last).dy];
    await mouse.press(from);
    // At zoom 0.8, 15 pixels are 18.75 on the map, little beside the 80 between the relative
    // places of "Pegs" and "Nails".
    await mouse.move({ x: from.x + 8, y: from.y + 15 });
    screen.changeElsewhere(permit, { collapsed: true });
    await mouse.release();
    map.flushLayout();
    const { children } = open.nodeOf(shelves);
    // Proves that the parent really moved, without which the checks below would show nothing.
    expect(open.nodeOf(shelves).y).not.toBeCloseTo(parentBefore, 0);
    expect(children.toSorted((a, b) => a.y - b.y).map(({ model }) => model)).toEqual([...twigs, last]);
    for (const moved of [at(last).y - from.y, open.nodeOf(last).dy - way]) expect(Math.abs(moved)).toBeLessThan(25);
  },
);

test('a branch that is being drawn ends in the hand, though its parent has made room', async () => {
  const { screen, map, at, select, nodeOf, shelves, permit } = await openFullGarden('organic');
  // At zoom 1 the way of the mouse can be compared directly with distances on the map.
  map.setScrollerValues({ left: -500, top: -400, zoom: 1 });
  select(shelves);
  const [from, before] = [at(shelves), nodeOf(shelves).y];
  await mouse.press(find('#addChildRight'));
  await mouse.move({ x: from.x + 300, y: from.y - 80 });
  screen.changeElsewhere(permit, { collapsed: true });
  await mouse.release();
  await userEvent.keyboard('Tins{Enter}');
  const drawn = nodeOf(map.getSelectedModel() ?? shelves);
  expect(nodeOf(shelves).y).not.toBeCloseTo(before, 0);
  // Measured from where the parent stands now, not from where the drawing began.
  const [x, y] = [drawn.x - nodeOf(shelves).cx, drawn.y - nodeOf(shelves).y];
  expect([drawn.model.getText(), Math.round(x), Math.round(y)]).toEqual(['Tins', 300, -80]);
});

test('a box that is being sized stays in the hand while somebody else folds', async () => {
  const open = await openFullGarden('speed');
  const { screen, map, select, last, permit, placeOf, nodeOf } = open;
  // The button for sizing appears only on a selected item whose node is not organic.
  select(last);
  const { width } = nodeOf(last);
  const handle = find('#resizeTarget').getBoundingClientRect();
  const [x, y] = [handle.x + handle.width / 2, handle.y + handle.height / 2];
  await mouse.press({ x, y });
  await mouse.move({ x: x + 40, y });
  const before = placeOf(last);
  screen.changeElsewhere(permit, { collapsed: true });
  await mouse.move({ x: x + 80, y });
  // Only the vertical place is compared, since the width is changing under the hand.
  expect(placeOf(last)[1]).toBe(before[1]);
  await mouse.release();
  map.flushLayout();
  // 80 pixels at zoom 0.8 make the box 100 wider.
  expect([placeOf(last)[1], nodeOf(last).width]).toEqual([before[1], width + 100]);
});

test('on a map that is too large to glide, a drag takes the branch along and not the map', async () => {
  const { screen, map, idea, add, at, select, shelves, paint, nodeOf } = await openGarden({ themeId: 'organic' });
  const far = add(idea, 'Far', { relative: { x: -4000, y: 0 }, collapsed: true });
  for (let count = 0; count < 200; count++) screen.aBranch(far, `${count}`);
  // Settles the big map at once, so that the places read next are final.
  map.runLayout({ animate: false });
  select(paint);
  const [{ x, y }, idleBefore] = [nodeOf(paint), at(shelves)];
  await mouse.drag(at(paint), at(paint, 60, 150));
  expect([nodeOf(paint).x - x, nodeOf(paint).y - y].map(Math.round)).toEqual([60, 150]);
  // Polled, so "Shelves" may be elsewhere for a moment but must end where it stood.
  await vi.waitFor(() => expect(at(shelves)).toEqual(idleBefore));
});
