/*
 * Checks the two side panels in a real browser, by the style and `hidden` state of their regions
 * and by the events they tell. Each test starts its own shell. The global `Events` outlives a
 * test, so listeners are registered under one shared object and dropped together after each test.
 */
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { Events } from '../../base/halvoran/events';
import { tellOnScreen } from '../../base/on_screen';
import { View } from '../../base/halvoran/view';
import { startScreen } from '../../test_screen';
import type { App } from './app';
import { startShell } from './test_shell';

const listener = {};
let app: App;
afterEach(() => {
  Events.off(undefined, undefined, listener);
});

test('people stay out of the way until somebody wants them, and so at the next start', async () => {
  const screen = await startScreen();
  // Held by the test, so that it can trigger the click itself.
  const toggle = new View<{ click: [] }>();
  app = startShell(screen, { peopleSidebarToggle: () => toggle });
  const { peopleSidebar, peopleSidebarToggle } = app.regions;
  // Open means a left margin of 0; the minimised sidebar stands at -64px.
  const isOpen = (): boolean => peopleSidebar.style.marginLeft === '0px';
  app.renderContent('all');
  expect([isOpen(), peopleSidebarToggle.hidden]).toEqual([false, false]);

  // Also during a tour: the person has asked for it.
  tellOnScreen({ hasGuide: true });
  // The click opens by force and without delay, so the guide does not hold it back and the result
  // can be checked on the next line.
  toggle.trigger('click');
  expect([isOpen(), peopleSidebarToggle.hidden]).toEqual([true, true]);

  app.closePeopleSidebar(false);
  expect([isOpen(), peopleSidebarToggle.hidden]).toEqual([false, false]);
  expect(screen.entityManager.getStorage().get('chat_minimized')).toBe('true');
  // Not forced this time, so the guide announced above keeps the sidebar closed.
  app.sidePanels.showPeopleSidebar(false, false);
  expect(isOpen()).toBe(false);
});

test('people who are called back while they leave are not told to be gone', async () => {
  app = startShell(await startScreen());
  const told: string[] = [];
  for (const event of ['people/sidebar/shown', 'people/sidebar/hidden'] as const) {
    Events.on(event, () => told.push(event), listener);
  }
  app.sidePanels.showPeopleSidebar(true, false);
  // Even without animation the 'hidden' event waits for a timer, and the next call has to cancel
  // it.
  app.closePeopleSidebar(false);
  app.sidePanels.showPeopleSidebar(true, false);
  // Longer than that timer of 0 ms: an event that was not cancelled would be in the list by now.
  await new Promise((done) => setTimeout(done, 5));
  expect(told).toEqual(['people/sidebar/shown', 'people/sidebar/shown']);
});

test('the menu tells each change once, with its width', async () => {
  app = startShell(await startScreen());
  const told: unknown[] = [];
  for (const event of ['menu/sidebar/opening', 'menu/sidebar/closing'] as const) {
    Events.on(event, (width) => told.push([event, width]), listener);
  }
  Events.on('menu/sidebar/closed', () => told.push('closed'), listener);
  Events.trigger('menu/sidebar/open');
  // Already open, so this one must add nothing to the list.
  Events.trigger('menu/sidebar/open');
  Events.trigger('menu/sidebar/close');
  // The region is hidden right before 'closed' is told, in the same step, so the list is complete
  // once this holds.
  await expect.poll(() => app.regions.menuSidebar.hidden).toBe(true);
  expect(told).toEqual([['menu/sidebar/opening', 208], ['menu/sidebar/closing', 208], 'closed']);
});

test.each([
  [1024, true],
  [1440, false],
])('in a window of %i px an open chat gives way to the menu: %s', async (width, givesWay) => {
  // The size is read before it changes and put back even if the test fails, since later tests use
  // the same window.
  const former = [innerWidth, innerHeight] as const;
  onTestFinished(() => page.viewport(...former));
  await page.viewport(width, 700);
  app = startShell(await startScreen());
  let isClosed = false;
  // Notes only the request to close, not what the sidebar does with it.
  Events.on('people/sidebar/close', () => (isClosed = true), listener);
  Events.trigger('menu/sidebar/open');
  expect(isClosed).toBe(givesWay);
});
