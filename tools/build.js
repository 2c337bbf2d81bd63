// Builds the two Node.js programs and the page into `dist`; leaves alone what is up to date.
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { parts, root } from './parts.js';

export async function build() {
  const stale = Object.keys(parts).filter((name) => readStamp(name) !== createStamp(name));
  if (stale.length === 0) return;
  const vite = await import('vite');
  const started = performance.now();
  await Promise.all(
    stale.map(async (name) => {
      const part = parts[name];
      if (!part) return;
      // Taken before the build: a file saved meanwhile leaves the part stale.
      const stamp = createStamp(name);
      rmSync(stampFile(name), { force: true });
      await vite.build({ configFile: false, logLevel: 'warn', ...part.config });
      mkdirSync(join(root, 'dist'), { recursive: true });
      writeFileSync(stampFile(name), stamp);
    }),
  );
  console.log(`Built ${stale.join(', ')} in ${((performance.now() - started) / 1000).toFixed(1)} s`);
}

/** @param {string} name */
function stampFile(name) {
  return join(root, 'dist', `${name}.stamp`);
}

/** @param {string} name */
function readStamp(name) {
  const file = stampFile(name);
  return existsSync(file) ? readFileSync(file, 'utf8') : undefined;
}

/** Names, sizes and times of all files that the part is built from. @param {string} name */
function createStamp(name) {
  const hash = createHash('sha256');
  const sources = [...(parts[name]?.sources ?? []), 'package-lock.json', 'tools/parts.js'];
  for (const source of sources) {
    for (const file of listFiles(join(root, source))) {
      const { size, mtimeMs } = statSync(file);
      hash.update(`${file} ${size} ${mtimeMs}\n`);
    }
  }
  return hash.digest('hex');
}

/** @param {string} path @returns {string[]} */
function listFiles(path) {
  if (!existsSync(path)) return [];
  if (!statSync(path).isDirectory()) return [path];
  return readdirSync(path, { withFileTypes: true, recursive: true })
    .filter((entry) => entry.isFile() && !/\.(test|bench)\.ts$/.test(entry.name))
    .map((entry) => join(entry.parentPath, entry.name))
    .toSorted();
}
