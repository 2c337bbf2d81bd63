import { nothing, render, svg, type SVGTemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { layoutTextBox } from '../../../base/measure/text_box';
import { GroupLayout } from '../../../canvas/layout/mixin/group_layout';
import type { Counts, GroupCircle } from '../board_tree';
import { arcPath, canvasFont, pair } from '../drawing';
import { Node } from '../node';

const ringWidth = GroupLayout.getStrokeWidth();
const font = { family: canvasFont, weight: 600 };
const nameSize = 22;
/** A name begins at ten o'clock and may run most of the way round. */
const [nameFrom, nameTo] = [-Math.PI / 3, 1.5 * Math.PI];
const summaryWidth = 250;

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
    // While it comes or goes it is too small for words.
    const words =
      inner < GroupLayout.baseRadius - 1 ? nothing : summary ? this.#drawSummary(summary) : this.#drawName();
    render(svg`<circle class="ring" r=${r} /><circle class="plate" r=${inner} />${words}`, this.el);
  }

  #drawName(): SVGTemplateResult {
    const id = `ring-${this.circle.id}`;
    const radius = this.r - ringWidth + 6;
    const box = { font, width: radius * (nameTo - nameFrom), height: 0, minSize: nameSize, maxSize: nameSize };
    const [line] = layoutTextBox(this.circle.model.getName(), box).lines;
    return svg`<path id=${id} fill="none" d=${arcPath(radius, nameFrom, nameTo)} />
      <text class="name" font-size=${nameSize}><textPath href="#${id}">${line}</textPath></text>`;
  }

  #drawSummary(counts: Counts): SVGTemplateResult {
    const box = { font, width: summaryWidth, height: 70, maxLines: 2, minSize: 22, maxSize: 28 };
    const { size, lines } = layoutTextBox(this.circle.model.getName(), box);
    const lineY = (i: number): number => (i - (lines.length - 1) / 2) * size * 1.2 - 4;
    return svg`<g class="summary">
      <text font-size=${size} font-weight="600">${lines.map((line, i) => svg`<tspan x="0" y=${lineY(i)}>${line}</tspan>`)}</text>
      <text class="summary-count" font-size="16" y=${lineY(lines.length - 1) + 30}>${getCollapsedChildrenText(counts)}</text>
    </g>`;
  }
}
