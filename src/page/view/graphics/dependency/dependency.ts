import { svg, type SVGTemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { conf } from '../../../base/conf';
import type { Point } from '../../../canvas/math/vector';
import type { Dependency } from '../../../model/dependency';
import { drawGlyph, type Glyph, makeSvg, pair } from '../drawing';
import type { Disc } from '../node';
import type { TaskNode } from '../task/task';

export interface ArrowShape {
  line: string;
  head: string;
  end: Point;
  /** Of the straight way from its start to its end. */
  angle: number;
}

/** Counts along a direction, and to the right of it. */
const step = ({ x, y }: Point, angle: number, ahead: number, aside = 0): Point => ({
  x: x + ahead * Math.cos(angle) - aside * Math.sin(angle),
  y: y + ahead * Math.sin(angle) + aside * Math.cos(angle),
});

/** An arc that bulges to the left of its way; none between circles that overlap. */
export function arrowBetween(from: Disc, to: Disc): ArrowShape | undefined {
  const { intersectOffset, taskGap, arrowHeadOffset, arrowHeadSize } = conf.canvas.dependency;
  if (Math.hypot(to.x - from.x, to.y - from.y) <= from.r + to.r) return undefined;
  const way = Math.atan2(to.y - from.y, to.x - from.x);
  const bend = (intersectOffset * Math.PI) / 180;
  // Neighbours have so little room between them that their arrow goes around it, and begins on the rim.
  const closeness = Math.max(0, 1 - (Math.hypot(to.x - from.x, to.y - from.y) - from.r - to.r) / 50);
  const offset = bend * (1 + closeness);
  const start = step(from, way - offset, from.r + taskGap * (1 - closeness));
  const end = step(to, way + Math.PI + offset, to.r + (taskGap + arrowHeadOffset) * (1 - closeness));
  const length = Math.hypot(end.x - start.x, end.y - start.y);
  const angle = Math.atan2(end.y - start.y, end.x - start.x);
  const size = Math.max(1, Math.min(length / 2, arrowHeadSize));
  const corner = (aside: number): string => pair(step(end, angle + bend * (1 - size / length), 2 - size, aside));
  return {
    line: `M${pair(start)}A${1.2 * length} ${1.2 * length} 0 0 1 ${pair(end)}`,
    head: `M${pair(step(end, angle + bend, 1))}L${corner(size * 0.42)}L${corner(-size * 0.42)}Z`,
    end,
    angle,
  };
}

/** One dependency on the canvas, from the task that comes first to the one that waits for it. */
export class Arrow {
  readonly el = makeSvg('g', 'dependency');
  shape: ArrowShape | undefined;
  readonly #line = makeSvg('path', 'line');
  readonly #head = makeSvg('path', 'head');
  readonly #hitArea = makeSvg('path', 'hit-area');

  constructor(
    readonly model: Dependency,
    readonly startTask: TaskNode,
    readonly endTask: TaskNode,
  ) {
    this.el.dataset['id'] = model.id;
    this.el.append(this.#line, this.#head, this.#hitArea);
    this.updatePosition();
  }

  updatePosition(): void {
    this.shape = arrowBetween(this.startTask.shown, this.endTask.shown);
    const { line = '', head = '' } = this.shape ?? {};
    this.#line.setAttribute('d', line);
    this.#hitArea.setAttribute('d', line);
    this.#head.setAttribute('d', head);
  }
}

/** The place of a control keeps to the head, whichever way the arrow runs. */
export function controlCentre({ end, angle }: ArrowShape, action: 'delete' | 'flip'): Point {
  const { deleteOffsetX, deleteOffsetY, flipOffsetX, flipOffsetY } = conf.canvas.dependency;
  return action === 'flip'
    ? step(end, angle, flipOffsetX, flipOffsetY)
    : step(end, angle, deleteOffsetX, deleteOffsetY);
}

export function drawArrowControls(shape: ArrowShape, canFlip: boolean): SVGTemplateResult {
  const draw = (action: 'delete' | 'flip', glyph: Glyph, title: string, isOn: boolean): SVGTemplateResult => {
    const at = controlCentre(shape, action);
    return svg`<g class="arrow-control ${isOn ? '' : 'refused'}" data-action=${action} title=${title}>
      <circle cx=${at.x} cy=${at.y} r="10" />${drawGlyph(glyph, at, 12, shape.angle)}
    </g>`;
  };
  return svg`${draw('delete', 'cross', i18n.getSingular('Delete Dependency'), true)}
    ${draw('flip', 'flip', i18n.getSingular('Flip Dependency'), canFlip)}`;
}
