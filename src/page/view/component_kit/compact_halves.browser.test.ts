/*
 * Checks in a real browser that a strip is marked while its halves are too wide, and freed again
 * afterwards.
 */
import { expect, onTestFinished, test } from 'vitest';
import { keepHalvesFitting } from './compact_halves';

test('halves that can’t be squeezed enough take two rows, and one again when there is room', async () => {
  const el = document.body.appendChild(document.createElement('div'));
  onTestFinished(() => el.remove());
  for (const side of ['left', 'right']) {
    const half = el.appendChild(document.createElement('div'));
    half.className = `sub-header-${side}-section`;
    half.style.width = '200px';
  }
  // No stylesheet is loaded here, so squeezing changes nothing: 200 + 200 and the gap of 12 exceed
  // 300, but fit into 500.
  el.style.width = '300px';
  keepHalvesFitting({ el, own: (end) => (onTestFinished(end), end) });
  await expect.poll(() => el.className).toContain('has-two-rows');
  el.style.width = '500px';
  await expect.poll(() => el.className).toBe('');
});
