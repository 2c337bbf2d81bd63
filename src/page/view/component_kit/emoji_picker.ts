import { html, nothing, render } from 'lit-html';
import type { I18n } from '../../../shared/i18n/i18n';
import type { PickedEmoji } from '../../base/emoji/catalogue';
import { EmojiGrid } from '../../base/emoji/emoji_grid';
import type { Component } from '../../base/halvoran/view';
import { openPopover, type Popup } from '../../kit/popover';

export type EmojiPickerState = 'SHOWN' | 'HIDDEN';

export interface EmojiPickerProps {
  i18n: Pick<I18n, 'getSingular'>;
  onEmojiSelect: (emoji: PickedEmoji) => void;
  onPickerToggle?: ((state: EmojiPickerState) => void) | undefined;
  /** Without one the picker has no button of its own: its owner opens it. */
  buttonType?: 'reaction' | undefined;
  /** It always is: a click in it still counts as one inside its button's surroundings. */
  appendPopperToBody?: boolean | undefined;
  /** The grid stands open in the container, without a button. */
  alwaysShownMode?: boolean | undefined;
}

/** A grid of all emoji with a search, behind a button or always open. */
export class EmojiPicker implements Component<EmojiPickerProps> {
  readonly #el = document.createElement('div');
  #props: EmojiPickerProps | undefined;
  #grid: EmojiGrid | undefined;
  #popup: Popup | undefined;

  mount(container: HTMLElement, props: EmojiPickerProps): void {
    this.#el.className = 'emoji-picker';
    container.append(this.#el);
    this.update(props);
  }

  update(props: EmojiPickerProps): void {
    this.#props = props;
    render(props.alwaysShownMode ? this.#ownGrid().el : this.#drawButton(props), this.#el);
  }

  destroy(): void {
    this.#popup?.close();
    render(nothing, this.#el);
    this.#el.remove();
    this.#props = undefined;
  }

  /** A field, so that it can be handed on as a plain function. */
  readonly showEmojiPicker = (): void => {
    const { alwaysShownMode, i18n, onPickerToggle } = this.#props ?? {};
    if (!i18n || this.#popup) return;
    const grid = this.#ownGrid();
    if (!alwaysShownMode) {
      this.#popup = openPopover(grid.el, {
        anchor: this.#anchor(),
        className: 'emoji-popover',
        label: i18n.getSingular('Choose an emoji'),
        onClose: () => {
          this.#popup = undefined;
          this.#props?.onPickerToggle?.('HIDDEN');
        },
      });
      if (!this.#popup) return;
      onPickerToggle?.('SHOWN');
    }
    grid.start();
  };

  #ownGrid(): EmojiGrid {
    return (this.#grid ??= new EmojiGrid((emoji) => {
      const props = this.#props;
      this.#popup?.close();
      props?.onEmojiSelect(emoji);
    }));
  }

  #drawButton({ buttonType, i18n }: EmojiPickerProps): unknown {
    if (!buttonType) return nothing;
    return html`<button
      type="button"
      class="btn btn-quiet btn-icon"
      title=${i18n.getSingular('Add reaction')}
      aria-haspopup="dialog"
      @click=${() => (this.#popup ? this.#popup.close() : this.showEmojiPicker())}
    >
      <i class="icon-smile"></i>
    </button>`;
  }

  /** Its button, or what it stands in: without a button it takes no room. */
  #anchor(): Element {
    let anchor: Element = this.#el.firstElementChild ?? this.#el;
    while (anchor.parentElement && anchor.getBoundingClientRect().height === 0) anchor = anchor.parentElement;
    return anchor;
  }
}
