import { updatePatch } from '../../shared/derive/change';
import type { SignInAnswer, TeamInvite } from '../../shared/protocol/routes';
import { notAvailable, Refusal } from '../core/refusal';
import { joinTeam, teamInvites } from '../core/team';
import { type Account, type Accounts, isSignupStep, type SignIn } from './accounts';
import type { CallContext, Handlers } from './call';
import type { Streams } from './streams';

/** Shown while the screen is only being tried and nobody has invited the new person. */
const sampleInvite: TeamInvite = { token: 'sample', owner: { name: 'Sample team' } };

function invitesFor({ core, settings }: CallContext, userId: string): TeamInvite[] {
  const invites = teamInvites(core.work({ userId }));
  return invites.length === 0 && settings.signupSteps.includes('JOIN_TEAM') ? [sampleInvite] : invites;
}

/** The sign-up step after this one; none when sign-up is over. Whoever was invited is asked to join: no other way leads into a team. */
function stepAfter(call: CallContext, userId: string, step?: string): string | undefined {
  const joining = step === 'JOIN_TEAM' || invitesFor(call, userId).length > 0 ? ['JOIN_TEAM'] : [];
  const steps = [...new Set([...call.settings.signupSteps, ...joining])];
  return steps[step === undefined ? 0 : steps.indexOf(step) + 1];
}

function setStep(call: CallContext, userId: string, step: string | undefined): void {
  const patches = [updatePatch('signupStep', isSignupStep(step) ? step : null)];
  call.push(call.core.change({ userId }, (work) => work.update('USER', userId, patches)));
}

function moveOn(call: CallContext): { nextStep?: string } {
  const { core, session } = call;
  const { userId } = session;
  const step = core.work(session).require('USER', userId).signupStep;
  const next = step ? stepAfter(call, userId, step) : undefined;
  setStep(call, userId, next);
  return next === undefined ? {} : { nextStep: next };
}

export function authHandlers(accounts: Accounts, streams: Streams): Handlers {
  const signedIn = (call: CallContext, userId: string): SignInAnswer => {
    const { signupStep } = call.core.work({ userId }).require('USER', userId);
    return {
      authToken: accounts.newToken(userId),
      ...(signupStep && { nextStep: signupStep }),
      // Also before the step that shows them: it may follow without another sign-in.
      ...(signupStep && { accountTeamInvites: invitesFor(call, userId) }),
    };
  };
  /** What a sign-in has begun with, and each of its steps brings again. */
  const authenticate = ({ values, left }: CallContext): Promise<SignIn> =>
    accounts.authenticate(
      values.text('email'),
      values.text('password'),
      left,
      values.optionalText('formerSignIn')?.slice(0, 64),
    );
  const secondStep =
    (isRight: (email: string, account: Account, code: string) => boolean, name: string, fault: string) =>
    async (call: CallContext): Promise<SignInAnswer> => {
      const { email, account, guessedAs } = await authenticate(call);
      accounts.guesses.countCode(email);
      if (!account.appSecret || !isRight(email, account, call.values.text(name))) throw new Refusal(422, fault);
      accounts.guesses.forgetCodes(email);
      accounts.guesses.forget(guessedAs);
      return signedIn(call, account.userId);
    };
  const notHere = (): never => {
    throw new Refusal(501, 'UNKNOWN_ERROR');
  };

  return {
    signup: async (call) => {
      const { values } = call;
      const [first] = call.settings.signupSteps;
      const { userId, deliveries } = await accounts.signUp(
        {
          fullname: values.text('fullname'),
          email: values.text('email'),
          password: values.text('password'),
          ...(values.has('language') && { language: values.text('language') }),
          marketingEmails: values.flag('marketingEmails'),
        },
        isSignupStep(first) ? first : null,
        call.left,
      );
      call.push(deliveries);
      if (!first && invitesFor(call, userId).length > 0) setStep(call, userId, 'JOIN_TEAM');
      return signedIn(call, userId);
    },
    login: async (call) => {
      const { account, guessedAs } = await authenticate(call);
      if (account.appSecret) return { twoFactorAuthFactor: 'APP' };
      accounts.guesses.forget(guessedAs);
      return signedIn(call, account.userId);
    },
    twoFactorAuth: secondStep(
      (email, account, code) => accounts.useAppCode(email, account, code),
      'token',
      'TWO_FACTOR_AUTH_TOKEN_INVALID',
    ),
    twoFactorAuthRecovery: secondStep(
      (email, account, code) => accounts.useRecoveryCode(email, account, code),
      'code',
      'TWO_FACTOR_AUTH_RECOVERY_CODE_INVALID',
    ),
    resendTwoFactorAuthCode: async (call) => {
      await authenticate(call);
      // The app shows a new code by itself.
      return undefined;
    },
    logout: ({ session }) => {
      if (session.tokenHash) {
        accounts.endSignIn(session.tokenHash);
        streams.endByToken(session.tokenHash);
      }
      return undefined;
    },
    oneTimeAuth: ({ session }) => ({ authToken: accounts.newOneTimeToken(session) }),
    submitDataCollection: (call) => {
      const { core, session, values, push } = call;
      const jobTitle = values.has('jobTitle') ? values.text('jobTitle').trim().slice(0, 127) : '';
      const patches = [updatePatch('jobTitle', jobTitle)];
      if (jobTitle) push(core.change(session, (work) => work.update('USER', session.userId, patches)));
      return moveOn(call);
    },
    acceptPartnerTerms: moveOn,
    // No letter leaves this machine: an address counts as confirmed.
    completeSignupStep: (call) => {
      const { core, session, values } = call;
      const { signupStep } = core.work(session).require('USER', session.userId);
      if (signupStep === values.text('step')) return moveOn(call);
      return signupStep ? { nextStep: signupStep } : {};
    },
    signupGetTeamInvites: (call) => ({ invites: invitesFor(call, call.session.userId) }),
    signupJoinTeam: (call) => {
      const { core, session, values, push } = call;
      const token = values.text('token');
      if (token !== sampleInvite.token) push(core.change(session, (work) => joinTeam(work, token)));
      moveOn(call);
      return undefined;
    },
    nativeLogin: notHere,
    nativeSignup: notHere,
    getGooglePickerToken: () => {
      throw notAvailable();
    },
  };
}
