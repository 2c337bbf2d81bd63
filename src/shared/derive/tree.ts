/** Something that hangs on another of its kind, or stands by itself. */
export interface TreeRecord {
  readonly _id: string;
  readonly parentId: string | null;
}

/** Where a thing stands that is to hang on its `parentId`. */
export interface TreePlace<T> {
  parentId: string | null;
  /** The holders in between that are gone, the nearest first. */
  passed: T[];
  /** It would hang on what hangs on it. */
  isRing: boolean;
}

/**
 * What every tree must stay: nothing hangs on what hangs on it, and what lives hangs on the nearest living holder or stands by
 * itself. A holder that nobody knows is still to come: a batch may name it before it makes it. The service sees to all that whatever way
 * something comes in (`core/rules/trees.ts`), and refuses a move that would close a ring.
 */
export function placeInTree<T extends TreeRecord>(
  { _id, parentId: wanted }: TreeRecord,
  get: (id: string) => T | undefined,
  isGone: (holder: T) => boolean,
): TreePlace<T> {
  const passed: T[] = [];
  const met = new Set<string>();
  let parentId = wanted;
  let holder = parentId ? get(parentId) : undefined;
  while (holder && isGone(holder)) {
    passed.push(holder);
    met.add(holder._id);
    parentId = holder.parentId && !met.has(holder.parentId) ? holder.parentId : null;
    holder = parentId ? get(parentId) : undefined;
    if (!holder) parentId = null;
  }
  for (let id = parentId; id && !met.has(id); id = get(id)?.parentId ?? null) {
    if (id === _id) return { parentId: null, passed, isRing: true };
    met.add(id);
  }
  return { parentId, passed, isRing: false };
}

/**
 * Everything below the entity with this id, depth first, each parent before its children.
 * While an edit is on its way, two branches can hang below each other: what was met once is not entered again.
 */
export function descendantsOf<T>(
  id: string,
  childrenOf: (id: string) => Iterable<T>,
  idOf: (entity: T) => string,
): T[] {
  const found: T[] = [];
  const met = new Set([id]);
  const open = [childrenOf(id)[Symbol.iterator]()];
  for (let children = open.at(-1); children; children = open.at(-1)) {
    const next = children.next();
    if (next.done) {
      open.pop();
      continue;
    }
    const nextId = idOf(next.value);
    if (met.has(nextId)) continue;
    met.add(nextId);
    found.push(next.value);
    open.push(childrenOf(nextId)[Symbol.iterator]());
  }
  return found;
}

export const idOfRecord = ({ _id }: { readonly _id: string }): string => _id;
