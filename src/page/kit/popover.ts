import { render, type TemplateResult } from 'lit-html';
import { findTabStops, rememberFocus, turnTabAround } from '../base/overlay/focus';
import { type Anchor, type FloatOptions, keepBeside } from '../base/overlay/float';
import { addLayer, attachTo, contains, isInside } from '../base/overlay/layers';
import { hideLandmarks } from '../base/overlay/modal';

export interface PopupOptions extends Omit<FloatOptions, 'onLost'> {
  /** Without one the caller places the element. */
  anchor?: Anchor | undefined;
  /** Covers the window, so that the click that closes the popover does nothing else. */
  hasBackdrop?: boolean;
  /** Leaves the focus where it is, as for a list under a field. */
  leavesFocus?: boolean;
  /** What it belongs to, when that is not its anchor. */
  opener?: Element | undefined;
  /** In place of closing at Escape and at a press elsewhere: it may ask first. */
  onDismiss?: () => void;
  /** Called before a press elsewhere closes it: what was done in it counts. Escape closes it without. */
  onLeave?: () => void;
  /** Called once, however it was closed. */
  onClose?: () => void;
}

export interface Popup {
  readonly el: HTMLElement;
  readonly isOpen: boolean;
  readonly close: () => void;
}

interface OpenPopup extends Popup {
  readonly opener: Element | undefined;
}
const openPopups = new Set<OpenPopup>();

const elementOf = (anchor: Anchor | undefined): Element | undefined =>
  anchor instanceof Element ? anchor : anchor?.contextElement;

/**
 * Puts an element over the page and closes it by Escape, a press elsewhere, or when its anchor has gone. There is one at a time,
 * but one may open another from within.
 */
export function openPopup(el: HTMLElement, options: PopupOptions = {}): Popup {
  const { anchor, hasBackdrop = false, leavesFocus = false, onClose } = options;
  const opener = options.opener ?? elementOf(anchor);
  closePopups(opener);

  const ends: (() => void)[] = [];
  const popup = {
    el,
    opener,
    isOpen: true,
    close: () => {
      if (!popup.isOpen) return;
      popup.isOpen = false;
      openPopups.delete(popup);
      for (const other of openPopups) if (other.opener && contains(el, other.opener)) other.close();
      for (const end of ends) end();
      onClose?.();
    },
  };
  openPopups.add(popup);

  attachTo(opener, el);
  if (hasBackdrop) ends.push(coverPage(popup, options.onLeave));
  const giveFocusBack = leavesFocus ? undefined : rememberFocus(el);
  if (el.parentNode !== document.body) document.body.append(el);
  hideLandmarks(el);
  const dismiss = options.onDismiss ?? popup.close;
  if (anchor) ends.push(keepBeside(anchor, el, { ...options, onLost: popup.close }));
  ends.push(addLayer({ el, dismiss, isOfField: leavesFocus }));
  if (opener?.matches('button, [role="button"], [role="combobox"]')) ends.push(markExpanded(opener));

  const ending = new AbortController();
  const { signal } = ending;
  document.addEventListener(
    'pointerdown',
    (event) => {
      if (isInside(event, el) || (opener && event.composedPath().includes(opener))) return;
      options.onLeave?.();
      dismiss();
    },
    { signal, capture: true },
  );
  if (!leavesFocus) {
    el.addEventListener('keydown', (event) => turnTabAround(el, event), { signal });
    const first = findTabStops(el).find((stop) => !stop.matches('.close, .close-button'));
    if (!el.contains(document.activeElement)) (first ?? focusItself(el)).focus({ preventScroll: true });
  }
  ends.push(
    () => ending.abort(),
    () => {
      giveFocusBack?.();
      el.remove();
    },
  );
  return popup;
}

/** Closes what is open, but for the ones that a place lies in. */
export function closePopups(place?: Element): void {
  for (const popup of openPopups) if (!place || !contains(popup.el, place)) popup.close();
}

/** A second press on a button closes what the first one opened: answers whether it did. */
export function closePopupOf(anchor: Anchor): boolean {
  const opener = elementOf(anchor);
  for (const popup of openPopups) {
    if (opener && popup.opener === opener) {
      popup.close();
      return true;
    }
  }
  return false;
}

export interface PopoverOptions extends PopupOptions {
  anchor: Anchor;
  className?: string;
  hasArrow?: boolean;
  /** Names it for those who can't see it. */
  label?: string;
}

/**
 * Shows content in a white frame beside its anchor. Pressing the same button again closes it: then nothing is answered. A view
 * given as content is drawn by its owner, who removes it in `onClose`.
 */
export function openPopover(content: TemplateResult | HTMLElement, options: PopoverOptions): Popup | undefined {
  if (closePopupOf(options.anchor)) return undefined;
  const el = document.createElement('div');
  el.className = `popover ${options.className ?? ''}`;
  el.role = 'dialog';
  if (options.label) el.ariaLabel = options.label;
  if (options.hasArrow ?? true) {
    const arrow = document.createElement('i');
    arrow.className = 'arrow';
    el.append(arrow);
  }
  const inner = document.createElement('div');
  inner.className = 'popover-content';
  if (content instanceof HTMLElement) inner.append(content);
  else render(content, inner);
  el.append(inner);
  return openPopup(el, { gap: 10, ...options });
}

function coverPage(popup: OpenPopup, onLeave?: () => void): () => void {
  const backdrop = document.createElement('div');
  backdrop.className = 'popover-backdrop';
  // A press on it closes nothing yet: what lies below would get the release.
  attachTo(popup.el, backdrop);
  backdrop.addEventListener('click', () => {
    onLeave?.();
    popup.close();
  });
  document.body.append(backdrop);
  return () => backdrop.remove();
}

function markExpanded(opener: Element): () => void {
  opener.setAttribute('aria-expanded', 'true');
  return () => opener.setAttribute('aria-expanded', 'false');
}

function focusItself(el: HTMLElement): HTMLElement {
  el.tabIndex = -1;
  return el;
}
