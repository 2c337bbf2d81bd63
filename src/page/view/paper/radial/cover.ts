import type { Point } from '../../../../shared/protocol/fields/entries';
import type { PaperItemCoverImage } from '../../../../shared/protocol/fields/paper_item';
import { type Arc, centreOf, convertX, middleOf, pointAt, rectOf } from '../../../tvl/radial/arcs';

const ALIGNED_IMAGE_PADDING = 6;
const radii: Partial<Record<string, number>> = { medium: 32, large: 64, giant: 64 };
const sides = { top: 0, right: 0.25, bottom: 0.5, left: 0.75 };

/** A picture that stands beside the text, in a circle of this radius. */
export interface Inset {
  side: keyof typeof sides;
  radius: number;
}

/** None for a picture under the text. */
export const insetOf = (cover: PaperItemCoverImage | null): Inset | undefined =>
  cover?.imageAlign && cover.imageAlign !== 'cover'
    ? { side: cover.imageAlign, radius: radii[cover.imageSize ?? 'small'] ?? 16 }
    : undefined;

/** Beside a text that runs outwards there is no room: the picture stands before it, where the segment is too narrow for several lines. */
export const insetOutwards = ({ radius }: Inset, { dx, y, dy }: Arc): Inset => {
  const width = convertX(dx) * (y + dy / 6);
  return { side: 'bottom', radius: Math.min(radius, (width - ALIGNED_IMAGE_PADDING) / Math.SQRT2) };
};

const squareIn = ({ x, y }: Point, radius: number) => {
  const side = radius * Math.SQRT2;
  return { x: x - side / 2, y: y - side / 2, width: side, height: side, preserveAspectRatio: 'xMidYMid meet' };
};

/** The attributes of the picture in this segment. */
export function placeCover(arc: Arc, { imageStyle }: PaperItemCoverImage, inset: Inset | undefined) {
  const { x, dx, y, dy } = arc;
  const middle = y + dy / 2;
  if (inset) {
    const { side, radius: r } = inset;
    if (!y) return squareIn(pointAt(sides[side], dy - r), r);
    const room = r + ALIGNED_IMAGE_PADDING;
    const along = Math.min(dx / 2, Math.atan(room / middle) / convertX(1));
    const across = Math.min(dy / 2, room);
    if (side === 'left' || side === 'right') {
      return squareIn(pointAt(side === 'left' ? x + along : x + dx - along, middle), r);
    }
    return squareIn(pointAt(middleOf(arc), side === 'top' ? y + dy - across : y + across), r);
  }
  if (imageStyle !== 'fit') {
    return { ...rectOf(arc), preserveAspectRatio: imageStyle === 'stretch' ? 'none' : 'xMidYMid slice' };
  }
  const chord = 2 * middle * Math.sin(convertX(Math.min(dx, 0.5)) / 2);
  return squareIn(centreOf(arc), y ? Math.min(chord, dy) / 2 : dy);
}

/** What a picture leaves of a ring segment for the text. */
export function besideInset(arc: Arc, inset: Inset | undefined): Arc {
  if (!inset) return arc;
  const { side, radius } = inset;
  const taken = 1.7 * radius + ALIGNED_IMAGE_PADDING;
  if (side === 'top' || side === 'bottom') {
    const dy = Math.max(arc.dy / 3, arc.dy - taken);
    return { ...arc, dy, y: side === 'top' ? arc.y : arc.y + arc.dy - dy };
  }
  const dx = Math.max(0, arc.dx - taken / convertX(arc.y + arc.dy / 2));
  return { ...arc, dx, x: side === 'left' ? arc.x + arc.dx - dx : arc.x };
}

/** The same for the disc in the middle. */
export function discBesideInset(radius: number, inset: Inset | undefined): Point & { radius: number } {
  if (!inset) return { x: 0, y: 0, radius };
  const shift = 0.85 * inset.radius;
  return { ...pointAt(sides[inset.side] + 0.5, shift), radius: radius - shift };
}
