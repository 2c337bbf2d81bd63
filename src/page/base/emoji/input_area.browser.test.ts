import { afterEach, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { conf } from '../conf';
import '../../css/index.css';
import { destroyInputElement, setupInputElement } from './emoji';
import type { EmojiInputArea } from './input_area';

let field: HTMLTextAreaElement;
let area: EmojiInputArea;
let told: string[];

// Nobody looks at the pictures here.
conf.emojiPictures = 'data:,';

beforeEach(() => {
  field = document.body.appendChild(document.createElement('textarea'));
  field.value = 'Hi 🎉\nthere';
  area = setupInputElement(field, 'bottom');
  told = [];
  for (const type of ['show', 'hide']) area.editor.addEventListener(`textComplete:${type}`, () => told.push(type));
  area.on('@keydown', ({ key }) => told.push(key));
  area.on('@blur', () => told.push('blur'));
});
afterEach(() => {
  destroyInputElement(field);
  document.body.replaceChildren();
});

const typeAtEnd = async (keys: string): Promise<void> => {
  await userEvent.click(area.editor);
  await userEvent.keyboard(`{Control>}{End}{/Control}${keys}`);
};

test('shows emoji as pictures and keeps them as characters', () => {
  expect(area.editor.querySelector('img')?.alt).toBe('🎉');
  expect(area.getText()).toBe('Hi 🎉\nthere');
});

test('a colon and letters offer emoji; the keys of the list stay with it', async () => {
  await typeAtEnd(' :tada');
  told = [];
  await userEvent.keyboard('{Enter}!{Enter}x');
  expect(area.getText()).toBe('Hi 🎉\nthere 🎉!\nx');
  expect(field.value).toBe(area.getText());
  expect(told).toEqual(['hide', '!', 'Enter', 'x']);
});

test('a time of day offers nothing', async () => {
  await typeAtEnd(' 10:30');
  expect(told).not.toContain('show');
});

test('an emoji from the picker comes to where the caret was', async () => {
  await typeAtEnd('{ArrowLeft}{ArrowLeft}');
  await userEvent.click(area.button);
  await userEvent.keyboard('seedling{Enter}');
  expect(area.getText()).toBe('Hi 🎉\nthe🌱re');
  expect(told).not.toContain('blur');
  expect(document.querySelector('.popover')).toBeNull();
});

test('the picker closes when the focus goes elsewhere', async () => {
  const other = document.body.appendChild(document.createElement('input'));
  await userEvent.click(area.button);
  other.focus();
  expect(document.querySelector('.popover')).toBeNull();
  expect(told).toEqual(['blur']);
});

test('only the text of what is pasted comes in', async () => {
  await typeAtEnd('');
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/html', '<img src=x onerror="alert(1)"><b>bold</b>');
  clipboardData.setData('text/plain', ' <b>bold</b>\r\nnext');
  area.editor.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  expect(area.getText()).toBe('Hi 🎉\nthere <b>bold</b>\nnext');
  expect(area.editor.querySelector('b')).toBeNull();
});

test('the field comes back with what was typed', async () => {
  await typeAtEnd('!');
  destroyInputElement(field);
  expect([field.hidden, field.value, document.body.childElementCount]).toEqual([false, 'Hi 🎉\nthere!', 1]);
});
