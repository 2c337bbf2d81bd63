/*
 * Types real keys into a focused element to check the `keypress` path of `takeFirstLetters`.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { View } from '../base/halvoran/view';
import { takeFirstLetters } from './first_letters';

test('a browser that can not compose at a selected item begins with what the keys write', async () => {
  // Must come before `takeFirstLetters`, which looks for `EditContext` once, when called.
  vi.stubGlobal('EditContext', undefined);
  const { el } = new View();
  el.tabIndex = 0;
  document.body.append(el);
  const begun = vi.fn<(item: string, text: string) => void>();
  takeFirstLetters(new View(), { el, findItem: () => 'note', rectOf: () => undefined, beginEdit: begun });
  el.focus();
  // `isPrintable` turns down Enter, the space and c with Ctrl, which leaves a and B.
  await userEvent.keyboard('a{Enter} {Control>}c{/Control}B');
  expect(begun.mock.calls).toEqual([
    ['note', 'a'],
    ['note', 'B'],
  ]);
  vi.unstubAllGlobals();
});
