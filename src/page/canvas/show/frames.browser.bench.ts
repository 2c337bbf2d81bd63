/*
 * Measures how long frames take while a full board pans and zooms, and compares them with a dot
 * that moves on an otherwise empty page. The two take turns in the document, so neither is
 * measured with the other present. Both results are reported for each movement: the 95th
 * percentile against a limit taken from the empty page, and the longest frame against a fixed one.
 */
import { expect, test } from 'vitest';
import { report } from '../../../../tools/bench/figure';
import { frames, measureFrames, percentile } from '../../base/measure/test_frames';
import { loadFonts } from '../../base/measure/text_width';
import '../../css/index.css';
import type { ScrollEngine } from '../scroller/engine';
import { showBoard } from './show';

const pause = (ms: number): Promise<unknown> => new Promise((done) => setTimeout(done, ms));

test('a full canvas moves as smoothly as an empty page', async () => {
  // Task names are fitted by measured text width, so the font has to be there before the board is
  // drawn.
  await loadFonts([{ family: 'Open Sans' }]);

  const place = document.createElement('div');
  place.style.cssText = 'position: fixed; inset: 0';
  const dot = document.createElement('div');
  dot.style.cssText = 'position: fixed; width: 40px; height: 40px; background: teal; will-change: transform';
  const { scroller } = showBoard(place);
  const engine = scroller.getScroller();

  const onEmptyPage = async (): Promise<number[]> => {
    place.remove();
    document.body.append(dot);
    await pause(300);
    return measureFrames((part) => (dot.style.transform = `translate(${part * 900}px, 0)`));
  };
  const onCanvas = async (move: (engine: ScrollEngine, part: number) => void): Promise<number[]> => {
    dot.remove();
    document.body.append(place);
    scroller.panToAll(false);
    // Goes to the start of the movement before the pause, so that the jump there is not among the
    // measured frames.
    move(engine, 0);
    await pause(700);
    return measureFrames((part) => move(engine, part));
  };
  const pan = (zoom: number) => (target: ScrollEngine, part: number) => {
    // Circles round the point 6000, 6000 of the drawing and keeps the current point 720 and 450
    // pixels from the window's corner. At zoom 0.25, x = 6000 gives left = 780.
    const [x, y] = [6000 + 900 * Math.sin(part * 5), 6000 + 600 * Math.cos(part * 5)];
    target.place({ left: x * zoom - 720, top: y * zoom - 450, zoom });
  };
  const moves: Record<string, (target: ScrollEngine, part: number) => void> = {
    'panning near by': pan(0.9),
    'panning from afar': pan(0.25),
    'zooming in and out': (target, part) => target.zoomTo(0.09 * 12 ** Math.sin(part * Math.PI)),
  };

  for (const [name, move] of Object.entries(moves)) {
    const [empty, full]: [number[], number[]] = [[], []];
    // Alternating rounds let a slow spell of the machine fall on both sides of the comparison.
    for (let round = 0; round < 3; round++) {
      empty.push(...(await onEmptyPage()));
      full.push(...(await onCanvas(move)));
    }
    expect(full.length).toBeGreaterThan(frames);
    const yardstick = percentile(empty, 0.95);
    const value = percentile(full, 0.95);
    report({
      name: `a frame while ${name}, 95th percentile`,
      value,
      unit: 'ms',
      limit: Number((yardstick * 1.15).toFixed(1)),
      yardstick: { name: 'empty page', value: yardstick },
    });
    report({
      name: `the longest frame while ${name}`,
      value: Math.max(...full),
      unit: 'ms',
      limit: 50,
      yardstick: { name: 'empty page', value: Math.max(...empty) },
    });
  }
  scroller.remove();
});
