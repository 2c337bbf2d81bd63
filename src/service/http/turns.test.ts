/*
 * Runs Turns on a fake clock with work that ends by itself or when told to; the first letter of a
 * name is its person.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Turns } from './turns';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('next is whoever has waited longest without a turn, and long work gives way to others only', async () => {
  const turns = new Turns(20_000);
  const ended: string[] = [];
  const take = (name: string, seconds = 1): void => {
    const [userId = ''] = name;
    void turns.take(userId, async (endNow) => {
      const givingWay = new Promise((resolve) => endNow.addEventListener('abort', resolve));
      await Promise.race([givingWay, new Promise((resolve) => setTimeout(resolve, seconds * 1000))]);
      ended.push(endNow.aborted ? `${name} gave way` : name);
    });
  };
  for (const name of ['a1', 'a2']) take(name);
  take('a3', 60);
  take('a4', 60);
  await vi.advanceTimersByTimeAsync(500);
  take('b1');
  await vi.advanceTimersByTimeAsync(1000);
  take('c1');
  await vi.advanceTimersByTimeAsync(30_000);
  expect(ended).toEqual(['a1', 'b1', 'a2', 'c1']);
  // The share of a3 ran from second 4 to 24, but nobody else waited. So b2, asking at 31.5, ends
  // it at once.
  take('b2');
  await vi.advanceTimersByTimeAsync(1000);
  expect(ended.slice(4)).toEqual(['a3 gave way', 'b2']);
  // Begun at 32.5, a4 keeps its share until 52.5, and c2 is done at 53.5.
  take('c2');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(ended).toHaveLength(6);
  await vi.advanceTimersByTimeAsync(11_000);
  expect(ended.slice(6)).toEqual(['a4 gave way', 'c2']);
});
