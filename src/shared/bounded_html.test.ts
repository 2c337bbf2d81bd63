import { expect, test } from 'vitest';
import { boundedHtml } from './bounded_html';

const many = (text: string, count = 1000): string => text.repeat(count);
const countWords = (html: string): number => html.split('word').length;

test.each([
  ['a table of 10,000 cells', `<table>${many(`<tr>${many('<td colspan="1">a</td>', 10)}</tr>`)}</table>`],
  ['one without the ends that it needs not', `<table>${many(`<tr>${many('<td>a', 10)}`)}</table>`],
  ['a long list without them', `<ul>${many('<li>a<ul><li>b<li>c</ul>')}</ul>`],
  ['paragraphs without them', many('<p>a <b>b</b><br>')],
  ['tags that overlap here and there', `${many('<b>a<i>b</b>c</i>', 50)}`],
  ['what is no tag', many('a < b <3 &lt;b&gt; </')],
  ['a picture within its address', `<img src="data:image/png;base64,${many('abcd')}">`],
  ['tags in quotes', many('<a title="<b>">a</a>')],
  ['tags in a comment or a style', many('<!-- <b> --><style><b></style>')],
])('%s comes through unchanged', (_name, html) => {
  expect(boundedHtml(html)).toBe(html);
});

test.each([
  ['tags that are never closed', many('<b>word')],
  ['lists in each other', `${many('<ul><li>word')}${many('</li></ul>')}`],
  ['tables in each other', many('<table><tr><td>word')],
  ['what ends only for those who read quotes wrongly', many('<b title="</b>">word')],
  ['what ends only within a comment', many('<b>word<!-- </b> -->')],
  ['what goes on behind its end', many('<b>word<div></b>')],
  ['cells that claim a million places', many('<table><tr><td colspan=1000 rowspan="65534">word</td></tr></table>')],
  ['thousands of attributes', `<b ${Array.from({ length: 1000 }, (_, index) => `a${index}`).join(' ')}>word</b>`],
])('of %s only tags go', (_name, html) => {
  const bounded = boundedHtml(html);
  expect(bounded).not.toBe(html);
  expect(boundedHtml(bounded)).toBe(bounded);
  expect(countWords(bounded)).toBe(countWords(html));
  let depth = 0;
  let deepest = 0;
  for (const [, slash] of bounded.matchAll(/<(\/?)\w/g)) deepest = Math.max(deepest, (depth += slash ? -1 : 1));
  expect(deepest).toBeLessThanOrEqual(100);
});

test('the words of a list that stands too deep do not grow together', () => {
  expect(boundedHtml(many('<ul><li>word'))).not.toContain('wordword');
});
