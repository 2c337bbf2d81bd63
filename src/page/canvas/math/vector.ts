/**
 * Pairs of numbers and a class that calculates with them. The static functions leave their
 * arguments alone and answer a new vector, while the methods that calculate change the vector in
 * place and answer it, for chaining. To keep the old values, call `clone` first.
 */
export interface Point {
  x: number;
  y: number;
}

/** A point or a direction. What is no usable number counts as 0. */
export class Vector implements Point {
  x: number;
  y: number;

  /**
   * Null, undefined and NaN become 0, but Infinity stays: `Divide` makes 0 / 0 into 0 and 5 / 0
   * into Infinity. Changes in place skip this step.
   */
  constructor(x?: number | null, y?: number | null) {
    this.x = x || 0;
    this.y = y || 0;
  }

  static Add = (a: Point, b: Point): Vector => new Vector(a.x + b.x, a.y + b.y);
  static Subtract = (a: Point, b: Point): Vector => new Vector(a.x - b.x, a.y - b.y);
  static Multiply = (v: Point, factor: number): Vector => new Vector(v.x * factor, v.y * factor);
  static Divide = (v: Point, divisor: number): Vector => new Vector(v.x / divisor, v.y / divisor);
  /** Of a vector without length: (0, 0). */
  static Normalize = (v: Point): Vector => new Vector(v.x, v.y).normalize();

  getX(): number {
    return this.x;
  }

  getY(): number {
    return this.y;
  }

  setX(x: number): this {
    this.x = x;
    return this;
  }

  setY(y: number): this {
    this.y = y;
    return this;
  }

  length(): number {
    return Math.hypot(this.x, this.y);
  }

  lengthSq(): number {
    return this.x * this.x + this.y * this.y;
  }

  add({ x, y }: Point): this {
    this.x += x;
    this.y += y;
    return this;
  }

  subtract({ x, y }: Point): this {
    this.x -= x;
    this.y -= y;
    return this;
  }

  multiply(factor: number): this {
    this.x *= factor;
    this.y *= factor;
    return this;
  }

  divide(divisor: number): this {
    this.x /= divisor;
    this.y /= divisor;
    return this;
  }

  /**
   * (3, 4) has length 5 and becomes (0.6, 0.8). At length 0 dividing would give NaN, so nothing
   * changes.
   */
  normalize(): this {
    const length = this.length();
    return length ? this.divide(length) : this;
  }

  clone(): Vector {
    return new Vector(this.x, this.y);
  }

  toString(): string {
    return `x: ${this.x}, y: ${this.y}`;
  }
}
