/*
 * Builds a map of thousands of branches and measures how long work on it takes. The items are put
 * straight into the store in one load, after which a test shows the map, waits for it to be drawn
 * and times what it does.
 */
import type { PaperView } from './paper';
import type { TestScreen } from '../../test_screen';

export const branchCount = 5000;
const words = 'shelf bench paint permit larch story swap crew key lemonade cushion plan council garden'.split(' ');
export const pause = (ms: number): Promise<unknown> => new Promise((done) => setTimeout(done, ms));

/** A large map takes several turns of the page. */
export async function whenDrawn<M extends PaperView>(map: M): Promise<M> {
  // The event may have passed already, and waiting for it then would never end.
  if (!map.modelLoaded) await new Promise<void>((done) => void map.once('paperViewLoaded', done));
  return map;
}

/** Until the frame that shows it has been made. */
export async function timeOf(run: () => unknown): Promise<number> {
  // Lets earlier work run out, so that it is not counted.
  await pause(300);
  const start = performance.now();
  await run();
  // The callback runs before the frame is painted; the timer after it lets the painting pass.
  await new Promise(requestAnimationFrame);
  await pause(0);
  return performance.now() - start;
}

/** Five main branches of a thousand each, and five children for each branch; marks on a tenth, 100 relationships, 20 categories. */
export function aLargeMap(screen: TestScreen, themeId: string) {
  const { paper, idea } = screen.aMap({ themeId, layoutType: themeId === 'organic' ? 'PARTIAL' : 'FULL' });
  const reactions = ['👍', '🌱'].map((emoji) => ({ emoji, addedBy: screen.user.id, addedAt: '' }));
  const branches = Array.from({ length: branchCount }, (_, index) => {
    // Index 1007 gives main 1 and place 7, so its parent is branch-1001; place 0 hangs on the
    // central idea.
    const [main, place] = [Math.floor(index / 1000), index % 1000];
    return {
      _id: `branch-${index}`,
      type: 'node' as const,
      paperId: paper.id,
      parentId: place ? `branch-${main * 1000 + Math.floor((place - 1) / 5)}` : idea.id,
      text: `${words[index % words.length]} ${words[index % 11]} ${index}`,
      createdBy: screen.user.id,
      creationIndex: main,
      listPosition: index,
      relative: { x: main % 2 ? -240 : 240, y: 0 },
      ...(index % 10 === 0 && { description: 'Notes', reactions }),
    };
  });
  const idsFrom = (first: number, length: number): string[] =>
    Array.from({ length }, (_, index) => `branch-${first + index}`);
  const others = Array.from({ length: 120 }, (_, index) => {
    // Index 0 takes branch-20 to branch-24 and joins the first to the last.
    const [sourceId = null, , , , targetId = null] = idsFrom(index * 40 + 20, 5);
    const own = { _id: `other-${index}`, paperId: paper.id, text: `${words[index % words.length]}` };
    if (index < 100) return { ...own, type: 'relationship' as const, sourceId, targetId };
    // Steps of 250 keep the groups of ten apart: 1 to 10, then 251 to 260.
    return { ...own, type: 'category' as const, categoryMembers: idsFrom((index - 100) * 250 + 1, 10) };
  });
  screen.entityManager.loadEntities({ data: { paperItems: [...branches, ...others] } });
  return { paper, idea };
}
