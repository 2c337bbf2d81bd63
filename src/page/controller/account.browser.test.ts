/*
 * Checks on a real screen that logging out asks before unsent words or files are lost. Account
 * runs with a controller that has only what these paths read, while leave and the question are
 * spied on, so nothing is really signed out. Every question is answered with no, so a logout goes
 * through only where nothing is asked.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { textOfHtml } from '../../shared/html_text';
import { Alert } from '../base/alert/alert';
import { Cache } from '../base/cache/cache';
import { noteOnTheWay } from '../sync/upload/on_the_way';
import { startScreen } from '../test_screen';
import { aChat, recordOf } from '../view/chat/test_chat';
import { Account } from './account';
import type { Controller } from './controller';

afterEach(() => void vi.restoreAllMocks());

test('logging out asks when words were not sent, and names the places that are still there', async () => {
  const screen = await startScreen();
  const { entityManager } = screen;
  // Without an outboundMessageManager the check for unsent messages passes at once, which leaves
  // the words as the only reason to ask.
  const account = new Account({ session: { entityManager }, showAppContent: vi.fn() } as unknown as Controller);
  const leave = vi.spyOn(account, 'leave').mockResolvedValue();
  const asked = vi.spyOn(Alert, 'confirm').mockImplementation((_question, answer) => answer(false));
  const drafts = new Cache(screen);

  const { idea } = screen.aMap();
  const gone = screen.aBranch(idea, 'Gone');
  const readOnly = screen.aBranch(screen.aMap({}, 'READ_ONLY').idea, 'Read only');
  // Words for a deleted branch or for one on a read-only map are not asked about.
  for (const { id } of [gone, readOnly]) drafts.updateTaskAddNoteCache(id, 'Six');
  drafts.updateTaskAddCommentCache(gone.id, 'Six');
  screen.changeElsewhere(gone, { deleted: true });
  // Words that Ben left on the same machine must not hold up the person who signs out now.
  new Cache({ entityManager: { user: screen.aUser('Ben') } }).updateTaskAddCommentCache(screen.aTask().id, 'Six');
  await account.logout();
  expect([asked.mock.calls.length, leave.mock.calls.length]).toEqual([0, 1]);

  drafts.updateTaskAddCommentCache(screen.aTask({ name: 'Saw' }).id, 'Six');
  const comment = { _id: 'c1', text: 'Five', addedBy: 'ann', addedAt: '', attachments: [], notifiedUsers: [] };
  screen.aBranch(idea, 'Bench', { comments: [comment] });
  // The third argument repeats the present text of the comment, "Five". The place is named after
  // the branch that holds the comment, Bench.
  drafts.updateTaskAddNoteCache(comment._id, 'Six', 'Five');
  const chat = aChat(screen, ['ben']);
  const message = screen.put('DISCUSSION_MESSAGE', recordOf(chat, 1, { createdBy: 'ann' }));
  drafts.updateTaskAddNoteCache(message.id, 'Six', 'Message 1');
  const answered = { ...comment, _id: 'c2' };
  screen.aBranch(idea, 'Gate', { comments: [answered] });
  drafts.updateTaskAddCommentCache(answered._id, 'Six');
  await account.logout();
  // The first logout asked nothing, so the first recorded question belongs to the second one.
  expect(textOfHtml(asked.mock.calls[0]?.[0] ?? '')).toContain(
    'task "Saw"\nbranch "Bench" (Garden)\nbranch "Gate" (Garden)\nchat "Ben"',
  );
  // Still the one call from the first logout, because the refusal stops the second before leave.
  expect(leave).toHaveBeenCalledOnce();
});

test('logging out asks when a file is still on its way', async () => {
  const { entityManager } = await startScreen();
  const session = { entityManager, outboundMessageManager: entityManager.getOutboundMessageManager() };
  const account = new Account({ session, showAppContent: vi.fn() } as unknown as Controller);
  const leave = vi.spyOn(account, 'leave').mockResolvedValue();
  const asked = vi.spyOn(Alert, 'confirm').mockImplementation((_question, answer) => answer(false));
  // The controller has no isOnline, so logout does not wait for the file to finish and asks
  // straight away.
  const { end } = noteOnTheWay();
  await account.logout();
  expect([asked.mock.calls.length, leave.mock.calls.length]).toEqual([1, 0]);
  end();
  await account.logout();
  expect([asked.mock.calls.length, leave.mock.calls.length]).toEqual([1, 1]);
});
