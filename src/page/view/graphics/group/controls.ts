/*
 * Draws the tabs for editing, moving and collapsing as SVG, bent around a category. Lengths are
 * first measured in sizes of the font, then one size is chosen for all tabs, and only then do
 * lengths become angles, so the tabs keep their proportions at each zoom.
 */
import { svg, type SVGTemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { textWidth } from '../../../base/measure/text_width';
import { arcPath, canvasFont, drawGlyph, type Glyph, makeTabPath, onCircle, pair } from '../drawing';
import type { GroupNode } from './group';

/** In pixels of the screen, down to the least zoom. */
const [fontSize, padding, leastZoom] = [13, 6, 0.25];
/** Of a whole turn, for long labels on a small circle. */
const mostShare = 0.9;

interface Control {
  action: string;
  glyph: Glyph;
  label: string;
  tooltip: string;
}

/**
 * The action stays 'collapse' in both states; only the icon and the words tell which way it goes.
 */
const controlsOf = (isCollapsed: boolean): Control[] => [
  {
    action: 'edit',
    glyph: 'pencil',
    label: i18n.getSingular('Edit'),
    tooltip: i18n.getSingular('Click this handle or the outer ring to edit.'),
  },
  {
    action: 'move',
    glyph: 'move',
    label: i18n.getSingular('Move'),
    tooltip: i18n.getSingular('Drag this handle or the outer ring to move.'),
  },
  {
    action: 'collapse',
    glyph: isCollapsed ? 'expand' : 'collapse',
    label: isCollapsed ? i18n.getSingular('Expand') : i18n.getSingular('Collapse'),
    tooltip: isCollapsed
      ? i18n.getSingular('Show what this category holds.')
      : i18n.getSingular('Hide what this category holds.'),
  },
];

/** The tabs on the outside of a category's ring, from twelve o'clock on. */
export function drawControls(node: GroupNode, zoom: number): SVGTemplateResult {
  const { r, circle } = node;
  const controls = controlsOf(circle.summary !== undefined);
  /** Icon, label and the room around both, in sizes of the font. */
  const lengthOf = ({ label }: Control): number => textWidth(label, { family: canvasFont, weight: 600 }, 1) + 2.9;
  const total = controls.reduce((sum, control) => sum + lengthOf(control), 0);
  // Letters stay 13 pixels high on the screen down to a zoom of 0.25: at 0.5 the size is 26, and
  // below 0.25 it stays at 52, so they shrink with the picture. The second value makes them
  // smaller still where the tabs would pass nine tenths of the circle.
  const size = Math.min(fontSize / Math.max(zoom, leastZoom), (mostShare * 2 * Math.PI * r) / total);
  const gap = (size * padding) / fontSize;
  const line = r + gap + size * 0.14;
  // An arc's length divided by its radius is its angle in radians.
  const angleOf = (length: number): number => (length * size) / line;
  let end = 0;
  const tabs = controls.map((control) => {
    const { action, glyph, label, tooltip } = control;
    const from = end;
    end += angleOf(lengthOf(control));
    // The circle's id keeps the path ids of different categories apart, as the text finds its path
    // by id.
    const [id, iconAngle] = [`${action}-${circle.id}`, from + angleOf(1.1)];
    return svg`<g class="group-${action}" data-action=${action} title=${tooltip}>
      <path class="shape" d=${makeTabPath(from, end - angleOf(0.25), r - 1, size + 2 * gap + 1, gap)} />
      ${drawGlyph(glyph, onCircle(r + gap + size / 2, iconAngle), size * 1.05, iconAngle)}
      <path id=${id} fill="none" d=${arcPath(line, from + angleOf(2), end)} />
      <text font-size=${size}><textPath href="#${id}">${label}</textPath></text>
    </g>`;
  });
  return svg`<g class="category-controls" transform="translate(${pair(node)})">${tabs}</g>`;
}
