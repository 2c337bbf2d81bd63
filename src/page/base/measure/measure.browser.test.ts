/*
 * Holds the canvas measurements against what the browser draws with the real fonts. Exact widths
 * are compared with a span in the page, and the quick estimate with the exact width. Line breaking
 * is tested in a monospaced font, so that the expected sizes can be worked out by hand.
 */
import { beforeAll, expect, test } from 'vitest';
import '../../css/fonts.css';
import { layoutTextBox, type TextBoxOptions } from './text_box';
import { cssFont, loadFonts, surelyFits, type TextFont, textWidth } from './text_width';

const font: TextFont = { family: "'Open Sans', Arial, sans-serif" };
const mono: TextFont = { family: "'Source Code Pro', monospace" };
const serif: TextFont = { family: 'Lora, serif', weight: 'bold' };

// The Cyrillic sample asks for that piece of the font too; the default letters are Latin only.
beforeAll(() => loadFonts([font, { ...font, weight: 'bold' }, mono, serif], ['Привет']));

test.each([
  ['Repaint the reading corner', font, 14],
  ['Привет, AVATAR', { ...font, weight: 'bold' }, 23.5],
])('%s is as wide as the page draws it', (text, used, size) => {
  const span = document.body.appendChild(document.createElement('span'));
  span.textContent = text;
  Object.assign(span.style, { font: cssFont(used, size), whiteSpace: 'nowrap', position: 'absolute' });
  // The measuring canvas has the same setting; without it the two widths could differ.
  span.style.textRendering = 'geometricPrecision';
  expect(textWidth(text, used, size)).toBeCloseTo(span.getBoundingClientRect().width, 0);
  span.remove();
});

test('letters that keep each other at a distance fit only where their word does', () => {
  const word = 'gjeorgjisht';
  expect(surelyFits(word, serif, 14, textWidth(word, serif, 14) - 0.1)).toBe(false);
});

/** A letter of this font is 6 wide in size 10. */
const layout = (text: string, options: Partial<TextBoxOptions> = {}): [size: number, ...lines: string[]] => {
  // Ten letters take 60 of the 61, and size 10 leaves room for three lines of 12. `one two` gets
  // 15: in one line it would need 63, but two lines of 18 just fill the height, while 16 has room
  // for one line only.
  const box = layoutTextBox(text, { font: mono, width: 61, height: 36, minSize: 10, maxSize: 20, ...options });
  return [box.size, ...box.lines];
};

test.each<[string, string, Partial<TextBoxOptions>, [number, ...string[]]]>([
  ['a short text is as large as allowed', 'Tea', {}, [20, 'Tea']],
  ['a text shrinks until it fits', 'one two', {}, [15, 'one', 'two']],
  ['words go on in the next line', 'water the  plants', {}, [11, 'water the', 'plants']],
  ['what is left over is cut', 'one two three four five six seven', {}, [10, 'one two', 'three four', 'five six…']],
  ['no more lines than allowed', 'one two three four', { maxLines: 1 }, [10, 'one two…']],
  ['the last line is shortened for its ending', 'exactly 10 and more', { maxLines: 1 }, [10, 'exactly 1…']],
  [
    'the caller has its own ending',
    'a, two. three four',
    { maxLines: 1, cutOff: (line) => `${line.replace(/\./g, '')}...` },
    [10, 'a, two...'],
  ],
  ['a word that is too long is torn', 'abcdefghijklmn', {}, [10, 'abcdefghij', 'klmn']],
  ['lines of the writer stay', 'a\n\nb', { maxSize: 10 }, [10, 'a', 'b']],
  ['an empty text has no lines', ' ', {}, [20]],
])('%s', (_what, text, options, expected) => {
  expect(layout(text, options)).toEqual(expected);
});
