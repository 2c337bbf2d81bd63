/*
 * Two windows of one account, x and y, share a service: x files boards, moves them and archives
 * them, and y is polled for the outcome. The steps build on one another, as each counts on where
 * the earlier ones left Apples, Pears and Plums. At the end x is ended and started again.
 */
import { expect, onTestFinished, test } from 'vitest';
import { createAccount, Seat } from './seat';
import { startService } from './service_line';

const ann = { fullname: 'Ann', email: 'ann@example.org', password: 'correct horse' };

test('what is filed in one window stands so in another one, and after a restart', async () => {
  const service = await startService();
  onTestFinished(() => service.end());
  await createAccount(service, ann);
  const [x, y] = [await Seat.take(service), await Seat.take(service)];
  for (const seat of [x, y]) {
    onTestFinished(() => seat.leave());
    await seat.signIn(ann);
  }
  const counts = (seat: Seat): Promise<string[]> => seat.page.locator('.item-count').allTextContents();
  // The last match is taken, since several buttons may bear one name, and x.page is read anew at
  // each press.
  const press = (name: string): Promise<void> => x.page.getByRole('button', { name, exact: true }).last().click();
  const drag = (name: string, target: string): Promise<void> =>
    x.page.locator('.document-list-item', { hasText: name }).dragTo(x.page.locator(target), { steps: 4 });

  const names = ['Apples', 'Pears', 'Plums'];
  for (const name of names) await x.createBoard(name);
  await press('New folder');
  await x.page.fill('#folder-name', 'Orchard');
  await x.page.keyboard.press('Enter');
  await x.page.getByText('This Folder is empty.').waitFor();
  await press('All boards');
  for (const name of names) await x.page.getByLabel(`Select ${name}`).check();
  await press('Move to...');
  await x.page.locator('.entity-tree-picker').getByText('Orchard').click();
  await expect.poll(() => counts(y)).toEqual(['3 items']);

  await drag('Apples', '.folder-root');
  await expect.poll(() => counts(y)).toEqual(['2 items']);
  await drag('Pears', '[data-drop=archive]');
  await press('Ok');
  await x.page.locator('.folder-list-item').hover();
  await press('Settings of Orchard');
  await press('Delete Folder');
  await press('Yes, delete Folder');
  await expect.poll(() => counts(y)).toEqual([]);
  await y.page.getByRole('button', { name: 'Folders', exact: true }).click();
  // The folder held only Plums by then, as Apples had gone to the root and Pears to the archive.
  // Deleting the folder must put Plums back, not delete it too.
  await expect.poll(() => y.boards()).toEqual(['Plums', 'Apples']);

  await press('Archive');
  await x.end();
  await x.start();
  // Nothing is pressed after the start, so the window must come back with the archive still open.
  await expect.poll(() => x.boards()).toEqual(['Pears']);
});
