import type { ScrollValues } from './engine';

/** The picture is drawn anew once the zoom has rested this long. */
const restMs = 160;
/** Or when it has become this much larger or smaller than it was drawn. */
const mostStretch = 4;

/**
 * Shows a large drawing in its window. While it moves, the browser moves and stretches the picture that it has already drawn, which
 * costs nothing however much there is on it; at rest the picture is drawn anew in the right size.
 */
export class ZoomLayer {
  /** The window shows this; the drawing stands in it. */
  readonly el = document.createElement('div');
  readonly #inner = document.createElement('div');
  #drawnZoom = 0;
  #values: ScrollValues = { left: 0, top: 0, zoom: 1 };
  #timer = 0;

  constructor(
    private readonly size: { width: number; height: number },
    /** What is different at this zoom, such as fewer details, is best changed now. */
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

  show(values: ScrollValues): void {
    const { zoom } = values;
    this.#values = values;
    const stretch = zoom / this.#drawnZoom;
    if (stretch > mostStretch || stretch < 1 / mostStretch) return this.sharpen();
    this.#place();
    clearTimeout(this.#timer);
    if (stretch !== 1) this.#timer = window.setTimeout(() => this.sharpen(), restMs);
  }

  /** Draws the picture in the size in which it shows. */
  sharpen(): void {
    clearTimeout(this.#timer);
    const { zoom } = this.#values;
    if (zoom !== this.#drawnZoom) {
      this.#drawnZoom = zoom;
      this.#inner.style.transform = `scale(${zoom})`;
      this.el.style.width = `${this.size.width * zoom}px`;
      this.el.style.height = `${this.size.height * zoom}px`;
      this.onSharpen(zoom);
    }
    this.#place();
  }

  /** At rest on whole pixels: between them texts are blurred. */
  #place(): void {
    const { left, top, zoom } = this.#values;
    const stretch = zoom / this.#drawnZoom;
    const [x, y] = stretch === 1 ? [Math.round(-left), Math.round(-top)] : [-left, -top];
    this.el.style.transform = `translate3d(${x}px, ${y}px, 0)${stretch === 1 ? '' : ` scale(${stretch})`}`;
  }

  remove(): void {
    clearTimeout(this.#timer);
    this.el.remove();
  }
}
