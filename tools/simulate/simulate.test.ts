/*
 * Plays 200 seeds in 20 tests and expects no faults. The engine is built once and shared, while
 * each run gets its own world; the message of a failed check is the command that plays that seed
 * again.
 */
import { beforeAll, expect, it } from 'vitest';
import { buildEngine } from './bundle.js';
import { engineOf } from './evaluate';
import { play } from './run';

const runs = 200;
/** Few enough that they end in time on a machine that has much else to do. */
const runsInOneTest = 10;
/**
 * Gives 1, 11, 21 and so on up to 191; each test plays ten seeds from there.
 */
const firstSeeds = Array.from({ length: runs / runsInOneTest }, (_, index) => 1 + index * runsInOneTest);

let engine: ReturnType<typeof engineOf>;
beforeAll(async () => {
  engine = engineOf(await buildEngine());
});

it.each(firstSeeds)(
  'leaves all clients and the service alike, whatever is lost, late, doubled or killed on the way, from seed %i on',
  async (first) => {
    for (let seed = first; seed < first + runsInOneTest; seed++) {
      const { faults } = await play({ seed, engine, steps: 30 });
      expect(faults, `npm run simulate -- --seed ${seed} --steps 30`).toEqual([]);
    }
  },
);

it('expects of what comes with a task on a map no more than of the task itself', async () => {
  const { faults } = await play({ seed: 91472, engine, steps: 100 });
  expect(faults).toEqual([]);
});
