import type { ChartOwner, Preview } from './contracts';
import type { Scale, Span } from './scale';
import type { GanttLink, GanttRow, RowNode, RowTree } from './tree';

/** All that one drawing of the chart shows. */
export interface Frame<R extends GanttRow> {
  owner: ChartOwner<R>;
  tree: RowTree<R>;
  links: readonly GanttLink[];
  scale: Scale;
  gridWidth: number;
  /** Of all rows; the last one fills what the others leave. */
  height: number;
  /** The part that is drawn: indexes of rows, and pixels of the timeline. */
  rows: Span;
  across: Span;
  /** Tells the ids of two charts in one page apart. */
  idPrefix: string;
  /** Rows are drawn anew only when it has changed, or their part in what follows. */
  version?: unknown;
  selectedId?: string | undefined;
  selectedLinkId?: string | undefined;
  /** Where the keys are. */
  activeId?: string | undefined;
  /** The placeholder that shows its text. */
  revealedId?: string | undefined;
  preview?: Preview | undefined;
  onBar?: (el: Element | undefined) => void;
}

const milestoneReach = 10;
const leastBarWidth = 10;
/** What lies beyond the range must neither show its end nor widen the chart. */
const overhang = 40;

/** What the bar covers at this moment, in the hand or not. */
export function extentIn(
  { preview }: Pick<Frame<GanttRow>, 'preview'>,
  { row, extent }: RowNode<GanttRow>,
): Span | undefined {
  if (!extent || preview?.kind !== 'shift' || preview.rowId !== row.id) return extent;
  return { start: extent.start + preview.shift.start, end: extent.end + preview.shift.end };
}

/** The pixels at which a bar or diamond begins and ends. */
export function boxOf(frame: Pick<Frame<GanttRow>, 'preview' | 'scale'>, node: RowNode<GanttRow>): Span | undefined {
  const { scale, preview } = frame;
  const extent = extentIn(frame, node);
  if (!extent) return undefined;
  // The one in the hand stays in the page, or its drag would end.
  const isHeld = preview?.kind === 'shift' && preview.rowId === node.row.id;
  if (!isHeld && (extent.end <= scale.range.start || extent.start >= scale.range.end)) return undefined;
  const start = Math.max(-overhang, scale.xOf(extent.start));
  const end = Math.min(scale.width + overhang, scale.xOf(extent.end));
  if (node.row.kind !== 'milestone') return { start, end: Math.max(end, start + leastBarWidth) };
  return { start: (start + end) / 2 - milestoneReach, end: (start + end) / 2 + milestoneReach };
}
