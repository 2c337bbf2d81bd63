/*
 * Follows one dragged task while it rests on one target, from the first contact to the end of the
 * hold. The constructor starts a timer; when it fires, the pair is checked, and either an arrow or
 * a message appears. `drop` creates the dependency only after a positive check, and `end` takes
 * everything down again, so a caller needs both.
 */
import { nothing, svg } from 'lit-html';
import { conf } from '../../base/conf';
import type { Canvas, Overlay } from './canvas';
import { createDependency, refuseDependency } from './dependency/actions';
import { arrowBetween } from './dependency/dependency';
import { TaskDropNoPreview } from './preview/task_no_drop_preview';
import type { TaskNode } from './task/task';

/** A dragged task rests on another one. After a moment that becomes the offer of a dependency, or its refusal. */
export class TaskHold {
  /**
   * Written to `data-hold` of the target's element as well; the two have to change together.
   */
  state: 'waiting' | 'allowed' | 'refused' = 'waiting';
  #arrow: Overlay | undefined;
  #message: TaskDropNoPreview | undefined;
  readonly #cancel: () => void;

  constructor(
    private readonly canvas: Canvas,
    private readonly dragged: TaskNode,
    readonly target: TaskNode,
  ) {
    target.el.dataset['hold'] = this.state;
    this.#cancel = canvas.after(conf.canvas.preview.taskDropPreviewDelay, () => this.#decide());
  }

  #decide(): void {
    const { canvas, dragged, target } = this;
    const refusal = refuseDependency(canvas.entityManager, canvas.model, dragged.circle.model, target.circle.model);
    target.el.dataset['hold'] = this.state = refusal ? 'refused' : 'allowed';
    if (refusal) this.#message = new TaskDropNoPreview(canvas, refusal);
    else this.#arrow = canvas.addOverlay(() => this.#drawOffer(), dragged.circle.style);
    // A new message needs its place at once. With an arrow this does nothing.
    this.updatePosition();
  }

  /** From where the dragged task stands, for it will go back there. */
  #drawOffer(): unknown {
    const shape = arrowBetween(this.dragged, this.target);
    return shape
      ? svg`<g class="dependency offered"><path class="line" d=${shape.line} /><path class="head" d=${shape.head} /></g>`
      : nothing;
  }

  /**
   * Puts the message at the top edge of the target: with y 300 and r 50 it goes to 250.
   */
  updatePosition(): void {
    const { x, y, r } = this.target;
    this.#message?.updatePosition({ x, y: y - r });
  }

  drop(): void {
    const { canvas, dragged, target } = this;
    // A drop before the delay is over still finds `waiting`, and creates nothing.
    if (this.state !== 'allowed') return;
    createDependency(canvas.entityManager, canvas.model, dragged.circle.model, target.circle.model);
  }

  end(): void {
    // Comes first: a timer that fired later would set `data-hold` again and add an arrow or
    // message that nobody removes.
    this.#cancel();
    this.#arrow?.remove();
    this.#message?.remove();
    delete this.target.el.dataset['hold'];
  }
}
