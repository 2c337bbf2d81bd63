/*
 * Pieces of text and markup that several meeting views share. They hold no state: the lines are
 * drawn from the meeting and the store, and the button hands the meeting on through the
 * 'videoMeeting/open' event, leaving it to the listener to show it.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { createMomentFast } from '../../base/date/util';
import { Events } from '../../base/halvoran/events';
import { clipPlain } from '../../base/text/clip';
import type { EntityStore } from '../../collection/entities';
import type { VideoMeeting } from '../../model/video_meeting';

/** Which service holds a meeting, who began it and when. */
export function drawMeetingLines(store: EntityStore, meeting: VideoMeeting): TemplateResult {
  const host = store.getCollection('USER').get(meeting.get('createdBy'));
  // Another person's name is cut to fit 80, and the title keeps it whole. If the host is not in
  // the store, the line reads "Someone" and there is no title.
  const hostName = meeting.isHost(store.user?.id)
    ? i18n.getSingular('You')
    : clipPlain(host?.getDisplayName() ?? i18n.getSingular('Someone'), 80);
  // A meeting without a recorded start of its call shows when it was created.
  const startedAt = i18n.formatDate(
    createMomentFast(meeting.get('callStartedAt') ?? meeting.get('createdAt')),
    'HH:mm',
  );
  return html`<span class="meeting-service"
      >${i18n.getSingular('{{videoServiceLabel}} meeting', { videoServiceLabel: meeting.getVideoServiceLabel() })}</span
    >
    <span class="small" title=${host?.getDisplayName() ?? nothing}
      >${i18n.getSingular('Started by {{hostName}} at {{startedAt}}', { hostName, startedAt })}</span
    >`;
}

export const drawOpenMeeting = (videoMeeting: VideoMeeting): TemplateResult =>
  html`<button
    type="button"
    class="btn btn-primary small video-meeting-open"
    @click=${() => Events.trigger('videoMeeting/open', { videoMeeting })}
  >
    ${i18n.getSingular('Open meeting')}
  </button>`;

/**
 * Matches what confirming does: a host ends the meeting for everybody, others just go.
 */
export const closeQuestion = (isHost: boolean): string =>
  isHost
    ? i18n.getSingular('Are you sure you want to end the meeting? The meeting will finish for all participants.')
    : i18n.getSingular('Are you sure you want to leave the meeting?');
