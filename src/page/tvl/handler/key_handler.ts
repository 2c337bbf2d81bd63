import { pastedFiles } from '../../base/clipboard/util';
import { Events } from '../../base/halvoran/events';
import { letterOf } from '../../base/shell/letter_of';
import { onScreen } from '../../base/on_screen';
import { hasOpenDialogs } from '../../base/overlay/modal';
import { isPrintable } from '../../kit/first_letters';
import type { PaperItem } from '../../model/paper_item';
import type { PaperView } from '../../view/paper/paper';

export type Direction = 'Left' | 'Right' | 'Up' | 'Down';

/** What the keys leave to a kind of map. */
export interface KeyRules {
  /** Where an arrow leads. */
  findNeighbour(item: PaperItem, direction: Direction): PaperItem | undefined;
  /** An arrow with Ctrl or Cmd. */
  rearrange?(item: PaperItem, direction: Direction): void;
  /** Keys of its own; those of the slides come first. */
  forKey?(event: KeyboardEvent, item: PaperItem | undefined): (() => void) | undefined;
  /** A gesture is under way. */
  isBusy?(): boolean;
}

const directions: Partial<Record<string, Direction>> = {
  ArrowLeft: 'Left',
  ArrowRight: 'Right',
  ArrowUp: 'Up',
  ArrowDown: 'Down',
};

/** The key writes, and its letter comes as text. */
const write = (): void => undefined;

/** The keys of an open map. Each acts when it goes down, and is done before the next one comes. */
export class KeyHandler {
  active = true;
  readonly #map: PaperView;
  readonly #rules: KeyRules;
  /** A button around the map that was only clicked has no claim to the keys. */
  #clicked: EventTarget | null = null;
  #isShiftDown = false;

  constructor(map: PaperView, rules: KeyRules) {
    this.#map = map;
    this.#rules = rules;
    map.listenTo(Events, 'keyhandler:toggle', ({ active }) => (this.active = active));
    map.listenToDom(document, 'keydown', (event) => this.#onKeyDown(event));
    map.listenToDom(document, 'keyup', (event) => this.#setShiftDown(this.#isShiftDown && event.shiftKey));
    map.listenToDom(window, 'blur', () => this.#setShiftDown(false));
    for (const type of ['cut', 'copy', 'paste'] as const) {
      map.listenToDom(document, type, (event) => this.#onClipboard(type, event));
    }
    map.listenToDom(document, 'focusin', ({ target }) => {
      const isClicked =
        target instanceof Element && target.matches('button:not(:focus-visible)') && !target.closest(ownKeys);
      this.#clicked = isClicked ? target : null;
    });
  }

  #isForMap(target: EventTarget | null): boolean {
    const map = this.#map;
    if (!this.active || hasOpenDialogs() || this.#rules.isBusy?.() || !(target instanceof Node)) return false;
    return target === map.focusEl || target === this.#clicked || target.contains(map.el);
  }

  /**
   * The system decides which keys copy and paste, and shows its clipboard only with these events. They name what holds a selection
   * of text, not what has the keys. A pasted file is taken elsewhere.
   */
  #onClipboard(command: 'cut' | 'copy' | 'paste', event: ClipboardEvent): void {
    const map = this.#map;
    const { activeElement } = document;
    const { clipboardData, defaultPrevented } = event;
    if (defaultPrevented || !clipboardData || pastedFiles(clipboardData).length || !this.#isForMap(activeElement))
      return;
    const isOfText = activeElement !== map.focusEl && getSelection()?.isCollapsed === false;
    if (isOfText || !map.getSelectedModel() || map.presentingBookmarks) return;
    event.preventDefault();
    map.focus();
    map.commands[command]?.(clipboardData);
  }

  #setShiftDown(isDown: boolean): void {
    if (isDown === this.#isShiftDown) return;
    this.#isShiftDown = isDown;
    Events.trigger(isDown ? 'paper:multiSelectMode:enter' : 'paper:multiSelectMode:exit');
  }

  #onKeyDown(event: KeyboardEvent): void {
    if (!event.key || event.defaultPrevented || event.isComposing || !this.#isForMap(event.target)) return;
    this.#setShiftDown(event.key === 'Shift');
    const item = this.#map.getSelectedModel();
    const action =
      this.#forMap(event) ??
      this.#forPresenter(event, item) ??
      this.#rules.forKey?.(event, item) ??
      (item && this.#forSelection(event, item));
    if (!action) return;
    if (action !== write || event.repeat) event.preventDefault();
    this.#map.focus();
    if (!event.repeat || directions[event.key]) action();
  }

  #forMap(event: KeyboardEvent): (() => void) | undefined {
    const map = this.#map;
    if (event.key === 'Escape' && map.multiSelectMode) return () => map.setMultiSelectMode(false);
    if (!event.shiftKey || !event.altKey || event.ctrlKey || map.presentingBookmarks) return undefined;
    const name = ({ c: 'paper:cleanUp', f: 'paper:freehandToggle' } as const)[letterOf(event)];
    return name && (() => Events.trigger(name));
  }

  #forPresenter(event: KeyboardEvent, item: PaperItem | undefined): (() => void) | undefined {
    const map = this.#map;
    if (!map.commands.isPresenterOpen?.()) return undefined;
    const step = presenterStep(event, item !== undefined, map.settings.presenterActive === true);
    return step && (() => Events.trigger(`presenter:${step}`));
  }

  #forSelection(event: KeyboardEvent, item: PaperItem): (() => void) | undefined {
    const map = this.#map;
    const { key, shiftKey, altKey, ctrlKey, metaKey } = event;
    const isPlain = !altKey && !ctrlKey && !metaKey;
    const direction = directions[key];
    if (direction && isPlain && !shiftKey) return () => this.#goTowards(item, direction);
    // With nothing selected Tab leads out of the map again.
    if (key === 'Escape' && isPlain) return () => map.deselectAllModels();
    return map.presentingBookmarks ? undefined : this.#forEditing(event, item);
  }

  /** These change the map, and are never heard while it is presented: whoever steers that does not look at the keys. */
  #forEditing(event: KeyboardEvent, item: PaperItem): (() => void) | undefined {
    const map = this.#map;
    const { commands } = map;
    const { key, shiftKey: box, altKey } = event;
    const hasCommand = event.ctrlKey || event.metaKey;
    const direction = directions[key];
    if (isPrintable(event)) return map.typedItem ? write : () => undefined;
    if (altKey) return undefined;
    if (direction) return box || !hasCommand ? undefined : () => this.#rules.rearrange?.(item, direction);
    // Held down, the keys for pasting would paste again and again.
    if (hasCommand) return event.repeat && letterOf(event) === 'v' ? () => undefined : undefined;
    const parentId = item.getParentId();
    switch (key) {
      case 'Tab':
      case 'Insert':
        return () => commands.insert?.({ parentId: item.id, box });
      case 'Enter':
        return () => parentId && commands.insert?.({ parentId, currentId: item.id, box });
      case 'F2':
        return () => commands.edit?.(item);
      case 'Delete':
      case 'Backspace': {
        // Whoever has just been in a panel beside the map means what it shows, or nothing.
        const isOfPanel = event.target !== map.focusEl && (onScreen.details ?? onScreen.sidebar);
        return isOfPanel ? undefined : () => commands.deleteItems?.(map.getSelectionModels());
      }
      case ' ':
        return () => undefined;
      default:
        return undefined;
    }
  }

  #goTowards(item: PaperItem, direction: Direction): void {
    const next = this.#rules.findNeighbour(item, direction);
    if (next) this.#map.selectionHandler.selectModel(next, { animated: true });
  }
}

const ownKeys =
  '.edge-panel, #people-sidebar, #menu-sidebar, [role="dialog"], [role="menu"], .dropdown-menu, #paper-item-input-tools';

function presenterStep(event: KeyboardEvent, hasSelection: boolean, isPresenting: boolean) {
  const { key, altKey, ctrlKey, metaKey, shiftKey } = event;
  const hasCommand = ctrlKey || metaKey;
  if (key === ' ' && hasSelection) return hasCommand ? 'previous' : 'next';
  if (hasCommand || altKey) return undefined;
  if (hasSelection && ['PageUp', 'ArrowUp', 'ArrowLeft'].includes(key)) return 'previous';
  if (hasSelection && ['PageDown', 'ArrowDown', 'ArrowRight'].includes(key)) return 'next';
  const letter = letterOf(event);
  if (!isPresenting) return letter === 'p' && !shiftKey ? 'start' : undefined;
  return key === 'Escape' ? 'stop' : letter === 'f' ? 'fullScreen' : undefined;
}
