export type ScrollDirection = 'down' | 'up' | 'right' | 'left';

export interface WaypointOptions {
  /** The scrolling element around the marker. */
  context: HTMLElement;
  onCross: (direction: ScrollDirection) => void;
  /**
   * How far from the container's upper (or left) edge the line lies that the marker's edge crosses: pixels, "50%" of the container's
   * height, or "end" for the moment when the whole marker has come into view from below.
   */
  offset?: number | `${number}%` | 'end';
  isHorizontal?: boolean;
}

/** Calls back when a marker crosses a line of its scrolling container, also when it lies beyond the line from the beginning. */
export class Waypoint {
  #isPast = false;
  #isEnabled = true;
  #frame = 0;

  constructor(
    private readonly marker: Element,
    private readonly options: WaypointOptions,
  ) {
    options.context.addEventListener('scroll', this.#onScroll, { passive: true });
    this.#onScroll();
  }

  /** Looks again: the contents have changed without scrolling. */
  refresh(): void {
    if (!this.#isEnabled || !this.marker.isConnected) return;
    const { context, isHorizontal = false, onCross } = this.options;
    const isPast = this.#distance() <= 0;
    if (isPast === this.#isPast || !context.isConnected) return;
    this.#isPast = isPast;
    if (isHorizontal) onCross(isPast ? 'right' : 'left');
    else onCross(isPast ? 'down' : 'up');
  }

  enable(): void {
    this.#isEnabled = true;
    this.refresh();
  }

  disable(): void {
    this.#isEnabled = false;
  }

  destroy(): void {
    this.#isEnabled = false;
    cancelAnimationFrame(this.#frame);
    this.options.context.removeEventListener('scroll', this.#onScroll);
  }

  /** Once a frame, however often the container scrolls in it. */
  readonly #onScroll = (): void => {
    cancelAnimationFrame(this.#frame);
    this.#frame = requestAnimationFrame(() => this.refresh());
  };

  /** From the line to the marker; none is left once the marker has crossed it. */
  #distance(): number {
    const { context, isHorizontal = false, offset = 0 } = this.options;
    const [marker, room] = [this.marker.getBoundingClientRect(), context.getBoundingClientRect()];
    const start = isHorizontal ? marker.left - room.left : marker.top - room.top;
    const length = isHorizontal ? room.width : room.height;
    if (offset === 'end') return Math.floor(start + (isHorizontal ? marker.width : marker.height) - length);
    return Math.floor(start - (typeof offset === 'number' ? offset : (length * Number.parseFloat(offset)) / 100));
  }
}
