import { html, nothing, type TemplateResult } from 'lit-html';
import { View } from '../../../base/halvoran/view';
import { onPixels } from '../../../canvas/scroller/on_pixels';
import { traitsOf } from '../elements';
import type { Canvas } from './canvas';
import type { Rect } from './geometry';
import { drawPenTools, drawSelectionTools } from './selection_tools';

const corners = ['-1 -1', '1 -1', '-1 1', '1 1'];
const [across, down] = [
  ['-1 0', '1 0'],
  ['0 -1', '0 1'],
];
/** Between the frame and its tools, and between these and the edges of the window. */
const [toolsGap, edgeGap] = [16, 8];

const box = (className: string): HTMLElement =>
  Object.assign(document.createElement('div'), { className, hidden: true });

/** What lies over the board and keeps its size at every zoom: the frame of the selection, its tools, guides and the marquee. */
export class Overlay extends View {
  /** A gesture is under way. */
  isBusy = false;
  readonly #marquee = box('marquee');
  readonly #guides = [box('guide'), box('guide')];
  readonly #sizes = new ResizeObserver(() => this.refresh());
  #watched: Element | undefined;
  #bounds: Rect | undefined;
  /** The list around a selected row. */
  #listBounds: Rect | undefined;
  #toolsSize = { width: 0, height: 0 };

  constructor(private readonly canvas: Canvas) {
    super();
    this.el.className = 'overlay';
    this.own(() => this.#sizes.disconnect());
  }

  /** The selection, or something about it, has changed. */
  refresh(): void {
    if (!this.isBusy) this.requestRender();
  }

  setBusy(isBusy: boolean): void {
    if (isBusy === this.isBusy) return;
    this.isBusy = isBusy;
    this.#bounds = undefined;
    this.el.classList.toggle('is-busy', isBusy);
    this.place();
    this.refresh();
  }

  override render(): this {
    const { scene, selected, only } = this.canvas;
    if (this.isBusy) return this;
    super.render();
    this.#bounds = scene.boundsOf(selected);
    const list = selected[0] && scene.collectionOf(selected[0]);
    this.#listBounds = list && scene.rectOf(list);
    const tools = this.#find('.selection-tools');
    this.#toolsSize = { width: tools?.offsetWidth ?? 0, height: tools?.offsetHeight ?? 0 };
    // It grows with what is typed into it.
    const watched = only && scene.elOf(only);
    if (watched !== this.#watched) {
      this.#sizes.disconnect();
      if (watched) this.#sizes.observe(watched);
      this.#watched = watched;
    }
    this.place();
    return this;
  }

  /** The board has moved. */
  place(): void {
    const [frame, tools] = [this.#find('.frame'), this.#find('.selection-tools')];
    if (frame) this.#show(frame, this.#bounds);
    if (!tools || !this.#bounds) return;
    const { x, y, width, height } = this.#toWindow(this.#bounds);
    const [size, room] = [this.#toolsSize, this.canvas.scroller.size];
    const within = (at: number, length: number, most: number): number =>
      Math.round(Math.max(edgeGap, Math.min(most - length - edgeGap, at)));
    const [above, below] = [y - toolsGap - size.height, y + height + toolsGap];
    let top = above >= edgeGap || below + size.height > room.height ? above : below;
    let left = x + (width - size.width) / 2;
    const list = this.#listBounds && this.#toWindow(this.#listBounds);
    if (list) {
      // Beside the list, so that they cover none of its rows.
      const [before, after] = [list.x - toolsGap - size.width, list.x + list.width + toolsGap];
      if (after + size.width <= room.width - edgeGap) [left, top] = [after, y + (height - size.height) / 2];
      else if (before >= edgeGap) [left, top] = [before, y + (height - size.height) / 2];
    }
    tools.style.translate = `${within(left, size.width, room.width)}px ${within(top, size.height, room.height)}px`;
    tools.classList.toggle('is-away', x > room.width || y > room.height || x + width < 0 || y + height < 0);
  }

  /** While something is being resized. */
  showFrame(rect: Rect): void {
    this.#bounds = rect;
    this.place();
  }

  showMarquee(rect: Rect | undefined): void {
    this.#show(this.#marquee, rect);
  }

  showGuides(lines: readonly Rect[]): void {
    this.#guides.forEach((el, index) => this.#show(el, lines[index]));
  }

  protected override template(): TemplateResult {
    const { canvas } = this;
    const selection = html`<div class="frame ${canvas.only ? '' : 'of-many'}">
        ${this.#grips().map((grip) => html`<span data-grip=${grip}></span>`)}
      </div>
      ${drawSelectionTools(canvas)}`;
    return html`${this.#marquee}${this.#guides}${canvas.selection.size ? selection : nothing}${
      canvas.tool === 'pen' ? drawPenTools(canvas) : nothing
    }`;
  }

  #grips(): string[] {
    const { only, scene, edits } = this.canvas;
    if (!only || only.get('locked') || scene.collectionOf(only) || !edits.may('update/width', only)) return [];
    const { heightIs, keepsRatio } = traitsOf(only.attributes);
    if (heightIs === 'own') return across;
    return keepsRatio ? corners : [...across, ...down, ...corners];
  }

  #find(selector: string): HTMLElement | null {
    return this.el.querySelector(selector);
  }

  #toWindow({ x, y, width, height }: Rect): Rect {
    const { left, top, zoom } = this.canvas.scroller.getScrollerValues();
    return {
      x: x * zoom + onPixels(-left),
      y: y * zoom + onPixels(-top),
      width: width * zoom,
      height: height * zoom,
    };
  }

  #show(el: HTMLElement, rect: Rect | undefined): void {
    el.hidden = !rect;
    if (!rect) return;
    const { x, y, width, height } = this.#toWindow(rect);
    Object.assign(el.style, { translate: `${x}px ${y}px`, width: `${width}px`, height: `${height}px` });
  }
}
