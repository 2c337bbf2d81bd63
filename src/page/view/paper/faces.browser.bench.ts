import { expect, test } from 'vitest';
import { report } from '../../../../tools/bench/figure';
import { measureFrames, percentile } from '../../base/measure/test_frames';
import { loadFonts } from '../../base/measure/text_width';
import { startScreen } from '../../test_screen';
import { FastCaptureView, RadialView } from './screen';
import { aLargeMap, pause, timeOf, whenDrawn } from './test_large_map';

test.each([
  ['radial', RadialView],
  ['capture', FastCaptureView],
] as const)('a %s map of 5,000 branches', async (themeId, Kind) => {
  await loadFonts([{ family: 'Open Sans' }]);
  const screen = await startScreen();
  const { paper, idea } = aLargeMap(screen, themeId);
  const tell = (name: string, value: number, limit: number): void =>
    report({ name: `${themeId}: ${name}`, value, unit: 'ms', limit });
  const map = new Kind({ model: paper, entityManager: screen.entityManager });
  tell('first frame', await timeOf(() => whenDrawn(screen.show(map))), 600);
  expect(map.getMapBounds()).toBeDefined();

  const branch = map.paperItems.get('branch-1002') ?? idea;
  const pan = async (name: string): Promise<void> => {
    map.centreOnNode(branch, false);
    await pause(700);
    const { left, top, zoom } = map.getScrollerValues();
    const { times } = await measureFrames((part) => map.setScrollerValues({ left, top: top + part * 600, zoom }));
    tell(`a frame while panning${name}, 95th percentile`, percentile(times, 0.95), 20);
  };
  await pan('');
  tell('selecting a branch', await timeOf(() => map.selectionHandler.selectModel(branch)), 100);
  if (!(map instanceof RadialView)) return;
  tell('showing all levels', await timeOf(() => map.setMaxVisibleDepth(Infinity)), 600);
  await pan(' with all levels');
});
