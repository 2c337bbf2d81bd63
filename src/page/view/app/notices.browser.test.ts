/*
 * Drives a whole shell in a browser through what can come between a person and the content:
 * failure notices, alerts, banners and dialogs, and also the reports of activity and time zone. A
 * listener on the bus collects in `asked` each address and each view that is requested, so a test
 * can tell whether something navigated. Every test starts its own shell; afterwards the listener
 * is taken off and the real clock returns.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { Alert } from '../../base/alert/alert';
import { takeAbilities } from '../../base/abilities';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { startScreen, type TestScreen } from '../../test_screen';
import type { App } from './app';
import { parts } from './parts';
import { startShell } from './test_shell';

/**
 * Serves only as an identity: `Events.off` with this object takes off both subscriptions at once.
 */
const listener = {};
let screen: TestScreen;
let app: App;
let asked: string[];

beforeEach(async () => {
  asked = [];
  Events.on('router/navigate', (fragment) => asked.push(fragment), listener);
  Events.on('controller/load/view', (typeId) => asked.push(typeId), listener);
  screen = await startScreen();
});
afterEach(() => {
  Events.off(undefined, undefined, listener);
  vi.useRealTimers();
});

/** Starts the shell, which asks the service for its banners; from then on the test drives the clock. */
async function startWithBanners(banners: object[]): Promise<void> {
  app = startShell(screen);
  (await screen.call('banners')).answer(200, { banners });
  await vi.waitUntil(() => app.regions.banner.querySelector('.dismiss-button'));
  // Faked only when the first banner stands, so that the service's answer and the first drawing
  // run in real time.
  vi.useFakeTimers();
}

/**
 * A dialog that is closing stays in the document for a while, so its backdrop is left out.
 */
const titles = (): (string | null)[] =>
  [...document.querySelectorAll('.modal-backdrop:not(.closing) .modal-title')].map(({ textContent }) => textContent);

test('of several failures the newest is told; only the person is led to the planner', async () => {
  app = startShell(screen);
  app.renderTaskUnavailable();
  app.renderProjectUnavailable();
  expect(titles()).toEqual(['Task Board Unavailable']);
  // Other content takes the notice away without the button's effect: `asked` is still empty
  // afterwards.
  app.renderContent('all');
  expect(titles()).toEqual([]);
  await expect.poll(() => document.querySelector('#modal-error-basic')).toBeNull();
  expect(asked).toEqual([]);

  app.renderPaperUnavailable();
  document.querySelector<HTMLElement>('#modal-error-basic .btn-primary')?.click();
  await expect.poll(() => asked).toEqual(['all-tasks/my-planner']);
});

test('what is missing is told after the alert that may say why, unless something else is shown by then', async () => {
  app = startShell(screen);
  // In the first round the person goes elsewhere while the alert is open, in the second not. Only
  // the second may end with the notice, so a single title is expected after both.
  for (const isLeft of [true, false]) {
    Alert.info('The service was put back');
    app.renderPaperUnavailable();
    expect(titles()).toEqual([]);
    if (isLeft) app.renderContent('all');
    Alert.close();
    await expect.poll(() => document.querySelector('.modal')?.textContent ?? '').not.toContain('put back');
  }
  await expect.poll(titles).toEqual(['Mind Map Unavailable']);
});

test('nobody answers a question about what went with the window', async () => {
  app = startShell(screen);
  const answer = vi.fn<(isConfirmed: boolean) => void>();
  Alert.confirm('Delete it?', answer);
  Alert.error('No connection');
  app.remove();
  // The question is answered once, with false, although nobody pressed a button. The error asks
  // nothing and outlives the shell.
  await expect.poll(() => answer.mock.calls).toEqual([[false]]);
  expect(document.querySelector('.modal.alert')?.textContent).toContain('No connection');
  Alert.close();
});

test('banners come one after another, safely, and a dismissed one never again', async () => {
  const banner = { mainText: 'News', actionText: 'Read', actionUrl: 'https://example.org' };
  const banners = [
    { ...banner, name: 'old' },
    { ...banner, name: 'risky', mainText: '<img src=x onerror=alert(1)><b>Hi</b>', actionUrl: 'javascript:alert(1)' },
    { ...banner, name: 'last' },
  ];
  // 'old' counts as dismissed before the shell starts, so 'risky' is the first banner to be seen.
  screen.changeElsewhere(screen.user, { settings: { dismissedBanners: ['old'] } });
  await startWithBanners(banners);
  const { banner: region } = app.regions;
  // The harmless markup of the text is kept, while the image's handler and the link with a script
  // address must not reach the page.
  expect(region.querySelector('b')?.textContent).toBe('Hi');
  expect(region.querySelector('a, [onerror]')).toBeNull();
  region.querySelector<HTMLElement>('.dismiss-button')?.click();
  expect(region.textContent.trim()).toBe('');
  // The region stays empty for a moment between two banners; two seconds are enough for the next
  // one.
  vi.advanceTimersByTime(2000);
  expect(region.querySelector('a')?.href).toBe('https://example.org/');
  expect(screen.user.getSetting('dismissedBanners')).toEqual(['old', 'risky']);
});

test('a banner that was dismissed on another device meanwhile is passed over', async () => {
  const banner = { actionText: 'Read', actionUrl: 'https://example.org' };
  await startWithBanners(['first', 'second', 'third'].map((name) => ({ ...banner, name, mainText: name })));
  const { banner: region } = app.regions;
  region.querySelector<HTMLElement>('.dismiss-button')?.click();
  // Falls into the pause after the first banner, so the list has to be read again when the next
  // one is due: 'second' is skipped and 'third' appears.
  screen.user.set({ settings: { dismissedBanners: ['first', 'second'] } });
  vi.advanceTimersByTime(2000);
  expect(region.textContent).toContain('third');
});

test('a dialog outlives its opener, gives way to the next one and leads on when it closes', () => {
  const made: View[] = [];
  const dialogs = {
    ...parts.dialogs,
    // Answers with the view itself and not with a promise, so the whole test runs without waiting.
    projectCreate: () => {
      const view = new View();
      made.push(view);
      return view;
    },
  };
  app = startShell(screen, { dialogs });
  const closed: unknown[] = [];
  Events.trigger('project/create/view', { closedCallback: (id: unknown) => closed.push(id) });
  Events.trigger('project/create/view', { closedCallback: (id: unknown) => closed.push(id) });
  // The second request removed the first dialog, and that removal did not count as closing:
  // neither callback has run.
  expect(made.map(({ isRemoved }) => isRemoved)).toEqual([true, false]);
  expect(closed).toEqual([]);
  made[1]?.trigger('view:closed', { projectId: 'new' });
  expect([closed, asked]).toEqual([['new'], ['project']]);
});

test('an import into a new board that is cancelled asks again; into one that there is, it is sent once', () => {
  const made: View[] = [];
  const make = (): View => {
    const view = new View();
    made.push(view);
    return view;
  };
  app = startShell(screen, { dialogs: { ...parts.dialogs, projectCreate: make, tavorellProjectImport: make } });
  takeAbilities({ capabilities: ['TAVORELL_IMPORT'] });
  app.launchers.renderTavorellProjectImport('data');
  made.at(-1)?.trigger('view:closed', { createNewProject: true });
  // An empty result is a cancel. The three views are thus the import dialog, the board dialog and
  // the import dialog once more.
  made.at(-1)?.trigger('view:closed', {});
  expect(made).toHaveLength(3);
  made.at(-1)?.trigger('view:closed', { existingProject: 'shed' });
  expect(screen.sent.map(({ type, data }) => ({ type, data }))).toEqual([
    {
      type: 'IMPORT_TAVORELL_INTO_PROJECT',
      data: { tavorellDataId: 'data', destinationProjectId: 'shed' },
    },
  ]);
  // The cancelled round left no trace on the bus: the only navigation is the one to 'shed'.
  expect([asked, app.hasView('overlay')]).toEqual([['project'], false]);
});

test('somebody who is active all the time is told of five times an hour, and never while offline', () => {
  vi.useFakeTimers({ toFake: ['performance', 'Date', 'setTimeout', 'clearTimeout'] });
  app = startShell(screen);
  const updates = vi.spyOn(screen.entityManager, 'updateEntity');
  const countHour = (): number => {
    updates.mockClear();
    for (let minute = 0; minute < 60; minute++) {
      // One movement a minute makes 60 an hour, of which only 5 may lead to a report.
      document.dispatchEvent(new MouseEvent('mousemove'));
      vi.advanceTimersByTime(60_000);
    }
    // Counts only patches of `/lastActiveAt`, since other updates may go through the same method.
    return updates.mock.calls.filter(([{ patches }]) => patches[0]?.path === '/lastActiveAt').length;
  };
  expect(countHour()).toBe(5);
  Events.trigger('app:network', 'offline');
  expect(countHour()).toBe(0);
  Events.trigger('app:network', 'online');
  const tells = (): boolean => {
    updates.mockClear();
    document.dispatchEvent(new MouseEvent('mousemove'));
    return updates.mock.calls.length > 0;
  };
  // Being online again, the first movement is reported at once and the second falls into the new
  // pause.
  expect([tells(), tells()]).toEqual([true, false]);
  // The computer sleeps: all other clocks stand still.
  vi.setSystemTime(Date.now() + 8 * 3_600_000);
  // Only the system time was moved, by eight hours, so the pause has to be measured by `Date`; a
  // timer or `performance` would not have noticed.
  expect(tells()).toBe(true);
});

test('an account goes by the time zone in which it is used, and by none of a window that nobody touches', async () => {
  // Only `Date` is faked, because the calls to the browser's protocol need real timers to get
  // through.
  vi.useFakeTimers({ toFake: ['Date'] });
  const travel = async (timezoneId: string): Promise<void> => {
    await cdp().send('Emulation.setTimezoneOverride', { timezoneId });
    vi.setSystemTime(Date.now() + 60_000);
  };
  // Runs whether the test passes or fails; otherwise the changed time zone could reach into later
  // tests.
  onTestFinished(() => travel(''));
  app = startShell(screen);
  const { user } = screen;
  const zone = (): unknown => user.get('timezone');
  const press = (): void => void document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  await travel('Asia/Tokyo');
  // Moving the mouse is not enough to take over a zone; pressing a button or a key is.
  document.dispatchEvent(new MouseEvent('mousemove'));
  expect(zone()).toBeNull();
  press();
  expect(zone()).toBe('Asia/Tokyo');
  await travel('America/New_York');
  expect(zone()).toBe('Asia/Tokyo');
  document.dispatchEvent(new KeyboardEvent('keydown'));
  expect(zone()).toBe('America/New_York');
  // Somebody who looks at a public board, and who draws an export.
  for (const status of ['ANONYMOUS', 'RENDERER'] as const) {
    // With either status a press changes nothing, so the zone stays at New York although the
    // browser is in Tokyo.
    screen.changeElsewhere(user, { status });
    await travel('Asia/Tokyo');
    press();
    expect(zone()).toBe('America/New_York');
  }
});
