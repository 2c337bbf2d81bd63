/*
 * Starts the program on data that has been replaced, locked or harmed, and checks that nobody
 * loses work. Before each test, a window signs up Ann, creates the board Alpha, sends it and ends,
 * so that both the service and the machine's own copy hold it. The tests then change files in the
 * seat's folder while the program is down, and start it again.
 */
import { copyFileSync, existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openDataFolder } from '../src/service/storage/data_folder';
import { readNotice } from './program';
import { createAccount, Seat } from './seat';

const ann = { fullname: 'Ann', email: 'ann@example.org', password: 'correct horse' };

let seat: Seat;
beforeEach(async () => {
  seat = new Seat();
  await seat.start();
  // The window comes before its service, which keeps its port once it listens.
  const file = join(seat.folder, 'Service/port');
  // `waitUntil` goes on while the answer is falsy: a missing file gives false, and an empty one
  // gives 0.
  const port = await vi.waitUntil(() => existsSync(file) && Number(readFileSync(file, 'utf8')));
  await createAccount({ port }, ann);
  await seat.signIn(ann);
  await seat.createBoard('Alpha');
  // The service must have Alpha before the end, for the tests start from its files.
  await vi.waitUntil(async () => (await seat.stored('OUTBOUND_MESSAGES')).length === 0);
  await seat.end();
});
afterEach(() => seat.leave());

test('a service that has begun anew signs out, and what this machine held is kept in a folder', async () => {
  const { folder } = seat;
  renameSync(join(folder, 'Service'), join(folder, 'Elsewhere'));
  await seat.start();
  await seat.page.locator('[name=password]').waitFor();
  // The trailing space matters: it tells the folder that was set aside from `Local` itself, which
  // is in use again.
  const name = await vi.waitUntil(() => readdirSync(folder).find((entry) => entry.startsWith('Local ')));
  await seat.page.getByText(join(folder, name)).waitFor();
  expect(await seat.stored('PROJECT')).toEqual([]);
  await seat.end();

  // Both back in their places, all is as before.
  for (const place of ['Service', 'Local']) rmSync(join(folder, place), { recursive: true });
  renameSync(join(folder, 'Elsewhere'), join(folder, 'Service'));
  renameSync(join(folder, name), join(folder, 'Local'));
  await seat.start();
  await seat.ready();
  await expect.poll(() => seat.boards()).toEqual(['Alpha']);
});

const notice = (): Promise<string> => readNotice(seat.page);

test('that another program uses the data is told as long as it does', async () => {
  // The test itself is the other program here, and holds the data until `close`.
  const other = await openDataFolder(join(seat.folder, 'Service'));
  await seat.start();
  await expect.poll(notice).toMatch(/Another program uses/);
  other.close();
  await expect.poll(notice).toBe('');
  await seat.ready();
  await seat.rename('Alpha', 'Beta');
  await expect.poll(() => seat.unsent()).toBe(0);
});

test.each([
  ['damaged', (file: string): void => writeFileSync(file, 'x'.repeat(readFileSync(file).length)), /is damaged/],
  ['missing', (file: string): void => rmSync(file), /is missing or empty/],
])(
  'a service whose file is %s keeps nobody from working, and takes all once a backup is back',
  async (_, harm, says) => {
    const file = join(seat.folder, 'Service/service.db');
    const backup = join(seat.folder, 'backup.db');
    copyFileSync(file, backup);
    harm(file);
    // Read as latin1, each byte becomes one character, so the comparison below is exact. A missing
    // file gives false.
    const harmed = existsSync(file) && readFileSync(file, 'latin1');

    await seat.start();
    await expect.poll(notice).toMatch(says);
    expect(await notice()).toContain(file);
    await seat.page.keyboard.press('Enter');
    await seat.ready();
    await expect.poll(() => seat.boards()).toEqual(['Alpha']);
    await seat.rename('Alpha', 'Beta');
    // The change has no service to go to, so it waits on this machine.
    await expect.poll(() => seat.unsent()).toBe(1);
    await seat.end();
    // The program must neither repair nor replace the file: it holds the same bytes, or is still
    // missing.
    expect(existsSync(file) && readFileSync(file, 'latin1')).toBe(harmed);

    rmSync(file, { force: true });
    renameSync(backup, file);
    await seat.start();
    await seat.ready();
    // The backup knows only Alpha. Beta comes from this machine, and the empty outbox below shows
    // that the service has taken it.
    await expect.poll(() => seat.boards()).toEqual(['Beta']);
    await expect.poll(() => seat.unsent()).toBe(0);
  },
);
