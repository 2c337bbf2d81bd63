import type { View } from '../base/halvoran/view';

/** Stands behind a list that has more to show, and says when it comes near the window, whatever scrolls around it. */
export class EndMark {
  readonly el = document.createElement('div');
  readonly #observer: IntersectionObserver;

  /** `aheadPx`: so far ahead of the eye the next page is asked for. Without a host it ends by `watch(false)`. */
  constructor(host: Pick<View, 'own'> | undefined, onNear: () => void, aheadPx = 400) {
    const lookAhead = { rootMargin: `${aheadPx}px`, scrollMargin: `${aheadPx}px` };
    this.el.className = 'waypoint';
    this.#observer = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && onNear(), lookAhead);
    host?.own(() => this.#observer.disconnect());
  }

  /** After each drawing: it speaks again also when it has stayed near. */
  watch(hasMore: boolean): void {
    this.#observer.disconnect();
    if (hasMore) this.#observer.observe(this.el);
  }
}
