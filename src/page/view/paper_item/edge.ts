/*
 * Draws the line that leads to a branch as a group of SVG elements, along with its arrowheads,
 * colour gradient, bending handles and, on an organic map, the text that runs along it. Each call
 * of draw compares the node's form and look with what was drawn last. If both are the same, the
 * group is only shifted; otherwise line, label and handles are brought up to date in that order.
 * The elements are kept between calls and their attributes changed, while gradient and markers are
 * made anew with each full drawing.
 */
import { curveCatmullRom, line } from 'd3-shape';
import { i18n } from '../../../shared/i18n/current';
import type { ArrowStyle, EdgeStyle } from '../../../shared/protocol/fields/paper_item';
import { cssFont } from '../../base/measure/text_width';
import { fontOf } from '../../tvl/layout/label';
import type { LayoutTreeNode } from '../../tvl/layout/tree_node';
import type { BranchShape } from '../../tvl/renderer/shape/branch_shape';
import type { Place } from '../../tvl/renderer/shape/core/point';
import { type ItemHost, lineColours, textColourOf } from './colours';
import { showEmojiOf, withEmojiGaps } from './emoji_in_text';
import { isSameLook, type ItemLook } from './state';
import { pathThrough, setAttributes, svgElement } from './svg';
import { barHeight } from './words';

const smoothPathThrough = line<Place>(
  ({ x }) => x,
  ({ y }) => y,
).curve(curveCatmullRom);

/** In widths of the line. */
const dashes: Partial<Record<EdgeStyle, readonly number[]>> = { dashed: [3, 3], dotted: [0.01, 2.2] };
/** On an organic map, a line that does not grow thinner. */
const evenWidth = 5;

/** The line from its parent to one branch, with the text of an organic one. It listens to nothing: the scene draws it. */
export class EdgeView {
  readonly el: SVGGElement;
  readonly #selectionPath: SVGPathElement;
  readonly #path: SVGPathElement;
  /** What was drawn, and where its end stood then. */
  #drawn: { form: string; x: number; y: number } | undefined;
  /**
   * Kept together with #drawn: a full drawing sets both, and the next call compares against both.
   */
  #look: ItemLook | undefined;
  #defs: SVGDefsElement | undefined;
  /**
   * The key tells which text the label holds; an empty one fits no text, so the next written label
   * is built afresh.
   */
  #label: { path: SVGPathElement; text: SVGTextElement; key: string } | undefined;
  #handles: SVGCircleElement[] = [];

  constructor(
    readonly node: LayoutTreeNode,
    private readonly host: ItemHost,
  ) {
    const { id } = node;
    this.#selectionPath = svgElement('path', { class: 'edge-svg-selection-path' });
    this.#path = svgElement('path', { id: `edge-${id}`, class: 'edge-svg-path' });
    const marks = { id: `edge-svg-${id}`, class: 'edge-svg', 'data-item-id': id, 'data-keeps-details': '' };
    // Later elements cover earlier ones, so the selection path lies beneath the line itself.
    this.el = svgElement('g', marks, this.#selectionPath, this.#path);
  }

  draw(look: ItemLook): void {
    const { node, el } = this;
    const [x, y, form] = [node.x + node.shiftX, node.y + node.shiftY, node.lineForm];
    const drawn = this.#drawn;
    if (drawn?.form === form && isSameLook(this.#look, look)) {
      // Most lines only go along with their parents.
      const transform = x === drawn.x && y === drawn.y ? undefined : `translate(${x - drawn.x} ${y - drawn.y})`;
      // A missing attribute reads as null, which is turned into undefined here so that an unmoved
      // line isn't written to. A line drawn at x 100 whose end now stands at 130 gets translate(30
      // 0).
      if (transform !== (el.getAttribute('transform') ?? undefined)) setAttributes(el, { transform });
      return;
    }
    const shape = node.branchShape;
    if (!shape) return;
    // The new path is drawn for the present place, so a shift left from before would move it
    // twice.
    el.removeAttribute('transform');
    this.#drawn = { form, x, y };
    this.#look = look;
    const { state, isSelected, isHovered } = look;
    // The first value that is set wins, and 0 counts as set. Only without one do cut or dimmed
    // branches fall to half.
    const opacity = state.edgeOpacity ?? state.opacity ?? (node.model.marks.cut || look.isDimmed ? 0.5 : 1);
    el.style.opacity = opacity === 1 ? '' : String(opacity);
    // A line that is wholly see-through must not catch the pointer.
    el.style.pointerEvents = opacity ? '' : 'none';
    el.classList.toggle('is-organic', node.organic);
    el.classList.toggle('selected', isSelected || state.isHighlighted === true || state.isDropTarget === true);
    el.classList.toggle('is-hovered', isHovered);
    this.#drawLine(shape);
    const hadLabel = this.#label !== undefined;
    this.#drawLabel(shape, look);
    // A label that has just been removed leaves its emoji pictures behind in the group, so they
    // have to be cleared then too.
    if (node.organic || hadLabel) showEmojiOf(el);
    const mayBend = this.host.model.areControlPointsEnabled() && !this.host.presentingBookmarks && !state.isEditing;
    const hasHandles = mayBend && (look.isOnlySelected || isHovered) && this.host.may('paperItem/update', node.model);
    // The two ends of the guide points get no handle: of five points the middle three do, and of
    // two none.
    this.#drawHandles(hasHandles ? (shape.guidePoints ?? []).slice(1, -1) : []);
  }

  #drawLine(shape: BranchShape): void {
    const { id, model } = this.node;
    const paper = this.host.model;
    const points = shape.branchPath ?? [];
    // The curve gives null when there are no points, and the path then becomes empty.
    const d = model.getEdgeShape() === 'wave' ? (smoothPathThrough(points) ?? '') : pathThrough(points);
    const { start, end } = lineColours(model, paper);
    const [from, to] = [shape.getStart(), shape.getEnd()];
    const gradient = start === end || !from || !to ? undefined : gradientOf(id, from, to, [start, end]);
    const paint = gradient ? `url("#${gradient.id}")` : end;
    // A tapered line is a filled outline: it takes its paint as fill, and has neither stroke nor
    // arrowheads.
    const isTapered = shape.isTapered();
    const isEven = paper.isOrganicTheme() && model.getEdgeShape() === 'tapered';
    const width = isEven ? evenWidth : (model.getEdgeWidth() ?? 2) + (paper.isOrganicTheme() ? 1 : 0);
    const startMarker = isTapered ? undefined : markerOf(`marker-start-${id}`, model.getArrowStartStyle(), start, true);
    const endMarker = isTapered ? undefined : markerOf(`marker-end-${id}`, model.getArrowEndStyle(), end, false);
    const defined = [gradient, startMarker, endMarker].filter((each) => each !== undefined);
    if (defined.length) this.#defs ??= this.el.appendChild(svgElement('defs'));
    // Also run with an empty list, so that a gradient or marker no longer needed goes away.
    this.#defs?.replaceChildren(...defined);
    this.#selectionPath.setAttribute('d', d);
    setAttributes(this.#path, {
      d,
      fill: isTapered ? paint : 'none',
      stroke: isTapered ? undefined : paint,
      'stroke-width': isTapered ? undefined : width,
      'stroke-dasharray': dashes[model.getEdgeStyle() ?? 'solid']?.map((part) => part * width).join(' '),
      'marker-start': startMarker && `url("#${startMarker.id}")`,
      'marker-end': endMarker && `url("#${endMarker.id}")`,
    });
  }

  #drawLabel(shape: BranchShape, { state, edition, isWritten }: ItemLook): void {
    const { node, host } = this;
    // An organic branch shows just the first line of its label.
    const [row] = node.label.lines;
    if (!node.organic || !row || state.isEditing || node.model.isNameHidden()) {
      this.#label?.path.remove();
      this.#label?.text.remove();
      this.#label = undefined;
      return;
    }
    // The path has to stay in the document with its id, since the text finds its course through
    // it.
    const label = (this.#label ??= {
      path: this.el.appendChild(svgElement('path', { id: `label-${node.id}`, class: 'edge-label-path' })),
      text: this.el.appendChild(svgElement('text')),
      key: '',
    });
    label.path.setAttribute('d', pathThrough(shape.labelPath));
    const lift = shape.isTapered() ? 3 : 6;
    label.path.classList.toggle('is-bar', !isWritten);
    // In place of text, the label's path itself is stroked as a bar.
    if (!isWritten) {
      const { size = 0, color = '' } = row.spans[0] ?? {};
      const [from, to] = [shape.labelPath?.[0], shape.labelPath?.at(-1)];
      const way = from && to ? Math.hypot(to.x - from.x, to.y - from.y) : 0;
      // Moves the bar at right angles to the label's course, by the lift plus half the size. For a
      // course from (0, 0) to (100, 0), size 20 and lift 6, this is 16 / 100, and the bar goes up
      // by 16. A course without length divides by 1 instead of 0.
      const up = (lift + size / 2) / (way || 1);
      setAttributes(label.path, {
        stroke: textColourOf(node, color, host),
        'stroke-width': size * barHeight,
        transform: from && to && `translate(${(to.y - from.y) * up} ${(from.x - to.x) * up})`,
      });
      label.text.replaceChildren();
      label.key = '';
      return;
    }
    label.path.removeAttribute('transform');
    // Only justified text is stretched to the length of its course.
    const textLength = node.model.getFontAlign() === 'justify' ? shape.labelLength : undefined;
    const key = `${node.revision} ${edition} ${textLength}`;
    // The path was renewed above, so text that is kept still follows the new course.
    if (key === label.key) return;
    label.key = key;
    const isConcealed = !node.model.canViewInCaptureMode(host.entityManager);
    const along = svgElement('textPath', { href: `#label-${node.id}`, startOffset: '50%', textLength });
    // Hidden text is replaced by one run in the style of the first, so that neither words nor
    // number of runs show.
    for (const [index, span] of row.spans.slice(0, isConcealed ? 1 : undefined).entries()) {
      // Only the first run is raised, because later runs go on from where it stands. With lift 6
      // and size 20 it is raised by 10.
      const dy = index ? undefined : -lift - span.size / 5;
      const text = isConcealed ? i18n.getSingular('Text Hidden') : span.text;
      const run = along.appendChild(
        svgElement('tspan', { dy, fill: textColourOf(node, span.color, host) }, ...withEmojiGaps(text)),
      );
      run.style.font = cssFont(fontOf(span), span.size);
      if (span.decor !== 'none') run.style.textDecoration = span.decor;
    }
    label.text.replaceChildren(along);
  }

  /** The same elements as long as there are as many: one of them may be in the hand. */
  #drawHandles(points: readonly Place[]): void {
    // Takes the surplus handles out of the list and the drawing at once.
    for (const handle of this.#handles.splice(points.length)) handle.remove();
    for (const [index, { x, y }] of points.entries()) {
      const id = `control-${index}-${this.node.id}`;
      // The index counts among all guide points, the first of which has no handle: handle 0
      // carries 1.
      const handle = (this.#handles[index] ??= this.el.appendChild(
        svgElement('circle', { id, class: 'control-point', r: 5, 'data-index': index + 1 }),
      ));
      setAttributes(handle, { cx: x, cy: y });
    }
  }
}

/**
 * The circle is centred on the line's start and reaches to its end, so the first colour lies at
 * one and the second at the other: ends 30 and 40 apart give a radius of 50. It is measured in the
 * drawing's units because a straight level line has a bounding box without height, which a
 * gradient can't be fitted to.
 */
function gradientOf(id: string, from: Place, to: Place, colours: readonly string[]): SVGElement {
  const r = Math.hypot(to.x - from.x, to.y - from.y);
  return svgElement(
    'radialGradient',
    { id: `edge-gradient-${id}`, gradientUnits: 'userSpaceOnUse', cx: from.x, cy: from.y, r },
    ...colours.map((colour, offset) => svgElement('stop', { offset, 'stop-color': colour })),
  );
}

/** Its size follows the width of the line. */
function markerOf(
  id: string,
  style: ArrowStyle | null | undefined,
  colour: string,
  isStart: boolean,
): SVGElement | undefined {
  if (style === 'dot') {
    const dot = svgElement('circle', { cx: 3, cy: 3, r: 1.5, fill: colour });
    return svgElement('marker', { id, markerWidth: 6, markerHeight: 6, refX: 3, refY: 3 }, dot);
  }
  if (style !== 'arrow') return undefined;
  // Both kinds are turned along the line's direction, so the head at the start has to be drawn
  // pointing backwards.
  const head = isStart
    ? svgElement('path', { d: 'M5,0 L4,4 L5,8 L0,4 L5,0', fill: colour })
    : svgElement('path', { d: 'M2,2 L2,6 L5.46410161514,4 L2,2', fill: colour, stroke: colour, 'stroke-width': 1 });
  // Puts the tip on the end of the line. The end's head reaches 5.46, and its mitred outline adds
  // about 1, hence 6.5.
  const refX = isStart ? 0 : 6.5;
  return svgElement('marker', { id, markerWidth: 8, markerHeight: 8, refX, refY: 4, orient: 'auto' }, head);
}
