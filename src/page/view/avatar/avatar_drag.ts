import { Emitter } from '../../base/halvoran/emitter';
import { create as withScrolling } from '../../canvas/autoscroll/util';
import { type DragSession, makeDraggable } from '../../kit/drag/drag';

export const avatarDragEvents = ['tap', 'drag:start', 'drag:drag', 'drag:end', 'release'] as const;
export type AvatarDragEvent = (typeof avatarDragEvents)[number];
type AvatarDragEvents = Record<AvatarDragEvent, [event: unknown]>;

/** How a kind of screen drags an avatar. */
export interface AvatarDrag {
  on(event: AvatarDragEvent, run: (event: unknown) => void): unknown;
  /** Sends it back to its place. */
  revert(isAnimated?: boolean): void;
  /** Ends the present drag without a drop. */
  cancel(): void;
  remove(): void;
}

const scrolling = { scrollContainer: true, scrollLists: true, containerClass: '.scroller', listClass: '.column-body' };

/** Onto tasks in columns and lists, which take elements of the class "member-draggable" and read their `data-id`. */
export class AvatarColumnDrag extends Emitter<AvatarDragEvents> implements AvatarDrag {
  #drag: DragSession | undefined;
  readonly #end: () => void;
  readonly #ending = new AbortController();

  constructor(el: HTMLElement) {
    super();
    const onStart = (drag: DragSession): void => {
      this.#drag = drag;
      this.trigger('drag:start', drag);
    };
    const onEnd = (drag: DragSession): void => void this.trigger('drag:end', drag);
    this.#end = makeDraggable(el, withScrolling(scrolling, { grip: 'centre' as const, onStart, onEnd }));
    // The click that ends a drag never gets here.
    el.addEventListener('click', (event) => this.trigger('tap', event), { signal: this.#ending.signal });
  }

  /** It goes back by itself. */
  revert(): void {}

  cancel(): void {
    this.#drag?.cancel();
  }

  remove(): void {
    this.#end();
    this.#ending.abort();
    this.off();
  }
}
