/*
 * Draws the links between bars as SVG paths, from the right end of the source to the left end of
 * the target. A link becomes a list of corners, then a path with rounded bends; one that cannot be
 * seen yields an empty list and drops out. Boxes are taken with the preview, so links follow a bar
 * in the hand. All points are in pixels of the chart, which the view box of the drawing makes
 * possible.
 */
import { html, nothing, svg, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { Point } from '../drag/picture';
import { rowHeight } from './contracts';
import { boxOf, type Frame } from './frame';
import type { GanttLink, GanttRow, RowNode } from './tree';

/** How far a link runs straight out of a bar and into one. */
const lead = 12;
const cornerRadius = 7;

/**
 * Row 2 has its middle at 2.5 * 46 = 115.
 */
const middleOf = ({ index }: RowNode<GanttRow>): number => (index + 0.5) * rowHeight;

/** Where the target begins too early, the link goes back between the rows. */
function cornersOf(from: Point, to: Point): Point[] {
  // From x 100 the link turns at 112. A target at 130 leaves room, as 118 >= 112. One at 110 does
  // not: the link then runs along the border of the source's row, 23 pixels from its middle, back
  // to 94 and on to the target's row.
  const out = from.x + lead;
  if (to.x - lead >= out) return [from, { x: out, y: from.y }, { x: out, y: to.y }, to];
  const between = from.y + (Math.sign(to.y - from.y) * rowHeight) / 2;
  const back = to.x - lead - 4;
  return [from, { x: out, y: from.y }, { x: out, y: between }, { x: back, y: between }, { x: back, y: to.y }, to];
}

function roundedPath(points: readonly Point[]): string {
  const towards = (from: Point, to: Point): string => {
    // Half a leg at most, so two bends on a short leg cannot overlap: 7 of 23 pixels, but 5 of 10.
    // Corners that coincide, as between bars in one line, have length 0, and the 1 avoids dividing
    // by it.
    const share = Math.min(0.5, cornerRadius / (Math.hypot(to.x - from.x, to.y - from.y) || 1));
    return `${from.x + (to.x - from.x) * share} ${from.y + (to.y - from.y) * share}`;
  };
  const step = (point: Point, at: number): string => {
    const [before, after] = [points[at - 1], points[at + 1]];
    if (!before || !after) return `${before ? 'L' : 'M'}${point.x} ${point.y}`;
    // Straight to just before the corner, then a curve with the corner as its control point.
    return `L${towards(point, before)}Q${point.x} ${point.y} ${towards(point, after)}`;
  };
  return points.map(step).join('');
}

function drawLink<R extends GanttRow>(frame: Frame<R>, link: GanttLink): { id: string; shape: TemplateResult }[] {
  const { tree, rows, across, owner, selectedLinkId } = frame;
  const [source, target] = [tree.find(link.source), tree.find(link.target)];
  if (!source || !target || Math.min(source.index, target.index) < 0) return [];
  // Dropped only if both ends lie on the same side of the drawn rows. With rows 10 to 20, a link
  // from 5 to 25 still crosses them and stays.
  if (Math.max(source.index, target.index) < rows.start || Math.min(source.index, target.index) >= rows.end) return [];
  const [from, to] = [boxOf(frame, source)?.end, boxOf(frame, target)?.start];
  if (from === undefined || to === undefined) return [];
  // The lead counts too, as the path reaches that far beyond the bars.
  if (Math.max(from, to) + lead < across.start || Math.min(from, to) - lead > across.end) return [];
  const y = middleOf(target);
  // The line stops 2 pixels before the bar, where the tip of the arrowhead is: for a bar at 130
  // the head spans 123 to 128.
  const path = roundedPath(cornersOf({ x: from, y: middleOf(source) }, { x: to - 2, y }));
  const classes = `gantt-link ${owner.classesOfLink(link)} ${link.id === selectedLinkId ? 'selected' : ''}`;
  const shape = svg`<g class=${classes} data-link-id=${link.id}>
      <path class="gantt-link-reach" d=${path} /><path d=${path} />
      <path class="gantt-link-end" d=${`M${to - 7} ${y - 3.5}l5 3.5l-5 3.5z`} />
    </g>`;
  return [{ id: link.id, shape }];
}

function drawLinkInHand<R extends GanttRow>(frame: Frame<R>): unknown {
  const { preview, tree, scale, owner } = frame;
  const source = tree.find(preview?.rowId);
  const from = source && boxOf(frame, source)?.end;
  if (preview?.kind !== 'link' || !source || from === undefined) return nothing;
  // The loose end is kept as a time and converted here, so it stays right when the scale changes
  // during the drag.
  const path = `M${from} ${middleOf(source)}L${scale.xOf(preview.to.time)} ${preview.to.y}`;
  return svg`<g class="gantt-link in-hand ${owner.lookOf(source.row).classes}"><path d=${path} /></g>`;
}

/** The drawing is no larger than the part of the chart that is drawn. */
export function drawLinks<R extends GanttRow>(frame: Frame<R>): TemplateResult {
  const { across, rows, links } = frame;
  const shown = links.flatMap((link) => drawLink(frame, link));
  const top = rows.start * rowHeight;
  // The rows may reach past the sheet when counted at full height, hence the limit. The view box
  // repeats this origin and size, so one unit is one pixel.
  const [width, height] = [across.end - across.start, Math.min(rows.end * rowHeight, frame.height) - top];
  return html`<svg
    class="gantt-links"
    style=${`left: ${across.start}px; top: ${top}px`}
    width=${width}
    height=${height}
    viewBox=${`${across.start} ${top} ${width} ${height}`}
  >
    ${repeat(
      shown,
      ({ id }) => id,
      ({ shape }) => shape,
    )}${drawLinkInHand(frame)}
  </svg>`;
}
