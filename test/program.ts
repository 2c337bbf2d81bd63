import { spawn, type ChildProcess } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium, type Browser, type Page } from 'playwright';
import { findFreePort } from '../src/main/local_service';

export interface ProgramOptions {
  /** A folder to start with again; without it a new one, which goes with the program. */
  userDataFolder?: string;
  /** Further options of the command line. */
  args?: readonly string[];
  env?: NodeJS.ProcessEnv;
}

/** The real program with its window, its main process and its local service; a test drives the window's page. */
export class RunningProgram {
  readonly page: Page;
  readonly userDataFolder: string;
  readonly process: ChildProcess;
  readonly #browser: Browser;
  readonly #isFolderTemporary: boolean;

  constructor(child: ChildProcess, browser: Browser, page: Page, userDataFolder: string, isFolderTemporary: boolean) {
    this.process = child;
    this.#browser = browser;
    this.page = page;
    this.userDataFolder = userDataFolder;
    this.#isFolderTemporary = isFolderTemporary;
  }

  /** Ends it as its user would, or as a power cut would (`SIGKILL`). Answers the exit status. */
  async end(signal: NodeJS.Signals = 'SIGTERM'): Promise<number | null> {
    const status = await endProcess(this.process, signal);
    await this.#browser.close().catch(() => undefined);
    if (this.#isFolderTemporary) removeFolder(this.userDataFolder);
    return status;
  }
}

export async function startProgram(options: ProgramOptions = {}): Promise<RunningProgram> {
  const userDataFolder = options.userDataFolder ?? createFolder();
  const port = await findFreePort();
  const args = ['--headless', '--devtools-port', String(port), ...(options.args ?? [])];
  const child = spawnProgram(userDataFolder, args, options.env);
  let output = '';
  child.stdout?.on('data', (data: Buffer) => (output += data.toString()));
  child.stderr?.on('data', (data: Buffer) => (output += data.toString()));
  try {
    const browser = await attach(child, port);
    const page = browser.contexts()[0]?.pages()[0];
    if (!page) throw new Error('The program has no window');
    // With the page's own listeners at the bridge, which would otherwise take the place of a test's.
    await page.waitForURL('http://halvoran.localhost/**', { waitUntil: 'domcontentloaded' });
    return new RunningProgram(child, browser, page, userDataFolder, options.userDataFolder === undefined);
  } catch (error) {
    await endProcess(child, 'SIGTERM');
    throw new Error(`The program did not start. It said: ${output}`, { cause: error });
  }
}

/** For starts that show no window of their own. */
export function spawnProgram(userDataFolder: string, args: readonly string[], env?: NodeJS.ProcessEnv): ChildProcess {
  return spawn(process.execPath, ['tools/start.js', '--user-data', userDataFolder, ...args], {
    cwd: join(import.meta.dirname, '..'),
    stdio: ['ignore', 'pipe', 'pipe'],
    // As if npm had started it: a program that a failed test leaves behind ends with this process.
    env: { ...process.env, npm_lifecycle_event: 'start', ...env },
  });
}

export function createFolder(): string {
  return mkdtempSync(join(tmpdir(), 'zuvo-'));
}

export function removeFolder(folder: string): void {
  // The browser of a killed program may still be writing for a moment.
  rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
}

export async function endProcess(child: ChildProcess, signal: NodeJS.Signals): Promise<number | null> {
  if (child.exitCode === null && child.signalCode === null) {
    const ended = new Promise((resolve) => child.once('exit', resolve));
    child.kill(signal);
    await ended;
  }
  return child.exitCode;
}

export async function attach(child: ChildProcess, port: number): Promise<Browser> {
  for (;;) {
    if (child.exitCode !== null) throw new Error(`It ended with status ${child.exitCode}`);
    try {
      return await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    } catch {
      await wait(50);
    }
  }
}

/** What the window says over its page, where only the accessibility tree leads; nothing when it says nothing. */
export async function readNotice(page: Page): Promise<string> {
  const session = await page.context().newCDPSession(page);
  const { nodes } = await session.send('Accessibility.getFullAXTree');
  await session.detach();
  const textOf = (id: string): string => {
    const node = nodes.find(({ nodeId }) => nodeId === id);
    const own = node?.role?.value === 'StaticText' ? String(node.name?.value) : '';
    return [own, ...(node?.childIds ?? []).map(textOf)].join(' ');
  };
  const dialog = nodes.find(({ role, ignored }) => !ignored && role?.value === 'dialog');
  return dialog ? textOf(dialog.nodeId) : '';
}
