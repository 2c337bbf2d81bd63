import { Pace } from '../drag/edges';
import type { Point } from '../drag/picture';
import { motionMs } from '../slide';
import { headHeight, rowHeight } from './contracts';
import { fit, join, Scale, type Span, widen, zoomLevels } from './scale';

/** More is drawn than shows, and in steps, so that most frames of a scroll draw nothing. */
const rowStep = 2;
const spareRows = 6;
const pixelStep = 400;
const edge = 40;
/** Trays float over the lower edge. The space below the last row lets it come above them, too. */
const footHeight = 2 * rowHeight;

const clamp = (value: number, least: number, most: number): number => Math.min(Math.max(value, least), most);

/** What shows of the chart: its zoom, its range, which grows wherever one reaches an end, and the scroll place. */
export class Viewport {
  scale: Scale;
  gridWidth = 0;
  /** Of the part of the timeline that shows. */
  width = 0;
  height = 0;
  #left = 0;
  #top = 0;
  readonly #pace = new Pace();

  constructor(
    private readonly el: HTMLElement,
    now: number,
    private readonly draw: () => void,
  ) {
    this.scale = new Scale(zoomLevels[0], widen({ start: now, end: now }, 'month'));
  }

  get rows(): Span {
    const first = Math.floor(this.#top / rowHeight / rowStep) * rowStep;
    return { start: Math.max(0, first - spareRows), end: first + Math.ceil(this.height / rowHeight) + spareRows };
  }

  get across(): Span {
    const first = Math.floor(this.#left / pixelStep) * pixelStep;
    const end = Math.min(this.scale.width, first + this.width + 2 * pixelStep);
    return { start: clamp(first - pixelStep, 0, end), end };
  }

  get shownSpan(): Span {
    return { start: this.scale.timeAt(this.#left), end: this.scale.timeAt(this.#left + this.width) };
  }

  /** Answers whether the room has changed. */
  measure(): boolean {
    const { clientWidth, clientHeight } = this.el;
    const gridWidth = Math.round(clamp(clientWidth * 0.36, 200, 500));
    const [width, height] = [Math.max(0, clientWidth - gridWidth), Math.max(0, clientHeight - headHeight)];
    const hasChanged = gridWidth !== this.gridWidth || width !== this.width || height !== this.height;
    Object.assign(this, { gridWidth, width, height });
    return hasChanged;
  }

  /** What lies under a point of the window: its time, and how far it is from the first row and from the left edge. */
  locate({ x, y }: Point): { time: number; y: number; offset: number } {
    const { left, top } = this.el.getBoundingClientRect();
    const offset = x - left - this.gridWidth;
    return {
      time: this.scale.timeAt(this.el.scrollLeft + offset),
      y: y - top - headHeight + this.el.scrollTop,
      offset,
    };
  }

  /** Brings a time to this distance from the left edge, at once. */
  put(time: number, offset = 0, scale = this.scale): void {
    const left = scale.xOf(time) - offset;
    this.scale = scale.around({ start: scale.timeAt(left - 1), end: scale.timeAt(left + this.width + 1) }).within(time);
    this.#left = this.scale.xOf(time) - offset;
    this.draw();
    this.el.scrollLeft = this.#left;
  }

  /** Lets the range hold the span; what shows stays in its place. */
  include(span: Span | undefined): void {
    const { scale } = this;
    const range = join(span, scale.range);
    const time = scale.timeAt(this.#left);
    const grown = new Scale(scale.level, range, scale.columnWidth).within(time);
    const isSame = grown.range.start === scale.range.start && grown.range.end === scale.range.end;
    if (isSame && this.#left + this.width < scale.width) this.draw();
    else this.put(time, 0, grown);
  }

  onScroll(): void {
    const before = [this.rows.start, this.across.start].join();
    const { scrollLeft, scrollTop } = this.el;
    const hasMovedAcross = Math.abs(scrollLeft - this.#left) >= 1;
    [this.#left, this.#top] = [scrollLeft, scrollTop];
    const isAtEnd = scrollLeft <= 0 || scrollLeft + this.width >= this.scale.width - 1;
    if (hasMovedAcross && isAtEnd) this.put(this.scale.timeAt(scrollLeft));
    else if (before !== [this.rows.start, this.across.start].join()) this.draw();
  }

  /** Towards more detail for -1. The time at the offset stays where it is. */
  zoom(step: 1 | -1, offset = this.width / 2): void {
    const level = zoomLevels[zoomLevels.indexOf(this.scale.level) + step];
    if (level) this.put(this.scale.timeAt(this.el.scrollLeft + offset), offset, new Scale(level, this.scale.range));
  }

  /** Answers whether any level can show it. */
  fit(span: Span): boolean {
    const fitted = fit(span, this.width);
    if (fitted) this.put(span.start, 0, new Scale(fitted.level, this.scale.range, fitted.columnWidth).around(span));
    return fitted !== undefined;
  }

  /** Scrolls as little as shows the row, and to the beginning of the span unless that can be seen. */
  reveal(index: number, span: Span | undefined, isAnimated: boolean): void {
    const { el } = this;
    const y = index * rowHeight;
    const top =
      index < 0 ? el.scrollTop : Math.min(y, Math.max(el.scrollTop, y + rowHeight + footHeight - this.height));
    const lead = Math.min(this.width / 4, 140);
    const shown = span && this.scale.xOf(span.start) - el.scrollLeft;
    const isAway = span && shown !== undefined && (shown < 0 || shown > this.width - lead);
    const isSmooth = isAnimated && motionMs(1) > 0;
    let left = el.scrollLeft;
    if (isAway) {
      left = this.scale.xOf(span.start) - lead;
      if (!isSmooth || left <= 0 || left + this.width >= this.scale.width - 1) {
        this.put(span.start, lead);
        left = el.scrollLeft;
      }
    }
    el.scrollTo({ left, top, behavior: isSmooth ? 'smooth' : 'instant' });
    this.onScroll();
  }

  /** While something is dragged near an edge: the nearer, the faster. */
  scrollAtEdge(point: Point, { isAcross, isDown }: { isAcross: boolean; isDown: boolean }): void {
    const { offset, y } = this.locate(point);
    const speed = (at: number, length: number): number =>
      clamp(Math.max(0, at - length + edge) - Math.max(0, edge - at), -2 * edge, 2 * edge) / 4;
    const frames = this.#pace.step();
    const [across, down] = [
      isAcross ? speed(offset, this.width) : 0,
      isDown ? speed(y - this.el.scrollTop, this.height) : 0,
    ];
    this.el.scrollBy(across * frames, down * frames);
    this.onScroll();
  }
}
