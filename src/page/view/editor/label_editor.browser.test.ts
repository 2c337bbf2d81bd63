import { expect, onTestFinished, test } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import '../../styles';
import { paste } from '../attachment/test_uploads';
import { LabelEditor, type LabelEditorOptions } from './label_editor';

function open(options: LabelEditorOptions, place: 'all' | 'end' = 'end'): LabelEditor {
  const editor = new LabelEditor(options);
  document.body.append(editor.el);
  onTestFinished(() => editor.destroy());
  editor.focus(place);
  return editor;
}

const stylesOf = (editor: LabelEditor): string[][] =>
  editor
    .getDocument()
    .blocks.map(({ text, inlineStyleRanges = [] }) =>
      inlineStyleRanges.map(({ offset, length, style }) => `${style} ${text.slice(offset, offset + length)}`),
    );

test('what is typed keeps the looks of the label: over a selection, after emptying it, and on a new line', async () => {
  const editor = open({ content: 'Old', styles: ['fontsize-18'] }, 'all');
  expect(editor.isChanged).toBe(false);
  await userEvent.keyboard('ab');
  expect(stylesOf(editor)).toEqual([['fontsize-18 ab']]);
  await userEvent.keyboard('{Backspace}{Backspace}c{Control>}b{/Control}d{Shift>}{Enter}{/Shift}e');
  expect(stylesOf(editor)).toEqual([
    ['fontsize-18 cd', 'BOLD d'],
    ['fontsize-18 e', 'BOLD e'],
  ]);
  expect(new Set(editor.getDocument().blocks.map(({ key }) => key)).size).toBe(2);
});

test('size, font and colour replace those of their kind, in the whole label when nothing is selected', async () => {
  const editor = open({ styles: ['fontsize-18', 'red', 'sparkle'] });
  await userEvent.keyboard('ab');
  editor.setFontSize(24);
  editor.setColour('blue');
  editor.setFontFamily('Lato');
  expect(stylesOf(editor)).toEqual([['sparkle ab', 'fontsize-24 ab', 'blue ab', 'fontfamily-Lato ab']]);
  await userEvent.keyboard('{Shift>}{ArrowLeft}{/Shift}');
  await expect.poll(() => getSelection()?.toString()).toBe('b');
  await userEvent.keyboard('{Control>}i{/Control}');
  expect(editor.getLooks()).toMatchObject({ isItalic: true, fontSize: 24, colour: 'blue', fontFamily: 'Lato' });
  editor.focus('all');
  expect(editor.getLooks().isItalic).toBe(false);
});

test('keys that the owner or the editor take go no further; an Escape that nobody takes does', async () => {
  const heard: string[] = [];
  const listen = ({ key, defaultPrevented }: KeyboardEvent): unknown => heard.push(`${key} ${defaultPrevented}`);
  document.addEventListener('keydown', listen);
  onTestFinished(() => document.removeEventListener('keydown', listen));
  const editor = open({ content: 'a', onKeyDown: ({ key }) => key === 'Enter' });
  await userEvent.keyboard('{Enter}{Control>}z{/Control}{Escape}');
  expect([editor.getText(), heard]).toEqual(['a', ['Control false', 'Escape false']]);
});

test('emoji show as pictures and are edited as characters', async () => {
  const editor = open({ content: '🌱🌱' });
  const pictures = (): (string | null)[] =>
    Array.from(editor.el.querySelectorAll('.emoji-picture'), ({ textContent }) => textContent);
  expect(pictures()).toEqual(['🌱', '🌱']);
  await userEvent.keyboard('a{ArrowLeft}{ArrowLeft}b{ArrowRight}{Backspace}');
  expect([editor.getText(), pictures()]).toEqual(['🌱ba', ['🌱']]);
  editor.insertText('🎉\n🎉');
  await userEvent.keyboard('c{Backspace}{Backspace}');
  expect([editor.getText(), pictures()]).toEqual(['🌱b🎉\na', ['🌱', '🎉']]);
});

test('a long paragraph without blanks is written in as any other', async () => {
  const text = '\u0E01\u0E34'.repeat(12_001);
  const editor = open({ content: text });
  expect(editor.el.querySelectorAll('wbr')).toHaveLength(48);
  const end = (): string => editor.getText().slice(text.length - 2);
  await userEvent.keyboard('a{ArrowLeft}{ArrowLeft}b');
  expect(end()).toBe('b\u0E01\u0E34a');
  await userEvent.keyboard('{Control>}z{/Control}c');
  expect(end()).toBe('c\u0E01\u0E34a');
});

test('of a paste only the text comes in, and no more than the label may hold, which is said', async () => {
  const notice = page.getByText('No more than 8 characters fit here.');
  const editor = open({ maxLength: 8 });
  paste(editor.el, [], { 'text/plain': 'one\r\ntwo', 'text/html': '<h1>one</h1><img src="x">' });
  await expect.element(notice).not.toBeInTheDocument();
  paste(editor.el, [], { 'text/plain': '🌱🌱' });
  expect(editor.getText()).toBe('one\ntwo');
  await userEvent.keyboard('34');
  expect(editor.getText()).toBe('one\ntwo3');
  await expect.element(notice).toBeVisible();
});

test('nothing can be pasted into a text that can only be read', () => {
  const editor = open({ content: 'abc', isReadOnly: true });
  paste(editor.el, [], { 'text/plain': 'd' });
  expect(editor.getText()).toBe('abc');
});

test('a word may need more room while it is put together than it has in the end', async () => {
  const editor = open({ content: 'abc', maxLength: 6 });
  const compose = async (word: string): Promise<void> => {
    await cdp().send('Input.imeSetComposition', { text: 'kanji', selectionStart: 5, selectionEnd: 5 });
    await cdp().send('Input.insertText', { text: word });
  };
  await compose('漢字');
  await expect.poll(() => editor.getText()).toBe('abc漢字');
  await compose('漢字');
  await expect.poll(() => editor.getText()).toBe('abc漢字漢');
  await expect.element(page.getByText('No more than 6 characters fit here.')).toBeVisible();
});

test.each([
  ['שלום world', 'rtl'],
  ['12: Hello שלום', 'ltr'],
])('%j is written in the direction of its first letter', (content, direction) => {
  expect(getComputedStyle(open({ content }).el).direction).toBe(direction);
});
