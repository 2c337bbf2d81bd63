import { cdp } from 'vitest/browser';

interface TraceEvent {
  name: string;
  ts: number;
}
declare module 'vitest/internal/browser' {
  interface CDPSession {
    send(
      method: 'Tracing.getCategories' | 'Tracing.start' | 'Tracing.end' | 'IO.close',
      params?: object,
    ): Promise<unknown>;
    send(method: 'IO.read', params: { handle: string }): Promise<{ data: string; eof: boolean }>;
    on(event: 'Tracing.tracingComplete', run: (result: { stream: string }) => void): void;
  }
}

export const frames = 90;

let onComplete: ((stream: string) => void) | undefined;

/**
 * How long each frame stayed on the screen while `step` moved things, from 0 to 1. The browser's own record tells which were really
 * drawn: animation frames go on evenly while the screen stands still.
 */
export async function measureFrames(step: (part: number) => void): Promise<number[]> {
  if (!onComplete) {
    // The runner makes its session at the first call, and two for two calls at once: one would record, the other listen.
    await cdp().send('Tracing.getCategories');
    cdp().on('Tracing.tracingComplete', ({ stream }) => onComplete?.(stream));
  }
  const times = await recordFrames(step);
  if (times.length < 2) throw new Error('The browser has recorded no frames');
  return times.slice(1).map((time, i) => time - (times[i] ?? time));
}

export const percentile = (values: readonly number[], part: number): number =>
  values.toSorted((a, b) => a - b)[Math.floor((values.length - 1) * part)] ?? NaN;

async function recordFrames(step: (part: number) => void): Promise<number[]> {
  const complete = new Promise<string>((done) => (onComplete = done));
  const traceConfig = {
    includedCategories: ['disabled-by-default-devtools.timeline.frame'],
    excludedCategories: ['*'],
  };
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
