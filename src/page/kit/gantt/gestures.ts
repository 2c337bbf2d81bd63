/*
 * Turns the drag of anything with a `data-grip` into a preview, and its end into an event for the
 * owner. The press stores a point and a time that the later steps measure from. Each step scrolls
 * if needed, converts the pointer to a time and a height, and shows a new preview; the end reads
 * the last one back from the chart, clears it and tells it unless the drag was given up. The rows
 * themselves are not changed here. The arithmetic for shifting a bar also serves the keys.
 */
import { type DragSession, makeDraggable } from '../drag/drag';
import { isOnPanel, ontoDrawing } from '../drag/edges';
import type { Point } from '../drag/picture';
import type { GanttChart } from './chart';
import { barPadding, type Grip, type Preview, rowHeight, type Shift } from './contracts';
import type { Span } from './scale';
import { type GanttRow, isTaskOrMilestone, type RowNode } from './tree';

const grips: readonly Grip[] = ['move', 'start', 'end', 'progress', 'link', 'draw', 'row'];
const percentStep = 5;

/**
 * Other values, such as the "pan" of the scale, give undefined, which the drag below takes as a
 * wish to move the timeline.
 */
const gripOf = (item: HTMLElement): Grip | undefined => grips.find((grip) => grip === item.dataset['grip']);

/** Neither end passes the other: a bar covers one day at least. */
export function shiftOf(grip: 'move' | 'start' | 'end', days: number, { start, end }: Span): Shift {
  // The days a bar can lose: one from 3 to 6 covers three days, so floor(5) - 3 = 2. Its start
  // moves right by 2 at most, its end left by 2 at most.
  const spare = Math.floor(end - 1) - Math.floor(start);
  if (grip === 'move') return { start: days, end: days };
  return grip === 'start' ? { start: Math.min(days, spare), end: 0 } : { start: 0, end: Math.max(days, -spare) };
}

/**
 * Shares beyond the bar are clamped first, then rounded to steps: 0.43 gives 5 * round(8.6) = 45,
 * and 1.2 gives 100.
 */
export const snapPercent = (share: number): number =>
  percentStep * Math.round((Math.min(Math.max(share, 0), 1) * 100) / percentStep);

/** All that is dragged on a chart. A gesture remembers times, not pixels: the range may grow under it. Answers how to end them. */
export function followGestures<R extends GanttRow>(chart: GanttChart<R>): () => void {
  const { viewport, owner } = chart;
  let pressedTime = 0;
  let start: Point = { x: 0, y: 0 };
  // Taken at the press, before any scrolling moves the timeline under the pointer.
  chart.listenToDom(chart.el, 'pointerdown', ({ x, y }) => {
    start = { x, y };
    pressedTime = viewport.locate(start).time;
  });

  function previewOf(grip: Grip, node: RowNode<R>, point: Point): Preview | undefined {
    const { time, y } = viewport.locate(point);
    const { row, extent } = node;
    const rowId = row.id;
    if (grip === 'row') return { kind: 'row', rowId, landing: chart.tree.findLanding(node, y / rowHeight) };
    if (grip === 'draw') {
      // Both touched days count, whichever way the hand went: from 4.7 back to 2.2 gives 2 to 5,
      // and a mere press at 4.7 gives 4 to 5.
      const days = { start: Math.floor(Math.min(time, pressedTime)), end: Math.floor(Math.max(time, pressedTime)) + 1 };
      return { kind: 'draw', rowId, days };
    }
    if (grip === 'link') {
      const over = chart.tree.shown[Math.floor(y / rowHeight)];
      // Past the last row there is no node. A row without a bar, or the source itself, is no
      // target either; the loose end is still drawn.
      const isTarget = over?.extent && over !== node && isTaskOrMilestone(over.row);
      return { kind: 'link', rowId, to: { time, y }, targetId: isTarget ? over.row.id : undefined };
    }
    if (!extent) return undefined;
    // Rounded, so the bar jumps once the hand has gone half a day: 0.4 stays, 0.6 moves it by one.
    if (grip !== 'progress')
      return { kind: 'shift', rowId, shift: shiftOf(grip, Math.round(time - pressedTime), extent) };
    const { scale } = viewport;
    // Measured between the paddings, as the line is drawn: for a bar from 100 to 226 the ends are
    // 113 and 213, so a pointer at 156 means 43, snapped to 45.
    const [left, right] = [scale.xOf(extent.start) + barPadding, scale.xOf(extent.end) - barPadding];
    return { kind: 'progress', rowId, percent: snapPercent((scale.xOf(time) - left) / (right - left)) };
  }

  function follow({ item, point }: DragSession): void {
    const [grip, node] = [gripOf(item), chart.nodeAt(item)];
    if (!grip || !node) return viewport.put(pressedTime, viewport.locate(point).offset);
    // A bar that is taken near an edge must not run away before the hand has moved.
    const hasSetOut = Math.hypot(point.x - start.x, point.y - start.y) > 20;
    if (hasSetOut && !isOnPanel(chart.el, point))
      viewport.scrollAtEdge(point, { isAcross: grip !== 'row', isDown: grip === 'row' || grip === 'link' });
    // Located only after the scrolling, so that the preview fits the timeline as it now stands.
    const held = ontoDrawing(chart.el, point);
    // Behind the names nobody would see where it goes.
    held.x -= Math.min(0, viewport.locate(held).offset);
    chart.showPreview(previewOf(grip, node, held));
  }

  // Gestures that came to nothing are not told: a shift of zero days, a link without a target, a
  // row dropped where it already is. Days drawn on the spacer go to a placeholder.
  function tell(preview: Preview, node: RowNode<R>): unknown {
    const { tree } = chart;
    const { row } = node;
    switch (preview.kind) {
      case 'shift':
        return (preview.shift.start || preview.shift.end) && chart.trigger('bar:shift', row, preview.shift);
      case 'progress':
        return chart.trigger('bar:progress', row, preview.percent);
      case 'draw': {
        const drawnOn = row.kind === 'spacer' ? tree.placeholderFor(node) : node;
        return drawnOn && chart.trigger('range:draw', drawnOn.row, preview.days);
      }
      case 'link': {
        const target = tree.find(preview.targetId);
        return target && chart.trigger('link:draw', row, target.row);
      }
      case 'row':
        return preview.landing && !tree.isAt(node, preview.landing) && chart.trigger('row:drop', row, preview.landing);
    }
  }

  return makeDraggable(chart.el, {
    items: '[data-grip]',
    ifMissed: 'vanish',
    grip: { x: -12, y: -12 },
    // A known grip needs a row and the owner's consent; panning needs neither.
    canDrag(item) {
      const [grip, node] = [gripOf(item), chart.nodeAt(item)];
      return grip ? node !== undefined && owner.may(grip, node.row) : true;
    },
    // Only a row is carried as a picture. For the other grips the helper stays empty, since the
    // preview in the chart shows the change.
    makeHelper(item) {
      const helper = document.createElement('div');
      const node = chart.nodeAt(item);
      if (gripOf(item) !== 'row' || !node) return helper;
      const { text, classes } = owner.lookOf(node.row);
      return Object.assign(helper, { className: `gantt-row-picture clip ${classes}`, textContent: text });
    },
    onStep: follow,
    onEnd({ item, point }, outcome) {
      const { preview } = chart;
      const node = chart.tree.find(preview?.rowId);
      // Preview and node are read before this, and the event is told after it, so listeners run
      // once the preview has been ended.
      chart.endPreview();
      // Under a panel nobody would see where the bar has gone.
      const isGivenUp = outcome === 'cancelled' || (gripOf(item) === 'move' && isOnPanel(chart.el, point));
      if (!isGivenUp && preview && node) tell(preview, node);
    },
  });
}
