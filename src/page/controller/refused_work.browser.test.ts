import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Patch } from '../../shared/protocol/patch';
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
  new RefusedWork().add([stored, ...others], screen.entityManager);
  await expect.element(notice).toHaveTextContent('You wrote:Six red cups and platesSix red Copy');
  await notice.getByRole('button', { name: 'Ok' }).click();
  await vi.waitUntil(() => !notice.query());
  // Whoever has read that by now needs no other notice.
  new RefusedWork().add([stored], screen.entityManager);
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(notice.query()).toBeNull();
  await userEvent.click(document.body);
});

test('words with mentions come back as they were read, with the names that are known here', async () => {
  const screen = await startScreen();
  screen.put('USER', { _id: 'eve', fullname: 'eve.adams', status: 'PENDING' });
  const text = 'Ask <entity type="USER" id="eve" mention="true">@Invited person</entity>';
  const refused = (patches: Patch[]): RefusedEdit => {
    const message = Message.BuildUpdateEntityMessage('c', 'PROJECT', 'a', patches);
    return { message, result: { messageId: message._id, status: 403 } };
  };
  const comment = new PatchBuilder().updateByObject('comments', { _id: 'b' }, 'text', text).getPatches();
  const description = new PatchBuilder().rewrite('description', 'Plates &amp; cups', '').getPatches();
  new RefusedWork().add([refused(comment), refused(description)], screen.entityManager);
  const notice = page.getByRole('alertdialog');
  await expect.element(notice).toHaveTextContent('You wrote:Ask @eve.adamsPlates & cups Copy');
  await notice.getByRole('button', { name: 'Ok' }).click();
});
