import { html, nothing, render } from 'lit-html';
import { i18n } from '../../shared/i18n/current';
import { Emitter } from '../base/halvoran/emitter';
import { drawLongText } from '../base/text/draw_html';

export interface InlineEditOptions {
  value?: string;
  /** Shown in place of an empty text, and in the empty field. */
  placeholder?: string;
  /** Names the field for those who can't see where it stands. */
  label?: string;
  /** Otherwise only `open` opens it. */
  opensOnClick?: boolean;
  /** What happens when the focus leaves the open editor. */
  onBlur?: 'save' | 'cancel' | 'ignore';
  hasButtons?: boolean;
  isMultiline?: boolean;
  maxLength?: number;
  /** Answers what is wrong with a text, or nothing. */
  validate?: (text: string) => string | undefined;
}

export interface InlineEditEvents {
  shown: [field: HTMLInputElement | HTMLTextAreaElement];
  /** A changed and valid text; an unchanged one is not saved. */
  save: [text: string];
  hidden: [];
}

/**
 * A text that is edited where it stands. The element must be empty and is filled by the editor alone. What `setValue` brings while
 * the editor is open does not touch what is being typed.
 */
export class InlineEdit extends Emitter<InlineEditEvents> {
  #value: string;
  /** The text with which the editor was opened. */
  #former = '';
  #isOpen = false;
  /** Had the focus before. */
  #opener: Element | null = null;
  #message: string | undefined;
  readonly #ending = new AbortController();

  constructor(
    readonly el: HTMLElement,
    private readonly options: InlineEditOptions = {},
  ) {
    super();
    this.#value = options.value ?? '';
    const { signal } = this.#ending;
    el.classList.add('editable');
    if (options.opensOnClick) {
      el.classList.add('editable-click');
      // Before the buttons of the open editor hear it: the press that closes it must not open it again.
      el.addEventListener('click', () => this.open(), { signal, capture: true });
    }
    el.addEventListener('focusout', this.#onFocusOut, { signal });
    el.addEventListener('keydown', this.#onKey, { signal });
    this.#draw();
  }

  get value(): string {
    return this.#value;
  }

  get isOpen(): boolean {
    return this.#isOpen;
  }

  /** The field while it is open. */
  get input(): HTMLInputElement | HTMLTextAreaElement | undefined {
    return this.el.querySelector<HTMLInputElement | HTMLTextAreaElement>('.editable-input') ?? undefined;
  }

  setValue(text: string): void {
    this.#value = text;
    if (!this.#isOpen) this.#draw();
  }

  open(): void {
    if (this.#isOpen) return;
    this.#isOpen = true;
    this.#opener = document.activeElement;
    this.#former = this.#value.trim();
    this.#message = undefined;
    this.#draw();
    const { input } = this;
    if (!input) return;
    input.value = this.#value;
    input.focus();
    input.select();
    this.trigger('shown', input);
  }

  /** Ends with the former text. */
  cancel(): void {
    this.#close();
  }

  /** Ends with the typed text, or says what is wrong with it. Answers whether it has ended. */
  submit(): boolean {
    this.#message = this.#save();
    if (this.#message === undefined) return true;
    this.#draw();
    this.input?.focus();
    return false;
  }

  destroy(): void {
    this.#ending.abort();
    this.off();
    render(nothing, this.el);
    this.el.classList.remove('editable', 'editable-click', 'editable-open');
  }

  /** Ends with the typed text, or answers what is wrong with it. */
  #save(): string | undefined {
    const { input } = this;
    if (!input) return undefined;
    const text = input.value.trim();
    // What nobody has typed must not take the place of a text that has arrived meanwhile.
    const hasChanged = text !== this.#former && text !== this.#value;
    const fault = hasChanged ? this.options.validate?.(text) : undefined;
    if (fault !== undefined) return fault;
    if (hasChanged) this.#value = text;
    this.#close();
    if (hasChanged) this.trigger('save', text);
    return undefined;
  }

  #close(): void {
    if (!this.#isOpen) return;
    const hadFocus = this.el.contains(document.activeElement);
    this.#isOpen = false;
    this.#draw();
    const next = this.el.querySelector('button') ?? this.#opener;
    if (hadFocus && next instanceof HTMLElement) next.focus({ preventScroll: true });
    this.trigger('hidden');
  }

  #draw(): void {
    this.el.classList.toggle('editable-open', this.#isOpen);
    render(this.#isOpen ? this.#field() : this.#text(), this.el);
  }

  #text(): unknown {
    const { placeholder = '', opensOnClick = false } = this.options;
    const text = drawLongText(this.#value || placeholder);
    const classes = `editable-text ${this.#value ? '' : 'editable-empty'}`;
    return opensOnClick
      ? html`<button type="button" class=${classes} dir="auto">${text}</button>`
      : html`<span class=${classes} dir="auto">${text}</span>`;
  }

  #field(): unknown {
    const { placeholder = '', label = placeholder, hasButtons = false, isMultiline = false, maxLength } = this.options;
    const isInvalid = this.#message !== undefined;
    const field = isMultiline
      ? html`<textarea
          class="input editable-input"
          dir="auto"
          rows="1"
          placeholder=${placeholder}
          aria-label=${label}
          aria-invalid=${isInvalid}
          maxlength=${maxLength ?? nothing}
        ></textarea>`
      : html`<input
          class="input editable-input"
          dir="auto"
          placeholder=${placeholder}
          aria-label=${label}
          aria-invalid=${isInvalid}
          maxlength=${maxLength ?? nothing}
        />`;
    const button = (kind: string, icon: string, title: string, run: () => void): unknown =>
      html`<button type="button" class="btn btn-icon ${kind}" title=${title} @click=${run}>
        <i class="icon-${icon}"></i>
      </button>`;
    return html`${field}${
      hasButtons
        ? html`<span class="editable-buttons">
            ${button('btn-primary', 'check', i18n.getSingular('Save'), () => this.submit())}
            ${button('btn-quiet', 'close', i18n.getSingular('Cancel'), () => this.cancel())}
          </span>`
        : nothing
    }${isInvalid ? html`<p class="editable-error" role="alert">${this.#message}</p>` : nothing}`;
  }

  readonly #onKey = (event: KeyboardEvent): void => {
    if (!this.#isOpen || event.isComposing || event.defaultPrevented) return;
    const isEnter =
      event.key === 'Enter' && event.target === this.input && !(this.options.isMultiline && event.shiftKey);
    if (!isEnter && event.key !== 'Escape') return;
    // Neither the dialog around it nor the screen below may take these keys too.
    event.preventDefault();
    event.stopPropagation();
    if (isEnter) this.submit();
    else this.cancel();
  };

  readonly #onFocusOut = ({ relatedTarget }: FocusEvent): void => {
    const { onBlur = 'save' } = this.options;
    const staysInside = relatedTarget instanceof Node && this.el.contains(relatedTarget);
    // A window that loses the focus keeps its open editor.
    if (!this.#isOpen || staysInside || onBlur === 'ignore' || !document.hasFocus()) return;
    // A focus asked for now would keep the one that is on its way to another field from getting there.
    if (onBlur === 'cancel' || this.#save() !== undefined) this.cancel();
  };
}
