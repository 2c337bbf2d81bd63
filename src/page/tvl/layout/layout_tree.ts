import { isLeftSide } from '../../../shared/derive/branch_order';
import { isEqual } from '../../../shared/json';
import { drawOrMark } from '../../base/draw_or_mark';
import type { EntityStore } from '../../collection/entities';
import type { Paper } from '../../model/paper';
import type { PaperItem } from '../../model/paper_item';
import type { BranchShape } from '../renderer/shape/branch_shape';
import { BranchShapeCalculator } from '../renderer/shape/calculator/branch_shape_calculator';
import { getBranchThicknessForDepth } from '../renderer/shape/calculator/branch_thickness';
import type { StyleManager } from '../styles/style_manager';
import { basicRoom, fitBox, sizeOfMark } from './box_size';
import { paragraphsOf } from './label';
import { levelPart } from './reach';
import { LayoutTreeNode, type Room, withAllBelow } from './tree_node';

export interface TreeOptions {
  entityManager: EntityStore;
  paper: Paper;
  styleManager: StyleManager;
}

/** What an update finds out about a node on its way out. */
interface Visit {
  node: LayoutTreeNode;
  /** All below it is read anew, too. */
  isForced: boolean;
  isRead: boolean;
  children: LayoutTreeNode[];
}

/** Mirrors the items of a map in nodes, each styled and measured. Only what was reported as changed is read again. */
export class LayoutTree {
  root: LayoutTreeNode | undefined;
  readonly floating = new Set<LayoutTreeNode>();
  readonly nodes = new Map<string, LayoutTreeNode>();
  /** Those who draw more than text on an item ask for room here. */
  readonly measurers: ((node: LayoutTreeNode, room: Room) => void)[] = [];
  /** Items that are open although everything else is folded; none while the stored folds count. */
  opened: Set<string> | undefined;
  readonly #options: TreeOptions;
  #isAllStale = true;
  #areRootsStale = true;
  #dropped: LayoutTreeNode[] = [];

  constructor(options: TreeOptions) {
    this.#options = options;
  }

  invalidateAll(): void {
    this.#isAllStale = true;
    this.#areRootsStale = true;
  }

  /** The item came, changed or went. */
  invalidate(item: PaperItem): void {
    const node = this.nodes.get(item.id);
    const type = item.getType();
    if (type === 'mainidea' || type === 'floatingidea') this.#areRootsStale ||= !node || !this.#isOnMap(item);
    if (node) {
      node.isStale = true;
      markDirty(node);
    }
    markDirty(this.nodes.get(item.getParentId() ?? ''));
  }

  update(): void {
    if (this.#areRootsStale) this.#findRoots();
    const isAllStale = this.#isAllStale;
    this.#isAllStale = this.#areRootsStale = false;
    for (const node of this.root ? [this.root, ...this.floating] : this.floating) {
      if (isAllStale || node.isDirty) this.#update(node, isAllStale);
    }
    // One that another branch has taken on has a parent again.
    for (const node of this.#dropped.splice(0)) if (!node.parent) this.#forget(node);
  }

  #isOnMap(item: PaperItem): boolean {
    const { entityManager, paper } = this.#options;
    return entityManager.getCollection('PAPER_ITEM').get(item.id) === item && item.getPaperId() === paper.id;
  }

  #findRoots(): void {
    const { entityManager, paper } = this.#options;
    const items = entityManager.getCollection('PAPER_ITEM').filterByPaperId(paper.id);
    const [idea, another] = items.filterByType('mainidea').models;
    if (another) console.warn('LAYOUT: Too many main ideas, only using first');
    const before = [this.root, ...this.floating];
    this.root = idea && this.#nodeFor(idea);
    this.floating.clear();
    for (const item of paper.isCaptureTheme() ? [] : items.filterByType('floatingidea'))
      this.floating.add(this.#nodeFor(item));
    for (const node of before) if (node && node !== this.root && !this.floating.has(node)) this.#dropped.push(node);
  }

  #nodeFor(item: PaperItem): LayoutTreeNode {
    const known = this.nodes.get(item.id);
    if (known?.model === item) return known;
    const node = new LayoutTreeNode(item, this.#calculateShape);
    node.isOneSided = this.#options.paper.isCaptureTheme();
    this.nodes.set(item.id, node);
    return node;
  }

  #forget(top: LayoutTreeNode): void {
    for (const node of withAllBelow(top, (one) => one.allChildren.filter(({ parent }) => parent === one))) {
      if (this.nodes.get(node.id) === node) this.nodes.delete(node.id);
      delete node.model.marks.depth;
    }
  }

  /** From the branch outwards what has changed is read, and then counted from the ends inwards. */
  #update(top: LayoutTreeNode, isForced: boolean): void {
    const visits: Visit[] = [{ node: top, isForced, isRead: isForced || top.isStale, children: [] }];
    // The list grows as it is gone through.
    for (const visit of visits) this.#visit(visit, visits);
    for (const visit of visits.reverse()) this.#finish(visit);
  }

  #visit({ node, isForced, isRead, children }: Visit, visits: Visit[]): void {
    const { parent, depth } = node;
    const isRestyled = isRead && this.#read(node);
    const items = this.floating.has(node)
      ? []
      : this.#options.entityManager.getCollection('PAPER_ITEM').childrenOf(node.id);
    for (const item of items) {
      if (!item.isNode()) continue;
      const child = this.#nodeFor(item);
      const isNew = child.parent !== node;
      child.parent = node;
      const childDepth = parent ? depth + Math.sign(depth) : !node.isOneSided && isLeftSide(child.place.x) ? -1 : 1;
      const hasMoved = isNew || child.depth !== childDepth;
      // A main branch without a number of its own takes its colour by its place among its siblings.
      const mayDiffer = !parent && item.getCreationIndex() === null;
      child.isStale ||= hasMoved || isRestyled || mayDiffer;
      child.depth = childDepth;
      children.push(child);
      const isChildForced = isForced || hasMoved;
      if (isChildForced || child.isStale || child.isDirty)
        visits.push({ node: child, isForced: isChildForced, isRead: isChildForced || child.isStale, children: [] });
    }
  }

  #finish({ node, isRead, children }: Visit): void {
    const { paper } = this.#options;
    const { model, parent, depth, allChildren: before } = node;
    node.descendants = children.reduce((sum, child) => sum + 1 + child.descendants, 0);
    const kept = before.length ? new Set(children) : undefined;
    for (const child of before) {
      if (child.parent !== node || kept?.has(child)) continue;
      child.parent = undefined;
      this.#dropped.push(child);
    }
    // The right side of the central idea comes first.
    node.allChildren = parent ? children : children.sort((a, b) => b.depth - a.depth);
    if (children.length > 1) warnOfListPositions(node);
    const isClosed = this.opened ? !this.opened.has(node.id) : model.isCollapsed();
    const wasFolded = node.isFolded;
    node.isFolded = isClosed && parent !== undefined && children.length > 0;
    if (node.isFolded) for (const child of children) child.reset();
    const [thickness, level, isLeaf] = [paper.getBranchThickness(), Math.abs(depth) - 1, !children.length];
    node.startThickness = parent ? getBranchThicknessForDepth(thickness, level, true, isLeaf) : 0;
    node.endThickness = parent ? getBranchThicknessForDepth(thickness, level, false, isLeaf) : 0;
    node.isStale = node.isDirty = false;
    node.outline = undefined;
    node.stem = 0;
    // A branch looks the same whatever happens further out, unless it counts what is folded away, as the central idea does.
    if (isRead || !parent || wasFolded || node.isFolded || children.length !== before.length) node.revision++;
  }

  #read(node: LayoutTreeNode): boolean {
    const measure = (): boolean => {
      node.isUnshown = false;
      return this.#measure(node);
    };
    const mark = (text: string): boolean => {
      Object.assign(node, { isUnshown: true, organic: false, ...sizeOfMark(text) });
      return true;
    };
    return drawOrMark(node.model, measure, mark);
  }

  /** Answers whether something has changed that its children take their look from. */
  #measure(node: LayoutTreeNode): boolean {
    const { entityManager, paper, styleManager } = this.#options;
    const { model, depth } = node;
    const [before, colourBefore] = [model.styleProps, node.lineColour];
    model.marks.depth = depth;
    styleManager.applyStyleToElement(model, true);
    node.reset();
    node.organic = node.parent !== undefined && paper.isOrganicTheme() && (model.getBoxShape() ?? 'none') === 'none';
    node.organic &&= !model.hasTasksAndBoardSupportsTaskBarV2(entityManager);
    const room = basicRoom(node);
    for (const measure of this.measurers) measure(node, room);
    node.room = room;
    const level = paper.getLevelWidths()[depth] ?? styleManager.getLevelWidthForStyle(depth);
    fitBox(node, paragraphsOf(model, paper, entityManager, node.preview), level, paper);
    node.lineColour = model.getEdgeEndColour();
    return node.lineColour !== colourBefore || (before !== model.styleProps && !isEqual(before, model.styleProps));
  }

  readonly #calculateShape = (node: LayoutTreeNode, isAtRest = false): BranchShape | undefined =>
    drawOrMark(
      node.model,
      () => this.#shapeOf(node, isAtRest),
      () => undefined,
    );

  #shapeOf(node: LayoutTreeNode, isAtRest: boolean): BranchShape | undefined {
    const { entityManager, paper } = this.#options;
    const { parent, model, width, allChildren, startThickness, endThickness } = node;
    if (!parent || !Number.isFinite(node.x)) return undefined;
    const [before, shift] = isAtRest ? [atRest, atRest] : [parent, node];
    const start = { x: parent.x + before.shiftX, y: parent.y + before.shiftY };
    // A tapered line is an outline, and one that is dragged back over the stem has no use for it.
    const isBeyond = Math.sign(parent.stem) * (node.cx + shift.shiftX - start.x - parent.stem) > width / 2;
    const stem = isBeyond && model.getEdgeShape() !== 'tapered' ? parent.stem : 0;
    const from = { x: start.x + stem, y: start.y };
    // A box that is dragged past its parent keeps its place under the hand: the line then meets its other side.
    const centre = node.cx + shift.shiftX;
    const x = centre + (centre > from.x ? width : -width) / 2;
    const textMetrics = node.organic ? [{ width: node.label.width + 2, height: node.label.height }] : null;
    const y = node.y + shift.shiftY;
    const level = paper.isOrganicTheme() ? levelPart(node, Math.abs(x - start.x), y - start.y) : 0;
    const end = { x, y, width, model, children: allChildren, textMetrics, level };
    const shape = BranchShapeCalculator.calculate(
      entityManager,
      { ...end, startThickness, endThickness },
      // A sticker does not fill its box: the lines begin behind it.
      {
        ...from,
        width: parent.model.has('sticker') && !node.organic ? parent.width / 2 : parent.width,
        height: parent.height,
        corner: parent.model.getBoxShape() === 'stadium' ? Math.min(parent.width, parent.height) / 2 : 0,
        depth: parent.depth,
      },
      paper.isOrganicTheme(),
      paper.areControlPointsEnabled(),
      paper.getBranchThickness(),
    );
    if (stem) shape.branchPath = [start, ...(shape.branchPath ?? [])];
    return shape;
  }
}

const atRest = { shiftX: 0, shiftY: 0 };

function markDirty(from: LayoutTreeNode | undefined): void {
  for (let node = from; node && !node.isDirty; node = node.parent) node.isDirty = true;
}

const warned = new WeakSet<LayoutTreeNode>();

/** Once for each parent of children whose list positions don't tell their order. */
function warnOfListPositions(node: LayoutTreeNode): void {
  const { allChildren } = node;
  const positionAt = (at: number): number | null | undefined => allChildren[at]?.model.getListPosition();
  const at = allChildren.findIndex(
    (_, index) => (positionAt(index) ?? positionAt(index + 1)) === positionAt(index + 1),
  );
  if (at < 0 || warned.has(node)) return;
  warned.add(node);
  const isInvalid = typeof positionAt(at) !== 'number';
  console.warn(
    isInvalid ? 'LM: model item has invalid list positions' : 'LM: list positions colliding with next',
    allChildren[at]?.id,
  );
  console.warn('LM: list position reordering required');
}
