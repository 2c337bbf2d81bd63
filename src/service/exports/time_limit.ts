/** The work is told to end at the signal, or after a time. Node.js 20 may forget an `AbortSignal.timeout` that only `any` knows. */
export async function within<T>(ms: number, signal: AbortSignal, run: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const ending = new AbortController();
  const timer = setTimeout(() => ending.abort(), ms);
  try {
    return await run(AbortSignal.any([signal, ending.signal]));
  } finally {
    clearTimeout(timer);
  }
}
