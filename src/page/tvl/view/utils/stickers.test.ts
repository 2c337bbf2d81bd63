/*
 * Checks that each sticker name leads to an SVG drawing in the public folder, and that no two of
 * the 27 names share a drawing.
 */
import { expect, test } from 'vitest';
import { STICKER_MAP, stickerNames } from './stickers';

const files: Record<string, string> = import.meta.glob('../../../../../public/images/icons/paper/stickers/*.svg', {
  query: '?raw',
  import: 'default',
  eager: true,
});

test('every sticker has a drawing of its own', () => {
  const drawings = stickerNames.map((name) => files[`../../../../../public${STICKER_MAP[name]}`]);
  for (const drawing of drawings) expect(drawing).toMatch(/^<svg /);
  expect(new Set(drawings).size).toBe(27);
});
