// Builds the two Node.js programs and the page into `dist`; leaves alone what is up to date.
import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join, sep } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { parts, root } from './parts.js';

const keptAssetsMs = 3 * 24 * 60 * 60 * 1000;
const longestBuildMs = 2 * 60 * 1000;

/** @param {string[]} names */
export async function build(names = Object.keys(parts)) {
  if (findStale(names).length === 0) return;
  const release = await lock();
  const { NODE_ENV } = process.env;
  try {
    // Tests start the program too, and their "test" would bring the slower libraries for developers into the page.
    process.env['NODE_ENV'] = 'production';
    await buildParts(findStale(names));
  } finally {
    if (NODE_ENV === undefined) delete process.env['NODE_ENV'];
    else process.env['NODE_ENV'] = NODE_ENV;
    release();
  }
}

/** @param {string[]} names */
function findStale(names) {
  return names.filter((name) => readText(stampFile(name)) !== createStamp(name));
}

/** @param {string[]} stale */
async function buildParts(stale) {
  if (stale.length === 0) return;
  const vite = await import('vite');
  const started = performance.now();
  if (stale.includes('page')) removeOldAssets();
  await Promise.all(
    stale.map(async (name) => {
      const part = parts[name];
      if (!part) return;
      // Taken before the build: a file saved meanwhile leaves the part stale.
      const stamp = createStamp(name);
      rmSync(stampFile(name), { force: true });
      await vite.build({ configFile: false, logLevel: 'warn', ...part.config });
      writeFileSync(stampFile(name), stamp);
    }),
  );
  console.log(`Built ${stale.join(', ')} in ${((performance.now() - started) / 1000).toFixed(1)} s`);
}

/** Two starts at once must not write the same files. */
async function lock() {
  const file = join(root, 'dist/building.pid');
  mkdirSync(join(root, 'dist'), { recursive: true });
  for (;;) {
    try {
      writeFileSync(file, String(process.pid), { flag: 'wx' });
      return () => rmSync(file, { force: true });
    } catch (error) {
      if (!(error instanceof Error && 'code' in error && error.code === 'EEXIST')) throw error;
      // Left by a build that was killed; another process may have got its id since.
      const heldSinceMs = statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? Date.now();
      const isLeft = !isRunning(Number(readText(file) ?? 0)) || Date.now() - heldSinceMs > longestBuildMs;
      if (isLeft) rmSync(file, { force: true });
      else await wait(50);
    }
  }
}

/** @param {number} pid */
function isRunning(pid) {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

/**
 * Only before the page is built, which writes anew what it needs. An open window may still ask for the files of the last build, and
 * of those that came some days before it.
 */
function removeOldAssets() {
  const lastBuildMs = statSync(stampFile('page'), { throwIfNoEntry: false })?.mtimeMs ?? 0;
  for (const file of listFiles(join(root, 'dist/page/assets'))) {
    if (lastBuildMs - statSync(file).mtimeMs > keptAssetsMs) rmSync(file);
  }
}

/** @param {string} name */
function stampFile(name) {
  return join(root, 'dist', `${name}.stamp`);
}

/** @param {string} file */
function readText(file) {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return undefined;
  }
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
  const found = statSync(path, { throwIfNoEntry: false });
  if (!found) return [];
  return found.isDirectory() ? listFolder(path).toSorted() : [path];
}

/** Every start waits for this, and the `recursive` of Node.js takes twice as long. @param {string} folder @returns {string[]} */
function listFolder(folder) {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = `${folder}${sep}${entry.name}`;
    if (entry.isDirectory()) return listFolder(path);
    return entry.isFile() && !/\.(test|bench)\.ts$/.test(entry.name) ? [path] : [];
  });
}
