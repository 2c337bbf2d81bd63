/*
 * Takes meetings from being offered to being over: starting them from a chat, connecting a Zoom
 * account on the way, and ending them from the list or by closing a window. The service is played
 * by hand, by answering calls as they arrive, and window.open is replaced so that no real window
 * appears. Events that would open a meeting are collected in a list instead.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { Events } from '../../base/halvoran/events';
import { VideoMeeting } from '../../model/video_meeting';
import { ChatVideoMeetingInfo } from '../chat/chat_video_meeting_info';
import { aChat, click, startChats, textsIn } from '../chat/test_chat';
import { JitsiMeetingWindow } from './jitsi/jitsi_meeting_window';
import { VideoMeetingHeader } from './video_meeting_header';
import { meetingEntries, startMeeting } from './video_meeting_start_meeting';

/**
 * The strip doubles as the listener, so "opened" holds the meetings in the order they were asked
 * to open.
 */
async function aPlace() {
  const { screen, store } = await startChats({ abilities: ['ZOOM', 'VIDEO_MEETING'] });
  const model = aChat(screen, ['ben', 'cleo'], { name: 'Club' });
  const strip = screen.show(new ChatVideoMeetingInfo({ entityManager: store, model }));
  const opened: VideoMeeting[] = [];
  strip.listenTo(Events, 'videoMeeting/open', ({ videoMeeting }) => opened.push(videoMeeting));
  return { screen, store, model, strip, opened };
}

/**
 * Waits for the button, as a dialog may appear some time after the action that leads to it. The
 * text has to match exactly, apart from blanks around it.
 */
const press = async (name: string): Promise<void> =>
  (
    await vi.waitUntil(() =>
      [...document.querySelectorAll<HTMLElement>('.modal button')].find(
        ({ textContent }) => textContent.trim() === name,
      ),
    )
  ).click();

test('meetings are offered only where the service can hold them', async () => {
  // Without the VIDEO_MEETING ability just the Zoom entry is left.
  const { screen, store } = await startChats({ abilities: ['ZOOM'] });
  expect(meetingEntries(store, aChat(screen, ['ben'])).map(({ label }) => label)).toEqual(['Start a Zoom meeting']);
});

test('a meeting opens for its host and shows in the chat until closed; the host ends it from the list', async () => {
  const { screen, store, model, strip, opened } = await aPlace();
  // Two starts at the same moment, like a double click, have to result in one meeting being
  // opened.
  await Promise.all([startMeeting(store, model, 'JITSI'), startMeeting(store, model, 'JITSI')]);
  expect(opened).toHaveLength(1);
  await expect.poll(() => strip.el.textContent).toContain('Started by You');
  click(strip.el, '.close-info');
  // A new strip for the same chat is empty too, so closing is remembered beyond the view that was
  // closed.
  expect(screen.show(new ChatVideoMeetingInfo({ entityManager: store, model })).el.textContent).toBe('');

  const { el } = screen.show(new VideoMeetingHeader({ entityManager: store }));
  click(el, '.end-meeting');
  await press('Ok');
  await expect.poll(() => textsIn(el, 'p')).toEqual(['No Video Meetings in Progress']);
});

test('Zoom is asked again once its account has been connected in the browser', async () => {
  const { screen, store, model, opened } = await aPlace();
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  onTestFinished(() => open.mockRestore());
  // Not awaited yet: the start goes on only after the dialogs and answers below, and is awaited at
  // the end.
  const started = startMeeting(store, model, 'ZOOM');
  // An address to authorize in place of a meeting leads to the dialog for connecting. "Continue"
  // then sends the same request a second time.
  (await screen.call('zoom-meetings')).answer(200, { authorizeUrl: 'https://zoom.test/allow' });
  await press('Connect to Zoom');
  expect(open.mock.calls[0]?.[0]).toBe('https://zoom.test/allow');
  await press('Continue');
  (await screen.call('zoom-meetings')).answer(200, {
    id: 7,
    joinUrl: 'https://zoom.test/join',
    startUrl: 'https://zoom.test/start',
    password: '',
  });
  await started;
  // The service answers with the number 7, and the meeting keeps it as the text "7".
  expect(opened[0]?.get('videoServiceData')).toMatchObject({ meetingId: '7', joinUrl: 'https://zoom.test/join' });
});

test('in the page, coming back from a window of its own ends nothing; closing that window ends the host’s meeting', async () => {
  const { screen, store, model: meetingEntity } = await aPlace();
  const model = VideoMeeting.CreateJitsiMeetingForEntity({
    entityManager: store,
    meetingEntityType: 'DISCUSSION',
    meetingEntity,
  });
  // Its close() does nothing and "closed" stays false, so the test alone decides when the window
  // counts as closed.
  const popout = { closed: false, close: () => undefined };
  const open = vi.spyOn(window, 'open').mockReturnValue(popout as unknown as Window);
  onTestFinished(() => open.mockRestore());
  const meeting = new JitsiMeetingWindow({ entityManager: store, model });
  // Keeps the frame from loading a real meeting page.
  vi.spyOn(meeting, 'getIFrameUrl').mockReturnValue('about:blank');
  const { el } = screen.show(meeting);
  click(el, '.icon-external');
  expect(el.querySelector('iframe')).toBeNull();
  // Back in the page, there is one frame, and neither the meeting nor the busy status has been
  // given up.
  meeting.restoreWindow();
  expect([el.querySelectorAll('iframe').length, model.get('status'), screen.user.get('presenceStatusType')]).toEqual([
    1,
    'IN_PROGRESS',
    'BUSY',
  ]);
  click(el, '.icon-external');
  // The timer reads this flag and ends the meeting, because the person who created it is its host.
  // The presence goes back to ONLINE with it.
  popout.closed = true;
  await expect.poll(() => [model.get('status'), screen.user.get('presenceStatusType')]).toEqual(['FINISHED', 'ONLINE']);
});
