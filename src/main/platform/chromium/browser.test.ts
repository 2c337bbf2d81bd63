/*
 * Tests launchBrowser() with a small Node script in place of a browser. The script notes each
 * start in a file, exits with 1 unless the given condition holds, and otherwise answers commands
 * until Browser.close. The number and the times of the starts show what the launcher did after a
 * failure.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { launchBrowser } from './browser';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zuvo-'));
});
afterEach(() => {
  // Otherwise the locale set by one test would leak into the next.
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/**
 * Starts a stand-in that opens its window under a condition, as the browsers of some systems do, and ends otherwise.
 * Answers the instants of its starts.
 */
async function startsUntil(condition: string): Promise<number[]> {
  const [executable, starts] = [join(folder, 'browser'), join(folder, 'starts')];
  // Commands arrive on descriptor 3 and answers leave on 4, each message ended by a zero byte. The
  // start is noted before the condition is tested, so failed starts count too. The condition is
  // pasted in as code and can use starts, the number so far.
  const program = `#!${process.execPath}
    const { appendFileSync, readFileSync, createReadStream, writeSync } = require('node:fs');
    const { execFileSync } = require('node:child_process');
    appendFileSync(${JSON.stringify(starts)}, Date.now() + ' ');
    const starts = readFileSync(${JSON.stringify(starts)}, 'utf8').trim().split(' ').length;
    if (!(${condition})) process.exit(1);
    createReadStream(null, { fd: 3 }).on('data', (data) => {
      const { id, method } = JSON.parse(data.toString().split('\\0')[0]);
      writeSync(4, JSON.stringify({ id, result: {} }) + '\\0');
      if (method === 'Browser.close') process.exit(0);
      writeSync(4, JSON.stringify({ method: 'Target.attachedToTarget', params: {} }) + '\\0');
    });`;
  writeFileSync(executable, program, { mode: 0o755 });
  const browser = await launchBrowser(
    {
      executable,
      profileFolder: join(folder, 'Browser'),
      url: 'about:blank',
      bounds: undefined,
      hosts: {},
      isHeadless: true,
      devtoolsPort: undefined,
    },
    () => undefined,
  );
  await browser.close();
  return readFileSync(starts, 'utf8').trim().split(' ').map(Number);
}

test('a browser keeps its pipe in an administrator’s terminal of Windows', async () => {
  const flags = ['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch'];
  expect(await startsUntil(`${JSON.stringify(flags)}.every((flag) => process.argv.includes(flag))`)).toHaveLength(1);
});

test('a profile that is still in use is tried again after ever longer pauses', async () => {
  // Four starts fail and the fifth stays. Entries 3 and 4 are the last failure and the success, so
  // their gap contains the fourth pause.
  const starts = await startsUntil('starts === 5');
  expect((starts[4] ?? 0) - (starts[3] ?? 0)).toBeGreaterThanOrEqual(800);
});

test('what the browser remembers stays, and where it can remember nothing it starts all the same', async () => {
  const [profile, file] = [join(folder, 'Browser'), join(folder, 'Browser/Default/Preferences')];
  mkdirSync(join(profile, 'Default'), { recursive: true });
  writeFileSync(file, '{"zoom":2}');
  await startsUntil('true');
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({ zoom: 2 });
  rmSync(profile, { recursive: true });
  // A file now takes the place of the profile folder. Both runs note their starts in the same
  // list, so one start each makes two.
  writeFileSync(profile, '');
  expect(await startsUntil('true')).toHaveLength(2);
});

test.runIf(process.platform === 'linux').each([
  ['C', ''],
  ['xx_XX.UTF-8', ''],
  ['', 'C'],
])('a browser reads folders with an umlaut also where LC_ALL is "%s" and LANG "%s"', async (all, lang) => {
  vi.stubEnv('LC_ALL', all);
  // LC_CTYPE ranks between LC_ALL and LANG, so a value from the tester's own system could decide
  // the outcome.
  vi.stubEnv('LC_CTYPE', undefined);
  vi.stubEnv('LANG', lang);
  // Evaluated inside the script, so it tells the locale that the launcher handed down.
  const charmap = "execFileSync('locale', ['charmap'], { encoding: 'utf8' })";
  expect(await startsUntil(`${charmap}.startsWith('UTF-8')`)).toHaveLength(1);
});
