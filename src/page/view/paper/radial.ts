import { Events } from '../../base/halvoran/events';
import { hasLeft, type Rect } from '../../canvas/scroller/idea_scroller';
import type { PaperItem } from '../../model/paper_item';
import type { SelectionOptions } from '../../model/paper_item/events';
import type { SelectionChange } from '../../tvl/handler/selection_handler';
import { SelectionHandler } from '../../tvl/handler/radial_selection_handler';
import { rectOf } from '../../tvl/radial/arcs';
import { nodeAt } from '../../tvl/radial/rings';
import { MapLayers } from './mindmap/layers';
import { PaperView, type PaperViewOptions } from './paper';
import { restyle } from './radial/changes';
import { radialModules } from './radial/modules';
import { RadialRotating } from './radial/rotating';
import { RingScene } from './radial/scene';
import { firstSelection } from './remembered_view';

const [doubleClickMs, settlingMs] = [500, 300];
/** Around the rings of a map that has just been opened. */
const firstPadding = 90;

/** A map as rings around one idea. It holds the rings and their drawing, and moves the focus; its modules do the rest. */
export class RadialView extends PaperView {
  readonly layout: RadialRotating;
  readonly layers: MapLayers;
  readonly scene: RingScene;
  /** The last press on a segment. */
  lastPress: { event: PointerEvent; item: PaperItem } | undefined;
  #isLayoutDue = false;

  constructor(options: PaperViewOptions) {
    super(options, SelectionHandler);
    this.el.id = 'radial';
    this.layout = new RadialRotating(this);
    this.layers = new MapLayers(this.scroller.el);
    this.scene = new RingScene(this);
  }

  protected start(): void {
    for (const install of radialModules) install(this);
    this.listenTo(this.layout, 'drag:end', () => this.flushLayout());
    this.redrawAll();
  }

  protected redrawAll(): void {
    const idea = this.getCentralIdea();
    if (idea) restyle(this, idea);
    this.#build(undefined, false);
  }

  protected override showFirst(asked: PaperItem | undefined): void {
    const item = asked?.getPaperId() === this.model.id && asked.isNode() ? asked : undefined;
    const first = item ?? this.getCentralIdea();
    const { scroller } = this;
    let { size } = scroller;
    const fit = (): void => {
      const bounds = this.getMapBounds();
      if (!bounds) return;
      const { width, height } = (size = scroller.size);
      const zoom = Math.min(1, Math.min(width, height) / (bounds.width + firstPadding)) || 1;
      scroller.setScrollerValues({ left: -width / 2, top: -height / 2, zoom });
    };
    fit();
    // The tools around the map take their room only after it has been drawn.
    const fitAgain = (): void => {
      if (!item && scroller.size !== size) fit();
    };
    scroller.on('scroll-changed', fitAgain);
    this.after(settlingMs, () => scroller.off('scroll-changed', fitAgain));
    if (first && !this.entityManager.user?.isRenderer()) this.selectionHandler.selectModel(first, firstSelection);
    if (!this.getSelectedModel()) this.layout.turn(false);
  }

  // Layout

  /** Builds the rings anew before they are next drawn, once for all that ask. */
  requestLayout(): void {
    this.#isLayoutDue = true;
    queueMicrotask(() => this.flushLayout());
  }

  /** During a gesture the rings wait. */
  flushLayout(): void {
    if (this.#isLayoutDue && !this.layout.gesture && !this.isRemoved) this.#build();
  }

  #build(centre?: PaperItem, isAnimated = true, depthLimit = this.layout.depthLimit): void {
    const { layout } = this;
    const focus = (): string => `${layout.centre?.id} ${layout.depthLimit}`;
    const before = focus();
    this.#isLayoutDue = false;
    layout.depthLimit = depthLimit;
    layout.buildRadial(centre, isAnimated);
    if (!this.modelLoaded || focus() === before) return;
    this.selectionHandler.deselectWhere((item) => !layout.getSelectable(item));
    this.trigger('focusChanged');
    Events.trigger('radial:focusChanged', this);
  }

  // Focus

  getFocusedCentre(): PaperItem | undefined {
    return this.layout.centre?.model;
  }

  focusOn(centre: PaperItem | undefined): void {
    if (!centre || centre === this.getFocusedCentre()) return;
    this.#build(centre);
    this.bringIntoView(this.getSelectedModel() ?? centre, true, true);
  }

  focusOut(): void {
    this.focusOn(this.getFocusedCentre()?.getParentModel(this.entityManager));
  }

  goHome(): void {
    this.focusOn(this.getCentralIdea());
  }

  setMaxVisibleDepth(limit: number): void {
    if (limit !== this.layout.depthLimit && !Number.isNaN(limit)) this.#build(undefined, true, limit);
  }

  /** The focus moves out until they are all in the rings, and as many levels show as that takes. */
  override reveal(items: readonly PaperItem[]): void {
    const { paperItems, layout } = this;
    this.flushLayout();
    const wayTo = (item: PaperItem): string[] => [...paperItems.getParentIds(item), item.id];
    const toCentre = layout.centre ? wayTo(layout.centre.model) : [];
    const ways = items.map(wayTo).filter((way) => way[0] === toCentre[0]);
    const level = toCentre.findLastIndex((id, at) => ways.every((way) => way[at] === id));
    const limit = ways.reduce((most, way) => Math.max(most, way.length - level), layout.depthLimit);
    if (level < toCentre.length - 1 || limit > layout.depthLimit)
      this.#build(paperItems.get(toCentre[level]), true, limit);
  }

  // Items

  getMapBounds(): Rect | undefined {
    const radius = this.layout.data.reduce((most, { y, dy }) => Math.max(most, y + dy), 0);
    return radius ? { x: -radius, y: -radius, width: 2 * radius, height: 2 * radius } : undefined;
  }

  getBoundsForModel(item: PaperItem): Rect | undefined {
    const node = this.layout.getNodeById(item.id);
    return node && rectOf(this.layout.turned(node));
  }

  override getPaperItemForEvent(event: Event): PaperItem | undefined {
    const { layout, lastPress } = this;
    const isOnSheet = event.target instanceof SVGElement || !super.getPaperItemForEvent(event);
    if (!isOnSheet || !(event instanceof MouseEvent)) return super.getPaperItemForEvent(event);
    // After the first click of two the segment has turned away from under the pointer.
    const isSecond = lastPress && event.timeStamp - lastPress.event.timeStamp < doubleClickMs;
    if (isSecond && !hasLeft(lastPress.event, event)) return lastPress.item;
    const node = nodeAt(layout.centre, layout.polarAt(event));
    return node && layout.getSelectable(node.model)?.model;
  }

  drawForExport(items: readonly PaperItem[] | undefined): void {
    this.goHome();
    this.setMaxVisibleDepth(Infinity);
    this.scene.drawForExport(items && new Set(items.map(({ id }) => id)));
  }

  protected showSelection(change: SelectionChange, { animated = true, pan, isInitialising }: SelectionOptions): void {
    const { layout } = this;
    const [item, another] = change.new;
    this.flushLayout();
    const node = layout.getNodeById(item?.id);
    // A new branch is to be seen while it is typed: the focus follows it outwards.
    if (item?.marks.localAdd && node && layout.isHidden(node)) {
      this.#build(this.paperItems.get(this.paperItems.getParentIds(item).at(1 - layout.depthLimit)));
    }
    if (item && !another && (isInitialising || !layout.getSelectable(item))) this.reveal([item]);
    layout.turn(!isInitialising);
    // The segment turns to where it is seen: in the middle of the window it would push the rings out of that.
    if (item && !another && (pan || animated)) this.bringIntoView(item, animated, true);
  }
}
