// `npm run simulate`: plays clients and the service against a bad network, kills and clocks.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { parseArgs } from 'node:util';
import { build } from 'vite';
import { root } from '../parts.js';
import { buildEngine } from './bundle.js';

const helpText = `Usage: npm run simulate -- [options]

  --seed N     the first run (default: 1)
  --runs N     how many runs (default: 1)
  --steps N    how much happens in a run (default: 70)
  --jobs N     so many runs at the same time (default: 1)
  --trace      show what happened also when nothing went wrong
  --all        go on after a failing run
  --help       show this list
`;

/**
 * This runs before the lines below it. The functions are hoisted, but `helpText` is a constant and
 * has to stand above.
 */
const options = readOptions();
// The exit code is 0 when the runs went well and 1 when not. Without options it stays as
// `readOptions` left it: 2 after a mistake, untouched after `--help`.
if (options) process.exitCode = (await simulate(options)) ? 0 : 1;

/** None when there is nothing to play. */
function readOptions() {
  try {
    const { values } = parseArgs({
      options: {
        seed: { type: 'string', default: '1' },
        runs: { type: 'string', default: '1' },
        steps: { type: 'string', default: '70' },
        jobs: { type: 'string', default: '1' },
        trace: { type: 'boolean', default: false },
        all: { type: 'boolean', default: false },
        help: { type: 'boolean', short: 'h' },
      },
    });
    const [seed, runs, steps, jobs] = [values.seed, values.runs, values.steps, values.jobs].map(Number);
    // Help is looked at before the numbers, so it is shown even beside a wrong one.
    if (!values.help) {
      // Text such as `abc` becomes NaN, which is as falsy as 0, so one test refuses both.
      if (seed && runs && steps && jobs) return { ...values, seed, runs, steps, jobs };
      throw new Error('--seed, --runs, --steps and --jobs need numbers above 0');
    }
    process.stdout.write(helpText);
  } catch (error) {
    console.error(
      `${error instanceof Error ? error.message : String(error)}\n"npm run simulate -- --help" lists the options.`,
    );
    process.exitCode = 2;
  }
  return undefined;
}

/** @param {NonNullable<ReturnType<typeof readOptions>>} options @returns {Promise<boolean>} */
async function simulate(options) {
  // The process id keeps commands that run at the same time from emptying each other's directory.
  const outDir = join(root, `dist/simulate/${process.pid}`);
  await build({
    configFile: false,
    logLevel: 'warn',
    root,
    publicDir: false,
    build: { ssr: join(root, 'tools/simulate/main.ts'), outDir, emptyOutDir: true, target: 'node20', minify: false },
  });
  try {
    // Import needs a file URL here, because an absolute Windows path would be read as one with an
    // unknown scheme.
    const program = await import(pathToFileURL(join(outDir, 'main.js')).href);
    return await program.simulate(await buildEngine(), options);
  } finally {
    rmSync(outDir, { recursive: true, force: true });
  }
}
