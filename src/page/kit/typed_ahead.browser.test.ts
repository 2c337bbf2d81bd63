import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { lazy } from '../base/lazy';
import { find } from '../base/test_page';
import { keepTypedAhead } from './typed_ahead';

keepTypedAhead();

/** A button whose code comes when the test says so, and then shows a field. */
function offer(field: string): { presses: number; arrive: () => void } {
  const offered = { presses: 0, arrive: (): void => undefined };
  const code = lazy(() => new Promise<string>((resolve) => (offered.arrive = () => resolve(field))));
  document.body.innerHTML = '<button>Open</button><div></div>';
  find('button').addEventListener('click', () => {
    offered.presses++;
    code.use((html) => {
      find('div').innerHTML = html;
      find('div > *').focus();
    });
  });
  return offered;
}

test.each([
  ['an input', '<input>', () => find<HTMLInputElement>('input').value],
  ['an editor', '<p contenteditable></p>', () => find('p').textContent],
])('what is typed while the code of %s is on its way is written into it', async (_, html, read) => {
  const offered = offer(html);
  await userEvent.click(find('button'));
  await userEvent.keyboard('buy mu{Backspace}ilk{Enter}');
  offered.arrive();
  await expect.poll(read).toBe('buy milk');
  await userEvent.keyboard('!');
  expect([read(), offered.presses]).toEqual(['buy milk!', 1]);
});

test('who presses something else meanwhile takes back what was typed', async () => {
  const offered = offer('<input>');
  await userEvent.click(find('button'));
  await userEvent.keyboard('milk');
  await userEvent.click(document.body);
  offered.arrive();
  await expect.poll(() => document.activeElement?.localName).toBe('input');
  expect(find<HTMLInputElement>('input').value).toBe('');
});
