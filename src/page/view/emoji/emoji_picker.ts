/*
 * Wraps the emoji picker component as a view and opens the bare emoji grid in a popover beside an
 * anchor. Both report the choice through a callback; the view also triggers an event when its grid
 * is shown or hidden.
 */
import { i18n } from '../../../shared/i18n/current';
import type { PickedEmoji } from '../../base/emoji/catalogue';
import { EmojiGrid } from '../../base/emoji/emoji_grid';
import { View } from '../../base/halvoran/view';
import type { Anchor } from '../../base/overlay/float';
import { openPopover, type Popup } from '../../kit/popover';
import { EmojiPicker as Picker, type EmojiPickerProps } from '../component_kit/emoji_picker';

export type EmojiPickerOptions = Omit<EmojiPickerProps, 'i18n' | 'onPickerToggle'>;

/** The emoji picker as a view of its own: a button with its grid, or the open grid. */
export class EmojiPicker extends View<{ 'event:picker:state': [isShown: boolean] }> {
  static readonly states = { SHOWN: 'SHOWN', HIDDEN: 'HIDDEN' } as const;
  #picker: Picker | undefined;

  constructor(private readonly options: EmojiPickerOptions) {
    super();
    // Fails on construction rather than at the first pick.
    if (!options.onEmojiSelect) throw new Error('onEmojiSelect is required');
  }

  override render(): this {
    const props: EmojiPickerProps = {
      ...this.options,
      i18n,
      onPickerToggle: (state) => this.trigger('event:picker:state', state === 'SHOWN'),
    };
    this.#picker = this.renderComponent({ container: this.el, component: Picker, props });
    return this;
  }

  getComponent(): Picker | undefined {
    return this.#picker;
  }
}

/**
 * An emoji without a native character is written as its name in colons.
 */
export const textOfEmoji = ({ native, colons }: PickedEmoji): string => native || colons;

/** Opens the grid beside any button; for lists, whose rows hold no picker of their own. */
export function openEmojiPicker(
  anchor: Anchor,
  onPick: (text: string) => void,
  onClose?: () => void,
): Popup | undefined {
  // The popover closes before onPick runs, so the caller may then put the focus where it likes.
  const grid = new EmojiGrid((emoji) => {
    popup?.close();
    onPick(textOfEmoji(emoji));
  });
  const label = i18n.getSingular('Choose an emoji');
  const popup = openPopover(grid.el, { anchor, className: 'emoji-popover', label, ...(onClose && { onClose }) });
  // The grid starts only once it is in an open popover; if none opened, the caller gets undefined.
  if (popup) grid.start();
  return popup;
}
