import { expect, test, vi } from 'vitest';
import { nextFrame, TestMouse } from '../../../kit/drag/test_mouse';
import { startScreen } from '../../../test_screen';
import type { Changes, Item } from '../elements';
import { anElement, showBoard } from '../test_board';

const mouse = new TestMouse();

async function start() {
  const screen = await startScreen();
  const { canvas } = showBoard(screen, screen.aBoard('PROJECT_BOARD', {}, { role: 'ADMIN' }));
  const put = (text: string, x: number, y: number, given?: Changes): Item =>
    anElement(screen, canvas.board, text, { x, y }, given);
  const frames = async (count: number): Promise<void> => {
    for (let frame = 0; frame < count; frame++) await nextFrame();
  };
  return { screen, canvas, put, frames };
}

test.each([
  ['left of', -5, 10],
  ['above', 20, -6],
  ['below', 2, 90],
])('A drag from %s the first letter selects words while somebody writes, and moves nothing', async (_, dx, dy) => {
  const { canvas, put } = await start();
  const note = put('Larch boards', 400, 300, { width: 220, height: 160 });
  canvas.editing.begin(note);
  const text = canvas.editing.editor?.el;
  if (!text) throw new Error('Nobody writes');
  const { left, top, right } = text.getBoundingClientRect();
  await mouse.drag({ x: left + dx, y: top + dy }, { x: right + 8, y: top + 10 });
  expect(getSelection()?.toString()).toMatch(/boards$/);
  expect([canvas.editing.item, note.get('position')]).toEqual([note, { x: 400, y: 300 }]);
});

test('The board moves on at its edge only for a drag that has come there from elsewhere', async () => {
  const { canvas, put, frames } = await start();
  const section = put('To do', 300, 20, { type: 'section', width: 400, height: 300 });
  canvas.select([section]);
  canvas.overlay.render();
  const top = (): number => canvas.scroller.getScrollerValues().top;
  await mouse.press({ x: 500, y: 18 });
  await mouse.move({ x: 500, y: 8 });
  await frames(20);
  expect(top()).toBe(0);
  await mouse.release();
  expect(section.get('height')).toBe(310);
  await mouse.press({ x: 330, y: 25 });
  await mouse.move({ x: 330, y: 200 });
  await mouse.move({ x: 330, y: 10 });
  await vi.waitUntil(() => top() < -100);
  await mouse.release();
});

test('A note that is let go over a panel goes back, and the board stays', async () => {
  const { screen, canvas, put, frames } = await start();
  const note = put('Larch', 400, 300);
  const panel = Object.assign(document.createElement('aside'), {
    style: 'position: fixed; inset: 600px 0 0; z-index: 9',
  });
  screen.el.append(panel);
  const before = canvas.scroller.getScrollerValues();
  await mouse.press({ x: 430, y: 320 });
  await mouse.move({ x: 430, y: innerHeight - 5 });
  await frames(20);
  await mouse.release();
  expect([note.get('position'), canvas.scroller.getScrollerValues()]).toEqual([{ x: 400, y: 300 }, before]);
});

test('All of the board fills the window, whatever is selected', async () => {
  const { canvas, put } = await start();
  const notes = [0, 1, 2, 3, 4].map((at) => put('Larch', 300 * at, 400 * at, { width: 200, height: 160 }));
  const fitted = notes.map((note) => {
    canvas.select([note]);
    canvas.overlay.render();
    canvas.scroller.fit(false);
    return canvas.scroller.getScrollerValues();
  });
  canvas.select([]);
  canvas.overlay.render();
  canvas.scroller.fit(false);
  expect(fitted).toEqual(notes.map(() => canvas.scroller.getScrollerValues()));
});
