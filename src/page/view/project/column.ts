/*
 * Draws a board as a row or a stack of task columns and keeps it in step with the data. The
 * workflow object works out which categories there are and in what order; this view matches column
 * views to them, keeps those whose category stays and removes the others. Changes to categories,
 * to the project or to the person's settings ask for a render, and the render then has the columns
 * show themselves. A change in the count of tasks without a category redraws just the frame around
 * the columns. Filters, panning and waypoints go straight to the columns that exist at that
 * moment.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { touches } from '../../base/halvoran/collection';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { FilterState } from '../../collection/filter_state';
import { RowList } from '../../kit/row_list';
import type { Group } from '../../model/group';
import { scrollColumnIntoView, scrollTaskIntoView } from '../column/util';
import type { SubHeaderSlots } from '../common/sub_header_slots';
import { CategoriesButton } from '../group/list';
import { BoardTour, workflowTour } from './board_tour';
import { askForCategory, makeColumnsSortable, takeCreateDrops } from './column_drops';
import { ProjectColumn } from './project_column';
import type { ProjectColumnGroup } from './project_column_group';
import { Workflow, type WorkflowOptions } from './workflow';

/** The columns behind these lie beyond the edge of most windows. */
const firstColumns = 7;

/** The workflow: a column for each top-level category of a board, and one for the tasks without a category. */
export class Column extends View {
  readonly #workflow: Workflow;
  readonly #uncategorized: ProjectColumn;
  readonly #tour: BoardTour | undefined;
  readonly #strip = new RowList<ProjectColumn>(
    ({ model }) => model?.id ?? '',
    ({ el }) => html`${el}`,
    (row) => row.classList.add('col-wrap'),
  );
  /**
   * By the id of the top-level category, in the order on screen. Hidden categories have no entry.
   * The column without a category is kept apart, so render never removes it.
   */
  #columns = new Map<string, ProjectColumn>();
  /** What decides in which list and where a task stands, besides the data. */
  #arrangement: string;

  /**
   * The workflow comes first, because the arrangement and the columns are made from it. Reading
   * the arrangement here lets the first render find it unchanged and skip the requery.
   */
  constructor(
    options: WorkflowOptions & { disableOnboarding?: boolean | undefined; slots?: SubHeaderSlots | undefined },
  ) {
    super();
    const { entityManager, model: project, vertical = false } = options;
    const workflow = (this.#workflow = new Workflow(this, options));
    this.el.className = `scroller project-columns ${vertical ? 'vertical' : ''}`;
    this.#strip.el.className = 'category-columns';
    this.#arrangement = this.#readArrangement();
    this.#uncategorized = this.#addColumn();
    // The count bears on whether this column is hidden and on what follows it, so the frame is
    // enough and the other columns need no new pass.
    this.#uncategorized.on('event:updateTasksCount', () => this.#drawFrame());
    this.#tour = options.disableOnboarding ? undefined : new BoardTour(this, project, entityManager, workflowTour());
    const categories = this.addView('group-list', new CategoriesButton({ ...options, columnView: this }));
    categories.on('action:pan-to-group', (category) => this.onClickPanToCategory(category));
    options.slots?.fill('visual-category-wrapper', categories.render(), this);
    this.own(makeColumnsSortable(this.#strip.el, workflow, () => this.requestRender()));
    this.own(takeCreateDrops(this.el, workflow));
    this.initTooltips();

    const redraw = (): void => this.requestRender();
    // One's own new column may stand beyond the edge.
    this.listenTo(Events, 'group/created', ({ id }) => this.after(0, () => this.onClickPanToCategory({ groupId: id })));
    // News that touches none of these fields causes no render of the whole board.
    this.listenTo(entityManager.getCollection('GROUP'), 'settled', (news) => {
      if (touches(news, 'name', 'style', 'archived', 'parentId', 'projectId', 'listPosition')) redraw();
    });
    for (const name of ['permissions', 'presentation', 'allowWorkflowSubCategories'] as const) {
      this.listenTo(project, `change:${name}`, redraw);
    }
    if (entityManager.user) this.listenTo(entityManager.user, 'change:projectSettings2', redraw);
  }

  /**
   * The workflow is told before the lists are. The loop reaches just the lists that exist now.
   */
  setFilters(filterState: FilterState): void {
    this.#workflow.setFilters(filterState);
    for (const list of this.#lists) list.setFilters(filterState);
  }

  isGroupHidden(groupId: string): boolean {
    return this.#workflow.isHidden(groupId);
  }

  /** These two store the choice for the person. */
  hideGroup(groupId: string): void {
    this.#workflow.setHidden(groupId, true);
  }

  showGroup(groupId: string): void {
    this.#workflow.setHidden(groupId, false);
  }

  /** Brings the list of a category into view, unless its column is hidden. */
  onClickPanToCategory({ groupId }: { groupId: string | null }): void {
    // A sub-category has no column of its own, so the search goes up to its top-level parent, and
    // the column then scrolls to the list within it. An unknown id finds no column, and nothing
    // moves.
    const { entityManager } = this.#workflow;
    const top = entityManager.getCollection('GROUP').get(groupId)?.getTopLevelParent(entityManager);
    const column = groupId === null ? this.#uncategorized : this.#columns.get(top?.id ?? '');
    if (!column?.el.checkVisibility()) return;
    this.#panTo(column);
    column.scrollToGroup(groupId);
  }

  /**
   * Null is passed over here, although onClickPanToCategory would take it for the list without a
   * category.
   */
  onGroupSelected(groupId: string | null): void {
    if (groupId) this.onClickPanToCategory({ groupId });
  }

  /** The room has changed: the selected card may have gone under the details. */
  refreshWaypoints(): void {
    for (const list of this.#lists) list.showSelected();
  }

  maybeRenderOnboarding(isReplay = false): void {
    this.#tour?.start(isReplay);
  }

  /**
   * Compares the arrangement first: if it has changed, the workflow queries anew and the existing
   * lists draw their tasks again before columns are matched to categories. The former map lets
   * views survive: a column found there is used again, and one that isn't taken over is removed. A
   * second render of the same data therefore makes no new columns.
   */
  override render(): this {
    const workflow = this.#workflow;
    const arrangement = this.#readArrangement();
    if (arrangement !== this.#arrangement) {
      this.#arrangement = arrangement;
      workflow.requery();
      for (const list of this.#lists) list.renderTasks();
    }
    const former = this.#columns;
    const subGroups = new Map<ProjectColumn, Group[]>();
    this.#columns = new Map();
    for (const [top, ...below] of workflow.columns) {
      // A hidden category gets no entry, so its view is removed below and made anew once it is
      // shown again.
      if (!top || workflow.isHidden(top.group.id)) continue;
      const column = former.get(top.group.id) ?? this.#addColumn(top.group);
      this.#columns.set(top.group.id, column);
      subGroups.set(
        column,
        below.map(({ group }) => group),
      );
    }
    for (const id of former.keys()) if (!this.#columns.has(id)) this.removeView(id);
    // In the page before they draw: a selected card is scrolled to.
    this.#strip.show([...this.#columns.values()], () => false);
    this.#drawFrame();
    this.#uncategorized.show();
    for (const [column, groups] of subGroups) column.show(groups);
    return this;
  }

  #drawFrame(): void {
    render(this.#frame(), this.el);
  }

  #frame(): TemplateResult {
    // These columns are the workflow's own, hidden ones included, so hiding them all doesn't turn
    // the board into one without categories.
    const { project, options, columns } = this.#workflow;
    const { el, topLevelGroupView: list } = this.#uncategorized;
    // Stacked, the tasks without a category come first, and neither the hiding nor the ending
    // below applies.
    if (options.vertical) return html`${el}${this.#strip.el}`;
    const mayCreate = project.checkPermission('project/group/create');
    // Empty it is of use only to those who can add a task, and have no other way to one without a category.
    const isOfUse = !mayCreate && (!columns.length || project.checkPermission('project/task/create'));
    // Someone who may create categories sees this column just while it has tasks to list or its
    // entry is open. If there are no categories either, it is hidden and the invitation to create
    // a first one stands in its place.
    el.hidden = !isOfUse && !list.filterTasks().length && !list.entry.isOpen;
    const end = !columns.length && el.hidden ? this.#drawNoGroups() : this.#drawAdd();
    return html`${this.#strip.el}${el}${mayCreate ? end : nothing}`;
  }

  #drawAdd(): TemplateResult {
    return html`<div class="project-column-add">
      <button type="button" class="btn btn-quiet add-category" @click=${this.#onClickAddCategory}>
        <i class="icon-plus"></i>${i18n.getSingular('Add category')}
      </button>
    </div>`;
  }

  #drawNoGroups(): TemplateResult {
    return html`<div class="empty no-groups">
      <span class="sign gone"><i class="icon-hv_feed_group"></i></span>
      <h2>${i18n.getSingular('No Categories')}</h2>
      <p>${i18n.getSingular('There are no categories yet in this Task Board.')}</p>
      <button type="button" class="btn create-new-group add-category" @click=${this.#onClickAddCategory}>
        ${i18n.getSingular('Create a category')}
      </button>
    </div>`;
  }

  /**
   * An arrow field, so that this stays the view when lit-html calls it. The form gets the middle
   * of the button's upper edge: with left 100 and width 40, x is 120.
   */
  readonly #onClickAddCategory = ({ currentTarget }: Event): void => {
    if (!(currentTarget instanceof Element)) return;
    const { left, top, width } = currentTarget.getBoundingClientRect();
    askForCategory(this.#workflow.project, { x: left + width / 2, y: top });
  };

  /**
   * Reads the columns at the time of the call: early in render, before the new map is set, these
   * are still the former ones.
   */
  get #lists(): readonly ProjectColumnGroup[] {
    return [this.#uncategorized, ...this.#columns.values()].flatMap(({ lists }) => lists);
  }

  /**
   * One text for both settings, so a single comparison finds a change in either: 'true false'
   * becomes 'true true' when the order by date is switched on.
   */
  #readArrangement(): string {
    return `${this.#workflow.hasSubLists} ${this.#workflow.isOrderedByDate}`;
  }

  #addColumn(group?: Group): ProjectColumn {
    const column = new ProjectColumn(this.#workflow, group);
    // Render fills the new map as it goes, so the size tells how many columns stand before this
    // one: with seven placed, the eighth waits until it is near. The column without a category is
    // made while the map is empty and doesn't wait.
    if (this.#columns.size >= firstColumns) column.topLevelGroupView.waitUntilNear();
    column.on('event:scrollToTask', (taskEl) => this.#panTo(column, taskEl));
    return this.addView(group?.id ?? 'project-column-none', column);
  }

  /**
   * Side by side, the whole column is brought in and the task element plays no part. Stacked, the
   * task itself is the aim, or the column if none is given.
   */
  #panTo({ el }: ProjectColumn, taskEl?: HTMLElement): void {
    if (this.#workflow.options.vertical) scrollTaskIntoView(this.el, taskEl ?? el);
    else scrollColumnIntoView(this.el, el);
  }
}
