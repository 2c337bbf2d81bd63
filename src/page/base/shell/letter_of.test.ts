import { expect, test } from 'vitest';
import { letterOf } from './letter_of';

test.each([
  ['an American', 'R', 82, 'r'],
  ['a German', 'z', 90, 'z'],
  ['a German', 'ö', 192, 'ö'],
  ['a German', '=', 48, '='],
  ['a French', 'a', 65, 'a'],
  ['a French', 'à', 48, '0'],
  ['a French', '-', 54, '-'],
  ['a Turkish', 'ı', 73, 'i'],
  ['a Turkish', 'i', 222, 'i'],
  ['a Russian', 'к', 82, 'r'],
  ['a Greek', ';', 81, 'q'],
  ['a Hebrew', "'", 87, 'w'],
  ["a Mac's", 'ç', 67, 'c'],
  ['any', 'F2', 113, 'f2'],
  ['any', '+', 107, '+'],
])('%s key that writes %s', (_whose, key, keyCode, letter) => {
  expect(letterOf({ key, keyCode })).toBe(letter);
});
