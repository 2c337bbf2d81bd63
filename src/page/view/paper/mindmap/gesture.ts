import type { Point } from '../../../../shared/protocol/fields/entries';
import { PointerHold } from '../../../kit/drag/pointer_hold';
import type { PaperItem } from '../../../model/paper_item';
import type { Gesture, LayoutManager } from '../../../tvl/layout/layout_manager';
import { tellRemoteDelete } from '../../common/lost_words';
import type { PaperView } from '../paper';

/** A map whose layout holds still during a gesture. */
type GestureHost = PaperView & { layout: Pick<LayoutManager, 'startGesture' | 'endGesture'>; flushLayout(): void };

/** Where the pointer is, in map units. */
export interface Hand {
  at: Point;
  /** Since the press. */
  dx: number;
  dy: number;
  /** Ctrl or Cmd is held. */
  hasCommand: boolean;
  hasShift: boolean;
}

export interface GestureSteps {
  move(hand: Hand): void;
  /** Takes away all that was only shown, however the gesture ends. */
  clear(): void;
  /** After `clear`, when the map's layouts run again. */
  drop(hand: Hand): void;
}

export interface GestureOptions {
  kind: Gesture['kind'];
  item: PaperItem;
  cursor?: string;
  /** In pixels: a press that strays no further is a click. */
  slack?: number;
  /** Asked once, when the press has become a drag. Nothing refuses it. */
  start(from: Point): GestureSteps | undefined;
}

/** The band along the edges of the window in which the map pans, and its largest step in a frame; both in pixels. */
const [BORDER_THRESHOLD, MAX_PAN_SPEED] = [60, 18];

/** How far the window moves in a frame along one axis. The edge where the axis begins wins. */
export function panStep(at: number, start: number, end: number): number {
  const speed = (depth: number): number => Math.round(MAX_PAN_SPEED * Math.sqrt(Math.min(1, depth / BORDER_THRESHOLD)));
  const [before, after] = [BORDER_THRESHOLD - (at - start), BORDER_THRESHOLD - (end - at)];
  if (before > 0) return 0 - speed(before);
  return after > 0 ? speed(after) : 0;
}

/** Lays out what others have changed during the gesture. The hand stays where it is in the window, and counts from there. */
export function caughtUp(map: GestureHost, hand: Hand): Hand {
  const { x, y } = map.scroller.toClient(hand.at);
  map.flushLayout();
  return { ...hand, at: map.scroller.toMap({ clientX: x, clientY: y }) };
}

/**
 * Follows a press on the map once a frame, and pans when it nears the edge. It ends with the release, wherever that is; Escape, a
 * lost window or the deletion of the item cancel it.
 */
export function trackGesture(map: GestureHost, press: PointerEvent, options: GestureOptions): void {
  const { scroller, layout } = map;
  const { kind, item, cursor = 'grabbing', slack = 4 } = options;
  const from = scroller.toMap(press);
  let pointer = press;
  let keys: PointerEvent | KeyboardEvent = press;
  let steps: GestureSteps | undefined;

  const hand = (): Hand => {
    const at = scroller.toMap(pointer);
    return {
      at,
      dx: at.x - from.x,
      dy: at.y - from.y,
      hasCommand: keys.ctrlKey || keys.metaKey,
      hasShift: keys.shiftKey,
    };
  };
  const step = (): void => {
    const { left, right, top, bottom } = scroller.el.getBoundingClientRect();
    const [dx, dy] = [panStep(pointer.clientX, left, right), panStep(pointer.clientY, top, bottom)];
    if (dx || dy) {
      scroller.scrollBy(dx, dy);
      hold.stepNextFrame(step);
    }
    steps?.move(hand());
  };
  const stepSoon = (): void => {
    if (steps && !hold.isStepDue) hold.stepNextFrame(step);
  };
  const onKey = (event: KeyboardEvent): void => {
    keys = event;
    stepSoon();
  };
  const begin = (): void => {
    map.flushLayout();
    steps = map.paperItems.get(item.id) && options.start(from);
    if (!steps) return end();
    scroller.stopScrolling();
    hold.capture(pointer);
    document.documentElement.style.cursor = cursor;
    const cancel = (): void => {
      end();
      tellRemoteDelete();
    };
    layout.startGesture({ kind, item, cancel });
  };

  const hold = new PointerHold({
    isOurs: (pointerId) => pointerId === press.pointerId,
    isDragging: () => steps !== undefined,
    onMove: (event) => {
      keys = pointer = event;
      if (!steps && Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) > slack) begin();
      stepSoon();
    },
    onRelease: (event) => {
      keys = pointer = event;
      const [begun, last] = [steps, hand()];
      begun?.move(last);
      end();
      begun?.drop(last);
    },
    onCancel: () => end(),
  });
  const listeners = [map.listenToDom(window, 'keydown', onKey), map.listenToDom(window, 'keyup', onKey)];
  scroller.on('scroll-changed', stepSoon);
  const end = map.own(() => {
    const begun = steps;
    steps = undefined;
    hold.end();
    scroller.off('scroll-changed', stepSoon);
    for (const stop of listeners) stop();
    if (!begun) return;
    document.documentElement.style.cursor = '';
    begun.clear();
    layout.endGesture();
  });
}
