/*
 * Shows one person's planner as three zone columns beside a side panel of unscheduled tasks. The
 * constructor settles whose plan it is and builds the columns, the panel and the loader; the
 * template then shows either the columns or the state of loading, depending on `hasTasks`. The
 * signed-in user's own planner also gets a tour, frog drops and a hint about unplanned tasks,
 * while another person's gets a banner with a way back. The columns report their drawing through
 * events, and filters reach them through their groups.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { singularMarkup } from '../../base/i18n/markup';
import { clipPlain } from '../../base/text/clip';
import type { FilterState } from '../../collection/filter_state';
import { signedInUser } from '../common/signed_in';
import { takeFrogDrops } from '../etf/frogs';
import type { PlannerMode, PlannerModeOptions } from '../overview/modes';
import { isOnePerson } from '../overview/settings';
import { SidePanel } from '../overview/side_panel';
import { TaskLoad } from '../overview/task_load';
import { writeSetting } from '../common/write_setting';
import { ActionZoneColumn } from './action_zone_column';
import { PlannerTour } from './tour';
import { ViewUnscheduledColumn } from './unscheduled_column';

/** A person's plan in three zones, with the tasks that are not planned yet at its left edge. */
export class ActionZone extends View implements PlannerMode {
  /**
   * The columns are appended to this element once, and the template puts the same element in place
   * at each drawing, so they are not built again when loading gives way to them.
   */
  readonly #scroller = Object.assign(document.createElement('div'), { className: 'scroller action-zone-columns' });
  readonly #columns: readonly ActionZoneColumn[];
  readonly #load: TaskLoad;
  readonly #tour: PlannerTour | undefined;
  readonly #userId: string;

  constructor(private readonly options: PlannerModeOptions) {
    super();
    const { entityManager } = options;
    const ownId = signedInUser(entityManager).id;
    // Only a person has a plan.
    const userId = (this.#userId = isOnePerson(options.assignedUserId) ? options.assignedUserId : ownId);
    // A filter that names no single person has fallen back to the signed-in user above, so that
    // planner counts as one's own too.
    const isOwn = userId === ownId;
    this.el.className = 'planner action-zone';
    this.#columns = (['NOW', 'NEXT', 'LATER'] as const).map((zone) =>
      this.addView(zone, new ActionZoneColumn({ ...options, zone, assignedUserId: userId })),
    );
    this.#scroller.append(...this.#columns.map(({ el }) => el));
    const panel = new SidePanel({
      title: i18n.getSingular('Unscheduled'),
      showText: i18n.getSingular('Show unscheduled tasks'),
      hideText: i18n.getSingular('Hide unscheduled tasks'),
      state: options.sidePanel,
      // Passed as a function, so that the panel decides when the column is made.
      makeColumn: () => new ViewUnscheduledColumn(entityManager, userId),
    });
    this.addView('side-panel', panel).render();
    if (isOwn) this.#pointToUnplanned(panel);
    this.#load = new TaskLoad(this, {
      entityManager,
      what: 'my planner',
      isOwn,
      ask: (done) => entityManager.getAPI().getZonedTasks({ userId, includeTasksWithoutProjects: true }, done),
    });
    if (isOwn) {
      // The tour and the frog are for one's own plan. For another person `#tour` stays undefined,
      // and the load is started right here.
      this.#tour = new PlannerTour(this, entityManager, panel);
      this.own(takeFrogDrops(this.el, entityManager));
    } else this.#load.start();
  }

  /**
   * The filters go to the three zones and not to the unscheduled column in the side panel.
   */
  setFilters(filterState: FilterState): void {
    for (const { group } of this.#columns) group.setFilters(filterState);
  }

  refreshWaypoints(): void {
    for (const { group } of this.#columns) group.showSelected();
  }

  /**
   * Does nothing in another person's planner, which has no tour.
   */
  maybeRenderOnboarding(isReplay = false): void {
    this.#tour?.start(isReplay);
  }

  override render(): this {
    super.render();
    // Until the tasks are there the template leaves the scroller out, so drawing the columns would
    // be of no use yet.
    if (this.#load.hasTasks) for (const column of this.#columns) column.render();
    return this;
  }

  /** An empty planner beside a folded strip looks as if there were nothing to do. */
  #pointToUnplanned(panel: SidePanel): void {
    // The hint goes into the first column, "Now", whichever zones are empty.
    const [first] = this.#columns;
    const unscheduled = html`<button type="button" class="link" @click=${() => panel.setOpen(true)}>
      ${i18n.getSingular('Unscheduled')}
    </button>`;
    const hint = html`<p class="unplanned-hint">
      ${singularMarkup('Tasks that are not planned yet stand under {{unscheduled}}.', { unscheduled })}
    </p>`;
    // `hint` is made once and handed over as the same object, which lets `setHint` see by identity
    // that nothing has changed.
    const update = (): void => first?.setHint(this.#columns.some(({ group }) => group.tasks.length) ? nothing : hint);
    // All three groups are followed, because a first task in "Later" must also clear the hint
    // under "Now".
    for (const { group } of this.#columns) this.listenTo(group, 'event:tasksRendered', update);
  }

  protected override template(): TemplateResult {
    return html`${this.#drawBanner()}
      <div class="planner-columns">
        ${this.slot('side-panel')}${this.#load.hasTasks ? this.#scroller : this.#load.drawState()}
      </div>`;
  }

  #drawBanner(): unknown {
    const { entityManager } = this.options;
    const ownId = signedInUser(entityManager).id;
    if (this.#userId === ownId) return nothing;
    // The person may not be in the collection, in which case the banner speaks of another user
    // without a name.
    const name = entityManager.getCollection('USER').get(this.#userId)?.getDisplayName();
    const whose = name
      ? i18n.getSingular('You are viewing the planner for {{userName}}.', { userName: clipPlain(name, 100) })
      : i18n.getSingular('You are viewing the planner for another user.');
    // This mode has no person picker, and must not be a dead end.
    const goBack = (): void => {
      // The setting stores the choice, and the event tells the open overview to switch to it.
      writeSetting(entityManager, 'allTasksUserFilter', ownId);
      Events.trigger('overview:changeSelectedUserId', ownId);
    };
    return html`<div class="banner permission-banner" role="status">
      <i class="icon-lock"></i>
      <span>${whose} ${i18n.getSingular("You cannot reorder or create tasks in other people's planners.")}</span>
      <button type="button" class="btn small" @click=${goBack}>${i18n.getSingular('Show my planner')}</button>
    </div>`;
  }
}
