import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type Outcome, transmit } from './transmission';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it.each([
  ['waits for a long answer over a slow line', 40_000, 'xxx'],
  ['gives up an answer that has stopped coming', 200_000, 'timeout'],
])('%s', async (_, pauseMs, expected) => {
  const body = new ReadableStream<Uint8Array>({
    start: (controller) => {
      for (const part of [1, 2, 3]) setTimeout(() => controller.enqueue(new TextEncoder().encode('x')), part * pauseMs);
      setTimeout(() => controller.close(), 3 * pauseMs);
    },
  });
  vi.stubGlobal('fetch', () => Promise.resolve(new Response(body)));
  const outcomes: Outcome[] = [];
  const request = { method: 'GET', url: '', headers: {}, timeoutMs: 30_000, responseType: 'text' } as const;
  transmit(request, (outcome) => outcomes.push(outcome));
  await vi.advanceTimersByTimeAsync(600_000);
  const told = outcomes.map((outcome) => ('content' in outcome ? outcome.content : outcome.kind));
  expect(told).toEqual([expected]);
  vi.unstubAllGlobals();
});
