import { expect, test } from 'vitest';
import { startScreen } from '../../test_screen';
import { PaperScroller } from './idea_scroller';

test('the middle stays when room goes on the left, and the map stands still when it goes on the right', async () => {
  const screen = await startScreen();
  const { entityManager } = screen;
  const scroller = screen.show(
    new PaperScroller({ entityManager, getBounds: () => undefined, mayPanByKeys: () => true }),
  );
  const place = (left: number, width: number): number => {
    scroller.el.style.cssText = `position: fixed; inset: 0 auto auto ${left}px; width: ${width}px; height: 300px`;
    scroller.reflow();
    return scroller.getVisibleRect().x;
  };
  place(0, 800);
  scroller.setScrollerValues({ left: 0, top: 0, zoom: 2 });
  expect([place(400, 400), place(400, 300), place(400, 400), place(0, 800)]).toEqual([100, 100, 100, 0]);
});
