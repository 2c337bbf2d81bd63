/*
 * Draws a gallery: one sample map per style, then box outlines, branch lines and stickers. All
 * specimens are rendered into one place, and again once the font has loaded if that place is still
 * in the document. Each map comes from sampleMap with its nodes already placed around a central
 * idea at 0,0; the edges are drawn first and the boxes over them.
 */
import { curveCatmullRom, line } from 'd3-shape';
import { html, nothing, render, svg, type TemplateResult } from 'lit-html';
import { edgeShapes } from '../../../shared/protocol/fields/paper_item';
import type { StyleId } from '../../../shared/protocol/map_styles';
import { conf } from '../../base/conf';
import { loadFonts } from '../../base/measure/text_width';
import { MemoryStore } from '../../collection/memory_store';
import { specimen, specimens } from '../../kit/show/specimen';
import { BranchShapeCalculator } from '../renderer/shape/calculator/branch_shape_calculator';
import type { Place } from '../renderer/shape/core/point';
import { nodeColours } from '../styles/swatches';
import { BoxPathGenerator } from '../view/utils/box_path_generator';
import { STICKER_MAP, stickerNames } from '../view/utils/stickers';
import { type SampleNode, sampleMap, sampleStyles } from './sample_map';

/**
 * Straight segments: the points 0,0 and 5,8 give M0,0L5,8. No points give an empty path.
 */
const pathOf = (points: readonly Place[] = []): string =>
  points.length ? `M${points.map(({ x, y }) => `${x},${y}`).join('L')}` : '';
/**
 * Among the line samples only the wave is drawn through this curve; the others join their points
 * with straight segments.
 */
const smoothPathOf = line<Place>(
  ({ x }) => x,
  ({ y }) => y,
).curve(curveCatmullRom);
const boxShapes =
  'box rounded parallelogram flag oval cloud speech stadium bulge disc tilted brackets curlyBrackets mathBrackets';

/** All looks of maps at once. */
export function show(place: HTMLElement): void {
  // Everything is built anew on each call, the sample maps too, so that their texts are measured
  // again.
  const draw = (): unknown =>
    render(specimens(...sampleStyles.map(drawStyle), drawBoxes(), drawLines(), drawStickers()), place);
  draw();
  // Widths measured before the font was there belong to another one.
  void loadFonts([{ family: "'Open Sans'" }]).then(() => place.isConnected && draw());
}

function drawStyle(id: StyleId): TemplateResult {
  const { nodes, background } = sampleMap(id);
  // Equal room on both sides keeps the central idea in the middle. As x is a branch's outer end,
  // 20 more makes the margin: a farthest end at 600 gives a view from -620 to 620.
  const reach = Math.max(540, ...nodes.map(({ x }) => Math.abs(x) + 20));
  return specimen(
    id,
    6,
    html`<svg
      viewBox="${-reach} -208 ${2 * reach} 416"
      width="100%"
      style="background: ${background}; border-radius: 12px"
    >
      ${nodes.map((node, index) => drawEdge(node, `${id}-${index}`))}${nodes.map((node, index) => drawBox(node, `fill-${id}-${index}`))}
    </svg>`,
  );
}

function drawEdge({ model, shape, textMetrics }: SampleNode, key: string): unknown {
  const start = shape?.getStart();
  const end = shape?.getEnd();
  if (!shape || !start || !end) return nothing;
  // Ids count for the whole page, so the key holds the style as well as the index.
  const paint = `url(#edge-${key})`;
  const isArrow = model.getArrowEndStyle() === 'arrow';
  // Points back towards the start. A line that comes from the left and ends at 100,0 gets an arrow
  // from 91,-6 over its tip to 91,6.
  const side = end.x > start.x ? -1 : 1;
  const stop = (at: number, colour = 'transparent'): unknown =>
    svg`<stop offset=${at} stop-color=${colour} stop-opacity=${colour === 'transparent' ? 0 : 1}></stop>`;
  // User space units matter because a level line has a bounding box without height, for which a
  // gradient in box units is not painted. Tapered shapes are outlines to be filled; others are
  // stroked. The label runs along a path of its own that is not painted itself.
  return svg`<linearGradient id="edge-${key}" gradientUnits="userSpaceOnUse" x1=${start.x} x2=${end.x} y1=${start.y} y2=${end.y + 0.1}>
      ${stop(0, model.getEdgeStartColour())}${stop(1, model.getEdgeEndColour())}
    </linearGradient>
    <path d=${pathOf(shape.getBranchPath())} fill=${shape.isTapered() ? paint : 'none'} stroke=${shape.isTapered() ? 'none' : paint}
      stroke-width=${shape.getLabelPath()?.length ? 5 : (model.getEdgeWidth() ?? 2)}></path>
    ${isArrow ? svg`<path d="M${end.x + side * 9},${end.y - 6}l${-side * 9},6l${side * 9},6" fill="none" stroke=${model.getEdgeEndColour() ?? ''} stroke-width="2"></path>` : nothing}
    <path id="label-${key}" d=${pathOf(shape.getLabelPath())} fill="none"></path>
    ${
      textMetrics.length && shape.getLabelPath()?.length
        ? svg`<text font-size=${model.getFontSize() ?? 14} fill=${model.getTextColour() ?? ''} font-family="Open Sans">
      <textPath href="#label-${key}" startOffset="50%" text-anchor="middle"><tspan dy="-0.4em">${model.getText()}</tspan></textPath></text>`
        : nothing
    }`;
}

function drawBox({ model, fill, x, y, width, height, depth, hasBox }: SampleNode, key: string): unknown {
  if (!hasBox) return nothing;
  // x is the middle of the central idea, the right end of a branch to the right and the left end
  // of one to the left: at x 292 and width 136 the box begins at 156.
  const left = depth === 0 ? x - width / 2 : depth > 0 ? x - width : x;
  // The gradient runs from bottom to top and is used only where the fill equals the model's start
  // colour; any other fill stays flat.
  return svg`<g transform="translate(${left} ${y - height / 2})">
    <linearGradient id=${key} x1="0" x2="0" y1="1" y2="0">
      <stop offset="0" stop-color=${fill}></stop><stop offset="1" stop-color=${model.getFillEndColour() ?? fill}></stop>
    </linearGradient>
    <path d=${BoxPathGenerator.getBoxPath(model.getBoxShape() ?? 'box', width, height, model.seed) ?? ''}
      fill=${fill === model.getFillStartColour() ? `url(#${key})` : fill} stroke=${model.getStrokeColour() ?? 'none'} stroke-width="2"></path>
    <text x=${width / 2} y=${height / 2} text-anchor="middle" dominant-baseline="central" font-family="Open Sans"
      font-size=${model.getFontSize() ?? 14} fill=${model.getTextColour() ?? ''}>${model.getText()}</text></g>`;
}

/**
 * Fourteen shapes share eight colours, entries 12 to 19, so the ninth shape has the colour of the
 * first.
 */
function drawBoxes(): TemplateResult {
  return specimen(
    'Box outlines',
    12,
    html`<div style="display: flex; flex-wrap: wrap; gap: 20px 36px">
      ${boxShapes.split(' ').map((shape, index) => {
        const { start, stroke } = nodeColours[12 + (index % 8)] ?? { start: 'none', stroke: '#BABABA' };
        return html`<svg width="150" height="96" viewBox="-10 -6 150 96">
          <path
            d=${BoxPathGenerator.getBoxPath(shape, 130, 80, 123456) ?? ''}
            fill=${start}
            stroke=${stroke}
            stroke-width="2"
          ></path>
          <text x="65" y="44" text-anchor="middle" font-size="13" fill="#3A3A3C">${shape}</text>
        </svg>`;
      })}
    </div>`,
  );
}

/** Every kind of line that a branch can have. */
function drawLines(): TemplateResult {
  const store = new MemoryStore();
  const root = { x: 0, y: 0, width: 0, height: 0, depth: 0 };
  return specimen(
    'Lines',
    12,
    html`<div style="display: flex; flex-wrap: wrap; gap: 24px">
      ${edgeShapes.map((edgeShape) => {
        const model = store.put('PAPER_ITEM', { type: 'node', paperId: 'map', edgeShape });
        const node = { x: 201, y: 70, width: 1, model, children: [1] };
        const shape = BranchShapeCalculator.calculate(store, node, root, true, true, 30);
        const [fill, stroke] = shape.isTapered() ? ['#69AAFF', 'none'] : ['none', '#69AAFF'];
        const points = shape.getBranchPath() ?? [];
        const path = edgeShape === 'wave' ? (smoothPathOf([...points]) ?? '') : pathOf(points);
        return html`<svg width="232" height="116" viewBox="-20 -24 232 116">
          <path d=${path} fill=${fill} stroke=${stroke} stroke-width="3"></path>
          <text y="74" font-size="13" fill="#566460">${edgeShape}</text>
        </svg>`;
      })}
    </div>`,
  );
}

/**
 * A name without an entry in STICKER_MAP yields the bare asset path.
 */
const drawStickers = (): TemplateResult =>
  specimen(
    'Stickers',
    12,
    html`<div style="display: flex; flex-wrap: wrap; gap: 16px">
      ${stickerNames.map((name) => html`<img src=${conf.assetPath + (STICKER_MAP[name] ?? '')} alt=${name} title=${name} width="130" />`)}
    </div>`,
  );
