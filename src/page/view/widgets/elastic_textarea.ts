// In no screen of the program.
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';

export interface ElasticTextAreaOptions {
  /** Inline style of the text area. */
  style?: string;
  text?: string;
  placeholder?: string;
  /** Its name for those who can't see it; else the placeholder. */
  label?: string;
}

interface Told {
  textAreaEl: HTMLTextAreaElement;
}

interface ElasticTextAreaEvents {
  'event:textarea-focus': [told: Told];
  'event:textarea-blur': [told: Told];
  /** Enter, with whatever other keys. Its owner says whether it begins a new line. */
  'event:textarea-enterdown': [told: Told & { keyEvent: KeyboardEvent }];
  /** Any key has been let go. */
  'event:textarea-keypress': [told: Told & { keyEvent: KeyboardEvent }];
}

/** A text field as high as its text. The style sheet makes it grow. */
export class ElasticTextArea extends View<ElasticTextAreaEvents> {
  readonly #field = document.createElement('textarea');

  constructor({ style = '', text = '', placeholder = '', label }: ElasticTextAreaOptions = {}) {
    super();
    this.el.className = 'textarea-elastic-fix';
    const field = this.#field;
    field.style.cssText = style;
    field.value = text;
    field.placeholder = placeholder;
    field.ariaLabel = label || placeholder || i18n.getSingular('Text');
    field.rows = 1;
    field.addEventListener('focus', () => this.trigger('event:textarea-focus', { textAreaEl: field }));
    field.addEventListener('blur', () => this.trigger('event:textarea-blur', { textAreaEl: field }));
    field.addEventListener('keydown', (event) => {
      // While a word is being composed, Enter only accepts it.
      if (event.key === 'Enter' && !event.isComposing)
        this.trigger('event:textarea-enterdown', { keyEvent: event, textAreaEl: field });
    });
    field.addEventListener('keyup', (event) =>
      this.trigger('event:textarea-keypress', { keyEvent: event, textAreaEl: field }),
    );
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
