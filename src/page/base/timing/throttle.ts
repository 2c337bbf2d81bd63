import type { Debounced } from './debounce';

/** Runs at once, then at most once in each pause: what is asked for meanwhile runs once at its end. */
export function throttle<A extends unknown[]>(run: (...args: A) => void, pauseMs: number): Debounced<A> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let next: A | undefined;
  const cancel = (): void => {
    clearTimeout(timer);
    timer = undefined;
    next = undefined;
  };
  const flush = (): void => {
    const waiting = next;
    cancel();
    if (waiting) throttled(...waiting);
  };
  const throttled = (...args: A): void => {
    if (timer !== undefined) {
      next = args;
      return;
    }
    timer = setTimeout(flush, pauseMs);
    run(...args);
  };
  return Object.assign(throttled, { cancel, flush });
}

/** Runs before the next frame is drawn, once however often it is asked for. */
export function oncePerFrame(run: () => void): Debounced<[]> {
  let frame: number | undefined;
  const cancel = (): void => {
    if (frame !== undefined) cancelAnimationFrame(frame);
    frame = undefined;
  };
  const flush = (): void => {
    if (frame === undefined) return;
    cancel();
    run();
  };
  return Object.assign(() => void (frame ??= requestAnimationFrame(flush)), { cancel, flush });
}
