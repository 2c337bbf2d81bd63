import type { Point } from '../../../../shared/protocol/fields/entries';
import type { Rect } from '../../../canvas/scroller/idea_scroller';

const [VERTICAL_OFFSET, HORIZONTAL_PADDING, VIEWPORT_PADDING] = [6, 10, 10];

export interface PanelPlace {
  /** Of the item, from the corner of the container. */
  anchor: Rect;
  panel: { width: number; height: number };
  container: { width: number; height: number };
  /** Of the central idea; 0 for what stands on neither. */
  side: number;
  zoom: number;
  /** Under the item, which stays in sight. */
  minimal?: boolean;
}

/** How far the map has to go left, for a chooser to find room beside the item where it has none under it. */
export function missingRoom(place: PanelPlace): number {
  const { anchor, zoom } = place;
  const { x, y } = getPopoverPosition(place);
  if (y >= anchor.y + anchor.height) return 0;
  const missing = anchor.x + anchor.width + 5 * HORIZONTAL_PADDING * zoom - x;
  return Math.max(0, Math.min(missing, anchor.x - VIEWPORT_PADDING));
}

/** Beside the item, away from the central idea; on its other side where there is no room. A panel that is too tall shows its top. */
export function getPopoverPosition({ anchor, panel, container, side, zoom, minimal }: PanelPlace): Point {
  const margin = VIEWPORT_PADDING;
  const [mostX, mostY] = [container.width - margin - panel.width, container.height - margin - panel.height];
  const within = (x: number, y: number): Point => ({
    x: Math.max(margin, Math.min(x, mostX)),
    y: Math.max(margin, y > mostY - VERTICAL_OFFSET ? mostY : y),
  });
  const [leftOf, rightOf] = [anchor.x - panel.width, anchor.x + anchor.width];
  const below = anchor.y + anchor.height + 2 * HORIZONTAL_PADDING;
  if (minimal && below <= mostY) return within((leftOf + rightOf) / 2, below);
  const y = minimal ? anchor.y + (anchor.height - panel.height) / 2 : anchor.y - VERTICAL_OFFSET * zoom;
  if (side < 0) {
    const x = leftOf - 1.5 * HORIZONTAL_PADDING * zoom;
    return within(x < margin ? rightOf + 2 * HORIZONTAL_PADDING : x, y);
  }
  const x = rightOf + HORIZONTAL_PADDING * zoom * (minimal ? 5 : 1);
  return within(side > 0 && x > mostX ? leftOf - 1.5 * HORIZONTAL_PADDING : x, y);
}
