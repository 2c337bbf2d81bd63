import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { updatePatch } from '../../../shared/derive/change';
import { toInstant } from '../../../shared/days';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { serverNow } from '../../base/server_time/server_time';
import { linkDraft } from '../attachment/sources';
import { aFile, drop, holdUploads, paste } from '../attachment/test_uploads';
import { EntityFiles } from '../entity/attachments/files';
import { AttachmentsList } from './attachments/attachments_list';
import { Chat } from './chat';
import { DiscussionInput } from './chat_input';
import { aChat, aFrame, beginAt, click, recordOf, recordsOf, startChats, textsIn, timeAt } from './test_chat';

async function aWindow({ count = 0, more = false, isAnswered = true, seen = -1 } = {}) {
  const { screen, store } = await startChats();
  beginAt(100);
  const model = aChat(screen, ['ben', 'cleo']);
  if (seen >= 0) screen.user.setLastSeenDiscussionMessageCreatedAt(store, model.id, timeAt(seen));
  const chat = screen.show(new Chat({ entityManager: store, model }));
  const { el } = chat;
  Events.trigger('app:visibility', true);
  const answer = async (discussionMessages: object[], hasMore = false): Promise<URLSearchParams> => {
    const call = await screen.call('discussion-messages');
    call.answer(200, { discussionMessages, more: hasMore });
    return call.url.searchParams;
  };
  if (isAnswered) {
    await answer(recordsOf(model, 100 - count, 100), more);
    await vi.waitUntil(() => !el.querySelector('.is-loading'));
  }
  const write = async (keys: string): Promise<void> => {
    el.querySelector<HTMLElement>('.composer-zone .text-editor')?.focus();
    await userEvent.keyboard(keys);
  };
  const arrive = (minute: number, createdBy = 'ben') =>
    screen.put('DISCUSSION_MESSAGE', recordOf(model, minute, { createdBy }));
  const seenAt = (): string => screen.user.getLastSeenDiscussionMessageCreatedAt(model.id);
  const wrapper = el.querySelector('.history-wrapper') ?? el;
  return { screen, store, model, chat, el, wrapper, answer, write, arrive, seenAt };
}

test('a text is sent with its files, and waits in the input for as long as one is on its way', async () => {
  const { screen, store, model, el, write } = await aWindow();
  const nextUpload = holdUploads(screen);
  drop(el.querySelector('.composer-zone'), aFile('plan.txt'));
  const upload = await nextUpload();
  await write('Bring the saw?{Enter}');
  expect([textsIn(el), textsIn(el, '.text-editor')]).toEqual([[], ['Bring the saw?']]);
  upload.end();
  await expect.poll(() => el.querySelector('.input-send:enabled')).not.toBeNull();
  await write('{Enter}');
  const [file] = model.get('attachments');
  const message = model.getLastDiscussionMessage(store);
  expect(message?.attributes).toMatchObject({ cleanText: 'Bring the saw?', data: { attachmentIds: [file?._id] } });
  expect(file).toMatchObject({ filename: 'plan.txt', discussionMessageId: message?.id });
  expect(textsIn(el, '.own-message .message-file bdi')).toEqual(['plan.txt']);

  store.updateEntity({ entity: model, patches: [updatePatch('attachments', [])] });
  await expect.poll(() => textsIn(el, '.deleted-attachments')).toEqual(['1 attachment has been deleted']);
});

test('whoever looks into another chat finds text and files in the input again', async () => {
  const { screen, store, model, chat, el, write } = await aWindow();
  const nextUpload = holdUploads(screen);
  drop(el.querySelector('.composer-zone'), aFile('plan.txt'));
  (await nextUpload()).end();
  await write('Bring the saw?');
  chat.remove();
  const again = screen.show(new Chat({ entityManager: store, model })).el;
  expect([textsIn(again, '.text-editor'), textsIn(again, '.pending-attachments bdi')]).toEqual([
    ['Bring the saw?'],
    ['plan.txt'],
  ]);
});

test('a message keeps its lines, their indentation and all blanks', async () => {
  const { screen, model, el, write } = await aWindow();
  const shown = () => [...el.querySelectorAll<HTMLElement>('.discussion-message-content')].map((it) => it.innerText);
  const text = 'for each guest:\n    2  rolls\n\n    1  apple';
  screen.put('DISCUSSION_MESSAGE', recordOf(model, 1, { createdBy: 'ben', text }));
  await expect.poll(shown).toEqual([text]);
  await write('{Shift>}{Enter}{/Shift}    2  rolls{Shift>}{Enter}{/Shift}    1  apple {Enter}');
  await expect.poll(shown).toEqual([text, '    2  rolls\n    1  apple']);
});

test('any file can be pasted, and goes in the order in which files and links came', async () => {
  const { screen, store } = await startChats();
  const model = aChat(screen, ['ben', 'cleo']);
  const input = screen.show(new DiscussionInput({ entityManager: store, model }));
  const nextUpload = holdUploads(screen);
  input.pending.addDrafts([linkDraft({ name: 'elm.example', url: 'http://elm.example' })]);
  paste(input.el.querySelector('.text-editor'), [aFile('plan.pdf')]);
  (await nextUpload()).end();
  await expect.poll(() => input.el.querySelector('.input-send:enabled')).not.toBeNull();
  click(input.el, '.input-send');
  expect(model.get('attachments').map(({ filename }) => filename)).toEqual(['elm.example', 'plan.pdf']);
});

test.each([
  ['is taken out of the chat', { members: [] }, /no longer have the right.*You wrote:The saw/],
  ['loses the chat', { deleted: true }, /has been deleted.*You wrote:The saw/],
])('whoever %s while typing gets the words back', async (_way, change, reason) => {
  const { screen, model, write } = await aWindow();
  await write('The saw');
  screen.changeElsewhere(model, change);
  const notice = page.getByRole('alertdialog');
  await expect.element(notice).toHaveTextContent(reason);
  await notice.getByRole('button', { name: 'Ok' }).click();
});

test('what is sent within the pause stays in the input', async () => {
  const { el, write } = await aWindow();
  const now = vi.spyOn(performance, 'now').mockReturnValue(1000);
  onTestFinished(() => now.mockRestore());
  await write('One{Enter}Two{Enter}');
  expect([textsIn(el), textsIn(el, '.text-editor')]).toEqual([['One'], ['Two']]);
  now.mockReturnValue(1300);
  await write('{Enter}');
  expect(textsIn(el).toSorted()).toEqual(['One', 'Two']);
});

test('the arrow up edits one’s own last message; those of others have no such tools', async () => {
  const { el, write, arrive } = await aWindow();
  const own = arrive(101, 'ann');
  arrive(102);
  await write('{ArrowUp}');
  await expect.poll(() => document.activeElement?.closest('.is-editing')).toBeTruthy();
  await userEvent.keyboard('{End}!{Enter}');
  expect([own.get('text'), own.get('cleanText')]).toEqual(['Message 101!', 'Message 101!']);
  await userEvent.hover(el.querySelector('[data-id="message-102"]') ?? el);
  await vi.waitFor(() => {
    const tools = ['.toggle-vote', '.message-tools .icon-delete'].map((name) => el.querySelectorAll(name).length);
    expect(tools).toEqual([1, 0]);
  });
});

test('older pages come in without moving what one reads, until the beginning is reached', async () => {
  const { el, wrapper, model, answer } = await aWindow({ count: 50, more: true });
  await aFrame();
  wrapper.scrollTop = 0;
  const topOf = () => el.querySelector('[data-id="message-52"]')?.getBoundingClientRect().top;
  const before = topOf();
  expect((await answer(recordsOf(model, 20, 50))).get('lt')).toBe(timeAt(50));
  await expect.poll(() => textsIn(el)).toHaveLength(80);
  await expect.poll(topOf).toBeCloseTo(before ?? 0, 0);
  expect(textsIn(el, '.marker-message')).toEqual(['This is the start of the discussion']);
});

test('without a connection it says so and shows what is held; the rest comes with the network', async () => {
  const { screen, el, model, answer, write } = await aWindow({ isAnswered: false });
  (await screen.call('discussion-messages')).answer(0);
  await expect.poll(() => el.textContent).toContain('Your chat is currently offline.');
  await write('Anybody?{Enter}');
  Events.trigger('app:network', 'online');
  await answer(recordsOf(model, 0, 1));
  await expect.poll(() => textsIn(el)).toEqual(['Message 0', 'Anybody?']);
});

test('a search shows hits and their context, and leaves no gaps in the history', async () => {
  const { screen, el, model, answer, arrive } = await aWindow({ count: 50, more: true });
  click(el, '.toggle-search');
  await userEvent.keyboard('message 1{Enter}');
  expect((await answer([recordOf(model, 10)])).get('search')).toBe('message 1');
  await expect.poll(() => textsIn(el)).toEqual(['Message 10']);
  arrive(200);
  click(el, '.extend-search');
  expect((await answer([recordOf(model, 9)], true)).get('limit')).toBe('3');
  await answer([recordOf(model, 11)]);
  await expect.poll(() => textsIn(el)).toEqual(['Message 9', 'Message 10', 'Message 11']);
  expect(textsIn(el, '.extend-search')).toEqual(['Show earlier messages']);

  click(el, '.toggle-search');
  await expect.poll(() => textsIn(el).at(-1)).toBe('Message 200');
  expect([model.lastDiscussionMessageCreatedAt, textsIn(el).includes('Message 10'), screen.calls.length]).toEqual([
    timeAt(50),
    false,
    0,
  ]);
});

test('the line stands before the first new message, and goes when one writes', async () => {
  const { el, write } = await aWindow({ count: 5, seen: 97 });
  expect(textsIn(el, '.unread-marker')).toEqual(['2 new messages']);
  expect(el.querySelector('.unread-marker + li')?.getAttribute('data-id')).toBe('message-98');
  await write('Read{Enter}');
  expect(textsIn(el, '.unread-marker')).toEqual([]);
});

test('the line goes up with the older pages to the first new message, and on when that is deleted', async () => {
  const { screen, store, el, wrapper, model, answer } = await aWindow({ count: 50, more: true, seen: 20 });
  expect(textsIn(el, '.unread-marker')).toEqual(['50 new messages']);
  await aFrame();
  wrapper.scrollTop = 0;
  await answer(recordsOf(model, 10, 50));
  await expect.poll(() => textsIn(el, '.unread-marker')).toEqual(['79 new messages']);
  expect(el.querySelector('.unread-marker + li')?.getAttribute('data-id')).toBe('message-21');
  // By then all of them may count as read.
  screen.user.setLastSeenDiscussionMessageCreatedAt(store, model.id, timeAt(99));
  const first = store.getCollection('DISCUSSION_MESSAGE').get('message-21');
  if (first) screen.changeElsewhere(first, { deleted: true });
  await expect.poll(() => textsIn(el, '.unread-marker')).toEqual(['78 new messages']);
});

test('messages count as read a second after the last, never out of focus, and when the focus is back', async () => {
  const { el, arrive, seenAt } = await aWindow({ count: 1, seen: 99 });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  arrive(100);
  await vi.advanceTimersByTimeAsync(900);
  arrive(101);
  await vi.advanceTimersByTimeAsync(900);
  expect(seenAt()).toBe(timeAt(99));
  await vi.advanceTimersByTimeAsync(100);
  expect([seenAt(), textsIn(el, '.unread-marker')]).toEqual([timeAt(101), []]);

  Events.trigger('app:visibility', false);
  arrive(102);
  arrive(103);
  await vi.advanceTimersByTimeAsync(5000);
  expect(seenAt()).toBe(timeAt(101));
  expect(textsIn(el, '.unread-marker')).toEqual(['2 new messages', expect.stringContaining('2 messages since')]);
  Events.trigger('app:visibility', true);
  await vi.advanceTimersByTimeAsync(1000);
  expect(seenAt()).toBe(timeAt(103));
});

test('what slips in above other messages is marked until one has come by, also for whoever looks on', async () => {
  const { el, wrapper, screen, model, arrive, seenAt } = await aWindow({ count: 60, seen: 99 });
  await aFrame();
  arrive(110, 'ann');
  await expect.poll(() => textsIn(el).at(-1)).toBe('Message 110');
  expect(textsIn(el, '.unread-marker')).toEqual([]);
  beginAt(111);
  arrive(105);
  await expect.poll(() => el.querySelector('.unread-marker + li')?.getAttribute('data-id')).toBe('message-105');
  await expect.poll(seenAt).toBe(timeAt(110));

  const late = { _id: 'late', arrivedAt: timeAt(120) };
  screen.put('DISCUSSION_MESSAGE', { ...recordOf(model, 50), ...late });
  await expect
    .poll(() => textsIn(el, '.floating .marker-message'))
    .toEqual([expect.stringMatching(/^1 message since/)]);
  await expect.poll(seenAt).toBe(timeAt(120));
  click(el, '.floating .marker-message');
  const topOf = (of: Element | null): number => of?.getBoundingClientRect().top ?? 0;
  await expect.poll(() => topOf(el.querySelector('.unread-marker + [data-id=late]'))).toBeGreaterThan(topOf(wrapper));
  expect(el.querySelector('.floating')).toBeNull();
});

test.each([
  ['at the same moment, however slow the lines are', 10, false],
  ['without a connection', 60, true],
])('what others write is marked for whoever looks on only if it had to wait: %s', async (_, secondsAgo, isMarked) => {
  const { el, screen, model, write } = await aWindow({ count: 1, seen: 99 });
  const arrive = async (id: string): Promise<void> => {
    const createdAt = toInstant(Date.parse(serverNow()) - secondsAgo * 1000);
    screen.put('DISCUSSION_MESSAGE', { ...recordOf(model, 101, { text: id }), _id: id, createdAt });
    await expect.poll(() => textsIn(el)).toContain(id);
    expect(el.querySelector('.unread-marker') !== null).toBe(isMarked);
  };
  beginAt(110);
  await arrive('Below the others');
  await write('Coming?{Enter}');
  await arrive('Above the answer');
});

test('what came late is there when the chat opens, however far above the newest page', async () => {
  const { screen, store } = await startChats();
  const model = aChat(screen, ['ben', 'cleo']);
  screen.user.setLastSeenDiscussionMessageCreatedAt(store, model.id, timeAt(99));
  screen.put('DISCUSSION_MESSAGE', recordOf(model, 5, { arrivedAt: timeAt(100) }));
  const { el } = screen.show(new Chat({ entityManager: store, model }));
  Events.trigger('app:visibility', true);
  const answer = async (from: number, to: number): Promise<void> => {
    const call = await screen.call('discussion-messages');
    call.answer(200, { discussionMessages: recordsOf(model, from, to), more: true });
  };
  await answer(50, 100);
  await expect.poll(() => textsIn(el)).toHaveLength(51);
  await vi.waitFor(() => click(el, '.floating .marker-message'));
  await answer(6, 50);
  await expect.poll(() => textsIn(el)).toHaveLength(95);
  const late = el.querySelector('.unread-marker + [data-id=message-5]');
  const [wrapper, row] = [el.querySelector('.history-wrapper'), late].map((it) => it?.getBoundingClientRect());
  expect(row && wrapper && row.top > wrapper.top && row.bottom < wrapper.bottom).toBe(true);
});

test('one’s own words move the time last seen only once the service has them', async () => {
  const { model, store, screen, write, seenAt } = await aWindow({ count: 1, seen: 99 });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  await write('From the train{Enter}');
  await vi.advanceTimersByTimeAsync(5000);
  expect(seenAt()).toBe(timeAt(99));
  const own = model.getLastDiscussionMessage(store)?.attributes;
  screen.put('DISCUSSION_MESSAGE', { ...own });
  screen.changeElsewhere(model, { lastDiscussionMessageCreatedAt: own?.createdAt ?? null });
  await vi.advanceTimersByTimeAsync(1000);
  expect(seenAt()).toBe(own?.createdAt);
});

test('who reads further up is not moved by a new message, but told of it', async () => {
  const { el, wrapper, arrive } = await aWindow({ count: 50, seen: 99 });
  await aFrame();
  wrapper.scrollTop = 400;
  await aFrame();
  arrive(100);
  await aFrame();
  expect(wrapper.scrollTop).toBe(400);
  click(el, '.floating .marker-message');
  await expect.poll(() => wrapper.scrollHeight - wrapper.clientHeight - wrapper.scrollTop).toBeLessThan(2);
});

test.each([
  [60, 1],
  [1100, 2],
])(
  'the sign for %i new messages leads to the first in %i steps, also where that is not drawn yet',
  async (count, steps) => {
    const { screen, store, chat, model } = await aWindow({ count: 1 });
    chat.remove();
    for (const record of recordsOf(model, 100, 100 + count)) screen.put('DISCUSSION_MESSAGE', record);
    const { el } = screen.show(new Chat({ entityManager: store, model }));
    for (let step = 0; step < steps; step++) {
      expect(el.querySelector('.unread-marker:not(.floating)')).toBeNull();
      await vi.waitFor(() => click(el, '.floating .marker-message'));
    }
    expect(el.querySelector('.unread-marker + li')?.getAttribute('data-id')).toBe('message-100');
  },
);

test('on a board that may only be read one can still take back one’s vote', async () => {
  const { screen, store, ben } = await startChats();
  const board = screen.aBoard('PROJECT', {}, { role: 'READ_ONLY', members: [ben] });
  const model = screen.put('DISCUSSION', { type: 'PROJECT', parentId: board.id });
  const reactions = [{ addedBy: 'ann', emoji: '\u{1F44D}', addedAt: timeAt(0) }];
  const { el } = screen.show(new Chat({ entityManager: store, model }));
  (await screen.call('discussion-messages')).answer(200, {
    discussionMessages: [recordOf(model, 0, { reactions })],
    more: false,
  });
  await userEvent.hover(await vi.waitUntil(() => el.querySelector('.discussion-window-message')));
  expect([
    el.querySelector('.message-tools .icon-smile'),
    el.querySelectorAll('.read-only .text-editor').length,
  ]).toEqual([null, 1]);
  click(el, '.toggle-vote');
  await expect.poll(() => el.querySelector('.toggle-vote')).toBeNull();
  expect(model.getLastDiscussionMessage(store)?.get('reactions')).toEqual([]);
});

test('who may only read a chat hears so before they choose a file or draw a sketch for it', async () => {
  const { screen, store: entityManager, ben } = await startChats();
  const board = screen.aBoard('PROJECT', {}, { role: 'READ_ONLY', members: [ben] });
  const model = screen.put('DISCUSSION', { type: 'PROJECT', parentId: board.id });
  const { el } = screen.show(new AttachmentsList({ entityManager, model }));
  const told = vi.spyOn(Alert, 'warn').mockImplementation(() => {});
  onTestFinished(() => told.mockRestore());
  click(el, '.add-attachment');
  const reason = ['You can read this chat, but not write in it'];
  expect([told.mock.calls, document.querySelector('.menu-item'), el.querySelector('.link')]).toEqual([
    [reason],
    null,
    null,
  ]);
  // The right has gone while they drew: the sheet stays.
  const isStored = vi.fn();
  EntityFiles.of(entityManager, model).addFiles([aFile('sketch.png')], 'SKETCH', isStored);
  expect([told.mock.calls, isStored.mock.calls]).toEqual([[reason, reason], [[false]]]);
  const input = screen.show(new DiscussionInput({ entityManager, model }));
  drop(input.el, aFile('plan.pdf'));
  expect([told.mock.calls.length, input.hasPending]).toEqual([3, false]);
});
