/** The step after the last member of a list, or before its first. */
export const LIST_POSITION_INCREMENT = 1024;

/** A member of a hand-ordered list; one that was never placed has no position and stands at the end. */
export interface ListItem {
  id: string;
  listPosition?: number | null | undefined;
}

interface Placement {
  /** In list order. */
  items: readonly ListItem[];
  previousItemId?: string | null | undefined;
  /** Counts only without a previous item. */
  nextItemId?: string | null | undefined;
  /** The member that is being moved. */
  ignoreItemId?: string | null | undefined;
}

/** The position that puts a member between its new neighbours, or at the end when none is named. */
export function calculateListPosition({ items, previousItemId, nextItemId, ignoreItemId }: Placement): number {
  const others = items.filter(({ id }) => id !== ignoreItemId);
  return positionAt(others, placeIn(others, previousItemId, nextItemId));
}

/** How many of the items stand before the new member. */
function placeIn(
  items: readonly ListItem[],
  previousItemId: string | null | undefined,
  nextItemId: string | null | undefined,
): number {
  if (previousItemId) {
    const index = items.findIndex(({ id }) => id === previousItemId);
    if (index < 0) throw new Error(`Could not get previous item by id. previousItemId=${previousItemId}.`);
    return index + 1;
  }
  if (nextItemId) {
    const index = items.findIndex(({ id }) => id === nextItemId);
    if (index < 0) throw new Error(`Could not get next item by id. nextItemId=${nextItemId}.`);
    return index;
  }
  return items.length;
}

/** The position for a new member before which `count` of the items stand. */
export function positionAt(items: readonly ListItem[], count: number): number {
  // Members without a position stand last: after them a new one can only go behind all that have one.
  const previous = items.slice(0, count).findLast(isPlaced)?.listPosition;
  const next = items.slice(count).find(isPlaced)?.listPosition;
  if (previous !== undefined && next !== undefined) return previous + (next - previous) / 2;
  if (previous !== undefined) return previous + LIST_POSITION_INCREMENT;
  return next === undefined ? 0 : next - LIST_POSITION_INCREMENT;
}

const isPlaced = (item: ListItem): item is ListItem & { listPosition: number } => Number.isFinite(item.listPosition);
