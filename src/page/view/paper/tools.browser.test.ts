/*
 * Tries the tools around a map in a real browser: context menu, markers for selecting several
 * branches, level columns, clean-up, style chooser, options, live share, speed keys and
 * sub-header. Each test opens a small map of its own, often with a role that limits what may be
 * done, and then acts through the pointer, the keys, commands or events. Results are read from the
 * page, from the models or from the messages that were sent. Geometry matters in many tests, so
 * the map is scrolled to a known place before a point is pressed.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Events } from '../../base/halvoran/events';
import { TestMouse } from '../../kit/drag/test_mouse';
import type { PaperItem } from '../../model/paper_item';
import '../../styles';
import { overlaps } from '../project_board/canvas/geometry';
import { snapWidth } from './columns/column';
import { toggleLiveShare } from './header/live_share';
import { StyleChooser } from './header/style_chooser';
import type { MindMap } from './mindmap';
import { showCategoryButton, showConnectionButton } from './multiselect_toolbar';
import { SubHeader } from './sub_header';
import { openMap } from './test_map';

/**
 * Waits for the element to appear, as menus and toolbars are drawn some time after the event that
 * opens them, and gives the first match in the whole document.
 */
const find = (selector: string): Promise<HTMLElement> =>
  vi.waitUntil(() => document.querySelector<HTMLElement>(selector));
const boxOf = (item: PaperItem): Promise<HTMLElement> => find(`#node-${item.id}`);
const entry = (name: string) => page.getByRole('menuitem', { name });
const rightClick = async (item: PaperItem): Promise<void> => userEvent.click(await boxOf(item), { button: 'right' });

/** A disabled entry stands in brackets. */
const offered = (): string[] =>
  [...document.querySelectorAll('.context-menu .menu-item')].map((item) => {
    const label = item.querySelector('.clip')?.textContent ?? '';
    return item.matches('.disabled') ? `(${label})` : label;
  });

/**
 * Takes away the map's own commands and puts in five mocks. The menu then depends on these alone,
 * and a test can see what was called without anything being edited.
 */
function provideEditing(map: MindMap) {
  const commands = { edit: vi.fn(), cut: vi.fn(), copy: vi.fn(), paste: vi.fn(), deleteItems: vi.fn() };
  // Deletes from the existing object instead of replacing it, so that whoever already holds the
  // commands sees the change.
  for (const name of Object.keys(map.commands)) Reflect.deleteProperty(map.commands, name);
  map.provide(commands);
  return commands;
}

function openOptions(map: MindMap): void {
  // The second argument is the element at which the options open; the map itself serves if there
  // is no zoom button.
  map.model.trigger('subheader:moreButtonClicked', map.el.querySelector('.zoom-fit') ?? map.el);
}

// The central idea can be neither copied nor cut, so these entries are disabled, and it has no
// entry to delete it. A reader gets the link alone, even though the editing commands are provided.
test.each([
  ['ADMIN', 'branch', ['Edit', 'Copy', 'Cut', 'Paste', 'Copy branch link', 'Delete']],
  ['ADMIN', 'central idea', ['Edit', '(Copy)', '(Cut)', 'Paste', 'Copy branch link']],
  ['READ_ONLY', 'branch', ['Copy branch link']],
] as const)('a right click by %s on a %s selects it and offers what may be done', async (role, target, expected) => {
  const { map, idea, add } = await openMap({}, role);
  provideEditing(map);
  const branch = add(idea, 'Shelves');
  const item = target === 'branch' ? branch : idea;
  await rightClick(item);
  // The menu works on the selection, so the click has to select its target first.
  expect(map.getSelectionModels()).toEqual([item]);
  expect(offered()).toEqual(expected);
});

test('the menu runs its entry and gives the keys back; another selection closes it', async () => {
  const { map, idea, add } = await openMap();
  const { deleteItems } = provideEditing(map);
  const branch = add(idea, 'Shelves');
  await rightClick(branch);
  await entry('Delete').click();
  // The nesting reads from outside in: one call, with one argument, which is a list holding the
  // branch.
  expect(deleteItems.mock.calls).toEqual([[[branch]]]);
  // Without the focus back on the map, the next key press would not reach it.
  expect(document.activeElement).toBe(map.focusEl);
  await rightClick(branch);
  map.selectionHandler.selectModel(idea);
  // Checked at once and without polling: the menu must be gone as soon as the selection changes.
  expect(offered()).toEqual([]);
});

test("the keys reach a category of the task bar's board, which takes a task named after the branch", async () => {
  const { screen, map, idea, add } = await openMap();
  const board = screen.aBoard('PROJECT');
  const group = screen.aGroup(board, { name: 'Wood' });
  // An archived group must not be offered, so the submenu below shows "Wood" alone.
  screen.aGroup(board, { name: 'Old', archived: true });
  // Gives the group the count of 1 that stands behind its name.
  screen.aTask({ projectId: board.id, groupId: group.id });
  map.updateSettings('taskBarProjectId', board.id);
  await rightClick(add(idea, 'Shelves'));
  // Focus without a click, so that from here on the keys do all the work.
  entry('Copy as task to').element().focus();
  await userEvent.keyboard('{ArrowRight}');
  // White space is dropped because name and count are separate elements.
  expect((await find('.sub-menu')).textContent.replaceAll(/\s/g, '')).toBe('Wood(1)');
  await userEvent.keyboard('{Enter}');
  const tasks = screen.entityManager.getCollection('TASK').filterByGroupId(group.id).models;
  expect(tasks.map((task) => task.get('name'))).toEqual(['Buy wood', 'Shelves']);
  // Choosing an entry in the submenu has to close the whole menu and not just the submenu.
  expect(document.querySelector('.dropdown-menu')).toBeNull();
});

test('markers add to the selection, and "Select children" takes only what shows', async () => {
  const { map, idea, add } = await openMap();
  const shelves = add(idea, 'Shelves');
  // "Paint" is collapsed, so "Green" below it is not drawn and must stay out of the selection.
  const [boards, paint] = [add(shelves, 'Boards'), add(shelves, 'Paint', { collapsed: true })];
  add(paint, 'Green');
  // Brings all branches into the window, as the pointer can reach only what is drawn there.
  map.scroller.fit(false);
  map.deselectAllModels();
  await userEvent.hover(await boxOf(shelves));
  // The marker comes up when the pointer rests on the branch, hence the hover before it.
  await userEvent.click(await find(`#multi-selector-${shelves.id}`));
  expect(map.getSelectionModels()).toEqual([shelves]);
  await userEvent.click(await find('#select-descendants-button'));
  expect(map.getSelectionModels()).toEqual([shelves, boards, paint]);
  await expect.element(page.getByText('3 selected')).toBeVisible();
  // A marker works as a switch: pressed on a selected branch, it takes that branch out and leaves
  // the rest.
  await userEvent.click(await find(`#multi-selector-${boards.id}`));
  expect(map.getSelectionModels()).toEqual([shelves, paint]);
  // While somebody presents, the toolbar must be out of the way although two branches are still
  // selected.
  map.updateSettings('presenterActive', true);
  await expect.element(await find('#multi-select-toolbar-container')).not.toBeVisible();
});

test('a marker that goes from under the pointer leaves the buttons of other branches', async () => {
  const { map, idea, add } = await openMap();
  const shelves = add(idea, 'Shelves');
  const [boards] = [add(shelves, 'Boards'), add(shelves, 'Paint')];
  map.selectionHandler.selectModels([shelves]);
  const marker = await find(`#multi-selector-${shelves.id}`);
  // Starts the marker's wait as a resting pointer would. The marker then vanishes without the
  // pointer ever leaving it, so no leaving event can end that wait.
  marker.dispatchEvent(new PointerEvent('pointerover', { bubbles: true }));
  map.selectionHandler.selectModels([boards]);
  await vi.waitUntil(() => !marker.isConnected);
  // Longer than a marker waits before it offers anything.
  await new Promise((resolve) => setTimeout(resolve, 500));
  // If the wait of the vanished marker still ran out, it would put its own offer in place of the
  // buttons of "Boards".
  await expect.element(await find('#addChildRight')).toBeVisible();
});

test('the number of a level gives way to ideas that lie under it', async () => {
  const { map, idea, add } = await openMap();
  const branches = Array.from({ length: 12 }, (_, at) => add(idea, `Shelf ${at}`));
  const givingWay = (): number => map.el.querySelectorAll('.map-column.gives-way').length;
  map.scroller.fit(false);
  // With the whole map fitted into the window no idea lies under a number, which is the state to
  // compare with.
  expect(givingWay()).toBe(0);
  const { left, zoom } = map.getScrollerValues();
  // Bounds are in map units and the scroller counts in pixels, so the top is multiplied by the
  // zoom. This puts the sixth branch at the upper edge, right under the number of its level.
  map.setScrollerValues({ left, top: (map.getBoundsForModel(branches[5] ?? idea)?.y ?? 0) * zoom, zoom });
  // One column gives way, and the others keep their numbers.
  expect(givingWay()).toBe(1);
});

test('a click on the head of a level selects the idea under it', async () => {
  const { map, idea, add } = await openMap();
  const shelves = add(idea, 'Shelves', { relative: { x: 200, y: 0 } });
  map.deselectAllModels();
  // At zoom 1 the branch begins 4 pixels below the upper edge, so the head of its level covers it.
  map.setScrollerValues({ left: -100, top: (map.getBoundsForModel(shelves)?.y ?? 0) - 4, zoom: 1 });
  const { x, y } = (await find('[data-depth="1"] .numbers')).getBoundingClientRect();
  // Makes sure that the point, 8 pixels to the left of the number, hits the head and not the
  // branch itself; otherwise the click would prove nothing.
  expect(document.elementFromPoint(x - 8, y + 8)?.className).toBe('depth-indicator');
  await new TestMouse().click({ x: x - 8, y: y + 8 });
  expect(map.getSelectionModels()).toEqual([shelves]);
});

test('a category takes free branches only, and a connection is offered once in each direction', async () => {
  const { screen, map, idea, add } = await openMap();
  const [a, b, c] = [add(idea, 'A'), add(idea, 'B'), add(idea, 'C')];
  const paperId = map.model.id;
  const floating = screen.put('PAPER_ITEM', { type: 'floatingidea', paperId, text: 'F', relative: { x: 0, y: 300 } });
  // The connection runs from A to B, so the way from B to A is still free.
  screen.put('PAPER_ITEM', { type: 'relationship', paperId, sourceId: a.id, targetId: b.id });
  // C is taken by this category and so cannot join another.
  screen.put('PAPER_ITEM', { type: 'category', paperId, categoryMembers: [c.id] });
  // The first value is for the category, the second for the connection; the order of the items
  // gives the direction.
  const offers = (...items: PaperItem[]) => [showCategoryButton(map, items), showConnectionButton(map, items)];
  expect(offers(a, b)).toEqual([true, false]);
  expect(offers(b, a)).toEqual([true, true]);
  expect(offers(a, c)).toEqual([false, true]);
  // A floating idea rules out both: it is no branch for a category and no end for a connection
  // here.
  expect(offers(a, floating)).toEqual([false, false]);
  // The central idea among the items does not prevent a category of the other two.
  expect(offers(idea, a, b)).toEqual([true, false]);
});

test('a clean-up is one message and one step of undo', async () => {
  const { screen, map, idea, add } = await openMap({ themeId: 'organic' });
  // Away from its usual place and with a bent line, so that a clean-up has both a position and
  // control points to reset.
  const bent = add(idea, 'Shelves', { relative: { x: 700, y: 400 }, controlPoints: [{ x: 50, y: 90 }] });
  add(idea, 'Books', { relative: { x: 300, y: -500 } });
  const before = { place: bent.getPosition(), bends: bent.get('controlPoints') };
  // Has to come before the clean-up, or there would be no step to undo.
  Events.trigger('undo_manager/enable', map.model.id);
  Events.trigger('paper:cleanUp');
  // Updates of single entities are left out of the count. What remains is one message for the
  // whole layout, however many branches moved.
  expect(screen.sent.map(({ type }) => type).filter((type) => type !== 'UPDATE_ENTITY')).toEqual(['UPDATE_LAYOUT']);
  expect(bent.getPosition()).not.toEqual(before.place);
  expect([bent.get('controlPoints'), map.model.getLayoutType()]).toEqual([null, 'PARTIAL']);
  Events.trigger('undo_manager/undo');
  // Place and bends must both come back with the one undo above.
  await expect.poll(() => ({ place: bent.getPosition(), bends: bent.get('controlPoints') })).toEqual(before);
});

test('a clean-up leaves no floating idea under a branch, but for a picture behind several', async () => {
  const { screen, map, idea, add } = await openMap({ themeId: 'organic' });
  const paperId = map.model.id;
  const aFloatingIdea = (x: number, y: number, size: number): PaperItem =>
    screen.put('PAPER_ITEM', {
      type: 'floatingidea',
      paperId,
      relative: { x, y },
      width: size,
      height: size,
      nodeWidth: 'user-w',
      nodeHeight: 'user-h',
    });
  const shelves = add(idea, 'Shelves', { relative: { x: 300, y: 400 } });
  add(idea, 'Books', { relative: { x: 300, y: 500 } });
  // The note is small and stands alone; the picture, at 900 by 900, reaches behind both branches.
  const [note, picture] = [aFloatingIdea(220, -30, 60), aFloatingIdea(150, 300, 900)];
  map.runLayout({ animate: false });
  const places = () => [note, picture].map((item) => item.get('relative'));
  const before = places();
  const isCovered = (): boolean => {
    const [box, branch] = [map.getBoundsForModel(note), map.getBoundsForModel(shelves)];
    // Missing bounds count as covered, so a note that was not laid out cannot pass for a free one.
    return !box || !branch || overlaps(box, branch);
  };
  Events.trigger('undo_manager/enable', map.model.id);
  expect(isCovered()).toBe(false);
  Events.trigger('paper:cleanUp');
  // Bounds come from the layout, so it has to run before the note is compared with the branch.
  map.runLayout({ animate: false });
  // The note is still free and the picture has not moved, since it serves as a background for
  // several branches.
  expect([isCovered(), places()[1]]).toEqual([false, before[1]]);
  // The note itself had to give way, which shows that it did not stay free by chance.
  expect(places()[0]).not.toEqual(before[0]);
  Events.trigger('undo_manager/undo');
  await expect.poll(places).toEqual(before);
});

// Each case has one reason of its own against a clean-up: the style, the role, or a gesture that
// is still going on.
test.each([
  ['a tree', 'box', 'ADMIN', false],
  ['a map that is only read', 'organic', 'READ_ONLY', false],
  ['a map during a drag', 'organic', 'ADMIN', true],
] as const)('%s is not cleaned up', async (_name, themeId, role, isDragging) => {
  const { screen, map, idea, add } = await openMap({ themeId }, role);
  const item = add(idea, 'Shelves');
  // Begins a drag without a pointer; the layout sees a gesture in progress, and moving branches
  // now would disturb it.
  if (isDragging) map.layout.startGesture({ kind: 'drag', item, cancel: vi.fn() });
  // The command may be absent, for instance for a reader, and that is as good as a refusal here.
  map.commands.runLocalCleanup?.();
  expect(screen.sent.filter(({ type }) => type === 'UPDATE_LAYOUT')).toEqual([]);
});

test('the style changes only after a yes', async () => {
  const { map } = await openMap();
  map.model.trigger('stylechooser:styleButtonClicked', 'organic-style-button');
  await page.getByRole('button', { name: 'No, keep view' }).click();
  // After a no the question is gone and the style is still the old one.
  expect(map.hasView('onboarding')).toBe(false);
  expect(map.model.getThemeId()).toBe('box');
  map.model.trigger('stylechooser:styleButtonClicked', 'organic-style-button');
  // The second request replaces the first question. A single yes is then left to press, and it
  // applies to the line style.
  map.model.trigger('stylechooser:styleButtonClicked', 'line-style-button');
  await page.getByRole('button', { name: 'Yes, change' }).click();
  await expect.poll(() => map.model.getThemeId()).toBe('line');
});

// Both styles light up the same button. After a change to "line" and back, that button leads to
// "speed", even for a map that began as "box".
test.each(['speed', 'box'])(
  'a map in the style "%s" that has tried another one gets the look of new maps',
  async (themeId) => {
    const { map } = await openMap({ themeId });
    const chooser = new StyleChooser(map);
    const marked = (): (string | undefined)[] => {
      // The chooser is rendered anew for each reading, so the marks belong to the current style.
      chooser.render();
      return [...chooser.el.querySelectorAll('[aria-current="true"]')].map(({ id }) => id);
    };
    expect([map.model.getThemeId(), marked()]).toEqual([themeId, ['box-style-button']]);
    for (const [buttonId, styleId] of [
      ['line-style-button', 'line'],
      ['box-style-button', 'speed'],
    ] as const) {
      map.model.trigger('stylechooser:styleButtonClicked', buttonId);
      await page.getByRole('button', { name: 'Yes, change' }).click();
      await expect.poll(() => map.model.getThemeId()).toBe(styleId);
      expect(marked()).toEqual([buttonId]);
    }
  },
);

test('in capture mode members choose among the trees: any other map would end it for everybody', async () => {
  const { map } = await openMap({ captureMode: true }, 'DEFAULT');
  const closed = new StyleChooser(map).render().el.querySelectorAll(':disabled');
  // The buttons that stay open are the trees, which can be used without leaving capture mode.
  expect([...closed].map(({ id }) => id)).toEqual(['organic', 'radial', 'capture'].map((id) => `${id}-style-button`));
  map.model.trigger('stylechooser:styleButtonClicked', 'line-style-button');
  await page.getByRole('button', { name: 'Yes, change' }).click();
  // The style changes while capture mode stays on, for this member and for the others.
  await expect.poll(() => [map.model.getThemeId(), map.model.get('captureMode')]).toEqual(['line', true]);
});

test("switching voting off takes the visitors' vote along, in one update", async () => {
  const { screen, map } = await openMap({
    voting: true,
    publicPermissions: { addBranch: true, comment: false, vote: true },
  });
  openOptions(map);
  // Opening the options may send something itself, so the count starts after it.
  const sentBefore = screen.sent.length;
  await userEvent.click(await find('#voting'));
  // Only the vote is withdrawn from visitors; their permission to add branches stays as it was.
  expect(map.model.attributes).toMatchObject({ voting: false, publicPermissions: { addBranch: true, vote: false } });
  // Two attributes change, but one message carries both, so nobody sees voting off with the
  // visitors' vote still on.
  expect(screen.sent).toHaveLength(sentBefore + 1);
});

test('the options show a reader what is theirs to change', async () => {
  const { map } = await openMap({ themeId: 'organic' }, 'READ_ONLY');
  openOptions(map);
  // Disabled rows are left out, so a row that is shown but cannot be used counts as not offered.
  const rows = [...(await find('.option-rows')).querySelectorAll('.menu-item:not(.disabled)')];
  // Asks only that these three are among the rows; others may be there, too.
  expect(rows.map(({ id }) => id)).toEqual(expect.arrayContaining(['show-creators', 'speed-keys', 'navigation-mode']));
  for (const id of ['voting', 'dark-mode', 'auto-layout', 'clean-up'])
    expect(rows.map((row) => row.id)).not.toContain(id);
});

test('a live share begins with the selected branches and is only stopped by its presenter', async () => {
  const { screen, map, idea, add } = await openMap();
  const branch = add(idea, 'Shelves');
  const floating = screen.put('PAPER_ITEM', {
    type: 'floatingidea',
    paperId: map.model.id,
    relative: { x: 0, y: 300 },
  });
  map.selectionHandler.selectModels([branch, floating, idea]);
  toggleLiveShare(map);
  // The floating idea is dropped from the selection, while the branch and the central idea keep
  // their order.
  expect(map.model.getPresentation()).toMatchObject({ presenter: 'ann', selected: [branch.id, idea.id] });
  toggleLiveShare(map);
  expect(map.model.getPresentation()).toBeNull();
  // Puts a second member next to each existing one, a copy with another id and user, so that the
  // new presenter belongs to the map.
  const members = map.model.get('members').flatMap((own) => [own, { ...own, _id: 'member-ben', userId: 'ben' }]);
  map.model.updateLocal(screen.entityManager, 'members', members);
  map.model.updateLocal(screen.entityManager, 'presentation', { presenter: 'ben', followers: [], selected: [] });
  // The same call that stopped the share above must leave it alone now, because somebody else
  // presents.
  toggleLiveShare(map);
  expect(map.model.getPresentation()?.presenter).toBe('ben');
});

// The limits lie between 114 and 115 and between 184 and 185. A width far below the small one,
// such as 20, still gives the small one.
test.each([
  [20, 'SMALL'],
  [114, 'SMALL'],
  [115, 'MEDIUM'],
  [184, 'MEDIUM'],
  [185, 'LARGE'],
])('a level dragged to %i snaps to %s', (width, name) => {
  expect(snapWidth(width)).toBe(name);
});

test('the handle of a left level widens it outwards; a mere press or Escape writes nothing', async () => {
  const { map, idea, add } = await openMap();
  add(idea, 'Shelves', { relative: { x: -200, y: 0 } });
  map.setScrollerValues({ left: -600, top: -200, zoom: 1 });
  const { x, y } = (await find('[data-depth="-1"] .resize-handle')).getBoundingClientRect();
  // The way goes 134 pixels to the left, which is outwards for a level on the left side of the
  // map.
  const [from, to] = [
    { x: x + 14, y: y + 10 },
    { x: x - 120, y: y + 10 },
  ];
  const mouse = new TestMouse();
  // Pressed and released on the spot: no width may be saved for that.
  await mouse.click(from);
  await mouse.press(from);
  await mouse.move(to);
  // Comes while the button is still down, so the release after it must not save the width either.
  await userEvent.keyboard('{Escape}');
  await mouse.release();
  expect(map.model.getLevelWidths()).toEqual({});
  await mouse.drag(from, to);
  // The same way without Escape is saved under the depth of the level, which is negative on the
  // left.
  expect(map.model.getLevelWidths()).toEqual({ '-1': 'LARGE' });
});

test('Tab leads from the handle of a level to its buttons', async () => {
  const { map, idea, add } = await openMap();
  add(add(idea, 'Shelves', { relative: { x: 200, y: 0 } }), 'Oak');
  map.setScrollerValues({ left: -100, top: -200, zoom: 1 });
  (await find('[data-depth="1"] .resize-handle')).focus();
  // Waits for the button before Tab is pressed, since the focus could not go to a button that is
  // not there yet.
  const button = await find('.collapse-level');
  await userEvent.tab();
  expect(document.activeElement).toBe(button);
});

test('the speed keys open again where they were left', async () => {
  await openMap();
  Events.trigger('paper:toggleSpeedKeys');
  const { x, y } = (await find('#speed-keys-container')).getBoundingClientRect();
  // Moves the window by 50 to the right and 40 down, from (30, 20) to (80, 60) within it.
  await new TestMouse().drag({ x: x + 30, y: y + 20 }, { x: x + 80, y: y + 60 });
  Events.trigger('paper:toggleSpeedKeys');
  expect(document.querySelector('#speed-keys-container')).toBeNull();
  Events.trigger('paper:toggleSpeedKeys');
  // The new window must open at the place of the old one plus that shift, although the old element
  // was removed.
  expect((await find('#speed-keys-container')).getBoundingClientRect()).toMatchObject({ x: x + 50, y: y + 40 });
});

test('the sub-header follows the selection and the categories, and leads back to where one came from', async () => {
  const { screen, map, idea, add } = await openMap();
  const { entityManager, model } = map;
  // Where the visitor came from; the way back at the end is built from this type and id.
  const previous = { prevBoardId: 'shed', prevBoardType: 'PROJECT' } as const;
  const strip = screen.show(new SubHeader({ entityManager, model, paperWrapper: { mapView: map }, ...previous }));
  const branch = add(idea, 'Shelves');
  map.selectionHandler.selectModel(branch);
  await expect.element(await find('.selected-idea')).toHaveTextContent('Shelves');

  const category = screen.put('PAPER_ITEM', {
    type: 'category',
    paperId: model.id,
    text: 'Wood',
    categoryMembers: ['gone'],
  });
  // The one member of this category does not exist, so there is nothing to show and the bar stays
  // away.
  expect(strip.render().el.querySelector('.paper-category-bar')).toBeNull();
  // With a member that exists, the bar has to appear by itself, without another call to render.
  screen.changeElsewhere(category, { categoryMembers: [branch.id] });
  (await find('.paper-category-bar')).click();
  await entry('Wood').click();
  // The entry selects the category itself and not the branches in it.
  expect(map.getSelectedModel()).toBe(category);

  const navigate = vi.fn();
  // Catches the navigation as an event, so the test can read its target.
  strip.listenTo(Events, 'router/navigate', navigate);
  (await find('.back-to-board')).click();
  expect(navigate).toHaveBeenCalledWith('projects/shed', { trigger: true });
});
