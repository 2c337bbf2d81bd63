/*
 * Drives a real scroller in the page, by its methods and by DOM events, and checks which point of
 * the drawing then lies under a point of the window. Each test gets a new store and scroller. The
 * expected numbers follow from a window of 1000 by 600 and a drawing of 12000 by 12000. The
 * scroller has to stand in the page before reflow, which does nothing for an element without size.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Events } from '../../base/halvoran/events';
import { Modal } from '../../base/overlay/modal';
import { MemoryStore } from '../../collection/memory_store';
import '../../css/index.css';
import { Box } from '../bounds/box';
import { Circle } from '../element/circle';
import type { Point } from '../math/vector';
import { placeToFit } from './fitting';
import { LayoutMenu } from './layout_menu';
import { HalvoranScroller } from './scroller';

let place: HTMLElement;
let scroller: HalvoranScroller;
let store: MemoryStore;

beforeEach(() => {
  place = document.createElement('div');
  // The offset of 20 and 10 separates client from window coordinates: a clientX of 720 is 700
  // within the window.
  place.style.cssText = 'position: fixed; left: 20px; top: 10px; width: 1000px; height: 600px';
  document.body.append(place);
  store = new MemoryStore({ _id: 'me' });
  scroller = new HalvoranScroller({ entityManager: store, scrollerWidth: 12000, scrollerHeight: 12000 });
  place.append(scroller.render().el);
  scroller.setupEventHandlers();
  scroller.reflow();
});
afterEach(() => {
  // One test removes the scroller itself, so remove has to bear a second call.
  scroller.remove();
  place.remove();
});

const engine = () => scroller.getScroller();
const boxOf = (left: number, top: number, width: number, height: number) =>
  new Box([
    { x: left, y: top },
    { x: left + width, y: top + height },
  ]).calculate();
/** The point of the drawing at a point of the window. */
const at = (x: number, y: number): Point => {
  // Rounded to whole units of the drawing, so that small remainders of scaling don't fail a
  // comparison.
  const { x: px, y: py } = engine().toContent({ x, y });
  return { x: Math.round(px), y: Math.round(py) };
};

// The smaller side gives 600 / 12000 = 0.05 as the lowest zoom, and the wanted 0.01 is held there.
test('the whole width fits into the smaller side, and no more', () => {
  engine().zoomTo(0.01);
  expect(scroller.getScrollerValues().zoom).toBe(0.05);
});

// At 0.5 the drawing is 6000 wide, so left becomes (6000 - 1000) / 2 = 2500, and the middle of the
// window shows (2500 + 500) / 0.5 = 6000.
test.each([0.05, 0.5, 1.4])('at a zoom of %d the middle of the drawing is the middle of the window', (zoom) => {
  engine().zoomTo(zoom);
  scroller.panToCenter(false);
  expect(at(500, 300)).toEqual({ x: 6000, y: 6000 });
});

// The small box would allow a zoom of 600 / 130, about 4.6, and is held at 1.4. The wide one gives
// 940 / 1880 = 0.5 and the high one 600 / 1200 = 0.5. Without width there is nothing to fit, so
// the zoom stays at 1.
test.each([
  ['a single task is shown large', boxOf(3000, 4000, 100, 100), 1.4, { x: 3050, y: 4050 }],
  ['a wide box fits between the edges', boxOf(3000, 4000, 1850, 100), 0.5, { x: 3925, y: 4050 }],
  ['a high box, too', boxOf(3000, 4000, 100, 1170), 0.5, { x: 3050, y: 4585 }],
  ['a box without width shows the middle', boxOf(3000, 4000, 0, 100), 1, { x: 6000, y: 6000 }],
])('%s', (_, box, zoom, middle) => {
  scroller.panToBBox(box, false);
  expect([scroller.getScrollerValues().zoom, at(500, 300)]).toEqual([zoom, middle]);
});

// The window first shows 3000 to 4000 across and 4000 to 4600 down. The second box ends at 4050,
// with its margin at 4080, so the corner moves by 80. The last one needs 1850 + 60 units of width,
// more than 1000, and is centred at a new zoom instead.
test.each([
  ['inside stays where it is', boxOf(3100, 4100, 100, 100), 1, { x: 3000, y: 4000 }],
  ['over the right edge comes in with a margin', boxOf(3950, 4100, 100, 100), 1, { x: 3080, y: 4000 }],
  ['above and to the left, too', boxOf(2900, 3900, 100, 100), 1, { x: 2870, y: 3870 }],
  ['larger than the window is fitted into it', boxOf(3000, 4000, 1850, 100), 0.5, { x: 2925, y: 3450 }],
])('what lies %s', (_, box, zoom, corner) => {
  engine().place({ left: 3000, top: 4000, zoom: 1 });
  // A copy, because comparing the box with itself could not show that the method had changed it.
  const before = { ...box };
  scroller.ensureBBoxFitsInView(box, false);
  expect([scroller.getScrollerValues().zoom, at(0, 0)]).toEqual([zoom, corner]);
  expect(box).toEqual(before);
});

test('wheel and pinch zoom about the pointer, and a sideways swipe only moves', () => {
  scroller.panToCenter(false);
  const before = at(700, 100);
  const turn = (init: WheelEventInit): void => {
    const position = { clientX: 720, clientY: 110, bubbles: true, cancelable: true };
    scroller.el.dispatchEvent(new WheelEvent('wheel', { ...position, ...init }));
  };
  turn({ deltaY: 300 });
  // With ctrlKey a step zooms in either navigation mode; these five zoom in again, but by less
  // than the first step zoomed out.
  for (let i = 0; i < 5; i++) turn({ deltaY: -4, ctrlKey: true });
  const { zoom } = scroller.getScrollerValues();
  expect(zoom).toBeLessThan(1);
  expect(at(700, 100)).toEqual(before);
  // A step without deltaY must leave the zoom exactly as it was, hence toBe and no tolerance.
  turn({ deltaX: 30 });
  expect(scroller.getScrollerValues().zoom).toBe(zoom);
  expect(at(700, 100).x).toBeGreaterThan(before.x);
});

test('two fingers keep their places on the drawing', async () => {
  scroller.panToCenter(false);
  const touch = (type: string, pointerId: number, clientX: number): void => {
    const init = { pointerId, clientX, clientY: 310, pointerType: 'touch', buttons: 1, bubbles: true };
    scroller.el.dispatchEvent(new PointerEvent(`pointer${type}`, init));
  };
  const before = [at(400, 300), at(600, 300)];
  // The fingers start 200 pixels apart and end 100 apart, so a zoom of 1 becomes 0.5. Each must
  // still cover the point it began on, now at 450 and 550 in the window.
  touch('down', 1, 420);
  touch('down', 2, 620);
  touch('move', 1, 470);
  touch('move', 2, 570);
  await new Promise(requestAnimationFrame);
  expect(scroller.getScrollerValues().zoom).toBe(0.5);
  expect([at(450, 300), at(550, 300)]).toEqual(before);
  touch('up', 1, 470);
  touch('up', 2, 570);
});

test('arrow keys move the drawing, two at once diagonally, but not from within a field or under a dialog', () => {
  scroller.panToCenter(false);
  const { x, y } = at(0, 0);
  const field = document.createElement('input');
  place.append(field);
  const press = (key: string, target: EventTarget = document.body): void =>
    void target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  // Neither this press nor the one under the dialog may be remembered as held, or ArrowLeft would
  // take part in the moves below.
  press('ArrowLeft', field);
  const dialog = new Modal(document.createElement('div')).show();
  press('ArrowLeft');
  dialog.destroy();
  expect(at(0, 0)).toEqual({ x, y });
  // No keyup follows, so ArrowUp still counts when ArrowRight comes: the first press moves by 0,
  // -25 and the second by 25, -25.
  press('ArrowUp');
  press('ArrowRight');
  expect(at(0, 0)).toEqual({ x: x + 25, y: y - 50 });
});

// The white paper lies in the same group. If it were measured too, the middle would be 6000, 6000.
test('everything drawn can be brought into view', () => {
  new Circle().radius(100).position(2000, 3000).appendTo(scroller.getContentEl());
  new Circle().radius(100).position(4000, 3000).appendTo(scroller.getContentEl());
  scroller.panToAll(false);
  expect(at(500, 300)).toEqual({ x: 3000, y: 3000 });
});

test.each([
  ['a wide drawing stands above the tools that float over the window', 1600, [56, 532]],
  ['a narrow one fills the height beside them', 400, [381, 568]],
])('fitted into the window, %s', (_, width, corner) => {
  // Compared is the lower left corner of the box in window pixels: x is 100 and y is 200 + 900 =
  // 1100, each scaled and less the scroll offset.
  const { left, top, zoom } = placeToFit({ x: 100, y: 200, width, height: 900 }, scroller.el, 0.1, 2);
  expect([100 * zoom - left, 1100 * zoom - top].map(Math.round)).toEqual(corner);
});

test('the layout menu of the board stays open while it is used', () => {
  const owner = new LayoutMenu(store).render();
  const header = place.appendChild(document.createElement('div'));
  header.append(owner.el);
  const told: unknown[] = [];
  const tell = (value?: unknown): unknown => told.push(value);
  Events.on('event:groups:collapse-all', tell).on('layout:auto', tell);
  header.querySelector('button')?.click();
  const menu = document.querySelector('#scroller-layout-menu');
  const items = [...(menu?.querySelectorAll<HTMLElement>('.menu-item') ?? [])];
  // The elements found before the first click are clicked again after a redraw, which works
  // because lit-html updates them in place.
  for (const i of [0, 2, 2]) items[i]?.click();
  expect([told, menu?.isConnected]).toEqual([[undefined, true, false], true]);
  expect(store.user?.getSetting('canvasAutoLayout')).toBe(false);
  expect(menu?.querySelector('.switch')).not.toBeNull();
  // Events is shared beyond this test, so the same function has to be taken off again.
  Events.off('event:groups:collapse-all', tell).off('layout:auto', tell);
  owner.remove();
  expect([menu?.isConnected, header.querySelector('button')]).toEqual([false, null]);
});

test('a held button zooms on until it is released or gone', async () => {
  const told = vi.fn();
  scroller.on('event:zoomedOut', told);
  const button = place.querySelector('.zoom-out');
  const press = (type: string, buttons: number): void =>
    void button?.dispatchEvent(new PointerEvent(`pointer${type}`, { buttons, bubbles: true }));
  const zoom = (): number => scroller.getScrollerValues().zoom;
  press('down', 1);
  await expect.poll(zoom).toBeLessThan(0.8);
  press('up', 0);
  expect(told).toHaveBeenCalledOnce();
  // The zoom may run on after the release; a value read earlier would not be a firm start for the
  // second press.
  await expect.poll(() => engine().isAnimating).toBe(false);
  const rested = zoom();
  press('down', 1);
  await expect.poll(zoom).toBeLessThan(rested);
  // The button is still held here, and a repeat that outlived the view would change the zoom
  // during the wait.
  scroller.remove();
  const last = zoom();
  await new Promise((done) => setTimeout(done, 150));
  expect(zoom()).toBe(last);
});
