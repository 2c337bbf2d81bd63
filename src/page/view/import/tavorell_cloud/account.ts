import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { View } from '../../../base/halvoran/view';
import type { ShellEntityManager } from '../../app/contracts';
import { drawWaiting, needsSignIn, unexpectedError } from './cloud';

type State = { kind: 'asking' | 'unreachable' | 'signed-out' } | { kind: 'signed-in'; username: string };

/** The person's account in the cloud of Tavorell, or the form that signs in to it. */
export class CloudAccount extends View<{ 'event:view-mindmaps': [] }> {
  readonly #api: ReturnType<ShellEntityManager['getAPI']>;
  #state: State = { kind: 'asking' };
  #isBusy = false;
  #error = '';

  constructor(entityManager: ShellEntityManager) {
    super();
    this.el.className = 'cloud-account';
    this.#api = entityManager.getAPI();
    const request = this.#api.importTavorellCloudGetMindmaps((result) => {
      const username = result.body?.accountInfo?.username;
      if (result.status !== 200 && !needsSignIn(result)) this.#show({ kind: 'unreachable' }, unexpectedError());
      else this.#show(username === undefined ? { kind: 'signed-out' } : { kind: 'signed-in', username });
    });
    this.own(() => request.abort());
  }

  #show(state: State, error = '', isBusy = false): void {
    [this.#state, this.#error, this.#isBusy] = [state, error, isBusy];
    if (!this.isRemoved) this.render();
  }

  protected override template(): TemplateResult {
    const state = this.#state;
    return html`<h3>${i18n.getSingular('From Tavorell Cloud')}</h3>
      ${this.#error ? html`<p class="messages error" role="alert">${this.#error}</p>` : nothing}
      ${state.kind === 'asking' ? drawWaiting() : nothing}${state.kind === 'signed-out' ? this.#drawForm() : nothing}
      ${state.kind === 'signed-in' ? this.#drawAccount(state.username) : nothing}`;
  }

  #drawForm(): TemplateResult {
    return html`<form @submit=${(event: Event) => this.#signIn(event)}>
      <label class="field">
        <span class="label">${i18n.getSingular('Username')}</span>
        <input class="input" name="username" autocomplete="off" spellcheck="false" />
      </label>
      <label class="field">
        <span class="label">${i18n.getSingular('Password')}</span>
        <input class="input" name="password" type="password" autocomplete="off" />
      </label>
      <button type="submit" class="btn btn-primary ${this.#isBusy ? 'busy' : ''}">
        ${i18n.getSingular('Sign In')}
      </button>
    </form>`;
  }

  #drawAccount(username: string): TemplateResult {
    const mark = '\u{FFFC}';
    const [before, after] = i18n.getSingular('Signed in as {{userName}}', { userName: mark }).split(mark);
    return html`<div class="account">
      <p class="clip">${before}<strong>${username}</strong>${after}</p>
      <button
        type="button"
        class="btn btn-quiet sign-out ${this.#isBusy ? 'busy' : ''}"
        @click=${() => this.#signOut()}
      >
        ${i18n.getSingular('Sign Out')}
      </button>
      <button type="button" class="btn btn-primary view-mindmaps" @click=${() => this.trigger('event:view-mindmaps')}>
        ${i18n.getSingular('View Mind Maps')}
      </button>
    </div>`;
  }

  /** The password goes from its field into the request, and is kept nowhere. */
  #signIn(event: Event): void {
    event.preventDefault();
    if (this.#isBusy || !(event.target instanceof HTMLFormElement)) return;
    const { elements } = event.target;
    const typed = (name: string): string => {
      const field = elements.namedItem(name);
      return field instanceof HTMLInputElement ? field.value : '';
    };
    this.#show(this.#state, '', true);
    this.#api.importTavorellCloudLogin(
      { username: typed('username'), password: typed('password') },
      ({ status, body }) => {
        if (body?.error?.reasonCode === 'INCORRECT_USERNAME_OR_PASSWORD')
          this.#show(this.#state, i18n.getSingular('Incorrect username or password.'));
        else if (status !== 204)
          this.#show(this.#state, i18n.getSingular('An unexpected error occurred when logging in.'));
        else if (!this.isRemoved) this.trigger('event:view-mindmaps');
      },
    );
  }

  #signOut(): void {
    if (this.#isBusy) return;
    this.#show(this.#state, '', true);
    this.#api.importTavorellCloudLogout(({ status }) => {
      if (status !== 204) return this.#show(this.#state, unexpectedError());
      this.#show({ kind: 'signed-out' });
      this.el.querySelector('input')?.focus();
    });
  }
}
