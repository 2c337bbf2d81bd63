/*
 * Draws a one-field form and reports what the person does with it through two events: the trimmed
 * name on submit, or a wish to close on Escape. It creates nothing and does not remove itself;
 * both are left to whoever listens.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { onSubmit } from '../common/dialog_parts';

/** Asks for the name of a new team. As a form, it does not hear the Enter that ends a composition. */
export class TeamNameForm extends View<{ named: [name: string] }> {
  constructor() {
    super();
    this.el.className = 'team-name-form';
  }

  focus(): void {
    this.el.querySelector('input')?.focus();
  }

  /**
   * A name of nothing but white space is empty after trimming, so it marks the field as wrong and
   * triggers no event. Typing again clears that mark.
   */
  #submit(): void {
    const input = this.el.querySelector('input');
    const name = input?.value.trim();
    if (name) this.trigger('named', name);
    else if (input) this.setFormFieldError(input);
  }

  /**
   * During a composition Escape belongs to the input method, where it drops the unfinished
   * characters and must not close the form.
   */
  #onKey(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || event.isComposing) return;
    event.preventDefault();
    this.trigger('view:closed');
  }

  protected override template(): TemplateResult {
    const prompt = i18n.getSingular('Group name');
    return html`<form class="form-group" @submit=${onSubmit(() => this.#submit())}>
      <input
        class="input group-name"
        autocomplete="off"
        dir="auto"
        placeholder=${prompt}
        aria-label=${prompt}
        @input=${({ target }: Event) => target instanceof HTMLElement && this.clearFormFieldStatus(target)}
        @keydown=${(event: KeyboardEvent) => this.#onKey(event)}
      />
      <button class="btn">${i18n.getSingular('Create')}</button>
    </form>`;
  }
}
