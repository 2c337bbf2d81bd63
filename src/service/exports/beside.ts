import { setImmediate as nextTurn } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import type { Given, WorkName } from './works';

/** What the thread is started with. */
export interface Order {
  name: WorkName;
  given: unknown;
}

const maxHeapMb = 1024;
/** A browser that has to end takes its files along. */
const graceMs = 5000;

/**
 * Has a file drawn up in a thread of its own, so that nobody waits for it and what it needs of memory is its own affair. It ends with
 * the signal. Where the thread's program was not built, as in tests, the work is done here.
 */
export async function drawUp<N extends WorkName>(
  program: string | undefined,
  name: N,
  given: Given<N>,
  signal: AbortSignal,
): Promise<Uint8Array> {
  signal.throwIfAborted();
  if (program === undefined) {
    const { works } = await import('./works');
    const work = works[name] as (given: Given<N>, signal: AbortSignal) => Buffer | Promise<Buffer>;
    return work(given, signal);
  }
  // Much may have been read for it, and takes time once more to hand over: others are answered in between.
  await nextTurn();
  const order: Order = { name, given };
  const worker = new Worker(program, { workerData: order, resourceLimits: { maxOldGenerationSizeMb: maxHeapMb } });
  let grace: NodeJS.Timeout | undefined;
  const stop = (): void => {
    worker.postMessage('stop');
    grace = setTimeout(() => void worker.terminate(), graceMs);
  };
  signal.addEventListener('abort', stop, { once: true });
  try {
    return await new Promise<Uint8Array>((resolve, reject) => {
      worker.once('message', resolve).once('error', reject);
      worker.once('exit', () => reject(new Error('The work was broken off')));
    });
  } catch (error) {
    signal.throwIfAborted();
    throw error;
  } finally {
    signal.removeEventListener('abort', stop);
    clearTimeout(grace);
  }
}
