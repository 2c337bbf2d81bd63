// In no screen of the program.
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { clipPlain } from '../../base/text/clip';
import type { EntityStore } from '../../collection/entities';
import type { Project } from '../../model/project';
import type { User } from '../../model/user';
import { drawFace, followFaces } from '../avatar/face_template';
import { removeMember } from '../board/changes';
import { followBoard } from '../board/kinds';
import { openDirectChat } from '../discussion/chats';
import { drawName } from '../members/member_template';
import { BasePopover } from '../widgets/base_popover';

interface MemberPopoverOptions {
  entityManager: EntityStore;
  model: Project;
  member: User;
  targetEl: Element;
}

/** One member of a task board, under something that shows them. */
export class ProjectMemberPopover extends BasePopover {
  protected override readonly popoverClass = 'member-popover';
  protected override readonly roundedArrow = true;
  protected override readonly label: string;

  /**
   * Fields of a subclass are set only after super() returns, so the base constructor runs before
   * popoverClass, roundedArrow and label have their values.
   */
  constructor(private readonly options: MemberPopoverOptions) {
    super({ attachTo: options.targetEl, showArrow: true });
    const { entityManager, model, member } = options;
    this.label = member.getDisplayName();
    const changed = (): void => this.requestRender();
    // A change of the board redraws the content, while the loss of the board closes the popover,
    // as there is nothing left to show the member of.
    followBoard(this, entityManager, model, { changed, gone: () => this.close() });
    followFaces(this, entityManager, changed);
    this.listenTo(entityManager.getCollection('DISCUSSION'), 'settled', changed);
  }

  /**
   * Whether the member is gone is read from the board after the wait, not from a result of
   * removeMember. If they are still on it, the popover stays open.
   */
  async #remove(): Promise<void> {
    const { entityManager, model, member } = this.options;
    await removeMember(entityManager, model, member.id);
    if (!model.isUserMember(member.id)) this.close();
  }

  protected content(): TemplateResult {
    const { entityManager, model, member } = this.options;
    const { user } = entityManager;
    // Somebody who has not yet answered the invitation gets that said in place of the email
    // address.
    const note = member.isPendingUser() ? i18n.getSingular('awaiting response') : member.get('email');
    return html`${drawFace(member, { size: 56, isDecorative: true })} ${drawName(member, note)}
    ${member === user ? nothing : this.#drawChatButton()}
    ${
      user && model.getMemberDeletePermission(member.id, user)
        ? html`<div class="menu-divider"></div>
            <button type="button" class="btn btn-quiet warn wide" @click=${() => void this.#remove()}>
              ${member === user ? i18n.getSingular('Leave Task Board') : i18n.getSingular('Remove from Task Board')}
            </button>`
        : nothing
    }`;
  }

  /**
   * Left out for oneself by content(). The wording depends on whether a one-to-one chat exists at
   * the time of drawing, which is why the constructor redraws when the discussions settle.
   */
  #drawChatButton(): TemplateResult {
    const { entityManager, member } = this.options;
    const hasChat = entityManager.getCollection('DISCUSSION').getOneToOneByUserId(entityManager, member.id);
    // Used twice: with the full display name for the tooltip, and with the first name, clipped
    // with a limit of 12, for the visible text.
    const text = (userName: string): string =>
      hasChat ? i18n.getSingular('Message {{userName}}', { userName }) : i18n.getSingular('Start Chat');
    const open = (): void => {
      openDirectChat(entityManager, member.id);
      this.close();
    };
    return html`<button type="button" class="btn wide" title=${text(member.getDisplayName())} @click=${open}>
      <i class="icon-chat"></i>${text(clipPlain(member.getFirstName(), 12))}
    </button>`;
  }
}
