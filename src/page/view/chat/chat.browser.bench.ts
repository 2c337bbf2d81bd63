import { expect, test, vi } from 'vitest';
import { medianMs, report } from '../../../../tools/bench/figure';
import { PeopleSidebar } from './sidebar';
import { aChat, aFrame, recordsOf, startChats, timeAt } from './test_chat';

test('300 chats and 5,000 tasks, one chat of 10,000 messages', async () => {
  const { screen, store } = await startChats();
  const userIds = Array.from({ length: 299 }, (_, at) => screen.aUser(`Person${at}`).id);
  screen.changeElsewhere(screen.user, { contacts: userIds.map((userId) => ({ userId, status: 'CURRENT' })) });
  for (const [at, userId] of userIds.entries()) {
    screen.put('DISCUSSION_MESSAGE', {
      discussionId: aChat(screen, [userId]).id,
      createdBy: userId,
      text: `Hello ${at}`,
    });
  }
  for (let at = 0; at < 5000; at++) {
    screen.aTask({ assigned: [{ userId: userIds[at % 299] ?? '', byUserId: 'ann', addedAt: timeAt(at) }] });
  }
  const long = aChat(screen, ['ben', 'cleo']);
  store.loadEntities({ data: { discussionMessages: recordsOf(long, 0, 10_000) as never } });
  store.setDiscussionLoaded(long, timeAt(0), false);

  const list = await medianMs(5, async () => {
    const sidebar = screen.show(new PeopleSidebar({ entityManager: store }));
    sidebar.openSidebar();
    await aFrame();
    expect(sidebar.el.querySelector('.task-counter')).not.toBeNull();
    sidebar.remove();
  });
  report({ name: 'chat: open the list of 300', value: list, unit: 'ms', limit: 150 });

  const sidebar = screen.show(new PeopleSidebar({ entityManager: store }));
  const chat = await medianMs(5, async () => {
    sidebar.closeSidebar();
    sidebar.selectDiscussion(long.id);
    await aFrame();
    expect(sidebar.el.querySelector('.history')?.textContent).toContain('Message 9999');
  });
  report({ name: 'chat: open one of 10,000 messages', value: chat, unit: 'ms', limit: 150 });

  const wrapper = sidebar.el.querySelector('.history-wrapper') ?? sidebar.el;
  let moved = 0;
  for (let page = 0; page < 20; page++) {
    wrapper.scrollTop = 0;
    const rows = wrapper.querySelectorAll('.history-message');
    const before = rows[2]?.getBoundingClientRect().top ?? 0;
    await vi.waitUntil(() => wrapper.querySelectorAll('.history-message').length > rows.length);
    moved = Math.max(moved, Math.abs((rows[2]?.getBoundingClientRect().top ?? 0) - before));
  }
  report({ name: 'chat: the most that 20 pages move what one reads', value: moved, unit: 'px', limit: 1 });
}, 120_000);
