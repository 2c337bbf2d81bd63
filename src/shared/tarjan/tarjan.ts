export interface Vertex<V> {
  successors: readonly V[];
  /** The marks that the search leaves. A vertex with an index is not visited again. */
  index?: number;
  lowLink?: number;
  onStack?: boolean;
}

/**
 * The strongly connected components: the largest groups of vertices that can all reach each other. Every component
 * stands before those from which it can be reached, and ends with the vertex at which it was entered.
 */
export function tarjan<V extends Vertex<V>>(vertices: readonly V[]): V[][] {
  const components: V[][] = [];
  const stack: V[] = [];
  let counter = 0;

  const enter = (vertex: V): { vertex: V; successors: Iterator<V> } => {
    vertex.index = vertex.lowLink = counter++;
    vertex.onStack = true;
    stack.push(vertex);
    return { vertex, successors: vertex.successors[Symbol.iterator]() };
  };
  const lower = (vertex: V, link: number | undefined): void => {
    vertex.lowLink = Math.min(vertex.lowLink ?? Infinity, link ?? Infinity);
  };
  const closeComponent = (root: V): void => {
    const component = stack.splice(stack.lastIndexOf(root)).toReversed();
    for (const vertex of component) delete vertex.onStack;
    components.push(component);
  };

  for (const start of vertices) {
    if (start.index !== undefined) continue;
    // The path from the start to the vertex being visited, in place of recursion: chains can be long.
    const path = [enter(start)];
    for (let top = path.at(-1); top; top = path.at(-1)) {
      const { value: successor, done } = top.successors.next();
      if (!done) {
        if (successor.index === undefined) path.push(enter(successor));
        else if (successor.onStack) lower(top.vertex, successor.index);
        continue;
      }
      path.pop();
      const parent = path.at(-1);
      if (parent) lower(parent.vertex, top.vertex.lowLink);
      if (top.vertex.lowLink === top.vertex.index) closeComponent(top.vertex);
    }
  }
  return components;
}
