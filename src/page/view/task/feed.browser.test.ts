import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { CommentEntry } from '../../../shared/protocol/fields/entries';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { Task } from '../../model/task';
import { editorCode } from '../input/input';
import { Feed } from './feed';
import { FeedItem } from './feed/feed_item';
import { TaskHistory } from './feed/task_history';
import { find, startTask, textsOf } from './test_details';

const timeOf = (index: number): string => new Date(Date.UTC(2024, 4, 1, index)).toISOString();
const commentOf = (index: number, addedBy = 'ann'): CommentEntry => ({
  _id: `c${index}`,
  addedBy,
  addedAt: timeOf(index),
  text: `Word ${index}`,
  notifiedUsers: [],
  attachments: [],
});
const recordOf = (task: Task, index: number, userId = 'ann') => ({
  _id: `r${String(index).padStart(4, '0')}`,
  version: 1,
  type: 'UPDATE_COMMENTS_ADD' as const,
  taskId: task.id,
  projectId: task.get('projectId'),
  createdAt: timeOf(index),
  user: { _id: userId },
  data: { value: `c${index}` },
});
const upTo = (length: number): number[] => Array.from({ length }, (_, index) => index);

test.each([1, 2, 3, 4, 5, 6])(
  'pages, live records and failures in any order show each comment once and in order (%i)',
  async (seed) => {
    let state = seed * 7919;
    const random = (below: number): number => (state = (state * 48_271) % 2_147_483_647) % below;
    const { screen, task, context } = await startTask({ comments: upTo(12).map((index) => commentOf(index)) });
    const host = screen.show(new View());
    const history = new TaskHistory(host, context, 'comments');
    /** How many of the comments have a record at the service. */
    let recorded = 12;
    const answer = async (isOk: boolean): Promise<void> => {
      history.loadPage();
      const call = await screen.call('task-feed-items');
      expect(screen.calls).toHaveLength(1);
      const lt = call.url.searchParams.get('lt') ?? 's';
      const older = upTo(recorded)
        .map((index) => recordOf(task, index))
        .filter(({ _id }) => _id < lt)
        .reverse();
      call.answer(isOk ? 200 : 0, { taskFeedItems: older.slice(0, 3), more: older.length > 3 });
      await vi.waitUntil(() => history.state === (isOk ? 'idle' : 'failed'), { interval: 1 });
    };
    for (let step = 0; step < 25 || history.hasMore; step++) {
      const { length } = task.get('comments');
      const kind = random(4);
      if (kind === 0) screen.changeElsewhere(task, { comments: upTo(length + 1).map((index) => commentOf(index)) });
      else if (kind === 1 && recorded < length) screen.put('TASK_FEED_ITEM', recordOf(task, recorded++));
      else if (kind > 1 && history.hasMore) await answer(kind === 2);
      const keys = history.rows.map(({ key }) => key);
      const all = task.get('comments').map(({ _id }) => `comment-${_id}`);
      expect(keys).toEqual(history.state === 'failed' || !history.hasMore ? all : all.slice(-keys.length));
    }
    expect(history.rows.filter(({ isPlaceholder }) => !isPlaceholder)).toHaveLength(recorded);
  },
);

test('offline the comments are there; Up edits the newest own one, and its record and a new comment leave the editor alone', async () => {
  await editorCode.load();
  const { screen, task, open } = await startTask({ comments: [commentOf(1), commentOf(2, 'ben')] });
  open('comment');
  (await screen.call('task-feed-items')).answer(0);
  await expect.poll(() => textsOf('.feed-state.failed')).toHaveLength(1);
  // As it is seen: the words fill their frame.
  expect(find('.chat-comment-content').innerText).toBe('Word 1');
  expect(textsOf('.chat-comment-content')).toEqual(['Word 1', 'Word 2']);
  expect(textsOf('.feed-item [aria-label="Edit this comment"]')).toHaveLength(1);
  find('.feed-comment-area .text-editor').focus();
  await userEvent.keyboard('{ArrowUp}');
  await expect.poll(() => document.activeElement?.closest('.feed-item')).toBeTruthy();
  await userEvent.keyboard(' and');
  screen.put('TASK_FEED_ITEM', recordOf(task, 1));
  screen.changeElsewhere(task, { comments: [...task.get('comments'), commentOf(3, 'ben')] });
  await userEvent.keyboard(' more{Enter}');
  expect(textsOf('.chat-comment-content')).toEqual(['Word 1 and more', 'Word 2', 'Word 3']);
  expect(textsOf('.feed-state.failed')).toEqual([]);
});

test('the history is asked for again when the line is back, and files in comments get their pictures', async () => {
  const stamp = { addedBy: 'ann', addedAt: timeOf(1) };
  const file = {
    _id: 'plan',
    filename: 'plan.png',
    url: 'plan',
    thumbnailUrl: 'small',
    filesize: 1,
    type: 'UPLOAD',
    ...stamp,
  };
  const comments = [{ ...commentOf(1), attachments: [{ attachmentId: 'plan' }] }];
  const { screen, task, open } = await startTask({ comments, attachments: [file] });
  open('comment');
  (await screen.call('thumbnail')).answer(200, { [task.id]: { plan: 'data:,picture' } });
  (await screen.call('task-feed-items')).answer(0);
  await expect.poll(() => textsOf('.feed-state.failed')).toHaveLength(1);
  expect(find<HTMLImageElement>('.feed-item .attachment-thumb img').src).toBe('data:,picture');
  Events.trigger('app:network', 'online');
  (await screen.call('task-feed-items')).answer(200, { taskFeedItems: [recordOf(task, 1)] });
  await expect.poll(() => textsOf('.feed-item [aria-label="Add reaction"]')).toHaveLength(1);
  expect(textsOf('.feed-state')).toEqual([]);
});

test('it opens at the newest comment, and neither an older page nor a new comment moves what is being read', async () => {
  const { screen, task, open } = await startTask({ comments: upTo(60).map((index) => commentOf(index)) });
  const records = upTo(60)
    .map((index) => recordOf(task, index))
    .reverse();
  const topOf = (text: string): number => find('.chat-comment-content', text).getBoundingClientRect().top;
  const nextFrame = (): Promise<unknown> => new Promise(requestAnimationFrame);
  open('comment');
  (await screen.call('task-feed-items')).answer(200, { taskFeedItems: records.slice(0, 30), more: true });
  await expect.poll(() => textsOf('.feed-item')).toHaveLength(30);
  expect(topOf('Word 59')).toBeLessThan(innerHeight);
  expect(screen.calls).toEqual([]);
  find('.feed-scroller').scrollTop = -1e6;
  const call = await screen.call('task-feed-items');
  expect(call.url.searchParams.get('lt')).toBe('r0030');
  const top = topOf('Word 30');
  call.answer(200, { taskFeedItems: records.slice(30), more: false });
  await expect.poll(() => textsOf('.feed-item')).toHaveLength(60);
  await nextFrame();
  screen.changeElsewhere(task, { comments: upTo(61).map((index) => commentOf(index)) });
  await nextFrame();
  await expect.poll(() => topOf('Word 30')).toBeCloseTo(top, -0.5);
});

test("an answer under somebody's comment mentions them, waits for who looks elsewhere, and is confirmed", async () => {
  await editorCode.load();
  const { screen, entityManager, task } = await startTask({ comments: [commentOf(1, 'ben')] });
  const model = screen.put('TASK_FEED_ITEM', recordOf(task, 1, 'ben'));
  const options = { entityManager, task, model, hideReply: false, showCommentSuccessConfirmation: true };
  const answer = async (keys: string): Promise<void> => {
    find('.feed-reply').click();
    await expect.poll(() => document.activeElement?.closest('.comment-input')).toBeTruthy();
    await userEvent.keyboard(keys);
  };
  const item = screen.show(new FeedItem(options));
  await answer('no');
  find('.feed-reply').click();
  await answer('yes');
  item.remove();
  screen.show(new FeedItem(options));
  await answer(', please{Enter}');
  expect(task.get('comments')[1]).toMatchObject({
    text: expect.stringMatching(/<\/entity> yes, please$/),
    notifiedUsers: [{ userId: 'ben' }],
  });
  expect(textsOf('.feed-posted, .comment-input')).toEqual(['Posted successfully.']);
});

test('a comment shows the name that somebody who was invited gives themselves, at once', async () => {
  const text = 'Ask <entity type="USER" id="eve" mention="true">@Invited person</entity>';
  const { screen, entityManager, task } = await startTask({ comments: [{ ...commentOf(1), text }] });
  const eve = screen.put('USER', { _id: 'eve', fullname: 'Next door', status: 'PENDING' });
  const model = screen.put('TASK_FEED_ITEM', recordOf(task, 1));
  screen.show(new FeedItem({ entityManager, task, model }));
  expect(find('.feed-item').textContent).toContain('Ask @Next door');
  screen.changeElsewhere(eve, { fullname: 'Evelyn' });
  await expect.poll(() => find('.feed-item').textContent).toContain('Ask @Evelyn');
});

test('the history of a board tells its descriptions with the names of people', async () => {
  const { screen, entityManager } = await startTask();
  screen.put('USER', { _id: 'eve', fullname: 'Eve' });
  const value = 'Ask <entity type="USER" id="eve" mention="true">@Invited person</entity>';
  const record = { type: 'UPDATE_PROJECT_DESCRIPTION' as const, text: '', data: { oldValue: null, value } };
  const model = screen.put('TASK_FEED_ITEM', { ...record, user: { _id: 'ben', fullname: 'Ben' } });
  screen.show(new FeedItem({ entityManager, model }));
  expect(textsOf('.feed-text')).toEqual(['Task Board description set to Ask @Eve.']);
});

test("a renaming is the board's only without a task, and names are shown as they were typed", async () => {
  const { screen, entityManager, task } = await startTask();
  const record = {
    type: 'UPDATE_NAME' as const,
    text: 'Renamed.',
    user: { _id: 'gone', fullname: 'Cleo' },
    data: { oldValue: 'A & <b>', value: 'B' },
  };
  screen.show(new FeedItem({ entityManager, model: screen.put('TASK_FEED_ITEM', record) }));
  screen.show(
    new FeedItem({ entityManager, task, model: screen.put('TASK_FEED_ITEM', { ...record, taskId: task.id }) }),
  );
  expect(textsOf('.feed-text')).toEqual(['Changed Task Board title from A & <b> to B.', 'Renamed.']);
  expect(textsOf('.chat-comment-header bdi')).toEqual(['Cleo', 'Cleo']);
});

test.each([
  [['LINK'], 'Added 1 link'],
  [['LINK', 'UPLOAD'], 'Uploaded 2 files'],
])('a comment without words that brings %j reads "%s"', async (types, text) => {
  const file = { filename: 'Plan', url: 'https://example.org/', thumbnailUrl: null, filesize: 1 };
  const attachments = types.map((type) => ({ ...file, _id: type, type, addedBy: 'ann', addedAt: timeOf(1) }));
  const comments = [{ ...commentOf(1), text: '', attachments: types.map((attachmentId) => ({ attachmentId })) }];
  const { screen, open } = await startTask({ comments, attachments });
  open('comment');
  (await screen.call('task-feed-items')).answer(0);
  await expect.poll(() => textsOf('.feed-text')).toEqual([text]);
});

test('the warning of an unsent comment shakes, and a new comment lights up when it had to be scrolled to', async () => {
  await editorCode.load();
  const { screen, context } = await startTask({ comments: upTo(30).map((index) => commentOf(index)) });
  const feed = screen.show(new Feed(context, { feedFilter: 'comments', sidebar: true }));
  feed.el.style.height = '400px';
  (await screen.call('task-feed-items')).answer(0);
  await expect.poll(() => textsOf('.feed-item')).toHaveLength(30);
  const animate = vi.spyOn(Element.prototype, 'animate');
  onTestFinished(() => animate.mockRestore());
  const moved = (): string[] => animate.mock.contexts.map((el) => (el as Element).textContent);
  find('.text-editor').focus();
  await userEvent.keyboard('News');
  feed.warnOfPendingComment();
  expect(moved()).toEqual([expect.stringContaining('Your comment was not sent.')]);
  find('.feed-scroller').scrollTop = -1000;
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => moved()[1]).toContain('News');
});
