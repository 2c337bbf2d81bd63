import ClipperLib from 'clipper-lib';

// The outline of a category: padded boxes and bands along their lines, united. It runs in a worker.

export interface CorePoint {
  X: number;
  Y: number;
}

export interface MemberBox {
  _id: string;
  position: { x: number; y: number };
  width: number;
  height: number;
  reactions: readonly unknown[];
}

export interface CategoryOutlineRequest {
  /** The members of each depth from top to bottom. */
  partitionGroups: readonly (readonly MemberBox[])[];
  /** Runs of neighbours whose parent is a member too. */
  edgeGroups: readonly (readonly Pick<MemberBox, '_id'>[])[];
  /** The line of the first of a run from left to right, that of the last of several the other way. */
  edgeData: Readonly<Record<string, readonly CorePoint[]>>;
}

/** Around a group of members, without the padding. */
interface Frame {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** Small integers in a class of their own. Given plain points, which elsewhere hold fractions, the union takes up to twice as long. */
class GridPoint implements CorePoint {
  readonly X: number;
  readonly Y: number;

  constructor({ X, Y }: CorePoint, scale: number) {
    this.X = Math.round(X * scale) | 0;
    this.Y = Math.round(Y * scale) | 0;
  }
}

const [PADDING, EDGE_PADDING, CORNER_SAMPLES, SCALE] = [10, 12, 10, 10_000];
const [REACTION_WIDTH, REACTION_HEIGHT, REACTION_MAX_ROWS] = [37, 22, 2];
/** With larger numbers the union takes many times as long: far from the centre there are fewer decimals instead. */
const mostFastNumber = 4e7;
/** The union keeps many objects for each point: with few polygons at a time they are gone before they cost anything. */
const batchSize = 20;
const step = Math.PI / 2 / CORNER_SAMPLES;

function headroomOf({ reactions, width }: MemberBox): number {
  if (!reactions.length) return 0;
  const rows = Math.min(REACTION_MAX_ROWS, Math.ceil(reactions.length / Math.floor(width / REACTION_WIDTH)));
  return rows * REACTION_HEIGHT - 5;
}

const arc = ({ X, Y }: CorePoint, radius: number, start: number, steps: readonly number[]): CorePoint[] =>
  steps.map((k) => ({ X: X + radius * Math.cos(start + k * step), Y: Y + radius * Math.sin(start + k * step) }));

const upTo = (count: number): number[] => Array.from({ length: count }, (_, index) => index);
const cornerSteps = [...upTo(CORNER_SAMPLES - 1), CORNER_SAMPLES];
const capSteps = upTo(2 * CORNER_SAMPLES - 1);

function frameOf(boxes: readonly MemberBox[]): Frame | [] {
  const [first, last] = [boxes[0], boxes.at(-1)];
  if (!first || !last) return [];
  const left = boxes.reduce((least, { position }) => Math.min(least, position.x), Infinity);
  const right = boxes.reduce((most, { position, width }) => Math.max(most, position.x + width), -Infinity);
  return { left, right, top: first.position.y - headroomOf(first), bottom: last.position.y + last.height };
}

function getMemberRect({ left, top, right, bottom }: Frame): CorePoint[] {
  const corners = [
    { X: right, Y: top },
    { X: right, Y: bottom },
    { X: left, Y: bottom },
    { X: left, Y: top },
  ];
  return corners.flatMap((corner, index) => arc(corner, PADDING, ((index - 1) * Math.PI) / 2, cornerSteps));
}

/** Along the left hand of the way, and around its end. */
function getEdgeSide(points: readonly CorePoint[] = []): CorePoint[] {
  const side: CorePoint[] = [];
  let angle: number | undefined;
  for (const [index, point] of points.entries()) {
    const next = points[index + 1];
    if (!next || (next.X === point.X && next.Y === point.Y)) continue;
    angle = Math.atan2(point.X - next.X, next.Y - point.Y);
    side.push(...arc(point, EDGE_PADDING, angle, [0]));
  }
  const last = points.at(-1);
  return last && angle !== undefined ? [...side, ...arc(last, EDGE_PADDING, angle, capSteps)] : [];
}

/** Of a stretch that runs within one frame the ends are enough: the union is the same, and most of each cap is such a stretch. */
function withoutHidden(band: readonly CorePoint[], frames: readonly Frame[]): CorePoint[] {
  const heights = band.map(({ Y }) => Y);
  const [least, most] = [Math.min(...heights), Math.max(...heights)];
  const near = frames.filter(({ top, bottom }) => top <= most && bottom >= least);
  const within = band.map(({ X, Y }) =>
    near.find(({ left, top, right, bottom }) => X > left - PADDING && X < right + PADDING && Y > top && Y < bottom),
  );
  return band.filter((_, at) => !within[at] || within[at - 1] !== within[at] || within[at + 1] !== within[at]);
}

function unite(some: CorePoint[][], others: CorePoint[][] = []): CorePoint[][] | undefined {
  const { Clipper, PolyType, ClipType, PolyFillType } = ClipperLib;
  const clipper = new Clipper();
  const united: CorePoint[][] = [];
  clipper.AddPaths(some, PolyType.ptSubject, true);
  clipper.AddPaths(others, PolyType.ptClip, true);
  return clipper.Execute(ClipType.ctUnion, united, PolyFillType.pftNonZero, PolyFillType.pftNonZero)
    ? united
    : undefined;
}

function inBatches<T>(sources: readonly T[], polygonOf: (source: T) => CorePoint[]): CorePoint[][] {
  if (sources.length <= batchSize) return sources.map(polygonOf);
  return upTo(Math.ceil(sources.length / batchSize)).flatMap((index) => {
    const batch = sources.slice(index * batchSize, (index + 1) * batchSize).map(polygonOf);
    return unite(batch) ?? batch;
  });
}

/** SVG path data; null without members. */
export function computeOutline({ partitionGroups, edgeGroups, edgeData }: CategoryOutlineRequest): string | null {
  if (!partitionGroups.length) return null;
  const frames = partitionGroups.flatMap(frameOf);
  const bands = edgeGroups.map((run) => {
    const [upper, lower] = [edgeData[run[0]?._id ?? ''], edgeData[run.at(-1)?._id ?? '']];
    return withoutHidden([...getEdgeSide(upper), ...getEdgeSide(run.length > 1 ? lower : upper?.toReversed())], frames);
  });
  const reach = frames.reduce((most, { left, top, right, bottom }) => Math.max(most, -left, -top, right, bottom), 0);
  const scale = Math.min(SCALE, 10 ** Math.floor(Math.log10(mostFastNumber / (reach + PADDING))));
  const scaled = (points: readonly CorePoint[]): CorePoint[] => points.map((point) => new GridPoint(point, scale));
  const rects = inBatches(frames, (frame) => scaled(getMemberRect(frame)));
  const united = unite(rects, bands.map(scaled));
  if (!united) return 'M0 0Z';
  return (
    united.map((points) => `M${points.map(({ X, Y }) => `${X / scale}, ${Y / scale}`).join('L')}Z`).join('') || 'M0,0'
  );
}
