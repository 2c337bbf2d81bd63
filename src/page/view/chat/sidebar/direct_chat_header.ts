/*
 * Draws the face, name and status of the other person, or of the user in their own notes, above a
 * chat. The status comes from a presence object that lives as long as the view, and its changes,
 * like those of the person, the user's discussions and the abilities, lead to a redraw. In own
 * notes the status is a button that opens a dialog and the tools shrink to a close button. For
 * others there is a menu, whose task entry is passed up as an event.
 */
import { html, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { escapeHtml } from '../../../../shared/html_text';
import { i18n } from '../../../../shared/i18n/current';
import { toImage } from '../../../base/emoji/convert';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { openDialog } from '../../../base/overlay/dialog';
import { serverNow } from '../../../base/server_time/server_time';
import { drawHtml } from '../../../base/text/draw_html';
import { increment, track } from '../../../base/tracking/tracking';
import { UserPresence } from '../../../base/user/presence';
import type { MenuEntry } from '../../../kit/menu';
import { drawFace } from '../../avatar/face_template';
import { signedInUser } from '../../common/signed_in';
import { SetPresenceStatus } from '../../user/set_presence_status';
import { drawChatTools, drawCloseSidebar } from '../header_tools';
import type { PersonOptions } from './direct_chat_content';

/** The head of the chat with one person: who they are, whether they are there, and what can be done with them. */
export class PersonOverviewControls extends View<{ 'event:addTask': [] }> {
  readonly #presence: UserPresence;

  constructor(private readonly options: PersonOptions) {
    super(document.createElement('header'));
    const { entityManager, person } = options;
    const redraw = (): void => this.requestRender();
    this.el.className = 'chat-header';
    // The presence object reports status changes by itself, so it must be destroyed along with the
    // view, or it would go on asking a removed header to redraw.
    this.#presence = new UserPresence({ user: person, node: this, onStatusChange: redraw });
    this.own(() => this.#presence.destroy());
    this.listenTo(person, 'change', redraw);
    this.listenTo(signedInUser(entityManager), 'change:discussions', redraw);
    this.listenTo(Events, 'abilities:changed', redraw);
  }

  protected override template(): TemplateResult {
    const { entityManager, person, model } = this.options;
    const isSelf = person === entityManager.user;
    const name = person.getDisplayName();
    const text = this.#presence.getStatusText();
    // The status text is escaped before the emoji are turned into images, since drawHtml takes
    // markup: the other way round would escape the images too. The title gets the plain text,
    // which lit escapes.
    const status = html`<i class="status-dot" style=${styleMap({ background: this.#presence.getStatusColor() })}></i
      ><span class="clip" title=${text}>${drawHtml(toImage(escapeHtml(text), false))}</span>`;
    const setStatus = (): void => void openDialog(new SetPresenceStatus({ entityManager }));
    return html`${drawFace(person, { isDecorative: true })}
      <div class="titles">
        <h2 class="clip user-name" title=${name}><bdi>${name}</bdi></h2>
        ${
          isSelf
            ? html`<button
                type="button"
                class="presence-status-wrapper"
                aria-description=${i18n.getSingular('Set a status')}
                @click=${setStatus}
              >
                ${status}<i class="icon-edit"></i>
              </button>`
            : html`<p class="presence-status-wrapper">
                ${person.isPendingUser() ? i18n.getSingular('awaiting response') : status}
              </p>`
        }
      </div>
      ${isSelf ? drawCloseSidebar() : drawChatTools(entityManager, model, () => this.#entries())}`;
  }

  /**
   * Handed to the chat tools as a function, so each call looks up the contact anew. Without a
   * contact for this person there is nothing to hide, and that entry is disabled.
   */
  #entries(): MenuEntry[] {
    const { entityManager, person, model } = this.options;
    const user = signedInUser(entityManager);
    // Does not call run itself: it sends run along with the close event, and leaves it to the
    // listener when to carry it out.
    const end = (run: () => void) => (): void => void Events.trigger('people/sidebar/close', run);
    const close = (): void => {
      // Closing records a time on the user for this discussion; it deletes neither the chat nor
      // its messages here.
      user.setDiscussionClosedAt(entityManager, model.id, serverNow());
      track('discussion closed');
      increment('#discussion closed');
    };
    return [
      { icon: 'tasks', label: i18n.getSingular('Send task'), run: () => this.trigger('event:addTask') },
      'divider',
      { icon: 'close', label: i18n.getSingular('Close chat'), run: end(close) },
      {
        icon: 'hide',
        label: i18n.getSingular('Hide contact'),
        isDisabled: !user.getContact(person.id),
        run: end(() => user.hideContact(entityManager, person.id)),
      },
    ];
  }
}
