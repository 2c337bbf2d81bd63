import type { View } from '../../base/halvoran/view';
import { EndMark } from '../../kit/end_mark';

/** Of a long list only the first rows are drawn, and more whenever its marker, which stands after them, comes near. */
export class Paging {
  readonly marker: HTMLElement;
  #limit: number;
  readonly #end: EndMark;

  constructor(
    view: Pick<View, 'own' | 'requestRender'>,
    private readonly pageSize = 40,
  ) {
    this.#limit = pageSize;
    this.#end = new EndMark(view, () => {
      this.#limit += pageSize;
      view.requestRender();
    });
    this.marker = this.#end.el;
  }

  /** What is to be drawn. A row that somebody is busy with stays, wherever a change has put it. */
  take<T extends { readonly id: string }>(all: readonly T[], list?: Element): readonly T[] {
    this.#end.watch(all.length > this.#limit);
    if (all.length <= this.#limit) return all;
    const busy = list?.querySelector<HTMLElement>(
      ':scope > :is(.dragging, .dragged, :focus-within, :has([aria-expanded=true]))',
    );
    const busyId = busy?.dataset['id'];
    return busyId ? all.filter(({ id }, at) => at < this.#limit || id === busyId) : all.slice(0, this.#limit);
  }

  takeAll(): void {
    this.#limit = Infinity;
  }

  reset(): void {
    this.#limit = this.pageSize;
  }
}
