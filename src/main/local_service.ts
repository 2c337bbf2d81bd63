import { spawn, type ChildProcess } from 'node:child_process';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Log } from './daily_log';

export interface LocalServiceOptions {
  /** The built program. */
  program: string;
  dataFolder: string;
  /** The page's origin, which may ask the service. */
  origin: string;
  log: Log;
}

const startMs = 15_000;
const endMs = 5000;
const restartMs = 1000;

/** The service on this machine, in a process of its own. One that fails is started again on the same port. */
export class LocalService {
  readonly #options: LocalServiceOptions;
  #child: ChildProcess | undefined;
  readonly #port: number;
  #isStopping = false;

  private constructor(options: LocalServiceOptions, port: number) {
    this.#options = options;
    this.#port = port;
  }

  /**
   * With its address known before it runs, so that the window needn't wait for it. It keeps the port that it had last,
   * unless that is taken: share links name it.
   */
  static async create(options: LocalServiceOptions): Promise<LocalService> {
    const file = join(options.dataFolder, 'port');
    const last = Number(await readFile(file, 'utf8').catch(() => ''));
    const port = await findFreePort(last).catch(() => findFreePort());
    if (port !== last) {
      await mkdir(options.dataFolder, { recursive: true, mode: 0o700 });
      await writeFile(file, String(port));
    }
    return new LocalService(options, port);
  }

  get address(): string {
    return `127.0.0.1:${this.#port}`;
  }

  /** Resolves once the service answers. */
  async start(): Promise<void> {
    const { program, dataFolder, origin, log } = this.#options;
    const args = [program, '--data', dataFolder, '--port', String(this.#port), '--origin', origin, '--with-parent'];
    // Its input stays open as long as this process lives. A group of its own: Ctrl+C must not end it before the page.
    const child = spawn(process.execPath, args, {
      stdio: ['pipe', 'pipe', 'pipe'],
      detached: process.platform !== 'win32',
    });
    this.#child = child;
    child.stdin.on('error', () => undefined);
    createInterface({ input: child.stderr }).on('line', (line) => log.error(`Local service: ${line}`));
    await waitForReadyLine(child);
    child.once('exit', (code, signal) => {
      if (this.#isStopping) return;
      log.error(`The local service ended with ${signal ?? code}`);
      setTimeout(() => this.#restart(), restartMs);
    });
  }

  async stop(): Promise<void> {
    this.#isStopping = true;
    const child = this.#child;
    if (!child || child.exitCode !== null || child.signalCode !== null) return;
    const ended = new Promise((resolve) => child.once('exit', resolve));
    child.kill('SIGTERM');
    const timer = setTimeout(() => child.kill('SIGKILL'), endMs);
    await ended;
    clearTimeout(timer);
  }

  #restart(): void {
    if (this.#isStopping) return;
    this.start().catch((error: unknown) => {
      this.#options.log.error(String(error));
      setTimeout(() => this.#restart(), restartMs);
    });
  }
}

/** Fails when the wanted one is not free; 0 wants any. */
export function findFreePort(wanted = 0): Promise<number> {
  return new Promise((resolve, reject) => {
    const server = createServer().once('error', reject);
    server.listen(wanted, '127.0.0.1', () => {
      const address = server.address();
      server.close(() => resolve(typeof address === 'object' && address ? address.port : 0));
    });
  });
}

/** It prints one line when it listens. */
function waitForReadyLine(child: ChildProcess): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      child.kill('SIGKILL');
      reject(new Error('The local service did not start in time'));
    }, startMs);
    child.once('error', reject);
    child.once('exit', (code, signal) => {
      clearTimeout(timer);
      reject(new Error(`The local service ended with ${signal ?? code} before it was ready`));
    });
    child.stdout?.once('data', () => {
      clearTimeout(timer);
      resolve();
    });
    child.stdout?.resume();
  });
}
