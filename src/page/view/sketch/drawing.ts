import { getStroke } from 'perfect-freehand';
import { encode } from '../widgets/crop_source';

/** In pixels of the sheet, with the pressure of a pen from 0 to 1. */
export type StrokePoint = [x: number, y: number, pressure: number];

export interface Stroke {
  readonly colour: string;
  readonly width: number;
  /** A mouse knows no pressure: its speed stands in for it. */
  readonly hasPressure: boolean;
  readonly points: StrokePoint[];
}

/** The outline of a stroke as path data. */
export function outlineOf({ points, width, hasPressure }: Stroke, isFinished = true): string {
  const options = { size: width, thinning: 0.45, streamline: 0.4, simulatePressure: !hasPressure, last: isFinished };
  const outline = getStroke(points, options);
  // Each corner bends a curve between the middles of its two sides.
  const curves = outline.map(([x, y], index) => {
    const [nextX = x, nextY = y] = outline[(index + 1) % outline.length] ?? [];
    return [x, y, (x + nextX) / 2, (y + nextY) / 2].map((value) => value.toFixed(1)).join(' ');
  });
  return curves.length ? `M${outline[0]?.join(' ')}Q${curves.join(' ')}Z` : '';
}

function distanceToLine([x, y]: StrokePoint, [fromX, fromY]: StrokePoint, [toX, toY]: StrokePoint): number {
  const [dx, dy] = [toX - fromX, toY - fromY];
  const along = Math.max(0, Math.min(1, ((x - fromX) * dx + (y - fromY) * dy) / (dx * dx + dy * dy || 1)));
  return Math.hypot(fromX + along * dx - x, fromY + along * dy - y);
}

const eraserRadius = 8;

/** Whether an eraser that moved between two places has touched the stroke, however fast it went. */
export function isErased({ points, width }: Stroke, from: StrokePoint, to: StrokePoint): boolean {
  const steps = Math.ceil(Math.hypot(to[0] - from[0], to[1] - from[1]) / eraserRadius) || 1;
  for (let step = 0; step <= steps; step++) {
    const at: StrokePoint = [
      from[0] + ((to[0] - from[0]) * step) / steps,
      from[1] + ((to[1] - from[1]) * step) / steps,
      0,
    ];
    const isNear = (point: StrokePoint, index: number): boolean =>
      distanceToLine(at, point, points[index + 1] ?? point) <= eraserRadius + width / 2;
    if (points.some(isNear)) return true;
  }
  return false;
}

const margin = 32;
const sharpness = 2;

/** What was drawn with a margin around it, on white. */
export async function pictureOf(strokes: readonly Stroke[], name: string, ground?: Ground): Promise<File> {
  const { left = Infinity, top = Infinity, right = -Infinity, bottom = -Infinity } = ground?.box ?? {};
  const box = { left, top, right, bottom };
  for (const [x, y] of strokes.flatMap(({ points }) => points)) {
    box.left = Math.min(box.left, x - margin);
    box.top = Math.min(box.top, y - margin);
    box.right = Math.max(box.right, x + margin);
    box.bottom = Math.max(box.bottom, y + margin);
  }
  const surface = document.createElement('canvas');
  surface.width = Math.ceil((box.right - box.left) * sharpness);
  surface.height = Math.ceil((box.bottom - box.top) * sharpness);
  const context = surface.getContext('2d');
  if (!context) throw new Error('The sketch could not be drawn');
  context.fillStyle = '#fff';
  context.fillRect(0, 0, surface.width, surface.height);
  context.setTransform(sharpness, 0, 0, sharpness, -box.left * sharpness, -box.top * sharpness);
  if (ground) context.drawImage(ground.picture, left, top, right - left, bottom - top);
  for (const stroke of strokes) {
    context.fillStyle = stroke.colour;
    context.fill(new Path2D(outlineOf(stroke)));
  }
  return new File([await encode(surface, 'image/png')], `${name}.png`, { type: 'image/png' });
}

/** A picture that is drawn over, and where it lies on the sheet. */
export interface Ground {
  picture: HTMLImageElement;
  box: DOMRect;
}
