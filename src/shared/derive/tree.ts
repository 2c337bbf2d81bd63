/**
 * Everything below the entity with this id, depth first, each parent before its children.
 * Two people can move two branches below each other at the same time: what was met once is not entered again.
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
