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

const [PADDING, EDGE_PADDING, CORNER_SAMPLES, SCALE] = [10, 12, 10, 10_000];
const [REACTION_WIDTH, REACTION_HEIGHT, REACTION_MAX_ROWS] = [37, 22, 2];
/** With larger numbers the union takes many times as long: far from the centre there are fewer decimals instead. */
const mostFastNumber = 4e7;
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

function getMemberRect(boxes: readonly MemberBox[]): CorePoint[] {
  const [first, last] = [boxes[0], boxes.at(-1)];
  if (!first || !last) return [];
  const left = boxes.reduce((least, { position }) => Math.min(least, position.x), Infinity);
  const right = boxes.reduce((most, { position, width }) => Math.max(most, position.x + width), -Infinity);
  const [top, bottom] = [first.position.y - headroomOf(first), last.position.y + last.height];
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

/** SVG path data; null without members. */
export function computeOutline({ partitionGroups, edgeGroups, edgeData }: CategoryOutlineRequest): string | null {
  if (!partitionGroups.length) return null;
  const bands = edgeGroups.map((run) => {
    const [upper, lower] = [edgeData[run[0]?._id ?? ''], edgeData[run.at(-1)?._id ?? '']];
    return [...getEdgeSide(upper), ...getEdgeSide(run.length > 1 ? lower : upper?.toReversed())];
  });
  const rects = partitionGroups.map(getMemberRect);
  const reach = rects.flat().reduce((most, { X, Y }) => Math.max(most, Math.abs(X), Math.abs(Y)), 1);
  const scale = Math.min(SCALE, 10 ** Math.floor(Math.log10(mostFastNumber / reach)));
  const scaled = (polygons: readonly CorePoint[][]): CorePoint[][] =>
    polygons.map((points) => points.map(({ X, Y }) => ({ X: Math.round(X * scale), Y: Math.round(Y * scale) })));
  const { Clipper, PolyType, ClipType, PolyFillType } = ClipperLib;
  const clipper = new Clipper();
  const united: CorePoint[][] = [];
  clipper.AddPaths(scaled(rects), PolyType.ptSubject, true);
  clipper.AddPaths(scaled(bands), PolyType.ptClip, true);
  if (!clipper.Execute(ClipType.ctUnion, united, PolyFillType.pftNonZero, PolyFillType.pftNonZero)) return 'M0 0Z';
  return (
    united.map((points) => `M${points.map(({ X, Y }) => `${X / scale}, ${Y / scale}`).join('L')}Z`).join('') || 'M0,0'
  );
}
