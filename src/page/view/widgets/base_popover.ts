import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import type { EventsOf } from '../../base/halvoran/emitter';
import { View } from '../../base/halvoran/view';
import { noteOpening } from '../../base/overlay/openings';
import { openPopup, type Popup } from '../../kit/popover';
import { type AnchorPlacement, placeAtAnchor, placeAtPoint, type Size } from './popover_placement';

export type AttachTo = Element | string | null | undefined;

export interface BasePopoverOptions {
  /** A point of the window to hang below. */
  mouseCoords?: { x: number; y: number } | undefined;
  /** What to stand under: an element, or a selector. Without it and a point, the popover stands near the top of the window. */
  attachTo?: AttachTo;
  showArrow?: boolean | undefined;
  /** Fixes the arrow; a class of the arrow as well. */
  arrowPosition?: 'left' | (string & {}) | undefined;
}

// oxlint-disable-next-line typescript/no-empty-object-type -- no events of its own
type NoEvents = {};

const resizeQuietMs = 300;
/** Between the arrow's tip and the box. */
const arrowMargin = 10;

/**
 * A popup that is a view, with a backdrop that closes it. A kind of popover gives `content` and may change the settings below. Its
 * owner appends the drawn element to the body, and removes the view at "view:closed".
 */
export abstract class BasePopover<X extends EventsOf<X> = NoEvents> extends View<X> {
  protected readonly popoverClass: string = '';
  protected readonly roundedArrow: boolean = false;
  /** Says what it is to those who can't see it. */
  protected readonly label: string = '';
  protected readonly POPOVER_POSITION_BLEED: number = 20;
  protected readonly MIN_POPOVER_HEIGHT: number = 100;
  protected readonly MAX_POPOVER_HEIGHT: number | undefined = undefined;

  readonly #options: BasePopoverOptions;
  #anchor: Element | undefined;
  #state: 'new' | 'measured' | 'shown' | 'hidden' = 'new';
  #popup: Popup | undefined;
  #dropResize: (() => void) | undefined;

  constructor(options: BasePopoverOptions = {}) {
    super();
    this.#options = options;
    this.#anchor = getAttachToEl(options.attachTo);
    this.own(() => {
      this.#state = 'hidden';
      this.#popup?.close();
    });
  }

  protected abstract content(): TemplateResult | typeof nothing;

  /** The part of the content that scrolls when there is little room below the box. */
  protected wrappable(): HTMLElement | null {
    return null;
  }

  /** Drawn now, placed and seen on the next turn, when its owner has put it into the page. */
  override render(): this {
    super.render();
    if (this.#state === 'new') {
      this.#state = 'measured';
      noteOpening(this.el, true);
      this.after(0, () => this.#show());
    } else if (this.#state === 'shown') this.#placeAgain();
    return this;
  }

  protected override template(): TemplateResult {
    const { showArrow, arrowPosition = '' } = this.#options;
    const classes = { 'base-popover': true, popover: true, 'dropdown-menu': true, bottom: Boolean(showArrow) };
    const own = Object.fromEntries(this.popoverClass.split(' ').flatMap((name) => (name ? [[name, true]] : [])));
    const arrow = `${this.roundedArrow ? 'rounded-arrow' : 'arrow'} ${arrowPosition}`;
    return html`<div class="popover-backdrop" @click=${() => this.onBackdropClick()}></div>
      <div class=${classMap({ ...classes, ...own })} role="dialog" aria-label=${this.label || nothing}>
        ${showArrow ? html`<i class=${arrow}></i>` : nothing}
        <div class="base-popover-content">${this.content()}</div>
      </div>`;
  }

  #box(): HTMLElement {
    return this.#part('.base-popover');
  }

  #part(selector: string): HTMLElement {
    const part = this.el.querySelector<HTMLElement>(selector);
    if (!part) throw new Error(`A popover needs its ${selector}`);
    return part;
  }

  #show(): void {
    if (this.#state !== 'measured') return;
    this.#state = 'shown';
    const box = this.#box();
    this.positionPopover();
    box.classList.add('shown');

    this.#popup = openPopup(this.el, {
      opener: this.#anchor ?? document.activeElement ?? undefined,
      onDismiss: () => this.maybeHidePopover(),
      onClose: () => this.hidePopover(),
    });
    this.listenToDom(window, 'resize', () => this.#onWindowResize());
    this.onShown();
  }

  /** It is placed, and holds the focus. */
  protected onShown(): void {}

  protected onBackdropClick(): void {
    this.maybeHidePopover();
  }

  #onWindowResize(): void {
    if (this.#state !== 'shown') return;
    this.#dropResize?.();
    this.#dropResize = this.after(resizeQuietMs, () => this.#placeAgain());
  }

  // Placing

  /** It stays where it is when its anchor has gone. */
  #placeAgain(): void {
    if (this.#anchor?.isConnected !== false) this.positionPopover();
  }

  positionPopover(): void {
    const box = this.#box();
    const { mouseCoords } = this.#options;
    if (mouseCoords) move(box, placeAtPoint(windowSize(), outerSize(box), mouseCoords));
    else if (this.#anchor) this.#keepScrolled(() => this.#placeAt(box));
    else Object.assign(box.style, { left: '0', right: '0', top: '200px', margin: '0 auto' });
  }

  /** Measuring lets lists grow to their full height, which scrolls them back to the top. */
  #keepScrolled(place: () => void): void {
    const scrolled = [this.#part('.base-popover-content'), this.wrappable()].map((el) => [el, el?.scrollTop] as const);
    place();
    for (const [el, top] of scrolled) if (el && top) el.scrollTop = top;
  }

  #placeAt(box: HTMLElement): void {
    const { showArrow, arrowPosition } = this.#options;
    box.style.margin = '0';
    const { left, top, arrowCss, adjustedHeight, isAbove } = this.getAttachToPosition();
    if (showArrow) box.style.marginTop = `${isAbove ? -arrowMargin : arrowMargin}px`;
    box.classList.toggle('bottom', Boolean(showArrow) && !isAbove);
    box.dataset['side'] = isAbove ? 'top' : 'bottom';
    if (showArrow && !arrowPosition) {
      const arrow = this.#part('.arrow, .rounded-arrow');
      Object.assign(arrow.style, { left: arrowCss?.left ?? '', right: arrowCss ? `${arrowCss.right}px` : '' });
    }
    move(box, { left: showArrow && arrowPosition === 'left' ? Math.max(0, left - 20) : left, top });
    const content = this.#part('.base-popover-content');
    const wrappable = this.wrappable();
    if (adjustedHeight === undefined) return;
    if (!wrappable) content.style.height = `${adjustedHeight}px`;
    else {
      // The list alone scrolls, not what stands around it.
      const around = content.offsetHeight - wrappable.offsetHeight;
      wrappable.style.height = `${Math.max(this.MIN_POPOVER_HEIGHT, adjustedHeight - around)}px`;
    }
  }

  getAttachToPosition(): AnchorPlacement {
    const anchor = this.#anchor;
    if (!anchor) throw new Error('This popover has no anchor');
    const { showArrow, arrowPosition } = this.#options;
    for (const el of [this.#part('.base-popover-content'), this.wrappable()]) if (el) el.style.height = '';
    return placeAtAnchor({
      window: windowSize(),
      box: outerSize(this.#box()),
      anchor: anchor.getBoundingClientRect(),
      arrow: showArrow ? this.#part('.arrow, .rounded-arrow').offsetWidth : undefined,
      hasFixedArrow: Boolean(arrowPosition),
      bleed: this.POPOVER_POSITION_BLEED,
      maxHeight: this.MAX_POPOVER_HEIGHT,
    });
  }

  repositionPopoverToElement(target: AttachTo): void {
    this.#anchor = getAttachToEl(target);
    this.positionPopover();
  }

  // Closing

  close(): void {
    this.hidePopover();
  }

  /** What a press on the backdrop and Escape do: a kind of popover may ask first. */
  maybeHidePopover(): void {
    this.hidePopover();
  }

  hidePopover(): void {
    if (this.#state === 'hidden') return;
    this.#state = 'hidden';
    this.#popup?.close();
    this.el.hidden = true;
    // Events of its kinds can't change what this one carries.
    (this as View).trigger('view:closed');
  }
}

function getAttachToEl(value: AttachTo): Element | undefined {
  return (typeof value === 'string' ? document.querySelector(value) : value) ?? undefined;
}

const windowSize = (): Size => ({ width: window.innerWidth, height: window.innerHeight });

function outerSize(el: HTMLElement): Size {
  const { marginLeft, marginRight, marginTop, marginBottom } = getComputedStyle(el);
  return {
    width: el.offsetWidth + Number.parseFloat(marginLeft) + Number.parseFloat(marginRight),
    height: el.offsetHeight + Number.parseFloat(marginTop) + Number.parseFloat(marginBottom),
  };
}

function move(el: HTMLElement, { left, top }: { left: number; top: number }): void {
  Object.assign(el.style, { left: `${left}px`, top: `${top}px`, right: 'auto' });
}
