/** From one knot to the next the value is a + b u + c u² + d u³, u being how far t is past the first of the two. */
interface Stretch {
  start: number;
  a: number;
  b: number;
  c: number;
  d: number;
}

/** A smooth curve of one value through all knots (a natural cubic spline). Without usable knots its values are NaN. */
export class Spline1D {
  readonly #stretches: readonly Stretch[];
  /** Where the last fast value was found: whoever samples a curve walks along it. */
  #last = 0;

  constructor(knots: readonly number[], values: readonly number[]) {
    this.#stretches = isUsable(knots, values) ? stretchesThrough(knots, values) : [];
  }

  checkValues(): boolean {
    return this.#stretches.length > 0;
  }

  getValue(t: number): number {
    return valueIn(this.#stretches[this.#find(t, 0)], t);
  }

  getFastValue(t: number): number {
    const isBehind = t < (this.#stretches[this.#last]?.start ?? 0);
    this.#last = this.#find(t, isBehind ? 0 : this.#last);
    return valueIn(this.#stretches[this.#last], t);
  }

  getDx(t: number): number {
    const stretch = this.#stretches[this.#find(t, 0)];
    if (!stretch) return Number.NaN;
    const u = t - stretch.start;
    return stretch.b + u * (2 * stretch.c + u * 3 * stretch.d);
  }

  #find(t: number, from: number): number {
    let found = from;
    for (let next = this.#stretches[found + 1]; next && t > next.start; next = this.#stretches[found + 1]) found++;
    return found;
  }
}

function valueIn(stretch: Stretch | undefined, t: number): number {
  if (!stretch) return Number.NaN;
  const u = t - stretch.start;
  return stretch.a + u * (stretch.b + u * (stretch.c + u * stretch.d));
}

function isUsable(knots: readonly number[], values: readonly number[]): boolean {
  if (knots.length < 2 || values.length !== knots.length || !values.every(Number.isFinite)) return false;
  return knots.every((knot, index) => Number.isFinite(knot) && knot > (knots[index - 1] ?? Number.NEGATIVE_INFINITY));
}

function stretchesThrough(knots: readonly number[], values: readonly number[]): Stretch[] {
  const widths = knots.slice(1).map((knot, index) => knot - (knots[index] ?? 0));
  const slopes = widths.map((width, index) => ((values[index + 1] ?? 0) - (values[index] ?? 0)) / width);
  const bends = bendsAt(widths, slopes);
  return widths.map((width, index) => {
    const [from = 0, to = 0] = [bends[index], bends[index + 1]];
    return {
      start: knots[index] ?? 0,
      a: values[index] ?? 0,
      b: (slopes[index] ?? 0) - (width * (2 * from + to)) / 6,
      c: from / 2,
      d: (to - from) / (6 * width),
    };
  });
}

/** The second derivative at each knot, 0 at both ends: a tridiagonal system, solved forwards and then back. */
function bendsAt(widths: readonly number[], slopes: readonly number[]): number[] {
  const ratios = [0];
  const rests = [0];
  for (let i = 1; i < widths.length; i++) {
    const [before = 0, after = 0] = [widths[i - 1], widths[i]];
    const pivot = 2 * (before + after) - before * (ratios[i - 1] ?? 0);
    ratios.push(after / pivot);
    rests.push((6 * ((slopes[i] ?? 0) - (slopes[i - 1] ?? 0)) - before * (rests[i - 1] ?? 0)) / pivot);
  }
  const bends = Array.from({ length: widths.length + 1 }, () => 0);
  for (let i = widths.length - 1; i > 0; i--) bends[i] = (rests[i] ?? 0) - (ratios[i] ?? 0) * (bends[i + 1] ?? 0);
  return bends;
}
