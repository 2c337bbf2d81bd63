import type { Point } from '../../../canvas/math/vector';
import { announce } from '../../../kit/announce';
import type { Canvas } from '../canvas';

/** Says above a point of the canvas why something can't be done, in the same size at every zoom. */
export class TaskDropNoPreview {
  readonly el = document.createElement('div');

  constructor(
    private readonly canvas: Canvas,
    message: string,
  ) {
    Object.assign(this.el, { className: 'canvas-message', dir: 'auto', textContent: message });
    canvas.el.append(this.el);
    announce(message);
  }

  /** It stays inside the window. */
  updatePosition({ x, y }: Point): this {
    const { el, canvas } = this;
    const { left, top, zoom } = canvas.scroller.getScrollerValues();
    const { offsetWidth: width, offsetHeight: height } = el;
    const start = Math.max(8, Math.min(x * zoom - left - width / 2, canvas.el.clientWidth - width - 8));
    el.style.translate = `${Math.round(start)}px ${Math.round(Math.max(8, y * zoom - top - height - 12))}px`;
    return this;
  }

  remove(): void {
    this.el.remove();
  }
}
