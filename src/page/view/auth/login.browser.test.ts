/*
 * Drives the login screen and the second-factor screen in a real document and checks what they
 * send, announce and show. Requests end at a `TestNetwork`, whose routes each test sets; its
 * record of requests is what the tests read back. Google's part is played by `Provider`: the
 * screen opens a page through the stubbed `hostBridge`, `consent` turns that page's address into a
 * deep link, and `exchange` answers when the program trades the code. The order counts: a page
 * must have been opened before `consent` can read it, and its answer reaches the program only as a
 * `handle-deep-link` event.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { HostBridge } from '../../../shared/bridge/host_bridge';
import type { SignInAnswer } from '../../../shared/protocol/routes';
import { takeAbilities } from '../../base/abilities';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { Login } from './login';
import { AccountCreation } from './step/account_creation';
import { aService, TestNetwork } from './test_network';
import { TwoFactorAuth } from './two_factor_auth';

/** Stands in for Google: its consent page, which leads back into the program, and its exchange of codes. */
class Provider {
  /**
   * Remembers for each code the challenge its page was opened with, so that `exchange` can hold
   * the verifier against it.
   */
  #codes = new Map<string, string>();
  readonly openExternalUrl = vi.fn<(url: string) => void>();

  /** The person agrees on the page that was opened as the n-th. */
  consent(opened = 0): string {
    // Pages count from 0 and must have been opened already, which is why the tests wait for
    // `opened(n)` first.
    const { searchParams } = new URL(this.openExternalUrl.mock.calls[opened]?.[0] ?? '');
    const code = `code/${opened}`;
    this.#codes.set(code, searchParams.get('code_challenge') ?? '');
    // The return address and the state are taken from the opened page, so the program gets back
    // what it sent itself. The slash in `code/0` travels as `%2F`, so the test also covers the
    // decoding of the code.
    return `${searchParams.get('redirect_uri')}?${new URLSearchParams({ code, state: searchParams.get('state') ?? '' })}`;
  }

  /**
   * Repeats the PKCE calculation: the SHA-256 digest of the verifier, in URL-safe base64, has to
   * equal the challenge kept under the code.
   */
  async exchange(body: string): Promise<readonly [number, unknown]> {
    const given = new URLSearchParams(body);
    const verifier = new TextEncoder().encode(given.get('code_verifier') ?? '');
    const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', verifier));
    // Plain base64 becomes the URL-safe kind: `+` turns into `-`, `/` into `_`, and the padding
    // `=` has no entry in the table and so drops out.
    const challenge = btoa(String.fromCharCode(...digest)).replace(
      /[+/=]/g,
      (sign) => ({ '+': '-', '/': '_' })[sign] ?? '',
    );
    // A code that was never handed out finds `undefined`, which equals no challenge, and is
    // refused with 400.
    const isRight = this.#codes.get(given.get('code') ?? '') === challenge;
    return isRight ? [200, { access_token: `token of ${given.get('code')}` }] : [400, { error: 'invalid_grant' }];
  }
}

let network: TestNetwork;
let provider: Provider;
const doSocialAuthentication = vi.fn<HostBridge['doSocialAuthentication']>();
const onLogin = vi.fn<(answer: SignInAnswer) => void>();
let login: Login;

function showLogin(): Login {
  const el = document.createElement('div');
  document.body.replaceChildren(el);
  const view = new Login({ el, service: aService() });
  view.on('login', onLogin);
  return view.render();
}
/**
 * A selector that finds nothing is passed over in silence; a missing button shows only in what the
 * test expects next.
 */
const press = (selector: string): void => document.querySelector<HTMLElement>(selector)?.click();
const messages = (): string[] => [...document.querySelectorAll('.messages li')].map((line) => line.textContent ?? '');
/**
 * The number has to match exactly, so a page opened once too often fails as well.
 */
const opened = (times: number): Promise<void> =>
  vi.waitFor(() => expect(provider.openExternalUrl).toHaveBeenCalledTimes(times));
/**
 * Leaves out the exchange of codes, whose body is form-encoded and would make `JSON.parse` throw.
 */
const sentTokens = (): unknown[] =>
  network.requests.filter(([path]) => path.includes('/native/')).map(([, body]) => JSON.parse(body));

// Abilities, client ids and the bridge come before `showLogin`, because the first rendering
// already decides which providers are offered.
beforeEach(() => {
  takeAbilities({ capabilities: ['SOCIAL_SIGN_IN'] });
  network = new TestNetwork();
  provider = new Provider();
  network.on('/oauth2/v4/token', (body) => provider.exchange(body));
  for (const name of ['google', 'facebook', 'apple'] as const) conf.signInProviders[name].clientId = 'zuvo';
  const { openExternalUrl } = provider;
  vi.stubGlobal('hostBridge', { openExternalUrl, doSocialAuthentication } satisfies Partial<HostBridge>);
  login = showLogin();
});
// `conf` and the two mocks at the top outlive a test. Calls left in them would spoil the next one,
// since tests read `mock.calls[0]`.
afterEach(() => {
  login.remove();
  for (const name of ['google', 'facebook', 'apple'] as const) conf.signInProviders[name].clientId = '';
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

test('an account at Google signs in by way of the browser and back', async () => {
  network.on('/native/google/login', () => [200, { authToken: 'key', nextStep: 'JOIN_TEAM' }]);
  press('#login-google-link');
  await opened(1);
  const answer = provider.consent();
  // In turn: no state, a wrong state, a wrong scheme and a wrong path. None of them may end the
  // waiting, for the right answer comes after them and must still count.
  for (const foreign of [
    'com.zuvo:/google-oauth?code=stolen',
    'com.zuvo:/google-oauth?code=stolen&state=guessed',
    answer.replace('com.zuvo:', 'https:'),
    answer.replace('/google-oauth', '/other/google-oauth'),
  ]) {
    Events.trigger('handle-deep-link', foreign);
  }
  Events.trigger('handle-deep-link', answer);
  await vi.waitFor(() => expect(onLogin.mock.calls).toEqual([[{ authToken: 'key', nextStep: 'JOIN_TEAM' }]]));
  expect(sentTokens()).toEqual([{ access_token: 'token of code/0' }]);
});

test('a second start takes the place of the first', async () => {
  network.on('/native/google/login', () => [200, { authToken: 'key' }]);
  press('#login-google-link');
  await opened(1);
  press('#login-google-link');
  await opened(2);
  // The older answer is well-formed and arrives first, yet only `code/1` may end in a sign-in.
  Events.trigger('handle-deep-link', provider.consent(0));
  Events.trigger('handle-deep-link', provider.consent(1));
  await vi.waitFor(() => expect(onLogin).toHaveBeenCalledOnce());
  expect(sentTokens()).toEqual([{ access_token: 'token of code/1' }]);
});

test('what the sign-in began, the sign-up screen does not take: nobody has agreed to the terms', async () => {
  press('#login-google-link');
  await opened(1);
  login.remove();
  const signup = new AccountCreation({ service: aService() });
  Events.trigger('handle-deep-link', provider.consent());
  // That nothing happens can't be waited for, so the test gives a wrong request 50 ms to show up.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(network.requests).toEqual([]);
  signup.remove();
});

// The third entry is a function, because the callback it calls, the second argument given to the
// bridge, exists only after the button was pressed.
test.each([
  ['google', 'Google', () => Events.trigger('google-oauth:finished', 'timeout')],
  ['facebook', 'Facebook', () => doSocialAuthentication.mock.calls[0]?.[1](undefined)],
  ['apple', 'Apple', () => doSocialAuthentication.mock.calls[0]?.[1]('')],
])('says so when %s gives nothing back', (id, name, answer) => {
  press(`#login-${id}-link`);
  answer();
  expect(messages()).toEqual([`Problem logging in with ${name}.`]);
});

test.each([
  [200, { authToken: 'key' }, []],
  [0, undefined, ['Unable to login with Apple. Please check you are online.']],
  [
    422,
    { error: { code: 'ACCOUNT_AUTH_TYPE_IS_GOOGLE' } },
    ['This account signs in with Google. Please use the Google button.'],
  ],
])('the service answers a token of Apple with %i', async (status, body, expected) => {
  // For 0 no route is set, which the screen takes for a service out of reach.
  if (status) network.on('/native/apple/login', () => [status, body]);
  press('#login-apple-link');
  doSocialAuthentication.mock.calls[0]?.[1]('token');
  // Either outcome makes one: a success gives 0 messages and 1 login, a refusal 1 and 0. Both
  // together would make 2 and fail.
  await vi.waitFor(() => expect(messages().length + onLogin.mock.calls.length).toBe(1));
  expect(messages()).toEqual(expected);
});

test('a password of blanks is sent as it is, an empty one not at all; each try has its own messages', async () => {
  const [email, password] = [...document.querySelectorAll('input')];
  if (!email || !password) throw new Error('Fields are missing');
  // Pressed twice, so that a second try that failed to clear the first would leave two messages.
  press('.btn-primary');
  press('.btn-primary');
  expect(messages()).toEqual(['Please enter your email and password']);
  expect(network.requests).toEqual([]);
  email.value = ' ann@example.org ';
  password.value = '  ';
  press('.btn-primary');
  await vi.waitFor(() => expect(messages()[0]).toContain('Unable to connect to Zuvo.'));
  expect(network.requests.map(([, body]) => JSON.parse(body) as unknown)).toEqual([
    { email: ' ann@example.org ', password: '  ' },
  ]);
});

test('without a client id no provider is offered', () => {
  // The client id is read when the screen is drawn; the one from `beforeEach` shows all three, so
  // a new one is needed.
  conf.signInProviders.google.clientId = '';
  login.remove();
  login = showLogin();
  expect([...document.querySelectorAll('.social button')].map(({ id }) => id)).toEqual([
    'login-facebook-link',
    'login-apple-link',
  ]);
});

test('one new code is sent, however fast the link is pressed', async () => {
  const el = document.createElement('div');
  document.body.replaceChildren(el);
  // The answer is held back, so the second press falls into the running request. Once it has come,
  // a further press counts again.
  const answer = network.hold('/resend');
  const view = new TwoFactorAuth({ el, service: aService(), factor: 'SMS', email: 'ann@example.org', password: 'x' });
  view.render();
  press('.more-ways .link');
  press('.more-ways .link');
  answer(204);
  await vi.waitFor(() => expect(el.querySelector('.more-ways')?.textContent).toContain('It is on its way'));
  expect(network.requests).toHaveLength(1);
  press('.more-ways .link');
  expect(network.requests).toHaveLength(2);
  view.remove();
});
