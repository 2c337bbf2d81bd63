import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { create as bindCopying } from '../clipboard/clipboard';
import { Dialog } from '../overlay/dialog';
import { sanitizeHtml } from '../text/sanitize';

export type AlertType = 'error' | 'warning' | 'info' | 'success';

export interface AlertOptions {
  title?: string;
  text?: string | undefined;
  type?: AlertType;
  /** The text is HTML. */
  html?: boolean;
  showCancelButton?: boolean;
  /** True when not given. */
  showConfirmButton?: boolean;
  confirmButtonText?: string;
  cancelButtonText?: string;
  confirmButtonColor?: string;
  /** A third way out, between the other two. To whoever asked it counts as a refusal. */
  otherButton?: { text: string; run: () => void };
  /** A button copies this and leaves the alert open. */
  copies?: string;
  /** True when not given. Otherwise whoever asked closes it. */
  closeOnConfirm?: boolean;
  /** Closes it, as a refusal: what it says has come to its end by itself. */
  until?: Promise<unknown>;
  customClass?: string;
  /** The focus waits on the cancel button, so that a key meant for something else confirms nothing. */
  isRisky?: boolean;
  /** Stands in place of the icon. */
  imageUrl?: string;
  /** Width and height, as in "153x99". */
  imageSize?: string;
}

const signs = {
  error: ['danger', 'icon-error'],
  warning: ['warning', 'icon-warning'],
  info: ['', 'icon-info'],
  success: ['success', 'icon-check'],
} as const satisfies Record<AlertType, readonly [string, string]>;

let lastId = 0;

/** A name of thousands of letters would push the buttons out of the window. The sentence around it keeps both its ends. */
function withoutMiddle(text: string): string {
  const letters = Array.from(text);
  return letters.length <= 500 ? text : `${letters.slice(0, 150).join('')}…${letters.slice(-150).join('')}`;
}

/** A key meant for something else neither confirms what is risky nor sends words away that stand nowhere else. */
const focusOf = ({ isRisky, copies }: AlertOptions): string => (isRisky ? '.cancel' : copies ? '.copy' : '.confirm');

/** Answers once: true for the confirm button, false for any other way to close it. */
export class AlertDialog extends Dialog<{ isConfirmed: boolean }> {
  readonly #id = `alert-text-${++lastId}`;
  #answer: ((isConfirmed: boolean) => void) | undefined;

  constructor(
    private readonly options: AlertOptions,
    answer?: (isConfirmed: boolean) => void,
  ) {
    super({ isStatic: true, isAlert: true, focus: focusOf(options) });
    this.#answer = answer;
    this.on('view:closed', () => this.#tell(this.result?.isConfirmed ?? false));
  }

  get isQuestion(): boolean {
    return this.options.showCancelButton ?? false;
  }

  says({ type, title, text }: AlertOptions): boolean {
    const { options } = this;
    return !this.#answer && options.type === type && options.title === title && options.text === text;
  }

  override render(): this {
    super.render();
    const { copies: text } = this.options;
    const button = this.el.querySelector('.copy');
    const copying = button && text ? bindCopying(button, { text, container: this.el }) : undefined;
    this.own(() => copying?.destroy());
    return this;
  }

  protected override template(): TemplateResult {
    const { title = '', customClass = '', showConfirmButton = true, showCancelButton = false } = this.options;
    return html`<div
      class="modal alert ${customClass}"
      aria-labelledby=${title ? nothing : this.#id}
      aria-describedby=${title ? this.#id : nothing}
    >
      ${this.#picture()}
      <h2>${title}</h2>
      <p id=${this.#id}>${this.#text()}</p>
      <div class="actions">
        ${
          showCancelButton
            ? html`<button type="button" class="btn cancel" @click=${() => this.close()}>
                ${this.options.cancelButtonText ?? i18n.getSingular('Cancel')}
              </button>`
            : nothing
        }
        ${this.#otherButton()}
        ${
          this.options.copies
            ? html`<button type="button" class="btn copy">${i18n.getSingular('Copy text')}</button>`
            : nothing
        }
        ${
          showConfirmButton
            ? html`<button
                type="button"
                class="btn btn-primary confirm"
                style=${this.options.confirmButtonColor ? `--btn: ${this.options.confirmButtonColor}` : nothing}
                @click=${() => this.#confirm()}
              >
                ${this.options.confirmButtonText ?? i18n.getSingular('Ok')}
              </button>`
            : nothing
        }
      </div>
    </div>`;
  }

  #otherButton(): TemplateResult | typeof nothing {
    const { otherButton } = this.options;
    if (!otherButton) return nothing;
    const choose = (): void => {
      this.close();
      otherButton.run();
    };
    return html`<button type="button" class="btn other" @click=${choose}>${otherButton.text}</button>`;
  }

  #text(): unknown {
    const { text = '', html: isHtml = false } = this.options;
    if (!isHtml) return withoutMiddle(text);
    const { content } = Object.assign(document.createElement('template'), { innerHTML: sanitizeHtml(text) });
    const texts = document.createTreeWalker(content, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) texts.currentNode.nodeValue = withoutMiddle(texts.currentNode.nodeValue ?? '');
    return content;
  }

  #picture(): TemplateResult | typeof nothing {
    const { type, imageUrl, imageSize = '' } = this.options;
    if (imageUrl) {
      const [width, height] = imageSize.split('x');
      return html`<img src=${imageUrl} width=${width || nothing} height=${height || nothing} alt="" />`;
    }
    if (!type) return nothing;
    const [tone, icon] = signs[type];
    return html`<span class="sign ${tone}"><i class=${icon}></i></span>`;
  }

  #confirm(): void {
    if (this.options.closeOnConfirm ?? true) this.close({ isConfirmed: true });
    else this.#tell(true);
  }

  #tell(isConfirmed: boolean): void {
    const answer = this.#answer;
    this.#answer = undefined;
    answer?.(isConfirmed);
  }
}
