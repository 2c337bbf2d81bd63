/*
 * Runs the real build script in a child process, inside a temporary copy of the tools and the
 * shell's sources, so that no test touches the repository's own `dist`. Each test plants files
 * with a very old date, builds, and looks at what is left.
 */
import { execFileSync } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';

const root = join(import.meta.dirname, '..');
let copy = '';
beforeEach(() => {
  copy = mkdtempSync(join(tmpdir(), 'build-'));
  for (const path of ['tools', 'src/page/base/shell']) cpSync(join(root, path), join(copy, path), { recursive: true });
  // A junction needs no special rights on Windows; other systems ignore the type. Removing the
  // copy later removes the link, not the packages behind it.
  symlinkSync(join(root, 'node_modules'), join(copy, 'node_modules'), 'junction');
  writeFileSync(join(copy, 'package.json'), '{"type":"module"}');
});
afterEach(() => rmSync(copy, { recursive: true, force: true }));

function writeOldFile(path: string, text = ''): string {
  const file = join(copy, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
  utimesSync(file, 0, 0);
  return file;
}

/** Answers whether the built script is there. */
function buildShell(): boolean {
  const script = 'import("./tools/build.js").then(({ build }) => build(["shell"]))';
  // Throws when the build fails or is still waiting after 50 seconds.
  execFileSync(process.execPath, ['-e', script], { cwd: copy, timeout: 50_000 });
  return existsSync(join(copy, 'dist/shell/shell.js'));
}

test('a page that is up to date keeps its files, however old, while another part is built', () => {
  const asset = writeOldFile('dist/page/assets/start.js');
  expect(buildShell()).toBe(true);
  expect(existsSync(asset)).toBe(true);
});

// The id is that of this test process, which does run, so only the age of the lock file can show
// that it was left behind.
test('a build that was killed holds up none, even when its process id has been given away', () => {
  writeOldFile('dist/building.pid', String(process.pid));
  expect(buildShell()).toBe(true);
});
