import { isEqual, isRecord } from '../../../shared/json';
import type { ClientLogsConfig } from '../../../shared/protocol/fields/user';
import type { User } from '../../model/user';
import { conf } from '../conf';
import { LogStore, splitIntoBatches } from './log_store';
import { MemoryLog, PerformanceLog } from './performance_log';

const configKey = 'consoleWrapper.clientLogsConfig';
const passIntervalMs = 60_000;
const levels = ['debug', 'error', 'info', 'log', 'warn'] as const;
type Level = (typeof levels)[number];

/** What of the main service client takes the lines. */
export interface LogApi {
  log(request: { logsString: string }, done: (result: { status: number }) => void): unknown;
}

const noLogs: ClientLogsConfig = { saveToLocalStorage: false, sendToServer: false, logPerformanceEntries: false };

/**
 * Keeps console lines and uploads them, as far as the service asks for that for this user. The last wish is remembered, so that the
 * next start is captured from its first line.
 */
export class ConsoleCapture {
  streamId = '';
  counter = 0;
  clientLogsConfig = noLogs;
  #api: LogApi | undefined;
  #user: User | undefined;
  readonly #store = new LogStore();
  readonly #performance = new PerformanceLog();
  readonly #memory = new MemoryLog();

  initialize(): void {
    this.streamId = crypto.randomUUID();
    this.counter = 0;
    this.#store.trimmedLogCount = 0;
    this.clientLogsConfig = readConfig();
    this.#wrapConsole();
    void this.#runPasses();
  }

  setApi(api: LogApi): void {
    this.#api = api;
  }

  setUser(user: User): void {
    this.#user?.off('change:clientLogsConfig', undefined, this);
    this.#user = user;
    const apply = (): void => this.setClientLogsConfig(user.get('clientLogsConfig') ?? noLogs);
    user.on('change:clientLogsConfig', apply, this);
    apply();
  }

  setClientLogsConfig(config: ClientLogsConfig): void {
    if (isEqual(config, this.clientLogsConfig)) return;
    this.clientLogsConfig = config;
    localStorage.setItem(configKey, JSON.stringify(config));
  }

  log({ level, arguments: message }: { level: Level; arguments: readonly unknown[] }): void {
    const line = {
      _id: `${this.streamId}-${this.counter}`,
      time: new Date().toISOString(),
      level,
      message,
      source: conf.source.name,
      sourceVersion: conf.source.version,
      streamId: this.streamId,
    };
    this.#store.append(JSON.stringify(line, readableError));
    this.counter++;
  }

  /** Sends every line that is stored now once; what the service did not take stays for a later pass. */
  async sendLogs(): Promise<void> {
    const { trimmedLogCount } = this.#store;
    if (trimmedLogCount > 0) {
      console.log("consoleWrapper: I've been trimming logs.", { trimmedLogCount });
      this.#store.trimmedLogCount = 0;
    }
    for (const batch of splitIntoBatches(this.#store.read())) {
      if ((await this.#send(batch)) === 204) this.#store.remove(batch);
    }
  }

  #send(logsString: string): Promise<number> {
    return new Promise((resolve) => {
      if (this.#api) this.#api.log({ logsString }, ({ status }) => resolve(status));
      else resolve(0);
    });
  }

  #wrapConsole(): void {
    for (const level of levels) {
      const print = console[level];
      console[level] = (...args: unknown[]) => {
        try {
          if (this.clientLogsConfig.saveToLocalStorage) this.log({ level, arguments: args });
        } catch {
          // A value without a JSON form: the line is printed all the same.
        }
        print.apply(console, args);
      };
    }
  }

  async #runPasses(): Promise<void> {
    try {
      this.#performance.check(this.clientLogsConfig.logPerformanceEntries ?? false);
      this.#memory.check(this.clientLogsConfig.logMemory ?? false);
      if (this.clientLogsConfig.sendToServer && this.#api) await this.sendLogs();
    } finally {
      setTimeout(() => void this.#runPasses(), passIntervalMs);
    }
  }
}

function readConfig(): ClientLogsConfig {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(configKey) ?? 'null');
    return isRecord(stored) ? stored : noLogs;
  } catch {
    return noLogs;
  }
}

/** Errors have no JSON form of their own. */
const readableError = (_key: string, value: unknown): unknown =>
  value instanceof Error ? { name: value.name, message: value.message, stack: value.stack } : value;

/** One for the whole page. */
export const ConsoleWrapper = new ConsoleCapture();
