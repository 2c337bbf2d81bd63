import { execFileSync } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';

test('a page that is up to date keeps its files, however old, while another part is built', () => {
  const root = join(import.meta.dirname, '..');
  const copy = mkdtempSync(join(tmpdir(), 'build-'));
  const asset = join(copy, 'dist/page/assets/start.js');
  try {
    for (const path of ['tools', 'src/page/base/shell'])
      cpSync(join(root, path), join(copy, path), { recursive: true });
    symlinkSync(join(root, 'node_modules'), join(copy, 'node_modules'), 'junction');
    writeFileSync(join(copy, 'package.json'), '{"type":"module"}');
    mkdirSync(join(asset, '..'), { recursive: true });
    writeFileSync(asset, '');
    utimesSync(asset, 0, 0);
    execFileSync(process.execPath, ['-e', 'import("./tools/build.js").then(({ build }) => build(["shell"]))'], {
      cwd: copy,
    });
    expect(existsSync(join(copy, 'dist/shell/shell.js'))).toBe(true);
    expect(existsSync(asset)).toBe(true);
  } finally {
    rmSync(copy, { recursive: true, force: true });
  }
});
