/*
 * Gives files straight to InviteCSVUpload's read, without a file chooser, and checks what the page
 * then shows. A worker does the reading, so the expectations wait for the text or state to appear.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { InviteCSVUpload } from './invite_csv_upload';

function upload(name: string, text: string): InviteCSVUpload {
  const view = new InviteCSVUpload().render();
  document.body.append(view.el);
  onTestFinished(() => view.remove());
  view.read(new File([text], name));
  return view;
}

const rows = (length: number): string => Array.from({ length }, (_, n) => `p${n}@example.org`).join('\n');

test.each([
  ['a picture', 'a.png', rows(1), "doesn't appear to be a CSV or TSV file"],
  ['an empty file', 'a.csv', '', 'no email addresses found'],
  ['a file without addresses', 'a.csv', 'Ann,Leeds\nBen,@home', 'no email addresses found'],
  ['101 addresses', 'a.csv', rows(101), 'more than 100 emails. You are trying to add 101'],
  ['101 columns', 'a.tsv', `${rows(1)}${'\tx'.repeat(100)}`, 'too many columns'],
])('%s adds nobody, and says why', async (_what, name, text, notice) => {
  upload(name, text);
  await expect.element(page.getByRole('alert')).toHaveTextContent(notice);
  await expect.element(page.getByRole('button', { name: 'Invite Emails' })).toBeDisabled();
});

// 100 rows less the 8 shown leave 92. The file's name also tells that the extension may be in
// capitals.
test('a hundred addresses are taken, of which eight are shown', async () => {
  upload('PEOPLE.CSV', rows(100));
  await expect.element(page.getByRole('button', { name: 'Add 100 Emails from Column 1' })).toBeEnabled();
  await expect.element(page.getByText('plus 92 additional rows not shown')).toBeVisible();
});

// Column 3 holds two addresses against one in column 2. The quoted semicolon splits no cell, the
// blank line is skipped, and column 1 without addresses disables the button.
test('the column with the most addresses is offered first, and any other can be chosen', async () => {
  const view = upload(
    'a.csv',
    'Name;Work;Home\n"Bell; K";k@work.example;Karim <K@Home.example>\n\nIda;;ida@home.example\n',
  );
  const added: string[] = [];
  view.on('event:addContacts', (users) => added.push(...users.map((user) => user.get('email'))));
  await expect.element(page.getByRole('button', { name: 'Add 2 Emails from Column 3' })).toBeEnabled();
  await page.getByText('Bell; K').click();
  await expect.element(page.getByRole('button', { name: 'Invite Emails' })).toBeDisabled();
  await page.getByText('ida@home.example').click();
  await page.getByRole('button', { name: 'Add 2 Emails' }).click();
  expect(added).toEqual(['k@home.example', 'ida@home.example']);
});
