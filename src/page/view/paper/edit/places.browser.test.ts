/*
 * Runs edits on a real map in the browser and checks that undo and redo restore both what is
 * stored and where things are seen. `openTidyMap` builds the map, and `edits` holds named actions
 * that get it as their argument, made mostly by the small helpers above it. The last test lays out
 * a looser map instead, and watches which branch lines run under boxes before and after a change.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Point } from '../../../../shared/protocol/fields/entries';
import { Events } from '../../../base/halvoran/events';
import { find } from '../../../base/test_page';
import { TestMouse } from '../../../kit/drag/test_mouse';
import type { PaperItem } from '../../../model/paper_item';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import { openMap, widePicture } from '../test_map';
import { deleteImmediatelyKeepChildren } from './deleting';
import { labelValues } from './adding';
import { inOneStep, type ItemValues } from './step';
import { seenOn, storedOn, travelOn } from './test_editing';

const mouse = new TestMouse();

/** Eight main branches, "A" to "D" on the right and "E" to "H" on the left, with three twigs each, such as "A2", and three buds on each. "G2" is a box. */
async function openTidyMap() {
  const { screen, map, idea } = await openMap({ themeId: 'organic', taskBarV2: true });
  const items = new Map<string, PaperItem>();
  // Every branch starts at height 0, so the items overlap until the cleanup below spreads them.
  const add = (parent: PaperItem, text: string, x: number): PaperItem => {
    const item = screen.aBranch(parent, text, { relative: { x, y: 0 }, boxShape: text === 'G2' ? 'rounded' : null });
    items.set(text, item);
    return item;
  };
  for (const name of 'ABCDEFGH') {
    // Letters compare by their code, so "A" to "D" get 200 and "E" to "H" get -200. Twigs and buds
    // take the same sign and stay on the side of their main branch.
    const x = name < 'E' ? 200 : -200;
    const main = add(idea, name, x);
    for (const twig of ['1', '2', '3']) {
      const bough = add(main, `${name}${twig}`, x);
      for (const bud of ['a', 'b', 'c']) add(bough, `${name}${twig}${bud}`, x);
    }
  }
  // The cleanup gives the places and the flush lays them out at once, so that nodes can be looked
  // up and measured straight away.
  map.commands.runLocalCleanup?.();
  map.flushLayout();
  // Comes after the building, because the test undoes everything on the stack and expects to
  // arrive at the finished map.
  Events.trigger('undo_manager/enable', map.model.id);
  map.focus();
  // "Garden" is not in the map of items and so means the central idea, as would a misspelt name.
  const itemOf = (name: string): PaperItem => items.get(name) ?? idea;
  const nodeOf = (name: string) => {
    const node = map.layout.lookupNode(itemOf(name).id);
    if (!node) throw new Error(`"${name}" is not shown`);
    return node;
  };
  // The offsets of `at` are added before the conversion to the window, so they count in map units
  // and shrink or grow with the zoom.
  return {
    screen,
    map,
    idea,
    itemOf,
    nodeOf,
    /** In the window. */
    at: (name: string, dx = 0, dy = 0): Point =>
      map.scroller.toClient({ x: nodeOf(name).cx + dx, y: nodeOf(name).y + dy }),
  };
}

type Tidy = Awaited<ReturnType<typeof openTidyMap>>;

const select = ({ map, itemOf }: Tidy, name: string): void => map.selectionHandler.selectModels([itemOf(name)]);

/** From a button beside the selected item. */
const drag =
  (name: string, button: string, target: string, dx = 0, dy = 0) =>
  async (tidy: Tidy): Promise<void> => {
    const { map, at, itemOf } = tidy;
    // The buttons stand beside the selected item, so the selection comes before `find`.
    select(tidy, name);
    map.bringNodesIntoView([itemOf(name), itemOf(target)], false, true);
    // The target is turned into window coordinates after this wait; taken while the map still
    // scrolls, the point would be out of date at the drop.
    await vi.waitUntil(() => !map.scroller.isMoving);
    await mouse.drag(find(button), at(target, dx, dy));
  };
const press =
  (name: string, keys: string) =>
  async (tidy: Tidy): Promise<void> => {
    select(tidy, name);
    await userEvent.keyboard(keys);
  };
const write =
  (name: string, text: string) =>
  ({ map, itemOf }: Tidy): void => {
    map.commands.edit?.(itemOf(name), { text });
    // Closing the editor keeps the words, so the change is written before the helper returns.
    map.commands.stopEditing?.();
  };
const paste = (tidy: Tidy, target: string, words: string, copied?: string): void => {
  const data = new DataTransfer();
  data.setData('text/plain', words);
  if (copied) select(tidy, copied);
  // Copying fills the same `DataTransfer` that is pasted, and works on the selection, so the
  // target is selected after it.
  if (copied) tidy.map.commands.copy?.(data);
  select(tidy, target);
  tidy.map.commands.paste?.(data);
};

/** What needs room, or puts a branch somewhere. */
const edits: Record<string, (tidy: Tidy) => unknown> = {
  'a drag among the siblings': drag('A', '#moveTarget', 'C', 0, 30),
  'a drag to another parent': drag('A2', '#moveTarget', 'C'),
  'a drag to the other side': drag('B', '#moveTarget', 'F', -20, 30),
  'a drag to the other side and below another branch': drag('B', '#moveTarget', 'F1'),
  'a branch drawn by hand': async (tidy) => {
    // The drag leaves an editor open for the new branch, and the keys that follow go there.
    await drag('B', '#addChildRight', 'B2', 0, 20)(tidy);
    await userEvent.keyboard('Drawn{Enter}');
  },
  'six pasted lines': (tidy) => paste(tidy, 'B2', 'one\ntwo\nthree\nfour\nfive\nsix'),
  'a pasted branch': (tidy) => paste(tidy, 'F2', '', 'A'),
  'a longer text on a line': write('B2', ' and 55 more letters that need some room on their line'),
  'a text that is too long for a line': write('B2', ' and many more letters'.repeat(5)),
  'a longer text in a box': write('G2', ' and many more letters'.repeat(5)),
  'a longer name of the map': write('Garden', ' and many more letters'.repeat(5)),
  'a picture': ({ map, itemOf }) =>
    itemOf('C2').setCoverImage(map.entityManager, { largeUrl: widePicture, smallUrl: null, width: 150, height: 150 }),
  'a larger box': drag('G2', '#resizeTarget', 'G2', -150, 90),
  'a larger central idea': drag('Garden', '#resizeTarget', 'Garden', 200, 150),
  'a box round a name': ({ map, itemOf }) => itemOf('B1a').setBoxShape(map.entityManager, 'oval'),
  'a task': ({ screen, map, itemOf }) => {
    const { id } = screen.aTask({ projectId: screen.aBoard('PROJECT').id });
    itemOf('C2').addTask(map.entityManager, id);
  },
  'another main branch': press('B', '{Enter}New{Enter}'),
  'another parent': ({ map, itemOf }) => {
    map.commands.insertBranch?.(itemOf('B2'), 'parent');
    map.commands.stopEditing?.();
  },
  'several ideas in a row': press('B', `{Tab}${'Idea{Enter}{Enter}'.repeat(5)}{Escape}`),
  'a deletion': press('B3a', '{Delete}'),
  'a deletion that keeps the children': ({ map, itemOf }) =>
    inOneStep(map, (step) => deleteImmediatelyKeepChildren(map, step, itemOf('B'))),
  '"Auto layout" off, a drag, and "Auto layout" on': async (tidy) => {
    // The same event switches the layout off and, after the drag, on again.
    tidy.map.model.trigger('subheader:layoutButtonClicked');
    await drag('A', '#moveTarget', 'C', 0, 12)(tidy);
    tidy.map.model.trigger('subheader:layoutButtonClicked');
  },
  '"Clean up" after a drag': async (tidy) => {
    await drag('A', '#moveTarget', 'C', 50, 30)(tidy);
    tidy.map.commands.runLocalCleanup?.();
  },
  'another style': ({ map }) => void map.model.trigger('setStyle', 'speed'),
};

test.each(Object.keys(edits))('%s: an undo brings all places back, and so does a redo', async (name) => {
  const tidy = await openTidyMap();
  const { map } = tidy;
  const { undoStack } = map.entityManager.undoManager;
  const travel = travelOn(map);
  const places = () => ({ stored: storedOn(map), seen: seenOn(map) });
  const before = places();
  await edits[name]?.(tidy);
  const after = places();
  // Without this an edit that did nothing would pass, since undo and redo would have nothing to
  // restore.
  expect(after.seen).not.toEqual(before.seen);
  // One edit may leave several entries, such as the ideas typed in a row, so the length is read
  // after the edit and before the first undo.
  const steps = Array.from({ length: undoStack.length });
  // Going back and forth three times also shows small shifts that would add up from round to
  // round.
  for (let round = 0; round < 3; round++) {
    for (const _ of steps) await travel('undo');
    expect(places()).toEqual(before);
    for (const _ of steps) await travel('redo');
    expect(places()).toEqual(after);
  }
});

const lights = 'Lights in the trees above the way to the river';

// `before` names the branches whose lines run under a box at first. An empty list also makes
// "Fence" start without a box, for the case that gives it one.
test.each<[what: string, name: string, values: ItemValues, before: string[]]>([
  ['the box has another name', 'Fence', labelValues('Gate'), [lights]],
  ['its branch has another name', lights, labelValues('Lights in the trees above the water'), [lights]],
  ['a name becomes a box', 'Fence', { boxShape: 'rounded' }, []],
])('on an older map lines run under boxes until %s, and again after an undo', async (_what, name, values, before) => {
  const { screen, map, idea } = await openMap({ themeId: 'organic' });
  for (const [index, text] of ['Oars', 'Boathouse', 'Toilets', 'Fence', lights, 'Key'].entries()) {
    const boxShape = text === 'Fence' && before.length ? 'rounded' : null;
    // Rows are 112 apart from -106 on: "Fence" at index 3 gets 230 and the long name at index 4
    // gets 342.
    screen.aBranch(idea, text, { relative: { x: 270, y: 112 * index - 106 }, boxShape });
  }
  Events.trigger('undo_manager/enable', map.model.id);
  const travel = travelOn(map);
  const underBoxes = (): string[] => {
    // Laid out without animation, so that the paths read next are the final ones.
    map.runLayout({ animate: false });
    const nodes = map.layout.visibleNodes.filter(({ parent }) => parent);
    const boxes = nodes.filter(({ organic }) => !organic);
    // Tests the points of the path, not the stretches between them; a node without a path counts
    // as not under.
    const isUnder = ({ branchShape }: LayoutTreeNode, box: LayoutTreeNode): boolean =>
      branchShape?.branchPath?.some(({ x, y }) => map.layout.getBoundsForNode(box).contains(x, y)) ?? false;
    // A node is not compared with itself, as its own line leads to its own box.
    return nodes
      .filter((node) => boxes.some((box) => box !== node && isUnder(node, box)))
      .map(({ model }) => model.getText());
  };
  expect(underBoxes()).toEqual(before);
  const seen = seenOn(map);
  // The item is found by its text before the change, since two of the cases rename it.
  const item = map.paperItems.filterByPaperId(map.model.id).models.find((each) => each.getText() === name) ?? idea;
  inOneStep(map, (step) => step.update(item, values));
  expect(underBoxes()).toEqual([]);
  const after = seenOn(map);
  await travel('undo');
  expect(seenOn(map)).toEqual(seen);
  await travel('redo');
  expect(seenOn(map)).toEqual(after);
});
