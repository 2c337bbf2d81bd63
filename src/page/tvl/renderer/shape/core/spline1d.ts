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
  if (knots.length < 2 || values.length !== knots.length) return false;
  let before = Number.NEGATIVE_INFINITY;
  for (let i = 0; i < knots.length; i++) {
    const knot = knots[i] ?? Number.NaN;
    if (!(knot > before) || !Number.isFinite(knot) || !Number.isFinite(values[i])) return false;
    before = knot;
  }
  return true;
}

/** Plain loops: each line of a map is drawn through two of these. */
function stretchesThrough(knots: readonly number[], values: readonly number[]): Stretch[] {
  const stretches: Stretch[] = [];
  for (let i = 0; i + 1 < knots.length; i++) {
    const start = knots[i] ?? 0;
    const a = values[i] ?? 0;
    stretches.push({ start, a, b: ((values[i + 1] ?? 0) - a) / ((knots[i + 1] ?? 0) - start), c: 0, d: 0 });
  }
  const bends = bendsAt(knots, stretches);
  for (let i = 0; i < stretches.length; i++) {
    const stretch = stretches[i];
    if (!stretch) continue;
    const width = (knots[i + 1] ?? 0) - stretch.start;
    const from = bends[i] ?? 0;
    const to = bends[i + 1] ?? 0;
    stretch.b -= (width * (2 * from + to)) / 6;
    stretch.c = from / 2;
    stretch.d = (to - from) / (6 * width);
  }
  return stretches;
}

/** The second derivative at each knot, 0 at both ends: a tridiagonal system, solved forwards and then back. */
function bendsAt(knots: readonly number[], slopes: readonly Stretch[]): number[] {
  const ratios = [0];
  const bends = [0];
  let before = (knots[1] ?? 0) - (knots[0] ?? 0);
  for (let i = 1; i < slopes.length; i++) {
    const after = (knots[i + 1] ?? 0) - (knots[i] ?? 0);
    const pivot = 2 * (before + after) - before * (ratios[i - 1] ?? 0);
    const turn = 6 * ((slopes[i]?.b ?? 0) - (slopes[i - 1]?.b ?? 0));
    ratios.push(after / pivot);
    bends.push((turn - before * (bends[i - 1] ?? 0)) / pivot);
    before = after;
  }
  bends.push(0);
  for (let i = slopes.length - 1; i > 0; i--) bends[i] = (bends[i] ?? 0) - (ratios[i] ?? 0) * (bends[i + 1] ?? 0);
  return bends;
}
