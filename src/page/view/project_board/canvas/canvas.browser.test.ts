import { describe, expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { Alert } from '../../../base/alert/alert';
import { Events } from '../../../base/halvoran/events';
import { loadFonts } from '../../../base/measure/text_width';
import { cssFontFamily, standardFontFamily } from '../../../base/text/font_families';
import { makeDraggable } from '../../../kit/drag/drag';
import { TestMouse } from '../../../kit/drag/test_mouse';
import { compose, typeAccented } from '../../../kit/test_keyboard';
import { startScreen } from '../../../test_screen';
import { aFile, aPicture, holdUploads, paste } from '../../attachment/test_uploads';
import { type Changes, type Item, kindOf, plainTextOf, wordsOf } from '../elements';
import { MoreOptions } from '../header/more_options';
import { anElement, showBoard } from '../test_board';

const mouse = new TestMouse();
const placeOf = ({ attributes: { parentId, position } }: Item) => ({ parentId, ...position });

async function start({ zoom = 1, role = 'ADMIN' as 'ADMIN' | 'READ_ONLY' } = {}) {
  const screen = await startScreen();
  const board = screen.aBoard('PROJECT_BOARD', {}, { role, members: [screen.aUser('Ben')] });
  const { canvas, host } = showBoard(screen, board, zoom);
  const { undoManager } = screen.entityManager;
  const put = (text: string, x: number, y: number, given?: Changes): Item =>
    anElement(screen, board, text, { x, y }, given);
  const turn = async (direction: 'undo' | 'redo'): Promise<void> => {
    const stack = undoManager[`${direction}Stack`];
    const { length } = stack;
    undoManager[direction]();
    await vi.waitUntil(() => stack.length < length);
  };
  const click = (x: number, y: number): Promise<void> => mouse.click({ x, y });
  const dropFile = (file: File, clientX: number, clientY: number): void => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(file);
    const event = new DragEvent('drop', { dataTransfer, clientX, clientY, bubbles: true, cancelable: true });
    document.elementFromPoint(clientX, clientY)?.dispatchEvent(event);
  };
  return {
    screen,
    canvas,
    host,
    put,
    click,
    dropFile,
    undoManager,
    undo: () => turn('undo'),
    redo: () => turn('redo'),
  };
}

test.each([
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['the end of the window', () => void Events.trigger('app:closing')],
])(
  'A new note stands in the middle, and is one undo step with its words at %s however often they were saved',
  async (_when, end) => {
    const { canvas, undo, redo, undoManager } = await start();
    await userEvent.keyboard('nLarch');
    const [note] = canvas.selected;
    if (!note) throw new Error('No note');
    expect(placeOf(note)).toEqual({ parentId: null, x: 610, y: 380 });
    await expect.poll(() => note.get('plainText')).toBe('Larch');
    expect(note.get('userIdEditing')).toBe('ann');
    await userEvent.keyboard(' boards');
    await end();
    expect([plainTextOf(note), note.get('userIdEditing')]).toEqual(['Larch boards', null]);
    await undo();
    expect(canvas.scene.size).toBe(0);
    await redo();
    expect(canvas.scene.elOf(note)?.textContent).toBe('Larch boards');
    // What is taken back by hand leaves nothing to undo.
    canvas.select([note]);
    await userEvent.keyboard('{Enter}!{Backspace}{Escape}');
    expect([plainTextOf(note), undoManager.undoStack.length]).toEqual(['Larch boards', 1]);
  },
);

test.each([
  ['note', ''],
  ['note', ' boards'],
  ['list, where a row is new', 'Larch boards'],
])('A %s that somebody else deletes after "%s" takes no key with it that acts', async (what, typed) => {
  const { screen, canvas, put, click } = await start();
  const isNote = what === 'note';
  const item = isNote ? put('Larch', 300, 300) : put('Buy', 300, 300, { type: 'list' });
  // Whoever presses is no longer in the middle of a word.
  await click(30, 30);
  if (isNote) canvas.editing.begin(item);
  else canvas.editing.addRow(item);
  if (typed) await userEvent.keyboard(typed);
  screen.changeElsewhere(item, { deleted: true });
  await userEvent.keyboard('nails, lists {Enter}');
  expect([canvas.scene.size, canvas.editing.item]).toEqual([0, undefined]);
  if (!typed) return;
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent(/You wrote:Larch boards/);
  await page.getByRole('button', { name: 'Ok', exact: true }).click();
});

test("Ctrl and a click, which opens the menu on a Mac, leaves the selection to the menu's commands", async () => {
  const { canvas, put } = await start();
  const notes = [put('Larch', 100, 300), put('Oak', 400, 300)];
  canvas.select(notes);
  mouse.hasCtrl = true;
  await mouse.press({ x: 110, y: 310 });
  const at = { clientX: 110, clientY: 310, button: 0, ctrlKey: true };
  document.elementFromPoint(110, 310)?.dispatchEvent(new MouseEvent('contextmenu', { ...at, bubbles: true }));
  await mouse.release();
  mouse.hasCtrl = false;
  expect(canvas.selected).toEqual(notes);
  await page.getByRole('menuitem', { name: 'Lock' }).click();
  expect(notes.map((note) => note.get('locked'))).toEqual([true, true]);
});

test('The key for menus opens the one of the selection', async () => {
  const { canvas, put } = await start();
  const note = put('Larch', 100, 300);
  canvas.select([note]);
  canvas.focus();
  await userEvent.keyboard('{ContextMenu}');
  await page.getByRole('menuitem', { name: 'Lock' }).click();
  expect(note.get('locked')).toBe(true);
});

test('A word that is still being composed stays where it was begun when another element is pressed', async () => {
  const { canvas, put, click } = await start();
  const [note, other] = [put('A', 300, 300), put('B', 600, 300)];
  await click(310, 310);
  await cdp().send('Input.imeSetComposition', { text: 'zi', selectionStart: 2, selectionEnd: 2 });
  await expect.poll(() => document.querySelector('.composed-text')?.textContent).toBe('zi');
  await click(610, 310);
  expect([canvas.selected, document.querySelector('.composed-text')]).toEqual([[other], null]);
  await userEvent.keyboard('x{Escape}');
  expect([note, other].map(plainTextOf)).toEqual(['Azi', 'Bx']);
});

test('Letters with accents, other ones and composed ones are written in the selected element from the first on', async () => {
  const { canvas, put, click } = await start();
  const note = put('A', 300, 300);
  const list = put('B', 600, 300, { type: 'list' });
  const row = put('C', 0, 0, { type: 'list_item', parentId: list.id, listPosition: 1 });
  await click(310, 310);
  await typeAccented('a', 'á');
  await userEvent.keyboard('r{Escape}');
  canvas.select([row]);
  await userEvent.keyboard('ж{Escape}');
  canvas.select([list]);
  await compose('zi', '字');
  await expect.poll(() => canvas.editing.item).toBe(list);
  await userEvent.keyboard('{Escape}');
  expect([note, row, list].map(plainTextOf)).toEqual(['Aár', 'Cж', 'B字']);
});

test('While slides are shown no key edits the board', async () => {
  const { screen, canvas, host, put, click } = await start();
  const note = put('Larch', 300, 300);
  host.updateSettings('presenterActive', true);
  await click(310, 310);
  const before = screen.sent.length;
  await userEvent.keyboard('b{Enter}{Backspace}{Delete}{F2}{ArrowUp}{Escape}nsl{Control>}v{/Control}');
  expect([canvas.scene.items, canvas.editing.item, document.querySelector('.modal')]).toEqual([
    [note],
    undefined,
    null,
  ]);
  expect(screen.sent.slice(before).filter(({ data }) => 'type' in data && data.type === 'PROJECT_BOARD_ITEM')).toEqual(
    [],
  );
});

test('An element without words is called by its kind, not by the name that it is stored with', async () => {
  const { canvas } = await start();
  const shape = canvas.edits.add({ type: 'flowchart' });
  await expect.poll(() => canvas.scene.elOf(shape)?.ariaLabel).toBe('Shape');
});

test('Every type is drawn, and what others have written into its fields stays text', async () => {
  const { canvas, put, screen } = await start();
  const file = { _id: 'f', addedBy: 'ben', addedAt: '', filesize: 84_000, thumbnailUrl: null, type: 'UPLOAD' };
  const script = { ...file, type: 'LINK', filename: 'Trap', url: 'javascript:alert(1)' };
  const cases: [Changes, string][] = [
    ...(['note', 'list', 'list_item', 'section', 'group', 'flowchart'] as const).map((type): [Changes, string] => [
      { type, fill: 'url(//example.org)' },
      '<b>Shed</b>',
    ]),
    [{ text: 'Old words', plainText: null }, 'Old words'],
    [{ type: 'image', group: true }, '<b>Shed</b>'],
    [{ type: 'attachment', attachments: [{ ...file, filename: 'guests.pdf', url: 'https://files.test/1' }] }, '84 KB'],
    [{ type: 'link', attachments: [script] }, 'Trap'],
    [{ type: 'paper', referencedEntityId: screen.aMap({ name: 'Library' }).paper.id }, 'Library'],
    [{ type: 'project', referencedEntityId: 'hidden' }, 'Not shared with you'],
  ];
  for (const [given, text] of cases)
    expect(canvas.scene.elOf(put('<b>Shed</b>', 0, 0, given))?.textContent).toContain(text);
  expect(canvas.el.querySelector('b, [href^=javascript], [style*="url("]')).toBeNull();
});

test.each([0.5, 1, 2])('At a zoom of %d a note goes into a section and out again, each in one step', async (zoom) => {
  const { put, undo, undoManager } = await start({ zoom });
  const section = put('Ideas', 300, 60, { type: 'section', width: 360, height: 300 });
  const note = put('Bench', 20, 40, { width: 100, height: 60 });
  const at = (x: number, y: number) => ({ x: x * zoom, y: y * zoom });
  await mouse.drag(at(40, 60), at(360, 120));
  expect(placeOf(note)).toEqual({ parentId: section.id, x: 40, y: 40 });
  await mouse.drag(at(360, 120), at(100, 260));
  expect(placeOf(note)).toEqual({ parentId: null, x: 80, y: 240 });
  expect(undoManager.undoStack).toHaveLength(2);
  await undo();
  expect(document.querySelector(`#project-board-item-${note.id}`)?.getBoundingClientRect().left).toBe(340 * zoom);
});

test('Escape puts a dragged note back, where somebody else has moved it meanwhile', async () => {
  const { put, screen, canvas } = await start();
  const note = put('Bench', 100, 100);
  await mouse.press({ x: 150, y: 150 });
  await mouse.move({ x: 450, y: 350 });
  screen.changeElsewhere(note, { position: { x: 700, y: 100 } });
  const left = (): number | undefined => canvas.scene.elOf(note)?.getBoundingClientRect().left;
  expect(left()).toBe(400);
  await userEvent.keyboard('{Escape}');
  await mouse.release();
  // What is selected is remembered with the person, after a while.
  const edits = screen.sent.filter((message) => message.type !== 'UPDATE_ENTITY' || message.data.type !== 'USER');
  expect([left(), edits]).toEqual([700, []]);
});

test('New words from elsewhere come in beside what is being typed, and an undo leaves them', async () => {
  const { put, screen, canvas, undoManager } = await start();
  const note = put('Bench', 100, 100);
  const section = put('Ideas', 500, 100, { type: 'section' });
  canvas.select([note]);
  await userEvent.keyboard('{Enter} of');
  screen.changeElsewhere(note, { parentId: section.id, position: { x: 40, y: 80 }, ...wordsOf('A Bench for two') });
  const caret = document.getSelection();
  expect([caret?.anchorNode?.textContent, caret?.anchorOffset]).toEqual(['A Bench for two of', 18]);
  await userEvent.keyboard(' oak{Escape}');
  expect([plainTextOf(note), placeOf(note)]).toEqual([
    'A Bench for two of oak',
    { parentId: section.id, x: 40, y: 80 },
  ]);
  screen.changeElsewhere(note, wordsOf('A Bench for three'));
  expect(plainTextOf(note)).toBe('A Bench for three of oak');
  undoManager.undo();
  await expect.poll(() => plainTextOf(note)).toBe('A Bench for three');

  const taken = put('Shelf', 100, 400, { userIdEditing: 'ben' });
  expect(canvas.scene.elOf(taken)?.textContent).toContain('Ben is writing');
});

test('Clicks and the marquee select; a locked element is neither moved nor deleted', async () => {
  const { put, canvas, click } = await start();
  const [first, second, locked] = [put('A', 100, 200), put('B', 400, 200), put('C', 700, 200, { locked: true })];
  put('Around', 50, 100, { type: 'section', width: 1200, height: 600 });
  await click(150, 250);
  expect(canvas.selected).toEqual([first]);
  canvas.setTool('marquee');
  await click(450, 250);
  expect(canvas.selected).toEqual([first, second]);
  await click(20, 800);
  await mouse.drag({ x: 360, y: 500 }, { x: 1000, y: 250 });
  expect(canvas.selected).toEqual([second]);
  canvas.select([second, locked]);
  await userEvent.keyboard('{Shift>}{ArrowDown}{/Shift}{Delete}');
  expect([second.get('position').y > 0, locked.get('position')]).toEqual([true, { x: 700, y: 200 }]);
  expect(canvas.scene.find(second.id)).toBe(second);
  await userEvent.click(await vi.waitUntil(() => document.querySelector('.modal .confirm')));
  await expect.poll(() => canvas.scene.find(second.id)).toBeUndefined();
  expect(canvas.selected).toEqual([locked]);
});

test('A section that is resized leaves its notes where they are, and takes in or lets go by its new edges', async () => {
  const { put, canvas, undoManager } = await start();
  const section = put('Ideas', 400, 300, { type: 'section', width: 400, height: 300 });
  const [held, loose] = [put('A', 40, 80, { parentId: section.id }), put('B', 140, 150)];
  canvas.select([section]);
  await mouse.drag({ x: 396, y: 296 }, { x: 96, y: 96 });
  expect(canvas.scene.rectOf(section)).toEqual({ x: 100, y: 100, width: 700, height: 500 });
  expect([held, loose].map(placeOf)).toEqual([
    { parentId: section.id, x: 340, y: 280 },
    { parentId: section.id, x: 40, y: 50 },
  ]);
  await mouse.drag({ x: 804, y: 400 }, { x: 404, y: 400 });
  expect(placeOf(held)).toEqual({ parentId: null, x: 440, y: 380 });
  expect(undoManager.undoStack).toHaveLength(2);
});

test('A note is as high as its lines, and only the last one keeps clear of the corner that is folded over', async () => {
  await loadFonts([{ family: cssFontFamily(standardFontFamily) }], ['abc']);
  const { put, canvas } = await start();
  const heightOf = (note: Item): number => canvas.scene.rectOf(note).height;
  const lines = 'We\nall\ncome\nby\nboat\nand';
  const [plain, folded] = [put(lines, 0, 100), put(lines, 300, 100, { boxShape: 'folded' })];
  expect(heightOf(folded)).toBe(heightOf(plain));
  canvas.select([folded]);
  await userEvent.keyboard('{Enter}{Enter}x{Backspace}');
  expect(heightOf(folded)).toBe(heightOf(plain) + 24);
  await userEvent.keyboard('{Escape}');

  const rightOf = (note: Item): number => {
    const range = document.createRange();
    range.selectNodeContents(canvas.scene.elOf(note)?.querySelector('.as-written') ?? document.body);
    return [...range.getClientRects()].findLast(({ width }) => width > 0)?.right ?? Infinity;
  };
  for (const text of ['One two three four five six seven eight nine ten', 'שלום לכולם אנחנו נפגשים מחר בבוקר']) {
    for (let width = 160; width < 260; width += 5) {
      const note = put(text, 700, 100, { boxShape: 'folded', width });
      expect(rightOf(note)).toBeLessThanOrEqual(700 + width - 22);
      canvas.edits.remove([note]);
    }
  }
});

describe('A shape that has grown with its text', () => {
  const question = 'Does everybody who comes to the opening want to read aloud?';
  async function startGrown() {
    await loadFonts([{ family: cssFontFamily(standardFontFamily) }], [question]);
    const started = await start();
    const size = { width: 200, height: 156 };
    const shape = started.put(question, 600, 300, { type: 'flowchart', boxShape: 'diamond', ...size });
    const { scene } = started.canvas;
    const seen = () => {
      const { x, y, width, height } = scene.elOf(shape)?.getBoundingClientRect() ?? new DOMRect();
      return { x, y, width, height: Math.round(height) };
    };
    const middle = (): number => seen().y + seen().height / 2;
    started.canvas.select([shape]);
    await expect.poll(() => seen().height).toBeGreaterThan(200);
    expect(Math.abs(middle() - 378)).toBeLessThanOrEqual(1);
    const pull = (grip: string, x: number, y: number): Promise<void> => {
      const handle = document.querySelector(`[data-grip="${grip}"]`);
      const box = handle?.getBoundingClientRect() ?? new DOMRect();
      const from = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
      return mouse.drag(from, { x: from.x + x, y: from.y + y });
    };
    return { ...started, shape, scene, seen, middle, pull };
  }

  test('stands around its middle, and wherever it is put it is seen where it was let go', async () => {
    const { put, canvas, shape, scene, seen } = await startGrown();
    const first = seen();
    expect(scene.rectOf(shape)).toEqual(first);
    const section = put('Ideas', 100, 50, { type: 'section', width: 400, height: 500 });
    await mouse.drag({ x: 700, y: 378 }, { x: 300, y: 358 });
    expect(placeOf(shape)).toEqual({ parentId: section.id, x: 100, y: 230 });
    expect(seen()).toEqual({ ...first, x: 200, y: first.y - 20 });
    canvas.actions.moveBy({ x: 400, y: 20 });
    expect(placeOf(shape)).toEqual({ parentId: null, x: 600, y: 300 });
    canvas.clipboard.duplicate();
    expect(canvas.only && placeOf(canvas.only)).toEqual({ parentId: null, x: 820, y: 300 });
    canvas.insertion.addSectionAround([shape]);
    expect(seen()).toEqual(first);
  });

  test('keeps its height in the record while its side is pulled, and its other edge while one is', async () => {
    const { shape, seen, middle, pull } = await startGrown();
    const { height, y: top } = seen();
    await pull('1 0', 150, 0);
    expect([shape.get('width'), shape.get('height'), placeOf(shape).y]).toEqual([350, 156, 300]);
    expect(seen().height).toBeLessThan(height);
    expect(Math.abs(middle() - 378)).toBeLessThanOrEqual(1);
    await pull('1 0', -150, 0);
    // No lower than its text.
    await pull('0 1', 0, -60);
    expect([shape.get('height'), seen().y]).toEqual([156, top]);
    await pull('0 1', 0, 60);
    expect([shape.get('height'), seen()]).toEqual([height + 60, { x: 600, y: top, width: 200, height: height + 60 }]);
    await userEvent.keyboard('{Control>}{ArrowUp}{ArrowUp}{ArrowUp}{ArrowUp}{/Control}');
    expect(seen()).toEqual({ x: 600, y: top, width: 200, height });
  });
});

test('A section that somebody else moves while its edge is in the hand keeps its notes', async () => {
  const { screen, put, canvas } = await start();
  const section = put('Ideas', 400, 300, { type: 'section', width: 400, height: 300 });
  const held = put('A', 40, 80, { parentId: section.id });
  canvas.select([section]);
  await mouse.press({ x: 804, y: 450 });
  await mouse.move({ x: 904, y: 450 });
  screen.changeElsewhere(section, { position: { x: 0, y: 100 } });
  await mouse.release();
  await vi.waitFor(() => expect(canvas.scene.rectOf(section)).toEqual({ x: 0, y: 100, width: 500, height: 300 }));
  expect(placeOf(held)).toEqual({ parentId: section.id, x: 40, y: 80 });
});

test('Of two notes that lie equally high, the newer one is on top, whichever came or was moved first', async () => {
  const { screen, canvas } = await start();
  const [newer, older] = ['2026-03-02T08:00:00.000Z', '2026-03-01T08:00:00.000Z'].map((createdAt) => {
    const place = { projectBoardId: canvas.board.id, position: { x: 300, y: 300 }, zIndex: 1 };
    return screen.put('PROJECT_BOARD_ITEM', { type: 'note', createdAt, ...place });
  });
  const topmost = (x: number): Item | undefined => canvas.scene.itemAt(document.elementFromPoint(x, 350));
  expect(topmost(350)).toBe(newer);
  await mouse.drag({ x: 350, y: 350 }, { x: 750, y: 350 });
  expect(topmost(350)).toBe(older);
  await mouse.drag({ x: 350, y: 350 }, { x: 750, y: 350 });
  expect([topmost(350), topmost(750)]).toEqual([undefined, newer]);
  canvas.select([newer, older].filter((note) => note !== undefined));
  canvas.actions.stack('front');
  expect(topmost(750)).toBe(newer);
});

test('A screen reader hears where the keys have moved an element to', async () => {
  const { put, canvas } = await start();
  const told = (): unknown => document.querySelector('[aria-live=assertive]')?.textContent;
  const section = put('Ideas', 400, 100, { type: 'section', width: 600, height: 400 });
  const [oak] = [put('Oak', 100, 200), put('Bench', 200, 100, { parentId: section.id })];
  canvas.select([oak]);
  canvas.focus();
  await userEvent.keyboard('{ArrowDown}');
  await expect.poll(told).toBe('Left of Ideas');
  canvas.actions.moveBy({ x: 400, y: 0 });
  await userEvent.keyboard('{ArrowUp}');
  await expect.poll(told).toBe('Left of Bench, Ideas');
});

test('A list is typed row by row, leaves no empty row, and is ordered by hand and by keys', async () => {
  const { canvas, screen } = await start();
  await userEvent.keyboard('lBorrow{Enter}Chairs{Enter}Teapot{Enter}Table{Enter}{Enter}');
  const rows = (): Element[] => [...canvas.el.querySelectorAll('[data-kind=row]')];
  const texts = (): string =>
    rows()
      .map((row) => row.textContent.trim())
      .join();
  expect(texts()).toBe('Chairs,Teapot,Table');
  expect(screen.sent.filter(({ type }) => type === 'CREATE_ENTITY')).toHaveLength(4);
  const [top, , bottom] = rows().map((row) => row.getBoundingClientRect());
  if (!top || !bottom) throw new Error('No rows');
  await mouse.drag({ x: bottom.x + 99, y: bottom.y + 9 }, { x: top.x + 99, y: top.y + 3 });
  expect(texts()).toBe('Table,Chairs,Teapot');
  await userEvent.keyboard('{ArrowDown}');
  expect(texts()).toBe('Chairs,Table,Teapot');
  await expect.poll(() => document.querySelector('[aria-live=assertive]')?.textContent).toBe('Borrow: position 2 of 3');
});

test('Copies of rows follow them, each in its own list, and a locked list takes none', async () => {
  const { put, canvas, undo } = await start();
  const lists = ['Borrow', 'Buy', 'Done'].map((text, at) => put(text, 300 * at, 100, { type: 'list' }));
  const row = (text: string, list: number, more?: Changes): Item =>
    put(text, 0, 0, { type: 'list_item', parentId: lists[list]?.id ?? null, ...more });
  const [chairs, , teapot] = ['Chairs', 'Table', 'Teapot'].map((text, at) => row(text, 0, { listPosition: at }));
  const [cups, tickets] = [row('Cups', 1), row('Tickets', 2)];
  canvas.actions.change(lists.slice(2), 'locked', true);
  canvas.select([teapot, tickets, cups, chairs].flatMap((item) => item ?? []));
  const texts = (): string[] => lists.map((list) => canvas.edits.rowsOf(list).map(plainTextOf).join());
  await userEvent.keyboard('{Control>}d{/Control}');
  expect(texts()).toEqual(['Chairs,Table,Teapot,Chairs,Teapot', 'Cups,Cups', 'Tickets']);
  expect(canvas.selected.filter((item) => !item.get('parentId')).map(plainTextOf)).toEqual(['Tickets']);
  await undo();
  expect(texts()).toEqual(['Chairs,Table,Teapot', 'Cups', 'Tickets']);
  canvas.select(lists.slice(2));
  await userEvent.keyboard('{Control>}{Enter}{/Control}');
  expect(canvas.editing.item).toBeUndefined();
});

test('A row goes to where its gap is seen in a list, also when somebody else has moved another one meanwhile', async () => {
  const { put, canvas, screen } = await start();
  const list = put('Borrow', 600, 100, { type: 'list' });
  const row = (text: string, listPosition: number): Item =>
    put(text, 0, 0, { type: 'list_item', parentId: list.id, listPosition });
  const [chairs, teapot, table] = [row('Chairs', 1000), row('Teapot', 2000), row('Table', 3000)];
  const cups = put('Cups', 100, 300, { type: 'list_item' });
  const { x, y } = canvas.scene.rectOf(teapot);
  await mouse.press({ x: 200, y: 310 });
  await mouse.move({ x: x + 100, y: y + 4 });
  screen.changeElsewhere(table, { listPosition: 500 });
  const seen = [...(canvas.scene.heldIn(list)?.children ?? [])].map((el) => el.textContent.trim());
  await mouse.release();
  expect(seen).toEqual(['Table', '', 'Chairs', 'Teapot']);
  expect(canvas.edits.rowsOf(list)).toEqual([table, cups, chairs, teapot]);
});

test('A copy has what its original holds but not its comments; a cut is undone whole; an address becomes a link', async () => {
  const { put, canvas, undo } = await start();
  const section = put('Ideas', 100, 100, { type: 'section' });
  const comments = [
    { _id: 'c', addedBy: 'ben', addedAt: '', text: 'Yes', attachments: [], notifiedUsers: [], reactions: [] },
  ];
  put('Bench', 30, 70, { parentId: section.id, comments });
  canvas.select([section]);
  const clipboardData = new DataTransfer();
  canvas.scroller.el.dispatchEvent(new ClipboardEvent('cut', { clipboardData, bubbles: true }));
  expect(canvas.scene.size).toBe(0);
  await undo();
  expect(canvas.scene.size).toBe(2);
  const words = clipboardData.getData('text/plain');
  expect(words).toBe('Ideas\n\tBench');
  paste(canvas.scroller.el, [], { 'text/plain': words });
  const inside = canvas.selected.flatMap((copy) => canvas.edits.rowsOf(copy));
  expect(inside.map((item) => [plainTextOf(item), item.get('position'), item.get('comments')])).toEqual([
    ['Bench', { x: 30, y: 70 }, []],
  ]);
  await undo();
  expect(canvas.scene.size).toBe(2);
  paste(canvas.scroller.el, [], { 'text/plain': 'https://example.org/larch' });
  expect(canvas.only?.attributes).toMatchObject({ type: 'link', attachments: [{ url: 'https://example.org/larch' }] });
});

test('What was cut is pasted itself, with what others have written there meanwhile; the next paste is a copy', async () => {
  const { put, canvas, screen, undo } = await start();
  const list = put('Borrow', 100, 100, { type: 'list' });
  const row = put('Chairs', 0, 0, { type: 'list_item', parentId: list.id });
  canvas.select([list]);
  const clipboardData = new DataTransfer();
  canvas.scroller.el.dispatchEvent(new ClipboardEvent('cut', { clipboardData, bubbles: true }));
  screen.changeElsewhere(row, { name: 'Six chairs' });
  const words = { 'text/plain': clipboardData.getData('text/plain') };
  paste(canvas.scroller.el, [], words);
  expect([canvas.selected, canvas.edits.rowsOf(list), row.get('name')]).toEqual([[list], [row], 'Six chairs']);
  paste(canvas.scroller.el, [], words);
  expect(canvas.scene.size).toBe(4);
  await undo();
  await undo();
  expect(canvas.scene.size).toBe(0);
  paste(canvas.scroller.el, [], words);
  expect([canvas.selected, canvas.edits.rowsOf(list)]).toEqual([[list], [row]]);
});

test('To paste what was cut from another board is no step to undo, which would leave it on neither', async () => {
  const { put, canvas, screen, undoManager, undo } = await start();
  const section = put('Ideas', 100, 100, { type: 'section' });
  const note = put('Larch', 40, 80, { parentId: section.id });
  canvas.select([section]);
  const clipboardData = new DataTransfer();
  canvas.scroller.el.dispatchEvent(new ClipboardEvent('cut', { clipboardData, bubbles: true }));
  undoManager.disable();
  const other = showBoard(screen, screen.aBoard('PROJECT_BOARD'), 1).canvas;
  other.focus();
  paste(other.scroller.el, [], { 'text/plain': clipboardData.getData('text/plain') });
  expect([other.scene.items, undoManager.hasUndo()]).toEqual([[section, note], false]);
  other.actions.moveBy({ x: 40, y: 0 });
  await undo();
  expect(other.scene.items).toEqual([section, note]);
});

test('What comes back stands by its age among the others', async () => {
  const { put, canvas, screen, undo } = await start();
  const section = put('Ideas', 100, 100, { type: 'section', width: 900, height: 600 });
  const notes = [3, 1, 5, 2, 4].map((day) => {
    const place = { projectBoardId: canvas.board.id, parentId: section.id, position: { x: 10 * day, y: 80 } };
    const createdAt = `2026-03-0${day}T08:00:00.000Z`;
    return screen.put('PROJECT_BOARD_ITEM', { type: 'note', plainText: `${day}`, createdAt, ...place });
  });
  const drawn = (): unknown[] =>
    Array.from(canvas.scene.heldIn(section)?.children ?? [], (el) => canvas.scene.itemAt(el)?.get('plainText'));
  const days = ['1', '2', '3', '4', '5'];
  expect(drawn()).toEqual(days);
  canvas.edits.remove(notes.slice(0, 3));
  expect(drawn()).toEqual(['2', '4']);
  await undo();
  expect(drawn()).toEqual(days);
  canvas.edits.remove([section]);
  await undo();
  expect(drawn()).toEqual(days);
});

test('What was cut from a board that is deleted since is pasted as a copy', async () => {
  const { put, canvas, screen } = await start();
  const note = put('Larch', 100, 100);
  canvas.select([note]);
  const clipboardData = new DataTransfer();
  canvas.scroller.el.dispatchEvent(new ClipboardEvent('cut', { clipboardData, bubbles: true }));
  screen.changeElsewhere(canvas.edits.board, { deleted: true });
  const other = showBoard(screen, screen.aBoard('PROJECT_BOARD'), 1).canvas;
  other.focus();
  paste(other.scroller.el, [], { 'text/plain': clipboardData.getData('text/plain') });
  expect([other.only?.get('plainText'), note.isDeleted()]).toEqual(['Larch', true]);
});

test.each([0.5, 2])(
  'At a zoom of %d a dropped text lands with its corner under the pointer, or in the list that is there',
  async (zoom) => {
    const { put, canvas, screen } = await start({ zoom });
    const section = put('Ideas', 300, 100, { type: 'section' });
    const source = Object.assign(document.createElement('div'), { className: 'create-projectboard-note' });
    source.style.cssText = 'position: fixed; inset: 0 auto auto 0; width: 40px; height: 40px';
    source.dataset['text'] = 'From the chat';
    screen.el.append(source);
    makeDraggable(source);
    await mouse.drag(source, { x: 330 * zoom, y: 180 * zoom });
    expect(canvas.selected.map(placeOf)).toEqual([{ parentId: section.id, x: 30, y: 80 }]);
    await mouse.drag(source, { x: 120 * zoom, y: 110 * zoom });
    expect(canvas.selected.map((note) => [plainTextOf(note), placeOf(note)])).toEqual([
      ['From the chat', { parentId: null, x: 120, y: 110 }],
    ]);
    const list = put('Borrow', 100, 300, { type: 'list' });
    const [row] = ['Chairs', 'Table'].map((text, at) =>
      put(text, 0, 0, { type: 'list_item', parentId: list.id, listPosition: at }),
    );
    // Its tools would lie over the list.
    canvas.select([]);
    await mouse.drag(source, (row && canvas.scene.elOf(row)) ?? source);
    expect(canvas.edits.rowsOf(list).map(plainTextOf)).toEqual(['Chairs', 'Table', 'From the chat']);
  },
);

test('A picture dropped on a note makes a collection of both in its place, which one undo takes apart', async () => {
  const { put, canvas, screen, dropFile, undo } = await start();
  const next = holdUploads(screen);
  const note = put('Bench', 100, 100);
  dropFile(await aPicture(), 150, 150);
  for (let size = 0; size < 3; size++) (await next()).end();
  const collection = await vi.waitUntil(() => canvas.scene.parentOf(note));
  expect(collection.attributes).toMatchObject({ type: 'image', group: true, width: 220, position: { x: 100, y: 100 } });
  expect(canvas.edits.rowsOf(collection).map((item) => kindOf(item.attributes))).toEqual(['note', 'image']);
  await undo();
  expect([canvas.scene.items, placeOf(note)]).toEqual([[note], { parentId: null, x: 100, y: 100 }]);
});

test.each([
  ['<svg xmlns="http://www.w3.org/2000/svg" width="80" height="40" />', 3, 'image'],
  ['<svg', 1, 'file'],
])('A drawing with the content %s is stored, and stands as what others can see of it', async (text, files, kind) => {
  const { canvas, screen, dropFile } = await start();
  const next = holdUploads(screen);
  dropFile(new File([text], 'plan.svg', { type: 'image/svg+xml' }), 200, 200);
  for (let file = 0; file < files; file++) (await next()).end();
  await expect.poll(() => canvas.scene.items.map((item) => kindOf(item.attributes))).toEqual([kind]);
});

test('A file that fails to upload is told and leaves nothing', async () => {
  const { canvas, screen, dropFile } = await start();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const next = holdUploads(screen);
  dropFile(aFile('guests.txt'), 200, 200);
  expect(canvas.scene.root.textContent).toContain('guests.txt');
  (await next()).end(500);
  await expect.element(page.getByText('An unknown error occurred during upload')).toBeVisible();
  expect([canvas.scene.root.textContent, screen.sent]).toEqual(['', []]);
  Alert.close();
});

test('Who may only read can walk through the elements, and writes nothing', async () => {
  const { put, canvas, screen, host } = await start({ role: 'READ_ONLY' });
  const [right, left] = [put('B', 800, 400), put('A', 500, 400)];
  await userEvent.keyboard('{Enter}');
  expect(canvas.selected).toEqual([left]);
  await userEvent.keyboard('{Tab}');
  expect(canvas.focusEl.ariaActiveDescendantElement).toBe(canvas.scene.elOf(right));
  await userEvent.keyboard('{ArrowLeft}{Enter}x');
  expect(canvas.selected).toEqual([left]);
  await mouse.drag({ x: 550, y: 450 }, { x: 650, y: 650 });
  expect(screen.sent.filter(({ data }) => 'type' in data && data.type !== 'USER')).toEqual([]);
  expect(screen.show(new MoreOptions(host, 'keys')).el.textContent).not.toMatch(/New note|Duplicate/);
});

test('An element that can not be drawn is marked and can be deleted, and the others are shown', async () => {
  const { canvas, put, click } = await start();
  const error = vi.spyOn(console, 'error').mockReturnValue();
  const [bad, good] = [put('Bad', 100, 100), put('Good', 500, 100)];
  // Past the door through which all records come in.
  bad.set({ comments: null } as never, { isSilent: true });
  canvas.scene.redraw();
  expect(canvas.scene.elOf(bad)?.textContent).toContain("This can't be shown");
  expect(canvas.scene.elOf(good)?.textContent).toContain('Good');
  expect(error).toHaveBeenCalled();
  await click(150, 150);
  await userEvent.keyboard('{Delete}');
  await page
    .getByRole('button', { name: /delete/i })
    .last()
    .click();
  await expect.poll(() => [bad.isDeleted(), good.isDeleted()]).toEqual([true, false]);
});
