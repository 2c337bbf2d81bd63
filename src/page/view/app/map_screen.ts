import type { RendererHooks } from '../../../shared/protocol/renderer';
import { View } from '../../base/halvoran/view';
import { lazy } from '../../base/lazy';
import type { Paper } from '../../model/paper';
import type { PaperView, PaperViewOptions } from '../paper/paper';
import type { ContentView, ScreenEvents } from './contracts';
import type { Place } from './screens';

type MapKind = 'radial' | 'capture' | 'tree';

/** All that the map screen shows; the shell waits for it. */
export const maps = lazy(() => import('../paper/screen'));

/** The view of each kind of map. */
const mapViews: Record<MapKind, (options: PaperViewOptions) => PaperView> = {
  tree: (options) => new maps.now.MindMap(options),
  radial: (options) => new maps.now.RadialView(options),
  capture: (options) => new maps.now.FastCaptureView(options),
};

const kindOf = (map: Paper): MapKind => {
  const themeId = map.get('themeId');
  return themeId === 'radial' || themeId === 'capture' ? themeId : 'tree';
};

/** Holds the view of one mind map, whatever its style; a new style may need another kind of view. */
export class MapScreen extends View<ScreenEvents> implements ContentView {
  readonly model: Paper;
  /** The map view itself. */
  content: PaperView;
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

  get mapView(): PaperView | undefined {
    return this.content;
  }

  get rendererHooks(): RendererHooks | undefined {
    const map = this.content;
    if (!map.modelLoaded) return undefined;
    return {
      measure: (options) => new Promise((done) => map.getDimensionsForWebappRendererExport(options, done)),
      prepare: (options) => new Promise((done) => map.prepareForWebappRendererExport(options, done)),
    };
  }

  override render(): this {
    // Drawn in its place: a map measures its window.
    this.el.replaceChildren(this.content.el);
    this.content.render();
    this.trigger('view:rendered');
    return this;
  }

  maybeRenderOnboarding(isReplay?: boolean): void {
    this.mapView?.commands.maybeRenderOnboarding?.(isReplay);
  }

  /** A map that is still on its way takes them when it is there. */
  takeKeys(): void {
    if (this.content.modelLoaded) this.content.focus();
  }

  #followStyle(): void {
    const kind = kindOf(this.model);
    if (kind === this.#kind) return;
    this.#kind = kind;
    const goOnEditing = this.content.commands.handOnEditing?.();
    this.content = this.#make(this.content);
    this.render();
    goOnEditing?.(this.content);
  }

  #make(former?: PaperView): PaperView {
    const { model, entityManager, options } = this.#place;
    const { paperItemId } = options;
    const content = mapViews[this.#kind]({ model, entityManager, paperItemId, former, isGuided: true });
    content.on('failed', () => this.trigger('view:failed'));
    return this.replaceView('content', content);
  }
}
