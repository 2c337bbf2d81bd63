import { Events } from '../../base/halvoran/events';
import type { PaperItem } from '../../model/paper_item';
import type { Border } from '../../view/paper/contracts';
import type { PaperView } from '../../view/paper/paper';

export interface SlideRequest {
  index: number;
  /** Kept free around what the slide shows. */
  border?: Border | undefined;
}

/** The panel of the slides has taken its room by then. */
const resumeAfterMs = 500;

/** Shows the person's slides on the open map. While they are presented, each uncovers a little more of it. */
export class PresenterHandler {
  /** The panel of the slides is open. */
  enabled = false;
  #isPresenting = false;
  #previousZoom: number | undefined;
  readonly #map: PaperView;

  constructor(map: PaperView) {
    this.#map = map;
    const { user } = map.entityManager;
    map.listenTo(Events, 'presenter:change', (isOpen) => {
      this.enabled = isOpen;
      if (!this.#isPresenting) map.keepSelectionInSight();
    });
    map.listenTo(Events, 'presenter:requestSelection', (request) => {
      if (this.enabled && 'index' in request) this.#show(request);
    });
    map.once('paperViewLoaded', () => {
      if (user) map.listenTo(user, 'change:paperSettings2', () => this.#followSettings());
      this.#followSettings();
      if (this.#isPresenting) map.after(resumeAfterMs, () => this.#isPresenting && this.#show({ index: 0 }));
    });
  }

  #followSettings(): void {
    const map = this.#map;
    const isPresenting = map.settings.presenterActive === true;
    if (isPresenting === this.#isPresenting) return;
    this.#isPresenting = isPresenting;
    map.setPresenting('slides', isPresenting);
    const values = map.getScrollerValues();
    if (isPresenting) this.#previousZoom = values.zoom;
    else map.setScrollerValues({ ...values, zoom: this.#previousZoom ?? values.zoom });
    this.#show({ index: 0 });
  }

  #show({ index, border }: SlideRequest): void {
    const map = this.#map;
    const { paperItems } = map;
    const { presenterSlides: slides = [] } = map.settings;
    const itemsOf = ({ models }: { models: string[] }): PaperItem[] =>
      paperItems.presentedBy(paperItems.filterByIds(models).models);
    const slide = slides[index];
    if (!this.#isPresenting) map.commands.showOnly?.([]);
    if (!slide) return;
    const items = itemsOf(slide);
    map.reveal(items);
    if (items.length) map.selectionHandler.selectModels(items, { centre: false, animated: false, pan: false });
    if (this.#isPresenting) map.commands.showOnly?.(slides.slice(0, index + 1).flatMap(itemsOf));
    map.bringNodesIntoView(items, true, this.#isPresenting, border);
  }
}
