import { minuteMs } from '../../shared/days';
import { type SignupStep, SignupSteps } from '../../shared/protocol/fields/user';
import type { SignupRequest } from '../../shared/protocol/routes';
import { createPerson } from '../core/account';
import type { Core, Session } from '../core/core';
import { emailOf } from '../core/people';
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

interface Token {
  userId: string;
  createdAt: string;
  /** Set for the tokens that carry a person to the account site. */
  expiresAt?: string;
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
    if (email && this.find(email)) faults.push('EMAIL_ALREADY_REGISTERED');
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

  /** The account behind the address and password. The signal tells that the caller has left. */
  async authenticate(
    givenEmail: string,
    password: string,
    left: AbortSignal,
  ): Promise<{ email: string; account: Account }> {
    const missing = [...(givenEmail ? [] : ['EMAIL_MISSING']), ...(password ? [] : ['PASSWORD_MISSING'])];
    if (missing.length) throw validationError(missing);
    const email = givenEmail.trim().toLowerCase();
    const isRight = await this.tryPassword(email, password, this.find(email)?.password, left);
    // Read only now: another sign-in may have spent a code meanwhile.
    const account = this.find(email);
    if (!account || !isRight) throw new Refusal(422, 'AUTHENTICATION_FAILED');
    return { email, account };
  }

  /** Whether the password is right. All who try it under the same name share their guesses. */
  tryPassword(name: string, password: string, stored: string | undefined, left: AbortSignal): Promise<boolean> {
    return this.guesses.judge(name, left, () => isPassword(password.slice(0, 1024), stored, left));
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

  newToken(userId: string, lifeMs?: number): string {
    const token = newToken();
    const now = Date.now();
    const record: Token = {
      userId,
      createdAt: new Date(now).toISOString(),
      ...(lifeMs && { expiresAt: new Date(now + lifeMs).toISOString() }),
    };
    this.#core.storage.writeRecord('token', hashToken(token), JSON.stringify(record));
    return token;
  }

  newOneTimeToken = (userId: string): string => this.newToken(userId, oneTimeMs);

  /** Who holds the token. One that expires is for the account site and signs nobody in here. */
  sessionOf(token: string | undefined): Session | undefined {
    if (!token) return undefined;
    const tokenHash = hashToken(token);
    const held = this.#token(tokenHash);
    return held && !held.expiresAt ? { userId: held.userId, tokenHash } : undefined;
  }

  isValid = (tokenHash: string | undefined): boolean => tokenHash !== undefined && this.#token(tokenHash) !== undefined;

  /** Whose visit to the account site the token stands for. */
  visitorOf(token: string): string | undefined {
    const held = this.#token(hashToken(token));
    return held?.expiresAt && held.expiresAt > new Date().toISOString() ? held.userId : undefined;
  }

  /** Spends a token that is good for one use within a minute. */
  useOneTimeToken(token: string): string | undefined {
    const hash = hashToken(token);
    const held = this.#token(hash);
    if (!held?.expiresAt) return undefined;
    this.revoke(hash);
    return held.expiresAt > new Date().toISOString() ? held.userId : undefined;
  }

  endSignIn(tokenHash: string): void {
    const held = this.#token(tokenHash);
    if (held) this.#core.storage.writeRecord('token', tokenHash, JSON.stringify({ ...held, hasEnded: true }));
  }

  hasEnded(token: string | undefined): boolean {
    const text = token && this.#core.storage.readRecord('token', hashToken(token));
    return Boolean(text && (JSON.parse(text) as Token).hasEnded);
  }

  revoke(tokenHash: string): void {
    this.#core.storage.writeRecord('token', tokenHash, undefined);
  }

  #token(hash: string): Token | undefined {
    const text = this.#core.storage.readRecord('token', hash);
    const held = text ? (JSON.parse(text) as Token) : undefined;
    return held?.hasEnded ? undefined : held;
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
