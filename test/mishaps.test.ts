/*
 * Brings trouble on a running program and checks what its user keeps and is told: a forced reload
 * in the middle of typing, power cuts, a full disk, uploads cut short by closing, damaged local
 * files and a service set back to a backup. Each test starts a service of its own and reaches a
 * known state before the mishap. Most then look twice, at what the window says and at what is
 * still there after a restart or a new fetch.
 */
import { cpSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Colleague } from './day/colleague';
import { boards, tasks } from './day/rounds';
import { brainstorm } from './day/work';
import { createFolder, removeFolder } from './program';
import { createAccount, Seat } from './seat';
import { type RunningService, startService } from './service_line';

const busy = { timeout: 300_000 };
const ann = { fullname: 'Ann', email: 'ann@example.org', password: 'correct horse' };

/**
 * All who arrive share one service, and they come back in the order of their names, so a caller
 * can take them apart by position.
 */
async function arrive(...names: string[]): Promise<Colleague[]> {
  const service = await startService();
  onTestFinished(() => service.end());
  return Promise.all(
    names.map(async (name) => {
      const colleague = await Colleague.arrive(service, name);
      onTestFinished(() => colleague.leave());
      await colleague.signUp();
      return colleague;
    }),
  );
}

test(
  'a reload of everything leaves the typist alone, and waits for the service when that is gone',
  { timeout: 300_000 },
  async () => {
    const [ann] = (await arrive('Ann Archer')) as [Colleague];
    await brainstorm(ann);
    await ann.words(tasks.cake).click();
    await ann.press('F2', 'End');
    await ann.type(' with');

    // The messages that it asks for are gone, as after months away: only loading everything helps.
    const headers = { 'Access-Control-Allow-Origin': 'http://halvoran.localhost' };
    // The made-up answer needs the header, or the page, being of another origin, would see a
    // failed request instead of a 404.
    await ann.page.route('**/v2/messages*', (route) => route.fulfill({ status: 404, headers }));
    const asked = ann.page.waitForRequest('**/v2/init');
    // The first loading of everything hangs until the window shows that it is offline, and then
    // fails. As this holds for one request only, the next loading gets through.
    await ann.page.route('**/v2/init', (route) => ann.offlineSign.waitFor().then(() => route.abort()), { times: 1 });
    // Makes the window believe that its line went and came back, so that it asks for messages and
    // meets the 404.
    await ann.page.evaluate(`for (const change of ['offline', 'online']) dispatchEvent(new Event(change))`);
    await asked;
    await ann.page.unroute('**/v2/messages*');
    await ann.type(' cherries');
    await ann.goOffline();
    await ann.offlineSign.waitFor();
    // Leaves the text as it was, but proves that typing still works once the loading has failed.
    await ann.type('x', 'Backspace');
    await ann.type(' and', 'Enter');
    const label = `${tasks.cake} with cherries and`;
    await ann.find('treeitem', new RegExp(`^${label}`)).waitFor({ state: 'attached' });

    // Listened for before the line is back, or the answer could come unnoticed.
    const reloaded = ann.page.waitForResponse('**/v2/init');
    await ann.press('F2', 'End');
    await ann.type(' cream');
    await ann.goOnline();
    await (await reloaded).finished();
    // The edit was opened before everything was loaded anew and is ended after it: ' cream' is
    // typed offline and '!' after the answer, and both must end up in the one label.
    await ann.type('!', 'Enter');
    await ann.restart();
    await ann.openBoard(boards.map);
    await ann.find('treeitem', new RegExp(`^${label} cream!`)).waitFor({ state: 'attached' });
    expect(await ann.find('alert', /./).count()).toBe(0);
  },
);

test('a power cut takes no words that are older than some seconds, and no board is blamed for it', busy, async () => {
  const [ann] = (await arrive('Ann Archer')) as [Colleague];
  await brainstorm(ann);
  const openTab = async (name: RegExp): Promise<void> => {
    await ann.words('Food').click();
    await ann.click('Comments and notes');
    await ann.find('tab', name).click();
  };
  await openTab(/^Notes/);
  await ann.write(ann.find('textbox', 'Set notes'), 'Something sweet', 'Escape');
  await ann.click('Edit notes');
  await ann.type(', and something salty');
  // The addition is still being edited, with no Escape to end it, so only saving along the way can
  // keep it.
  await ann.page.waitForTimeout(5000);
  await ann.restartAfterPowerCut();
  await openTab(/^Notes/);
  await expect.poll(() => ann.find('textbox', 'Set notes').innerText()).toBe('Something sweet, and something salty');
  await ann.find('tab', /^Comments/).click();
  // Never sent, so it must come back as a draft in the field and not as a comment.
  await ann.write(ann.find('textbox', 'Add comment'), 'Half a comment');
  await ann.page.waitForTimeout(5000);
  await ann.restartAfterPowerCut();
  await openTab(/^Comments/);
  await expect.poll(() => ann.find('textbox', 'Add comment').innerText()).toBe('Half a comment');
});

/** Signed in, with one board. */
async function takeSeat(given?: RunningService): Promise<Seat> {
  const service = given ?? (await startService());
  // A service that was handed in stays with the caller, who may replace it by a restart and ends
  // it himself.
  if (!given) onTestFinished(() => service.end());
  await createAccount(service, ann);
  const seat = await Seat.take(service);
  onTestFinished(() => seat.leave());
  await seat.signIn(ann);
  await seat.createBoard('Alpha');
  // Waits until the service has the board, so that whatever is unsent later comes from the test's
  // own changes.
  await expect.poll(() => seat.stored('OUTBOUND_MESSAGES')).toEqual([]);
  return seat;
}

test('a full disk is told, and nobody closes the window over changes that stand nowhere else', busy, async () => {
  const seat = await takeSeat();
  // With the line cut, a change can be kept on the disk only, which is about to fail.
  await seat.line.cut();
  await seat.page.evaluate(() => {
    const { storeUpdate, storeInsert } = hostBridge;
    const orFail =
      <A extends unknown[]>(write: (...given: A) => void) =>
      (...given: A): void => {
        // The last argument of a write is its callback. The flag is read at each write, so fill
        // can turn the failure on and off, and the error comes later, as from a real write.
        const done = given.at(-1) as (failure: Error) => void;
        if (Reflect.get(globalThis, 'isDiskFull')) setTimeout(() => done(new Error('disk I/O error')));
        else write(...given);
      };
    globalThis.hostBridge = { ...hostBridge, storeUpdate: orFail(storeUpdate), storeInsert: orFail(storeInsert) };
  });
  const fill = (isFull: boolean): Promise<unknown> => seat.page.evaluate(`globalThis.isDiskFull = ${isFull}`);
  const notice = seat.page.getByRole('alert').filter({ hasText: 'Its disk may be full' });
  const question = seat.page.getByRole('heading', { name: 'Close and lose changes?' });

  await fill(true);
  await seat.rename('Alpha', 'Beta');
  await notice.waitFor();
  await seat.page.close({ runBeforeUnload: true });
  await question.waitFor();
  // Longer than a closed window may go on writing.
  await seat.page.waitForTimeout(7000);
  await seat.page.getByRole('button', { name: 'Stay' }).click();
  await fill(false);
  await notice.waitFor({ state: 'hidden' });
  // The disk has room again and 'Beta' is written, but with the line cut it still waits to be
  // sent.
  await expect.poll(() => seat.unsent()).toBe(1);

  await fill(true);
  await seat.rename('Beta', 'Gamma');
  await notice.waitFor();
  await seat.page.close({ runBeforeUnload: true });
  await question.waitFor();
  await fill(false);
  // Both go by themselves once all is saved, and the window stays.
  for (const gone of [question, notice]) await gone.waitFor({ state: 'hidden' });

  await fill(true);
  await seat.rename('Gamma', 'Delta');
  await notice.waitFor();
  // Listened for before closing, as the event may come as soon as the button is pressed.
  const closed = seat.page.waitForEvent('close');
  await seat.page.close({ runBeforeUnload: true });
  await seat.page.getByRole('button', { name: 'Close and lose them' }).click();
  await closed;
  await seat.end();
  await seat.start();
  // 'Gamma' was written when the disk got room in the second round. 'Delta' was never written, and
  // its loss was agreed to.
  await expect.poll(() => seat.boards()).toEqual(['Gamma']);
});

test('nobody closes the window over files on their way, and whoever stays keeps both', busy, async () => {
  const [ann] = (await arrive('Ann Archer')) as [Colleague];
  await brainstorm(ann);
  const openDetails = async (): Promise<void> => {
    await ann.words('Food').click();
    await ann.click('Comments and notes');
  };
  const seeBothFiles = (): Promise<void> => ann.find('tab', '2 items').waitFor();
  const close = (): Promise<void> => ann.page.close({ runBeforeUnload: true });
  let letGo = (): void => undefined;
  // The promise runs its function at once, so letGo is the real one before anything can call it.
  const isLetGo = new Promise<void>((resolve) => (letGo = resolve));
  // The other one arrives.
  await ann.page.route('**/uploads/*', (route) => isLetGo.then(() => route.continue()), { times: 1 });

  await openDetails();
  await ann.find('tab', 'Attach').click();
  const chooser = ann.page.waitForEvent('filechooser');
  await ann.click(/click to select from computer$/);
  const files = ['list.txt', 'recipe.txt'].map((name) => ({ name, mimeType: 'text/plain', buffer: Buffer.from(name) }));
  await (await chooser).setFiles(files);
  // One upload is still held back here, so the window has to ask.
  await close();
  await ann.find('heading', 'Close and lose uploads?').waitFor();
  await ann.click('Stay');
  letGo();
  await seeBothFiles();
  // Longer than a closed window may go on writing.
  await ann.page.waitForTimeout(6000);
  // The closing that was declined must not be made up for once the uploads are through.
  expect(ann.page.isClosed()).toBe(false);

  const closed = ann.page.waitForEvent('close');
  // Nothing is on its way any more, so the window closes without a question.
  await close();
  await closed;
  await ann.restart();
  await openDetails();
  await seeBothFiles();
});

test('files of this machine that are missing or damaged are filled anew, and lost changes are told', busy, async () => {
  const seat = await takeSeat();
  const countStored = (): Promise<number[]> =>
    Promise.all(['PROJECT', 'USER', 'GROUP'].map(async (name) => (await seat.stored(name)).length));
  // What was still on its way to the disk is there once the program has ended.
  await seat.end();
  await seat.start();
  // Counted after a restart, so these are the numbers that stood on the disk before the damage.
  const counts = await countStored();
  await seat.end();
  const fileOf = (name: string): string => join(seat.folder, 'Local', `${name}.db`);
  // Three kinds of damage, done while the program is down: a file that is gone, an empty one and
  // one full of nonsense. The first two can be fetched from the service again; messages not yet
  // sent can't.
  rmSync(fileOf('PROJECT'));
  writeFileSync(fileOf('USER'), '');
  writeFileSync(fileOf('OUTBOUND_MESSAGES'), 'x'.repeat(9000));
  await seat.start();
  await expect.poll(() => seat.boards()).toEqual(['Alpha']);
  await expect.poll(countStored).toEqual(counts);
  // Without such a file the empty string makes the next check fail with a plain message.
  const kept = readdirSync(join(seat.folder, 'Local')).find((name) => name.endsWith('.damaged')) ?? '';
  expect(kept).toContain('OUTBOUND_MESSAGES');
  await seat.page.getByRole('alertdialog').filter({ hasText: kept }).waitFor();
});

test(
  'a service that was put back from a backup gets the window in step again, and a copy keeps the rest',
  busy,
  async () => {
    const [data, backup] = [createFolder(), createFolder()];
    onTestFinished(() => [data, backup].forEach(removeFolder));
    let service = await startService(['--data', data]);
    // Reads the variable when the test is over, and so ends the service that was started last.
    onTestFinished(() => service.end());
    const seat = await takeSeat(service);
    const restart = async (between: () => void): Promise<void> => {
      await service.end();
      between();
      // The same port again, so that the window finds the new service at the address it knows. The
      // files are exchanged in between, while no service has them open.
      service = await startService(['--data', data, '--port', String(service.port)]);
    };

    await restart(() => cpSync(data, backup, { recursive: true }));
    await seat.rename('Alpha', 'Beta');
    // The service now knows of 'Beta', but the backup, made before, still says 'Alpha'.
    await expect.poll(() => seat.stored('OUTBOUND_MESSAGES'), { timeout: 60_000 }).toEqual([]);
    await service.end();
    // Made while no service runs, so it exists in this window only.
    await seat.createBoard('Unsent');
    // The service has already ended here, so restart ends it a second time, which it has to bear.
    await restart(() => {
      rmSync(data, { recursive: true });
      cpSync(backup, data, { recursive: true });
    });
    await seat.page.getByText('The service was put back to an earlier state').waitFor({ timeout: 60_000 });
    const copies = readdirSync(seat.folder).filter((name) => name.startsWith('Local '));
    expect(copies).toHaveLength(1);
    await seat.page.getByText(join(seat.folder, copies[0] ?? '')).waitFor();
    // 'Alpha' is back from the backup in place of 'Beta', while 'Unsent' has outlived the step
    // back. The names are sorted because their order doesn't matter here.
    await expect.poll(() => seat.boards().then((names) => names.toSorted())).toEqual(['Alpha', 'Unsent']);
    // An empty queue shows that 'Unsent' has gone out to the service too.
    await expect.poll(() => seat.stored('OUTBOUND_MESSAGES')).toEqual([]);
  },
);
