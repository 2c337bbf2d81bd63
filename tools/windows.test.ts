// What only fails on Windows, imitated: its name, a Node.js in a folder with a blank, and its shell.
import { spawnSync } from 'node:child_process';
import { chmodSync, cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, dirname, join, parse } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';

let copy = '';
beforeEach(() => {
  copy = mkdtempSync(join(tmpdir(), 'windows-'));
  cpSync(import.meta.dirname, join(copy, 'tools'), { recursive: true });
  write('package.json', '{"type":"module"}');
  mkdirSync(join(copy, 'Program Files'));
  // The tools see this path as `process.execPath`, so a shell command that leaves it unquoted
  // breaks at the blank.
  symlinkSync(process.execPath, join(copy, 'Program Files/node.exe'));
  // `run` loads this with `--import` before the tool itself, so code that reads the platform while
  // loading sees `win32` too.
  write(
    'windows.js',
    `Object.defineProperty(process, 'platform', { value: 'win32' });
     process.execPath = ${JSON.stringify(join(copy, 'Program Files/node.exe'))};`,
  );
  // Called as: cmd /d /s /c "command". It takes what follows a slash in the program's name for an option.
  const cmd = write(
    'cmd.exe',
    `#!/bin/sh
     command=\${4#\\"}; command=\${command%\\"}
     case "\${command%% *}" in [!/]*/*) echo "'\${command%%/*}' is not recognized" >&2; exit 1;; esac
     exec sh -c "$command"`,
  );
  // Given `node_modules/.bin/tsc -p .`, the script prints `'node_modules' is not recognized` and
  // ends with 1. It must be executable to be started by name.
  chmodSync(cmd, 0o755);
});
afterEach(() => rmSync(copy, { recursive: true, force: true }));

function write(path: string, text: string): string {
  const file = join(copy, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
  return file;
}

/**
 * Returns both streams, output first, and drops the exit code, so tests judge by text alone.
 * `comspec` and `PATH` lead Node.js, which takes the platform for Windows, to the imitated shell.
 */
function run(args: readonly string[], env: NodeJS.ProcessEnv = {}): string {
  const { stdout, stderr } = spawnSync(process.execPath, ['--import', join(copy, 'windows.js'), ...args], {
    cwd: copy,
    encoding: 'utf8',
    env: { ...process.env, comspec: 'cmd.exe', PATH: `${copy}${delimiter}${process.env['PATH']}`, ...env },
  });
  return stdout + stderr;
}

test.skipIf(process.platform === 'win32')('the first start installs the packages', () => {
  write('package-lock.json', '{"packages":{"node_modules/some":{"version":"1.0.0"}}}');
  // Leaves its first argument in `asked`, in the working folder. `import` works here because the
  // `package.json` above says `module`.
  const npm = write(
    'Program Files/npm-cli.js',
    'import fs from "node:fs"; fs.writeFileSync("asked", process.argv[2]);',
  );
  const start = "import('./tools/setup.js').then(({ setUp }) => setUp({ needsBrowser: false }))";
  expect(run(['-e', start], { npm_execpath: npm })).toBe('Installing packages ...\n');
  expect(readFileSync(join(copy, 'asked'), 'utf8')).toBe('ci');
});

test.skipIf(process.platform === 'win32')('all checks run', () => {
  write('src/main.ts', '');
  const tools = ['oxfmt/bin/oxfmt', 'oxlint/bin/oxlint', 'knip/bin/knip.js', 'typescript/bin/tsc', 'vitest/vitest.mjs'];
  for (const tool of tools) {
    // Each tool prints an empty knip list, since `unused_files.js` throws unless the output begins
    // with `{`.
    const script = write(`node_modules/${tool}`, `#!/usr/bin/env node\nconsole.log('{"issues":[]}');`);
    chmodSync(script, 0o755);
    mkdirSync(join(copy, 'node_modules/.bin'), { recursive: true });
    // `parse` drops the ending: `vitest/vitest.mjs` becomes `.bin/vitest`.
    symlinkSync(script, join(copy, 'node_modules/.bin', parse(tool).name));
  }
  // Takes the word before two blanks at the start of a line; fewer or more than six, or any other
  // word, fails the test.
  expect(run(['tools/check.js']).match(/^\w+(?= {2})/gm)).toEqual(Array(6).fill('ok'));
});
