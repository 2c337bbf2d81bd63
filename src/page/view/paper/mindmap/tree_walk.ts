/*
 * Groups the items by parent in one pass, then walks down from the central ideas that have no
 * parent, calling processFunction on a parent before its children.
 */
import type { PaperItem } from '../../../model/paper_item';

interface Walk {
  paperItems: Iterable<PaperItem>;
  processFunction: (visit: { paperItem: PaperItem; depth: number }) => void;
}

/** Hands over every central idea and every branch that hangs on one, parents first. Depths have no sign. */
export function traverseMainideaAndChildNodePaperItems({ paperItems, processFunction }: Walk): void {
  const byParent = new Map<string | null, PaperItem[]>();
  for (const item of paperItems) {
    const parentId = item.getParentId() || null;
    // The new length that push returns is at least 1, so a fresh list is made only for the first
    // child of a parent.
    if (!byParent.get(parentId)?.push(item)) byParent.set(parentId, [item]);
  }
  const visited = new Set<string>();
  const visit = (paperItem: PaperItem, depth: number): void => {
    // Only items reached from a central idea are checked, so a loop that hangs on none is passed
    // over without this error.
    if (visited.has(paperItem.id)) throw new Error(`Recursive cycle detected. paperItemId=${paperItem.id}.`);
    visited.add(paperItem.id);
    processFunction({ paperItem, depth });
    for (const child of byParent.get(paperItem.id) ?? []) if (child.isNode()) visit(child, depth + 1);
  };
  for (const root of byParent.get(null) ?? []) if (root.getType() === 'mainidea') visit(root, 0);
}
