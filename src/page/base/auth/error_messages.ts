/*
 * Turns error codes of the sign-in service into translated texts and decides what a screen shows
 * after a refusal. Codes are looked up in one of two tables, for signing in or for registering,
 * since the same code can need different words in each. `readFailure` ties this together: it picks
 * the codes that count out of the answer, maps them through the table of the given kind and falls
 * back to a general message. Tables are built anew at each lookup, so texts follow the language
 * set at that moment.
 */
import { i18n } from '../../../shared/i18n/current';
import type { ApiResult } from '../../sync/service_types';

/**
 * Makes an object in which each code is both key and value, so that `tableOf('A').A` is 'A' with
 * that literal as its type. The cast is needed because `Object.fromEntries` forgets which keys it
 * was given.
 */
const tableOf = <C extends string>(...codes: C[]): { readonly [K in C]: K } =>
  Object.fromEntries(codes.map((code) => [code, code])) as { [K in C]: K };

/** What the service says when somebody can't sign in. */
export const authenticateErrorCodes = tableOf(
  'AUTHENTICATION_FAILED',
  'EMAIL_MISSING',
  'PASSWORD_MISSING',
  'ACCOUNT_AUTH_TYPE_IS_GOOGLE',
  'ACCOUNT_AUTH_TYPE_IS_FACEBOOK',
  'ACCOUNT_AUTH_TYPE_IS_APPLE',
  'ACCOUNT_AUTH_TYPE_IS_GOOGLE_OR_FACEBOOK',
  'USER_PARTIALLY_MIGRATED',
  'PROVIDER_INVITE_EMAIL_MISMATCH_GOOGLE',
  'PROVIDER_INVITE_EMAIL_MISMATCH_FACEBOOK',
  'PROVIDER_INVITE_EMAIL_MISMATCH_APPLE',
  'NO_HALVORAN_ACCOUNT_REGISTERED_FOR_GOOGLE_ACCOUNT',
  'NO_HALVORAN_ACCOUNT_REGISTERED_FOR_FACEBOOK_ACCOUNT',
  'NO_HALVORAN_ACCOUNT_REGISTERED_FOR_APPLE_ACCOUNT',
  'TWO_FACTOR_AUTH_TOKEN_INVALID',
  'TWO_FACTOR_AUTH_RECOVERY_CODE_INVALID',
  'ACTIVATION_REQUIRED',
  'TOO_MANY_ATTEMPTS',
  'UNKNOWN_ERROR',
  /** Only says that the codes stand in `validationErrors`. */
  'VALIDATION_ERROR',
);

/** What the service says when somebody can't register. */
export const registerErrorCodes = tableOf(
  'FULLNAME_MISSING',
  'FULLNAME_TOO_LONG',
  'PASSWORD_MISSING',
  'PASSWORD_TOO_SHORT',
  'PASSWORD_TOO_LONG',
  'EMAIL_MISSING',
  'EMAIL_NOT_VALID',
  'EMAIL_ALREADY_REGISTERED',
  'PROVIDER_ID_ALREADY_REGISTERED',
  'PROVIDER_EMAIL_MISSING',
  'APPLE_EMAIL_MISSING',
  'PROVIDER_INVITE_EMAIL_MISMATCH_GOOGLE',
  'PROVIDER_INVITE_EMAIL_MISMATCH_FACEBOOK',
  'PROVIDER_INVITE_EMAIL_MISMATCH_APPLE',
  'ACTIVATION_REQUIRED',
  'PASSWORD_MUST_CONTAIN_SPECIFIC_CHARACTERS',
  'TOO_MANY_ATTEMPTS',
  'UNKNOWN_ERROR',
);

/** The service takes only so many passwords at a time. Nobody is locked out. */
export const tooManyAttempts = (): string =>
  i18n.getSingular('Too many passwords are being tried right now. Please try again in a few seconds.');

/**
 * A map and not a plain object, because codes come from outside: a code such as 'constructor'
 * would otherwise find something inherited instead of nothing.
 */
type Messages = ReadonlyMap<string, string>;
const messageTable = (messages: Readonly<Record<string, string>>): Messages => new Map(Object.entries(messages));

/** Made when asked for: the language is known only after this module is loaded. */
const authenticateMessageMap = (): Messages =>
  messageTable({
    AUTHENTICATION_FAILED: i18n.getSingular('This email address and password do not match an account.'),
    EMAIL_MISSING: i18n.getSingular('Please enter your email address.'),
    PASSWORD_MISSING: i18n.getSingular('Please enter your password.'),
    ACCOUNT_AUTH_TYPE_IS_GOOGLE: i18n.getSingular('This account signs in with Google. Please use the Google button.'),
    ACCOUNT_AUTH_TYPE_IS_FACEBOOK: i18n.getSingular(
      'This account signs in with Facebook. Please use the Facebook button.',
    ),
    ACCOUNT_AUTH_TYPE_IS_APPLE: i18n.getSingular('This account signs in with Apple. Please use the Apple button.'),
    ACCOUNT_AUTH_TYPE_IS_GOOGLE_OR_FACEBOOK: i18n.getSingular(
      'This account signs in with Google or Facebook. Please use one of these buttons.',
    ),
    USER_PARTIALLY_MIGRATED: i18n.getSingular(
      'Your account is still being moved. Please try again later, or contact our support.',
    ),
    ...inviteMismatches(),
    NO_HALVORAN_ACCOUNT_REGISTERED_FOR_GOOGLE_ACCOUNT: i18n.getSingular(
      'There is no Zuvo account for this Google account. Please sign up first.',
    ),
    NO_HALVORAN_ACCOUNT_REGISTERED_FOR_FACEBOOK_ACCOUNT: i18n.getSingular(
      'There is no Zuvo account for this Facebook account. Please sign up first.',
    ),
    NO_HALVORAN_ACCOUNT_REGISTERED_FOR_APPLE_ACCOUNT: i18n.getSingular(
      'There is no Zuvo account for this Apple account. Please sign up first.',
    ),
    TWO_FACTOR_AUTH_TOKEN_INVALID: i18n.getSingular('This verification code is not right. Please try again.'),
    TWO_FACTOR_AUTH_RECOVERY_CODE_INVALID: i18n.getSingular('This recovery code is not right. Please try again.'),
    ACTIVATION_REQUIRED: i18n.getSingular('Please confirm your email address first.'),
    TOO_MANY_ATTEMPTS: tooManyAttempts(),
    UNKNOWN_ERROR: i18n.getSingular('We could not log you in. Please wait a few minutes and try again.'),
  });

/**
 * Like the table for signing in, a function, so that no text is translated while the module loads.
 */
const registerMessageMap = (): Messages => {
  // Used for two codes: an account elsewhere that is already taken gets the same general words as
  // an unknown error.
  const unknownError = i18n.getSingular('We could not create your account. Please wait a few minutes and try again.');
  return messageTable({
    FULLNAME_MISSING: i18n.getSingular('Please enter your name.'),
    FULLNAME_TOO_LONG: i18n.getSingular('This name is too long.'),
    PASSWORD_MISSING: i18n.getSingular('Please choose a password.'),
    PASSWORD_TOO_SHORT: i18n.getSingular('This password is too short. It needs at least 8 characters.'),
    PASSWORD_TOO_LONG: i18n.getSingular('This password is too long.'),
    EMAIL_MISSING: i18n.getSingular('Please enter your email address.'),
    EMAIL_NOT_VALID: i18n.getSingular('This email address is not valid.'),
    EMAIL_ALREADY_REGISTERED: i18n.getSingular('There is already an account with this email address.'),
    PROVIDER_ID_ALREADY_REGISTERED: unknownError,
    PROVIDER_EMAIL_MISSING: i18n.getSingular(
      'Your account there has no email address. Please sign up with an email address and a password.',
    ),
    APPLE_EMAIL_MISSING: i18n.getSingular(
      'Apple did not give us your email address. Please sign up with an email address and a password.',
    ),
    ...inviteMismatches(),
    ACTIVATION_REQUIRED: i18n.getSingular('Please confirm your email address first.'),
    PASSWORD_MUST_CONTAIN_SPECIFIC_CHARACTERS: i18n.getSingular(
      'This password is too simple. Please mix capital letters, small letters and numbers.',
    ),
    TOO_MANY_ATTEMPTS: tooManyAttempts(),
    UNKNOWN_ERROR: unknownError,
  });
};

/**
 * Shared by both tables, which spread it in. It is called while a table is being built, so its
 * texts are in the same language as the rest.
 */
function inviteMismatches(): Record<string, string> {
  return {
    PROVIDER_INVITE_EMAIL_MISMATCH_GOOGLE: i18n.getSingular(
      'You were invited under another email address than that of your Google account.',
    ),
    PROVIDER_INVITE_EMAIL_MISMATCH_FACEBOOK: i18n.getSingular(
      'You were invited under another email address than that of your Facebook account.',
    ),
    PROVIDER_INVITE_EMAIL_MISMATCH_APPLE: i18n.getSingular(
      'You were invited under another email address than that of your Apple account.',
    ),
  };
}

/** Nothing for a code without a message of its own. */
export const mapAuthenticateErrorCodeToMessage = (code: string): string | undefined =>
  authenticateMessageMap().get(code);
/**
 * The result has the same length and order as `codes`, with `undefined` where a code has no text,
 * so a caller can match texts to codes by position. No argument gives an empty list.
 */
export const mapAuthenticateErrorCodesToMessages = (codes: readonly string[] = []): (string | undefined)[] =>
  codes.map((code) => mapAuthenticateErrorCodeToMessage(code));
/**
 * Nothing for a code that only the other table knows, just as for an unknown one.
 */
export const mapRegisterErrorCodeToMessage = (code: string): string | undefined => registerMessageMap().get(code);
export const mapRegisterErrorCodesToMessages = (codes: readonly string[] = []): (string | undefined)[] =>
  codes.map((code) => mapRegisterErrorCodeToMessage(code));

export interface FailureReader {
  /**
   * Chooses the table of messages, and with it the wording of the fallback.
   */
  kind: 'signIn' | 'registration';
  /** Whether codes in `errorCodes` count, too. */
  readsErrorCodes: boolean;
}

/**
 * `messages` holds at least one entry, so a screen can show the first without checking.
 */
export type AuthFailure = { kind: 'activationRequired' } | { kind: 'messages'; messages: string[] };

/** What a screen does about an answer that is neither a success nor a lost connection. */
export function readFailure(
  { status, body }: Pick<ApiResult, 'status' | 'body'>,
  { kind, readsErrorCodes }: FailureReader,
): AuthFailure {
  // Comes before the body is looked at: during maintenance a code in it, even one for a wrong
  // password, must not be shown.
  if (status === 503) {
    const text = i18n.getSingular('Zuvo is offline for maintenance. Please check back later.');
    return { kind: 'messages', messages: [text] };
  }
  // A missing body or error ends up as an empty code and no lists. `errorCodes` gets no default,
  // because below its absence means that `code` is used instead.
  const { code = '', validationErrors = [], errorCodes } = body?.error ?? {};
  // These names serve registration as well; `VALIDATION_ERROR` stands only in the table for
  // signing in.
  const { ACTIVATION_REQUIRED, VALIDATION_ERROR, UNKNOWN_ERROR } = authenticateErrorCodes;
  // One such code among several faults is enough, and the other faults are then not reported.
  // `errorCodes` is not searched here.
  if ([code, ...validationErrors].includes(ACTIVATION_REQUIRED)) return { kind: 'activationRequired' };
  // Three sources in order: the validation list if `code` points to it, then `errorCodes` if this
  // reader heeds them and they are there, else `code` alone. With `code` 'X' and `errorCodes`
  // ['EMAIL_MISSING', 'X'], a reader that heeds them gets both codes, and any other gets ['X']. An
  // empty `errorCodes` still counts as there and leads to the fallback.
  const codes = code === VALIDATION_ERROR ? validationErrors : ((readsErrorCodes ? errorCodes : undefined) ?? [code]);
  const messageOf = kind === 'signIn' ? mapAuthenticateErrorCodeToMessage : mapRegisterErrorCodeToMessage;
  // Codes without a text drop out and the rest keep their order: ['EMAIL_MISSING', 'X'] leaves one
  // message.
  const messages = codes.map(messageOf).filter((message) => message !== undefined);
  // When nothing is left, as with no body or only unknown codes, the general message of this kind
  // stands in. Both tables contain `UNKNOWN_ERROR`, so the empty string is there for the type
  // alone; removing that entry from a table would make the message blank.
  return { kind: 'messages', messages: messages.length ? messages : [messageOf(UNKNOWN_ERROR) ?? ''] };
}
