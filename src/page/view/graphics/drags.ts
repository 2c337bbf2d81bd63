/*
 * Turns presses on circles into drags and writes the drop to the store. A pointerdown records what
 * was pressed, and `followPresses` consults that record to begin a drag, for which one `Carry` is
 * made. During the drag the nodes keep their own places; only their `carried` shift changes, and
 * the arrows follow it. The target and middle found by the last step decide the drop, so `end`
 * relies on what `step` left behind.
 */
import { Events } from '../../base/halvoran/events';
import { settle } from '../../base/halvoran/settle';
import type { Point } from '../../canvas/math/vector';
import { type DragSession, followPresses } from '../../kit/drag/drag';
import { EdgeBands, isOnPanel, ontoDrawing } from '../../kit/drag/edges';
import type { StyleId } from '../../style/base';
import { categoryOf, flatten, type GroupCircle } from './board_tree';
import { makeSvg, pair, paint } from './drawing';
import { mayDrag, planDrop } from './drops';
import type { GroupCanvas } from './group_canvas';
import type { Node } from './node';
import { TaskNode } from './task/task';
import { TaskHold } from './task_hold';

/** This close to the edge of the window a dragged circle lets the canvas go on, at most so fast. */
const [edge, panSpeed] = [25, 15];
/** Around a circle, for its labels. */
const pictureMargin = 1.6;

/**
 * What a press leaves for the drag that may follow. `at` is in canvas coordinates, so it still
 * holds after the canvas has scrolled or zoomed.
 */
interface Pressed {
  node: Node;
  at: Point;
  edges: EdgeBands;
}

/** Lets tasks be dragged, and categories by their ring or their Move tab. */
export function followDrags(canvas: GroupCanvas): void {
  const { el } = canvas.scroller;
  let pressed: Pressed | undefined;
  let carry: Carry | undefined;
  // Compares the node itself, not just its id: one that was removed or replaced since the press
  // can't be dragged.
  const isMovable = (node: Node): boolean =>
    canvas.nodes.get(node.circle.id) === node && mayDrag(canvas.entityManager, canvas.model, node.circle);
  const onPress = (press: PointerEvent): void => {
    const { target, button, isPrimary } = press;
    // A second finger, or a press during a drag, must not overwrite `pressed`, which the running
    // drag still reads.
    if (!isPrimary || carry) return;
    const handle = target instanceof Element && button === 0 && target.closest('.task-circle, .ring, .group-move');
    const node = handle ? canvas.nodeOf(handle) : undefined;
    const at = canvas.toCanvas({ x: press.clientX, y: press.clientY });
    pressed = node && isMovable(node) ? { node, at, edges: new EdgeBands(el, edge, press) } : undefined;
    if (!pressed) return;
    // The press is the circle's: the canvas stays where it is. A finger must rest first.
    if (press.pointerType !== 'touch') press.preventDefault();
  };
  // Listens in the capture phase, so that `pressed` is set before handlers on the elements inside
  // see the press.
  canvas.listenToDom(el, 'pointerdown', onPress, { capture: true });
  const end = followPresses(el, () => (pressed ? el : undefined), {
    distance: 3.5,
    isOnDrawing: true,
    grip: { x: 0, y: 0 },
    ifMissed: 'vanish',
    isThere: () => pressed !== undefined && canvas.nodes.get(pressed.node.circle.id) === pressed.node,
    canDrag: () => pressed !== undefined && isMovable(pressed.node),
    // Making the helper also starts the carry: the constructor lifts the circles at once, and the
    // later steps find it in `carry`.
    makeHelper: () => pressed && (carry = new Carry(canvas, pressed.node, pressed)).el,
    onStep: (drag) => carry?.step(drag),
    onEnd(drag, outcome) {
      const ended = carry;
      // Cleared before `end` runs, so new presses are accepted whatever happens in there.
      carry = undefined;
      ended?.end(drag, outcome !== 'cancelled');
    },
  });
  canvas.own(end);
}

/** One circle in the hand, with all that it holds. A picture of them follows the pointer; they wait, pale, where they were. */
class Carry {
  readonly el = document.createElement('div');
  readonly #picture = makeSvg('svg');
  readonly #nodes: readonly Node[];
  /** What waits, pale, where it was. */
  readonly #lifted: SVGElement[] = [];
  /** From the middle of the circle to the pointer. */
  readonly #grip: Point;
  /**
   * Half the side of the square picture, in canvas units.
   */
  readonly #reach: number;
  readonly #edges: EdgeBands;
  /**
   * Where the circle's middle would now be on the canvas. `step` sets it, and the drop is planned
   * from it.
   */
  #middle: Point;
  #target: GroupCircle | undefined;
  #hold: TaskHold | undefined;
  /** Null until the picture is first painted. */
  #style: StyleId = null;

  constructor(
    private readonly canvas: GroupCanvas,
    private readonly node: Node,
    { at, edges }: Pressed,
  ) {
    const { x, y, r } = node;
    this.#edges = edges;
    this.#middle = { x, y };
    this.#grip = { x: at.x - x, y: at.y - y };
    // The circle and all those inside it; a circle without a node is passed over.
    this.#nodes = flatten([node.circle]).flatMap(({ id }) => canvas.nodes.get(id) ?? []);
    // A task of radius 20 gets a reach of 32, and so a view box 64 wide.
    const reach = (this.#reach = node instanceof TaskNode ? r * pictureMargin : r + 2);
    this.#picture.setAttribute('viewBox', `${x - reach} ${y - reach} ${2 * reach} ${2 * reach}`);
    for (const { el } of this.#nodes) this.#lift(el, el.getAttribute('transform') ?? '');
    for (const each of this.#nodes) {
      const name = canvas.names.of(each);
      // The picture draws a canvas unit `zoom` pixels wide, so the inverse scale keeps a name at
      // its own size: at zoom 2 it is halved here and doubled there.
      if (name) this.#lift(name, `translate(${pair(each)}) scale(${1 / canvas.zoom})`);
    }
    this.el.className = `canvas-picture ${canvas.el.dataset['look'] ?? ''}`;
    this.el.append(this.#picture);
  }

  /**
   * Only the children are cloned, into a fresh group with the same classes. The id and the colours
   * set on the original stay behind, so the copy takes the picture's colours. The classes are read
   * before `lifted` is added, or the copy would have it too.
   */
  #lift(el: SVGElement, transform: string): void {
    const copy = makeSvg('g', el.classList.value);
    copy.setAttribute('transform', transform);
    copy.append(...el.cloneNode(true).childNodes);
    this.#picture.append(copy);
    el.classList.add('lifted');
    this.#lifted.push(el);
  }

  step(drag: DragSession): void {
    const { canvas, node } = this;
    const point = ontoDrawing(canvas.scroller.el, drag.point);
    const pointer = canvas.toCanvas(point);
    this.#middle = { x: pointer.x - this.#grip.x, y: pointer.y - this.#grip.y };
    // Its own id is ignored, or the dragged circle would be found under the pointer.
    const under = this.#isInside(drag) ? canvas.circleAt(point, node.circle.id) : undefined;
    this.#holdOver(canvas.nodes.get(under?.id ?? ''));
    // While a hold is still waiting, the drag counts as a plain move into the category below.
    const isDecided = this.#hold !== undefined && this.#hold.state !== 'waiting';
    this.#target = categoryOf(under);
    canvas.markDropTarget(isDecided ? undefined : this.#target);
    // On the bare canvas a category keeps its colour, and a task has none.
    const bareStyle = node.circle.kind === 'group' ? node.circle.model.get('style') : undefined;
    this.#paint(isDecided ? node.circle.style : (this.#target?.style ?? bareStyle));
    this.el.classList.toggle('is-linking', isDecided);
    // Once a link is allowed the arrows go back to the task's own place, though the picture stays
    // with the pointer.
    this.#carryBy(this.#hold?.state === 'allowed' ? { x: 0, y: 0 } : this.#way);
    this.#fitPicture();
    this.#panAtEdge(drag.point);
  }

  /**
   * How far the circle has been carried. Gripped at 105, 50 with its middle at 100, 50, the grip
   * is 5, 0; a pointer at 135, 70 then gives a middle of 130, 70 and a way of 30, 20.
   */
  get #way(): Point {
    return { x: this.#middle.x - this.node.x, y: this.#middle.y - this.node.y };
  }

  #isInside({ point }: DragSession): boolean {
    const { scroller } = this.canvas;
    const { x, y } = ontoDrawing(scroller.el, point);
    return scroller.isPositionWithinBounds(x, y) && !isOnPanel(scroller.el, point);
  }

  #holdOver(under: Node | undefined): void {
    const { canvas, node } = this;
    // A hold lasts while the pointer stays over the same node; leaving it ends the hold, and
    // coming back starts a new one.
    if (this.#hold?.target === under) return this.#hold?.updatePosition();
    this.#hold?.end();
    this.#hold = node instanceof TaskNode && under instanceof TaskNode ? new TaskHold(canvas, node, under) : undefined;
  }

  #paint(style: StyleId): void {
    if (style === this.#style) return;
    this.#style = style;
    paint(this.el, style, this.canvas.palette);
    for (const node of this.#nodes) this.canvas.arrows.recolour(node, style);
  }

  #carryBy(way: Point): void {
    const { carried } = this.node;
    // `#way` builds a new object each time, so the numbers are compared. An unchanged shift spares
    // the arrows the work.
    if (carried?.x === way.x && carried.y === way.y) return;
    for (const node of this.#nodes) node.carried = way;
    this.canvas.arrows.follow(this.#nodes);
  }

  /** The wheel may zoom meanwhile. */
  #fitPicture(): void {
    const { zoom } = this.canvas;
    const [grip, reach] = [this.#grip, this.#reach];
    const side = `${2 * reach * zoom}px`;
    // Puts the gripped point at the helper's origin. With a reach of 32, a grip of 5 and zoom 2,
    // the side is 128px and left is -74px.
    const [left, top] = [`${-(reach + grip.x) * zoom}px`, `${-(reach + grip.y) * zoom}px`];
    Object.assign(this.#picture.style, { width: side, height: side, left, top });
  }

  #panAtEdge(point: Point): void {
    const { scroller } = this.canvas;
    const { x, y } = this.#edges.reach(point);
    // Speed grows with the reach into the band: a reach of 10 gives 15 * 10 / 25 = 6.
    if (x || y) scroller.autoPan({ x: (panSpeed * x) / edge, y: (panSpeed * y) / edge });
    else scroller.stopAutoPan();
  }

  /** The circles go on from where they were let go: to their new places, or back. */
  end(drag: DragSession, isDropped: boolean): void {
    const { canvas } = this;
    const hold = this.#hold;
    // Read once before the loop: it is measured from the node's place, which `moveTo` changes, so
    // later circles would otherwise get no shift.
    const way = this.#way;
    hold?.end();
    canvas.scroller.stopAutoPan();
    canvas.markDropTarget(undefined);
    for (const el of this.#lifted) el.classList.remove('lifted');
    for (const node of this.#nodes) {
      node.carried = undefined;
      node.moveTo({ x: node.x + way.x, y: node.y + way.y, r: node.r });
    }
    // A removed canvas has its circles put down, but nothing is written or drawn.
    if (canvas.isRemoved) return;
    if (isDropped && this.#isInside(drag))
      settle(() => (hold && hold.state !== 'waiting' ? hold.drop() : this.#drop()));
    canvas.arrows.follow(this.#nodes);
    canvas.requestRender();
  }

  #drop(): void {
    const { entityManager, model: board } = this.canvas;
    const { circle } = this.node;
    const patches = planDrop(entityManager, board.id, circle, this.#target, this.#middle);
    if (!patches.length) return;
    entityManager.updateEntity({ entity: circle.model, patches });
    // From bare canvas to bare canvas both ids are undefined, which counts as no change of group.
    const hasChangedGroup = this.#target?.id !== circle.parent?.id;
    if (circle.kind === 'task') Events.trigger('task/moved', circle.model, { hasChangedGroup });
  }
}
