import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Alert } from '../../base/alert/alert';
import { contrastOf } from '../../base/luminance/util';
import { Events } from '../../base/halvoran/events';
import { isInside } from '../../canvas/scroller/idea_scroller';
import { TestMouse } from '../../kit/drag/test_mouse';
import type { AnyEntity } from '../../collection/entities';
import type { PaperItem } from '../../model/paper_item';
import { startScreen } from '../../test_screen';
import { TextUtils } from '../../tvl/renderer/shape/core/text_utils';
import { MindMap } from './mindmap';
import { inOneStep } from './edit/step';
import { openMap, widePicture } from './test_map';

const mouse = new TestMouse();
const textsOf = (items: readonly PaperItem[]): string[] => items.map((item) => item.getText());
const shown = (map: MindMap): string[] => textsOf(map.layout.visibleNodes.map(({ model }) => model));

function elementOf(map: MindMap, item: PaperItem, part?: string): HTMLElement {
  const view = map.scene.getView(item.id);
  const el = part ? view?.el.querySelector<HTMLElement>(part) : view?.el;
  if (!el) throw new Error(`${item.getText()} shows no ${part ?? 'view'}`);
  return el;
}

function isInSight(map: MindMap, item: PaperItem): boolean {
  const bounds = map.getBoundsForModel(item);
  return bounds !== undefined && isInside(bounds, map.scroller.getVisibleRect());
}

/** Small enough for all of a few branches to be in the window of the tests. */
function zoomOut(map: MindMap, idea: PaperItem): void {
  map.setScrollerValues({ left: 0, top: 0, zoom: 0.31 });
  map.centreOnNode(idea, false);
}

test('a map opens at its central idea, which a screen reader hears, and shows texts as text', async () => {
  const { map, idea, add } = await openMap();
  expect(map.getSelectionModels()).toEqual([idea]);
  expect(isInSight(map, idea)).toBe(true);
  const twig = add(add(idea, 'Shelves'), '<b>&amp;</b>');
  map.selectionHandler.selectModel(twig, { centre: true, pan: true });
  expect(elementOf(map, twig, '.header-text-container').textContent).toBe('<b>&amp;</b>');
  const entry = document.getElementById(map.focusEl.getAttribute('aria-activedescendant') ?? '');
  expect([entry?.textContent, entry?.ariaLevel]).toEqual(['<b>&amp;</b>', '3']);
});

test.each(['tab\tand\ttab', '☎ 1️⃣ ✔'])('"%s" is as wide as the layout counts on', async (text) => {
  const { map, idea, add } = await openMap();
  const item = add(idea, text);
  map.centreOnNode(item, false);
  const drawn = elementOf(map, item, '.header-text-container > div').getBoundingClientRect();
  const width = map.layout.lookupNode(item.id)?.label.width ?? 0;
  expect(drawn.width / map.scroller.zoom).toBeCloseTo(width, 0);
});

test.each([
  ['in dark mode', { dark: true }],
  ['on a dark ground', { backgroundColor: '#1D2B4F' }],
])('the names of a line map can be read %s, and take their lines’ colours', async (_, ground) => {
  const { map, idea, add } = await openMap({ themeId: 'line', ...ground });
  const items = ['One', 'Two', 'Three', 'Four'].flatMap((name) => {
    const main = add(idea, name);
    return [main, add(main, `${name} more`)];
  });
  const chosen = add(idea, 'Chosen', { textColour: '#1F58B2' });
  map.drawForExport(undefined);
  const colourOf = (item: PaperItem): string =>
    getComputedStyle(elementOf(map, item, '.header-text-container > div')).color;
  const faint = items.filter((item) => contrastOf(colourOf(item), map.backgroundColour) < 4.5);
  expect(textsOf(faint)).toEqual([]);
  expect(items.map(colourOf)).toContain('rgb(105, 170, 255)');
  expect(colourOf(chosen)).toBe('rgb(31, 88, 178)');
});

test.each([
  ['#FFFFFF', 'rgb(31, 88, 178)'],
  ['#5B84C8', 'rgb(58, 58, 60)'],
])('on the light ground %s the names of a line map are %s', async (backgroundColor, colour) => {
  const { map, idea, add } = await openMap({ themeId: 'line', backgroundColor });
  const name = elementOf(map, add(idea, 'One'), '.header-text-container > div');
  expect(getComputedStyle(name).color).toBe(colour);
});

test.each(['line', 'organic'])(
  'what is exported in the style "%s" has no lines that can’t be seen',
  async (themeId) => {
    const { screen, map, idea, add } = await openMap({ themeId });
    const [one, two] = [add(idea, 'One', { relative: { x: 200, y: -90 } }), add(idea, 'Two')];
    const ends = { sourceId: add(one, 'Twig').id, targetId: two.id };
    screen.put('PAPER_ITEM', { type: 'relationship', paperId: map.model.id, ...ends });
    screen.put('PAPER_ITEM', { type: 'category', paperId: map.model.id, categoryMembers: [two.id] });
    await new Promise<void>((done) => map.prepareForWebappRendererExport({}, done));
    const lines = [...map.scroller.el.querySelectorAll('path')].map((path) => getComputedStyle(path));
    expect(lines.length).toBeGreaterThan(5);
    const isClear = ({ stroke, strokeOpacity }: CSSStyleDeclaration): boolean =>
      stroke !== 'none' && (strokeOpacity === '0' || stroke.endsWith(', 0)'));
    expect(lines.filter(isClear)).toEqual([]);
  },
);

test('a map that is not held is fetched, and a failure offers to try again', async () => {
  const screen = await startScreen();
  const { paper } = screen.aMap();
  paper.loaded = false;
  const map = screen.show(new MindMap({ model: paper, entityManager: screen.entityManager }));
  (await screen.call(paper.id)).answer(0);
  (await vi.waitUntil(() => map.el.querySelector<HTMLElement>('.map-failure button'))).click();
  const paperItems = map.paperItems.models.map((item) => item.toJSON());
  (await screen.call(paper.id)).answer(200, { paper: paper.toJSON(), paperItems });
  await expect.poll(() => map.modelLoaded).toBe(true);
  expect(map.el.querySelector('.map-failure, .content-loading')).toBeNull();
});

test('a map that is deleted while its font is on the way is no error', async () => {
  const screen = await startScreen();
  const { paper, idea } = screen.aMap();
  let bringFont = (_faces: FontFace[]): void => undefined;
  const font = new Promise<FontFace[]>((resolve) => (bringFont = resolve));
  vi.spyOn(document.fonts, 'check').mockReturnValue(false);
  const loading = vi.spyOn(document.fonts, 'load').mockReturnValue(font);
  const told = vi.spyOn(Alert, 'info');
  screen.show(new MindMap({ model: paper, entityManager: screen.entityManager }));
  expect(loading).toHaveBeenCalled();
  for (const entity of [paper, idea]) screen.changeElsewhere<AnyEntity>(entity, { deleted: true });
  bringFont([]);
  await new Promise((done) => setTimeout(done));
  expect(told).not.toHaveBeenCalled();
  vi.restoreAllMocks();
});

test('clicks select, a pan keeps the selection, and a click beside it ends it', async () => {
  const { map, idea, add } = await openMap();
  const [one, two] = [add(idea, 'One'), add(idea, 'Two')];
  zoomOut(map, idea);
  await userEvent.click(elementOf(map, one));
  await userEvent.click(elementOf(map, two), { modifiers: ['Control'] });
  expect(textsOf(map.getSelectionModels())).toEqual(['One', 'Two']);
  const { left } = map.getScrollerValues();
  await mouse.drag({ x: 60, y: 150 }, { x: 100, y: 150 });
  expect(map.getScrollerValues().left).toBeLessThanOrEqual(left - 39);
  expect(map.getSelectionModels()).toHaveLength(2);
  await mouse.click({ x: 60, y: 150 });
  expect(map.getSelectionModels()).toEqual([]);
});

test('a lasso selects what lies wholly inside, with one announcement', async () => {
  const { map, idea, add } = await openMap();
  const [one, , three] = ['One', 'Two', 'Three'].map((text) => add(idea, text));
  zoomOut(map, idea);
  const [from, to] = [map.getClientRect(one ?? idea), map.getClientRect(three ?? idea)];
  const told = vi.fn<() => void>();
  map.on('selectionChanged', told);
  map.setMultiSelectMode(true);
  await mouse.drag(
    { x: (from?.left ?? 0) - 15, y: (from?.top ?? 0) - 15 },
    { x: (to?.right ?? 0) + 15, y: (to?.top ?? 0) + 4 },
  );
  expect(textsOf(map.getSelectionModels())).toEqual(['One', 'Two']);
  expect(told).toHaveBeenCalledOnce();
  expect(map.multiSelectMode).toBe(false);
  mouse.hasShift = true;
  await mouse.drag(
    { x: (to?.left ?? 0) - 15, y: (to?.top ?? 0) - 4 },
    { x: (to?.right ?? 0) + 15, y: (to?.bottom ?? 0) + 15 },
  );
  mouse.hasShift = false;
  expect(textsOf(map.getSelectionModels())).toEqual(['One', 'Two', 'Three']);
});

test('a frame adds to what was clicked, not to what has stepped in for a deleted branch', async () => {
  const { screen, map, idea, add } = await openMap();
  const [one, two, three] = [add(idea, 'One'), add(idea, 'Two'), add(idea, 'Three')];
  zoomOut(map, idea);
  const addThree = async (): Promise<string[]> => {
    const { left = 0, top = 0, right = 0, bottom = 0 } = map.getClientRect(three) ?? {};
    mouse.hasShift = true;
    await mouse.drag({ x: left - 15, y: top - 4 }, { x: right + 15, y: bottom + 15 });
    mouse.hasShift = false;
    return textsOf(map.getSelectionModels());
  };
  await userEvent.click(elementOf(map, one));
  expect(await addThree()).toEqual(['One', 'Three']);
  const { left = 0, top = 0 } = map.getClientRect(three) ?? {};
  const from = { x: left - 15, y: top - 4 };
  mouse.hasShift = true;
  await mouse.drag(from, { x: from.x + 8, y: from.y + 4 });
  expect(textsOf(map.getSelectionModels())).toEqual(['One', 'Three']);
  await mouse.drag(from, { x: from.x + 20, y: from.y + 9 });
  mouse.hasShift = false;
  expect(textsOf(map.getSelectionModels())).toEqual([]);
  await userEvent.click(elementOf(map, one));
  map.selectionHandler.selectModel(two);
  screen.changeElsewhere(two, { deleted: true });
  expect(textsOf(map.getSelectionModels())).toEqual(['One']);
  expect(await addThree()).toEqual(['Three']);
});

test('the wheel zooms by a tenth about the pointer, and a sideways swipe pans', async () => {
  const { map } = await openMap();
  const at = { clientX: 100, clientY: 100 };
  const before = map.scroller.toMap(at);
  map.scroller.el.dispatchEvent(new WheelEvent('wheel', { ...at, deltaY: -100, cancelable: true }));
  expect(map.scroller.toMap(at).x).toBeCloseTo(before.x);
  map.scroller.el.dispatchEvent(new WheelEvent('wheel', { ...at, deltaX: 22, deltaY: 3, cancelable: true }));
  expect(map.scroller.zoom).toBeCloseTo(1.1);
  expect(map.scroller.toMap(at).x).toBeCloseTo(before.x + 20);
});

test('a fold tells what it hides, takes it out of the selection, and is one step', async () => {
  const { screen, map, idea, add } = await openMap();
  const [one, two] = [add(idea, 'One'), add(idea, 'Two')];
  const twig = add(add(one, 'Bough'), 'Twig');
  add(two, 'Leaf');
  zoomOut(map, idea);
  Events.trigger('undo_manager/enable', map.model.id);
  map.selectionHandler.selectModel(twig, {});
  map.folds.collapseItem(idea);
  expect(shown(map)).toEqual(['Garden', 'One', 'Two']);
  expect(map.getSelectionModels()).toEqual([]);
  expect(elementOf(map, one, '.collapsed-indicator').textContent).toBe('2');
  screen.entityManager.undoManager.undo();
  await expect.poll(() => shown(map)).toHaveLength(6);
  map.folds.collapseItem(one);
  elementOf(map, one, '.collapsed-indicator').click();
  expect([one.isCollapsed(), map.getSelectedModel()]).toEqual([false, one]);
});

test('a fold counts what somebody adds deep within it', async () => {
  const { map, idea, add } = await openMap();
  const one = add(idea, 'One');
  const bough = add(one, 'Bough');
  map.folds.collapseItem(one);
  add(bough, 'Twig');
  zoomOut(map, idea);
  add(bough, 'Leaf');
  expect([one, idea].map((item) => elementOf(map, item, '.collapsed-indicator').textContent)).toEqual(['3', '3']);
});

test('the members of a category make room for a second name while another branch stands between them', async () => {
  const { screen, map, idea, add } = await openMap();
  const bough = add(idea, 'Bough');
  const [upper, lower] = [add(bough, 'Upper', { listPosition: 1 }), add(bough, 'Lower', { listPosition: 3 })];
  screen.put('PAPER_ITEM', { type: 'category', paperId: map.model.id, categoryMembers: [upper.id, lower.id] });
  const hasRoom = (): boolean => {
    map.runLayout();
    return map.layout.lookupNode(lower.id)?.room.above !== 0;
  };
  expect(hasRoom()).toBe(false);
  const between = add(bough, 'Between', { listPosition: 2 });
  expect(hasRoom()).toBe(true);
  screen.changeElsewhere(between, { parentId: idea.id });
  expect(hasRoom()).toBe(false);
});

test('who may only read folds for themselves', async () => {
  const { screen, map, idea, add } = await openMap({}, 'READ_ONLY');
  const one = add(idea, 'One');
  add(one, 'Twig');
  map.folds.collapseItem(one);
  screen.changeElsewhere(one, { text: 'First' });
  map.runLayout();
  expect([shown(map), screen.sent]).toEqual([['Garden', 'First'], []]);
  // What others do to the fold itself counts for everybody.
  screen.changeElsewhere(one, { collapsed: true });
  screen.changeElsewhere(one, { collapsed: false });
  map.folds.expandItem(one);
  expect([shown(map), screen.sent]).toEqual([['Garden', 'First', 'Twig'], []]);
});

test('Auto-Focus opens only the way to the selection and writes no fold', async () => {
  const { map, idea, add } = await openMap();
  const [one, two] = [add(idea, 'One', { collapsed: true }), add(idea, 'Two')];
  const bough = add(one, 'Bough');
  add(add(bough, 'Twig'), 'Bud');
  add(two, 'Leaf');
  map.folds.toggleAutoFocus();
  expect(shown(map)).toEqual(['Garden', 'One', 'Two']);
  map.selectionHandler.selectModel(bough);
  expect(shown(map)).toEqual(['Garden', 'One', 'Bough', 'Twig', 'Two']);
  expect(map.settings.autohide).toBe(true);
  map.folds.toggleAutoFocus();
  expect(shown(map)).toEqual(['Garden', 'One', 'Two', 'Leaf']);
});

test('a deleted branch takes along what hangs on it, the selection goes back, and undo restores all', async () => {
  const { screen, map, idea, add } = await openMap();
  const { entityManager } = screen;
  const one = add(idea, 'One');
  const twig = add(one, 'Twig');
  const paperId = map.model.id;
  const line = screen.put('PAPER_ITEM', { type: 'relationship', paperId, sourceId: twig.id, targetId: idea.id });
  const category = screen.put('PAPER_ITEM', { type: 'category', paperId, categoryMembers: [twig.id] });
  Events.trigger('undo_manager/enable', map.model.id);
  map.selectionHandler.selectModel(one);
  one.updateProperty(entityManager, 'deleted', true);
  expect([twig, line, category].map(({ id }) => map.paperItems.has(id))).toEqual([false, false, false]);
  expect(map.getSelectionModels()).toEqual([idea]);
  expect(screen.sent).toHaveLength(1);
  await expect.poll(() => shown(map)).toEqual(['Garden']);
  entityManager.undoManager.undo();
  await expect.poll(() => shown(map)).toEqual(['Garden', 'One', 'Twig']);
  expect(map.paperItems.get(category.id)?.getCategoryMembers()).toEqual([twig.id]);
});

test('a picture that was loaded in a box keeps its proportions on a line', async () => {
  const { map, idea, add } = await openMap();
  const item = add(idea, 'Pond', { coverImage: { largeUrl: widePicture, smallUrl: null, imageAlign: 'left' } });
  map.centreOnNode(item, false);
  const picture = (): HTMLImageElement => elementOf(map, item, '.branch-image > img') as HTMLImageElement;
  await expect.poll(() => picture().complete).toBe(true);
  // Its event follows.
  await new Promise((done) => setTimeout(done, 50));
  map.model.trigger('setStyle', 'organic');
  map.flushLayout();
  map.centreOnNode(item, false);
  await expect.poll(() => picture().offsetWidth / picture().offsetHeight).toBeCloseTo(4, 0);
});

test('an organic branch takes its subtree along across the centre', async () => {
  const { screen, map, idea, add } = await openMap({ themeId: 'organic' });
  const one = add(idea, 'One', { relative: { x: 250, y: 0 } });
  const twig = add(one, 'Twig');
  inOneStep(map, (step) => step.update(one, { relative: { x: -250, y: 0 } }));
  await expect.poll(() => map.layout.lookupNode(twig.id)?.x).toBe(-450);
  const [move, places] = screen.sent.slice(-2);
  expect(places).toMatchObject({ type: 'SYNC_POSITIONS', follows: [move?._id] });
  expect(map.layers.edges.textContent).toContain('One');
});

test('a change of style and back leaves the places as they were', async () => {
  const { map, idea, add } = await openMap();
  const twig = add(add(idea, 'One'), 'Twig');
  const before = map.getBoundsForModel(twig);
  map.model.trigger('setStyle', 'organic');
  map.flushLayout();
  expect(map.layout.lookupNode(twig.id)?.organic).toBe(true);
  map.model.trigger('setStyle', 'box');
  map.flushLayout();
  expect(map.getBoundsForModel(twig)).toEqual(before);
});

test('an organic map that was a capture map for a while has its branches on both sides again, without gaps', async () => {
  const { map, idea, add } = await openMap({ themeId: 'capture' });
  const mains = [-100, 100].flatMap((y) => [250, -250].map((x) => add(idea, 'Main', { relative: { x, y } })));
  const twigs = mains.map((main) => add(main, 'Twig', { relative: { x: Math.sign(main.getX()) * 200, y: 0 } }));
  const sides = () => [...mains, ...twigs].map((item) => Math.sign(item.getX()));
  const before = sides();
  map.flushLayout();
  const column = mains.map(({ id }) => map.layout.lookupNode(id)?.dy ?? 0).toSorted((a, b) => a - b);
  expect(new Set(column).size).toBe(4);
  map.model.trigger('setStyle', 'organic');
  map.flushLayout();
  expect(sides()).toEqual(before);
  const heights = mains.map((main) => main.getY());
  expect(heights.map(Math.sign)).toEqual([-1, -1, 1, 1]);
  expect(Math.max(...heights) - Math.min(...heights)).toBeLessThan(((column[3] ?? 0) - (column[0] ?? 0)) / 2);
});

test.each([false, true])('a tree becomes organic on the sides where it was seen (folded: %s)', async (collapsed) => {
  const { map, idea, add } = await openMap();
  // Somebody has moved the branch across the centre since its twig was stored.
  const twig = add(add(idea, 'One', { relative: { x: -200, y: 0 }, collapsed }), 'Twig', {
    relative: { x: 200, y: 0 },
  });
  map.model.trigger('setStyle', 'organic');
  expect(twig.getX()).toBeLessThan(0);
});

test('a large map keeps views near the window only, and the selection stays put while others edit', async () => {
  const { screen, map, idea } = await openMap();
  const items = Array.from({ length: 20 }, () => screen.aBranch(idea, 'Main')).flatMap((main) =>
    Array.from({ length: 30 }, () => screen.aBranch(main, 'Twig')),
  );
  const [first = idea, last = idea] = [items[0], items.at(-1)];
  Events.trigger('paperItem:select', { paperItemId: last.id });
  await expect.poll(() => isInSight(map, last)).toBe(true);
  map.centreOnNode(last, false);
  expect(map.layers.nodes.childElementCount).toBeLessThan(60);
  const place = map.getClientRect(last)?.y ?? 0;
  screen.changeElsewhere(first, { text: 'word '.repeat(60) });
  await expect.poll(() => map.layout.lookupNode(first.id)?.height).toBeGreaterThan(200);
  expect(map.getClientRect(last)?.y).toBeCloseTo(place);

  // Also in a pan without an end.
  screen.changeElsewhere(first, { text: 'word' });
  const heightInPan = (): number | undefined => {
    map.scroller.scrollBy(1, 0);
    return map.layout.lookupNode(first.id)?.height;
  };
  await expect.poll(heightInPan).toBeLessThan(200);

  map.scroller.fit(false);
  expect([map.layers.nodes.childElementCount, map.el.querySelectorAll('canvas').length]).toEqual([0, 1]);
  map.scene.drawAll(true);
  expect(map.layers.nodes.childElementCount).toBe(621);
});

test.each(['box', 'organic'])(
  'a map in the style "%s" looks the same from afar, with all its words',
  async (themeId) => {
    const { map, idea, add } = await openMap({ themeId });
    const shelves = add(idea, 'Shelves');
    zoomOut(map, idea);
    await expect.poll(() => map.scene.getView(shelves.id)).toBeDefined();
    map.scroller.zoomTo(0.15, false);
    expect(map.scroller.zoom).toBe(0.15);
    expect(map.el.querySelector(`#node-${shelves.id}, #edge-svg-${shelves.id} text`)?.textContent).toContain('Shelves');
  },
);

test.each([1, 1.25, 1.75])(
  'from afar it is sharp on a display with a pixel ratio of %d, also in a pan',
  async (ratio) => {
    vi.stubGlobal('devicePixelRatio', ratio);
    onTestFinished(() => void vi.unstubAllGlobals());
    const { map } = await openMap();
    map.setScrollerValues({ left: 0.3, top: -80.6, zoom: 0.11 });
    const canvas = await vi.waitUntil(() => map.el.querySelector('canvas'));
    const place = (): DOMMatrix => new DOMMatrix(canvas.style.transform);
    await expect.poll(() => place().a * ratio).toBeCloseTo(1);
    for (const step of [0, 1, 0.7]) {
      map.scroller.scrollBy(step, step);
      for (const at of [place().e, place().f, canvas.width, canvas.height])
        expect(at * ratio).toBeCloseTo(Math.round(at * ratio), 3);
    }
  },
);

test('while ideas are collected, those of others are hidden and cannot be selected', async () => {
  const { screen, map, idea, add } = await openMap({ captureMode: true }, 'DEFAULT');
  const secret = add(idea, 'Secret', { createdBy: screen.aUser('Ben').id });
  map.selectionHandler.selectModel(secret);
  expect(map.getSelectionModels()).toEqual([]);
  expect(map.el.textContent).not.toContain('Secret');
  expect(elementOf(map, secret, '.creator-avatar .face').ariaLabel).toBe('Ben');
});

test('the size of the board reaches every level, on this client only', async () => {
  const { screen, map, idea, add } = await openMap();
  const richText = TextUtils.ensureStyled(TextUtils.getInitialRichText('Text'), idea, map.model);
  const items = [idea];
  for (let depth = 1; depth < 5; depth++) items.push(add(items.at(-1) ?? idea, 'Text', { richText }));
  screen.changeElsewhere(map.model, { boardFontSize: 14 });
  map.runLayout();
  const sizes = items.map(({ id }) => map.layout.lookupNode(id)?.label.lines[0]?.spans[0]?.size);
  expect(sizes).toEqual([14, 13, 12, 10, 10]);
  expect(screen.sent).toEqual([]);
});

test('in a map without a size a new label is as large as its sibling, here and in any other window', async () => {
  const { map, idea, add } = await openMap();
  const richText = TextUtils.getInitialRichText('Typed');
  const [plain, typed] = [add(idea, 'Imported'), add(idea, 'Typed', { richText })];
  const sizeOf = ({ id }: PaperItem) => map.layout.lookupNode(id)?.label.lines[0]?.spans[0]?.size;
  expect([sizeOf(plain), sizeOf(typed), map.model.get('boardFontSize')]).toEqual([18, 18, null]);
  // As a window shows it that has seen the map before it had one.
  map.model.set({ boardFontSize: 30 });
  map.runLayout();
  expect([sizeOf(plain), sizeOf(typed)]).toEqual([27, 27]);
});

test('an untitled map takes the first text of its central idea', async () => {
  const { screen, map, idea } = await openMap({ name: 'Untitled Mind Map' });
  map.selectionHandler.selectModel(idea);
  map.focus();
  await userEvent.keyboard('Library{Enter}');
  idea.setText(screen.entityManager, 'Shed');
  expect(map.model.getName()).toBe('Library');
});

test('closing the map ends the edit and keeps zoom and selection for the next time', async () => {
  const { screen, map, idea, add } = await openMap();
  const one = add(idea, 'One');
  const stopEditing = vi.fn<() => void>();
  map.provide({ stopEditing });
  map.selectionHandler.selectModel(one, {});
  map.setScrollerValues({ left: 0, top: 0, zoom: 0.5 });
  map.remove();
  expect(stopEditing).toHaveBeenCalledOnce();
  const again = screen.show(new MindMap({ model: map.model, entityManager: screen.entityManager }));
  await expect.poll(() => again.getSelectedModel()).toBe(one);
  expect([again.scroller.zoom, isInSight(again, one)]).toEqual([0.5, true]);
});

test('a category gives way to a second item, and the former selection can be brought back', async () => {
  const { screen, map, idea, add } = await openMap();
  const { selectionHandler } = map;
  const category = screen.put('PAPER_ITEM', { type: 'category', paperId: map.model.id, categoryMembers: [idea.id] });
  const one = add(idea, 'One');
  category.trigger('requestSelection', category);
  one.trigger('requestSelection', one, { multi: true });
  expect(map.getSelectionModels()).toEqual([one]);
  selectionHandler.restorePreviousSelection();
  expect(map.getSelectionModels()).toEqual([category]);
});
