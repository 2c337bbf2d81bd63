import { randomUUID } from 'node:crypto';
import { appendFileSync, renameSync, statSync } from 'node:fs';
import { join, resolve as absolute } from 'node:path';
import { parseArgs } from 'node:util';
import { faultOf, isDamage } from '../shared/data_faults';
import { dayMs, minuteMs, toInstant } from '../shared/days';
import { Core, keptDays } from './core/core';
import { endAbandonedJobs } from './exports/jobs';
import { isSignupStep } from './http/accounts';
import { createService } from './http/server';
import { setPassword } from './set_password';
import { openDataFolder } from './storage/data_folder';
import { upgradeData } from './upgrade';

const { values: options } = parseArgs({
  options: {
    data: { type: 'string' },
    port: { type: 'string', default: '0' },
    /** The number of an open file that listens already, in place of a port. */
    socket: { type: 'string' },
    origin: { type: 'string', default: 'http://halvoran.localhost' },
    'signup-steps': { type: 'string', default: '' },
    'set-password': { type: 'string' },
    'with-parent': { type: 'boolean', default: false },
  },
});

const log = (line: string): void => console.error(`${new Date().toISOString()} ${line}`);

/** The program with the window tells people of it. */
function tellFault(error: unknown): void {
  if (options['set-password'] === undefined)
    console.log(JSON.stringify(faultOf(error, join(options.data ?? '', 'service.db'))));
}

async function start(): Promise<void> {
  if (options.data === undefined) throw new Error('--data DIR is missing');
  const signupSteps = options['signup-steps'].split(',').filter((step) => step !== '');
  const unknown = signupSteps.find((step) => !isSignupStep(step));
  if (unknown !== undefined) throw new Error(`--signup-steps does not know ${unknown}`);
  const folder = await openDataFolder(options.data);
  const report = (text: string, error?: unknown): void => {
    log(error instanceof Error ? `${text}: ${stackOf(error)}` : text);
    // Most of a damaged file can often still be used; whoever owns it must know all the same.
    if (isDamage(error)) tellFault(error);
  };
  const core = new Core(folder.storage, { now: () => new Date().toISOString(), newId: () => randomUUID(), report });
  if (options['set-password'] !== undefined) {
    await setPassword(core, options['set-password']).finally(() => folder.close());
    return;
  }
  upgradeData(core);
  endAbandonedJobs(core);
  const service = createService({
    core,
    settings: {
      origin: options.origin,
      signupSteps,
      uploads: absolute(folder.uploads),
      // Built beside this program.
      page: join(import.meta.dirname, '../page'),
      // The one that shows the window, as the program that starts this one has found it.
      browser: process.env['CHROMIUM'],
    },
    log,
    writeClientLog: (text) => writeClientLog(join(options.data ?? '', 'client.log'), text),
  });

  /** What fails now, because the disk is full, say, may work the next time. */
  const attempt = async (run: () => void | Promise<void>): Promise<void> => {
    try {
      await run();
    } catch (error) {
      report('something regular failed', error);
    }
  };
  const every = (ms: number, run: () => void | Promise<void>): NodeJS.Timeout =>
    setInterval(() => void attempt(run), ms);
  const forget = (): void => folder.storage.dropMessages(toInstant(Date.now() - keptDays * dayMs));
  forget();
  const timers = [every(dayMs, forget), every(minuteMs / 4, service.tick)];

  let isEnding = false;
  const end = (): void => {
    if (isEnding) return;
    isEnding = true;
    for (const timer of timers) clearInterval(timer);
    service.close();
    folder.close();
    process.exit(0);
  };
  process.on('SIGTERM', end);
  process.on('SIGINT', end);
  if (options['with-parent']) process.stdin.on('end', end).on('error', end).resume();

  await new Promise<void>((resolve, reject) => {
    service.server.once('error', reject);
    if (options.socket !== undefined) service.server.listen({ fd: Number(options.socket) }, resolve);
    else service.server.listen(Number(options.port), '127.0.0.1', resolve);
  });
  const address = service.server.address();
  if (typeof address === 'object' && address) console.log(JSON.stringify({ port: address.port }));
}

/** Where it happened, without the message: that may hold what somebody wrote. */
function stackOf({ name, stack = '' }: Error): string {
  const places = stack.split('\n').filter((line) => line.trimStart().startsWith('at '));
  return `${name} ${places.slice(0, 3).join(' ').replaceAll(/\s+/g, ' ')}`;
}

const maxLogBytes = 16 * 1024 * 1024;

function writeClientLog(file: string, text: string): void {
  const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
  if (size > maxLogBytes) renameSync(file, `${file}.old`);
  appendFileSync(file, `${text}\n`, { mode: 0o600 });
}

start().catch((error: unknown) => {
  log(error instanceof Error ? error.message : 'could not start');
  tellFault(error);
  process.stdout.write('', () => process.exit(1));
});
