/*
 * Runs real windows against a service that is started anew for each test, and checks that the
 * windows, their local stores and the service come to agree. A Seat stands for one window with its
 * own line to the service, which a test can cut, open or silence; its recorded requests show what
 * was asked. Changes travel on their own time, so most expectations poll until they hold. Where
 * something must not happen, a test first waits for a sign that the work is over.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { set, TestClient } from '../src/service/test_service';
import { createAccount, Seat } from './seat';
import { type RunningService, startService } from './service_line';

const ann = { fullname: 'Ann', email: 'ann@example.org', password: 'correct horse' };
const bob = { fullname: 'Bob', email: 'bob@example.org', password: 'battery staple' };
/**
 * The local databases that have to be empty once somebody has signed out; the test adds the queue
 * of outgoing messages to them.
 */
const kinds = ['USER', 'PROJECT', 'GROUP', 'TASK', 'PAPER', 'DISCUSSION', 'NOTIFICATION'];

let service: RunningService;
/**
 * Each seat taken is noted here, so that it is left even when its test fails halfway.
 */
const seats: Seat[] = [];

beforeEach(async () => {
  service = await startService();
});
afterEach(async () => {
  // splice(0) hands over the seats and empties the list in one step, so the next test starts with
  // none. They leave before the service ends.
  for (const seat of seats.splice(0)) await seat.leave();
  await service.end();
});

async function takeSeat(): Promise<Seat> {
  const seat = await Seat.take(service);
  seats.push(seat);
  return seat;
}

// The steps build on one another, and each renames the board, from Alpha through Beta and Gamma to
// Delta. The name on display therefore tells which change a window has reached.
test('two windows of one person stay alike, whatever happens to the connection and the program', async () => {
  await createAccount(service, ann);
  const x = await takeSeat();
  await x.signIn(ann);
  await x.createBoard('Alpha');
  const y = await takeSeat();
  await y.signIn(ann);
  await expect.poll(() => y.boards()).toEqual(['Alpha']);
  await expect.poll(() => x.boards()).toEqual(['Alpha']);
  // The queue has to be empty before the line is cut; otherwise the count of one unsent change
  // further down could include the making of the board.
  await expect.poll(() => x.stored('OUTBOUND_MESSAGES')).toEqual([]);

  // Cut off, X goes on by itself.
  await x.line.cut();
  await x.rename('Alpha', 'Beta');
  await expect.poll(() => x.boards()).toEqual(['Beta']);
  await expect.poll(() => x.isOffline(), { timeout: 40_000 }).toBe(true);
  await expect.poll(() => x.unsent()).toBe(1);
  await expect.poll(() => y.boards()).toEqual(['Alpha']);

  // A start without the service shows the same, at once.
  await x.end();
  await x.start();
  await expect.poll(() => x.boards()).toEqual(['Beta']);
  await expect.poll(() => x.isOffline(), { timeout: 40_000 }).toBe(true);
  await expect.poll(() => x.unsent()).toBe(1);

  // Connected again, the change goes out once.
  x.line.requests.length = 0;
  // The recorded requests were emptied while the line was still cut, so the single sync counted
  // below is the one that carried the rename.
  await x.line.open();
  await expect.poll(() => x.isOffline(), { timeout: 40_000 }).toBe(false);
  await expect.poll(() => y.boards()).toEqual(['Beta']);
  await expect.poll(() => x.stored('OUTBOUND_MESSAGES')).toEqual([]);
  expect(x.line.requests.filter((request) => request.endsWith('/sync'))).toHaveLength(1);

  await y.rename('Beta', 'Gamma');
  await expect.poll(() => x.boards()).toEqual(['Gamma']);

  // A usual start asks only for what is new.
  await x.end();
  x.line.requests.length = 0;
  await x.start();
  await expect.poll(() => x.boards()).toEqual(['Gamma']);
  // Waiting for this request first gives the next line its meaning: by then the window has chosen
  // how to catch up, and a request for everything would be on the list.
  await expect.poll(() => x.line.requests.join()).toContain('/messages');
  expect(x.line.requests.join()).not.toContain('/init');

  // Killed before its local writes had ended, it takes everything from the service, and loses nothing.
  await expect.poll(() => y.versionOf('Gamma')).toBeGreaterThan(0);
  // Kept for the last line of the test, which tells a change applied once from one applied twice.
  const version = await y.versionOf('Gamma');
  await x.line.cut();
  // Puts a copy of the bridge in place whose storeUpdate drops each update to STORE that sets
  // value to false. The end of the local writes is thus never recorded, as if the program had died
  // in the middle of them. Other updates pass.
  await x.page.evaluate(() => {
    // The former bridge must be held in a constant: read from the global inside the new
    // storeUpdate, it would be the replacement calling itself.
    const bridge = hostBridge;
    const endsWrites = (update: object): boolean => 'value' in update && update.value === false;
    globalThis.hostBridge = {
      ...bridge,
      storeUpdate: (name, query, update, ...rest) => {
        if (name !== 'STORE' || !endsWrites(update)) bridge.storeUpdate(name, query, update, ...rest);
      },
    };
  });
  await x.rename('Gamma', 'Delta');
  await expect.poll(() => x.unsent()).toBe(1);
  // Killed only after the rename is counted as unsent, since the queue is what has to survive.
  await x.end('SIGKILL');
  await x.line.open();
  x.line.requests.length = 0;
  await x.start();
  await expect.poll(() => x.boards()).toEqual(['Delta']);
  expect(x.line.requests.join()).toContain('/init');
  await expect.poll(() => y.boards()).toEqual(['Delta']);
  await expect.poll(() => x.stored('OUTBOUND_MESSAGES')).toEqual([]);
  await expect.poll(() => x.boards()).toEqual(['Delta']);
  // Exactly one more than before: if Gamma had version 3, Delta must have 4. A rename sent a
  // second time and counted again would show here.
  await expect.poll(() => y.versionOf('Delta')).toBe(version + 1);
});

test('a line that dies without a word is noticed, and holds nothing up', { timeout: 300_000 }, async () => {
  await createAccount(service, ann);
  const [x, y] = [await takeSeat(), await takeSeat()];
  await x.signIn(ann);
  await x.createBoard('Alpha');
  await y.signIn(ann);
  await expect.poll(() => y.boards()).toEqual(['Alpha']);
  // Unlike a cut, this gives the window no sign, so it has to find out by itself. That takes time,
  // hence the long limits for the poll and for the whole test.
  x.line.fallSilent();
  await y.rename('Alpha', 'Beta');
  await expect.poll(() => x.boards(), { timeout: 120_000 }).toEqual(['Beta']);
  // Having caught up, the window must also count as connected, and the rename that follows proves
  // the way out as well.
  expect(await x.isOffline()).toBe(false);
  await x.rename('Beta', 'Gamma');
  await expect.poll(() => y.boards()).toEqual(['Gamma']);
});

test('whoever works in another time zone is reminded by its clocks, from the first click on', async () => {
  const phone = new TestClient(`http://127.0.0.1:${service.port}`);
  phone.token = await createAccount(service, ann);
  await phone.register();
  // Asks the service afresh at each call, so the answer is what is stored there and not what the
  // window believes.
  const zoneOf = async (): Promise<unknown> => ((await phone.init())['user'] as Record<string, unknown>)['timezone'];
  const { _id: userId } = (await phone.init())['user'] as { _id: string };
  await phone.update('USER', userId, set('timezone', 'Europe/Berlin'));
  const entityId = await phone.createTask({
    name: 'Pack',
    dueAt: { date: '2040-07-10T00:00:00.000Z', hasTime: false },
  });
  // Zero days before the due day, at nine by the clocks of the user's time zone.
  const before = { remindBeforeDuration: 0, remindBeforeType: 'DAYS', remindBeforeAtTime: '09:00' };
  const id = await phone.create('DATE_REMINDER', { type: 'TASK_DUE', entityId, data: {}, ...before });

  // Made by hand and not by takeSeat, because the time zone has to be in the environment before
  // the program starts. It is added to the seats so that it is left like the others.
  const x = new Seat(service);
  seats.push(x);
  x.env['TZ'] = 'America/New_York';
  await x.line.open();
  await x.start();
  await x.signIn(ann);
  await x.ready();
  // With nothing waiting to go out, the old zone on the next line shows that signing in alone does
  // not change it; the click does.
  await expect.poll(() => x.stored('OUTBOUND_MESSAGES')).toEqual([]);
  expect(await zoneOf()).toBe('Europe/Berlin');
  await x.page.locator('#home-wrapper h1').click();
  await expect.poll(zoneOf).toBe('America/New_York');
  const reminder = (await phone.entity('date-reminders', id)).body['dateReminder'];
  // Nine o'clock in New York in July, four hours behind UTC, is 13:00 UTC. Reckoned by Berlin it
  // would have stayed at 07:00.
  expect(reminder).toMatchObject({ remindAt: { date: '2040-07-10T13:00:00.000Z' }, processed: false });
});

test('nothing of a person is left after the sign-out, for whoever comes next', async () => {
  await createAccount(service, ann);
  const x = await takeSeat();
  await x.signIn(ann);
  await x.createBoard('Secret');
  await expect.poll(() => x.stored('OUTBOUND_MESSAGES')).toEqual([]);
  await x.signOut();
  // Filling the field waits until the sign-in form is there, and so until the sign-out has got
  // that far, before the databases are read.
  await x.page.fill('[name=email]', '');
  for (const database of [...kinds, 'OUTBOUND_MESSAGES']) expect(await x.stored(database)).toEqual([]);

  await createAccount(service, bob);
  // With the first load failing, the window can show only what it has locally. A board left over
  // from the person before would come to light here.
  await x.page.route('**/v2/init', (route) => route.abort());
  await x.signIn(bob);
  await x.page.getByText('Try again', { exact: true }).waitFor();
  expect(await x.page.textContent('body')).not.toContain('Secret');
  await x.page.unroute('**/v2/init');
  await x.page.getByText('Try again', { exact: true }).click();
  await x.ready();
  await expect.poll(() => x.boards()).toEqual([]);
});

test('a sign-in that no longer counts costs no change', async () => {
  await createAccount(service, ann);
  const x = await takeSeat();
  await x.signIn(ann);
  await x.createBoard('Alpha');
  await expect.poll(() => x.stored('OUTBOUND_MESSAGES')).toEqual([]);

  // The reply is made up by the test and comes from another origin than the page, so it has to
  // carry this header for the browser to let the page read it.
  const headers = { 'Access-Control-Allow-Origin': 'http://halvoran.localhost' };
  const json = { error: { code: 'SIGN_IN_ENDED' } };
  await x.page.route('**/v2/sync', (route) => route.fulfill({ status: 401, headers, json }));
  await x.rename('Alpha', 'Beta');
  await x.page.locator('[name=password]').waitFor();
  // The stored projects are gone with the sign-in, while the rename remains in the queue, to be
  // sent after the next one.
  expect(await x.stored('PROJECT')).toEqual([]);
  await expect.poll(() => x.unsent()).toBe(1);
  // Lifted before signing in again, so that the waiting change reaches the real service.
  await x.page.unroute('**/v2/sync');

  await x.signIn(ann);
  await expect.poll(() => x.boards()).toEqual(['Beta']);
  await expect.poll(() => x.versionOf('Beta')).toBeGreaterThan(1);
  await expect.poll(() => x.unsent()).toBe(0);
});
