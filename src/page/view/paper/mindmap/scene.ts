import { easeCubicOut } from 'd3-ease';
import { drawOrMark } from '../../../base/draw_or_mark';
import { Emitter } from '../../../base/halvoran/emitter';
import { debounce } from '../../../base/timing/debounce';
import { oncePerFrame } from '../../../base/timing/throttle';
import { isInside, type Rect } from '../../../canvas/scroller/idea_scroller';
import type { PaperItem } from '../../../model/paper_item';
import type { Label } from '../../../tvl/layout/label';
import type { Hold } from '../../../tvl/layout/layout_manager';
import type { LayoutTreeNode, Room } from '../../../tvl/layout/tree_node';
import { EdgeView } from '../../paper_item/edge';
import { NodeView } from '../../paper_item/node';
import type { ItemLook, ItemState } from '../../paper_item/state';
import type { MindMap } from '../mindmap';
import { FarView, fewItems, readableSize } from './far_view';
import { labelRectOf, touches, touchesBox, touchesLine } from './geometry';
import { type Held, heldOn, slideOf } from './held';

/** Draws something more on ideas and branches. */
export interface Decorator {
  /** Asks for room, whenever the item is measured. */
  measure?(node: LayoutTreeNode, room: Room): void;
  /** The view is new, or its item or its state has changed. */
  draw?(view: NodeView): void;
  drop?(view: NodeView): void;
  /** Draws into the picture of the map from afar, over the item's box. */
  drawFar?(node: LayoutTreeNode, context: CanvasRenderingContext2D): void;
}

interface Missing {
  node: LayoutTreeNode;
  hasBox: boolean;
  hasLine: boolean;
  isSeen: boolean;
}

type Motion = 'pan' | 'zoom';

/** From further away hardly any text can be read: one picture stands for all views. A small map keeps them for longer. */
const [farZoom, farZoomOfFew] = [0.3, 0.12];
const [glideMs, fadeMs] = [220, 160];
/** How many views are made in one frame: of those around the window, at most in a pan, and of those that a zoom brings into it. */
const [viewsAround, viewsInPan, viewsInZoom] = [6, 8, 20];
/** The browser lays out so many letters in one frame without a pause; the labels after them follow in the next. */
const lettersInFrame = 50_000;
/** In windows: how far around there are views. */
const usualMargin = 0.5;
/** A pan from afar asks for the next picture when only so much is left around the window. */
const farMargin = 0.1;
/** With each new view the browser goes through all: a pan among many small ones keeps fewer around. */
const panningMarginAt = (zoom: number): number => (zoom < 0.75 ? 0.2 : usualMargin);
/** A pan spreads its new views evenly over so many frames, which is about when it asks for more. */
const panningFramesAt = (zoom: number): number => (zoom < 0.75 ? 3 : 6);
const noState: ItemState = {};

/** Keeps views for what lies in and around the window, and draws them as the layout and the state of each item say. */
export class Scene extends Emitter<{ drawn: [isAddition?: boolean] }> {
  isFar = false;
  readonly #map: MindMap;
  readonly #nodes = new Map<string, NodeView>();
  readonly #edges = new Map<string, EdgeView>();
  readonly #states = new Map<string, ItemState>();
  readonly #decorators: Decorator[] = [];
  readonly #far: FarView;
  /** Nothing is drawn before the window has its first place: it would be gone from there with the next frame. */
  #hasBegun = false;
  /** Where there are views. */
  #covered: Rect | undefined;
  /** The views that are still to be made, those in the window first. */
  #missing: Missing[] = [];
  /** How many of them are made in each frame to come. */
  #pace = viewsAround;
  /** During a zoom there are none around the window. */
  #lacksMargin = false;
  #isAlone = false;
  #filter: ReadonlySet<string> | undefined;
  #isDimmed = false;
  /** What doesn't step back while the others do. */
  #lit: ReadonlySet<string> | undefined;
  #isAllDrawn = false;
  /** Grows when everything may look different. */
  #edition = 0;
  #frame = 0;
  #zoom = 1;
  #held: Held | undefined;

  constructor(map: MindMap) {
    super();
    this.#map = map;
    this.#far = new FarView(map, this.#decorators);
    map.listenTo(map.layout, 'layoutBegins', () => (this.#held = heldOn(map, this.#held)));
    map.listenTo(map.layout, 'layoutComplete', ({ isAnimated, hold }) => this.#followLayout(isAnimated, hold));
    map.listenTo(map.scroller, 'scroll-changed', () => this.#followWindow());
    map.own(() => {
      cancelAnimationFrame(this.#frame);
      this.#drawAtRest.cancel();
      this.#drawMore.cancel();
      this.#drawFarSoon.cancel();
      for (const view of this.#nodes.values()) this.#dropNode(view, false);
      map.layers.remove();
    });
  }

  /** The window stands where the map is to be seen first. */
  begin(): void {
    this.#hasBegun = true;
    this.#draw(false);
  }

  // What modules ask

  decorate(decorator: Decorator): void {
    this.#decorators.push(decorator);
    if (decorator.measure) this.#map.layout.addMeasurer((node, room) => decorator.measure?.(node, room));
  }

  getView(id: string): NodeView | undefined {
    return this.#nodes.get(id);
  }

  getState(item: PaperItem): ItemState {
    return this.#states.get(item.id) ?? noState;
  }

  setState(item: PaperItem, change: ItemState): void {
    const state = { ...this.getState(item), ...change };
    if (Object.values(state).some((value) => value !== undefined && value !== false)) this.#states.set(item.id, state);
    else this.#states.delete(item.id);
    this.redraw(item);
  }

  /** Draws one item anew, or brings all in line with the selection and the pointer. */
  redraw(item?: PaperItem): void {
    const node = this.#map.layout.lookupNode(item?.id);
    if (item && !node) return;
    if (node) node.revision++;
    if (node && !this.isFar && this.#nodes.has(node.id)) {
      this.#drawItem(node, false);
      this.trigger('drawn');
    } else this.#draw(false);
  }

  /** Something that all items take their look from has changed. */
  repaint(): void {
    this.#edition++;
    this.#draw(false);
  }

  /** Shows the node with all below it so far from its place. The next layout takes it from there. */
  translate(node: LayoutTreeNode, tx: number, ty: number): void {
    this.#endGlide();
    for (const each of this.#map.layout.flattenTree(node)) {
      each.shiftX = tx;
      each.shiftY = ty;
    }
    this.#draw(false);
  }

  /** In map units: where the text of the item stands, or would. */
  getLabelRect(node: LayoutTreeNode): Rect {
    return labelRectOf(node);
  }

  /** Shows only these items, with their ancestors and what joins them or else quite alone; none shows all. */
  setFilter(items: readonly PaperItem[], withAncestors = true, fades = false): void {
    this.#isAlone = !withAncestors;
    const { paperItems } = this.#map;
    const ids = items.flatMap((item) => [item.id, ...(withAncestors ? paperItems.getParentIds(item) : [])]);
    this.#filter = ids.length ? new Set(ids) : undefined;
    this.#draw(fades);
  }

  /** Whether the filter lets it through. A relationship or category passes when all that it joins does. */
  isShown(id: string): boolean {
    const filter = this.#filter;
    if (!filter || filter.has(id)) return true;
    if (this.#isAlone) return false;
    const item = this.#map.paperItems.get(id);
    if (item?.getType() === 'category') return item.getCategoryMembers().every((member) => filter.has(member));
    return filter.has(item?.get('sourceId') ?? '') && filter.has(item?.get('targetId') ?? '');
  }

  /** Whether what lies there has to be drawn. */
  covers({ x, y, width, height }: Rect, pad: number): boolean {
    return this.#isAllDrawn || (!!this.#covered && touches(this.#covered, x, y, x + width, y + height, pad));
  }

  /** What the selection doesn't present steps back. */
  setDimmed(isDimmed: boolean): void {
    this.#isDimmed = isDimmed;
    this.#draw(false);
  }

  /** For a picture of the whole map. */
  drawAll(isAllDrawn: boolean): void {
    this.#isAllDrawn = isAllDrawn;
    this.#endGlide();
    this.#draw(false);
  }

  // Following

  #followLayout(isAnimated: boolean, hold: Hold | undefined): void {
    const { layout, layers } = this.#map;
    cancelAnimationFrame(this.#frame);
    this.#frame = 0;
    layers.cover(layout.mapBounds);
    if (this.#held && !layout.isBusy()) this.#keepInPlace(this.#held, isAnimated, hold);
    const gliding = (isAnimated ? layout.visibleNodes : [])
      .filter(({ shiftX, shiftY }) => shiftX || shiftY)
      .map((node) => ({ node, x: node.shiftX, y: node.shiftY }));
    if (gliding.length) this.#glide(gliding);
    for (const id of this.#states.keys()) if (!layout.lookupNode(id, true)) this.#states.delete(id);
    this.#draw(isAnimated);
  }

  /** What the person works on must not jump away, nor glide out of sight. */
  #keepInPlace(held: Held, isAnimated: boolean, hold: Hold | undefined): void {
    const { layout, scroller, edited } = this.#map;
    const { x, y } = slideOf(this.#map, held);
    if (hold === 'free' || !(x || y || held.isUnfolded)) return;
    if (isAnimated && !hold && !edited) return this.#map.bringIntoView(held.item, true, true);
    // All else glides from where it was in the window.
    for (const node of isAnimated ? layout.visibleNodes : []) {
      node.shiftX += x;
      node.shiftY += y;
    }
    // It would come along with its parent.
    if (held.isUnfolded) for (const { node } of held.places.flat()) node.shiftX = node.shiftY = 0;
    scroller.follow(x, y);
  }

  #glide(gliding: readonly { node: LayoutTreeNode; x: number; y: number }[]): void {
    const start = performance.now();
    const step = (): void => {
      const rest = 1 - easeCubicOut(Math.min(1, (performance.now() - start) / glideMs));
      for (const { node, x, y } of gliding) {
        node.shiftX = x * rest;
        node.shiftY = y * rest;
      }
      this.#frame = rest > 0 ? requestAnimationFrame(step) : 0;
      this.#draw(false);
    };
    this.#frame = requestAnimationFrame(step);
  }

  #endGlide(): void {
    if (!this.#frame) return;
    cancelAnimationFrame(this.#frame);
    this.#frame = 0;
    for (const node of this.#map.layout.visibleNodes) node.shiftX = node.shiftY = 0;
  }

  #followWindow(): void {
    const { layers, scroller } = this.#map;
    const [isZooming, isZoomingIn] = [scroller.zoom !== this.#zoom, scroller.zoom > this.#zoom];
    this.#zoom = scroller.zoom;
    layers.show(scroller.getScrollerValues());
    this.#far.follow();
    const covered = this.#covered;
    const margin = this.isFar ? farMargin : panningMarginAt(scroller.zoom) / 2;
    const isCovered = covered && isInside(scroller.getVisibleRect(margin), covered);
    if (!isCovered || (this.#lacksMargin && !isZoomingIn) || this.isFar !== this.#shouldBeFar()) {
      // A pan that follows a zoom ends it.
      this.#draw(false, isZooming ? 'zoom' : this.#lacksMargin ? undefined : 'pan');
      // While its picture still fills the window, a pan leaves the new one to the next frame.
      const isUrgent = isZooming || !covered || !isInside(scroller.getVisibleRect(), covered);
      if (this.isFar && isUrgent) this.#drawFar(isZooming);
    }
    this.#drawAtRest();
  }

  readonly #drawAtRest = debounce(() => this.#draw(false), 160);
  readonly #drawMore = oncePerFrame(() => this.#makeViews(false, true, this.#pace, true));
  readonly #drawFarSoon = oncePerFrame(() => this.#drawFar(false));

  #drawFar(isCoarse: boolean): void {
    this.#drawFarSoon.cancel();
    if (this.#covered) this.#far.draw(this.#covered, isCoarse);
  }

  #shouldBeFar(): boolean {
    const { scroller, layout } = this.#map;
    const hasFew = layout.visibleNodes.length <= fewItems;
    return scroller.zoom < (hasFew ? farZoomOfFew : farZoom) && !this.#isAllDrawn;
  }

  // Drawing

  /** A motion leaves the views that there are as they are, and a zoom adds only what comes into sight: the rest follows when it ends. */
  #draw(fades: boolean, motion?: Motion): void {
    if (!this.#hasBegun) return;
    const { layout, scroller } = this.#map;
    const isZooming = motion === 'zoom';
    if (!motion) this.#lit = this.#isDimmed ? this.#findLit() : undefined;
    this.isFar = this.#shouldBeFar();
    const rect = scroller.getVisibleRect(
      motion === 'pan' && !this.isFar ? panningMarginAt(scroller.zoom) : usualMargin,
    );
    const inSight = scroller.getVisibleRect();
    this.#covered = rect;
    this.#lacksMargin = isZooming && !this.isFar;
    const [boxes, lines] = [new Set<string>(), new Set<string>()];
    const [seen, unseen]: [Missing[], Missing[]] = [[], []];
    const hasStates = this.#states.size > 0;
    for (const node of layout.visibleNodes) {
      const { id } = node;
      if (this.#filter?.has(id) === false) continue;
      const isKept = this.#isAllDrawn || (hasStates && this.#states.has(id));
      const hasBox = isKept || (!this.isFar && touchesBox(node, rect));
      const hasLine = node.parent !== undefined && (isKept || (!this.isFar && touchesLine(node, rect)));
      if (!hasBox && !hasLine) continue;
      if (hasBox) boxes.add(id);
      if (hasLine) lines.add(id);
      const [isBoxThere, isLineThere] = [this.#nodes.has(id), this.#edges.has(id)];
      if (isKept || (!motion && (isBoxThere || isLineThere))) this.#drawItem(node, fades, hasBox, hasLine);
      else if ((hasBox && !isBoxThere) || (hasLine && !isLineThere)) {
        const isSeen = touchesBox(node, inSight) || (!isLineThere && touchesLine(node, inSight));
        (isSeen ? seen : unseen).push({ node, hasBox, hasLine, isSeen });
      }
    }
    this.#missing = isZooming ? seen : [...seen, ...unseen];
    for (const [id, view] of this.#nodes) if (!boxes.has(id)) this.#dropNode(view, fades);
    for (const [id, view] of this.#edges) if (!lines.has(id)) this.#dropEdge(view, fades);
    if (this.isFar) this.#drawFarSoon();
    else this.#drawFarSoon.cancel();
    const isPanning = motion === 'pan';
    const share = Math.ceil(unseen.length / panningFramesAt(scroller.zoom));
    this.#pace = isPanning ? Math.min(share, viewsInPan) : viewsAround;
    // In a pan this frame has had its share of work.
    this.#makeViews(fades, isZooming, isPanning ? 0 : viewsAround);
  }

  #findLit(): ReadonlySet<string> {
    const { paperItems } = this.#map;
    return new Set(paperItems.presentedBy(this.#map.getSelectionModels()).map(({ id }) => id));
  }

  /** The `least` in this frame; unless they may wait, all of those in the window now. An addition leaves all others as they are. */
  #makeViews(fades: boolean, mayWait: boolean, least: number, isAddition = false): void {
    const missing = this.#missing;
    const seen = missing.findLastIndex(({ isSeen }) => isSeen) + 1;
    const wanted = Math.max(least, mayWait ? Math.min(seen, viewsInZoom) : seen);
    let letters = 0;
    const last = missing
      .slice(0, wanted)
      .findIndex(({ node, hasBox }) => hasBox && (letters += lettersOf(node.label)) > lettersInFrame);
    const count = last < 0 ? wanted : last + 1;
    for (const { node, hasBox, hasLine } of missing.splice(0, count)) this.#drawItem(node, fades, hasBox, hasLine);
    this.#drawMore.cancel();
    if (missing.length) this.#drawMore();
    if (!this.isFar && seen <= count) this.#far.hide();
    this.trigger('drawn', isAddition);
  }

  #drawItem(node: LayoutTreeNode, fades: boolean, hasBox = true, hasLine = node.parent !== undefined): void {
    drawOrMark(
      node.model,
      () => this.#drawParts(node, fades, hasBox, hasLine),
      (text) => this.#viewOf(node, false).drawMark(text),
    );
  }

  #drawParts(node: LayoutTreeNode, fades: boolean, hasBox: boolean, hasLine: boolean): void {
    const { layers } = this.#map;
    const look = this.#lookOf(node);
    if (hasLine) {
      let edge = this.#edges.get(node.id);
      if (edge && edge.node !== node) edge = this.#dropEdge(edge, false);
      if (!edge) {
        this.#edges.set(node.id, (edge = new EdgeView(node, this.#map)));
        // Deeper lines lie under those that they grow from.
        layers.addLine(edge.el);
        if (fades) drawIn(edge.el, node.right);
      }
      edge.draw(look);
    }
    if (!hasBox) return;
    const view = this.#viewOf(node, fades);
    if (view.draw(look)) for (const decorator of this.#decorators) decorator.draw?.(view);
  }

  #viewOf(node: LayoutTreeNode, fades: boolean): NodeView {
    const { layers } = this.#map;
    let view = this.#nodes.get(node.id);
    if (view && view.node !== node) view = this.#dropNode(view, false);
    if (!view) {
      this.#nodes.set(node.id, (view = new NodeView(node, this.#map)));
      (node.model.getType() === 'floatingidea' ? layers.background : layers.nodes).append(view.el);
      if (fades) fadeIn(view.el);
    }
    return view;
  }

  #lookOf(node: LayoutTreeNode): ItemLook {
    const { selectionHandler, hoverModel, scroller, layout } = this.#map;
    const size = node.label.lines[0]?.spans[0]?.size ?? Infinity;
    const isSelected = selectionHandler.isModelSelected(node.id);
    const isReadable = this.#isAllDrawn || size * scroller.zoom >= readableSize;
    return {
      state: this.#states.get(node.id) ?? noState,
      edition: this.#edition,
      isSelected,
      isOnlySelected: isSelected && selectionHandler.getSelectedCount() === 1,
      isHovered: hoverModel === node.model,
      isDimmed: this.#lit?.has(node.id) === false,
      // Marks beside smaller labels are left out. What has none keeps its look through a zoom, and need not be drawn anew.
      hasMarks: isReadable || !node.room.below,
      // On a large map they are bars, which don't hold up its first picture, nor a zoom.
      isWritten: isReadable || layout.visibleNodes.length <= fewItems,
    };
  }

  #dropNode(view: NodeView, fades: boolean): undefined {
    this.#nodes.delete(view.node.id);
    for (const decorator of this.#decorators) decorator.drop?.(view);
    removeElement(view.el, fades);
  }

  #dropEdge(view: EdgeView, fades: boolean): undefined {
    this.#edges.delete(view.node.id);
    removeElement(view.el, fades);
  }
}

const lettersOf = ({ lines }: Label): number =>
  lines.reduce((sum, { spans }) => spans.reduce((inLine, { text }) => inLine + text.length, sum), 0);

const fadeIn = (el: Element): void => void el.animate({ opacity: 0, offset: 0 }, fadeMs);

/** From its parent outwards. Its label and its width reach beyond the line. */
function drawIn(el: Element, isRight: boolean): void {
  const from = isRight ? 'inset(-60px 100% -60px -60px)' : 'inset(-60px -60px -60px 100%)';
  el.animate({ clipPath: [from, 'inset(-60px)'] }, { duration: glideMs, easing: 'ease-out' });
}

function removeElement(el: HTMLElement | SVGElement, fades: boolean): void {
  if (!fades) return el.remove();
  el.classList.add('is-leaving');
  el.removeAttribute('id');
  el.animate({ opacity: 0 }, { duration: fadeMs, fill: 'forwards' });
  setTimeout(() => el.remove(), fadeMs);
}
