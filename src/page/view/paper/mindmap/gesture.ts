import type { Point } from '../../../../shared/protocol/fields/entries';
import { EdgeBands, isOnPanel, ontoDrawing, Pace } from '../../../kit/drag/edges';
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

/** How far the window moves in a frame along one axis, by how far the pointer reaches into the band there. */
export const panStep = (reach: number): number =>
  Math.round(Math.sign(reach) * MAX_PAN_SPEED * Math.sqrt(Math.abs(reach) / BORDER_THRESHOLD));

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
  const edges = new EdgeBands(map.el, BORDER_THRESHOLD, press);
  const pace = new Pace();

  const hand = (): Hand => {
    const { x, y } = kind === 'drag' ? ontoDrawing(map.el, pointer) : pointer;
    const at = scroller.toMap({ clientX: x, clientY: y });
    return {
      at,
      dx: at.x - from.x,
      dy: at.y - from.y,
      hasCommand: keys.ctrlKey || keys.metaKey,
      hasShift: keys.shiftKey,
    };
  };
  const step = (): void => {
    const reach = edges.reach(pointer);
    const frames = pace.step();
    const [dx, dy] = [panStep(reach.x) * frames, panStep(reach.y) * frames];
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
      // There it would lie where nobody sees it.
      if (kind === 'drag' && isOnPanel(map.el, event)) return end();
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
    scroller.off('pinch:start', end);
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
  scroller.on('pinch:start', end);
}
