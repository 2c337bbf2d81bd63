import { execFile, spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { basename, join, resolve } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { Connection } from '../../shared/devtools/connection';
import { pipedBrowserFlags } from '../../shared/devtools/flags';
import { folderOfSnap } from '../../shared/devtools/snap';
import type { Protocol } from '../../shared/devtools/protocol';
import type { PageSize } from '../../shared/protocol/renderer';

export type PictureFormat = 'png' | 'jpeg';

const longestMs = 120_000;
/** The largest boards take a third of that. */
const mostMemoryKb = 3 * 1024 * 1024;
const memoryCheckMs = 1000;

/** The one page of a browser without a window. Once the browser has ended, whatever waits for it fails. */
export class BrowserPage {
  constructor(
    private readonly connection: Connection,
    private readonly sessionId: string,
  ) {}

  send<M extends keyof Protocol>(method: M, params: Protocol[M][0]): Promise<Protocol[M][1]> {
    return answered(this.connection.send(method, params, this.sessionId));
  }

  /** Ends when its pictures and fonts are there. */
  async open(url: string): Promise<void> {
    const { errorText } = await this.send('Page.navigate', { url });
    if (errorText) throw new Error(errorText);
    const loaded =
      "new Promise((done) => document.readyState === 'complete' ? done() : addEventListener('load', done))";
    await this.evaluate(`${loaded}.then(() => document.fonts.ready).then(() => {})`);
  }

  async evaluate(expression: string): Promise<unknown> {
    const answer = await this.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true });
    if (answer.exceptionDetails) throw new Error('A script failed in the page');
    return answer.result.value;
  }

  async resize({ width, height }: PageSize): Promise<void> {
    await this.send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false });
  }

  async takePicture(format: PictureFormat): Promise<Buffer> {
    const { data } = await this.send('Page.captureScreenshot', { format, ...(format === 'jpeg' && { quality: 92 }) });
    return Buffer.from(data, 'base64');
  }

  async print(options: Protocol['Page.printToPDF'][0]): Promise<Buffer> {
    const { data } = await this.send('Page.printToPDF', { printBackground: true, ...options });
    return Buffer.from(data, 'base64');
  }
}

async function answered<T>(asked: Promise<T | undefined>): Promise<T> {
  const answer = await asked;
  if (answer === undefined) throw new Error('The browser has ended');
  return answer;
}

/**
 * Runs a browser of its own for one piece of work. It reaches the hosts that are named here with their ports on this
 * machine, and no other address. It ends with the work, with the signal, after a time limit, and with this program.
 */
export async function withPage<T>(
  executable: string,
  ports: Readonly<Record<string, number>>,
  signal: AbortSignal,
  run: (page: BrowserPage) => Promise<T>,
): Promise<T> {
  signal.throwIfAborted();
  const folder = folderOfSnap(executable, homedir()) ?? tmpdir();
  mkdirSync(folder, { recursive: true });
  const profile = mkdtempSync(join(folder, 'zuvo-export-'));
  // A plain name is looked up, and a path may begin in this program's own folder.
  const program = basename(executable) === executable ? executable : resolve(executable);
  const child = spawn(program, argumentsFor(profile, ports), {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    // Killed, it leaves folders behind; these go with its profile. Their whole path may be too long for its sockets.
    cwd: profile,
    env: { ...process.env, TMPDIR: '.' },
  });
  const ended = new Promise((resolve) => child.once('exit', resolve).once('error', resolve));
  const { promise: stopped, stop } = stopper(signal);
  let memoryCheck: NodeJS.Timeout | undefined;
  try {
    const connection = new Connection(child.stdio[3] as Writable, child.stdio[4] as Readable);
    memoryCheck = setInterval(() => {
      void memoryOf(connection).then((used) => used > mostMemoryKb && stop());
    }, memoryCheckMs);
    const work = async (): Promise<T> => {
      const { targetId } = await answered(connection.send('Target.createTarget', { url: 'about:blank' }));
      const { sessionId } = await answered(connection.send('Target.attachToTarget', { targetId, flatten: true }));
      connection.on('Inspector.targetCrashed', stop, sessionId);
      const page = new BrowserPage(connection, sessionId);
      await Promise.all([page.send('Inspector.enable', {}), page.send('Page.enable', {})]);
      return run(page);
    };
    return await Promise.race([work(), stopped]);
  } finally {
    clearInterval(memoryCheck);
    stop();
    child.kill('SIGKILL');
    await ended;
    // Its helpers may still write there for a moment; what stays behind spoils no export.
    await rm(profile, { recursive: true, force: true, maxRetries: 5 }).catch(() => undefined);
  }
}

/** What all processes of the browser hold, in kilobytes; nothing where the system has no such command. */
async function memoryOf(connection: Connection): Promise<number> {
  const answer = await connection.send('SystemInfo.getProcessInfo', {});
  const ids = (answer?.processInfo ?? []).map(({ id }) => id);
  if (!ids.length) return 0;
  return new Promise((resolve) => {
    execFile('ps', ['-o', 'rss=', '-p', ids.join()], (_, output) => {
      resolve(output.split('\n').reduce((sum, line) => sum + Number(line), 0));
    });
  });
}

/** Fails at the signal, at the time limit or at `stop`. */
function stopper(signal: AbortSignal): { promise: Promise<never>; stop: () => void } {
  const ending = new AbortController();
  const stop = (): void => ending.abort();
  const timer = setTimeout(stop, longestMs);
  signal.addEventListener('abort', stop);
  const promise = new Promise<never>((_, reject) => {
    ending.signal.addEventListener('abort', () => {
      clearTimeout(timer);
      reject(new Error('The browser was stopped'));
    });
  });
  promise.catch(() => undefined);
  return { promise, stop };
}

function argumentsFor(profile: string, ports: Readonly<Record<string, number>>): string[] {
  const rules = Object.entries(ports).map(([host, port]) => `MAP ${host}:80 127.0.0.1:${port}`);
  return [
    ...pipedBrowserFlags({
      profileFolder: profile,
      hostRules: [...rules, 'MAP * ~NOTFOUND'],
      isRoot: process.getuid?.() === 0,
    }),
    '--headless',
    // A proxy would look names up by itself.
    '--no-proxy-server',
    '--disable-background-networking',
    '--hide-scrollbars',
    '--mute-audio',
    '--force-prefers-reduced-motion',
  ];
}
