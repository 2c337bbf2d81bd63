import { debounce } from '../../base/timing/debounce';
import { oncePerFrame } from '../../base/timing/throttle';
import type { ScrollValues } from '../../canvas/scroller/engine';
import type { Canvas } from './canvas';
import type { Disc } from './node';
import { TaskNode } from './task/task';

/** Where more tasks than this are in sight, nobody can read them: they stay plain discs. */
const mostInSight = 700;
const leastZoom = 0.15;
/** So many more are kept ready around the window, drawn while it rests: a pan then has nothing to draw. Most boards have fewer. */
const mostAround = 700;
/** The nearest of them have their details too, which cost several times as much as a name. The others get theirs at the next rest. */
const mostDetailed = 300;
const restMs = 170;
/** For drawing faces in one frame: while some in sight are waited for, and at all other times. */
const sliceMs = { missed: 25, other: 10 };

export interface Area {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export const reaches = ({ x, y, r }: Disc, { left, top, right, bottom }: Area): boolean =>
  x + 1.4 * r > left && x - 1.4 * r < right && y + 1.4 * r > top && y - 1.4 * r < bottom;

/** How far outside of an area a circle lies. */
const distanceFrom = ({ left, top, right, bottom }: Area, { x, y }: Disc): number =>
  Math.hypot(Math.max(0, left - x, x - right), Math.max(0, top - y, y - bottom));

/** Gives the tasks near the window their names and marks, and takes them from those far away. */
export class Faces {
  #tasks: readonly TaskNode[] = [];
  #isMoving = false;
  #values: ScrollValues | undefined;
  readonly #drawSoon = oncePerFrame(() => this.draw());
  readonly #rest = debounce(() => {
    this.#isMoving = false;
    this.draw();
  }, restMs);

  constructor(private readonly canvas: Canvas) {
    canvas.own(() => this.#drawSoon.cancel());
    canvas.own(() => this.#rest.cancel());
    canvas.listenTo(canvas.scroller, 'event:scroll-changed', (values) => {
      const before = this.#values;
      this.#values = values;
      this.#isMoving = true;
      this.#rest();
      // A zoom only stretches the picture, which must stay as it is meanwhile: also while it pushes against its limit.
      if (values.zoom === before?.zoom && (values.left !== before.left || values.top !== before.top)) this.#drawSoon();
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
    const sight = canvas.visibleArea();
    const inSight = this.#tasks.filter(({ circle }) => reaches(circle, sight));
    const isReadable = canvas.zoom >= leastZoom && inSight.length <= mostInSight;
    const lacksFace = (task: TaskNode): boolean => !task.hasFace || task.isStale;
    const isMissed = isReadable && inSight.some(lacksFace);
    // Any change costs a new painting: on the way there are few and large ones, and only when they are missed.
    if (this.#isMoving && !isMissed) return;
    const around = isReadable ? this.#around(sight) : [];
    const kept = new Set(isReadable ? [...inSight, ...around] : []);
    for (const task of this.#tasks) if (task.hasFace && !kept.has(task)) task.dropFace();
    if (!isReadable) return;
    // A small board is soon drawn in full, also on the way.
    const mayDetail = !this.#isMoving || this.#tasks.length <= mostDetailed;
    const isWaitedFor = mayDetail && (isMissed || inSight.some(({ hasDetails }) => !hasDetails));
    const until = performance.now() + (isWaitedFor ? sliceMs.missed : sliceMs.other);
    const drawEach = (tasks: readonly TaskNode[], withDetails: boolean): boolean =>
      tasks.every((task) => {
        if (!lacksFace(task) && (task.hasDetails || !withDetails)) return true;
        if (performance.now() > until) return false;
        task.drawFace(canvas.entityManager, withDetails || task.hasDetails);
        return true;
      });
    const isDone =
      drawEach(inSight, mayDetail) && drawEach(around, false) && drawEach(around.slice(0, mostDetailed), mayDetail);
    if (!isDone) this.#drawSoon();
  }

  /** The nearest first. */
  #around(sight: Area): TaskNode[] {
    return this.#tasks
      .filter(({ circle }) => !reaches(circle, sight))
      .map((task) => ({ task, distance: distanceFrom(sight, task.circle) }))
      .toSorted((a, b) => a.distance - b.distance)
      .slice(0, mostAround)
      .map(({ task }) => task);
  }
}
