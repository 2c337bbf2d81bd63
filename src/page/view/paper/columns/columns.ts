import { View } from '../../../base/halvoran/view';
import type { MindMap } from '../mindmap';
import { Column } from './column';

/** Of their upper part with the number, in pixels. */
const bandHeight = 26;

/**
 * One band for each level that a tree shows, made when the window comes near it: a tree may be thousands of levels deep. They rest
 * while the map is panned or something on it is dragged.
 */
export class Columns extends View {
  readonly #bands = new Map<number, Column>();
  #isPanned = false;

  constructor(private readonly map: MindMap) {
    super();
    this.el.className = 'map-columns-container';
    const { layout, scroller } = map;
    this.listenTo(layout, 'layoutComplete', () => this.render());
    this.listenTo(map.model, 'change:permissions', () => this.render());
    this.listenTo(scroller, 'scroll-changed', () => this.#place());
    for (const event of ['drag:start', 'drag:end', 'draw:start', 'draw:end'] as const) {
      this.listenTo(layout, event, () => this.#place());
    }
    for (const event of ['drag:start', 'drag:end'] as const) {
      this.listenTo(scroller, event, () => {
        this.#isPanned = event === 'drag:start';
        this.#place();
      });
    }
  }

  override render(): this {
    const { map } = this;
    const { columns } = map.layout;
    this.el.hidden = map.presentingBookmarks;
    for (const depth of this.#bands.keys()) {
      if (columns.has(depth)) continue;
      this.#bands.delete(depth);
      this.removeView(`${depth}-column`);
    }
    for (const band of this.#bands.values()) band.render();
    this.#place();
    return this;
  }

  #place(): void {
    const isQuiet = this.#isPanned || this.map.layout.isBusy();
    this.el.classList.toggle('disabled', isQuiet);
    if (isQuiet) return;
    this.#addNear();
    const { layout, scroller } = this.map;
    const { top, zoom } = scroller.getScrollerValues();
    const [upper, lower] = [top / zoom, (top + bandHeight) / zoom];
    const under = layout.visibleNodes.filter((node) => node.top < lower && node.top + node.height > upper);
    for (const band of this.#bands.values()) {
      band.place();
      band.giveWay(under);
    }
  }

  #addNear(): void {
    const { layout, scroller } = this.map;
    const { left, zoom } = this.map.getScrollerValues();
    const { width } = scroller.size;
    for (const [depth, column] of layout.columns) {
      if (this.#bands.has(depth) || !depth) continue;
      if (column.right * zoom - left < -width || column.left * zoom - left > 2 * width) continue;
      const band = this.addView(`${depth}-column`, new Column(this.map, depth));
      this.#bands.set(depth, band);
      this.el.append(band.render().el);
    }
  }
}

export function showLevelColumns(map: MindMap): void {
  // The boxes of a capture map are as wide as their texts.
  if (map.entityManager.user?.isRenderer() || map.model.isCaptureTheme()) return;
  map.scroller.el.append(map.addView('columns', new Columns(map)).el);
}
