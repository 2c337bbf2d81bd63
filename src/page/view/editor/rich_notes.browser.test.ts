import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Events } from '../../base/halvoran/events';
import { startScreen } from '../../test_screen';
import { aPicture, holdUploads, paste } from '../attachment/test_uploads';
import { RichNotes } from './rich_notes';

async function openNotes(given: object = {}) {
  const screen = await startScreen();
  const task = screen.aTask(given);
  const notes = screen.show(new RichNotes({ entityManager: screen.entityManager, model: task }));
  notes.editor.focus('end');
  return { screen, task, notes };
}

test('plain notes are the beginning; looking writes no notes, typing is saved after a pause', async () => {
  const { screen, task, notes } = await openNotes({ notes: 'a < b' });
  notes.save();
  expect(JSON.stringify(screen.sent)).not.toContain('/richNotes');
  await userEvent.keyboard('{Enter}- see www.example.org now');
  await expect
    .poll(() => task.get('richNotes'), { timeout: 5000 })
    .toBe('<p>a &lt; b</p><ul><li><p>see <a href="http://www.example.org">www.example.org</a> now</p></li></ul>');
});

test.each([
  ['the view goes', (notes: RichNotes) => notes.remove()],
  ['the window closes', () => void Events.trigger('app:closing')],
])('what is typed and what others write are both kept when %s', async (_name, leave) => {
  const { screen, task, notes } = await openNotes();
  screen.changeElsewhere(task, { richNotes: '<p>theirs</p>' });
  notes.editor.focus('end');
  notes.editor.insertText(' mine');
  screen.changeElsewhere(task, { richNotes: '<p>all theirs</p><p>later</p>' });
  notes.editor.insertText(' too');
  leave(notes);
  expect(task.get('richNotes')).toBe('<p>all theirs mine too</p><p>later</p>');
  // Written before they had these words.
  screen.changeElsewhere(task, { richNotes: '<p>all theirs</p><p>later still</p>' });
  expect(task.get('richNotes')).toBe('<p>all theirs mine too</p><p>later still</p>');
});

test('whoever loses the right to write gets back what was not saved yet', async () => {
  const screen = await startScreen();
  const board = screen.aBoard('PROJECT');
  const task = screen.aTask({ projectId: board.id, richNotes: '<p>Six</p>' });
  const notes = screen.show(new RichNotes({ entityManager: screen.entityManager, model: task }));
  notes.editor.focus('end');
  await userEvent.keyboard(' cups');
  const { permissions } = screen.aBoard('PROJECT', {}, { role: 'READ_ONLY' }).attributes;
  screen.changeElsewhere(board, { permissions });
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('You wrote:Six cups');
  expect(notes.editor.getHtml()).toBe('<p>Six</p>');
  await page.getByRole('button', { name: 'Ok', exact: true }).click();
});

test('a table keeps its cells while they are edited, and one can write on below it', async () => {
  const table = (last: string): string => `<table><tbody><tr><td><p>a</p></td><td>${last}</td></tr></tbody></table>`;
  const { task, notes } = await openNotes({ richNotes: table('b') });
  await userEvent.keyboard('{Backspace}{Backspace}{Enter}c{ArrowDown}below');
  notes.save();
  expect(task.get('richNotes')).toBe(`${table('<p></p><p>c</p>')}<p>below</p>`);
});

test('text that is copied out has the lines that one sees', async () => {
  const { notes } = await openNotes({ richNotes: '<p>a</p><p></p><ul><li><p>b</p></li><li><p>c<br>d</p></li></ul>' });
  notes.editor.focus('all');
  const clipboardData = new DataTransfer();
  notes.editor.el.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }));
  expect(clipboardData.getData('text/plain')).toBe('a\n\nb\nc\nd');
});

test('notes that could not be stored are refused while they are pasted', async () => {
  const { notes } = await openNotes({ richNotes: '<p>a</p>' });
  paste(notes.editor.el, [], { 'text/html': `<p>${'&lt;'.repeat(300_000)}</p>` });
  await expect.element(page.getByText('No more than 1,000,000 characters fit here.')).toBeVisible();
  expect(notes.editor.getHtml()).toBe('<p>a</p>');
});

test('a heading can be made an item of a list', async () => {
  const { task, notes } = await openNotes({ richNotes: '<h2>Seeds</h2>' });
  await userEvent.click(page.getByRole('button', { name: 'Bulleted list' }));
  notes.save();
  expect(task.get('richNotes')).toBe('<ul><li><p>Seeds</p></li></ul>');
});

test('emptied notes do not bring the plain ones back', async () => {
  const { task, notes } = await openNotes({ notes: 'old' });
  await userEvent.keyboard('{Control>}a{/Control}{Backspace}');
  notes.save();
  expect(task.getRichNotes()).toBe('');
});

test('a picture stands where it was pasted, also when the notes have closed meanwhile', async () => {
  const { screen, task, notes } = await openNotes({ richNotes: '<p>a</p>' });
  const nextUpload = holdUploads(screen);
  paste(notes.editor.el, [await aPicture('one.png')]);
  notes.editor.insertText('b');
  (await nextUpload()).end();
  await expect.poll(() => notes.editor.getHtml()).toBe('<p>a<img src="https://files.test/1" alt="one.png">b</p>');
  paste(notes.editor.el, [await aPicture()]);
  notes.remove();
  (await nextUpload()).end();
  await expect.poll(() => task.get('richNotes')).toMatch(/b<\/p><p><img src="https:\/\/files.test\/2"><\/p>$/);
  expect(task.get('attachments').map(({ type }) => type)).toEqual(['RICH_NOTES', 'RICH_NOTES']);
});

test('without the right the notes can only be read', async () => {
  const screen = await startScreen();
  const task = screen.aTask({ projectId: screen.aBoard('PROJECT', {}, { role: 'READ_ONLY' }).id, notes: 'a' });
  const notes = screen.show(new RichNotes({ entityManager: screen.entityManager, model: task }));
  expect([notes.editor.el.isContentEditable, notes.el.querySelector('.notes-tools')]).toEqual([false, null]);
});
