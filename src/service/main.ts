import { randomUUID } from 'node:crypto';
import { appendFileSync, existsSync, renameSync, statSync } from 'node:fs';
import type { Server } from 'node:net';
import { join, resolve as absolute } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { faultOf, isDamage } from '../shared/data_faults';
import { dayMs, minuteMs, toInstant } from '../shared/days';
import { takePort } from '../shared/node/take_port';
import type { ServiceReport } from '../shared/service_report';
import { helpText, parseServiceLine, type ServiceLine } from './command_line';
import { Core, keptDays } from './core/core';
import { endAbandonedJobs } from './exports/jobs';
import { FileStore } from './files/file_store';
import { createService } from './http/server';
import { setPassword } from './set_password';
import { openDataFolder } from './storage/data_folder';
import { upgradeData } from './upgrade';

const appFolder = join(import.meta.dirname, '../..');

const log = (line: string): void => console.error(`${new Date().toISOString()} ${line}`);

/** The program with the window reads it. */
const tell = (report: ServiceReport): void => console.log(JSON.stringify(report));

async function start(line: ServiceLine): Promise<void> {
  const { dataFolder, passwordOf } = line;
  if (passwordOf !== undefined && !existsSync(join(dataFolder, 'service.db'))) {
    throw new Error(`There is no service in ${dataFolder}. Name its folder with --data`);
  }
  /** Held while the data are made ready, so that they are never changed for a service that finds no place. */
  let port: Server | undefined;
  const folder = await openDataFolder(dataFolder, async () => {
    if (passwordOf === undefined && line.socket === undefined) port = await takePort(line.port);
  });
  const report = (text: string, error?: unknown): void => {
    log(error instanceof Error ? `${text}: ${stackOf(error)}` : text);
    // Most of a damaged file can often still be used; whoever owns it must know all the same.
    if (isDamage(error)) tellFault(line, error);
  };
  const core = new Core(folder.storage, { now: () => new Date().toISOString(), newId: () => randomUUID(), report });
  if (passwordOf !== undefined) {
    await setPassword(core, passwordOf).finally(() => folder.close());
    return;
  }
  /** Until it listens, there is nothing to close. */
  let end = (): void => process.exit(0);
  if (line.hasParent) {
    const endWithParent = (): void => end();
    process.stdin.on('end', endWithParent).on('error', endWithParent).resume();
  }
  const upgrading = upgradeData(core, undefined, new FileStore(core, absolute(folder.uploads)));
  for (let portions = 1; !upgrading.next().done; portions++) {
    if (line.hasParent) tell({ isUpgrading: true });
    else if (portions === 1) console.log('Carrying over the data of an earlier version …');
    await nextTurn();
  }
  endAbandonedJobs(core);
  const service = createService({
    core,
    settings: {
      origin: line.origin,
      address: line.address,
      signupSteps: line.signupSteps,
      uploads: absolute(folder.uploads),
      // Built beside this program.
      page: join(import.meta.dirname, '../page'),
      // The one that shows the window, as the program that starts this one has found it.
      browser: process.env['CHROMIUM'],
      exporter: join(import.meta.dirname, 'exporter.js'),
    },
    log,
    writeClientLog: (text) => writeClientLog(join(dataFolder, 'client.log'), text),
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
  const forget = async (): Promise<void> => {
    const dropping = folder.storage.dropMessages(toInstant(Date.now() - keptDays * dayMs));
    while (!dropping.next().done) await nextTurn();
  };
  const timers = [every(dayMs, forget), every(minuteMs / 4, service.tick)];

  let isEnding = false;
  end = (): void => {
    if (isEnding) return;
    isEnding = true;
    for (const timer of timers) clearInterval(timer);
    service.close();
    folder.close();
    process.exit(0);
  };
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP']) process.on(signal, end);

  await new Promise<void>((resolve, reject) => {
    service.server.once('error', reject);
    service.server.listen(port ?? { fd: line.socket }, resolve);
  });
  const address = service.server.address();
  const portNumber = typeof address === 'object' && address ? address.port : line.port;
  if (line.hasParent) tell({ port: portNumber });
  else console.log(greeting(line, `http://127.0.0.1:${portNumber}`));
  void attempt(forget);
}

function greeting({ dataFolder, address }: ServiceLine, site: string): string {
  const way =
    address === undefined
      ? `Open it on this machine with   npm start -- --service ${site}`
      : `Open it with   npm start -- --service ${address.replace('//', '//team:PASSWORD@')}\n  Its web server finds it at ${site}`;
  return `The service is running. Ctrl+C ends it.

  All accounts and boards lie in ${dataFolder}
  ${way}

docs/team.md tells how others reach it, and how to keep it running without this terminal.`;
}

/** The program with the window tells people of it in its own way; whoever started the service alone reads it here. */
function tellFault({ hasParent, dataFolder, port }: ServiceLine, error: unknown): void {
  const fault = faultOf(error, join(dataFolder, 'service.db'));
  const said = error instanceof Error ? error.message : String(error);
  if (hasParent) tell(fault);
  else if (fault.kind === 'damaged') console.error(`${fault.path} is damaged. docs/data.md tells how to go on.`);
  else if (fault.kind === 'inUse') console.error(`${said}. End that one first.`);
  else if (said.includes('EADDRINUSE')) console.error(`Another program uses port ${port}. Name another with --port.`);
  else console.error(said);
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

async function run(): Promise<void> {
  const line = parseServiceLine(process.argv.slice(2), appFolder);
  if (line === 'help') {
    process.stdout.write(helpText(appFolder));
  } else if ('fault' in line) {
    console.error(`${line.fault}\n"npm run service -- --help" lists the options.`);
    process.exitCode = 2;
  } else {
    await start(line).catch((error: unknown) => {
      if (line.hasParent) log(error instanceof Error ? error.message : 'could not start');
      tellFault(line, error);
      process.stdout.write('', () => process.exit(1));
    });
  }
}

void run();
