import type { LayoutType } from '../../../shared/protocol/fields/paper';
import { Outline, stack } from './outline';
import { pictureLift, pictureOverhang } from '../renderer/shape/calculator/image_bounds';
import { hasLongName, levelPart, neededReach, usualBend } from './reach';
import { type LayoutTreeNode, withAllBelow } from './tree_node';

export interface LayoutRules {
  /** "FULL" places every branch, "PARTIAL" only moves apart what overlaps, "NONE" moves nothing. */
  type: LayoutType;
  isOrganic: boolean;
  /** Between the columns of two levels. */
  levelSpacing: number;
}

/** Where the boxes of one level stand. */
export interface Column {
  left: number;
  right: number;
}

const nodeSpacing = 13;
const treeSpacing = 17;
const collisionPad = 3;
const [twigSpacing, boughSpacing] = [20, 34];
/**
 * Organic branches that were placed by hand may come this close; cleaned up, they get more air. The lines of main branches are thick where
 * names begin, and long names begin where lines still run close together.
 */
const leastGaps = { twig: { usual: collisionPad, long: 16 }, main: { usual: 22, long: boughSpacing } };
/** What an organic branch is longer than its text or its box. */
const organicSpacing = 75;
const emptyLabelWidth = 100;
/** Where siblings cannot help meeting. */
const forkPart = 0.2;
/** Their lines may lead up or down there without counting: pictures keep away from forks. */
const forkWidth = 40;
/** From the end of a steep line to its text. */
const nameInset = 30;
/** Not further than this from the height of its parent, a branch lies in the way of the lines above and below it. */
const levelHeight = 10;
const [usualHeight, mostExcessHeight] = [42, 200];
/** Organic maps have no levels: their outlines are kept in strips of this width, as far as a map can sensibly reach. */
const stripWidth = 30;
const mostStrips = 1500;
/** Whatever moves out may push others up or down, which then need more room: mostly none do. */
const mostRounds = 20;

/**
 * Places the branches to the left and right of the central idea so that no two subtrees overlap. Only subtrees without an outline
 * are arranged anew. It writes each branch's `dx` and `dy` and answers the columns of the levels, by signed depth.
 */
export function computeLayout(root: LayoutTreeNode, rules: LayoutRules): Map<number, Column> {
  if (rules.type === 'NONE') return new Map();
  const isInColumns = rules.type === 'FULL' && !rules.isOrganic;
  if (isInColumns) {
    stackInColumns(root);
    return placeColumns(root, rules.levelSpacing);
  }
  grow(root, rules.type === 'FULL');
  return new Map();
}

const bySide = (nodes: readonly LayoutTreeNode[], isRight: (node: LayoutTreeNode) => boolean): LayoutTreeNode[][] => [
  nodes.filter(isRight),
  nodes.filter((node) => !isRight(node)),
];

const hasSubtrees = (nodes: readonly LayoutTreeNode[]): boolean => nodes.some(({ children }) => children.length > 0);

const outlinesOf = (nodes: readonly LayoutTreeNode[]): Outline[] =>
  nodes.map(({ outline }) => outline ?? new Outline());

function settleChildren(
  outline: Outline,
  children: readonly LayoutTreeNode[],
  outlines: readonly Outline[],
  heights: readonly number[],
): void {
  for (const [index, child] of children.entries()) {
    child.dy = heights[index] ?? 0;
    outline.add(outlines[index] ?? new Outline(), child.dy);
  }
}

// Tree styles

function stackInColumns(root: LayoutTreeNode): void {
  const isKept = ({ outline }: LayoutTreeNode): boolean => outline !== undefined;
  const all = withAllBelow(root, (node) => (isKept(node) ? [] : node.children));
  for (const node of all.reverse()) node.outline ??= stackChildren(node);
}

/** Their outlines are there. */
function stackChildren(node: LayoutTreeNode): Outline {
  const outline = new Outline();
  const { depth, height, room, children } = node;
  // With all levels in one column, each subtree has a band of the map to itself.
  const column = node.isOneSided ? 0 : depth;
  outline.cover(column, column, -height / 2 - room.above, height / 2 + room.below);
  if (!children.length) return outline;
  for (const side of node.parent ? [children] : bySide(children, (child) => child.depth > 0)) {
    const outlines = outlinesOf(side);
    settleChildren(outline, side, outlines, stack(outlines, hasSubtrees(side) ? treeSpacing : nodeSpacing));
  }
  return outline;
}

function placeColumns(root: LayoutTreeNode, spacing: number): Map<number, Column> {
  const columns = new Map<number, Column>();
  for (const side of [1, -1]) {
    let level = root.children.filter(({ depth }) => depth === side);
    // Both count outwards from the centre.
    let inner = root.width / 2 + spacing;
    let innerBefore = 0;
    for (let depth = side; level.length; depth += side) {
      const below: LayoutTreeNode[] = [];
      let width = 0;
      for (const node of level) {
        const parentEnd = node.parent?.parent ? innerBefore + node.parent.width : 0;
        node.dx = side * (inner + node.width - parentEnd);
        width = Math.max(width, node.width);
        for (const child of node.children) below.push(child);
      }
      for (const node of level) node.stem = node.isOneSided ? 0 : side * (width - node.width);
      const left = root.model.getX() + (side > 0 ? inner : -inner - width);
      columns.set(depth, { left, right: left + width });
      innerBefore = inner;
      inner += width + spacing;
      level = below;
    }
  }
  return columns;
}

// Organic maps

const stripAt = (x: number): number => Math.max(-mostStrips, Math.min(mostStrips, Math.floor(x / stripWidth)));

function grow(root: LayoutTreeNode, isRebuilt: boolean): void {
  if (root.outline) return;
  growBranches(root, isRebuilt, ({ children }) => children.map(isRebuilt ? fullLength : storedLength));
  // Only now it is known which of them stand further up or down.
  if (isRebuilt) growBranches(root, true, alikeLengths);
}

/** Where a branch was put, and further out if it needs that: what was made of it before says nothing. */
function storedLength(node: LayoutTreeNode): number {
  node.reset();
  return lengthened(node, node.dy);
}

/** Lengths are found from the middle outwards, heights from the ends inwards. */
function growBranches(
  root: LayoutTreeNode,
  isRebuilt: boolean,
  lengthsOf: (node: LayoutTreeNode) => readonly number[],
): void {
  root.outline = new Outline(0);
  const lengthenChildren = (node: LayoutTreeNode): LayoutTreeNode[] => {
    const lengths = lengthsOf(node);
    return node.children.filter((child, index) => {
      child.dx = lengths[index] ?? 0;
      const x = (node.outline?.x ?? 0) + child.dx;
      if (!isRebuilt && child.outline?.x === x) return false;
      child.outline = new Outline(x);
      return true;
    });
  };
  for (const node of withAllBelow(root, lengthenChildren).reverse()) spread(node, isRebuilt);
}

function spread(node: LayoutTreeNode, isRebuilt: boolean): void {
  const { outline = new Outline(), children } = node;
  coverOwn(outline, node, outline.x);
  if (!children.length) return;
  for (const side of bySide(children, (child) => child.right)) {
    if (!isRebuilt) side.sort((a, b) => a.dy - b.dy);
    const given = isRebuilt ? undefined : side.map(({ dy }) => dy);
    const least = leastGaps[node.parent ? 'twig' : 'main'][side.some(hasLongName) ? 'long' : 'usual'];
    const gap = given ? least : hasSubtrees(side) || !node.parent ? boughSpacing : twigSpacing;
    const outlines = outlinesOf(side);
    let heights = stack(outlines, gap, given);
    for (let round = 0; round < mostRounds && moveOut(side, outlines, heights, isRebuilt); round++) {
      heights = stack(outlines, gap, given);
    }
    settleChildren(outline, side, outlines, heights);
  }
}

/**
 * At these heights a branch may need more room on its line than where it was put. And lines to siblings further up or down are still on
 * their way out beside a box: that moves on until it covers nothing of the names there, and, but for what is older, of the lines. Answers
 * whether one had to. Its own outline stays as it is for the next time: only the one for its parent moves along.
 */
function moveOut(
  side: readonly LayoutTreeNode[],
  outlines: Outline[],
  heights: readonly number[],
  isRebuilt: boolean,
): boolean {
  let hasMoved = false;
  for (const [index, node] of side.entries()) {
    const [y = 0, outline] = [heights[index], outlines[index]];
    const step = Math.sign(node.dx) * stripWidth;
    if (!outline || !step) continue;
    const isCovering = (direction: number): boolean => {
      for (let at = index + direction; ; at += direction) {
        const [sibling, end = 0] = [side[at], heights[at]];
        if (!sibling || Math.abs(end) <= Math.abs(y)) return false;
        if (covers(node, y, sibling, end, isRebuilt || isClearOfLines(node) || isClearOfLines(sibling))) return true;
        // Where one line is free, so are those beyond it.
        if (sibling.organic && !covers(node, y, sibling, end, true)) return false;
      }
    };
    let strips = isRebuilt ? 0 : Math.ceil((lengthened(node, y) - node.dx) / step);
    node.dx += strips * step;
    for (; !node.organic && strips < mostStrips && (isCovering(-1) || isCovering(1)); strips++) node.dx += step;
    if (!strips) continue;
    const moved = outline.moved(Math.sign(step) * strips, outline.x + strips * step);
    coverOwn(moved, node, moved.x);
    outlines[index] = moved;
    hasMoved = true;
  }
  return hasMoved;
}

/**
 * A map that is only opened looks as people know it. So a rule that asks for more room than before counts only for branches that are
 * written from then on, and their records say so.
 */
const isClearOfLines = ({ model }: LayoutTreeNode): boolean => model.get('clearOfLines') === true;

/** Whether the box at this height lies on the name of a sibling whose line ends at the other height, or on the line itself. */
function covers(box: LayoutTreeNode, y: number, sibling: LayoutTreeNode, end: number, countsLine: boolean): boolean {
  const { organic, label, dx, width, parent } = sibling;
  const length = Math.abs(dx) - (organic ? 0 : width);
  const bend = length - levelPart(sibling, Math.abs(dx), end);
  const inner = Math.abs(box.dx) - box.width;
  const heightAt = (x: number): number => {
    const part = Math.min(1, x / bend);
    // The lines of the central idea rise slowly at first, all others at once.
    return end * (parent?.parent ? 1 - (1 - part) ** 3 : part * part * (3 - 2 * part));
  };
  const isClear = (from: number, above: number): boolean => {
    const ends = [heightAt(Math.max(inner, from)), heightAt(Math.abs(box.dx))];
    const reach = box.height / 2 + 2 * collisionPad;
    const isBeyond = Math.min(...ends) - above > y + reach || Math.max(...ends) < y - reach;
    return inner >= length || Math.abs(box.dx) < from || isBeyond;
  };
  const hasName = organic && label.width > 0;
  return (hasName && !isClear(length - nameInset - label.width, label.height)) || (countsLine && !isClear(0, 0));
}

/** A branch counts as level at the height of its end, but for the first part of its bend. */
function coverOwn(outline: Outline, node: LayoutTreeNode, x: number): void {
  const { dx, dy, room, organic, label, height, width, children } = node;
  if (!node.parent) return;
  const cover = (length: number, top: number, bottom: number, beyond = 0): void => {
    const [inner, outer] = [x - Math.sign(dx) * length, x + Math.sign(dx) * beyond];
    outline.cover(stripAt(Math.min(inner, outer)), stripAt(Math.max(inner, outer)), top, bottom);
  };
  const half = (node.startThickness + node.endThickness) / 4;
  if (organic) {
    const across = Math.abs(dx);
    const { picture } = room;
    const names = half + (label.height || 20);
    cover(across - forkPart * (across - levelPart(node, across, dy)), -names - room.above - 4, half + room.below + 4);
    if (!picture || picture.isPlaced) return;
    const overhang = pictureOverhang(children.length > 0);
    const top = -Math.max(names, pictureLift) - picture.height - room.above - 4;
    return cover(picture.width - overhang, top, 0, overhang + forkWidth);
  }
  cover((1 - forkPart) * Math.abs(dx), -half, half);
  const reach = height / 2 + excessHeight(node) / 5;
  cover(width, -reach - room.above, reach + room.below);
}

/** The lines of its siblings are still on their way out beside a tall box: it keeps further from them, and from the fork. */
const excessHeight = ({ organic, height, parent }: LayoutTreeNode): number =>
  organic || (parent?.children.length ?? 0) < 2 ? 0 : Math.min(mostExcessHeight, Math.max(0, height - usualHeight));

/** Tall letters keep further from the fork, where the lines of siblings still run close together. */
const ownLength = ({ organic, label, width }: LayoutTreeNode): number =>
  (organic ? (label.width || emptyLabelWidth) + 6 * Math.max(0, label.height - 25) : width) + organicSpacing;

/** To the left it is negative. The lines of the central idea begin in its middle. */
function fullLength(node: LayoutTreeNode): number {
  const inner = node.parent?.parent ? organicSpacing / 3 : (node.parent?.width ?? 0) / 2 + organicSpacing / 2;
  return Math.sign(node.depth) * Math.round(ownLength(node) + excessHeight(node) + inner);
}

/** The line to a sibling further up or down would run over the text of one that bends sooner: none does. A box is left where it is. */
function alikeLengths({ children }: LayoutTreeNode): number[] {
  const lengths = new Map<LayoutTreeNode, number>();
  for (const side of bySide(children, (child) => child.right)) {
    let [above, below] = [0, 0];
    for (const child of side.toSorted((a, b) => Math.abs(b.dy) - Math.abs(a.dy))) {
      const { dy, organic, width } = child;
      const full = fullLength(child);
      const usual = Math.round(usualBend(child));
      const bend = Math.min(usual, Math.abs(full) - (organic ? 0 : width));
      if (dy < levelHeight) above = Math.max(above, bend);
      if (dy > -levelHeight) below = Math.max(below, bend);
      const longest = Math.max(dy < levelHeight ? above : 0, dy > -levelHeight ? below : 0);
      lengths.set(child, organic ? Math.sign(full) * Math.max(longest, neededReach(child, dy)) : full);
    }
  }
  return children.map((child) => lengths.get(child) ?? 0);
}

/** Where the branch ends once its text or its box has room on it at this height. It never gets shorter. */
function lengthened(node: LayoutTreeNode, dy: number): number {
  const { dx, parent } = node;
  const [halfWidth, halfHeight] = !parent || parent.parent ? [0, 0] : [parent.width / 2, parent.height / 2];
  const side = node.right ? 1 : -1;
  if (!node.organic) {
    const isBeside = Math.abs(dy) < halfHeight + node.height / 2;
    return (
      side *
      Math.max(
        Math.abs(dx),
        Math.ceil(node.width + excessHeight(node) + organicSpacing / 2 + (isBeside ? halfWidth : 0)),
      )
    );
  }
  const across = Math.abs(dx);
  const hidden = Math.min(halfWidth / (across || 1), dy ? halfHeight / Math.abs(dy) : Infinity);
  // Put steeply above or below its parent, it carries its name up or down.
  const isSteep = across < usualBend(node) / (hasLongName(node) || node.room.picture ? 2 : 1);
  const fits = isSteep && Math.hypot(across, dy) * (1 - hidden) >= ownLength(node);
  return side * (fits ? across : Math.max(across, neededReach(node, dy)));
}
