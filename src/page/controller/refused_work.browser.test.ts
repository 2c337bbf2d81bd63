import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import type { RefusedEdit } from '../sync/entity_manager';
import { Message } from '../sync/message';
import { startScreen } from '../test_screen';
import { tellForbiddenWhileWriting } from '../view/common/lost_words';
import { RefusedWork } from './refused_work';

test('words that are lost one after the other are given back in one notice, each as it was last', async () => {
  const screen = await startScreen();
  const [item, other] = [screen.aTask(), screen.aTask()];
  const refused = ({ id }: typeof item, notes: string): RefusedEdit => {
    const patches = new PatchBuilder().rewrite('richNotes', notes, '').getPatches();
    const message = Message.BuildUpdateEntityMessage('c', 'TASK', id, patches);
    return { message, result: { messageId: message._id, status: 403 } };
  };
  const [stored, ...others] = [refused(item, 'Six cups and plates'), refused(other, 'Six'), refused(other, 'Six red')];
  tellForbiddenWhileWriting('Six red cups and plates', item);
  const notice = page.getByRole('alertdialog');
  await expect.element(notice).toHaveTextContent('You wrote:Six red cups and plates Copy');
  new RefusedWork().add([stored, ...others]);
  await expect.element(notice).toHaveTextContent('You wrote:Six red cups and platesSix red Copy');
  await notice.getByRole('button', { name: 'Ok' }).click();
  await vi.waitUntil(() => !notice.query());
  // Whoever has read that by now needs no other notice.
  new RefusedWork().add([stored]);
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(notice.query()).toBeNull();
  await userEvent.click(document.body);
});
