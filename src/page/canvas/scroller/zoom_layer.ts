import type { ScrollValues } from './engine';
import { onPixels } from './on_pixels';

/** The picture is drawn anew once the zoom has rested this long. */
const restMs = 160;
/** On the way it may blur; but a smaller picture shows more of the drawing, which would have to be drawn much too large. */
const [leastStretch, mostStretch] = [0.25, 16];

/**
 * Shows a large drawing in its window. While it moves, the browser moves and stretches the picture that it has already drawn, which
 * costs nothing however much there is on it; at rest the picture is drawn anew in the right size.
 */
export class ZoomLayer {
  /** The window shows this; the drawing stands in it. */
  readonly el = document.createElement('div');
  readonly #inner = document.createElement('div');
  #drawnZoom = 0;
  #restingZoom = 0;
  #values: ScrollValues = { left: 0, top: 0, zoom: 1 };
  #timer = 0;

  constructor(
    private size: { width: number; height: number },
    /** At rest, what is different at this zoom, such as fewer details, can be changed without costing a frame. */
    private readonly onSharpen: (zoom: number) => void = () => {},
  ) {
    this.el.className = 'zoom-layer';
    this.#inner.className = 'zoom-layer-drawing';
    this.#inner.style.width = `${size.width}px`;
    this.#inner.style.height = `${size.height}px`;
    this.el.append(this.#inner);
  }

  get drawing(): HTMLElement {
    return this.#inner;
  }

  /** For a drawing that grows. */
  resize(size: { width: number; height: number }): void {
    this.size = size;
    this.#drawnZoom = 0;
    this.#redraw();
  }

  show(values: ScrollValues, least = leastStretch): void {
    const { zoom } = values;
    this.#values = values;
    const stretch = zoom / this.#drawnZoom;
    if (stretch > mostStretch || stretch < least) this.#redraw();
    this.#place();
    if (zoom === this.#restingZoom) return;
    clearTimeout(this.#timer);
    this.#timer = window.setTimeout(() => this.sharpen(), restMs);
  }

  /** Draws the picture in the size in which it shows. */
  sharpen(): void {
    clearTimeout(this.#timer);
    const { zoom } = this.#values;
    this.#restingZoom = zoom;
    this.#redraw();
    this.#place();
    this.#redrawParts();
    this.onSharpen(zoom);
  }

  /**
   * Some parts of the drawing the browser keeps as pictures of their own. It draws those in a new size only in a frame in which it
   * expects no movement. At all other times it shall expect one: a large drawing moves faster.
   */
  #redrawParts(): void {
    const { style } = this.el;
    style.willChange = 'auto';
    requestAnimationFrame(() => requestAnimationFrame(() => style.removeProperty('will-change')));
  }

  #redraw(): void {
    const { zoom } = this.#values;
    if (zoom === this.#drawnZoom) return;
    this.#drawnZoom = zoom;
    this.#inner.style.transform = `scale(${zoom})`;
    this.el.style.width = `${this.size.width * zoom}px`;
    this.el.style.height = `${this.size.height * zoom}px`;
  }

  #place(): void {
    const { left, top, zoom } = this.#values;
    const stretch = zoom / this.#drawnZoom;
    const [x, y] = stretch === 1 ? [onPixels(-left), onPixels(-top)] : [-left, -top];
    this.el.style.transform = `translate3d(${x}px, ${y}px, 0)${stretch === 1 ? '' : ` scale(${stretch})`}`;
  }

  remove(): void {
    clearTimeout(this.#timer);
    this.el.remove();
  }
}
