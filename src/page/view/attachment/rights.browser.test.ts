import { expect, onTestFinished, test, vi } from 'vitest';
import { Alert } from '../../base/alert/alert';
import { startScreen } from '../../test_screen';
import { CommentInputView } from '../comment/comment_input';
import { Attachments, filesLabel } from '../entity/attachments';
import { editorCode } from '../input/input';
import { aFile, aPicture, drop, paste } from './test_uploads';

const everything = ['File from this computer', 'Link', 'Sketch'];

/** The service keeps no files of guests, but links. */
test.each([
  ['a visitor with an account', 'ACTIVE', 'their own', ['Attach', 'Paste a link', 'Attach', ...everything]],
  ['a guest', 'ANONYMOUS', 'their own', ['Attach', 'Paste a link', 'Link']],
  ['a visitor with an account', 'ACTIVE', "somebody else's", ['Files']],
  ['a guest', 'ANONYMOUS', "somebody else's", ['Files']],
] as const)('%s (%s) of a public map may attach this to %s branch', async (_who, status, whose, offers) => {
  await editorCode.load();
  const screen = await startScreen({ user: { status } });
  const publicPermissions = { addBranch: true, comment: true, vote: true };
  const { idea } = screen.aMap({ members: [], createdBy: 'ben', publicPermissions });
  const model = screen.aBranch(idea, 'Bench', whose === 'their own' ? {} : { createdBy: 'ben' });
  const { entityManager } = screen;
  const panel = screen.show(new Attachments({ entityManager, model }));
  const comment = screen.show(new CommentInputView({ entityManager, model, allowAttachments: true }));
  comment.el.querySelector<HTMLElement>('[title=Attach]')?.click();
  const texts = [...panel.el.querySelectorAll('.add-attachment'), ...document.querySelectorAll('.menu-item')];
  const offered = [
    filesLabel(entityManager, model),
    panel.el.querySelector<HTMLInputElement>('.attach-link input')?.placeholder,
    ...texts.map((el) => el.textContent.trim()),
  ];
  expect(offered.filter(Boolean)).toEqual(offers);
  if (offers.length > 1) return;

  const told = vi.spyOn(Alert, 'warn').mockImplementation(() => {});
  onTestFinished(() => told.mockRestore());
  const text = comment.el.querySelector('.text-editor');
  paste(text, [await aPicture()]);
  drop(text, aFile('plan.pdf'));
  const reason = 'Only the person who created this can change it';
  expect([told.mock.calls, comment.hasPendingComment()]).toEqual([[[reason], [reason]], false]);
});
