import { expect, test } from 'vitest';
import { isBrowserKey } from './browser_keys';
import { describeAccelerator, type KeyPress, matchesAccelerator } from './accelerator';

const press = (key: string, ...held: string[]): KeyPress => ({
  key,
  ctrlKey: held.includes('ctrl'),
  metaKey: held.includes('meta'),
  altKey: held.includes('alt'),
  shiftKey: held.includes('shift'),
});

test.each([
  ['CmdOrCtrl+Shift+Z', press('Z', 'ctrl', 'shift'), false, true],
  ['CmdOrCtrl+Shift+Z', press('z', 'meta', 'shift'), true, true],
  ['CmdOrCtrl+Shift+Z', press('z', 'ctrl', 'shift'), true, false],
  ['CmdOrCtrl+Z', press('Z', 'ctrl', 'shift'), false, false],
  ['F11', press('F11'), false, true],
  ['CmdOrCtrl+Plus', press('+', 'ctrl'), false, true],
])('%s and %j on a Mac: %s', (accelerator, keys, isMac, isMatch) => {
  expect(matchesAccelerator(accelerator, keys, isMac)).toBe(isMatch);
});

test('keys are shown as each system writes them', () => {
  expect(describeAccelerator('CmdOrCtrl+Shift+Z', false)).toBe('Ctrl+Shift+Z');
  expect(describeAccelerator('CmdOrCtrl+Shift+Z', true)).toBe('⌘⇧Z');
});

test.each([
  ['goes back', press('ArrowLeft', 'alt'), press('[', 'meta')],
  ['goes forward', press('ArrowRight', 'alt'), press(']', 'meta')],
  ['opens a window', press('n', 'ctrl'), press('n', 'meta')],
  ['reloads without the cache', press('R', 'ctrl', 'shift'), press('R', 'meta', 'shift')],
])('the key that %s is kept from the browser', (_what, ofOthers, ofMac) => {
  expect([isBrowserKey(ofOthers, false, true), isBrowserKey(ofMac, true, true)]).toEqual([true, true]);
});

test('a keyboard for another alphabet gives no key back to the browser', () => {
  expect(isBrowserKey({ ...press('к', 'ctrl'), keyCode: 82 }, false, true)).toBe(true);
});

test('the keys for the caret stay with the texts of a Mac', () => {
  const letters = 'defhknopt'.split('').map((letter) => press(letter, 'ctrl'));
  const words = ['ArrowLeft', 'ArrowRight'].map((arrow) => press(arrow, 'alt'));
  const edge = press('ArrowLeft', 'meta');
  expect([...letters, ...words, edge].filter((keys) => isBrowserKey(keys, true, true))).toEqual([]);
  // There the browser goes back.
  expect(isBrowserKey(edge, true, false)).toBe(true);
});
