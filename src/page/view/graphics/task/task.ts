import { render } from 'lit-html';
import type { EntityStore } from '../../../collection/entities';
import { type TaskCircle, taskRadius } from '../board_tree';
import { makeSvg, pair } from '../drawing';
import { Node } from '../node';
import { drawCircleTask, taskClasses } from './circle_task';
import { discRadius } from './name';

/** A task on the canvas: a plain disc, until it comes near the window and gets its face. */
export class TaskNode extends Node<TaskCircle> {
  /** Its face shows what is no longer so. */
  isStale = false;
  /** Its face shows more than its name and its picture. */
  hasDetails = false;
  readonly #disc = makeSvg('circle', 'disc');
  #face: SVGGElement | undefined;

  constructor(circle: TaskCircle) {
    super(circle, 'task-circle');
    this.el.append(this.#disc);
    this.invalidate();
  }

  get hasFace(): boolean {
    return this.#face !== undefined;
  }

  invalidate(): void {
    this.isStale = true;
    for (const [name, isOn] of Object.entries(taskClasses(this.circle.model))) this.el.classList.toggle(name, isOn);
  }

  drawFace(store: EntityStore, hasDetails = true): void {
    if (!this.#face) {
      this.#face = makeSvg('g');
      this.el.replaceChildren(this.#face);
      this.place();
    }
    render(drawCircleTask(this.circle.model, store, `circle-${this.circle.id}`, hasDetails), this.#face);
    this.hasDetails = hasDetails;
    this.isStale = false;
  }

  dropFace(): void {
    this.#face = undefined;
    this.hasDetails = false;
    this.el.replaceChildren(this.#disc);
    this.place();
  }

  /** Thousands of transforms would cost frames: a plain disc has none. */
  protected place(): void {
    const scale = this.r / taskRadius;
    if (this.#face) return this.#face.setAttribute('transform', `translate(${pair(this)}) scale(${scale})`);
    this.#disc.setAttribute('cx', this.x.toFixed(1));
    this.#disc.setAttribute('cy', this.y.toFixed(1));
    this.#disc.setAttribute('r', (discRadius * scale).toFixed(1));
  }
}
