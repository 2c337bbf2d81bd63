import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { whenLoaded } from '../../base/lazy';
import type { OrderTasksBy } from '../../model/project';
import type { DateAttribute } from '../../model/task_reader';
import type { ContentView, FilterBar, ScreenEvents, ShellEntityManager } from '../app/contracts';
import { signedInUser } from '../common/signed_in';
import { drawLoadFailure } from '../common/states';
import type { SubHeaderSlots } from '../common/sub_header_slots';
import { Loading } from '../loading/loading';
import { modeOf, type PlannerMode, type PlannerModeId, plannerModes } from './modes';
import { viewByOf, viewedPerson } from './settings';

export interface OverviewOptions {
  entityManager: ShellEntityManager;
  filterView?: FilterBar | undefined;
}

/** The screen of one person's tasks across all boards. It shows one mode at a time, and hands it the filter. */
export class Overview extends View<ScreenEvents> implements ContentView {
  currentView: string | undefined;
  /** Given by the sub-header. */
  slots: SubHeaderSlots | undefined;
  #content: PlannerMode | undefined;
  #mode: PlannerModeId | undefined;
  #assignedUserId: string;
  #orderTasksBy: OrderTasksBy;
  #viewBy: DateAttribute = 'startAt';
  readonly #sidePanel = { isOpen: false };
  #hasFailed = false;
  #tourAskedFor: { isReplay: boolean } | undefined;

  constructor(private readonly options: OverviewOptions) {
    super();
    const { entityManager, filterView } = options;
    this.el.className = 'overview';
    this.#assignedUserId = viewedPerson(entityManager);
    this.#orderTasksBy = signedInUser(entityManager).getSetting('orderTasksBy') ?? 'custom';
    this.addView('loading', new Loading()).render();
    this.listenTo(Events, 'overview:changeSelectedUserId', (userId) => {
      this.#assignedUserId = userId;
      this.#showMode();
    });
    this.listenTo(Events, 'overview:changeOrderTasksBy', (order) => {
      this.#orderTasksBy = order;
      this.#showMode();
    });
    filterView?.disableTasksShownCount();
    if (filterView) this.listenTo(filterView, 'filters:updated', (state) => this.#content?.setFilters?.(state));
  }

  loadView(viewName: string, options: Readonly<Record<string, unknown>> = {}): void {
    if (viewName !== this.currentView) this.#sidePanel.isOpen = false;
    this.currentView = viewName;
    this.#mode = modeOf(viewName, options);
    this.#viewBy = viewByOf(this.options.entityManager, options);
    this.#showMode();
  }

  refreshWaypoints(): void {
    this.#content?.refreshWaypoints?.();
  }

  maybeRenderOnboarding(isReplay = false): void {
    if (this.#content) this.#content.maybeRenderOnboarding?.(isReplay);
    else this.#tourAskedFor = { isReplay };
  }

  protected override template(): TemplateResult {
    if (!this.#hasFailed) return html`${this.slot(this.#content ? 'content' : 'loading')}`;
    return drawLoadFailure(i18n.getSingular('The tasks could not be loaded.'), () => this.#showMode(), 'task-load');
  }

  #showMode(): void {
    const mode = this.#mode;
    const code = mode && plannerModes[mode];
    this.#content = undefined;
    this.#hasFailed = false;
    this.removeView('content');
    this.requestRender();
    if (!code) return;
    whenLoaded(code, () => {
      if (mode !== this.#mode || this.#content || this.isRemoved) return;
      this.#hasFailed = !code.isLoaded;
      if (this.#hasFailed) return this.requestRender();
      const { entityManager, filterView } = this.options;
      const content = code.now({
        entityManager,
        filterView,
        filterState: filterView?.filterState ?? {},
        slots: this.slots,
        assignedUserId: this.#assignedUserId,
        orderTasksBy: this.#orderTasksBy,
        viewBy: this.#viewBy,
        sidePanel: this.#sidePanel,
      });
      this.#place(content);
    });
  }

  #place(content: PlannerMode): void {
    this.#content = this.addView('content', content);
    this.render();
    // The archive takes its filter only this way.
    if (this.#mode === 'archived') content.setFilters?.(this.options.filterView?.filterState ?? {});
    content.render();
    if (this.#tourAskedFor) content.maybeRenderOnboarding?.(this.#tourAskedFor.isReplay);
    this.#tourAskedFor = undefined;
  }
}
