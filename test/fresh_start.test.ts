import type { Page } from 'playwright';
import { expect, onTestFinished, test, vi } from 'vitest';
import { routes } from '../src/page/base/router/routes';
import { startTestService } from '../src/service/test_service';
import { Seat } from './seat';
import { fillTogether, type Places } from './shared_work';

const person = { fullname: 'Ann', email: 'ann@example.org', password: 'correct horse' };

/** They show nothing that anybody has made. The home is where each start begins. */
const isEmpty = /^(all|welcome|invite|login|signup|two-factor-auth|tavorell-.*)$/;

/** What no address leads to: where one begins, and what one presses or types there. */
const furtherWays = ({ paperItemId }: Places): string[][] => [
  [`branches/${String(paperItemId)}`, 'Comments'],
  ['all-tasks/calendar', 'Cake'],
  ['all-tasks/calendar', 'Oven'],
  ['', 'Search', '"Spoons"', 'Spoons'],
  ['', 'Notifications'],
  ['', 'Chats', 'Helpers', 'Ben', 'Party'],
  ['', 'Contacts'],
];

/**
 * The words of what lies on top, with the names of its pictures and what its fields hold, and the tabs and views that it offers. What lies
 * below is left out, for which view was open last is a habit of each seat.
 */
const look = `(() => {
  const isSeen = (element) => element.checkVisibility({ visibilityProperty: true });
  const tabs = [...document.querySelectorAll('[role=tablist]')].filter(isSeen).at(-1);
  const place = tabs?.closest('aside, [role=complementary], [role=dialog]') ?? document.body;
  const choices = [...place.querySelectorAll('[role=tab], [aria-label^=View] :is(button, [role=radio])')].filter(isSeen);
  const words = [];
  const walker = document.createTreeWalker(place, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
  for (let node; (node = walker.nextNode()); ) {
    const isText = node instanceof Text;
    const word = isText ? node.data : node.ariaLabel ?? node.alt ?? node.value;
    if (typeof word === 'string' && word.trim() && isSeen(isText ? node.parentElement : node)) words.push(word.trim());
  }
  return { words, choices };
})()`;

/** A window in which one thing is opened after the other. */
class Viewer {
  constructor(readonly seat: Seat) {}

  get page(): Page {
    return this.seat.page;
  }

  read = (): Promise<string> => this.page.evaluate(`${look}.words.join('\\n')`);

  /** Once nothing more is drawn. */
  async readAll(): Promise<string> {
    for (let last = await this.read(); ;) {
      await this.page.waitForTimeout(100);
      const now = await this.read();
      if (now === last) return now;
      last = now;
    }
  }

  goTo(address: string): Promise<void> {
    const go = `history.pushState(null, '', '/${address}'); dispatchEvent(new PopStateEvent('popstate'))`;
    return this.#change(() => this.page.evaluate(go));
  }

  press(name: string): Promise<void> {
    if (name.startsWith('"')) return this.#change(() => this.page.keyboard.type(name.slice(1, -1)));
    const start = { name: new RegExp(`^${name}`) };
    const card = this.page.getByRole('listitem', start).or(this.page.getByRole('option', start));
    const found = this.page.getByRole('dialog').getByRole('listitem').filter({ hasText: start.name });
    return this.#change(() => this.page.getByRole('button', start).or(card).or(found).first().click());
  }

  choices = (): Promise<string[]> =>
    this.page.evaluate(`${look}.choices.map((choice) => choice.ariaLabel ?? choice.textContent.trim())`);

  async choose(index: number): Promise<void> {
    const choice = `${look}.choices[${index}]`;
    const isOpen = `['ariaSelected', 'ariaPressed', 'ariaChecked'].some((state) => ${choice}?.[state] === 'true')`;
    if (await this.page.evaluate(isOpen)) return;
    await this.page.evaluate(`${choice}.click()`);
    await vi.waitUntil(() => this.page.evaluate(isOpen));
  }

  async #change(act: () => Promise<unknown>): Promise<void> {
    const before = await this.read();
    await act();
    await vi.waitUntil(async () => (await this.read()) !== before);
  }
}

/** The pattern of a route with all that was made to stand there. */
function fillIn(pattern: string, places: Places): string[] {
  const [part, name, mayMiss] = /\/:(\w+)(\?)?/.exec(pattern) ?? [];
  if (part === undefined || name === undefined) return [pattern];
  const ids = places[name];
  if (!ids && !mayMiss) throw new Error(`Nothing was made for the address ${pattern}`);
  return (ids?.map((id) => `/${id}`) ?? ['']).flatMap((end) => fillIn(pattern.replace(part, end), places));
}

test(
  'a fresh start shows on each screen what a window shows that was open all the time',
  { timeout: 900_000 },
  async () => {
    const service = await startTestService();
    onTestFinished(() => service.close());
    const ann = await service.signUp(person.fullname);
    const signIn = async (seat: Seat): Promise<void> => {
      await seat.page.fill('[name=email]', '');
      await seat.signIn(person);
      await seat.ready();
    };
    const takeSeat = async (): Promise<Seat> => {
      const seat = await Seat.take({ port: Number(new URL(service.url).port), end: () => Promise.resolve() });
      onTestFinished(() => seat.leave());
      // So high that long lists stand there to their ends: how much of one is drawn at first differs.
      await seat.page.setViewportSize({ width: 1440, height: 3000 });
      await signIn(seat);
      return seat;
    };
    const old = new Viewer(await takeSeat());
    const places = await fillTogether(service, ann);
    const addresses = routes.flatMap(([pattern, contentId]) =>
      isEmpty.test(contentId) ? [] : fillIn(pattern, places),
    );
    for (const board of addresses.filter((address) => /^(projects|mindmaps|whiteboards)\//.test(address))) {
      await old.goTo(board);
      await old.readAll();
    }
    await old.goTo('');

    const fresh = new Viewer(await takeSeat());
    const both = (act: (viewer: Viewer) => Promise<void>): Promise<unknown> => Promise.all([act(old), act(fresh)]);
    const compare = async (what: string): Promise<void> => {
      for (const end = Date.now() + 20_000; ;) {
        const [known, shown] = await Promise.all([old.readAll(), fresh.readAll()]);
        const expected = known.replaceAll('Loading...', '');
        if (shown !== expected && Date.now() < end) continue;
        return expect.soft(shown.split('\n'), what).toEqual(expected.split('\n'));
      }
    };
    const ways = [[''], ...addresses.map((address) => [address]), ...furtherWays(places)];
    for (const [address = '', ...names] of ways) {
      const open = async (): Promise<void> => {
        // What one screen has fetched must not help the next. Whatever is open lies over the menu.
        await fresh.page.locator('#menu-sidebar .btn-settings').dispatchEvent('click');
        await fresh.page.getByRole('menuitem', { name: 'Logout' }).dispatchEvent('click');
        await signIn(fresh.seat);
        if (address) await both((viewer) => viewer.goTo(address));
        for (const name of names) {
          await both((viewer) => viewer.press(name));
          if (name !== names.at(-1)) await compare(`${address} ${name}`);
        }
        await old.readAll();
        // Before the details have come, the same places hold the views of the board below. If they stay different, the comparison tells.
        const isReady = async (): Promise<boolean> => String(await fresh.choices()) === String(await old.choices());
        await vi.waitUntil(isReady).catch(() => undefined);
      };
      await open();
      const choices = await old.choices();
      for (const [index, choice] of (choices.length ? choices : ['']).entries()) {
        if (index && address) await open();
        if (choice) await both((viewer) => viewer.choose(index));
        await compare([address, ...names, choice].join(' '));
        if (address) await old.goTo('');
      }
      if (!address && names.length) {
        // Whatever was opened over the home is gone after a reload.
        if (new URL(old.page.url()).pathname !== '/') await old.goTo('');
        await old.page.reload();
        await old.seat.ready();
      }
    }
  },
);
