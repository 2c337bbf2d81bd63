import { html, type TemplateResult } from 'lit-html';
import { expect, test, vi } from 'vitest';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { setClock } from '../../base/test_page';
import { startScreen, type TestScreen } from '../../test_screen';
import { aChat, recordOf } from '../chat/test_chat';
import { Breadcrumbs, folderItems } from './breadcrumbs';
import { Header } from './header';
import { type HeaderPanelEvents, type HeaderPanels, headerPanels } from './panels';

const showHeader = (screen: TestScreen, given: Partial<HeaderPanels> = {}): Header => {
  const panels = { ...headerPanels, ...given };
  const appView = { regions: { subHeader: document.createElement('div') } };
  return screen.show(new Header({ appView, entityManager: screen.entityManager, panels }));
};
const textOf = (selector: string): string | undefined => document.querySelector(selector)?.textContent.trim();

class Panel extends View<HeaderPanelEvents> {
  protected override template(): TemplateResult {
    return html`<p class="news">All is quiet</p>`;
  }
}

test('whoever asks for the navigation mode gets one dialog, which goes when it is closed', async () => {
  const header = showHeader(await startScreen());
  const dialogs = (): NodeListOf<HTMLElement> => document.querySelectorAll('#modal-navigation-mode');
  Events.trigger('navigation-mode:show');
  Events.trigger('navigation-mode:show');
  expect(dialogs()).toHaveLength(1);
  dialogs()[0]?.querySelector<HTMLElement>('.close')?.click();
  await vi.waitFor(() => expect(header.hasView('navigation-settings')).toBe(false));
  expect(dialogs()).toHaveLength(0);
});

test('the bell counts the news, opens once however often it is asked to, and closes when its panel says so', async () => {
  const screen = await startScreen();
  const made: Panel[] = [];
  showHeader(screen, { notifications: () => (made[made.length] = new Panel()) });
  expect(textOf('#header-notifications')).toBe('');
  screen.entityManager.getCollection('NOTIFICATION').setUndismissedCount(12);
  await expect.poll(() => textOf('#header-notifications')).toBe('12');

  Events.trigger('menu/notifications/open');
  await expect.poll(() => textOf('.news')).toBe('All is quiet');
  Events.trigger('menu/notifications/open');
  made[0]?.trigger('event:hide');
  expect(made.map(({ isRemoved }) => isRemoved)).toEqual([true]);
  expect(document.querySelector('.header-drop-down')).toBeNull();
});

test('the search keeps what was chosen in it from one opening to the next', async () => {
  const header = showHeader(await startScreen());
  const toggle = (): void => document.querySelector<HTMLElement>('#header-search')?.click();
  const tab = (id: string): HTMLElement | null => document.querySelector(`.search-panel [data-id="${id}"]`);
  toggle();
  await expect.poll(() => tab('PAPER_ITEM')).not.toBeNull();
  tab('PAPER_ITEM')?.click();
  toggle();
  await expect.poll(() => tab('PAPER_ITEM')).toBeNull();
  toggle();
  await expect.poll(() => tab('PAPER_ITEM')?.ariaSelected).toBe('true');
  header.remove();
  expect(tab('PAPER_ITEM')).toBeNull();
});

test("the pulse reminds whoever hasn't written today, and a reply doesn't count", async () => {
  setClock('2026-05-06T12:00');
  const screen = await startScreen();
  const ben = screen.aUser('Ben');
  screen.changeElsewhere(screen.user, { contacts: [{ userId: ben.id, status: 'CURRENT' }] });
  showHeader(screen);
  const isReminded = (): boolean => document.querySelector('#header-pulse .badge') !== null;
  expect(isReminded()).toBe(false);

  const members = ['ann', 'ben'].map((userId) => ({ userId, addedBy: 'ann', addedAt: '2024-05-01T00:00:00.000Z' }));
  const pulse = screen.put('DISCUSSION', { type: 'PULSE', members });
  const call = await screen.call('discussion-messages');
  expect(call.url.search).toContain('ann');
  const message = { discussionId: pulse.id, createdBy: 'ann', createdAt: new Date().toISOString() };
  screen.put('DISCUSSION_MESSAGE', { ...message, replyDiscussionMessageId: 'other' });
  await expect.poll(isReminded).toBe(true);
  screen.put('DISCUSSION_MESSAGE', message);
  await expect.poll(isReminded).toBe(false);
});

test('a trail leads from home through the folder to the board, with names as text', async () => {
  const screen = await startScreen();
  const folder = screen.put('FOLDER', { name: '<b>R&D</b>' });
  const trail = screen.show(new Breadcrumbs({ items: [...folderItems(folder), { label: 'Garden' }] }));
  const labels = [...trail.el.querySelectorAll<HTMLElement>('.breadcrumb-label')];
  expect(labels.map(({ textContent }) => textContent)).toEqual(['Home', '<b>R&D</b>', 'Garden']);
  expect(trail.el.querySelectorAll('.breadcrumb-separator')).toHaveLength(2);
  const asked: unknown[] = [];
  trail.listenTo(Events, 'controller/load/view', (...content) => asked.push(content));
  for (const label of labels) label.click();
  expect(asked).toEqual([['all'], ['folder', { folderId: folder.id }]]);
});

test('an unread message marks the menu, but none from somebody who is hidden: nobody would find it', async () => {
  const screen = await startScreen();
  const ben = { userId: screen.aUser('Ben').id, status: 'CURRENT' as const };
  screen.changeElsewhere(screen.user, { contacts: [{ ...ben, lastInteractedAt: '2024-05-01T00:00:00.000Z' }] });
  screen.put('DISCUSSION_MESSAGE', recordOf(aChat(screen, [ben.userId]), 1));
  showHeader(screen);
  const isMarked = (): boolean => document.querySelector('.unseen-updates') !== null;
  await expect.poll(isMarked).toBe(true);
  screen.changeElsewhere(screen.user, { contacts: [{ ...ben, hidden: true }] });
  await expect.poll(isMarked).toBe(false);
});
