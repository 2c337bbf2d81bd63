export interface Debounced<A extends unknown[]> {
  (...args: A): void;
  /** Drops what waits. */
  cancel(): void;
  /** Runs now what waits. */
  flush(): void;
}

/** Runs once the calls have paused, with the arguments of all of them made into one by `combine`. */
export function debounceReduce<A extends [] | unknown[]>(
  run: (...args: A) => void,
  pauseMs: number,
  combine: (gathered: A, args: A) => A,
): Debounced<A> {
  let gathered: A | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const finish = (): void => {
    clearTimeout(timer);
    const args = gathered;
    gathered = undefined;
    if (args) run(...args);
  };
  const debounced = (...args: A): void => {
    gathered = gathered ? combine(gathered, args) : args;
    clearTimeout(timer);
    timer = setTimeout(finish, pauseMs);
  };
  return Object.assign(debounced, {
    flush: finish,
    cancel: () => {
      clearTimeout(timer);
      gathered = undefined;
    },
  });
}

/** Runs once the calls have paused, with the arguments of the last one. */
export const debounce = <A extends unknown[]>(run: (...args: A) => void, pauseMs: number): Debounced<A> =>
  debounceReduce(run, pauseMs, (_gathered, args) => args);
