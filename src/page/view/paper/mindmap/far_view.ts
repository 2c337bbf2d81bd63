import { cssFont } from '../../../base/measure/text_width';
import { debounce } from '../../../base/timing/debounce';
import type { Rect } from '../../../canvas/scroller/idea_scroller';
import { onPixels } from '../../../canvas/scroller/on_pixels';
import { fontOf, type LabelLine } from '../../../tvl/layout/label';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import { boxColours, isOnSticker, lineColours, textColourOf } from '../../paper_item/colours';
import { barHeight, linesInBox } from '../../paper_item/words';
import type { MindMap } from '../mindmap';
import { touchesBox, touchesLine } from './geometry';
import type { Decorator } from './scene';

/** So long the canvas is kept for the next look from afar. */
const keptMs = 20_000;
/** Of so many the browser draws each by itself, and its words, also where they can't be read. */
export const fewItems = 400;
/** In pixels of the screen. From here bars show where smaller words stand, and then nothing. */
export const readableSize = 6;
const leastShown = 1;
/** What a line of an organic map leaves free at its end. */
const lineEnd = 30;

/**
 * One picture of the map from afar: plain lines and boxes. It is moved and stretched until it is drawn anew. The canvas only ever
 * grows: a new one, or another size, takes the browser ten times as long as all that is drawn on it.
 */
export class FarView {
  readonly #map: MindMap;
  readonly #decorators: readonly Decorator[];
  #canvas: HTMLCanvasElement | undefined;
  /** What the picture shows, and the pixels that it has for one unit of the map. */
  #shown: { rect: Rect; density: number } | undefined;
  readonly #forget = debounce(() => (this.#canvas = undefined), keptMs);

  constructor(map: MindMap, decorators: readonly Decorator[]) {
    this.#map = map;
    this.#decorators = decorators;
    map.own(() => this.#forget.cancel());
  }

  hide(): void {
    if (!this.#shown) return;
    this.#shown = undefined;
    this.#canvas?.remove();
    this.#forget();
  }

  follow(): void {
    const [canvas, shown] = [this.#canvas, this.#shown];
    if (!canvas || !shown) return;
    const { rect, density } = shown;
    const { left, top, zoom } = this.#map.getScrollerValues();
    // Stretched it is blurred anyway, and would tremble.
    const place = density === zoom * devicePixelRatio ? onPixels : (at: number): number => at;
    const [x, y] = [place(rect.x * zoom - left), place(rect.y * zoom - top)];
    canvas.style.transform = `translate(${x}px, ${y}px) scale(${zoom / density})`;
  }

  /** A coarse picture has a quarter of the pixels: it is for a zoom, which stretches it anyway. */
  draw(around: Rect, isCoarse: boolean): void {
    const { scroller, layout, scene } = this.#map;
    const { left, top, zoom } = scroller.getScrollerValues();
    const rect = within(around, layout.mapBounds, 600 + 8 / zoom);
    [rect.x, rect.y] = [(onPixels(rect.x * zoom - left) + left) / zoom, (onPixels(rect.y * zoom - top) + top) / zoom];
    const density = zoom * devicePixelRatio * (isCoarse ? 0.5 : 1);
    this.#shown = { rect, density };
    this.#forget.cancel();
    const canvas = (this.#canvas ??= Object.assign(document.createElement('canvas'), { className: 'map-from-afar' }));
    if (!canvas.isConnected) scroller.el.prepend(canvas);
    const [width, height] = [wholeSize(rect.width * density), wholeSize(rect.height * density)];
    if (canvas.width < width) canvas.width = width;
    if (canvas.height < height) canvas.height = height;
    // Thousands of small shapes are drawn faster without the graphics card.
    const context = canvas.getContext('2d', { willReadFrequently: true });
    if (!context) return;
    context.resetTransform();
    context.clearRect(0, 0, canvas.width, canvas.height);
    context.setTransform(density, 0, 0, density, -rect.x * density, -rect.y * density);
    // What has a state of its own has a view, too.
    const nodes = layout.visibleNodes.filter(
      (node) =>
        (touchesLine(node, rect) || touchesBox(node, rect)) && scene.isShown(node.id) && !scene.getView(node.id),
    );
    const boxes = nodes.filter((node) => touchesBox(node, rect));
    context.fillStyle = getComputedStyle(canvas).color;
    for (const node of boxes) if (this.#map.selectionHandler.isModelSelected(node.id)) fillBox(context, node, 3 / zoom);
    for (const node of nodes) if (node.parent && touchesLine(node, rect)) this.#drawLine(context, node, node.parent);
    for (const node of boxes) {
      if (!node.organic && !isOnSticker(node)) this.#drawBox(context, node);
      for (const decorator of this.#decorators) decorator.drawFar?.(node, context);
    }
    const hasFew = layout.visibleNodes.length <= fewItems;
    // While a large map is zoomed, its bars wait.
    const shown = hasFew || !isCoarse ? leastShown : readableSize;
    for (const node of nodes) this.#drawLabel(context, node, shown);
    this.follow();
  }

  #drawLine(context: CanvasRenderingContext2D, node: LayoutTreeNode, parent: LayoutTreeNode): void {
    const { model, scroller } = this.#map;
    const [x1, y1] = [parent.x + parent.shiftX, parent.y + parent.shiftY];
    const [x2, y2] = [node.x + node.shiftX + (node.right ? -node.width : node.width), node.y + node.shiftY];
    const width = model.isOrganicTheme() ? (node.startThickness + node.endThickness) / 2 : 2;
    context.strokeStyle = lineColours(node.model, model).end;
    // Lines of at most one pixel are drawn many times faster.
    context.lineWidth = Math.max(width, 0.9 / (scroller.zoom * devicePixelRatio));
    context.beginPath();
    context.moveTo(x1, y1);
    if (node.model.has('controlPoints'))
      for (const { x, y } of node.branchShape?.guidePoints ?? []) context.lineTo(x, y);
    else context.quadraticCurveTo(x1 + (x2 - x1) / 6, y2, x2, y2);
    context.stroke();
  }

  #drawBox(context: CanvasRenderingContext2D, node: LayoutTreeNode): void {
    const { model: paper, entityManager, scroller, backgroundColour } = this.#map;
    const { fillStart, stroke } = boxColours(node.model, paper, entityManager);
    const isClear = fillStart === 'transparent';
    const isBare = isClear && stroke === 'transparent';
    // An item without fill and outline is its text, which is a shade from here.
    context.fillStyle = isBare ? '#8885' : stroke === 'transparent' ? fillStart : stroke;
    fillBox(context, node, isBare ? -node.room.top : 0);
    const edge = Math.max(2, 0.8 / scroller.zoom);
    context.fillStyle = isClear ? backgroundColour : fillStart;
    if (stroke !== 'transparent' && node.height > 3 * edge) fillBox(context, node, -edge);
  }

  #drawLabel(context: CanvasRenderingContext2D, node: LayoutTreeNode, shown: number): void {
    const { model, label, organic } = node;
    const size = (label.lines[0]?.spans[0]?.size ?? 0) * this.#map.scroller.zoom;
    if (size < shown || model.isNameHidden() || !model.canViewInCaptureMode(this.#map.entityManager)) return;
    const isWritten = size >= readableSize;
    if (organic) return this.#drawOnLine(context, node, isWritten);
    const [x, y] = [node.left + node.shiftX, node.top + node.shiftY];
    for (const { line, left, middle } of linesInBox(node))
      this.#drawWords(context, node, line, x + left, y + middle, isWritten);
  }

  /** Words stand straight, which can't be told from here, and bars at the end of their line, whose curve nobody has to work out. */
  #drawOnLine(context: CanvasRenderingContext2D, node: LayoutTreeNode, isWritten: boolean): void {
    const [line] = node.label.lines;
    if (!line) return;
    const above = -line.height / 2;
    if (!isWritten) {
      const end = node.x + node.shiftX;
      const left = node.right ? end - lineEnd - line.width : end + lineEnd;
      return this.#drawWords(context, node, line, left, node.y + node.shiftY + above, false);
    }
    const path = node.branchShape?.labelPath;
    const [from, to] = [path?.[0], path?.at(-1)];
    if (!from || !to) return;
    context.save();
    context.translate((from.x + to.x) / 2, (from.y + to.y) / 2);
    context.rotate(Math.atan2(to.y - from.y, to.x - from.x));
    this.#drawWords(context, node, line, -line.width / 2, above, true);
    context.restore();
  }

  #drawWords(
    context: CanvasRenderingContext2D,
    node: LayoutTreeNode,
    { spans, width }: LabelLine,
    left: number,
    middle: number,
    isWritten: boolean,
  ): void {
    if (!isWritten) {
      const { size = 0, color = '' } = spans[0] ?? {};
      context.fillStyle = textColourOf(node, color, this.#map);
      context.globalAlpha = 0.4;
      context.fillRect(left, middle - (size * barHeight) / 2, width, size * barHeight);
      context.globalAlpha = 1;
      return;
    }
    let x = left;
    context.textBaseline = 'middle';
    for (const span of spans) {
      context.font = cssFont(fontOf(span), span.size);
      context.fillStyle = textColourOf(node, span.color, this.#map);
      context.fillText(span.text, x, middle);
      x += span.width;
    }
  }
}

/** Whole on a display at 110, 125 or 133 %, too: else the browser would stretch the picture by a part of a pixel. */
const wholeSize = (size: number): number => Math.ceil(size / 60) * 60;

function fillBox(context: CanvasRenderingContext2D, node: LayoutTreeNode, grown: number): void {
  const { left, top, width, height, shiftX, shiftY } = node;
  context.fillRect(left + shiftX - grown, top + shiftY - grown, width + 2 * grown, height + 2 * grown);
}

/** The part of the rectangle that is near the map: the rest would be empty pixels. */
function within(rect: Rect, bounds: Rect, margin: number): Rect {
  const [x, y] = [Math.max(rect.x, bounds.x - margin), Math.max(rect.y, bounds.y - margin)];
  const right = Math.min(rect.x + rect.width, bounds.x + bounds.width + margin);
  const bottom = Math.min(rect.y + rect.height, bounds.y + bounds.height + margin);
  return { x, y, width: Math.max(1, right - x), height: Math.max(1, bottom - y) };
}
