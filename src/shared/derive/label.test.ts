/*
 * Checks when a label with "<" or "&" is kept as it stands, because rich text repeats it, and when
 * its markup is turned into words.
 */
import { expect, test } from 'vitest';
import { plainLabel } from './label';

test.each([
  ['if a<b and c>d', ['if a<b and c>d'], 'if a<b and c>d'],
  ['<img src=x> &amp; more', ['<img src=x>', '&amp; more'], '<img src=x> &amp; more'],
  ['<b> &amp; more', null, '<b> &amp; more'],
  ['R&amp;D', ['R&D'], 'R&D'],
  ['Ask <entity type="USER" id="ben">Ben</entity>', null, 'Ask Ben'],
])('the label %s with the lines %j reads %s', (text, lines, words) => {
  const richText = lines && { blocks: lines.map((line) => ({ text: line })) };
  expect(plainLabel({ text, richText })).toBe(words);
});
