/*
 * Runs `unused_files.js` as a process of its own on a small made-up project, and judges it by its
 * output and exit code. Knip's settings and packages come from the real project.
 */
import { spawnSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';

const root = join(import.meta.dirname, '..');
/**
 * Made once for the module but removed after each test, so a second test would need a folder of
 * its own.
 */
const folder = mkdtempSync(join(tmpdir(), 'unused-'));
afterEach(() => rmSync(folder, { recursive: true, force: true }));

test('tells of a file that only its test uses, and of a marked one that a program uses', () => {
  const mark = '// In no screen of the program.\n';
  const files = {
    'main.ts': "import './used';\nimport './back';\n",
    'used.ts': 'export {};\n',
    'back.ts': `${mark}export {};\n`,
    'kept.ts': `${mark}export {};\n`,
    'tested.ts': 'export {};\n',
    'tested.test.ts': "import './tested';\n",
  };
  mkdirSync(join(folder, 'src/main'), { recursive: true });
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, 'src/main', name), text);
  for (const name of ['package.json', 'knip.jsonc']) cpSync(join(root, name), join(folder, name));
  // The tool starts knip by a path relative to the working folder.
  symlinkSync(join(root, 'node_modules'), join(folder, 'node_modules'), 'junction');

  const run = spawnSync(process.execPath, [join(root, 'tools/unused_files.js')], { cwd: folder, encoding: 'utf8' });
  // Unused files are told first, then marked ones; `used.ts` and `kept.ts` are in order and must
  // not appear.
  expect(run.stdout.match(/^\S+: .*? program uses it/gm)).toEqual([
    'src/main/tested.ts: no program uses it',
    'src/main/back.ts: a program uses it',
  ]);
  expect(run.status).toBe(1);
});
