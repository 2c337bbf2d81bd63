/*
 * Shows archived tasks in sections by period and fetches older ones page by page. Answers of the
 * service go into the shared collection, and each render reads the tasks back from there, so
 * changes made elsewhere show in the same way. Two limits decide what is seen: the time down to
 * which the service has told of everything, and the number of tasks to draw. Reaching the end of
 * the list first raises that number and then asks for another page. The state of the fetching
 * decides what stands below the list.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { groupBy } from '../../../shared/group_by';
import { i18n } from '../../../shared/i18n/current';
import { localDayOf } from '../../base/date/today';
import { getFormattedCompletedColumnGroupHeader } from '../../base/date/util';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { serverNow } from '../../base/server_time/server_time';
import { type FilterState, taskFilter } from '../../collection/filter_state';
import { EndMark } from '../../kit/end_mark';
import type { Project } from '../../model/project';
import type { Task } from '../../model/task';
import type { RequestHandle } from '../../sync/service_types';
import type { FilterBar, ShellEntityManager } from '../app/contracts';
import { drawLoadFailure, drawSpinner } from '../common/states';
import { TaskList } from '../list/task_list';
import { allThemes } from '../list/task_look';

export interface CompletedOptions {
  entityManager: ShellEntityManager;
  filterView?: FilterBar | undefined;
  /** Without one: the tasks of every board and of none. */
  project?: Project | undefined;
  /** A user id, "anybody" or "nobody". */
  assignedUserId?: string | undefined;
}

/**
 * "idle" means that the service has more to give, "whole" that it has not. A busy state keeps its
 * request so that it can be aborted.
 */
type Fetching =
  | { kind: 'idle' | 'whole' }
  | { kind: 'busy'; request: RequestHandle }
  | { kind: 'failed'; isOffline: boolean };

const pageTaskLimit = 50;
const periods = 'periods';

/**
 * The archived tasks, the latest first, by the periods in which they were archived. It always shows what this client holds, from the
 * top on; pages of the service only add to that.
 */
export class Completed extends View {
  readonly #end = new EndMark(this, () => this.loadMoreTasks());
  #assignedUserId: string | undefined;
  #filterState: FilterState = {};
  #fetching: Fetching = { kind: 'idle' };
  /** All that was archived from this time on is held. None before the first page. */
  #heldFrom: string | undefined;
  /**
   * How many tasks may be drawn. It grows by 50 as the end is reached, and goes back to 50 with
   * another filter or person.
   */
  #reach = pageTaskLimit;
  #hasMoreHere = false;
  /** How many the filter hides. */
  #filteredOut = 0;
  /**
   * The periods drawn last, in their order. The next render compares with them to drop the lists
   * that are no longer needed, and the template goes through them.
   */
  #labels: readonly string[] = [];

  constructor(private readonly options: CompletedOptions) {
    super();
    const { entityManager, filterView } = options;
    this.el.className = 'scroller completed-tasks';
    this.#assignedUserId = options.assignedUserId;
    this.listenTo(entityManager.getCollection('TASK'), 'settled', () => this.requestRender());
    this.listenTo(Events, 'day:changed', () => this.requestRender());
    this.listenTo(Events, 'app:reloaded', () => this.#fetchAnew());
    // Tries again where it stopped: the limit reached so far is kept, unlike after a reload.
    this.listenTo(
      Events,
      'app:network',
      (state) => state === 'online' && this.#fetching.kind === 'failed' && this.#fetch(),
    );
    if (filterView) {
      filterView.hideStatusFilter();
      filterView.disableTasksShownCount();
      this.listenTo(filterView, 'filters:updated', (state) => this.setFilters(state));
    }
    // A request that is still open must not outlive the view.
    this.own(() => this.#abort());
    this.#fetch();
  }

  setFilters(filterState: FilterState): void {
    // Compares the objects, not what is in them: a state that was changed in place would be
    // ignored.
    if (filterState === this.#filterState) return;
    this.#filterState = filterState;
    this.#startAtTop();
  }

  setAssignedUserId(assignedUserId: string | undefined): void {
    if (assignedUserId === this.#assignedUserId) return;
    this.#assignedUserId = assignedUserId;
    this.#fetchAnew();
    this.#startAtTop();
  }

  /** The service is asked only once all that is held shows. */
  loadMoreTasks(): void {
    // With 60 tasks held and a reach of 50, the first call shows the other 10 and asks the service
    // for nothing.
    if (this.#hasMoreHere) this.#reach += pageTaskLimit;
    else if (this.#fetching.kind === 'idle') this.#fetch();
    this.requestRender();
  }

  #fetchAnew(): void {
    // What was told for one person, or before a reload, does not prove that there are no gaps now.
    // Until the new answer comes the list is empty.
    this.#heldFrom = undefined;
    this.#fetch();
  }

  #startAtTop(): void {
    this.#reach = pageTaskLimit;
    this.el.scrollTop = 0;
    this.requestRender();
  }

  #abort(): void {
    if (this.#fetching.kind === 'busy') this.#fetching.request.abort();
  }

  #fetch(): void {
    const { entityManager, project } = this.options;
    const assignedUserId = this.#assignedUserId;
    const asked = {
      lt: this.#heldFrom ?? serverNow(),
      ...(project ? { projectId: project.id } : { includeTasksWithoutProjects: true }),
      ...(assignedUserId && { assignedUserId }),
    };
    this.#abort();
    // Asks for what was archived before the limit, or before the present time of the server on the
    // first page.
    const request = entityManager.getAPI().getArchivedTasks(asked, ({ status, body, aborted }) => {
      // An aborted call may have been replaced already. Going on would overwrite the state of the
      // newer one.
      if (aborted || this.isRemoved) return;
      this.requestRender();
      if (status !== 200 || !body) {
        // Status 0 is taken for being offline and is not logged.
        if (status) console.error('API Error: unable to load archived tasks', status);
        this.#fetching = { kind: 'failed', isOffline: status === 0 };
        return;
      }
      entityManager.loadEntities({ data: body });
      const oldest = body.tasks?.at(-1)?.archivedAt;
      // An empty page names no time, so the old limit stays.
      this.#heldFrom = oldest ?? this.#heldFrom;
      // Without an oldest task the limit could not move, and the same page would be asked for
      // again and again. So an empty page ends the fetching, even if it promises more.
      this.#fetching = { kind: body.more && oldest ? 'idle' : 'whole' };
    });
    this.#fetching = { kind: 'busy', request };
    this.requestRender();
  }

  /** Older ones than the service has told of would stand behind a gap; they show when it has nothing more to say. */
  #query(): readonly Task[] {
    const { entityManager, project } = this.options;
    const { kind } = this.#fetching;
    // Every time is at or after the empty string, so nothing is held back once the service has
    // told everything or has failed. While idle or busy the limit counts.
    const from = kind === 'whole' || kind === 'failed' ? '' : this.#heldFrom;
    if (from === undefined) return [];
    const all = entityManager.getCollection('TASK');
    const archived = (project ? all.filterByProjectId(project.id) : all).filterByArchived();
    const userId = this.#assignedUserId;
    const isHere = (task: Task): boolean => {
      const archivedAt = task.get('archivedAt') ?? '';
      return archivedAt !== '' && archivedAt >= from && (!userId || task.isUserAssigned(userId));
    };
    const { models } = archived.orderById().orderByArchivedAt('desc');
    const here = models.filter(isHere);
    const shown = here.filter(taskFilter(this.#filterState));
    // Counted over the whole of what may show, not over the part within reach.
    this.#filteredOut = here.length - shown.length;
    return shown;
  }

  override render(): this {
    const { entityManager, project } = this.options;
    const tasks = this.#query();
    this.#hasMoreHere = tasks.length > this.#reach;
    const byPeriod = groupByPeriod(tasks.slice(0, this.#reach));
    // Views of periods without tasks go. The others are used again below, so a render does not
    // build their lists anew.
    for (const label of this.#labels) if (!byPeriod.has(label)) this.removeView(label, periods);
    this.#labels = [...byPeriod.keys()];
    for (const [label, shown] of byPeriod) {
      const held = this.getView(label, periods);
      const cards = {
        entityManager,
        showProjectBreadcrumb: !project,
        supportedThemes: project && allThemes,
        showZone: false,
      };
      (held instanceof TaskList ? held : this.addView(label, new TaskList(cards), periods)).show(shown);
    }
    super.render();
    // Not watched while busy, which would gain nothing, nor after a failure, which waits for a
    // press or for the network.
    this.#end.watch(this.#hasMoreHere || this.#fetching.kind === 'idle');
    return this;
  }

  protected override template(): TemplateResult {
    const section = (label: string): TemplateResult =>
      html`<section class="completed-period">
        <h2>${label}</h2>
        ${this.slot(label, periods)}
      </section>`;
    // Without a section the empty state tells how many are hidden, so the line above would say it
    // twice.
    return html`<div class="col-wrap">
      ${this.#filteredOut && this.#labels.length ? html`<p class="muted" role="status">${this.#filterText}</p>` : nothing}
      ${repeat(this.#labels, (label) => label, section)}${this.#drawState()}${this.#end.el}
    </div>`;
  }

  get #filterText(): string {
    const count = this.#filteredOut;
    return i18n.getPlural('The filter hides {{count}} archived task.', 'The filter hides {{count}} archived tasks.', {
      count,
    });
  }

  #drawState(): unknown {
    const fetching = this.#fetching;
    // While held tasks are still to be drawn, a failure or a spinner would come too early.
    if (this.#hasMoreHere) return nothing;
    if (fetching.kind === 'failed') {
      const text = fetching.isOffline
        ? i18n.getSingular(
            'You are offline. Archived tasks that are not on this computer show once you are back online.',
          )
        : i18n.getSingular('The archived tasks could not be loaded.');
      return drawLoadFailure(text, () => this.#fetch(), 'completed-view-load-failed');
    }
    // Idle shows the spinner too, since reaching this end starts the next fetch.
    if (fetching.kind !== 'whole') {
      return html`<div class="empty loading-spinner" role="status">${drawSpinner()}</div>`;
    }
    if (this.#labels.length) return nothing;
    return html`<div class="empty completed-tasks-column-empty" role="status">
      <span class="sign gone"><i class="icon-archive"></i></span>
      <h2>${this.#filteredOut ? this.#filterText : i18n.getSingular('No Archived Tasks')}</h2>
    </div>`;
  }
}

/** By the names of the periods, in the order of the tasks. */
function groupByPeriod(tasks: readonly Task[]): Map<string, Task[]> {
  // Many tasks share a day, so the header is worked out once for a day. Days with the same header
  // fall into one group.
  const labels = new Map<string, string>();
  return groupBy(tasks, (task) => {
    const archivedAt = task.get('archivedAt') ?? '';
    const day = localDayOf(archivedAt);
    const label = labels.get(day) ?? getFormattedCompletedColumnGroupHeader(archivedAt);
    labels.set(day, label);
    return label;
  });
}
