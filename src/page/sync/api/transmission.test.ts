import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type Outcome, transmit } from './transmission';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it.each([
  ['waits for a long answer over a slow line', true, 40_000, 120_000, 'xxx'],
  ['gives up a long answer that has stopped coming', true, 200_000, 300_000, 'timeout'],
  ['does not wait for the rest of a short one on a dead line', false, 40_000, 30_000, 'timeout'],
])('%s', async (_, isLong, pauseMs, endsAfterMs, expected) => {
  const body = new ReadableStream<Uint8Array>({
    start: (controller) => {
      for (const part of [1, 2, 3]) setTimeout(() => controller.enqueue(new TextEncoder().encode('x')), part * pauseMs);
      setTimeout(() => controller.close(), 3 * pauseMs);
    },
  });
  vi.stubGlobal('fetch', () => Promise.resolve(new Response(body)));
  const outcomes: Outcome[] = [];
  const request = { method: 'GET', url: '', headers: {}, timeoutMs: 30_000, isLong, responseType: 'text' } as const;
  transmit(request, (outcome) => outcomes.push(outcome));
  await vi.advanceTimersByTimeAsync(endsAfterMs - 1);
  expect(outcomes).toEqual([]);
  await vi.advanceTimersByTimeAsync(600_000);
  const told = outcomes.map((outcome) => ('content' in outcome ? outcome.content : outcome.kind));
  expect(told).toEqual([expected]);
  vi.unstubAllGlobals();
});
