/*
 * Sorts the members of a board into those who follow its live share and the others, and draws both
 * lists with buttons below them. One button leads to a chat with the members: an existing one is
 * looked for first, and one is made only on a press that finds none. Two members get their direct
 * chat, other numbers a group chat. The presenter can also invite those who do not follow.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { getRandomAvatarPaletteId } from '../../base/avatar_palette/util';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { serverNow } from '../../base/server_time/server_time';
import type { EntityStore } from '../../collection/entities';
import type { Discussion } from '../../model/discussion';
import type { User } from '../../model/user';
import type { ShellEntityManager } from '../app/contracts';
import { drawFace } from '../avatar/face_template';
import { inviteFollowers } from '../board/actions';
import type { AnyBoard } from '../board/kinds';
import { signedInUser } from '../common/signed_in';
import { getOrCreateDirectChat } from '../discussion/chats';

/** The presenter counts as following. */
export function splitMembers(board: AnyBoard, store: EntityStore): Record<'following' | 'others', User[]> {
  const { presenter, followers = [] } = board.getPresentation() ?? {};
  // Ids without a user in the store are dropped, so both lists together can be shorter than the
  // count of members on the bar. A follower who is not a member is in neither.
  const members = board.getMemberUserIds().flatMap((id) => store.getCollection('USER').get(id) ?? []);
  const following = members.filter(({ id }) => id === presenter || followers.includes(id));
  return { following, others: members.filter((user) => !following.includes(user)) };
}

/** Who follows a live share and who does not, and the way to a chat with all of them. */
export class PresentationFollowers extends View {
  constructor(private readonly options: { model: AnyBoard; entityManager: ShellEntityManager }) {
    super();
    this.el.className = 'presentation-followers';
    this.initTooltips();
  }

  /** The other one of two members. */
  get #partnerId(): string | undefined {
    const ids = this.options.model.getMemberUserIds();
    // Undefined for any other number of members, which sends #findChat and #createChat on to group
    // chats.
    return ids.length === 2 ? ids.find((id) => id !== this.options.entityManager.user?.id) : undefined;
  }

  #findChat(): Discussion | undefined {
    const { model, entityManager } = this.options;
    const chats = entityManager.getCollection('DISCUSSION');
    if (this.#partnerId) return chats.getOneToOneByUserId(entityManager, this.#partnerId);
    const ids = model.getMemberUserIds();
    // People from outside the board do not rule a chat out, only a missing member does. For
    // members a, b and c, a chat of a, b, c and d will do, but one of a and b will not.
    const holdsAll = (chat: Discussion): boolean =>
      ids.every((id) => chat.get('members').some(({ userId }) => userId === id));
    // The order matters, since find takes the first chat that fits.
    return chats.filterByType('MULTI_USER').orderByRecent(entityManager).models.find(holdsAll);
  }

  #createChat(): Discussion {
    const { model, entityManager } = this.options;
    if (this.#partnerId) return getOrCreateDirectChat(entityManager, this.#partnerId);
    // One time serves for the chat and for all its members, so they count as added at the instant
    // it was created.
    const [createdBy, createdAt] = [signedInUser(entityManager).id, serverNow()];
    const members = model.getMemberUserIds().map((userId) => ({ userId, addedBy: createdBy, addedAt: createdAt }));
    return entityManager.addEntity({
      entityType: 'DISCUSSION',
      attributes: { type: 'MULTI_USER', createdBy, createdAt, members, avatarPalette: getRandomAvatarPaletteId() },
    });
  }

  protected override template(): TemplateResult {
    const { model, entityManager } = this.options;
    const { following, others } = splitMembers(model, entityManager);
    const isPresenter = model.getPresentation()?.presenter === entityManager.user?.id;
    // Decides the words on the button and whether it is there at all: while no chat is found, only
    // the presenter is offered to create one.
    const hasChat = this.#findChat() !== undefined;
    const openChat = (): void =>
      void Events.trigger('people/sidebar/chat/open', (this.#findChat() ?? this.#createChat()).id, true);
    return html`${drawPeople(i18n.getSingular('Following'), following, i18n.getSingular('No active followers...'))}
      ${drawPeople(i18n.getSingular('Not following'), others, i18n.getSingular('All following...'))}
      <footer>
        ${
          hasChat || isPresenter
            ? html`<button type="button" class="btn small group-chat" @click=${openChat}>
                <i class="icon-chat"></i>
                ${hasChat ? i18n.getSingular('Open group chat') : i18n.getSingular('Create group chat')}
              </button>`
            : nothing
        }
        ${
          isPresenter && others.length
            ? html`<button
                type="button"
                class="btn btn-quiet small"
                @click=${() => void inviteFollowers(entityManager, model)}
              >
                ${i18n.getSingular('Invite followers')}
              </button>`
            : nothing
        }
      </footer>`;
  }
}

/**
 * A constant below the class that uses it works, since template() first runs after the whole
 * module has loaded.
 */
const drawPeople = (heading: string, users: readonly User[], placeholder: string): TemplateResult =>
  html`<section aria-label=${heading}>
    <h4>${heading}</h4>
    <div class="faces">${users.length ? users.map((user) => drawFace(user, { size: 32 })) : placeholder}</div>
  </section>`;
