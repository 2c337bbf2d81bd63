import type { PaperItemCoverImage } from '../../../../../shared/protocol/fields/paper_item';
import { absoluteToRelativePoint, relativeToAbsolutePoint } from '../core/chord';
import { Rectangle } from '../core/rectangle';
import type { Place } from '../core/point';

type Corner = [x: number, y: number];
/** All that the geometry of a picture needs of its record. */
type Placed = Pick<PaperItemCoverImage, 'position' | 'rotation' | 'width' | 'height'>;

const defaultSize = 150;
/** A picture without a place of its own stands above the tip of its branch, this far away, */
export const pictureLift = 30;
/** and this far beyond it, unless further branches begin there. */
export const pictureOverhang = (isParent = false): number => (isParent ? -10 : 30);

/** The picture on a branch between these ends, upright as before it is turned. Its corner moves with the branch. */
export function calculateImageBounds(start: Place, end: Place, coverImage: Placed, pad = 0): Rectangle {
  const { width = defaultSize, height = defaultSize } = coverImage;
  const corner = coverImage.position ?? usualCorner(start, end, width, height, pictureOverhang());
  const [dx, dy] = [end.x - start.x, end.y - start.y];
  const place = relativeToAbsolutePoint(start.x, start.y, dx, dy, Math.hypot(dx, dy), corner.x, corner.y);
  const bounds = new Rectangle(place.x, place.y, width, height);
  bounds.grow(pad);
  return bounds;
}

function usualCorner(start: Place, end: Place, width: number, height: number, overhang: number): Place {
  const x = end.x > start.x ? end.x - width + overhang : end.x - overhang;
  return absoluteToRelativePoint(start, end, x, end.y - height - pictureLift);
}

/** Gives a picture without a place of its own one that is clear of the label, which may stand higher than the tip, and of further branches. */
export function inPlace(
  start: Place,
  end: Place,
  coverImage: Placed,
  labelPath: readonly Place[],
  textHeight: number,
  isParent: boolean,
): Placed {
  if (coverImage.position) return coverImage;
  const { width = defaultSize, height = defaultSize } = coverImage;
  const placed = { ...coverImage, position: usualCorner(start, end, width, height, pictureOverhang(isParent)) };
  const { x, y } = calculateImageBounds(start, end, placed);
  const under = labelPath.filter((point) => point.x > x - textHeight && point.x < x + width + textHeight);
  const top = Math.min(...under.map((point) => point.y)) - textHeight - height;
  return top < y ? { ...placed, position: absoluteToRelativePoint(start, end, x, top) } : placed;
}

/** The closed outline of the picture as it stands, turned around its centre. */
export function calculateImagePoly(start: Place, end: Place, coverImage: Placed, pad = 0): Corner[] {
  const { x, y, width, height } = calculateImageBounds(start, end, coverImage, pad);
  const angle = ((coverImage.rotation ?? 0) * Math.PI) / 180;
  const corners: Corner[] = [
    [x, y],
    [x + width, y],
    [x + width, y + height],
    [x, y + height],
    [x, y],
  ];
  if (angle === 0) return corners;
  return corners.map(([cornerX, cornerY]) => translateXY(cornerX, cornerY, x + width / 2, y + height / 2, angle));
}

function translateXY(x: number, y: number, cx: number, cy: number, angle: number): Corner {
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)];
  return [cx + (x - cx) * cos - (y - cy) * sin, cy + (x - cx) * sin + (y - cy) * cos];
}
