/*
 * Lists the team invites of a new account, lets the person join one team and then completes the
 * sign-up step. Joining runs apart from `submit`: each Join button calls `#join`, which keeps the
 * token of the joined team in `#joined`. `submit` looks at that state first and asks the server to
 * complete the step only if no team was joined and no join is under way. `#isJoining` keeps the
 * two paths from overlapping.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { TeamInvite } from '../../../../shared/protocol/routes';
import { whileBusy } from '../../../kit/busy';
import type { Service } from '../../../sync/api/service';
import type { ApiResult } from '../../../sync/service_types';
import { FormView } from '../form_view';
import type { Step, StepDone } from './step';

export interface JoinTeamOptions {
  service: Service;
  accountTeamInvites?: readonly TeamInvite[] | undefined;
}

const failures = { kind: 'registration', readsErrorCodes: true } as const;

/** Offers the teams that the new person was invited to. */
export class JoinTeam extends FormView<Record<never, never>> implements Step {
  readonly #service: Service;
  readonly #invites: readonly TeamInvite[];
  /**
   * Token of the joined team, undefined until the server has accepted a join. It also locks the
   * other invites, so one team at most is joined here.
   */
  #joined: string | undefined;
  #isJoining = false;

  constructor({ service, accountTeamInvites = [] }: JoinTeamOptions) {
    super();
    this.#service = service;
    this.#invites = accountTeamInvites;
    this.el.className = 'signup-step';
    this.render();
  }

  protected override template(): TemplateResult {
    const hasInvites = this.#invites.length > 0;
    // Settled means nothing is left to decide. With two invites and no join the button reads
    // "Continue without a team" and isn't primary; after a join, or with no invites, it is a
    // primary "Continue".
    const isSettled = !hasInvites || this.#joined !== undefined;
    const next = isSettled ? i18n.getSingular('Continue') : i18n.getSingular('Continue without a team');
    return html`<form novalidate>
      <h1>${hasInvites ? i18n.getSingular('Somebody is waiting for you') : i18n.getSingular('Everything is ready')}</h1>
      <p>
        ${
          hasInvites
            ? i18n.getSingular('Join a team to share its boards. You can also go on without one.')
            : i18n.getSingular('No team has invited you yet. You can join or found one at any time.')
        }
      </p>
      <ul class="team-invites" ?hidden=${!hasInvites}>
        ${this.#invites.map((invite) => this.#invite(invite))}
      </ul>
      <div class="form-messages"></div>
      ${this.sendButton(next, { isPrimary: isSettled })}
    </form>`;
  }

  /** Whoever has joined is through with this step already. */
  submit(done: StepDone): void {
    // The open join decides whether the step still needs completing, so the caller is turned back
    // until its answer is there.
    if (this.#isJoining) {
      done('joining');
      return;
    }
    if (this.#joined) {
      done(undefined, {});
      return;
    }
    this.clearMessages({ keepsPlace: true });
    this.setSending(true);
    this.#service.auth.completeSignupStep({ step: 'JOIN_TEAM' }, (result) => {
      if (this.isRemoved) return;
      // The form stays in its sending state on success, as the caller takes over from here. Only a
      // refusal unlocks it for another try.
      if (result.status === 200) {
        done(undefined, result.body ?? {});
        return;
      }
      this.setSending(false);
      this.showRefusal(result, failures);
      done('refused');
    });
  }

  #invite({ token, owner }: TeamInvite): TemplateResult {
    const isJoined = token === this.#joined;
    return html`<li>
      <span class="clip">${i18n.getSingular('The team of {{name}}', { name: owner.name })}</span>
      <button
        type="button"
        class="btn small"
        data-token=${token}
        ?disabled=${this.#joined !== undefined}
        @click=${({ currentTarget }: Event) => {
          if (currentTarget instanceof HTMLElement) void this.#join(token, currentTarget);
        }}
      >
        ${isJoined ? i18n.getSingular('Joined') : i18n.getSingular('Join')}
      </button>
    </li>`;
  }

  async #join(token: string, button: HTMLElement): Promise<void> {
    if (this.#isJoining) return;
    this.#isJoining = true;
    this.clearMessages({ keepsPlace: true });
    // The callback becomes a promise, so that `whileBusy` can hold the button busy until the
    // answer comes.
    const answer = new Promise<ApiResult>((resolve) => this.#service.auth.signupJoinTeam({ token }, resolve));
    const result = await whileBusy(button, answer);
    // Reset before the early returns below; otherwise a refused join would block further joins and
    // `submit`.
    this.#isJoining = false;
    if (this.isRemoved) return;
    if (result.status !== 204) {
      this.showRefusal(result, failures);
      return;
    }
    this.#joined = token;
    this.render();
    // Drawing anew disables the button that was clicked, so the focus goes on to the send button.
    // The child selector passes over the buttons inside the list.
    this.el.querySelector<HTMLElement>('form > .btn')?.focus();
  }
}
