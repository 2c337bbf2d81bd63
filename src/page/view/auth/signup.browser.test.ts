/*
 * Leads the sign-up through its steps in a real document and checks the screens, the requests and
 * the one `signup` event at the end. A test chooses the first step by the user's `signupStep` or
 * by `nextStep`, sets the routes of the `TestNetwork`, and then fills, clicks and submits like a
 * person. `network.on` answers at once, while `network.hold` keeps the answer back until the test
 * gives it, which lets second presses and late answers be tried.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { HostBridge } from '../../../shared/bridge/host_bridge';
import type { SignupStep } from '../../../shared/protocol/fields/user';
import type { SignInAnswer } from '../../../shared/protocol/routes';
import { takeAbilities } from '../../base/abilities';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { find } from '../../base/test_page';
import { User } from '../../model/user';
import type { Service } from '../../sync/api/service';
import { Signup, type SignupOptions } from './signup';
import { aService, TestNetwork } from './test_network';

const onSignup = vi.fn<(answer: SignInAnswer) => void>();
let network: TestNetwork;
let service: Service;
let signup: Signup;

/**
 * The user is taken out of the options because the screen finds it through the entity manager.
 * Without one, the step comes from `nextStep` or is the first.
 */
function showSignup({ user, ...options }: Partial<SignupOptions> & { user?: User } = {}): void {
  const el = document.createElement('div');
  document.body.replaceChildren(el);
  const entityManager = { user, queueCustomMessage: () => undefined };
  signup = new Signup({ el, service, entityManager, ...options });
  signup.on('signup', onSignup);
  signup.render();
}
const aUser = (signupStep: SignupStep | null): User => new User({ _id: 'ann', signupStep });
const title = (): string => find('h1').textContent?.trim() ?? '';
/**
 * Setting a value fires no `input` event; a test that needs the screen to notice the typing
 * dispatches one itself.
 */
const fill = (values: Record<string, string>): void => {
  for (const [name, value] of Object.entries(values)) find<HTMLInputElement>(`input[name=${name}]`).value = value;
};
/**
 * Unlike `submit()`, `requestSubmit()` fires the `submit` event that the screens listen for.
 */
const submit = (): void => find<HTMLFormElement>('form').requestSubmit();
/**
 * A pause for what must not happen, since there is nothing to wait for.
 */
const settle = (): Promise<void> => new Promise((resolve) => setTimeout(resolve, 30));
const messages = (): string[] => [...document.querySelectorAll('.messages li')].map((line) => line.textContent ?? '');
/**
 * `/auth/signup/join-team` reads as `signup/join-team`.
 */
const paths = (): string[] => network.requests.map(([path]) => path.replace('/auth/', ''));

beforeEach(() => {
  takeAbilities({ capabilities: ['SOCIAL_SIGN_IN'] });
  network = new TestNetwork();
  service = aService();
});
// One test has removed the screen already, so `remove` has to bear a second call.
afterEach(() => {
  signup.remove();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

test('an account is made once, however often the form is sent, and only with the terms', async () => {
  showSignup();
  expect([title(), find('.signup').classList.contains('row-reverse')]).toEqual(['Create your account', true]);
  // Without the ability `MARKETING_EMAILS` there is no box to tick, and the request at the end
  // says `false`.
  expect(document.querySelector('[name=marketingEmails]')).toBeNull();
  fill({ fullname: 'Ann', email: 'ann@example.org', password: 'short' });
  // `short` has 5 characters where 8 are needed. The terms are complained about only once the
  // password is long enough.
  submit();
  expect(messages()).toEqual(['This password is too short. It needs at least 8 characters.']);
  fill({ password: 'correct horse' });
  submit();
  expect(messages()).toEqual(['Please agree to the terms first.']);
  find('[name=terms]').click();
  // The route is held, so the second `submit` meets a running request. Only one `signup` may be on
  // record afterwards, and the focus goes to the field that was refused.
  const answer = network.hold('/signup');
  submit();
  submit();
  answer(422, { error: { code: 'VALIDATION_ERROR', validationErrors: ['EMAIL_ALREADY_REGISTERED'] } });
  await vi.waitFor(() => expect(messages()).toEqual(['There is already an account with this email address.']));
  expect([paths(), document.activeElement]).toEqual([['signup'], find('[name=email]')]);

  network.on('/signup', () => [200, { authToken: 'key', nextStep: 'DATA_COLLECTION' }]);
  submit();
  await vi.waitFor(() => expect(onSignup.mock.calls).toEqual([[{ authToken: 'key', nextStep: 'DATA_COLLECTION' }]]));
  expect(JSON.parse(network.requests.at(-1)?.[1] ?? '')).toEqual({
    fullname: 'Ann',
    email: 'ann@example.org',
    password: 'correct horse',
    language: 'en',
    marketingEmails: false,
  });
});

test('a step that the service has led to keeps what is typed when the answer to the one before comes late', async () => {
  const user = aUser('DATA_COLLECTION');
  // The two steps disagree on purpose: the title shows that the user's own step wins over
  // `nextStep`.
  showSignup({ user, nextStep: 'EMAIL_CONFIRMATION' });
  expect(title()).toBe('What will you use Zuvo for?');
  find('[value=PERSONAL]').click();
  const answer = network.hold('/data-collection');
  submit();
  // The user's record moves on while the answer to the old step is still out.
  user.set({ signupStep: 'EMAIL_CONFIRMATION' });
  await settle();
  // The element itself is kept: a form drawn anew would have the same title, but would have lost
  // what was typed.
  const form = find('form');
  // The late answer names a step already left behind and must not lead back to it.
  answer(200, { nextStep: 'DATA_COLLECTION' });
  await settle();
  expect([title(), find('form') === form]).toEqual(['Look into your mailbox', true]);
  // No step left means that the sign-up is finished.
  user.set({ signupStep: null });
  expect(onSignup).toHaveBeenCalledOnce();
});

test('work asks for the company, and what was typed outlives a change of mind', async () => {
  showSignup({ nextStep: 'DATA_COLLECTION' });
  find('[value=WORK]').click();
  const company = find<HTMLInputElement>('[name=companyName]');
  expect(document.activeElement).toBe(company);
  company.value = 'Elm Street';
  // It has to bubble to reach a listener further up than the field.
  company.dispatchEvent(new Event('input', { bubbles: true }));
  find('[value=EDUCATION]').click();
  expect(document.querySelector('[name=jobTitle]')).not.toBeNull();
  find('[value=STUDENT]').click();
  expect(document.querySelector('[name=jobTitle]')).toBeNull();
  await vi.waitFor(() => expect(find('.marketing-background').className).toContain('student-image'));
  find('[value=WORK]').click();
  // The field was gone in between, so its text must have been kept outside the document.
  expect(find<HTMLInputElement>('[name=companyName]').value).toBe('Elm Street');
  submit();
  expect(messages()).toEqual(['Please choose the type of your company.']);
});

test('invitations are asked for where a sign-up is taken up again; without them it goes on all the same', async () => {
  // The failure is expected, so it is kept off the console and checked below.
  const complaint = vi.spyOn(console, 'error').mockReturnValue();
  // Invitations that can't be fetched are reported but don't stop the sign-up: the screen goes on
  // as if there were none.
  network.on('/team-invites', () => [500, { error: { errorText: 'Down' } }]);
  showSignup({ user: aUser('JOIN_TEAM') });
  await vi.waitFor(() => expect(title()).toBe('Everything is ready'));
  expect(complaint).toHaveBeenCalledWith('Down');
  // `afterEach` knows only the last screen, so the first has to go before `signup` is assigned
  // again.
  signup.remove();

  network.on('/team-invites', () => [200, { invites: [{ token: 't', owner: { name: 'Ben' } }] }]);
  network.on('/join-team', () => [204]);
  showSignup({ user: aUser('JOIN_TEAM') });
  await vi.waitFor(() => expect(find('.team-invites').textContent).toContain('The team of Ben'));
  find('[data-token=t]').click();
  // Joining a team doesn't end the step. The focus moves on to the button, and only the submit
  // announces the sign-up.
  await vi.waitFor(() => expect(document.activeElement?.textContent?.trim()).toBe('Continue'));
  expect(onSignup).not.toHaveBeenCalled();
  submit();
  expect(onSignup).toHaveBeenCalledOnce();
  expect(paths().at(-1)).toBe('signup/join-team');
  // `clearAllMocks` forgets calls but doesn't bring the real `console.error` back.
  complaint.mockRestore();
});

test('one team is joined before it goes on, however fast the buttons are pressed', async () => {
  const invites = ['Ben', 'Eva'].map((name) => ({ token: name, owner: { name } }));
  network.on('/team-invites', () => [200, { invites }]);
  network.on('/join-team', () => [204]);
  showSignup({ user: aUser('JOIN_TEAM') });
  await vi.waitFor(() => expect(find('.team-invites').textContent).toContain('The team of Ben'));
  // Three presses before any answer: Ben's invitation is taken, Eva's and the submit are dropped.
  find('[data-token=Ben]').click();
  find('[data-token=Eva]').click();
  submit();
  await vi.waitFor(() => expect(find('[data-token=Ben]').textContent?.trim()).toBe('Joined'));
  // The first request fetched the invitations; after it only one may have joined a team.
  expect(paths().slice(1)).toEqual(['signup/join-team']);
  submit();
  expect(onSignup).toHaveBeenCalledOnce();
});

test.each(['nobody', undefined])(
  'the consent for the partner %s stays until it is given, and tells by itself what went wrong',
  async (partner) => {
    // The answer to the consent brings just a next step, so the key in the event has to come from
    // the service.
    service.setAuthToken('key');
    network.on('/partner-terms', () => [503]);
    showSignup({ nextStep: 'PARTNER_TERMS_AGREEMENT', zuvoPartnerId: partner });
    const dialog = find('.auth-terms');
    const go = find<HTMLButtonElement>('.auth-terms .continue');
    expect([go.disabled, dialog.querySelector('.close')]).toEqual([true, null]);
    find('#authTermsModalTermsCheckbox').click();
    await vi.waitFor(() => expect(go.disabled).toBe(false));
    go.click();
    await vi.waitFor(() => expect(dialog.textContent).toContain('Zuvo is offline for maintenance.'));
    // The message stands in the dialog alone; the form beneath it shows none.
    expect(messages()).toEqual([]);
    network.on('/partner-terms', () => [200, { nextStep: 'DATA_COLLECTION' }]);
    // The same dialog and button serve for the second try, so a failure must leave both usable.
    go.click();
    await vi.waitFor(() => expect(onSignup.mock.calls).toEqual([[{ authToken: 'key', nextStep: 'DATA_COLLECTION' }]]));
    signup.remove();
    expect(document.querySelector('.auth-terms')).toBeNull();
  },
);

test('an account elsewhere is asked for only after the terms, and takes along what was said about marketing', async () => {
  conf.signInProviders.apple.clientId = 'zuvo';
  takeAbilities({ capabilities: ['SOCIAL_SIGN_IN', 'MARKETING_EMAILS'] });
  // Answers at once with a token, as if the person had agreed at the provider.
  const doSocialAuthentication = vi.fn<HostBridge['doSocialAuthentication']>((_request, done) => done('token'));
  vi.stubGlobal('hostBridge', { doSocialAuthentication } satisfies Partial<HostBridge>);
  network.on('/native/apple/signup', () => [200, { authToken: 'key' }]);
  showSignup();
  find('#signup-apple-link').click();
  // Closing the dialog is no consent: the next press has to ask again.
  find('.auth-terms .close').click();
  await vi.waitFor(() => expect(document.querySelector('.auth-terms')).toBeNull());
  find('#signup-apple-link').click();
  // After two presses the provider still hasn't been asked, because the terms are open.
  expect(doSocialAuthentication).not.toHaveBeenCalled();
  find('#authTermsModalTermsCheckbox').click();
  find('#authTermsModalMarketingEmailsCheckbox').click();
  await vi.waitFor(() => expect(find<HTMLButtonElement>('.auth-terms .continue').disabled).toBe(false));
  find('.auth-terms .continue').click();
  await vi.waitFor(() => expect(onSignup.mock.calls).toEqual([[{ authToken: 'key' }]]));
  expect(network.requests.map(([, body]) => JSON.parse(body) as unknown)).toEqual([
    { access_token: 'token', language: 'en', marketingEmails: true },
  ]);
  // `afterEach` doesn't reset the client id here, and `conf` is shared with the tests that follow.
  conf.signInProviders.apple.clientId = '';
});

test('an unconfirmed address leads to its own screen', async () => {
  const shown = vi.fn<(...content: unknown[]) => void>();
  // The mock is given a second time as the context, by which `off` finds it at the end. `Events`
  // is shared, so a listener left on it would hear later tests.
  Events.on('controller/load/view', shown, shown);
  network.on('/signup', () => [422, { error: { code: 'ACTIVATION_REQUIRED' } }]);
  showSignup();
  fill({ fullname: 'Ann', email: 'ann@example.org', password: 'correct horse' });
  find('[name=terms]').click();
  submit();
  await vi.waitFor(() => expect(shown.mock.calls).toEqual([['activation-required', { source: 'SIGNUP' }]]));
  // The other screen takes over, so the form itself doesn't complain.
  expect(messages()).toEqual([]);
  Events.off(undefined, undefined, shown);
});
