/*
 * Starts the program on a data folder of its own, and beside it a Chromium that visits the
 * program's share address as a guest. Ann changes her board through a `TestClient` aimed at the
 * origin of that address, and the guest's side is then watched, mostly by polling the tab's title.
 * The steps build on one another: the same board, browser context and first tab serve to the end,
 * so a step that is moved meets another name or visibility.
 */
import { randomUUID } from 'node:crypto';
import { chromium, type Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { type Json, set, TestClient } from '../src/service/test_service';
import { findChromium } from '../tools/chromium.js';
import { createFolder, removeFolder, type RunningProgram, startProgram } from './program';

/**
 * A global of the program's page. The declaration only lets the function given to `evaluate`
 * compile; nothing of that name exists in this process.
 */
declare const desktopConf: { shareHostname: string };

const picture = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==';

/**
 * Uploading takes two requests: the first announces name and size and is answered with a form
 * address and the later public address, the second posts the bytes to the form. The size is that
 * of the decoded bytes, not of the longer base64 text.
 */
async function uploadPicture(client: TestClient): Promise<string> {
  const bytes = Buffer.from(picture, 'base64');
  const request = { filename: 'a.png', filesize: bytes.length, contentType: 'image/png', public: true };
  const { url, form } = (await client.post('/api/v2/upload-locations', request)).body;
  const body = new FormData();
  body.append('file', new Blob([bytes]));
  await fetch(String((form as Json)['url']), { method: 'POST', body });
  return String(url);
}

test(
  'a share link opens its board in another browser, also after a restart, until it is taken back',
  { timeout: 300_000 },
  async () => {
    const userDataFolder = createFolder();
    let program: RunningProgram = await startProgram({ userDataFolder });
    // Chromium refuses to run as root with its sandbox on. Where `getuid` doesn't exist, as on
    // Windows, the comparison is `undefined !== 0` and the sandbox stays on.
    const browser = await chromium.launch({
      executablePath: findChromium(),
      chromiumSandbox: process.getuid?.() !== 0,
    });
    // `program` is read only when this runs, so it ends the second process once the restart has
    // replaced the first. The folder goes last, when nobody writes to it any more.
    onTestFinished(async () => {
      await Promise.all([browser.close(), program.end()]);
      removeFolder(userDataFolder);
    });
    const site = await program.page.evaluate(() => desktopConf.shareHostname);
    const ann = new TestClient(new URL(site).origin);
    const signup = { fullname: 'Ann', email: 'ann@example.org', password: 'correct horse' };
    ann.token = String((await ann.post('/auth/signup', signup)).body['authToken']);
    await ann.register();
    const id = await ann.createBoard('Garden');
    await ann.update('PROJECT', id, set('visibility', 'PUBLIC'));
    const address = await uploadPicture(ann);
    // Board, visibility and picture must now come from the data folder. `site` was read before, so
    // the address has to outlast the restart as well.
    await program.end();
    program = await startProgram({ userDataFolder });

    const context = await browser.newContext();
    const page = await context.newPage();
    const title = (): Promise<string> => page.title();
    await page.goto(`${site}/projects/${id}`);
    await expect.poll(title, { timeout: 30_000 }).toBe('Garden - Zuvo');
    await ann.update('PROJECT', id, set('name', 'Orchard'));
    await expect.poll(title, { timeout: 30_000 }).toBe('Orchard - Zuvo');
    // Behind many others its tab needs no connection, and shows what was missed as soon as it is looked at.
    const look = (tab: Page, isSeen: boolean): Promise<void> =>
      tab.evaluate(`Object.defineProperty(document, 'hidden', { value: ${!isSeen}, configurable: true });
        document.dispatchEvent(new Event('visibilitychange'));`);
    // The property set on the document itself shadows the getter that it inherits. It is
    // configurable because this same tab is turned back to visible later, which defines it a
    // second time.
    await look(page, false);
    // Six more tabs make seven, one more than the six HTTP/1.1 connections that Chromium opens to
    // a host at a time.
    for (let count = 2; count <= 7; count++) {
      const tab = await context.newPage();
      await tab.goto(`${site}/projects/${id}`);
      await expect.poll(() => tab.title(), { timeout: 30_000 }).toBe('Orchard - Zuvo');
      await look(tab, false);
    }
    // Renamed while the first tab counts as hidden: the title must catch up on the switch back.
    // The next rename then shows that live changes arrive again.
    await ann.update('PROJECT', id, set('name', 'Meadow'));
    await look(page, true);
    await expect.poll(title, { timeout: 30_000 }).toBe('Meadow - Zuvo');
    await ann.update('PROJECT', id, set('name', 'Orchard'));
    await expect.poll(title, { timeout: 30_000 }).toBe('Orchard - Zuvo');
    // `decode` rejects when the picture can't be loaded, so a broken address fails the `evaluate`
    // itself and not just the width.
    const shown = `(async () => { const image = new Image(); image.src = '${address}'; await image.decode(); return image.width; })()`;
    expect(await page.evaluate(shown)).toBe(1);

    // A task on a public map leads to its board, which is public, too.
    const paperId = await ann.create('PAPER', { name: 'Year', visibility: 'PRIVATE', taskBarV2: true });
    await ann.update('PAPER', paperId, set('visibility', 'PUBLIC'));
    const linkedEntities = [{ entityType: 'TASK', entityId: await ann.createTask({ name: 'Rake', projectId: id }) }];
    const itemId = await ann.create('PAPER_ITEM', {
      type: 'mainidea',
      text: 'Year',
      paperId,
      importance: 1,
      linkedEntities,
    });
    await page.goto(`${site}/mindmaps/${paperId}`);
    await page.getByText('Rake').click();
    await page.getByRole('group', { name: 'Task Board' }).getByRole('button').last().click();
    await expect.poll(title, { timeout: 30_000 }).toBe('Orchard - Zuvo');

    // Whoever has only looked at the sign-up comes back to the board.
    await page.getByRole('button', { name: 'Menu' }).click();
    await page.getByRole('button', { name: 'My Planner' }).click();
    await page.getByRole('heading', { name: 'Create your account' }).waitFor();
    await page.goBack();
    await expect.poll(title, { timeout: 30_000 }).toBe('Orchard - Zuvo');
    // The other tabs have theirs still.
    const titles = await Promise.all(context.pages().map((tab) => tab.title()));
    // Only the ending is compared, since hidden tabs may still carry an older name. Filtering,
    // instead of asking for a yes or no, puts the wrong titles into the failure message.
    expect(titles.filter((each) => !each.endsWith(' - Zuvo'))).toEqual([]);

    await ann.update('PROJECT', id, set('visibility', 'PRIVATE'));
    await page.getByText('This board is not public').waitFor();
    // A board that was taken back and an id that never existed must look the same to a guest.
    for (const refused of [id, randomUUID()]) {
      await page.goto(`${site}/projects/${refused}`);
      await page.getByText('This board is not public').waitFor();
    }
    // A plain `../` would be resolved by `fetch` before sending. With `%2F` it stays one path
    // segment and reaches the service as written.
    expect((await fetch(`${ann.url}/..%2Fservice/main.js`)).status).toBe(404);

    // Words that a guest has not sent yet are given back before the page goes.
    await ann.update('PAPER', paperId, set('publicPermissions', { addBranch: true, comment: true, vote: false }));
    const begin = {
      comment: async () => {
        await page.getByRole('button', { name: 'Comments and notes' }).click();
        await page.getByRole('textbox', { name: 'Add comment' }).click();
      },
      branch: async () => {
        await page.getByText('Year').last().click();
        await page.keyboard.press('Tab');
      },
    };
    // Each round ends with the map private, so the next has to publish it first. The key also
    // becomes the typed words, such as "Half a comment", by which the notice is found.
    for (const [what, open] of Object.entries(begin)) {
      await ann.update('PAPER', paperId, set('visibility', 'PUBLIC'));
      await page.goto(`${site}/branches/${itemId}`);
      await page.getByRole('dialog').getByRole('textbox').fill('Gus');
      await page.getByRole('button', { name: 'Continue' }).click();
      await open();
      await page.keyboard.type(`Half a ${what}`);
      await ann.update('PAPER', paperId, set('visibility', 'PRIVATE'));
      const notice = page.getByRole('alertdialog').filter({ hasText: `Half a ${what}` });
      await notice.getByRole('button', { name: 'Ok' }).click();
      await page.getByText('This board is not public').waitFor();
    }
  },
);
