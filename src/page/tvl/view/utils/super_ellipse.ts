import { Point } from '../../renderer/shape/core/point';

/** How square an oval box is: 2 is an ellipse. */
export const getOrder = (_size: number): number => 6;
export const getCloudOrder = (_size: number): number => 10;

/** |x| to the power p, with the opposite sign, which makes an outline begin at the left and run over the top. */
export function signed_power(x: number, p: number): number {
  const power = Math.abs(x) ** p;
  return x > 0 && power !== 0 ? -power : power;
}

/** The point at the angle on the outline around this centre. */
export function superEllipsePoint(
  centre: Point,
  halfWidth: number,
  halfHeight: number,
  order: number,
  angle: number,
): Point {
  return new Point(
    centre.x + halfWidth * signed_power(Math.cos(angle), 2 / order),
    centre.y + halfHeight * signed_power(Math.sin(angle), 2 / order),
  );
}

/** The angles of a whole turn, one for each 3 units of the longer side; the last one is the first again. */
export function anglesFor(width: number, height: number): number[] {
  const count = Math.ceil(Math.max(width, height) / 3);
  return Array.from({ length: count + 1 }, (_, index) => (index * 2 * Math.PI) / count);
}
