import { expect, it } from 'vitest';
import { buildEngine } from './bundle.js';
import { engineOf } from './evaluate';
import { play } from './run';

const runs = 200;

it('leaves all clients and the service alike, whatever is lost, late, doubled or killed on the way', async () => {
  const engine = engineOf(await buildEngine());
  for (let seed = 1; seed <= runs; seed++) {
    const { faults } = await play({ seed, engine, steps: 30 });
    expect(faults, `npm run simulate -- --seed ${seed} --steps 30`).toEqual([]);
  }
}, 300_000);
