import { isEqual } from '../../../shared/json';
import type { Point } from '../../../shared/protocol/fields/entries';
import type { RichTextDocument } from '../../../shared/protocol/fields/paper_item';
import type { PaperItem } from '../../model/paper_item';
import type { BranchShape } from '../renderer/shape/branch_shape';
import { type Label, noLabel } from './label';
import type { Outline } from './outline';

/** What an item needs besides its text, in map units. */
export interface Room {
  /** Between the edges of the box and the text. */
  top: number;
  right: number;
  bottom: number;
  left: number;
  minWidth: number;
  minHeight: number;
  /** Kept free above and below the box, or the line of an organic branch. */
  above: number;
  below: number;
  /** So much of `bottom` is a list of tasks. A box with one, even a folded one, is as high as its content. */
  list?: number;
  /** Stands above the end of an organic line, or where somebody has put it: then it needs no room. */
  picture?: { width: number; height: number; isPlaced: boolean };
  /** The edges are at least these parts of the box: it is a picture that stretches with its text. */
  rim?: { side: number; top: number; bottom: number };
}

export const noRoom: Readonly<Room> = {
  top: 0,
  right: 0,
  bottom: 0,
  left: 0,
  minWidth: 0,
  minHeight: 0,
  above: 0,
  below: 0,
};

type ShapeCalculator = (node: LayoutTreeNode, isAtRest?: boolean) => BranchShape | undefined;

const noNodes: readonly LayoutTreeNode[] = [];

/** Where one central idea, branch or floating idea stands and how large it is. It lives as long as its item is on the map. */
export class LayoutTreeNode {
  readonly id: string;
  parent: LayoutTreeNode | undefined;
  /** In the order in which they are shown, those in a fold included. */
  allChildren: readonly LayoutTreeNode[] = noNodes;
  /** How many items stand below it. */
  descendants = 0;
  /** Its own children are folded away. */
  isFolded = false;
  /** It lies in the fold of an ancestor. */
  isHidden = false;
  /** Levels from the central idea, negative on its left. */
  depth = 0;
  /** It belongs to a capture map: all branches stand on the right, whatever places are stored, and leave those alone. */
  isOneSided = false;

  /** The outer end of a branch at mid-height; the centre of an idea. Not a number before the first layout. */
  x = Number.NaN;
  y = Number.NaN;
  /** From the place of the parent, as it is seen: where the record has it, and what that needs in room. Nothing stores this by itself. */
  dx = 0;
  dy = 0;
  /** While a new branch waits for its text, those beside it count as standing where they were seen when it came. */
  held: { from: Point | null; to: Point } | undefined;
  /** In a column that is wider than its box, the lines to its children run straight for so long: they fork beyond the wider ones. */
  stem = 0;
  /** How far from its place it is shown at the moment, while it is dragged or glides. */
  shiftX = 0;
  shiftY = 0;
  /** A branch without a box has the width 1. */
  width = 0;
  height = 0;
  room = noRoom;
  /** Its text runs along its line. */
  organic = false;
  label: Label = noLabel;
  /** Its item can't be measured: it is a box that says so. */
  isUnshown = false;
  /** What is being typed in place of its text. */
  preview: RichTextDocument | undefined;
  /** At the outer end. */
  lineColour: string | undefined;
  startThickness = 0;
  endThickness = 0;

  /** Grows whenever it may look different. */
  revision = 0;
  /** Its item has changed since the last layout. */
  isStale = true;
  /** It is stale, or something below it is. */
  isDirty = true;
  /** Of everything that shows from here on; none while that has to be arranged anew. */
  outline: Outline | undefined;

  readonly #calculateShape: ShapeCalculator;
  #shape: BranchShape | undefined;
  #shapeKey = '';
  #start: Point | null = null;

  constructor(
    readonly model: PaperItem,
    calculateShape: ShapeCalculator,
  ) {
    this.id = model.id;
    this.#calculateShape = calculateShape;
  }

  /** From its parent, as the record has it. Every layout starts from here. */
  get place(): Point {
    const { held, parent, model } = this;
    const stored = model.get('relative');
    if (held && isEqual(held.from, stored)) return held.to;
    if (stored || !parent) {
      const { x, y } = finite(stored ?? model.get('position'));
      // Nobody has chosen a side for it.
      return { x: x || !parent?.parent ? x : Math.sign(parent.depth), y };
    }
    const [own, from] = [model.get('position'), placeOnMap(parent)];
    return finite({ x: own.x - from.x, y: own.y - from.y });
  }

  /** Puts it where its record has it. */
  reset(): void {
    const { x, y } = this.place;
    this.dx = x;
    this.dy = y;
    this.#start = this.model.get('relative');
  }

  /** From its parent, as it is seen among its siblings; none if it was put elsewhere since. */
  get seenPlace(): Point | undefined {
    const { held, model, parent } = this;
    if (!parent || parent.id !== model.getParentId() || model.get('relative') !== this.#start) return undefined;
    return held || model.marks.localAdd ? this.place : { x: this.dx, y: this.dy };
  }

  /** Since the last layout somebody has put it elsewhere. What only makes room is stored where it is seen. */
  get hasBeenPut(): boolean {
    const { model, parent, dx, dy } = this;
    const to = model.get('relative');
    const isSame = isEqual(to, this.#start) || isEqual(to, { x: dx, y: dy });
    return !isSame || (parent !== undefined && parent.id !== model.getParentId());
  }

  get children(): readonly LayoutTreeNode[] {
    return this.isFolded ? noNodes : this.allChildren;
  }

  /** It lies to the right of its parent. */
  get right(): boolean {
    return this.parent !== undefined && this.dx > 0;
  }

  get left(): number {
    if (!this.parent) return this.x - this.width / 2;
    return this.dx > 0 ? this.x - this.width : this.x;
  }

  get top(): number {
    return this.y - this.height / 2;
  }

  get cx(): number {
    return this.left + this.width / 2;
  }

  get cy(): number {
    return this.y;
  }

  /** Stays the same as long as its line is at most moved as a whole. */
  get lineForm(): string {
    const { parent = this } = this;
    const [dx, dy] = [this.dx + (this.shiftX - parent.shiftX), this.dy + (this.shiftY - parent.shiftY)];
    return `${this.revision} ${dx} ${dy} ${parent.width} ${parent.height} ${parent.stem}`;
  }

  /** The line from its parent as it is shown, worked out when somebody asks. */
  get branchShape(): BranchShape | undefined {
    const key = `${this.lineForm} ${this.x + this.shiftX} ${this.y + this.shiftY}`;
    if (key !== this.#shapeKey) this.#shape = this.#calculateShape(this);
    this.#shapeKey = key;
    return this.#shape;
  }

  /** The line from its parent once nothing glides any more. */
  get restingShape(): BranchShape | undefined {
    const isAtRest = !this.shiftX && !this.shiftY && !this.parent?.shiftX && !this.parent?.shiftY;
    return isAtRest ? this.branchShape : this.#calculateShape(this, true);
  }

  /** Whether it is the other one or stands below it. */
  isWithin(other: LayoutTreeNode): boolean {
    let { parent } = this;
    while (parent && parent !== other) ({ parent } = parent);
    return this === other || parent === other;
  }
}

const finite = ({ x, y }: Point): Point => ({ x: Number.isFinite(x) ? x : 0, y: Number.isFinite(y) ? y : 0 });

/** Older records hold where a branch stands on the map, and not from its parent. */
function placeOnMap(from: LayoutTreeNode): Point {
  let [x, y] = [0, 0];
  for (let node: LayoutTreeNode | undefined = from; node; node = node.parent) {
    const { relative, position } = node.model.attributes;
    const place = relative ?? position;
    x += place.x;
    y += place.y;
    if (!relative) break;
  }
  return { x, y };
}

/** The node and what is below it, parents first. No call for each level: there may be thousands. */
export function withAllBelow(
  top: LayoutTreeNode,
  childrenOf: (node: LayoutTreeNode) => readonly LayoutTreeNode[],
): LayoutTreeNode[] {
  const list: LayoutTreeNode[] = [];
  const waiting = [top];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    list.push(node);
    const children = childrenOf(node);
    for (let at = children.length - 1; at >= 0; at--) {
      const child = children[at];
      if (child) waiting.push(child);
    }
  }
  return list;
}
