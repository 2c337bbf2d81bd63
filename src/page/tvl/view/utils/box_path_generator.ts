/*
 * Turns the name of a shape, a size and a seed into SVG path data. `getBoxPath` looks the name up
 * in a table of generators and keeps each result in a cache, while the generators can also be
 * called directly and then bypass it. Polygons and brackets are written straight from the sides of
 * the box; ovals and speech bubbles are sampled from a superellipse, and clouds come from their
 * own module. Paths run clockwise on the screen, which the arcs rely on.
 */
import type { BoxShape } from '../../../../shared/protocol/fields/paper_item';
import { type Place, Point, wayBetween } from '../../renderer/shape/core/point';
import {
  cloudPath,
  createSeededGenerator,
  getRandomInRange,
  MAX_RADIUS,
  MIN_RADIUS,
  TARGET_BUMP_LENGTH,
} from './cloud_path';
import { anglesFor, getCloudOrder, getOrder, signed_power, superEllipsePoint } from './super_ellipse';

const DefaultWidth = 130;
const DefaultHeight = 80;
const DefaultRoundedRadius = 16;
const DefaultParallelogramRadius = 10;
/**
 * Angles start at the left and pass the top, so the bottom is at 270 degrees; this is 285, a
 * little to the left of it.
 */
const CALLOUT_START_ANGLE = (19 * Math.PI) / 12;
const CALLOUT_WIDTH = 17;
const CALLOUT_HEIGHT = 6;
/** The tail of a narrower speech bubble would be all of its lower edge. */
const CALLOUT_MINIMUM_WIDTH = 100;

/**
 * The order follows the width alone unless it is given; the outlines below pass one taken from the
 * longer side.
 */
const getPointOnSuperEllipse = (
  width = DefaultWidth,
  height = DefaultHeight,
  angle = 0,
  order = getOrder(width),
): Point => superEllipsePoint(new Point(width / 2, height / 2), width / 2, height / 2, order, angle);

const generateBoxPath = (w = DefaultWidth, h = DefaultHeight): string => `M 0,0 L ${w},0 L ${w},${h} L 0,${h} Z`;

const generateRoundedPath = (w = DefaultWidth, h = DefaultHeight, r = DefaultRoundedRadius): string =>
  `M ${r},0 L ${w - r},0 ${arc(r, w, r)} L ${w},${h - r} ${arc(r, w - r, h)} L ${r},${h} ${arc(r, 0, h - r)} L 0,${r} ${arc(r, r, 0)} Z`;

/**
 * The sweep flag is 1, so a corner bulges outwards only while the path runs clockwise.
 */
const arc = (r: number, x: number, y: number): string => `A ${r},${r} 0 0 1 ${x},${y}`;

/**
 * Control points stand outside the box to pull the curve to its edge: halfway down the right side
 * x is (2 * (w - 6) + 6 * (w + 2)) / 8 = w.
 */
const generateBulgePath = (w = DefaultWidth, h = DefaultHeight): string =>
  [
    `M 6,8 C ${w / 6},-3 ${(5 * w) / 6},-3 ${w - 6},8`,
    `C ${w + 2},${h / 6} ${w + 2},${(5 * h) / 6} ${w - 6},${h - 8}`,
    `C ${(5 * w) / 6},${h + 3} ${w / 6},${h + 3} 6,${h - 8}`,
    `C -2,${(5 * h) / 6} -2,${h / 6} 6,8 Z`,
  ].join(' ');

const generateDiscPath = (w = DefaultWidth, h = DefaultHeight): string =>
  `M 0,8 C 0,-3.5 ${w},-3.5 ${w},8 L ${w},${h - 8} C ${w},${h + 3.5} 0,${h + 3.5} 0,${h - 8} Z`;

/**
 * Top and bottom each slope by 5 and the sides by 2, whatever the size, so a larger box looks less
 * tilted.
 */
const generateTiltedPath = (w = DefaultWidth, h = DefaultHeight): string =>
  [
    `M 7,5 L ${w - 9},0 ${arc(7, w - 2, 7)}`,
    `L ${w},${h - 12} ${arc(7, w - 7, h - 5)}`,
    `L 9,${h} ${arc(7, 2, h - 7)} L 0,12 ${arc(7, 7, 5)} Z`,
  ].join(' ');

const generateBracketsPath = (w = DefaultWidth, h = DefaultHeight): string =>
  [
    `M 15,0 L ${w - 15},0 C ${w + 5},20 ${w + 5},${h - 20} ${w - 15},${h}`,
    `L 15,${h} C -5,${h - 20} -5,20 15,0 Z`,
  ].join(' ');

function generateCurlyBracketsPath(w = DefaultWidth, h = DefaultHeight): string {
  const middle = h / 2;
  return [
    `M 10,0 L ${w - 10},0 C ${w},0 ${w - 12.5},${middle - 2.5} ${w},${middle}`,
    `C ${w - 12.5},${middle + 2.5} ${w},${h} ${w - 10},${h}`,
    `L 10,${h} C 0,${h} 12.5,${middle + 2.5} 0,${middle} C 12.5,${middle - 2.5} 0,0 10,0 Z`,
  ].join(' ');
}

const generateMathBracketsPath = (w = DefaultWidth, h = DefaultHeight): string =>
  `M 10,0 L ${w - 10},0 L ${w},${h / 2} L ${w - 10},${h} L 10,${h} L 0,${h / 2} L 10,0 Z`;

/**
 * The top edge moves right by `slant` and the bottom edge left by as much, so the shape reaches
 * beyond the box on both sides: at 130 wide the top runs from 10 to 140 and the bottom from -10 to
 * 120.
 */
const generateParallelogramPath = (w = DefaultWidth, h = DefaultHeight, slant = DefaultParallelogramRadius): string =>
  roundedCorners(
    [
      { x: slant, y: 0 },
      { x: w + slant, y: 0 },
      { x: w - slant, y: h },
      { x: -slant, y: h },
    ],
    slant / 2,
  );

/** A closed path with straight sides whose corners are curves that begin so far before them; less where a side is short. */
function roundedCorners(corners: readonly Place[], radius: number): string {
  const parts = corners.map((corner, index) => {
    const towards = (other: Place | undefined): string => {
      const way = other ? wayBetween(corner, other) : 0;
      // At most half of a side goes to each corner, so neighbouring curves meet in the middle
      // instead of crossing: with radius 5 on a side of 8, each takes 4. A side without length
      // gives 0, which avoids a division by zero.
      const part = other && way > 0 ? Math.min(radius / way, 0.5) : 0;
      return at({
        x: corner.x + ((other?.x ?? 0) - corner.x) * part,
        y: corner.y + ((other?.y ?? 0) - corner.y) * part,
      });
    };
    const next = corners[(index + 1) % corners.length];
    // Index -1 reaches the last corner, as the remainder above leads from the last one back to the
    // first.
    return `${towards(corners.at(index - 1))} Q ${at(corner)} ${towards(next)}`;
  });
  return `M ${parts.join(' L ')} Z`;
}

/**
 * T mirrors the control point before it, so the upper edge rises in its left half and dips in its
 * right. The lower edge is drawn backwards with the same wave, which keeps the two parallel.
 */
const generateFlagPath = (w = DefaultWidth, h = DefaultHeight): string =>
  `M 0,5 Q ${w / 4},0 ${w / 2},5 T ${w - 5},5 L ${w},${h} Q ${(3 * w) / 4},${h + 5} ${w / 2},${h} T 5,${h} Z`;

function generateStadiumPath(w = DefaultWidth, h = DefaultHeight): string {
  if (h > w) {
    const r = w / 2;
    return `M ${r},0 ${arc(r, w, r)} L ${w},${h - r} ${arc(r, r, h)} ${arc(r, 0, h - r)} L 0,${r} ${arc(r, r, 0)} Z`;
  }
  // Half the shorter side makes the ends full half circles: 130 by 80 gives 40, with straight
  // edges from 40 to 90. A square becomes a circle.
  const r = h / 2;
  return `M ${r},0 L ${w - r},0 ${arc(r, w, r)} ${arc(r, w - r, h)} L ${r},${h} ${arc(r, 0, r)} ${arc(r, r, 0)} Z`;
}

/**
 * A negative order counts as not given.
 */
const orderFor = (w: number, h: number, order: number | undefined): number =>
  order === undefined || order < 0 ? getOrder(Math.max(w, h)) : order;

function generateOvalPath(w = DefaultWidth, h = DefaultHeight, givenOrder?: number): string {
  const order = orderFor(w, h, givenOrder);
  const points = anglesFor(w, h).map((angle) => at(getPointOnSuperEllipse(w, h, angle, order)));
  return `M ${points.join(' L ')} Z`;
}

/** An oval with a tail in place of a part of its lower edge. */
function generateSpeechPath(w = DefaultWidth, h = DefaultHeight, givenOrder?: number): string {
  if (w <= CALLOUT_MINIMUM_WIDTH) return generateOvalPath(w, h, givenOrder);
  const order = orderFor(w, h, givenOrder);
  const start = getPointOnSuperEllipse(w, h, CALLOUT_START_ANGLE, order);
  const parts: string[] = [];
  let hasTail = false;
  // Relies on ascending angles. Points up to the start angle are kept, those under the tail are
  // dropped until one lies more than CALLOUT_WIDTH away sideways, and the rest are kept again.
  for (const angle of anglesFor(w, h)) {
    const point = getPointOnSuperEllipse(w, h, angle, order);
    if (hasTail || angle <= CALLOUT_START_ANGLE) parts.push(at(point));
    else if (Math.abs(point.x - start.x) > CALLOUT_WIDTH) {
      // The tail's text already ends with `point`, so it isn't added a second time.
      parts.push(calloutTail(start, point));
      hasTail = true;
    }
  }
  return `M ${parts.join(' L ')} Z`;
}

/**
 * Has no leading command, because the caller joins its parts with L. A start at y 79.8 puts the
 * tip at 79.8 + 6 + 2 = 87.8, below the box.
 */
function calloutTail(start: Place, end: Place): string {
  const bottom = start.y + CALLOUT_HEIGHT;
  const tip = { x: end.x + 2, y: bottom + 2 };
  const [control, back] = [
    { x: end.x - 5, y: bottom + 4 },
    { x: end.x - 3, y: bottom - 2 },
  ];
  return `${at(start)} L ${at(tip)} Q ${at(control)} ${at(back)} L ${at(end)}`;
}

const at = ({ x, y }: Place): string => `${x},${y}`;

/** A box without room for bumps has a plain outline. */
const generateCloudPath = (w = DefaultWidth, h = DefaultHeight, seed = 0): string =>
  cloudPath(w, h, seed) ?? generateOvalPath(w, h);

type Generator = (width: number | undefined, height: number | undefined, seed: number) => string;

/**
 * The wrappers drop the seed on purpose: passed on, it would land in the third parameter of some
 * generators and be taken for a radius, a slant or an order. The cloud's third parameter is the
 * seed itself.
 */
const generators: Readonly<Record<BoxShape | 'parallelogram' | 'flag', Generator>> = {
  box: (w, h) => generateBoxPath(w, h),
  rounded: (w, h) => generateRoundedPath(w, h),
  parallelogram: (w, h) => generateParallelogramPath(w, h),
  flag: (w, h) => generateFlagPath(w, h),
  oval: (w, h) => generateOvalPath(w, h),
  cloud: generateCloudPath,
  speech: (w, h) => generateSpeechPath(w, h),
  stadium: (w, h) => generateStadiumPath(w, h),
  bulge: (w, h) => generateBulgePath(w, h),
  disc: (w, h) => generateDiscPath(w, h),
  tilted: (w, h) => generateTiltedPath(w, h),
  brackets: (w, h) => generateBracketsPath(w, h),
  curlyBrackets: (w, h) => generateCurlyBracketsPath(w, h),
  mathBrackets: (w, h) => generateMathBracketsPath(w, h),
  none: (w, h) => generateRoundedPath(w, h),
};

const isKnown = (shape: string): shape is keyof typeof generators => Object.hasOwn(generators, shape);

/** Shared by all maps for as long as the page lives: boxes are redrawn far more often than they get a new size. */
const cache = new Map<string, string>();

/**
 * The seed is part of the key for every shape, so a plain box asked for with two seeds is stored
 * twice with the same path.
 */
const createCacheString = (shape: string, width: number, height: number, seed: number): string =>
  `${shape}-${width},${height}-${seed}`;

/** The outline of a box as path data, from its upper left corner; none for a shape that this program does not know. */
function getBoxPath(shape: string, width = DefaultWidth, height = DefaultHeight, seed = 0): string | undefined {
  // Comes before the cache, so an unknown name leaves no entry. Defaults are filled in by now, and
  // a call without a size shares its entry with one for 130 by 80.
  if (!isKnown(shape)) return undefined;
  const key = createCacheString(shape, width, height, seed);
  const known = cache.get(key);
  if (known) return known;
  const path = generators[shape](width, height, seed);
  cache.set(key, path);
  return path;
}

export const BoxPathGenerator = {
  DefaultWidth,
  DefaultHeight,
  DefaultRoundedRadius,
  DefaultParallelogramRadius,
  CALLOUT_START_ANGLE,
  CALLOUT_WIDTH,
  CALLOUT_HEIGHT,
  CALLOUT_MINIMUM_WIDTH,
  MIN_RADIUS,
  MAX_RADIUS,
  TARGET_BUMP_LENGTH,
  cache,
  createCacheString,
  getBoxPath,
  generateBoxPath,
  generateRoundedPath,
  generateParallelogramPath,
  generateFlagPath,
  generateOvalPath,
  generateCloudPath,
  generateSpeechPath,
  generateStadiumPath,
  generateBulgePath,
  generateDiscPath,
  generateTiltedPath,
  generateBracketsPath,
  generateCurlyBracketsPath,
  generateMathBracketsPath,
  getPointOnSuperEllipse,
  getOrder,
  getCloudOrder,
  signed_power,
  getRandomInRange,
  createSeededGenerator,
};
