import type { Point } from '../../../shared/protocol/fields/entries';
import type { LayoutType } from '../../../shared/protocol/fields/paper';
import type { RichTextDocument } from '../../../shared/protocol/fields/paper_item';
import { Styles } from '../../../shared/protocol/map_styles';
import { Emitter } from '../../base/halvoran/emitter';
import { settle } from '../../base/halvoran/settle';
import type { PaperItem } from '../../model/paper_item';
import { Rectangle } from '../renderer/shape/core/rectangle';
import { labelOnOneLine, paragraphsOf } from './label';
import { LayoutTree, type TreeOptions } from './layout_tree';
import { type Column, computeLayout } from './split_tree_layout';
import { type LayoutTreeNode, type Room, withAllBelow } from './tree_node';

export interface LayoutOptions {
  animate?: boolean;
  /** Counts for this run in place of the map's. */
  layoutType?: LayoutType;
  /** Without a word, what the person works on stays in sight. */
  hold?: Hold | undefined;
}

/**
 * What others change leaves what the person works on "still", where it is in the window; all else moves around it. What they have put
 * elsewhere themselves is "free" to go there.
 */
export type Hold = 'still' | 'free';

/** Something that a person does with the pointer on an item. */
export interface Gesture {
  kind: 'drag' | 'draw' | 'shape';
  item: PaperItem;
  /** The item, or one above it, has been removed; for a drag also one below it. */
  cancel: () => void;
}

export interface LayoutEvents {
  /** All stands as the last layout has left it. */
  layoutBegins: [];
  /** The nodes stand at their new places; `shiftX` and `shiftY` lead back to where those that glide were seen. */
  layoutComplete: [run: { isAnimated: boolean; hold: Hold | undefined }];
  'drag:start': [];
  'drag:end': [];
  'draw:start': [];
  'draw:end': [];
}

/** Larger maps jump into place. */
const mostAnimatedItems = 200;
const [levelSpacing, directionStyleSpacing, captureSpacing] = [120, 130, 70];

/** The layout engine of one open map: knows where everything stands, and works it out anew for what has changed. */
export class LayoutManager extends Emitter<LayoutEvents> {
  /** The central idea with all that is not folded away, parents first, and then the floating ideas. */
  visibleNodes: readonly LayoutTreeNode[] = [];
  mapBounds = new Rectangle();
  /** By signed depth; organic maps have none. */
  columns: ReadonlyMap<number, Column> = new Map();
  gesture: Gesture | undefined;
  /** What is dragged or drawn from, until others' changes, which have waited for its end, are laid out. */
  inHand: PaperItem | undefined;
  firstLayout = true;
  #held: readonly LayoutTreeNode[] = [];
  readonly #options: TreeOptions;
  readonly #tree: LayoutTree;
  /** What has changed during a gesture. */
  readonly #waiting = new Set<PaperItem>();
  #lastType: LayoutType | undefined;
  readonly #isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;

  constructor(options: TreeOptions) {
    super();
    this.#options = options;
    this.#tree = new LayoutTree(options);
  }

  get node(): LayoutTreeNode | undefined {
    return this.#tree.root;
  }

  // Changes

  /**
   * The item came, changed or went: the next layout reads it again. To be called also for what takes its look from that item: a view is
   * drawn anew only when the `revision` of its node has risen.
   */
  invalidate(item: PaperItem): void {
    // Some gestures lay the map out as they go, for their own item alone.
    if (this.gesture && item !== this.gesture.item) this.#waiting.add(item);
    else this.#tree.invalidate(item);
  }

  invalidateAll(): void {
    this.#tree.invalidateAll();
  }

  addMeasurer(measure: (node: LayoutTreeNode, room: Room) => void): void {
    this.#tree.measurers.push(measure);
    this.invalidateAll();
  }

  /** The item takes the room of what is being typed; without a document that of its own text again. */
  previewLabel(item: PaperItem, document: RichTextDocument | undefined): void {
    const node = this.lookupNode(item.id, true);
    if (node) node.preview = document;
    this.invalidate(item);
  }

  /** Until the next call, these items count as standing where they are seen now: a new branch among them waits for its text. */
  hold(items: readonly PaperItem[]): void {
    for (const node of this.#held) node.held = undefined;
    this.#held = items.flatMap((item) => this.lookupNode(item.id) ?? []);
    for (const node of this.#held) {
      const to = node.seenPlace;
      node.held = to && { from: node.model.get('relative'), to };
    }
  }

  /** Auto-Focus: every branch but these is folded, whatever is stored. Without a list the stored folds count again. */
  setOpened(ids: ReadonlySet<string> | undefined): void {
    const before = this.#tree.opened;
    this.#tree.opened = ids && new Set(ids);
    if (!before || !ids) return this.invalidateAll();
    for (const id of [...before, ...ids]) {
      const node = before.has(id) === ids.has(id) ? undefined : this.lookupNode(id, true);
      if (node) this.invalidate(node.model);
    }
  }

  get opened(): ReadonlySet<string> | undefined {
    return this.#tree.opened;
  }

  // The layout

  performLayout({ animate = true, layoutType, hold }: LayoutOptions = {}): void {
    const { paper } = this.#options;
    this.trigger('layoutBegins');
    const isOrganic = paper.isOrganicTheme();
    const type = layoutType ?? (isOrganic ? paper.getLayoutType() : 'FULL');
    if (type !== this.#lastType || layoutType) this.invalidateAll();
    this.#lastType = type;
    this.#tree.update();
    const { root, floating, opened } = this.#tree;
    if (!root) return console.warn('LAYOUT: No model available');
    const spacing =
      paper.getThemeId() === Styles.direction ? directionStyleSpacing : root.isOneSided ? captureSpacing : levelSpacing;
    this.columns = computeLayout(root, { type, isOrganic, levelSpacing: spacing });

    const isSmall = (opened ? this.visibleNodes.length : this.#tree.nodes.size) < mostAnimatedItems;
    const isAnimated = animate && isSmall && !this.firstLayout && !this.#isCalm;
    const visible: LayoutTreeNode[] = [];
    settle(() => {
      for (const top of [root, ...floating]) {
        for (const node of withAllBelow(top, ({ allChildren }) => allChildren)) {
          this.#position(node, isAnimated);
          if (!node.isHidden) visible.push(node);
        }
      }
    });
    this.visibleNodes = visible;
    this.mapBounds = boundsOf(visible);
    this.firstLayout = false;
    this.trigger('layoutComplete', { isAnimated, hold });
    if (!this.gesture) this.inHand = undefined;
  }

  #position(node: LayoutTreeNode, isAnimated: boolean): void {
    const { parent, model } = node;
    const isHidden = parent !== undefined && (parent.isHidden || parent.isFolded);
    const x = (parent?.x ?? 0) + node.dx;
    const y = (parent?.y ?? 0) + node.dy;
    const glides = isAnimated && !isHidden && !node.isHidden && Number.isFinite(node.x);
    // What appears goes along with its parent.
    // A box that grows with each letter must not wobble.
    node.shiftX = glides && !node.preview ? node.x + node.shiftX - x : (parent?.shiftX ?? 0);
    node.shiftY = glides ? node.y + node.shiftY - y : (parent?.shiftY ?? 0);
    node.x = x;
    node.y = y;
    node.isHidden = model.marks.collapsed = isHidden;
  }

  // Gestures

  /** The map's own layouts wait until it ends. */
  startGesture(gesture: Gesture): void {
    this.endGesture();
    this.gesture = gesture;
    if (gesture.kind !== 'shape') this.inHand = gesture.item;
    this.trigger(gesture.kind === 'draw' ? 'draw:start' : 'drag:start');
  }

  endGesture(): void {
    const { gesture } = this;
    this.gesture = undefined;
    for (const item of this.#waiting) this.#tree.invalidate(item);
    this.#waiting.clear();
    if (gesture) this.trigger(gesture.kind === 'draw' ? 'draw:end' : 'drag:end');
  }

  /** Ends the gesture that has lost an item. */
  processRemove(item: PaperItem): void {
    const { gesture } = this;
    const [gone, held] = [this.lookupNode(item.id, true), this.lookupNode(gesture?.item.id, true)];
    this.invalidate(item);
    const isLost = gone && held && (held.isWithin(gone) || (this.isDragging() && gone.isWithin(held)));
    if (!gesture || !(gesture.item === item || isLost)) return;
    gesture.cancel();
    if (this.gesture === gesture) this.endGesture();
  }

  isDragging(): boolean {
    return this.gesture?.kind === 'drag';
  }

  isDrawing(): boolean {
    return this.gesture?.kind === 'draw';
  }

  isBusy(): boolean {
    return this.gesture !== undefined;
  }

  // Questions

  lookupNode(id: string | null | undefined, checkCollapsed = false): LayoutTreeNode | undefined {
    const node = id ? this.#tree.nodes.get(id) : undefined;
    return node?.isHidden && !checkCollapsed ? undefined : node;
  }

  /** From its parent, as the person sees it. */
  placeOf(item: PaperItem): Point | undefined {
    return this.lookupNode(item.id)?.seenPlace;
  }

  /** Whether the item's children are folded away, by hand or by Auto-Focus. */
  isCollapsed(id: string): boolean {
    return this.lookupNode(id, true)?.isFolded ?? false;
  }

  /** The node and what is below it, parents first. */
  flattenTree(top: LayoutTreeNode, checkCollapsed = false): LayoutTreeNode[] {
    return withAllBelow(top, (node) => (checkCollapsed ? node.allChildren : node.children));
  }

  /** The idea or branch at a point, but for the excluded one, its parent and what is below it. Floating ideas come last. */
  nearest(x: number, y: number, exclude?: LayoutTreeNode): LayoutTreeNode | undefined {
    return this.visibleNodes.find(
      (node) => isAt(node, x, y) && !(exclude && (node === exclude.parent || node.isWithin(exclude))),
    );
  }

  /** The box; of an organic branch the area of its label and picture up to its end. */
  getBoundsForNode(node: LayoutTreeNode): Rectangle {
    if (!node.organic) return new Rectangle(node.left, node.top, node.width, node.height);
    const shape = node.restingShape;
    const bounds = new Rectangle(node.x, node.y);
    bounds.add(shape?.getLabelBounds());
    bounds.add(shape?.getImageHitBounds());
    return bounds;
  }

  /** The sizes of the runs of an item's text on one line; none for a blank text. */
  getTextDimensions(item: PaperItem): { width: number; height: number }[] {
    const { paper, entityManager } = this.#options;
    const { lines, height } = labelOnOneLine(paragraphsOf(item, paper, entityManager));
    return lines[0]?.spans.map(({ width }) => ({ width, height })) ?? [];
  }
}

/** Around the end of an organic branch a drop counts as on it. */
const [organicHitWidth, organicHitHeight] = [100, 50];
/** No line strays further than this from the rectangle of its ends, unless it was bent by hand. */
const lineReach = 30;

function isAt(node: LayoutTreeNode, x: number, y: number): boolean {
  const { parent, organic } = node;
  const [width, height] = organic ? [organicHitWidth, organicHitHeight] : [node.width, node.height];
  const left = organic && node.right ? node.x - width : node.left;
  if (x >= left && x <= left + width && Math.abs(y - node.y) <= height / 2) return true;
  if (!organic || !parent) return false;
  const isBetween = (at: number, a: number, b: number): boolean =>
    at >= Math.min(a, b) - lineReach && at <= Math.max(a, b) + lineReach;
  const isNear = node.model.has('controlPoints') || (isBetween(x, node.x, parent.x) && isBetween(y, node.y, parent.y));
  const shape = isNear ? node.branchShape : undefined;
  return shape !== undefined && (shape.pointIntersectsPath(x, y) || shape.getLabelBounds()?.contains(x, y) === true);
}

function boundsOf(nodes: readonly LayoutTreeNode[]): Rectangle {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  const extras = new Rectangle();
  for (const node of nodes) {
    left = Math.min(left, node.left);
    right = Math.max(right, node.left + node.width);
    top = Math.min(top, node.top - node.room.above - (node.organic ? node.label.height / 2 : 0));
    bottom = Math.max(bottom, node.top + node.height + node.room.below);
    if (node.organic && node.model.hasCoverImage()) extras.add(node.restingShape?.getImageHitBounds());
    if (node.model.has('controlPoints'))
      for (const point of node.restingShape?.guidePoints ?? []) extras.addPoint(point);
  }
  const bounds = new Rectangle(left, top, right - left, bottom - top);
  bounds.add(extras);
  return bounds;
}
