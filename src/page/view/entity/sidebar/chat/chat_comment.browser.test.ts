/*
 * Runs the chat comment view in a real browser and checks grouping, naming, escaping, editing,
 * reactions and deletion. A test makes records with aComment, and start puts them on a branch and
 * shows one view for each. The test then acts through events, keys, clicks or changeElsewhere,
 * which stands for a change made by somebody else. Views redraw on their own time, so results that
 * follow from an action are mostly polled for.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { CommentEntry } from '../../../../../shared/protocol/fields/entries';
import { Events } from '../../../../base/halvoran/events';
import { find } from '../../../../base/test_page';
import { startScreen } from '../../../../test_screen';
import { editorCode } from '../../../input/input';
import { ChatComment } from './chat_comment';

/**
 * The text is the id unless given otherwise, so typing b into an edit of comment 'a' yields 'ab'.
 * All share one instant, which puts them on the same day in every time zone.
 */
const aComment = (_id: string, addedBy: string, given: Partial<CommentEntry> = {}): CommentEntry => ({
  _id,
  addedBy,
  addedAt: '2024-05-02T12:00:00.000Z',
  notifiedUsers: [],
  attachments: [],
  text: _id,
  ...given,
});

async function start(comments: CommentEntry[], given: object = {}) {
  // Waited for before any view exists, because the edit tests press keys right after the start
  // event without a wait of their own.
  await editorCode.load();
  const screen = await startScreen();
  screen.aUser('Ben');
  // The same array is stored on the branch and given to the views as their neighbours, so every
  // comment starts out as a stored one.
  const branch = screen.aBranch(screen.aMap().idea, 'Bench', { comments, ...given });
  const views = comments.map((comment) =>
    screen.show(
      new ChatComment({ entityManager: screen.entityManager, model: branch, comment, localComments: comments }),
    ),
  );
  screen.el.style.cssText = 'padding: 40px';
  return { screen, branch, views };
}

test('comments of one person on one day are grouped, also once the one between them is deleted', async () => {
  const comments = [aComment('a', 'ann'), aComment('b', 'ann'), aComment('c', 'ben'), aComment('d', 'ann')];
  const { screen, branch, views } = await start(comments);
  // The view of a deleted comment removes itself but stays in this array, so it has to be filtered
  // out.
  const marks = (): unknown[] => views.filter(({ isRemoved }) => !isRemoved).map(({ isGrouped }) => isGrouped);
  // 'a' has only a follower by the same person and 'b' a predecessor; 'c' is by somebody else and
  // so cuts 'd' off from the run.
  expect(marks()).toEqual(['parent', 'child', undefined, undefined]);
  screen.changeElsewhere(branch, { comments: comments.filter(({ _id }) => _id !== 'c') });
  // With 'c' gone, 'd' comes right after 'b' and joins the run, although the array that the views
  // were given still holds 'c'.
  await expect.poll(marks).toEqual(['parent', 'child', 'child']);
});

test('who has written and reacted is named once they become known here, and not asked for one by one', async () => {
  const reactions = [{ addedBy: 'eve', emoji: ':+1:', addedAt: '2024-05-02T12:00:00.000Z' }];
  const { screen } = await start([aComment('a', 'dan', { reactions })]);
  // Neither person is in the store yet, so the author has the placeholder name.
  expect(screen.el.textContent).toContain('Unknown');
  for (const name of ['Dan', 'Eve']) screen.aUser(name);
  await expect.poll(() => screen.el.textContent).toContain('Dan');
  await expect.element(page.getByRole('button', { name: /Eve reacted/ })).toBeVisible();
  // The names must come from the store alone: no call may have been made for them.
  expect(screen.calls).toEqual([]);
});

test('hostile text and a hostile link stay text; a missing file is counted', async () => {
  const link = {
    _id: 'l',
    type: 'LINK',
    filename: '<i>x</i>',
    url: 'javascript:alert(1)',
    addedAt: '2024-05-02T12:00:00.000Z',
  };
  // One of the two ids is found on the branch, so 2 - 1 = 1 is counted as deleted.
  const attachments = [{ attachmentId: 'l' }, { attachmentId: 'gone' }];
  const { screen } = await start(
    [aComment('a', 'nobody', { text: '<img src=x onerror=alert(1)>&lt;b&gt;', attachments })],
    { attachments: [link] },
  );
  // The author is unknown and gets an icon instead of a face, so an img here could only come from
  // the text.
  expect(screen.el.querySelector('img, a, b')).toBeNull();
  expect(screen.el.textContent).toMatch(/Unknown.*<b>.*1 attachment has been deleted.*<i>x<\/i>/s);
});

test('an edit outlasts a change from elsewhere and writes only a changed text', async () => {
  const { screen, branch } = await start([aComment('a', 'ann')]);
  Events.trigger('paperComment:startEdit', 'a');
  // Submitting the untouched text closes the input without sending anything.
  await userEvent.keyboard('{Enter}');
  expect(screen.sent).toEqual([]);
  Events.trigger('paperComment:startEdit', 'a');
  await userEvent.keyboard('b');
  // This replaces the record while the input is open. The input has to survive with its 'ab', so
  // that the next key makes 'abc'.
  screen.changeElsewhere(branch, { comments: [aComment('a', 'ann'), aComment('z', 'ben')] });
  await userEvent.keyboard('c{Enter}');
  await expect.poll(() => screen.el.querySelector('.chat-comment-content')?.textContent).toBe('abc');
});

test('an edit that was left is there when the comment is edited again, until it is given up', async () => {
  const { screen, branch, views } = await start([aComment('a', 'ann')]);
  const edit = (): unknown => Events.trigger('paperComment:startEdit', 'a');
  edit();
  await userEvent.keyboard('b');
  // The view goes without a submit or a cancel, which leaves the edit unfinished instead of giving
  // it up.
  views[0]?.remove();
  const comment = branch.get('comments')[0];
  if (!comment) throw new Error('The comment has gone');
  const shown = new ChatComment({ entityManager: screen.entityManager, model: branch, comment }).render();
  screen.el.append(shown.el);
  edit();
  // The new view's input starts from the 'ab' that was left, not from the stored 'a'. Escape then
  // discards it, and the next edit starts from 'a' again.
  await userEvent.keyboard('c');
  await expect.poll(() => find('.text-editor').textContent).toBe('abc');
  await userEvent.keyboard('{Escape}');
  edit();
  await expect.poll(() => find('.text-editor').textContent).toBe('a');
});

test('an edit of a comment that somebody else deletes goes back to its writer, line by line', async () => {
  const { screen, branch } = await start([aComment('a', 'ann')]);
  Events.trigger('paperComment:startEdit', 'a');
  // Shift with Enter breaks the line, where Enter alone would submit.
  await userEvent.keyboard('b{Shift>}{Enter}{/Shift}c');
  screen.changeElsewhere(branch, { comments: [] });
  const alert = page.getByRole('alertdialog');
  await expect.poll(() => alert.element().querySelector('p, .text')?.innerHTML).toContain('ab<br>c');
  await alert.getByRole('button', { name: 'Ok' }).click();
});

test('a reaction is given and taken back beside those of others, and the comment deleted after a question', async () => {
  const reactions = [{ addedBy: 'ben', emoji: '🌱', addedAt: '2024-05-02T12:00:00.000Z' }];
  const { branch, views } = await start([aComment('a', 'ann', { reactions })]);
  // The first click adds one's own reaction to Ben's, which changes the button's name; the second
  // takes it back, so the stored reactions equal those at the start.
  await page.getByRole('button', { name: 'Ben reacted with :seedling:' }).click();
  await page.getByRole('button', { name: 'You and Ben reacted with :seedling:' }).click();
  expect(branch.get('comments')[0]?.reactions).toEqual(reactions);
  await page.getByRole('button', { name: 'Delete this comment' }).click();
  await page.getByRole('button', { name: 'Yes, delete message' }).click();
  await expect.poll(() => [branch.get('comments'), views[0]?.isRemoved]).toEqual([[], true]);
});
