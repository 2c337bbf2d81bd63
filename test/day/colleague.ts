import { readFile } from 'node:fs/promises';
import type { ConsoleMessage, Locator, Page } from 'playwright';
import { passWelcome, type Person, Seat } from '../seat';
import type { RunningService } from '../service_line';

/** Long enough for a busy machine. */
const patience = 60_000;

type Name = string | RegExp;
type Role = Parameters<Page['getByRole']>[0];

/** Called whenever a screen, panel or dialog stands. */
export type Inspect = (page: Page, what: string) => Promise<void>;

export interface SavedFile {
  name: string;
  content: Buffer;
}

/** Until nothing slides or fades any more. Spinners and the like never end, and are not waited for. */
export const waitForRest = (page: Page): Promise<void> =>
  page.evaluate(`(async () => {
    const isMoving = ({ playState, effect }) => playState === 'running' && effect.getComputedTiming().endTime < Infinity;
    do await new Promise(requestAnimationFrame);
    while (document.getAnimations().some(isMoving));
  })()`);

/** Somebody at a window of the program, who has eyes, a keyboard and a mouse, and nothing else. */
export class Colleague {
  /** What the page has thrown or has logged as an error. */
  readonly errors: string[] = [];
  #isCutOff = false;

  private constructor(
    readonly person: Person,
    readonly seat: Seat,
    private readonly inspect: Inspect | undefined,
  ) {}

  static async arrive(service: RunningService, fullname: string, inspect?: Inspect): Promise<Colleague> {
    const email = `${fullname.replace(/ .*/, '').toLowerCase()}@example.org`;
    const colleague = new Colleague({ fullname, email, password: 'correct horse' }, await Seat.take(service), inspect);
    await colleague.#sitDown();
    return colleague;
  }

  async #sitDown(): Promise<void> {
    const { page } = this;
    page.setDefaultTimeout(patience);
    const onError = (error: Error): void => void this.errors.push(error.stack ?? error.message);
    const onMessage = (message: ConsoleMessage): void => {
      const isExpected = this.#isCutOff && message.text().startsWith('Failed to load resource: net::ERR_');
      if (message.type() === 'error' && !isExpected) this.errors.push(`${message.text()} (${message.location().url})`);
    };
    page.on('pageerror', onError).on('console', onMessage);
    // The page has begun without us.
    (await page.pageErrors()).forEach(onError);
    (await page.consoleMessages()).forEach(onMessage);
    await page.setViewportSize({ width: 1440, height: 900 });
  }

  leave(): Promise<void> {
    return this.seat.leave();
  }

  async restart(): Promise<void> {
    await this.seat.end();
    await this.#startAgain();
  }

  /** Neither the browser nor the main process writes anything more. */
  async restartAfterPowerCut(): Promise<void> {
    const browser = await this.page.context().browser()?.newBrowserCDPSession();
    await browser?.send('Browser.crash').catch(() => undefined);
    await this.seat.end('SIGKILL');
    await this.#startAgain();
  }

  async #startAgain(): Promise<void> {
    await this.seat.start();
    await this.#sitDown();
  }

  async goOffline(): Promise<void> {
    this.#isCutOff = true;
    await this.seat.line.cut();
  }

  async goOnline(): Promise<void> {
    await this.seat.line.open();
    await this.offlineSign.waitFor({ state: 'hidden' });
    this.#isCutOff = false;
  }

  // What there is to see

  get page(): Page {
    return this.seat.page;
  }

  get screen(): Locator {
    return this.page.getByRole('main');
  }

  get details(): Locator {
    return this.find('complementary', 'Details');
  }

  get people(): Locator {
    return this.find('complementary', 'People');
  }

  get offlineSign(): Locator {
    return this.page.locator('[data-state=sync-offline]');
  }

  find(role: Role, name: Name, within: Locator | Page = this.page): Locator {
    return within.getByRole(role, { name, exact: true });
  }

  /** Where words are drawn. A map also tells its selection to screen readers, before the drawing. */
  words(text: string, within = this.screen): Locator {
    return within.getByText(text, { exact: true }).and(within.locator(':not([role=treeitem])')).visible().last();
  }

  card(name: string, list?: Name): Locator {
    return this.find('listitem', name, list === undefined ? this.screen : this.find('list', list, this.screen));
  }

  /** Waits for the sign that something stands, and has all that is shown inspected. */
  async see(what: string, sign: Locator): Promise<void> {
    await sign.waitFor();
    await this.inspect?.(this.page, what);
  }

  // What there is to do

  click(name: Name, within?: Locator): Promise<void> {
    return this.find('button', name, within).click();
  }

  async choose(button: Name, entry: Name): Promise<void> {
    await this.click(button);
    await this.pick(entry);
  }

  pick(entry: Name): Promise<void> {
    return this.find('menuitem', entry).or(this.find('menuitemradio', entry)).click();
  }

  async press(...keys: string[]): Promise<void> {
    for (const key of keys) await this.page.keyboard.press(key);
    await this.#keepsKeys();
  }

  /** The next key has a place to go, whatever has just closed. */
  async #keepsKeys(): Promise<void> {
    await this.page.locator('body *:focus').first().waitFor({ state: 'attached' });
  }

  /** Into the field that the program has put the caret in. */
  async type(text: string, ...keys: string[]): Promise<void> {
    await this.page.locator('input:focus, textarea:focus, [contenteditable=true]:focus').waitFor();
    await this.page.keyboard.type(text);
    await this.press(...keys);
  }

  async write(field: Locator, text: string, ...keys: string[]): Promise<void> {
    await field.click();
    await this.type(text, ...keys);
  }

  /** What is carried lies between the pointer and the target, so the target is not asked whether it can be hit. */
  async drag(what: Locator, to: Locator, at?: { x: number; y: number }): Promise<void> {
    await what.hover();
    await what.dragTo(to, { steps: 4, force: true, ...(at && { targetPosition: at }) });
  }

  /** Drags a card into the list under a heading. */
  async move(card: Locator, list: string): Promise<void> {
    await card.hover();
    await waitForRest(this.page);
    const heading = await this.find('heading', list, this.screen).boundingBox();
    const screen = await this.screen.boundingBox();
    if (!heading || !screen) throw new Error(`There is no list "${list}"`);
    await this.drag(card, this.screen, { x: heading.x - screen.x + 60, y: heading.y - screen.y + 200 });
  }

  /** Moves the pressed mouse through points that are given as parts of the area's width and height. */
  async stroke(area: Locator, ...points: (readonly [x: number, y: number])[]): Promise<void> {
    await waitForRest(this.page);
    const box = await area.boundingBox();
    if (!box) throw new Error('There is nothing to draw on');
    const { mouse } = this.page;
    for (const [index, [x, y]] of points.entries()) {
      await mouse.move(box.x + x * box.width, box.y + y * box.height, { steps: index ? 4 : 1 });
      if (!index) await mouse.down();
    }
    await mouse.up();
  }

  /** Looks at a dialog and leaves it by the key. */
  async glanceAt(name: Name): Promise<void> {
    const dialog = this.find('dialog', name);
    await this.see(`dialog ${String(name)}`, dialog);
    await this.press('Escape');
    await dialog.waitFor({ state: 'hidden' });
  }

  async close(panel: Locator): Promise<void> {
    const button = this.find('button', 'Close', panel).first();
    await button.click();
    await button.waitFor({ state: 'hidden' });
    await this.#keepsKeys();
  }

  /** Each guide comes once. Where it asks whether to quit, the seat says yes. */
  async endGuide(title: string): Promise<void> {
    const heading = this.find('heading', title);
    await this.see(`guide "${title}"`, heading);
    await this.click(/^(Exit guide|Got it)$/);
    await heading.waitFor({ state: 'hidden' });
  }

  /** By the side menu, which closes on the way to most screens. */
  async go(entry: Name): Promise<void> {
    const button = this.find('button', 'Menu');
    if ((await button.getAttribute('aria-expanded')) !== 'true') await button.click();
    await this.click(entry, this.find('navigation', 'Menu'));
  }

  async openBoard(name: string): Promise<void> {
    await this.go('Home');
    await this.find('link', name, this.screen).click();
    await this.find('button', name, this.find('navigation', 'Breadcrumbs')).waitFor();
  }

  async createBoard(kind: string, style: RegExp, name: string): Promise<void> {
    await this.go('Home');
    await this.choose('New', kind);
    await this.see(`kinds of ${kind}`, this.find('button', style));
    await this.click(style);
    await this.see(`new ${kind}`, this.find('textbox', 'Name'));
    await this.type(name, 'Enter');
    await this.find('button', name, this.find('navigation', 'Breadcrumbs')).waitFor();
  }

  async signUp({ isInvited = false } = {}): Promise<void> {
    const { fullname, email, password } = this.person;
    await this.see('login', this.find('button', 'Login'));
    await this.click('Create an account');
    await this.see('sign-up', this.find('textbox', 'Full name'));
    await this.type(fullname, 'Tab');
    await this.type(email, 'Tab');
    await this.type(password, 'Tab', 'Space', 'Enter');
    if (isInvited) {
      await this.see('invitation to a team', this.find('button', 'Join'));
      await this.click('Join');
      await this.click('Continue');
    }
    await this.see('welcome', this.find('heading', 'Welcome to Zuvo'));
    await passWelcome(this.page);
  }

  async signIn(): Promise<void> {
    await this.seat.signIn(this.person);
    await this.seat.ready();
  }

  /** Answers the file that arrives after the action. */
  async save(action: () => Promise<void>): Promise<SavedFile> {
    const [download] = await Promise.all([this.page.waitForEvent('download'), action()]);
    return { name: download.suggestedFilename(), content: await readFile(await download.path()) };
  }
}
