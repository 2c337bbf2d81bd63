/*
 * Runs label text through the real HTML conversion and lets the browser parse the result, so the
 * checks see elements and styles, not just strings. The first two tests build their label with
 * drawn; the last hands finished HTML and a stored item to ensureStyled.
 */
import { expect, test } from 'vitest';
import { rawToEditorState } from '../../../../../shared/rich_text';
import { editorStateToHtml } from '../../../../base/text/rich_text_html';
import { MemoryStore } from '../../../../collection/memory_store';
import { TextUtils } from './text_utils';

const item = new MemoryStore().put('PAPER_ITEM', {
  type: 'node',
  paperId: 'map',
  textColour: '#3A3A3C',
  textProperties: { size: 14 },
});

function drawn(text: string, ...styles: string[]): HTMLElement {
  // Each style covers the whole text, so all of them overlap and have to be nested or merged.
  const inlineStyleRanges = styles.map((style) => ({ offset: 0, length: text.length, style }));
  const label = document.createElement('div');
  const state = rawToEditorState({ blocks: [{ text, inlineStyleRanges }] });
  label.innerHTML = editorStateToHtml(state, TextUtils.stateToHTMLOptions());
  return label;
}

test('a label shows its text, line by line, with all its looks at once', () => {
  const label = drawn('1 < 2\nand <b>so</b>', 'BOLD', 'ITALIC', 'red', 'fontsize-20', 'fontfamily-Source Code Pro');
  // The line break becomes a br, which adds nothing to textContent, while the typed tags must
  // survive as characters.
  expect(label.textContent).toBe('1 < 2and <b>so</b>');
  expect(label.querySelectorAll('br')).toHaveLength(1);
  const { color, fontSize, fontFamily } = label.querySelector<HTMLElement>('p > *')?.style ?? {};
  // The style named red stands for a shade of its own, not the CSS colour of that name.
  expect([color, fontSize]).toEqual(['rgb(181, 43, 47)', '20px']);
  expect(fontFamily).toMatch(/^"Source Code Pro", /);
  expect(label.querySelector('i b')?.textContent).toBe(label.textContent);
});

test.each([
  'fontfamily-x"; background: url(//evil.example/a); color: "',
  'fontfamily-"><img src=x onerror=alert(1)>',
  'fontfamily-a\\',
  'fontfamily-a\n; position: fixed',
  'fontsize-14px; position: fixed',
  'fontsize-1"><script>alert(1)</script>',
])('the style %j of somebody else changes nothing but its own property', (style) => {
  const label = drawn('Plan', style);
  expect([...label.querySelectorAll('*')].map(({ tagName }) => tagName)).toEqual(['P', 'SPAN']);
  // Iterating a style lists the names of the properties that are set, so a smuggled position or
  // background would show up here.
  const properties = [...(label.querySelector('span')?.style ?? [])];
  // A family name may keep its one property, but a size with anything after the number must set
  // none.
  expect(properties).toEqual(style.startsWith('fontfamily') ? ['font-family'] : []);
});

test('an older label in HTML gets the looks of its item and loses what is not text', () => {
  // The pattern allows a bare img or none, but neither src nor onerror. Size and colour come from
  // the item.
  expect(TextUtils.ensureStyled('<p>Story <b>hour</b><img src="x" onerror="alert(1)"></p>', item)).toMatch(
    /^<p><span style="font-size: 14px">\n<span style="color: #3A3A3C">Story <b>hour<\/b>(<img>)?<\/span><\/span><\/p>$/,
  );
  // Text without tags comes back unchanged, without the item's looks.
  expect(TextUtils.ensureStyled('Story hour', item)).toBe('Story hour');
});
