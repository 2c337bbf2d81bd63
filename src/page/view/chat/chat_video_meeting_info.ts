import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { isRecord } from '../../../shared/json';
import { View } from '../../base/halvoran/view';
import type { Discussion } from '../../model/discussion';
import type { ShellEntityManager } from '../app/contracts';
import { drawTool } from '../common/tool_button';
import { drawMeetingLines, drawOpenMeeting } from '../video_meeting/meeting_template';

const closedKey = 'closedVideoMeetingChatInfos';

/** Says that a meeting of the chat is going on, until it ends or the person has closed the strip for that meeting. */
export class ChatVideoMeetingInfo extends View {
  constructor(private readonly options: { entityManager: ShellEntityManager; model: Discussion }) {
    super();
    const meetings = options.entityManager.getCollection('VIDEO_MEETING');
    this.listenTo(meetings, 'settled', () => this.requestRender());
    this.listenTo(meetings, 'videoPopupOpen', () => this.requestRender());
  }

  protected override template(): TemplateResult | typeof nothing {
    const { entityManager, model } = this.options;
    const videoMeeting = entityManager
      .getCollection('VIDEO_MEETING')
      .findByInProgressEntityTypeAndId('DISCUSSION', model.id);
    if (!videoMeeting || this.#closed[videoMeeting.id]) return nothing;
    const close = (): void => {
      entityManager.getStorage().setObj(closedKey, { ...this.#closed, [videoMeeting.id]: true });
      this.render();
    };
    return html`<div class="banner video-meeting-info" role="status">
      <i class="icon-video"></i>
      <p>${drawMeetingLines(entityManager, videoMeeting)}</p>
      ${videoMeeting.isVideoPopupOpen ? nothing : drawOpenMeeting(videoMeeting)}
      ${drawTool('close', i18n.getSingular('Close'), close, { className: 'small close-info' })}
    </div>`;
  }

  get #closed(): Readonly<Record<string, unknown>> {
    const stored = this.options.entityManager.getStorage().getObj(closedKey);
    return isRecord(stored) ? stored : {};
  }
}
