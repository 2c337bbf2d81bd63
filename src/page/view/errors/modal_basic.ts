/*
 * Shows an alert dialog with an icon, a title, a message and one button that closes it. The
 * constructor tells Dialog to put the focus on that button, then checks and keeps the content for
 * the template. The title is drawn as plain text, whereas the body is sanitized and drawn as HTML.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Dialog } from '../../base/overlay/dialog';
import { drawHtml } from '../../base/text/draw_html';
import { sanitizeHtml } from '../../base/text/sanitize';

export interface ModalBasicOptions {
  title: string;
  /** HTML */
  body: string;
  /**
   * The end of the icon's class name, 'error' when left out.
   */
  icon?: string;
}

/** Tells that something can't be shown. */
export class ModalBasic extends Dialog {
  readonly #title: string;
  readonly #body: string;
  readonly #icon: string;
  /** Off when other content takes its place: then nobody is to be led anywhere. */
  triggerOnClose = true;

  constructor({ title, body, icon = 'error' }: ModalBasicOptions) {
    super({ isAlert: true, focus: '.btn-primary' });
    // Refuses values that get past the types, such as undefined; an empty string is accepted.
    if (typeof title !== 'string') throw new Error('title is required');
    if (typeof body !== 'string') throw new Error('body is required');
    this.#title = title;
    this.#body = body;
    this.#icon = icon;
  }

  setTriggerOnClose(shouldTrigger: boolean): void {
    this.triggerOnClose = shouldTrigger;
  }

  protected override template(): TemplateResult {
    return html`<div class="modal alert" id="modal-error-basic">
      <span class="sign gone"><i class="icon-${this.#icon}"></i></span>
      <h2 class="modal-title">${this.#title}</h2>
      <p class="modal-body">${drawHtml(sanitizeHtml(this.#body))}</p>
      <div class="actions">
        <button type="button" class="btn btn-primary" @click=${() => this.close()}>
          ${i18n.getSingular('Go to My Planner')}
        </button>
      </div>
    </div>`;
  }
}
