import type { View } from '../../base/halvoran/view';
import { hasOpened } from '../../base/overlay/layers';
import { EndMark } from '../../kit/end_mark';

/** Of a long list only the first rows are drawn, and more whenever its marker, which stands after them, comes near. */
export class Paging {
  readonly marker: HTMLElement;
  #limit: number;
  readonly #end: EndMark;

  constructor(
    view: Pick<View, 'own' | 'render'>,
    private readonly pageSize = 40,
  ) {
    this.#limit = pageSize;
    this.#end = new EndMark(view, () => {
      this.#limit += pageSize;
      view.render();
    });
    this.marker = this.#end.el;
  }

  /** What is to be drawn. A row that somebody is busy with stays, wherever a change has put it. */
  take<T extends { readonly id: string }>(all: readonly T[], list?: Element): readonly T[] {
    this.#end.watch(all.length > this.#limit);
    if (all.length <= this.#limit) return all;
    const isBusy = (row: Element): boolean => row.matches('.dragging, .dragged, :focus-within') || hasOpened(row);
    const busyId = list && [...list.querySelectorAll<HTMLElement>(':scope > *')].find(isBusy)?.dataset['id'];
    return busyId ? all.filter(({ id }, at) => at < this.#limit || id === busyId) : all.slice(0, this.#limit);
  }

  takeAll(): void {
    this.#limit = Infinity;
  }

  reset(): void {
    this.#limit = this.pageSize;
  }
}
