/*
 * Draws sample categories as circles full of task circles, packs them, and moves tasks between
 * them. Each category has a packer for its tasks, and one more packs the categories. Layout runs
 * from the inside out: tasks first, then the category's radius and ring, then the whole board.
 * Tasks are drawn inside their category's group, so their packed places count from its centre. The
 * first layout is applied at once, while a drop lets the circles slide to their new places.
 */
import { Group as GroupStyle } from '../../style/group';
import type { ThemePalette } from '../../style/theme/palette';
import { Circle } from '../element/circle';
import type { Element } from '../element/element';
import { Group } from '../element/group';
import { Path } from '../element/path';
import { TextOnPath } from '../element/text_on_path';
import { GroupLayout, type GroupLayoutNode } from '../layout/mixin/group_layout';
import type { LayoutNode } from '../layout/mixin/node_layout';
import { Packed } from '../layout/packed';
import type { Point } from '../math/vector';
import type { SampleCategory } from './sample';
import { drawTask, type TaskNode } from './task_circle';

interface CategoryNode extends GroupLayoutNode {
  readonly el: Group;
  readonly tasks: TaskNode[];
  readonly category: SampleCategory;
  /** Draws the ring as large as it is now. */
  resize(): void;
}

function drawCategory(category: SampleCategory, palette: ThemePalette, parent: Element): CategoryNode {
  const style = GroupStyle.createStyle(category.style, palette);
  const el = new Group().class('category-circle').setAttribute('data-id', category._id).appendTo(parent);
  const ring = new Circle().class('ring').fill(style.getStrokeColor()).appendTo(el);
  const plate = new Circle().class('plate').fill(style.getFillColor()).appendTo(el);
  const id = `ring-${category._id}`;
  const line = new Path().id(id).fill('none').appendTo(el);
  const name = new TextOnPath()
    .href(`#${id}`)
    .fontFamily("'Open Sans', Arial, sans-serif")
    .fontWeight(600)
    .fontSize(22)
    .textAlignment('start');
  name.class('name').fill(style.getTextColor()).appendTo(el);
  const tasks = category.tasks.map((task) => drawTask(task, category, palette, el));
  // Uses the node that is only made further down, so it must not run before this function has
  // built it. It also sets the name for the first time, so a category shows no name until it has
  // been arranged.
  const resize = (): void => {
    const inner = node.getInnerRadius();
    ring.radius(inner + node.getStrokeWidth());
    plate.radius(inner);
    // Begins to the upper left and reads clockwise.
    const r = inner + 6;
    // The arc runs from 0.52 radians above the left end of the horizontal to 0.2 below the right
    // end. That is π - 0.32, about 162 degrees and less than half a circle, so the large-arc flag
    // is 0; the sweep flag 1 makes it clockwise.
    line.path(
      `M${-r * Math.cos(0.52)} ${-r * Math.sin(0.52)}A${r} ${r} 0 0 1 ${r * Math.cos(0.2)} ${r * Math.sin(0.2)}`,
    );
    name.text(category.name);
  };
  // The spread makes a fresh object for each category; assigning to GroupLayout itself would make
  // them all share one state.
  const node: CategoryNode = Object.assign({ ...GroupLayout }, { el, tasks, category, resize });
  node.setLayoutModel({ _id: category._id });
  return node;
}

/** A board of the real size, drawn and laid out with what real boards use. */
export class SampleCanvas {
  readonly root = new Group().class('sample-board');
  readonly #categories: CategoryNode[];
  readonly #whole = new Packed();
  readonly #packers = new Map<CategoryNode, Packed>();
  #frame = 0;

  constructor(
    board: readonly SampleCategory[],
    private readonly palette: ThemePalette,
  ) {
    this.#categories = board.map((category) => drawCategory(category, palette, this.root));
    for (const category of this.#categories) this.#packers.set(category, new Packed());
    this.#whole.clipToBounds = true;
    this.#whole.setNodes(this.#categories);
    // The radius of a category depends on its tasks, so all are arranged before the board is
    // packed.
    for (const category of this.#categories) this.#arrange(category);
    this.#whole.calculateLayout();
    for (const node of this.#nodes()) node.el.position(node.packedX ?? 0, node.packedY ?? 0);
  }

  #arrange(category: CategoryNode): void {
    this.#packers.get(category)?.setNodes(category.tasks).calculateLayout();
    category.calculateRadius();
    category.resize();
  }

  #nodes(): (LayoutNode & { el: Group })[] {
    return this.#categories.flatMap((category) => [category, ...category.tasks]);
  }

  findTask(el: globalThis.Element): TaskNode | undefined {
    // Categories carry a data-id too. A press on a ring finds an id such as category-3, which no
    // task has, and gives undefined.
    const id = el.closest('[data-id]')?.getAttribute('data-id');
    return this.#categories.flatMap(({ tasks }) => tasks).find((task) => task.getID() === id);
  }

  /** Puts a task down, in whatever category lies there, and lets all others make room. */
  drop(task: TaskNode, at: Point): void {
    // A node that an earlier drop has replaced is in no category any more, and the drop then does
    // nothing.
    const from = this.#categories.find(({ tasks }) => tasks.includes(task));
    const distance = ({ packedX, packedY }: LayoutNode): number =>
      Math.hypot(at.x - (packedX ?? 0), at.y - (packedY ?? 0));
    // Outside of all circles the task goes back to the category it came from.
    const to = this.#categories.find((category) => distance(category) < category.getRadius()) ?? from;
    if (!from || !to) return;
    from.tasks.splice(from.tasks.indexOf(task), 1);
    task.el.remove();
    // In the colours of its category.
    const dropped = drawTask(task.task, to.category, this.palette, to.el);
    to.tasks.push(dropped);
    // From board to category coordinates: dropped at 540, 280 in a category at 500, 300, the task
    // stands at 40, -20. The slide starts from there, where the pointer let go.
    dropped.packedX = at.x - (to.packedX ?? 0);
    dropped.packedY = at.y - (to.packedY ?? 0);
    dropped.el.position(dropped.packedX, dropped.packedY);
    // The set keeps a category from being arranged twice when the task stays in it.
    for (const category of new Set([from, to])) this.#arrange(category);
    this.#whole.calculateLayout();
    this.#slide();
  }

  /** All go to their new places together. */
  #slide(): void {
    cancelAnimationFrame(this.#frame);
    // Starts from where each circle stands now, so a drop during a slide goes on without a jump.
    // Circles less than half a unit from their place are left alone.
    const moved = this.#nodes().flatMap((node) => {
      const { x, y } = node.el.position();
      const [dx, dy] = [(node.packedX ?? 0) - x, (node.packedY ?? 0) - y];
      return Math.hypot(dx, dy) > 0.5 ? [{ el: node.el, x, y, dx, dy }] : [];
    });
    const start = performance.now();
    const step = (): void => {
      const part = Math.min(1, (performance.now() - start) / 300);
      // Fast at first, then slowing down: after half the time, 1 - 0.5 ** 3 = 0.875 of the way is
      // done. At the end it is exactly 1, so the circles land on their packed places.
      const eased = 1 - (1 - part) ** 3;
      for (const { el, x, y, dx, dy } of moved) el.position(x + dx * eased, y + dy * eased);
      if (part < 1) this.#frame = requestAnimationFrame(step);
    };
    step();
  }

  remove(): void {
    cancelAnimationFrame(this.#frame);
    this.root.remove();
  }
}
