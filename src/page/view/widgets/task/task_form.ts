import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { ProjectType } from '../../../../shared/protocol/fields/project';
import { Cache } from '../../../base/cache/cache';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { hasOpened } from '../../../base/overlay/layers';
import type { EntityStore } from '../../../collection/entities';
import type { Project } from '../../../model/project';
import type { Task } from '../../../model/task';
import type { User } from '../../../model/user';
import { followFaces } from '../../avatar/face_template';
import { hueOf, setHue } from './common/group_tree';
import { drawPermissionNotice } from './common/project_group_picker';
import { createTask, type TaskAttributes } from './create_task';
import { applyChoices, type TaskChoices } from './task_choices';

export interface TaskFormOptions {
  entityManager: EntityStore;
  /** What the opener fixes of the new task: its board, category, day, places in lists. */
  attributes?: TaskAttributes | undefined;
  /** The name to begin with; it wins over one that was left in an earlier form. */
  value?: string | undefined;
  placeholder?: string | undefined;
  /** With `TEMPLATE` templates are offered in place of boards. */
  type?: ProjectType | undefined;
  /** What a board is called. */
  label?: string | undefined;
  assignedUserId?: string | null | undefined;
  allowAddingToInbox?: boolean | undefined;
  allowAddingProjectless?: boolean | undefined;
  /** The popover that holds the form. Without one it has a frame of its own. */
  modal?: HTMLElement | undefined;
}

export interface TaskFormEvents {
  'event:cancel': [];
  'event:submit': [task: Task];
  'event:select-group': [groupId: string | null];
  'event:select-project': [projectId: string | null];
  'event:form-state-updated': [isEnabled: boolean];
  'event:more': [];
}

/** What both forms that create a task share: the name with its draft, the buttons, and the creating. */
export abstract class TaskForm<O extends TaskFormOptions = TaskFormOptions> extends View<TaskFormEvents> {
  readonly cache: Cache;
  protected readonly entityManager: EntityStore;
  protected readonly user: User;
  protected readonly nameInput = document.createElement('input');
  /** Those that were told last; none before the first drawing. */
  #told: TaskChoices | undefined;
  /** So many has it made: it may stay for further ones. */
  #made = 0;

  constructor(protected readonly options: O) {
    super(document.createElement('form'));
    const { entityManager, value } = options;
    if (!entityManager.user) throw new Error('A create form needs a signed-in user');
    this.entityManager = entityManager;
    this.user = entityManager.user;
    this.cache = new Cache({ entityManager });
    this.el.className = `create-task-form ${options.modal ? '' : 'inline'}`;
    this.el.ariaLabel = i18n.getSingular('New task');
    Object.assign(this.nameInput, { className: 'name-input', dir: 'auto', autocomplete: 'off' });
    this.nameInput.ariaLabel = i18n.getSingular('Name');
    this.nameInput.value = value || this.cache.getAddTaskNameCache();

    this.listenToDom(this.nameInput, 'input', () => {
      this.clearFormFieldStatus(this.nameInput);
      this.cache.updateAddTaskNameCache(this.name);
    });
    this.listenToDom(this.el, 'submit', (event) => void this.onSubmitForm(event));
    this.listenToDom(this.el, 'keydown', (event) => {
      if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented) return;
      event.preventDefault();
      event.stopPropagation();
      this.cancel();
    });
    const redraw = (): void => this.requestRender();
    this.listenTo(entityManager.getCollection('PROJECT'), 'settled', redraw);
    this.listenTo(entityManager.getCollection('GROUP'), 'settled', redraw);
    this.listenTo(this.user, 'change:contacts', redraw);
    followFaces(this, entityManager, redraw);
  }

  /** One state for the form and its pickers: what is shown is what is created. */
  abstract get choices(): TaskChoices;
  /** Whether these choices give a task. */
  abstract get enabled(): boolean;
  protected abstract get placeholder(): string;
  protected abstract drawPickers(choices: TaskChoices): unknown;

  get name(): string {
    return this.nameInput.value.trim();
  }

  get groupId(): string | null {
    return this.choices.groupId;
  }

  get hasOpenPicker(): boolean {
    return hasOpened(this.el);
  }

  setName(name: string): void {
    this.nameInput.value = name;
  }

  focusNameInput(): void {
    if (!this.nameInput.isConnected) return;
    const { length } = this.nameInput.value;
    this.nameInput.focus();
    this.nameInput.setSelectionRange(length, length);
  }

  cancel(): void {
    this.cache.updateAddTaskNameCache();
    this.trigger('event:cancel');
  }

  /** Answers the id of the new task, if there is one. The choices stay for a further one. */
  onSubmitForm(event?: Event): string | undefined {
    event?.preventDefault();
    const { entityManager, name } = this;
    if (this.isRemoved || !this.#hasPlace() || !this.enabled) return undefined;
    if (!name) {
      this.setFormFieldError(this.nameInput);
      this.focusNameInput();
      return undefined;
    }
    const attributes = applyChoices(this.options.attributes ?? {}, this.choices, this.user.id);
    let task: Task;
    entityManager.beginCompoundUpdate();
    try {
      task = createTask(entityManager, { ...attributes, name });
      this.cache.updateAddTaskNameCache();
      this.onCreated(task);
    } finally {
      entityManager.endCompoundUpdate();
    }
    this.#made++;
    this.requestRender();
    Events.trigger('task/created', task);
    this.trigger('event:submit', task);
    return task.id;
  }

  override render(): this {
    const [before, now] = [this.#told, this.choices];
    const hasPlace = this.#hasPlace();
    this.#told = now;
    this.nameInput.placeholder = this.placeholder;
    this.el.classList.toggle('no-project', !hasPlace);
    setHue(this.el, hueOf(this.entityManager, now.groupId));
    super.render();
    if (hasPlace) this.announce(now, before);
    return this;
  }

  /** Within the undo step of the creation. */
  protected onCreated(_task: Task): void {}

  /** After each drawing, with the choices of the one before. */
  protected abstract announce(now: TaskChoices, before: TaskChoices | undefined): void;

  protected getProjects(): readonly Project[] {
    const projects = this.entityManager.getCollection('PROJECT');
    const isTemplate = this.options.type === 'TEMPLATE';
    return (isTemplate ? projects.getTemplateProjects(this.entityManager) : projects.getActiveProjects(this.user))
      .models;
  }

  protected nameOf(project: Project): string {
    return project.getName();
  }

  protected findProject(projectId: string | null | undefined): Project | undefined {
    return this.entityManager.getCollection('PROJECT').get(projectId);
  }

  protected get inboxId(): string | null {
    return this.entityManager.getCollection('PROJECT').findInbox()?.id ?? null;
  }

  /** After a choice the typing goes on, and Enter creates. */
  protected chosen(): void {
    this.render();
    if (!this.hasOpenPicker) this.focusNameInput();
  }

  protected get layout(): { hasName: boolean; hasButtons: boolean; hasCancel: boolean } {
    return { hasName: true, hasButtons: true, hasCancel: true };
  }

  protected override template(): TemplateResult {
    if (!this.#hasPlace()) return this.#drawNoProject();
    const { choices } = this;
    const { hasName, hasButtons, hasCancel } = this.layout;
    const isInline = !this.options.modal;
    const cancel = i18n.getSingular('Cancel');
    const create = html`<button class="btn create ${isInline ? 'small' : 'btn-primary'}" ?disabled=${!this.enabled}>
      ${i18n.getSingular('Create')}
    </button>`;
    const cross = html`<button
      type="button"
      class="btn btn-quiet btn-icon small cancel"
      title=${cancel}
      aria-label=${cancel}
      @click=${() => this.cancel()}
    >
      <i class="icon-close"></i>
    </button>`;
    return html`<div class="name-row" ?hidden=${!hasName}>
        <i class="new-task"></i>${this.nameInput}${isInline && hasButtons && hasCancel ? cross : nothing}
      </div>
      <div class="choices-row">${this.drawPickers(choices)}${isInline && hasButtons ? create : nothing}</div>
      ${drawPermissionNotice(this.findProject(choices.projectId))}
      ${!isInline && hasButtons ? html`<footer>${this.#drawMade()}${this.#drawCancel()}${create}</footer>` : nothing}`;
  }

  #drawMade(): TemplateResult {
    const count = this.#made;
    return html`<p class="muted" role="status">
      ${count ? i18n.getPlural('1 task created', '{{count}} tasks created', { count }) : nothing}
    </p>`;
  }

  #drawCancel(): TemplateResult {
    const finish = (): unknown => (this.name && !this.onSubmitForm() ? undefined : this.cancel());
    return this.#made
      ? html`<button type="button" class="btn btn-quiet" @click=${finish}>${i18n.getSingular('Done')}</button>`
      : html`<button type="button" class="btn btn-quiet cancel" @click=${() => this.cancel()}>
          ${i18n.getSingular('Cancel')}
        </button>`;
  }

  #drawNoProject(): TemplateResult {
    const createBoard = (): void => {
      this.cancel();
      Events.trigger('project/create/view', {});
    };
    return html`<p>${i18n.getSingular('Tasks live on a Task Board. Create one to add your first task.')}</p>
      <footer>
        ${this.#drawCancel()}
        <button type="button" class="btn btn-primary" @click=${createBoard}>
          ${i18n.getSingular('Create a Task Board')}
        </button>
      </footer>`;
  }

  /** Whether there is anywhere to put a task. */
  #hasPlace(): boolean {
    const { allowAddingToInbox, allowAddingProjectless } = this.options;
    return Boolean(allowAddingToInbox || allowAddingProjectless || this.getProjects().length);
  }
}
