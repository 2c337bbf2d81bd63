import { parseArgs } from 'node:util';
import { engineOf } from './evaluate';
import { play } from './run';

const { values: options } = parseArgs({
  options: {
    seed: { type: 'string', default: '1' },
    runs: { type: 'string', default: '1' },
    /** How much happens in a run. */
    steps: { type: 'string', default: '70' },
    /** Shows what happened also when nothing went wrong. */
    trace: { type: 'boolean', default: false },
    /** Goes on after a failing run. */
    all: { type: 'boolean', default: false },
  },
});

/** Plays the runs one after another; a failing one is played again for its trace. Answers whether all went well. */
export async function simulate(engineCode: string): Promise<boolean> {
  const engine = engineOf(engineCode);
  const first = Number(options.seed);
  const runs = Number(options.runs);
  const steps = Number(options.steps);
  const failing: number[] = [];
  const started = performance.now();
  let edits = 0;
  for (let seed = first; seed < first + runs; seed++) {
    const outcome = await play({ seed, engine, steps, ...(options.trace && { trace: console.log }) });
    edits += outcome.edits;
    if (!outcome.faults.length) continue;
    failing.push(seed);
    if (options.all) console.log(`seed ${seed}: ${outcome.faults[0]?.slice(0, 300)}`);
    else {
      if (!options.trace) await play({ seed, engine, steps, trace: console.log });
      break;
    }
  }
  const seconds = ((performance.now() - started) / 1000).toFixed(1);
  const more = steps === 70 ? '' : ` --steps ${steps}`;
  if (failing.length) console.log(`FAILED: npm run simulate -- --seed ${failing.join(', ')}${more}`);
  else console.log(`${runs} runs with ${edits} edits ended alike everywhere (${seconds} s)`);
  return failing.length === 0;
}
