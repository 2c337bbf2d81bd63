/*
 * Drives the notifications with a fake system class, a fake clock and a window whose focus the
 * tests control. Messages go in, the clock moves past the pause, and `shown` tells what is still
 * open. Each test starts with a new instance and an empty list of fakes, so nothing carries over.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Events } from '../halvoran/events';
import { NativeNotification, type ReadChats } from './native_notification';

class FakeNotification {
  static permission = 'granted';
  static all: FakeNotification[] = [];
  isOpen = true;
  click = (): void => undefined;
  constructor(
    readonly title: string,
    readonly options: { body: string; tag: string },
  ) {
    FakeNotification.all.push(this);
  }
  addEventListener(_type: string, run: () => void): void {
    // Whatever the event, the latest listener becomes `click`, so a test can play the person's
    // click by calling it.
    this.click = run;
  }
  close(): void {
    this.isOpen = false;
  }
}
const shown = (): string[][] =>
  FakeNotification.all.filter(({ isOpen }) => isOpen).map(({ title, options }) => [title, options.body]);

let hasFocus: boolean;
let focusWindow: () => void;
let notifications: NativeNotification;

beforeEach(() => {
  vi.useFakeTimers();
  hasFocus = false;
  FakeNotification.all = [];
  FakeNotification.permission = 'granted';
  vi.stubGlobal('Notification', FakeNotification);
  vi.stubGlobal('document', { hasFocus: () => hasFocus });
  // Catches the focus listener that the constructor adds, so the stubs must stand before the
  // instance is made.
  vi.stubGlobal('addEventListener', (_type: string, run: () => void) => (focusWindow = run));
  // Bringing the window to the front runs that listener too, as it would in a browser when the
  // focus changes.
  vi.stubGlobal('window', { focus: () => focusWindow() });
  notifications = new NativeNotification();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('makes one notification of a burst, which opens the notifications of the program', () => {
  const opened = vi.fn<() => void>();
  Events.once('menu/notifications/open', opened);
  for (const text of ['one', 'two', 'three']) {
    notifications.create('Zuvo Notification', text);
    vi.advanceTimersByTime(2000);
  }
  // The loop already let 2000 ms pass after the last message: with 3999 more it is 5999, one short
  // of the pause.
  vi.advanceTimersByTime(3999);
  expect(shown()).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(shown()).toEqual([['Zuvo Notifications', 'You have new notifications in Zuvo']]);
  FakeNotification.all[0]?.click();
  expect([shown(), opened.mock.calls.length]).toEqual([[], 1]);

  // The click emptied the list, so this message counts as a single one and keeps its own title and
  // text.
  notifications.create('Zuvo Notification', 'four');
  vi.advanceTimersByTime(6000);
  expect(shown()).toEqual([['Zuvo Notification', 'four']]);
});

it('stays silent while the window is in front, and without the permission', () => {
  hasFocus = true;
  notifications.create('Zuvo Notification', 'one');
  vi.advanceTimersByTime(6000);
  hasFocus = false;
  // The first message still waits, since showing was only skipped; coming to the front drops it.
  focusWindow();
  FakeNotification.permission = 'denied';
  notifications.create('Zuvo Notification', 'two');
  vi.advanceTimersByTime(6000);
  expect(FakeNotification.all).toEqual([]);
});

it('keeps one notification for each chat that was not read elsewhere', () => {
  const store: ReadChats = {
    getCollection: () => ({ get: (id) => ({ hasUnreadMessages: () => id !== 'read' }) }),
  };
  const open = vi.fn<() => void>();
  for (const id of ['open', 'open', 'new', 'read']) {
    notifications.createDiscussionNotification(store, 'New Chat Message', `from ${id}`, id, `Chat ${id}`, open);
  }
  vi.advanceTimersByTime(6000);
  expect(shown()).toEqual([
    ['New Chat Messages', 'New messages from Chat open'],
    ['New Chat Message', 'from new'],
  ]);
  focusWindow();
  expect(shown()).toEqual([]);
});
