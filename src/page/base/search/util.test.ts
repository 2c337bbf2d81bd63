import { expect, test } from 'vitest';
import { highlightMatches } from './util';

/** Marks are written as brackets here. */
const mark = (html: string, query: string): string =>
  highlightMatches(html, query).replaceAll('<span class="search-match-highlight">', '[').replaceAll('</span>', ']');

test.each([
  ['Task list', 'tas', '[Tas]k list'],
  ['and', 'an and', '[and]'],
  ['and', 'n and', '[and]'],
  ['abc', 'ab bc', '[abc]'],
  ['ab', 'a b', '[ab]'],
  ['aaa b', 'aa', '[aaa] b'],
  ['one two', '   ', 'one two'],
  ['one two', '', 'one two'],
  ['<a href="/href">a href</a>', 'href', '<a href="/href">a [href]</a>'],
  ['a&amp;b &amp; c', 'a&b', '[a&amp;b] &amp; c'],
  ['a&amp;b', 'amp', 'a&amp;b'],
  ['1 &lt; 2', '<', '1 [&lt;] 2'],
  ['<b title="a > b">a > b</b>', 'b', '<b title="a > b">a > [b]</b>'],
  ['İstanbul 👋 Berlin', 'berlin', 'İstanbul 👋 [Berlin]'],
  ['x 👋 y', '👋', 'x [👋] y'],
  ['Cafe\u0301 au lait', 'caf\u00E9', '[Cafe\u0301] au lait'],
  ['Caf\u00E9 au lait', 'cafe\u0301 lait', '[Caf\u00E9] au [lait]'],
])('in %j the words %j are marked', (html, query, expected) => {
  expect(mark(html, query)).toBe(expected);
});
