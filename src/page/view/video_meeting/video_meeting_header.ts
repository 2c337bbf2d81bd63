/*
 * Draws the video meetings that are in progress and lets the user open one, go to the chat or
 * board it belongs to or, as its host, end it. No copy of the meetings is kept: a draw reads them
 * from the VIDEO_MEETING collection, and that collection's 'settled' event asks for the next draw.
 * Opening a place, or a meeting being opened, also triggers 'event:hide', by which the view asks
 * its owner to put the panel away.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { Discussion } from '../../model/discussion';
import type { VideoMeeting } from '../../model/video_meeting';
import type { ShellEntityManager } from '../app/contracts';
import { openBoard } from '../board/kinds';
import type { HeaderPanelEvents } from '../header/panels';
import { closeQuestion, drawMeetingLines, drawOpenMeeting } from './meeting_template';

/**
 * The lookup in #drawMeeting falls back to DISCUSSION for a null or undefined entityType, so a new
 * type needs an entry of its own here.
 */
const icons = { DISCUSSION: 'chat', PROJECT: 'task-board', PAPER: 'mind-map' } as const;

/** The meetings that are going on, under their button in the header. */
export class VideoMeetingHeader extends View<HeaderPanelEvents> {
  constructor(private readonly options: { entityManager: ShellEntityManager }) {
    super();
    this.el.className = 'video-meeting-header';
    this.listenTo(options.entityManager.getCollection('VIDEO_MEETING'), 'settled', () => this.requestRender());
    // The event comes over the shared bus, so the panel also hides when a meeting is opened from
    // somewhere else, such as a menu.
    this.listenTo(Events, 'videoMeeting/open', () => this.trigger('event:hide'));
  }

  protected override template(): TemplateResult {
    const { models } = this.options.entityManager.getCollection('VIDEO_MEETING').filterByInProgress();
    return html`<h2>${i18n.getSingular('Video meetings')}</h2>
      ${
        models.length
          ? html`<ul>
              ${models.map((meeting) => this.#drawMeeting(meeting))}
            </ul>`
          : html`<p class="muted">${i18n.getSingular('No Video Meetings in Progress')}</p>`
      }`;
  }

  #drawMeeting(meeting: VideoMeeting): TemplateResult {
    const { entityManager } = this.options;
    const name = meeting.getEntityName(entityManager);
    return html`<li data-id=${meeting.id}>
      <span class="sign"><i class="icon-${icons[meeting.get('entityType') ?? 'DISCUSSION']}"></i></span>
      <p>
        <strong class="clip" title=${name}><bdi>${name}</bdi></strong
        >${drawMeetingLines(entityManager, meeting)}
      </p>
      <div class="actions">
        ${drawOpenMeeting(meeting)}
        <button type="button" class="btn btn-quiet small" @click=${() => this.#openPlace(meeting)}>
          ${i18n.getSingular('Open {{entityTypeLabel}}', { entityTypeLabel: meeting.getEntityTypeLabel() })}
        </button>
        ${
          meeting.isHost(entityManager.user?.id)
            ? html`<button
                type="button"
                class="btn btn-quiet small end-meeting"
                @click=${() => this.#askToEnd(meeting)}
              >
                ${i18n.getSingular('End Meeting')}
              </button>`
            : nothing
        }
      </div>
    </li>`;
  }

  /**
   * Chats open in the sidebar and anything else as a board. Where the meeting's entity can't be
   * found, the panel still hides but nothing opens.
   */
  #openPlace(meeting: VideoMeeting): void {
    const place = meeting.getEntity(this.options.entityManager);
    this.trigger('event:hide');
    if (place instanceof Discussion) Events.trigger('people/sidebar/chat/open', place.id, true);
    else if (place) openBoard(place);
  }

  #askToEnd(meeting: VideoMeeting): void {
    const { entityManager } = this.options;
    Alert.confirm(closeQuestion(true), (isConfirmed) => {
      // The answer comes later, and by then the meeting may have been deleted or ended by somebody
      // else, so its state is read again here.
      if (!isConfirmed || meeting.isDeleted() || !meeting.isStatusInProgress()) return;
      // The user's presence is cleared for Jitsi meetings alone; one held by another service
      // leaves it as it is.
      if (meeting.isVideoServiceJitsi()) entityManager.user?.clearPresenceStatus(entityManager);
      meeting.endMeeting(entityManager, entityManager.getAPI());
    });
  }
}
