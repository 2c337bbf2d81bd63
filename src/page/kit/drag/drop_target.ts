import type { Drag, DragSession } from './drag';
import type { DragKind } from './drag_data';

export interface DropOptions {
  /** What may be dropped here: a kind of data, or a selector for the dragged element. */
  accept: string | Pick<DragKind<unknown>, 'of'>;
  /** Many targets in one: each element within the host that matches is one of its own. */
  targets?: string | undefined;
  /** A row that is dragged over it stays where its lists showed it last: nothing moves away from under the pointer. */
  keepsRows?: boolean | undefined;
  /** It takes nothing: what is let go here goes back to its place, and columns beside it move on meanwhile. */
  refuses?: boolean | undefined;
  /** Asked while the drag is over it, once a frame, and again at the drop. */
  canDrop?: ((drag: DragSession, target: Element) => boolean) | undefined;
  onOver?: ((drag: DragSession, target: Element) => void) | undefined;
  /** Once a frame while the drag is over it, also when the pointer rests. */
  onMove?: ((drag: DragSession, target: Element) => void) | undefined;
  onDrop?: ((drag: DragSession, target: Element) => void) | undefined;
  /** Follows each `onOver`: when the drag leaves, after a drop and when the drag is cancelled. */
  onOut?: ((drag: DragSession, target: Element) => void) | undefined;
}

/** The place that would take the drag now. */
export interface Drop {
  readonly target: Element;
  readonly options: DropOptions;
}

const hosts = new WeakMap<Element, Set<DropOptions>>();

/** Lets things be dropped on an element. The innermost target that accepts a drag gets it. Answers how to end that. */
export function makeDropTarget(host: Element, options: DropOptions): () => void {
  const held = hosts.get(host) ?? new Set();
  hosts.set(host, held.add(options));
  return () => void held.delete(options);
}

/** Looks outwards from the element under the pointer. */
export function findDrop(drag: Drag, hit: Element | null): Drop | undefined {
  let found: Drop | undefined;
  for (let host = hit; host; host = host.parentElement) {
    for (const options of hosts.get(host) ?? []) {
      const { accept } = options;
      if (typeof accept === 'string' ? !drag.item.matches(accept) : accept.of(drag) === undefined) continue;
      const target = findTarget(drag, options, host, hit);
      const isInner = !found || (found.target !== target && found.target.contains(target ?? null));
      if (target && isInner) found = { target, options };
    }
  }
  return found;
}

function findTarget(drag: Drag, options: DropOptions, host: Element, hit: Element | null): Element | undefined {
  const { targets, canDrop } = options;
  const isFit = (target: Element): boolean => drag.canDrop(target) && (canDrop?.(drag, target) ?? true);
  if (targets === undefined) return isFit(host) ? host : undefined;
  for (let at = hit?.closest(targets); at && host.contains(at); at = at.parentElement?.closest(targets)) {
    if (isFit(at)) return at;
  }
  return undefined;
}
