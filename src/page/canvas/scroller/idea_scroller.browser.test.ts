/*
 * Runs a `PaperScroller` in a browser page and checks where the map stands after its window is
 * resized or a rectangle is brought into view, and what lies under the pointer after a drag. Each
 * test calls `start` for its own screen and scroller.
 */
import { expect, test } from 'vitest';
import '../../css/index.css';
import { TestMouse } from '../../kit/drag/test_mouse';
import { startScreen, type TestScreen } from '../../test_screen';
import { PaperScroller } from './idea_scroller';

async function start(): Promise<{ screen: TestScreen; scroller: PaperScroller }> {
  const screen = await startScreen();
  const { entityManager } = screen;
  const scroller = screen.show(
    new PaperScroller({ entityManager, getBounds: () => undefined, mayPanByKeys: () => true }),
  );
  // The `reflow` after this measures the window at once, without waiting for the resize observer.
  scroller.el.style.cssText = 'position: fixed; inset: 0 auto auto 0; width: 800px; height: 600px';
  scroller.reflow();
  return { screen, scroller };
}

test('the middle stays when room goes on the left, and the map stands still when it goes on the right', async () => {
  const { scroller } = await start();
  const place = (left: number, width: number): number => {
    scroller.el.style.cssText = `position: fixed; inset: 0 auto auto ${left}px; width: ${width}px; height: 300px`;
    scroller.reflow();
    return scroller.getVisibleRect().x;
  };
  place(0, 800);
  scroller.setScrollerValues({ left: 0, top: 0, zoom: 2 });
  // Each call starts from where the one before left the map. The first loses 400 pixels on the
  // left: half of that at zoom 2 is 100 units. The next two keep the left edge, and the last gives
  // the 400 back.
  expect([place(400, 400), place(400, 300), place(400, 400), place(0, 800)]).toEqual([100, 100, 100, 0]);
});

test('what can be seen as a whole moves nothing, unless tools lie over it or it is being typed', async () => {
  const { screen, scroller } = await start();
  const topAfter = (y: number, isGrowing = false): number => {
    scroller.setScrollerValues({ left: 0, top: 0, zoom: 1 });
    scroller.bringIntoView({ x: 300, y, width: 100, height: 40 }, false, { isLeast: true, isGrowing });
    return scroller.getScrollerValues().top;
  };
  // The upper margin is 72 pixels: -1 - 72 = -73, and 5 - 72 = -67 while typing.
  expect([topAfter(5), topAfter(555), topAfter(-1), topAfter(5, true)]).toEqual([0, 0, -73, -67]);
  const tools = Object.assign(document.createElement('div'), { className: 'tray' });
  tools.style.cssText = 'position: fixed; left: 350px; top: 540px; width: 200px; height: 40px';
  screen.el.append(tools);
  // The tray spans 540 to 580 and covers part of 555 to 595, so the map moves by 595 + 72 - 600 =
  // 67. A rectangle that ends at 520 stays clear of it.
  expect([topAfter(555), topAfter(480)]).toEqual([67, 0]);
});

test('after the wheel was turned during a drag, the tools over the map can be pressed', async () => {
  const { scroller } = await start();
  const tool = document.createElement('button');
  tool.style.cssText = 'position: absolute; left: 100px; top: 100px; width: 40px; height: 40px';
  scroller.el.append(tool);
  scroller.el.addEventListener('pointerdown', (press) => scroller.startPan(press));
  const mouse = new TestMouse();
  await mouse.press({ x: 300, y: 300 });
  await mouse.move({ x: 400, y: 350 });
  expect(document.elementFromPoint(120, 120)).not.toBe(tool);
  // Zooming ends the engine's tracking before the button is up, so the release must remove the
  // `panning` class even when nothing is tracked any more.
  scroller.el.dispatchEvent(new WheelEvent('wheel', { deltaY: -100, clientX: 400, clientY: 350, cancelable: true }));
  await mouse.release();
  await expect.poll(() => document.elementFromPoint(120, 120)).toBe(tool);
});
