/*
 * Lets the keyboard walk through the circles by means of one focusable element put at the front of
 * the canvas. A key press goes to onKey, which picks a circle, and moveTo then marks it, brings it
 * into view and announces it. The cursor is held as an id and looked up in the nodes at each key.
 * Keys that onKey does not use keep their default effect, and a press of the pointer ends the
 * walk.
 */
import { i18n } from '../../../shared/i18n/current';
import type { Point } from '../../canvas/math/vector';
import { announce } from '../../kit/announce';
import { Task } from '../../model/task';
import { boundsOf, type Circle, flatten } from './board_tree';
import { getCollapsedChildrenText } from './group/group';
import type { GroupCanvas } from './group_canvas';
import { openCircle } from './taps';

const directions: Readonly<Record<string, Point>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

/** A category is met at the top of its ring: its middle is that of a task. */
const anchorOf = ({ kind, x, y, r }: Circle): Point => (kind === 'task' ? { x, y } : { x, y: y - r });

/** The nearest circle, in a direction if one is given; a way aside counts double. */
function nearest(circles: readonly Circle[], from: Point, way?: Point): Circle | undefined {
  let best: { circle: Circle; cost: number } | undefined;
  for (const circle of circles) {
    const { x, y } = anchorOf(circle);
    const [dx, dy] = [x - from.x, y - from.y];
    // With a way, this is the distance along it, and the cross product below is the distance
    // aside. To the right from 0, 0, a circle at 100, 30 costs 100 + 60 = 160 and loses to one at
    // 140, 0, which costs 140.
    const ahead = way ? dx * way.x + dy * way.y : Math.hypot(dx, dy) + 1;
    const cost = ahead + (way ? 2 * Math.abs(dx * way.y - dy * way.x) : 0);
    // Leaves out the circle one starts from and all that lies level or behind. Without a way, the
    // 1 added above lets even a distance of 0 pass.
    if (ahead >= 1 && (!best || cost < best.cost)) best = { circle, cost };
  }
  return best?.circle;
}

function describe(circle: Circle): string {
  const more =
    circle.kind === 'task'
      ? [Task.GetStatusLabel(circle.model.get('status'))]
      : [i18n.getSingular('Category'), circle.summary && getCollapsedChildrenText(circle.summary)];
  // Parts that are missing, such as the summary of an open category or the parent of an outermost
  // circle, drop out.
  return [circle.model.getName(), ...more, circle.parent?.model.getName()].filter(Boolean).join(', ');
}

/** The canvas is one stop of the Tab key. There the arrows pan; after Enter they go from circle to circle, until Escape. */
export function followKeys(canvas: GroupCanvas): void {
  const stop = Object.assign(document.createElement('div'), { className: 'canvas-keys', tabIndex: 0 });
  stop.role = 'application';
  stop.ariaLabel = i18n.getSingular('Canvas');
  stop.ariaDescription = i18n.getSingular(
    'Press Enter, then the arrow keys to go through tasks and categories. Enter opens one, Space collapses a category.',
  );
  stop.toggleAttribute('data-keeps-details', true);
  canvas.el.prepend(stop);
  let cursorId = '';
  const moveTo = (circle: Circle | undefined): void => {
    canvas.nodes.get(cursorId)?.el.classList.remove('cursor');
    cursorId = circle?.id ?? '';
    stop.classList.toggle('has-cursor', circle !== undefined);
    if (!circle) return;
    canvas.nodes.get(cursorId)?.el.classList.add('cursor');
    // A large ring is not fitted whole: for a category with a radius of 400, only a box of 70 to
    // each side of its top is brought into view.
    canvas.scroller.ensureBBoxFitsInView(boundsOf([{ ...circle, ...anchorOf(circle), r: Math.min(circle.r, 70) }]));
    announce(describe(circle));
  };
  // Tells whether the key was used, on which preventDefault depends.
  const onKey = (key: string): boolean => {
    // If the circle has vanished since the last key, this is undefined, and only Enter is taken,
    // as at the start.
    const at = canvas.nodes.get(cursorId)?.circle;
    const way = directions[key];
    if (!at) {
      if (key !== 'Enter') return false;
      const { left, top, right, bottom } = canvas.visibleArea();
      const middle = { x: (left + right) / 2, y: (top + bottom) / 2 };
      // Starts at the selected task if it is shown, or else at the circle nearest to the middle of
      // the window.
      moveTo(canvas.nodes.get(canvas.selectedTaskId ?? '')?.circle ?? nearest(flatten(canvas.circles), middle));
    } else if (way) moveTo(nearest(flatten(canvas.circles), anchorOf(at), way) ?? at);
    else if (key === 'Enter') openCircle(canvas, at, true);
    else if (key === ' ' && at.kind === 'group') canvas.setCollapsed([at.id], !at.summary);
    else if (key === 'Escape') moveTo(undefined);
    else return false;
    return true;
  };
  canvas.listenToDom(stop, 'keydown', (event) => {
    stop.classList.remove('is-pointed');
    if (!event.altKey && !event.ctrlKey && !event.metaKey && onKey(event.key)) event.preventDefault();
  });
  canvas.listenToDom(stop, 'blur', () => stop.classList.remove('is-pointed'));
  // A press that begins a drag moves no focus by itself, and a field would keep what was typed.
  canvas.listenToDom(canvas.scroller.el, 'pointerdown', ({ defaultPrevented }) => {
    moveTo(undefined);
    if (!defaultPrevented) return;
    stop.focus({ preventScroll: true });
    // Marks a focus that came from a press; the next key or the loss of focus takes it off.
    stop.classList.add('is-pointed');
  });
}
