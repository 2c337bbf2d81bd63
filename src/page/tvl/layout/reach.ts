import type { LayoutTreeNode } from './tree_node';

/*
 * The lines of siblings leave their fork alike, however long their names are: each bends on the way that all have in common, and what
 * only its own name or picture needs beyond that runs on level.
 */

/** How organic branches stand that nobody has placed: as main branches, and further out. A line has room there for its first words. */
const reach = { main: { x: 190, first: -90, gap: 95 }, twig: { x: 175, first: -30, gap: 50 } };

/** Large letters need more room. */
export function reachFrom({ parent, label }: LayoutTreeNode): typeof reach.main {
  const { x, first, gap } = parent ? reach.twig : reach.main;
  const scale = Math.min(2, Math.max(1, (label.lines[0]?.height ?? 0) / 28));
  return { x: x * scale, first: first * scale, gap: gap * scale };
}

/** The lines of the central idea begin in its middle. */
const hiddenLength = ({ parent }: LayoutTreeNode): number => (!parent || parent.parent ? 0 : parent.width / 2);

/** How far out lines bend that are no longer than usual. */
export const usualBend = (node: LayoutTreeNode): number =>
  node.parent ? reachFrom(node.parent).x + hiddenLength(node) : Infinity;

/**
 * So much of a bend has room for a name, however far up or down it leads: before that it runs too close to those beside it. The thick
 * lines of the central idea part later.
 */
const roomyPart = { main: 0.42, twig: 0.5 };
/** Beside the central idea and at the end of a line. */
const freeEnds = 75;
const [usualLetters, emptyNameWidth] = [25, 100];

/** In a box, all of its lines one after another, as the branch had them before; and the box may have made way for its siblings. */
function sizeOfName({ organic, label, width }: LayoutTreeNode): { width: number; height: number } {
  if (organic) return label;
  return { width: label.lines.reduce((sum, line) => sum + line.width, width), height: label.lines[0]?.height ?? 0 };
}

/** What a name is too long for the bend of its line; negative if it fits there. */
function surplusOf(node: LayoutTreeNode): number {
  const { parent } = node;
  const { width, height } = sizeOfName(node);
  const usual = usualBend(node);
  const room = parent?.parent
    ? roomyPart.twig * usual
    : Math.min(roomyPart.main * usual, usual - hiddenLength(node) - freeEnds);
  return (width || emptyNameWidth) + 6 * Math.max(0, height - usualLetters) - room;
}

export const hasLongName = (node: LayoutTreeNode): boolean => node.organic && surplusOf(node) > 0;

/** How far out the branch must end so that its name has room there, at this height. */
function namedReach(node: LayoutTreeNode, dy: number): number {
  const [usual, surplus] = [usualBend(node), surplusOf(node)];
  if (surplus <= 0) return hiddenLength(node) + freeEnds + node.label.width;
  // A long name begins only where the line has become flat.
  return usual + surplus + Math.max(0, Math.min(2 * surplus, 0.5 * usual, Math.abs(dy) / 4));
}

/** Beyond the ends of its siblings a picture hides nothing. */
const picturedReach = (node: LayoutTreeNode): number => usualBend(node) + (node.room.picture?.width ?? 0);

/** How far out the branch must end so that its name and its picture have room there, at this height. */
export function neededReach(node: LayoutTreeNode, dy: number): number {
  const { picture } = node.room;
  return Math.ceil(Math.max(namedReach(node, dy), picture && !picture.isPlaced ? picturedReach(node) : 0));
}

/**
 * How much of the outer part of an organic line is level. Pulled further out than it needs, it bends over more and more of its length. The
 * line to a box runs as that of its name did, which may have put it far out.
 */
export function levelPart(node: LayoutTreeNode, across: number, dy: number): number {
  const [usual, needed] = [usualBend(node), Math.max(namedReach(node, dy), picturedReach(node))];
  const level = Math.min(across - usual, needed - usual - (across - needed));
  return Math.max(0, level - (node.organic ? 0 : node.width));
}
