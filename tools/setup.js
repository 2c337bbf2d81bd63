// Installs what a fresh clone lacks. Runs before there are any packages, so it imports none.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findBrowsers, readChromiumVersion } from './chromium.js';

// An earlier Node.js, which is to be told so, knows no `import.meta.dirname`.
const root = fileURLToPath(new URL('..', import.meta.url));
const leastNode = [20, 19];
const leastChromium = 133;

/** Ends the process with one clear line when something can't be installed. */
export function setUp({ needsBrowser = true } = {}) {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number);
  if (major < (leastNode[0] ?? 0) || (major === leastNode[0] && minor < (leastNode[1] ?? 0))) {
    fail(`Please install Node.js ${leastNode.join('.')} or later; this is ${process.versions.node}.`);
  }
  if (/[#?]/.test(root)) fail(`Please move this folder: with a "#" or "?" in its path nothing can be built (${root}).`);
  if (!hasHome()) fail('Please name a folder of yours in HOME: this system knows no home of your user.');
  if (!hasPackages()) installPackages();
  const browser = findUsableChromium() ?? (needsBrowser ? installChromium() : undefined);
  if (browser === undefined) delete process.env['CHROMIUM'];
  else process.env['CHROMIUM'] = browser;
}

/** Some containers run programs in the name of a user that their system doesn't know. */
function hasHome() {
  try {
    return homedir() !== '';
  } catch {
    return false;
  }
}

/** Whether the installed packages are those of the lock file; packages for other systems may be missing. */
function hasPackages() {
  const wanted = readPackages('package-lock.json');
  const installed = readPackages('node_modules/.package-lock.json');
  return Object.entries(wanted).every(
    ([path, { version, optional }]) => path === '' || optional || installed[path]?.version === version,
  );
}

/** @param {string} file @returns {Record<string, { version?: string, optional?: boolean }>} */
function readPackages(file) {
  try {
    return JSON.parse(readFileSync(join(root, file), 'utf8')).packages;
  } catch {
    return {};
  }
}

function installPackages() {
  console.log('Installing packages ...');
  // A service that the system starts may not have the folder of its Node.js, where npm lies, on its path.
  process.env['PATH'] = [dirname(process.execPath), process.env['PATH']].join(delimiter);
  // npm names itself to the scripts that it runs. Otherwise a shell finds it: on Windows it is no program but a script.
  const npm = process.env['npm_execpath'];
  const isDone = npm
    ? run(process.execPath, [npm, 'ci'])
    : spawnSync('npm ci', { cwd: root, stdio: 'inherit', shell: true }).status === 0;
  if (!isDone) fail('The packages could not be installed. Please run "npm ci" and see what it says.');
}

/** An old one, which its system no longer renews, must not stand in the way of another. */
function findUsableChromium() {
  const paths = findBrowsers();
  // Asking a browser for its version takes longer than all the rest here: they are asked once.
  const note = join(root, 'node_modules/.cache/chromium');
  const marks = paths.map((path) => `${path} ${statSync(path, { throwIfNoEntry: false })?.mtimeMs}`);
  const asked = [leastChromium, ...marks, ''].join('\n');
  const noted = existsSync(note) ? readFileSync(note, 'utf8') : '';
  const known = paths.find((path) => noted === asked + path);
  if (known !== undefined) return known;
  const path = paths.find((one) => readChromiumVersion(one) >= leastChromium);
  if (path === undefined) return undefined;
  try {
    mkdirSync(dirname(note), { recursive: true });
    writeFileSync(note, asked + path);
  } catch {
    // Whoever may only read this folder has it asked each time.
  }
  return path;
}

function installChromium() {
  const canInstall = process.platform === 'linux' && process.getuid?.() === 0 && run('which', ['apt-get'], 'ignore');
  if (canInstall) {
    console.log('Installing Chromium ...');
    process.env['DEBIAN_FRONTEND'] = 'noninteractive';
    run('apt-get', ['update', '-q']);
    run('apt-get', ['install', '-q', '-y', '--no-install-recommends', 'chromium']);
  }
  return (
    findUsableChromium() ??
    fail(`Please install Chromium, Chrome or Edge, version ${leastChromium} or later, or name one in CHROMIUM.`)
  );
}

/** @param {string} program @param {string[]} args @param {'inherit' | 'ignore'} [stdio] */
function run(program, args, stdio = 'inherit') {
  return spawnSync(program, args, { cwd: root, stdio }).status === 0;
}

/** @param {string} text @returns {never} */
function fail(text) {
  console.error(text);
  process.exit(1);
}
