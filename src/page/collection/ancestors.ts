interface Child {
  readonly id: string;
  readonly attributes: { readonly parentId: string | null };
}

/** The ids of all known ancestors, the top-most first. Ends where two people moved things into each other. */
export function ancestorIds<M extends Child>(child: M, find: (id: string) => M | undefined): string[] {
  const ids: string[] = [];
  for (let id = child.attributes.parentId; id && !ids.includes(id);) {
    const parent = find(id);
    if (!parent) break;
    ids.unshift(id);
    id = parent.attributes.parentId;
  }
  return ids;
}
