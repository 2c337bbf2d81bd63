/*
 * Fills maps, task boards and whiteboards with awkward texts in a real browser and measures
 * whether what is drawn can be read. The functions that open a screen build it, wait until it is
 * drawn and return a Picture; for maps, readMap does the last part. faultsOf turns a Picture into
 * sentences grouped by kind of fault, and the tests expect none beyond the limits they set. The
 * whiteboard tests further down need no Picture: they ask directly whether letters leave the
 * outline while a shape is written in or sized.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { BoxShapes } from '../../../shared/protocol/fields/paper_item';
import { updatePatches } from '../../../shared/derive/change';
import type { Point } from '../../../shared/protocol/fields/entries';
import type { StyleId } from '../../../shared/protocol/map_styles';
import type { PaperItem } from '../../model/paper_item';
import { loadFonts } from '../../base/measure/text_width';
import { cssFontFamily, standardFontFamily } from '../../base/text/font_families';
import { TestMouse } from '../../kit/drag/test_mouse';
import { startScreen } from '../../test_screen';
import { GroupCanvas } from '../graphics/group_canvas';
import { sampleBoard } from '../graphics/test_board';
import { doCategoryAdd } from '../paper/edit/adding';
import { hammer } from '../paper/edit/test_editing';
import { widePicture } from '../paper/test_map';
import { outlinesDrawn } from '../paper_item/category_worker';
import { toursSeen } from '../project/test_board';
import { shapes } from '../project_board/creators';
import { anElement, showBoard } from '../project_board/test_board';
import { MapScreen, maps } from './map_screen';
import { crosses, hides, leaves, type Line, linesIn, touch, whenStill, type Writing, writingsIn } from './test_legible';

// Screens as full as people fill them: names, dates, marks and lines must leave each other free, and texts stay inside their shapes.

/** What is drawn, once it has come to rest. */
interface Picture {
  writings: readonly Writing[];
  lines?: readonly Line[];
  /** Whose text or line it is. A line may begin under the box of the item that it comes from. */
  ownersOf: (el: Element) => readonly (string | undefined)[];
  /** Of all that is on the map or board, by id; `nameEl` tells which writing is a name. */
  names: ReadonlyMap<string, string>;
  /**
   * A CSS selector, given to `matches`, so commas can join several kinds of element. The first
   * owner of a matching element is looked up in `names`; a name whose id no such element has
   * counts as not there.
   */
  nameEl: string;
  /** What a text stands in, and all of it; none where it has no such shape. */
  shapeOf?: (el: Element) => Element | null | undefined;
  /** They hide the lines behind them. */
  boxes?: readonly Element[];
  /** They lie on top of everything. */
  marks?: readonly Element[];
  /** Of letters, in pixels of the window; any when not given. */
  leastSize?: number;
}

/** How many of each there may be; none when not given. */
interface Limits {
  /** Pairs of texts that lie on each other. */
  touching?: number;
  /** Texts with the line of another item through them. */
  crossed?: number;
  /** Boxes with the line of another item behind them. */
  behind?: number;
  /** Texts that run out of their shape. */
  outside?: number;
  /** Texts with a mark on them. */
  marked?: number;
  /** Names that are cut off or not there. */
  cut?: number;
  /** Texts in letters that are too small. */
  small?: number;
}

const shelves = [
  'Compare larch and oak boards',
  'Saw',
  'Rain cover for the lowest shelf',
  'Label the shelves by age',
  'Nails',
  'Ask the hardware store for a discount',
  'Paint, two colours please',
  'Build them in the shed',
  'Hinges',
  'Who carries them over?',
  'Glass or wire for the doors',
  'Oil',
];
/**
 * The texts must differ from each other across all rows: openCanvas uses them as ids of groups and
 * tasks, and typeMap finds an idea again by its text alone. Short and long ones are mixed so that
 * wide texts come to stand beside narrow ones.
 */
const garden: Readonly<Record<string, readonly string[]>> = {
  Shelves: shelves,
  'Permit and money': ['Send the site plan to the council', 'Insurance', 'Read the small print', 'Get three offers'],
  Books: ['Ask Elm School for old picture books', 'Atlas', 'Novels for the tram', 'Comics'],
  'Opening day in the garden': ['Lemonade', 'Invite the neighbours by letter', 'Music', 'Speech'],
  Crew: ['Plan the Tuesday crew', 'Who keeps the key?', 'Thank-you dinner'],
  'Reading corner': ['Bench for six, low enough for children', 'Lamp', 'Rug or gravel? Let them vote'],
  Paths: ['Gravel', 'A ramp for wheelchairs and prams'],
  Winter: ['Move the books inside', 'Who has a dry cellar?'],
  'Bee hotel': ['Drill the holes', 'Reed'],
};

/**
 * One pointer for the whole file. The tests that press it also release it, so that the next one
 * starts with the button up.
 */
const mouse = new TestMouse();

/**
 * Different ways to fill a shape: one short word, a question, a long sentence, a word with no
 * space to break at, and a text with its own line breaks. The tests of single shapes take the long
 * sentence by its index 2, so the order matters.
 */
const sentences = [
  'Yes',
  'Is the budget approved?',
  'Has the council approved the site plan of the library yet?',
  'Mitgliederversammlung vorbereiten',
  'Send the letter\nto all who\nhave offered their help',
];

async function openMap(themeId: StyleId) {
  const screen = await startScreen();
  const { entityManager } = screen;
  const { paper, idea } = screen.aMap({ themeId, layoutType: themeId === 'organic' ? 'PARTIAL' : 'FULL' });
  // The map code has to be loaded before a MapScreen is made, and the model before anything is
  // selected or typed. Callers can therefore use `map` at once.
  await maps.load();
  const shown = screen.show(new MapScreen({ model: paper, entityManager, typeId: paper.id, options: {} }));
  const map = shown.content;
  await vi.waitUntil(() => map.modelLoaded);
  return { screen, shown, map, paper, idea };
}

/** Types main ideas and what stands below each of them, so that the program places them. In each row, every so-many-th is a box. */
async function typeMap(
  themeId: StyleId,
  outline = garden,
  isLeft = false,
  boxEvery = Infinity,
): Promise<MapScreen['content']> {
  const { shown, map, paper, idea } = await openMap(themeId);
  // Looked up anew at each call, so that the waiting in `find` notices ideas that were added
  // since.
  const items = (): readonly PaperItem[] => map.paperItems.filterByPaperId(paper.id).models;
  const find = (name: string) => vi.waitUntil(() => items().find((item) => item.getText() === name));
  // Adds one row below `parent`: selects it, gives the keys to the map, begins the first child and
  // types the rest as siblings. It ends only when the last child exists, because the next call may
  // look for an idea of this row.
  const type = async (parent: PaperItem, children: readonly string[]): Promise<void> => {
    map.selectionHandler.selectModel(parent);
    shown.takeKeys();
    // Tab gives no choice of side, so the first main idea on the left is inserted by command, with
    // offset -1. This is needed for the central idea only; rows below a main idea start with Tab
    // in either case.
    if (isLeft && parent === idea) map.commands.insert?.({ parentId: idea.id, offset: -1 });
    else await hammer(['Tab']);
    const next = (at: number): string => (at % boxEvery === 1 ? 'Shift+Enter' : 'Enter');
    // Each child gives three entries: its name, Enter to finish it, and the key that begins the
    // next one. The slice drops the last of these keys, since it would begin one more idea with no
    // name.
    await hammer(children.flatMap((name, at) => [name, 'Enter', next(at)]).slice(0, -1));
    await find(children.at(-1) ?? '');
  };
  // The whole row of main ideas comes first, as the loop then looks each of them up by name. Main
  // ideas with an empty list are left without children.
  await type(idea, Object.keys(outline));
  for (const [name, children] of Object.entries(outline)) if (children.length) await type(await find(name), children);
  return map;
}

const readTyped = async (themeId: StyleId): Promise<Picture> => readMap(await typeMap(themeId));

/** Names that are wider than what they stand over, with room beside them or without. */
async function openCategories(themeId: StyleId): Promise<Picture> {
  const { screen, map, paper, idea } = await openMap(themeId);
  const add = (parent: PaperItem, text: string, y: number) =>
    screen.aBranch(parent, text, { _id: text, relative: { x: 220, y } });
  // A category is an item of the same paper that lists its members by id, while the members keep
  // their parents. Its text is also its id, so it must differ from the texts of the branches.
  const name = (text: string, ...members: PaperItem[]): void => {
    const categoryMembers = members.map(({ id }) => id);
    screen.put('PAPER_ITEM', { _id: text, type: 'category', paperId: paper.id, text, categoryMembers });
  };
  const [wood, tools, oil] = [add(idea, 'Wood', -160), add(idea, 'Tools', 0), add(idea, 'Oil', 160)];
  const saw = add(tools, 'Saw', 0);
  // The index becomes a height around the middle of the parent: Larch at -60, Oak at 0 and Ash at
  // 60. Wood thus takes much more room than Oil, which has no children.
  for (const [index, text] of ['Larch', 'Oak', 'Ash'].entries()) add(wood, text, (index - 1) * 60);
  name('All that the hardware store can bring to the garden', wood);
  name('What we borrow from the neighbours in Elm Street', tools);
  name('To be given back before the winter comes, if we can', saw);
  name('Keep away from the children and the hedgehogs', oil);
  await vi.waitUntil(() => map.getBoundsForModel(oil));
  return readMap(map);
}

/** Some main ideas with many children between others that have none, and so hardly any room. */
async function openRings(): Promise<Picture> {
  const { screen, map, idea } = await openMap('radial');
  const words = Object.values(garden)
    .flat()
    .filter(({ length }) => length < 10);
  // Thirteen words are short enough, so three rounds give 39, of which 30 become main ideas. Those
  // at 0, 3, 6 and so on to 27 get nine children each: 30 + 10 × 9 = 120 ideas around the centre,
  // the number in the name of the test.
  for (const [index, name] of [...words, ...words, ...words].slice(0, 30).entries()) {
    const main = screen.aBranch(idea, name);
    if (index % 3 === 0) for (const word of words.slice(0, 9)) screen.aBranch(main, word);
  }
  await vi.waitUntil(() => map.getMapBounds());
  return readMap(map);
}

async function readMap(map: MapScreen['content']): Promise<Picture> {
  const items = map.paperItems.filterByPaperId(map.model.id).models;
  // Everything is drawn first, then the outlines are awaited, then the map is fitted to the
  // window. Positions are read only after that, because fitting moves and scales what is measured.
  // Lines and boxes are read once the writings have come to rest, so all three belong to the same
  // layout.
  map.drawForExport(undefined);
  await outlinesDrawn();
  const nameEl = '.edge-svg text, .header-text-container, .radial-segment-group .text, .category-heading';
  // The item itself comes first, as the messages name a line by the idea it leads to. A path also
  // belongs to the parent, so a line may start under the parent's text or box without being
  // counted as a fault.
  const ownersOf = (el: Element) => {
    const id = el.closest<HTMLElement>('[data-item-id]')?.dataset['itemId'];
    return el.matches('path') ? [id, map.paperItems.get(id ?? '')?.get('parentId') ?? undefined] : [id];
  };
  const names = new Map(items.map((item) => [item.id, item.getText()]));
  map.scroller.fit(false);
  const writings = await whenStill(() => writingsIn(map.el, nameEl));
  const shapeOf = (el: Element) => el.closest('.node')?.querySelector('.node-svg-shape');
  const boxes = [...map.el.querySelectorAll('.node-svg-shape')];
  return { writings, lines: linesIn(map.el, '.edge-svg-path'), boxes, ownersOf, names, nameEl, shapeOf };
}

async function openCanvas(): Promise<Picture> {
  const screen = await startScreen({ user: toursSeen });
  const board = screen.aBoard('PROJECT', {}, { members: [screen.aUser('Ben')] });
  const byAnn = { addedBy: 'ann', addedAt: '' };
  const file = { _id: 'plan', type: 'UPLOAD', filename: 'plan.pdf', url: '', filesize: 1, ...byAnn };
  const step = { ...byAnn, name: 'Ask', status: 'NOT_STARTED', listPosition: 1 } as const;
  const days = ['02', '11', '19', '28'];
  const tags = [['customer', 'workshop'], ['finance', 'urgent'], ['waiting for answer'], ['wood'], []];
  let count = 0;
  for (const [name, tasks] of Object.entries(garden)) {
    const { id: groupId } = screen.aGroup(board, { _id: name, name });
    for (const task of tasks) {
      // The number runs on through all groups, and the remainders below mix the properties
      // differently from task to task. Task 7, "Build them in the shed", starts on 28 October (7 %
      // 4 = 3), has no due date (7 % 7 = 0), is SMALL (7 % 9 = 7), is in progress (7 % 5 = 2), has
      // importance, urgency and a file because 7 is odd, is assigned to ben alone (7 % 3 = 1), and
      // has a zone but no subtask.
      const at = count++;
      const dateOf = (day = '01', month = '01') => ({ date: `2050-${month}-${day}T00:00:00.000Z`, hasTime: false });
      screen.aTask({
        _id: task,
        name: task,
        projectId: board.id,
        groupId,
        tags: tags[at % tags.length] ?? [],
        startAt: at % 3 ? dateOf(days[at % 4], '10') : null,
        dueAt: at % 7 ? dateOf(days[at % 3], '12') : null,
        size: at % 6 === 5 ? 'LARGE' : at % 9 === 7 ? 'SMALL' : 'MEDIUM',
        ...(at % 5 === 2 && { status: 'IN_PROGRESS', percentComplete: 40 }),
        ...(at % 2 && { importance: 'HIGH', urgency: 'HIGH', attachments: [file] }),
        assigned: ['ann', 'ben'].slice(at % 3).map((userId) => ({ userId, byUserId: 'ann' })),
        ...(at % 4 > 1 && { zones: { ann: { zone: 'NEXT', listPosition: at } } }),
        ...(at % 5 > 2 && { subtasks: [{ ...step, _id: task }] }),
      });
    }
  }
  const canvas = screen.show(new GroupCanvas({ entityManager: screen.entityManager, model: board }));
  // Details of all tasks must be there before reading, otherwise a crowded board would be judged
  // while it is still half empty.
  await vi.waitUntil(() => canvas.el.querySelectorAll('.task-details').length === count);
  const names = new Map([...canvas.nodes.values()].map(({ circle }) => [circle.id, circle.model.getName()]));
  const writings = await whenStill(() => writingsIn(canvas.el, '.task-circle text, .category-circle text'));
  const marks = [...canvas.el.querySelectorAll(':is(.task-badge, .assignee) > circle, .zone-name > .tab-edge')];
  // Only the name of a task has to stay within its disc. For other texts the result is null, and
  // faultsOf then skips the question of a shape.
  const shapeOf = (el: Element) => (el.closest('.name') ? el.closest('.task-circle')?.querySelector('.disc') : null);
  return { writings, names, nameEl: '.name, .name text', ownersOf: (el) => [canvas.idOf(el)], marks, shapeOf };
}

/** All of a large board in a small window: there only the categories can be told by their names. */
async function openCanvasFromAfar(): Promise<Picture> {
  const screen = await startScreen({ user: toursSeen });
  const { entityManager } = screen;
  const model = screen.aBoard('PROJECT');
  entityManager.loadEntities({ data: sampleBoard(model.id, 'ann', { groups: 7, tasks: 150 }) });
  // Pinned to the top left corner with the other two sides free, so that width and height alone
  // decide the size. The declarations are appended, which keeps the styles that the element
  // already has.
  screen.el.style.cssText += 'inset: 0 auto auto 0; width: 816px; height: 540px';
  const canvas = screen.show(new GroupCanvas({ entityManager, model }));
  canvas.scroller.panToAll(false);
  const names = new Map(canvas.circles.map(({ id, model }) => [id, model.getName()]));
  const nameEl = '.name-from-afar text';
  const writings = await whenStill(() => writingsIn(canvas.el, `${nameEl}, .category-circle text`));
  return { writings, names, nameEl, ownersOf: (el) => [canvas.idOf(el)], leastSize: 10 };
}

/** Each text in each outline that a box can have. */
async function openBoxes(): Promise<Picture> {
  const { screen, map, idea } = await openMap('speed');
  // For each shape there is one parent, named after the shape, with the five sentences below it in
  // the same shape.
  for (const boxShape of Object.values(BoxShapes)) {
    const parent = screen.aBranch(idea, boxShape, { boxShape });
    for (const text of sentences) screen.aBranch(parent, text, { boxShape });
  }
  await vi.waitUntil(() => map.getMapBounds());
  return readMap(map);
}

async function openWhiteboard(boardFontFamily = standardFontFamily): Promise<Picture> {
  const screen = await startScreen();
  // The font must be there before the board is shown: letters of a fallback font have other
  // widths, and the lines would break in other places than the ones to be tested.
  await loadFonts([{ family: cssFontFamily(boardFontFamily) }], sentences);
  const board = screen.aBoard('PROJECT_BOARD', { voting: true, boardFontFamily });
  const vote = { addedBy: 'ann', emoji: ':thumbsup:', addedAt: '2050-01-01T00:00:00.000Z' };
  const names = new Map<string, string>();
  for (const [row, { label, ...shape }] of [...shapes(), { label: 'Note', boxShape: 'folded' }].entries()) {
    for (const [column, text] of sentences.entries()) {
      // Columns 0 and 3 are aligned left and the others centred; columns 0 and 4 also carry a
      // reaction. So the first column has both, the last is centred with a reaction, and the rest
      // have one of these traits at most.
      const looks = { textProperties: { align: column % 3 ? 'center' : 'left' }, reactions: column % 4 ? [] : [vote] };
      const type = label === 'Note' ? 'note' : 'flowchart';
      const { id } = anElement(screen, board, text, { x: 300 * column, y: 500 * row }, { type, ...shape, ...looks });
      names.set(id, text);
    }
  }
  const { canvas } = showBoard(screen, board);
  canvas.scroller.fit(false);
  const writings = await whenStill(() => writingsIn(canvas.el, '.words'));
  const itemOf = (el: Element) => el.closest('.project-board-item');
  return {
    writings,
    names,
    nameEl: '.words',
    ownersOf: (el) => [canvas.scene.itemAt(el)?.id],
    // Where an item has no outline of its own, the box of the whole item is the limit for its
    // text.
    shapeOf: (el) => itemOf(el)?.querySelector('span.outline, .outline > path') ?? itemOf(el),
  };
}

/**
 * The size of letters as seen in the window. For SVG text the font size is multiplied by the scale
 * of the screen matrix: 20 px at a = 0.5, b = 0 gives 10, which just meets a least size of 10.
 * Taking a and b together keeps the scale right when the text is turned. For other elements the
 * factor is 1.
 */
function sizeOf(el: Element): number {
  const matrix = el instanceof SVGTextElement ? el.getScreenCTM() : null;
  return Number.parseFloat(getComputedStyle(el).fontSize) * Math.hypot(matrix?.a ?? 1, matrix?.b ?? 0);
}

/** Each fault names the two that touch, or what became of a name. */
function faultsOf({
  writings,
  lines = [],
  ownersOf,
  names,
  nameEl,
  shapeOf = () => null,
  boxes = [],
  marks = [],
  leastSize = 0,
}: Picture): Record<keyof Limits, string[]> {
  // By id of the first owner, and only for writings that are names. If one owner has several, the
  // last one counts.
  const shown = new Map(writings.filter(({ el }) => el.matches(nameEl)).map((each) => [ownersOf(each.el)[0], each]));
  const quote = ({ el, text }: Writing): string =>
    `"${(el.matches(nameEl) && names.get(ownersOf(el)[0] ?? '')) || text}"`;
  return {
    touching: writings.flatMap((one, index) =>
      writings
        .slice(index + 1)
        .filter((other) => touch(one, other))
        .map((other) => `${quote(one)} lies on ${quote(other)}`),
    ),
    crossed: writings.flatMap((writing) => {
      const [owner] = ownersOf(writing.el);
      // The first foreign line is enough: a text with three lines through it is one fault, since
      // the limits count texts and not crossings.
      const line = lines.find((each) => !ownersOf(each.el).includes(owner) && crosses(each, writing));
      return line ? `the line to "${names.get(ownersOf(line.el)[0] ?? '')}" runs through ${quote(writing)}` : [];
    }),
    behind: boxes.flatMap((box) => {
      const [owner] = ownersOf(box);
      const { left, right, top, bottom } = box.getBoundingClientRect();
      // Strictly inside: a point on the edge is not behind the box. The rectangle around the box
      // is what counts, so for a diamond its empty corners belong to it too.
      const isBehind = ({ x, y }: Point): boolean => x > left && x < right && y > top && y < bottom;
      const line = lines.find((each) => !ownersOf(each.el).includes(owner) && each.points.some(isBehind));
      const nameOf = (id = ''): string => `"${names.get(id)}"`;
      return line ? `the line to ${nameOf(ownersOf(line.el)[0])} runs behind the box ${nameOf(owner)}` : [];
    }),
    outside: writings.flatMap((writing) => {
      const shape = shapeOf(writing.el);
      return shape && leaves(writing, shape) ? `${quote(writing)} runs out of its shape` : [];
    }),
    marked: writings.flatMap((writing) =>
      marks.some((mark) => !mark.parentElement?.contains(writing.el) && hides(mark, writing))
        ? `a mark lies on ${quote(writing)}`
        : [],
    ),
    cut: [...names].flatMap(([id, name]) => {
      const text = shown.get(id)?.text;
      // White space is taken out of the name before comparing, because a writing is compared
      // without it: "Bee hotel" has to be found as "Beehotel". A name that is only partly drawn is
      // reported with what is left of it, one without any writing as not there.
      return text === name.replaceAll(/\s/g, '') ? [] : `"${name}" ${text ? `is cut to "${text}"` : 'is not there'}`;
    }),
    small: writings.filter(({ el }) => sizeOf(el) < leastSize).map((each) => `${quote(each)} is too small`),
  };
}

// The limits apply to each kind of fault on its own. With `cut: 2`, two shortened names pass, but
// a third puts all three in the message, and a single text on another fails at once.
test.each<[what: string, open: () => Promise<Picture>, limits: Limits]>([
  ['a task board on its canvas', openCanvas, {}],
  ['a task board from afar', openCanvasFromAfar, {}],
  ['a map of boxes', () => readTyped('box'), {}],
  ['a direction map', () => readTyped('direction'), {}],
  ['a line map', () => readTyped('line'), {}],
  ['a gradient map', () => readTyped('descendingColour'), {}],
  ['a capture map', () => readTyped('capture'), {}],
  ['a map of boxes of all shapes', openBoxes, {}],
  ['a whiteboard', () => openWhiteboard(), {}],
  ['a whiteboard in wide letters', () => openWhiteboard('Source Code Pro'), {}],
  ['a map of boxes with categories', () => openCategories('box'), { cut: 2 }],
  ['an organic map with categories', () => openCategories('organic'), { cut: 2 }],
  ['a radial map', () => readTyped('radial'), {}],
  ['a radial map with 120 ideas in sight', openRings, {}],
])('%s can be read when it is full', async (_what, open, limits) => {
  const faults = Object.entries(faultsOf(await open()));
  const tooMany = faults.filter(([kind, found]) => found.length > (limits[kind as keyof Limits] ?? 0));
  // The sentences themselves are compared with an empty list, so a failure prints which texts
  // collide and not just how many.
  expect(tooMany.flatMap(([, found]) => found)).toEqual([]);
});

test.each(['diamond', 'ellipse', 'rounded'])(
  'on a whiteboard, the text of a shape (%s) stays inside while it is written and while the shape is sized',
  async (boxShape) => {
    const screen = await startScreen();
    const shape = {
      type: 'flowchart',
      boxShape,
      width: 200,
      height: 156,
      textProperties: { align: 'center' },
    } as const;
    const board = screen.aBoard('PROJECT_BOARD');
    const item = anElement(screen, board, '', { x: 500, y: 300 }, shape);
    const { canvas } = showBoard(screen, board);
    const el = canvas.scene.elOf(item);
    const outline = el?.querySelector('span.outline, .outline > path');
    if (!el || !outline) throw new Error('The shape is not drawn');
    const isInside = (): boolean => writingsIn(el, '.words').every((writing) => !leaves(writing, outline));
    canvas.select([item]);
    await userEvent.keyboard(`{Enter}${sentences[2] ?? ''}`);
    // Polled, because the shape may need a moment to grow with the typed text. The later checks in
    // this test read the state directly where it must already hold.
    await expect.poll(isInside).toBe(true);
    const height = el.offsetHeight;
    await userEvent.keyboard('{Escape}');
    // Leaving the text must change nothing: the height taken while writing has to be the height
    // afterwards, with the text still inside.
    expect([el.offsetHeight, isInside()]).toEqual([height, true]);
    const grip = await vi.waitUntil(() => canvas.el.querySelector('[data-grip="1 1"]'));
    await mouse.press(grip);
    for (const x of [660, 900]) {
      await mouse.move({ x, y: 400 });
      // The right edge has to follow the pointer to within 20 pixels before the text is checked;
      // otherwise the check could still see the former size. Going from 660 to 900 makes the text
      // break anew in a much wider shape.
      await expect.poll(() => Math.abs(el.getBoundingClientRect().right - x)).toBeLessThan(20);
      expect(isInside()).toBe(true);
    }
    await mouse.release();
    expect(isInside()).toBe(true);
  },
);

test('the text of a diamond stays inside, however wide that is', async () => {
  const screen = await startScreen();
  const text = sentences[2] ?? '';
  await loadFonts([{ family: cssFontFamily(standardFontFamily) }], [text]);
  const board = screen.aBoard('PROJECT_BOARD');
  const looks = { type: 'flowchart', boxShape: 'diamond', height: 100, textProperties: { align: 'center' } } as const;
  // Sixty widths in steps of 3, from 140 to 317, since a line break can change with a few pixels.
  // The shapes lie on top of each other, which does no harm, as each is measured against its own
  // outline.
  const items = Array.from({ length: 60 }, (_, at) =>
    anElement(screen, board, text, { x: 400, y: 300 }, { ...looks, width: 140 + 3 * at }),
  );
  const { canvas } = showBoard(screen, board);
  const isOutside = (item: (typeof items)[number]): boolean => {
    const el = canvas.scene.elOf(item);
    const outline = el?.querySelector('.outline > path');
    return !el || !outline || writingsIn(el, '.words').some((writing) => leaves(writing, outline));
  };
  // Lists the widths that fail. A shape that is not drawn counts as outside, so it cannot pass
  // unnoticed.
  expect(items.filter(isOutside).map((item) => item.get('width'))).toEqual([]);
});

test('the text of a shape in a list stays inside while the list gets narrower', async () => {
  const screen = await startScreen();
  await loadFonts([{ family: cssFontFamily(standardFontFamily) }], sentences);
  const board = screen.aBoard('PROJECT_BOARD');
  const list = anElement(screen, board, 'Open', { x: 300, y: 100 }, { type: 'list', width: 300 });
  const looks = { width: 200, height: 156, boxShape: 'diamond', textProperties: { align: 'center' } } as const;
  const row = { type: 'flowchart', parentId: list.id, listPosition: 1, ...looks } as const;
  const item = anElement(screen, board, sentences[2] ?? '', { x: 0, y: 0 }, row);
  const { canvas } = showBoard(screen, board);
  const el = canvas.scene.elOf(item);
  const outline = el?.querySelector('.outline > path');
  if (!el || !outline) throw new Error('The shape is not drawn');
  const isInside = (): boolean => writingsIn(el, '.words').every((writing) => !leaves(writing, outline));
  const widthNow = (): number => canvas.scene.elOf(list)?.offsetWidth ?? 0;
  expect(isInside()).toBe(true);
  canvas.select([list]);
  await mouse.press(await vi.waitUntil(() => canvas.el.querySelector('[data-grip="1 0"]')));
  await mouse.move({ x: 530, y: 200 });
  await expect.poll(widthNow).toBeLessThan(240);
  expect(isInside()).toBe(true);
  // Escape comes while the button is still down and has to bring back the width of 300; the
  // release after it must not apply the dragged width again. The change from elsewhere then tests
  // the same without any pointer.
  await userEvent.keyboard('{Escape}');
  await mouse.release();
  expect([widthNow(), isInside()]).toEqual([300, true]);
  screen.changeElsewhere(list, { width: 225 });
  await expect.poll(widthNow).toBe(225);
  expect(isInside()).toBe(true);
});

/**
 * All kinds of faults in one list, with no limits. The map is read afresh at each call, so it can
 * be used before and after a cleanup.
 */
const faultsOn = async (map: MapScreen['content']): Promise<string[]> =>
  Object.values(faultsOf(await readMap(map))).flat();

/**
 * Twenty-four names are shorter than 24 characters; "Label the shelves by age" has exactly 24 and
 * is left out. The tests below take up to 20 of them, and with fewer `slice` would quietly return
 * a shorter row.
 */
const names = Object.values(garden)
  .flat()
  .filter(({ length }) => length < 24);
const mainIdeas = (count: number): Record<string, string[]> =>
  Object.fromEntries(names.slice(0, count).map((name) => [name, []]));
const holiday = {
  Hostel: [
    'Ask for a quiet room',
    'Breakfast',
    'Pay in advance',
    'Find out whether the dog may come along to the dining room',
    'Beds',
  ],
  Bus: [],
  'Ask the neighbours whether they can water the plants': [
    'Keys',
    'Write down which of them need how much water',
    'Cat',
  ],
  Unfallversicherungsschutz: ['Mitgliederversammlung einberufen', 'Quittungen'],
  Food: [],
  'Hand over the project to whoever is there in August': [],
  Pets: [],
};

test.each<[what: string, outline: Readonly<Record<string, readonly string[]>>, isLeft: boolean, boxEvery?: number]>([
  ['9 main ideas', mainIdeas(9), false],
  ['9 main ideas, some of them boxes', mainIdeas(9), false, 3],
  ['20 main ideas, on the left', mainIdeas(20), true],
  ['12 ideas below one', { 'To do': names.slice(0, 12) }, false],
  ['20 ideas below one, on the left', { 'To do': names.slice(0, 20) }, true],
  ['an outline', garden, false],
  ['sentences among short names', holiday, false],
  ['sentences among short names, on the left', holiday, true],
  ['sentences among short names and boxes', holiday, false, 2],
  ['an outline with boxes, on the left', garden, true, 3],
])('an organic map with %s can be read as typed, and cleaned up', async (_what, outline, isLeft, boxEvery) => {
  const map = await typeMap('organic', outline, isLeft, boxEvery);
  expect(await faultsOn(map)).toEqual([]);
  // The same map is judged twice: as the program placed the ideas while they were typed, and as
  // the cleanup arranges them.
  map.commands.runLocalCleanup?.();
  expect(await faultsOn(map)).toEqual([]);
});

test('ideas that are typed between others on an organic map push them apart', async () => {
  const map = await typeMap('organic', { 'Soil and compost': [], Seeds: [], Tools: [] });
  const later = [
    ['Seeds', 'Beans', 'Peas', 'Carrots', 'Onions'],
    ['Soil and compost', 'Who carries the bags of earth from the car?', 'Sand'],
    ['Beans', 'Compost heap', 'Rain water', 'Gloves'],
  ];
  // The rows must stay in this order, as "Beans" in the third is only added by the first. The
  // selected idea gets its new siblings by Enter, the name, and Enter to finish.
  for (const [beside, ...added] of later) {
    const item = map.paperItems.filterByPaperId(map.model.id).models.find((each) => each.getText() === beside);
    if (!item) throw new Error(`There is no ${beside}`);
    map.selectionHandler.selectModel(item);
    await hammer(added.flatMap((name) => ['Enter', name, 'Enter']));
  }
  // The central idea, 3 main ideas and 4 + 2 + 3 later ones make 13. Reading sooner could miss the
  // last ones.
  await vi.waitUntil(() => map.paperItems.filterByPaperId(map.model.id).models.length === 13);
  expect(await faultsOn(map)).toEqual([]);
});

test.each<[where: string, isLeft: boolean, boxEvery?: number]>([
  ['on the right', false],
  ['on the left', true],
  ['among boxes on the right', false, 3],
  ['among boxes on the left', true, 3],
])('pictures on an organic map hide no name and no line (%s)', async (_where, isLeft, boxEvery) => {
  const map = await typeMap('organic', holiday, isLeft, boxEvery);
  const items = map.paperItems.filterByPaperId(map.model.id).models;
  for (const item of items.filter((each) => ['Breakfast', 'Bus', 'Food', 'Hostel'].includes(each.getText()))) {
    const coverImage = { largeUrl: widePicture, smallUrl: null, width: 150, height: 112 };
    map.entityManager.updateEntity({ entity: item, patches: updatePatches({ coverImage }) });
  }
  const hidden = async (): Promise<unknown[]> => {
    const read = await readMap(map);
    const { writings, lines = [], names: texts, ownersOf } = read;
    const pictures = [...map.el.querySelectorAll('.branch-image')].map((el) => el.getBoundingClientRect());
    // Without this count, a picture that is not drawn would hide nothing and the test would pass
    // for the wrong reason.
    expect(pictures).toHaveLength(4);
    const isHidden = ({ x, y }: Point): boolean =>
      pictures.some(({ left, right, top, bottom }) => x > left && x < right && y > top && y < bottom);
    // A name counts as hidden when one point of its letters lies within a picture, a line when one
    // of its points does. Boxes with foreign lines behind them are added from faultsOf; its other
    // kinds are not asked for here.
    const [named, led] = [
      writings.filter(({ letters }) => letters.flat().some(isHidden)),
      lines.filter(({ points }) => points.some(isHidden)),
    ];
    return [...faultsOf(read).behind, ...[...named, ...led].map(({ el }) => texts.get(ownersOf(el)[0] ?? ''))];
  };
  expect(await hidden()).toEqual([]);
  map.commands.runLocalCleanup?.();
  expect(await hidden()).toEqual([]);
});

test('the heading of a category on an organic map stands above the picture of its first member, and on no line', async () => {
  const [first, second, third] = ['Oars and rowlocks for both boats', 'Ropes', 'Life jackets for all'];
  const map = await typeMap('organic', { Boats: [first, second, third] });
  const items = map.paperItems.filterByPaperId(map.model.id).models;
  const [ropes, jackets] = [second, third].map((name) => items.find((item) => item.getText() === name));
  if (!ropes || !jackets) throw new Error('The members are not there');
  const coverImage = { largeUrl: widePicture, smallUrl: null, width: 150, height: 112 };
  // The picture goes to "Ropes", the first member, because the heading has to find its place above
  // it. "Oars and rowlocks for both boats" stays outside the category, so the heading also has a
  // neighbour above to keep clear of.
  map.entityManager.updateEntity({ entity: ropes, patches: updatePatches({ coverImage }) });
  const category = doCategoryAdd(map, [ropes.id, jackets.id]);
  if (category) map.entityManager.updateEntity({ entity: category, patches: updatePatches({ text: 'Safety' }) });
  expect(await faultsOn(map)).toEqual([]);
});
