import { groupBy } from '../../../shared/group_by';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import { debounce } from '../../base/timing/debounce';
import type { FilterState } from '../../collection/filter_state';
import type { CollectionTask } from '../../collection/task';
import { getProjectOrderedTasks } from '../../model/list_positions/list_positions';
import type { Project } from '../../model/project';
import type { Task } from '../../model/task';
import type { UploadStore } from '../../sync/upload/attachments';
import { SharedQuery } from '../column/shared_query';
import { type GroupInTree, groupTree } from '../widgets/task/common/group_tree';

export interface WorkflowOptions {
  entityManager: UploadStore;
  model: Project;
  filterState?: FilterState | undefined;
  /** One column under the other. */
  vertical?: boolean | undefined;
  showPaperBreadcrumbs?: boolean | undefined;
  /** The lists that cards may be dragged into; all when not given. */
  connectWithSelectors?: string | undefined;
}

/** The name of the list of the tasks without a category. */
export const ungrouped = 'ungrouped';

type GroupList = 'groupsCollapsedInWorkflow' | 'groupsHiddenInWorkflow';

const collapseDelayMs = 500;

/** What the columns of one board share: which lists there are, their tasks, and what the person has folded or hidden. */
export class Workflow {
  readonly entityManager: UploadStore;
  readonly project: Project;
  #filterState: FilterState;
  readonly #tree: SharedQuery<{ columns: GroupInTree[][]; keys: Map<string | null, string> }>;
  /** Apart from the filter, so that a change of it sorts nothing. */
  readonly #ordered: SharedQuery<CollectionTask>;
  readonly #tasks: SharedQuery<Map<string | undefined, Task[]>>;
  /** Clicked, and not written yet. */
  readonly #collapsing = new Map<string, boolean>();
  readonly #writeCollapsed = debounce(() => {
    const changes = new Map(this.#collapsing);
    this.#collapsing.clear();
    this.#store('groupsCollapsedInWorkflow', changes);
  }, collapseDelayMs);

  constructor(
    private readonly host: Pick<View, 'listenTo' | 'own' | 'requestRender'>,
    readonly options: WorkflowOptions,
  ) {
    this.entityManager = options.entityManager;
    this.project = options.model;
    this.#filterState = options.filterState ?? {};
    this.#tree = new SharedQuery(host, this.entityManager, () => this.#queryTree());
    this.#ordered = new SharedQuery(host, this.entityManager, () => this.#queryOrder());
    this.#tasks = new SharedQuery(host, this.entityManager, () => this.#queryTasks());
    host.own(() => this.#writeCollapsed.flush());
    host.listenTo(Events, 'app:closing', () => this.#writeCollapsed.flush());
  }

  get hasSubLists(): boolean {
    return this.project.get('allowWorkflowSubCategories') === true;
  }

  get isOrderedByDate(): boolean {
    return this.project.getOrderTasksBy(this.entityManager) === 'date';
  }

  /** For each top-level category the categories that have a list in its column, itself first. */
  get columns(): readonly (readonly GroupInTree[])[] {
    return this.#tree.value.columns;
  }

  /** The list in which the tasks of a category stand; none for an archived one. */
  keyOf(groupId: string | null): string | undefined {
    return this.#tree.value.keys.get(groupId);
  }

  tasksOf(key: string): readonly Task[] {
    return this.#tasks.value.get(key) ?? [];
  }

  setFilters(filterState: FilterState): void {
    this.#filterState = filterState;
    this.#tasks.clear();
  }

  /** After another order or arrangement was chosen. */
  requery(): void {
    this.#ordered.clear();
    this.#tasks.clear();
  }

  isCollapsed(groupId: string): boolean {
    return this.#collapsing.get(groupId) ?? this.#stored('groupsCollapsedInWorkflow').includes(groupId);
  }

  /** Shows at once; clicks in quick succession, on whichever headers, make one write. */
  toggleCollapsed(groupId: string): void {
    this.#collapsing.set(groupId, !this.isCollapsed(groupId));
    this.#writeCollapsed();
    this.host.requestRender();
  }

  isHidden(groupId: string): boolean {
    return this.#stored('groupsHiddenInWorkflow').includes(groupId);
  }

  setHidden(groupId: string, isHidden: boolean): void {
    this.#store('groupsHiddenInWorkflow', new Map([[groupId, isHidden]]));
  }

  #stored(name: GroupList): readonly string[] {
    return this.entityManager.user?.getProjectSettings2(this.project.id)?.[name] ?? [];
  }

  #store(name: GroupList, changes: ReadonlyMap<string, boolean>): void {
    const { user } = this.entityManager;
    const stored = this.#stored(name);
    if (!user || [...changes].every(([id, isIn]) => stored.includes(id) === isIn)) return;
    const ids = [...new Set([...stored, ...changes.keys()])].filter((id) => changes.get(id) !== false);
    const patches = new PatchBuilder().updateByKey('projectSettings2', this.project.id, name, ids).getPatches();
    this.entityManager.updateEntity({ entity: user, patches });
  }

  #queryTree(): { columns: GroupInTree[][]; keys: Map<string | null, string> } {
    const columns: GroupInTree[][] = [];
    const keys = new Map<string | null, string>([[null, ungrouped]]);
    let key = ungrouped;
    for (const entry of groupTree(this.entityManager, this.project.id)) {
      if (!entry.depth) columns.push([]);
      if (!entry.depth || this.hasSubLists) {
        key = entry.group.id;
        columns.at(-1)?.push(entry);
      }
      keys.set(entry.group.id, key);
    }
    return { columns, keys };
  }

  #queryOrder(): CollectionTask {
    const { entityManager, project } = this;
    const all = getProjectOrderedTasks({ projectId: project.id, taskAttribute: 'groupId', entityManager });
    const shown = all.filterByNotCompleted();
    return this.isOrderedByDate ? shown.orderByDueAt() : shown;
  }

  #queryTasks(): Map<string | undefined, Task[]> {
    const { keys } = this.#tree.value;
    return groupBy(this.#ordered.value.filterByState(this.#filterState), (task) => keys.get(task.attributes.groupId));
  }
}
