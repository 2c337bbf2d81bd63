import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { userDateOfDay } from '../../../shared/user_dates';
import { today } from '../../base/date/today';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { FilterState } from '../../collection/filter_state';
import type { CollectionTask } from '../../collection/task';
import { EndMark } from '../../kit/end_mark';
import { areRowsStill } from '../../kit/still_rows';
import { getScheduleOrderedTasks } from '../../model/list_positions/list_positions';
import { SharedQuery } from '../column/shared_query';
import type { PlannerMode, PlannerModeOptions } from '../overview/modes';
import { SidePanel } from '../overview/side_panel';
import { askingFor, TaskLoad } from '../overview/task_load';
import { takeNewTasks } from './new_task_drop';
import { ScheduleColumn } from './schedule_column';
import type { ScheduleColumnGroup, ScheduleSource } from './schedule_column_group';
import { ViewSomedayColumn } from './someday_column';
import { mondaysFrom } from './weeks';

const weeksAtATime = 5;
const columnWidth = 406;

/** A person's dated tasks, week beside week without end; those without a date wait at the left edge. */
export class Schedule extends View implements PlannerMode {
  readonly #scroller = Object.assign(document.createElement('div'), { className: 'scroller schedule-columns' });
  /** By their Mondays. */
  readonly #columns = new Map<string, ScheduleColumn>();
  readonly #tasksByDay: SharedQuery<Record<string, CollectionTask>>;
  readonly #source: ScheduleSource;
  readonly #load: TaskLoad;
  readonly #end = new EndMark(this, () => this.#addWeeks());
  #weekCount = 1 + weeksAtATime;
  #filterState: FilterState;

  constructor(private readonly options: PlannerModeOptions) {
    super();
    const { entityManager, assignedUserId, viewBy } = options;
    const isOwn = assignedUserId === entityManager.user?.id;
    this.el.className = 'planner schedule';
    this.#filterState = options.filterState;
    // Empty weeks hold nothing else that the keys could scroll by.
    Object.assign(this.#scroller, { tabIndex: 0, role: 'group', ariaLabel: i18n.getSingular('Weeks') });
    this.#scroller.append(this.#end.el);
    this.#tasksByDay = new SharedQuery(this, entityManager, () => this.#query());
    const tasksOn: ScheduleSource['tasksOn'] = (day) => this.#tasksByDay.value[day.replaceAll('-', '')]?.models ?? [];
    this.#source = { entityManager, assignedUserId, viewBy, tasksOn };
    const panel = new SidePanel({
      title: i18n.getSingular('Someday'),
      showText:
        viewBy === 'dueAt'
          ? i18n.getSingular('Show tasks without a due date')
          : i18n.getSingular('Show tasks without a start date'),
      hideText: i18n.getSingular('Hide these tasks'),
      state: options.sidePanel,
      makeColumn: () => new ViewSomedayColumn(options),
    });
    this.addView('side-panel', panel).render();
    const request = { ...askingFor(assignedUserId, 'userId'), taskAttribute: viewBy };
    this.#load = new TaskLoad(this, {
      entityManager,
      what: 'assigned',
      isOwn,
      ask: (done) => entityManager.getAPI().getScheduledTasks(request, done),
    });
    if (isOwn) this.own(takeNewTasks(this.#scroller, entityManager, () => ({ [viewBy]: userDateOfDay(today()) })));
    else this.#load.start();
    // The lists follow their tasks by themselves, but the overdue list comes and goes.
    const drawThisWeek = (): void => this.#columns.values().next().value?.requestRender();
    for (const kind of ['TASK', 'GROUP', 'PROJECT'] as const) {
      this.listenTo(entityManager.getCollection(kind), 'settled', drawThisWeek);
    }
    this.listenTo(Events, 'dependantTasksUpdated', drawThisWeek);
    this.listenTo(Events, 'day:changed', () => this.requestRender());
  }

  setFilters(filterState: FilterState): void {
    this.#filterState = filterState;
    this.#tasksByDay.clear();
    for (const list of this.#lists) list.setFilters(filterState);
    this.requestRender();
  }

  refreshWaypoints(): void {
    for (const list of this.#lists) list.showSelected();
  }

  get #lists(): ScheduleColumnGroup[] {
    return [...this.#columns.values()].flatMap(({ lists }) => lists);
  }

  #query(): Record<string, CollectionTask> {
    const { entityManager, assignedUserId: userId, viewBy } = this.options;
    const tasks = getScheduleOrderedTasks({ entityManager, userId, taskAttribute: viewBy })
      .filterByState(this.#filterState)
      .filterByNotCompleted();
    return viewBy === 'startAt' ? tasks.groupByStartAt() : tasks.groupByDueAt();
  }

  #addWeeks(): void {
    this.#weekCount += weeksAtATime;
    this.render();
  }

  override render(): this {
    super.render();
    if (this.#load.hasTasks) this.#showWeeks();
    return this;
  }

  #showWeeks(): void {
    const mondays = mondaysFrom(today(), this.#weekCount);
    const [first] = this.#columns.keys();
    // A clock that was set back brings weeks before the first one.
    const isSetBack = first !== undefined && first > (mondays[0] ?? first);
    for (const monday of this.#columns.keys()) {
      // More weeks may come during a drag, but none goes: the card may be from there.
      if (areRowsStill(this.el) || (!isSetBack && mondays.includes(monday))) continue;
      this.#columns.delete(monday);
      this.removeView(monday);
    }
    for (const [at, monday] of mondays.entries()) {
      const held = this.#columns.get(monday);
      if (held) {
        held.requestRender();
        continue;
      }
      const isFar = at * columnWidth > window.innerWidth;
      const column = this.addView(monday, new ScheduleColumn(this.#source, monday, isFar));
      this.#columns.set(monday, column);
      this.#end.el.before(column.el);
      column.render();
    }
    this.#end.watch(true);
  }

  protected override template(): TemplateResult {
    return html`<div class="planner-columns">
      ${this.slot('side-panel')}${this.#load.hasTasks ? this.#scroller : this.#load.drawState()}
    </div>`;
  }
}
