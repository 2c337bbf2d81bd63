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
  ['words', '\u043F\u0440\u0438\u0432\u0435\u0442 '.repeat(1000), 13],
  ['words of two directions', 'word \u05D0\u05D1\u05D2 '.repeat(200), 3],
  ['letters whose direction changes with each', 'a\u05D0'.repeat(1000), 4],
  ['references', '&amp;\u0E01'.repeat(500), 2],
  ['tags', `<b title="${'\u05D0'.repeat(600)}">\u05D0</b>`, 0],
])('%s come in pieces where the browser needs them, and stay as they were written', (_what, html, places) => {
  const el = shown(drawHtml(html));
  const plain = document.createElement('p');
  plain.innerHTML = html;
  expect([el.textContent, el.querySelectorAll('wbr, .piece').length]).toEqual([plain.textContent, places]);
});

test('a long plain text stays text', () => {
  const text = `<b>${'\u05D0'.repeat(600)}`;
  expect(shown(drawLongText(text)).textContent).toBe(text);
});
