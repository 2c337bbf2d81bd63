import type { DragSession } from './session';

/** One sort of thing that drags carry, such as a task. Targets accept by it, and read what is carried with its type. */
export interface DragKind<T> {
  /** To be called when the drag starts. */
  carry(drag: DragSession, data: T): void;
  of(drag: DragSession): T | undefined;
}

export function dragKind<T>(): DragKind<T> {
  const carried = new WeakMap<DragSession, T>();
  return { carry: (drag, data) => void carried.set(drag, data), of: (drag) => carried.get(drag) };
}
