import { Point } from './point';

/** A segment from (x, y) to its end; or a place (x, y) with a direction of length 1 in the end's fields. */
export class Line extends Point {
  constructor(
    x: number,
    y: number,
    public endX = 0,
    public endY = 0,
  ) {
    super(x, y);
  }

  getPoint(): Point {
    return new Point(this.x, this.y);
  }

  getEndPoint(): Point {
    return new Point(this.endX, this.endY);
  }

  equals(other: Line): boolean {
    return this.x === other.x && this.y === other.y && this.endX === other.endX && this.endY === other.endY;
  }
}
