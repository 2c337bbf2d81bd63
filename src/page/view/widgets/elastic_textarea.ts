import { html, type TemplateResult } from 'lit-html';
import { View } from '../../base/halvoran/view';

export interface ElasticTextAreaOptions {
  /** Inline style of the text area. */
  style?: string;
  text?: string;
  placeholder?: string;
}

interface ElasticTextAreaEvents {
  'event:textarea-focus': [textAreaEl: HTMLTextAreaElement];
  'event:textarea-blur': [textAreaEl: HTMLTextAreaElement];
  /** Enter, with whatever other keys. Its owner says whether it begins a new line. */
  'event:textarea-enterdown': [keyEvent: KeyboardEvent, textAreaEl: HTMLTextAreaElement];
  /** Any key has been let go. */
  'event:textarea-keypress': [keyEvent: KeyboardEvent, textAreaEl: HTMLTextAreaElement];
}

/** A text field as high as its text. The style sheet makes it grow. */
export class ElasticTextArea extends View<ElasticTextAreaEvents> {
  readonly #field = document.createElement('textarea');

  constructor({ style = '', text = '', placeholder = '' }: ElasticTextAreaOptions = {}) {
    super();
    this.el.className = 'textarea-elastic-fix';
    const field = this.#field;
    field.style.cssText = style;
    field.value = text;
    field.placeholder = placeholder;
    field.ariaLabel = placeholder;
    field.rows = 1;
    field.addEventListener('focus', () => this.trigger('event:textarea-focus', field));
    field.addEventListener('blur', () => this.trigger('event:textarea-blur', field));
    field.addEventListener('keydown', (event) => {
      // While a word is being composed, Enter only accepts it.
      if (event.key === 'Enter' && !event.isComposing) this.trigger('event:textarea-enterdown', event, field);
    });
    field.addEventListener('keyup', (event) => this.trigger('event:textarea-keypress', event, field));
  }

  protected override template(): TemplateResult {
    return html`<div class="textarea-elastic-fix">${this.#field}</div>`;
  }

  getTextAreaElement(): HTMLTextAreaElement {
    return this.#field;
  }

  get disabled(): boolean {
    return this.#field.disabled;
  }

  focus(): void {
    this.#field.focus();
  }

  disable(): void {
    this.#field.disabled = true;
  }

  enable(): void {
    this.#field.disabled = false;
  }
}
