import { describeAccelerator, matchesAccelerator, type KeyPress } from './accelerator';
import type { ShellMenuItem } from './messages';
import { createOverlay, element } from './style';

/** Where an entry stands in the template: the top-level menu, then the entry in it. */
type MenuPath = readonly [menu: number, item: number];

export const isMac = navigator.platform.startsWith('Mac');

/** The application menu. It appears at the window's upper edge while somebody uses it: Alt or F10 calls it. */
export class MenuBar {
  readonly #choose: (path: MenuPath) => void;
  #menus: readonly ShellMenuItem[] = [];
  #host: HTMLElement | undefined;
  #root: ShadowRoot | undefined;
  #openMenu = 0;
  #formerFocus: Element | null = null;
  /** Alt calls the menu when it is pressed and let go alone. */
  #isAltAlone = false;

  constructor(choose: (path: MenuPath) => void) {
    this.#choose = choose;
  }

  set(menus: readonly ShellMenuItem[]): void {
    this.#menus = menus;
    this.#close();
  }

  /** Must hear of every press, also of those that the page takes for itself. */
  notePress(event: Event): void {
    this.#isAltAlone =
      event instanceof KeyboardEvent && event.key === 'Alt' && !event.ctrlKey && !event.shiftKey && !event.metaKey;
  }

  /** Answers whether the key was the menu's. */
  press(event: KeyboardEvent): boolean {
    if (event.key === 'F10' && !event.shiftKey) {
      this.#toggle();
      return true;
    }
    const path = this.#findByKeys(event);
    if (path) this.#choose(path);
    return path !== undefined;
  }

  release(event: KeyboardEvent): void {
    if (event.key !== 'Alt' || !this.#isAltAlone || event.defaultPrevented) return;
    this.#isAltAlone = false;
    event.preventDefault();
    this.#toggle();
  }

  #findByKeys(press: KeyPress): MenuPath | undefined {
    for (const [menu, { submenu = [] }] of this.#menus.entries()) {
      const item = submenu.findIndex(
        ({ accelerator, registerAccelerator = true, enabled = true }) =>
          accelerator !== undefined && registerAccelerator && enabled && matchesAccelerator(accelerator, press, isMac),
      );
      if (item >= 0) return [menu, item];
    }
    return undefined;
  }

  #toggle(): void {
    if (this.#host) this.#close();
    else if (this.#menus.length > 0) this.#open();
  }

  #open(): void {
    const { host, root } = createOverlay(style);
    this.#formerFocus = document.activeElement;
    this.#host = host;
    this.#root = root;
    // Above the page's dialogs, too.
    host.popover = 'manual';
    document.documentElement.append(host);
    host.showPopover();
    root.addEventListener('keydown', (event) => {
      if (event instanceof KeyboardEvent) this.#moveByKey(event);
    });
    host.addEventListener('focusout', (event) => {
      if (event.relatedTarget !== host) this.#close(false);
    });
    this.#draw(0);
  }

  #close(isFocusGivenBack = true): void {
    const host = this.#host;
    this.#host = undefined;
    this.#root = undefined;
    host?.remove();
    if (host && isFocusGivenBack && this.#formerFocus instanceof HTMLElement) this.#formerFocus.focus();
  }

  #draw(openMenu: number): void {
    this.#openMenu = openMenu;
    const bar = element('div', 'bar');
    bar.role = 'menubar';
    for (const [index, { label = '', submenu = [] }] of this.#menus.entries()) {
      const place = element('div', 'place');
      const title = element('button', index === openMenu ? 'title open' : 'title', label);
      title.addEventListener('pointerenter', () => {
        if (index !== this.#openMenu) this.#draw(index);
      });
      place.append(title);
      if (index === openMenu) place.append(this.#createMenu(index, submenu));
      bar.append(place);
    }
    // Before the former content goes, so that the focus never leaves the menu.
    const former = this.#root?.querySelector('.bar');
    this.#root?.append(bar);
    this.#entries()[0]?.focus();
    former?.remove();
  }

  #createMenu(menu: number, items: readonly ShellMenuItem[]): HTMLElement {
    const list = element('div', 'menu');
    list.role = 'menu';
    for (const [index, item] of items.entries()) {
      if (item.type === 'separator') {
        list.append(document.createElement('hr'));
        continue;
      }
      const entry = document.createElement('button');
      entry.className = 'entry';
      entry.role = 'menuitem';
      entry.disabled = item.enabled === false;
      entry.append(element('span', 'check', item.checked ? '✓' : ''), element('span', 'label', item.label ?? ''));
      if (item.accelerator) entry.append(element('kbd', '', describeAccelerator(item.accelerator, isMac)));
      entry.addEventListener('click', () => {
        this.#close();
        this.#choose([menu, index]);
      });
      entry.addEventListener('pointerenter', () => entry.focus());
      list.append(entry);
    }
    return list;
  }

  #entries(): HTMLElement[] {
    return [...(this.#root?.querySelectorAll<HTMLElement>('.bar:last-child .entry:enabled') ?? [])];
  }

  #moveByKey(event: KeyboardEvent): void {
    const entries = this.#entries();
    const at = entries.findIndex((entry) => entry === this.#root?.activeElement);
    const count = this.#menus.length;
    if (event.key === 'ArrowDown') entries[(at + 1) % entries.length]?.focus();
    else if (event.key === 'ArrowUp') entries.at(at - 1)?.focus();
    else if (event.key === 'ArrowRight') this.#draw((this.#openMenu + 1) % count);
    else if (event.key === 'ArrowLeft') this.#draw((this.#openMenu + count - 1) % count);
    else if (event.key === 'Escape') this.#close();
    else if (event.key !== 'Enter' && event.key !== ' ') return;
    else {
      event.stopPropagation();
      return;
    }
    event.preventDefault();
    event.stopPropagation();
  }
}

const style = `
  :host {
    position: fixed; inset: 0 auto auto 0; margin: 0; padding: 0; border: 0; overflow: visible; background: none;
    display: block;
  }
  .bar {
    position: absolute; top: 0; left: 0; display: flex; gap: 2px; padding: 4px; border-radius: 0 0 12px 0;
    background: var(--paper); box-shadow: var(--shadow-float, 0 8px 24px rgb(17 44 38 / 0.18));
  }
  .place { position: relative; }
  button { border: 0; background: none; border-radius: 8px; outline: none; white-space: nowrap; }
  .title { height: 28px; padding: 0 12px; }
  .title.open { background: var(--over); }
  .menu {
    position: absolute; top: 34px; left: 0; min-width: 220px; padding: 6px; border-radius: 12px;
    background: var(--paper); box-shadow: var(--shadow-float, 0 8px 24px rgb(17 44 38 / 0.18));
  }
  .entry { display: flex; align-items: center; width: 100%; height: 32px; padding: 0 12px 0 4px; text-align: left; }
  .entry:focus { background: var(--over); }
  .entry:disabled { color: var(--quiet); opacity: 0.6; }
  .check { width: 20px; text-align: center; }
  .label { flex: 1; padding-right: 32px; }
  kbd { font: inherit; color: var(--quiet); }
  hr { margin: 6px 8px; border: 0; border-top: 1px solid var(--edge); opacity: 0.6; }
`;
