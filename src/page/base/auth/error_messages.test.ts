/*
 * Checks how refusals of the service become texts or a change of screen, mostly through
 * `readFailure` with hand-made statuses and bodies. The readers below stand for screens that
 * differ in their message table and in whether they heed `errorCodes`. Expected texts are the
 * English source strings, so the cases rely on `i18n` giving these back unchanged.
 */
import { expect, test } from 'vitest';
import { mapAuthenticateErrorCodesToMessages, mapRegisterErrorCodeToMessage, readFailure } from './error_messages';

const login = { kind: 'signIn', readsErrorCodes: true } as const;
/**
 * Same table as `login`, but `errorCodes` is ignored and the single `code` decides.
 */
const secondFactor = { kind: 'signIn', readsErrorCodes: false } as const;
const signup = { kind: 'registration', readsErrorCodes: true } as const;

/**
 * These must match the texts in `error_messages.ts` word for word.
 */
const wrong = 'This email address and password do not match an account.';
const wrongCode = 'This verification code is not right. Please try again.';
const noEmail = 'Please enter your email address.';
const unknownAtLogin = 'We could not log you in. Please wait a few minutes and try again.';
const unknownAtSignup = 'We could not create your account. Please wait a few minutes and try again.';
const maintenance = 'Zuvo is offline for maintenance. Please check back later.';

// Each row holds a name, the reader, the status, the `error` part of the body and the messages
// expected.
test.each([
  ['maintenance, whatever the body says', login, 503, { code: 'AUTHENTICATION_FAILED' }, [maintenance]],
  ['no body', login, 500, undefined, [unknownAtLogin]],
  ['one code', login, 422, { code: 'AUTHENTICATION_FAILED' }, [wrong]],
  ['a list of codes', login, 422, { code: 'X', errorCodes: ['EMAIL_MISSING', 'X'] }, [noEmail]],
  [
    'a list that the screen does not read',
    secondFactor,
    422,
    { code: 'TWO_FACTOR_AUTH_TOKEN_INVALID', errorCodes: ['EMAIL_MISSING'] },
    [wrongCode],
  ],
  [
    'faults of several fields, in their order',
    signup,
    422,
    { code: 'VALIDATION_ERROR', validationErrors: ['EMAIL_NOT_VALID', 'FULLNAME_MISSING'] },
    ['This email address is not valid.', 'Please enter your name.'],
  ],
  ['codes without a text', signup, 422, { code: 'VALIDATION_ERROR', validationErrors: ['X', 'Y'] }, [unknownAtSignup]],
  [
    'more tries than the service takes at a time',
    login,
    429,
    { code: 'TOO_MANY_ATTEMPTS' },
    ['Too many passwords are being tried right now. Please try again in a few seconds.'],
  ],
  ['a faulty list', login, 422, { code: 'VALIDATION_ERROR' }, [unknownAtLogin]],
  ['a code of the other kind', login, 422, { code: 'EMAIL_ALREADY_REGISTERED' }, [unknownAtLogin]],
  ['an account elsewhere that is taken', signup, 422, { code: 'PROVIDER_ID_ALREADY_REGISTERED' }, [unknownAtSignup]],
])('says what a refusal means: %s', (_name, reader, status, error, messages) => {
  // A row without an error gets no body at all, rather than a body with an empty error.
  expect(readFailure({ status, body: error && { error } }, reader)).toEqual({ kind: 'messages', messages });
});

// The second case hides the code behind another fault that has a text; the change of screen still
// wins over that text.
test.each([
  { code: 'ACTIVATION_REQUIRED' },
  { code: 'VALIDATION_ERROR', validationErrors: ['EMAIL_MISSING', 'ACTIVATION_REQUIRED'] },
])('an unconfirmed address leads to its own screen: %j', (error) => {
  expect(readFailure({ status: 422, body: { error } }, signup)).toEqual({ kind: 'activationRequired' });
});

test('codes without a text keep their place in a list', () => {
  // Here a gap stays as `undefined`, whereas `readFailure` drops it.
  expect(mapAuthenticateErrorCodesToMessages(['VALIDATION_ERROR', 'EMAIL_MISSING'])).toEqual([undefined, noEmail]);
  expect(mapAuthenticateErrorCodesToMessages()).toEqual([]);
  // On a plain object this name would find an inherited member; the lookup must find nothing.
  expect(mapRegisterErrorCodeToMessage('constructor')).toBeUndefined();
});
