import { spawn, type ChildProcess } from 'node:child_process';
import { readFile, writeFile } from 'node:fs/promises';
import type { Server } from 'node:net';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { DataFault, DataFaultKind } from '../shared/data_faults';
import type { UpgradeState } from '../shared/bridge/values';
import { takePort } from '../shared/node/take_port';
import type { ServiceReport } from '../shared/service_report';
import type { Log } from './daily_log';

export interface LocalServiceOptions {
  /** The built program. */
  program: string;
  dataFolder: string;
  /** The page's origin, which may ask the service. */
  origin: string;
  log: Log;
}

/** From one sign of life to the next, until it listens. */
const startMs = 15_000;
const endMs = 5000;
const restartMs = 1000;
/** Each takes about a second. Whoever waits longer wants to know why. */
const quietPortions = 3;
/** The disk may have room again, or the other program have ended. */
const faultRestartMs = 5000;
/** Somebody has to act first, and no start may come upon a backup that is being copied. */
const lastingFaults: readonly DataFaultKind[] = ['damaged', 'missing', 'newer'];

/** The service on this machine, in a process of its own. One that fails is started again on the same port. */
export class LocalService {
  readonly #options: LocalServiceOptions;
  #child: ChildProcess | undefined;
  readonly #port: number;
  /** Held until the service has it: another program that starts at the same time could take the port. */
  #socket: Server | undefined;
  #isStopping = false;
  /** What keeps the service from its data now. */
  #fault: DataFault | undefined;
  #onFault: ((fault: DataFault | undefined) => void) | undefined;
  /** How many portions of an earlier version's data this start has carried over. */
  #portions = 0;
  #onUpgrade: ((state: UpgradeState) => void) | undefined;

  private constructor(options: LocalServiceOptions, port: number, socket: Server) {
    this.#options = options;
    this.#port = port;
    this.#socket = socket;
  }

  /**
   * With its address known before it runs, so that the window needn't wait for it. It keeps the port that it had last,
   * unless that is taken: share links name it.
   */
  static async create(options: LocalServiceOptions): Promise<LocalService> {
    const last = Number(await readFile(portFileIn(options), 'utf8').catch(() => ''));
    const socket = await takePort(last).catch(() => takePort());
    return new LocalService(options, portOf(socket), socket);
  }

  get address(): string {
    return `127.0.0.1:${this.#port}`;
  }

  /** Hears once of each fault that keeps the service from its data, also of one found before; of none once it has them. */
  onFault(listener: (fault: DataFault | undefined) => void): void {
    this.#onFault = listener;
    if (this.#fault) listener(this.#fault);
  }

  /** Hears again and again that it takes long to carry over the data of an earlier version, and once that it has ended. */
  onUpgrade(listener: (state: UpgradeState) => void): void {
    this.#onUpgrade = listener;
  }

  /** Who connects from now on waits until the service answers, or hears that it can't. */
  start(): void {
    const { program, dataFolder, origin, log } = this.#options;
    const args = [program, '--data', dataFolder, '--origin', origin, '--with-parent'];
    const socket = fileNumberOf(this.#socket);
    args.push(...(socket === undefined ? ['--port', String(this.#port)] : ['--socket', '3']));
    // Its input stays open as long as this process lives. A group of its own: Ctrl+C must not end it before the page.
    const child = spawn(process.execPath, args, {
      stdio: ['pipe', 'pipe', 'pipe', ...(socket === undefined ? [] : [socket])],
      detached: process.platform !== 'win32',
      // There a terminal of its own, which nobody sees, does the same.
      windowsHide: true,
    });
    this.#child = child;
    this.#socket?.close();
    this.#socket = undefined;
    child.stdin?.on('error', () => undefined);
    child.on('error', (error) => log.error(`Local service: ${error.message}`));
    if (child.stderr)
      createInterface({ input: child.stderr }).on('line', (line) => log.error(`Local service: ${line}`));
    const timer = setTimeout(() => child.kill('SIGKILL'), startMs);
    let isReady = false;
    if (child.stdout) {
      createInterface({ input: child.stdout }).on('line', (line) => {
        const told = JSON.parse(line) as ServiceReport;
        if ('kind' in told) this.#noteFault(told);
        else if ('isUpgrading' in told) {
          timer.refresh();
          if (++this.#portions > quietPortions) this.#onUpgrade?.('running');
        } else {
          clearTimeout(timer);
          isReady = true;
          this.#keepPort();
          this.#noteFault(undefined);
          this.#endUpgrade('done');
        }
      });
    }
    // Once it has ended and all that it has said was read.
    child.once('close', (code, signal) => {
      clearTimeout(timer);
      if (this.#isStopping) return;
      this.#endUpgrade('halted');
      log.error(`The local service ended with ${signal ?? code}`);
      if (!isReady) this.#noteFault(this.#fault ?? { kind: 'unknown', path: dataFolder });
      if (isReady || !this.#fault) this.#restartLater(restartMs);
      else if (!lastingFaults.includes(this.#fault.kind)) this.#restartLater(faultRestartMs);
    });
  }

  async stop(): Promise<void> {
    this.#isStopping = true;
    this.#socket?.close();
    const child = this.#child;
    if (!child || child.exitCode !== null || child.signalCode !== null) return;
    const ended = new Promise((resolve) => child.once('exit', resolve));
    // Windows knows no signal that would let it close its files.
    child.stdin?.end();
    const timer = setTimeout(() => child.kill('SIGKILL'), endMs);
    await ended;
    clearTimeout(timer);
  }

  /** Not before the folder is this service's: the port may be taken by another one that has it. */
  #keepPort(): void {
    const port = String(this.#port);
    const file = portFileIn(this.#options);
    readFile(file, 'utf8')
      .catch(() => '')
      .then((last) => (last === port ? undefined : writeFile(file, port)))
      .catch((error: unknown) => this.#options.log.error(`The port could not be kept: ${String(error)}`));
  }

  #endUpgrade(state: UpgradeState): void {
    if (this.#portions > quietPortions) this.#onUpgrade?.(state);
    this.#portions = 0;
  }

  #noteFault(fault: DataFault | undefined): void {
    const isNews = fault?.kind !== this.#fault?.kind;
    this.#fault = fault;
    if (isNews) this.#onFault?.(fault);
  }

  async #restart(): Promise<void> {
    if (this.#isStopping) return;
    try {
      this.#socket = await takePort(this.#port);
      this.start();
    } catch (error) {
      this.#options.log.error(`The port of the local service is taken: ${String(error)}`);
      this.#restartLater(faultRestartMs);
    }
  }

  #restartLater(waitMs: number): void {
    setTimeout(() => void this.#restart(), waitMs);
  }
}

const portFileIn = ({ dataFolder }: LocalServiceOptions): string => join(dataFolder, 'port');

/** None where sockets are no files: there the service takes the port itself, a moment after it was let go. */
function fileNumberOf(server: Server | undefined): number | undefined {
  const { fd } = (server as { _handle?: { fd?: unknown } } | undefined)?._handle ?? {};
  return typeof fd === 'number' && fd >= 0 ? fd : undefined;
}

const portOf = (server: Server): number => {
  const address = server.address();
  return typeof address === 'object' && address ? address.port : 0;
};

/** For tests. It lies below those that systems hand out by themselves: nobody else is given it before it is used. */
export async function findFreePort(): Promise<number> {
  const port = 15_000 + Math.floor(Math.random() * 15_000);
  const server = await takePort(port).catch(() => undefined);
  if (!server) return findFreePort();
  await new Promise((resolve) => server.close(resolve));
  return port;
}
