/*
 * Runs the popups in a real browser, together with the navigation mode and the video prompt. Most
 * popup tests go through answer(), which draws a popup, presses one control and waits for
 * "view:closed". What leaves the page is caught by two shared mocks: opened takes the addresses
 * given to the host, recorded takes the actions sent to web analytics. Both are emptied after each
 * test, since the tests compare their complete lists of calls.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Events } from '../../../base/halvoran/events';
import { flushViews } from '../../../base/halvoran/view';
import { setWebAnalytics } from '../../../base/tracking/web_analytics';
import { videos } from '../../../base/video/util';
import { MemoryStore } from '../../../collection/memory_store';
import { VideoTutorial } from '../../video/video_tutorial';
import { NavigationMode } from '../navigation_mode';
import { ForceUpdatePopup } from './force_update';
import { MaintenanceNoticePopup } from './maintenance_notice';
import { MarketingEmailsV2 } from './marketing_emails_v2';
import type { Popup } from './popup';
import { RateZuvoServicePopup } from './rate_zuvo/service';
import { RateZuvoStarsPopup } from './rate_zuvo/stars';

const opened = vi.fn();
const recorded = vi.fn();
beforeEach(() => {
  vi.stubGlobal('hostBridge', { openExternalUrl: opened });
  // Only the action is kept, so the expected lists below hold neither category nor label.
  setWebAnalytics((_category, action) => recorded(action));
});
afterEach(() => {
  vi.unstubAllGlobals();
  setWebAnalytics(undefined);
  opened.mockReset();
  recorded.mockReset();
  document.body.replaceChildren();
});

/** Draws it, presses one of its controls and waits until it has gone. */
async function answer(popup: Popup, selector: string): Promise<void> {
  // The listener is in place before anything is drawn or pressed, because a popup may close during
  // the click itself.
  const closed = new Promise<void>((resolve) => popup.on('view:closed', () => resolve()));
  popup.render();
  const control = popup.el.querySelector<HTMLElement>(selector);
  // The link itself would leave the page.
  control?.addEventListener('click', (event) => event.preventDefault());
  // A selector that matches nothing presses nothing; the wait below then never ends and the test
  // fails by running out of time.
  control?.click();
  await closed;
  popup.remove();
}

// Three and four are the two sides of the border between the pages.
test.each([
  [3, 'provide-feedback'],
  [4, 'leave-review'],
])('%i stars lead to the page "%s"', async (stars, page) => {
  await answer(new RateZuvoStarsPopup(), `[data-star="${stars}"]`);
  expect(opened.mock.calls).toEqual([
    [expect.stringMatching(new RegExp(`/${page}/.*&utm_content=${stars}-star-review$`))],
  ]);
});

test.each([
  ['.rate-zuvo', 'Clicked Rate'],
  ['.cancel', 'Clicked Cancel'],
])('the review prompt closes by %s and records it', async (selector, action) => {
  // The whole list is compared, so a view recorded twice or an action recorded before the view
  // would fail too.
  await answer(new RateZuvoServicePopup({ service: 'capterra' }), selector);
  expect(recorded.mock.calls).toEqual([['Rate Zuvo (Capterra) - Viewed'], [`Rate Zuvo (Capterra) - ${action}`]]);
});

test.each([
  ['yes', true],
  ['no', false],
])('the answer "%s" to news by e-mail is sent before the question closes', async (value, expected) => {
  const sent: boolean[] = [];
  const updateMarketingEmailsV2 = (isWanted: boolean, done?: (result: { status: number }) => void) => {
    sent.push(isWanted);
    // Reports a failure at once and within the click: the question has to close even so.
    done?.({ status: 500 });
    return { abort: () => {} };
  };
  const entityManager = { getAPI: () => ({ updateMarketingEmailsV2 }) };
  await answer(new MarketingEmailsV2({ entityManager }), `[data-value="${value}"]`);
  expect(sent).toEqual([expected]);
});

test('a notice of maintenance needs to say when and how long', async () => {
  // Built from local parts, where month 0 is January, and shown in local time again. That way
  // 20:00 is expected in whatever time zone the test runs.
  const maintenanceDate = new Date(2027, 0, 4, 20).toISOString();
  // The empty timeframe is the case that has to be refused; the second notice replaces it.
  const options = { entityManager: {}, maintenanceDate, maintenanceTimeframe: '' };
  expect(() => new MaintenanceNoticePopup(options)).toThrow('maintenanceTimeframe is required');
  const notice = new MaintenanceNoticePopup({ ...options, maintenanceTimeframe: 'Two hours' });
  await answer(notice, '.actions .close-button');
  // The text can still be read after remove(), as the notice keeps its element. [^]* also spans
  // the line breaks between the two facts.
  expect(notice.el.textContent).toMatch(/Monday 4th January 20:00[^]*Two hours/);
});

test('an outdated program can be updated, or left by signing out', async () => {
  const signOut = vi.fn();
  Events.on('auth/logout', signOut);
  const popup = new ForceUpdatePopup({ entityManager: {} });
  popup.render();
  popup.el.querySelector<HTMLElement>('.logout')?.click();
  // Signing out sends one event and leaves the popup open, so it can be answered below.
  expect([signOut.mock.calls.length, popup.modal.isOpen]).toEqual([1, true]);
  // This draws the popup a second time. It opens on its first drawing only, so that does no harm.
  await answer(popup, '.update-halvoran');
  Events.off('auth/logout', signOut);
});

test('the navigation mode of earlier versions counts until another one is chosen', async () => {
  // Stands for the mode as it was stored before it became a setting of the user: a text under a
  // key of its own.
  const texts = new Map([['navigation-mode', '1']]);
  const storage = { get: (key: string) => texts.get(key) ?? null, remove: (key: string) => void texts.delete(key) };
  const store = Object.assign(new MemoryStore({}), { getStorage: () => storage });
  const changed = vi.fn();
  Events.on('navigation-mode:changed', changed);
  const popup = new NavigationMode({ entityManager: store });
  popup.render();
  const active = (): string | undefined => popup.el.querySelector<HTMLElement>('.active')?.dataset['mode'];
  expect(active()).toBe('1');
  // Pressing the mode that already counts must not announce a change.
  await userEvent.click(popup.el.querySelector('[data-mode="1"] img') ?? popup.el);
  expect(changed).not.toHaveBeenCalled();
  await userEvent.click(popup.el.querySelector('[data-mode="0"] img') ?? popup.el);
  // Runs the drawing that waits, so that the active mode can be read right away.
  flushViews();
  // The choice is now a number in the user's settings, and the old text is gone, so it can't win
  // over the new choice later.
  expect([active(), store.user?.getSetting('navigationMode'), texts.size]).toEqual(['0', 0, 0]);
  expect(changed).toHaveBeenCalledOnce();
  popup.remove();
  Events.off('navigation-mode:changed', changed);
});

test('a video prompt goes for good when it is dismissed, and plays nothing then', () => {
  const video = {
    embedUrl: 'about:blank',
    videoUrl: '',
    thumbUrl: '',
    smallThumbUrl: '',
    caption: 'Maps',
    tracking: 'M',
  };
  // videos is shared by the whole module, so the entry is taken out again at the end.
  videos.mindMaps = video;
  const store = new MemoryStore({});
  const key = 'VIDEO_PROMPT_MINDMAPS';
  const prompt = new VideoTutorial({ entityManager: store, videoIndex: 'mindMaps', videoKey: key });
  document.body.append(prompt.render().el);
  // Some other message that was seen must not hide this prompt.
  store.user?.set({ seenInfoMessages: ['OTHER'] });
  expect([prompt.el.hidden, prompt.el.querySelector('.watch-video-text')?.textContent.trim()]).toEqual([
    false,
    'Watch Maps',
  ]);
  prompt.el.querySelector<HTMLElement>('.close-video-wrapper')?.click();
  // The key is added to those already seen instead of replacing them, and the empty list of calls
  // shows that dismissing counts as no viewing.
  expect([prompt.el.hidden, store.user?.get('seenInfoMessages'), recorded.mock.calls]).toEqual([
    true,
    ['OTHER', key],
    [],
  ]);
  // Whether the prompt shows follows from the user's list, so emptying the list brings it back
  // without a new drawing by hand.
  store.user?.set({ seenInfoMessages: [] });
  expect(prompt.el.hidden).toBe(false);
  prompt.el.querySelector<HTMLElement>('.watch-video-text')?.click();
  expect(document.querySelector('.video-popup iframe')).not.toBeNull();
  prompt.remove();
  delete videos.mindMaps;
});
