/*
 * Drives the generation of branches and pictures through an opened garden map in a real browser.
 * The branch tests read what was queued for the service, or answer it by hand; the picture test
 * holds the uploads and ends them itself. Tests that raise a warning close it at their end,
 * because the page is shared.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { holdUploads } from '../../attachment/test_uploads';
import { openGarden } from '../edit/test_editing';
import { generateBranchesViaAi, generationEntries } from './branches';
import { offerAiImages } from './image';

/** Waits until it has faded away: the next test would find its button too. */
async function closeAlert(): Promise<void> {
  await page.getByRole('button', { name: 'Ok', exact: true }).click();
  await expect.poll(() => document.querySelector('[role=alertdialog]')).toBeNull();
}

// The lengths stand right at the limits. " Four " counts 4 characters without its spaces, one
// below the least of 5; 151 is one above the most; "Roses" has exactly 5 and passes, so the
// central idea of 76 is reached. In the first row that idea is too long as well, which shows that
// the label is judged first.
test.each([
  { label: ' Four ', centre: 'x'.repeat(76), warning: 'more descriptive' },
  { label: 'x'.repeat(151), centre: 'Garden', warning: 'more concise' },
  { label: 'Roses', centre: 'x'.repeat(76), warning: '75 characters or less' },
])('nothing is asked for that needs "$warning"', async ({ label, centre, warning }) => {
  const { map, screen, idea, add } = await openGarden();
  screen.changeElsewhere(idea, { text: centre });
  generateBranchesViaAi(map, add(idea, label), 'IDEAS', 5);
  await expect.element(page.getByText(warning)).toBeVisible();
  expect(screen.sent.filter(({ type }) => type === 'AI')).toEqual([]);
  await closeAlert();
});

test('while branches are generated nothing more is asked for and nothing is deleted', async () => {
  const { map, screen, permit } = await openGarden();
  // The menu offers nothing here, yet the calls below go through: generateBranchesViaAi does not
  // repeat the conditions of the menu.
  expect(generationEntries(map, permit)).toEqual([]);
  generateBranchesViaAi(map, permit, 'IDEAS', 5);
  generateBranchesViaAi(map, permit, 'IDEAS', 5);
  map.commands.deleteItems?.([permit]);
  const asked = screen.sent.filter(({ type }) => type === 'AI').map(({ data }) => data);
  expect(asked).toEqual([{ prompt: 'Permit', generationType: 'IDEAS', entityId: permit.id, quantity: 5 }]);
  expect(permit.isDeleted()).toBe(false);
});

test('a refusal of the service is told, and more may be asked for', async () => {
  const { map, screen, permit } = await openGarden();
  // Swallows the message, so that no answer comes until the test calls the callback itself.
  const queue = vi.spyOn(screen.entityManager, 'queueCustomMessage').mockImplementation(() => undefined);
  generateBranchesViaAi(map, permit, 'IDEAS', 5);
  const error = { code: 'PERMISSION_DENIED', reasonCode: 'API_LIMIT_REACHED' } as const;
  queue.mock.lastCall?.[0].processedCallback?.({ messageId: 'asked', status: 403, error });
  await expect.element(page.getByText('Service is temporarily limited')).toBeVisible();
  await expect.element(page.getByText('Generating…')).not.toBeInTheDocument();
  await closeAlert();
});

test('a generated picture stands on the outer side of its branch, or fills a new floating idea', async () => {
  const { map, screen, books } = await openGarden();
  const nextUpload = holdUploads(screen);
  offerAiImages(map, () => Promise.resolve(new Blob(['picture'])));
  for (const place of [{ item: books }, { at: { x: 300, y: 300 } }]) {
    map.commands.generateImage?.(place);
    await page.getByLabelText('What should it show?').fill('A pear tree');
    await userEvent.keyboard('{Enter}');
    // The cover is set in the callback of the upload, so this one has to end before its result can
    // be checked.
    (await nextUpload()).end();
  }
  const floating = await vi.waitUntil(() =>
    map.paperItems.filterByPaperIdAndType(map.model.id, 'floatingidea').first(),
  );
  // Books hangs on the left of the centre, at a negative depth, where the outer side of a picture
  // is "right".
  expect(books.get('coverImage')).toMatchObject({ imageAlign: 'right', imageSize: 'giant' });
  expect(floating.attributes).toMatchObject({ width: 250, coverImage: { imageAlign: 'cover', imageStyle: 'stretch' } });
});
