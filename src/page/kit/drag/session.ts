import type { Drop } from './drop_target';
import type { Point } from './picture';

/** How a drag ended: on a target, beside all of them, or not by the person's will. */
export type DragOutcome = 'dropped' | 'missed' | 'cancelled';

/** The one record of what is being dragged. */
export interface DragSession {
  readonly item: HTMLElement;
  /** What follows the pointer. */
  readonly helper: HTMLElement;
  /** What stands in a list for the dragged row; none while no list would take it. */
  readonly placeholder: HTMLElement | undefined;
  /** The list that the row came from, while the one that received it is told. */
  readonly sender: HTMLElement | undefined;
  /** Where it was pressed, and the pointer, in window coordinates. */
  readonly start: Point;
  readonly point: Point;
  /** What lies under the pointer, whether it accepts the drag or not. */
  readonly hit: Element | null;
  /** The target that would take it now. */
  readonly drop: Drop | undefined;
  /** A row may also be moved by keys, in one step. */
  readonly isByKeys: boolean;
  /** Ends the drag without a drop. While the drop is being told, it takes the move back. */
  cancel(): void;
  /** Sends a picture back that has stayed where it was released. */
  revert(isAnimated?: boolean): void;
}

/** What happens during a drag. A helper such as auto-scroll can be put around these of any drag or list. */
export interface DragHandlers<D = DragSession> {
  onStart?: ((drag: D) => void) | undefined;
  /** Once a frame for as long as the drag lasts, also when the pointer rests. */
  onStep?: ((drag: D) => void) | undefined;
  /** Once for each `onStart`, after the target has taken the drop. */
  onEnd?: ((drag: D, outcome: DragOutcome) => void) | undefined;
}

export interface DragOptions extends DragHandlers {
  /** What follows the pointer; a copy of the item when there is none. */
  makeHelper?: ((item: HTMLElement) => HTMLElement | undefined) | undefined;
  /** Where the pointer holds what follows it, from its corner. A copy is held where the item was pressed. */
  grip?: Point | 'centre' | undefined;
  /** Moves in this direction only. */
  axis?: 'x' | 'y' | undefined;
  /** The press must last this long, and the pointer move this far (5 pixels when not given), before the drag starts. */
  delayMs?: number | undefined;
  distance?: number | undefined;
  /** It stands on a drawing that a finger pushes about, unless it rests first. Lists are known by their `touch-action`. */
  isOnDrawing?: boolean | undefined;
  /** The right to drag: asked at the press and in each frame, so that a lost right ends the drag, which says so. */
  canDrag?: ((item: HTMLElement) => boolean) | undefined;
  /**
   * Around the item and all its targets: until the drag has ended, nothing that others do comes, goes or moves in there. So only
   * `isThere` tells whether the thing still lives.
   */
  findScreen?: ((item: HTMLElement) => HTMLElement | null) | undefined;
  /** Asked in each frame: the drag of what has gone ends, and says so. */
  isThere?: ((item: HTMLElement) => boolean) | undefined;
  /** Where it looks for targets, when that is not under the pointer. */
  findPoint?: ((pointer: Point) => Point) | undefined;
  /** Judges every target of this drag, besides what the target itself accepts. */
  canDrop?: ((target: Element, drag: DragSession) => boolean) | undefined;
  /** What becomes of the picture beside all targets. One that stays waits for `revert`. */
  ifMissed?: 'revert' | 'vanish' | 'stay' | undefined;
  revertMs?: number | undefined;
}
