/*
 * Runs twelve short tasks through `runFiveAtOnce`, tracking the peak of those running together.
 */
import { expect, it } from 'vitest';
import { runFiveAtOnce } from './drop_zone';

it('five uploads run at once, and a failed one stops no other', async () => {
  let running = 0;
  let most = 0;
  const results = await runFiveAtOnce([...Array(12).keys()], async (item) => {
    most = Math.max(most, ++running);
    // Without this pause each task would end before the next began, and `most` would stay 1.
    await new Promise((done) => setTimeout(done, 2));
    running--;
    if (item === 3) throw new Error('Too large');
    return item * 2;
  });
  expect([most, results.map((result) => (result.status === 'fulfilled' ? result.value : 'failed'))]).toEqual([
    5,
    [0, 2, 4, 'failed', 8, 10, 12, 14, 16, 18, 20, 22],
  ]);
});
