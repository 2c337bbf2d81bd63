import { type DragSession, makeDraggable } from '../../kit/drag/drag';
import type { Point } from '../math/vector';
import { Module } from '../module/module';

/** What is told of a drag or a tap. Both places are the same record: the pointer, in the page. */
export interface DraggableEvent {
  pagePosition: Point;
  position: Point;
  /** What lies under the pointer. */
  target: Element | null;
}

export interface DraggableEvents {
  tap: [event: DraggableEvent];
  'drag:start': [event: DraggableEvent];
  'drag:drag': [event: DraggableEvent];
  /** It stays where it was released until `revert`, so that the listener can look what lies there. */
  'drag:end': [event: DraggableEvent];
  /** After a tap, and after a drag. */
  release: [event: DraggableEvent];
}

export interface Placeholder {
  el: HTMLElement;
  width?: number;
  height?: number;
}

const revertMs = 500;
/** A drag that was given up ends beside everything. */
const nowhere: Point = { x: -1, y: -1 };

/** Drags an element, or a picture of it, over the whole window. It decides nothing: whoever listens looks at where it ended. */
export class Draggable extends Module<DraggableEvents> {
  placeholder: Placeholder | undefined;
  #drag: DragSession | undefined;
  #isCancelled = false;
  #revertingUntil = 0;
  readonly #end: () => void;
  readonly #ending = new AbortController();

  constructor(
    readonly el: HTMLElement,
    options: { placeholder?: Placeholder } = {},
  ) {
    super();
    this.placeholder = options.placeholder;
    this.#end = makeDraggable(el, {
      grip: 'centre',
      ifMissed: 'stay',
      revertMs,
      // One that still slides back is left alone.
      canDrag: () => performance.now() > this.#revertingUntil,
      // Its targets are drawings, which its listeners know.
      canDrop: () => false,
      makeHelper: () => this.#makePicture(),
      onStart: (drag) => this.#onStart(drag),
      onStep: (drag) => this.#tell('drag:drag', drag),
      onEnd: (drag, outcome) => this.#onEnd(drag, outcome === 'cancelled'),
    });
    // The click that ends a drag never gets here.
    el.addEventListener('click', (event) => this.#onClick(event), { signal: this.#ending.signal });
  }

  /** Without a placeholder a copy of the element is dragged. */
  #makePicture(): HTMLElement | undefined {
    if (!this.placeholder) return undefined;
    const { el, width, height } = this.placeholder;
    el.style.width = `${width || 300}px`;
    el.style.height = `${height || 150}px`;
    return el;
  }

  #onStart(drag: DragSession): void {
    this.#drag = drag;
    this.#isCancelled = false;
    drag.helper.classList.add('dragging');
    this.#tell('drag:start', drag);
  }

  #onEnd(drag: DragSession, isGivenUp: boolean): void {
    drag.helper.classList.remove('dragging');
    if (this.#isCancelled) return;
    this.#tell('drag:end', drag, isGivenUp ? nowhere : undefined);
    this.#tell('release', drag);
  }

  #onClick({ pageX: x, pageY: y, target }: MouseEvent): void {
    const position = { x, y };
    const event = { pagePosition: position, position, target: target instanceof Element ? target : null };
    this.trigger('tap', event);
    this.trigger('release', event);
  }

  #tell(event: keyof DraggableEvents, { point, hit }: DragSession, at?: Point): void {
    const position = at ?? { x: point.x + window.scrollX, y: point.y + window.scrollY };
    this.trigger(event, { pagePosition: position, position, target: hit });
  }

  /** Ends the drag for the eye: a picture goes, the element itself slides back to its place. */
  revert(isAnimated = true): void {
    const drag = this.#drag;
    this.#drag = undefined;
    const isSliding = isAnimated && !this.placeholder;
    if (drag && isSliding) this.#revertingUntil = performance.now() + revertMs;
    drag?.revert(isSliding);
  }

  /** Ends the present drag; nobody hears where. */
  cancel(): void {
    this.#isCancelled = true;
    this.#drag?.cancel();
  }

  /** From the next drag on. */
  updatePlaceholder(placeholder: Placeholder): void {
    this.placeholder = placeholder;
  }

  remove(): void {
    this.off();
    this.#end();
    this.#ending.abort();
    this.revert(false);
  }
}
