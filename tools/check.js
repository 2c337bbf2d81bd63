// Format, lint, unused files, types and tests of the whole repository, or of the folders and files named on the command line.
import { spawnSync } from 'node:child_process';
import { join, sep } from 'node:path';

const folders = process.argv.slice(2).map((folder) => folder.replaceAll(sep, '/').replace(/(?<!\/)\/+$/, ''));

/**
 * Node.js runs each tool itself: what lies in `node_modules/.bin` is no program on Windows.
 * @param {string} title @param {string[]} command @param {(output: string) => string} [keep] what of the output counts
 */
function step(title, command, keep) {
  const started = performance.now();
  const [script = '', ...args] = command;
  const run = spawnSync(process.execPath, [join('node_modules', script), ...args], {
    encoding: 'utf8',
    maxBuffer: 1 << 28,
  });
  const output = `${run.stdout}${run.stderr}`;
  // What a tool says of itself, such as that it can't run, counts for every folder.
  const faults = keep ? `${keep(run.stdout)}${run.stderr}` : output;
  const hasFailed = run.status !== 0 && (!keep || faults !== '');
  const seconds = ((performance.now() - started) / 1000).toFixed(1);
  console.log(`${hasFailed ? 'FAILED' : 'ok'}  ${title} (${seconds} s)`);
  if (hasFailed) console.log(faults);
  else if (title === 'tests') console.log(output.trim().split('\n').slice(-8).join('\n'));
  return hasFailed;
}

/** Type errors are found for a whole program; only those below the named paths count. */
const inFolders = (/** @type {string} */ output) =>
  output
    .split('\n')
    .filter((line) => folders.some((folder) => line.startsWith(folder)))
    .join('\n');

const keep = folders.length ? inFolders : undefined;
const results = [
  step('format', ['oxfmt/bin/oxfmt', '--check', ...(folders.length ? folders : ['.'])]),
  step('lint', ['oxlint/bin/oxlint', '--deny-warnings', ...folders]),
  step('files that no program uses', ['../tools/unused_files.js'], keep),
  step('types of the Node.js side', ['typescript/bin/tsc', '--pretty', 'false', '-p', '.'], keep),
  step('types of the page', ['typescript/bin/tsc', '--pretty', 'false', '-p', 'src/page'], keep),
  step('tests', ['vitest/vitest.mjs', 'run', '--passWithNoTests', ...folders]),
];
process.exitCode = results.includes(true) ? 1 : 0;
