import { expect, onTestFinished, test, vi } from 'vitest';
import { startScreen } from '../../../test_screen';
import { MindMap } from '../mindmap';
import { openMap } from '../test_map';

test.each([
  [{ showCIPicker: true, animateCreation: true }, true, [0, 0, 1, 2]],
  [{ showCIPicker: true }, true, [2, 2, 2, 2]],
  [{ animateCreation: true }, false, [2, 2, 2, 2]],
])('a new map with the marks %j shows its levels in turn or at once', async (marks, hasChooser, counts) => {
  const screen = await startScreen();
  const { paper, idea } = screen.aMap({ themeId: 'box', layoutType: 'FULL' });
  const beds = screen.aBranch(idea, 'Beds');
  const branches = [beds, screen.aBranch(beds, 'Beans')];
  Object.assign(paper.marks, marks);
  const map = screen.show(new MindMap({ model: paper, entityManager: screen.entityManager }));
  await vi.waitUntil(() => map.modelLoaded);
  expect(map.hasView('editor')).toBe(hasChooser);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const seen = [5000, 0, 1000, 1000].map((waitMs) => {
    if (!waitMs) map.removeView('editor');
    vi.advanceTimersByTime(waitMs);
    return branches.filter(({ id }) => map.scene.isShown(id)).length;
  });
  expect(seen).toEqual(counts);
  expect(paper.marks).not.toHaveProperty('animateCreation');
});

test('an outline flows into another shape, but follows a new size at once', async () => {
  const { screen, map, idea } = await openMap();
  const outline = (): Element | null | undefined => map.scene.getView(idea.id)?.el.querySelector('.node-svg-shape');
  const change = async (values: Partial<typeof idea.attributes>): Promise<Animation[] | undefined> => {
    screen.changeElsewhere(idea, values);
    map.runLayout();
    await Promise.resolve();
    return outline()?.getAnimations();
  };
  expect(await change({ text: 'A garden with a much longer name' })).toEqual([]);
  const [morph] = (await change({ boxShape: 'cloud' })) ?? [];
  morph?.pause();
  const shapes = [0, 150, 299].map((currentTime) => {
    Object.assign(morph ?? {}, { currentTime });
    return getComputedStyle(outline() ?? map.el).getPropertyValue('d');
  });
  morph?.finish();
  expect(new Set(shapes).size).toBe(3);
});
