import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Alert } from '../../base/alert/alert';
import { View } from '../../base/halvoran/view';
import { TestMouse } from '../../kit/drag/test_mouse';
import { startScreen } from '../../test_screen';
import { hasFilesOnTheWay } from '../../sync/upload/on_the_way';
import { chooseAttachments } from '../attachment/sources';
import { holdUploads } from '../attachment/test_uploads';
import { EntityFiles } from '../entity/attachments/files';
import { sketchCover } from '../paper_item/pictures';
import { CoverActions } from '../task/component/cover_image/cover_actions';
import { TaskContext } from '../task/context';

test.each(['task', 'branch'])('the sketch for the cover of a %s stays until it is the cover', async (kind) => {
  const screen = await startScreen();
  const { entityManager } = screen;
  const nextUpload = holdUploads(screen);
  onTestFinished(() => void vi.restoreAllMocks());
  vi.spyOn(Alert, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const owner = screen.show(new View());
  const task = screen.aTask({});
  const branch = screen.aBranch(screen.aMap().idea, 'Shelves');
  if (kind === 'task') new CoverActions(owner, TaskContext.of(entityManager, task)).sketch();
  else sketchCover(owner, { entityManager, model: branch }, {});

  const strokes = (): number => document.querySelectorAll('.sketch-sheet path').length;
  const save = page.getByRole('button', { name: 'Save sketch' });
  const take = page.getByRole('dialog').getByRole('button', { name: /Set Cover Image|Add Image/ });
  await new TestMouse().drag({ x: 100, y: 300 }, { x: 200, y: 300 });
  await new TestMouse().drag({ x: 100, y: 400 }, { x: 200, y: 400 });
  await save.click();
  await expect.element(take).toBeEnabled();
  await userEvent.keyboard('{Escape}');
  await expect.element(take).not.toBeInTheDocument();
  expect(strokes()).toBe(2);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(strokes()).toBe(1);

  for (const status of [500, 204]) {
    await save.click();
    await take.click();
    const upload = await nextUpload();
    expect(strokes()).toBe(1);
    upload.end(status);
    await expect.poll(() => document.querySelector('.sketch-save.busy')).toBeNull();
    expect(strokes()).toBe(status === 204 ? 0 : 1);
  }
  const { coverImage } = (kind === 'task' ? task : branch).attributes;
  expect(coverImage?.largeUrl).toMatch(/^https:/);
});

test('a sketch that is given up while it is saved is attached to nothing', async () => {
  const screen = await startScreen();
  const { entityManager } = screen;
  const nextUpload = holdUploads(screen);
  onTestFinished(() => void vi.restoreAllMocks());
  const task = screen.aTask({});
  chooseAttachments('sketch', screen.show(new View()), entityManager, EntityFiles.of(entityManager, task));
  await new TestMouse().drag({ x: 100, y: 300 }, { x: 200, y: 300 });
  await page.getByRole('button', { name: 'Save sketch' }).click();
  const upload = await nextUpload();
  const discarded = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response());
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Ok' }).click();
  await expect.poll(() => document.querySelector('.sketch-sheet')).toBeNull();
  upload.end();
  await expect.poll(hasFilesOnTheWay).toBe(false);
  expect([task.get('attachments'), discarded.mock.calls.length]).toEqual([[], 1]);
});
