import type { EventsOf } from '../../base/halvoran/emitter';
import { hasOpened } from '../../base/overlay/layers';
import { blurBehind } from '../../base/overlay/modal';
import { BasePopover, type BasePopoverOptions } from './base_popover';
import type { Box, Place, Size } from './popover_placement';

export interface FormPopoverOptions extends Pick<BasePopoverOptions, 'attachTo' | 'showArrow'> {
  mouseCoords?: { x: number; y: number } | false | undefined;
  /** What it must stay inside; else the window. */
  viewportEl?: Element | null | undefined;
}

const usualTop = 200;
const arrowShift = 20;

/** Below the point, under the anchor or else above it, or in the middle near the top; and always inside the viewport. */
export function placeForm(
  viewport: Box,
  box: Size,
  at: { point?: { x: number; y: number }; anchor?: Box; gap?: number },
): Place {
  const { point, anchor, gap = 0 } = at;
  const right = viewport.left + viewport.width;
  const bottom = viewport.top + viewport.height;
  let place = { left: viewport.left + (viewport.width - box.width) / 2, top: usualTop };
  if (point) place = { left: point.x - box.width / 2, top: point.y };
  else if (anchor) {
    const below = anchor.top + anchor.height + gap;
    const above = anchor.top - gap - box.height;
    place = {
      left: anchor.left + box.width > right ? anchor.left + anchor.width - box.width : anchor.left,
      top: below + box.height > bottom && above >= viewport.top ? above : below,
    };
  }
  return {
    left: Math.max(viewport.left, Math.min(place.left, right - box.width)),
    top: Math.max(0, Math.min(place.top, bottom - box.height)),
  };
}

// oxlint-disable-next-line typescript/no-empty-object-type -- no events of its own
type NoEvents = {};

/** A popover that holds a form: it is never cut short, and a press that closes one of its menus does nothing else. */
export abstract class FormPopover<X extends EventsOf<X> = NoEvents> extends BasePopover<X> {
  readonly #options: FormPopoverOptions;
  readonly #anchor: Element | undefined;
  #hadOpenMenu = false;

  constructor(options: FormPopoverOptions) {
    const { attachTo, mouseCoords } = options;
    const anchor = (typeof attachTo === 'string' ? document.querySelector(attachTo) : attachTo) ?? undefined;
    super({ attachTo: anchor, showArrow: Boolean(anchor && options.showArrow), arrowPosition: 'left' });
    this.#options = options;
    this.#anchor = anchor;
    this.el.classList.add('form-popover');
    if (!mouseCoords && !anchor) (this as BasePopover).once('view:closed', this.own(blurBehind()));
    // On the window: the menu itself closes when the press reaches the document.
    const onPress = (): void => void (this.#hadOpenMenu = hasOpened(this.el));
    this.listenToDom(window, 'pointerdown', onPress, { capture: true });
  }

  protected override onBackdropClick(): void {
    if (!this.#hadOpenMenu) this.onClickBeside();
  }

  protected onClickBeside(): void {
    this.hidePopover();
  }

  override positionPopover(): void {
    const box = this.el.querySelector<HTMLElement>('.base-popover');
    if (!box) return;
    const { mouseCoords, viewportEl, showArrow } = this.#options;
    const anchor = this.#anchor?.getBoundingClientRect();
    const viewport = viewportEl?.getBoundingClientRect() ?? new DOMRect(8, 8, innerWidth - 16, innerHeight - 16);
    const size = { width: box.offsetWidth, height: box.offsetHeight };
    const { left, top } = placeForm(viewport, size, {
      ...(mouseCoords && { point: mouseCoords }),
      ...(anchor && {
        anchor: showArrow
          ? new DOMRect(anchor.x - arrowShift, anchor.y, anchor.width + 2 * arrowShift, anchor.height)
          : anchor,
      }),
      gap: showArrow ? 10 : 6,
    });
    Object.assign(box.style, { left: `${left}px`, top: `${top}px` });
    if (!anchor) return;
    box.dataset['side'] = top < anchor.top ? 'top' : 'bottom';
    const tip = Math.max(14, Math.min(anchor.left + anchor.width / 2 - left - 7, size.width - 28));
    box.querySelector<HTMLElement>(':scope > .arrow')?.style.setProperty('left', `${tip}px`);
  }
}
