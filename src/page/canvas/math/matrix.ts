import { type Point, Vector } from './vector';

/** The six numbers of an SVG `matrix(…)`. */
type Entries = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

/** Moves, turns and scales points. Each step is multiplied on the right: it is applied to a point before the steps already there. */
export class Matrix {
  #entries: Entries = [1, 0, 0, 1, 0, 0];

  static TranslateAndScale(position: Point, scale: Point): Matrix {
    return new Matrix().translate(position.x, position.y).scale(scale.x, scale.y);
  }

  translate(x: number, y: number): this {
    return this.#multiplyBy([1, 0, 0, 1, x, y]);
  }

  /** In degrees, clockwise on the screen. */
  rotate(degrees: number): this {
    const angle = (degrees * Math.PI) / 180;
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    return this.#multiplyBy([cos, sin, -sin, cos, 0, 0]);
  }

  scale(x: number, y: number = x): this {
    return this.#multiplyBy([x, 0, 0, y, 0, 0]);
  }

  multiply(matrix: Matrix): this {
    return this.#multiplyBy(matrix.#entries);
  }

  /** A new matrix that leads back. What was flattened to nothing can not be led back: its entries are no numbers. */
  invert(): Matrix {
    const [a, b, c, d, e, f] = this.#entries;
    const size = a * d - b * c;
    const back = new Matrix();
    back.#entries = [d / size, -b / size, -c / size, a / size, (c * f - d * e) / size, (b * e - a * f) / size];
    return back;
  }

  transformVector({ x, y }: Point): Vector {
    const [a, b, c, d, e, f] = this.#entries;
    return new Vector(a * x + c * y + e, b * x + d * y + f);
  }

  getTranslationX(): number {
    return this.#entries[4];
  }

  getTranslationY(): number {
    return this.#entries[5];
  }

  getScaleX(): number {
    return this.#entries[0];
  }

  getScaleY(): number {
    return this.#entries[3];
  }

  toTransformString(): string {
    return `matrix(${this.#entries.join(' ')})`;
  }

  #multiplyBy([a2, b2, c2, d2, e2, f2]: Entries): this {
    const [a, b, c, d, e, f] = this.#entries;
    this.#entries = [
      a * a2 + c * b2,
      b * a2 + d * b2,
      a * c2 + c * d2,
      b * c2 + d * d2,
      a * e2 + c * f2 + e,
      b * e2 + d * f2 + f,
    ];
    return this;
  }
}
