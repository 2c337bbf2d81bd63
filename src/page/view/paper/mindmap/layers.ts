import type { ScrollValues } from '../../../canvas/scroller/engine';
import type { Rect } from '../../../canvas/scroller/idea_scroller';
import { ZoomLayer } from '../../../canvas/scroller/zoom_layer';
import { svgElement } from '../../paper_item/svg';

/** The sheet reaches at least so far from the origin, and so far beyond the map. */
const [leastReach, margin] = [2 ** 15, 2 ** 14];

/** Long lines cross every tile of the picture, so one that has shrunk further costs more than a new one. */
const leastStretch = 0.7;

/** From further away what shrinks with the map could no longer be hit, and would be in the way. */
export const leastToHit = 0.25;

/** The browser paints all of a sheet anew when anything on it changes. */
const linesOnSheet = 12;

function htmlLayer(id: string): HTMLElement {
  return Object.assign(document.createElement('div'), { id, className: 'map-layer' });
}

const lineSheet = (content: SVGElement): SVGElement =>
  svgElement('svg', { class: 'map-sheet map-edges', width: 1, height: 1 }, content);

/** The sheets of a map from the lowest up. All count in map units, and move as one picture. */
export class MapLayers {
  readonly background = htmlLayer('mindmap-background-html');
  readonly svg = svgElement('svg', { id: 'mindmap-svg', class: 'map-sheet' });
  readonly under = svgElement('g');
  readonly edges = htmlLayer('mindmap-edges');
  /** For a line that is being drawn by hand. */
  readonly sketch = svgElement('g');
  readonly nodes = htmlLayer('mindmap-html');
  readonly over = svgElement('g');
  readonly overlay = htmlLayer('mindmap-overlay');
  readonly #upper = svgElement('svg', { class: 'map-sheet' });
  readonly #origin = htmlLayer('mindmap-origin');
  readonly #layer = new ZoomLayer({ width: 0, height: 0 });
  #reach = 0;
  #values: ScrollValues | undefined;

  constructor(viewport: HTMLElement) {
    this.svg.append(this.under);
    this.#upper.append(this.over);
    this.#origin.append(
      this.background,
      this.svg,
      this.edges,
      lineSheet(this.sketch),
      this.nodes,
      this.#upper,
      this.overlay,
    );
    this.#layer.drawing.append(this.#origin);
    viewport.append(this.#layer.el);
    this.cover({ x: 0, y: 0, width: 0, height: 0 });
  }

  /** The browser is fast only with a picture of known size. It grows in large steps, since each draws all anew. */
  cover({ x, y, width, height }: Rect): void {
    const needed = Math.max(-x, -y, x + width, y + height) + margin;
    if (needed <= this.#reach) return;
    const reach = (this.#reach = Math.max(leastReach, 2 ** Math.ceil(Math.log2(needed))));
    this.#origin.style.left = this.#origin.style.top = `${reach}px`;
    for (const sheet of [this.svg, this.#upper]) {
      sheet.setAttribute('viewBox', `${-reach} ${-reach} ${2 * reach} ${2 * reach}`);
      sheet.style.left = sheet.style.top = `${-reach}px`;
      sheet.style.width = sheet.style.height = `${2 * reach}px`;
    }
    this.#layer.resize({ width: 2 * reach, height: 2 * reach });
    if (this.#values) this.show(this.#values);
  }

  /** Under all that are there. */
  addLine(line: SVGElement): void {
    const lowest = this.edges.firstElementChild;
    if (lowest && lowest.childElementCount < linesOnSheet) return lowest.prepend(line);
    for (const sheet of Array.from(this.edges.children)) if (!sheet.firstChild) sheet.remove();
    this.edges.prepend(lineSheet(line));
  }

  show(values: ScrollValues): void {
    const { left, top, zoom } = values;
    if (zoom !== this.#values?.zoom) {
      this.overlay.style.setProperty('--unzoom', String(Math.max(1 / zoom, 1)));
      this.overlay.classList.toggle('is-tiny', zoom < leastToHit);
    }
    this.#values = values;
    this.#layer.show({ left: left + this.#reach * zoom, top: top + this.#reach * zoom, zoom }, leastStretch);
  }

  remove(): void {
    this.#layer.remove();
  }
}
