/*
 * Opens a meeting by its kind and by where the program runs: in a new browser window if it is not
 * a Jitsi one, else in the host's meeting window on the desktop or through the view elsewhere. On
 * the desktop it remembers which meeting holds that window. Two ways lead out again, a change in
 * the collection and the host's report of a closed window, and both forget the meeting and clear
 * the presence status. The collection is followed only after watch was called with a session.
 */
import { i18n } from '../../shared/i18n/current';
import { conf } from '../base/conf';
import { isWebAddress } from '../base/text/web_address';
import type { VideoMeeting } from '../model/video_meeting';
import type { Controller } from './controller';
import type { Session } from './session';

/** Leads into video meetings, and out of them when they end. */
export class Meetings {
  /** The last one that the meeting window was asked for; a page that was loaded anew does not know. */
  #openMeetingId: string | undefined;

  constructor(private readonly controller: Controller) {
    if (conf.runEnv === 'desktop') hostBridge.handleJitsiMeetingWindowClosed((id) => this.#onWindowClosed(id));
  }

  openVideoMeeting(videoMeeting: VideoMeeting): void {
    const { entityManager, viewApp } = this.controller;
    if (!entityManager) return;
    if (!videoMeeting.isVideoServiceJitsi()) {
      const { joinUrl } = videoMeeting.get('videoServiceData');
      const isHost = videoMeeting.isHost(entityManager.user?.id);
      // A host without a start address falls back on the one for joining, which all others get in
      // any case.
      const address = (isHost && videoMeeting._zoomApiStartUrl) || joinUrl;
      // The address comes from whoever made the meeting.
      if (!address || !isWebAddress(address)) return;
      // Joined only after the address has passed, so a refused one leaves the user's status as it
      // was.
      videoMeeting.joinMeeting(entityManager);
      window.open(address, '_blank', 'noopener');
    } else if (conf.runEnv === 'desktop') this.#openWindow(videoMeeting);
    else viewApp?.showJitsiMeetingWindow({ videoMeeting });
  }

  /** Once for each signed-in run. */
  watch(session: Session): void {
    if (conf.runEnv !== 'desktop') return;
    session.entityManager
      .getCollection('VIDEO_MEETING')
      .on('change:status', (meeting) => this.#onChangeStatus(meeting), session)
      .on('remove', (meeting) => meeting.id === this.#openMeetingId && this.#leave(), session);
  }

  #openWindow(videoMeeting: VideoMeeting): void {
    const { entityManager } = this.controller;
    if (!entityManager) return;
    const password = videoMeeting.get('videoServiceData').password ?? '';
    const { id } = videoMeeting;
    // The password is encoded because a slash or question mark would break up the path: a/b?c
    // becomes a%2Fb%3Fc.
    hostBridge.showJitsiMeetingWindow({
      videoMeetingId: id,
      url: `${conf.services.webapp.url}/zuvo-video-meeting/${id}/${encodeURIComponent(password)}`,
      confirmCloseMessage: videoMeeting.isHost(entityManager.user?.id)
        ? i18n.getSingular('Are you sure you want to end the meeting? The meeting will finish for all participants.')
        : i18n.getSingular('Are you sure you want to leave the meeting?'),
    });
    // While the window shows another meeting, it stays with that one.
    if (this.#openMeetingId && this.#openMeetingId !== id) return;
    this.#openMeetingId = id;
    videoMeeting.joinMeeting(entityManager);
  }

  #onChangeStatus(meeting: VideoMeeting): void {
    const { user } = this.controller.entityManager ?? {};
    if (!user || !meeting.isVideoServiceJitsi() || !meeting.isStatusFinished()) return;
    // If the window is known to hold v1, the end of v2 does not count, even if the user is listed
    // there. The list decides only while no id is known.
    const isHere = this.#openMeetingId
      ? this.#openMeetingId === meeting.id
      : meeting.getJoinedUserIds().includes(user.id);
    if (isHere) this.#leave();
  }

  #leave(): void {
    this.#openMeetingId = undefined;
    const { entityManager } = this.controller;
    entityManager?.user?.clearPresenceStatus(entityManager);
    hostBridge.closeJitsiMeetingWindow();
  }

  /** Without its host a meeting is over. */
  #onWindowClosed(videoMeetingId: string): void {
    // The window is gone already, so unlike in #leave the bridge is not asked to close it.
    this.#openMeetingId = undefined;
    const { entityManager } = this.controller;
    const meeting = entityManager?.getCollection('VIDEO_MEETING').get(videoMeetingId);
    if (!entityManager) return;
    entityManager.user?.clearPresenceStatus(entityManager);
    if (meeting?.isStatusInProgress() && meeting.isHost(entityManager.user?.id)) {
      meeting.endMeeting(entityManager, entityManager.getAPI());
    }
  }
}
