/*
 * Drives the two public form dialogs in a real document against a test network that records
 * requests. The helpers at the top find elements by selector in the whole document, so each test
 * removes its popup at the end, or the next would find the old form. The network is new for each
 * test, while `onClosed` is shared and has its calls cleared.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { User } from '../../model/user';
import { aService, TestNetwork } from '../auth/test_network';
import { PublicBoardAuthPopup } from './public_board_auth_popup';
import { PublicUserNamePopup } from './public_user_name_popup';

let network: TestNetwork;
const onClosed = vi.fn<(result?: Readonly<Record<string, unknown>>) => void>();
const { api } = aService();
const aManager = (fullname: string): { getAPI: () => typeof api; user: User } => ({
  getAPI: () => api,
  user: new User({ fullname }),
});
const find = <E extends HTMLElement = HTMLElement>(selector: string): E | null => document.querySelector<E>(selector);
const field = (): HTMLInputElement | null => find<HTMLInputElement>('.public-form input');
function submit(text: string): void {
  const input = field();
  if (input) input.value = text;
  // `requestSubmit` fires the submit event that the dialog listens to; `submit()` on the form
  // would not.
  find<HTMLFormElement>('.public-form')?.requestSubmit();
}
const fault = (): string => find('.public-form .error')?.textContent?.trim() ?? '';

beforeEach(() => {
  network = new TestNetwork();
});
afterEach(() => {
  vi.unstubAllGlobals();
  // Without this, `toHaveBeenCalledOnce` would also count closings from earlier tests.
  vi.clearAllMocks();
});

test('a board opens with its password; each failure says why and leaves the dialog open', async () => {
  const popup = new PublicBoardAuthPopup({ entityManager: aManager(''), entityId: 'b', entityType: 'PAPER' });
  popup.on('view:closed', onClosed);
  popup.render();
  expect([find('h2')?.textContent, document.activeElement]).toEqual([
    'This public Mind Map requires a password',
    field(),
  ]);
  // Three spaces are trimmed to nothing: the field is marked, but there is neither a request nor a
  // message.
  submit('   ');
  expect([network.requests.length, field()?.ariaInvalid, fault()]).toEqual([0, 'true', '']);
  for (const [status, code, text] of [
    [401, 'AUTHENTICATION_FAILED', 'Incorrect password'],
    [422, 'X', 'An unknown error has occurred'],
  ] as const) {
    // The code `X` is unknown to the popup, so the 422 falls through to the general message.
    network.on('/v2/papers/b/public-auth', () => [status, { error: { code } }]);
    submit('secret');
    await vi.waitFor(() => expect(fault()).toBe(text));
  }
  network.on('/v2/papers/b/public-auth', () => [204]);
  submit(' secret ');
  await vi.waitFor(() => expect(onClosed.mock.calls).toEqual([[{ success: true }]]));
  // The spaces around the word are gone from the body that was sent.
  expect(network.requests.at(-1)?.[1]).toBe('{"password":"secret"}');
  // The class set on opening must be taken off the body again on closing.
  expect(document.body.className).not.toContain('dark-modal-backdrop');
  popup.remove();
});

test.each([
  ['Public User', '', 'Public User'],
  ['Ann', 'Ann', ''],
])('a visitor called %s is offered a name of their own', async (fullname, value, placeholder) => {
  const popup = new PublicUserNamePopup({ entityManager: aManager(fullname) });
  popup.on('view:closed', onClosed);
  popup.render();
  expect([field()?.value, field()?.placeholder]).toEqual([value, placeholder]);
  // Also replaces the offered `Ann`, so both rows submit an empty name, which closes without a
  // request.
  submit('');
  await vi.waitFor(() => expect(onClosed).toHaveBeenCalledOnce());
  expect(network.requests).toEqual([]);
  popup.remove();
});
