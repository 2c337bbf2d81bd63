import { expect, test } from 'vitest';
import { emojiAddress, emojiGroups, emojiOfGroup, emojiPlace, withTone } from '../../src/page/base/emoji/catalogue';
import { drawGroup, findUsedPictures } from './pictures.js';

test('every emoji has a packaged picture in each of its skin tones', () => {
  const packaged = new Set(findUsedPictures().map((name) => `/assets/emoji/svg/${name}.svg`));
  const shown = emojiGroups
    .flatMap(emojiOfGroup)
    .flatMap((emoji) => (emoji.hasTones ? [0, 1, 2, 3, 4, 5] : [0]).map((tone) => withTone(emoji, tone)));
  expect(shown.length).toBeGreaterThan(3000);
  expect(shown.filter((native) => !packaged.has(emojiAddress(native)))).toEqual([]);
});

test.for(emojiGroups)('the file of the group "%s" holds the picture of each of its emoji', (group) => {
  const file = drawGroup(group);
  const places = emojiOfGroup(group).map(emojiPlace);
  expect(places.filter((place) => !file.includes(`<symbol id="${place.split('#')[1]}" viewBox="0 0 36 36"><`))).toEqual(
    [],
  );
});
