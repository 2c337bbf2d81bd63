import { Emitter } from '../halvoran/emitter';
import { findTabStops, rememberFocus, turnTabAround } from './focus';
import { addLayer, attachTo, contains, isTopLayer, type Layer } from './layers';

export interface ModalOptions {
  /** A click beside the dialog does not close it. */
  isStatic?: boolean;
  /** Escape does not close it either. */
  ignoresEscape?: boolean;
  /** What gets the focus first: a selector. Otherwise `[autofocus]`, the first field, or the first button. */
  focus?: string;
  /** A question that interrupts, read out at once. */
  isAlert?: boolean;
}

export interface HideRequest {
  /** Keeps the dialog open. */
  refuse(): void;
}

export interface ModalEvents {
  shown: [];
  /** It is asked to close, by whatever way. */
  hide: [request: HideRequest];
  hiding: [];
  hidden: [];
}

/** Also those that are fading away. */
const modals = new Set<Modal>();
const blurs = new Set<object>();

/** Tells when dialogs come and go: `allClosed` once none is left. */
export const dialogs = new Emitter<{ opened: []; allClosed: []; ending: [] }>();

/** The person is no longer signed in: only messages stay. Whoever would open a next dialog hears `ending`. */
export function endDialogs(): void {
  dialogs.trigger('ending');
  for (const modal of modals) if (!modal.isAlert) modal.destroy();
}

export function hasOpenDialogs(): boolean {
  return [...modals].some((modal) => modal.isOpen);
}

/** Blurs the screen behind for as long as at least one dialog wants it; answers how to end one's own wish. */
export function blurBehind(): () => void {
  const wish = {};
  blurs.add(wish);
  document.body.classList.add('modal-open-blurred');
  return () => {
    blurs.delete(wish);
    if (!blurs.size) document.body.classList.remove('modal-open-blurred');
  };
}

/**
 * Makes a dialog of an element that fills the window and holds a `.modal` box, such as the root of a view. It stands in the body
 * like all that floats, so that tooltips and pickers can lie above it.
 */
export class Modal extends Emitter<ModalEvents> implements Layer {
  #state: 'closed' | 'open' | 'fading' = 'closed';
  #end = (): void => {};

  constructor(
    readonly el: HTMLElement,
    private readonly options: ModalOptions = {},
  ) {
    super();
  }

  get isOpen(): boolean {
    return this.#state === 'open';
  }

  get isAlert(): boolean {
    return this.options.isAlert ?? false;
  }

  show(): this {
    if (this.#state !== 'closed') return this;
    this.#state = 'open';
    const { el, options } = this;
    el.classList.add('modal-backdrop');
    if (!el.isConnected) document.body.append(el);
    const box = el.querySelector<HTMLElement>('.modal') ?? el;
    box.role ??= options.isAlert ? 'alertdialog' : 'dialog';
    box.ariaModal = 'true';
    nameAfterTitle(box);
    hideLandmarks(box);

    // Clicks in it count as clicks in the popover that asked for it, which so stays open.
    const opener = document.activeElement;
    if (opener && opener !== document.body) attachTo(opener, el);
    const giveFocusBack = rememberFocus(el);
    const takeAway = addLayer(this);
    const ending = new AbortController();
    const { signal } = ending;
    el.addEventListener('keydown', (event) => turnTabAround(el, event), { signal });
    document.addEventListener('focusin', (event) => this.#keepFocus(event), { signal });
    this.#closeOnClickBeside(box, signal);

    modals.add(this);
    document.body.classList.add('modal-open');
    this.#end = () => {
      ending.abort();
      takeAway();
      if (!hasOpenDialogs()) document.body.classList.remove('modal-open');
      giveFocusBack();
    };
    this.focusFirst();
    this.trigger('shown');
    dialogs.trigger('opened');
    return this;
  }

  /** Closes it, unless a listener of "hide" refuses. Answers whether it is closing. */
  hide(): boolean {
    if (this.#state !== 'open') return this.#state === 'fading';
    let isRefused = false;
    this.trigger('hide', { refuse: () => (isRefused = true) });
    if (isRefused) return false;
    this.#state = 'fading';
    // Keys and focus belong to what is below at once; only the picture fades.
    this.el.inert = true;
    this.#end();
    this.el.classList.add('closing');
    this.trigger('hiding');
    void fadeOut(this.el).then(() => this.#finish());
    return true;
  }

  dismiss(): void {
    if (!this.options.ignoresEscape) this.hide();
  }

  /** Ends it at once, without asking: its view goes. */
  destroy(): void {
    if (this.#state === 'open') {
      this.#state = 'fading';
      this.#end();
    }
    this.#finish();
  }

  focusFirst(): void {
    const stops = findTabStops(this.el);
    const wanted = this.options.focus ? this.el.querySelector<HTMLElement>(this.options.focus) : null;
    const first =
      wanted ??
      this.el.querySelector<HTMLElement>('[autofocus]') ??
      stops.find((stop) => stop.matches('input, textarea, select')) ??
      stops.find((stop) => !stop.matches('.close, .close-button')) ??
      stops[0];
    if (first) {
      first.focus({ preventScroll: true });
      return;
    }
    const box = this.el.querySelector<HTMLElement>('.modal') ?? this.el;
    box.tabIndex = -1;
    box.focus({ preventScroll: true });
  }

  #finish(): void {
    if (this.#state === 'closed') return;
    this.#state = 'closed';
    modals.delete(this);
    this.el.classList.remove('closing');
    this.el.inert = false;
    this.el.remove();
    this.trigger('hidden');
    if (!modals.size) dialogs.trigger('allClosed');
  }

  /** Something of the screen behind asked for the focus: it stays here. What was attached to the body later lies above. */
  #keepFocus({ target, relatedTarget: former }: FocusEvent): void {
    if (!isTopLayer(this) || !(target instanceof Element) || contains(this.el, target)) return;
    const isAbove = this.el.compareDocumentPosition(target) & Node.DOCUMENT_POSITION_FOLLOWING;
    if (isAbove) return;
    // Somebody may be typing.
    if (former instanceof HTMLElement && this.el.contains(former)) former.focus({ preventScroll: true });
    if (!this.el.contains(document.activeElement)) this.focusFirst();
  }

  /** Only a press that begins and ends beside the box counts: selecting text may end there, and a hand may think better of it. */
  #closeOnClickBeside(box: Element, signal: AbortSignal): void {
    let isPressBeside = false;
    const isBeside = ({ target }: Event): boolean => target instanceof Node && !box.contains(target);
    // Heard before anybody else: a press that closes a list in the dialog closes no more than that.
    const onPress = (event: Event): void => void (isPressBeside = isTopLayer(this) && isBeside(event));
    window.addEventListener('pointerdown', onPress, { signal, capture: true });
    this.el.addEventListener('pointerup', (event) => (isPressBeside &&= isBeside(event)), { signal });
    this.el.addEventListener(
      'click',
      ({ target }) => {
        if (isPressBeside && target === this.el && !this.options.isStatic) this.hide();
      },
      { signal },
    );
  }
}

/** The head and foot of what floats would be read out as those of the whole window. */
export function hideLandmarks(box: Element): void {
  for (const part of box.querySelectorAll('header, footer')) part.role ??= 'none';
}

let lastId = 0;
function nameAfterTitle(box: HTMLElement): void {
  const title = box.querySelector('h1, h2, h3');
  if (!title || box.hasAttribute('aria-label') || box.hasAttribute('aria-labelledby')) return;
  title.id ||= `dialog-title-${++lastId}`;
  box.setAttribute('aria-labelledby', title.id);
}

/** Waits for the transitions, but no longer than they may last: a window that is not drawn never ends them. */
async function fadeOut(el: Element): Promise<void> {
  const moves = el.getAnimations({ subtree: true }).filter((move) => move instanceof CSSTransition);
  if (!moves.length) return;
  await Promise.race([
    Promise.allSettled(moves.map((move) => move.finished)),
    new Promise((done) => setTimeout(done, longestMotionMs)),
  ]);
}
const longestMotionMs = 300;
