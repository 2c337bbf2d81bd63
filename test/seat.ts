import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright';
import type { HostBridge } from '../src/shared/bridge/host_bridge';
import { createFolder, removeFolder, type RunningProgram, startProgram } from './program';
import { type RunningService, ServiceLine } from './service_line';

// Of the page, where the functions given to `evaluate` run.
declare global {
  var hostBridge: HostBridge;
}

export interface Person {
  fullname: string;
  email: string;
  password: string;
}

/** Answers the token of the new account. */
export async function createAccount({ port }: Pick<RunningService, 'port'>, person: Person): Promise<string> {
  const headers = { 'content-type': 'application/json', 'X-Client-Id': randomUUID() };
  const request = { method: 'POST', headers, body: JSON.stringify(person) };
  const response = await fetch(`http://127.0.0.1:${port}/auth/signup`, request);
  if (response.status !== 200) throw new Error(`signup: ${response.status}`);
  const { authToken } = (await response.json()) as { authToken: string };
  return authToken;
}

export const waitForHome = (page: Page, timeout = 30_000): Promise<void> =>
  page.locator('#home-wrapper h1').waitFor({ timeout });

/** Somebody who has just signed up is greeted first. */
export async function passWelcome(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Get Started' }).click();
  await waitForHome(page);
}

/** One installation of the program: its data folder, its line to the service, and its window while it runs. */
export class Seat {
  readonly line: ServiceLine;
  readonly folder = createFolder();
  /** Of the program's process, from its next start on. */
  readonly env: NodeJS.ProcessEnv = {};
  #program: RunningProgram | undefined;

  /** Without a service it starts one of its own, as most people have it. */
  constructor(private readonly service?: RunningService) {
    this.line = new ServiceLine(service?.port ?? 0);
  }

  static async take(service: RunningService): Promise<Seat> {
    const seat = new Seat(service);
    await seat.line.open();
    await seat.start();
    return seat;
  }

  get page(): Page {
    return this.#running.page;
  }

  get #running(): RunningProgram {
    if (!this.#program) throw new Error('The program is not running');
    return this.#program;
  }

  async start(): Promise<void> {
    const args = this.service ? ['--service', this.service.address ?? this.line.url] : [];
    this.#program = await startProgram({ userDataFolder: this.folder, args, env: this.env });
    // Left alone, the test's own connection would let a window go that still has writes to finish.
    this.page.on('dialog', () => undefined);
    await this.page.addLocatorHandler(this.page.getByText('Yes, quit guide'), (button) => button.click());
  }

  async end(signal?: NodeJS.Signals): Promise<void> {
    const program = this.#program;
    this.#program = undefined;
    await program?.end(signal);
  }

  /** Ends everything and forgets the data. */
  async leave(): Promise<void> {
    await this.end();
    if (this.service) await this.line.cut();
    removeFolder(this.folder);
  }

  /** As on a computer that sleeps: nothing of the program moves, and its connections die. Not on Windows. */
  async sleep(ms: number): Promise<void> {
    const { pid } = this.#running.process;
    const pairs = execFileSync('ps', ['-A', '-o', 'pid=,ppid='], { encoding: 'utf8' }).trim().split('\n');
    const pids = new Set([pid]);
    // They come by number, parents before their children.
    for (const [child, parent] of pairs.map((pair) => pair.trim().split(/\s+/).map(Number))) {
      if (pids.has(parent)) pids.add(child);
    }
    const signal = (name: NodeJS.Signals): void => {
      for (const one of pids) if (one !== undefined) process.kill(one, name);
    };
    signal('SIGSTOP');
    this.line.fallSilent();
    await wait(ms);
    signal('SIGCONT');
  }

  async signIn({ email, password }: Person): Promise<void> {
    await this.page.fill('[name=email]', email);
    await this.page.fill('[name=password]', password);
    await this.page.keyboard.press('Enter');
  }

  async signOut(): Promise<void> {
    await this.page.locator('#menu-sidebar .btn-settings').click();
    await this.page.getByRole('menuitem', { name: 'Logout' }).click();
  }

  ready(timeout?: number): Promise<void> {
    return waitForHome(this.page, timeout);
  }

  /** The names at the place of the home that is open. */
  boards(): Promise<string[]> {
    return this.page.locator('[data-list=boards] .name').allTextContents();
  }

  /** Makes a task board, which opens, and comes back to the home. */
  async createBoard(name: string): Promise<void> {
    const { page } = this;
    await page.getByRole('button', { name: 'New', exact: true }).click();
    await page.getByRole('menuitem', { name: 'Task Board' }).click();
    await page.locator('.blank-board', { hasText: 'Workflow' }).click();
    await page.fill('#board-create-name', name);
    await page.keyboard.press('Enter');
    await page.locator('#header', { hasText: name }).getByRole('link', { name: 'Home' }).click();
    await this.ready();
  }

  async rename(from: string, to: string): Promise<void> {
    const { page } = this;
    await page.getByRole('button', { name: `Settings of ${from}` }).click();
    await page.locator('.modal .editable-text', { hasText: from }).click();
    await page.keyboard.type(to);
    await page.keyboard.press('Enter');
    await page.keyboard.press('Escape');
    await page.locator('.modal').waitFor({ state: 'detached' });
  }

  isOffline(): Promise<boolean> {
    return this.page.locator('[data-state=sync-offline]').isVisible();
  }

  stored(database: string): Promise<Record<string, unknown>[]> {
    return this.page.evaluate(
      (name) =>
        new Promise<Record<string, unknown>[]>((resolve, reject) => {
          hostBridge.storeLoad(name, (failure) => failure && reject(failure));
          hostBridge.storeFind(name, {}, (failure, documents = []) => (failure ? reject(failure) : resolve(documents)));
        }),
      database,
    );
  }

  /** Counts the changes that the service has made of a stored board; 0 when there is none of that name. */
  async versionOf(board: string): Promise<number> {
    return Number((await this.stored('PROJECT')).find(({ name }) => name === board)?.['version'] ?? 0);
  }

  /** Counts the changes of boards that wait; that the person is active is told in between. */
  async unsent(): Promise<number> {
    const waiting = (await this.stored('OUTBOUND_MESSAGES')).filter(({ sent }) => sent !== true);
    return waiting.filter((record) => JSON.stringify(record).includes('"PROJECT"')).length;
  }
}
