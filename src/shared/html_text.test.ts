/*
 * Checks that textOfHtml drops tags and decodes references yet keeps a bare less-than sign and an
 * unclosed tag as text, and that htmlOfText followed by textOfHtml gives back the original.
 */
import { expect, test } from 'vitest';
import { htmlOfText, textOfHtml } from './html_text';

test.each([
  ['<p>Buy <b>mi</b>lk</p><p>and &lt;eggs&gt;</p>', 'Buy milk\n\nand <eggs>'],
  ['a &amp;lt; b &#65;&#x42; &unknown;', 'a &lt; b AB &unknown;'],
  ['no end <b', 'no end <b'],
  ['plain', 'plain'],
  ['1 < 2 and <3, 5 > 4', '1 < 2 and <3, 5 > 4'],
])('%s reads as text', (html, text) => {
  expect(textOfHtml(html).trim()).toBe(text);
});

test('text survives the way through HTML', () => {
  const text = 'if a < b && c > "d"\nthen <script>alert(1)</script>';
  expect(htmlOfText(text)).not.toContain('<script');
  expect(textOfHtml(htmlOfText(text))).toBe(text);
});

test('unclosed tags cost no more than their length', () => {
  // No sign here stands before a name, so the loop takes each as text and moves on by one.
  const unclosed = `${'<'.repeat(500_000)}>`;
  expect(textOfHtml(unclosed)).toBe(unclosed);
});
