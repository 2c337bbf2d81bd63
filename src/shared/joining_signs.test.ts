/*
 * Checks both sides of the limit of 30 joining signs in a row: real writing and emoji come back
 * unchanged, while longer runs are cut wherever they sit in a record or between tags.
 */
import { expect, test } from 'vitest';
import { withoutSurplusSigns } from './joining_signs';

const accents = (count: number): string => '\u0301'.repeat(count);

// Repeating the samples makes them long without making a long run, because each new letter or base
// emoji starts the count afresh.
test.each([
  ['Thai', 'ที่นี่มีน้ำผึ้งป่าอยู่'.repeat(20)],
  ['Hindi', 'कर्त्तव्य की पूर्ति और स्त्रियाँ '.repeat(20)],
  ['Arabic with vowel signs', 'بِسْمِ اللَّهِ الرَّحْمَٰنِ الرَّحِيمِ'.repeat(20)],
  ['Hebrew with points and accents', 'בְּרֵאשִׁ֖ית בָּרָ֣א אֱלֹהִ֑ים'.repeat(20)],
  ['Vietnamese in parts', 'Tiếng Việt'.normalize('NFD').repeat(20)],
  ['families with skin tones', '👨🏽‍👩🏽‍👧🏽‍👦🏽'.repeat(40)],
  ['flags', '🇳🇵🏴󠁧󠁢󠁷󠁬󠁳󠁿🏳️‍🌈'.repeat(40)],
  ['formatted text', `<b>e${accents(2)}</b>`.repeat(40)],
])('%s stays as it was written', (_name, text) => {
  expect(withoutSurplusSigns(text)).toBe(text);
});

test('of too many in a row the surplus goes, and no word', () => {
  const map = { name: `a${accents(400_000)} map`, tags: [`${accents(31)}b`], order: 1 };
  expect(withoutSurplusSigns(map)).toEqual({ name: `a${accents(30)} map`, tags: [`${accents(30)}b`], order: 1 });
  const tagged = `a${'<b>\u0301</b>'.repeat(40)}z`;
  // Tags neither end a run nor count towards it: of 40 accents the last 10 go, and their tags
  // stay, now empty.
  expect(withoutSurplusSigns(tagged)).toBe(`a${'<b>\u0301</b>'.repeat(30)}${'<b></b>'.repeat(10)}z`);
});
