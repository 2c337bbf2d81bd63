import { render } from 'lit-html';
import { expect, test } from 'vitest';
import { drawHtml, drawLongText } from './draw_html';

function shown(content: unknown): HTMLElement {
  const el = document.createElement('p');
  render(content, el);
  return el;
}

test.each([
  ['an address', 'https://a.example/?b=1&amp;c='.padEnd(2000, 'x'), 0],
  ['letters with vowel signs', '\u0628\u064E'.repeat(1000), 4],
  ['words', '\u0628\u064E '.repeat(1000), 0],
  ['references', '&amp;\u05D0'.repeat(500), 2],
  ['tags', `<b title="${'\u05D0'.repeat(600)}">\u05D0</b>`, 0],
])('%s can be broken where the browser needs help, and stay as they were written', (_what, html, places) => {
  const el = shown(drawHtml(html));
  const plain = document.createElement('p');
  plain.innerHTML = html;
  expect([el.textContent, el.querySelectorAll('wbr').length]).toEqual([plain.textContent, places]);
});

test('a long plain text stays text', () => {
  const text = `<b>${'\u05D0'.repeat(600)}`;
  expect(shown(drawLongText(text)).textContent).toBe(text);
});
