/*
 * Browser tests for the files and links of an item: searching and sorting, typed addresses,
 * dropped files, sketches, covers and links to maps. Most build their screen and task with start,
 * act on the page as a user would, and end uploads by hand through nextUpload, so the order of the
 * answers is part of each case. Since views draw later than the model changes, many checks poll.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { AttachmentEntry } from '../../../shared/protocol/fields/entries';
import { Alert } from '../../base/alert/alert';
import { webAddressOf } from '../../base/text/web_address';
import { TestMouse } from '../../kit/drag/test_mouse';
import { startScreen } from '../../test_screen';
import { aFile, aPicture, drop, holdUploads } from '../attachment/test_uploads';
import { Attachments, findAttachments } from './attachments';
import { MapLinkListItem, readMapLink } from './attachments/map_link_list_item';
import { Picker } from './cover_image/picker';

/**
 * The name serves as the id, so names must differ within one task. The day has one digit, as the
 * zero before it is fixed.
 */
const anEntry = (filename: string, day = 1): AttachmentEntry => ({
  _id: filename,
  addedBy: 'ann',
  addedAt: `2024-05-0${day}T00:00:00.000Z`,
  filename,
  url: 'https://files.test/old',
  filesize: 1,
  thumbnailUrl: null,
  type: 'UPLOAD',
});

async function start(attachments: AttachmentEntry[] = []) {
  const screen = await startScreen();
  onTestFinished(() => void vi.restoreAllMocks());
  const task = screen.aTask({ attachments });
  // Can be called repeatedly: each call shows a new panel over the same task.
  const open = (): Attachments => screen.show(new Attachments({ entityManager: screen.entityManager, model: task }));
  return { screen, task, open, nextUpload: holdUploads(screen) };
}

// The files of equal date, b.txt and A.b.txt, keep their stored order behind the newer axb.txt.
// The dot in "a.B" stands for itself, or axb.txt would be found too, and case does not count.
test.each([
  ['', 'recent', 'axb.txt b.txt A.b.txt'],
  ['', 'alphabetical', 'A.b.txt axb.txt b.txt'],
  ['a.B', 'recent', 'A.b.txt'],
] as const)('searched for "%s" and sorted by %s, the files are %s', (text, sortBy, names) => {
  const entries = [anEntry('b.txt'), anEntry('A.b.txt'), anEntry('axb.txt', 2)];
  expect(findAttachments(entries, text, sortBy).map(({ filename }) => filename)).toEqual(names.split(' '));
});

test.each([
  ['example.org/a?b=c', 'http://example.org/a?b=c'],
  [' https://example.org ', 'https://example.org'],
  ...['', 'two words.org', 'word', '12', 'javascript:alert(1)', 'javascript:a@example.org', 'file:///etc/a.txt'].map(
    (text) => [text, undefined],
  ),
])('the typed text "%s" is the address %s', (text = '', address) => {
  expect(webAddressOf(text)).toBe(address);
});

test('files that are dropped together make one update, without the failed one, also when the panel has gone', async () => {
  const { screen, task, open, nextUpload } = await start();
  vi.spyOn(Alert, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const first = open();
  drop(first.el, aFile('a.txt'), aFile('b.txt'), aFile('c.txt'));
  // Waits for the three uploads in turn, so that all are under way before the panel goes.
  const [a, b, c] = [await nextUpload(), await nextUpload(), await nextUpload()];
  first.remove();
  const second = open();
  a.end();
  b.end(500);
  c.report(40);
  // The finished file counts 100, the failed one not at all and the third 40: 140 / 2 = 70. The
  // second panel shows it although the first one began the uploads.
  await expect.poll(() => second.el.querySelector('.progress')?.ariaValueNow).toBe('70');
  c.end();
  // Two rows and no progress bar; a bar that stayed would make it three.
  await expect.poll(() => second.el.querySelectorAll('.attachments-list-item, .progress').length).toBe(2);
  // One message was sent for both files, and one comment holds the two.
  expect([screen.sent.length, task.get('comments')[0]?.attachments.length]).toEqual([1, 2]);
});

test('a photo does not wait for the film that was dropped before it', async () => {
  const { task, open, nextUpload } = await start();
  const { el } = open();
  drop(el, aFile('film.mp4'));
  const film = await nextUpload();
  film.report(40);
  // A drop of its own, unlike the files of the test before, and so stored without waiting for the
  // film.
  drop(el, aFile('photo.jpg'));
  (await nextUpload()).end();
  await expect.poll(() => task.get('attachments').map(({ filename }) => filename)).toEqual(['photo.jpg']);
  // The finished photo does not raise the bar: it stands at the film's 40 and not at 70.
  await expect.poll(() => el.querySelector('.progress')?.ariaValueNow).toBe('40');
  film.end();
  await expect.poll(() => el.querySelectorAll('.attachments-list-item, .progress').length).toBe(2);
});

test('a typed link is added, found and deleted; words mark the field', async () => {
  const { task, open } = await start([anEntry('plan.pdf')]);
  const panel = open();
  await page.getByPlaceholder('Paste a link').fill('no link');
  await userEvent.keyboard('{Enter}');
  expect(panel.el.querySelector('.has-error')).not.toBeNull();
  // Escape empties the field and takes the error away, so the address is not typed behind the old
  // words.
  await userEvent.keyboard('{Escape}example.org{Enter}');
  expect(task.get('attachments')[1]).toMatchObject({
    filename: 'example.org',
    url: 'http://example.org',
    type: 'LINK',
  });
  await page.getByRole('searchbox').fill('EXA');
  // The match ignores case but shows the letters of the name, not those that were typed.
  await expect.poll(() => panel.el.querySelector('.search-match-highlight')?.textContent).toBe('exa');
  await page.getByRole('link').hover();
  await page.getByRole('button', { name: 'Delete' }).click();
  await expect.element(page.getByText('permanent')).toBeVisible();
  await page.getByRole('button', { name: 'Yes, delete link' }).click();
  // plan.pdf is still there; the search that still stands hides it, hence "found" and not "added".
  await expect.element(page.getByText('No attachments found')).toBeVisible();
});

test('a sketch is drawn, erased, brought back and attached as a picture', async () => {
  const { task, open, nextUpload } = await start();
  open();
  await page.getByRole('button', { name: 'Attach' }).click();
  await page.getByRole('menuitem', { name: 'Sketch' }).click();
  const strokes = (): number => document.querySelectorAll('.sketch-sheet path').length;
  await new TestMouse().drag({ x: 100, y: 300 }, { x: 200, y: 300 });
  await page.getByRole('button', { name: 'Eraser' }).click();
  // Runs down across the middle of the stroke, which lies at a height of 300 from 100 to 200, and
  // so removes it whole.
  await new TestMouse().drag({ x: 150, y: 250 }, { x: 150, y: 350 });
  expect(strokes()).toBe(0);
  await userEvent.keyboard('{Control>}z{/Control}');
  vi.spyOn(Alert, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await page.getByRole('button', { name: 'Save sketch' }).click();
  // The first attempt to save fails. The editor has to stay open with the stroke that was brought
  // back.
  (await nextUpload()).end(500);
  await expect.poll(() => document.querySelector('.sketch-save.busy')).toBeNull();
  expect(strokes()).toBe(1);
  await page.getByRole('button', { name: 'Save sketch' }).click();
  // The picture, then its thumbnail.
  (await nextUpload()).end();
  (await nextUpload()).end();
  // The failed upload was the first, the picture the second and the thumbnail the third, whose
  // address ends in 3.
  await expect
    .poll(() => task.get('attachments'))
    .toMatchObject([{ type: 'SKETCH', thumbnailUrl: 'https://files.test/3' }]);
  expect(document.querySelector('.sketch-editor')).toBeNull();
});

test.each([
  ['is stored', 200, 'https://files.test/1', ['started', 'finished undefined']],
  ['is refused', 500, undefined, ['started', 'error']],
])('a cover that is dropped after an attachment was chosen %s', async (_name, status, largeUrl, steps) => {
  const { screen, task, nextUpload } = await start([anEntry('old.png')]);
  vi.spyOn(Alert, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const heard: string[] = [];
  const picker = new Picker({
    entityManager: screen.entityManager,
    model: task,
    onUploadStarted: () => heard.push('started'),
    onUploadProgress: () => {},
    onUploadFinished: (id) => heard.push(`finished ${typeof id}`),
    onUploadError: () => heard.push('error'),
  });
  // Removes the view as soon as it closes, so the upload and its callbacks have to do without it.
  picker.on('view:closed', () => picker.remove());
  screen.show(picker);
  // An attachment is chosen and left again before the drop. "finished undefined" shows that its id
  // does not cling to the dropped picture.
  await page.getByRole('button', { name: 'old.png' }).click();
  await page.getByRole('button', { name: 'Back' }).click();
  drop(picker.el.querySelector('.cover-upload'), await aPicture());
  await page.getByRole('button', { name: 'Set Cover Image' }).click();
  await expect.poll(() => picker.isRemoved).toBe(true);
  if (status === 200) (await nextUpload()).end();
  else (await screen.call('upload')).answer(400, {});
  await expect.poll(() => heard).toEqual(steps);
  // A refused upload leaves the task without a cover.
  expect(task.get('coverImage')).toEqual(largeUrl ? { largeUrl, smallUrl: largeUrl, hideTaskName: false } : null);
});

test('a link to a branch is named by map and branch, and can be removed when its target is gone', async () => {
  const { screen } = await start();
  const { entityManager } = screen;
  const { idea } = screen.aMap();
  const data = { entityType: 'PAPER_ITEM' as const, entityId: 'gone' };
  const parentModel = screen.aBranch(idea, 'A bench for six under the pear tree', { linkedEntities: [data] });
  // The root of the map goes by the name of the map alone, a branch by map and branch with a long
  // name cut in its middle, and an unknown id by a fixed text.
  const names = [idea.id, parentModel.id, 'gone'].map(
    (entityId) => readMapLink(entityManager, { ...data, entityId }).name,
  );
  expect(names).toEqual(['Garden', 'Garden > A bench... r the pear tree', 'Link unavailable']);
  // The target of this link does not exist, yet deleting it must ask first and then work.
  screen
    .show(new MapLinkListItem({ entityManager, data, parentModel }))
    .el.querySelector<HTMLElement>('.delete-link')
    ?.click();
  await expect.element(page.getByText('Undo brings it back')).toBeVisible();
  await page.getByRole('button', { name: 'Yes, delete Link' }).click();
  await expect.poll(() => parentModel.get('linkedEntities')).toEqual([]);
});
