import { describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Presentation } from '../../../../shared/protocol/fields/entries';
import type { PaperItem } from '../../../model/paper_item';
import { aFile, paste } from '../../attachment/test_uploads';
import { PresentOptions } from '../../slides/present_options';
import { editorEl, openGarden } from '../edit/test_editing';
import { toggleLiveShare } from '../header/live_share';
import type { MindMap } from '../mindmap';
import { stageOf } from './slides';

type Garden = Awaited<ReturnType<typeof openGarden>>;

const click = (name: string): Promise<void> => page.getByRole('button', { name, exact: true }).click();
const selected = (map: MindMap): string[] => map.getSelectionModels().map((item) => item.getText());
const shown = (map: MindMap): string =>
  map.layout.visibleNodes
    .flatMap(({ id, model }) => (map.scene.isShown(id) ? model.getText() : []))
    .sort()
    .join(' ');
const everything = 'Boards Books Garden Paint Permit Shelves';
const patchesOn = ({ screen }: Garden, kind: string): string[] =>
  screen.sent.flatMap((message) =>
    message.type === 'UPDATE_ENTITY' && message.data.type === kind
      ? message.data.patches.map(({ op, path }) => `${op} ${path}`)
      : [],
  );

function join({ screen, map }: Garden, ...names: string[]): void {
  const [own] = map.model.get('members');
  const others = names.flatMap((name) => (own ? { ...own, _id: name, userId: screen.aUser(name).id } : []));
  screen.changeElsewhere(map.model, { members: [...map.model.get('members'), ...others] });
}

function benPresents({ screen, map }: Garden, state: Partial<Presentation> = {}): void {
  const presentation = { presenter: 'ben', followers: [], selected: [], ...map.model.getPresentation(), ...state };
  screen.changeElsewhere(map.model, { presentation });
}

describe('live share', () => {
  test('the presenter writes only what differs, and none of it is a step to undo', async () => {
    const garden = await openGarden();
    const { map, shelves, permit, select, undoManager } = garden;
    toggleLiveShare(map);
    select(shelves, permit);
    await expect.poll(() => map.model.getPresentation()?.selected).toEqual([shelves.id, permit.id]);
    select(permit, shelves);
    map.folds.setAutoCollapse(true);
    await expect.poll(() => map.model.getPresentation()?.autohide).toBe(true);
    await click('Stop sharing');
    const paths = ['', '/selected', '/autohide', ''].map((path) => `UPDATE /presentation${path}`);
    expect(patchesOn(garden, 'PAPER')).toEqual(paths);
    expect(undoManager.hasUndo()).toBe(false);
  });

  test('a follower is led to what is selected, through folds, and gets the whole map back at the end', async () => {
    const garden = await openGarden();
    const { screen, map, shelves, paint, permit } = garden;
    join(garden, 'Ben');
    screen.el.classList.add('window');
    screen.changeElsewhere(shelves, { collapsed: true });
    benPresents(garden, { selected: [paint.id] });
    await click('Follow');
    await expect.poll(() => selected(map)).toEqual(['Paint']);
    expect([shelves.isCollapsed(), garden.undoManager.hasUndo()]).toEqual([false, false]);
    expect(patchesOn(garden, 'PAPER_ITEM')).toEqual(['UPDATE /collapsed']);
    expect(patchesOn(garden, 'PAPER')).toEqual(['ADD /presentation/followers/_p0']);

    benPresents(garden, { selected: [permit.id], autozoom: true, fullscreen: true });
    await expect.poll(() => shown(map)).toBe('Garden Permit');
    expect(screen.el).toHaveClass('presenter-fullscreen');
    screen.changeElsewhere(map.model, { presentation: null });
    await expect.poll(() => shown(map)).toBe(everything);
    expect(screen.el).not.toHaveClass('presenter-fullscreen');
    expect(document.querySelector('.presenter-bar')).not.toBeVisible();
  });

  test('a follower takes over Auto-Focus, stays put when somebody else joins, and has the own view back at the end', async () => {
    const garden = await openGarden();
    const { map, permit, books, select } = garden;
    join(garden, 'Ben', 'Cleo');
    benPresents(garden, { followers: ['ann'], selected: [permit.id], autohide: true });
    await expect.poll(() => selected(map)).toEqual(['Permit']);
    expect([map.autoCollapse, map.settings.autohide]).toEqual([true, undefined]);
    map.scroller.zoomTo(0.5);
    select(books);
    benPresents(garden, { followers: ['ann', 'cleo'] });
    await expect.element(page.getByText('3 / 3')).toBeVisible();
    expect(selected(map)).toEqual(['Books']);
    await click('Stop following');
    await expect.poll(() => map.scroller.zoom).toBeCloseTo(1);
    expect(map.autoCollapse).toBe(false);
  });

  test('only a share whose presenter has left the board can be ended by another member', async () => {
    const garden = await openGarden();
    const { screen, map } = garden;
    join(garden, 'Ben');
    benPresents(garden);
    await expect.element(page.getByText('Ben is live sharing')).toBeVisible();
    expect(document.querySelector('.presenter-bar .stop')).toBeNull();
    screen.changeElsewhere(map.model, { members: map.model.get('members').slice(0, 1) });
    await click('Stop sharing');
    expect(map.model.getPresentation()).toBeNull();
  });

  test('the chat of the followers is made once', async () => {
    const garden = await openGarden();
    join(garden, 'Ben', 'Cleo');
    toggleLiveShare(garden.map);
    for (const label of ['Create group chat', 'Open group chat']) {
      await click('1 / 3 members follow');
      await click(label);
    }
    const chats = garden.screen.entityManager.getCollection('DISCUSSION').models;
    expect(chats.map((chat) => chat.get('members').length)).toEqual([3]);
  });
});

test('slides uncover the map one by one, and the end brings back all of it and the zoom', async () => {
  const { map, screen, paint, books, select, written } = await openGarden();
  const props = { board: map.model, entityManager: screen.entityManager, stage: stageOf(map) };
  map.renderComponent({ container: document.createElement('div'), component: PresentOptions, props }).setExpanded(true);
  for (const item of [paint, books]) {
    select(item);
    await click('Add a slide from the selection');
  }
  map.setScrollerValues({ ...map.getScrollerValues(), zoom: 0.8 });
  await click('Start presenting');
  expect(shown(map)).toBe('Garden Paint Shelves');
  await userEvent.keyboard('{ArrowRight}');
  expect([shown(map), selected(map)]).toEqual(['Books Garden Paint Shelves', ['Books']]);
  // A presenter's remote has keys for "back" and for a black screen.
  await userEvent.keyboard('b.{Enter}{Delete}{F2}{Control>}x{/Control}{Backspace}');
  expect([selected(map), written(), editorEl()]).toEqual([['Paint'], [], null]);
  const isLeftAlone = paste(map.focusEl, [aFile('plan.txt')]);
  expect(isLeftAlone).toBe(true);
  await userEvent.keyboard('{Escape}');
  expect([shown(map), map.settings.presenterActive]).toEqual([everything, false]);
  expect(map.scroller.zoom).toBeCloseTo(0.8);
});

test('a category or relationship is presented with what it joins', async () => {
  const { map, screen, boards, paint, books, select } = await openGarden();
  const paperId = map.model.id;
  const props = { board: map.model, entityManager: screen.entityManager, stage: stageOf(map) };
  map.renderComponent({ container: document.createElement('div'), component: PresentOptions, props }).setExpanded(true);
  const category = screen.put('PAPER_ITEM', { type: 'category', paperId, categoryMembers: [boards.id, paint.id] });
  const ends = { sourceId: books.id, targetId: paint.id };
  for (const item of [category, screen.put('PAPER_ITEM', { type: 'relationship', paperId, ...ends })]) {
    select(item);
    await click('Add a slide from the selection');
  }
  const pictures = [...document.querySelectorAll('.slide .lit')].map((path) => path.getAttribute('d'));
  expect(pictures.map((lines) => lines?.match(/M/g)?.length)).toEqual([2, 2]);
  await click('Start presenting');
  expect([shown(map), selected(map)]).toEqual(['Boards Garden Paint Shelves', ['Boards', 'Paint']]);
  await userEvent.keyboard('{ArrowRight}');
  expect(selected(map)).toEqual(['Books', 'Paint']);
  await userEvent.keyboard('{Escape}');
  select(category);
  toggleLiveShare(map);
  expect(map.model.getPresentation()?.selected).toEqual([boards.id, paint.id]);
  const opacityOf = ({ id }: PaperItem): string | undefined => map.scene.getView(id)?.el.style.opacity;
  await expect.poll(() => [boards, paint, books].map(opacityOf)).toEqual(['', '', '0.5']);
});

describe('bookmarks', () => {
  const mark = async ({ select }: Garden, ...items: PaperItem[]): Promise<void> => {
    for (const item of items) {
      select(item);
      await userEvent.keyboard('{Control>}d{/Control}');
    }
  };

  test('go round in their order, and what was not written yet is written when the map closes', async () => {
    const garden = await openGarden();
    const { map, paint, books, permit, screen } = garden;
    await mark(garden, paint, permit, books, paint);
    screen.changeElsewhere(permit, { deleted: true });
    const visited = [];
    for (const key of ['{PageDown}', ' ', '{PageUp}']) {
      await userEvent.keyboard(key);
      visited.push(...selected(map));
    }
    expect(visited).toEqual(['Books', 'Paint', 'Books']);
    await mark(garden, garden.shelves);
    map.remove();
    expect(map.settings.bookmarks).toEqual([paint.id, books.id, garden.shelves.id]);
  });

  test('"add all" goes clockwise, each branch before those below it', async () => {
    await openGarden();
    await click('Bookmarks');
    await click('Add all branches');
    const names = [...document.querySelectorAll('.bookmark-item > .name')].map((el) => el.textContent);
    expect(names).toEqual(['Garden', 'Shelves', 'Boards', 'Paint', 'Permit', 'Books']);
  });

  test('are presented without an edit by any key, and Backspace goes back', async () => {
    const garden = await openGarden();
    const { map, paint, books, written } = garden;
    await mark(garden, books, paint);
    await click('Start presenting');
    await userEvent.keyboard('b{Enter}{Delete}');
    expect([selected(map), editorEl()]).toEqual([['Paint'], null]);
    await userEvent.keyboard('{Backspace}');
    expect([selected(map), written()]).toEqual([['Books'], []]);
    // There it goes on when the map is opened again.
    map.remove();
    expect(map.settings.lastSelected).toEqual([books.id]);
  });

  test('are not presented while one is folded away, and an edit ends the presentation', async () => {
    const garden = await openGarden();
    const { map, screen, shelves, paint, books } = garden;
    await mark(garden, books, paint);
    map.folds.collapseItem(shelves);
    await click('Start presenting');
    await click('Ok');
    await vi.waitUntil(() => !document.querySelector('.modal'));
    expect([map.presentingBookmarks, shelves.isCollapsed()]).toEqual([false, false]);
    await click('Books');
    await click('Start presenting');
    expect(shown(map)).toBe('Books Garden');
    screen.changeElsewhere(paint, { text: 'Varnish' });
    await expect.element(page.getByText('please restart your presentation')).toBeVisible();
    expect(map.scene.isShown(paint.id)).toBe(true);
    await click('Ok');
  });
});
