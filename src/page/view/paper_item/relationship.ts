/*
 * Draws the line between two map items as SVG and keeps its geometry for others to read. `draw()`
 * finds both ends in the layout, leaves early when an end is missing or the line is far from the
 * window, and compares a string of its inputs with that of the last drawing. Only when they differ
 * does it have `chooseEnds` and `generatePaths` work out the curve and render line, heads, label
 * and handles into `el`. `shape` and the label's rectangle stay behind from that run and feed
 * `bounds` and `centre`. The label text is not among the compared inputs, so `invalidate()` has to
 * come before `draw()` when it changes.
 */
import { nothing, render, svg, type SVGTemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import type { Point } from '../../../shared/protocol/fields/entries';
import type { ArrowStyle } from '../../../shared/protocol/fields/paper_item';
import { isLight } from '../../base/luminance/util';
import { cssFont } from '../../base/measure/text_width';
import type { Rect } from '../../canvas/scroller/idea_scroller';
import type { PaperItem } from '../../model/paper_item';
import { DARK_BACKGROUND_COLOUR as dark, LIGHT_BACKGROUND_COLOUR as light } from '../../style/map_background';
import { fontOf, type Label, labelOnOneLine, paragraphsOf } from '../../tvl/layout/label';
import type { LayoutTreeNode } from '../../tvl/layout/tree_node';
import type { BranchShape } from '../../tvl/renderer/shape/branch_shape';
import { calculateLabelBounds } from '../../tvl/renderer/shape/calculator/label_path';
import { Rectangle } from '../../tvl/renderer/shape/core/rectangle';
import type { MindMap } from '../paper/mindmap';
import { lineColours, plainColour } from './colours';
import { showEmojiOf, withEmojiGaps } from './emoji_in_text';
import { LooseMarks } from './loose_marks';
import { chooseEnds, type End, generatePaths } from './relationship_geometry';
import { pathThrough, svgElement } from './svg';

/**
 * An item without an edge style is dashed. `solid` has no pattern, so `dashesOf` falls through to
 * `nothing` and the attribute is left off.
 */
const dashArrays = { solid: undefined, dashed: '7 6', dotted: '0.1 5' };
/**
 * `mostLevelWidth` serves twice: as the widest label that may stand level beside a short line, and
 * as the room for a label when deciding whether the line is near the window.
 */
const [marksDistance, mostLevelWidth, mostDashedReach] = [18, 260, 6000];

/** All dashes of a line are made anew for each tile of the window: from afar, and over many screens, there are none. */
export const dashesOf = (item: PaperItem, { scene }: MindMap, { width, height }: Rect): string | typeof nothing =>
  (!scene.isFar && width + height < mostDashedReach && dashArrays[item.getEdgeStyle() ?? 'dashed']) || nothing;

/**
 * An organic node gets no box shape, which the geometry reads as text standing on its line. A box
 * that names no shape counts as `rounded`, so its corner inset applies.
 */
const endOf = ({ x, y, shiftX, shiftY, width, height, depth, right, organic, model }: LayoutTreeNode): End => ({
  x: x + shiftX,
  y: y + shiftY,
  width,
  height,
  depth,
  right,
  boxShape: organic ? undefined : (model.getBoxShape() ?? 'rounded'),
});

/** At the first of the points, turned as the line leaves it. */
function drawHead(style: ArrowStyle | null | undefined, points: readonly Point[], colour: string): unknown {
  const [tip] = points;
  // The direction comes from the first point more than 8 units away, because the nearest ones may
  // be too close to give a steady angle. A line that stays within 8 units of its tip gets no head,
  // not even a dot.
  const along = tip && points.find(({ x, y }) => Math.hypot(x - tip.x, y - tip.y) > 8);
  if (!tip || !along || !style || style === 'none') return nothing;
  if (style === 'dot') return svg`<circle class="head" cx=${tip.x} cy=${tip.y} r="3.5" fill=${colour} />`;
  // Both `atan2` and SVG's `rotate` count clockwise here, since y grows downwards: a line that
  // leaves straight down gives 90.
  const angle = (Math.atan2(along.y - tip.y, along.x - tip.x) * 180) / Math.PI;
  // Both forms have their tip at the origin and are turned so that positive x runs back along the
  // line. A style other than `arrow`, `dot` or `none` becomes a bar of 10 units across it.
  const d = style === 'arrow' ? 'M-1,0L11,-6.5L8.5,0L11,6.5Z' : 'M0,-5V5';
  return svg`<path class="head" d=${d} fill=${colour} stroke=${colour} transform="translate(${tip.x} ${tip.y}) rotate(${angle})" />`;
}

/** The line between two items with its heads, label, marks and handles. It listens to nothing: its map draws it. */
export class RelationshipView {
  readonly el: SVGGElement;
  /** None while an end is not shown, or it is far from the window. */
  shape: BranchShape | undefined;
  /**
   * While set, the line is drawn even far from the window, but without label, marks and handles.
   * Nothing in this class sets it.
   */
  isEditing = false;
  readonly #marks: LooseMarks;
  /**
   * Kept between drawings and while the line is hidden; only `invalidate()` drops it.
   */
  #label: Label | undefined;
  /**
   * The inputs of the last drawing as JSON. Empty means that the next `draw()` can't be skipped,
   * as no JSON text is empty.
   */
  #drawn = '';
  /**
   * Filled by `#drawLabel`, and undefined when the last drawing had no label, so that `bounds`
   * doesn't count an old one.
   */
  #labelRect: Rectangle | undefined;

  constructor(
    readonly model: PaperItem,
    private readonly map: MindMap,
  ) {
    const { id } = model;
    this.el = svgElement('g', {
      id: `relationship-${id}`,
      class: 'relationship',
      'data-item-id': id,
      'data-keeps-details': '',
    });
    this.#marks = new LooseMarks(map, model);
    map.layers.over.prepend(this.el);
  }

  /** Its item or the look of the map has changed. */
  invalidate(): void {
    // Nothing is drawn here. Both fields must go: with `#drawn` left in place, `draw()` would
    // return before it made the new label.
    this.#label = undefined;
    this.#drawn = '';
  }

  /**
   * Forces a drawing if there is none, so a line far from the window has bounds too. It stays
   * undefined if an end isn't shown. Only the path and the label count, not the heads or the
   * marks.
   */
  get bounds(): Rect | undefined {
    if (!this.shape) this.draw({ isWanted: true });
    const bounds = new Rectangle();
    for (const point of this.shape?.branchPath ?? []) bounds.addPoint(point);
    bounds.add(this.#labelRect);
    return this.shape && bounds;
  }

  /**
   * Halfway along the curve, not between the ends. Unlike `bounds` it doesn't draw, so it is
   * undefined while the line is hidden.
   */
  get centre(): Point | undefined {
    return this.shape?.getPointAtLength(this.shape.getCurveLength() / 2, 0);
  }

  /** Does nothing while all is as it was. Far from the window it is drawn only when it `isWanted`. */
  draw({ isWanted = false } = {}): void {
    const { model, map } = this;
    const { layout, scene } = map;
    const [source, target] = [layout.lookupNode(model.get('sourceId')), layout.lookupNode(model.get('targetId'))];
    if (!source || !target || source === target || !layout.node || !scene.isShown(model.id)) return this.#hide();
    const ends = [endOf(source), endOf(target)] as const;
    const isSelected = map.selectionHandler.isModelSelected(model.id);
    const isLit = isSelected || map.hoverModel === model;
    // Stored control points stay in the model but are passed over unless the theme is organic and
    // they are enabled; the line then has its usual single bend.
    const mayBend = map.model.isOrganicTheme() && map.model.areControlPointsEnabled();
    const controlPoints = (mayBend && model.get('controlPoints')) || [];
    const span = new Rectangle();
    for (const each of ends) span.addPoint(each);
    const length = Math.hypot(span.width, span.height);
    // How far the curve may leave the box around its ends. A control point's x is a share of the
    // length and its y a distance, so with ends 300 apart the point (0.5, 200) gives 200 + 150 =
    // 350. A third of the length, here 100, covers the usual bend of a quarter.
    const swing = controlPoints.reduce(
      (most, { x, y }) => Math.max(most, Math.abs(y) + Math.abs(x) * length),
      length / 3,
    );
    const reach = swing + Math.max(source.width, target.width) + mostLevelWidth;
    if (!isWanted && !isLit && !this.isEditing && !scene.covers(span, reach)) return this.#hide();
    const isPlain = scene.isFar || this.isEditing;
    const hasHandles =
      mayBend && isLit && !map.presentingBookmarks && !this.isEditing && map.may('paperItem/update', model);
    const colours = this.#coloursOf(source.model, target.model);
    // `isFar` is listed beside `isPlain` because editing makes a line plain as well, while the
    // dashes depend on `isFar`. Arrow styles, edge style and label text are left out, so a change
    // to one of them needs `invalidate()`.
    const state = JSON.stringify([ends, controlPoints, colours, isSelected, isLit, hasHandles, isPlain, scene.isFar]);
    if (state === this.#drawn) return;

    if (!this.#label) map.styleManager.applyStyleToElement(model, true);
    const label = (this.#label ??= labelOnOneLine(paragraphsOf(model, map.model, map.entityManager)));
    const [start, end] = chooseEnds(...ends, layout.node);
    const textProperties = { ...model.getTextProperties(), align: model.get('textProperties')?.align ?? 'center' };
    const paths = generatePaths({
      start,
      end,
      idea: layout.node,
      controlPoints,
      labelWidth: label.width + 4,
      textProperties,
    });
    // There is no path when the chosen ends are less than 1 apart. `#drawn` is set only after
    // this, so such a line is tried again at the next call.
    if (!paths) return this.#hide();
    const { shape } = paths;
    this.shape = shape;
    this.#labelRect = undefined;
    this.#drawn = state;
    this.el.classList.toggle('selected', isSelected);
    this.el.classList.toggle('is-hovered', isLit);

    const points = shape.branchPath ?? [];
    const d = pathThrough(points);
    // Ids hold for the whole document, so each line needs its own. The gradient is measured in
    // user space because a level or upright line has a bounding box without height or width, on
    // which a gradient in box units isn't painted.
    const gradient = `relationship-gradient-${model.id}`;
    // The first and last guide points are the ends and can't be dragged. `data-index` adds the 1
    // back, so it is the index in `guidePoints`.
    const handles = hasHandles ? (shape.guidePoints ?? []).slice(1, -1) : [];
    render(
      svg`<linearGradient id=${gradient} gradientUnits="userSpaceOnUse" x1=${start.x} y1=${start.y} x2=${end.x} y2=${end.y}>
          <stop offset="0" stop-color=${colours[0]} /><stop offset="1" stop-color=${colours[1]} />
        </linearGradient>
        <path class="edge-svg-selection" d=${d} />
        <path class="line" d=${d} stroke="url(#${gradient})" stroke-dasharray=${dashesOf(model, map, span)} />
        ${drawHead(model.getArrowStartStyle(), points, colours[0])}${drawHead(model.getArrowEndStyle(), points.toReversed(), colours[1])}
        ${isPlain || !model.canViewInCaptureMode(map.entityManager) ? nothing : this.#drawLabel(label, shape)}
        ${handles.map(({ x, y }, index) => svg`<circle class="control-point" r="5" cx=${x} cy=${y} data-index=${index + 1} />`)}`,
      this.el,
    );
    showEmojiOf(this.el);
    // Under the line as its label is read.
    const [first, last] = [shape.labelPath?.[0] ?? start, shape.labelPath?.at(-1) ?? end];
    // The sign of the dot product tells whether the label runs the same way as the line. For a
    // line from x 200 to -200 with a label read rightwards over 60, it is 60 × -400, so the marks
    // get +18 instead of -18.
    const isAlong = (last.x - first.x) * (end.x - start.x) + (last.y - first.y) * (end.y - start.y) > 0;
    const place = shape.getPointAtLength(shape.getCurveLength() / 2, isAlong ? -marksDistance : marksDistance);
    this.#marks.show(isPlain ? undefined : place);
  }

  remove(): void {
    this.#marks.show(undefined);
    this.el.remove();
  }

  /**
   * Empties the element but leaves it in its layer. Clearing `#drawn` lets the line come back when
   * its inputs are the same as before.
   */
  #hide(): void {
    if (!this.shape) return;
    this.shape = undefined;
    this.#drawn = '';
    this.#marks.show(undefined);
    render(nothing, this.el);
  }

  /** An end without a colour of its own takes that of its branch. */
  #coloursOf(source: PaperItem, target: PaperItem): readonly [start: string, end: string] {
    const { model, map } = this;
    const own = lineColours(model, map.model);
    // Both branches give their `end` colour, the source as well, since each of them is met where
    // its own line ends.
    return [
      model.getEdgeStartColour() ? own.start : lineColours(source, map.model).end,
      model.getEdgeEndColour() ? own.end : lineColours(target, map.model).end,
    ];
  }

  #drawLabel({ lines: [line] }: Label, shape: BranchShape): SVGTemplateResult | typeof nothing {
    if (!line) return nothing;
    const { model, map } = this;
    const plain = isLight(map.backgroundColour) ? dark : light;
    const colourOf = (ofRun: string): string => {
      const colour = plainColour(ofRun || model.getTextColour(), plain);
      // Text in exactly the dark or the light background colour is switched to whichever of the
      // two stands out from the map's present background. Other colours stay as they are.
      return colour.toUpperCase() === dark || colour.toUpperCase() === light ? plain : colour;
    };
    const runs = line.spans.map((span) => {
      const looks = styleMap({ font: cssFont(fontOf(span), span.size), 'text-decoration': span.decor });
      return svg`<tspan fill=${colourOf(span.color)} style=${looks}>${withEmojiGaps(span.text)}</tspan>`;
    });
    // `centre` reads `this.shape`, so `draw()` must have stored the new shape before it calls this
    // method.
    const [start, end, { centre }] = [shape.getStart(), shape.getEnd(), this];
    if (shape.labelOverflowPath?.length && line.width <= mostLevelWidth && start && end && centre) {
      // The line is too short to bear it: it stands level, on the outside of the bend.
      const [dx, dy] = [centre.x - (start.x + end.x) / 2, centre.y - (start.y + end.y) / 2];
      // The label is pushed along the axis in which the curve's middle lies further from the
      // midpoint of its ends. With a bend to the right and a label 60 wide, its centre moves 30 +
      // 8 to the right. On a straight line both signs are 0 and it stays on the middle.
      const isBeside = Math.abs(dx) > Math.abs(dy);
      const x = centre.x + (isBeside ? Math.sign(dx) * (line.width / 2 + 8) : 0);
      const y = centre.y + (isBeside ? 0 : Math.sign(dy) * (line.height / 2 + 4));
      this.#labelRect = new Rectangle(x - line.width / 2, y - line.height / 2, line.width, line.height);
      return svg`<text x=${x} y=${y} text-anchor="middle" dominant-baseline="central">${runs}</text>`;
    }
    this.#labelRect = calculateLabelBounds(shape.labelPath ?? [], line.height);
    const [id, overflowId] = [`label-${model.id}`, `label-overflow-${model.id}`];
    // Only justified text is stretched to the length of its path; otherwise the attribute is left
    // off and the letters keep their natural spacing.
    const textLength = model.getFontAlign() === 'justify' ? shape.labelLength : undefined;
    return svg`<defs><path id=${id} d=${pathThrough(shape.labelPath)} /><path id=${overflowId} d=${pathThrough(shape.labelOverflowPath)} /></defs>
      <text dy="-7"><textPath href="#${id}" textLength=${textLength ?? nothing}>${runs}</textPath></text>
      ${shape.labelOverflowPath?.length ? svg`<text dy="-7" fill=${plain}><textPath href="#${overflowId}">...</textPath></text>` : nothing}`;
  }
}
