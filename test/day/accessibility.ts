import axe from 'axe-core';
import type { Page } from 'playwright';
import { waitForRest } from './colleague';

const impacts = new Set(['serious', 'critical']);
const grave = `axe.run({ resultTypes: ['violations'] }).then(({ violations }) => violations)`;

async function runAxe(page: Page): Promise<string[]> {
  // What fades in has too little contrast on its way.
  await waitForRest(page);
  const violations = await page.evaluate<axe.Result[]>(grave);
  return violations.flatMap(({ id, nodes }) =>
    nodes.filter(({ impact }) => impacts.has(impact ?? '')).map(({ target }) => `${id} at ${target.join(' ')}`),
  );
}

/** The serious and critical findings in what the page shows. A movement may begin during a look, so they must stand at a second one. */
export async function findBarriers(page: Page): Promise<string[]> {
  if (!(await page.evaluate('"axe" in window'))) await page.evaluate(axe.source);
  const first = await runAxe(page);
  return first.length ? (await runAxe(page)).filter((finding) => first.includes(finding)) : [];
}
