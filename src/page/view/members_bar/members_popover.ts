/*
 * Lists everybody on a board in a popover with a search field, chat buttons and tools to remove
 * people. The view never closes itself: it triggers view:closed, and openMembersPopover ties that
 * to the popup and removes the view when the popup closes. Each row holds a child Avatar kept
 * under the user's id, whose drag events are passed on to the global Events for whoever takes the
 * drop.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { pressBeside } from '../../kit/drag/drag';
import { openPopover, type Popup } from '../../kit/popover';
import { Project } from '../../model/project';
import type { User } from '../../model/user';
import { Avatar, type AvatarViewType, mayAssign } from '../avatar/avatar';
import { avatarDragEvents } from '../avatar/avatar_drag';
import { followFaces } from '../avatar/face_template';
import { removeMember } from '../board/changes';
import { type AnyBoard, followBoard, kindLabel, kindOf, membersOf } from '../board/kinds';
import { drawSearchField } from '../common/search_field';
import { drawTool, nameWith } from '../common/tool_button';
import { openBoardChat, openDirectChat } from '../discussion/chats';
import { drawName } from '../members/member_template';

export interface MembersPopoverOptions {
  entityManager: EntityStore;
  model: AnyBoard;
  /** How the task board beside it is shown. Without one there are no tasks to drag faces onto. */
  viewType?: AvatarViewType | undefined;
}

/** Everybody on a board: to find, to chat with, to remove, and to drag onto tasks. */
export class MembersPopover extends View {
  /**
   * Kept trimmed, and applied again on each draw, so a change of the board does not undo the
   * search.
   */
  #searchText = '';

  constructor(private readonly options: MembersPopoverOptions) {
    super();
    const { entityManager, model } = options;
    const redraw = (): void => this.requestRender();
    const close = (): void => void this.trigger('view:closed');
    // With one person or none left the list closes, the same limit under which drawMemberFaces
    // shows no button.
    const changed = (): void => (membersOf(entityManager, model).length > 1 ? redraw() : close());
    followBoard(this, entityManager, model, { changed, gone: close });
    followFaces(this, entityManager, redraw);
    this.listenTo(entityManager.getCollection('DISCUSSION'), 'settled', redraw);
  }

  /**
   * Faces can be dragged only for a task board that is shown in some view; elsewhere there is no
   * task to drop them on.
   */
  get #hasDrags(): boolean {
    return this.options.model instanceof Project && this.options.viewType !== undefined;
  }

  protected override template(): TemplateResult {
    const { entityManager, model } = this.options;
    const users = membersOf(entityManager, model);
    const found = users.filter((user) => user.nameOrEmailContains(this.#searchText));
    const entityLabel = kindLabel(kindOf(model));
    // Decides the wording and style of the button at the bottom. The constructor redraws when
    // discussions settle, so the button turns from creating to opening once the chat exists.
    const hasChat = model.getDiscussion(entityManager) !== undefined;
    const prompt = i18n.getSingular('Type to find a member');
    return html`<h3>
        ${i18n.getSingular('{{entityLabel}} Members ({{count}})', { entityLabel, count: users.length })}
      </h3>
      ${drawSearchField(prompt, (text) => this.#search(text))}
      <ul class="people-rows members-list">
        ${repeat(
          found,
          ({ id }) => id,
          (user) => this.#drawRow(user, entityLabel),
        )}
        ${found.length ? nothing : html`<li class="row muted">${i18n.getSingular('Nothing found')}</li>`}
      </ul>
      <button
        type="button"
        class="btn wide ${hasChat ? 'open-board-chat' : 'btn-primary create-board-chat'}"
        @click=${() => openBoardChat(entityManager, model) && this.trigger('view:closed')}
      >
        <i class="icon-chat"></i>
        ${hasChat ? i18n.getSingular('Open Board Chat') : i18n.getSingular('Create Board Chat with Members')}
      </button>
      ${this.#hasDrags && model instanceof Project && mayAssign(model) ? html`<p class="small muted">${i18n.getSingular('Drag members on tasks to assign them')}</p>` : nothing}`;
  }

  /**
   * Draws at once instead of asking for a later render, so the rows match the text as soon as the
   * key is handled.
   */
  #search(text: string): void {
    this.#searchText = text.trim();
    this.render();
  }

  /**
   * One's own row has no chat button, and its tool says Leave instead of Remove. Without the
   * permission an empty span stands where the tool would be.
   */
  #drawRow(user: User, entityLabel: string): TemplateResult {
    const { entityManager, model } = this.options;
    const { user: self } = entityManager;
    const chat = (): void => {
      openDirectChat(entityManager, user.id);
      this.trigger('view:closed');
    };
    const label =
      user === self
        ? i18n.getSingular('Leave {{entityLabel}}', { entityLabel })
        : i18n.getSingular('Remove from {{entityLabel}}', { entityLabel });
    // A press on the name is handed to the face beside it, so the drag runs as if the face itself
    // had been pressed. If the avatar is not draggable the selector finds nothing and the press
    // has no effect.
    const dragFace = (press: PointerEvent): void => {
      const face = this.getView(user.id)?.el.querySelector('.member-draggable');
      if (face) pressBeside(press, face);
    };
    return html`<li class="row member" data-id=${user.id}>
      ${this.#avatar(user)}
      <span class=${this.#hasDrags ? 'drags-face' : ''} @pointerdown=${dragFace}
        >${drawName(user, user.isPendingUser() && i18n.getSingular('awaiting response'))}</span
      >
      ${
        user === self
          ? nothing
          : html`<button
              type="button"
              class="btn btn-quiet small on-hover"
              aria-label=${nameWith(i18n.getSingular('Chat'), user.getDisplayName())}
              @click=${chat}
            >
              <i class="icon-chat"></i>${i18n.getSingular('Chat')}
            </button>`
      }
      ${
        self && model.getMemberDeletePermission(user.id, self)
          ? drawTool('close', label, () => removeMember(entityManager, model, user.id), {
              className: 'small on-hover',
              of: user.getDisplayName(),
            })
          : html`<span class="no-tool"></span>`
      }
    </li>`;
  }

  /**
   * Makes the avatar on the first draw of a row and reuses it afterwards. A fresh one on each draw
   * would lose a drag in progress and register its listeners again.
   */
  #avatar(user: User): unknown {
    if (this.hasView(user.id)) return this.slot(user.id);
    const { entityManager, model, viewType } = this.options;
    const project = model instanceof Project ? model : undefined;
    const avatar = new Avatar({ entityManager, model: user, project, draggable: this.#hasDrags, viewType });
    // The drop target reads this id from the dragged element to learn who was dropped.
    avatar.el.dataset['id'] = user.id;
    // Cancelling is added to the shared list of events, so that a drag broken off also takes
    // is-dragging away again.
    for (const name of [...avatarDragEvents, 'drag:cancel'] as const) {
      avatar.on(name, (_avatar, event) => {
        // The list gives way to the tasks below it.
        if (name !== 'drag:drag') this.el.classList.toggle('is-dragging', name === 'drag:start');
        // The name gets a prefix, so drag:cancel goes out as member:drag:cancel, with the avatar
        // first and the event second. It is sent before the revert below, so listeners still see
        // the face where it was let go.
        Events.trigger(`member:${name}`, avatar, event);
        // On a canvas it stays where it was let go, unless a task has taken it.
        if (name === 'release') avatar.revert();
      });
    }
    this.addView(user.id, avatar).render();
    return this.slot(user.id);
  }
}

/** A second press on the same button closes it. */
export function openMembersPopover(anchor: Element, options: MembersPopoverOptions): Popup | undefined {
  // The view is rendered before the popup opens, so that the popup receives an element with its
  // content in it.
  const view = new MembersPopover(options).render();
  const popup = openPopover(view.el, {
    anchor,
    className: 'members-popover',
    label: i18n.getSingular('Members'),
    onClose: () => view.remove(),
  });
  // No popup comes back when the press closed the one already open. The new view was never shown
  // then and is removed here, since onClose will not do it.
  if (popup) view.on('view:closed', popup.close);
  else view.remove();
  return popup;
}
