// In no screen of the program.
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { i18n } from '../../../shared/i18n/current';
import type { TaskRight } from '../../../shared/protocol/rights';
import { getVideo } from '../../base/video/util';
import { type MenuEntry, openMenu } from '../../kit/menu';
import type { Task } from '../../model/task';
import type { DetailsView, ShellEntityManager } from '../app/contracts';
import { drawTool } from '../common/tool_button';
import { CreatedBy } from '../entity/created_by';
import { setLook } from '../list/task_look';
import { playVideo } from '../video/popup';
import {
  askToMoveTask,
  bindCopyLink,
  convertTask,
  deleteTask,
  duplicateTask,
  mayConvertTask,
  toggleFollowing,
  toggleMilestone,
} from './actions';
import { openAttachMenu } from './component/attachments';
import { CoverActions, drawCover } from './component/cover_image/cover_actions';
import { drawAction, drawUploadProgress, TaskField } from './component/field';
import { makeReminderAdder } from './component/reminders';
import { TaskTitle } from './component/title';
import { TaskContext } from './context';
import { Details } from './details';
import { Feed } from './feed';
import type { OpenBoards } from './sidebar/info';

export interface EditOptions extends OpenBoards {
  entityManager: ShellEntityManager;
  model: Task;
}

/** A task on one long page, with a toolbar in place of tabs. It keeps the contract of the details at the edge of the window. */
export class Edit extends TaskField implements DetailsView {
  readonly model: Task;
  readonly #details: Details;
  readonly #feed: Feed;
  readonly #cover: CoverActions;
  #commentBlockedOnce = false;

  constructor({ entityManager, model, ...openBoards }: EditOptions) {
    super(TaskContext.of(entityManager, model), 'task-sidebar');
    const { context } = this;
    this.model = model;
    this.#cover = new CoverActions(this, context);
    this.#details = this.hold('details', new Details(context, openBoards));
    this.#feed = this.hold('feed', new Feed(context, { feedFilter: 'comments' }));
    this.hold('title', new TaskTitle(context));
    this.hold(
      'reminder',
      makeReminderAdder(context, { toolbar: true, icon: 'icon-reminder', label: i18n.getSingular('Add reminder') }),
    );
    const { createdBy, createdAt } = model.attributes;
    this.hold('created-by', new CreatedBy({ entityManager, createdBy, createdAt }));
    this.listenTo(entityManager.getCollection('TASK'), 'settled', ({ removed }) => {
      if (removed.includes(model) || model.isDeleted()) this.trigger('view:closed', { force: true });
    });
    this.initTooltips();
  }

  override render(): this {
    const isFirst = !this.el.firstChild;
    setLook(this.el, `of-task task-panel ${this.context.hue}`);
    super.render();
    if (isFirst) bindCopyLink(this, this.context);
    return this;
  }

  /** An unsent comment refuses one request; the next one passes. */
  canClose(): boolean {
    this.#commentBlockedOnce = !this.#commentBlockedOnce && this.#feed.hasPendingComment();
    if (!this.#commentBlockedOnce) return true;
    this.#showHistory(false);
    this.#feed.warnOfPendingComment();
    return false;
  }

  onClickDeleteEntity(): void {
    deleteTask(this.context);
  }

  showStartAtPickerPopover(): void {
    this.#details.dates[this.model.isMilestone() ? 'dueAt' : 'startAt'].showPickerPopover();
  }

  showDueAtPickerPopover(): void {
    this.#details.dates.dueAt.showPickerPopover();
  }

  protected override template(): TemplateResult {
    const { context, model } = this;
    const isInHistory = this.hasView('history');
    const follow = (): void => {
      toggleFollowing(context);
      this.render();
    };
    const history = html`<div class="task-details-body">
      ${drawAction('arrow-left', i18n.getSingular('Back'), () => this.#showHistory(false))}${this.slot('history')}
    </div>`;
    return html`<header class="task-sidebar-header ${context.hue} ${context.theme}">
        ${model.isMilestone() ? html`<i class="icon-milestone" role="img" aria-label=${i18n.getSingular('Milestone')}></i>` : nothing}
        <div class="titles">
          ${this.slot('title')}
          <p class="clip" dir="auto">${this.#describePlace()}</p>
        </div>
        ${drawTool('close', i18n.getSingular('Close'), () => this.trigger('view:closed'), { className: 'close' })}
      </header>
      <p class="task-sidebar-read-only" ?hidden=${!context.isReadOnly}>
        <i class="icon-lock"></i
        >${i18n.getSingular('This {{entityLabel}} is read only', { entityLabel: i18n.getSingular('task') })}
      </p>
      <div class="task-toolbar" ?hidden=${isInHistory}>${this.#drawTools()}</div>
      ${isInHistory ? history : nothing}
      <div class="task-details-body" ?hidden=${isInHistory}>
        ${drawUploadProgress(this.#cover.progress)}${this.#drawCover()}${this.slot('details')}
        <div class="activity-bar">
          <h3>${i18n.getSingular('Comments')}</h3>
          ${this.#drawVideoPrompt()}
          <label class="choice small">
            <input
              type="checkbox"
              class="check"
              .checked=${live(model.isUserFollowing(context.userId))}
              @change=${follow}
            />${i18n.getSingular('Notify me')}
          </label>
        </div>
        ${this.slot('feed')}
      </div>
      <footer class="task-sidebar-footer">${this.slot('created-by')}</footer>`;
  }

  #describePlace(): string {
    const { board, group, entityManager, task } = this.context;
    const [item] = entityManager.getCollection('PAPER_ITEM').filterByLinkedTaskId(task.id).models;
    const onBoard = board
      ? `${board.getName()} / ${group?.getName() ?? i18n.getSingular('No category')}`
      : i18n.getSingular('Not set');
    return item ? `${onBoard} · ${item.getBreadcrumbText(entityManager)}` : onBoard;
  }

  #drawTools(): TemplateResult {
    const { context, model } = this;
    const details = this.#details;
    const draw = (
      icon: string,
      label: string,
      right: TaskRight,
      run: (button: HTMLElement) => unknown,
      isPressed?: boolean,
    ): TemplateResult => drawTool(icon, label, run, { isPressed, className: context.can(right) ? '' : 'disabled' });
    return html`${this.slot('reminder')}
    ${draw('attach', i18n.getSingular('Add attachments'), 'task/update/attachments/add', (button) => openAttachMenu(this, context, button))}
    ${draw('image', i18n.getSingular('Set Cover Image'), 'task/update/coverImage', () => this.#cover.pick({ circleCropper: true }))}
    ${draw('tag', i18n.getSingular('Add a tag'), 'task/update/tags/add', () => details.showTags())}
    ${draw('checklist', i18n.getSingular('Add Checklist Item'), 'task/update/subtasks/add', () => details.showSubtasks())}
    ${draw('note', i18n.getSingular('Add note'), 'task/update/notes', () => details.notes.edit())}
    ${draw('milestone', i18n.getSingular('Milestone'), 'task/update/milestone', () => toggleMilestone(context), model.isMilestone())}
    ${drawTool('link', i18n.getSingular('Copy task link'), () => {}, { className: 'copy-task-link' })}
    ${drawTool('more', i18n.getSingular('More'), (button) => this.#openMore(button), { className: '' })}`;
  }

  /** What is refused looks so and still says why. */
  #openMore(button: HTMLElement): void {
    const { context } = this;
    const look = (isAllowed: boolean): { className: string } => ({ className: isAllowed ? '' : 'refused' });
    const entries: MenuEntry[] = [
      { icon: 'history', label: i18n.getSingular('Show activity'), run: () => this.#showHistory(true) },
      {
        icon: 'copy',
        label: i18n.getSingular('Duplicate task'),
        ...look(context.can('task/duplicate')),
        run: () => duplicateTask(this, context, button),
      },
      {
        icon: 'move',
        label: i18n.getSingular('Move task'),
        ...look(context.can('task/update/projectId')),
        run: () => askToMoveTask(this, context, button),
      },
      {
        icon: 'category',
        label: i18n.getSingular('Convert to category'),
        ...look(mayConvertTask(context)),
        run: () => convertTask(context),
      },
      'divider',
      {
        icon: 'delete',
        label: i18n.getSingular('Delete task'),
        isDanger: true,
        ...look(context.can('task/update/deleted')),
        run: () => deleteTask(context),
      },
    ];
    openMenu(button, entries, { placement: 'bottom-end', className: 'task-panel-menu' });
  }

  #drawCover(): unknown {
    const cover = this.#cover;
    if (!this.model.hasCoverImage() && cover.progress === undefined) {
      return html`<button
        type="button"
        class="drop-zone cover-placeholder"
        aria-disabled=${!cover.canEdit}
        @click=${() => cover.pick({ circleCropper: true })}
      >
        ${cover.canEdit ? i18n.getSingular('Set Cover Image') : i18n.getSingular('No cover image')}
      </button>`;
    }
    const isHidden = this.model.isNameHidden();
    const entries = [
      { icon: 'image', label: i18n.getSingular('Change Cover Image'), run: () => cover.pick({ circleCropper: true }) },
      {
        icon: isHidden ? 'show' : 'hide',
        label: isHidden ? i18n.getSingular('Show task name on circles') : i18n.getSingular('Hide task name on circles'),
        run: () => cover.toggleName(),
      },
      { icon: 'delete', label: i18n.getSingular('Remove Cover Image'), run: () => cover.remove() },
    ];
    const edit = drawAction(
      'edit',
      i18n.getSingular('Edit'),
      (button) => openMenu(button, entries, { placement: 'bottom-end' }),
      '',
    );
    return drawCover(this.context, cover.canEdit && cover.progress === undefined ? edit : nothing);
  }

  #drawVideoPrompt(): unknown {
    const video = getVideo('taskSidebar');
    if (!video || this.context.entityManager.user?.hasSeenInfoMessage('VIDEO_PROMPT_TASK_SIDEBAR')) return nothing;
    return drawAction('video', i18n.getSingular('Watch a video'), () => playVideo(this, 'taskSidebar'));
  }

  #showHistory(isShown: boolean): void {
    if (isShown) this.hold('history', new Feed(this.context, { feedFilter: 'all' }));
    else this.removeView('history');
    this.render();
  }
}
