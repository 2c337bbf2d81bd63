/*
 * Shows a dialog with two sides: the people to invite on the left, the present members on the
 * right. PeopleToAdd holds the choice and reports each change of it, upon which the dialog draws
 * its title, count and button anew. On submit the text still in the field is taken first, then the
 * invitees are handed to sendInvites and the dialog closes without waiting for an answer.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import type { ShellEntityManager } from '../app/contracts';
import { BoardDialog, type FadeOption } from '../board/board_dialog';
import { type AnyBoard, followBoard, kindLabel, kindOf, membersOf } from '../board/kinds';
import { drawCancelButton, onSubmit } from '../common/dialog_parts';
import { sendInvites } from './invites';
import { ListMembers } from './list_members';
import { PeopleToAdd } from './members';
import { drawMembersSide } from './members_side';

interface AddMembersOptions extends FadeOption {
  entityManager: ShellEntityManager;
  model: AnyBoard;
}

/**
 * Keyed by the kind of board, so that each kind has its own event on the bus when the dialog has
 * closed.
 */
const closedEvents = {
  PAPER: 'paper:members:modal:closed',
  PROJECT: 'project:members:modal:closed',
  PROJECT_BOARD: 'project_board:members:modal:closed',
} as const;

/** Invites people to a board, beside those who are on it. */
export class AddMembers extends BoardDialog {
  readonly #people: PeopleToAdd;

  constructor(private readonly options: AddMembersOptions) {
    super(options);
    const { entityManager, model } = options;
    const entityType = kindOf(model);
    this.#people = this.addView('people', new PeopleToAdd({ entityManager, entityType, model })).render();
    // The title, the button and the footer depend on the number of invitees, which is kept in the
    // child view, so the host has to render as well.
    this.#people.on('members:updated', () => this.render());
    this.addView('members', new ListMembers(entityManager, model)).render();
    // A board that disappears while the dialog is open takes the dialog with it.
    followBoard(this, entityManager, model, { changed: () => this.requestRender(), gone: () => this.close() });
    this.on('view:closed', () => Events.trigger(closedEvents[entityType]));
  }

  #invite(): void {
    // A second submit while the dialog is already closing must not send the invitations twice.
    // Text that is no address stops everything here and leaves the dialog open.
    if (!this.modal.isOpen || !this.#people.takeTyped()) return;
    // Read only after takeTyped, which may have added one more person.
    const { invitees } = this.#people;
    if (!invitees.length) return;
    sendInvites(this.options.entityManager, this.options.model, invitees);
    this.close();
  }

  /**
   * With a count of 3 on a task board the button reads "Invite 3 people to Task Board"; with 0 it
   * falls back to a wording without a number.
   */
  #texts(count: number): { title: string; button: string } {
    const { model } = this.options;
    const values = { entityLabel: kindLabel(kindOf(model)), count };
    if (model.isTypeTemplate()) {
      const title = i18n.getSingular('Share {{entityLabel}} Template', values);
      const button = i18n.getPlural(
        'Share {{entityLabel}} Template with 1 person',
        'Share {{entityLabel}} Template with {{count}} people',
        values,
      );
      // A template has no separate wording for nobody, so the title serves for the button too.
      return { title, button: count ? button : title };
    }
    const button = count
      ? i18n.getPlural('Invite 1 person to {{entityLabel}}', 'Invite {{count}} people to {{entityLabel}}', values)
      : i18n.getSingular('Invite people to {{entityLabel}}', values);
    return { title: i18n.getSingular('Add people to {{entityLabel}}', values), button };
  }

  protected override template(): TemplateResult {
    const { entityManager, model } = this.options;
    const count = this.#people.invitees.length;
    const { title, button } = this.#texts(count);
    // The footer prevents the default of mousedown, so a press on its buttons does not take the
    // focus from the field before the click arrives.
    return html`<div class="modal two-sides add-members">
      <form class="main-side" @submit=${onSubmit(() => this.#invite())}>
        <header><h2>${title}</h2></header>
        <div class="side-body">${this.slot('people')}</div>
        <footer ?hidden=${!count} @mousedown=${(event: Event) => event.preventDefault()}>
          ${drawCancelButton()}
          <button class="btn btn-primary" ?disabled=${!count}>${button}</button>
        </footer>
      </form>
      ${drawMembersSide(membersOf(entityManager, model).length, this.slot('members'))}
    </div>`;
  }
}
