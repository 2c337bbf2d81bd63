/*
 * Checks the curves that branches are drawn along: how points are sampled, measured, offset for
 * labels and hit by rectangles. Most tests build a curve from bare number pairs and query it at
 * once, since the lists are built on first request. Where exact figures matter, a subclass puts
 * hand-picked samples in place of the computed ones, so lengths and offsets can be worked out on
 * paper. The others run the real sampling and check ends, bounds, smoothness or edges.
 */
import { expect, test } from 'vitest';
import { Curve } from './curve';
import { Line } from './line';
import { Point } from './point';
import { Rectangle } from './rectangle';
import { Spline } from './spline';
import { TaperedCurve } from './tapered_curve';

type Pair = readonly [number, number];
const places = (pairs: readonly Pair[]): Point[] => pairs.map(([x, y]) => new Point(x, y));
/**
 * An undefined list passes through, so a curve without points fails the comparison instead of
 * throwing.
 */
const pairs = (points: readonly { x: number; y: number }[] | undefined): Pair[] | undefined =>
  points?.map(({ x, y }) => [x, y]);

/** A curve whose samples are exactly these points. */
class Sampled extends Curve {
  constructor(readonly samples: readonly Pair[]) {
    super(places(samples));
  }

  /**
   * The base call must come first: it sets `valid` and resets the lengths and bounds. Its bounds
   * already hold the computed samples, so these points can only widen them. `samples` is assigned
   * after `super` returns, which works because the base constructor builds no list.
   */
  override createCoreCurve(): void {
    super.createCoreCurve();
    const core = places(this.samples);
    this.points = [core];
    this.intervals = [];
    this.addList(core);
  }
}

/**
 * Segments of 30, 40 and 60, so 130 in all; the corners lie at 30/130 = 0.2308 and 70/130 =
 * 0.5385.
 */
const angled: Pair[] = [
  [0, 0],
  [30, 0],
  [30, 40],
  [90, 40],
];

test('lengths, places and directions along a line', () => {
  const curve = new Sampled(angled);
  expect(curve.getCurveLength(Curve.CORE_CURVE)).toBe(130);
  expect(curve.getIntervals(Curve.CORE_CURVE)?.map((part) => part.toFixed(4))).toEqual([
    '0.0000',
    '0.2308',
    '0.5385',
    '1.0001',
  ]);
  const at = (part: number) => [curve.getLowerIndexOfSegment(0, part), curve.getCurveParallel(0, part)];
  // Half of 130 is 65, which is 35 into the second segment, heading straight down.
  expect(at(0.5)).toMatchObject([1, { x: 30, y: expect.closeTo(35, 6), endX: 0, endY: 1 }]);
  // A fraction exactly on a corner belongs to the segment that ends there, hence index 0 and the
  // direction to the right.
  expect(at(30 / 130)).toEqual([0, new Line(30, 0, 1, 0)]);
  const [segment, end] = at(1);
  expect(segment).toBe(2);
  // The last interval is 1.0001, so fraction 1 stops just short of the end, at 30 + 60 × 0.99978.
  expect(end).toMatchObject({ x: expect.closeTo(89.987, 2), y: 40 });
  expect([curve.getCurveParallel(0, -0.1), curve.getCurveParallel(0, 1.1)]).toEqual([-1, -1]);
});

test.each<[Pair[], Pair[]]>([
  [
    [
      [0, 0],
      [100, 0],
      [200, 0],
    ],
    [
      [0, -30],
      [50, -30],
      [150, -30],
      [200, -30],
    ],
  ],
  [
    [
      [0, 0],
      [-100, 0],
      [-200, 0],
    ],
    [
      [-200, -30],
      [-150, -30],
      [-50, -30],
      [0, -30],
    ],
  ],
  [
    [
      [0, 0],
      [0, 100],
      [0, 200],
    ],
    [
      [30, 0],
      [30, 50],
      [30, 150],
      [30, 200],
    ],
  ],
])('the label of the line %j runs beside it in reading direction', (line, label) => {
  expect(pairs(new Sampled(line).getCurvePoints(Curve.LABEL_CURVE))).toEqual(label);
});

test('a line can be hit everywhere, also where it is straight, and a label once it was asked for', () => {
  const flat = new Curve(
    places([
      [0, 5],
      [400, 5],
    ]),
  );
  const square = (x: number, y: number) => new Rectangle(x - 10, y - 10, 20, 20);
  for (let x = 0; x <= 400; x += 3) expect(flat.intersectsRect(square(x, 5))).toBe(true);
  expect(flat.intersectsRect(square(200, 16))).toBe(false);
  // The label would run at y = 5 - 30 = -25, but its list does not exist yet and the bounds hold
  // the line alone.
  expect(flat.intersectsLabel(square(200, -25))).toBe(false);
  // Asking builds the label list and widens the bounds to include it; both are needed for the hit
  // below.
  flat.getCurvePoints(Curve.LABEL_CURVE);
  expect(flat.intersectsLabel(square(200, -25))).toBe(true);
  // Between two samples and holding neither.
  expect(
    new Sampled([
      [0, 0],
      [100, 0],
    ]).intersectsRect(new Rectangle(40, -5, 20, 10)),
  ).toBe(false);
});

test('bounds hold the line alone, wherever it stands', () => {
  expect(
    new Curve(
      places([
        [-300, -80],
        [-100, -40],
      ]),
      true,
    ).getBounds(),
  ).toMatchObject({
    x: -300,
    y: -80,
    width: 200,
    height: 40,
  });
});

test.each<[string, ConstructorParameters<typeof Curve>[0]]>([
  ['nothing', undefined],
  ['one point', [{ x: 1, y: 1 }]],
  [
    'one place twice',
    [
      { x: 1, y: 1 },
      { x: 1, y: 1 },
    ],
  ],
  ['a missing point', [{ x: 1, y: 1 }, undefined, { x: 50, y: 1 }]],
  [
    'a place that is no number',
    [
      { x: Number.NaN, y: 1 },
      { x: 50, y: 1 },
    ],
  ],
])('there is no curve through %s', (_, points) => {
  const curve = new Curve(points);
  expect(curve.validateCurve()).toBe(false);
  // Each getter has its own answer for no curve: undefined, 0 and -1.
  expect([curve.getCurvePoints(0), curve.getCurveLength(0), curve.getCurveParallel(0, 0.5)]).toEqual([
    undefined,
    0,
    -1,
  ]);
  expect(curve.intersectsRect(new Rectangle(-1e9, -1e9, 2e9, 2e9))).toBe(false);
});

test('a bend in the place of its neighbour does not stop the line', () => {
  const curve = new Curve(
    places([
      [0, 0],
      [50, 20],
      [50, 20],
      [100, 0],
    ]),
  );
  expect(pairs(curve.getCurvePoints(0))?.at(-1)).toEqual([100, 0]);
});

test('a smooth line runs through all its points at an even pace', () => {
  const spline = new Spline(
    places([
      [0, 0],
      [30, 40],
      [30, 100],
    ]),
  );
  // The parameter of each guide point is its share of the straight distances: 50 and then 60, out
  // of 110.
  expect([spline.t, spline.getLength()]).toEqual([[0, 50 / 110, 1], 110]);
  expect(spline.getPoint(50 / 110)).toMatchObject({ x: expect.closeTo(30, 6), y: expect.closeTo(40, 6) });
  const [ys, step] = [spline.getSplineY(), 1e-6];
  // The order jumps back and forth, so a fast lookup that relied on rising arguments would be
  // noticed.
  for (const t of [0.9, 0.1, 0.5]) {
    expect(ys?.getFastValue(t)).toBe(ys?.getValue(t));
    const slope = ((ys?.getValue(t + step) ?? 0) - (ys?.getValue(t - step) ?? 0)) / (2 * step);
    expect(spline.getDy(t)).toBeCloseTo(slope, 3);
  }
  expect([new Spline(places([[1, 1]])).checkValues(), new Spline(places([[1, 1]])).getLength()]).toEqual([false, 0]);
});

test('a narrow bend is drawn without corners', () => {
  const core = new Curve(
    places([
      [0, 0],
      [12, 85],
      [30, 135],
      [60, 150],
    ]),
  ).getCurvePoints(Curve.CORE_CURVE);
  const directions = core
    ?.slice(1)
    .map(({ x, y }, index) => Math.atan2(y - (core[index]?.y ?? 0), x - (core[index]?.x ?? 0)));
  // Differences of angles need no wrapping here, as the line keeps heading right and down, far
  // from where atan2 jumps. The limit of 0.12 is in radians, about 7 degrees.
  const turns = directions?.slice(1).map((direction, index) => Math.abs(direction - (directions[index] ?? 0)));
  expect(Math.max(...(turns ?? []))).toBeLessThan(0.12);
});

test('a tapered line has edges half its width away, and its label stands on the one above', () => {
  for (const side of [1, -1]) {
    const curve = new TaperedCurve(
      places([
        [0, 0],
        [200 * side, 0],
      ]),
      60,
      10,
    );
    const [core, lower, upper] = [Curve.CORE_CURVE, Curve.LOWER_CURVE, Curve.UPPER_CURVE].map((list) =>
      curve.getCurvePoints(list),
    );
    expect([lower?.length, upper?.length]).toEqual([core?.length, core?.length]);
    // Half of 60 at the start and half of 10 at the tip. The lower edge lies left of the direction
    // of travel, so it is on top only when the line leads right.
    expect([lower?.[0], lower?.at(-1)]).toEqual([new Point(0, -30 * side), new Point(200 * side, -5 * side)]);
    // The label's side stays on top in both directions, so y is -5 without the factor `side`.
    expect(curve.getBaseLabelCurve()?.at(-1)).toEqual(new Point(200 * side, -5));
    // The core at y = 0 misses this rectangle; it is hit because the line is some 30 wide to each
    // side here, while near the tip the same height is outside.
    expect(curve.intersectsRect(new Rectangle(2 * side, 20, 1, 1))).toBe(true);
    expect(curve.intersectsRect(new Rectangle(190 * side, 20, 1, 1))).toBe(false);
    curve.setWidths(5, 5);
    // With equal widths at both ends there is no list for the edge, so callers must expect
    // undefined.
    expect(curve.getCurvePoints(Curve.LOWER_CURVE)).toBeUndefined();
  }
});
