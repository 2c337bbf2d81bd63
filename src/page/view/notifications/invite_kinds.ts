/*
 * Draws the notifications that ask for an answer elsewhere: a contact's invitation, matters of the
 * account site, and a running meeting. Each class adds one action to the common entry and
 * withholds it once the notification is dismissed or what the action needs is missing. Buttons act
 * through global events and then ask the panel to close, while the account link opens a new tab.
 */
import { html, nothing } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { getOrCreateDirectChat } from '../discussion/chats';
import { type NotificationOptions, ViewNotification } from './notification';

export class ViewNotificationContactInvite extends ViewNotification {
  /**
   * Tells what the inviter has sent in place of the time, which stays when both counts are zero or
   * absent. With 2 messages and no task it says '2 messages'; with both, it names both.
   */
  protected override drawTime(): unknown {
    const { numberMessagesReceived: messages = 0, numberTasksReceived: tasks = 0 } = this.model.get('data');
    if (messages <= 0 && tasks <= 0) return super.drawTime();
    const numberOfMessages = i18n.getPlural('a message', '{{count}} messages', { count: messages });
    const numberOfTasks = i18n.getPlural('a task', '{{count}} tasks', { count: tasks });
    // Matters only when one count is positive; the return below uses both phrases otherwise.
    const numberOfEntities = messages > 0 ? numberOfMessages : numberOfTasks;
    return messages > 0 && tasks > 0
      ? i18n.getSingular('They have sent you {{numberOfMessages}} and {{numberOfTasks}}', {
          numberOfMessages,
          numberOfTasks,
        })
      : i18n.getSingular('They have sent you {{numberOfEntities}}', { numberOfEntities });
  }

  protected override drawAction(): unknown {
    const { inviterUserId } = this.model.get('data');
    if (this.model.isDismissed() || !inviterUserId) return nothing;
    // If the notification has news, dismiss puts the entry aside and leaves it undismissed; the
    // chat opens either way.
    const open = (): void => {
      this.dismiss();
      Events.trigger('people/sidebar/chat/open', getOrCreateDirectChat(this.entityManager, inviterUserId).id);
      this.trigger('event:viewContactInvite');
    };
    return html`<button type="button" class="btn small" @click=${open}>${i18n.getSingular('View invite')}</button>`;
  }
}

/** What is settled on the account site: a transfer, an invitation to a team, or the permission to read notes. */
export class ViewNotificationAccountLink extends ViewNotification {
  protected override drawAction(): unknown {
    const { url } = this.model.get('data');
    // Anything but a path could lead to another host.
    if (this.model.isDismissed() || !url?.startsWith('/')) return nothing;
    return html`<a class="btn small" href=${conf.services.account.url + url} target="_blank" rel="noopener"
      >${this.#label}</a
    >`;
  }

  /**
   * Both kinds of transfer end in the last case, and so would any further type sent to this class,
   * which would then need a label of its own.
   */
  get #label(): string {
    if (this.model.isTypeEvernoteReauth()) return i18n.getSingular('Re-authorize');
    return this.model.isTypeProTeamInviteCreated()
      ? i18n.getSingular('View Invite')
      : i18n.getSingular('View Transfer');
  }
}

/** Leads into a meeting for as long as it lasts. */
export class ViewNotificationVideoMeetingStarted extends ViewNotification {
  constructor(options: NotificationOptions) {
    super(options);
    // The base class doesn't fetch the meeting, so the button depends on what the collection holds
    // and has to be drawn again when that settles.
    this.listenTo(options.entityManager.getCollection('VIDEO_MEETING'), 'settled', () => this.requestRender());
  }

  protected override drawAction(): unknown {
    // Asked at each draw, so the button is missing while the meeting is unknown and goes once it
    // is no longer in progress.
    const videoMeeting = this.entityManager.getCollection('VIDEO_MEETING').get(this.model.get('data').videoMeetingId);
    if (this.model.isDismissed() || !videoMeeting?.isStatusInProgress()) return nothing;
    const open = (): void => {
      Events.trigger('videoMeeting/open', { videoMeeting });
      this.trigger('event:hide');
    };
    return html`<button type="button" class="btn small" @click=${open}>${i18n.getSingular('Open meeting')}</button>`;
  }
}
