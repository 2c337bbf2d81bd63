import { cdp } from 'vitest/browser';

interface TraceEvent {
  name: string;
  ts: number;
}
declare module 'vitest/internal/browser' {
  interface CDPSession {
    send(method: 'Tracing.start' | 'Tracing.end' | 'IO.close', params?: object): Promise<unknown>;
    send(method: 'IO.read', params: { handle: string }): Promise<{ data: string; eof: boolean }>;
    on(event: 'Tracing.tracingComplete', run: (result: { stream: string }) => void): void;
  }
}

export const frames = 90;
const mostTries = 4;

let onComplete: ((stream: string) => void) | undefined;

/**
 * How long each frame stayed on the screen while `step` moved things, from 0 to 1. The browser's own record tells which were really
 * drawn: animation frames go on evenly while the screen stands still.
 */
export async function measureFrames(step: (part: number) => void): Promise<number[]> {
  if (!onComplete) cdp().on('Tracing.tracingComplete', ({ stream }) => onComplete?.(stream));
  // A process of the browser that joins the recording late leaves it without frames.
  for (let tries = 0; tries < mostTries; tries++) {
    const times = await recordFrames(step);
    if (times.length > 1) return times.slice(1).map((time, i) => time - (times[i] ?? time));
  }
  throw new Error('The browser has recorded no frames');
}

export const percentile = (values: readonly number[], part: number): number =>
  values.toSorted((a, b) => a - b)[Math.floor((values.length - 1) * part)] ?? NaN;

async function recordFrames(step: (part: number) => void): Promise<number[]> {
  const complete = new Promise<string>((done) => (onComplete = done));
  const traceConfig = {
    includedCategories: ['disabled-by-default-devtools.timeline.frame'],
    excludedCategories: ['*'],
  };
  // As a stream: reported as events, the record may come after the word that it is complete.
  await cdp().send('Tracing.start', { traceConfig, transferMode: 'ReturnAsStream' });
  for (let frame = 0; frame <= frames; frame++) {
    await new Promise(requestAnimationFrame);
    step(frame / frames);
  }
  await cdp().send('Tracing.end');
  const { traceEvents }: { traceEvents: TraceEvent[] } = JSON.parse(await readStream(await complete));
  const drawn = traceEvents.filter(({ name }) => name === 'DrawFrame');
  return drawn.map(({ ts }) => ts / 1000).toSorted((a, b) => a - b);
}

async function readStream(handle: string): Promise<string> {
  let text = '';
  for (;;) {
    const { data, eof } = await cdp().send('IO.read', { handle });
    text += data;
    if (eof) break;
  }
  await cdp().send('IO.close', { handle });
  return text;
}
