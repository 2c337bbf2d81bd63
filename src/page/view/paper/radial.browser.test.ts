import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Point } from '../../../shared/protocol/fields/entries';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { hasOpenDialogs } from '../../base/overlay/modal';
import { makeDraggable } from '../../kit/drag/drag';
import { TestMouse } from '../../kit/drag/test_mouse';
import type { PaperItem } from '../../model/paper_item';
import { startScreen, type TestScreen } from '../../test_screen';
import { middleOf, pointAt, turnsApart } from '../../tvl/radial/arcs';
import type { RingNode } from '../../tvl/radial/rings';
import { addSubTree } from './edit/adding';
import { RadialView } from './radial';
import { widePicture } from './test_map';

const mouse = new TestMouse();
const party = 'Party(Food(Soup Bread) Guests(Cake Ann(Gift(Card))) Music)';

async function openParty(role?: Parameters<TestScreen['aMap']>[1]) {
  const screen = await startScreen();
  const { entityManager } = screen;
  const { paper, idea } = screen.aMap({ themeId: 'radial', name: 'Party' }, role);
  const [food, guests, music] = [
    screen.aBranch(idea, 'Food'),
    screen.aBranch(idea, 'Guests'),
    screen.aBranch(idea, 'Music'),
  ];
  const [soup, bread] = [screen.aBranch(food, 'Soup'), screen.aBranch(food, 'Bread')];
  const [cake, ann] = [screen.aBranch(guests, 'Cake'), screen.aBranch(guests, 'Ann')];
  const gift = screen.aBranch(ann, 'Gift');
  const card = screen.aBranch(gift, 'Card');
  const items = { idea, food, guests, music, soup, bread, cake, ann, gift, card };
  const map = screen.show(new RadialView({ model: paper, entityManager }));
  await vi.waitUntil(() => map.modelLoaded);
  Events.trigger('undo_manager/enable', map.model.id);
  map.focus();
  const nodeOf = (item: PaperItem): RingNode => {
    map.flushLayout();
    const node = map.layout.getNodeById(item.id);
    if (!node) throw new Error(`"${item.getText()}" is not in the rings`);
    return node;
  };
  const write = ({ model, children }: RingNode): string =>
    `${model.getText()}${children.length ? `(${children.map(write).join(' ')})` : ''}`;
  return {
    ...items,
    screen,
    map,
    nodeOf,
    outline: (): string => {
      map.flushLayout();
      return map.layout.centre ? write(map.layout.centre) : '';
    },
    /** In the window, so far along the segment. */
    at: (item: PaperItem, share = 0.5): Point => {
      const { x, dx, y, dy } = map.layout.turned(nodeOf(item));
      return map.scroller.toClient(pointAt(x + dx * share, y + dy / 4));
    },
    select: async (item: PaperItem): Promise<void> => {
      map.selectionHandler.selectModel(item, { animated: false });
      await vi.waitUntil(() => !map.scene.isMoving);
    },
    undo: async (): Promise<void> => {
      const { undoManager } = entityManager;
      const steps = undoManager.undoStack.length;
      undoManager.undo();
      await vi.waitUntil(() => undoManager.undoStack.length < steps);
    },
    written: () =>
      screen.sent.filter(
        ({ type, data }) => type === 'UPDATE_IMPORTANCE' || ('type' in data && data.type === 'PAPER_ITEM'),
      ),
  };
}

const textOf = ({ id }: PaperItem): Element | null => document.getElementById(`text-${id}`);

test('a clicked segment turns to the top, text stays upright, and without rotation all turns back', async () => {
  const { map, guests, food, nodeOf, at } = await openParty();
  const sides = () => [guests, food].map((item) => textOf(item)?.matches('.reversed'));
  expect(sides()).toEqual([true, false]);
  await mouse.click(at(guests));
  expect(turnsApart(middleOf(map.layout.turned(nodeOf(guests))), 0)).toBeCloseTo(0);
  expect(sides()).toEqual([false, true]);
  map.commands.setRotatingMode?.(false);
  expect([turnsApart(map.layout.diff, 0), ...sides()]).toEqual([0, true, false]);
});

test('names are text, are cut to their room, and follow a change from elsewhere', async () => {
  const { screen, map, music, gift } = await openParty();
  screen.changeElsewhere(music, { text: '<b>Jazz</b>' });
  await expect.poll(() => textOf(music)?.textContent).toBe('<b>Jazz</b>');
  screen.changeElsewhere(music, { text: 'many small words '.repeat(20) });
  await expect.poll(() => textOf(music)?.textContent).toMatch(/^many.*…$/);
  expect([textOf(music)?.querySelectorAll('text').length, textOf(gift)]).toEqual([3, null]);
  expect(map.el.querySelectorAll('.hidden-ring')).toHaveLength(2);
});

test('in narrow segments names run outwards: whole, upright in each turn, and clear of the marks', async () => {
  const { screen, map, food, soup, bread, music, select, nodeOf } = await openParty();
  const names = ['Short videos, one a day', 'Landing page', 'Quality check by Friday', 'Translations', 'Ads 20,000 €'];
  const picture = { largeUrl: widePicture, smallUrl: null, imageSize: 'large' } as const;
  const sides = ['left', 'right'] as const;
  const twigs = Array.from({ length: 25 }, (_, at) =>
    screen.aBranch([soup, bread, music][at % 3] ?? food, names[at % names.length] ?? '', {
      description: 'Notes',
      ...(at % 5 === 1 && { coverImage: { ...picture, imageAlign: sides[at % 2] } }),
    }),
  );
  map.setMaxVisibleDepth(4);
  for (const seen of [soup, bread, music]) {
    await select(seen);
    for (const twig of twigs) {
      const texts = [...(textOf(twig)?.querySelectorAll('text') ?? [])];
      expect(texts.map(({ textContent }) => textContent).join(' ')).toBe(twig.getText());
      const { y, dy } = nodeOf(twig);
      for (const text of texts) {
        const ends = [text.getStartPositionOfChar(0), text.getEndPositionOfChar(text.getNumberOfChars() - 1)];
        expect((ends[1]?.x ?? 0) - (ends[0]?.x ?? 0)).toBeGreaterThan(-0.1);
        expect(Math.max(...ends.map((end) => Math.hypot(end.x, end.y)))).toBeLessThan(y + dy - 15);
      }
      for (const image of document.querySelectorAll<SVGImageElement>(`#image-${twig.id} image`)) {
        const box = image.getBBox();
        expect(Math.hypot(box.x + box.width / 2, box.y + box.height / 2)).toBeLessThan(y + dy / 2 + 1);
      }
    }
  }
});

/** Whether the highest or lowest letters of a line that runs outwards would reach beyond the edges of the segment. */
function hasLettersOutside(item: PaperItem): boolean {
  const text = textOf(item)?.querySelector('text');
  const segment = document.querySelector<SVGPathElement>(`path[id="path-${item.id}"]`);
  if (!text || !segment) throw new Error(`${item.getText()} has no name`);
  const size = parseFloat(text.querySelector('tspan')?.style.fontSize ?? '');
  const [start, end] = [text.getStartPositionOfChar(0), text.getEndPositionOfChar(text.getNumberOfChars() - 1)];
  const length = Math.hypot(end.x - start.x, end.y - start.y);
  return [start, end].some(({ x, y }) =>
    [-0.37 * size, 0.62 * size].some((down) => {
      const [aside, below] = [((start.y - end.y) / length) * down, ((end.x - start.x) / length) * down];
      return !segment.isPointInFill({ x: x + aside, y: y + below });
    }),
  );
}

test('an idea that is too narrow for its name has an ellipsis until one zooms in', async () => {
  const { screen, map, idea, food, music, select } = await openParty();
  const twigs = [music, ...Array.from({ length: 109 }, (_, at) => screen.aBranch(idea, `Song ${at}`))];
  screen.changeElsewhere(food, { text: 'Bread, and what goes with it' });
  const shownAt = async (zoom: number) => {
    map.setScrollerValues({ left: 0, top: 0, zoom });
    await vi.waitUntil(() => !map.scene.isMoving);
    const names = twigs.map((twig) => textOf(twig)?.textContent ?? '').filter(Boolean);
    const ellipses = [...map.el.querySelectorAll('.ellipses')].flatMap((el) => el.getAttribute('d')?.match(/M/g) ?? []);
    return [names.length, ellipses.length / 3, textOf(food)?.textContent];
  };
  map.flushLayout();
  const fromAfar = [0, 110, expect.stringMatching(/^Bread,.*…$/)];
  expect(await shownAt(1)).toEqual(fromAfar);
  expect(await shownAt(2)).toEqual([110, 0, food.getText()]);
  const sizes = [...map.el.querySelectorAll<SVGTSpanElement>('.text tspan')].map((run) =>
    parseFloat(run.style.fontSize),
  );
  expect(Math.min(...sizes) * 2).toBeGreaterThanOrEqual(11);
  expect(twigs.filter(hasLettersOutside)).toEqual([]);
  expect(await shownAt(1)).toEqual(fromAfar);
  await select(music);
  expect(textOf(music)?.textContent).toBe('Music');
});

test('branches are added, renamed and deleted by keys, and the focus follows a new one outwards', async () => {
  const { map, soup, food, select, outline, undo } = await openParty();
  await select(soup);
  await userEvent.keyboard('{Enter}Salad{Enter}{Tab}Oil{Enter}');
  expect(outline()).toBe('Food(Soup Salad(Oil) Bread)');
  await userEvent.keyboard('{F2}Nuts{Enter}{Enter}{Escape}');
  expect(outline()).toBe('Food(Soup Salad(Nuts) Bread)');
  await userEvent.keyboard('{ArrowDown}{Delete}');
  expect([outline(), map.getSelectionIds()]).toEqual(['Food(Soup Bread)', []]);
  await userEvent.keyboard('{Enter}{Enter}{Delete}');
  expect([outline(), map.getSelectedModel()]).toEqual(['Food(Soup Bread)', food]);
  await undo();
  expect(outline()).toBe('Food(Soup Salad(Nuts) Bread)');
});

test('Page Up, Page Down and Home move the focus, but not while the slides have those keys', async () => {
  const { screen, map, ann, guests, gift, select, outline } = await openParty();
  await select(ann);
  await userEvent.keyboard('{PageUp}');
  expect([outline(), textOf(gift)?.textContent]).toEqual(['Ann(Gift(Card))', 'Gift']);
  await userEvent.keyboard('{PageDown}');
  expect(map.commands.getFocus?.()).toEqual({ focused: guests.id, depth: 3 });
  await userEvent.keyboard('{Home}');
  expect(outline()).toBe(party);
  map.provide({ isPresenterOpen: () => true });
  await userEvent.keyboard('{PageUp}');
  expect(outline()).toBe(party);
  map.focusOn(ann);
  screen.changeElsewhere(guests, { deleted: true });
  expect(outline()).toBe('Party(Food(Soup Bread) Music)');
});

test('the slider sets the depth; what is asked for is brought into the rings', async () => {
  const { screen, map, card, gift, soup, food, outline } = await openParty();
  await userEvent.click(screen.el.querySelector('#depth-selector-container button') ?? screen.el);
  await userEvent.keyboard('{ArrowRight}');
  await expect.poll(() => textOf(gift)?.textContent).toBe('Gift');
  map.commands.showFocus?.({ focused: food.id, depth: 3 });
  map.reveal([soup, card]);
  expect([outline(), map.layout.depthLimit]).toEqual([party, 5]);
  map.selectionHandler.selectModel(card);
  map.setMaxVisibleDepth(3);
  expect(map.getSelectionIds()).toEqual([]);
  screen.changeElsewhere(gift, { deleted: true });
  await expect.poll(() => document.getElementById('depth-selector-container')?.hidden).toBe(true);
});

test('an edge dragged across twelve o’clock sends one message, and one undo takes it back', async () => {
  const { music, food, soup, nodeOf, select, at, undo, written } = await openParty();
  await select(music);
  await mouse.drag(at(food, 0.004), at(music, 0.25));
  expect([nodeOf(food).dx, nodeOf(music).dx, soup.getImportance()]).toEqual(
    [0.55, 0.05, 1.375].map((value) => expect.closeTo(value, 1)),
  );
  expect(written().map(({ type }) => type)).toEqual(['UPDATE_IMPORTANCE']);
  await undo();
  expect([nodeOf(food).dx, soup.getImportance()]).toEqual([0.4, 1]);
});

test.each([
  ['increaseImportance', 'food', [0.48, 0.32, 0.2]],
  ['decreaseImportance', 'food', [0.32, 0.48, 0.2]],
  ['increaseImportance', 'music', [0.4, 0.34, 0.26]],
  ['increaseImportance', 'gift', [0.4, 0.4, 0.2]],
] as const)('%s of "%s" trades room with one neighbour, if there is one', async (command, name, turns) => {
  const { map, nodeOf, ...items } = await openParty();
  map.commands[command]?.(items[name]);
  const shown = [items.food, items.guests, items.music].map((item) => nodeOf(item).dx);
  expect(shown).toEqual(turns.map((turn) => expect.closeTo(turn)));
});

test('a stored tree is added behind the children that are there, in one step', async () => {
  const { map, food, outline, undo } = await openParty();
  const children = [
    { text: 'Tea', description: ' ' },
    { text: 'Juice', richNotes: '<p>cold</p>' },
  ];
  addSubTree(map, { text: 'Drinks', children }, food);
  expect(outline()).toBe(party.replace('Bread', 'Bread Drinks(Tea Juice)'));
  expect(map.paperItems.models.slice(-2).map(({ attributes }) => attributes)).toMatchObject([
    { description: null, richNotes: null },
    { description: null, richNotes: '<p>cold</p>' },
  ]);
  await undo();
  expect(outline()).toBe(party);
});

test('the selected branch is dragged under another, in one step; Escape and a miss write nothing', async () => {
  const { cake, food, bread, select, at, outline, undo, written } = await openParty();
  await select(cake);
  await mouse.press(at(cake));
  await mouse.move(at(bread));
  await userEvent.keyboard('{Escape}');
  await mouse.release();
  await mouse.press(at(cake));
  await mouse.move(at(bread));
  await mouse.move(at(cake));
  await mouse.release();
  expect(written()).toEqual([]);
  await mouse.drag(at(cake), at(food));
  expect(outline()).toBe('Party(Food(Soup Cake Bread) Guests(Ann(Gift(Card))) Music)');
  await undo();
  expect(outline()).toBe(party);
});

test('somebody who may only read changes nothing', async () => {
  const { map, music, food, select, at, written } = await openParty('READ_ONLY');
  await select(music);
  expect(map.el.querySelector('.addCircle')).toBeNull();
  for (const attempt of [
    () => mouse.drag(at(food, 0.004), at(music, 0.25)),
    () => mouse.drag(at(music), at(food)),
    () => Promise.resolve(map.commands.deleteItems?.([music])),
  ]) {
    await attempt();
    expect(hasOpenDialogs()).toBe(true);
    Alert.close();
    await vi.waitUntil(() => !document.querySelector('.alert'));
  }
  expect(written()).toEqual([]);
});

test('an idea of the bank and the text of a message land where they are dropped', async () => {
  const { screen, map, idea, music, soup, at, outline } = await openParty();
  const banked = screen.aBranch(idea, 'Drums', { parentId: null });
  expect(map.commands.dropIdea?.(banked, { x: 5, y: 5 })).toBe(false);
  expect(map.commands.dropIdea?.(banked, at(music))).toBe(true);
  const handle = Object.assign(document.createElement('div'), { className: 'create-paper-item', textContent: 'Drag' });
  handle.dataset['text'] = 'Salad';
  handle.style.position = 'absolute';
  map.el.append(handle);
  map.own(makeDraggable(handle, {}));
  await mouse.drag(handle, at(soup));
  map.commands.stopEditing?.();
  expect(outline()).toBe('Party(Food(Soup Salad Bread) Guests(Cake Ann(Gift(Card))) Music(Drums))');
});

test('a file dragged onto a segment is attached to it as a copy', async () => {
  const { screen, map, music, at } = await openParty();
  const file = Object.assign(document.createElement('div'), { className: 'attachment-draggable', textContent: 'Plan' });
  file.dataset['attachment'] = JSON.stringify({ _id: 'plan', filename: 'plan.pdf' });
  file.dataset['sourceEntity'] = JSON.stringify({ id: 'chat', type: 'DISCUSSION' });
  file.style.position = 'absolute';
  map.el.append(file);
  map.own(makeDraggable(file, {}));
  await mouse.drag(file, at(music));
  (await screen.call('duplicate')).answer(200, { newUrl: 'copy' });
  await expect.poll(() => music.get('attachments').map(({ filename }) => filename)).toEqual(['plan.pdf']);
});

test('marks count finished tasks too, and a narrow segment keeps its note', async () => {
  const { screen, map, music } = await openParty();
  const task = screen.aTask({ completedAt: '2026-05-04T10:00:00.000Z' });
  const link = { entityId: task.id, entityType: 'TASK', listPosition: 1024 } as const;
  const marks = () =>
    [...map.el.querySelectorAll(`[data-item-id="${music.id}"] [data-mark]`)].map(({ ariaLabel }) => ariaLabel);
  screen.changeElsewhere(music, { description: 'Live', linkedEntities: [link] });
  await expect.poll(marks).toEqual(['Notes', 'Tasks: 1']);
  screen.changeElsewhere(music, { importance: 0.15 });
  await expect.poll(marks).toEqual(['Notes']);
});

test('an export frames what is drawn, on a sheet that is turned with it', async () => {
  const { screen, map, guests, food, select } = await openParty();
  screen.changeElsewhere(guests, { deleted: true });
  // The outer rings are those of the upper half alone.
  await select(food);
  const size = await new Promise((done) => map.getDimensionsForWebappRendererExport({}, done));
  expect(size).toEqual({ width: 3508, height: 2480 });
});

test('an export draws every level, or one branch alone', async () => {
  const { map, ann, gift, card } = await openParty();
  await new Promise<void>((done) =>
    map.prepareForWebappRendererExport({ model: ann.id, includeDescendants: true }, done),
  );
  const drawn = [...map.el.querySelectorAll('.radial-segment-group[id]')];
  expect(drawn.map(({ textContent }) => textContent)).toEqual([ann, gift, card].map((item) => item.getText()));
});
