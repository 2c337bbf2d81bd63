/*
 * Checks how a meeting is made, joined and ended against a store in memory. Each test calls start
 * for a fresh store with the user "me", a chat named Lunch and a running meeting in it. The last
 * test adds a second meeting of another service to the same chat.
 */
import { expect, test, vi } from 'vitest';
import { isUuid } from '../../shared/ids';
import { VideoMeeting } from '../model/video_meeting';
import { MemoryStore } from './memory_store';

function start() {
  const store = new MemoryStore({ _id: 'me' });
  const chat = store.put('DISCUSSION', { _id: 'chat', name: 'Lunch' });
  const place = { entityManager: store, meetingEntityType: 'DISCUSSION', meetingEntity: chat } as const;
  return { store, place, meeting: VideoMeeting.CreateJitsiMeetingForEntity(place) };
}

test('a meeting begins at once, in a room that nobody can guess', () => {
  const { store, meeting } = start();
  expect(meeting.attributes).toMatchObject({ createdBy: 'me', status: 'IN_PROGRESS', callFinishedAt: null });
  expect(isUuid(meeting.get('videoServiceData').password)).toBe(true);
  expect([meeting.getEntityName(store), meeting.getEntityTypeLabel(), meeting.getVideoServiceLabel()]).toEqual([
    'Lunch',
    'chat',
    'Zuvo Video',
  ]);
});

test('who joins twice is there once, and busy', () => {
  const { store, meeting } = start();
  expect(meeting.hasHostJoined()).toBe(false);
  meeting.joinMeeting(store);
  meeting.joinMeeting(store);
  expect(meeting.getJoinedUserIds()).toEqual(['me']);
  expect(meeting.hasHostJoined()).toBe(true);
  expect(store.user?.get('presenceStatusType')).toBe('BUSY');
});

test('a meeting of the outside service ends without waiting for it, and its start address is stored nowhere', () => {
  const { store, place } = start();
  // The fraction shows that the id is cut, not rounded: 98765432101.5 is expected as
  // "98765432101", where rounding would end in 102.
  const zoomApiMeeting = { id: 98_765_432_101.5, joinUrl: 'join', password: 'secret', startUrl: 'start' };
  const meeting = VideoMeeting.CreateZoomMeetingForEntity({ ...place, zoomApiMeeting });
  expect(meeting.get('videoServiceData').meetingId).toBe('98765432101');
  // The closing quote makes the search hit the value "start" as JSON writes it.
  expect(JSON.stringify(meeting.attributes)).not.toContain('start"');
  const finishZoomMeeting = vi.fn();
  meeting.endMeeting(store, { finishZoomMeeting });
  expect(finishZoomMeeting).toHaveBeenCalledOnce();
  expect(meeting.isStatusFinished()).toBe(true);
  // The meeting made by start belongs to the same chat, so the lookup may still find that one;
  // only the ended meeting must not come back.
  expect(store.getCollection('VIDEO_MEETING').findByInProgressEntityTypeAndId('DISCUSSION', 'chat')).not.toBe(meeting);
});
