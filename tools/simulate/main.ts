/*
 * Spreads a range of seeds over worker threads and sums up what they find. Each worker loads this
 * same module, where the last statement plays the part it was given and posts the result back. A
 * seed alone has to determine a run, since failing ones are played again for their trace and
 * printed as a command to repeat.
 */
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';
import { engineOf } from './evaluate';
import { play } from './run';

export interface SimulationOptions {
  seed: number;
  runs: number;
  steps: number;
  jobs: number;
  trace: boolean;
  all: boolean;
}

interface Part {
  engineCode: string;
  first: number;
  runs: number;
  options: SimulationOptions;
}
interface Result {
  failing: number[];
  edits: number;
}

/** Plays the runs and answers whether all went well. */
export async function simulate(engineCode: string, options: SimulationOptions): Promise<boolean> {
  const { seed: first, runs, jobs, steps } = options;
  const started = performance.now();
  // 10 runs for 4 jobs give a size of 3 and parts of 3, 3, 3 and 1. With 5 runs the size is 2, and
  // the fourth part, which would start at 6, is dropped.
  const size = Math.ceil(runs / jobs);
  const parts = Array.from({ length: jobs }, (_, index) => index * size)
    .filter((start) => start < runs)
    .map((start) => ({ engineCode, first: first + start, runs: Math.min(size, runs - start), options }));
  // A single part is played in this thread.
  const results = await Promise.all(parts.map(parts.length > 1 ? playAside : playAll));
  const failing = results.flatMap((result) => result.failing);
  const edits = results.reduce((sum, result) => sum + result.edits, 0);
  const seconds = ((performance.now() - started) / 1000).toFixed(1);
  const more = steps === 70 ? '' : ` --steps ${steps}`;
  if (failing.length) console.log(`FAILED: npm run simulate -- --seed ${failing.join(', ')}${more}`);
  else console.log(`${runs} runs with ${edits} edits ended alike everywhere (${seconds} s)`);
  return failing.length === 0;
}

/** One run after another; a failing one is played again for its trace. */
async function playAll({ engineCode, first, runs, options }: Part): Promise<Result> {
  const engine = engineOf(engineCode);
  const result: Result = { failing: [], edits: 0 };
  for (let seed = first; seed < first + runs; seed++) {
    const outcome = await play({ seed, engine, steps: options.steps, ...(options.trace && { trace: console.log }) });
    result.edits += outcome.edits;
    if (!outcome.faults.length) continue;
    result.failing.push(seed);
    if (options.all) console.log(`seed ${seed}: ${outcome.faults[0]?.slice(0, 300)}`);
    else {
      // With tracing on, the first time has already printed it. Leaving the loop ends only this
      // part, so several parts can each report a failing seed.
      if (!options.trace) await play({ seed, engine, steps: options.steps, trace: console.log });
      break;
    }
  }
  return result;
}

const playAside = (part: Part): Promise<Result> =>
  new Promise((resolve, reject) => {
    new Worker(new URL(import.meta.url), { workerData: part }).on('message', resolve).on('error', reject);
  });

if (!isMainThread) parentPort?.postMessage(await playAll(workerData as Part));
