/*
 * Checks the markup reader on broken, foreign and deeply nested input. Most cases flatten the
 * parsed nodes back to text, so a lost or swallowed piece shows up as a wrong string.
 */
import { expect, test } from 'vitest';
import { findElements, parseEntityMarkup, textOfMarkup } from './entity_markup';

const kept = new Set(['entity', 'userdate']);

test.each([
  ['a text without markup', 'Plan 3 < 4 & 5 > 2', 'Plan 3 < 4 & 5 > 2'],
  ['character references', 'Tom &amp; Ann &lt;b&gt; &#128640;', 'Tom & Ann <b> 🚀'],
  [
    'elements that are not kept, also inside each other',
    '<p>One <b onclick="x()">two <img src=x>three</b></p>',
    'One two three',
  ],
  ['comments and what they hide', 'before<!-- <entity>gone</entity> -->after', 'beforeafter'],
  ['a ">" inside an attribute', '<entity id="a>b" type="TASK">name</entity>!', 'name!'],
  ['an end without a beginning and a beginning without an end', '</entity>one <entity>two', 'one two'],
  ['a tag that never ends', 'one <entity id="two', 'one '],
])('reads %s', (_what, markup, text) => {
  expect(textOfMarkup(parseEntityMarkup(markup, kept))).toBe(text);
});

test('finds elements whatever the case of their names, with decoded attributes', () => {
  // One value each in single quotes, bare and in double quotes; the outer element is not kept, so
  // the entity moves up into its place.
  const nodes = parseEntityMarkup(`<B><ENTITY Type='TASK' id=7 note="a &quot;b&quot;">old</ENTITY></B> now`, kept);
  expect(findElements(nodes, 'entity').map(({ attributes }) => attributes)).toEqual([
    { type: 'TASK', id: '7', note: 'a "b"' },
  ]);
  expect(textOfMarkup(nodes, () => 'new')).toBe('new now');
});

test('an empty element does not swallow what follows', () => {
  // Without the slash the element would stay open, and " at noon" would be replaced along with it.
  const nodes = parseEntityMarkup('Due <userdate date="2026-03-05"/> at noon', kept);
  expect(textOfMarkup(nodes, () => 'today')).toBe('Due today at noon');
});

test('survives deep nesting and unclosed tags in bulk', () => {
  // Only the first 20 become elements, which keeps the recursion over the nodes shallow.
  const deep = parseEntityMarkup(`${'<entity>'.repeat(100_000)}x`, kept);
  expect(textOfMarkup(deep)).toBe('x');
  // Each quote closes at the next one and no ">" follows, so the first tag takes the whole text in
  // one pass.
  expect(textOfMarkup(parseEntityMarkup('<a ="'.repeat(100_000), kept))).toBe('');
});
