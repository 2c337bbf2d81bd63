/*
 * Moves the selection and the branches of a map by arrow keys. KeyHandler decides when to ask; the
 * two callbacks here look up the layout node of the item, after flushing pending layout work, and
 * pass it on to findNeighbour or rearrange. Both judge left and right by the side of the map on
 * which the node stands, so the same key can lead outwards on one side and inwards on the other.
 */
import type { PaperItem } from '../../../model/paper_item';
import { type Direction, KeyHandler } from '../../../tvl/handler/key_handler';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import { inOneStep } from '../edit/step';
import type { MindMap } from '../mindmap';
import { getInsertListPosition, slotOf } from './placement';

const isVertical = (direction: Direction): boolean => direction === 'Up' || direction === 'Down';
/**
 * Meant for Left and Right only: a right branch leads outwards with Right, a left one with Left.
 */
const leadsOutwards = (node: LayoutTreeNode, direction: Direction): boolean => node.right === (direction === 'Right');

/** Left and right lead to the parent or to the topmost child, up and down through the siblings and on through their level. */
function findNeighbour(map: MindMap, node: LayoutTreeNode, direction: Direction): LayoutTreeNode | undefined {
  const { parent } = node;
  // Items that are not shown or may not be edited are passed over. An empty list gives undefined.
  const nearest = (
    nodes: readonly LayoutTreeNode[],
    distanceTo: (other: LayoutTreeNode) => number,
  ): LayoutTreeNode | undefined =>
    nodes
      .filter(({ id, model }) => map.scene.isShown(id) && model.canEditInCaptureMode(map.entityManager))
      .toSorted((a, b) => distanceTo(a) - distanceTo(b))[0];
  if (!isVertical(direction)) {
    if (parent && !leadsOutwards(node, direction)) return nearest([parent], () => 0);
    // The root has children on both sides, so only those on the side of the key count.
    const children = parent ? node.children : node.children.filter((child) => leadsOutwards(child, direction));
    return nearest(children, ({ y }) => y);
  }
  if (!parent) return undefined;
  // Positive for what lies in the direction of the key: from y 100, Up gives 40 for a node at 60
  // and -30 for one at 130, which is then left out.
  const ahead = ({ y }: LayoutTreeNode): number => (direction === 'Up' ? node.y - y : y - node.y);
  const among = (nodes: readonly LayoutTreeNode[]): LayoutTreeNode | undefined =>
    nearest(
      nodes.filter((other) => other.depth === node.depth && ahead(other) > 0),
      ahead,
    );
  return among(parent.children) ?? among(map.layout.visibleNodes);
}

/** Left and right fold and unfold; in the tree styles up and down move the branch past its sibling. */
function rearrange(map: MindMap, node: LayoutTreeNode, direction: Direction): void {
  const { parent, model } = node;
  if (!parent) return;
  // The side is judged by this one node, but the whole selection is folded or unfolded: outwards
  // unfolds, inwards folds.
  if (!isVertical(direction)) return map.commands.fold?.(map.getSelectionModels(), !leadsOutwards(node, direction));
  const { siblings, index } = slotOf(node, parent);
  // From index 1 with two siblings, Down wants 2, which is still allowed as the place after the
  // last; from index 0, Up wants -1 and nothing happens.
  const wanted = index + (direction === 'Up' ? -1 : 1);
  if (map.model.isOrganicTheme() || wanted < 0 || wanted > siblings.length || !map.movePermissionCheck(model)) return;
  inOneStep(map, (step) => step.update(model, { listPosition: getInsertListPosition(map, siblings, wanted) }));
}

export function followKeys(map: MindMap): KeyHandler {
  const nodeOf = ({ id }: PaperItem): LayoutTreeNode | undefined => {
    map.flushLayout();
    return map.layout.lookupNode(id);
  };
  return new KeyHandler(map, {
    isBusy: () => map.layout.isBusy(),
    findNeighbour: (item, direction) => {
      const node = nodeOf(item);
      return node && findNeighbour(map, node, direction)?.model;
    },
    rearrange: (item, direction) => {
      const node = nodeOf(item);
      if (node) rearrange(map, node, direction);
    },
  });
}
