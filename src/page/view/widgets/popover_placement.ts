export interface Size {
  width: number;
  height: number;
}

export interface Place {
  left: number;
  top: number;
}

export type Box = Size & Place;

/** Where a popover stands below its anchor, in pixels of the window. */
export interface AnchorPlacement extends Place {
  /** From the anchor's right edge to that of the window. */
  right: number;
  /** The arrow's place, counted from the box's right edge; none leaves it in the middle. */
  arrowCss: { left: 'auto'; right: number } | undefined;
  /** What fits of the content. */
  adjustedHeight: number | undefined;
  /** There is no room at all below: the box stands above. */
  isAbove: boolean;
}

export interface AnchorRequest {
  window: Size;
  /** The popover's natural size. */
  box: Size;
  anchor: Box;
  /** The arrow's width; none without an arrow. */
  arrow?: number | undefined;
  /** The arrow has a place of its own, and the box does not move towards the anchor's middle. */
  hasFixedArrow?: boolean;
  /** Free pixels between a fitted box and the window's bottom. */
  bleed: number;
  maxHeight?: number | undefined;
}

export function placeAtAnchor(request: AnchorRequest): AnchorPlacement {
  const { window, box, anchor, arrow, hasFixedArrow = false, bleed, maxHeight = Infinity } = request;
  const gap = arrow === undefined ? 1 : 2;
  const top = anchor.top + anchor.height + gap;
  const wider = box.width - anchor.width;
  let left = hasFixedArrow ? anchor.left : anchor.left - wider / 2;
  let isMoved = false;
  if (left + box.width > window.width) {
    // The right edges meet; a box narrower than its anchor goes to the left edge.
    left = hasFixedArrow || wider > 0 ? anchor.left - wider : anchor.left;
    isMoved = true;
  }
  if (left < 0) {
    left = 0;
    isMoved = true;
  }

  const middle = anchor.left + anchor.width / 2;
  const arrowCss =
    isMoved && arrow !== undefined && !hasFixedArrow
      ? { left: 'auto' as const, right: left + box.width - middle - arrow / 2 }
      : undefined;
  const placement = { left, top, right: window.width - anchor.left - anchor.width, arrowCss };
  if (top + box.height <= window.height) return { ...placement, adjustedHeight: undefined, isAbove: false };
  const room = window.height - top - bleed;
  if (room > 0) return { ...placement, adjustedHeight: Math.min(room, maxHeight), isAbove: false };

  const roomAbove = anchor.top - gap - bleed;
  const adjustedHeight = box.height > roomAbove && roomAbove > 0 ? Math.min(roomAbove, maxHeight) : undefined;
  const height = adjustedHeight ?? box.height;
  return { ...placement, top: Math.max(0, anchor.top - gap - height), adjustedHeight, isAbove: true };
}

/** Hangs below a point, centred, and inside the window. A box wider than that starts at its left edge, a taller one ends at its bottom. */
export function placeAtPoint(window: Size, box: Size, { x, y }: { x: number; y: number }): Place {
  const left = Math.max(0, Math.min(x - box.width / 2, window.width - box.width));
  return { left, top: Math.min(Math.max(0, y), window.height - box.height) };
}
