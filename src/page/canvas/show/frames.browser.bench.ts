import { expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { report } from '../../../../tools/bench/figure';
import { loadFonts } from '../../base/measure/text_width';
import '../../css/index.css';
import type { ScrollEngine } from '../scroller/engine';
import { showBoard } from './show';

interface TraceEvent {
  name: string;
  ts: number;
}
declare module 'vitest/internal/browser' {
  interface CDPSession {
    send(method: 'Tracing.start' | 'Tracing.end', params?: object): Promise<unknown>;
    on(event: 'Tracing.dataCollected', run: (data: { value: TraceEvent[] }) => void): void;
    on(event: 'Tracing.tracingComplete', run: () => void): void;
  }
}

const frames = 90;

/**
 * How long each frame stayed on the screen while `step` moved things. The browser's own record tells which were really drawn:
 * animation frames go on evenly while the screen stands still.
 */
async function measureFrames(step: (part: number) => void): Promise<number[]> {
  await cdp().send('Tracing.start', {
    categories: 'disabled-by-default-devtools.timeline.frame',
    transferMode: 'ReportEvents',
  });
  await new Promise<void>((done) => {
    let frame = 0;
    const run = (): void => {
      step(frame / frames);
      if (++frame > frames) done();
      else requestAnimationFrame(run);
    };
    requestAnimationFrame(run);
  });
  const drawn = await collect();
  const times = drawn.filter(({ name }) => name === 'DrawFrame').map(({ ts }) => ts / 1000);
  const sorted = times.toSorted((a, b) => a - b);
  return sorted.slice(1).map((time, i) => time - (sorted[i] ?? time));
}

let events: TraceEvent[] = [];
let onComplete = (): void => {};

async function collect(): Promise<TraceEvent[]> {
  events = [];
  const complete = new Promise<void>((done) => (onComplete = done));
  await cdp().send('Tracing.end');
  await complete;
  return events;
}

const percentile = (values: readonly number[], part: number): number =>
  values.toSorted((a, b) => a - b)[Math.floor((values.length - 1) * part)] ?? NaN;

const pause = (ms: number): Promise<unknown> => new Promise((done) => setTimeout(done, ms));

test('a full canvas moves as smoothly as an empty page', async () => {
  cdp().on('Tracing.dataCollected', ({ value }) => events.push(...value));
  cdp().on('Tracing.tracingComplete', () => onComplete());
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
    move(engine, 0);
    await pause(700);
    return measureFrames((part) => move(engine, part));
  };
  const pan = (zoom: number) => (target: ScrollEngine, part: number) => {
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
