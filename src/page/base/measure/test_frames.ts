import { cdp } from 'vitest/browser';

interface TraceEvent {
  name: string;
  ts: number;
  args: { frameSeqId?: number };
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

export interface Frames {
  /**
   * From one frame to the next, when the page had each ready. They wander with the work in each, also while every refresh of the
   * screen shows a new one: an almost empty page has 17 to 20 ms at the 95th percentile.
   */
  times: number[];
  /** Refreshes of the screen without a new frame: these are seen. */
  missed: number;
}

let onComplete: ((stream: string) => void) | undefined;

/**
 * The frames while `step` moved things, from 0 to 1. The browser's own record tells which were really drawn: animation frames go on
 * evenly while the screen stands still.
 */
export async function measureFrames(step: (part: number) => void): Promise<Frames> {
  if (!onComplete) {
    // The runner makes its session at the first call, and two for two calls at once: one would record, the other listen.
    await cdp().send('Tracing.getCategories');
    cdp().on('Tracing.tracingComplete', ({ stream }) => onComplete?.(stream));
  }
  const drawn = await recordFrames(step);
  if (drawn.length < 2) throw new Error('The browser has recorded no frames');
  const refreshes = new Set(drawn.map(({ args }) => args.frameSeqId ?? NaN));
  return {
    times: drawn.slice(1).map(({ ts }, i) => (ts - (drawn[i]?.ts ?? ts)) / 1000),
    missed: Math.max(...refreshes) - Math.min(...refreshes) + 1 - refreshes.size,
  };
}

export const percentile = (values: readonly number[], part: number): number =>
  values.toSorted((a, b) => a - b)[Math.floor((values.length - 1) * part)] ?? NaN;

async function recordFrames(step: (part: number) => void): Promise<TraceEvent[]> {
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
  return traceEvents.filter(({ name }) => name === 'DrawFrame').toSorted((a, b) => a.ts - b.ts);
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
