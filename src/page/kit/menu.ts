import { searchable } from '../../shared/search_text';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import type { Anchor } from '../base/overlay/float';
import { findTabStops } from '../base/overlay/focus';
import { closePopupOf, openPopup, type Popup, type PopupOptions } from './popover';

export interface MenuItem {
  label: string | TemplateResult;
  run: () => void;
  /** What follows "icon-". */
  icon?: string;
  /** The keys that do the same, such as "Ctrl C". */
  keys?: string;
  /** Given for the entries of a choice: true for the present one. */
  isActive?: boolean;
  isDisabled?: boolean;
  isDanger?: boolean;
  /** Says more in a tooltip, for instance why it is disabled. */
  title?: string;
  className?: string;
  id?: string | undefined;
  /** The menu remains after the choice, for an entry that answers in its own place. */
  staysOpen?: boolean | undefined;
}

/** An entry that opens more beside it: further entries, or an element that `fill` makes its own. */
export interface SubMenu extends Pick<MenuItem, 'label' | 'icon' | 'isDisabled' | 'id'> {
  entries?: readonly MenuEntry[] | undefined;
  /** `close` closes the whole menu. Answers what is to be done when the element goes. */
  fill?: ((el: HTMLElement, close: () => void) => () => void) | undefined;
}
export type MenuEntry = MenuItem | SubMenu | { heading: string } | 'divider';

export interface MenuOptions extends Omit<PopupOptions, 'anchor' | 'leavesFocus'> {
  className?: string;
  label?: string;
}

/** Opens a menu beside a button or a point; pressing the same button again closes it. */
export function openMenu(anchor: Anchor, entries: readonly MenuEntry[], options: MenuOptions = {}): Popup | undefined {
  return closePopupOf(anchor) ? undefined : openLevel(anchor, entries, options);
}

/** A pointer on its way to a sub-menu crosses other entries. */
const restMs = 180;

function openLevel(
  anchor: Anchor,
  entries: readonly MenuEntry[],
  options: Omit<PopupOptions, 'anchor'> & MenuOptions,
  closeAbove?: () => void,
): Popup {
  const closeAll = closeAbove ?? ((): void => popup.close());
  const el = document.createElement('div');
  el.className = `dropdown-menu ${options.className ?? ''}`;
  if (options.label) el.ariaLabel = options.label;
  let restTimer = 0;
  let beside: { entry: SubMenu; popup: Popup } | undefined;

  const openBeside = (entry: SubMenu, button: HTMLElement): Popup => {
    if (beside?.entry !== entry || !beside.popup.isOpen)
      beside = { entry, popup: openSubMenu(entry, button, closeAll) };
    return beside.popup;
  };
  const handlers: EntryHandlers = {
    choose(entry, button) {
      clearTimeout(restTimer);
      if (!('run' in entry)) return findTabStops(openBeside(entry, button).el)[0]?.focus();
      // Closed first: the focus is back on the button when the action opens a dialog, which will return it there.
      if (!entry.staysOpen) closeAll();
      entry.run();
    },
    point(entry, button) {
      clearTimeout(restTimer);
      if (!entry) return;
      restTimer = window.setTimeout(() => {
        if ('run' in entry || entry.isDisabled) beside?.popup.close();
        else openBeside(entry, button);
      }, restMs);
    },
  };
  render(
    entries.map((entry) => drawEntry(entry, handlers)),
    el,
  );
  const release = steerMenu(el, closeAll);
  const popup = openPopup(el, {
    placement: 'bottom-start',
    ...options,
    anchor,
    onClose: () => {
      clearTimeout(restTimer);
      release();
      options.onClose?.();
    },
  });
  return popup;
}

function openSubMenu({ entries = [], fill }: SubMenu, button: HTMLElement, closeAll: () => void): Popup {
  const options = { placement: 'right-start', gap: 4 } as const;
  if (!fill) {
    const popup = openLevel(button, entries, { ...options, className: 'sub-menu' }, closeAll);
    popup.el.addEventListener('keydown', ({ key }) => key === 'ArrowLeft' && popup.close());
    return popup;
  }
  const el = document.createElement('div');
  el.className = 'dropdown-menu sub-menu';
  el.role = 'dialog';
  el.ariaLabel = button.textContent.trim();
  return openPopup(el, { ...options, anchor: button, onClose: fill(el, closeAll) });
}

interface EntryHandlers {
  choose(entry: MenuItem | SubMenu, button: HTMLElement): void;
  /** Without an entry, the pointer has left the button. */
  point(entry: MenuItem | SubMenu | undefined, button: HTMLElement): void;
}

function drawEntry(entry: MenuEntry, handlers: EntryHandlers): TemplateResult {
  if (entry === 'divider') return html`<div class="menu-divider" role="separator"></div>`;
  if ('heading' in entry) return html`<p class="menu-title" role="presentation">${entry.heading}</p>`;
  const item: Omit<MenuItem, 'run'> = entry;
  const { icon, keys, isActive, isDisabled = false, isDanger = false, title, className = '' } = item;
  const leadsOn = !('run' in entry);
  const classes = { 'menu-item': true, selected: isActive ?? false, disabled: isDisabled, danger: isDanger };
  for (const name of className.split(' ')) if (name) Object.assign(classes, { [name]: true });
  const withButton =
    (run: (button: HTMLElement, event: Event) => unknown) =>
    (event: Event): unknown =>
      event.currentTarget instanceof HTMLElement && run(event.currentTarget, event);
  const choose = (button: HTMLElement): unknown => isDisabled || handlers.choose(entry, button);
  const end = leadsOn ? 'chevron-right' : isActive && 'check';
  return html`<button
    type="button"
    id=${entry.id ?? nothing}
    class=${classMap(classes)}
    role=${isActive === undefined ? 'menuitem' : 'menuitemradio'}
    aria-checked=${isActive ?? nothing}
    aria-disabled=${isDisabled || nothing}
    aria-haspopup=${leadsOn || nothing}
    title=${title ?? nothing}
    @click=${withButton(choose)}
    @keydown=${withButton((button, event) => leadsOn && isKey(event, 'ArrowRight') && choose(button))}
    @pointerenter=${withButton((button) => handlers.point(entry, button))}
    @pointerleave=${withButton((button) => handlers.point(undefined, button))}
  >
    ${icon ? html`<i class="icon-${icon}"></i>` : nothing}<span class="clip">${entry.label}</span>${
      keys ? html`<kbd>${keys}</kbd>` : end ? html`<i class="icon-${end} end"></i>` : nothing
    }
  </button>`;
}

const isKey = (event: Event, key: string): boolean => event instanceof KeyboardEvent && event.key === key;

/**
 * Gives any element with `.menu-item` elements the keys and roles of a menu: arrows, Home, End, and typing the beginning of a name.
 * Tab closes it. Answers how to end that.
 */
export function steerMenu(el: HTMLElement, close: () => void): () => void {
  el.role = 'menu';
  const all = [...el.querySelectorAll<HTMLElement>('.menu-item')];
  const present = all.find((item) => item.matches('.selected')) ?? all[0];
  for (const item of all) {
    item.role ??= 'menuitem';
    item.tabIndex = item === present ? 0 : -1;
  }

  const typed = { text: '', at: 0 };
  const onKey = (event: KeyboardEvent): void => {
    if (event.target instanceof Element && event.target.matches('input, textarea')) return;
    const items = findItems(el);
    const at = items.findIndex((item) => item === document.activeElement);
    const next = nextIndex(event.key, at, items.length) ?? findTyped(event, items, at, typed);
    if (event.key === 'Tab') close();
    // Links don't take the space bar by themselves.
    else if (event.key === ' ') items[at]?.click();
    else if (next === undefined) return;
    else focusItem(items, next);
    event.preventDefault();
    event.stopPropagation();
  };
  el.addEventListener('keydown', onKey);
  return () => el.removeEventListener('keydown', onKey);
}

function findItems(el: Element): HTMLElement[] {
  return [...el.querySelectorAll<HTMLElement>('.menu-item')].filter((item) => item.checkVisibility());
}

function focusItem(items: readonly HTMLElement[], index: number): void {
  for (const [i, item] of items.entries()) item.tabIndex = i === index ? 0 : -1;
  items[index]?.focus();
}

/** Where an arrow, Home or End leads in a list that goes round. */
export function nextIndex(key: string, at: number, count: number, isAcross = false): number | undefined {
  if (!count) return undefined;
  if (key === (isAcross ? 'ArrowRight' : 'ArrowDown')) return (at + 1) % count;
  if (key === (isAcross ? 'ArrowLeft' : 'ArrowUp')) return (Math.max(at, 0) - 1 + count) % count;
  if (key === 'Home') return 0;
  if (key === 'End') return count - 1;
  return undefined;
}

const typingPauseMs = 700;

function findTyped(
  event: KeyboardEvent,
  items: readonly HTMLElement[],
  at: number,
  typed: { text: string; at: number },
): number | undefined {
  const isLetter = event.key.length === 1 && event.key !== ' ' && !event.ctrlKey && !event.metaKey && !event.altKey;
  if (!isLetter) return undefined;
  typed.text = event.timeStamp - typed.at < typingPauseMs ? typed.text + event.key : event.key;
  typed.at = event.timeStamp;
  const wanted = searchable(typed.text);
  // One letter again and again goes through all names that begin with it.
  const start = Math.max(at, 0) + (wanted.length === 1 ? 1 : 0);
  for (let step = 0; step < items.length; step++) {
    const index = (start + step) % items.length;
    if (searchable(items[index]?.textContent.trim() ?? '').startsWith(wanted)) return index;
  }
  return undefined;
}
