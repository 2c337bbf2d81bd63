/*
 * Measures how long the program takes from its start to the sign-in screen, as the median of five
 * runs, and reports it against a limit of 3000 ms. The bare browser, timed the same way, gives the
 * yardstick for the machine at hand.
 */
import { execFileSync } from 'node:child_process';
import { chromium } from 'playwright';
import { expect, test } from 'vitest';
import { findChromium } from '../tools/chromium.js';
import { medianMs, report } from '../tools/bench/figure';
import { createFolder, removeFolder, startProgram } from './program';

test('from the command to the window', async () => {
  // Builds what has changed: that is no part of a usual start.
  execFileSync(process.execPath, ['tools/start.js', '--help']);
  const userDataFolder = createFolder();
  // The runs share one folder, so those after the first find it already set up.
  const value = await medianMs(5, async () => {
    const program = await startProgram({ userDataFolder });
    expect(await program.page.waitForSelector('[name=email]')).toBeTruthy();
    await program.end('SIGKILL');
  });
  const bare = await medianMs(5, async () => {
    const browser = await chromium.launch({ executablePath: findChromium() });
    await browser.newPage();
    await browser.close();
  });
  report({
    name: 'from the command to the sign-in screen',
    value,
    unit: 'ms',
    limit: 3000,
    yardstick: { name: 'the browser alone', value: bare },
  });
  removeFolder(userDataFolder);
});
