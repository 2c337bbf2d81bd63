/*
 * Draws the whole chart as one lit-html template from a single frame: the head with its time
 * scale, a backdrop of columns and links, then the rows and the mark where a dragged row would
 * land. Times become pixels through the scale, and rows get their height on the page from their
 * index. The scale and the columns sit behind guards, so they are built anew only when the scale,
 * the drawn stretch or, for the head, the selected days change. The rest is evaluated at each
 * call.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { headHeight, rowHeight } from './contracts';
import { extentIn, type Frame } from './frame';
import { drawLinks } from './links_template';
import { drawRow, placeAcross } from './row_template';
import { formatTime, isWeekend, labelOf, type Scale, type Span, type Unit } from './scale';
import type { GanttRow, RowNode } from './tree';

/** Below this width the grid has room only for the names. */
const narrowGrid = 360;

const placeOn = (scale: Scale, { start, end }: Span): string =>
  placeAcross({ start: scale.xOf(start), end: scale.xOf(end) });

function drawScale(scale: Scale, across: Span, selected: Span | undefined): TemplateResult[] {
  const drawCell = (unit: Unit, cell: Span): TemplateResult => {
    // Spans end before their end: a selection from 3 to 5 marks the cells of days 3 and 4, while 5
    // to 6 fails as 5 > 4.
    const isSelected = selected && cell.end > selected.start && cell.start <= selected.end - 1;
    // The selection wins over the weekend. The mark is used for day cells alone.
    const mark = isSelected ? 'within-selected-task-range' : isWeekend(cell.start) && 'weekend';
    // Under its quarter a month needs no year.
    const label = unit === scale.level.name ? labelOf(unit, cell) : formatTime(cell.start, 'MMMM');
    return html`<span class=${(unit === 'day' && mark) || ''} style=${placeOn(scale, cell)}><b>${label}</b></span>`;
  };
  return scale.level.scales.map(
    (unit) => html`<div>${scale.cells(unit, across.start, across.end).map((cell) => drawCell(unit, cell))}</div>`,
  );
}

function drawColumns(scale: Scale, { start, end }: Span): TemplateResult {
  // At coarser units the list stays empty and no weekends are drawn.
  const days = scale.unit === 'day' || scale.unit === 'week' ? scale.cells('day', start, end) : [];
  const draw = (name: string, cell: Span): TemplateResult => html`<i class=${name} style=${placeOn(scale, cell)}></i>`;
  return html`${days.filter((day) => isWeekend(day.start)).map((day) => draw('weekend', day))}
  ${scale.cells(scale.unit, start, end).map((cell) => draw('gantt-column', cell))}`;
}

/** The row in the hand and the one with the keys stay in the page, however far one scrolls. */
function nodesOf<R extends GanttRow>({ tree, rows, activeId, preview }: Frame<R>): RowNode<R>[] {
  // An unknown id yields nothing, and a node with a negative index is dropped, as it would be
  // placed above the sheet.
  const held = [activeId, preview?.rowId].flatMap((id) => tree.find(id) ?? []).filter(({ index }) => index >= 0);
  // The set keeps a held row that is also in view from giving the list below the same key twice.
  return [...new Set([...tree.shown.slice(rows.start, rows.end), ...held])].sort((a, b) => a.index - b.index);
}

function drawLanding<R extends GanttRow>({ preview, tree }: Frame<R>): unknown {
  if (preview?.kind !== 'row' || !preview.landing) return nothing;
  const { index, parentId } = preview.landing;
  // Without a parent the depth is -1 + 1 = 0; under a parent of depth 1 it is 2.
  const depth = (tree.find(parentId)?.depth ?? -1) + 1;
  return html`<div class="gantt-landing" style=${`top: ${index * rowHeight}px; --depth: ${depth}`}><i></i></div>`;
}

/** Grid and timeline are one sheet, on which the head and the cells of the grid stick to the edges of what scrolls around it. */
export function drawChart<R extends GanttRow>(frame: Frame<R>): TemplateResult {
  const { owner, scale, across, gridWidth, tree } = frame;
  const selectedNode = tree.find(frame.selectedId);
  // Taken with the preview, so the marked days follow a bar in the hand.
  const selected = selectedNode && extentIn(frame, selectedNode);
  const today = `left: ${Math.round(scale.xOf(owner.now()))}px`;
  const sizes = `--grid: ${gridWidth}px; --row: ${rowHeight}px; --head: ${headHeight}px`;
  // Guards compare item by item with strict equality, hence plain numbers instead of spans, which
  // may be new objects with equal contents.
  const stretch = [scale, across.start, across.end];
  return html`<div
    class="gantt-sheet ${gridWidth < narrowGrid ? 'narrow-grid' : ''}"
    style=${`width: ${gridWidth + scale.width}px; ${sizes}`}
  >
    <div class="gantt-head" role="row" aria-rowindex="1">
      <div class="gantt-cells">${owner.drawHead()}</div>
      <div class="gantt-scale" role="columnheader" data-grip="pan">
        ${guard([...stretch, selected?.start, selected?.end], () => drawScale(scale, across, selected))}
        <i class="gantt-today" style=${today}></i>
      </div>
    </div>
    <div class="gantt-body" role="rowgroup" style=${`height: ${frame.height}px`}>
      <div class="gantt-backdrop" aria-hidden="true">
        ${guard(stretch, () => drawColumns(scale, across))}<i class="gantt-today" style=${today}></i>${drawLinks(frame)}
      </div>
      <div class="gantt-grid"></div>
      ${repeat(
        nodesOf(frame),
        ({ row }) => row.id,
        (node) => drawRow(frame, node),
      )}
      ${drawLanding(frame)}
    </div>
  </div>`;
}
