/*
 * Selects words, presses the middle button beside and within a field, and compares where paste
 * events arrive with what the system is expected to do.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { pasteByMouseWithinFields } from './mouse_paste';

test('the middle button pastes into a field, and nowhere else', async () => {
  pasteByMouseWithinFields();
  document.body.innerHTML = '<p>Words</p><main tabindex="0">Board</main><input>';
  const [words, board, input] = ['p', 'main', 'input'].map((name) => document.querySelector<HTMLElement>(name));
  if (!words || !board || !input) throw new Error('Nothing is shown');
  const pasted: unknown[] = [];
  document.addEventListener('paste', ({ target }) => pasted.push(target));
  for (const el of [board, input]) {
    // Selected anew for each target, as the middle button on Linux pastes the present selection.
    await userEvent.tripleClick(words);
    await userEvent.click(el, { button: 'middle' });
  }
  // Other systems than Linux know no such paste.
  expect(pasted).toEqual(navigator.platform.startsWith('Linux') ? [input] : []);
});
