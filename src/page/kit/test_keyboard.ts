import { cdp } from 'vitest/browser';

const press = async (key: string, text: string): Promise<void> => {
  await cdp().send('Input.dispatchKeyEvent', { type: 'keyDown', key, text });
  await cdp().send('Input.dispatchKeyEvent', { type: 'keyUp', key });
};

/** A key for an accent, and then one for a letter, which does not know of it: only its text does. */
export async function typeAccented(letter: string, accented: string): Promise<void> {
  await press('Dead', '');
  await press(letter, accented);
}

/** As an input method does. */
export async function compose(typed: string, text: string): Promise<void> {
  await cdp().send('Input.imeSetComposition', {
    text: typed,
    selectionStart: typed.length,
    selectionEnd: typed.length,
  });
  await cdp().send('Input.insertText', { text });
}
