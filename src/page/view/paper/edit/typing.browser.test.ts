import { expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { Events } from '../../../base/halvoran/events';
import { compose, typeAccented } from '../../../kit/test_keyboard';
import { startScreen } from '../../../test_screen';
import { MapScreen, maps } from '../../app/map_screen';
import type { PaperView } from '../paper';
import { openMap } from '../test_map';
import { editorEl, garden, hammer, oneStepTo, openGarden, outlineOf } from './test_editing';

test('typing on a category loses no letter of its new name', async () => {
  const { map, boards, paint } = await openGarden();
  map.commands.addCategory?.([boards, paint]);
  const category = await vi.waitUntil(() => map.getSelectionModels().find((item) => item.getType() === 'category'));
  map.focus();
  await hammer(['Wood', 'Enter']);
  expect(category.getText()).toBe('Wood');
});

test.each(['box', 'organic'])('typing without a pause loses no letter in the style "%s"', async (themeId) => {
  const { map, idea, screen } = await openMap({ themeId });
  Events.trigger('undo_manager/enable', map.model.id);
  map.selectionHandler.selectModel(idea);
  map.focus();
  await hammer(['Tab', 'Shelves', 'Enter', 'Enter', 'Permit', 'Enter', 'Enter', 'Books', 'Tab', 'Old ones', 'Enter']);
  expect(outlineOf(map)).toBe('Garden(Shelves Permit Books(Old ones))');
  const heights = map.layout.node?.children.map(({ y }) => y) ?? [];
  expect(heights.slice(1).every((y, index) => y - (heights[index] ?? y) >= 42)).toBe(true);
  expect(screen.sent.filter(({ type }) => type === 'CREATE_ENTITY')).toHaveLength(4);
  expect(screen.entityManager.undoManager.undoStack).toHaveLength(4);
  expect(document.activeElement).toBe(map.focusEl);
});

test.each([
  ['permit', '{Tab}New{Enter}', 'Garden(Shelves(Boards Paint) Permit(New) <Books)'],
  ['books', '{Insert}New{Enter}', 'Garden(Shelves(Boards Paint) Permit <Books(New))'],
  ['books', '{Enter}New{Enter}', 'Garden(Shelves(Boards Paint) Permit <Books <New)'],
  ['boards', '{Enter}New{Enter}', 'Garden(Shelves(Boards New Paint) Permit <Books)'],
  ['idea', '{Tab}{Tab}New{Enter}', 'Garden(Shelves(Boards Paint) Permit New <Books)'],
  ['permit', 's.{Enter}', 'Garden(Shelves(Boards Paint) Permits. <Books)'],
  ['permit', '{F2}One{Shift>}{Enter}{/Shift}two{Enter}', 'Garden(Shelves(Boards Paint) One two <Books)'],
  ['paint', '{Control>}{ArrowUp}{/Control}', 'Garden(Shelves(Paint Boards) Permit <Books)'],
  ['paint', '{Backspace}', 'Garden(Shelves(Boards) Permit <Books)'],
] as const)('on %s the keys %s are one step', async (name, keys, outline) => {
  const open = await openGarden();
  open.select(open[name]);
  await userEvent.keyboard(keys);
  expect(await open.thereAndBack()).toEqual(oneStepTo(outline));
});

test.each([
  ['idea', '{Enter}{Delete} '],
  ['permit', '{Tab}{Enter}'],
  ['permit', '{Enter}Lost{Escape}'],
  ['permit', '{F2}{Enter}'],
  ['permit', '{F2}Other{Escape}'],
  ['permit', '{F2}{Backspace}{Enter}'],
] as const)('on %s the keys %s write nothing and leave the selection', async (name, keys) => {
  const open = await openGarden();
  open.select(open[name]);
  await userEvent.keyboard(keys);
  expect(outlineOf(open.map)).toBe(garden);
  expect([open.written(), editorEl()]).toEqual([[], null]);
  expect(open.map.getSelectedModel()).toBe(open[name]);
});

test.each([
  ['idea', 'Right', 'Shelves'],
  ['idea', 'Left', 'Books'],
  ['idea', 'Up', 'Garden'],
  ['shelves', 'Right', 'Boards'],
  ['shelves', 'Left', 'Garden'],
  ['shelves', 'Down', 'Permit'],
  ['shelves', 'Up', 'Shelves'],
  ['books', 'Right', 'Garden'],
  ['books', 'Left', 'Books'],
  ['paint', 'Down', 'Council'],
] as const)('from %s the arrow %s leads to %s', async (name, direction, text) => {
  const open = await openGarden();
  open.add(open.permit, 'Council');
  open.select(open[name]);
  await userEvent.keyboard(`{Arrow${direction}}`);
  expect(open.map.getSelectedModel()?.getText()).toBe(text);
});

test('while several branches are selected letters are for none of them', async () => {
  const { map, select, permit, books, written } = await openGarden();
  select(permit, books);
  await userEvent.keyboard('x');
  await compose('zi', '字');
  expect([outlineOf(map), editorEl(), written()]).toEqual([garden, null, []]);
});

test('a letter of any alphabet begins an edit, and so does a composition', async () => {
  const { select, permit, books } = await openGarden();
  select(permit);
  await hammer(['жé', 'Enter']);
  expect(permit.getText()).toBe('Permitжé');
  select(permit);
  await typeAccented('a', 'á');
  await hammer(['r', 'Enter']);
  expect(permit.getText()).toBe('Permitжéár');
  select(books);
  await cdp().send('Input.imeSetComposition', { text: 'zi', selectionStart: 2, selectionEnd: 2 });
  await vi.waitUntil(() => document.querySelector('.composed-text')?.textContent === 'zi');
  await cdp().send('Input.insertText', { text: '字' });
  await vi.waitUntil(editorEl);
  await userEvent.keyboard('{Enter}');
  expect(books.getText()).toBe('Books字');
});

test.each([
  ['the map is closed', (map: PaperView) => map.remove()],
  ['the window is closed', () => void Events.trigger('app:closing')],
  ['somebody presses elsewhere', () => document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))],
])('a rename is one update of both texts, also when %s meanwhile', async (_what, end) => {
  const { map, select, permit, written } = await openGarden();
  select(permit);
  await userEvent.keyboard('{F2}{Control>}b{/Control}a < b');
  end(map);
  const richText = { blocks: [{ text: 'a < b', inlineStyleRanges: [{ offset: 0, length: 5, style: 'BOLD' }] }] };
  const patches = [{ value: richText }, { path: '/text', value: 'a < b' }, { path: '/clearOfLines', value: true }];
  expect(written()).toMatchObject([{ data: { patches } }]);
});

test.each(['{F2}', '{Tab}'])('an edit begun with %s ends when the branch is deleted elsewhere', async (key) => {
  const { map, screen, select, permit, books, written } = await openGarden();
  select(books);
  select(permit);
  await userEvent.keyboard(`${key}Half`);
  screen.changeElsewhere(permit, { deleted: true });
  await vi.waitUntil(() => !editorEl());
  // The rest of the word is for no other branch, and closes nothing.
  await userEvent.keyboard('way {Enter}');
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent(/You wrote:Half/);
  await page.getByRole('button', { name: 'Ok', exact: true }).click();
  expect(outlineOf(map)).toBe('Garden(Shelves(Boards Paint) <Books)');
  expect([written(), map.paperItems.childrenOf(permit.id)]).toEqual([[], []]);
  select(books);
  await userEvent.keyboard('!{Enter}');
  expect(books.getText()).toBe('Books!');
});

test.each([
  ['organic', 'Half'],
  ['organic', ''],
  ['radial', 'Half'],
  ['radial', ''],
])('the style "%s" that somebody else chooses after "%s" leaves the typing where it is', async (themeId, typed) => {
  const screen = await startScreen();
  const { paper, idea } = screen.aMap({ themeId: 'box', layoutType: 'FULL' });
  await maps.load();
  const { entityManager } = screen;
  const shown = screen.show(new MapScreen({ model: paper, entityManager, typeId: paper.id, options: {} }));
  await vi.waitUntil(() => shown.content.modelLoaded);
  shown.content.selectionHandler.selectModel(idea);
  shown.takeKeys();
  await userEvent.keyboard(`{Tab}${typed}`);
  screen.changeElsewhere(paper, { themeId });
  await userEvent.keyboard('way there{Enter}');
  const texts = shown.content.paperItems.filterByPaperId(paper.id).models.map((item) => item.getText());
  expect(texts).toEqual(['Garden', `${typed}way there`]);
});

test.each(['radial', 'capture', 'box'])(
  'what is typed after somebody else chose the style "%s" is for what was selected',
  async (themeId) => {
    const screen = await startScreen();
    const { paper, idea } = screen.aMap({ themeId: themeId === 'box' ? 'radial' : 'box', layoutType: 'FULL' });
    const branch = screen.aBranch(idea, 'Shelves');
    await maps.load();
    const { entityManager } = screen;
    const shown = screen.show(new MapScreen({ model: paper, entityManager, typeId: paper.id, options: {} }));
    for (const selected of [[], [branch], [idea, branch]]) {
      screen.changeElsewhere(paper, { themeId: themeId === 'box' ? 'radial' : 'box' });
      await vi.waitUntil(() => shown.content.modelLoaded);
      shown.content.selectionHandler.selectModels(selected);
      screen.changeElsewhere(paper, { themeId });
      await vi.waitUntil(() => shown.content.modelLoaded);
      expect(shown.content.getSelectionModels()).toEqual(selected);
    }
  },
);

test.each(['{F2}', '{Tab}'])('what is typed after %s goes on while everything is loaded anew', async (key) => {
  const { map, screen, select, permit } = await openGarden();
  select(permit);
  await userEvent.keyboard(`${key}Half`);
  const { entityManager } = screen;
  const recordsOf = (kind: 'PAPER' | 'PAPER_ITEM' | 'USER') =>
    entityManager.getCollection(kind).models.map(({ attributes }) => ({ ...attributes, version: 9 }));
  const paperItems = recordsOf('PAPER_ITEM').filter(({ _id }) => !map.paperItems.get(_id)?.marks.localAdd);
  const data = { paperItems, papers: recordsOf('PAPER'), users: recordsOf('USER') };
  entityManager.updateEntities({ data });
  await new Promise((done) => setTimeout(done, 100));
  await userEvent.keyboard('way{Enter}');
  expect(outlineOf(map)).toContain(key === '{Tab}' ? 'Permit(Halfway)' : 'Halfway');
});

test('whoever writes elsewhere while the selected branch is deleted gets no other one to write in', async () => {
  const { screen, map, select, permit, books } = await openGarden();
  select(books);
  select(permit);
  screen.el.appendChild(document.createElement('input')).focus();
  screen.changeElsewhere(permit, { deleted: true });
  map.focus();
  await userEvent.keyboard('way');
  expect([map.getSelectionModels(), outlineOf(map)]).toEqual([[], 'Garden(Shelves(Boards Paint) <Books)']);
});

test('what somebody else folds away is written to its end', async () => {
  const { screen, map, select, shelves, paint } = await openGarden();
  select(paint);
  await userEvent.keyboard('{F2}Half');
  screen.changeElsewhere(shelves, { collapsed: true });
  await vi.waitUntil(() => !map.layout.lookupNode(paint.id));
  await userEvent.keyboard('way{Enter}');
  expect([paint.getText(), shelves.getText()]).toEqual(['Halfway', 'Shelves']);
});

test('a folded branch opens for a new child, and for others only once that has a text', async () => {
  const { screen, map, select, shelves, written, travel } = await openGarden();
  screen.changeElsewhere(shelves, { collapsed: true });
  map.runLayout();
  select(shelves);
  await userEvent.keyboard('{Tab}{Escape}');
  expect([shelves.isCollapsed(), written()]).toEqual([true, []]);
  await userEvent.keyboard('{Tab}Nails{Enter}');
  expect([shelves.isCollapsed(), written().length]).toEqual([false, 2]);
  expect([await travel('undo'), shelves.isCollapsed()]).toEqual([garden, true]);
});

test('a new parent with its first text is one step', async () => {
  const { map, permit, thereAndBack } = await openGarden();
  map.commands.insertBranch?.(permit, 'parent');
  await userEvent.keyboard('Town{Enter}');
  expect(await thereAndBack()).toEqual(oneStepTo('Garden(Shelves(Boards Paint) Town(Permit) <Books)'));
});

test('each of several quick presses of the undo key takes back a step', async () => {
  const { map, select, permit } = await openGarden();
  select(permit);
  await userEvent.keyboard('{Tab}a{Enter}{Tab}b{Enter}{Tab}c{Enter}{Control>}zzz{/Control}');
  await expect.poll(() => outlineOf(map)).toBe(garden);
});

test('the undo key in a text field leaves the map alone', async () => {
  const { screen, map, select, permit } = await openGarden();
  select(permit);
  await userEvent.keyboard('{Tab}Roof{Enter}');
  const before = outlineOf(map);
  screen.el.appendChild(document.createElement('input')).focus();
  await userEvent.keyboard('x{Control>}z{/Control}');
  // An undo begins a moment after its key.
  await new Promise((done) => setTimeout(done, 100));
  expect([before === garden, outlineOf(map)]).toEqual([false, before]);
  map.focus();
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.poll(() => outlineOf(map)).toBe(garden);
});

test('a branch goes between siblings that have no list positions', async () => {
  const { map, add, select, permit } = await openGarden();
  const first = add(permit, 'A', { listPosition: null, relative: { x: 200, y: -50 } });
  add(permit, 'C', { listPosition: null, relative: { x: 200, y: 50 } });
  select(first);
  await userEvent.keyboard('{Enter}B{Enter}');
  expect(outlineOf(map)).toContain('Permit(A B C)');
});

test('Escape gives Tab back to the page, and keys in a field are not for the map', async () => {
  const { screen, map, select, permit } = await openGarden();
  const field = screen.el.appendChild(document.createElement('input'));
  select(permit);
  await userEvent.keyboard('{Escape}{Tab}');
  expect([map.getSelectedModel(), document.activeElement === map.focusEl]).toEqual([undefined, false]);
  select(permit);
  field.focus();
  await userEvent.keyboard('x{Enter}{Backspace}');
  expect([outlineOf(map), editorEl()]).toEqual([garden, null]);
});

test('who may not change the map is told so, and gets no editor', async () => {
  const { select, permit, map } = await openGarden({ archived: true });
  select(permit);
  await userEvent.keyboard('{Tab}');
  await vi.waitUntil(() => document.querySelector('.modal.alert'));
  expect([outlineOf(map), editorEl()]).toEqual([garden, null]);
  await userEvent.keyboard('{Enter}');
});

test.each([
  ['{Enter}', 'Wood'],
  ['{Escape}', 'Planks'],
])('whoever types in a branch that somebody else renames sees the new name; %s leaves "%s"', async (key, name) => {
  const { screen, boards, select } = await openGarden();
  select(boards);
  await userEvent.keyboard('{F2}Wood');
  screen.changeElsewhere(boards, { text: 'Planks', richText: null });
  await expect.element(page.getByText('Renamed to "Planks" meanwhile.')).toBeVisible();
  await userEvent.keyboard(key);
  expect([boards.getText(), page.getByText('Planks" meanwhile').elements()]).toEqual([name, []]);
});
