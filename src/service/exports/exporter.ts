import { parentPort, workerData } from 'node:worker_threads';
import type { Order } from './beside';
import { works } from './works';

/** The thread beside the service: it does one piece of work and ends. Any message asks it to stop. */
async function run(): Promise<void> {
  const { name, given } = workerData as Order;
  const ending = new AbortController();
  parentPort?.once('message', () => ending.abort());
  const work = works[name] as (given: unknown, signal: AbortSignal) => Buffer | Promise<Buffer>;
  const file = await work(given, ending.signal);
  // Small ones lie in memory that others share.
  const content = file.length === file.buffer.byteLength ? file : new Uint8Array(file);
  parentPort?.postMessage(content, [content.buffer as ArrayBuffer]);
  parentPort?.close();
}

await run();
