import { expect, test } from 'vitest';
import { STICKER_MAP, stickerNames } from './stickers';

test('every sticker has a drawing of its own', () => {
  const drawings = stickerNames.map((name) => STICKER_MAP[name]);
  for (const drawing of drawings) expect(drawing).toMatch(/^<svg /);
  expect(new Set(drawings).size).toBe(27);
});
