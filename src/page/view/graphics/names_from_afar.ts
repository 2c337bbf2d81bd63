import { nothing, render } from 'lit-html';
import { debounce } from '../../base/timing/debounce';
import type { ScrollValues } from '../../canvas/scroller/engine';
import { onPixels } from '../../canvas/scroller/on_pixels';
import type { Canvas } from './canvas';
import { makeSvg, pair, paint } from './drawing';
import { GroupNode } from './group/group';
import type { Node } from './node';

/** More of them would cost frames: these are stretched with the drawing, and drawn anew once the zoom has rested. */
const mostRedrawn = 24;
/** Stretched further they would be in the way: then they are missing until that. */
const mostStretch = 2;
const restMs = 160;

/**
 * The names of categories while the canvas is zoomed out. They keep their size, so they change with each step of a zoom: that is why
 * they are a drawing of their own, above the large one that is only stretched meanwhile.
 */
export class NamesFromAfar {
  readonly el = makeSvg('svg', 'names-from-afar');
  readonly #names = new Map<Node, SVGGElement>();
  readonly #rest = debounce(() => this.#redraw(), restMs);
  #values: ScrollValues = { left: 0, top: 0, zoom: 1 };
  /** For which they are drawn. */
  #zoom = 1;

  constructor(private readonly canvas: Canvas) {
    canvas.own(() => this.#rest.cancel());
    canvas.listenTo(canvas.scroller, 'event:moved', (values) => this.#move(values));
  }

  /** Nothing stands in it when the name can be read in the drawing itself. */
  of(node: Node): SVGGElement | undefined {
    return this.#names.get(node);
  }

  /** Other categories are shown, or the same with other names or colours. */
  collect(): void {
    const { nodes, palette } = this.canvas;
    for (const [node, el] of this.#names) {
      if (nodes.get(node.circle.id) === node) continue;
      el.remove();
      this.#names.delete(node);
    }
    for (const node of nodes.values()) {
      if (!(node instanceof GroupNode)) continue;
      const el = this.#names.get(node) ?? this.el.appendChild(makeSvg('g', 'name-from-afar'));
      el.dataset['id'] = node.circle.id;
      paint(el, node.circle.style, palette);
      this.#names.set(node, el);
    }
    this.#redraw();
  }

  follow(nodes: Iterable<Node>): void {
    const zoom = this.#zoom;
    for (const node of nodes) {
      const el = this.#names.get(node);
      if (!el || !(node instanceof GroupNode)) continue;
      const name = node.drawFromAfar(zoom);
      render(name, el);
      if (name !== nothing) el.setAttribute('transform', `translate(${pair({ x: node.x * zoom, y: node.y * zoom })})`);
    }
  }

  #move(values: ScrollValues): void {
    this.#values = values;
    if (values.zoom !== this.#zoom && this.#names.size <= mostRedrawn) return this.#redraw();
    this.#place();
    if (values.zoom !== this.#zoom) this.#rest();
  }

  #redraw(): void {
    this.#rest.cancel();
    this.#zoom = this.#values.zoom;
    this.#place();
    this.follow(this.#names.keys());
  }

  #place(): void {
    const { left, top, zoom } = this.#values;
    const stretch = zoom / this.#zoom;
    const { style } = this.el;
    // As the drawing at rest.
    style.transform = `translate3d(${onPixels(-left)}px, ${onPixels(-top)}px, 0) scale(${stretch})`;
    style.opacity = Math.max(stretch, 1 / stretch) > mostStretch ? '0' : '1';
  }
}
