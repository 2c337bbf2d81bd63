import { Emitter } from '../../../base/halvoran/emitter';
import type { PaperItem } from '../../../model/paper_item';
import type { Gesture } from '../../../tvl/layout/layout_manager';
import { type Arc, middleOf, nearestTurn, type Polar, polarOf } from '../../../tvl/radial/arcs';
import { buildRings, type RingNode } from '../../../tvl/radial/rings';
import type { RadialView } from '../radial';

export const MINIMUM_LEVELS_TO_DISPLAY = 3;

interface RingEvents {
  /** The rings have new angles or radii, or have turned. */
  layoutComplete: [run: { isAnimated: boolean }];
  'drag:start': [];
  'drag:end': [];
}

/** Knows the rings of one open map: what stands in the middle, how many levels show, and how far all is turned. */
export class RadialRotating extends Emitter<RingEvents> {
  /** The middle first, and each node before what is below it. */
  data: readonly RingNode[] = [];
  /** So many levels show in full, the middle included. */
  depthLimit: number;
  /** Of the whole map, the central idea included. */
  maxDepth = 1;
  rotatingMode = !matchMedia('(prefers-reduced-motion: reduce)').matches;
  /** In turns. It goes on counting, so that the rings always take the shorter way. */
  diff = 0;
  gesture: Gesture | undefined;
  #centreId: string | undefined;
  #byId = new Map<string, RingNode>();

  constructor(private readonly map: RadialView) {
    super();
    this.depthLimit = map.entityManager.user?.isRenderer() ? Infinity : MINIMUM_LEVELS_TO_DISPLAY;
  }

  get centre(): RingNode | undefined {
    return this.data[0];
  }

  getNodeById(id: string | null | undefined): RingNode | undefined {
    return id ? this.#byId.get(id) : undefined;
  }

  /** The first of the thin rings can still be selected. */
  getSelectable(item: PaperItem): RingNode | undefined {
    const node = this.getNodeById(item.id);
    return node && node.depth <= this.depthLimit ? node : undefined;
  }

  isHidden({ depth }: RingNode): boolean {
    return depth >= this.depthLimit;
  }

  /** Where the piece stands once the rings have turned. */
  turned({ x, dx, y, dy }: Arc): Arc {
    return { x: x + this.diff, dx, y, dy };
  }

  /** A point of the window, as it lies in the rings before they are turned. */
  polarAt(at: { clientX: number; clientY: number }): Polar {
    const { turn, radius } = polarOf(this.map.scroller.toMap(at));
    return { turn: turn - this.diff, radius };
  }

  /** Without a new middle the present one stays, as long as it is on the map. */
  buildRadial(centre?: PaperItem, isAnimated = true): void {
    const { paperItems } = this.map;
    const idea = this.map.getCentralIdea();
    if (!idea) return console.warn('PAPER: no radial roots available');
    const wanted = centre ?? paperItems.get(this.#centreId);
    const middle = wanted && paperItems.getParentIds(wanted).includes(idea.id) ? wanted : idea;
    const childrenOf = (id: string): readonly PaperItem[] => paperItems.childrenOf(id);
    let levels = 0;
    for (let level = [idea]; level.length; levels++) level = level.flatMap(({ id }) => childrenOf(id));
    this.maxDepth = levels;
    this.depthLimit = Math.max(MINIMUM_LEVELS_TO_DISPLAY, Math.min(this.depthLimit, this.maxDepth));
    this.#centreId = middle.id;
    this.data = buildRings(middle, childrenOf, this.depthLimit);
    this.#byId = new Map(this.data.map((node) => [node.id, node]));
    this.turn(isAnimated);
  }

  /** Brings the one selected branch to twelve o'clock. */
  turn(isAnimated = true): void {
    const [item, another] = this.map.getSelectionModels();
    const node = another ? undefined : this.getNodeById(item?.id);
    if (!this.rotatingMode) this.diff = nearestTurn(0, this.diff);
    else if (node?.parent && !this.gesture) this.diff = nearestTurn(-middleOf(node), this.diff);
    this.trigger('layoutComplete', { isAnimated });
  }

  /** The rings hold still until it ends. */
  startGesture(gesture: Gesture): void {
    this.gesture = gesture;
    this.trigger('drag:start');
  }

  endGesture(): void {
    this.gesture = undefined;
    this.trigger('drag:end');
  }
}
