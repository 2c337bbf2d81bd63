import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { searchPageSize } from '../../../../shared/protocol/limits';
import { slot } from '../../../base/halvoran/slot';
import { View } from '../../../base/halvoran/view';
import { containsSubString } from '../../../base/text/util';
import { debounce } from '../../../base/timing/debounce';
import { EndMark } from '../../../kit/end_mark';
import type { Task } from '../../../model/task';
import type { RequestHandle } from '../../../sync/service_types';
import { drawSearchField } from '../../common/search_field';
import { followItem, followRights } from '../../entity/item';
import { taskAt } from '../../list/task_drops';
import { TaskList } from '../../list/task_list';
import { addLinkedTask } from '../../paper/menus/task_entries';
import { ConditionalCreateForm } from '../../widgets/task/conditional_create_form';
import { type ItemContext, mayChange } from '../context';

type Mode = 'list' | 'edit' | 'search';

const searchAfterMs = 250;
/** So many results are drawn, and as many more whenever their end comes near. */
const drawnAtOnce = 30;

/** Links the new task in the same step that makes it. */
class LinkingForm extends ConditionalCreateForm {
  link: ((task: Task) => void) | undefined;

  focus(): void {
    this.focusSoon(
      () => this.nameInput,
      () => this.focusNameInput(),
    );
  }

  protected override onCreated(task: Task): void {
    this.link?.(task);
  }
}

/** The tasks that are linked to an item: makes new ones, finds and links others, and unlinks. */
export class SidebarTasks extends View {
  readonly #list: TaskList;
  readonly #chosen = new Set<Task>();
  #mode: Mode = 'list';
  #searched = '';
  #reach = drawnAtOnce;
  /** Where the next page of the service begins, if it has found more. */
  #next: number | undefined;
  readonly #end = new EndMark(this, () => {
    this.#reach += drawnAtOnce;
    if (this.#next) this.#askService(this.#next);
    this.render();
  });
  #search: RequestHandle | undefined;
  readonly #searchSoon = debounce(() => this.#askService(), searchAfterMs);

  constructor(private readonly context: ItemContext) {
    super();
    const { entityManager, model } = context;
    const redraw = (): void => this.requestRender();
    this.el.className = 'branch-tasks';
    this.#list = this.addView('list', new TaskList({ entityManager }));
    this.listenToDom(this.#list.el, 'click', (event) => this.#choose(event), { capture: true });
    this.listenTo(entityManager.getCollection('TASK'), 'settled', redraw);
    this.listenTo(entityManager.needs, 'changed', redraw);
    followItem(this, model, ['linkedEntities'], redraw);
    followRights(this, entityManager, model, redraw);
    this.own(() => this.#searchSoon.cancel());
    this.own(() => this.#search?.abort());
    // A branch's first task is mostly the branch itself.
    if (!this.#hasOwnBoard) this.#makeForm(model.getTaskIds().length ? '' : model.getLabel());
  }

  focus(): void {
    const form = this.getView('form');
    if (form instanceof LinkingForm) form.focus();
  }

  /** New tasks go there, by the form of that board. */
  get #hasOwnBoard(): boolean {
    return this.context.model.getPaper(this.context.entityManager)?.supportsTaskBarV2() === true;
  }

  #makeForm(value = ''): void {
    const { entityManager, model } = this.context;
    const placeholder = i18n.getSingular('Type and Enter to add a task');
    const form = new LinkingForm({ entityManager, value, placeholder, allowAddingProjectless: true });
    form.link = ({ id }) => model.addTask(entityManager, id);
    form.on('event:submit', () => form.setName(''));
    form.on('event:cancel', () => this.#makeForm());
    this.replaceView('form', form).render();
    this.requestRender();
  }

  #setMode(mode: Mode): void {
    this.#mode = mode;
    this.#searched = '';
    this.#chosen.clear();
    this.#list.cards.update({ noClick: mode !== 'list' });
    const focused = { search: 'input[type="search"]', edit: '.pill-task-wrapper', list: '.find-tasks' }[mode];
    this.render().el.querySelector<HTMLElement>(focused)?.focus();
  }

  #choose(event: Event): void {
    const task = taskAt(this.context.entityManager, event.target);
    if (this.#mode === 'list' || !task) return;
    event.preventDefault();
    event.stopPropagation();
    if (!this.#chosen.delete(task)) this.#chosen.add(task);
    this.render();
  }

  #apply(): void {
    const { entityManager, model } = this.context;
    const ids = [...this.#chosen].map(({ id }) => id);
    if (this.#mode === 'search') model.addTasks(entityManager, ids);
    else model.removeTasks(entityManager, ids);
    this.#setMode('list');
  }

  #onSearchInput(text: string): void {
    this.#searched = text.trim();
    this.#reach = drawnAtOnce;
    this.#searchSoon();
    this.render();
  }

  /** What is held here shows at once; the service adds the tasks of boards that were never opened. */
  #askService(start = 1): void {
    const { entityManager } = this.context;
    this.#search?.abort();
    this.#next = undefined;
    if (!this.#searched) return;
    const words = this.#searched.split(/\s+/);
    this.#search = entityManager.getAPI().searchTasks(null, this.#searched, start, ({ status, body }) => {
      if (status !== 200 || !body || this.isRemoved) return;
      // Behind the names come the tasks whose notes have the words. There may be thousands, and none would show.
      const isNamed = body.tasks?.some(({ name }) => words.every((word) => containsSubString(name, word)));
      if (body.more && isNamed) this.#next = start + searchPageSize;
      entityManager.loadEntities({ data: body });
      this.requestRender();
    });
  }

  get #tasks(): Task[] {
    const { entityManager, model } = this.context;
    const tasks = entityManager.getCollection('TASK');
    const linked = model.getTaskIds();
    entityManager.needs.tasks(linked);
    if (this.#mode !== 'search') return linked.flatMap((id) => tasks.get(id) ?? []);
    const isFound = (task: Task): boolean =>
      containsSubString(task.getName(), this.#searched) && !task.isArchived() && !linked.includes(task.id);
    const found = this.#searched ? tasks.models.filter(isFound).slice(0, this.#reach) : [];
    // What was chosen stays in sight through further searches.
    return [...[...this.#chosen].filter((task) => !found.includes(task)), ...found];
  }

  override render(): this {
    if (this.#mode !== 'list' && (!mayChange(this.context) || (this.#mode === 'edit' && !this.#tasks.length))) {
      this.#setMode('list');
      return this;
    }
    const tasks = this.#tasks;
    for (const task of this.#chosen) if (!tasks.includes(task)) this.#chosen.delete(task);
    this.#list.show(tasks).el.classList.toggle('is-choosing', this.#mode !== 'list');
    for (const task of tasks) {
      const card = this.#list.cards.findCard(task.id);
      card?.toggleAttribute('data-chosen', this.#chosen.has(task));
      if (card) card.ariaDescription = this.#chosen.has(task) ? i18n.getSingular('Selected') : null;
    }
    super.render();
    this.#end.watch(this.#mode === 'search' && (tasks.length >= this.#reach || this.#next !== undefined));
    return this;
  }

  protected override template(): TemplateResult {
    const mayEdit = mayChange(this.context);
    const count = this.#tasks.length;
    return html`${mayEdit ? this.#drawEntry() : nothing}
      <div class="task-cards">
        ${this.slot('list')}${slot(this.#end.el)}${count ? nothing : this.#drawEmpty(mayEdit)}
      </div>
      ${mayEdit ? html`<footer>${this.#mode === 'list' ? this.#drawActions(count) : this.#drawChoice()}</footer>` : nothing}`;
  }

  #drawEntry(): unknown {
    if (this.#mode === 'edit')
      return html`<p class="muted">${i18n.getSingular('Choose the tasks to unlink. They stay on their boards.')}</p>`;
    if (this.#mode === 'search') {
      return drawSearchField(i18n.getSingular('Search'), (text) => this.#onSearchInput(text), { type: 'search' });
    }
    if (!this.#hasOwnBoard) return this.slot('form');
    const { entityManager, model } = this.context;
    return html`<button type="button" class="btn add-task" @click=${() => addLinkedTask(this, entityManager, model)}>
      <i class="icon-plus"></i>${i18n.getSingular('Add task')}
    </button>`;
  }

  #drawEmpty(mayEdit: boolean): TemplateResult {
    const names = { entityTypeLabel: this.context.model.getFriendlyTypeName().toLowerCase() };
    const ofList = mayEdit
      ? i18n.getSingular('Add tasks to your {{entityTypeLabel}} here', names)
      : i18n.getSingular('There are no tasks on this {{entityTypeLabel}}', names);
    const ofSearch = this.#searched
      ? i18n.getSingular('No tasks found')
      : i18n.getSingular('Type the name of a task to link it');
    return html`<div class="empty">
      <span class="sign gone"><i class="icon-tasks"></i></span>
      <p>${this.#mode === 'search' ? ofSearch : ofList}</p>
    </div>`;
  }

  #drawActions(count: number): TemplateResult {
    return html`<button type="button" class="btn btn-quiet find-tasks" @click=${() => this.#setMode('search')}>
        <i class="icon-search"></i>${i18n.getSingular('Link existing tasks')}
      </button>
      <button type="button" class="btn btn-quiet edit-tasks" ?hidden=${!count} @click=${() => this.#setMode('edit')}>
        ${i18n.getSingular('Unlink')}
      </button>`;
  }

  #drawChoice(): TemplateResult {
    const count = this.#chosen.size;
    const [none, some] =
      this.#mode === 'search'
        ? [i18n.getSingular('ADD TASKS'), i18n.getPlural('ADD 1 TASK', 'ADD {{count}} TASKS', { count })]
        : [i18n.getSingular('REMOVE TASKS'), i18n.getPlural('REMOVE 1 TASK', 'REMOVE {{count}} TASKS', { count })];
    return html`<button type="button" class="btn btn-quiet" @click=${() => this.#setMode('list')}>
        ${i18n.getSingular('Cancel')}
      </button>
      <button type="button" class="btn btn-primary apply" ?disabled=${!count} @click=${() => this.#apply()}>
        <span>${count ? some : none}</span>
      </button>`;
  }
}
