/*
 * Checks the popup opener against a faked window.open and fake timers, so that closing is noticed
 * without real waiting. The module keeps its open window between tests; the first test ends with
 * that window closed and noticed, so the second begins without one.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Popup } from './popup';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

it('opens one centred window at a time, and each tells its own opener when it has closed', () => {
  for (const [name, value] of Object.entries({ innerWidth: 1400, innerHeight: 900, screenX: 100, screenY: 20 })) {
    vi.stubGlobal(name, value);
  }
  // The watcher reads only `closed`, so a plain object will do, and changing it later plays the
  // person closing the window.
  const opened = { closed: false };
  const open = vi.spyOn(window, 'open').mockReturnValue(opened as Window);
  const told: string[] = [];
  const aPopup = (name: string): Popup =>
    new Popup({
      url: `https://${name}.example`,
      windowOpts: { width: 600, height: 470 },
      onOpen: () => void told.push(`${name} open`),
      onClose: () => void told.push(`${name} closed`),
    });
  const first = aPopup('first').createOpenerOnClick();
  const second = aPopup('second').createOpenerOnClick();
  first();
  second();
  // left is 1400 / 2 - 600 / 2 + 100 = 500, top is 900 / 2 - 470 / 2 + 20 = 235. The second click
  // opened nothing.
  expect(open.mock.calls).toEqual([
    ['https://first.example', '_blank', 'menubar=no,toolbar=no,width=600,height=470,left=500,top=235'],
  ]);
  opened.closed = true;
  vi.advanceTimersByTime(100);
  expect(told).toEqual(['first open', 'first closed']);
});

it('watches nothing that opens in a browser outside', () => {
  // null leaves nothing to watch, so neither callback may run.
  vi.spyOn(window, 'open').mockReturnValue(null);
  const tell = vi.fn<() => void>();
  new Popup({
    url: 'https://a.example',
    windowOpts: { width: 1, height: 1 },
    onOpen: tell,
    onClose: tell,
  }).createOpenerOnClick()();
  vi.advanceTimersByTime(1000);
  expect(tell).not.toHaveBeenCalled();
});
