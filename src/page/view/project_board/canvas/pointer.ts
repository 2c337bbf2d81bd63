import { Input } from '../../../canvas/input/input';
import { closePopups } from '../../../kit/popover';
import { isSection, type Item } from '../elements';
import type { Canvas } from './canvas';
import { centreOf, type Point } from './geometry';
import { beginMarquee, beginMove, beginResize, beginStroke, type Gesture } from './gestures';
import { showContextMenu } from './menus';

/** What a press does when it is released on the spot, and when it becomes a drag. */
interface Plan {
  tap?: () => void;
  drag?: (start: Point) => Gesture | undefined;
  /** The board follows the pointer. */
  pans?: boolean;
}

/** These answer the pointer by themselves. */
const ownPointer = '.text-editor, button, a, .tray, .first-steps';
const edgePx = 36;
/** Pixels in a frame, at the very edge. */
const edgeSpeed = 14;

export function takePointer(canvas: Canvas): void {
  const { scene, scroller, overlay } = canvas;
  const input = new Input(canvas.el, { dragMinDistance: 3, holdTimeout: 2 ** 30 });
  let plan: Plan = {};
  let start: Point = { x: 0, y: 0 };
  let gesture: Gesture | undefined;
  let last: PointerEvent | undefined;
  let frame = 0;
  let isSpaceHeld = false;

  const end = (isCancelled: boolean): void => {
    const ended = gesture;
    gesture = undefined;
    cancelAnimationFrame(frame);
    ended?.end(isCancelled);
    overlay.setBusy(false);
  };
  const step = (): void => last && gesture?.step(scroller.toMap(last), last);
  const panAtEdge = (): void => {
    frame = requestAnimationFrame(panAtEdge);
    if (!last || canvas.tool === 'pen') return;
    const { left, top, right, bottom } = scroller.el.getBoundingClientRect();
    const push = (depth: number): number => Math.min(1, Math.max(0, depth / edgePx + 1)) * edgeSpeed;
    const [dx, dy] = [
      push(last.clientX - right) - push(left - last.clientX),
      push(last.clientY - bottom) - push(top - last.clientY),
    ];
    if (dx || dy) scroller.scrollBy(dx, dy);
  };
  canvas.own(() => {
    input.remove();
    cancelAnimationFrame(frame);
  });

  input.on('touch', ({ gesture: { srcEvent: press, touches } }) => {
    const { target, button } = press;
    const isOwn = target instanceof Element && target.closest(ownPointer) !== null;
    if (touches.length > 1) end(true);
    if (button === 1 || touches.length > 1 || (isSpaceHeld && !isOwn)) plan = { pans: true };
    else plan = isOwn || button !== 0 ? {} : planPress(canvas, press);
    start = scroller.toMap(press);
    if (plan.pans) scroller.startPan(press);
    else if (plan.drag) scroller.stopScrolling();
  });
  input.on('dragstart', () => {
    gesture = plan.drag?.(start);
    if (!gesture) return;
    closePopups();
    overlay.setBusy(true);
    last = undefined;
    panAtEdge();
  });
  input.on('drag', (event) => {
    last = event.gesture.srcEvent;
    step();
  });
  input.on('dragend', ({ isCancelled }) => end(isCancelled));
  input.on('tap', () => plan.tap?.());
  input.on('doubletap', ({ target, gesture: { srcEvent } }) => {
    if (!plan.tap || canvas.tool !== 'hand' || srcEvent.shiftKey) return;
    const item = scene.itemAt(target);
    if (item && !isOpenGround(item, target)) canvas.actions.open(item);
    else if (canvas.edits.may('create')) canvas.insertion.addNote({ point: start });
  });
  // What is in the hand stays under the pointer while the board moves beneath it.
  canvas.listenTo(scroller, 'scroll-changed', step);
  // So does the gap in a list whose rows others move. A line of the pen would go back.
  canvas.listenTo(canvas, 'elementsChanged', () => canvas.tool === 'pen' || step());

  // The browser would take the focus to the page, or from the text to the element around it.
  canvas.listenToDom(canvas.el, 'mousedown', (event) => {
    const { target } = event;
    if (!(target instanceof Element) || target.closest('.text-editor, .first-steps')) return;
    event.preventDefault();
    const { item, editor } = canvas.editing;
    if (target.closest('.tray')) return;
    if (item && item === scene.itemAt(target) && !isSection(item)) editor?.focus();
    else canvas.focus();
  });
  canvas.listenToDom(canvas.el, 'pointermove', ({ clientX: x, clientY: y }) => (canvas.pointer = { x, y }));
  canvas.listenToDom(canvas.el, 'pointerleave', () => (canvas.pointer = undefined));
  canvas.listenToDom(scroller.el, 'contextmenu', (event) => {
    const { target, clientX: x, clientY: y, button } = event;
    if (target instanceof Element && target.closest('.text-editor')) return;
    event.preventDefault();
    // On a Mac it comes with a press of the main button and Ctrl, whose release would change the selection.
    plan = {};
    if (button !== 2 && !event.ctrlKey) {
      const bounds = scene.boundsOf(canvas.selected);
      return showContextMenu(canvas, scroller.toClient(bounds ? centreOf(bounds) : canvas.middle));
    }
    const item = scene.itemAt(target);
    if (!item || isOpenGround(item, target)) canvas.select([]);
    else if (!canvas.selection.has(item)) canvas.select([item]);
    showContextMenu(canvas, { x, y });
  });

  const holdSpace = (isHeld: boolean): void => {
    isSpaceHeld = isHeld;
    canvas.el.classList.toggle('is-grabbing', isHeld);
  };
  canvas.listenToDom(
    scroller.el,
    'keydown',
    ({ key, target }) => key === ' ' && target === scroller.el && holdSpace(true),
  );
  canvas.listenToDom(window, 'keyup', ({ key }) => key === ' ' && holdSpace(false));
  canvas.listenToDom(window, 'blur', () => holdSpace(false));
}

/** The inside of a section is board like any other; it is taken by its title. */
const isOpenGround = (item: Item, target: EventTarget | null): boolean =>
  isSection(item) && !(target instanceof Element && target.closest('.words'));

function planPress(canvas: Canvas, { target, shiftKey, ctrlKey, metaKey, pointerType }: PointerEvent): Plan {
  const { scene, selection, tool, edits, entityManager, only } = canvas;
  if (tool === 'pen') return { drag: (start) => beginStroke(canvas, start) };
  const grip = target instanceof HTMLElement ? target.dataset['grip']?.split(' ').map(Number) : undefined;
  if (grip && only) return { drag: (start) => beginResize(canvas, only, { x: grip[0] ?? 0, y: grip[1] ?? 0 }, start) };

  const item = scene.itemAt(target);
  const isAdding = shiftKey || ctrlKey || metaKey || tool === 'marquee';
  const tap = (): void => {
    if (!item) return canvas.select(shiftKey ? canvas.selected : []);
    if (!isAdding) canvas.select([item]);
    else if (canvas.selection.has(item)) canvas.select(canvas.selected.filter((other) => other !== item));
    else canvas.select([...canvas.selected, item]);
    canvas.afterClick();
  };
  const isGround = !item || (isOpenGround(item, target) && !selection.has(item));
  if (item && !isGround && !item.get('locked') && edits.may('update/position', item)) {
    const drag = (start: Point): Gesture | undefined => {
      canvas.editing.finish();
      if (!canvas.selection.has(item)) canvas.select([...(isAdding ? canvas.selected : []), item]);
      return beginMove(canvas, start);
    };
    return { tap, drag };
  }
  // Two fingers on a trackpad move the board already, which leaves the drag free to select.
  const hasTrackpad = pointerType === 'mouse' && entityManager.user?.getNavigationMode(entityManager) === 1;
  if (!isAdding && !hasTrackpad) return { tap, pans: true };
  return { tap, drag: (start) => beginMarquee(canvas, start, isAdding) };
}
