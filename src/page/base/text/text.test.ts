/*
 * Pins down the text functions that `util` gathers, and `isEmail`, by pairs of input and exact
 * result. Some functions take HTML (`clipText`, `linkify`), others plain text (`clipAndEscape`,
 * `getUrlsFromText`), so the same sign may be expected escaped in one test and bare in another.
 * One test measures processor time instead of a result.
 */
import { expect, test } from 'vitest';
import {
  clipAndEscape,
  clipText,
  containsSubString,
  getUrlsFromText,
  linkify,
  nl2br,
  prettyJoin,
  simpleTemplate,
  xmlToCleanText,
} from './util';
import { isEmail } from './validation';

// The ellipsis comes on top of the length here: 5 gives `Hello…`. An emoji counts as one although
// it takes two UTF-16 units, a tag and its attributes count nothing, and open tags are closed
// after the cut.
test.each([
  ['Hello world', 5, 'Hello…'],
  ['Hello', 5, 'Hello'],
  ['12345678\nsecond', 12, '12345678…'],
  ['   abc def', 6, 'abc…'],
  ['👋👋👋', 2, '👋👋…'],
  ['Tom &amp; Ann', 6, 'Tom…'],
  ['AT&T is big', 5, 'AT&T…'],
  ['one <a title="x > y">two</a>', 12, 'one…'],
  ['<b>one two</b> three', 6, '<b>one…</b>'],
])('clips the HTML %j to %i', (html, length, expected) => {
  expect(clipText(html, length)).toBe(expected);
});

test('a clipped text shows the whole in its title', () => {
  expect(clipText('say "hi" now', 3, true)).toBe('<bdi><span title="say &quot;hi&quot; now">say…</span></bdi>');
  expect(clipText('say', 3, true)).toBe('say');
  expect(clipAndEscape({ text: 'a<b> "c"', maxLength: 5, wrapInSpan: true, wrapInBdi: false })).toBe(
    '<span title="a&lt;b&gt; &quot;c&quot;">a&lt;b&gt;…</span>',
  );
});

test('clips and escapes plain text', () => {
  // Here the ellipsis is counted in, unlike in `clipText`: 5 leaves four letters and the sign.
  expect(clipAndEscape({ text: 'Hello world', maxLength: 5 })).toBe('Hell…');
  // Five characters fit into 5, so there is no span although one is asked for; the escaping still
  // happens.
  expect(clipAndEscape({ text: 'a < b', maxLength: 5, wrapInSpan: true })).toBe('a &lt; b');
});

const link = (address: string, text = address): string =>
  `<a href="${address}" target="_blank" rel="nofollow noreferrer noopener">${text}</a>`;

// A full stop or bracket after an address stays outside, but a bracket opened within it belongs to
// it. Text already in a link and attribute values are left alone. A quote ends the address, or it
// would close the `href` and add an attribute.
test.each([
  ['See https://a.example/b?c=1&amp;d=2.', `See ${link('https://a.example/b?c=1&amp;d=2')}.`],
  ['(www.example.com/a_(b))', `(${link('http://www.example.com/a_(b)', 'www.example.com/a_(b)')})`],
  ['&lt;https://a.example&gt;', `&lt;${link('https://a.example')}&gt;`],
  ['example.com, then notes.md and 3.14', `${link('http://example.com', 'example.com')}, then notes.md and 3.14`],
  ['ann.b@example.co.uk!', `${link('mailto:ann.b@example.co.uk', 'ann.b@example.co.uk')}!`],
  [
    '+49 170 1234567 or (555) 123-4567',
    `${link('tel:+491701234567', '+49 170 1234567')} or ${link('tel:5551234567', '(555) 123-4567')}`,
  ],
  ['on 2026-03-05 at 10:30, 1 000 000', 'on 2026-03-05 at 10:30, 1 000 000'],
  ['@ann and http:// and www.', '@ann and http:// and www.'],
  [
    '<a href="https://a.example">https://a.example <b>b.com</b></a> <i title="b.com">c</i>',
    '<a href="https://a.example">https://a.example <b>b.com</b></a> <i title="b.com">c</i>',
  ],
  ['https://a.example/"onclick="x()', `${link('https://a.example/')}"onclick="x()`],
  ['javascript:alert(1)', 'javascript:alert(1)'],
])('finds the links in %j', (html, expected) => {
  expect(linkify(html)).toBe(expected);
});

test('looking for links in a hostile text takes no noticeable time', () => {
  const before = process.cpuUsage();
  // Each piece is repeated 20,000 times, so a search that starts over at every place would need
  // time that grows with the square of the length.
  for (const piece of ['a.', 'a@', '+1 ', 'www.', 'http://(', '<a "', '&amp;', '-', 'a.com/', '1-', ')', 'a.com/))))'])
    linkify(piece.repeat(20_000));
  // Other programs may have kept it waiting.
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(2000);
});

test('completes web addresses in a text', () => {
  expect(getUrlsFromText('example.com/a?b=1&c=2')).toBe('http://example.com/a?b=1&c=2');
  expect(getUrlsFromText('ask a@example.com at https://b.example')).toBe('ask a@example.com at https://b.example');
});

test('small text functions', () => {
  expect([prettyJoin(['A']), prettyJoin(['A', 'B']), prettyJoin(['A', 'B', 'C'])]).toEqual([
    'A',
    'A and B',
    'A, B and C',
  ]);
  // Both texts go through `searchable`, so capitals don't matter, and the bracket is an ordinary
  // character, not part of a pattern.
  expect(containsSubString('Report (final)', '(FINAL')).toBe(true);
  expect(nl2br('a\n\nb')).toBe('a<br><br>b');
  expect(simpleTemplate(`<'\`">&`)).toBe('&lt;&#x27;&#x60;&quot;&gt;&amp;');
  expect(xmlToCleanText('<entity type="USER" id="1">Ann</entity> &amp; more ')).toBe('Ann & more');
});

test.each([
  ['write to ann@example.org today', true],
  ['a@b.c d.ef', true],
  ['ann@example', false],
  ['ann@.o', false],
  ['@example.org', false],
])('%j holds an e-mail address: %s', (text, expected) => {
  expect(isEmail(text)).toBe(expected);
});
