/*
 * Keeps a box as its upper left corner plus width and height, and widens it around whatever is
 * added. The three adding methods all end in #span, the one place that clears the private flag
 * isEmpty reads. While the box is empty, intersects and contains answer false and add leaves the
 * other box alone.
 */
import { type Place, Point } from './point';

/** An upright rectangle. One made without arguments holds no point at all: the first thing added takes its place. */
export class Rectangle {
  #isMadeEmpty: boolean;
  x: number;
  y: number;

  constructor(
    x?: number,
    y?: number,
    public width = 0,
    public height = 0,
  ) {
    this.#isMadeEmpty = x === undefined;
    this.x = x ?? 0;
    this.y = y ?? 0;
  }

  getX(): number {
    return this.x;
  }

  getY(): number {
    return this.y;
  }

  getCenterX(): number {
    return this.x + this.width / 2;
  }

  getCenterY(): number {
    return this.y + this.height / 2;
  }

  getPoint(): Point {
    return new Point(this.x, this.y);
  }

  /**
   * The flag alone does not decide, since the fields are public and grow writes them too: a new
   * box after grow(5) has x -5 and width 10 and counts as filled.
   */
  isEmpty(): boolean {
    return this.#isMadeEmpty && this.width === 0 && this.height === 0 && this.x === 0 && this.y === 0;
  }

  /** Moves every side outwards. */
  grow(pad: number): void {
    this.x -= pad;
    this.y -= pad;
    this.width += 2 * pad;
    this.height += 2 * pad;
  }

  addPoint({ x, y }: Place): void {
    this.addPointXY(x, y);
  }

  addPointXY(x: number, y: number): void {
    this.#span(x, y, x, y);
  }

  add(other: Rectangle | null | undefined): void {
    if (other && !other.isEmpty()) this.#span(other.x, other.y, other.x + other.width, other.y + other.height);
  }

  /** Touching counts, and so do rectangles without width or height: a straight branch has such bounds. */
  intersects(other: Rectangle): boolean {
    return (
      !this.isEmpty() &&
      !other.isEmpty() &&
      this.x <= other.x + other.width &&
      other.x <= this.x + this.width &&
      this.y <= other.y + other.height &&
      other.y <= this.y + this.height
    );
  }

  contains(x: number, y: number): boolean {
    return !this.isEmpty() && x >= this.x && x <= this.x + this.width && y >= this.y && y <= this.y + this.height;
  }

  #span(left: number, top: number, right: number, bottom: number): void {
    // Must be asked before the flag falls, or the first point would be joined with the corner 0,
    // 0.
    const isFirst = this.isEmpty();
    this.#isMadeEmpty = false;
    // The far sides need the old x and y, so they come first: x 10, width 30 and a point at 5 give
    // farX 40, x 5, width 35.
    const farX = isFirst ? right : Math.max(this.x + this.width, right);
    const farY = isFirst ? bottom : Math.max(this.y + this.height, bottom);
    this.x = isFirst ? left : Math.min(this.x, left);
    this.y = isFirst ? top : Math.min(this.y, top);
    this.width = farX - this.x;
    this.height = farY - this.y;
  }
}
