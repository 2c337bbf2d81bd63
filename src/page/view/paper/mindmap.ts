import type { Point } from '../../../shared/protocol/fields/entries';
import { rehearse } from '../../base/lazy';
import type { Rect } from '../../canvas/scroller/idea_scroller';
import { whenRowsMove } from '../../kit/still_rows';
import type { PaperItem } from '../../model/paper_item';
import type { SelectionOptions } from '../../model/paper_item/events';
import type { SelectionChange } from '../../tvl/handler/selection_handler';
import { LayoutManager, type LayoutOptions } from '../../tvl/layout/layout_manager';
import type { BranchPlace, MovedBranch, Placed } from './edit/step';
import { besides, placeOnOwnSide, placesAround } from './mindmap/arrangement';
import { Folds } from './mindmap/folds';
import { isOnWords, touchesLine } from './mindmap/geometry';
import { MapLayers } from './mindmap/layers';
import { mindMapModules } from './mindmap/modules';
import { Scene } from './mindmap/scene';
import { largeMap, PaperView, type PaperViewOptions } from './paper';
import { isOnControl, isOnLine } from './presses';
import { drawSample } from './rehearsal';

/** Changes from elsewhere come in bursts. On a large map they also wait for the end of a pan or a zoom, but not for long. */
const [layoutPauseMs, longestPauseMs] = [32, 500];

/** Up to here the words on lines are so small that a pointer misses them. */
const smallZoom = 0.5;

rehearse(drawSample);

/** A map in one of the tree or organic styles. It holds the layout and the drawing; its modules do the rest. */
export class MindMap extends PaperView {
  readonly layout: LayoutManager;
  readonly layers: MapLayers;
  readonly scene: Scene;
  readonly folds: Folds;
  /** The item under the pointer. */
  hoverModel: PaperItem | undefined;
  /** The pointer has just left that, and it still waits. */
  isHoverLeft = false;
  /** Where in the window the main button last went down on the map. */
  lastPress: { clientX: number; clientY: number } | undefined;
  /** Where items stand that others draw, such as relationships. */
  boundsOfOthers: ((item: PaperItem) => Rect | undefined)[] = [];
  /** The layout that has been asked for and has not run yet. */
  #wanted: LayoutOptions | undefined;
  #cancelWait: (() => void) | undefined;

  constructor(options: PaperViewOptions) {
    super(options);
    const { entityManager, model, styleManager } = this;
    this.el.id = 'mindmap';
    this.layout = new LayoutManager({ entityManager, paper: model, styleManager });
    this.layers = new MapLayers(this.scroller.el);
    this.scene = new Scene(this);
    this.folds = new Folds(this);
  }

  protected start(): void {
    for (const install of mindMapModules) install(this);
    for (const ended of ['drag:end', 'draw:end'] as const)
      this.listenTo(this.layout, ended, () => this.requestLayout());
    this.runLayout();
    // A copy of another map has the places of another style.
    if (this.model.marks.requiresCleanUp && this.model.isOrganicTheme()) {
      this.once('paperViewLoaded', () => this.commands.runLocalCleanup?.());
      this.model.marks.requiresCleanUp = false;
    }
  }

  protected override showFirst(asked: PaperItem | undefined): void {
    super.showFirst(asked);
    this.scene.begin();
  }

  protected redrawAll(): void {
    this.layout.invalidateAll();
    this.runLayout({ animate: false });
  }

  // Layout

  /** Lays the map out now; during a gesture, at its end. */
  runLayout(options: LayoutOptions = {}): void {
    const { layout, selectionHandler } = this;
    const wanted = joined(this.#wanted, options);
    this.#cancelWait?.();
    this.#cancelWait = undefined;
    this.#wanted = wanted;
    if (this.isRemoved || layout.isBusy()) return;
    this.#wanted = undefined;
    layout.performLayout(wanted);
    selectionHandler.removeModels((item) => item.isNode() && !layout.lookupNode(item.id, true));
    selectionHandler.deselectWhere(({ id }) => layout.lookupNode(id, true)?.isHidden === true, { animated: false });
  }

  /** Lays the map out before it is next drawn, once for all that ask; what is not urgent waits for more of its kind. */
  requestLayout(options: LayoutOptions = {}, isUrgent = true): void {
    this.#wanted = joined(this.#wanted, options);
    if (isUrgent) queueMicrotask(() => this.flushLayout());
    else if (!this.#cancelWait) this.#layOutInPause(performance.now() + longestPauseMs);
  }

  #layOutInPause(latest: number): void {
    this.#cancelWait = this.after(layoutPauseMs, () => {
      const mayWait = this.layout.visibleNodes.length > largeMap && performance.now() < latest;
      if (mayWait && this.scroller.isMoving) this.#layOutInPause(latest);
      // Nothing moves away from under somebody who ticks tasks.
      else whenRowsMove(this.el, () => this.flushLayout());
    });
  }

  /** Runs the layout that has been asked for. */
  flushLayout(): void {
    if (this.#wanted) this.runLayout();
  }

  // Items

  getMapBounds(): Rect | undefined {
    return this.layout.node && this.layout.mapBounds;
  }

  getBoundsForModel(item: PaperItem): Rect | undefined {
    const node = this.layout.lookupNode(item.id);
    return node ? this.layout.getBoundsForNode(node) : this.boundsOfOthers.map((of) => of(item)).find(Boolean);
  }

  /**
   * A bend moves letters apart, and what lies between them belongs to the name, too. Small words on a line are hard to hit, may be only a
   * bar and lie under other lines. From afar there is one picture for all.
   */
  override getPaperItemForEvent(event: Event): PaperItem | undefined {
    const drawn = super.getPaperItemForEvent(event) ?? this.#findUnderLevel(event);
    const { layout, scene, scroller } = this;
    const isSure = drawn ? scroller.zoom > smallZoom || !isOnLine(event) : isOnControl(event);
    if (isSure || !(event instanceof MouseEvent)) return drawn;
    const { x, y } = scroller.toMap(event);
    const point = { x, y, width: 0, height: 0 };
    const named = layout.visibleNodes.find(
      (node) => node.organic && scene.isShown(node.id) && touchesLine(node, point) && isOnWords(node, x, y),
    );
    return named?.model ?? drawn ?? (scene.isFar ? layout.nearest(x, y)?.model : undefined);
  }

  /** The head of a level lies over the map, and leaves it all but its own buttons. */
  #findUnderLevel(event: Event): PaperItem | undefined {
    const isOnHead = event.target instanceof Element && event.target.closest('.depth-indicator') && !isOnControl(event);
    if (!isOnHead || !(event instanceof MouseEvent)) return undefined;
    const below = document.elementsFromPoint(event.clientX, event.clientY).map((el) => el.closest('[data-item-id]'));
    return this.paperItems.get(below.find(Boolean)?.getAttribute('data-item-id'));
  }

  override reveal(items: readonly PaperItem[]): void {
    this.folds.ensureAncestorsExpanded(items);
  }

  override placeOf(item: PaperItem): Point {
    const seen = this.layout.placeOf(item);
    const { x, y } = seen ?? super.placeOf(item);
    if (this.model.isCaptureTheme()) return placeOnOwnSide(this, item, { x: Math.abs(x), y });
    if (seen) return seen;
    // In a tree it stands on the side of its main branch, whatever is stored.
    const { depth } = item.marks;
    return { x: depth && !this.model.isOrganicTheme() ? Math.sign(depth) * Math.abs(x) : x, y };
  }

  override startOf(item: PaperItem): Point | undefined {
    return this.model.isOrganicTheme() ? this.layout.lookupNode(item.id)?.parent : undefined;
  }

  override placesAround(placed: readonly Placed[]): readonly MovedBranch[] {
    return placesAround(this, placed);
  }

  override holdAround(place?: BranchPlace): void {
    this.layout.hold(place && this.model.isOrganicTheme() ? besides(this, place) : []);
  }

  drawForExport(items: readonly PaperItem[] | undefined): void {
    this.reveal(items?.slice(0, 1) ?? []);
    this.flushLayout();
    this.scene.setFilter(items ?? [], false);
    this.scene.drawAll(true);
  }

  protected showSelection(change: SelectionChange, { animated = false, centre, pan }: SelectionOptions): void {
    this.folds.followSelection();
    const [item, another] = change.new;
    // A new branch has no place yet.
    if (item && !another) this.flushLayout();
    this.scene.redraw();
    if (!item || another || !(pan || animated) || this.getSelectedModel() !== item) return;
    if (centre || this.autoCollapse) this.centreOnNode(item, animated);
    // What was clicked is in sight already, and would only run from under the pointer.
    else this.bringIntoView(item, animated, !pan);
  }
}

const joined = (a: LayoutOptions = {}, b: LayoutOptions): LayoutOptions => ({
  ...b,
  animate: a.animate !== false && b.animate !== false,
  hold: a.hold ?? b.hold,
});
