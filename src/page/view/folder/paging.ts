import type { View } from '../../base/halvoran/view';

/** Of a long list only the first rows are drawn, and more whenever its marker, which stands after them, comes near. */
export class Paging {
  readonly marker = document.createElement('div');
  #limit: number;
  readonly #observer: IntersectionObserver;

  constructor(
    view: Pick<View, 'own' | 'requestRender'>,
    private readonly pageSize = 200,
  ) {
    this.#limit = pageSize;
    this.#observer = new IntersectionObserver(
      (entries) => {
        if (!entries.at(-1)?.isIntersecting) return;
        this.#limit += pageSize;
        view.requestRender();
      },
      { scrollMargin: '600px' },
    );
    view.own(() => this.#observer.disconnect());
  }

  /** What is to be drawn. A row that somebody is busy with stays, wherever a change has put it. */
  take<T extends { readonly id: string }>(all: readonly T[], list?: Element): readonly T[] {
    this.#observer.disconnect();
    if (all.length <= this.#limit) return all;
    this.#observer.observe(this.marker);
    const busy = list?.querySelector<HTMLElement>(
      ':scope > :is(.dragging, .dragged, :focus-within, :has([aria-expanded=true]))',
    );
    const busyId = busy?.dataset['id'];
    return busyId ? all.filter(({ id }, at) => at < this.#limit || id === busyId) : all.slice(0, this.#limit);
  }

  reset(): void {
    this.#limit = this.pageSize;
  }
}
