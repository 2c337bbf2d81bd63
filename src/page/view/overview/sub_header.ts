import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { userDateOfDay } from '../../../shared/user_dates';
import { today } from '../../base/date/today';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { segmented } from '../../kit/tabs';
import type { OrderTasksBy } from '../../model/project';
import type { DateAttribute } from '../../model/task_reader';
import type { SubHeaderEvents, SubHeaderView } from '../app/contracts';
import { followFaces } from '../avatar/face_template';
import { signedInUser } from '../common/signed_in';
import { SubHeaderSlots } from '../common/sub_header_slots';
import { HeaderCreateTask } from '../header/create_task';
import { writeSetting } from '../common/write_setting';
import { modeOf, type PlannerModeId } from './modes';
import type { OverviewOptions } from './overview';
import { drawPersonPicker } from './person_picker';
import { boardForNewTasks, hasPersonPicker, viewByOf, viewedPerson } from './settings';

/** The tools over the planner: whose tasks, in which order, by which date. */
export class SubHeader extends View<SubHeaderEvents> implements SubHeaderView {
  readonly slots = new SubHeaderSlots(this.el);
  readonly #createTask: HeaderCreateTask;
  readonly #filters = Object.assign(document.createElement('div'), { className: 'overview-filters' });
  #giveFiltersBack: (() => void) | undefined;
  #mode: PlannerModeId | undefined;
  #selectedUserId: string;
  #orderTasksBy: OrderTasksBy;
  #viewBy: DateAttribute = 'startAt';

  constructor(private readonly options: OverviewOptions) {
    super();
    const { entityManager } = options;
    const user = signedInUser(entityManager);
    this.el.className = 'sub-header overview-sub-header';
    this.#selectedUserId = viewedPerson(entityManager);
    this.#orderTasksBy = user.getSetting('orderTasksBy') ?? 'custom';
    const createTask = new HeaderCreateTask({
      viewType: 'calendar',
      assignedUserId: user.id,
      canChangeAssignee: false,
      showSections: { project: true, group: true, dates: true },
    });
    this.#createTask = this.addView('create-task', createTask).render();
    const draw = (): void => this.requestRender();
    this.listenTo(Events, 'change:preSelectedProject', draw).listenTo(Events, 'day:changed', draw);
    this.listenTo(entityManager.getCollection('PROJECT'), 'settled', draw);
    this.listenTo(Events, 'overview:changeSelectedUserId', (userId) => {
      this.#selectedUserId = userId;
      draw();
    });
    this.listenTo(user, 'change:contacts', () => this.#choosePerson(viewedPerson(entityManager, this.#selectedUserId)));
    followFaces(this, entityManager, draw);
    this.initTooltips();
  }

  selectMenuItem(viewName: string, options: Readonly<Record<string, unknown>> = {}): void {
    const { entityManager } = this.options;
    this.#mode = modeOf(viewName, options);
    this.#viewBy = viewByOf(entityManager, options);
    this.#giveFiltersBack?.();
    // Without the picker the archive has no sub-header.
    if (this.#mode !== 'archived' || hasPersonPicker(entityManager)) this.#borrowFilters();
    this.render();
  }

  /** With so few tools the filter bar shares their row. */
  #borrowFilters(): void {
    const bar = this.options.filterView?.el;
    const home = bar?.parentElement;
    if (!bar || !home) return;
    this.#filters.append(bar);
    this.#giveFiltersBack = this.own(() => home.append(bar));
  }

  #choosePerson(userId: string): void {
    if (userId === this.#selectedUserId) return;
    writeSetting(this.options.entityManager, 'allTasksUserFilter', userId);
    Events.trigger('overview:changeSelectedUserId', userId);
  }

  #chooseOrder(order: OrderTasksBy): void {
    this.#orderTasksBy = order;
    writeSetting(this.options.entityManager, 'orderTasksBy', order);
    Events.trigger('overview:changeOrderTasksBy', order);
    this.requestRender();
  }

  #chooseViewBy(viewBy: DateAttribute): void {
    writeSetting(this.options.entityManager, 'calendarViewBy', viewBy);
    Events.trigger('overview:changeScheduleViewBy', viewBy);
    this.trigger('view/overview/load', 'overview-calendar', { viewBy });
  }

  protected override template(): TemplateResult {
    const { entityManager } = this.options;
    const mode = this.#mode;
    const isOwn = this.#selectedUserId === entityManager.user?.id;
    const canCreate = mode === 'calendar' && isOwn;
    const isReadOnly = mode === 'list' || (mode === 'calendar' && !isOwn);
    const hasPicker = hasPersonPicker(entityManager) && mode !== 'zones' && mode !== 'gantt';
    if (canCreate) {
      const projectId = boardForNewTasks(entityManager)?.id;
      this.#createTask.updateAttributes({ ...(projectId && { projectId }), [this.#viewBy]: userDateOfDay(today()) });
    }
    return html`<div class="sub-header-left-section">
        ${canCreate ? html`${this.slot('create-task')}<span class="sub-header-divider"></span>` : nothing}
        <div id="create-entity-dropdown-wrapper" hidden></div>
        ${this.#filters}
      </div>
      <div class="sub-header-right-section">
        ${isReadOnly ? drawPermissionMessage(isOwn) : nothing}
        ${hasPicker ? drawPersonPicker(entityManager, this.#selectedUserId, (id) => this.#choosePerson(id)) : nothing}
        ${mode === 'zones' ? this.#drawOrder() : nothing}${
          mode === 'gantt' || (mode === 'zones' && isOwn) ? this.#drawPlannerView(mode) : nothing
        }${mode === 'calendar' ? this.#drawViewBy() : nothing}
      </div>`;
  }

  #drawOrder(): TemplateResult {
    const choices = [
      { id: 'custom', label: i18n.getSingular('My order') },
      { id: 'date', label: i18n.getSingular('By due date') },
    ] as const;
    return segmented(choices, this.#orderTasksBy, (order) => this.#chooseOrder(order), i18n.getSingular('Order'));
  }

  /** The chart shows one's own plan only. */
  #drawPlannerView(current: 'zones' | 'gantt'): TemplateResult {
    const choices = [
      { id: 'zones', icon: 'task-board', label: i18n.getSingular('Zones') },
      { id: 'gantt', icon: 'gantt', label: i18n.getSingular('Gantt') },
    ] as const;
    const choose = (id: 'zones' | 'gantt'): void => {
      this.trigger('view/overview/load', 'overview-action-zone', id === 'gantt' ? { plannerView: id } : {});
    };
    return segmented(choices, current, choose, i18n.getSingular('View'));
  }

  #drawViewBy(): TemplateResult {
    const [start, due] = [i18n.getSingular('View by start date'), i18n.getSingular('View by due date')];
    const choices = [
      { id: 'startAt', icon: 'calendar', label: i18n.getSingular('Start dates'), title: start },
      { id: 'dueAt', icon: 'due', label: i18n.getSingular('Due dates'), title: due },
    ] as const;
    return segmented(choices, this.#viewBy, (viewBy) => this.#chooseViewBy(viewBy), i18n.getSingular('View by'));
  }
}

function drawPermissionMessage(isOwn: boolean): TemplateResult {
  const why = isOwn
    ? i18n.getSingular('Tasks cannot be reordered or created in these lists.')
    : i18n.getSingular('Only tasks on boards that you share are shown. You cannot reorder or create tasks here.');
  return html`<span class="permission-message small muted" tabindex="0" role="note" title=${why}
    ><i class="icon-lock"></i>${i18n.getSingular('View only')}</span
  >`;
}
