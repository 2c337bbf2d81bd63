import { motionMs } from './slide';

export interface MessageScrollerOptions {
  /** The class of the elements by which the place is kept; they stand below each other. */
  itemClass: string;
  /** Where new messages arrive. Older ones are loaded at the other end. */
  newestAt?: 'bottom' | 'top';
  /** The old end has come near. Asked again after every change for as long as it is near: ignore it while loading. */
  onOldEnd?: () => void;
  /** The person or the content has moved. */
  onMove?: () => void;
}

const tolerancePx = 1;
/** Older messages are asked for before the person has reached the last one. */
const nearPx = 300;

/**
 * Scrolls a list of messages: it stays at the newest one while the person is there, and otherwise keeps what they read where it
 * is, whatever is added, removed or grows around it. `content` is the only child of `el`.
 */
export class MessageScroller {
  readonly #items: HTMLCollection;
  readonly #sizes = new ResizeObserver(() => this.keepPlace(() => undefined));
  #isFollowing = true;
  #lastTop = 0;
  /** The first items in sight, with their distance from the content's top. Several, for one of them may be what goes. */
  #anchors: { item: Element; top: number }[] = [];

  constructor(
    readonly el: HTMLElement,
    private readonly content: HTMLElement,
    private readonly options: MessageScrollerOptions,
  ) {
    this.#items = content.getElementsByClassName(options.itemClass);
    // The browser's own anchoring rests while the list is scrolled to its very top, which is where older pages come in.
    el.style.overflowAnchor = 'none';
    el.addEventListener('scroll', this.#onScroll, { passive: true });
    this.#sizes.observe(el);
    this.#sizes.observe(content);
  }

  /** Whether the newest end is in sight. */
  get isAtEnd(): boolean {
    return Math.abs(this.el.scrollTop - this.#end) <= tolerancePx;
  }

  /** Changes the content and puts the place right at once, not only before the next frame. */
  keepPlace(change: () => void): void {
    this.#notePlace();
    change();
    this.#restore();
  }

  /** Goes to the newest message and stays with it. */
  scrollToEnd({ animate = false } = {}): void {
    this.#isFollowing = true;
    this.#scroll(this.#end, animate);
  }

  /** Keeps the present place even at the end: what arrives next stays out of sight. Scrolling to the end follows again. */
  stopFollowing(): void {
    this.#notePlace();
    this.#isFollowing = false;
    this.#noteAnchors();
  }

  /** Brings an element into sight: near the top, or with `nearest` by the shortest way and only if it is not wholly there. */
  show(item: Element, { align = 'top', animate = false }: { align?: 'top' | 'nearest'; animate?: boolean } = {}): void {
    const [box, room] = [item.getBoundingClientRect(), this.el.getBoundingClientRect()];
    const [above, below] = [box.top - room.top, box.bottom - room.bottom];
    const way = align === 'top' ? above - Math.min(box.height, 48) : Math.min(above, Math.max(below, 0));
    if (!way) return;
    const top = Math.max(0, Math.min(this.el.scrollTop + way, this.#bottom));
    this.#isFollowing = Math.abs(top - this.#end) <= tolerancePx;
    this.#scroll(top, animate);
  }

  /** Where an element stands, seen from what is in sight. */
  placeOf(item: Element): 'above' | 'within' | 'below' {
    const [box, room] = [item.getBoundingClientRect(), this.el.getBoundingClientRect()];
    if (box.bottom < room.top) return 'above';
    return box.top > room.bottom ? 'below' : 'within';
  }

  destroy(): void {
    this.#sizes.disconnect();
    this.el.removeEventListener('scroll', this.#onScroll);
  }

  get #bottom(): number {
    return this.el.scrollHeight - this.el.clientHeight;
  }

  get #end(): number {
    return this.options.newestAt === 'top' ? 0 : this.#bottom;
  }

  readonly #onScroll = (): void => {
    this.#notePlace();
    this.#tell();
  };

  /** Only a real move says where the person wants to be: content that has just grown is no reason to stop following. */
  #notePlace(): void {
    const { scrollTop } = this.el;
    if (scrollTop === this.#lastTop || !this.el.clientHeight) return;
    const isTowardsEnd = this.options.newestAt === 'top' ? scrollTop < this.#lastTop : scrollTop > this.#lastTop;
    this.#isFollowing = this.isAtEnd || (this.#isFollowing && isTowardsEnd);
    // Growth that has not been made up for yet must not be taken for the new place.
    const shift = this.#isFollowing ? 0 : this.#shift();
    if (shift) this.el.scrollTop += shift;
    this.#lastTop = this.el.scrollTop;
    this.#noteAnchors();
  }

  #restore(): void {
    // A hidden list has no place; it keeps the one it had.
    if (!this.el.clientHeight) return;
    const shift = this.#shift();
    if (this.#isFollowing) this.el.scrollTop = this.#end;
    else if (shift) this.el.scrollTop = this.#lastTop + shift;
    this.#lastTop = this.el.scrollTop;
    this.#noteAnchors();
    this.#tell();
  }

  #scroll(top: number, animate: boolean): void {
    this.#noteAnchors();
    this.el.scrollTo({ top, behavior: animate && motionMs(1) ? 'smooth' : 'instant' });
    this.#lastTop = this.el.scrollTop;
    this.#noteAnchors();
  }

  #shift(): number {
    const anchor = this.#anchors.find(({ item }) => item.isConnected);
    return anchor ? this.#topOf(anchor.item) - anchor.top : 0;
  }

  #noteAnchors(): void {
    const edge = this.el.getBoundingClientRect().top;
    let [first, last] = [0, this.#items.length];
    while (first < last) {
      const middle = (first + last) >> 1;
      if ((this.#items[middle]?.getBoundingClientRect().top ?? 0) < edge) first = middle + 1;
      else last = middle;
    }
    // The second comes first: the topmost of a page may lose its heading when older messages of its author come in.
    this.#anchors = [first + 1, first, first - 1].flatMap((index) => {
      const item = this.#items[index];
      return item ? [{ item, top: this.#topOf(item) }] : [];
    });
  }

  #topOf(item: Element): number {
    return item.getBoundingClientRect().top - this.content.getBoundingClientRect().top;
  }

  #tell(): void {
    const { newestAt, onMove, onOldEnd } = this.options;
    onMove?.();
    const left = newestAt === 'top' ? this.#bottom - this.el.scrollTop : this.el.scrollTop;
    if (left <= nearPx && this.el.clientHeight) onOldEnd?.();
  }
}
