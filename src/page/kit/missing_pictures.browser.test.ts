/*
 * Loads pictures that fail, one in HTML and one in a drawing, and reads their computed visibility;
 * the first then gets an address that loads and must be seen again.
 */
import { expect, test } from 'vitest';
import '../css/index.css';
import { hideMissingPictures } from './missing_pictures';

test('a missing picture shows what lies below, on a page until it gets an address that loads', async () => {
  hideMissingPictures();
  const missing = 'data:image/png,none';
  document.body.innerHTML = `<img src="${missing}"><svg><image width="9" height="9" href="${missing}"/></svg>`;
  const look = (name: string): unknown => getComputedStyle(document.querySelector(name) ?? document.body).visibility;
  // Polled, for errors are told some time after the markup is set.
  for (const name of ['img', 'image']) await expect.poll(() => look(name)).toBe('hidden');
  const dot = encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"/>');
  document.querySelector('img')?.setAttribute('src', `data:image/svg+xml,${dot}`);
  await expect.poll(() => look('img')).toBe('visible');
});
