// In no screen of the program.
const frameOrder = { HORIZONTAL: 'HORIZONTAL', VERTICAL: 'VERTICAL' } as const;

export interface AnimateImageOptions {
  /** Its background is the sheet with all frames. */
  animationElement: HTMLElement;
  /** Milliseconds before the second frame's time begins to count. */
  initialDelay?: number;
  totalFrames: number;
  /** Pixels from one frame to the next. */
  frameSize: number;
  framesPerSecond: number;
  frameOrder: keyof typeof frameOrder;
  repeat?: boolean;
  onAnimationCompleteCallback?: () => void;
}

interface Run {
  startedAt?: number;
  lastFrame?: number;
}

/** Plays the frames of a picture sheet on an element, which goes when the animation stops. */
export class AnimateImage {
  static readonly FRAME_ORDER = frameOrder;
  #running: Run | undefined;

  constructor(private readonly options: AnimateImageOptions) {}

  startAnimation(): void {
    if (this.#running) return;
    this.#running = {};
    this.#requestStep(this.#running);
  }

  stopAnimation(): void {
    if (!this.#running) return;
    this.#running = undefined;
    this.options.animationElement.remove();
    this.options.onAnimationCompleteCallback?.();
  }

  #requestStep(run: Run): void {
    requestAnimationFrame((now) => {
      if (this.#running === run) this.#step(run, now);
    });
  }

  #step(run: Run, now: number): void {
    const {
      animationElement,
      initialDelay = 0,
      totalFrames,
      frameSize,
      framesPerSecond,
      repeat = false,
    } = this.options;
    run.startedAt ??= now;
    const count = Math.max(0, Math.floor((framesPerSecond * (now - run.startedAt - initialDelay)) / 1000));
    const frame = count % totalFrames;
    if (frame !== run.lastFrame) {
      const axis = this.options.frameOrder === 'HORIZONTAL' ? 'backgroundPositionX' : 'backgroundPositionY';
      animationElement.style[axis] = `${frame * frameSize}px`;
      run.lastFrame = frame;
    }
    if (!repeat && count >= totalFrames - 1) this.stopAnimation();
    else this.#requestStep(run);
  }
}
