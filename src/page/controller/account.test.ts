/*
 * Checks when Account signs out by itself after a 401, and when unsent edits or an unsaved sketch
 * keep somebody signed in. The controllers are bare objects with just the fields that each path
 * reads. Either logout or leave is replaced by a spy, so the tests see the decision without its
 * effects.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { Alert } from '../base/alert/alert';
import { conf } from '../base/conf';
import { Events } from '../base/halvoran/events';
import { tellOnScreen } from '../base/on_screen';
import { Account } from './account';
import type { Controller } from './controller';

test.each([
  ['ends an ended sign-in', { error: { code: 'SIGN_IN_ENDED' } }, [{ keepsCopy: false }]],
  [
    'keeps a copy where the service may be another one',
    { error: { code: 'AUTHENTICATION_REQUIRED' } },
    [{ keepsCopy: true }],
  ],
  ['takes a wrong password for no lost token', { error: { code: 'AUTHENTICATION_FAILED' } }, []],
  ['leaves outside services to their callers', { error: { code: 'AUTHENTICATION_REQUIRED', service: 'EVERNOTE' } }, []],
  ['of a web server before the service ends nothing', undefined, []],
])('a 401 %s', (_what, body, signOuts) => {
  const account = new Account({ service: { isAuthenticated: () => true } } as unknown as Controller);
  const logout = vi.spyOn(account, 'logout').mockResolvedValue();
  // A row without a body gives a response that lacks the field, which is how an answer that did
  // not come from the service is recognised.
  account.handleAPI401Error({ status: 401, ...(body && { body }) });
  // An empty list means that logout must not be called; otherwise only keepsCopy is compared.
  expect(logout.mock.calls).toEqual(signOuts.map((signOut) => [expect.objectContaining(signOut)]));
});

test.each([
  ['stay', 1, false],
  ['go all the same', 1, true],
  ['go unasked', 0, true],
])('people %s with %i unsent edits', async (_what, unsent, isGone) => {
  // With localAuth, logout ends in showAppContent instead of replacing the address of the page.
  conf.localAuth = true;
  onTestFinished(() => void (conf.localAuth = false));
  // The session has no entityManager, so the question about words is skipped and only the count of
  // messages decides.
  const outboundMessageManager = { user: { id: 'ann' }, countUnsentMessages: () => unsent };
  const showAppContent = vi.fn();
  const account = new Account({ session: { outboundMessageManager }, showAppContent } as unknown as Controller);
  const leave = vi.spyOn(account, 'leave').mockResolvedValue();
  const ask = vi.spyOn(Alert, 'confirm').mockImplementation((_question, answer) => answer(isGone));
  await account.logout();
  // One unsent edit gives one question and none gives none, so the count doubles as the expected
  // number of questions.
  expect([ask.mock.calls.length, leave.mock.calls.length]).toEqual([unsent, Number(isGone)]);
  ask.mockRestore();
});

test('whoever stays with an unsaved sketch is not signed out', async () => {
  tellOnScreen({ unsavedSketch: {} as Element });
  // The sketch is the first thing logout asks about, so this refusal ends it before anything is
  // read from the empty controller.
  Events.once('alert/actionWillCloseView', (answer) => answer(false));
  onTestFinished(() => tellOnScreen());
  const account = new Account({} as Controller);
  const leave = vi.spyOn(account, 'leave').mockResolvedValue();
  await account.logout();
  expect(leave).not.toHaveBeenCalled();
});
