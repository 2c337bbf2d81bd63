import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../../../shared/i18n/current';
import { PatchBuilder } from '../../../../../shared/protocol/patch_builder';
import { slot } from '../../../../base/halvoran/slot';
import { increment, track } from '../../../../base/tracking/tracking';
import { closePopupOf, openPopover } from '../../../../kit/popover';
import { mayUnassign } from '../../../../model/permissions/permissions';
import { Project } from '../../../../model/project';
import type { User } from '../../../../model/user';
import { drawFace, followFaces } from '../../../avatar/face_template';
import { createBoard } from '../../../board/actions';
import type { AnyBoard } from '../../../board/kinds';
import { boardEntries, recentBoardEntries } from '../../../component_kit/entity_entries';
import { EntityPicker } from '../../../component_kit/entity_picker';
import type { Layout, TaskContext } from '../../context';
import { drawAction, drawProperty, TaskField, withButton } from '../field';
import { checkMayCreateOn, mayCreateOn, moveTask } from '../move';
import { AddAssignees } from './add_assignees';
import { findByAddress, inviteAndAssign } from './invitations';

const invitationShownMs = 2500;

/** The people who have the task, and the ways to more of them. A task of the inbox needs a board first. */
export class TaskMembers extends TaskField {
  readonly #chooserPlace = document.createElement('div');
  /** Addresses for which the service has been asked. */
  #invited: readonly string[] = [];
  #dropTimer: (() => void) | undefined;

  constructor(
    context: TaskContext,
    private readonly layout: Layout,
  ) {
    super(context, 'task-members');
    followFaces(this, context.entityManager, () => this.requestRender());
    this.listenTo(
      context.entityManager.getCollection('PROJECT'),
      'settled',
      () => context.isInbox && this.requestRender(),
    );
    // The field's own list takes the first Escape.
    this.listenToDom(this.el, 'keydown', (event) => {
      if (event.key !== 'Escape' || !this.hasView('add')) return;
      event.preventDefault();
      this.el.querySelector<HTMLElement>('.add-assignee')?.focus();
    });
  }

  protected override template(): TemplateResult {
    const { context } = this;
    const users = context.findUsers(context.task.getAssignedUserIds());
    const waiting = this.#invited.filter((address) => !findByAddress(users, address));
    const canAdd = context.can('task/update/assigned');
    const label = i18n.getSingular('Add Assignee');
    const add = html`<button
      type="button"
      class="btn btn-quiet small add-assignee ${users.length ? 'btn-icon' : ''} ${canAdd ? '' : 'disabled'}"
      title=${users.length ? label : nothing}
      aria-label=${label}
      aria-expanded=${this.hasView('add')}
      @mousedown=${(event: Event) => event.preventDefault()}
      @click=${() => this.#toggleField()}
    >
      <i class="icon-plus"></i>${users.length ? nothing : label}
    </button>`;
    return html`${drawProperty(
      'user',
      i18n.getSingular('Assigned ({{count}})', { count: users.length }),
      html`${repeat(
        users,
        ({ id }) => id,
        (user) => this.#drawMember(user),
      )}${context.isInbox ? this.#drawBoardChooser() : add}
      ${waiting.length ? html`<p class="assignee-placeholder" role="status">${i18n.getSingular('Adding {{email}}', { email: waiting.join(',') })}</p>` : nothing}`,
    )}${this.slot('add')}`;
  }

  #drawMember(user: User): TemplateResult {
    const open = (anchor: HTMLElement): void => {
      if (closePopupOf(anchor)) return;
      const card = this.replaceView('member', new MemberPopover(this.context, user)).render();
      const popup = openPopover(card.el, { anchor, label: user.getDisplayName(), onClose: () => card.remove() });
      card.on('view:closed', () => popup?.close());
    };
    return html`<button type="button" class="assignee-member" aria-haspopup="dialog" @click=${withButton(open)}>
      ${drawFace(user, { size: 24, showPresence: true, isDecorative: true })}<bdi class="clip"
        >${user.getDisplayName()}</bdi
      >
    </button>`;
  }

  #toggleField(): void {
    const { context } = this;
    if (this.hasView('add')) return this.#closeField();
    if (
      !context.ask('task/update/assigned', {
        onTemplate: i18n.getSingular('You cannot change who is assigned to template tasks'),
      })
    )
      return;
    const field = this.hold('add', new AddAssignees(context, this.layout));
    const close = (): unknown => field.isRemoved || this.#closeField();
    field.on('view:closed', () => {
      // Not in the middle of the field's own blur; and what stands below it moves up, so nobody may be pressing on that.
      if (!document.querySelector(':active')) queueMicrotask(close);
      else this.listenToDom(window, 'pointerup', () => this.after(0, close), { once: true });
    });
    const invite = (emails: string[]): void => {
      this.#showInvited([...this.#invited, ...emails]);
      inviteAndAssign(context, emails, this.layout, () => this.#showInvited([]));
    };
    field.on('event:invite', invite);
    this.render();
    field.focus();
  }

  #closeField(): void {
    this.removeView('add');
    this.requestRender();
  }

  #showInvited(addresses: readonly string[]): void {
    this.#invited = addresses;
    this.#dropTimer?.();
    if (addresses.length) this.#dropTimer = this.after(invitationShownMs, () => this.#showInvited([]));
    this.requestRender();
  }

  #drawBoardChooser(): unknown {
    const { context } = this;
    const { entityManager, board: inbox } = context;
    const isPanel = this.layout === 'panel';
    const moveTo = (board: AnyBoard | undefined): void => {
      if (board instanceof Project && context.board === inbox && checkMayCreateOn(context, board))
        moveTask(context, { projectId: board.id, groupId: null });
    };
    if (!boardEntries(entityManager).length) {
      return html`<button
        type="button"
        class="link"
        @click=${() => void createBoard(entityManager, 'PROJECT').then(moveTo)}
      >
        ${isPanel ? i18n.getSingular('Create a Task Board to add assignee') : i18n.getSingular('Create a Task Board to add assignees')}
      </button>`;
    }
    const isDisabled = (board: Project): boolean => !mayCreateOn(context, board);
    this.renderComponent({
      container: this.#chooserPlace,
      component: EntityPicker<Project>,
      props: {
        entityType: 'PROJECT' as const,
        textPicker: true,
        textPickerLinkLabel: isPanel
          ? i18n.getSingular('Set Task Board to add assignee')
          : i18n.getSingular('Set Task Board to add assignees'),
        showRecents: true,
        getEntities: () => boardEntries(entityManager, isDisabled),
        getRecentEntities: () => recentBoardEntries(entityManager, isDisabled),
        onEntitySelect: moveTo,
      },
    });
    return slot(this.#chooserPlace);
  }
}

/** One assignee with their address and the way to take the task from them. */
class MemberPopover extends TaskField {
  constructor(
    context: TaskContext,
    private readonly user: User,
  ) {
    super(context, 'assignee-card');
    context.follow(this, () => context.task.isUserAssigned(user.id) || this.trigger('view:closed'));
  }

  protected override template(): TemplateResult {
    const { context, user } = this;
    const unassign = (): void => {
      const whom = user.id === context.userId ? 'self' : 'other';
      context.edit(new PatchBuilder().removeByObject('assigned', { userId: user.id }), 'Remove Assigned');
      track(`task unassigned ${whom}`);
      increment(`#tasks unassigned ${whom}`);
    };
    // A task of the inbox stays its owner's.
    const canUnassign = !context.isInbox && mayUnassign(context.task, context.board, user.id, context.userId);
    return html`${drawFace(user, { size: 40, showPresence: true, isDecorative: true })}
      <div>
        <p class="clip" dir="auto"><strong>${user.getDisplayName()}</strong></p>
        ${user.isPendingUser() ? nothing : html`<p class="clip small muted">${user.get('email')}</p>`}
      </div>
      ${canUnassign ? drawAction('close', i18n.getSingular('Unassign'), unassign, 'unassign') : nothing}`;
  }
}
