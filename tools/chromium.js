import { execFileSync } from 'node:child_process';
import { accessSync, constants, readdirSync, readFileSync, statSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';

const names = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge'];

/** Where the browsers stand on systems that don't put them on the PATH. */
const usualPlaces = {
  // Who may not write to the first folder has them in one at home.
  darwin: ['', process.env['HOME'] ?? ''].flatMap((folder) =>
    ['Google Chrome', 'Chromium', 'Microsoft Edge'].map(
      (name) => `${folder}/Applications/${name}.app/Contents/MacOS/${name}`,
    ),
  ),
  win32: ['Google\\Chrome\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe'].flatMap((path) =>
    ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].map((folder) => join(process.env[folder] ?? '', path)),
  ),
};

/** The browser that shows the window and runs the browser tests. */
export const findChromium = () => findBrowsers()[0];

/**
 * The one that `CHROMIUM` names, or else all that are installed. Those of a snap come last: they read and write in few
 * places only.
 */
export function findBrowsers() {
  if (process.env['CHROMIUM']) return [behindScript(process.env['CHROMIUM'])];
  const folders = (process.env['PATH'] ?? '').split(delimiter);
  const places = process.platform === 'darwin' || process.platform === 'win32' ? usualPlaces[process.platform] : [];
  const named = names.flatMap((name) => folders.map((folder) => join(folder, name)));
  const found = [...named.map(behindScript), ...places].filter(isProgram);
  const isOfSnap = (/** @type {string} */ path) => path.includes('/snap/bin/');
  return [...found.filter((path) => !isOfSnap(path)), ...found.filter(isOfSnap)];
}

/**
 * Ubuntu's `chromium-browser` is a script that only starts the browser of a snap.
 * @param {string} path
 */
function behindScript(path) {
  try {
    if (statSync(path).size > 10_000) return path;
    return /\bexec\s+"?([^\s"]*\/snap\/bin\/[^\s"]+)/.exec(readFileSync(path, 'utf8'))?.[1] ?? path;
  } catch {
    // Not there, or nobody may read it.
    return path;
  }
}

/**
 * The first part of the browser's version; 0 when it can't be told.
 * @param {string} path
 */
export function readChromiumVersion(path) {
  try {
    // On Windows the browser opens a window in place of an answer, but its files lie in a folder named by the version. That of
    // the former one may still be there.
    const texts =
      process.platform === 'win32'
        ? readdirSync(dirname(path))
        : [execFileSync(path, ['--version'], { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] })];
    return Math.max(0, ...texts.map((text) => Number(/(?:^| )(\d+)(?:\.\d+){2,3}/.exec(text)?.[1] ?? 0)));
  } catch {
    return 0;
  }
}

/** @param {string} path */
function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
