import { execFile, spawn, type ChildProcess } from 'node:child_process';
import { rmSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import type { Readable, Writable } from 'node:stream';
import { Connection } from '../../../shared/devtools/connection';
import { pipedBrowserFlags } from '../../../shared/devtools/flags';
import type { ProtocolEvents } from '../../../shared/devtools/protocol';
import { prepareProfile } from './preferences';

export interface BrowserOptions {
  executable: string;
  profileFolder: string;
  /** The address of the first window. */
  url: string;
  bounds: { x: number; y: number; width: number; height: number } | undefined;
  /** Which host names lead to which `address:port`. */
  hosts: Record<string, string>;
  isHeadless: boolean;
  devtoolsPort: number | undefined;
}

export type AttachedTarget = ProtocolEvents['Target.attachedToTarget'];

export interface Browser {
  readonly connection: Connection;
  /** Resolves when the browser's process has ended, for whatever reason. */
  readonly ended: Promise<void>;
  /** Ends the browser without asking its pages. */
  close(): Promise<void>;
}

const startDeadlineMs = 10_000;
const longestPauseMs = 2000;
const closeDeadlineMs = 3000;

/**
 * Starts the browser with its first window. `onTarget` hears of every window, each of which waits to be let go on.
 * A browser that a killed program left behind still holds the profile for a moment: then a new one ends at once, and is
 * started again.
 */
export async function launchBrowser(
  options: BrowserOptions,
  onTarget: (connection: Connection, target: AttachedTarget) => void,
): Promise<Browser> {
  const { folder, isTemporary } = prepareProfile(options.profileFolder);
  const environment = await findEnvironment();
  const deadline = Date.now() + startDeadlineMs;
  for (let pauseMs = 100; ; pauseMs = Math.min(2 * pauseMs, longestPauseMs)) {
    const result = await tryLaunch({ ...options, profileFolder: folder }, environment, onTarget);
    if (typeof result !== 'string') {
      if (isTemporary)
        void result.ended.then(() => rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 }));
      return result;
    }
    if (Date.now() > deadline) throw new Error(`${options.executable} did not open a window. ${result}`);
    await wait(pauseMs);
  }
}

/** In a locale without UTF-8, Linux's browsers can't use folders with an umlaut in their path; one may lie at home. */
async function findEnvironment(): Promise<NodeJS.ProcessEnv> {
  if (process.platform !== 'linux') return process.env;
  // The variables alone don't tell: they may name a locale that is not installed.
  const charmap = await new Promise<string>((resolve) => {
    execFile('locale', ['charmap'], (_error, output) => resolve(output));
  });
  return charmap.startsWith('UTF-8') ? process.env : { ...process.env, LC_CTYPE: 'C.UTF-8', LC_ALL: undefined };
}

/** Answers what the browser last said when it ended before it had a window. */
async function tryLaunch(
  options: BrowserOptions,
  environment: NodeJS.ProcessEnv,
  onTarget: (connection: Connection, target: AttachedTarget) => void,
): Promise<Browser | string> {
  // A process group of its own: Ctrl+C in the terminal must reach this program alone, which lets the page finish.
  const child = spawn(options.executable, browserArguments(options), {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    env: environment,
    detached: process.platform !== 'win32',
  });
  let lastWords = '';
  child.stderr?.on('data', (data: Buffer) => {
    lastWords = `${lastWords}${data.toString()}`.slice(-500);
  });
  const ended = new Promise<void>((resolve) => {
    child.once('exit', () => resolve());
    child.once('error', (error) => {
      lastWords = error.message;
      resolve();
    });
  });
  const [input, output] = [child.stdio[3], child.stdio[4]];
  if (!input || !output) throw new Error('The browser has no debugging pipe');
  const connection = new Connection(input as Writable, output as Readable);

  const hasWindow = new Promise<true>((resolve) => {
    connection.on('Target.attachedToTarget', (target) => {
      onTarget(connection, target);
      resolve(true);
    });
  });
  await connection.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'page' }],
  });
  const hasStarted = await Promise.race([hasWindow, ended.then(() => false)]);
  if (!hasStarted) return lastWords;
  return { connection, ended, close: () => closeBrowser(child, connection, ended) };
}

async function closeBrowser(child: ChildProcess, connection: Connection, ended: Promise<void>): Promise<void> {
  void connection.send('Browser.close', {});
  const timer = setTimeout(() => child.kill('SIGKILL'), closeDeadlineMs);
  await ended;
  clearTimeout(timer);
}

function browserArguments(options: BrowserOptions): string[] {
  const { bounds, hosts } = options;
  const args = [
    ...pipedBrowserFlags({
      profileFolder: options.profileFolder,
      hostRules: Object.entries(hosts).map(([host, address]) => `MAP ${host}:80 ${address}`),
      isRoot: process.getuid?.() === 0,
    }),
    `--app=${options.url}`,
    // Keeps the warning about the flags above off the page.
    '--test-type',
    '--no-default-browser-check',
    '--disable-sync',
    '--disable-default-apps',
    '--disable-session-crashed-bubble',
    '--hide-crash-restore-bubble',
    '--autoplay-policy=no-user-gesture-required',
    // The page keeps synchronising while its window is out of sight.
    '--disable-background-timer-throttling',
    '--disable-features=Translate,AutofillServerCommunication,MediaRouter,TouchpadOverscrollHistoryNavigation',
  ];
  if (bounds) args.push(`--window-position=${bounds.x},${bounds.y}`, `--window-size=${bounds.width},${bounds.height}`);
  else if (!options.isHeadless) args.push('--start-maximized');
  if (options.isHeadless) args.push('--headless', '--screen-info={1440x900}');
  if (options.devtoolsPort !== undefined) args.push(`--remote-debugging-port=${options.devtoolsPort}`);
  return args;
}
