import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { find } from '../../../base/test_page';
import { TestMouse } from '../../../kit/drag/test_mouse';
import type { PaperItem } from '../../../model/paper_item';
import { nodeColours } from '../../../tvl/styles/swatches';
import { aFile, aPicture, holdUploads, paste } from '../../attachment/test_uploads';
import { partitionNodes } from '../../paper_item/category_geometry';
import { MoreTab } from '../../paper_item/sidebar/more';
import { StyleTab } from '../../paper_item/sidebar/style';
import { openGarden } from '../edit/test_editing';
import { shapeForExport } from '../export_shape';
import type { MindMap } from '../mindmap';
import { widePicture } from '../test_map';

const appears = <E extends Element = HTMLElement>(selector: string): Promise<E> => vi.waitFor(() => find<E>(selector));
const ofType = (map: MindMap, type: 'relationship' | 'category' | 'floatingidea'): readonly PaperItem[] =>
  map.paperItems.filterByPaperIdAndType(map.model.id, type).models;

test('a colour for a mixed selection is one step, and a tried one leaves nothing behind', async () => {
  const { map, idea, shelves, permit, select, written, travel, undoManager } = await openGarden();
  const items = [idea, shelves, permit];
  const fillOf = (item: PaperItem): string | null => find(`#node-${item.id} .node-svg-shape`).getAttribute('fill');
  const before = items.map(fillOf);
  const tryColour = (): void => {
    const input = find<HTMLInputElement>('.box-colours input');
    input.value = '#102030';
    input.dispatchEvent(new Event('input'));
  };
  select(...items);
  map.commands.styleItems?.(items);
  expect(document.querySelector('.line-colours')).toBeNull();
  tryColour();
  await vi.waitFor(() => expect(items.map(fillOf)).toEqual(items.map(() => '#102030')));
  expect(shelves.get('fillStartColour')).toBeNull();
  map.hidePopovers();
  await vi.waitFor(() => expect(items.map(fillOf)).toEqual(before));
  expect([written(), undoManager.undoStack]).toEqual([[], []]);

  map.commands.styleItems?.(items);
  tryColour();
  for (let times = 0; times < 2; times++) find('.box-colours button:nth-child(6)').click();
  await vi.waitFor(() => expect(items.map(fillOf)).toEqual(items.map(() => nodeColours[5]?.start)));
  expect(undoManager.undoStack).toHaveLength(1);
  await travel('undo');
  expect(items.map(fillOf)).toEqual(before);
});

test('what hangs on a branch with a long name stays where it is when that gets a box, and when it loses it', async () => {
  const { screen, map, add, shelves, nodeOf } = await openGarden({ themeId: 'organic' });
  const long = add(shelves, 'Find out whether the timber yard delivers on Saturdays', { relative: { x: 180, y: 140 } });
  const { x } = nodeOf(add(long, 'Yes', { relative: { x: 180, y: 0 } }));
  expect(map.placeOf(long).x).toBeGreaterThan(350);
  screen.show(new StyleTab({ entityManager: screen.entityManager, models: [long] }));
  for (const [sample, isLine] of [
    [2, false],
    [1, true],
  ] as const) {
    find(`.box-shapes button:nth-child(${sample})`).click();
    await vi.waitFor(() => expect(nodeOf(long).organic).toBe(isLine));
    expect(nodeOf(long).allChildren.map((child) => Math.round(child.x))).toEqual([Math.round(x)]);
  }
});

test('a look is handed down here at once, while the service is only told to do the same', async () => {
  const { screen, shelves, boards, written, undoManager } = await openGarden();
  screen.changeElsewhere(shelves, { fillStartColour: '#102030' });
  screen.show(new StyleTab({ entityManager: screen.entityManager, models: [shelves] }));
  find('#propagateStyleButton').click();
  expect(boards.get('fillStartColour')).toBe('#102030');
  await vi.waitFor(() =>
    expect(screen.sent.at(-1)).toMatchObject({ type: 'CASCADE_STYLES', data: { paperItemId: shelves.id } }),
  );
  expect(written().map(({ data }) => 'id' in data && data.id)).toEqual([shelves.id]);
  expect(undoManager.undoStack).toHaveLength(1);
});

test('names that get the box of the branch above them hide no lines from then on, until an undo', async () => {
  const { screen, shelves, boards, written, travel } = await openGarden({ themeId: 'organic' });
  screen.changeElsewhere(shelves, { boxShape: 'rounded' });
  screen.show(new StyleTab({ entityManager: screen.entityManager, models: [shelves] }));
  find('#propagateStyleButton').click();
  expect(boards.attributes).toMatchObject({ boxShape: 'rounded', clearOfLines: true });
  await vi.waitFor(() => expect(screen.sent.at(-1)?.type).toBe('CASCADE_STYLES'));
  expect(written().map(({ data }) => 'id' in data && data.id)).toEqual([shelves.id]);
  await travel('undo');
  expect([boards.get('boxShape'), boards.get('clearOfLines')]).toEqual([null, undefined]);
});

test('a relationship follows its ends, hides with them, is labelled in place and deleted after a question', async () => {
  const { screen, map, shelves, boards, permit, written } = await openGarden();
  map.commands.addRelationship?.(boards, permit);
  const [line] = ofType(map, 'relationship');
  if (!line) throw new Error('No relationship');
  const pathOf = (): string | null | undefined => document.querySelector('.relationship .line')?.getAttribute('d');
  const first = await vi.waitUntil(pathOf);
  screen.changeElsewhere(permit, { nodeWidth: 'large-w' });
  await vi.waitFor(() => expect(pathOf()).not.toBe(first));

  map.commands.edit?.(line);
  await userEvent.keyboard('needs{Enter}');
  await vi.waitFor(() => expect(find('.relationship text').textContent).toBe('needs'));
  map.commands.edit?.(line);
  await userEvent.keyboard('{Enter}');
  expect(written()).toHaveLength(2);

  screen.changeElsewhere(shelves, { collapsed: true });
  await vi.waitFor(() => expect(pathOf()).toBeUndefined());
  map.commands.deleteItems?.([line]);
  await page.getByRole('button', { name: 'Yes, delete Relationship' }).click();
  await vi.waitFor(() => expect(document.querySelector('.relationship')).toBeNull());
});

test('the bend of a relationship on an organic map is dragged, and stays where it is when the line is reversed', async () => {
  const { map, boards, books, select } = await openGarden({ themeId: 'organic' });
  select();
  map.commands.addRelationship?.(boards, books);
  expect(map.getSelectionModels()).toEqual([]);
  const [line] = ofType(map, 'relationship');
  select(...(line ? [line] : []));
  const handle = await appears('.relationship .control-point');
  const { x, y } = handle.getBoundingClientRect();
  await new TestMouse().drag(handle, { x: x + 45, y: y + 35 });
  await vi.waitFor(() => expect(line?.get('controlPoints')).toHaveLength(1));
  const placeOf = (): number => Number(find('.relationship .control-point').getAttribute('cx'));
  const dragged = placeOf();
  if (line) map.commands.showDetails?.(line, 'connections');
  find('.item-connections > .btn').click();
  map.flushLayout();
  expect(line?.get('sourceId')).toBe(books.id);
  expect(Math.abs(placeOf() - dragged)).toBeLessThan(2);
});

test('members that hang together share an outline', async () => {
  const { shelves, boards, paint, permit, books, nodeOf } = await openGarden();
  const partsOf = (...items: PaperItem[]): string[] =>
    partitionNodes(items.map(nodeOf)).map((part) => part.map(({ model }) => model.getText()).join());
  expect(partsOf(paint, books, boards)).toEqual(['Books', 'Boards,Paint']);
  expect(partsOf(permit, paint, shelves)).toEqual(['Shelves,Permit,Paint']);
  expect(partsOf(boards, permit)).toEqual(['Permit', 'Boards']);
});

test.each(['box', 'organic'])(
  'in the style "%s" a category encloses its members, is renamed, and goes with the last',
  async (themeId) => {
    const { screen, map, boards, paint, nodeOf, undoManager, travel } = await openGarden({ themeId });
    map.commands.addCategory?.([boards, paint]);
    const [category] = ofType(map, 'category');
    if (!category) throw new Error('No category');
    const encloses = ({ cx: x, y }: { cx: number; y: number }): boolean =>
      find<SVGPathElement>('.category-path[d]').isPointInFill({ x, y });
    screen.changeElsewhere(paint, { nodeWidth: 'large-w', relative: { x: 400, y: 200 } });
    map.flushLayout();
    await vi.waitFor(() =>
      expect([boards, paint, map.getCentralIdea() ?? paint].map(nodeOf).map(encloses)).toEqual([true, true, false]),
    );

    map.commands.edit?.(category);
    await vi.waitUntil(() => document.activeElement?.matches('.editable-input'));
    await userEvent.keyboard(' Wood {Enter}');
    await vi.waitFor(() => expect(find('.category-heading').textContent).toBe('Wood'));
    const removeOne = () => page.getByRole('button', { name: 'Remove from category' }).first().click();
    await removeOne();
    const steps = undoManager.undoStack.length;
    await removeOne();
    expect([document.querySelector('.category, .category-members'), undoManager.undoStack.length]).toEqual([
      null,
      steps + 1,
    ]);
    await travel('undo');
    expect(ofType(map, 'category').map((each) => each.getCategoryMembers())).toEqual([[paint.id]]);
  },
);

test('the branches offered for a category go on to the last one, and the list stays where it is', async () => {
  const { map, screen, boards, books, permit, add } = await openGarden();
  screen.changeElsewhere(permit, { collapsed: true });
  for (let count = 1; count <= 130; count++) add(permit, `Form ${count}`);
  map.commands.addCategory?.([boards]);
  const [category] = ofType(map, 'category');
  if (category) map.commands.editCategory?.(category);
  await page.getByRole('button', { name: 'Add branches' }).click();
  const { x, y } = find('.category-members').getBoundingClientRect();
  const put = (name: string): Promise<void> =>
    page.getByRole('listitem').filter({ hasText: name }).getByRole('button', { name: 'Add to category' }).click();
  await put('Books');
  await vi.waitUntil(
    () => category && (map.getClientRect(category)?.x ?? x) < (map.getClientRect(boards)?.x ?? 0) - 50,
  );
  expect(books.getCategoryModels(screen.entityManager).isEmpty()).toBe(false);
  // The map makes room for another name of the category.
  const place = map.getClientRect(boards)?.y;
  await put('Paint');
  await vi.waitUntil(() => map.getClientRect(boards)?.y !== place);
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  expect(find('.category-members').getBoundingClientRect()).toMatchObject({ x, y });
  await vi.waitFor(() => {
    find('.category-members .rows').scrollTo(0, 1e6);
    expect(find('.category-member:last-child').textContent).toContain('Form 130');
  });
});

test('the panel of a category stays at it while others add branches above', async () => {
  const { map, screen, idea, boards, paint } = await openGarden();
  map.commands.addCategory?.([boards, paint]);
  const [category] = ofType(map, 'category');
  if (category) map.commands.editCategory?.(category);
  const panel = await appears('.category-members');
  await vi.waitUntil(() => panel.getBoundingClientRect().y > (map.getClientRect(paint)?.y ?? Infinity));
  const { y } = panel.getBoundingClientRect();
  const place = map.getBoundsForModel(boards)?.y ?? 0;
  for (let count = 0; count < 8; count++) screen.aBranch(idea, 'Above', { listPosition: count - 100 });
  await vi.waitUntil(() => (map.getBoundsForModel(boards)?.y ?? 0) > place + 100);
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  // It may still be opening.
  expect(Math.abs(panel.getBoundingClientRect().y - y)).toBeLessThan(20);
});

test('"Go to branch" shows the branch beside the panel of its category, which stays for the next press', async () => {
  const { map, boards, paint } = await openGarden();
  map.commands.addCategory?.([boards, paint]);
  const [category] = ofType(map, 'category');
  if (category) map.commands.editCategory?.(category);
  map.centreOnNode(paint, false);
  const go = page.getByRole('listitem').filter({ hasText: 'Paint' }).getByRole('button', { name: 'Go to branch' });
  await go.hover();
  const panel = find('.item-popover').getBoundingClientRect();
  await go.click();
  const isBeside = ({ left = 0, right = 0 }: Partial<DOMRect> = {}): boolean =>
    left > panel.right || right < panel.left;
  await vi.waitFor(() => expect(isBeside(map.getClientRect(paint))).toBe(true));
  expect(find('.item-popover').getBoundingClientRect()).toEqual(panel);
});

test('a category has a bold name, also when that is underlined', async () => {
  const { map, boards, paint } = await openGarden({ themeId: 'organic' });
  map.commands.addCategory?.([boards, paint]);
  const [category] = ofType(map, 'category');
  if (category) map.commands.showDetails?.(category, 'text');
  await page.getByRole('button', { name: 'Underline' }).click();
  expect(category?.getTextProperties().style).toBe('bold underline');
});

test('an export has the outline of a category, and the room for its name goes with the category', async () => {
  const { screen, map, boards, paint, nodeOf } = await openGarden({ themeId: 'box' });
  map.commands.addCategory?.([boards, paint]);
  await shapeForExport(map, {});
  expect(document.querySelector('.category-path[d]')).not.toBeNull();
  const roomAbove = (): number[] => {
    map.flushLayout();
    return [boards, paint].map((item) => nodeOf(item).room.above);
  };
  expect(roomAbove()).toEqual([34, 0]);
  for (const category of ofType(map, 'category')) category.removeCategoryMember(screen.entityManager, boards.id);
  await vi.waitFor(() => expect(roomAbove()).toEqual([0, 34]));
  for (const category of ofType(map, 'category')) category.updateProperty(screen.entityManager, 'deleted', true);
  await vi.waitFor(() => expect(roomAbove()).toEqual([0, 0]));
});

test('marks count what an item holds, show it under the pointer, and lead to it', async () => {
  const { screen, map, permit } = await openGarden({ voting: true });
  const stamp = { addedBy: 'ben', addedAt: '2024-05-02T09:00:00.000Z' };
  const [task, archived] = [screen.aTask({}), screen.aTask({ status: 'ARCHIVED' })];
  screen.changeElsewhere(permit, {
    description: 'Ask<br>\t<b>twice</b>',
    comments: ['a', 'b'].map((_id) => ({ _id, ...stamp, text: 'x', attachments: [], notifiedUsers: [] })),
    reactions: ['👍', '🎉', '🌱', '🐝', '🍋'].map((emoji) => ({ ...stamp, emoji })),
    linkedEntities: [task.id, task.id, archived.id, 'unknown'].map((entityId) => ({ entityId, entityType: 'TASK' })),
  });
  const labels = (): (string | null)[] =>
    [...document.querySelectorAll('[data-mark]')].map(({ ariaLabel }) => ariaLabel);
  await vi.waitFor(() => expect(labels()).toEqual(['Open tasks: 1', 'Comments: 2', 'Notes', 'Votes: 1', 'Reactions']));
  expect(document.querySelectorAll('.reaction-indicator img')).toHaveLength(3);
  expect((await screen.call('tasks/by-ids')).body).toMatchObject({ taskIds: ['unknown'] });

  await userEvent.hover(find('.note-indicator'));
  expect((await appears('.notes-preview')).innerText).toBe('Ask\n\ttwice');
  screen.changeElsewhere(permit, { description: 'Granted' });
  expect(document.querySelector('.notes-preview')).toBeNull();

  const shown = vi.fn();
  map.listenTo(Events, 'newSidebar/show', shown);
  find('.comment-indicator').click();
  find('.vote-indicator').click();
  expect(shown).toHaveBeenCalledExactlyOnceWith(permit, { editorTabId: 'comment' });
  expect(permit.getVotes(screen.entityManager)).toEqual(['other', 'self']);
});

test('a picture on a line takes its proportions without a write, and is sized by a fast pull', async () => {
  const { screen, map, add, permit, select, written } = await openGarden({ themeId: 'organic' });
  const coverImage = { largeUrl: widePicture, smallUrl: null };
  screen.changeElsewhere(permit, { coverImage });
  select(permit);
  await vi.waitFor(() => expect(find('.branch-image').style.height).toBe('37.5px'));
  expect([permit.get('coverImage')?.width, written()]).toEqual([undefined, []]);
  // Once it has been seen, it has its room before it loads.
  const again = add(permit, 'Again', { coverImage });
  expect(map.layout.lookupNode(again.id)?.branchShape?.imageBounds?.height).toBe(37.5);
  const [mouse, corner] = [new TestMouse(), find('.image-control[data-index="3"]')];
  const { x, y, width } = corner.getBoundingClientRect();
  await mouse.press(corner);
  await mouse.move({ x: x + width / 2 + 150, y }, 1);
  await mouse.release();
  await vi.waitFor(() => expect(Math.round(permit.get('coverImage')?.height ?? 0)).toBe(75));
});

test('an emoji on the empty map makes one floating idea in one step; on a central idea it takes the place of the sticker', async () => {
  const { screen, map, idea, travel } = await openGarden();
  const emoji = { native: '🐝', colons: ':bee:' };
  map.commands.setCoverEmoji?.({ at: { x: 200, y: 200 } }, emoji);
  expect(ofType(map, 'floatingidea').map(({ attributes }) => attributes)).toMatchObject([
    { width: 250, coverImage: { imageStyle: 'stretch', imageSize: 'giant' } },
  ]);
  await travel('undo');
  expect(ofType(map, 'floatingidea')).toEqual([]);

  screen.changeElsewhere(idea, { sticker: 'rocket' });
  await appears('.node-sticker img');
  map.selectionHandler.selectModels([idea]);
  map.commands.setCoverEmoji?.({ item: idea }, emoji);
  await appears('.image-editor');
  await vi.waitFor(() => expect(document.querySelector('.node-sticker')).toBeNull());
});

test('all pasted files go to the selected branch, unless they are pasted into a field', async () => {
  const { screen, map, permit, select } = await openGarden();
  const pasteInto = (target: Element): void => {
    const clipboardData = new DataTransfer();
    for (const name of ['plan.pdf', 'list.txt']) clipboardData.items.add(new File(['x'], name));
    target.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  };
  select(permit);
  pasteInto(screen.show(new View(document.createElement('input'))).el);
  pasteInto(map.focusEl);
  const uploads = (): unknown[] => screen.calls.filter(({ url }) => url.pathname.includes('upload'));
  await vi.waitUntil(() => uploads().length > 1);
  expect(uploads()).toHaveLength(2);
});

test('of files pasted at the edge of a map all pictures come into sight, side by side and in one step, and the others are named', async () => {
  const { screen, map, permit, books, select, travel } = await openGarden();
  const nextUpload = holdUploads(screen);
  map.deselectAllModels();
  map.lastPress = { clientX: innerWidth, clientY: innerHeight };
  paste(map.focusEl, [await aPicture('shed.png'), aFile('plan.pdf'), await aPicture('pond.png')]);
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('attach plan.pdf');
  await page.getByRole('button', { name: 'Ok', exact: true }).click();
  (await nextUpload()).end();
  const second = await nextUpload();
  expect(ofType(map, 'floatingidea')).toEqual([]);
  second.end();
  await vi.waitUntil(() => ofType(map, 'floatingidea').length);
  const [shed, pond] = ofType(map, 'floatingidea');
  // Whichever was ready first went up first.
  const addresses = new Set([shed, pond].map((idea) => idea?.get('coverImage')?.largeUrl));
  expect(addresses).toEqual(new Set(['https://files.test/1', 'https://files.test/2']));
  expect((pond?.getX() ?? 0) - (shed?.getX() ?? 0)).toBeGreaterThan(250);
  const { right = Infinity, bottom = Infinity } = (pond && map.getClientRect(pond)) ?? {};
  expect([right < innerWidth, bottom < innerHeight]).toEqual([true, true]);
  await travel('undo');
  expect(ofType(map, 'floatingidea')).toEqual([]);

  select(permit, books);
  paste(map.focusEl, [aFile('plan.pdf'), aFile('list.txt')]);
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('attach plan.pdf and list.txt');
});

test('cut in the more tab takes the item that is shown, not the selected one', async () => {
  const { screen, books, permit, select } = await openGarden();
  select(books);
  screen.show(new MoreTab({ entityManager: screen.entityManager, model: permit }));
  find('[data-action="branch-cut"]').click();
  expect([permit.isDeleted(), books.isDeleted()]).toEqual([true, false]);
});
