const focusable =
  'a[href], button, input:not([type="hidden"]), select, textarea, [tabindex], [contenteditable]:not([contenteditable="false"]), summary';

/** These keep all other keys for themselves: they get the focus only from somebody who goes there. */
const films = 'iframe, video[controls], audio[controls]';

/** What the Tab key reaches within an element, in its order; films are left out. */
export function findTabStops(root: Element): HTMLElement[] {
  return findStops(root, focusable);
}

function findStops(root: Element, selector: string): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>(selector)].filter(
    (el) =>
      el.tabIndex >= 0 &&
      !el.matches(':disabled') &&
      el.checkVisibility({ visibilityProperty: true }) &&
      !isPassedBy(el, root),
  );
}

/** Of the radio buttons of one group Tab reaches only one: the chosen one, or where the focus is. */
function isPassedBy(el: Element, root: Element): boolean {
  if (!(el instanceof HTMLInputElement) || el.type !== 'radio' || !el.name) return false;
  const group = [...root.querySelectorAll<HTMLInputElement>(`[type="radio"][name="${CSS.escape(el.name)}"]`)];
  const stop =
    group.find((radio) => radio.checked) ?? group.find((radio) => radio === document.activeElement) ?? group[0];
  return stop !== el;
}

/** Lets Tab go round within an element. */
export function turnTabAround(root: Element, event: KeyboardEvent): void {
  if (event.key !== 'Tab' || event.defaultPrevented) return;
  const stops = findStops(root, `${focusable}, ${films}`);
  const [first, last] = [stops[0], stops.at(-1)];
  const at = document.activeElement;
  const isAtEnd = event.shiftKey ? at === first || !stops.some((stop) => stop === at) : at === last;
  if (stops.length && !isAtEnd) return;
  event.preventDefault();
  (event.shiftKey ? last : first)?.focus();
}

/** Keys of the window's menu. Whatever keeps keys from the screen below lets these pass: the window hears them last. */
export const mayBeOfMenu = ({ key, ctrlKey, metaKey }: KeyboardEvent): boolean =>
  ctrlKey || metaKey || /^F\d+$/.test(key);

/** Where the focus came from that each open float has. */
const loans = new Set<{ former: Element | null }>();

/** Remembers where the focus is; the answer puts it back there, unless a person has moved on meanwhile. */
export function rememberFocus(within: Element): () => void {
  const loan = { former: document.activeElement };
  loans.add(loan);
  return () => {
    loans.delete(loan);
    const { former } = loan;
    // What was opened from here and stays gives it back to where this one had it from.
    for (const other of loans) if (within.contains(other.former)) other.former = former;
    const at = document.activeElement;
    if (at && at !== document.body && !within.contains(at)) return;
    // The screen as a whole has it only until a part of it is there: the shell knows which.
    if (former instanceof HTMLElement && former.isConnected && former.localName !== 'main') {
      former.focus({ preventScroll: true });
    }
    // What fades away is still in the page, but takes no more keys.
    if (at instanceof HTMLElement && within.contains(document.activeElement)) at.blur();
  };
}

/** What floats has led somewhere: when it closes, the focus goes there and not back. */
export function leadFocusTo(place: Element): void {
  for (const loan of loans) loan.former = place;
}

/** The focus that somebody waits for. There is one focus, so there is one wish: the newest. */
export interface FocusWish {
  /** What is to get it, once that has been made. */
  find: () => HTMLElement | null | undefined;
  /** How it takes it, where that is more than the browser's way. */
  take?: ((el: HTMLElement) => void) | undefined;
  isOver: () => boolean;
}

/** Whether it stands in the page, can be seen and answers. */
export const canTakeFocus = (el: HTMLElement): boolean =>
  el.isConnected && !el.closest('[inert]') && !el.matches(':disabled') && el.checkVisibility();

export const fields = 'input, textarea, select, [contenteditable]';
/** Ticks and sliders hold no text. */
export const textFields =
  'input:not([type=checkbox], [type=radio], [type=range]), textarea, [contenteditable]:not([contenteditable="false"])';
let endWish: (() => void) | undefined;

/** Gives the focus to an element as soon as it stands in the page and can take it, unless the person goes elsewhere first. */
export function wishFocus({ find, take = (el) => el.focus({ preventScroll: true }), isOver }: FocusWish): void {
  endWish?.();
  const grant = (): boolean => {
    const el = isOver() ? undefined : find();
    if (!isOver() && !(el && canTakeFocus(el))) return false;
    endWish?.();
    // Taking it may bring on a wish for something within.
    if (el) take(el);
    return true;
  };
  if (grant()) return;
  const ending = new AbortController();
  const { signal } = ending;
  const observer = new MutationObserver(grant);
  endWish = () => {
    endWish = undefined;
    ending.abort();
    observer.disconnect();
  };
  observer.observe(document, { childList: true, subtree: true, attributeFilter: ['inert', 'hidden'] });
  addEventListener('pointerdown', endWish, { signal, capture: true });
  const onKey = ({ key, target }: KeyboardEvent): void => {
    if (key === 'Tab' || (target instanceof Element && target.matches(fields))) endWish?.();
  };
  addEventListener('keydown', onKey, { signal, capture: true });
}
