/*
 * Drives the emoji picker in a browser by keys and clicks, and compares what its owner is told.
 * Both callbacks write to one list, so the tests also check the order of states and choices. Each
 * test gets a new picker and mounts it itself, because the props differ.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { i18n } from '../../../shared/i18n/current';
import { conf } from '../../base/conf';
import { emojiGroups, emojiOfGroup } from '../../base/emoji/catalogue';
import '../../css/index.css';
import { EmojiPicker, type EmojiPickerProps } from './emoji_picker';

let place: HTMLElement;
let told: unknown[];
let picker: EmojiPicker;
let props: EmojiPickerProps;

// Nobody looks at the pictures here.
conf.emojiPictures = 'data:,';

beforeEach(() => {
  told = [];
  place = document.body.appendChild(document.createElement('div'));
  picker = new EmojiPicker();
  props = { i18n, onEmojiSelect: (emoji) => told.push(emoji), onPickerToggle: (state) => told.push(state) };
});
afterEach(() => {
  picker.destroy();
  document.body.replaceChildren();
});

const popover = (): Element | null => document.querySelector('.popover');

test('a reaction is found by a word and chosen by keys', async () => {
  picker.mount(place, { ...props, buttonType: 'reaction' });
  await userEvent.click(place.querySelector('.emoji-picker button') ?? place);
  await userEvent.keyboard('tada{Enter}');
  // The picker closes before it hands over the emoji, so HIDDEN comes ahead of the choice.
  expect(told).toEqual(['SHOWN', 'HIDDEN', { native: '🎉', colons: ':tada:' }]);
  expect(popover()).toBeNull();
  expect(place.contains(document.activeElement)).toBe(true);
});

test('arrows walk through the groups, over short rows and back to the search', async () => {
  picker.mount(place, props);
  expect(place.querySelector('button')).toBeNull();
  picker.showEmojiPicker();
  const labels: (string | null)[] = [];
  for (const key of ['ArrowDown', 'ArrowRight', 'ArrowDown', 'ArrowLeft', 'ArrowLeft', 'ArrowUp', 'ArrowUp']) {
    await userEvent.keyboard(`{${key}}`);
    labels.push(document.activeElement?.getAttribute('data-emoji') ?? null);
  }
  const rows = [...document.querySelectorAll('.emoji-cells button')].map((cell) => cell.getAttribute('data-emoji'));
  // A row has nine cells: down from index 1 leads to 10, and two steps left to 8, the end of the
  // first row. Up from there is the search field, which has no data-emoji, hence null.
  expect(labels).toEqual([rows[0], rows[1], rows[10], rows[9], rows[8], null, null]);
  await userEvent.keyboard('{Escape}');
  expect(told).toEqual(['SHOWN', 'HIDDEN']);
});

test('a key that is held down leaves out no row, however late the pictures come', async () => {
  picker.mount(place, props);
  picker.showEmojiPicker();
  // Waits until the flags have their buttons, as the loop below leaves no time for drawing between
  // two keys.
  await vi.waitFor(() => expect(document.querySelector('[data-group=flags] button')).not.toBeNull());
  // Every ninth emoji, counted anew in each group, is the first of its row, as a group starts a
  // row of its own.
  const rows = emojiGroups.flatMap((group) => emojiOfGroup(group).filter((_, index) => index % 9 === 0));
  const met = rows.map(() => {
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true }));
    return document.activeElement?.getAttribute('data-emoji');
  });
  expect(met).toEqual(rows.map(({ names }) => names[0]));
});

test('one that is always open stays open', async () => {
  picker.mount(place, { ...props, alwaysShownMode: true });
  await userEvent.click(place.querySelector('[data-emoji="grinning"]') ?? place);
  // Neither SHOWN nor HIDDEN is told, as no popover opens or closes.
  expect(told).toEqual([{ native: '😀', colons: ':grinning:' }]);
  expect(place.querySelector('.emoji-grid')).not.toBeNull();
});

test('an open picker ends with its component', () => {
  picker.mount(place, props);
  picker.showEmojiPicker();
  picker.destroy();
  expect([popover(), place.childElementCount]).toEqual([null, 0]);
});
