import { render } from 'lit-html';
import type { Point } from '../../../shared/protocol/fields/entries';
import type { PaperItem } from '../../model/paper_item';
import type { MindMap } from '../paper/mindmap';
import { drawMarks, marksOf } from './marks';

/** The marks of an item that has no box to carry them. */
export class LooseMarks {
  #el: HTMLElement | undefined;

  constructor(
    private readonly map: MindMap,
    private readonly item: PaperItem,
  ) {}

  /** Around a point of the map; without one they go. */
  show(centre: Point | undefined): void {
    const marks = centre ? marksOf(this.item, this.map.entityManager) : [];
    if (!centre || !marks.length) {
      this.#el?.remove();
      this.#el = undefined;
      return;
    }
    const el = (this.#el ??= this.map.layers.overlay.appendChild(document.createElement('div')));
    el.className = 'loose-marks item-marks';
    Object.assign(el.dataset, { itemId: this.item.id, keepsDetails: '' });
    el.style.left = `${centre.x}px`;
    el.style.top = `${centre.y}px`;
    render(drawMarks(marks), el);
  }
}
