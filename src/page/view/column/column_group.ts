import { html, nothing, type TemplateResult } from 'lit-html';
import { type Settled, touches } from '../../base/halvoran/collection';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { ScrollOptions } from '../../canvas/autoscroll/autoscroll';
import type { FilterState } from '../../collection/filter_state';
import type { DragSession } from '../../kit/drag/drag';
import { EndMark } from '../../kit/end_mark';
import { RowList } from '../../kit/row_list';
import { tellPlaces } from '../../kit/row_places';
import { motionMs } from '../../kit/slide';
import { areRowsStill, letRowsMove } from '../../kit/still_rows';
import type { Project } from '../../model/project';
import type { Task } from '../../model/task';
import type { UploadStore } from '../../sync/upload/attachments';
import { findCardBeside, TaskCards } from '../list/task';
import type { CardOptions } from '../list/task_look';
import type { AddTaskOptions } from './add_task';
import { CardDragging } from './column_drag';
import { type EntryRow, InlineEntry } from './inline_entry';

export interface ColumnGroupOptions extends CardOptions {
  entityManager: UploadStore;
  /** The `data-id` of its list. */
  identifier: string;
  /** Names the list for screen readers. */
  name?: string | undefined;
  /** The board that all its tasks stand on: its rights decide over dragging and creating. */
  project?: Project | undefined;
  filterState?: FilterState | undefined;
  /** True when not given. */
  sortable?: boolean | undefined;
  /** The lists that its cards may be dragged into: all when not given, none with null. */
  connectWithSelectors?: string | null | undefined;
  /** What scrolls during a drag; with null nothing does. */
  scrollOpts?: ScrollOptions | null | undefined;
  /** How many cards are drawn at a time; more follow as the end comes near. */
  limit?: number | undefined;
}

/** Between two tasks of a list. */
export interface ListPlace {
  previousTaskId?: string | undefined;
  nextTaskId?: string | undefined;
}

export interface TaskDrop extends ListPlace {
  task: Task;
  /** It only takes another place in the list, where it still stands. */
  isHere: boolean;
  /** On the header: there are no neighbours. */
  isOnHeader: boolean;
}

export interface ColumnGroupEvents {
  /** Only when it differs from the one told before. */
  'event:updateTasksCount': [count: number];
  'event:tasksRendered': [];
  /** The card of the task that has been selected. */
  'event:scrollToTask': [place: { taskEl: HTMLElement; groupId: string | null; columnGroupEl: HTMLElement }];
  'event:sortableStarted': [drag: DragSession];
  'event:sortableStopped': [drag: DragSession];
}

type Row = Task | EntryRow;

/** About what fills a window. */
const pageSize = 16;
const fadeMs = 500;

/**
 * One list of task cards that keeps itself up to date, with dragging and entry in place. A kind of list says which tasks it shows,
 * what a drop writes and what a new task starts with.
 */
export abstract class ColumnGroup extends View<ColumnGroupEvents> {
  readonly entityManager: UploadStore;
  readonly identifier: string;
  readonly project: Project | undefined;
  readonly cards: TaskCards;
  /** The list with the free room around it. */
  readonly area = document.createElement('div');
  readonly entry: InlineEntry;
  filterState: FilterState;
  readonly #rows: RowList<Row>;
  readonly #dragging: CardDragging;
  readonly #end: EndMark;
  readonly #limit: number;
  /** Archived a moment ago, with the places that they had. */
  readonly #fading = new Map<Task, number>();
  /** None before the first drawing. */
  #tasks: readonly Task[] | undefined;
  #drawn: readonly Task[] = [];
  /** So many from the top are drawn: tasks that come and go can't make a page skip or repeat one. */
  #reach: number;
  #isStale = true;
  #isCollapsed = false;
  #isInSight = true;
  #looksForSelected = true;

  constructor(options: ColumnGroupOptions) {
    super();
    const { entityManager, project } = options;
    this.entityManager = entityManager;
    this.identifier = options.identifier;
    this.project = project;
    this.filterState = options.filterState ?? {};
    this.#reach = this.#limit = options.limit ?? pageSize;
    this.#rows = new RowList<Row>(
      (row) => (typeof row === 'string' ? row : row.id),
      (row) => (typeof row === 'string' ? this.entry.template(row) : this.cards.template(row)),
      (el, row) => this.#dress(el, row),
    );
    this.own(() => this.#rows.takeStrays());
    this.cards = new TaskCards(this, this.list, entityManager, { showProjectBreadcrumb: !project, ...options });
    this.entry = new InlineEntry(this);
    this.#dragging = new CardDragging(this, options);
    this.#end = new EndMark(this, () => this.#drawUpTo(this.#reach + this.#limit));
    this.el.className = 'column-group';
    this.area.className = 'column-task-group-wrapper';
    this.area.append(this.list, this.#end.el);
    this.listenToDom(this.list, 'keydown', (event) => this.#onKeydown(event));
    this.list.classList.add('sortables');
    this.list.dataset['id'] = this.identifier;
    this.list.ariaLabel = options.name ?? null;
    this.#follow();
  }

  // What a kind of list says

  /** All its tasks in their order. Asked once after each round of changes that concerns it. */
  abstract filterTasks(): readonly Task[];

  /** Spares a costly `filterTasks` the changes that can't move a task into, out of or within the list. */
  protected isColumnUpdateNeeded(_news: Settled<Task>): boolean {
    return true;
  }

  /** What stands above the list. */
  protected drawLabel(): unknown {
    return nothing;
  }

  /** Such a card can't be dragged. */
  isTaskReadOnly(_task: Task): boolean {
    return false;
  }

  /** Whether a card of another list may be dropped here. */
  canReceive(task: Task): boolean {
    return !this.project || task.get('projectId') === this.project.id;
  }

  /** Only the list that has got the card is told, once. What it does not write is undone: cards always follow their tasks. */
  onTaskDrop(_drop: TaskDrop): void {}

  canCreateTask(): boolean {
    return this.project?.checkPermission('project/task/create') ?? false;
  }

  /** The options of the form at this place; without neighbours the list is empty. */
  getInlineAddTaskOpts(_place: ListPlace): AddTaskOptions {
    return {};
  }

  /** Whether the next new task can be placed behind this one that was just made. */
  canFollow(task: Task): boolean {
    return this.tasks.includes(task);
  }

  // What hosts use

  get list(): HTMLElement {
    return this.#rows.el;
  }

  /** As of the last drawing. */
  get tasks(): readonly Task[] {
    return this.#tasks ?? [];
  }

  get collapsedInView(): boolean {
    return this.#isCollapsed;
  }

  setCollapsed(isCollapsed: boolean): void {
    if (isCollapsed === this.#isCollapsed) return;
    this.#isCollapsed = isCollapsed;
    this.requestRender();
  }

  /** Other lists stand below it: what opens a gap here moves their headers. */
  get isFollowed(): boolean {
    return this.el.nextElementSibling !== null;
  }

  getTasksCount(): number {
    return this.tasks.length;
  }

  /** Asks `filterTasks` anew after the present event; `forceReset` also goes back to the first page. */
  renderTasks({ forceReset = false } = {}): void {
    // A list that nobody sees draws its first page when it comes near.
    if (forceReset) {
      this.#reach = this.#isInSight ? this.#limit : 0;
      letRowsMove();
    }
    this.#isStale = true;
    this.requestRender();
  }

  /** For a list that starts beyond the window: it counts its tasks, and draws them when it comes near. */
  waitUntilNear(): void {
    this.#reach = 0;
  }

  setFilters(filterState: FilterState): void {
    this.filterState = filterState;
    this.renderTasks({ forceReset: true });
  }

  /** Lets a header stand for the list: it takes cards, and a double-click or a new task opens the form at the top. */
  takeHeader(header: HTMLElement): void {
    this.entry.takeHeader(header);
    this.#dragging.takeHeader(header);
  }

  // Drawing

  protected override template(): TemplateResult {
    return html`${this.drawLabel()}${this.area}`;
  }

  override render(): this {
    const former = this.#tasks;
    if (this.#isStale && !(former && areRowsStill(this.el))) this.#query();
    const { tasks } = this;
    if (this.#looksForSelected) this.#reachFor(this.cards.selectedId);
    this.#reachFor(this.entry.anchorId);
    this.el.classList.toggle('collapsed', this.#isCollapsed);
    super.render();
    this.#drawRows();
    this.#dragging.update();
    this.#end.watch(!this.#isCollapsed && this.#reach < tasks.length);
    if (former?.length !== tasks.length) this.trigger('event:updateTasksCount', tasks.length);
    this.trigger('event:tasksRendered');
    if (this.#looksForSelected) this.showSelected();
    return this;
  }

  showSelected(): void {
    this.#looksForSelected = false;
    const { selectedId } = this.cards;
    const taskEl = this.cards.findCard(selectedId);
    const groupId = this.entityManager.getCollection('TASK').get(selectedId)?.get('groupId') ?? null;
    if (taskEl) this.trigger('event:scrollToTask', { taskEl, groupId, columnGroupEl: this.el });
  }

  #query(): void {
    const former = this.#tasks;
    const tasks = (this.#tasks = this.filterTasks());
    this.#isStale = false;
    // One more at the top pushes none out at the bottom.
    if (former && this.#reach && tasks.length === former.length + 1) this.#reach++;
    for (const [at, task] of this.#drawn.entries()) {
      if (task.isArchived() && !tasks.includes(task)) this.#fadeOut(task, at);
    }
  }

  #fadeOut(task: Task, at: number): void {
    this.#fading.set(task, at);
    this.cards.redraw(task.id);
    this.after(motionMs(fadeMs), () => {
      this.#fading.delete(task);
      this.cards.redraw(task.id);
    });
  }

  #reachFor(taskId: string | null | undefined): void {
    if (taskId) this.#reach = Math.max(this.#reach, this.tasks.findIndex(({ id }) => id === taskId) + 1);
  }

  #drawUpTo(reach: number): void {
    this.#reach = reach;
    this.render();
  }

  /** Home and End lead from a card to the first and the last of all, drawn or not. */
  #onKeydown(event: KeyboardEvent): void {
    const { key, target } = event;
    const task = key === 'End' ? this.tasks.at(-1) : key === 'Home' ? this.tasks[0] : undefined;
    if (!task || !(target instanceof Element) || target.parentElement !== this.list) return;
    event.preventDefault();
    this.#reachFor(task.id);
    this.render();
    this.cards.findCard(task.id)?.focus();
  }

  #drawRows(): void {
    this.#drawn = this.#isCollapsed ? [] : this.tasks.slice(0, this.#reach);
    const rows: Row[] = [...this.#drawn];
    for (const [task, at] of this.#fading) if (!this.#isCollapsed && !rows.includes(task)) rows.splice(at, 0, task);
    const all = this.entry.insertRows(rows);
    const focused = this.list.querySelector(':scope > .pill-task-wrapper:focus-within');
    const beside = focused && (findCardBeside(focused, 'next') ?? findCardBeside(focused, 'prev'));
    this.cards.drawing((isStale) => this.#rows.show(all, (row) => typeof row === 'string' || isStale(row)));
    tellPlaces(this.list, all.length + this.tasks.length - this.#drawn.length);
    // The keys stay in the list when their card has gone.
    if (focused && !focused.isConnected) beside?.focus({ preventScroll: true });
  }

  #dress(el: HTMLElement, row: Row): void {
    if (typeof row === 'string') return this.entry.dress(el, row);
    this.cards.dress(el, row);
    el.classList.toggle('readonly', this.isTaskReadOnly(row));
    el.classList.toggle('fade-out', this.#fading.has(row));
  }

  #follow(): void {
    const { entityManager: store } = this;
    const again = (isNeeded: boolean): void => {
      if (isNeeded) this.renderTasks();
    };
    this.listenTo(store.getCollection('TASK'), 'settled', (news) => again(this.isColumnUpdateNeeded(news)));
    this.listenTo(store.getCollection('GROUP'), 'settled', (news) => again(touches(news, 'archived', 'parentId')));
    this.listenTo(store.getCollection('PROJECT'), 'settled', (news) => again(touches(news, 'archived', 'permissions')));
    this.listenTo(Events, 'day:changed', () => this.renderTasks());
    this.listenTo(Events, 'dependantTasksUpdated', () => this.renderTasks());
    this.listenTo(Events, 'task:select', () => (this.#looksForSelected = true));
    const sight = new IntersectionObserver((entries) => {
      this.#isInSight = entries.at(-1)?.isIntersecting ?? true;
    });
    sight.observe(this.el);
    this.own(() => sight.disconnect());
  }
}
