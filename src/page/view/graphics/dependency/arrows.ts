/*
 * Keeps the SVG arrows of a board and reuses them from one `show` to the next. `show` rebuilds two
 * indexes, by dependency id and by task node, and the other methods look arrows up there. It needs
 * a node map that is already up to date.
 */
import { conf } from '../../../base/conf';
import { motionMs } from '../../../kit/slide';
import type { Dependency } from '../../../model/dependency';
import type { StyleId } from '../../../style/base';
import { makeSvg } from '../drawing';
import type { Node } from '../node';
import { TaskNode } from '../task/task';
import { Arrow } from './dependency';

/** The layer of arrows: one for each dependency whose two tasks are shown. */
export class Arrows {
  readonly el = makeSvg('g', 'dependency-layer');
  #arrows = new Map<string, Arrow>();
  /**
   * Each arrow is listed under both its tasks. The key is the node object, so a node that replaces
   * another has no arrows until the next `show`.
   */
  #byTask = new Map<Node, Arrow[]>();

  constructor(private readonly colourOf: (style: StyleId) => string) {}

  get(id: string | undefined): Arrow | undefined {
    return this.#arrows.get(id ?? '');
  }

  of(task: Node): readonly Arrow[] {
    return this.#byTask.get(task) ?? [];
  }

  show(links: readonly Dependency[], nodes: ReadonlyMap<string, Node>, isAnimated: boolean): void {
    // Arrows still wanted are taken out of this map in the loop; what remains at the end has to
    // go.
    const former = this.#arrows;
    const fadeMs = isAnimated ? motionMs(conf.canvas.node.animFadeDuration) : 0;
    this.#arrows = new Map();
    this.#byTask = new Map();
    for (const link of links) {
      const [start, end] = [nodes.get(link.get('predecessorTaskId')), nodes.get(link.get('successorTaskId'))];
      if (!(start instanceof TaskNode && end instanceof TaskNode)) continue;
      let arrow = former.get(link.id);
      // An arrow keeps its two nodes for life, so a flipped dependency or a replaced node needs a
      // new one. That one takes over without fading in.
      if (arrow?.startTask !== start || arrow.endTask !== end) {
        const isNew = !arrow;
        arrow?.el.remove();
        arrow = new Arrow(link, start, end);
        this.el.append(arrow.el);
        if (isNew && fadeMs) arrow.el.animate({ opacity: [0, 1] }, fadeMs);
      }
      former.delete(link.id);
      // A carried task's arrows have the colour given by `recolour`, which a render during the
      // drag must not undo.
      if (!start.carried) arrow.el.style.color = this.colourOf(start.circle.style);
      this.#arrows.set(link.id, arrow);
      for (const task of [start, end]) this.#byTask.set(task, [...this.of(task), arrow]);
    }
    for (const { el, model } of former.values()) {
      // One whose task goes would point at nothing while it fades.
      if (fadeMs && model.isDeleted()) el.animate({ opacity: [1, 0] }, fadeMs).onfinish = () => el.remove();
      else el.remove();
    }
  }

  follow(nodes: Iterable<Node>): void {
    if (!this.#arrows.size) return;
    // The set keeps an arrow between two moved nodes from being worked out twice.
    for (const arrow of new Set([...nodes].flatMap((node) => this.of(node)))) arrow.updatePosition();
  }

  /** Until the next `show`. */
  recolour(task: Node, style: StyleId): void {
    for (const { el, startTask } of this.of(task)) if (startTask === task) el.style.color = this.colourOf(style);
  }
}
