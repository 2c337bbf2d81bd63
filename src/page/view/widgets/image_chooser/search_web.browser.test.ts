/*
 * Runs the image chooser in a real browser, from typing a term to applying the chosen photo.
 * `search` mounts a chooser and submits a term; `choose` goes on from there, switches to fake
 * timers and clicks, so that tests can step through the delay before a choice is applied. The
 * store is shared between the tests, while each of them makes its own chooser, which is removed
 * afterwards.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { MemoryStore } from '../../../collection/memory_store';
import { type ImageChooserOptions, ImageChooserSearchWeb } from './search_web';

const used = vi.fn();
/**
 * The name looks like markup to prove that it is drawn as text. There is no profile link, so the
 * credit shows the name without an anchor.
 */
const photo = (id: string): object => ({
  id,
  urls: { thumb: `https://photos.example/${id}` },
  user: { first_name: '<b>' },
});
const store: ImageChooserOptions['entityManager'] = Object.assign(new MemoryStore({}), {
  getAPI: () => ({
    // Answers before it returns its handle, so the photos are drawn by the time the call is over.
    // Page 1 brings "a" and "b", page 2 only "c".
    unsplashSearch: ({ page }: { page: number }, done?: (result: { status: number; body: object }) => void) => {
      const results = page === 1 ? [photo('a'), photo('b')] : [photo('c')];
      done?.({ status: 200, body: { total: 3, total_pages: 2, results } });
      return { abort: () => {} };
    },
    unsplashDownload: used,
  }),
});
let chooser: ImageChooserSearchWeb;
afterEach(() => {
  vi.useRealTimers();
  chooser.remove();
});

async function search(options: Partial<ImageChooserOptions> = {}): Promise<void> {
  chooser = new ImageChooserSearchWeb({ entityManager: store, ...options });
  document.body.append(chooser.render().el);
  // The input is focused some time after the first render; keys typed earlier would miss it.
  await vi.waitFor(() => expect(document.activeElement).toBe(chooser.el.querySelector('input')));
  await userEvent.keyboard('fair{Enter}');
}

async function choose(options: Partial<ImageChooserOptions>): Promise<{ closed: () => number }> {
  await search(options);
  const close = vi.fn();
  chooser.on('close', close);
  expect(chooser.el.querySelector('figcaption')?.textContent).toBe('From Unsplash by <b>');
  // Comes after the search, which waits in real time, and before the clicks, so that the delay
  // they start runs on the fake clock.
  vi.useFakeTimers();
  const buttons = chooser.el.querySelectorAll<HTMLElement>('figure > button');
  // Clicks "b", "a" and "b" again. The first click disables the button of "a", and the handler of
  // "b" ignores a repeated click, so one choice remains.
  for (const button of [buttons[1], buttons[0], buttons[1]]) button?.click();
  return { closed: () => close.mock.calls.length };
}

test('the first choice counts, a moment later', async () => {
  const onSelect = vi.fn();
  const { closed } = await choose({ onSelect });
  vi.advanceTimersByTime(999);
  expect([onSelect.mock.calls.length, closed()]).toEqual([0, 0]);
  vi.advanceTimersByTime(1);
  expect([onSelect.mock.calls.length, closed()]).toEqual([1, 1]);
  expect(onSelect).toHaveBeenCalledWith(expect.objectContaining({ id: 'b' }));
});

test('a branch gets the photo as its cover, with the attachment that it has of it', async () => {
  const paper = store.addEntity({ entityType: 'PAPER', attributes: {} });
  // `makeCover` finds an attachment by filename and type: "b" is the id of the photo that gets
  // chosen, and "x" has to turn up as the cover's attachment id.
  const attachment = { _id: 'x', filename: 'b', type: 'UNSPLASH', addedBy: '', addedAt: '', url: '', filesize: 0 };
  const attachments = [{ ...attachment, thumbnailUrl: null }];
  const attributes = { type: 'node' as const, paperId: paper.id, attachments };
  const model = store.addEntity({ entityType: 'PAPER_ITEM', attributes });
  // Without `onSelect` the choice goes to the model.
  await choose({ model });
  vi.advanceTimersByTime(1000);
  expect(model.get('coverImage')).toMatchObject({ attachmentId: 'x', smallUrl: 'https://photos.example/b' });
  expect(used).toHaveBeenCalledWith({ unsplashImageId: 'b' });
});

test('nothing is applied once the search has been closed', async () => {
  const onSelect = vi.fn();
  await choose({ onSelect });
  chooser.remove();
  vi.advanceTimersByTime(2000);
  expect(onSelect).not.toHaveBeenCalled();
});

test('after more photos were asked for by key, the focus is on the first new one', async () => {
  await search();
  chooser.el.querySelector<HTMLElement>('.image-chooser-unsplash-more')?.focus();
  await userEvent.keyboard('{Enter}');
  // Two photos were there when more were asked for, so index 2 is the first new one. The pressed
  // button has gone by then, as page 2 is the last.
  const buttons = [...chooser.el.querySelectorAll('figure > button')];
  expect([buttons.length, buttons.findIndex((button) => button === document.activeElement)]).toEqual([3, 2]);
});
