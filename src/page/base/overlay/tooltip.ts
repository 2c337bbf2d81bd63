import { render, type TemplateResult } from 'lit-html';
import { conf } from '../conf';
import { shorten } from '../text/clip';
import { type Anchor, keepBeside, type Placement } from './float';

export type TooltipContent = string | TemplateResult;

export interface TooltipOptions {
  /** A function is asked each time the tooltip shows; an empty text shows none. */
  content?: TooltipContent | (() => TooltipContent);
  placement?: Placement;
  className?: string;
  delayMs?: number;
  /** What the tooltip is attached to, in place of the body. */
  container?: Element | undefined;
}

const textAttribute = 'data-original-title';
/** Someone who has just read one tooltip gets the next one at once. */
const warmMs = 400;

const bound = new WeakMap<Element, TooltipOptions>();
let lastId = 0;

/** Draws a tooltip now; answers how to take it away. */
function draw(anchor: Anchor, content: TooltipContent, options: TooltipOptions, onLost: () => void): HTMLElement {
  const el = document.createElement('div');
  el.className = `tooltip ${options.className ?? ''}`;
  el.id = `tooltip-${++lastId}`;
  el.role = 'tooltip';
  const arrow = document.createElement('i');
  arrow.className = 'arrow';
  const text = document.createElement('div');
  if (typeof content === 'string') text.style.whiteSpace = 'pre-line';
  // The whole of a very long name would run out of the window.
  render(typeof content === 'string' ? shorten(content, 400) : content, text);
  el.append(arrow, text);
  (options.container ?? document.body).append(el);
  ends.set(el, keepBeside(anchor, el, { placement: options.placement ?? 'top', gap: 8, onLost }));
  return el;
}
const ends = new WeakMap<Element, () => void>();

function erase(el: Element | undefined): void {
  if (!el) return;
  ends.get(el)?.();
  el.remove();
}

/** The one tooltip that follows the pointer or the focus. */
interface Current {
  anchor: Element;
  timer: number;
  el?: HTMLElement;
  /** Set while the element lies below a pointer that has not moved since it came, and has not had the focus either. */
  wake?: (() => void) | undefined;
  /** Gives back what the anchor's attributes were. */
  restore: () => void;
}
let current: Current | undefined;
let lastHiddenAt = -Infinity;
let isListening = false;

/**
 * From now on every element with a `title` shows it as a tooltip, beside the side that its `data-placement` names. Asked for by
 * the first view that has tooltips; once for the whole page.
 */
export function listenForTooltips(): void {
  if (isListening) return;
  isListening = true;
  // In the capture phase: screens stop some of these events.
  document.addEventListener(
    'pointerover',
    (event) => {
      const { pointerType, buttons, target } = event;
      // With a button held something is being dragged.
      if (pointerType !== 'touch') follow(buttons ? null : target, !hasMoved(event));
    },
    true,
  );
  document.addEventListener(
    'pointermove',
    (event) => {
      if (hasMoved(event)) current?.wake?.();
    },
    { capture: true, passive: true },
  );
  document.addEventListener('pointerdown', hideTooltip, true);
  document.addEventListener('keydown', hideTooltip, true);
  document.addEventListener('focusin', (event) => {
    if (event.target instanceof Element && event.target.matches(':focus-visible:not(input, textarea)')) {
      follow(event.target);
    }
  });
  document.addEventListener('focusout', forget);
  document.documentElement.addEventListener('pointerleave', forget);
}

/** What a new screen or a scroll brings below a resting pointer, nobody has pointed at. */
const pointer = { x: NaN, y: NaN };
function hasMoved({ clientX: x, clientY: y }: PointerEvent): boolean {
  const isElsewhere = x !== pointer.x || y !== pointer.y;
  Object.assign(pointer, { x, y });
  return isElsewhere;
}

function follow(target: EventTarget | null, isResting = false): void {
  let anchor = target instanceof Element ? target : null;
  while (anchor && anchor !== current?.anchor && !bound.has(anchor) && !anchor.getAttribute('title')) {
    anchor = anchor.parentElement;
  }
  if (anchor === (current?.anchor ?? null)) {
    if (!isResting) current?.wake?.();
    return;
  }
  forget();
  if (!anchor) return;
  const options = bound.get(anchor) ?? declared(anchor);
  const isWarm = performance.now() - lastHiddenAt < warmMs;
  const delay = isWarm ? 0 : (options.delayMs ?? conf.tooltip.delay.short);
  const next: Current = { anchor, restore: silenceTitle(anchor), timer: 0 };
  const start = (): void => {
    next.wake = undefined;
    next.timer = window.setTimeout(() => showCurrent(options), delay);
  };
  current = next;
  if (isResting) next.wake = start;
  else start();
}

function declared(anchor: Element): TooltipOptions {
  const container = anchor.closest('[data-tooltip-container]')?.getAttribute('data-tooltip-container');
  return {
    content: anchor.getAttribute('title') ?? '',
    placement: placementOf(anchor.getAttribute('data-placement')),
    container: (container && document.querySelector(container)) || undefined,
  };
}

const sides = ['top', 'bottom', 'left', 'right'] as const;
function placementOf(text: string | null): Placement {
  return sides.find((side) => side === text) ?? 'top';
}

/** Keeps the browser from showing the title as well, without taking the name from a button that has no other. */
function silenceTitle(anchor: Element): () => void {
  if (!anchor.hasAttribute('title')) return () => {};
  const isOnlyName = !anchor.hasAttribute('aria-label') && !anchor.textContent.trim();
  let title = '';
  const silence = (): void => {
    const given = anchor.getAttribute('title');
    if (given === null) return;
    title = given;
    anchor.removeAttribute('title');
    if (isOnlyName) anchor.setAttribute('aria-label', title);
  };
  silence();
  // A redraw may bring a new one: a button says something else once it is pressed.
  const redraws = new MutationObserver(silence);
  redraws.observe(anchor, { attributeFilter: ['title'] });
  return () => {
    redraws.disconnect();
    silence();
    anchor.setAttribute('title', title);
    if (isOnlyName) anchor.removeAttribute('aria-label');
  };
}

function showCurrent(options: TooltipOptions): void {
  if (!current) return;
  const { anchor } = current;
  const content = typeof options.content === 'function' ? options.content() : options.content;
  if (!content || !anchor.isConnected) return;
  const el = draw(anchor, content, options, forget);
  current.el = el;
  if (anchor.hasAttribute('aria-describedby') || anchor.getAttribute('aria-label') === content) return;
  anchor.setAttribute('aria-describedby', el.id);
  const { restore } = current;
  current.restore = () => {
    restore();
    anchor.removeAttribute('aria-describedby');
  };
}

/** Takes the tooltip away until the pointer or the focus has left its element: after a click or a key it only covers things. */
export function hideTooltip(event?: Event): void {
  if (!current || (event?.type === 'click' && !event.composedPath().includes(current.anchor))) return;
  clearTimeout(current.timer);
  // A key may be on the way to the element.
  if (event?.type !== 'keydown') current.wake = undefined;
  erase(current.el);
  delete current.el;
}

/** The pointer or the focus has left the element. */
function forget(): void {
  if (!current) return;
  if (current.el) lastHiddenAt = performance.now();
  hideTooltip();
  current.restore();
  current = undefined;
}

/** Gives an element a tooltip of its own making: a template, or a text that is worked out each time. Answers how to end it. */
export function setTooltip(anchor: Element, options: TooltipOptions): () => void {
  listenForTooltips();
  bound.set(anchor, options);
  return () => {
    if (bound.get(anchor) !== options) return;
    bound.delete(anchor);
    if (current?.anchor === anchor) forget();
  };
}

/** Opens the tooltip that an element was given, as if the pointer had rested on it. */
export function showTooltipNow(anchor: Element): void {
  const options = bound.get(anchor);
  if (!options) return;
  follow(anchor);
  hideTooltip();
  showCurrent(options);
}

/** Shown and hidden by the program only. While it shows, the element's `data-original-title` holds its text. */
export class ManualTooltip {
  #el: HTMLElement | undefined;
  #timer = 0;

  constructor(
    private readonly anchor: Element,
    private readonly options: Omit<TooltipOptions, 'content' | 'delayMs'> = {},
  ) {}

  get isShown(): boolean {
    return this.#el !== undefined;
  }

  /** A text given while another one shows replaces it. */
  show(text: TooltipContent = this.anchor.getAttribute(textAttribute) ?? '', hideAfterMs?: number): void {
    this.hide();
    if (!text) return;
    if (typeof text === 'string') this.anchor.setAttribute(textAttribute, text);
    this.#el = draw(this.anchor, text, this.options, () => this.hide());
    this.#el.setAttribute('aria-live', 'polite');
    if (hideAfterMs !== undefined) this.#timer = window.setTimeout(() => this.hide(), hideAfterMs);
  }

  hide(): void {
    clearTimeout(this.#timer);
    erase(this.#el);
    this.#el = undefined;
    this.anchor.removeAttribute(textAttribute);
  }
}
