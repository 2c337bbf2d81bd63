/*
 * Drives `transmit` with fake timers and a stubbed `fetch`, so that minutes pass at once and an
 * outcome can be placed to the millisecond. One test feeds answers that come in three parts and
 * looks at which time limit ends them; the other leaves requests unanswered and then tells of a
 * renewed network. Outcomes are gathered in a list, which would also show a request that ended
 * twice.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Events } from '../../base/halvoran/events';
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
  // The headers are there at once, so a long answer trades its 30 s for 300 s from the start:
  // parts 40 s apart end at 120 s, parts 200 s apart would need 600 s.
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

it('asks again what waits over a connection that has died, unless the question changes something', async () => {
  const asked: string[] = [];
  const fetch = (method: string, { signal }: RequestInit): Promise<Response> => {
    asked.push(method);
    if (asked.length > 2) return Promise.resolve(new Response('x'));
    // Hangs until it is aborted. The rejection of the first GET belongs to an attempt that has
    // been replaced, so it isn't told as an error.
    return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(new Error('aborted'))));
  };
  vi.stubGlobal('fetch', fetch);
  const outcomes: string[] = [];
  for (const method of ['POST', 'GET']) {
    const request = {
      method,
      url: method,
      headers: {},
      timeoutMs: 30_000,
      isLong: false,
      responseType: 'text',
    } as const;
    transmit(request, ({ kind }) => outcomes.push(`${method}: ${kind}`));
  }
  await vi.advanceTimersByTimeAsync(20_000);
  Events.trigger('network:renewed');
  await vi.advanceTimersByTimeAsync(0);
  expect([asked, outcomes]).toEqual([['POST', 'GET', 'GET'], ['GET: answer']]);
  // The POST wasn't sent again and kept its first timer, which runs out 30 s after the start.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(outcomes).toEqual(['GET: answer', 'POST: timeout']);
  vi.unstubAllGlobals();
});
