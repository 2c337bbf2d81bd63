/*
 * Browser tests of what a press on a board's row asks of the service. `startHome` builds a home
 * screen with one map marked as not loaded, and gives each test a way to press its row and a live
 * list of the requests still open. The tests count those requests while they open the map, answer,
 * refuse, or change the conditions of the press. A count that must not grow is checked after
 * `pass`, since polling would succeed at once and miss a late request.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { Events } from '../../base/halvoran/events';
import type { ModelOf } from '../../collection/entities';
import { type ServiceCall, startScreen, type TestScreen } from '../../test_screen';
import type { App } from './app';
import { maps } from './map_screen';

interface Home {
  screen: TestScreen;
  app: App;
  map: ModelOf<'PAPER'>;
  /** The requests for the map and what it holds that have no answer yet. */
  requests: () => readonly ServiceCall[];
  press: (selector?: string) => void;
}

/** The home with a map that is known by its name only. */
async function startHome(given: Partial<ModelOf<'PAPER'>['attributes']> = {}): Promise<Home> {
  await maps.load();
  const screen = await startScreen();
  const map = screen.aBoard('PAPER', { name: 'Trip', ...given });
  // The press depends on this flag: with true, nothing is asked for, as the last test shows.
  map.loaded = false;
  const app = screen.showShell();
  app.renderContent('all');
  const row = `[data-id="${map.id}"]`;
  await expect.poll(() => app.el.querySelector(row)).not.toBeNull();
  const press = (selector = '.name'): void => {
    const event = new PointerEvent('pointerdown', { bubbles: true, pointerType: 'mouse' });
    app.el.querySelector(`${row} ${selector}`)?.dispatchEvent(event);
  };
  return { screen, app, map, press, requests: () => screen.calls.filter(({ url }) => url.pathname.endsWith(map.id)) };
}

const contentsOf = ({ map, screen }: Home): object => ({
  paper: map.attributes,
  paperItems: [
    {
      _id: 'idea',
      type: 'mainidea',
      paperId: map.id,
      text: 'Trip',
      createdBy: screen.user.id,
      relative: { x: 0, y: 0 },
      version: 1,
    },
  ],
});
/**
 * Gives a superfluous request 50 ms to turn up.
 */
const pass = (): Promise<void> => new Promise((resolve) => setTimeout(resolve, 50));
const heard = vi.fn<() => void>();
afterEach(() => Events.off('api/403', heard));

test('what a board holds is asked for at the press, once, and its screen shares the answer', async () => {
  const home = await startHome();
  const { app, map, press, requests } = home;
  press();
  await expect.poll(requests).toHaveLength(1);
  press();
  app.renderContent('paper', { paperId: map.id });
  await pass();
  expect(requests()).toHaveLength(1);
  requests()[0]?.answer(200, contentsOf(home));
  await expect.poll(() => app.el.querySelector('[data-item-id="idea"]')).not.toBeNull();
  expect([map.loaded, requests().length]).toEqual([true, 0]);
});

test.each([
  // The screen asks again, and tells.
  { isOpened: true, asked: 2, told: 1 },
  { isOpened: false, asked: 1, told: 0 },
])('a failure is told only to somebody who has opened the board: $isOpened', async ({ isOpened, asked, told }) => {
  const { app, map, press, requests } = await startHome();
  // `mockClear` empties the count left by the case before and returns the same mock, so
  // `afterEach` can take it off again.
  Events.on('api/403', heard.mockClear());
  press();
  await expect.poll(requests).toHaveLength(1);
  if (isOpened) app.renderContent('paper', { paperId: map.id });
  // With the board opened, the first 403 answers the press and the second the screen's own
  // request: two answers, one event. Unopened, one answer and no event.
  for (let count = 0; count < asked; count++) {
    await pass();
    await expect.poll(requests).toHaveLength(1);
    requests()[0]?.answer(403);
  }
  await pass();
  await expect.poll(() => heard.mock.calls.length).toBe(told);
});

test('nothing is asked for by the buttons of a row, without a connection, or for what is held', async () => {
  const { app, map, press, requests } = await startHome();
  press('[data-action="settings"]');
  app.isOnline = false;
  press();
  app.isOnline = true;
  map.loaded = true;
  press();
  await pass();
  expect(requests()).toHaveLength(0);
});
