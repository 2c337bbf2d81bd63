/*
 * Tests the menu sidebar in a real browser, because arrows, popups and dialogs depend on layout
 * and focus. Each test puts a menu on a fresh screen through showMenu, acts on it by class name or
 * by role, and reads the page or the events it triggers. Where the menu draws or measures later
 * than the call, the tests poll instead of looking once.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Events } from '../../base/halvoran/events';
import { videos } from '../../base/video/util';
import { type ScreenOptions, startScreen } from '../../test_screen';
import type { Guide } from '../onboarding/guide';
import { MenuSidebar } from './sidebar';

/**
 * The viewport is set before the screen starts, so the first measuring already sees the wanted
 * height. The width is fixed by hand to that of a narrow drawer.
 */
async function showMenu(options: ScreenOptions = {}, height = 700, guides: Guide[] = []): Promise<MenuSidebar> {
  await page.viewport(900, height);
  const screen = await startScreen(options);
  screen.el.style.width = '208px';
  return screen.show(
    new MenuSidebar({ entityManager: screen.entityManager, openSettings: () => undefined, listGuides: () => guides }),
  );
}
/**
 * Null for no match, which lets a test state that something is absent.
 */
const find = (selector: string): HTMLButtonElement | null => document.querySelector(selector);

test('the menu offers what the account keeps, and closes before it leads there', async () => {
  const menu = await showMenu({
    user: { legacyFeatures: ['SCHEDULE'], team: { size: 10, members: [{ userId: 'ann' }] } },
  });
  // One member in a team of 10 reads 1/10. The account has SCHEDULE but not URGENCY_LISTS, so the
  // button for urgency lists is missing.
  expect([find('.btn-urgency'), find('.team-members-count')?.textContent]).toEqual([null, '1/10']);
  // Both events write to one array, so the comparison also proves their order.
  const told: string[] = [];
  menu.listenTo(Events, 'menu/sidebar/close', () => told.push('close'));
  menu.listenTo(Events, 'controller/load/view', (typeId) => told.push(typeId));
  find('.btn-calendar')?.click();
  expect(told).toEqual(['close', 'overview-calendar']);
  // 'archive' belongs to the home, so the Home entry is the one marked.
  menu.setCurrentContent('archive');
  await expect.poll(() => find('.nav-item.active')?.textContent.trim()).toBe('Home');
});

test('whoever has left the home by the menu finds it open there again', async () => {
  const menu = await showMenu();
  const opened = vi.fn();
  menu.listenTo(Events, 'menu/sidebar/open', opened);
  menu.setCurrentContent('all');
  // The first click leaves the home and notes that the menu is owed there; the second starts from
  // the planner and must not wipe that out.
  for (const place of ['planner', 'user-groups']) {
    find(`.btn-${place}`)?.click();
    menu.setCurrentContent(place);
  }
  expect(opened).not.toHaveBeenCalled();
  menu.setCurrentContent('all');
  // This time the home is left without the menu, so coming back must not open it a second time.
  menu.setCurrentContent('project');
  menu.setCurrentContent('all');
  expect(opened).toHaveBeenCalledOnce();
});

test('a list that is too long gets arrows, each of which rests at its end', async () => {
  await showMenu({}, 400);
  const disabled = (): unknown[] => ['up', 'down'].map((way) => find(`.sidebar-menu-scroll-${way}`)?.disabled);
  await expect.poll(disabled).toEqual([true, false]);
  // Far beyond the end; the browser stops at the last possible place, where only the way up is
  // left.
  find('.sidebar-menu-content-list')?.scrollTo({ top: 1000, behavior: 'instant' });
  await expect.poll(disabled).toEqual([false, true]);
  await page.viewport(900, 800);
  // With enough room neither arrow is drawn, so there is no button to ask: undefined, not false.
  await expect.poll(disabled).toEqual([undefined, undefined]);
});

test('help starts a guide of the open screen once it has closed, and says where the others are found', async () => {
  // The expectation runs inside the mock: if help were still open, it would throw and the result
  // would be recorded as 'throw'. That is why the test ends by asking for 'return'.
  const start = vi.fn(() => expect(document.querySelector('#modal-help')).toBeNull());
  await showMenu({}, 700, [
    { label: 'Canvas', place: 'Task Boards, Canvas', start },
    { label: 'My Planner', place: 'Menu, My Planner' },
  ]);
  await page.getByRole('button', { name: 'Help' }).click();
  await page.getByRole('menuitem', { name: 'Help & tutorials' }).click();
  await expect.element(page.getByText('Menu, My Planner')).toBeVisible();
  await page.getByRole('button', { name: 'Canvas' }).click();
  await expect.poll(() => start.mock.results).toMatchObject([{ type: 'return' }]);
});

test('help plays a video and comes back after it; a subject without videos says so', async () => {
  const picture = '/images/icons/video-play-icon.svg';
  // The videos are shared by the whole module, so the entry is taken out again when the test
  // finishes, even if it fails.
  videos.chat = {
    embedUrl: 'about:blank',
    videoUrl: '#',
    thumbUrl: picture,
    smallThumbUrl: picture,
    caption: 'Chatting',
    tracking: 'Chat',
  };
  onTestFinished(() => {
    delete videos.chat;
  });
  await showMenu();
  await page.getByRole('button', { name: 'Help' }).click();
  await page.getByRole('menuitem', { name: 'Help & tutorials' }).click();
  await page.getByRole('tab', { name: 'Mind maps' }).click();
  await expect.element(page.getByText('There are no videos on this subject yet.')).toBeVisible();
  await page.getByRole('tab', { name: 'Popular' }).click();
  await page.getByText('Chatting').click();
  // Help stays in the page behind the video, marked by a class that goes when the video closes.
  expect(find('.stands-back #modal-help')).not.toBeNull();
  find('.video-popup .close-button')?.click();
  expect(find('.stands-back')).toBeNull();
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => document.body.classList.contains('modal-open-blurred')).toBe(false);
});
