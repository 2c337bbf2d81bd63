import { expect, test, vi } from 'vitest';
import { nextFrame, TestFingers, TestMouse } from '../../../kit/drag/test_mouse';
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

test.each<[string, number, number, 'list'?]>([
  ['left of', -5, 10],
  ['the frame left of', -15, 10],
  ['above', 20, -6],
  ['below', 2, 90],
  ["a list's title, left of", -5, 10, 'list'],
])('While somebody writes, a drag from %s the first letter selects words', async (_, dx, dy, type) => {
  const { canvas, put } = await start();
  const note = put('Larch boards', 400, 300, { type: type ?? 'note', width: 220, height: 160 });
  canvas.editing.begin(note);
  const text = canvas.editing.editor?.el;
  if (!text) throw new Error('Nobody writes');
  const { left, top, right } = text.getBoundingClientRect();
  await mouse.drag({ x: left + dx, y: top + dy }, { x: right + 8, y: top + 10 });
  expect(getSelection()?.toString()).toMatch(/boards$/);
  expect([canvas.editing.item, note.get('position')]).toEqual([note, { x: 400, y: 300 }]);
});

test.each([
  [20, 10],
  [42, 30],
])(
  'The board stays for a section %s pixels off its edge that is pulled by %s, and moves on for a long drag',
  async (y, way) => {
    const { canvas, put, frames } = await start();
    const section = put('To do', 300, y, { type: 'section', width: 400, height: 300 });
    canvas.select([section]);
    canvas.overlay.render();
    const top = (): number => canvas.scroller.getScrollerValues().top;
    await mouse.press({ x: 500, y: y - 2 });
    await mouse.move({ x: 500, y: y - 2 - way });
    await frames(20);
    expect(top()).toBe(0);
    await mouse.release();
    expect(section.get('height')).toBe(300 + way);
    await mouse.press({ x: 330, y: y + 5 });
    await mouse.move({ x: 330, y: 200 });
    await mouse.move({ x: 330, y: 10 });
    await vi.waitUntil(() => top() < -100);
    await mouse.release();
  },
);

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

test.each([
  ['above', { x: 500, y: 10 }, { x: 500, y: 60 }],
  ['beside', { x: 30, y: 400 }, { x: 200, y: 400 }],
])('A note that is let go %s the board lies in sight at its edge', async (_, to, expected) => {
  const { screen, canvas, put, frames } = await start();
  const note = put('Larch', 400, 300, { width: 220, height: 140 });
  screen.el.style.inset = '60px 0 0 200px';
  await frames(20);
  await mouse.drag(canvas.scroller.toClient({ x: 500, y: 370 }), to);
  const { x, y } = canvas.scene.rectOf(note);
  const held = canvas.scroller.toClient({ x: x + 100, y: y + 70 });
  expect([held.x, held.y]).toEqual([expect.closeTo(expected.x, -1), expect.closeTo(expected.y, -1)]);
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

test('The menu that opens under a resting finger goes once the finger drags, or a second one comes', async () => {
  const { canvas, put } = await start();
  const note = put('Larch', 400, 300);
  const fingers = new TestFingers();
  const menus = (): number => document.querySelectorAll('[role="menu"]').length;
  const rest = async (): Promise<void> => {
    const { x, y } = note.get('position');
    await fingers.press({ x: x + 30, y: y + 20 });
    await fingers.rest();
    // No browser without a window opens one by itself.
    const init = { pointerType: 'touch', clientX: x + 30, clientY: y + 20, bubbles: true, cancelable: true };
    canvas.scene.elOf(note)?.dispatchEvent(new PointerEvent('contextmenu', init));
    expect([menus(), canvas.selected]).toEqual([1, [note]]);
  };
  await rest();
  await fingers.move({ x: 460, y: 360 });
  await fingers.release();
  expect([menus(), note.get('position')]).toEqual([0, { x: 430, y: 340 }]);
  await rest();
  await fingers.press({ x: 300, y: 500 });
  expect(menus()).toBe(0);
  await fingers.release();
});

test.each(['pen', 'marquee'] as const)(
  'What a finger has drawn with the %s goes when a second one comes',
  async (tool) => {
    const { canvas, put } = await start();
    put('Larch', 400, 300);
    canvas.setTool(tool);
    const fingers = new TestFingers();
    await fingers.press({ x: 380, y: 280 });
    await fingers.move({ x: 500, y: 380 });
    expect([canvas.selection.size, canvas.el.querySelectorAll('.wet-ink').length]).toEqual(
      tool === 'pen' ? [0, 1] : [1, 0],
    );
    await fingers.press({ x: 600, y: 380 });
    await fingers.move({ x: 480, y: 380 }, { x: 680, y: 380 });
    await fingers.release();
    expect([canvas.scene.size, canvas.selection.size, canvas.el.querySelector('.wet-ink')]).toEqual([1, 0, null]);
    expect(canvas.scroller.zoom).toBeCloseTo(2, 1);
  },
);
