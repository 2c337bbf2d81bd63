import { minuteMs } from '../../shared/days';
import { type SignupStep, SignupSteps } from '../../shared/protocol/fields/user';
import type { SignupRequest } from '../../shared/protocol/routes';
import { createPerson } from '../core/account';
import type { Core, Session } from '../core/core';
import { emailOf, typedEmailOf } from '../core/people';
import { notFound, Refusal } from '../core/refusal';
import type { Delivery } from '../core/work';
import { Guesses } from './guesses';
import { hashPassword, hashToken, isPassword, newToken, recoveryCodeOf, stepOfCode } from './secrets';

export interface Account {
  userId: string;
  password: string;
  marketingEmails: boolean;
  /** The authenticator app, once it is on. */
  appSecret?: string | undefined;
  /** The last code that was used counts no more. */
  lastAppStep?: number;
  /** Hashes of those that are left. */
  recoveryCodes?: string[];
}

/** A sign-in whose password was right. */
export interface SignIn {
  email: string;
  account: Account;
  /** By whom the wrong guesses so far are counted: not by the address alone. */
  guessedAs: string;
}

interface Token {
  userId: string;
  createdAt: string;
  /** Set for the tokens that carry a person to the account site. */
  expiresAt?: string;
  /** The hash of the sign-in from which the person went there. It ends with that. */
  signIn?: string | undefined;
  /** Kept, so that a client knows a sign-in that was ended from one that this service has never seen. */
  hasEnded?: true;
}

const oneTimeMs = minuteMs;

/** Accounts and sign-in tokens. Secrets lie in the store as hashes only. */
export class Accounts {
  readonly #core: Core;
  /** By address, or whatever else has a password. */
  readonly guesses = new Guesses();

  constructor(core: Core) {
    this.#core = core;
  }

  find(email: string): Account | undefined {
    const text = this.#core.storage.readRecord('account', email);
    return text ? (JSON.parse(text) as Account) : undefined;
  }

  /** The address under which the account stands, as typed or in its one form. */
  addressOf(given: string): string {
    const typed = typedEmailOf(given);
    return this.find(typed) ? typed : (emailOf(given) ?? typed);
  }

  save(email: string, account: Account): void {
    this.#core.storage.writeRecord('account', email, JSON.stringify(account));
  }

  async signUp(
    request: SignupRequest,
    signupStep: SignupStep | null,
    left: AbortSignal,
  ): Promise<{ userId: string; deliveries: Delivery[] }> {
    const { fullname, password, language, marketingEmails = false } = request;
    const email = emailOf(request.email);
    const faults = signupFaults({ fullname, email: request.email, password });
    if (email && this.find(this.addressOf(request.email))) faults.push('EMAIL_ALREADY_REGISTERED');
    if (faults.length || !email) throw validationError(faults);
    const hash = await hashPassword(password, left);
    // Somebody else may have taken the address meanwhile.
    if (this.find(email)) throw validationError(['EMAIL_ALREADY_REGISTERED']);
    return this.#core.storage.transaction(() => {
      const person = createPerson(this.#core, { fullname: fullname.trim(), email, language, signupStep });
      this.save(email, { userId: person.userId, password: hash, marketingEmails });
      return person;
    });
  }

  /** For whoever owns the data; no call leads here. Every sign-in of the account ends. */
  async setPassword(email: string, password: string): Promise<void> {
    const faults = passwordFaults(password);
    if (faults.length) throw validationError(faults);
    const hash = await hashPassword(password, new AbortController().signal);
    const { storage } = this.#core;
    storage.transaction(() => {
      const account = this.find(email);
      if (!account) throw notFound();
      this.save(email, { ...account, password: hash });
      for (const { key, text } of storage.findRecords('token', '')) {
        if ((JSON.parse(text) as Token).userId === account.userId) this.endSignIn(key);
      }
    });
  }

  /**
   * The account behind the address and password. The signal tells that the caller has left. The hash of a former sign-in shows that this
   * computer is one of the account's own: strangers who guess at the address, or at all, are not in its way.
   */
  async authenticate(givenEmail: string, password: string, left: AbortSignal, formerSignIn = ''): Promise<SignIn> {
    const missing = [...(givenEmail ? [] : ['EMAIL_MISSING']), ...(password ? [] : ['PASSWORD_MISSING'])];
    if (missing.length) throw validationError(missing);
    const email = this.addressOf(givenEmail);
    const known = this.find(email);
    const isOwn = known !== undefined && this.#record(formerSignIn)?.userId === known.userId;
    const name = isOwn ? `${email} ${formerSignIn}` : email;
    const isRight = await this.tryPassword(name, password, known?.password, left, isOwn ? known.userId : undefined);
    // Read only now: another sign-in may have spent a code meanwhile.
    const account = this.find(email);
    if (!account || !isRight) throw new Refusal(422, 'AUTHENTICATION_FAILED');
    return { email, account, guessedAs: name };
  }

  /** Whether the password is right. All who try it under the same name share their guesses. */
  tryPassword(
    name: string,
    password: string,
    stored: string | undefined,
    left: AbortSignal,
    ownerId?: string,
  ): Promise<boolean> {
    return this.guesses.judge(name, left, () => isPassword(password.slice(0, 1024), stored, left, ownerId));
  }

  /** Spends a code of the authenticator app; each counts once. */
  useAppCode(email: string, account: Account, code: string): boolean {
    const { appSecret, lastAppStep } = account;
    const step = appSecret && stepOfCode(appSecret, code.replaceAll(/\s/g, ''), Date.now(), lastAppStep);
    if (!step) return false;
    this.save(email, { ...account, lastAppStep: step });
    return true;
  }

  useRecoveryCode(email: string, account: Account, code: string): boolean {
    const hash = hashToken(recoveryCodeOf(code));
    const { recoveryCodes = [] } = account;
    if (!recoveryCodes.includes(hash)) return false;
    this.save(email, { ...account, recoveryCodes: recoveryCodes.filter((held) => held !== hash) });
    return true;
  }

  newToken(userId: string, lifeMs?: number, signIn?: string): string {
    const token = newToken();
    const now = Date.now();
    const record: Token = {
      userId,
      createdAt: new Date(now).toISOString(),
      ...(lifeMs && { expiresAt: new Date(now + lifeMs).toISOString(), signIn }),
    };
    this.#core.storage.writeRecord('token', hashToken(token), JSON.stringify(record));
    return token;
  }

  newOneTimeToken = ({ userId, tokenHash }: Session): string => this.newToken(userId, oneTimeMs, tokenHash);

  /** Who holds the token. One that expires is for the account site and signs nobody in here. */
  sessionOf(token: string | undefined): Session | undefined {
    if (!token) return undefined;
    const tokenHash = hashToken(token);
    const held = this.#token(tokenHash);
    return held && !held.expiresAt ? { userId: held.userId, tokenHash } : undefined;
  }

  isValid = (tokenHash: string | undefined): boolean => tokenHash !== undefined && this.#token(tokenHash) !== undefined;

  /** Whose visit to the account site the token stands for, and from which sign-in. */
  visitOf(token: string): Session | undefined {
    const { userId = '', expiresAt = '', signIn } = this.#token(hashToken(token)) ?? {};
    const goesOn = expiresAt > new Date().toISOString() && (signIn === undefined || this.isValid(signIn));
    return goesOn ? { userId, tokenHash: signIn } : undefined;
  }

  /** Changes a token that is good for one use within a minute into one for a visit of the account site. */
  beginVisit(token: string, lifeMs: number): string | undefined {
    const visit = this.visitOf(token);
    if (!visit) return undefined;
    this.revoke(hashToken(token));
    return this.newToken(visit.userId, lifeMs, visit.tokenHash);
  }

  endSignIn(tokenHash: string): void {
    const held = this.#token(tokenHash);
    if (held) this.#core.storage.writeRecord('token', tokenHash, JSON.stringify({ ...held, hasEnded: true }));
  }

  hasEnded(token: string | undefined): boolean {
    return token !== undefined && this.#record(hashToken(token))?.hasEnded === true;
  }

  revoke(tokenHash: string): void {
    this.#core.storage.writeRecord('token', tokenHash, undefined);
  }

  #token(hash: string): Token | undefined {
    const held = this.#record(hash);
    return held?.hasEnded ? undefined : held;
  }

  /** Also of a sign-in that has ended. */
  #record(hash: string): Token | undefined {
    const text = this.#core.storage.readRecord('token', hash);
    return text ? (JSON.parse(text) as Token) : undefined;
  }
}

const validationError = (validationErrors: string[]): Refusal =>
  new Refusal(422, 'VALIDATION_ERROR', { validationErrors });

function signupFaults({ fullname, email, password }: Pick<SignupRequest, 'fullname' | 'email' | 'password'>): string[] {
  const faults: string[] = [];
  if (!fullname.trim()) faults.push('FULLNAME_MISSING');
  if (fullname.trim().length > 127) faults.push('FULLNAME_TOO_LONG');
  if (!email.trim()) faults.push('EMAIL_MISSING');
  else if (!emailOf(email)) faults.push('EMAIL_NOT_VALID');
  return [...faults, ...passwordFaults(password)];
}

function passwordFaults({ length }: string): string[] {
  if (length === 0) return ['PASSWORD_MISSING'];
  if (length < 8) return ['PASSWORD_TOO_SHORT'];
  return length > 1024 ? ['PASSWORD_TOO_LONG'] : [];
}

export const isSignupStep = (step: string | undefined): step is SignupStep =>
  step !== undefined && Object.hasOwn(SignupSteps, step);
