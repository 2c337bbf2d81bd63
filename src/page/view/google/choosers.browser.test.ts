/*
 * Runs the choosers in a real browser against a simulated server. Each test opens a chooser,
 * answers its requests by hand and checks what reaches the task or the listener. The pages in the
 * frames are played by message events dispatched on the window.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { User } from '../../model/user';
import { startScreen } from '../../test_screen';
import { Attachments } from '../entity/attachments';
import { Contacts } from './contacts';

/** Speaks as the page in the chooser's frame. */
async function answer(data: object, origin = 'http://service.test'): Promise<void> {
  // The frame may not stand there yet when a test answers.
  const frame = await vi.waitUntil(() => document.querySelector('iframe'));
  // ChooserFrame compares both source and origin, so the event carries the real window of the
  // frame and an origin that a test can replace.
  dispatchEvent(
    new MessageEvent('message', { source: frame.contentWindow, origin, data: { type: 'answer', ...data } }),
  );
}

async function choose(name: string) {
  const screen = await startScreen({ abilities: ['DROPBOX', 'GOOGLE_DRIVE'] });
  const task = screen.aTask();
  screen.show(new Attachments({ entityManager: screen.entityManager, model: task }));
  await page.getByRole('button', { name: 'Attach' }).click();
  await page.getByRole('menuitem', { name }).click();
  return { screen, task };
}

test('files of Dropbox make one update; strangers and scripts add nothing', async () => {
  const { screen, task } = await choose('Dropbox');
  const file = (name: string): object => ({ name, link: `https://box.test/${name}`, bytes: 3 });
  // The source is right here and only the origin is wrong, so this shows that the origin alone is
  // enough to drop a message.
  await answer({ files: [file('forged')] }, 'https://elsewhere.test');
  await answer({ files: [file('a'), null, { name: 'x', link: 'javascript:alert(1)' }, file('b')] });
  expect(task.get('attachments')).toMatchObject([
    { filename: 'a', type: 'DROPBOX', filesize: 3, thumbnailUrl: null },
    { filename: 'b' },
  ]);
  // Both files share one request and one comment, rather than one of each per file.
  expect([screen.sent.length, task.get('comments').length]).toEqual([1, 1]);
});

test('Drive asks for consent, asks again when the person is back, and hands over the large icon', async () => {
  const { screen, task } = await choose('Google Drive');
  const opened = vi.spyOn(window, 'open').mockReturnValue(null);
  onTestFinished(() => opened.mockRestore());
  (await screen.call('google-picker-token')).answer(200, { authorizeUrl: 'https://consent.test' });
  await page.getByRole('button', { name: 'Connect to Google' }).click();
  expect(opened.mock.calls[0]?.[0]).toBe('https://consent.test');
  // Plays the return from the consent page: the picker then asks for a token a second time.
  dispatchEvent(new Event('focus'));
  (await screen.call('google-picker-token')).answer(200, { accessToken: 'token', appId: 'app' });
  // This answer must leave the popup open, or the pick after it would be ignored.
  await answer({ action: 'loaded' });
  await answer({
    action: 'picked',
    docs: [{ name: 'Plan', url: 'https://drive.test/1', iconUrl: 'https://drive.test/16/doc_list.png' }],
  });
  expect(task.get('attachments')).toMatchObject([
    { type: 'GOOGLE_DRIVE', thumbnailUrl: 'https://drive.test/128/doc_xl128.png' },
  ]);
});

test('contacts: a failure can be tried again; those who are there already are left out whatever their case', async () => {
  const screen = await startScreen();
  const chooser = screen.show(
    new Contacts({ entityManager: screen.entityManager, emailsToExclude: ['Ben@Example.org'] }),
  );
  let added: readonly User[] = [];
  chooser.on('event:addContacts', (contacts) => (added = contacts));
  // Neither contacts nor an address for consent counts as a failure, which offers the retry.
  (await screen.call('google-contacts')).answer(200, {});
  await page.getByRole('button', { name: 'Try again' }).click();
  const contacts = [
    ['zoe@example.org', 'Zoe'],
    ['ben@example.org', 'Ben'],
    [' Cleo@example.org', ''],
    ['', 'Nobody'],
  ];
  (await screen.call('google-contacts')).answer(200, {
    contacts: contacts.map(([email, fullname]) => ({ email, fullname })),
  });
  await expect.element(page.getByRole('button', { name: 'Add' })).toBeDisabled();
  // Clicked from last to first, yet Cleo comes before Zoe below: the result follows the list and
  // not the clicks.
  for (const box of page.getByRole('checkbox').all().toReversed()) await box.click();
  await page.getByRole('button', { name: 'Add' }).click();
  expect(added.map((user) => [user.get('fullname'), user.marks.isEmailInvite])).toEqual([
    ['cleo', true],
    ['Zoe', true],
  ]);
});
