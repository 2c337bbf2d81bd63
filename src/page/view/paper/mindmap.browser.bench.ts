import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { report, reportFirstOpening } from '../../../../tools/bench/figure';
import { Events } from '../../base/halvoran/events';
import { frames, measureFrames, percentile } from '../../base/measure/test_frames';
import { loadFonts } from '../../base/measure/text_width';
import { startScreen } from '../../test_screen';
import { maps } from '../app/map_screen';
import { MindMap } from './mindmap';
import { aLargeMap, branchCount, pause, timeOf, whenDrawn } from './test_large_map';

/** The same boxes and lines as plain elements. */
function barePage({ layout }: MindMap): { el: HTMLElement; sheet: HTMLElement; draw: () => void } {
  const [el, sheet] = [document.createElement('div'), document.createElement('div')];
  el.style.cssText = 'position: fixed; inset: 0; overflow: hidden; background: white; font: 14px "Open Sans"';
  sheet.style.cssText = 'position: absolute; left: 50%; top: 50%; will-change: transform';
  const nodes = layout.visibleNodes;
  const draw = (): void => {
    const lines = nodes.map(({ x, y, parent }) => (parent ? `<path d="M${parent.x},${parent.y}L${x},${y}"/>` : ''));
    const boxes = nodes.map(({ left, top, height, model }) => {
      const place = `position:absolute;left:${left}px;top:${top}px;width:130px;height:${height}px`;
      return `<div style="${place};border:2px solid teal;border-radius:16px">${model.getText()}</div>`;
    });
    sheet.innerHTML = `<svg style="overflow:visible" stroke="teal">${lines.join('')}</svg>${boxes.join('')}`;
    el.append(sheet);
    document.body.append(el);
  };
  return { el, sheet, draw };
}

test.each(['box', 'organic'])('a map of 5,000 branches in the style "%s"', async (themeId) => {
  await loadFonts([{ family: 'Open Sans' }]);
  const tours = ['CATEGORIES', 'COLLAPSE', 'AUTO_HIDE'].map((name) => `WEBAPP_ONBOARDING_MINDMAP_${name}`);
  const screen = await startScreen({ user: { seenInfoMessages: tours } });
  const { entityManager } = screen;
  // In the whole window: what stands around the map, and its styles, have their price in each frame.
  const app = screen.showShell();
  await maps.load();
  const open = (paperId: string): Promise<MindMap> =>
    new Promise((done) => {
      app.listenToOnce(Events, 'app/content/updated', ({ opts: { mindmap } }) => {
        if (mindmap instanceof MindMap) done(whenDrawn(mindmap));
      });
      app.renderContent('paper', { paperId });
    });
  const small = screen.aMap({ themeId }).paper;
  await open(small.id);
  const { paper, idea } = aLargeMap(screen, themeId);
  const tell = (name: string, value: number, limit: number, bare?: number): void =>
    report({
      name: `${themeId}: ${name}`,
      value,
      unit: 'ms',
      limit: Math.round(limit),
      ...(bare !== undefined && { yardstick: { name: 'bare page', value: bare } }),
    });

  let opening: Promise<MindMap> | undefined;
  const timeToOpen = (): Promise<number> => timeOf(() => (opening = open(paper.id)));
  const firstFrame = await timeToOpen();
  await pause(1000);
  await open(small.id);
  const laterFrame = await timeToOpen();
  reportFirstOpening(`${themeId}: a map of 5,000 branches`, firstFrame, laterFrame);
  const map = await opening;
  if (!map) throw new Error('The map has not opened');
  expect(map.layout.visibleNodes).toHaveLength(branchCount + 1);
  const bare = barePage(map);
  screen.el.hidden = true;
  const bareFirst = await timeOf(bare.draw);
  tell('first frame', firstFrame, 2 * bareFirst, bareFirst);
  const bareFrames = await measureFrames((part) => (bare.sheet.style.translate = `0 ${-part * 2700}px`));
  const bareFrame = percentile(bareFrames.times, 0.95);
  bare.el.remove();
  screen.el.hidden = false;

  const twig = map.paperItems.get('branch-500') ?? idea;
  const { x, y } = map.getBoundsForModel(twig) ?? { x: 0, y: 0 };
  const lookAt = (zoom: number, down = 0): void =>
    map.setScrollerValues({ left: x * zoom - 900, top: y * zoom - 450 + down, zoom });
  let frame = 0;
  const moves: Record<string, (part: number) => void> = {
    panning: (part) => lookAt(1, part * 2700),
    'panning at half the size': (part) => lookAt(0.5, part * 2700),
    'panning from afar': (part) => lookAt(0.05, part * 900),
    zooming: (part) => lookAt(0.1 * 12 ** Math.cos((part * Math.PI) / 2)),
    'panning while somebody edits': (part) => {
      lookAt(1, part * 2700);
      if (++frame % 10 === 0) screen.changeElsewhere(twig, { text: 'word '.repeat(1 + (frame % 7)) });
    },
  };
  for (const [name, move] of Object.entries(moves)) {
    move(0);
    await pause(500);
    const { times, missed } = await measureFrames(move);
    tell(`a frame while ${name}, 95th percentile`, percentile(times, 0.95), bareFrame * 1.15, bareFrame);
    report({
      name: `${themeId}: refreshes of ${frames} without a new frame while ${name}`,
      value: missed,
      unit: '',
      limit: Math.floor(frames * 0.05),
    });
  }

  lookAt(1);
  map.selectionHandler.selectModel(twig, {});
  map.focus();
  let [pressed, focused] = [0, 0];
  map.listenToDom(window, 'keydown', () => (pressed = performance.now()), { capture: true });
  map.listenToDom(document, 'focusin', () => (focused = performance.now()));
  await pause(500);
  await userEvent.keyboard('{Tab}');
  await vi.waitUntil(() => document.activeElement?.closest('#paper-item-input-root'));
  tell('from Tab to a waiting editor', focused - pressed, 50);
  tell('a letter typed and shown', await timeOf(() => document.execCommand('insertText', false, 'a')), 50);
  tell('the new branch placed', await timeOf(() => map.commands.stopEditing?.()), 50);

  const selectAll = (): void => map.selectionHandler.selectModels([idea, ...idea.getDescendantModels(entityManager)]);
  tell('selecting all', await timeOf(selectAll), 500);
  map.deselectAllModels();
  map.commands.deleteItems?.(map.paperItems.filterByIds(['branch-1000']).models);
  const deleteAll = await vi.waitUntil(() => document.querySelector<HTMLElement>('.mindmap-delete-confirm .other'));
  tell('deleting 1,000', await timeOf(() => deleteAll.click()), 500);
  expect(map.layout.visibleNodes.length).toBeLessThan(branchCount - 990);
});
