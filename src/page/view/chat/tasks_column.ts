/*
 * Lists the tasks that went one way between people, in groups by period with the latest on top.
 * #query sorts the held tasks into periods, render matches the groups to them, and the groups
 * fetch their tasks back through getTasks. Current tasks are loaded by the owner of the column,
 * archived ones here: #loadPage stores a page, moves #loadedFrom back and refreshes. After any
 * change to tasks or day, refresh has to be called, since #periods is read from its cache until
 * cleared.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../shared/i18n/current';
import { localDayOf, today } from '../../base/date/today';
import { Events } from '../../base/halvoran/events';
import { sortedByKey } from '../../base/halvoran/sorting';
import { View } from '../../base/halvoran/view';
import { serverNow } from '../../base/server_time/server_time';
import { clipPlain } from '../../base/text/clip';
import type { PeopleView } from '../../collection/task';
import { EndMark } from '../../kit/end_mark';
import type { Task } from '../../model/task';
import type { User } from '../../model/user';
import type { RequestHandle } from '../../sync/service_types';
import type { ShellEntityManager } from '../app/contracts';
import { SharedQuery } from '../column/shared_query';
import { signedInUser } from '../common/signed_in';
import { drawSpinner } from '../common/states';
import { type Exchange, peopleViewOf, periodStartOf, timeOfTask } from './tasks/periods';
import { PersonOverviewTasksColumnGroup } from './tasks_column_group';

export interface TasksColumnOptions {
  entityManager: ShellEntityManager;
  person: User;
  exchange: Exchange;
  isArchived: boolean;
  /** The current tasks are still on their way. */
  isLoading: () => boolean;
}

/**
 * With 'more' the next page is fetched when the end of the list calls for it. 'failed' means an
 * answer with an unusable status and 'offline' no status at all; both keep the position reached,
 * so a retry asks for the same page. 'done' is final for this column.
 */
type Paging = 'more' | 'loading' | 'offline' | 'failed' | 'done';
const longestName = 22;

/** The tasks that went one way between people, by period. Archived ones are fetched page by page, by each list for itself. */
export class PersonOverviewTasksColumn extends View {
  readonly #periods: SharedQuery<Map<string, Task[]>>;
  /**
   * Keyed by the first day of the period, which is also the name of the subview.
   */
  readonly #groups = new Map<string, PersonOverviewTasksColumnGroup>();
  readonly #end = new EndMark(this, () => this.#loadPage());
  #paging: Paging;
  /** Archived tasks are held without a gap from this time on. */
  #loadedFrom: string | undefined;
  #request: RequestHandle | undefined;

  constructor(private readonly options: TasksColumnOptions) {
    super();
    const { entityManager, isArchived } = options;
    this.el.className = 'person-tasks-column column-body';
    // Current tasks have no pages here, so they begin at the end: 'done' keeps #loadPage from ever
    // sending a request for them.
    this.#paging = isArchived ? 'more' : 'done';
    this.#periods = new SharedQuery(this, entityManager, () => this.#query());
    // Only a lost connection is retried without being asked. After 'failed' the person has to
    // click Retry.
    this.listenTo(
      Events,
      'app:network',
      (state) => state === 'online' && this.#paging === 'offline' && this.#loadPage(),
    );
    // A double click on free space opens the form; one on a task, a button or the form itself
    // keeps its own meaning.
    this.listenToDom(this.el, 'dblclick', ({ target }) => {
      if (target instanceof Element && !target.closest('.pill-task, button, .add-task-wrapper'))
        this.renderInlineAddTaskAtStart();
    });
    this.own(() => this.#request?.abort());
  }

  /**
   * A new task can only be sent, to someone else, and among current tasks. In the user's own
   * overview there is no single person to assign it to.
   */
  get canAdd(): boolean {
    const { entityManager, person, exchange, isArchived } = this.options;
    return exchange === 'sent' && !isArchived && person !== entityManager.user;
  }

  /** Tasks, people or the day have changed. */
  refresh(): void {
    // The cache is cleared first, because renderTasks reads the periods again through getTasks.
    this.#periods.clear();
    for (const group of this.#groups.values()) group.renderTasks();
    this.requestRender();
  }

  renderInlineAddTaskAtStart(): void {
    // The form lives in today's group. Shortly after midnight that group may not have been made
    // yet, and then nothing opens until the next render.
    const group = this.#groups.get(today());
    if (this.canAdd && !group?.entry.isOpen) group?.entry.openAtStart();
  }

  override render(): this {
    // Today is included even without tasks when tasks can be added, so that the form has a group
    // to open in.
    const starts = new Set([...this.#periods.value.keys(), ...(this.canAdd ? [today()] : [])]);
    for (const [start, group] of this.#groups) {
      // A group with an open form stays though its period has no tasks, for instance when the day
      // turns while someone is typing.
      if (starts.has(start) || group.entry.isOpen) continue;
      this.#groups.delete(start);
      this.removeView(start);
    }
    // New groups are made before the template is drawn, which places their elements, and are
    // rendered after it. Groups that already exist are not rendered again here; refresh does that.
    const made = [...starts].filter((start) => !this.#groups.has(start)).map((start) => this.#makeGroup(start));
    super.render();
    for (const group of made) group.render();
    this.#end.watch(this.#paging === 'more');
    return this;
  }

  protected override template(): TemplateResult {
    // The keys are dates written year first, so comparing them as text is comparing by time:
    // '2026-06-02' comes before '2026-05-25'.
    const groups = [...this.#groups].toSorted(([a], [b]) => b.localeCompare(a));
    const isEmpty = !this.#periods.value.size && !groups.some(([, group]) => group.entry.isOpen);
    // For archived tasks 'more' shows the spinner too, as a further page is still to come. Current
    // ones show it only while there is nothing else to see.
    const isLoading = this.options.isArchived
      ? this.#paging === 'more' || this.#paging === 'loading'
      : isEmpty && this.options.isLoading();
    return html`${repeat(
      groups,
      ([start]) => start,
      ([, group]) => group.el,
    )}
    ${isLoading ? html`<p class="more-tasks">${drawSpinner()}</p>` : nothing}
    ${this.#drawFailure()}${isEmpty && !isLoading && this.#paging === 'done' ? this.#drawEmpty() : nothing}${this.#end.el}`;
  }

  get #view(): PeopleView {
    const { entityManager, person, exchange } = this.options;
    return peopleViewOf(signedInUser(entityManager), person, exchange);
  }

  #query(): Map<string, Task[]> {
    const { entityManager, isArchived } = this.options;
    const [view, now, from] = [this.#view, today(), this.#loadedFrom ?? ''];
    const tasks = entityManager
      .getCollection('TASK')
      .getPeopleTasks({ ...view, entityManager, filterByArchived: isArchived });
    const periods = new Map<string, Task[]>();
    const timed = tasks.orderById().models.map((task) => ({ task, time: timeOfTask(view, task) }));
    for (const { task, time } of sortedByKey(timed, (each) => each.time, true)) {
      // Other lists may have loaded older archived tasks. If pages reach back to 10 May, a held
      // task of 2 May waits, since those between may be absent. The times run from latest to
      // earliest, so the first one too old ends the loop.
      if (time < from) break;
      const start = periodStartOf(localDayOf(time), now);
      const held = periods.get(start);
      if (held) held.push(task);
      else periods.set(start, [task]);
    }
    return periods;
  }

  #makeGroup(periodStart: string): PersonOverviewTasksColumnGroup {
    const group = new PersonOverviewTasksColumnGroup({
      ...this.options,
      periodStart,
      // Passed as functions because a group outlives changes of contacts and tasks and must read
      // the present state.
      getView: () => this.#view,
      getTasks: () => this.#periods.value.get(periodStart) ?? [],
      canAdd: () => this.canAdd,
    });
    // Its form takes the place of the words for an empty list.
    group.on('event:tasksRendered', () => this.canAdd && this.requestRender());
    this.#groups.set(periodStart, this.addView(periodStart, group));
    return group;
  }

  #loadPage(): void {
    if (this.#paging === 'loading' || this.#paging === 'done') return;
    const { entityManager, person, exchange } = this.options;
    // Each page asks for what lies before the last one. The first starts from the server's time,
    // so a wrong clock on the device does not cut off tasks.
    const lt = this.#loadedFrom ?? serverNow();
    this.#paging = 'loading';
    this.requestRender();
    const request = { userId: person.id, type: exchange === 'sent' ? 'SENT' : 'RECEIVED', lt } as const;
    this.#request = entityManager.getAPI().getPeopleArchivedTasks(request, ({ status, body }) => {
      if (this.isRemoved) return;
      if (status === 200 && body) {
        entityManager.loadEntities({ data: body });
        // The last task of a page sets where the next begins: asked before 10 June and ending at
        // 20 May, it asks before 20 May next. A time that is not earlier would fetch the same page
        // over and over, so paging ends instead. Ending also clears #loadedFrom, which lifts the
        // limit in #query.
        const last = body.more ? body.tasks?.at(-1)?.completedAt : undefined;
        this.#loadedFrom = last && last < lt ? last : undefined;
        this.#paging = this.#loadedFrom ? 'more' : 'done';
      } else this.#paging = status ? 'failed' : 'offline';
      // Needed after a failure as well, to take away the spinner and show the message.
      this.refresh();
    });
  }

  #drawFailure(): unknown {
    if (this.#paging !== 'failed' && this.#paging !== 'offline') return nothing;
    return html`<p class="unable-to-load-tasks more-tasks" role="alert">
      ${this.#paging === 'failed' ? i18n.getSingular('There was a problem loading tasks.') : i18n.getSingular('Unable to load tasks while offline.')}
      <button type="button" class="link" @click=${() => this.#loadPage()}>${i18n.getSingular('Retry')}</button>
    </p>`;
  }

  #drawEmpty(): TemplateResult {
    const { person, exchange, isArchived } = this.options;
    const name = { userName: clipPlain(person.getFirstName(), longestName) };
    return html`<div class="empty person-tasks-column-empty">
      <span class="sign"><i class="icon-${isArchived ? 'archive' : exchange === 'sent' ? 'sent' : 'inbox'}"></i></span>
      ${
        this.canAdd
          ? html`<button
              type="button"
              class="btn btn-primary send-task-button"
              @click=${() => this.renderInlineAddTaskAtStart()}
            >
              ${i18n.getSingular('Send a task to {{userName}}', name)}
            </button>`
          : html`<p>${this.#emptyText(name)}</p>`
      }
    </div>`;
  }

  #emptyText(name: { userName: string }): string {
    const { entityManager, person, exchange, isArchived } = this.options;
    const isSelf = person === entityManager.user;
    if (exchange === 'sent') {
      // Reached only in the user's own overview; for another person #drawEmpty offers the button
      // instead of words.
      if (!isArchived) return i18n.getSingular("You haven't sent any tasks yet");
      return isSelf
        ? i18n.getSingular('None of your sent tasks have been archived')
        : i18n.getSingular("{{userName}} hasn't archived any tasks you've sent", name);
    }
    if (isArchived) {
      return isSelf
        ? i18n.getSingular("You haven't archived any tasks sent to you yet")
        : i18n.getSingular("You haven't archived any tasks received from {{userName}} yet", name);
    }
    return isSelf
      ? i18n.getSingular("You haven't received any tasks yet")
      : i18n.getSingular("You haven't received any tasks from {{userName}} yet", name);
  }
}
