import type { PaperItemCoverImage } from '../../../../../shared/protocol/fields/paper_item';
import { absoluteToRelativePoint, relativeToAbsolutePoint } from '../core/chord';
import { Rectangle } from '../core/rectangle';
import type { Place } from '../core/point';

type Corner = [x: number, y: number];
/** All that the geometry of a picture needs of its record. */
type Placed = Pick<PaperItemCoverImage, 'position' | 'rotation' | 'width' | 'height'>;

const defaultSize = 150;
/** A picture without a place of its own stands above the tip of its branch, this far away and beyond it. */
const overhang = 30;

/** The picture on a branch between these ends, upright as before it is turned. Its corner moves with the branch. */
export function calculateImageBounds(start: Place, end: Place, coverImage: Placed, pad = 0): Rectangle {
  const { width = defaultSize, height = defaultSize } = coverImage;
  const x = end.x > start.x ? end.x - width + overhang : end.x - overhang;
  const corner = coverImage.position ?? absoluteToRelativePoint(start, end, x, end.y - height - overhang);
  const [dx, dy] = [end.x - start.x, end.y - start.y];
  const place = relativeToAbsolutePoint(start.x, start.y, dx, dy, Math.hypot(dx, dy), corner.x, corner.y);
  const bounds = new Rectangle(place.x, place.y, width, height);
  bounds.grow(pad);
  return bounds;
}

/** A picture without a place of its own rises until it is clear of the label, which may stand higher than the tip. */
export function clearOfLabel(
  start: Place,
  end: Place,
  coverImage: Placed,
  labelPath: readonly Place[],
  textHeight: number,
): Placed {
  if (coverImage.position) return coverImage;
  const { x, y, width, height } = calculateImageBounds(start, end, coverImage);
  const under = labelPath.filter((point) => point.x > x - textHeight && point.x < x + width + textHeight);
  const top = Math.min(...under.map((point) => point.y)) - textHeight - height;
  return top < y ? { ...coverImage, position: absoluteToRelativePoint(start, end, x, top) } : coverImage;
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
