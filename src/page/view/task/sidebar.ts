import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { live } from 'lit-html/directives/live.js';
import { i18n } from '../../../shared/i18n/current';
import { shorten } from '../../base/text/clip';
import { Task } from '../../model/task';
import type { DetailsOptions } from '../app/details_views';
import { makeAttachmentTarget } from '../attachment/attachment_drag';
import { mayChangeFiles } from '../attachment/rights';
import { drawTool } from '../common/tool_button';
import { RichNotes } from '../editor/rich_notes';
import { Attachments, filesLabel } from '../entity/attachments';
import { EntitySidebar, type SidebarOptions, type SidebarTab, type TabContent } from '../entity/sidebar';
import { setLook } from '../list/task_look';
import { Ticks } from '../list/task_ticks';
import { deleteTask } from './actions';
import { withButton } from './component/field';
import { openTaskBoard } from './component/location';
import { Checklist } from './component/subtasks';
import { TaskTitle } from './component/title';
import { TaskContext } from './context';
import { Feed } from './feed';
import { SidebarInfo } from './sidebar/info';
import { SidebarMore } from './sidebar/more';

const validTabs = ['comment', 'info', 'notes', 'files', 'list', 'more', 'activity'] as const;
type TabId = (typeof validTabs)[number];

/** The tabs that a task of a template lacks, and what a click on them says. */
const templateWarnings = (): Partial<Record<TabId, string>> => ({
  comment: i18n.getSingular('You cannot add comments on template tasks'),
  files: i18n.getSingular('Template tasks cannot have attachments'),
});

/** The details of a task, wherever it is opened. */
export class TaskSidebar extends EntitySidebar<Task, TabId> {
  readonly #context: TaskContext;
  readonly #ticks: Ticks;
  #hasRefusedClosing = false;

  constructor(options: SidebarOptions<Task>) {
    super(options, { validTabs, defaultActiveTab: 'info' });
    const { entityManager, model } = options;
    const context = TaskContext.of(entityManager, model);
    this.#context = context;
    this.el.dataset['withoutUndo'] = '';
    this.#ticks = new Ticks(this, entityManager, () => this.requestRender());
    this.addView('title', new TaskTitle(context)).render();
    context.follow(this, () => this.requestRender());
    const mayTake = (): boolean => mayChangeFiles(entityManager, model, 'attachments/add', true);
    this.own(makeAttachmentTarget(this.el, { entityManager, model, mayTake }));
    this.initTooltips();
  }

  override render(): this {
    const { hue, theme } = this.#context;
    if (this.#findWarning(this.activeTab)) {
      this.activeTab = 'info';
      this.removeView('tab');
    }
    super.render();
    setLook(this.el, `of-task ${hue}`);
    for (const part of this.el.querySelectorAll<HTMLElement>(':scope > :is(header, [role=tablist])'))
      setLook(part, `${hue} ${theme}`);
    this.el.classList.toggle('completed', this.#isDone);
    return this;
  }

  /** Files that wait in the comment field come back with its draft, but nobody else has them: it is said once that they are unsent. */
  canClose(): boolean {
    const tab = this.getView('tab');
    if (this.#hasRefusedClosing || !(tab instanceof Feed) || !tab.hasPendingAttachments()) return true;
    this.#hasRefusedClosing = true;
    tab.warnOfPendingComment();
    return false;
  }

  override onClickDeleteEntity(): void {
    deleteTask(this.#context);
  }

  showStartAtPickerPopover(): void {
    this.#showInfo()?.showDatePicker('startAt');
  }

  showDueAtPickerPopover(): void {
    this.#showInfo()?.showDatePicker('dueAt');
  }

  protected override get isReadOnly(): boolean {
    return this.#context.isReadOnly;
  }

  protected override getTabs(): SidebarTab<TabId>[] {
    if (this.activeTab === 'activity') return [];
    const { entityManager, model } = this;
    const totalCount = model.get('subtasks').length;
    const list = totalCount
      ? i18n.getSingular('{{count}}/{{totalCount}}', { count: model.getCompletedSubtask().length, totalCount })
      : i18n.getSingular('List');
    const tabs: SidebarTab<TabId>[] = [
      { id: 'comment', icon: 'comment', label: i18n.getSingular('Comments') },
      { id: 'info', icon: 'info', label: i18n.getSingular('Info') },
      { id: 'notes', icon: 'note', label: i18n.getSingular('Notes') },
      { id: 'files', icon: 'attach', label: filesLabel(entityManager, model), title: i18n.getSingular('Attachments') },
      { id: 'list', icon: 'checklist', label: list, title: i18n.getSingular('Checklist') },
      { id: 'more', icon: 'more', label: i18n.getSingular('More') },
    ];
    return tabs.map((tab) => ({ ...tab, warning: this.#findWarning(tab.id) }));
  }

  protected makeTab(id: TabId): TabContent {
    const { entityManager, model } = this;
    const context = this.#context;
    this.#hasRefusedClosing = false;
    switch (id) {
      case 'comment':
        return new Feed(context, {
          feedFilter: 'comments',
          sidebar: true,
          onFeedCommentChange: () => (this.#hasRefusedClosing = false),
        });
      case 'activity':
        return new Feed(context, { feedFilter: 'all', sidebar: true });
      case 'info':
        return new SidebarInfo(context, this);
      case 'notes':
        return new RichNotes({ entityManager, model });
      case 'files':
        return new Attachments({ entityManager, model });
      case 'more':
        return new SidebarMore(context).on('event:show-task-activity', () => this.#visit('activity'));
      case 'list':
        return new Checklist(context, 'sidebar');
    }
  }

  protected drawHeader(): TemplateResult {
    const { model } = this;
    if (this.activeTab === 'activity') {
      return html`${drawTool('arrow-left', i18n.getSingular('Back'), () => this.#visit('more'), { className: 'back' })}
        <div class="titles">
          <h2>${i18n.getSingular('Activity')}</h2>
          <p class="clip" dir="auto">${model.getName()}</p>
        </div>`;
    }
    const isDone = this.#isDone;
    const canEdit = this.#ticks.mayTick(model);
    const tick = (box: HTMLElement): void => {
      if (this.#context.ask('task/update/status')) this.#ticks.toggle(model, box);
      this.render();
    };
    return html`<input
        type="checkbox"
        class=${classMap({ complete: true, disabled: !canEdit, milestone: model.isMilestone() })}
        title=${isDone ? i18n.getSingular('Click to Uncomplete') : i18n.getSingular('Complete')}
        aria-label=${i18n.getSingular('Completed')}
        aria-disabled=${!canEdit}
        .checked=${live(isDone)}
        @change=${withButton(tick)}
      />
      <div class="titles">${this.slot('title')}${this.#drawBreadcrumb()}</div>`;
  }

  /** Where ticking archives, the tick also brings the task back. */
  get #isDone(): boolean {
    return this.#ticks.find(this.model) ?? this.#ticks.isTicked(this.model);
  }

  #findWarning(id: TabId): string | undefined {
    return this.#context.isTemplate ? templateWarnings()[id] : undefined;
  }

  #drawBreadcrumb(): unknown {
    const { board, group, isInbox } = this.#context;
    if (!board || isInbox) return nothing;
    const groups = this.entityManager.getCollection('GROUP');
    const way = group ? [...groups.getParentIds(group).flatMap((id) => groups.get(id) ?? []), group] : [];
    const text = [board, ...way]
      .map((crumb) => shorten(crumb.getName(), TaskSidebar.entityNameMaxLength + 1))
      .join(' / ');
    return html`<p>
      <button
        type="button"
        class="task-breadcrumb"
        dir="auto"
        title=${i18n.getSingular('View Task Board')}
        @click=${() => openTaskBoard(this.#context)}
      >
        ${text}
      </button>
    </p>`;
  }

  /** Shows a tab without remembering it for the next task. */
  #visit(id: TabId): void {
    const hadFocus = this.el.contains(document.activeElement);
    this.activeTab = id;
    this.updateActiveTab();
    if (hadFocus) this.el.querySelector<HTMLElement>('header > .back, [role=tab].active')?.focus();
  }

  #showInfo(): SidebarInfo | undefined {
    if (this.activeTab !== 'info') this.#visit('info');
    const tab = this.getView('tab');
    return tab instanceof SidebarInfo ? tab : undefined;
  }
}

/** For a task whose details can't be shown. */
export function askToDeleteTask({ entityManager, model }: DetailsOptions): void {
  if (model instanceof Task) deleteTask(TaskContext.of(entityManager, model));
}

export function makeTaskSidebar({ model, ...options }: DetailsOptions): TaskSidebar {
  if (!(model instanceof Task)) throw new Error(`A ${model.getEntityType()} is no task`);
  return new TaskSidebar({ ...options, model });
}
