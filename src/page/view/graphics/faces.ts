import { debounce } from '../../base/timing/debounce';
import { oncePerFrame } from '../../base/timing/throttle';
import type { Canvas } from './canvas';
import type { Disc } from './node';
import { TaskNode } from './task/task';

/** Where more tasks than this are in sight, nobody can read them: they stay plain discs. */
const mostInSight = 700;
const leastZoom = 0.15;
/** Faces are kept ready so far around the window, in pixels. */
const margin = 450;
const restMs = 170;
/** For drawing faces: while the canvas moves, and while somebody waits for them. */
const sliceMs = { moving: 25, resting: 30 };

export interface Area {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export const reaches = ({ x, y, r }: Disc, { left, top, right, bottom }: Area): boolean =>
  x + 1.4 * r > left && x - 1.4 * r < right && y + 1.4 * r > top && y - 1.4 * r < bottom;

/** Gives the tasks near the window their names and marks, and takes them from those far away. */
export class Faces {
  #tasks: readonly TaskNode[] = [];
  #isMoving = false;
  #zoom = 0;
  readonly #drawSoon = oncePerFrame(() => this.draw());
  readonly #rest = debounce(() => {
    this.#isMoving = false;
    this.draw();
  }, restMs);

  constructor(private readonly canvas: Canvas) {
    canvas.own(() => this.#drawSoon.cancel());
    canvas.own(() => this.#rest.cancel());
    canvas.listenTo(canvas.scroller, 'event:scroll-changed', ({ zoom }) => {
      this.#isMoving = true;
      this.#rest();
      // A zoom only stretches the picture, which must stay as it is meanwhile.
      if (zoom === this.#zoom) this.#drawSoon();
      this.#zoom = zoom;
    });
  }

  /** Other tasks are shown. */
  collect(): void {
    this.#tasks = [...this.canvas.nodes.values()].filter((node) => node instanceof TaskNode);
  }

  /** Something that any of them may show has changed. */
  invalidateAll(): void {
    for (const task of this.#tasks) task.isStale = true;
    this.#drawSoon();
  }

  draw(): void {
    const { canvas } = this;
    const [sight, around] = [canvas.visibleArea(), canvas.visibleArea(margin)];
    const near = this.#tasks.filter(({ circle }) => reaches(circle, around));
    const inSight = near.filter(({ circle }) => reaches(circle, sight));
    const isReadable = canvas.zoom >= leastZoom && inSight.length <= mostInSight;
    const lacksFace = (task: TaskNode): boolean => !task.hasFace || task.isStale;
    // Any change costs a new painting: on the way there are few and large ones, and only when they are missed.
    if (this.#isMoving && !(isReadable && inSight.some(lacksFace))) return;
    const kept = new Set(isReadable ? near : []);
    for (const task of this.#tasks) if (task.hasFace && !kept.has(task)) task.dropFace();
    if (!isReadable) return;
    const until = performance.now() + (this.#isMoving ? sliceMs.moving : sliceMs.resting);
    for (const task of [...inSight, ...near]) {
      if (!lacksFace(task)) continue;
      if (performance.now() > until) return this.#drawSoon();
      task.drawFace(canvas.entityManager);
    }
  }
}
