/*
 * Drives cut, copy and paste on a real mind map in a browser, and with them deletion, reactions
 * and categories. Key presses go through withCtrl, while press hands a synthetic event straight to
 * an element. Results are mostly compared as a one-line outline of the tree, in which "<" stands
 * before a main branch on the left of the central idea. The window listeners registered here carry
 * the words of trusted copies and cuts over to trusted pastes; copiedWords outlives a single test,
 * so a test has to copy or cut before it pastes by key.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { isInside } from '../../../canvas/scroller/idea_scroller';
import type { PaperItem } from '../../../model/paper_item';
import { aFile, holdUploads, paste } from '../../attachment/test_uploads';
import { MindMap } from '../mindmap';
import { doCategoryAdd } from './adding';
import { cut } from './clipboard';
import { garden, oneStepTo, openGarden, outlineOf } from './test_editing';

/** The same events as from the keys, with a clipboard of the test's own. */
function press(target: Element, type: 'copy' | 'paste', text = ''): string {
  // Dispatching is synchronous, so after a copy the handlers have already written into this
  // DataTransfer, and the return value is what they wrote. An event made by a script has isTrusted
  // false, which keeps it clear of the listeners below.
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  target.dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
  return clipboardData.getData('text/plain');
}

// The clipboard of the system belongs to all tests that run at the same time: the keys of this page get one of their own.
let copiedWords = '';
/**
 * The window comes last in the bubbling, so handlers further in have filled clipboardData by the
 * time it is read here.
 */
const keepWords = ({ isTrusted, clipboardData }: ClipboardEvent): void => {
  if (isTrusted) copiedWords = clipboardData?.getData('text/plain') ?? '';
};
window.addEventListener('copy', keepWords);
window.addEventListener('cut', keepWords);
window.addEventListener(
  'paste',
  (event) => {
    // The event that press sends from here passes this listener again. Being untrusted it is let
    // through; otherwise it would go round without end.
    if (!event.isTrusted || !(event.target instanceof Element)) return;
    // Capturing at the window comes before the handlers of the elements, so the map does not see
    // what the system's clipboard holds.
    event.stopImmediatePropagation();
    event.preventDefault();
    press(event.target, 'paste', copiedWords);
  },
  true,
);
const withCtrl = (letter: string): Promise<void> => userEvent.keyboard(`{Control>}${letter}{/Control}`);

/**
 * An item without bounds counts as out of sight.
 */
function isInSight(map: MindMap, item: PaperItem): boolean {
  const bounds = map.getBoundsForModel(item);
  return bounds !== undefined && isInside(bounds, map.scroller.getVisibleRect());
}

async function answer(name: string): Promise<void> {
  await page.getByRole('button', { name, exact: true }).click();
  // The alert has to be gone before a test goes on, or the next key could still meet it.
  await vi.waitUntil(() => !document.querySelector('.modal.alert'));
}

test('a copy is pasted as it was, mirrored, with its notes and without its reactions', async () => {
  const { screen, map, select, shelves, boards, books, thereAndBack } = await openGarden({ themeId: 'organic' });
  screen.changeElsewhere(boards, {
    richNotes: '<p>Larch</p>',
    reactions: [{ addedBy: 'ben', emoji: '🌱', addedAt: '' }],
  });
  // Boards stands below Shelves, so the copy has one root and Boards comes along once, not twice.
  select(shelves, boards);
  await withCtrl('c');
  select(books);
  await withCtrl('v');
  // The list runs from the top down: Shelves, Boards, Paint. That makes copies[1] the copy of
  // Boards.
  const copies = books.getDescendantModels(screen.entityManager);
  expect(copies.map((item) => item.getX() < 0)).toEqual([true, true, true]);
  expect(copies[1]?.attributes).toMatchObject({ text: 'Boards', richNotes: '<p>Larch</p>', reactions: [] });
  expect(await thereAndBack()).toEqual(oneStepTo('Garden(Shelves(Boards Paint) Permit <Books(Shelves(Boards Paint)))'));
  // The snapshot was taken at the copy, so a later rename must not reach the second paste.
  screen.changeElsewhere(shelves, { text: 'Racks' });
  await withCtrl('v');
  expect(outlineOf(map)).toContain('<Books(Shelves(Boards Paint) Shelves(Boards Paint))');
});

test('a cut moves once, with its relationships, and is copied after that', async () => {
  const { screen, map, select, shelves, paint, permit, books, travel } = await openGarden();
  const line = screen.put('PAPER_ITEM', {
    type: 'relationship',
    paperId: map.model.id,
    sourceId: paint.id,
    targetId: books.id,
  });
  select(shelves);
  await withCtrl('x');
  expect(outlineOf(map)).toBe('Garden(Permit <Books)');
  // The order matters: Permit as the first target gets the cut items themselves, Books gets
  // copies.
  select(permit, books);
  await withCtrl('v');
  expect(outlineOf(map)).toBe('Garden(Permit(Shelves(Boards Paint)) <Books(Shelves(Boards Paint)))');
  // The parent of the original Shelves tells a move from a copy. The relationship is back because
  // both of its ends are on the map again.
  expect([shelves.getParentId(), map.paperItems.get(line.id)]).toEqual([permit.id, line]);
  // Paint is itself one of the cut items. Pasting here works because the first paste turned the
  // record into a copy; a second move would hang Shelves below its own child.
  select(paint);
  await withCtrl('v');
  const twice = 'Garden(Permit(Shelves(Boards Paint(Shelves(Boards Paint)))) <Books(Shelves(Boards Paint)))';
  expect([outlineOf(map), shelves.getParentId()]).toEqual([twice, permit.id]);
  // The first undo takes back the paste on Paint, the second the move together with the copy on
  // Books, the third the cut.
  await travel('undo');
  expect(await travel('undo')).toBe('Garden(Permit <Books)');
  expect(await travel('undo')).toBe(garden);
});

test.each([
  { source: 'a map', moves: true },
  { source: 'a map that is deleted since', moves: false },
])('a cut from $source goes into another one; a move is no step to undo', async ({ moves }) => {
  const { screen, map, select, shelves, paint, undoManager } = await openGarden();
  select(shelves);
  await withCtrl('x');
  map.remove();
  // canMove asks the map that the branches came from, so its deletion leaves copies as the only
  // way.
  if (!moves) screen.changeElsewhere(map.model, { deleted: true });
  const { paper, idea } = screen.aMap({ name: 'Shed', themeId: 'box' });
  undoManager.enable(paper.id);
  const other = screen.show(new MindMap({ model: paper, entityManager: screen.entityManager }));
  await vi.waitUntil(() => other.modelLoaded);
  other.selectionHandler.selectModel(idea);
  other.focus();
  await withCtrl('v');
  // The paper of Paint tells whether the original travelled. A move from another map is written
  // with undoable false, while copies are an ordinary step, hence the opposite values.
  expect([outlineOf(other), paint.getPaperId() === paper.id, undoManager.hasUndo()]).toEqual([
    'Shed(Shelves(Boards Paint))',
    moves,
    !moves,
  ]);
});

test('a cut that was undone pastes nothing', async () => {
  const { map, select, shelves, books, travel } = await openGarden();
  select(shelves);
  await withCtrl('x');
  // The record still says that its items are deleted, yet they are back on the map. pasteBranches
  // sees that contradiction and stops.
  await travel('undo');
  select(books);
  await withCtrl('v');
  expect(outlineOf(map)).toBe(garden);
});

test('a cut that keeps its items marks them, and can not be pasted into them', async () => {
  const { map, select, shelves, paint, books, thereAndBack } = await openGarden();
  cut(map, [shelves], { keepModels: true, data: new DataTransfer() });
  // These have to be the words that the cut kept with its record, or paste would not find it and
  // would make new branches of the lines.
  const words = 'Shelves\n\tBoards\n\tPaint';
  select(paint);
  press(map.focusEl, 'paste', words);
  expect([outlineOf(map), paint.marks.cut]).toEqual([garden, true]);
  select(books);
  press(map.focusEl, 'paste', words);
  expect(paint.marks.cut).toBe(false);
  // The cut itself made no step, so a single undo leads back to the start.
  expect(await thereAndBack()).toEqual(oneStepTo('Garden(Permit <Books(Shelves(Boards Paint)))'));
});

test('a copy gets files of its own, which are no steps to undo', async () => {
  const { screen, map, select, permit, books, undoManager } = await openGarden();
  const file = {
    _id: 'plan',
    type: 'UPLOAD',
    url: 'old',
    filename: 'plan.png',
    filesize: 1,
    thumbnailUrl: null,
    addedBy: 'ben',
    addedAt: '',
  };
  screen.changeElsewhere(permit, {
    attachments: [file],
    coverImage: { attachmentId: 'plan', largeUrl: 'old', smallUrl: null },
  });
  select(permit);
  const words = press(map.focusEl, 'copy');
  select(books);
  press(map.focusEl, 'paste', words);
  const [copy] = map.paperItems.childrenOf(books.id);
  // The requests come one after the other: that for the cover is sent once the attachment's copy
  // has been answered and written.
  (await screen.call('duplicate')).answer(200, { newUrl: 'new' });
  (await screen.call('duplicate')).answer(200, { newUrl: 'cover' });
  await vi.waitUntil(() => copy?.getCoverImageLargeUrl() === 'cover');
  const [own] = copy?.get('attachments') ?? [];
  // The copy belongs to whoever pasted it, and the cover has to point to the new id, not to that
  // of the source's entry.
  expect(own).toMatchObject({ url: 'new', addedBy: 'ann', _id: copy?.get('coverImage')?.attachmentId });
  // The one entry on the stack is the paste; both writes of the files stay off it.
  expect([own?._id === 'plan', undoManager.undoStack.length]).toEqual([false, 1]);
});

const paintedPermit = 'Garden(Shelves(Boards Paint) Permit(Paint) <Books)';
/**
 * In the words a line break within a label has become a space, and an empty label has been given a
 * name.
 */
const copied = 'Shelves\n\tBoards for all\n\tUnnamed branch\nPermit';
/**
 * Here the label keeps its line break and the nameless branch stays empty, which leaves the blank
 * before the bracket. So this outline can come from the copied branches, but not from reading the
 * words line by line.
 */
const asCopied = '<Books(Shelves(Boards\nfor all ) Permit))';

// In the last row the tab puts Bread below Food, six spaces put Rye deeper still, and four spaces
// bring Milk back to the level of Bread. The dash stays part of the text.
test.each([
  ['the words of the branches', copied, asCopied],
  ['the same as other systems keep them', `${copied.replaceAll('\n', '\r\n')}\r\n`, asCopied],
  ['newer words', 'Milk', '<Books(Milk))'],
  ['an outline', '\n- Food\r\n\tBread\r\n      Rye\r\n    Milk\r\nDrinks', '<Books(- Food(Bread(Rye) Milk) Drinks))'],
])('after branches were copied, %s on the clipboard are pasted for what they are', async (_, text, outline) => {
  const { screen, map, select, shelves, boards, paint, permit, books, thereAndBack } = await openGarden();
  screen.changeElsewhere(boards, { text: 'Boards\nfor all', richText: null });
  screen.changeElsewhere(paint, { text: '', richText: null });
  select(shelves, paint, permit);
  expect(press(map.focusEl, 'copy')).toBe(copied);
  select(books);
  const before = outlineOf(map);
  press(map.focusEl, 'paste', text);
  expect(outlineOf(map)).toContain(outline);
  const [after, undone] = await thereAndBack();
  expect([after, undone]).toEqual([expect.stringContaining(outline), before]);
});

test('lines that are pasted on the central idea share both of its sides', async () => {
  const { map, select, idea } = await openGarden();
  select(idea);
  // Two of three branches are on the right, so Food goes left (4 > 3). With two of four Drinks
  // goes right (4 > 4 fails), and with three of five Music goes left (6 > 5).
  press(map.focusEl, 'paste', 'Food\n\tBread\nDrinks\nMusic');
  expect(outlineOf(map)).toBe('Garden(Shelves(Boards Paint) Permit Drinks <Books <Food(Bread) <Music)');
});

test('of a long list that is pasted the first branch comes into sight with its twigs', async () => {
  const { map, select, shelves, permit } = await openGarden();
  select(permit);
  press(map.focusEl, 'paste', 'Day\n\tMuseum\n\tLunch\n\tHarbour\n\tDinner\n'.repeat(20));
  const [day] = map.paperItems.childrenOf(permit.id);
  const shown = day ? [day, ...map.paperItems.childrenOf(day.id)] : [];
  // The first Day and its four twigs. This also keeps the last check from passing on an empty
  // list.
  expect(shown).toHaveLength(5);
  expect(isInSight(map, shelves)).toBe(false);
  await expect.poll(() => shown.filter((item) => isInSight(map, item))).toHaveLength(5);
});

test('an undone paste leaves no empty window', async () => {
  const { map, select, books, travel } = await openGarden();
  // Looks at the height alone: the top edge of Books has to lie between the upper and lower edge
  // of the window.
  const isSeen = (): boolean => {
    const { y } = map.getBoundsForModel(books) ?? { y: 0 };
    const window = map.scroller.getVisibleRect();
    return y > window.y && y < window.y + window.height;
  };
  select(books);
  press(map.focusEl, 'paste', 'Line\n'.repeat(100));
  // Without waiting for the view to leave Books, the last check could pass before anything had
  // moved.
  await vi.waitUntil(() => !isSeen());
  await travel('undo');
  await vi.waitFor(() => expect(isSeen()).toBe(true));
});

test('with only a corner of the map in sight, an undone paste shows the branch that it was made on, and a deletion moves nothing', async () => {
  const { map, select, permit, books, nodeOf, travel } = await openGarden({ themeId: 'speed' });
  const showCornerOfBooks = (): void => {
    // Puts the lower right corner of the window 10 pixels inside Books. With left 300 and a width
    // of 800 the view starts at -490 and ends at 310.
    const [{ left, top }, { width, height }] = [nodeOf(books), map.scroller.size];
    map.setScrollerValues({ left: left + 10 - width, top: top + 10 - height, zoom: 1 });
  };
  /** Longer than the map waits before it moves. */
  const pause = (): Promise<unknown> => new Promise((done) => setTimeout(done, 500));
  select(permit);
  press(map.focusEl, 'paste', 'Day\n\tMuseum\n\tLunch\n\tHarbour\n\tDinner\n'.repeat(15));
  // The paste may still move the view; setting the corner earlier could be overridden by that.
  await pause();
  showCornerOfBooks();
  await travel('undo');
  await vi.waitFor(() => expect([map.getSelectedModel(), isInSight(map, permit)]).toEqual([permit, true]));
  await pause();
  showCornerOfBooks();
  const before = map.getScrollerValues();
  // The undo left Permit selected, and it has no children, so it goes without a question.
  await userEvent.keyboard('{Delete}');
  await pause();
  expect([outlineOf(map), map.getScrollerValues()]).toEqual(['Garden(Shelves(Boards Paint) <Books)', before]);
});

test('a line that no label could hold is not pasted, which is told', async () => {
  const { map, select, books } = await openGarden();
  select(books);
  // One character over the limit. The short line would fit, but a paste is all or nothing.
  press(map.focusEl, 'paste', `Short\n${'x'.repeat(1001)}`);
  const told = document.getElementById('toast')?.textContent;
  expect([outlineOf(map), told]).toEqual([garden, 'No more than 1,000 characters fit here.']);
});

test('a menu pastes what the clipboard of the system holds, and tells when it may not read that', async () => {
  const { map, select, shelves, books } = await openGarden();
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  const read = vi.spyOn(navigator.clipboard, 'readText').mockResolvedValue('Milk');
  onTestFinished(() => void vi.restoreAllMocks());
  select(shelves);
  // No event means no DataTransfer, so the words go by way of navigator.clipboard.
  map.commands.copy?.();
  expect(write.mock.calls).toEqual([['Shelves\n\tBoards\n\tPaint']]);
  select(books);
  map.commands.paste?.();
  await vi.waitFor(() => expect(outlineOf(map)).toContain('<Books(Milk)'));
  read.mockRejectedValue(new DOMException('denied', 'NotAllowedError'));
  map.commands.paste?.();
  await answer('Ok');
  // A second Milk would read "<Books(Milk Milk)", which does not contain this text.
  expect(outlineOf(map)).toContain('<Books(Milk)');
});

// The expected pair is the outline and the number of attachments on Permit.
test.each([
  ['a file that was copied after branches', {}, [garden, 1]],
  ['the words that an office program has a picture of', { 'text/html': '<p>Paint</p>' }, [paintedPermit, 0]],
])('pasted is %s', async (_, markup, expected) => {
  const { screen, map, select, paint, permit } = await openGarden();
  const nextUpload = holdUploads(screen);
  select(paint);
  press(map.focusEl, 'copy');
  select(permit);
  // The plain text equals the copied words in both rows, so the markup alone decides between file
  // and branch.
  paste(map.focusEl, [aFile('image.txt')], { 'text/plain': 'Paint', ...markup });
  if (expected[1]) (await nextUpload()).end();
  await vi.waitFor(() => expect([outlineOf(map), permit.get('attachments').length]).toEqual(expected));
});

test.each([
  ['A thought', false, 1],
  ['false', false, 1],
  ['42', false, 1],
  ['Shelves\n\tBoards\n\tPaint', false, 0],
  ['x'.repeat(250), false, 0],
  ['A thought', true, 0],
])('pasting "%s" (into a field: %s) makes %i floating ideas', async (text, isInField, count) => {
  const { screen, map, select, shelves } = await openGarden();
  select(shelves);
  // Gives the fourth row its meaning: that text is the words of copied branches, and with nothing
  // selected they have no target.
  press(map.focusEl, 'copy');
  map.deselectAllModels();
  press(isInField ? screen.el.appendChild(document.createElement('input')) : map.focusEl, 'paste', text);
  expect(map.paperItems.filterByType('floatingidea').length).toBe(count);
});

test.each([
  ['Delete all', 'Garden(Permit <Books)'],
  ['Delete and keep children', 'Garden(Boards Paint Permit <Books)'],
])('"%s" is one step, and selects the parent', async (button, outline) => {
  const { map, select, idea, shelves, thereAndBack } = await openGarden();
  select(shelves);
  await userEvent.keyboard('{Delete}');
  await answer(button);
  expect(map.getSelectedModel()).toBe(idea);
  expect(await thereAndBack()).toEqual(oneStepTo(outline));
});

test('children that are kept stay where they are on an organic map', async () => {
  const { map, shelves, paint, nodeOf } = await openGarden({ themeId: 'organic' });
  const { x, y } = nodeOf(paint);
  map.commands.deleteItems?.([shelves]);
  await answer('Delete and keep children');
  expect(outlineOf(map)).not.toContain('Shelves');
  expect(nodeOf(paint)).toMatchObject({ x, y });
});

test('of several items the topmost are deleted, whether the central idea is among them or not', async () => {
  const { select, idea, shelves, paint, books, written, thereAndBack } = await openGarden();
  // The central idea stays and Paint goes with Shelves, which leaves Shelves and Books as the two
  // to write.
  select(idea, paint, shelves, books);
  await userEvent.keyboard('{Delete}');
  await answer('Yes, delete ideas');
  expect(written()).toHaveLength(2);
  expect(await thereAndBack()).toEqual(oneStepTo('Garden(Permit)'));
});

test('a vote counts once and goes in any skin tone; a reaction given again goes', async () => {
  const { screen, map, permit, books } = await openGarden();
  const emoji = (): string[] => [permit, books].flatMap((item) => item.get('reactions').map((entry) => entry.emoji));
  // This person has voted already, in another skin tone, so the vote below adds a thumb to Books
  // but none to Permit.
  screen.changeElsewhere(permit, { reactions: [{ addedBy: 'ann', emoji: '👍🏽', addedAt: '' }] });
  map.commands.vote?.([permit, books], true);
  map.commands.applyReaction?.(books, '🌱');
  expect(emoji()).toEqual(['👍🏽', '👍', '🌱']);
  map.commands.vote?.([permit, books], false);
  map.commands.applyReaction?.(books, '🌱');
  expect(emoji()).toEqual([]);
});

test('categories take the colours in turn', async () => {
  const { map, permit, books } = await openGarden();
  const strokes = [permit, books].map(({ id }) => doCategoryAdd(map, [id])?.get('strokeColour'));
  expect(strokes).toEqual(['#169AFF', '#4DC9FF']);
});
