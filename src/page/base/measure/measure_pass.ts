interface Measurement {
  readonly read: () => void;
  readonly write: () => void;
}

let waiting: Measurement[] = [];

/**
 * Reads a size from the page and then uses it, together with everybody else who asks in the same turn: all read first, so that the
 * page is laid out once and not once for each. Answers how to give it up.
 */
export function measure<T>(read: () => T, write: (result: T) => void): () => void {
  let isWanted = true;
  let result: { value: T } | undefined;
  if (!waiting.length) queueMicrotask(flushMeasurements);
  waiting.push({
    read: () => {
      if (isWanted) result = { value: read() };
    },
    write: () => {
      if (isWanted && result) write(result.value);
    },
  });
  return () => {
    isWanted = false;
  };
}

/** Does at once what was asked for, also what is asked for meanwhile. */
export function flushMeasurements(): void {
  while (waiting.length) {
    const measurements = waiting;
    waiting = [];
    for (const { read } of measurements) attempt(read);
    for (const { write } of measurements) attempt(write);
  }
}

/** One that fails must not keep the others from being drawn. */
function attempt(run: () => void): void {
  try {
    run();
  } catch (error) {
    reportError(error);
  }
}
