import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { type SignupStep, SignupSteps } from '../../../shared/protocol/fields/user';
import type { SignInAnswer, TeamInvite } from '../../../shared/protocol/routes';
import { Events } from '../../base/halvoran/events';
import { User } from '../../model/user';
import type { Service } from '../../sync/api/service';
import { actionLink, type AuthOptions, AuthScreen, languagePlace, logo } from './auth_screen';
import { marketingPanels } from './marketing_template';
import { AccountCreation } from './step/account_creation';
import { DataCollection } from './step/data_collection';
import { EmailConfirmation } from './step/email_confirmation';
import { JoinTeam } from './step/join_team';
import type { Step, StepData } from './step/step';

export interface SignupOptions extends AuthOptions {
  nextStep?: string | undefined;
  accountTeamInvites?: TeamInvite[] | undefined;
  zuvoPartnerId?: string | undefined;
}

export const usageTypes = { PERSONAL: 'PERSONAL', WORK: 'WORK', EDUCATION: 'EDUCATION' } as const;
export const educationTypes = { EDUCATOR: 'EDUCATOR', STUDENT: 'STUDENT' } as const;

const isStepType = (type: string | undefined): type is SignupStep =>
  type !== undefined && Object.hasOwn(SignupSteps, type);

/** Leads through the steps of a sign-up, one at a time. The service names the next one. */
export class Signup extends AuthScreen<{ signup: [answer: SignInAnswer] }> {
  readonly #service: Service;
  /** Set when the sign-up goes on after the sign-in: then the service tells by itself which step is next. */
  readonly #user: User | undefined;
  readonly #zuvoPartnerId: string | undefined;
  readonly #firstStep: string | undefined;
  #accountTeamInvites: TeamInvite[] | undefined;
  #nextType: string | undefined;
  #step: { type: SignupStep; view: Step } | undefined;
  /** The step whose form is being sent. */
  #submitted: Step | undefined;
  #panel = '';
  #content: TemplateResult | undefined;
  #isReversed = false;
  #isOver = false;

  constructor(options: SignupOptions) {
    super(options);
    const user = options.entityManager?.user;
    this.#service = options.service;
    this.#user = user;
    this.#zuvoPartnerId = options.zuvoPartnerId ?? user?.get('zuvoPartnerId') ?? undefined;
    this.#firstStep = user?.get('signupStep') ?? options.nextStep;
    this.#accountTeamInvites = options.accountTeamInvites;
    if (user) this.listenTo(user, 'change:signupStep', () => this.onChangeSignupStep());
  }

  override render(): this {
    const isFirst = !this.el.firstChild;
    super.render();
    if (isFirst) this.#start();
    return this;
  }

  /** A step that is on screen already stays as it is, with all that was typed. */
  renderStep(type?: string): void {
    const next = isStepType(type) ? type : SignupSteps.ACCOUNT_CREATION;
    if (this.#step?.type === next) return;
    this.removeView('signup-step');
    const view = this.addView('signup-step', this.#createStep(next));
    this.#step = { type: next, view };
    this.#showPanelOf(next);
    this.render();
    const form = view.el.querySelector('form');
    if (form) this.listenToDom(form, 'submit', (event) => this.onSubmitStepForm(event));
    // Only an element in the page takes the focus.
    form?.querySelector<HTMLElement>('input, select, textarea, button')?.focus();
    if (next !== SignupSteps.EMAIL_CONFIRMATION || this.#user) return;
    // Nobody tells this screen that the address is confirmed: the start finds out, once the person comes back from the mailbox.
    this.listenToDom(window, 'focus', () => this.#step?.view === view && this.#finish({}));
  }

  /** Sets the picture beside the steps. */
  readonly onChangeMarketingInformation = (panel: string, reverse = false): void => {
    const name = panel.toLowerCase();
    this.#panel = `${name}_image`.replaceAll('_', '-');
    this.#isReversed = reverse;
    this.#content = marketingPanels[name]?.() ?? this.#content;
    this.requestRender();
  };

  onSubmitStepForm(event: Event): void {
    event.preventDefault();
    const step = this.#step;
    if (!step || this.#submitted === step.view) return;
    this.#submitted = step.view;
    step.view.submit((error, data = {}) => {
      if (this.#submitted === step.view) this.#submitted = undefined;
      // The service may have led on meanwhile: the answer belongs to the step that was sent.
      if (error === undefined && !this.isRemoved && this.#step === step) this.#goOn(step.type, data);
    });
  }

  onChangeSignupStep(): void {
    const type = this.#user?.get('signupStep');
    if (type) void this.#prepareStep(type);
    else this.#finish({});
  }

  protected override template(): TemplateResult {
    const type = this.#step?.type ?? this.#firstStep;
    const isFirst = !type || type === SignupSteps.ACCOUNT_CREATION || type === SignupSteps.PARTNER_TERMS_AGREEMENT;
    return html`<div class="signin signup ${this.#isReversed ? 'row-reverse' : ''}">
      <figure class="own-colours">
        <div class="marketing-background ${this.#panel}"></div>
        <div class="marketing-content">${this.#content}</div>
      </figure>
      <main>
        ${isFirst ? logo() : ''}
        <div class="step">${this.slot('signup-step')}</div>
        ${
          this.#service.isAuthenticated()
            ? html`<p class="other-way">
                ${actionLink(i18n.getSingular('Logout'), () => Events.trigger('auth/logout'))}
              </p>`
            : ''
        }
        ${languagePlace()}
      </main>
    </div>`;
  }

  #start(): void {
    const badge = document.querySelector('#brand-badge');
    document.body.classList.add('auth-signup');
    badge?.classList.add('fixed-brand');
    this.own(() => {
      document.body.classList.remove('auth-signup');
      badge?.classList.remove('fixed-brand');
    });
    void this.#prepareStep(this.#firstStep);
  }

  /** Shows the step once all is there that it needs, unless another one was asked for meanwhile. */
  async #prepareStep(type: string | undefined): Promise<void> {
    this.#nextType = type;
    if (type === SignupSteps.JOIN_TEAM) await this.#maybeGetAccountTeamInvites();
    if (!this.isRemoved && this.#nextType === type) this.renderStep(type);
  }

  /** They come with the sign-in; a sign-up that is taken up again has to ask. */
  async #maybeGetAccountTeamInvites(): Promise<void> {
    const user = this.#user;
    if (this.#accountTeamInvites || !user?.get('signupStep')) return;
    await new Promise<void>((resolve) => {
      this.#service.auth.signupGetTeamInvites({ userId: user.id }, ({ status, body }) => {
        if (status === 200) this.#accountTeamInvites = body?.invites;
        else {
          const unknown = i18n.getSingular('An unknown error occurred. Please notify an Zuvo administrator.');
          console.error(body?.error?.errorText ?? unknown);
        }
        resolve();
      });
    });
  }

  #createStep(type: SignupStep): Step {
    const service = this.#service;
    switch (type) {
      case 'ACCOUNT_CREATION': {
        const view = new AccountCreation({ service, zuvoPartnerId: this.#zuvoPartnerId });
        view.on('socialAuthSignup', (answer) => this.#finish(answer));
        return view;
      }
      case 'PARTNER_TERMS_AGREEMENT':
        // Also for a partner who isn't named: the account exists, and its consent is missing.
        return new AccountCreation({ service, zuvoPartnerId: this.#zuvoPartnerId ?? '' });
      case 'DATA_COLLECTION': {
        const { onChangeMarketingInformation } = this;
        return new DataCollection({ onChangeMarketingInformation, usageTypes, educationTypes, service });
      }
      case 'EMAIL_CONFIRMATION':
        return new EmailConfirmation({ service });
      case 'JOIN_TEAM':
        return new JoinTeam({ service, accountTeamInvites: this.#accountTeamInvites });
    }
  }

  #showPanelOf(type: SignupStep): void {
    switch (type) {
      case 'ACCOUNT_CREATION':
      case 'PARTNER_TERMS_AGREEMENT':
        return this.onChangeMarketingInformation('ACCOUNT_CREATION', true);
      case 'DATA_COLLECTION': {
        const isEarlyAdopter = this.#user?.isEarlyAdopterType(User.EarlyAdopterTypes.TVL_JUN_2019);
        return this.onChangeMarketingInformation(isEarlyAdopter ? 'TVL_DATA_COLLECTION' : 'DATA_COLLECTION');
      }
      case 'EMAIL_CONFIRMATION':
        return this.onChangeMarketingInformation('email_confirmation');
      case 'JOIN_TEAM':
        return this.onChangeMarketingInformation('work');
    }
  }

  #goOn(type: SignupStep, data: StepData): void {
    switch (type) {
      case 'ACCOUNT_CREATION':
        this.#finish(data);
        break;
      case 'PARTNER_TERMS_AGREEMENT':
        this.#finish({ ...data, authToken: undefined });
        break;
      case 'JOIN_TEAM':
        this.#finish({});
        break;
      case 'DATA_COLLECTION':
      case 'EMAIL_CONFIRMATION':
        if (data.nextStep) void this.#prepareStep(data.nextStep);
        // With a signed-in user the service tells what follows. Without one only a start of the program finds out.
        else if (!this.#user) this.#finish({});
    }
  }

  /** Hands over to the controller, once. Without a token of its own the present one stays. */
  #finish({
    authToken,
    nextStep,
    accountTeamInvites,
    zuvoPartnerId,
  }: { [K in keyof StepData]: StepData[K] | undefined }): void {
    if (this.#isOver) return;
    this.#isOver = true;
    this.trigger('signup', {
      authToken: authToken ?? this.#service.authToken ?? '',
      ...(nextStep && { nextStep }),
      ...(accountTeamInvites && { accountTeamInvites }),
      ...(zuvoPartnerId && { zuvoPartnerId }),
    });
  }
}
