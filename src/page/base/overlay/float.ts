import {
  arrow,
  autoUpdate,
  computePosition,
  flip,
  limitShift,
  offset,
  type Placement,
  shift,
  size,
} from '@floating-ui/dom';

export type { Placement };

/** What something floats beside: an element, or a place such as a mouse point or a shape on a canvas. */
export type Anchor = Element | { getBoundingClientRect(): DOMRect; readonly contextElement?: Element };

export interface FloatOptions {
  placement?: Placement;
  /** Pixels between the anchor and the float. */
  gap?: number;
  /** Pixels kept free at the window's edges. */
  margin?: number;
  /** Follows an anchor that moves by itself, such as an item on a canvas: one look in each frame. */
  isFollowing?: boolean;
  /** The float is at least as wide as its anchor. */
  hasAnchorWidth?: boolean;
  /** Too high for either side of its anchor, it slides over that rather than scroll in `--room`. */
  mayCoverAnchor?: boolean;
  /** The anchor has left the page, or is hidden, as a tool may be in a smaller window. */
  onLost?: () => void;
}

/** Keeps an element beside its anchor and inside the window until told to stop. An `.arrow` in it points at the anchor. */
export function keepBeside(anchor: Anchor, el: HTMLElement, options: FloatOptions = {}): () => void {
  const {
    placement = 'bottom',
    gap = 6,
    margin = 8,
    isFollowing = false,
    hasAnchorWidth = false,
    mayCoverAnchor = false,
  } = options;
  const pointer = el.querySelector<HTMLElement>(':scope > .arrow');
  let isOver = false;
  let wasSeen = false;
  Object.assign(el.style, { position: 'fixed', left: '0', top: '0' });

  const place = async (): Promise<void> => {
    const standing = anchor instanceof Element ? anchor : anchor.contextElement;
    const isSeen = !(anchor instanceof Element) || anchor.getClientRects().length > 0;
    wasSeen ||= isSeen;
    if (standing && (!standing.isConnected || (wasSeen && !isSeen))) {
      // The first look comes before the answer, without which nobody could end this.
      await Promise.resolve();
      if (!isOver) options.onLost?.();
      return;
    }
    const found = await computePosition(anchor, el, {
      strategy: 'fixed',
      placement,
      middleware: [
        offset(gap),
        flip({ padding: margin, fallbackStrategy: 'bestFit' }),
        shift({ padding: margin, crossAxis: mayCoverAnchor }),
        size({
          padding: margin,
          apply({ availableHeight, rects }) {
            el.style.setProperty('--room', `${Math.max(80, Math.floor(availableHeight))}px`);
            if (hasAnchorWidth) el.style.minWidth = `${Math.round(rects.reference.width)}px`;
          },
        }),
        // What doesn't fit into that room slides over its anchor: nothing of it may lie outside the window, unless it leaves that
        // together with an item on a canvas.
        shift({
          padding: margin,
          mainAxis: false,
          crossAxis: true,
          ...(isFollowing && { limiter: limitShift({ mainAxis: false }) }),
        }),
        ...(pointer ? [arrow({ element: pointer, padding: 12 })] : []),
      ],
    });
    if (isOver) return;
    el.style.left = `${Math.round(found.x)}px`;
    el.style.top = `${Math.round(found.y)}px`;
    el.dataset['side'] = found.placement.split('-')[0];
    if (!pointer) return;
    const { x, y } = found.middlewareData.arrow ?? {};
    pointer.style.left = x === undefined ? '' : `${x}px`;
    pointer.style.top = y === undefined ? '' : `${y}px`;
  };

  const end = autoUpdate(anchor, el, () => void place(), { animationFrame: isFollowing });
  return () => {
    isOver = true;
    end();
  };
}

/** A place in the window to float beside. */
export function pointAnchor(x: number, y: number): Anchor {
  return { getBoundingClientRect: () => new DOMRect(x, y, 0, 0) };
}
