import { expect, test, vi } from 'vitest';
import type { StyleId } from '../../../shared/protocol/map_styles';
import type { Point } from '../../../shared/protocol/fields/entries';
import type { Paper } from '../../model/paper';
import type { PaperItem } from '../../model/paper_item';
import { middleOf, nextFrame, TestMouse } from '../../kit/drag/test_mouse';
import { startScreen } from '../../test_screen';
import type { MindMap } from '../paper/mindmap';
import type { RadialView } from '../paper/radial';
import { maps } from './map_screen';
import { whenStill, writingsIn } from './test_legible';

// No button lies on a name or takes its click, however small the map is shown.

const mouse = new TestMouse();
const names = [
  'Saw',
  'Larch boards',
  'Ask the store',
  'Send the site plan to the council',
  'Oil',
  'Rain cover, please',
];
const [mainIdeas, ideas, childrenOfEach] = [7, 42, 4];

/** With notes on some, by which marks stand beside names. */
async function openMap(themeId: StyleId, given: Partial<Paper['attributes']>) {
  const screen = await startScreen();
  const layoutType = themeId === 'organic' ? 'PARTIAL' : 'FULL';
  const { paper, idea } = screen.aMap({ themeId, layoutType, ...given });
  const items: PaperItem[] = [];
  for (let index = 0; index < ideas; index++) {
    const parent = items[Math.floor((index - mainIdeas) / childrenOfEach)] ?? idea;
    const isLeft = (parent === idea ? index % 2 : (parent.get('relative')?.x ?? 0) < 0) ? -1 : 1;
    const relative = { x: isLeft * 220, y: (index % childrenOfEach) * 40 };
    const description = index % 5 ? undefined : 'Notes';
    items.push(screen.aBranch(parent, `${names[index % names.length]} ${index}`, { relative, description }));
  }
  await maps.load();
  const { entityManager } = screen;
  if (themeId === 'radial') {
    const map = screen.show(new maps.now.RadialView({ model: paper, entityManager }));
    await vi.waitUntil(() => map.modelLoaded);
    map.commands.setRotatingMode?.(false);
    map.setMaxVisibleDepth(Infinity);
    return { map, items };
  }
  const View = themeId === 'capture' ? maps.now.FastCaptureView : maps.now.MindMap;
  const map = screen.show(new View({ model: paper, entityManager }));
  await vi.waitUntil(() => map.modelLoaded);
  map.commands.runLocalCleanup?.();
  return { map, items };
}

/** On the map: the middle of the first, the middle and the last letter of each name. */
async function placesOfNames(map: MindMap | RadialView): Promise<Map<string | undefined, readonly Point[]>> {
  map.scroller.fit(false);
  map.scroller.zoomTo(1, false);
  map.drawForExport(undefined);
  const middleOf = ([a, , c]: readonly Point[]): Point =>
    map.scroller.toMap({ clientX: ((a?.x ?? 0) + (c?.x ?? 0)) / 2, clientY: ((a?.y ?? 0) + (c?.y ?? 0)) / 2 });
  const nameEl = '.edge-svg text, .header-text-container, .radial-segment-group > .text';
  const places = (await whenStill(() => writingsIn(map.el, nameEl))).map(({ el, letters }) => {
    const chosen = [letters[0], letters[letters.length >> 1], letters.at(-1)];
    const id = el.closest<HTMLElement>('[data-item-id]')?.dataset['itemId'];
    return [id, chosen.flatMap((ink) => (ink ? [middleOf(ink)] : []))] as const;
  });
  if ('drawAll' in map.scene) map.scene.drawAll(false);
  return new Map(places);
}

async function lookAt({ scroller }: MindMap | RadialView, { x, y }: Point, zoom: number): Promise<void> {
  const { width, height } = scroller.size;
  scroller.setScrollerValues({ left: x * zoom - width / 2, top: y * zoom - height / 2, zoom });
  await nextFrame();
}

test.each<[what: string, zoom: number, style: StyleId, given?: Partial<Paper['attributes']>]>([
  ['an organic map', 1, 'organic'],
  ['an organic map', 0.3, 'organic'],
  ['an organic map', 0.15, 'organic'],
  ['an organic map with the faces of its authors', 0.6, 'organic', { captureMode: true }],
  ['an organic map drawn by hand', 0.3, 'organic', { freehand: true }],
  ['a map of boxes', 0.3, 'box'],
  ['a line map', 0.3, 'line'],
  ['a direction map', 0.3, 'direction'],
  ['a capture map', 0.3, 'capture'],
  ['a radial map', 1, 'radial'],
  ['a radial map', 0.6, 'radial'],
  ['a radial map', 0.3, 'radial'],
])('on %s at a zoom of %d, a click on a name selects that branch alone', async (_what, zoom, style, given = {}) => {
  const { map, items } = await openMap(style, given);
  const places = await placesOfNames(map);
  const faults: string[] = [];
  for (const item of items) {
    const own = places.get(item.id) ?? [];
    expect(own).toHaveLength(3);
    const [, { x, y } = { x: 0, y: 0 }] = own;
    // Its buttons may lie on what is below it.
    const parent = map.paperItems.get(item.getParentId());
    if (parent) map.selectionHandler.selectModel(parent, { animated: false });
    await lookAt(map, { x, y }, zoom);
    for (const place of own) {
      for (const fade of map.layers.overlay.getAnimations({ subtree: true })) fade.finish();
      await mouse.click(map.scroller.toClient(place));
      const selected = map.getSelectionModels().map((each) => each.getText());
      if (selected.join() !== item.getText()) faults.push(`"${item.getText()}" selects ${JSON.stringify(selected)}`);
    }
  }
  expect(faults).toEqual([]);
});

test('a click between two letters that a bend moves apart selects the branch', async () => {
  const { map, items } = await openMap('organic', {});
  await placesOfNames(map);
  map.drawForExport(undefined);
  const corner = { x: 0, y: 0 };
  const between = ([, a = corner, c = corner]: readonly Point[], [b = corner, , , d = corner]: readonly Point[]) => {
    const at = map.scroller.toMap({ clientX: (a.x + b.x) / 2, clientY: (a.y + b.y) / 2 });
    return { at, width: Math.hypot(a.x - b.x, a.y - b.y) - Math.hypot(c.x - d.x, c.y - d.y) };
  };
  const widest = writingsIn(map.el, '.edge-svg text').map(({ el, letters }) => {
    const gaps = letters.slice(1).map((letter, index) => between(letters[index] ?? [], letter));
    const id = el.closest<HTMLElement>('[data-item-id]')?.dataset['itemId'];
    return { id, gap: gaps.toSorted((a, b) => b.width - a.width)[0] };
  });
  if ('drawAll' in map.scene) map.scene.drawAll(false);
  expect(widest).toHaveLength(items.length);
  const missed: (string | undefined)[] = [];
  for (const { id, gap } of widest) {
    if (!gap || gap.width < 1) continue;
    map.deselectAllModels();
    await lookAt(map, gap.at, 1);
    await mouse.click(map.scroller.toClient(gap.at));
    if (map.getSelectionIds().join() !== id) missed.push(map.paperItems.get(id)?.getText());
  }
  expect(missed).toEqual([]);
});

test('between a name and its marker lies free ground, on which the pointer loses neither', async () => {
  const { map, items } = await openMap('organic', {});
  const places = await placesOfNames(map);
  const ticked = items.slice(-3);
  map.deselectAllModels();
  for (const item of ticked) {
    const [, from = { x: 0, y: 0 }] = places.get(item.id) ?? [];
    await lookAt(map, from, 0.6);
    await mouse.hover(map.scroller.toClient(from));
    const marker = await vi.waitUntil(() => document.getElementById(`multi-selector-${item.id}`));
    const [start, end] = [map.scroller.toClient(from), middleOf(marker)];
    for (const share of [0.25, 0.5, 0.75]) {
      await mouse.hover({ x: start.x + (end.x - start.x) * share, y: start.y + (end.y - start.y) * share });
      await nextFrame();
    }
    await mouse.click(marker);
  }
  expect(map.getSelectionModels()).toEqual(ticked);
});
