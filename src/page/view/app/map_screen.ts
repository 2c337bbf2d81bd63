import { View } from '../../base/halvoran/view';
import type { Paper } from '../../model/paper';
import type { ContentView, ScreenEvents } from './contracts';
import { NoticeScreen } from './notice_screen';
import type { Place } from './screens';

type MapKind = 'radial' | 'capture' | 'tree';

/** The view of each kind of map. A feature that builds one adds it here. */
const mapViews: Partial<Record<MapKind, (place: Place & { model: Paper }) => ContentView>> = {};

const kindOf = (map: Paper): MapKind => {
  const themeId = map.get('themeId');
  return themeId === 'radial' || themeId === 'capture' ? themeId : 'tree';
};

/** Holds the view of one mind map, whatever its style; a new style may need another kind of view. */
export class MapScreen extends View<ScreenEvents> implements ContentView {
  readonly model: Paper;
  /** The map view itself. */
  content: ContentView;
  readonly #place: Place & { model: Paper };
  #kind: MapKind;

  constructor(place: Place & { model: Paper }) {
    super();
    this.el.className = 'map-screen';
    this.#place = place;
    this.model = place.model;
    this.#kind = kindOf(this.model);
    this.content = this.#make();
    this.listenTo(this.model, 'change:themeId', () => this.#followStyle());
  }

  override render(): this {
    this.el.replaceChildren(this.renderView('content'));
    this.trigger('view:rendered');
    return this;
  }

  refreshViewStart(): void {
    this.content.refreshViewStart?.();
  }

  refreshViewEnd(): void {
    this.content.refreshViewEnd?.();
  }

  #followStyle(): void {
    const kind = kindOf(this.model);
    if (kind === this.#kind) return;
    this.#kind = kind;
    this.content = this.#make();
    this.render();
  }

  #make(): ContentView {
    const { model } = this;
    const content =
      mapViews[this.#kind]?.(this.#place) ?? new NoticeScreen({ title: model.getName(), icon: 'mind-map' });
    return this.replaceView('content', content);
  }
}
