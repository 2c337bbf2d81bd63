/*
 * Runs a form with one text field from submit to answer. A subclass gives the texts and the field
 * and decides in `submit` whether to call `send`, which makes the request and handles its result.
 * `#error` and `#isSending` are the state between the steps: the first is drawn below the field,
 * the second blocks a further submit until the answer is there. The field itself is no state but
 * is looked up in the drawn dialog, so `field` is null before the first draw.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { setBusy } from '../../kit/busy';
import type { API } from '../../sync/api/api';
import type { ApiResult } from '../../sync/service_types';
import { drawCloseButton } from '../common/dialog_parts';
import { PublicDialog } from './public_dialog';

export interface PublicFormOptions {
  entityManager: { getAPI(): API };
}

interface Texts {
  title: string;
  explanation: string;
  button: string;
  field: TemplateResult;
}

/** A dialog with one field, which is sent to the service. */
export abstract class PublicFormPopup extends PublicDialog {
  protected readonly api: API;
  #error = '';
  #isSending = false;

  constructor({ entityManager }: PublicFormOptions) {
    super();
    if (!entityManager) throw new Error('entityManager is required');
    this.api = entityManager.getAPI();
  }

  protected abstract texts(): Texts;
  /** Gets the text without white space around it. */
  protected abstract submit(text: string): void;

  protected override template(): TemplateResult {
    const { title, explanation, button, field } = this.texts();
    // `novalidate` turns off the checks of the browser, so errors appear only in the way this
    // class shows them.
    return html`<form class="modal public-form" novalidate @submit=${(event: SubmitEvent) => this.onSubmitForm(event)}>
      <header>
        <h2>${title}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">
        <p class="muted">${explanation}</p>
        <div class="field form-group">
          ${field}
          <span class="error" role="alert" ?hidden=${!this.#error}>
            ${this.#error ? html`<i class="icon-error"></i>${this.#error}` : nothing}
          </span>
        </div>
      </div>
      <footer><button class="btn btn-primary">${button}</button></footer>
    </form>`;
  }

  onSubmitForm(event: SubmitEvent): void {
    // Keeps the browser from sending the form itself and leaving the page.
    event.preventDefault();
    const { field } = this;
    // A submit while an answer is pending is dropped, so one request runs at a time.
    if (this.#isSending || !field) return;
    this.clearFormFieldStatus(field);
    // The old message goes before the new attempt, which may end in `markError` without a message.
    this.#tell('');
    this.submit(field.value.trim());
  }

  protected markError(): void {
    const { field } = this;
    if (!field) return;
    this.setFormFieldError(field);
    field.focus();
  }

  /** Waits for the answer; whatever is no success stands below the field, and the dialog stays open. */
  protected send(call: (done: (result: ApiResult) => void) => unknown, onSuccess: () => void): void {
    this.#setSending(true);
    call((result) => {
      // The visitor may have closed the dialog before the answer came; it is then ignored.
      if (this.isRemoved) return;
      this.#setSending(false);
      // Only 204 is a success; even a 200 would be shown as a failure.
      if (result.status === 204) {
        onSuccess();
        return;
      }
      this.markError();
      this.#tell(this.explainFailure(result));
    });
  }

  /**
   * Status 0 stands for a request that got no answer. A subclass can word the codes it knows and
   * leave the rest to this method.
   */
  protected explainFailure({ status }: ApiResult): string {
    return status === 0
      ? i18n.getSingular('Internet connection is required')
      : i18n.getSingular('An unknown error has occurred');
  }

  private get field(): HTMLInputElement | null {
    return this.el.querySelector('input');
  }

  #setSending(isSending: boolean): void {
    this.#isSending = isSending;
    const button = this.el.querySelector<HTMLElement>('footer .btn');
    if (button) setBusy(button, isSending);
  }

  #tell(error: string): void {
    this.#error = error;
    this.requestRender();
  }
}
