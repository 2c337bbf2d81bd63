/*
 * Draws one row: its cells in the grid, and in its lane a bar, a diamond, the stem of a parent or
 * the days being drawn. The state of the row is first gathered from the frame into a string of
 * classes, which also helps decide whether the row is drawn anew. The shape then takes its box and
 * days with the preview applied, and finds a place for its text inside the bar or beside it. Grips
 * appear only where the owner allows them; the gestures find them by `data-grip`.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { ref } from 'lit-html/directives/ref.js';
import { textWidth } from '../../base/measure/text_width';
import { barPadding, type Grip, rowHeight, type RowLook } from './contracts';
import { boxOf, extentIn, type Frame } from './frame';
import { formatTime, type Span } from './scale';
import { type GanttRow, isTaskOrMilestone, type RowNode } from './tree';

/**
 * Used to measure names, so it has to match the font in which bars are shown, or names would be
 * judged to fit wrongly.
 */
const barFont = { family: "'Figtree Variable', system-ui, sans-serif", weight: 560 };
const barFontSize = 12.5;
const iconWidth = 21;
/** A longer name is cut short inside such a bar, whose end may be far out of sight. */
const roomForAnyName = 360;
/** On a narrower bar the ends and the progress would leave nothing by which to move it. */
const leastWidthForGrips = 22;
/**
 * Less the padding at both ends, 48 - 2 * 13 = 22 pixels remain for the line of the progress.
 */
const leastWidthForProgress = 48;

export const placeAcross = ({ start, end }: Span): string => `left: ${start}px; width: ${end - start}px`;

/**
 * Keeps the names with a truthy value, so a key such as `holds-undefined` never reaches the page.
 */
const namesOf = (classes: Record<string, unknown>): string =>
  Object.keys(classes)
    .filter((name) => classes[name])
    .join(' ');

/**
 * The end is exclusive: 3 to 6 names days 3 and 5, and 3 to 4 a single day.
 */
function describeDays({ start, end }: Span): string {
  const [first, last] = [start, end - 1].map((time) => formatTime(time, 'D MMM'));
  return first === last ? `${first}` : `${first} - ${last}`;
}

export function drawRow<R extends GanttRow>(frame: Frame<R>, node: RowNode<R>): unknown {
  const { owner, preview, scale, version } = frame;
  const { row, index, depth } = node;
  // Undefined for the other rows, so a new preview at each step does not by itself redraw them.
  const own = preview?.rowId === row.id ? preview : undefined;
  // A landing at the top level has no parent, and then nothing is highlighted. Otherwise the
  // parent is, along with its direct children that are not parents themselves.
  const landsIn = preview?.kind === 'row' ? preview.landing?.parentId : undefined;
  const isSelected = row.id === frame.selectedId;
  const state = namesOf({
    [row.kind]: true,
    selected: isSelected,
    active: row.id === frame.activeId,
    revealed: row.id === frame.revealedId,
    [`holds-${own?.kind}`]: own,
    'link-target': preview?.kind === 'link' && preview.targetId === row.id,
    highlight: landsIn && (landsIn === row.id || (landsIn === row.parentId && row.kind !== 'parent')),
  });
  const top = index * rowHeight;
  // The spacer takes what is left: at index 20 in a height of 1000 it gets 1000 - 920 = 80.
  const height = row.kind === 'spacer' ? frame.height - top : rowHeight;
  // Whatever the template reads that can change by itself must show in this list, or the row keeps
  // its old look. The node is compared by identity. In the markup `aria-rowindex` adds 2, as
  // indexes begin at 0 and the head is row 1.
  return guard([node, scale, version, state, own, height], () => {
    const look = owner.lookOf(row);
    return html`<div
      id=${frame.idPrefix + row.id}
      class="gantt-row ${state} ${look.classes}"
      style=${`top: ${top}px; height: ${height}px; --depth: ${depth}`}
      data-id=${row.id}
      role="row"
      aria-hidden=${row.kind === 'spacer' || nothing}
      aria-rowindex=${index + 2}
      aria-level=${depth + 1}
      aria-selected=${isTaskOrMilestone(row) ? isSelected : nothing}
      aria-expanded=${row.kind === 'parent' ? node.isOpen : nothing}
    >
      <div class="gantt-cells" data-grip="row">${owner.drawCells(node)}</div>
      <div class="gantt-lane" role="gridcell" data-grip="draw">
        ${drawShape(frame, node, look)}${own?.kind === 'draw' ? drawRange(frame, own.days) : nothing}
      </div>
    </div>`;
  });
}

/**
 * Days being drawn are not yet in the node, so their box comes straight from the scale.
 */
function drawRange({ scale }: Pick<Frame<GanttRow>, 'scale'>, days: Span): TemplateResult {
  const box = { start: scale.xOf(days.start), end: scale.xOf(days.end) };
  return html`<div class="gantt-drawn" style=${placeAcross(box)}><b class="gantt-hint">${describeDays(days)}</b></div>`;
}

function drawShape<R extends GanttRow>(frame: Frame<R>, node: RowNode<R>, look: RowLook): unknown {
  const { owner, scale } = frame;
  const { row } = node;
  // The box may be cut off near the range, while the extent keeps the real days for the texts.
  const [box, extent] = [boxOf(frame, node), extentIn(frame, node)];
  if (!box || !extent) return nothing;
  const days = html`<span class="screen-reader-only">${describeDays(extent)}</span>`;
  if (row.kind === 'parent')
    return html`<div class="gantt-stem" style=${placeAcross(box)} ${ref(frame.onBar)}>${days}</div>`;

  const own = frame.preview?.rowId === row.id ? frame.preview : undefined;
  const percent = own?.kind === 'progress' ? own.percent : (look.percent ?? 0);
  const width = box.end - box.start;
  const isBar = row.kind === 'task';
  // The owner is asked again when a drag begins, which is why the bar itself can carry "move" in
  // any case.
  const grip = (name: Grip, side = ''): unknown =>
    owner.may(name, row) ? html`<span class="gantt-grip-${name} ${side}" data-grip=${name}></span>` : nothing;
  // The name of a bar that began before the timeline begins with the timeline.
  const hidden = Math.max(0, -box.start);
  // A bar 200 wide with 40 hidden and an icon leaves 200 - 40 - 26 - 21 = 113 for its name.
  const textRoom = width - hidden - 2 * barPadding - (look.icon ? iconWidth : 0);
  const needed = Math.min(roomForAnyName, textWidth(look.text, barFont, barFontSize));
  const roomAfter = scale.width - box.end;
  // The name goes before the bar only if it lacks room after it and there is more room before. On
  // a scale of 1000, a bar from 700 to 950 with a name of 100 needs 147 but has 50, so it goes
  // before; a bar from 20 to 950 keeps it after.
  const side = roomAfter < needed + iconWidth + 2 * barPadding && box.start > roomAfter ? 'beside before' : 'beside';
  // A diamond never holds its name.
  const fits = isBar && needed <= textRoom;
  const classes = namesOf({
    [isBar ? 'gantt-bar' : 'gantt-milestone']: true,
    movable: owner.may('move', row),
    narrow: width < leastWidthForGrips,
    'same-day-task': row.span?.start === row.span?.end,
    'start-date-out-of-view': extent.start < scale.range.start,
    'end-date-out-of-view': extent.end > scale.range.end,
  });
  const hint = own?.kind === 'progress' ? `${percent}%` : own?.kind === 'shift' && describeDays(extent);
  // True only if the start alone has moved: a shift of 2 and 0, but not 2 and 2. The hint then
  // stands at that end.
  const isStartInHand = own?.kind === 'shift' && own.shift.start !== own.shift.end && !own.shift.end;
  return html`<div class=${classes} style=${placeAcross(box)} data-grip="move" ${ref(frame.onBar)}>
    <span
      class="gantt-text ${fits ? '' : side}"
      style=${fits && hidden ? `margin-left: ${hidden}px` : nothing}
      aria-hidden="true"
      >${look.icon ? html`<i class="icon-${look.icon}"></i>` : nothing}<bdi>${look.text}</bdi></span
    >${days}
    ${isBar && width >= leastWidthForProgress ? html`<span class="gantt-progress" style=${`--value: ${percent}`}>${grip('progress')}</span>` : nothing}
    ${isBar ? html`${grip('start')}${grip('end')}` : nothing}${grip('link', 'before')}${grip('link', 'after')}
    ${hint ? html`<b class="gantt-hint ${isStartInHand ? 'before' : ''}">${hint}</b>` : nothing}
  </div>`;
}
