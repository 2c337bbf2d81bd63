/**
 * Everything below the entity with this id, depth first, each parent before its children.
 * Two people can move two branches below each other at the same time: what was met once is not entered again.
 */
export function descendantsOf<T extends { readonly _id: string }>(
  id: string,
  childrenOf: (id: string) => Iterable<T>,
): T[] {
  const found: T[] = [];
  const met = new Set([id]);
  const open = [childrenOf(id)[Symbol.iterator]()];
  for (let children = open.at(-1); children; children = open.at(-1)) {
    const next = children.next();
    if (next.done) {
      open.pop();
    } else if (!met.has(next.value._id)) {
      met.add(next.value._id);
      found.push(next.value);
      open.push(childrenOf(next.value._id)[Symbol.iterator]());
    }
  }
  return found;
}
