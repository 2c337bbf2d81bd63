// A step of `npm run check`: what is in none of the programs says so in its first line, and nothing else does.
// `knip.jsonc` names what the programs start with. Only whole files count: models, collections and styles have methods that no screen
// calls, and keep them.
import { spawnSync } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { join, sep } from 'node:path';

const mark = '// In no screen of the program.';
const options = '--production --include files --reporter json --no-exit-code --cache --cache-location .cache/knip';
const knip = [join('node_modules', 'knip/bin/knip.js'), ...options.split(' ')];

const { stdout, stderr } = spawnSync(process.execPath, knip, { encoding: 'utf8', maxBuffer: 1 << 28 });
if (!stdout.startsWith('{')) throw new Error(`knip gives no list: ${stdout}${stderr}`);
/** @type {{ issues: { file: string }[] }} */
const { issues } = JSON.parse(stdout);
const unused = issues.map(({ file }) => file);
const marked = readdirSync('src', { recursive: true, encoding: 'utf8' })
  .filter((name) => name.endsWith('.ts') && readFileSync(join('src', name), 'utf8').startsWith(mark))
  .map((name) => `src/${name.replaceAll(sep, '/')}`);

for (const file of unused.filter((name) => !marked.includes(name))) {
  complain(
    `${file}: no program uses it. Delete it with its tests and styles, or begin it with "${mark}" if it must stay.`,
  );
}
for (const file of marked.filter((name) => !unused.includes(name))) {
  complain(`${file}: a program uses it. Take away its first line, "${mark}"`);
}

/** @param {string} fault */
function complain(fault) {
  console.log(fault);
  process.exitCode = 1;
}
