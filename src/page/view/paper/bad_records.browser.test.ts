/*
 * Feeds maps with malformed records and checks that they still draw. The first test puts ten bad
 * branches, each with a sound twig, into a map whose own settings are bad too, and goes through
 * the styles and layouts. The second spoils one branch of an open map and checks that its
 * neighbour is still drawn and that the spoilt one can be deleted.
 */
import { expect, test, vi } from 'vitest';
import { startScreen } from '../../test_screen';
import { MindMap } from './mindmap';
import { RadialView } from './radial';
import { openMap } from './test_map';

/**
 * Still a finite number, but doubling it already gives Infinity, so sums and products in a layout
 * overflow.
 */
const huge = 1e308;
/** No client may write any of these, but an older service has let them in. */
const bad: Record<string, unknown>[] = [
  { textProperties: { size: huge } },
  { richText: { blocks: [{ text: 'Big', inlineStyleRanges: [{ offset: 0, length: 3, style: `fontsize-${huge}` }] }] } },
  { reactions: null, comments: null, attachments: null, linkedEntities: null },
  { reactions: [{ addedBy: 'ann' }], comments: [{ _id: 'c' }], attachments: [{ _id: 'a' }] },
  { boxShape: '__proto__', edgeStyle: 'constructor', nodeWidth: 'constructor', nodeHeight: 'x', edgeShape: 'toString' },
  { relative: { x: huge, y: -huge }, width: huge, height: huge, nodeWidth: 'user-w', nodeHeight: 'user-h' },
  { relative: 'here', text: null, richText: 7 },
  { coverImage: { largeUrl: null, width: huge, position: 'x' }, controlPoints: [null, { x: huge, y: huge }] },
  { importance: huge, rotation: huge, strokeWidth: null, listPosition: huge },
  { type: 'constructor' },
];
/**
 * Spread after the style and layout in the test below, which it leaves as they are.
 */
const badMap = { boardFontSize: huge, levelWidths: null, branchThickness: 'thick', presentation: { a: null } };

test.each([
  ['box', 'FULL'],
  ['box', 'PARTIAL'],
  ['organic', 'PARTIAL'],
  ['organic', 'FULL'],
  ['capture', 'FULL'],
  ['radial', 'FULL'],
] as const)('a map in the style %s with the layout %s is shown whatever has come in', async (themeId, layoutType) => {
  const screen = await startScreen();
  const { paper, idea } = screen.aMap({ themeId, layoutType, ...badMap } as never);
  const branches = bad.map((given, index) => screen.aBranch(idea, `Branch ${index}`, given as never));
  const twigs = branches.map((branch, index) => screen.aBranch(branch, `Twig ${index}`));
  const Map = themeId === 'radial' ? RadialView : MindMap;
  const map = screen.show(new Map({ model: paper, entityManager: screen.entityManager }));
  await vi.waitUntil(() => map.modelLoaded);
  // Selecting with centring and panning takes the view to every item, so that positions made from
  // bad numbers are used for scrolling as well.
  for (const item of [...branches, ...twigs]) map.selectionHandler.selectModel(item, { centre: true, pan: true });
  // Twigs count from 0, so with ten bad records this waits for "Twig 9", the child of the last bad
  // branch.
  await expect.poll(() => map.el.textContent).toContain(`Twig ${bad.length - 1}`);
});

// "__proto__" is found on any plain object, so looking it up in a table of shapes gives an
// inherited object instead of undefined.
test.each([{ reactions: null }, { boxShape: '__proto__' }, { text: null }])(
  'a branch that can not be drawn because of %o takes no other along, and can be deleted',
  async (given) => {
    // Keeps the expected error out of the log of the run, and lets the test check below that it
    // was reported.
    const error = vi.spyOn(console, 'error').mockReturnValue();
    const { map, idea, add } = await openMap({ themeId: 'organic' });
    const [branch, other] = [add(idea, 'Bad'), add(idea, 'Good')];
    // Past the door through which all records come in.
    Object.assign(branch.attributes, given);
    // The attributes were written directly, so the layout is told by hand that it is stale, then
    // run and drawn at once.
    map.layout.invalidateAll();
    map.runLayout({ animate: false });
    map.scene.drawAll(true);
    expect(map.el.textContent).toContain('Good');
    expect(map.el.textContent).toContain("This can't be shown");
    expect(error).toHaveBeenCalled();
    map.commands.deleteItems?.([branch]);
    await expect.poll(() => [branch, other].map((item) => item.isDeleted())).toEqual([true, false]);
  },
);
