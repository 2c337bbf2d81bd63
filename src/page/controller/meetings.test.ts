/*
 * Plays meetings through with an in-memory store, a faked host bridge and a faked window. The
 * outcome is read from two sides: the presence status of the user in the store, and the calls that
 * reached the fakes. Before each test the environment is set to desktop, so both the report of a
 * closed window and the changes of the collection lead into the object under test. Meetings are
 * put straight into the store and finished by a patch, which sets off the same events that the
 * class listens for.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { HostBridge } from '../../shared/bridge/host_bridge';
import { updatePatch } from '../../shared/derive/change';
import { conf } from '../base/conf';
import { MemoryStore } from '../collection/memory_store';
import type { VideoMeeting } from '../model/video_meeting';
import type { Controller } from './controller';
import { Meetings } from './meetings';
import type { Session } from './session';

let store: MemoryStore;
let meetings: Meetings;
let closedByUser: (id: string) => void;
const bridge = { showJitsiMeetingWindow: vi.fn(), closeJitsiMeetingWindow: vi.fn() };
const open = vi.fn<typeof globalThis.open>();

beforeEach(() => {
  vi.stubGlobal('hostBridge', {
    ...bridge,
    // Keeps the callback that the constructor hands over, so that a test can play the closing of
    // the window by calling it.
    handleJitsiMeetingWindowClosed: (run: typeof closedByUser) => void (closedByUser = run),
  } satisfies Partial<HostBridge>);
  vi.stubGlobal('window', { open });
  // Has to be set before the constructor and watch run: both look at it to decide whether they
  // listen at all.
  conf.runEnv = 'desktop';
  conf.services = { ...conf.services, webapp: { url: 'https://app.example' } };
  store = new MemoryStore({ _id: 'me', presenceStatusType: 'ONLINE' });
  Object.assign(store, { getAPI: () => ({}) });
  const controller = { entityManager: store } as unknown as Controller;
  meetings = new Meetings(controller);
  meetings.watch({ entityManager: store } as unknown as Session);
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.clearAllMocks();
  delete conf.runEnv;
});

const aMeeting = (attributes: object = {}): VideoMeeting =>
  store.put('VIDEO_MEETING', {
    videoServiceType: 'JITSI',
    status: 'IN_PROGRESS',
    createdBy: 'u2',
    videoServiceData: { password: 'a/b?c' },
    ...attributes,
  });
const finish = (entity: VideoMeeting): void =>
  store.updateEntity({ entity, patches: [updatePatch('status', 'FINISHED')] });
const presence = (): unknown => store.user?.get('presenceStatusType');

describe('a built-in meeting', () => {
  it('opens in its window with the encoded password of the room, and shows the user as busy until it ends', () => {
    const meeting = aMeeting({ _id: 'v1' });
    const other = aMeeting({ _id: 'v2' });
    meetings.openVideoMeeting(meeting);
    expect(bridge.showJitsiMeetingWindow.mock.calls[0]?.[0]).toMatchObject({
      videoMeetingId: 'v1',
      url: 'https://app.example/zuvo-video-meeting/v1/a%2Fb%3Fc',
      confirmCloseMessage: 'Are you sure you want to leave the meeting?',
    });
    // This one was never opened, so its end must change nothing: still busy, and no window closed.
    finish(other);
    expect([presence(), bridge.closeJitsiMeetingWindow.mock.calls.length]).toEqual(['BUSY', 0]);
    finish(meeting);
    expect([presence(), bridge.closeJitsiMeetingWindow.mock.calls.length]).toEqual(['ONLINE', 1]);
  });

  it('keeps the user and its window while another one is asked for', () => {
    const [meeting, other] = [aMeeting({ _id: 'v1' }), aMeeting({ _id: 'v2' })];
    meetings.openVideoMeeting(meeting);
    meetings.openVideoMeeting(other);
    // The bridge was called for the second meeting too, but the user has not joined it, as the
    // window is still taken by the first.
    expect(other.getJoinedUserIds()).toEqual([]);
    finish(meeting);
    expect([presence(), bridge.closeJitsiMeetingWindow.mock.calls.length]).toEqual(['ONLINE', 1]);
    meetings.openVideoMeeting(other);
    expect(other.getJoinedUserIds()).toEqual(['me']);
  });

  it.each([
    ['me', 'FINISHED'],
    ['u2', 'IN_PROGRESS'],
  ])('made by "%s" is %s once the user has closed its window', (createdBy, status) => {
    const meeting = aMeeting({ createdBy });
    meetings.openVideoMeeting(meeting);
    closedByUser(meeting.id);
    expect([meeting.get('status'), presence()]).toEqual([status, 'ONLINE']);
  });
});

describe('a Zoom meeting', () => {
  const zoom = { videoServiceType: 'ZOOM', videoServiceData: { joinUrl: 'https://zoom.example/join' } };
  it.each([
    ['me', 'https://zoom.example/start'],
    ['u2', 'https://zoom.example/join'],
  ])('made by "%s" opens at %s', (createdBy, address) => {
    const meeting = aMeeting({ ...zoom, createdBy });
    meeting._zoomApiStartUrl = 'https://zoom.example/start';
    meetings.openVideoMeeting(meeting);
    expect([open.mock.calls[0]?.[0], presence()]).toEqual([address, 'BUSY']);
  });

  // The address is refused before the user joins, so besides the window that stays shut the status
  // has to stay ONLINE.
  it('with an address that is no web page opens nothing', () => {
    meetings.openVideoMeeting(aMeeting({ ...zoom, videoServiceData: { joinUrl: 'javascript:alert(1)' } }));
    expect([open.mock.calls.length, presence()]).toEqual([0, 'ONLINE']);
  });
});
