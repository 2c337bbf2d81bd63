/*
 * Runs two gesture tests over five kinds of drawing: a whiteboard, three kinds of map and the
 * canvas of a task board. Each entry of the table starts a screen of its own and hands back
 * functions that read the view and two points on it, so one test body serves them all. The first
 * test uses fingers and tells pushing, carrying and zooming apart; the second drags with the mouse
 * to a panel and to the upper edge. Both judge by two things: whether the scroll values changed,
 * and whether more was sent than before.
 */
import { expect, test, vi } from 'vitest';
import { isEqual } from '../../../shared/json';
import type { Point } from '../../../shared/protocol/fields/entries';
import type { ScrollValues } from '../../canvas/scroller/engine';
import { nextFrame, TestFingers, TestMouse } from '../../kit/drag/test_mouse';
import { startScreen, type TestScreen } from '../../test_screen';
import { middleOf, pointAt } from '../../tvl/radial/arcs';
import { openGarden } from '../paper/edit/test_editing';
import { RadialView } from '../paper/radial';
import { toursSeen } from '../project/test_board';
import { Visual } from '../project/visual';
import { anElement, showBoard } from '../project_board/test_board';

/**
 * Functions instead of values, because scrolling, zooming and dropping shift the points: one read
 * before a gesture may be wrong after it.
 */
interface Drawing {
  screen: TestScreen;
  view: () => ScrollValues;
  /** Where something stands that can be moved, and where it could go. */
  thing: () => Point;
  place: () => Point;
}

const drawings: Record<string, () => Promise<Drawing>> = {
  'a whiteboard': async () => {
    const screen = await startScreen();
    const { canvas } = showBoard(screen, screen.aBoard('PROJECT_BOARD', {}, { role: 'ADMIN' }));
    const note = anElement(screen, canvas.board, 'Larch', { x: 500, y: 300 });
    const { scroller, scene } = canvas;
    // The offsets are added before the conversion, so they are in units of the scene and grow with
    // the zoom. The thing lies 30 right of the note's corner, the place 330, which is 300 further
    // on at the same height.
    const at = (dx: number): Point => scroller.toClient({ x: scene.rectOf(note).x + dx, y: scene.rectOf(note).y + 20 });
    return { screen, view: () => scroller.getScrollerValues(), thing: () => at(30), place: () => at(330) };
  },
  'an organic map': () => openMap('organic'),
  'a tree map': () => openMap('box'),
  'a radial map': async () => {
    const screen = await startScreen();
    const { paper, idea } = screen.aMap({ themeId: 'radial' });
    const [food, music] = [screen.aBranch(idea, 'Food'), screen.aBranch(idea, 'Music')];
    const map = screen.show(new RadialView({ model: paper, entityManager: screen.entityManager }));
    const soup = screen.aBranch(food, 'Soup');
    await vi.waitUntil(() => map.modelLoaded);
    map.selectionHandler.selectModel(soup, { animated: false });
    // Points are taken from the arcs, so they hold only once the rings have stopped after the
    // selection.
    await vi.waitUntil(() => !map.scene.isMoving);
    const at = ({ id }: { id: string }): Point => {
      map.flushLayout();
      const node = map.layout.getNodeById(id);
      if (!node) throw new Error('It is not in the rings');
      const arc = map.layout.turned(node);
      // Halfway along the arc and halfway through its thickness: with y 100 and dy 40 the radius
      // is 120.
      return map.scroller.toClient(pointAt(middleOf(arc), arc.y + arc.dy / 2));
    };
    return { screen, view: () => map.getScrollerValues(), thing: () => at(soup), place: () => at(music) };
  },
  'the canvas of a task board': async () => {
    const screen = await startScreen({ user: toursSeen });
    const board = screen.aBoard('PROJECT', {}, { role: 'ADMIN' });
    const task = screen.aTask({ name: 'Saw', projectId: board.id, groupId: null, position: { x: 6000, y: 6000 } });
    const { canvas } = screen.show(new Visual({ entityManager: screen.entityManager, model: board }));
    const view = (): ScrollValues => canvas.scroller.getScrollerValues();
    const at = (dx: number): Point => {
      const { x = 0, y = 0 } = canvas.nodes.get(task.id) ?? {};
      const { left, top, zoom } = view();
      const corner = canvas.scroller.getPosition();
      // From canvas to window by hand: with the corner at 10, x 6000, zoom 0.5 and left 2800 this
      // gives 10 + 3000 - 2800 = 210. Here dx is added after the zoom, so it counts pixels of the
      // window, unlike on the whiteboard.
      return { x: corner.x + x * zoom - left + dx, y: corner.y + y * zoom - top };
    };
    return { screen, view, thing: () => at(0), place: () => at(150) };
  },
};

async function openMap(themeId: 'organic' | 'box'): Promise<Drawing> {
  const { screen, map, at, paint, books } = await openGarden({ themeId });
  return { screen, view: () => map.getScrollerValues(), thing: () => at(paint), place: () => at(books) };
}

/** Not what the program remembers of the person. */
const writesOf = ({ sent }: TestScreen): number =>
  sent.filter(({ data }) => !('type' in data && data.type === 'USER')).length;

test.each(Object.entries(drawings))(
  'On %s a finger pushes, two zoom whatever the first has begun, and one that has rested takes things along',
  async (_, open) => {
    const { screen, view, thing, place } = await open();
    const fingers = new TestFingers();
    const written = (): number => writesOf(screen);
    // Reads the view again and again until two readings with a rest between them agree. They are
    // compared as text because they need not be the same object.
    const isStill = async (): Promise<void> => {
      for (let before = view(); ; before = view()) {
        await fingers.rest(60);
        if (JSON.stringify(before) === JSON.stringify(view())) return;
      }
    };
    await isStill();
    const [first, sent] = [view(), written()];

    const from = thing();
    await fingers.push(from, { x: from.x + 60, y: from.y + 40 });
    await fingers.rest();
    await fingers.release();
    const pushed = view();
    // The view moves against the finger: 60 to the right takes 60 from left, 40 down takes 40 from
    // top. Precision 0 allows a difference of less than half a pixel.
    expect([pushed.left - first.left, pushed.top - first.top]).toEqual([
      expect.closeTo(-60, 0),
      expect.closeTo(-40, 0),
    ]);

    await fingers.press(thing());
    // This rest before the move is the only thing that sets carrying apart from the push above.
    // The view must then stay put while the thing travels.
    await fingers.rest();
    await fingers.move(place());
    expect(view()).toEqual(pushed);
    await fingers.release();
    expect(written()).toBeGreaterThan(sent);

    await isStill();
    // The drop has moved the thing and added writes, so all three are read anew.
    const [before, start, kept] = [view(), thing(), written()];
    await fingers.press(start);
    await fingers.rest();
    await fingers.move({ x: start.x + 30, y: start.y });
    expect(view()).toEqual(before);
    // The first finger is at 30 and already carrying, the second lands at 130: 100 apart, then 140
    // after the move from 10 to 150. With the 20 of height that is about 1.39, within the
    // tolerance around 1.4.
    await fingers.press({ x: start.x + 130, y: start.y + 20 });
    await fingers.move({ x: start.x + 10, y: start.y }, { x: start.x + 150, y: start.y + 20 });
    await fingers.release();
    expect(view().zoom / before.zoom).toBeCloseTo(1.4, 1);
    // What the first finger had begun to carry must leave no write behind once the second has
    // come.
    expect(written()).toBe(kept);
  },
);

test.each(Object.entries(drawings))(
  'On %s a drag to the tools above moves the sheet on and counts, and one to a panel does neither',
  async (name, open) => {
    const { screen, view, thing, place } = await open();
    const panel = Object.assign(document.createElement('aside'), {
      style: 'position: fixed; inset: 0 auto 0 0; width: 200px; z-index: 9',
    });
    screen.el.append(panel);
    screen.el.style.top = '60px';
    const frames = async (count: number): Promise<void> => {
      for (let frame = 0; frame < count; frame++) await nextFrame();
    };
    await frames(20);
    const [before, sent] = [view(), writesOf(screen)];
    const mouse = new TestMouse();
    await mouse.press(thing());
    // The panel covers the left 200 pixels, so x 100 is over it, both here and at the height of
    // the upper edge.
    await mouse.move({ x: 100, y: thing().y });
    await mouse.move({ x: 100, y: 30 });
    // Time for the sheet to move on, if it wrongly did; without it the check could pass too early.
    await frames(20);
    await mouse.release();
    expect([view(), writesOf(screen)]).toEqual([before, sent]);

    // It flies back first.
    await frames(40);
    await mouse.press(thing());
    await mouse.move({ x: innerWidth / 2 + 150, y: 30 });
    await vi.waitUntil(() => view().top < before.top - 50);
    // Rings take only what lies on them. They go on until the pointer has left the edge.
    if (name === 'a radial map') {
      // The sheet still moves under the pointer, so the target is chased until it is in the same
      // place before and after a move.
      await vi.waitUntil(async () => {
        const at = place();
        await mouse.move(at);
        return isEqual(at, place());
      });
    }
    await mouse.release();
    expect(writesOf(screen)).toBeGreaterThan(sent);
  },
);
