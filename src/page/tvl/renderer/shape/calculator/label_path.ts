import type { TextProperties } from '../../../../../shared/protocol/fields/paper_item';
import type { BranchShape } from '../branch_shape';
import { Curve } from '../core/curve';
import { type Place, Point, wayBetween } from '../core/point';
import { Rectangle } from '../core/rectangle';

/** No label is laid out shorter than this, and twice as much stays free at each end of a branch. */
export const MIN_BRANCH_LABEL_PAD = 15;
const endRoom = 2 * MIN_BRANCH_LABEL_PAD;
const overflowGap = 3;

const roomOn = (curve: Curve): number => Math.max(0, curve.getCurveLength(Curve.CORE_CURVE) - 2 * endRoom);

/** What a label of this width leaves free between the ends of the line. */
export const freeLength = (curve: Curve, textWidth: number): number => Math.max(0, roomOn(curve) - textWidth);

/**
 * The part of the line's upper side that the label runs along, in reading direction. Writes the label's length and the place of the
 * "..." after a text that is cut short to the shape. What is no curve has no label.
 */
export function createLabelPath(
  curve: Curve | readonly Place[] | undefined,
  textWidth: number,
  textProperties: TextProperties | null | undefined,
  startInset: number,
  shape: BranchShape,
  overrideDirection?: boolean,
): Point[] {
  const base = curve instanceof Curve ? curve.getBaseLabelCurve() : undefined;
  if (!(curve instanceof Curve) || !base?.length) return [];
  const room = roomOn(curve);
  const isReversed = overrideDirection ?? (base.length > 2 && (base.at(-1)?.x ?? 0) < (base[0]?.x ?? 0));
  const isJustified = textProperties?.align === 'justify';
  const length = Math.max(isJustified ? room - startInset : Math.min(textWidth, room), MIN_BRANCH_LABEL_PAD);
  const from = labelStart(textProperties?.align, room, length, startInset);
  const to = from + length;
  shape.labelLength = length;

  const isCut = textWidth > room && !isJustified;
  const overflowFrom = isReversed ? from - endRoom - overflowGap : to + overflowGap;
  shape.labelOverflowPath = isCut ? buildAlignedLabelPath(base, overflowFrom, overflowFrom + endRoom, isReversed) : [];
  return buildAlignedLabelPath(base, from, to, isReversed);
}

/** How far from the start of the line the label begins; without an alignment it stands at the tip. */
function labelStart(align: string | undefined, room: number, length: number, startInset: number): number {
  if (align === 'left' || align === 'justify') return endRoom + startInset;
  const free = room - length;
  return endRoom + (align === 'center' ? (startInset + free) / 2 : free);
}

/** The line between two distances from its start; beyond its ends it runs straight on. */
function buildAlignedLabelPath(line: readonly Point[], from: number, to: number, isReversed: boolean): Point[] {
  const path: Point[] = [];
  const last = line.at(-1);
  let way = 0;
  let before: Point | undefined;
  for (const point of line) {
    const length = before ? wayBetween(before, point) : 0;
    if (before && length > 0) {
      const end = point === last ? Number.POSITIVE_INFINITY : way + length;
      if (!path.length && from < end) path.push(between(before, point, (from - way) / length));
      if (path.length && to <= end) {
        path.push(between(before, point, (to - way) / length));
        break;
      }
      way += length;
      if (path.length) path.push(point);
    }
    before = point;
  }
  return isReversed ? path.reverse() : path;
}

const between = (a: Place, b: Place, part: number): Point =>
  new Point(a.x + (b.x - a.x) * part, a.y + (b.y - a.y) * part);

/** The area of a text of this height that runs above the path. */
export function calculateLabelBounds(path: readonly Place[], offset: number): Rectangle | undefined {
  const above = 1.7 * offset;
  const first = path[0];
  if (!first || path.length < 2) return undefined;
  let left = first.x;
  let right = first.x;
  let top = first.y;
  let bottom = first.y;
  const add = (x: number, y: number): void => {
    left = Math.min(left, x);
    right = Math.max(right, x);
    top = Math.min(top, y);
    bottom = Math.max(bottom, y);
  };
  let before = first;
  for (const point of path) {
    const way = wayBetween(before, point);
    if (way > 0) {
      add(before.x + ((point.y - before.y) / way) * above, before.y - ((point.x - before.x) / way) * above);
      add(point.x, point.y);
    }
    before = point;
  }
  return new Rectangle(left, top, right - left, bottom - top);
}
