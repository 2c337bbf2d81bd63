/** So long a finger rests before it takes along what it touches: one that moves at once scrolls, or pushes the drawing. */
export const fingerRestMs = 250;

/** Whether a press that moves now takes things along. A mouse always does. */
export const takesAlong = (press: PointerEvent, { timeStamp }: Event): boolean =>
  press.pointerType !== 'touch' || timeStamp - press.timeStamp >= fingerRestMs;

export interface HoldHandlers {
  isOurs(pointerId: number): boolean;
  /** Escape belongs to the press only once it has become a drag. */
  isDragging(): boolean;
  onMove(event: PointerEvent): void;
  onRelease(event: PointerEvent): void;
  /** Escape, a lost pointer, a lost window, or a release that nobody could tell us of. */
  onCancel(): void;
}

/**
 * The core of every drag, of rows and on drawings: it follows a pressed pointer until the press ends, in whatever way. It listens at
 * the window and captures at the page's root, since what was pressed may be moved or drawn anew meanwhile.
 */
export class PointerHold {
  readonly #ending = new AbortController();
  #captured: number | undefined;
  #frame: number | undefined;

  constructor(handlers: HoldHandlers) {
    const options = { capture: true, signal: this.#ending.signal };
    const on = <K extends keyof WindowEventMap>(type: K, run: (event: WindowEventMap[K]) => void): void =>
      window.addEventListener(type, run, options);
    const isOurs = ({ pointerId }: PointerEvent): boolean => handlers.isOurs(pointerId);
    on('pointermove', (event) => isOurs(event) && (event.buttons ? handlers.onMove(event) : handlers.onCancel()));
    on('pointerup', (event) => isOurs(event) && handlers.onRelease(event));
    on('pointercancel', (event) => isOurs(event) && handlers.onCancel());
    // Not that of another hold, nor that of what a finger has pressed, which ends as this one begins.
    const isOwnCapture = ({ pointerId, target }: PointerEvent): boolean =>
      pointerId === this.#captured && target === root();
    on('lostpointercapture', (event) => isOwnCapture(event) && handlers.onCancel());
    on('blur', ({ target }) => target === window && handlers.isDragging() && handlers.onCancel());
    on('contextmenu', (event) => this.#captured !== undefined && event.preventDefault());
    on('keydown', (event) => {
      if (event.key !== 'Escape' || !handlers.isDragging()) return;
      // Not also the dialog that the drag stands in.
      event.preventDefault();
      event.stopImmediatePropagation();
      handlers.onCancel();
    });
  }

  /** Ends what else is to last as long as the press. */
  get signal(): AbortSignal {
    return this.#ending.signal;
  }

  /** From now on nothing else hears of this pointer, wherever it goes. */
  capture({ pointerId, isTrusted }: PointerEvent): void {
    // A pointer that a script has made up can't be captured.
    if (!isTrusted || this.#captured !== undefined) return;
    this.#captured = pointerId;
    root().setPointerCapture(pointerId);
  }

  get isStepDue(): boolean {
    return this.#frame !== undefined;
  }

  /** Runs before the next frame, in place of what was to run then. */
  stepNextFrame(step: () => void): void {
    this.#dropStep();
    this.#frame = requestAnimationFrame(() => {
      this.#frame = undefined;
      step();
    });
  }

  end(): void {
    this.#ending.abort();
    this.#dropStep();
    const pointerId = this.#captured;
    if (pointerId !== undefined && root().hasPointerCapture(pointerId)) root().releasePointerCapture(pointerId);
  }

  #dropStep(): void {
    if (this.#frame !== undefined) cancelAnimationFrame(this.#frame);
    this.#frame = undefined;
  }
}

const root = (): HTMLElement => document.documentElement;
