/*
 * Draws a dialog that lists the other members of a board as rows with checkboxes and sends one
 * message with the ids of those who are still ticked. Who is called is not stored: it is worked
 * out at each draw, and again at sending, from the members, the followers of the presentation and
 * the ids that were unticked. Changes to the board or to faces draw the dialog again, and the end
 * of the live share closes it.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import type { EntityStore } from '../../collection/entities';
import type { User } from '../../model/user';
import { drawFace, followFaces } from '../avatar/face_template';
import { BoardDialog, type FadeOption } from '../board/board_dialog';
import { type AnyBoard, followBoard, kindOf, membersOf } from '../board/kinds';
import { drawCancelButton, drawCloseButton, isChecked, onSubmit } from '../common/dialog_parts';
import { drawName } from '../members/member_template';

interface FollowersOptions extends FadeOption {
  entityManager: EntityStore;
  model: AnyBoard;
}

/** Calls members of a board to follow its live share. At first all are called who don't follow yet. */
export class InviteFollowers extends BoardDialog {
  /**
   * Holds the unticked ids rather than the ticked ones, so a member who joins the board while the
   * dialog is open starts out ticked.
   */
  readonly #leftOut = new Set<string>();

  constructor(private readonly options: FollowersOptions) {
    super(options, { focus: '.btn-primary:enabled' });
    const { entityManager, model } = options;
    const changed = (): unknown => (model.isPresentationActive() ? this.requestRender() : this.close());
    followBoard(this, entityManager, model, { changed, gone: () => this.close() });
    followFaces(this, entityManager, () => this.requestRender());
  }

  #others(): User[] {
    const { entityManager, model } = this.options;
    return membersOf(entityManager, model).filter((user) => user !== entityManager.user);
  }

  #isFollowing({ id }: User): boolean {
    return this.options.model.getPresentation()?.followers.includes(id) ?? false;
  }

  /**
   * An empty array drops the member and a bare id is kept as one element, so this filters and maps
   * in one pass. If one member follows, a second is unticked and a third is untouched, only the
   * third id is left.
   */
  #called(): string[] {
    return this.#others().flatMap((user) => (this.#isFollowing(user) || this.#leftOut.has(user.id) ? [] : user.id));
  }

  #send(): void {
    const { entityManager, model } = this.options;
    if (!this.modal.isOpen) return;
    entityManager.queueCustomMessage({
      messageType: 'INVITE_TO_PRESENTATION',
      data: { entityType: kindOf(model), entityId: model.id, userIds: this.#called() },
      // The dialog closes without waiting for this answer, so a failure has to be told by an alert
      // of its own. A status of 299 stays quiet, 300 is reported.
      processedCallback: ({ status }) =>
        status >= 300 && Alert.error(i18n.getSingular('The invitations could not be sent.')),
    });
    this.close();
  }

  protected override template(): TemplateResult {
    const others = this.#others();
    const count = this.#called().length;
    return html`<form class="modal invite-followers" @submit=${onSubmit(() => this.#send())}>
      <header>
        <h2>${i18n.getSingular('Invite members to follow')}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">
        <p class="muted">
          ${
            others.length
              ? i18n.getSingular('They get a notification that leads them to your Live Share.')
              : i18n.getSingular('Nobody else is on this board yet. Add people first, then invite them to follow.')
          }
        </p>
        ${
          others.length
            ? html`<div class="people-rows">
                ${repeat(
                  others,
                  ({ id }) => id,
                  (user) => this.#drawRow(user),
                )}
              </div>`
            : nothing
        }
      </div>
      <footer>
        ${drawCancelButton()}
        <button class="btn btn-primary" ?disabled=${!count}>
          ${count ? i18n.getPlural('Invite 1 person', 'Invite {{count}} people', { count }) : i18n.getSingular('Invite')}
        </button>
      </footer>
    </form>`;
  }

  #drawRow(user: User): TemplateResult {
    const isFollowing = this.#isFollowing(user);
    const choose = (event: Event): void => {
      if (isChecked(event)) this.#leftOut.delete(user.id);
      else this.#leftOut.add(user.id);
      // Changing the set draws nothing by itself, and the number on the button depends on it.
      this.render();
    };
    // A click changes the box without lit-html knowing, so live compares with the box in the page
    // and not with the value drawn last. Someone who follows is shown ticked even if the id is
    // still in the set.
    return html`<label class="row">
      ${drawFace(user, { showPresence: true, isDecorative: true })}
      ${drawName(user, isFollowing && i18n.getSingular('Following'))}
      <input
        type="checkbox"
        class="check"
        ?disabled=${isFollowing}
        .checked=${live(isFollowing || !this.#leftOut.has(user.id))}
        @change=${choose}
      />
    </label>`;
  }
}
