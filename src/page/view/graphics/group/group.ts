import { nothing, render, svg, type SVGTemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { layoutTextBox, type TextBox } from '../../../base/measure/text_box';
import { gapAroundChildren, GroupLayout } from '../../../canvas/layout/mixin/group_layout';
import type { Counts, GroupCircle } from '../board_tree';
import { arcPath, canvasFont, pair } from '../drawing';
import { Node } from '../node';

const ringWidth = GroupLayout.getStrokeWidth();
const font = { family: canvasFont, weight: 600 };
const nameSize = 22;
/** A name begins at ten o'clock and may run most of the way round. */
const [nameFrom, nameTo] = [-Math.PI / 3, 1.5 * Math.PI];
/** From the outer edge of the ring to the foot of the letters, and round them, in sizes of the letters. */
const bandHeight = ringWidth / nameSize;
const summaryWidth = 250;

/** The letters of a name from afar, in pixels of the window; in small circles they are smaller. */
const afar = { least: 10, usual: 12, inRadius: 1 / 3 };
/** Below this zoom a name reaches into the circles that its category holds: theirs must wait. */
const innerZoom = (afar.usual * bandHeight) / (ringWidth + gapAroundChildren);

export const getCollapsedChildrenText = ({ tasks, groups }: Counts): string =>
  i18n.getSingular('{{numberTasks}} / {{numberCategories}}', {
    numberTasks: i18n.getPlural('1 Task', '{{count}} Tasks', { count: tasks }),
    numberCategories: i18n.getPlural('1 Category', '{{count}} Categories', { count: groups }),
  });

/** A category on the canvas: its ring with the name, and its plate. What it holds lies above it in other layers. */
export class GroupNode extends Node<GroupCircle> {
  constructor(circle: GroupCircle) {
    super(circle, 'category-circle');
  }

  place(): void {
    const { r } = this;
    const { summary } = this.circle;
    this.el.classList.toggle('collapsed', summary !== undefined);
    this.el.setAttribute('transform', `translate(${pair(this)})`);
    const inner = Math.max(0, r - ringWidth);
    const words = !this.#hasWords ? nothing : summary ? this.#drawSummary(summary) : this.#drawName(r, nameSize);
    render(svg`<circle class="ring" r=${r} /><circle class="plate" r=${inner} />${words}`, this.el);
  }

  /** While it comes or goes it is too small for words. */
  get #hasWords(): boolean {
    return this.r - ringWidth >= GroupLayout.baseRadius - 1;
  }

  /** Its name in pixels of the window, where it is too small to be read in the drawing. It covers the one there. */
  drawFromAfar(zoom: number): unknown {
    const { summary, parent } = this.circle;
    const r = this.r * zoom;
    const usual = zoom * (summary ? this.#fitSummary().size : nameSize);
    const hasRoom = r >= 2 * afar.least && (!parent || zoom >= innerZoom);
    if (usual >= afar.usual || !hasRoom || !this.#hasWords) return nothing;
    const size = Math.min(afar.usual, Math.max(afar.least, r * afar.inRadius));
    return summary ? this.#drawSummaryFromAfar(r - ringWidth * zoom, size) : this.#drawName(r, size, 'afar');
  }

  /** Along a ring with this outer edge. From afar it stands on a band of its own, for the ring is too narrow. */
  #drawName(r: number, size: number, from?: 'afar'): SVGTemplateResult {
    const id = `ring-${this.circle.id}${from ?? ''}`;
    const radius = r - size;
    const box = { font, width: radius * (nameTo - nameFrom), height: 0, minSize: size, maxSize: size };
    const { lines, width } = layoutTextBox(this.circle.model.getName(), box);
    const height = size * bandHeight;
    const band = from && arcPath(r - height / 2, nameFrom, nameFrom + width / radius);
    return svg`${band ? svg`<path class="band" stroke-width=${height} d=${band} />` : nothing}
      <path id=${id} fill="none" d=${arcPath(radius, nameFrom, nameTo)} />
      <text class="name" font-size=${size}><textPath href="#${id}">${lines[0]}</textPath></text>`;
  }

  #fitSummary(): TextBox {
    const box = { font, width: summaryWidth, height: 70, maxLines: 2, minSize: 22, maxSize: 28 };
    return layoutTextBox(this.circle.model.getName(), box);
  }

  #drawSummary(counts: Counts): SVGTemplateResult {
    const { size, lines } = this.#fitSummary();
    const countY = (lines.length - 1) * size * 0.6 + 26;
    return svg`<g class="summary">
      ${drawLines(lines, size, -4)}
      <text class="summary-count" font-size="16" y=${countY}>${getCollapsedChildrenText(counts)}</text>
    </g>`;
  }

  #drawSummaryFromAfar(r: number, size: number): SVGTemplateResult {
    const box = { font, width: 1.7 * r, height: 1.5 * r, minSize: size, maxSize: size };
    const { lines } = layoutTextBox(this.circle.model.getName(), box);
    return svg`<circle class="plate" r=${r} /><g class="summary">${drawLines(lines, size, size / 3)}</g>`;
  }
}

/** Around a height. */
const drawLines = (lines: readonly string[], size: number, middle: number): SVGTemplateResult =>
  svg`<text font-size=${size} font-weight="600">${lines.map(
    (line, i) => svg`<tspan x="0" y=${middle + (i - (lines.length - 1) / 2) * size * 1.2}>${line}</tspan>`,
  )}</text>`;
