/*
 * Checks MeetingWindow against hand-made platforms at the points where a meeting can go wrong: the
 * question about camera and microphone, the opening of the window, and a crash. In the first two
 * tests open() halts at that question until allow() answers, so a test can act while the state is
 * still 'opening'.
 */
import { expect, test } from 'vitest';
import { MeetingWindow } from './meeting_window';
import type { MediaAccess, Platform, PlatformWindow, WindowOptions } from './platform/platform';

const request = { videoMeetingId: 'm1', url: 'https://zuvo.example/meeting', confirmCloseMessage: 'Leave?' };

/** A platform whose person takes as long as the test wants to allow camera and microphone. */
function aMeeting(): { meeting: MeetingWindow; opened: string[]; allow: (isAllowed: boolean) => void; log: string[] } {
  const opened: string[] = [];
  const log: string[] = [];
  // Holds the questions asked so far; allow() reaches only those, so it must come after aTurn().
  const answers: ((isAllowed: boolean) => void)[] = [];
  const mediaAccess: MediaAccess = {
    // The microphone's failure has to end as a refusal with one log line, not as a failed open().
    getStatus: (kind) => (kind === 'camera' ? Promise.resolve('not-determined') : Promise.reject(new Error('no mic'))),
    ask: () => new Promise((resolve) => answers.push(resolve)),
  };
  const window = { isDestroyed: false, on: () => undefined, destroy: () => Promise.resolve() };
  const platform = {
    mediaAccess,
    createWindow: ({ url }: WindowOptions) => {
      opened.push(url);
      return Promise.resolve(window as unknown as PlatformWindow);
    },
  };
  const meeting = new MeetingWindow({
    platform: platform as unknown as Platform,
    log: { info: (text) => log.push(text), error: (text) => log.push(text) },
    getMainWindow: () => window as unknown as PlatformWindow,
    translate: (text) => text,
    onClosedByUser: () => undefined,
  });
  return { meeting, opened, log, allow: (isAllowed) => answers.forEach((answer) => answer(isAllowed)) };
}

/**
 * Promise callbacks run before setImmediate, so after one turn getStatus() has settled and ask()
 * is waiting.
 */
const aTurn = (): Promise<void> => new Promise((resolve) => setImmediate(resolve));

test('a meeting opens also when camera and microphone are refused, and only once', async () => {
  const { meeting, opened, log, allow } = aMeeting();
  // The first call sets the state before its first await, so the second returns at once. The
  // single log line below shows that it asked nothing.
  const opening = Promise.all([meeting.open(request), meeting.open(request)]);
  await aTurn();
  allow(false);
  await opening;
  expect(opened).toEqual([request.url]);
  expect(log).toEqual(['Could not get microphone permission: no mic']);
});

test('a meeting that ends while the person is asked about the camera opens no window', async () => {
  const { meeting, opened, allow } = aMeeting();
  const opening = meeting.open(request);
  await aTurn();
  meeting.close();
  allow(true);
  await opening;
  expect(opened).toEqual([]);
});

test.each(['crashes', 'does not open'])('a meeting whose window %s counts as closed', async (fate) => {
  const listeners = new Map<string, () => void>();
  const window = { on: (name: string, run: () => void) => listeners.set(name, run), destroy: () => Promise.resolve() };
  // Without mediaAccess nobody is asked. A crash is reported by the listener, a failed
  // createWindow by the catch block of open(), which throws again.
  const createWindow = () => (fate === 'crashes' ? Promise.resolve(window) : Promise.reject(new Error('no window')));
  const closed: string[] = [];
  const meeting = new MeetingWindow({
    platform: { createWindow } as unknown as Platform,
    log: { info: () => undefined, error: () => undefined },
    getMainWindow: () => window as unknown as PlatformWindow,
    translate: (text) => text,
    onClosedByUser: (id) => closed.push(id),
  });
  await meeting.open(request).catch(() => undefined);
  listeners.get('crashed')?.();
  await aTurn();
  expect(closed).toEqual(['m1']);
});
