import { Events } from '../../base/halvoran/events';

/** Chosen files that nothing names yet: they end with this page, or when their person signs out. */
const files = new Set<AbortController>();

export const hasFilesOnTheWay = (): boolean => files.size > 0;

/** `end` is to be called once the file has its place, or is wanted no more. A sign-out before aborts the signal. */
export function noteOnTheWay(): { signal: AbortSignal; end: () => void } {
  const file = new AbortController();
  const { signal } = file;
  const had = hasFilesOnTheWay();
  const end = (): void => {
    if (files.delete(file) && !hasFilesOnTheWay()) Events.trigger('files:on-the-way', false);
  };
  signal.addEventListener('abort', end);
  files.add(file);
  if (!had) Events.trigger('files:on-the-way', true);
  return { signal, end };
}

/** Never comes back once the person has signed out: nobody is told of a failure, and nothing follows under the next sign-in. */
export async function whileOnTheWay<T>(bring: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const { signal, end } = noteOnTheWay();
  try {
    return await bring(signal);
  } finally {
    end();
    if (signal.aborted) await new Promise(() => undefined);
  }
}

/** The person signs out. */
export function endUploads(): void {
  for (const file of files) file.abort();
}
