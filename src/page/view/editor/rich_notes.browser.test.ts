/*
 * Drives the rich notes in a browser with keys, clicks, clipboard events and text composition, and
 * compares the HTML that the task or the editor then holds. Many tests open the notes through
 * `openNotes`, let others write with `screen.changeElsewhere`, and then either call `notes.save()`
 * or wait for the notes to save by themselves. As the expected values are mostly whole strings of
 * HTML, they check the schema, the cleaning of pasted text and the merging of changes together.
 * Uploads are held back where a test needs to act while a picture is on its way.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { nextFrame } from '../../kit/drag/test_mouse';
import { startScreen } from '../../test_screen';
import { aPicture, holdUploads, paste } from '../attachment/test_uploads';
import { RichNotes } from './rich_notes';

/**
 * `given` holds the fields of the task. The caret goes to the end, so that keys write behind what
 * is there. Tests that need a board with a certain type or role build their task themselves.
 */
async function openNotes(given: object = {}) {
  const screen = await startScreen();
  const task = screen.aTask(given);
  const notes = screen.show(new RichNotes({ entityManager: screen.entityManager, model: task }));
  notes.editor.focus('end');
  return { screen, task, notes };
}

test('plain notes are the beginning; looking writes no notes, typing is saved after a pause', async () => {
  const { screen, task, notes } = await openNotes({ notes: 'a < b' });
  // Nothing has been typed yet, so even an explicit save must not turn the plain notes into rich
  // ones.
  notes.save();
  expect(JSON.stringify(screen.sent)).not.toContain('/richNotes');
  // The blank after the dash makes the list, and the one after the address makes the link, which
  // therefore ends before "now".
  await userEvent.keyboard('{Enter}- see www.example.org now');
  await expect
    .poll(() => task.get('richNotes'))
    .toBe('<p>a &lt; b</p><ul><li><p>see <a href="http://www.example.org">www.example.org</a> now</p></li></ul>');
});

test('a picture for the notes of a template is refused with a word', async () => {
  const screen = await startScreen();
  const task = screen.aTask({ projectId: screen.aBoard('PROJECT', { type: 'TEMPLATE' }).id });
  const notes = screen.show(new RichNotes({ entityManager: screen.entityManager, model: task }));
  // Replaced so that no dialog opens; the calls are compared below as a list of lists of
  // arguments.
  const told = vi.spyOn(Alert, 'warn').mockImplementation(() => {});
  onTestFinished(() => told.mockRestore());
  paste(notes.editor.el, [await aPicture()]);
  expect([told.mock.calls, notes.editor.getHtml()]).toEqual([[['Template tasks cannot have attachments']], '']);
});

// Each case leaves in another way, and neither calls `save`, so leaving itself has to write what
// the pause has not saved yet.
test.each([
  ['the view goes', (notes: RichNotes) => notes.remove()],
  ['the window closes', () => void Events.trigger('app:closing')],
])('what is typed and what others write are both kept when %s', async (_name, leave) => {
  const { screen, task, notes } = await openNotes();
  screen.changeElsewhere(task, { richNotes: '<p>theirs</p>' });
  notes.editor.focus('end');
  notes.editor.insertText(' mine');
  // Comes while " mine" stands behind "theirs". The other text changes in front of it and a
  // paragraph is added after it, yet the caret stays behind " mine", where " too" follows.
  screen.changeElsewhere(task, { richNotes: '<p>all theirs</p><p>later</p>' });
  notes.editor.insertText(' too');
  leave(notes);
  expect(task.get('richNotes')).toBe('<p>all theirs mine too</p><p>later</p>');
  // Written before they had these words.
  screen.changeElsewhere(task, { richNotes: '<p>all theirs</p><p>later still</p>' });
  expect(task.get('richNotes')).toBe('<p>all theirs mine too</p><p>later still</p>');
});

test('whoever never pauses has written at most some seconds that are not saved', async () => {
  const { task, notes } = await openNotes();
  // Only after the notes are open, so that opening them still runs on real time.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // The digits are typed at 0, 0.9, 1.8, 2.7, 3.6 and 4.5 seconds, and the clock ends at 5.4. That
  // 4 is saved and 5 is not means that the last save came after 3.6 seconds and before 5 was
  // typed.
  for (let second = 0; second < 6; second++) {
    notes.editor.insertText(`${second}`);
    vi.advanceTimersByTime(900);
  }
  expect(task.get('richNotes')).toBe('<p>01234</p>');
});

test('what others write while a word is being put together stays beside it', async () => {
  const { screen, task, notes } = await openNotes({ richNotes: '<p>Six</p>' });
  // Opens a composition as an input method does, with " ban" as its preliminary text. The change
  // from elsewhere arrives while it is open, and the insertion below ends it, so " ban" must not
  // remain.
  await cdp().send('Input.imeSetComposition', { text: ' ban', selectionStart: 4, selectionEnd: 4 });
  screen.changeElsewhere(task, { richNotes: '<p>Six</p><p>theirs</p>' });
  await cdp().send('Input.insertText', { text: ' 板' });
  notes.save();
  expect(task.get('richNotes')).toBe('<p>Six 板</p><p>theirs</p>');
});

test('whoever loses the right to write gets back what was not saved yet', async () => {
  const screen = await startScreen();
  const board = screen.aBoard('PROJECT');
  const task = screen.aTask({ projectId: board.id, richNotes: '<p>Six</p>' });
  const notes = screen.show(new RichNotes({ entityManager: screen.entityManager, model: task }));
  notes.editor.focus('end');
  await userEvent.keyboard(' cups');
  // A second board lends its permissions, which then replace those of the first while the notes
  // are open. This has to happen before the pause saves " cups".
  const { permissions } = screen.aBoard('PROJECT', {}, { role: 'READ_ONLY' }).attributes;
  screen.changeElsewhere(board, { permissions });
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('You wrote:Six cups');
  // The editor goes back to what is stored; the unsaved words are left in the dialog only.
  expect(notes.editor.getHtml()).toBe('<p>Six</p>');
  await page.getByRole('button', { name: 'Ok', exact: true }).click();
});

/**
 * Written just as the editor writes tables, with `tbody` and a paragraph in each cell, so it can
 * serve both as input and as expected result. With an empty `last` the cell comes without a
 * paragraph, and the schema adds one on reading.
 */
const table = (last = '<p>b</p>'): string => `<table><tbody><tr><td><p>a</p></td><td>${last}</td></tr></tbody></table>`;

/**
 * An entry is pressed as a whole, so a chord such as Control with A stays together.
 */
const pressOneByOne = async (keys: readonly string[]): Promise<void> => {
  for (const key of keys) {
    await userEvent.keyboard(key);
    // The browser tells of a caret that it has moved itself only with the next picture.
    for (let frame = 0; frame < 2; frame++) await nextFrame();
  }
};

// The caret starts at the end, so for a table without text after it, below the table. In the
// second case the arrow leads into the last cell behind "b", Backspace empties it, Enter splits
// the empty paragraph, and "c" lands in the second half. In the case that deletes from below, two
// presses take the table away and the empty paragraph stays.
test.each([
  ['one goes on below it', table(), ['c'], `${table()}<p>c</p>`],
  ['its cells are edited', table(), ['{ArrowLeft}', '{Backspace}', '{Enter}', 'c'], table('<p></p><p>c</p>')],
  ['the caret leaves its last cell', table(), ['{ArrowLeft}', '{ArrowDown}', 'c'], `${table()}<p>c</p>`],
  ['the caret leaves its first cell', table(), ['{Control>}{Home}{/Control}', 'c'], `<p>c</p>${table()}`],
  ['all is deleted', table(), ['{Control>}a{/Control}', '{Backspace}'], ''],
  ['all is selected on the way to the start', table(), ['{Control>}{Shift>}{Home}{/Shift}{/Control}', '{Delete}'], ''],
  ['all is written over', `<hr>${table()}`, ['{Control>}a{/Control}', 'c'], '<p>c</p>'],
  ['it is deleted from below', `<p>c</p>${table()}<p></p>`, ['{Backspace}', '{Backspace}'], '<p>c</p><p></p>'],
  [
    'its last letter is deleted, and then its frame',
    table(''),
    ['{ArrowLeft}', '{ArrowLeft}', '{Backspace}', '{Backspace}'],
    '',
  ],
  ['a rule ends the notes', '<hr>', ['c'], '<hr><p>c</p>'],
  ['code begins them', '<pre>b</pre>', ['{ArrowLeft}', '{ArrowUp}', 'c'], '<p>c</p><pre>b</pre>'],
])('one can write beside a table and remove it: %s', async (_name, richNotes, keys, written) => {
  const { task, notes } = await openNotes({ richNotes });
  await pressOneByOne(keys);
  notes.save();
  expect(task.get('richNotes')).toBe(written);
});

test.each([
  ['above', `<p>c</p>${table()}`, (top: number) => top - 4],
  ['below', `${table()}<p>c</p>`, (_top: number, bottom: number) => bottom + 60],
])('a click into the free space %s a table writes there', async (_name, written, placeOf) => {
  const { task, notes } = await openNotes({ richNotes: table() });
  const { el } = notes.editor;
  const cells = el.querySelector('table')?.getBoundingClientRect() ?? new DOMRect();
  // The table is measured in the window, but the click counts from the corner of the editor, so
  // the editor's top is taken off: 4 pixels above the table or 60 below it.
  const y = placeOf(cells.top, cells.bottom) - el.getBoundingClientRect().top;
  await userEvent.click(el, { position: { x: 20, y } });
  await userEvent.keyboard('c');
  notes.save();
  expect(task.get('richNotes')).toBe(written);
});

test('the caret stays below a table while others write in it, and leaves nothing there by itself', async () => {
  const { screen, task, notes } = await openNotes({ richNotes: table() });
  screen.changeElsewhere(task, { richNotes: table('<p>theirs</p>') });
  // A caret below the table is no paragraph yet, so there is nothing to write. Only the letter
  // that follows makes one.
  notes.save();
  expect(JSON.stringify(screen.sent)).not.toContain('/richNotes');
  await userEvent.keyboard('c');
  notes.save();
  expect(task.get('richNotes')).toBe(`${table('<p>theirs</p>')}<p>c</p>`);
});

test('whoever has the caret above a table writes no cell when others write there, too', async () => {
  const { screen, task, notes } = await openNotes({ richNotes: table() });
  await pressOneByOne(['{Control>}{Home}{/Control}']);
  // The caret stood in front of the table; now a paragraph stands there. The letter has to go to
  // its beginning, which gives "ctheirs", and not into the first cell.
  screen.changeElsewhere(task, { richNotes: `<p>theirs</p>${table()}` });
  await userEvent.keyboard('c');
  notes.save();
  expect(task.get('richNotes')).toBe(`<p>ctheirs</p>${table()}`);
});

// The last row comes without a table around it, behind a `meta` tag. `cleanPasted` adds the table
// and the schema the rest, so the result equals that of a whole table.
test.each([
  ['table', table(), table()],
  ['table with text above it', `<p>1</p>${table()}`, `<p>1</p>${table()}`],
  ['row without its table', '<meta charset="utf-8"><tr><td>a</td><td>b</td></tr>', table()],
])('who pastes a %s goes on below it', async (_name, markup, written) => {
  const { task, notes } = await openNotes();
  // The plain text differs from the cells, so a fall back to it would show in the result.
  paste(notes.editor.el, [], { 'text/html': markup, 'text/plain': 'a b' });
  await userEvent.keyboard('c');
  notes.save();
  expect(task.get('richNotes')).toBe(`${written}<p>c</p>`);
});

/**
 * Sends a copy event with its own data store and reads what the editor put there, without touching
 * the clipboard of the system.
 */
function copiedFrom({ editor }: RichNotes): string {
  const clipboardData = new DataTransfer();
  editor.el.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }));
  return clipboardData.getData('text/plain');
}

test('text that is copied out has the lines that one sees', async () => {
  const { notes } = await openNotes({ richNotes: '<p>a</p><p></p><ul><li><p>b</p></li><li><p>c<br>d</p></li></ul>' });
  notes.editor.focus('all');
  // The empty paragraph is the blank line between a and b. Items of the list and the `br` start a
  // new line, without a blank one between them.
  expect(copiedFrom(notes)).toBe('a\n\nb\nc\nd');
});

test('notes that could not be stored are refused while they are pasted', async () => {
  const { notes } = await openNotes({ richNotes: '<p>a</p>' });
  // Only 300,000 letters to the eye, but each is written with four characters, which makes
  // 1,200,000 in HTML. The limit has to count what is stored.
  paste(notes.editor.el, [], { 'text/html': `<p>${'&lt;'.repeat(300_000)}</p>` });
  await expect.element(page.getByText('No more than 1,000,000 characters fit here.')).toBeVisible();
  expect(notes.editor.getHtml()).toBe('<p>a</p>');
});

// An item must begin with a paragraph, so the heading cannot simply be wrapped; it has to lose its
// tag first.
test('a heading can be made an item of a list', async () => {
  const { task, notes } = await openNotes({ richNotes: '<h2>Seeds</h2>' });
  await userEvent.click(page.getByRole('button', { name: 'Bulleted list' }));
  notes.save();
  expect(task.get('richNotes')).toBe('<ul><li><p>Seeds</p></li></ul>');
});

// The task starts with plain notes only. If an empty text were taken for rich notes that were
// never written, "old" would show up again.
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
  // Typed at the very spot that is held for the picture, which must still end up in front of the
  // letter.
  notes.editor.insertText('b');
  (await nextUpload()).end();
  await expect.poll(() => notes.editor.getHtml()).toBe('<p>a<img src="https://files.test/1" alt="one.png">b</p>');
  paste(notes.editor.el, [await aPicture()]);
  // The editor is gone before the second upload ends, so the picture has to reach the task without
  // it, here in a paragraph of its own at the end.
  notes.remove();
  (await nextUpload()).end();
  await expect.poll(() => task.get('richNotes')).toMatch(/b<\/p><p><img src="https:\/\/files.test\/2"><\/p>$/);
  expect(task.get('attachments').map(({ type }) => type)).toEqual(['RICH_NOTES', 'RICH_NOTES']);
});

/**
 * The reverse of what the editor does when it makes a file of a pasted picture. Each byte is
 * passed as an argument of its own, which suits small pictures only.
 */
const addressOf = async (picture: File): Promise<string> => {
  const bytes = new Uint8Array(await picture.arrayBuffer());
  return `data:image/png;base64,${btoa(String.fromCodePoint(...bytes))}`;
};

test('pictures within pasted text become files where they stand, and what cannot be kept is told', async () => {
  const { screen, task, notes } = await openNotes({ richNotes: '<p>a</p>' });
  const nextUpload = holdUploads(screen);
  // Its type is not among those that can be kept, so it sets off the message and leaves no gap in
  // the text.
  const drawing = '<img src="data:image/svg+xml;base64,PHN2Zz48L3N2Zz4=">';
  const markup = `<p>Sow <img src="${await addressOf(await aPicture())}">in ${drawing}March</p>`;
  paste(notes.editor.el, [], { 'text/html': markup, 'text/plain': 'Sow in March' });
  await expect.element(page.getByText('Some pictures did not come along.')).toBeVisible();
  // Saves while the upload is still held: neither the contents of the picture nor its spinner may
  // get into the notes.
  notes.save();
  expect(task.get('richNotes')).toBe('<p>aSow in March</p>');
  (await nextUpload()).end();
  await expect
    .poll(() => notes.editor.getHtml())
    .toBe('<p>aSow <img src="https://files.test/1" alt="image.png">in March</p>');
  expect(task.get('attachments')).toMatchObject([{ type: 'RICH_NOTES', filename: 'image.png' }]);
});

test('a picture that notes of an earlier version hold stays in them while one writes, and is not drawn unchecked', async () => {
  const picture = `<img src="${await addressOf(await aPicture())}" alt="Shed">`;
  const { task, notes } = await openNotes({ richNotes: `<p>a${picture}</p>` });
  // The node in the document keeps its address; only the drawn element goes without. The save
  // below shows that the address is written back unchanged.
  expect(notes.editor.el.querySelector('img[alt=Shed]')?.getAttribute('src')).toBeNull();
  await userEvent.keyboard('b');
  notes.save();
  expect(task.get('richNotes')).toBe(`<p>a${picture}b</p>`);
});

test('without the right the notes can only be read, and copied', async () => {
  const screen = await startScreen();
  const task = screen.aTask({
    projectId: screen.aBoard('PROJECT', {}, { role: 'READ_ONLY' }).id,
    richNotes: `<p>c</p>${table()}`,
  });
  const notes = screen.show(new RichNotes({ entityManager: screen.entityManager, model: task }));
  expect([notes.editor.el.isContentEditable, notes.el.querySelector('.notes-tools')]).toEqual([false, null]);
  // Focused as an element, since the text is not editable. Selecting all must work nevertheless,
  // and the copy is polled because the selection may reach the editor a little later.
  notes.editor.el.focus();
  await userEvent.keyboard('{Control>}a{/Control}');
  await expect.poll(() => copiedFrom(notes)).toBe('c\na\nb');
});

// The heading is there to show a lost caret: the words typed after the dialog has closed must
// follow " cups" and not land in another block.
test.each(['Link', 'Emoji'])('whoever leaves the window for "%s" writes on where they were', async (tool) => {
  const { notes } = await openNotes({ richNotes: '<h2>Plan</h2><p>Six</p>' });
  await userEvent.keyboard(' cups');
  await page.getByRole('button', { name: tool }).click();
  await expect.element(page.getByRole('dialog')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => notes.editor.hasFocus).toBe(true);
  await nextFrame();
  await userEvent.keyboard(' of tea');
  expect(notes.editor.getHtml()).toBe('<h2>Plan</h2><p>Six cups of tea</p>');
});
