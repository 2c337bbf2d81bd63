import type { Point } from '../../../../shared/protocol/fields/entries';
import type { PaperItemCoverImage } from '../../../../shared/protocol/fields/paper_item';
import { type Arc, centreOf, convertX, middleOf, pointAt, rectOf } from '../../../tvl/radial/arcs';

const ALIGNED_IMAGE_PADDING = 6;
const radii: Partial<Record<string, number>> = { medium: 32, large: 64, giant: 64 };
const sides: Partial<Record<string, number>> = { top: 0, right: 0.25, bottom: 0.5, left: 0.75 };

/** Of the circle around a picture that stands beside the text. */
const radiusOf = ({ imageSize = 'small' }: PaperItemCoverImage): number => radii[imageSize] ?? 16;

const squareIn = ({ x, y }: Point, radius: number) => {
  const side = radius * Math.SQRT2;
  return { x: x - side / 2, y: y - side / 2, width: side, height: side, preserveAspectRatio: 'xMidYMid meet' };
};

/** The attributes of the picture in this segment. */
export function placeCover(arc: Arc, cover: PaperItemCoverImage) {
  const { x, dx, y, dy } = arc;
  const { imageAlign = 'cover', imageStyle } = cover;
  const [side, r, middle] = [sides[imageAlign], radiusOf(cover), y + dy / 2];
  if (side !== undefined) {
    if (!y) return squareIn(pointAt(side, dy - r), r);
    const inset = r + ALIGNED_IMAGE_PADDING;
    const along = Math.min(dx / 2, Math.atan(inset / middle) / convertX(1));
    const across = Math.min(dy / 2, inset);
    if (imageAlign === 'left' || imageAlign === 'right') {
      return squareIn(pointAt(imageAlign === 'left' ? x + along : x + dx - along, middle), r);
    }
    return squareIn(pointAt(middleOf(arc), imageAlign === 'top' ? y + dy - across : y + across), r);
  }
  if (imageStyle !== 'fit') {
    return { ...rectOf(arc), preserveAspectRatio: imageStyle === 'stretch' ? 'none' : 'xMidYMid slice' };
  }
  const chord = 2 * middle * Math.sin(convertX(Math.min(dx, 0.5)) / 2);
  return squareIn(centreOf(arc), y ? Math.min(chord, dy) / 2 : dy);
}

/** What a picture leaves of a ring segment for the text. */
export function besideCover(arc: Arc, cover: PaperItemCoverImage | null): Arc {
  const align = cover?.imageAlign;
  if (!cover || !align || sides[align] === undefined) return arc;
  const taken = 1.7 * radiusOf(cover) + ALIGNED_IMAGE_PADDING;
  if (align === 'top' || align === 'bottom') {
    const dy = Math.max(arc.dy / 3, arc.dy - taken);
    return { ...arc, dy, y: align === 'top' ? arc.y : arc.y + arc.dy - dy };
  }
  const dx = Math.max(0, arc.dx - taken / convertX(arc.y + arc.dy / 2));
  return { ...arc, dx, x: align === 'left' ? arc.x + arc.dx - dx : arc.x };
}

/** The same for the disc in the middle. */
export function discBesideCover(radius: number, cover: PaperItemCoverImage | null): Point & { radius: number } {
  const side = sides[cover?.imageAlign ?? 'cover'];
  if (!cover || side === undefined) return { x: 0, y: 0, radius };
  const shift = 0.85 * radiusOf(cover);
  return { ...pointAt(side + 0.5, shift), radius: radius - shift };
}
