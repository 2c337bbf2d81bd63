/** How far a subtree reaches up and down from the height of its first branch, column by column. */
export class Outline {
  #first = 0;
  #tops: number[] = [];
  #bottoms: number[] = [];

  /** `x` tells where its branch stood: the columns of an organic map hold for that place only. */
  constructor(readonly x = 0) {}

  cover(from: number, to: number, top: number, bottom: number): void {
    this.#reach(from, to);
    for (let column = from; column <= to; column++) this.#extend(column, top, bottom);
  }

  add(other: Outline, dy: number): void {
    const { length } = other.#tops;
    if (length) this.#reach(other.#first, other.#first + length - 1);
    for (let index = 0; index < length; index++) {
      const [top = Infinity, bottom = -Infinity] = [other.#tops[index], other.#bottoms[index]];
      this.#extend(other.#first + index, top + dy, bottom + dy);
    }
  }

  /** The same for a branch that has moved to `x`, so many columns further on. */
  moved(columns: number, x: number): Outline {
    const outline = new Outline(x);
    outline.#first = this.#first + columns;
    outline.#tops = [...this.#tops];
    outline.#bottoms = [...this.#bottoms];
    return outline;
  }

  /** How far down the other one must stand to lie wholly under this one; minus infinity when they share no column. */
  clearance(lower: Outline): number {
    const offset = lower.#first - this.#first;
    const end = Math.min(this.#bottoms.length, offset + lower.#tops.length);
    let least = -Infinity;
    for (let index = Math.max(0, offset); index < end; index++) {
      least = Math.max(least, (this.#bottoms[index] ?? -Infinity) - (lower.#tops[index - offset] ?? Infinity));
    }
    return least;
  }

  #extend(column: number, top: number, bottom: number): void {
    const index = column - this.#first;
    this.#tops[index] = Math.min(this.#tops[index] ?? Infinity, top);
    this.#bottoms[index] = Math.max(this.#bottoms[index] ?? -Infinity, bottom);
  }

  #reach(from: number, to: number): void {
    if (!this.#tops.length) this.#first = from;
    for (; this.#first > from; this.#first--) {
      this.#tops.unshift(Infinity);
      this.#bottoms.unshift(-Infinity);
    }
    while (this.#first + this.#tops.length <= to) {
      this.#tops.push(Infinity);
      this.#bottoms.push(-Infinity);
    }
  }
}

/**
 * What overlaps the gap by less than this is left where it is. Places are whole numbers: where others have moved, each of two is up to a
 * half off, and half of what was left is still there.
 */
const tolerance = 2.01;

/**
 * Heights at which the subtrees, from the top one down, keep this gap. Given heights are left as far as possible, so that the answer,
 * given again, stays the same; without them all stand close together around 0. Pushing down and pushing up both keep every gap, and so
 * does the mean of the two, which is even.
 */
export function stack(outlines: readonly Outline[], gap: number, given?: readonly number[]): number[] {
  const [above, below] = [new Outline(), new Outline()];
  let slack = given ? tolerance : 0;
  const down = outlines.map((outline, index) => {
    const least = above.clearance(outline) + gap;
    const wanted = given?.[index] ?? (Number.isFinite(least) ? least : 0);
    const y = wanted < least - slack ? least : wanted;
    if (y !== wanted) slack = 0;
    above.add(outline, y);
    return y;
  });
  slack = given ? tolerance : 0;
  const up = outlines.toReversed().map((outline, index) => {
    const most = -outline.clearance(below) - gap;
    const wanted = given?.at(-1 - index) ?? (Number.isFinite(most) ? most : 0);
    const y = wanted > most + slack ? most : wanted;
    if (y !== wanted) slack = 0;
    below.add(outline, y);
    return y;
  });
  const heights = down.map((y, index) => (y + (up.at(-1 - index) ?? y)) / 2);
  const middle = given ? 0 : ((heights[0] ?? 0) + (heights.at(-1) ?? 0)) / 2;
  // Plus 0 makes a plain zero of a negative one.
  return heights.map((y, index) => (y === given?.[index] ? y : Math.round(y - middle) + 0));
}
