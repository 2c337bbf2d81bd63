import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { selectAllWithinFields } from './select_all';

test('select all marks what stands in a field, and nothing elsewhere', async () => {
  selectAllWithinFields();
  document.body.innerHTML = '<p>Words</p><button>Go</button><input value="Bread"><input type="range">';
  const input = document.querySelector('input');
  for (const other of document.querySelectorAll<HTMLElement>('button, [type=range]')) {
    other.focus();
    await userEvent.keyboard('{Control>}a{/Control}');
    expect(String(getSelection())).toBe('');
  }
  input?.focus();
  input?.setSelectionRange(0, 0);
  await userEvent.keyboard('{Control>}a{/Control}');
  expect([input?.selectionStart, input?.selectionEnd]).toEqual([0, 5]);
});
