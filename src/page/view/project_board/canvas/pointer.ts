import { Input } from '../../../canvas/input/input';
import { EdgeBands, isOnPanel, ontoDrawing, Pace } from '../../../kit/drag/edges';
import { closePopups } from '../../../kit/popover';
import type { LabelEditor } from '../../editor/label_editor';
import { isCollection, isSection, type Item } from '../elements';
import type { Canvas } from './canvas';
import { centreOf, covers, type Point } from './geometry';
import { beginMarquee, beginMove, beginResize, beginStroke, type Gesture } from './gestures';
import { showContextMenu } from './menus';

/** What a press does when it is released on the spot, and when it becomes a drag. */
interface Plan {
  tap?: () => void;
  drag?: (start: Point) => Gesture | undefined;
  /** The board follows the pointer. With a drag as well, that is for a finger that has rested. */
  pans?: boolean;
}

const tools = '.tray, .first-steps';
/** These answer the pointer by themselves. A finger that moves on a text or a button pushes the board all the same. */
const ownPointer = `${tools}, .text-editor, button, a`;
const edgePx = 36;
/** Pixels in a frame, at the very edge. */
const edgeSpeed = 14;

export function takePointer(canvas: Canvas): void {
  const { scene, scroller, overlay } = canvas;
  const input = new Input(canvas.el, { dragMinDistance: 3, holdTimeout: 2 ** 30 });
  let plan: Plan = {};
  let start: Point = { x: 0, y: 0 };
  let gesture: Gesture | undefined;
  /** The selection at its start. */
  let before: readonly Item[] = [];
  let last: PointerEvent | undefined;
  let frame = 0;
  let isSpaceHeld = false;

  const end = (isCancelled: boolean): void => {
    const ended = gesture;
    gesture = undefined;
    cancelAnimationFrame(frame);
    ended?.end(isCancelled);
    if (ended && isCancelled) canvas.select(before);
    overlay.setBusy(false);
  };
  const step = (): void => {
    if (!last || !gesture) return;
    const { x, y } = gesture.isMove ? ontoDrawing(canvas.el, last) : last;
    gesture.step(scroller.toMap({ clientX: x, clientY: y }), last);
  };
  const panAtEdge = (edges: EdgeBands, pace = new Pace()): void => {
    frame = requestAnimationFrame(() => panAtEdge(edges, pace));
    if (!last || canvas.tool === 'pen') return;
    const { x, y } = edges.reach(last);
    const way = (edgeSpeed / edgePx) * pace.step();
    if (x || y) scroller.scrollBy(x * way, y * way);
  };
  const begin = (press: PointerEvent): void => {
    before = canvas.selected;
    gesture = plan.drag?.(start);
    if (!gesture) return;
    closePopups();
    overlay.setBusy(true);
    last = undefined;
    panAtEdge(new EdgeBands(canvas.el, edgePx, press));
  };
  canvas.own(() => {
    input.remove();
    cancelAnimationFrame(frame);
  });

  /**
   * The text that is being written, where the press belongs to it: on all of a note, also under the inner side of its frame, but of
   * what holds others only on its title.
   */
  const textAt = ({ target, clientX, clientY }: MouseEvent): LabelEditor | undefined => {
    const { item, editor } = canvas.editing;
    if (!item || !(target instanceof Element)) return undefined;
    const isHolder = isSection(item) || isCollection(item);
    if (target.closest('.words') && item === scene.itemAt(target)) return editor;
    const isWithin = target.matches('[data-grip]') && covers(scene.rectOf(item), scroller.toMap({ clientX, clientY }));
    return !isHolder && (isWithin || item === scene.itemAt(target)) ? editor : undefined;
  };
  const planFor = (press: PointerEvent): Plan => {
    const { target, button, pointerType } = press;
    if (button === 1) return { pans: true };
    if (!(target instanceof Element) || button !== 0) return {};
    if (target.closest(ownPointer)) return pointerType === 'touch' && !target.closest(tools) ? { pans: true } : {};
    if (isSpaceHeld) return { pans: true };
    const text = pointerType === 'touch' ? undefined : textAt(press);
    if (!text) return planPress(canvas, press);
    text.selectFrom(press);
    return {};
  };

  input.on('touch', ({ gesture: { srcEvent: press, touches } }) => {
    if (touches.length > 1) {
      plan = {};
      return end(true);
    }
    plan = planFor(press);
    start = scroller.toMap(press);
    if (plan.pans) scroller.startPan(press, plan.drag && (() => begin(press)));
    else if (plan.drag) scroller.stopScrolling();
  });
  input.on('dragstart', ({ gesture: { startEvent } }) => plan.pans || begin(startEvent));
  input.on('drag', (event) => {
    last = event.gesture.srcEvent;
    step();
  });
  input.on('dragend', ({ isCancelled }) => {
    end(isCancelled || (gesture?.isMove === true && last !== undefined && isOnPanel(canvas.el, last)));
  });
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
    if (!target.closest('.tray')) (textAt(event) ?? canvas).focus();
  });
  canvas.listenToDom(canvas.el, 'pointermove', ({ clientX: x, clientY: y }) => (canvas.pointer = { x, y }));
  canvas.listenToDom(canvas.el, 'pointerleave', () => (canvas.pointer = undefined));
  const openMenu = (event: PointerEvent): void => {
    const { target, clientX: x, clientY: y, button, pointerType } = event;
    if (target instanceof Element && target.closest('.text-editor')) return;
    event.preventDefault();
    // On a Mac it comes with a press of the main button and Ctrl, whose release would change the selection. A finger may still drag.
    plan = pointerType === 'touch' && plan.drag ? { drag: plan.drag, pans: true } : {};
    if (button !== 2 && !event.ctrlKey && pointerType !== 'touch') {
      const bounds = scene.boundsOf(canvas.selected);
      return showContextMenu(canvas, scroller.toClient(bounds ? centreOf(bounds) : canvas.middle));
    }
    const item = scene.itemAt(target);
    if (!item || isOpenGround(item, target)) canvas.select([]);
    else if (!canvas.selection.has(item)) canvas.select([item]);
    showContextMenu(canvas, { x, y });
  };
  canvas.listenToDom(scroller.el, 'contextmenu', openMenu);
  canvas.listenToDom(canvas.focusEl, 'contextmenu', openMenu);

  const holdSpace = (isHeld: boolean): void => {
    isSpaceHeld = isHeld;
    canvas.el.classList.toggle('is-grabbing', isHeld);
  };
  canvas.listenToDom(canvas.focusEl, 'keydown', ({ key }) => key === ' ' && holdSpace(true));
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
  const isFinger = pointerType === 'touch';
  const isTaken = !isGround && !(isFinger && tool === 'marquee');
  if (item && isTaken && !item.get('locked') && edits.may('update/position', item)) {
    const drag = (start: Point): Gesture | undefined => {
      canvas.editing.finish();
      if (!canvas.selection.has(item)) canvas.select([...(isAdding ? canvas.selected : []), item]);
      return beginMove(canvas, start);
    };
    return { tap, drag, pans: isFinger };
  }
  // Two fingers on a trackpad move the board already, which leaves the drag free to select.
  const hasTrackpad = pointerType === 'mouse' && entityManager.user?.getNavigationMode(entityManager) === 1;
  if (!isAdding && !hasTrackpad) return { tap, pans: true };
  return { tap, drag: (start) => beginMarquee(canvas, start, isAdding) };
}
