import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { SignInAnswer } from '../../../shared/protocol/routes';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { Service } from '../../sync/api/service';
import type { EntityManager } from '../../sync/entity_manager';
import type { ApiResult } from '../../sync/service_types';

export interface AuthEvents {
  login: [answer: SignInAnswer];
  'two-factor-auth': [answer: SignInAnswer];
  signup: [answer: SignInAnswer];
}

export interface AuthOptions {
  el: HTMLElement;
  service: Service;
  entityManager: EntityManager<Service> | undefined;
}

interface Field {
  name: string;
  label: string;
  type: 'text' | 'email' | 'password';
  autocomplete: string;
}

/** A sign-in screen with nothing but its fields and one button. */
export abstract class AuthForm extends View<AuthEvents> {
  protected readonly service: Service;
  protected abstract readonly title: string;
  protected abstract readonly fields: readonly Field[];
  /** Where else one can go from here. */
  protected readonly otherWay: { label: string; contentId: string } | undefined;
  #message = '';
  #isBusy = false;

  constructor({ el, service }: AuthOptions) {
    super(el);
    this.service = service;
  }

  protected abstract send(values: Readonly<Record<string, string>>): void;

  /** Says what went wrong, unless the answer is a sign-in. */
  protected takeAnswer({ status, body }: ApiResult<SignInAnswer>): SignInAnswer | undefined {
    this.#isBusy = false;
    if (status === 200 && body?.authToken) return { ...body, authToken: body.authToken };
    const isRefused = status >= 400 && status < 500;
    this.#message = isRefused
      ? i18n.getSingular('Please check what you have entered.')
      : i18n.getSingular('Unable to connect to Zuvo. Please check your internet connection and try again.');
    this.requestRender();
    return undefined;
  }

  protected override template(): TemplateResult {
    const { otherWay } = this;
    return html`<form class="auth-form card" @submit=${(event: SubmitEvent) => this.#submit(event)}>
      <h1>${this.title}</h1>
      ${this.fields.map(
        ({ name, label, type, autocomplete }) =>
          html`<label class="field"
            >${label}<input class="input" name=${name} type=${type} autocomplete=${autocomplete} required
          /></label>`,
      )}
      ${this.#message ? html`<p class="messages" role="alert">${this.#message}</p>` : nothing}
      <button class="btn btn-primary" ?disabled=${this.#isBusy}>${this.title}</button>
      ${
        otherWay
          ? html`<button
              type="button"
              class="btn btn-quiet"
              @click=${() => Events.trigger('controller/load/view', otherWay.contentId)}
            >
              ${otherWay.label}
            </button>`
          : nothing
      }
    </form>`;
  }

  #submit(event: SubmitEvent): void {
    event.preventDefault();
    if (this.#isBusy || !(event.target instanceof HTMLFormElement)) return;
    this.#isBusy = true;
    this.#message = '';
    this.requestRender();
    const given = new FormData(event.target);
    const values = this.fields
      .map(({ name }) => [name, given.get(name)])
      .filter(([, value]) => typeof value === 'string');
    this.send(Object.fromEntries(values));
  }
}

export const emailField = (): Field => ({
  name: 'email',
  label: i18n.getSingular('Email'),
  type: 'email',
  autocomplete: 'email',
});
export const passwordField = (autocomplete: string): Field => ({
  name: 'password',
  label: i18n.getSingular('Password'),
  type: 'password',
  autocomplete,
});
