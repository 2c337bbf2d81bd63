/*
 * Checks the notifications panel in a real browser, from the drawing of the different kinds to
 * paging, dismissing and what arrives late. A test starts a bare screen, or a shared world whose
 * entities have fixed ids, puts notifications in, opens the panel and reads the page as text.
 * Entries load what they are about after they are drawn, so checks wait for the spinners to go or
 * poll. Where a request matters, the test holds it and answers it by hand, which lets it act
 * between the question and the answer.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { NotificationData, NotificationType } from '../../../shared/protocol/fields/notification';
import { today } from '../../base/date/today';
import { Events } from '../../base/halvoran/events';
import { getEntityXml } from '../../base/i18n/util';
import { hear, textsOf } from '../../base/test_page';
import { startScreen, type TestScreen } from '../../test_screen';
import { aNotification, openPanel, timeOf } from './test_notifications';

/**
 * An entry that slides away is inert but stays in the page until its animation ends. It is left
 * out here, or a dismissed sentence would still be found.
 */
const sentences = (): string[] => textsOf('.notification:not([inert]) > .content > .sentence');
/**
 * The name has to match in full, or "Move" would also find "Move Task". Of several equal buttons
 * the first is pressed, which for "Dismiss notification" is that of the top entry.
 */
const press = (name: string): Promise<void> => page.getByRole('button', { name, exact: true }).first().click();
/**
 * A notification in the form in which a page from the service brings it. The age is in minutes, so
 * a greater one is older, and the id follows from it: record(3) is "n3".
 */
const record = (age: number, dismissed = false): object => ({
  _id: `n${age}`,
  version: 1,
  type: 'PULSE_NEW',
  data: {},
  text: `Number ${age}`,
  timestamp: timeOf(age),
  dismissed,
});

/**
 * Holds an entity for the references that the cases below make by id. Comments and messages all
 * have the text "Said", so one check can tell for every kind whether the words were found.
 */
async function aWorld(): Promise<TestScreen> {
  const screen = await startScreen();
  const members = [screen.user, screen.aUser('Ben')].map(({ id }) => ({
    userId: id,
    addedBy: 'ben',
    addedAt: timeOf(9),
  }));
  const comments = [{ _id: 'c', addedBy: 'ben', addedAt: timeOf(1), text: 'Said', attachments: [], notifiedUsers: [] }];
  screen.aTask({ _id: 'task', projectId: screen.aBoard('PROJECT', { _id: 'board' }).id, comments });
  // The record has no words itself: its data names comment "c", and the text comes from the task
  // that holds that comment. Without the comment in the task there would be nothing to show.
  screen.put('TASK_FEED_ITEM', {
    _id: 'record',
    taskId: 'task',
    projectId: 'board',
    type: 'UPDATE_COMMENTS_ADD',
    data: { value: 'c' },
    user: { _id: 'ben' },
  });
  screen.aBranch(screen.aMap().idea, 'Twig', { _id: 'branch', comments });
  screen.put('PROJECT_BOARD_ITEM', {
    _id: 'element',
    type: 'note',
    projectBoardId: screen.aBoard('PROJECT_BOARD').id,
    comments,
  });
  screen.put('DISCUSSION', { _id: 'chat', type: 'MULTI_USER', members });
  screen.put('DISCUSSION', { _id: 'pulse', type: 'PULSE', members });
  for (const [_id, discussionId] of [
    ['message', 'chat'],
    ['post', 'pulse'],
    ['reply', 'pulse'],
  ] as const) {
    screen.put('DISCUSSION_MESSAGE', { _id, discussionId, createdBy: 'ben', text: 'Said' });
  }
  screen.put('VIDEO_MEETING', { _id: 'meeting', status: 'IN_PROGRESS' });
  return screen;
}

const taskFeedItems = [{ taskFeedItemId: 'record' }];

// The ids "deleted" and "over" name nothing that the world holds, so those cases cover a comment
// and a meeting that can't be had.
test.each<[NotificationType, NotificationData, said: boolean, action: string]>([
  ['TASK', { taskId: 'task', taskFeedItems }, true, 'Plan this'],
  ['MENTION', { taskId: 'task', taskFeedItems }, true, 'Plan this'],
  ['DEPENDANT_TASKS', { projectId: 'board', taskFeedItems }, true, ''],
  ['INBOX_TASK', { taskId: 'task' }, false, 'Move Task'],
  ['DISCUSSION_MENTION', { discussionMessageId: 'message' }, true, 'Go to chat'],
  ['PULSE_MENTION', { discussionMessageId: 'post' }, true, 'Go to Pulse'],
  [
    'PULSE',
    { discussionMessageId: 'reply', replyDiscussionMessageId: 'post', type: 'COMMENT_ADDED' },
    true,
    'Go to Pulse',
  ],
  ['PULSE', { discussionMessageId: 'post' }, false, 'Go to Pulse'],
  ['PAPER_ITEM_MENTION', { paperItemId: 'branch', commentId: 'c' }, true, 'View comments'],
  ['PAPER_ITEM_MENTION', { paperItemId: 'branch', commentId: 'deleted' }, false, ''],
  ['PROJECT_BOARD_ITEM_MENTION', { projectBoardItemId: 'element', commentId: 'c' }, true, 'View comments'],
  ['PAPER_ITEM', { paperItemId: 'branch', type: 'COMMENT_ADDED' }, false, 'View comments'],
  ['CONTACT_INVITE', { inviterUserId: 'ben' }, false, 'View invite'],
  ['PROJECT_TRANSFER_CREATED', { url: '/transfers/1' }, false, 'View Transfer'],
  ['DOCUMENT_TRANSFER_CREATED', { url: '@elsewhere.example' }, false, ''],
  ['PRO_TEAM_INVITE_CREATED', { url: '/team' }, false, 'View Invite'],
  ['EVERNOTE_REAUTH', { url: '/notes' }, false, 'Re-authorize'],
  ['VIDEO_MEETING_STARTED', { videoMeetingId: 'meeting' }, false, 'Open meeting'],
  ['VIDEO_MEETING_STARTED', { videoMeetingId: 'over' }, false, ''],
])('%s %j shows what was said: %s, and offers "%s"', async (type, data, isSaid, action) => {
  const screen = await aWorld();
  aNotification(screen, type, data);
  openPanel(screen);
  // Before the last spinner is gone, a check that expects no words would pass too early, simply
  // because nothing has been loaded yet.
  await expect.poll(() => textsOf('.notification .spinner')).toEqual([]);
  expect(textsOf('.notification .chat-comment-content')).toEqual(isSaid ? ['Said'] : []);
  expect(textsOf('.notification .action')).toEqual([action]);
});

test('an answer without words says what came with it', async () => {
  const screen = await aWorld();
  const answer = { _id: 'file', discussionId: 'pulse', createdBy: 'ben', text: '', data: { attachmentIds: ['plan'] } };
  screen.put('DISCUSSION_MESSAGE', answer);
  aNotification(screen, 'PULSE', { discussionMessageId: 'file', type: 'COMMENT_ADDED' });
  openPanel(screen);
  await expect.poll(() => textsOf('.said-comment p')).toEqual(['Uploaded 1 file']);
});

test('a mention is headed by its task, whose link opens the comments once and closes the panel', async () => {
  const screen = await aWorld();
  // The task's name is written like an image tag. It has to come out as plain text: were it taken
  // for markup, there would be no such words to click on.
  aNotification(
    screen,
    'MENTION',
    { taskId: 'task', taskFeedItems },
    `Ben wrote on ${getEntityXml('TASK', 'task', '<img src=x>')}.`,
  );
  const [opened, hidden] = [hear('controller/load/view'), vi.fn<() => void>()];
  openPanel(screen).on('event:hide', hidden);
  await page.getByText('<img src=x>').click();
  // "Ben wrote on" is gone from the headline because the record below already says who did it.
  // Only the link to the task is left.
  expect(sentences()).toEqual(['<img src=x>']);
  // The whole list of calls is compared, so a click that was handled by the link and once more by
  // something around it would fail here.
  expect(opened.mock.calls).toEqual([
    ['task', { taskId: 'task', editorTabId: 'comment', ensureEntityParentLoaded: true }],
  ]);
  expect(hidden).toHaveBeenCalledOnce();
});

test.each<[NotificationType, NotificationData, opens: unknown]>([
  ['TASK', { taskId: 'task', taskFeedItems }, ['task', { taskId: 'task', editorTabId: 'comment' }]],
  ['PAPER_ITEM_MENTION', { paperItemId: 'branch', commentId: 'c' }, ['paperItem', { paperItemId: 'branch' }]],
  ['PULSE_MENTION', { discussionMessageId: 'post' }, ['pulse', { discussionMessageId: 'post' }]],
])('a click on the words of a %s opens what they belong to, unless one marks them', async (type, data, opens) => {
  const screen = await aWorld();
  aNotification(screen, type, data, `Ben wrote on ${getEntityXml('TASK', 'task', 'Weeding')}.`);
  const [opened, hidden] = [hear('controller/load/view'), vi.fn<() => void>()];
  openPanel(screen).on('event:hide', hidden);
  const words = page.getByText('Said', { exact: true });
  await words.click();
  // Only the fields named in the case are compared; the call may carry further options.
  expect(opened.mock.calls).toMatchObject([opens]);
  expect(hidden).toHaveBeenCalledOnce();

  // A real click would clear the selection before the handler could see it. So the words are
  // marked by script and the event is sent directly, which is how a click looks that ends the
  // marking of text.
  getSelection()?.selectAllChildren(words.element());
  words.element().dispatchEvent(new MouseEvent('click', { bubbles: true }));
  // This is still the one call from the first click.
  expect(opened).toHaveBeenCalledOnce();
});

test('planning a task from the feed makes one its assignee', async () => {
  const screen = await aWorld();
  aNotification(screen, 'TASK', { taskId: 'task' });
  openPanel(screen);
  await press('Plan this');
  await page.getByRole('menuitemradio', { name: 'Now' }).click();
  // Both are read from the held task and not from the page: choosing a zone has to assign the user
  // as well as place the task.
  const task = screen.entityManager.getCollection('TASK').get('task');
  expect([task?.isUserAssigned('ann'), task?.getZones('ann')?.zone]).toEqual([true, 'NOW']);
});

test('moving a task out of the inbox dismisses its notification', async () => {
  const screen = await aWorld();
  const task = screen.aTask({ projectId: screen.aBoard('PROJECT', { type: 'INBOX', name: 'Inbox' }).id });
  const notification = aNotification(screen, 'INBOX_TASK', { taskId: task.id });
  openPanel(screen);
  await press('Move Task');
  await page.getByRole('button', { name: /^Task Board/ }).click();
  await page.getByRole('option', { name: 'Garden' }).first().click();
  await press('Move');
  // No dismiss button was pressed: the move itself has to dismiss the notification.
  expect([task.get('projectId'), notification.isDismissed()]).toEqual(['board', true]);
});

test('"View invite" dismisses and opens the chat, which it begins if need be', async () => {
  const screen = await aWorld();
  const invite = aNotification(screen, 'CONTACT_INVITE', {
    inviterUserId: 'ben',
    numberMessagesReceived: 1,
    numberTasksReceived: 2,
  });
  const opened = hear('people/sidebar/chat/open');
  const { el } = openPanel(screen);
  // A single message is told as "a message", while two tasks are told with their number.
  expect(el.textContent).toContain('They have sent you a message and 2 tasks');
  await press('View invite');
  // The chat is looked up only after the press, which may have begun it. The id that was opened
  // must be the id of this very chat.
  const chat = screen.entityManager.getCollection('DISCUSSION').getOneToOneByUserId(screen.entityManager, 'ben');
  expect([invite.isDismissed(), chat !== undefined, opened.mock.calls]).toEqual([true, true, [[chat?.id]]]);
});

// A 403 says something about the map, so a line tells that access is gone. Status 0 says nothing
// about access, so the sentence has to stand alone.
test.each([
  [403, ['You no longer have access to this Mind Map']],
  [0, []],
])('the sentence stays when its board is answered with %i', async (status, lines) => {
  const screen = await startScreen();
  aNotification(screen, 'PAPER', {
    type: 'MEMBER_REMOVED',
    paperId: 'map',
    sourceUserEntityXml: 'Ben',
    paperEntityXml: getEntityXml('PAPER', 'map', 'Plans'),
  });
  openPanel(screen);
  (await screen.call('/map')).answer(status, {});
  await expect.poll(() => textsOf('.notification .spinner')).toEqual([]);
  expect([sentences(), textsOf('.not-available')]).toEqual([['Ben removed you from Mind Map Plans.'], lines]);
});

test('a board that is gone is not asked for at the next opening, and shows again once it is back', async () => {
  const screen = await startScreen();
  // The dynamic content type makes the entry ask for the present name of the map besides the map
  // itself, hence two requests to answer.
  const paperEntityXml = '<entity type="PAPER" id="lost" dynamiccontenttype="PAPER_NAME">Plans</entity>';
  aNotification(screen, 'PAPER', {
    type: 'MEMBER_REMOVED',
    paperId: 'lost',
    sourceUserEntityXml: 'Ben',
    paperEntityXml,
  });
  const first = openPanel(screen);
  // One asks for the board, the other for its present name.
  for (let call = 0; call < 2; call++) (await screen.call('/lost')).answer(404, {});
  await expect.poll(() => textsOf('.not-available')).toHaveLength(1);
  first.remove();

  // The spy is set after the first opening, so it sees only what the second one asks for. As the
  // first panel has been removed, the knowledge that the map is gone must outlive it.
  const retrieve = vi.spyOn(screen.entityManager, 'retrieveEntity');
  const second = openPanel(screen);
  await expect.poll(() => textsOf('.not-available')).toHaveLength(1);
  expect(retrieve).not.toHaveBeenCalled();
  second.remove();

  // Holding the map again has to outweigh the earlier 404, or the third panel would still call it
  // unavailable.
  screen.put('PAPER', { _id: 'lost', name: 'Plans' });
  openPanel(screen);
  await expect.poll(() => textsOf('.notification .spinner')).toEqual([]);
  expect(textsOf('.not-available')).toEqual([]);
});

test('paging goes on from the oldest that was loaded, also when that has been dismissed', async () => {
  const screen = await startScreen();
  aNotification(screen, 'PRO_TEAM_INVITE_REVOKED', {}, 'First', 1);
  openPanel(screen);
  // One entry doesn't fill the panel, so its end is in view and a page is asked for without
  // scrolling. The request stays open while the entry is dismissed.
  const first = await screen.call('notifications');
  expect(first.url.searchParams.get('lt')).toBe(timeOf(1));
  await press('Dismiss notification');
  // The page brings the older one first. The panel orders by time, so Number 2 stands above Number
  // 3.
  first.answer(200, { notifications: [record(3), record(2)], more: true });
  await expect.poll(sentences).toEqual(['Number 2', 'Number 3']);
  const second = await screen.call('notifications');
  // The mark has moved from one minute back to three, the oldest time in the page, although the
  // notification that set the first mark has left the list.
  expect(second.url.searchParams.get('lt')).toBe(timeOf(3));
  // What a page brings is older, not an arrival: its ids join the list before the notifications
  // are put in, so nothing is announced.
  expect(textsOf('.arrivals')).toEqual(['']);

  await press('Dismiss all');
  await expect.element(page.getByText('No New Notifications!')).toBeVisible();
  // Dismissing all ends the paging of the new ones, so no further page may be asked for.
  expect(screen.calls).toEqual([]);
  // The time sent is that of "First", the latest one held, even though it had been dismissed on
  // its own before.
  expect(screen.sent.at(-1)).toMatchObject({ type: 'DISMISS_ALL_NOTIFICATIONS', data: { timestamp: timeOf(1) } });
});

test('the dismissed list fills the gap above an old one that was dismissed here', async () => {
  const screen = await startScreen();
  screen.changeElsewhere(aNotification(screen, 'PRO_TEAM_INVITE_REVOKED', {}, 'Old', 99), { dismissed: true });
  openPanel(screen);
  await page.getByRole('tab', { name: 'Dismissed' }).click();
  const call = await screen.call('notifications');
  // "Old" is 99 minutes back. Asking only for what is older than that would skip everything in
  // between, such as Number 5.
  expect(call.url.searchParams.get('lt') ?? '').toBe('');
  call.answer(200, { notifications: [record(5, true)], more: false });
  await expect.poll(sentences).toEqual(['Number 5', 'Old']);
});

test('what arrives while the panel is open is announced, and moves no entry until it is asked for', async () => {
  const screen = await aWorld();
  const { entityManager } = screen;
  const about = aNotification(screen, 'TASK', { taskId: 'task', taskFeedItems }, 'Task', 5);
  aNotification(screen, 'PRO_TEAM_INVITE_REVOKED', {}, 'Early', 9);
  openPanel(screen);
  await expect.poll(() => textsOf('.notification .spinner')).toEqual([]);
  const early = page.getByText('Early').element();
  const { top } = early.getBoundingClientRect();
  const arrivals = page.getByRole('status').getByRole('button', { name: 'Show new notifications' });
  const record = entityManager.getCollection('TASK_FEED_ITEM').get('record');
  screen.put('TASK_FEED_ITEM', { ...record?.attributes, _id: 'second' });
  const more = [...taskFeedItems, { taskFeedItemId: 'second' }];
  // The same notification comes again with a later time, from five minutes back to one, and with a
  // second record. By its new time alone it need not move, but the second record would make it
  // taller and push "Early" down.
  screen.changeElsewhere(about, { timestamp: timeOf(1), data: { taskId: 'task', taskFeedItems: more } });
  await expect.element(arrivals).toBeVisible();
  // Until the news is asked for, just the first record is drawn and "Early" stands exactly where
  // it stood.
  expect([textsOf('.feed-item').length, early.getBoundingClientRect().top]).toEqual([1, top]);
  // This presses the top entry, the one with unseen news. It leaves the list but must not count as
  // dismissed, since its second record has not been shown.
  await press('Dismiss notification');
  await expect.poll(sentences).toEqual(['Early']);
  expect(about.isDismissed()).toBe(false);
  await arrivals.click();
  // The entry that was put aside is back with both records, and with nothing left to announce the
  // button is gone.
  expect([textsOf('.notification:not([inert]) .feed-item').length, arrivals.query()]).toEqual([2, null]);

  aNotification(screen, 'PRO_TEAM_INVITE_REVOKED', {}, 'Late');
  await expect.element(arrivals).toBeVisible();
  expect(sentences()).not.toContain('Late');
  await arrivals.click();
  expect(sentences()[0]).toBe('Late');
});

test('after midnight an open panel calls the day before by its name', async () => {
  // Registered before the clock is changed, so the real one comes back even when a check below
  // fails.
  onTestFinished(() => void vi.useRealTimers());
  // Without fake timers switched on, this changes only the date. Timers run on as usual, and
  // polling still works.
  vi.setSystemTime(timeOf(0));
  const screen = await startScreen();
  aNotification(screen, 'PRO_TEAM_INVITE_REVOKED');
  openPanel(screen);
  // Just the first word is compared, which leaves the time of day out of it.
  const day = (): string | undefined => textsOf('.notification time')[0]?.split(' ')[0];
  await expect.poll(day).toBe('Today');
  // Minus 1,440 minutes is one day ahead. Changing the date triggers nothing by itself, so the
  // event for the new day is sent by hand.
  vi.setSystemTime(timeOf(-24 * 60));
  Events.trigger('day:changed', today());
  await expect.poll(day).toBe('Yesterday');
});
