import axe from 'axe-core';
import type { Page } from 'playwright';
import { waitForRest } from './colleague';

const impacts = new Set(['serious', 'critical']);
/** All that is on by itself, and that what is pressed is 24 px large, or stands that far from the next. */
const usual = { rules: { 'target-size': { enabled: true } } };
const contrast = { runOnly: ['color-contrast'] };

async function runAxe(page: Page, options: axe.RunOptions): Promise<string[]> {
  // What fades in has too little contrast on its way.
  await waitForRest(page);
  const { violations } = await page.evaluate<axe.AxeResults>(
    `axe.run(${JSON.stringify({ ...options, resultTypes: ['violations'] })})`,
  );
  return violations.flatMap(({ id, nodes }) =>
    nodes.filter(({ impact }) => impacts.has(impact ?? '')).map(({ target }) => `${id} at ${target.join(' ')}`),
  );
}

/** The serious and critical findings in what the page shows. A movement may begin during a look, so they must stand at a second one. */
export async function findBarriers(page: Page, options: axe.RunOptions = usual): Promise<string[]> {
  if (!(await page.evaluate('"axe" in window'))) await page.evaluate(axe.source);
  const first = await runAxe(page, options);
  return first.length ? (await runAxe(page, options)).filter((finding) => first.includes(finding)) : [];
}

/** An icon is a background behind a mask, which a contrast theme paints over unless told not to. */
const lostIcons = `[...document.querySelectorAll('[class*="icon-"]')]
  .filter((icon) => icon.checkVisibility() && getComputedStyle(icon, '::before').backgroundColor !== getComputedStyle(icon).color)
  .map((icon) => 'lost ' + icon.className)`;

/** Words that can't be read, and icons that can't be seen, with a contrast theme of the system. */
export async function findLost(page: Page): Promise<string[]> {
  await page.emulateMedia({ forcedColors: 'active', colorScheme: 'dark' });
  const lost = [...(await findBarriers(page, contrast)), ...(await page.evaluate<string[]>(lostIcons))];
  await page.emulateMedia({ forcedColors: null, colorScheme: null });
  return lost.map((finding) => `${finding} in a contrast theme`);
}
