import { parentPort, workerData } from 'node:worker_threads';
import type { Order } from './beside';
import { works } from './works';

/** The thread beside the service: it does one piece of work and ends. Any message asks it to stop. */
async function run(): Promise<void> {
  const { name, given } = workerData as Order;
  const ending = new AbortController();
  parentPort?.once('message', () => ending.abort());
  const work = works[name] as (given: unknown, signal: AbortSignal) => Buffer | Promise<Buffer>;
  const content = new Uint8Array(await work(given, ending.signal));
  parentPort?.postMessage(content, [content.buffer]);
  parentPort?.close();
}

await run();
