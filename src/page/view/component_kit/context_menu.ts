import type { TemplateResult } from 'lit-html';
import * as clipboard from '../../base/clipboard/clipboard';
import { View } from '../../base/halvoran/view';
import { type Anchor, pointAnchor } from '../../base/overlay/float';
import { type MenuEntry, openMenu, type SubMenu } from '../../kit/menu';
import type { Popup } from '../../kit/popover';

export interface ContextMenuItem {
  label: string | TemplateResult;
  /** What follows "icon-". */
  icon?: string;
  /** A shortcut or a count. */
  rightLabel?: string;
  onClick?: () => void;
  /** A sub-menu; the entry is left out while that is empty. */
  items?: ContextMenuItems;
  /** A sub-menu with content of its own, such as a picker. */
  fill?: SubMenu['fill'];
  /** A text that the entry puts on the system's clipboard. It needs an `id`, and says beside itself how that went. */
  copies?: string;
  isDisabled?: boolean;
  isDanger?: boolean;
  id?: string;
}

/** Entries that do not apply may stand in the list as `false`; dividers that part nothing are dropped. */
export type ContextMenuItems = readonly (ContextMenuItem | 'divider' | false | undefined)[];

export interface ContextMenuProps {
  items: ContextMenuItems;
  /** A point in the window, or the button that the menu hangs on. */
  position: { x: number; y: number } | HTMLElement;
  label?: string;
  hideContextMenu?: () => void;
}

/** Opens when it is drawn, and removes itself after a choice, at Escape and at a press elsewhere. */
export class ContextMenu extends View {
  #popup: Popup | undefined;

  constructor(private readonly props: ContextMenuProps) {
    super();
    this.own(() => this.#popup?.close());
  }

  override render(): this {
    if (this.#popup) return this;
    const { items, position, label = '', hideContextMenu } = this.props;
    const entries = toEntries(items);
    const isButton = position instanceof HTMLElement;
    const anchor: Anchor = isButton ? position : pointAnchor(position.x, position.y);
    const onClose = (): void => {
      this.remove();
      hideContextMenu?.();
    };
    const options = { className: 'context-menu', label, gap: isButton ? 8 : 2, mayCoverAnchor: !isButton, onClose };
    this.#popup = entries.length ? openMenu(anchor, entries, options) : undefined;
    if (this.#popup) this.#attach(this.#popup.el);
    else onClose();
    return this;
  }

  #attach(menu: HTMLElement): void {
    menu.dataset['keepsDetails'] = '';
    // Some systems raise the event once more when the button is released over the new menu.
    this.listenToDom(menu, 'contextmenu', (event) => event.preventDefault());
    for (const item of this.props.items) {
      if (!item || item === 'divider' || !item.copies || item.isDisabled) continue;
      const button = menu.querySelector(`#${item.id}`);
      const binding =
        button && clipboard.create(button, { text: item.copies, container: menu }, { placement: 'right' });
      this.own(() => binding?.destroy());
    }
  }
}

function toEntries(items: ContextMenuItems): MenuEntry[] {
  const entries: MenuEntry[] = [];
  for (const item of items) {
    const entry = item && (item === 'divider' ? item : toEntry(item));
    if (entry && (entry !== 'divider' || (entries.at(-1) ?? 'divider') !== 'divider')) entries.push(entry);
  }
  if (entries.at(-1) === 'divider') entries.pop();
  return entries;
}

function toEntry({ items, fill, rightLabel = '', onClick, copies, ...face }: ContextMenuItem): MenuEntry | undefined {
  if (fill) return { ...face, fill };
  if (!items) return { ...face, keys: rightLabel, staysOpen: copies !== undefined, run: () => onClick?.() };
  const entries = toEntries(items);
  return entries.length ? { ...face, entries } : undefined;
}
