import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';

/** A dialog closes by it without a listener. */
export const drawCloseButton = (close?: () => unknown): TemplateResult =>
  html`<button type="button" class="btn btn-quiet btn-icon close" title=${i18n.getSingular('Close')} @click=${close}>
    <i class="icon-close"></i>
  </button>`;

export const drawCancelButton = (): TemplateResult =>
  html`<button type="button" class="btn btn-quiet close">${i18n.getSingular('Cancel')}</button>`;

/** A listener for the "submit" of a form that sends nothing by itself. */
export const onSubmit =
  (run: () => unknown) =>
  (event: Event): void => {
    event.preventDefault();
    run();
  };

/** The text of the field in which something was typed. */
export const typedIn = ({ target }: Event): string =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement ? target.value : '';

export const isChecked = ({ target }: Event): boolean => target instanceof HTMLInputElement && target.checked;
