import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startScreen } from '../../test_screen';
import { outlineOf } from './edit/test_editing';
import { FastCaptureView, MindMap, RadialView } from './screen';

async function openClub() {
  const screen = await startScreen();
  const { entityManager } = screen;
  const { paper, idea } = screen.aMap({ themeId: 'capture', layoutType: 'FULL', name: 'Club' });
  const books = screen.aBranch(idea, 'Books', { relative: { x: -260, y: 40 } });
  const funny = screen.aBranch(books, 'Funny', { relative: { x: -180, y: 0 } });
  const place = screen.aBranch(idea, 'Place');
  screen.put('PAPER_ITEM', { type: 'floatingidea', paperId: paper.id, text: 'Aside', relative: { x: 0, y: 300 } });
  const open = async <V extends MindMap | RadialView>(view: V): Promise<V> => {
    screen.show(view);
    await vi.waitUntil(() => view.modelLoaded);
    view.focus();
    return view;
  };
  const options = { model: paper, entityManager };
  return { screen, paper, books, funny, place, options, open, map: await open(new FastCaptureView(options)) };
}

test('all grows to the right as fast as it is typed, and the stored sides are left alone', async () => {
  const { map, books, funny, options, open, paper, screen } = await openClub();
  map.selectionHandler.selectModel(funny);
  await userEvent.keyboard('{Enter}Short{Tab}Poems{Enter}{Enter}Plays{Enter}');
  expect(outlineOf(map)).toBe('Club(Books(Funny Short(Poems Plays)) Place)');
  expect(map.el.querySelector('.header-breadcrumbs')?.textContent.replace(/\s/g, '')).toBe('Club/Books/Short/Plays');
  expect([map.layout.visibleNodes.length, books.get('relative'), map.getSelectedModel()?.getX()]).toEqual([
    7,
    { x: -260, y: 40 },
    expect.toSatisfy((x: number) => x < 0),
  ]);
  map.remove();
  screen.changeElsewhere(paper, { themeId: 'box' });
  expect(outlineOf(await open(new MindMap(options)))).toBe('Club(Place <Books(Funny Short(Poems Plays)))');
});

test('a subtree keeps a band of the map to itself, and goes without a question', async () => {
  const { screen, map, books, place } = await openClub();
  const last = ['A', 'B', 'C', 'D'].map((text) => screen.aBranch(books, text)).at(-1);
  map.runLayout({ animate: false });
  const [above, below] = [map.layout.lookupNode(last?.id), map.layout.lookupNode(place.id)];
  expect(below?.top).toBeGreaterThan((above?.top ?? Infinity) + (above?.height ?? 0));
  map.selectionHandler.selectModel(books);
  await userEvent.keyboard('{Delete}');
  expect([outlineOf(map), map.getSelectedModel()?.getText()]).toEqual(['Club(Place)', 'Club']);
});

test('the tours of the other styles are not offered', async () => {
  const { map, options, open } = await openClub();
  map.remove();
  const guided = await open(new FastCaptureView({ ...options, isGuided: true }));
  expect(guided.commands.maybeRenderOnboarding).toBeUndefined();
});

test('what is cut here is pasted into the rings', async () => {
  const { screen, paper, map, books, funny, place, options, open } = await openClub();
  map.selectionHandler.selectModel(books);
  const clipboardData = new DataTransfer();
  map.commands.cut?.(clipboardData);
  expect([outlineOf(map), map.getSelectedModel()?.getText()]).toEqual(['Club(Place)', 'Club']);
  map.remove();
  screen.changeElsewhere(paper, { themeId: 'radial' });
  const rings = await open(new RadialView(options));
  rings.selectionHandler.selectModel(place);
  rings.commands.paste?.(clipboardData);
  rings.flushLayout();
  expect([place, books, funny].map(({ id }) => rings.layout.getNodeById(id)?.depth)).toEqual([1, 2, 3]);
});

test('an exported branch stands alone, on a page of its own shape', async () => {
  const { map, books } = await openClub();
  const page = await new Promise((done) => map.getDimensionsForWebappRendererExport({ model: books.id }, done));
  await new Promise<void>((done) => map.prepareForWebappRendererExport({ model: books.id }, done));
  expect(page).toEqual({ width: 3508, height: 2480 });
  expect([...map.el.querySelectorAll('.node[id]')].map(({ id }) => id)).toEqual([`node-${books.id}`]);
  expect(document.getElementById(`edge-svg-${books.id}`)?.style.opacity).toBe('0');
});
