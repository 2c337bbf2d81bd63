import { easeCubicOut } from 'd3-ease';
import {
  type Arc,
  between,
  distanceTo,
  ellipsesOfMany,
  middleOf,
  nearestTurn,
  outlineOfMany,
  type Polar,
  type Strip,
  widthOf,
} from '../../../tvl/radial/arcs';
import { widthForLetters } from '../../../tvl/radial/curved_text';
import type { RingNode } from '../../../tvl/radial/rings';
import { setAttributes, svgElement } from '../../paper_item/svg';
import type { RadialView } from '../radial';
import { inkOn, narrowFillOf } from './colours';
import { SegmentView } from './segment';

export const ANIMATION_DURATION = 500;
const LOW_QUALITY_CUT_OFF = 0.3;
/** Letters may be smaller on the map once one has zoomed in so far. */
const closeZooms = [1, 1.5, 2];
/** The least that can be read, in pixels. */
const leastLetters = 11;
/** With more segments than this the rings jump into place. */
const mostAnimated = 200;

/** Where a node is seen, and the way that it is on. */
interface Piece {
  node: RingNode;
  shown: Arc;
  from: Arc;
  to: Arc;
  view: SegmentView | undefined;
}

/** Segments too narrow for a name, in one path with their like. */
interface Band {
  path: SVGPathElement;
  ellipses: SVGPathElement;
  pieces: Piece[];
}

/**
 * Draws the rings. Whatever has changed, every piece glides from where it is seen to where it belongs, what is new grows in and what
 * has gone fades.
 */
export class RingScene {
  readonly el = svgElement('g', { id: 'radialContent', 'data-keeps-details': '' });
  readonly #bandSheet = this.el.appendChild(svgElement('g', { class: 'radial-bands' }));
  readonly #isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
  #pieces = new Map<string, Piece>();
  /** For each ring and colour, the pieces without a view. */
  #bands = new Map<string, Band>();
  #previews: ReadonlyMap<string, Arc> = new Map();
  #states = new Map<string, ReadonlySet<string>>();
  #only: ReadonlySet<string> | undefined;
  #leastSize = leastLetters;
  #isExported = false;
  #frame = 0;
  /** How far the rings are seen turned. */
  #diff = 0;

  constructor(private readonly map: RadialView) {
    const { layers, scroller, layout } = map;
    layers.under.append(this.el);
    map.listenTo(layout, 'layoutComplete', ({ isAnimated }) => {
      // The first drawing waits for the first selection, which turns the rings.
      if (map.modelLoaded) this.draw(isAnimated ? ANIMATION_DURATION : 0);
    });
    map.listenTo(scroller, 'scroll-changed', (values) => {
      layers.show(values);
      this.el.classList.toggle('is-far', values.zoom < LOW_QUALITY_CUT_OFF);
      this.#showNamesAt(values.zoom);
    });
    map.own(() => {
      cancelAnimationFrame(this.#frame);
      layers.remove();
    });
  }

  get isMoving(): boolean {
    return this.#frame !== 0;
  }

  getView(id: string): SegmentView | undefined {
    return this.#pieces.get(id)?.view;
  }

  /** What buttons leave free in the segments that will stand within this distance. */
  stripsNear(at: Polar, distance: number): Strip[] {
    return [...this.#pieces.values()].flatMap(({ view, to }) => {
      const segment = { turn: middleOf(to), radius: to.y + to.dy / 2, width: widthOf(to), height: to.dy };
      return view && distanceTo(segment, at) < distance ? view.stripsIn(to) : [];
    });
  }

  /** The item, or every one, may look different at the next drawing. */
  invalidate(id?: string): void {
    for (const view of id ? [this.getView(id)] : [...this.#pieces.values()].map((piece) => piece.view)) {
      if (view) view.isStale = true;
    }
  }

  /** These segments have this class, in place of those that had it. */
  setState(name: string, ids: readonly string[]): void {
    this.#states.set(name, new Set(ids));
    for (const { view } of this.#pieces.values()) if (view) this.#mark(view);
  }

  /** Shows some segments elsewhere than the layout has them, until the next preview. */
  preview(arcs: ReadonlyMap<string, Arc>, durationMs: number): void {
    this.#previews = arcs;
    this.draw(durationMs);
  }

  /** Over all others. */
  raise(id: string): void {
    const el = this.getView(id)?.el;
    if (el?.nextSibling) this.el.append(el);
  }

  /** These alone, or all, with every name that can be read when somebody looks closely. */
  drawForExport(ids: ReadonlySet<string> | undefined): void {
    this.#only = ids;
    this.#isExported = true;
    this.#leastSize = leastLetters / (closeZooms.at(-1) ?? 1);
    this.draw(0);
  }

  /** What was too narrow for its name may have room by now. */
  #showNamesAt(zoom: number): void {
    const size = leastLetters / (closeZooms.findLast((least) => zoom > least - 0.01) ?? 1);
    if (size === this.#leastSize || this.#isExported) return;
    this.#leastSize = size;
    if (this.#pieces.size) this.draw(this.isMoving ? ANIMATION_DURATION / 2 : 0);
  }

  draw(durationMs: number): void {
    const { layout, layers, selectionHandler } = this.map;
    const before = this.#pieces;
    const bands = this.#bands;
    this.#pieces = new Map();
    this.#bands = new Map();
    const entered: SegmentView[] = [];
    const onlySelected = selectionHandler.getSelectedCount() === 1 ? selectionHandler.getSelectedModel() : undefined;
    const leastOwnWidth = widthForLetters(this.#leastSize);
    let viewCount = 0;
    for (const node of layout.data) {
      const { id } = node;
      if (this.#only?.has(id) === false) continue;
      const old = before.get(id);
      const preview = this.#previews.get(id);
      const to = layout.turned(preview ?? node);
      const from = old?.shown ?? { ...to, x: middleOf(to), dx: 0 };
      const isAlone = preview !== undefined || id === onlySelected?.id;
      const hasView = isAlone || (!layout.isHidden(node) && widthOf(to) >= leastOwnWidth);
      const piece: Piece = { node, shown: from, from, to, view: undefined };
      // The rings turn as one; only what has left its place in them takes a way of its own.
      if (preview || Math.abs(from.x - to.x) >= 1) piece.from = { ...from, x: nearestTurn(from.x, to.x) };
      this.#pieces.set(id, piece);
      if (!hasView) {
        this.#bandOf(node, bands).push(piece);
        continue;
      }
      const view = (piece.view = old?.view ?? new SegmentView(node, this.map));
      if (!old?.view) entered.push(view);
      view.isStale ||= view.node.model !== node.model;
      view.node = node;
      view.draw(to, this.#leastSize, isAlone);
      this.#mark(view);
      viewCount++;
    }
    const isAnimated = durationMs > 0 && before.size > 0 && viewCount <= mostAnimated && !this.#isCalm;
    for (const view of entered) {
      this.el.append(view.el);
      for (const el of isAnimated ? view.elements : []) el.animate({ opacity: 0, offset: 0 }, durationMs);
    }
    for (const [id, { view }] of before)
      if (view && !this.getView(id)) this.#drop(view, isAnimated ? durationMs / 2 : 0);
    for (const [key, { path, ellipses }] of bands) {
      if (this.#bands.has(key)) continue;
      path.remove();
      ellipses.remove();
    }
    this.el.classList.toggle('has-selection', selectionHandler.getSelectedCount() > 0);
    this.el.classList.toggle('is-presenting', this.map.presentingBookmarks);
    const bounds = this.map.getMapBounds();
    if (bounds) layers.cover(bounds);
    this.#glide(isAnimated ? durationMs : 0, bands);
  }

  #bandOf(node: RingNode, known: ReadonlyMap<string, Band>): Piece[] {
    const { layout, selectionHandler } = this.map;
    const isSelected = selectionHandler.isModelSelected(node.id);
    const fill = layout.isHidden(node) ? undefined : narrowFillOf(node);
    const key = `${node.depth} ${fill} ${isSelected}`;
    let band = this.#bands.get(key);
    if (!band) {
      const addPath = (): SVGPathElement => this.#bandSheet.appendChild(svgElement('path'));
      const { path, ellipses } = known.get(key) ?? { path: addPath(), ellipses: addPath() };
      setAttributes(path, { fill, class: `${fill ? 'narrow' : 'hidden-ring'} ${isSelected ? 'selected' : ''}` });
      setAttributes(ellipses, { stroke: fill && inkOn(fill), class: 'ellipses' });
      this.#bands.set(key, (band = { path, ellipses, pieces: [] }));
    }
    return band.pieces;
  }

  #mark(view: SegmentView): void {
    const { id } = view.node;
    view.el.classList.toggle('selected', this.map.selectionHandler.isModelSelected(id));
    for (const [name, ids] of this.#states) for (const el of view.elements) el.classList.toggle(name, ids.has(id));
  }

  /** What is outside the new focus sinks into the middle. */
  #drop(view: SegmentView, durationMs: number): void {
    const { el, node } = view;
    for (const part of view.elements) if (part !== el || !durationMs) part.remove();
    if (!durationMs) return;
    const { layout, paperItems } = this.map;
    const isOutOfFocus = paperItems.get(node.id) && !layout.getNodeById(node.id);
    // The item may be drawn again before this has gone.
    el.querySelector('.text')?.remove();
    el.querySelector('.image')?.remove();
    for (const named of [el, ...el.querySelectorAll('path')]) named.removeAttribute('id');
    el.removeAttribute('data-item-id');
    el.animate({ opacity: 0, scale: isOutOfFocus ? 0.3 : 1 }, { duration: durationMs, fill: 'forwards' });
    this.map.after(durationMs, () => el.remove());
  }

  #glide(durationMs: number, before: ReadonlyMap<string, Band>): void {
    cancelAnimationFrame(this.#frame);
    const [fromDiff, { diff }] = [this.#diff, this.map.layout];
    // Bands are turned as a whole; most of the time their thousands of pieces need no new outline.
    const isTurned = ({ from, to }: Piece): boolean =>
      Math.abs(to.x - diff - from.x + fromDiff) +
        Math.abs(to.dx - from.dx) +
        Math.abs(to.y - from.y) +
        Math.abs(to.dy - from.dy) <
      1e-9;
    const reshaped = [...this.#bands]
      .filter(([key, { pieces }]) => {
        const known = before.get(key)?.pieces;
        return (
          known?.length !== pieces.length ||
          !pieces.every((piece, at) => isTurned(piece) && piece.node.id === known[at]?.node.id)
        );
      })
      .map(([, band]) => band);
    const start = performance.now();
    const next = (): void => step(Math.min(1, (performance.now() - start) / durationMs));
    const step = (share: number): void => {
      const eased = easeCubicOut(share);
      this.#frame = share < 1 ? requestAnimationFrame(next) : 0;
      for (const piece of this.#pieces.values()) {
        piece.shown = share === 0 ? piece.from : share < 1 ? between(piece.from, piece.to, eased) : piece.to;
        piece.view?.place(piece.shown);
      }
      this.#diff = fromDiff + (diff - fromDiff) * eased;
      this.#bandSheet.setAttribute('transform', `rotate(${this.#diff * 360})`);
      for (const { path, ellipses, pieces } of reshaped) {
        const arcs = pieces.map(({ shown }) => ({ ...shown, x: shown.x - this.#diff }));
        const isHinted = !ellipses.hasAttribute('stroke');
        path.setAttribute('d', outlineOfMany(arcs, isHinted));
        if (!isHinted) ellipses.setAttribute('d', ellipsesOfMany(arcs));
      }
      this.el.classList.toggle('is-moving', share < 1);
    };
    step(durationMs ? 0 : 1);
  }
}
