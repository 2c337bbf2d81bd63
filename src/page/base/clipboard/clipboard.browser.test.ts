/*
 * Checks copying from a button, handing on a pasted picture and recognising one's own copies, in a
 * real document. The system's clipboard is replaced by spies, and what the person is told is read
 * from the tooltip in the page. Each test starts with a new button and faked timeouts, and the
 * page is emptied after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { create } from './clipboard';
import { OwnCopies } from './own_copies';
import { pasteFromClipboardAction } from './util';

const shown = (): string | undefined => document.querySelector('.tooltip')?.textContent.trim();
let button: HTMLButtonElement;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  button = document.body.appendChild(document.createElement('button'));
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

test('copies the text of the moment and confirms it for two seconds', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  let id = 1;
  // Each call gives another path, so the two writes below prove that the text is asked for at each
  // click and not once at the start.
  const binding = create(button, { text: () => `/folders/${id++}` });
  button.click();
  await vi.waitFor(() => expect(shown()).toBe('Copied!'));
  vi.advanceTimersByTime(1500);
  button.click();
  await vi.waitFor(() => expect(write.mock.calls).toEqual([['/folders/1'], ['/folders/2']]));
  expect(shown()).toBe('Copied!');
  // 1500 and 500 ms make up the 2000 ms that the first click's timeout waits before it hides the
  // tooltip.
  vi.advanceTimersByTime(500);
  expect(shown()).toBeUndefined();
  // Destroying aborts the signal the click listener was added with, so the third click adds no
  // write.
  binding.destroy();
  button.click();
  expect(write).toHaveBeenCalledTimes(2);
});

test('a text that could not be copied is left selected for the keys', async () => {
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('refused'));
  // With the older way failing too, copySelected leaves its textarea in the page with the text
  // selected.
  vi.spyOn(document, 'execCommand').mockReturnValue(false);
  create(button, { text: 'secret place' });
  button.click();
  await vi.waitFor(() => expect(shown()).toBe('Press Ctrl(⌘) and c to copy'));
  expect(getSelection()?.toString()).toBe('secret place');
});

const item = (...types: string[]): ClipboardItem =>
  new ClipboardItem(Object.fromEntries(types.map((type) => [type, ''])));

// Each row gives a name, the clipboard's items, the index of the item handed to the board and the
// tooltip. In the first row, item 1 is taken because image/png is among its types, though not the
// first of them.
test.each([
  ['the first picture', [item('text/plain'), item('text/html', 'image/png'), item('image/png')], 1, undefined],
  ['no picture', [item('text/plain')], undefined, "Clipboard doesn't contain a valid image"],
  [
    'a refusal',
    undefined,
    undefined,
    'Give Zuvo access to your clipboard in your browser settings to enable this feature.',
  ],
])('a clipboard with %s', async (_what, items, raised, told) => {
  vi.spyOn(console, 'error').mockReturnValue();
  const read = vi.spyOn(navigator.clipboard, 'read');
  if (items) read.mockResolvedValue(items);
  else read.mockRejectedValue(new DOMException('denied', 'NotAllowedError'));
  const trigger = vi.fn();
  await pasteFromClipboardAction(button, { trigger }, 'ideaToolbar:handlePasteFromClipboard', { x: 1, y: 2 });
  expect(trigger.mock.calls).toEqual(
    raised === undefined ? [] : [['ideaToolbar:handlePasteFromClipboard', items?.[raised], { x: 1, y: 2 }]],
  );
  expect(shown()).toBe(told);
});

test('a copy counts until something else is copied here, and only for whom it belongs to', () => {
  // Owners are compared by identity, so two empty objects count as two people.
  const [ann, ben] = [{}, {}];
  const notes = new OwnCopies<string>();
  const branches = new OwnCopies<string>();
  const data = new DataTransfer();
  notes.keep('a yellow note', 'Milk', ann, data);
  // Line ends are unified and the ends trimmed before comparing, so "Milk\r\n" equals "Milk",
  // while "Mil" does not.
  expect([notes.find('Milk\r\n', ann), notes.find('Milk', ben), notes.find('Mil', ann)]).toEqual([
    'a yellow note',
    undefined,
    undefined,
  ]);
  // The latest copy is shared by all kinds: this one ends the note's claim, although its words and
  // owner still match.
  branches.keep('a branch', 'Milk', ann, data);
  expect([notes.find('Milk', ann), branches.find('Milk', ann)]).toEqual([undefined, 'a branch']);
});
