import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { type FailureReader, readFailure } from '../../base/auth/error_messages';
import { removeAllErrorsAndMessages, showFormMessage } from '../../base/form/util';
import type { EventsOf } from '../../base/halvoran/emitter';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { ApiResult } from '../../sync/service_types';

function keepPlace(area: HTMLElement, isKept: boolean): void {
  area.style.minHeight = isKept ? `${area.offsetHeight}px` : '';
  area.classList.toggle('keeps-place', isKept);
}

/** Before sign-in every form tells in its own lines what went wrong: the template has an empty `.form-messages` for them. */
export abstract class FormView<X extends EventsOf<X>> extends View<X> {
  #isSending = false;

  constructor(el?: HTMLElement) {
    super(el);
    // Other ways to sign in are offered once the service has named them.
    this.listenTo(Events, 'abilities:changed', () => this.requestRender());
  }

  protected get isSending(): boolean {
    return this.#isSending;
  }

  protected setSending(isSending: boolean): void {
    this.#isSending = isSending;
    this.requestRender();
  }

  /** Sends the form, and says so while the request runs. */
  protected sendButton(label: string, { isPrimary = true } = {}): TemplateResult {
    return html`<button class="btn ${isPrimary ? 'btn-primary' : ''} large wide" aria-disabled=${this.#isSending}>
      ${this.#isSending ? i18n.getSingular('Loading ...') : label}
    </button>`;
  }

  showError(message: string): void {
    const area = this.#area;
    if (!area) return;
    keepPlace(area, false);
    showFormMessage(area, message);
  }

  /** While a request runs, the place of the old messages stays, so that nothing moves. */
  protected clearMessages({ keepsPlace = false } = {}): void {
    const area = this.#area;
    if (area) keepPlace(area, keepsPlace && area.firstChild !== null);
    removeAllErrorsAndMessages(this.el);
  }

  /** For every answer that is no success. Nobody mends a refused password or code: `secret` names the field to fill anew. */
  protected showRefusal(result: ApiResult, reader: FailureReader, secret?: string): void {
    if (result.status !== 0) {
      this.displayError(result, reader);
      if (secret && result.status < 500) this.#askAnew(secret);
      return;
    }
    this.showError(i18n.getSingular('Unable to connect to Zuvo. Please check that you are connected to the internet.'));
  }

  protected displayError(result: ApiResult, reader: FailureReader): void {
    const failure = readFailure(result, reader);
    if (failure.kind === 'activationRequired') {
      const source = reader.kind === 'signIn' ? 'LOGIN' : 'SIGNUP';
      Events.trigger('controller/load/view', 'activation-required', { source });
      return;
    }
    for (const message of failure.messages) this.showError(message);
  }

  #askAnew(name: string): void {
    const field = this.el.querySelector<HTMLInputElement>(`input[name="${name}"]`);
    // Another field may be in work already.
    if (!field || (document.activeElement !== field && document.activeElement instanceof HTMLInputElement)) return;
    field.focus();
    field.select();
  }

  get #area(): HTMLElement | null {
    return this.el.querySelector('.form-messages');
  }
}
