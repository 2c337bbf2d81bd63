/*
 * Draws a task as SVG around the origin: the disc with its cover picture, the name, the status
 * above it and the details at the rim. What lies on the disc is collected first, then the head is
 * placed clear of it, and the name is fitted last, with fewer lines if there is a head. The cover
 * for drops and the archive button are separate drawings that callers lay over a task.
 */
import { nothing, svg, type SVGTemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { textWidth } from '../../../base/measure/text_width';
import type { EntityStore } from '../../../collection/entities';
import type { Task } from '../../../model/task';
import { taskRadius } from '../board_tree';
import { canvasFont, drawGlyph } from '../drawing';
import { drawRim, drawRoundPicture, type Mark, marksOn } from './circle_labels';
import { clearPlace, discRadius, fitName, footOf } from './name';

/**
 * Just outside the rim. `drawRim` lifts its labels for started tasks to make room for this ring.
 */
const progressRadius = taskRadius + 3;

/** The classes of the element around a task's drawing. */
export const taskClasses = (task: Task): Readonly<Record<string, boolean>> => ({
  completed: task.isCompleted(),
  started: !task.isNotStarted(),
  'has-cover': task.hasCoverImage(),
});

/** A task of medium size around the origin. Its colours come from `paint`; `id` is one that no other drawing in the page has. */
export function drawCircleTask(task: Task, store: EntityStore, id: string, hasDetails = true): SVGTemplateResult {
  // Marks and head are worked out even without details, so the name keeps its place and size when
  // the details come or go.
  const marks = marksOn(task, store);
  const head = drawHead(task, marks);
  return svg`<circle class="rim" r=${taskRadius} /><circle class="disc" r=${discRadius} />
    <circle class="glow" r=${discRadius - 3} />
    ${drawRoundPicture(task.getCoverImageSmallUrl(), discRadius - 1)}${drawRoundPicture(task.getCoverImageLargeUrl(), discRadius - 1)}
    ${task.isNameHidden() ? nothing : drawName(task, marks, head !== nothing)}
    ${hasDetails ? drawDetails(task, store, id, head) : nothing}`;
}

function drawDetails(task: Task, store: EntityStore, id: string, head: unknown): SVGTemplateResult {
  // A completed task has no ring. For the others `pathLength` makes the circumference count as
  // 100, so 25 percent is a dash of 25, and the rotation lets it begin at the top.
  const percent = task.isCompleted() ? 0 : task.get('percentComplete');
  return svg`<g class="task-details">
      ${
        percent > 0
          ? svg`<circle class="progress-track" r=${progressRadius} />
            <circle class="progress-ring" r=${progressRadius} pathLength="100" stroke-dasharray="${percent} 100" transform="rotate(-90)" />`
          : nothing
      }
      ${head}${drawRim(task, store, id)}
    </g>`;
}

/** The status and the count of the checklist, side by side above the name. */
function drawHead(task: Task, marks: readonly Mark[]): SVGTemplateResult | typeof nothing {
  // Completion goes before being on hold, and it also hides the count.
  const glyph = task.isCompleted() ? 'tick' : task.isOnHold() ? 'pause' : undefined;
  const hasCount = task.hasSubtasks() && !task.isCompleted();
  if (!glyph && !hasCount) return nothing;
  const counts = { count: task.getCompletedSubtask().length, totalCount: task.get('subtasks').length };
  const count = hasCount ? i18n.getSingular('{{count}}/{{totalCount}}', counts) : '';
  // The glyph takes 13 and the gap 2, which is added only between two parts: a count 20 wide
  // beside a glyph makes 35, a glyph alone 13.
  const width = textWidth(count, { family: canvasFont, weight: 700 }, 10) + (glyph ? 13 : 0) + (glyph && count ? 2 : 0);
  // Tries four heights, each 2 lower than the last, and asks for a free spot across the width of
  // the head at each.
  const places = [0, 2, 4, 6].map((y) => ({ y, x: clearPlace([{ width, top: y - 36, bottom: y - 25 }], marks) }));
  // The first height with a free spot wins. If there is none, the head stands in the middle at the
  // topmost height, even if it touches a mark.
  const { x = 0, y } = places.find((place) => place.x !== undefined) ?? { y: 0 };
  return svg`<g class="task-head" transform="translate(${x} ${y})">
    ${task.hasCoverImage() ? svg`<rect class="band" x=${-width / 2 - 4} y="-38" width=${width + 8} height="16" rx="8" />` : nothing}
    ${glyph ? drawGlyph(glyph, { x: 6.5 - width / 2, y: -30 }, 13) : nothing}
    <text class="subtasks" x=${width / 2} y="-26.5">${count}</text>
  </g>`;
}

function drawName(task: Task, marks: readonly Mark[], isBelowHead: boolean): SVGTemplateResult {
  const name = task.getName();
  const hasCover = task.hasCoverImage();
  const fitted = fitName(name, {
    mostLines: hasCover ? 2 : isBelowHead ? 3 : 4,
    // Moves the middle of the name down by 4 below a head, if it has several lines and no cover,
    // and up by 2 to clear the faces at the bottom. With both it ends up 2 down.
    middleOf: (lines) => (isBelowHead && lines > 1 && !hasCover ? 4 : 0) - (task.hasAssigned() ? 2 : 0),
    marks,
  });
  const { size, lines, height, isCut, x, y } = fitted;
  // The full name is given as a title only where part of it is missing.
  return svg`<g class="name" title=${isCut ? name : nothing}>
    ${hasCover && lines.length ? svg`<path class="band" d=${bandPath(y - height / 2 - 2, y + height / 2 + 2)} />` : nothing}
    <text font-size=${size}>${lines.map((line, i) => svg`<tspan x=${x} y=${footOf(fitted, i)}>${line}</tspan>`)}</text>
  </g>`;
}

/** A strip across the cover picture that ends at its edge. */
function bandPath(top: number, bottom: number): string {
  const r = discRadius - 1;
  // Half the width of the circle at each height: with a radius of 5, an edge 3 from the middle
  // reaches 4 to each side. Both edges have to lie within the circle, or the root is NaN and the
  // path is invalid.
  const [upper, lower] = [Math.sqrt(r * r - top * top), Math.sqrt(r * r - bottom * bottom)];
  // Goes right along the top, down the rim, back along the bottom and up the other rim, so the
  // short sides follow the edge of the picture.
  return `M${-upper} ${top}H${upper}A${r} ${r} 0 0 1 ${lower} ${bottom}H${-lower}A${r} ${r} 0 0 1 ${-upper} ${top}`;
}

/** Lies over a task while files or attachments are dragged over it, or on their way to it. */
export const drawDropEffect = (text: string): SVGTemplateResult =>
  svg`<g class="drop-effect"><circle r=${discRadius} /><text y="4">${text}</text></g>`;

/** Stands below the middle, so that a click on the name still opens the task. */
export function drawArchiveButton(): SVGTemplateResult {
  const label = i18n.getSingular('Archive task');
  // Leaves 25 before the label, for the icon, and 9 after it. A label 66 wide makes a button of
  // 100, which is then moved left by 50 to stand centred.
  const width = textWidth(label, { family: canvasFont, weight: 600 }, 11) + 34;
  // A tap anywhere in the group finds this `data-action` through `closest`, and the canvas then
  // archives the task instead of opening it.
  return svg`<g class="archive-button" data-action="archive" transform="translate(${-width / 2} 14)">
    <rect width=${width} height="26" rx="13" />${drawGlyph('archive', { x: 15, y: 13 }, 13)}
    <text x="25" y="17">${label}</text>
  </g>`;
}
