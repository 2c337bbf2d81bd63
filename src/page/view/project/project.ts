/*
 * Shows a project in one mode and keeps that mode supplied with filter and selection. A mode can
 * be placed only when three things have come, in whatever order: the asked mode, the loaded and
 * filled board, and the code of the mode. So loadView, a successful request and the end of the
 * filling all lead to #showMode, whose check lets the last of them through. From then on filter
 * updates go to the content and counts go to the filter bar. Until then the template draws the
 * loading view or a notice.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { hasAbility } from '../../base/abilities';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { whenLoaded } from '../../base/lazy';
import { oncePerFrame } from '../../base/timing/throttle';
import { type FilterState, isFiltering } from '../../collection/filter_state';
import type { Project as Board } from '../../model/project';
import type { RequestHandle } from '../../sync/service_types';
import type { ContentView, FilterBar, ScreenEvents, ShellEntityManager } from '../app/contracts';
import { whenFilled } from '../board/filling';
import { takeExportWish } from '../board/kinds';
import { drawRetry } from '../common/states';
import type { SubHeaderSlots } from '../common/sub_header_slots';
import { openExporter } from '../export/open_exporter';
import { Loading } from '../loading/loading';
import { LiveShare } from './live_share';
import { type ModeId, modes, type ModeView, resolveMode } from './modes';

export interface ProjectOptions {
  entityManager: ShellEntityManager;
  model: Board;
  filterView?: FilterBar | undefined;
  selectedTaskId?: string | undefined;
}

/** Contents that take longer than this to be copied are probably waiting for a connection. */
const fillingPatienceMs = 2000;

/** The screen of one task board. It fetches the board, shows one mode at a time and hands it the filter. */
export class Project extends View<ScreenEvents> implements ContentView {
  readonly model: Board;
  readonly liveShare: LiveShare;
  /** The mode that is shown, or will be once the board is there. */
  currentView: ModeId | undefined;
  content: ModeView | undefined;
  /** Given by the sub-header. */
  slots: SubHeaderSlots | undefined;
  /**
   * Held here and not only in the mode, so a mode placed later starts with the same filter.
   */
  #filterState: FilterState = {};
  #request: RequestHandle | null = null;
  #failure: 'offline' | 'refused' | undefined;
  #isFillingLate = false;
  /**
   * A tour asked for before there is content waits here; #place passes it on once and forgets it.
   */
  #tourAskedFor: { isReplay: boolean } | undefined;
  /**
   * Several causes within one frame lead to a single count.
   */
  readonly #count = oncePerFrame(() => this.#countShown());

  constructor(private readonly options: ProjectOptions) {
    super();
    const { entityManager, model, filterView } = options;
    this.model = model;
    this.el.className = 'task-board';
    this.liveShare = new LiveShare(this, entityManager, options.selectedTaskId);
    this.addView('loading', new Loading()).render();
    this.own(() => this.#request?.abort());
    this.own(() => this.#count.cancel());
    // Coming online retries only after a failure. A request that is still running has cleared the
    // failure and is left alone.
    this.listenTo(Events, 'app:network', (state) => state === 'online' && this.#failure && this.#retrieve());
    if (hasAbility('CSV_EXPORT')) {
      this.listenTo(model, 'boardOptions:export', () => {
        // The chart answers by itself, with more to offer.
        if (this.currentView === 'gantt' && this.content) return;
        void openExporter(this, ({ ProjectExporter }) => new ProjectExporter({ entityManager, project: model }));
      });
    }
    // This must stay below the listener above, or the event would be fired before anyone here
    // listens for it.
    if (takeExportWish(model)) model.trigger('boardOptions:export');
    if (filterView) this.#followFilters(filterView);
    // A board that is still being filled is not requested yet; #goOn does that when the filling
    // ends, if the board is not loaded by then.
    if (!model.loaded && !this.#isFilling) this.#retrieve();
    if (this.#isFilling) this.#awaitContents();
  }

  loadView(asked: string): void {
    const mode = resolveMode(asked);
    const former = this.currentView;
    if (mode === former) return;
    this.currentView = mode;
    // The old mode goes before the filter is reset, so an update fired by the reset would find no
    // content to redraw.
    this.#removeContent();
    // The archive has filters of its own.
    if (former && (former === 'archived' || mode === 'archived')) {
      this.#filterState = {};
      this.options.filterView?.reset();
    }
    // At once: the board or the code of the mode may still be on its way.
    if (mode === 'archived') this.options.filterView?.hideStatusFilter();
    else this.options.filterView?.showStatusFilter();
    this.#showMode();
  }

  refreshWaypoints(): void {
    this.content?.refreshWaypoints?.();
  }

  maybeRenderOnboarding(isReplay = false): void {
    if (this.content) this.content.maybeRenderOnboarding?.(isReplay);
    else this.#tourAskedFor = { isReplay };
  }

  updateFromPresenterOptions(): void {
    this.liveShare.updateFromPresenterOptions();
  }

  protected override template(): TemplateResult {
    // The order matters: placed content hides any failure, and a failure comes before the notice
    // about contents not yet copied.
    if (this.content) return html`${this.slot('content')}`;
    if (this.#failure) return this.#drawFailure();
    if (this.#isFilling && this.#isFillingLate) {
      return this.#drawNotice(
        i18n.getSingular(
          'Its categories and tasks have not been copied yet. If you are offline, they come once you are back online.',
        ),
      );
    }
    return html`${this.currentView ? this.slot('loading') : nothing}`;
  }

  #drawFailure(): TemplateResult {
    const text =
      this.#failure === 'offline'
        ? i18n.getSingular('This Task Board is not on this computer yet. It opens once you are back online.')
        : i18n.getSingular('This Task Board could not be loaded.');
    return this.#drawNotice(
      text,
      drawRetry(() => this.#retrieve()),
    );
  }

  #drawNotice(text: string, action: unknown = nothing): TemplateResult {
    return html`<div class="empty content-notice" role="alert">
      <span class="sign gone"><i class="icon-task-board"></i></span>
      <h2 dir="auto">${this.model.getName()}</h2>
      <p>${text}</p>
      ${action}
    </div>`;
  }

  /**
   * A board without the mark counts as filled, because undefined is not false.
   */
  get #isFilling(): boolean {
    return this.model.marks.importLoading?.loaded === false;
  }

  #awaitContents(): void {
    // The promise cannot be cancelled and may settle after the view has gone, hence the check.
    void whenFilled(this.model).then(() => this.isRemoved || this.#goOn());
    // This may also fire after the filling has ended. The flag then changes nothing, as the
    // template asks for #isFilling too.
    this.after(fillingPatienceMs, () => {
      this.#isFillingLate = true;
      this.requestRender();
    });
  }

  #goOn(): void {
    if (this.model.loaded) this.#showMode();
    else this.#retrieve();
  }

  #retrieve(): void {
    const { entityManager, model } = this.options;
    // The former request may still report an error; the handler returns on aborted, so it cannot
    // mark the new request as failed.
    this.#request?.abort();
    this.#failure = undefined;
    this.requestRender();
    this.#request = entityManager.retrieveEntity({
      type: 'PROJECT',
      id: model.id,
      force: true,
      success: () => {
        // The mark has to come first, since #showMode places nothing while model.loaded is false.
        entityManager.setProjectLoaded(model, conf.supportOffline);
        this.#showMode();
      },
      error: ({ status, aborted }) => {
        // Without a session the page goes to the sign-in.
        if (aborted || status === 401) return;
        // Status 0 gives 'offline', while 404 or 500 gives 'refused'.
        this.#failure = status ? 'refused' : 'offline';
        this.requestRender();
      },
    });
  }

  #removeContent(): void {
    this.content = undefined;
    this.removeView('content');
  }

  #showMode(): void {
    const mode = this.currentView;
    const code = mode && modes[mode];
    // Asked when the code has come, with mode kept from the time of the call. If the user goes
    // from gantt to list while the gantt code loads, the late callback finds 'list' in currentView
    // and leaves. The check on content keeps two calls for the same mode from placing it twice.
    const isDue = (): boolean =>
      mode === this.currentView && !this.content && !this.isRemoved && this.model.loaded && !this.#isFilling;
    if (code) {
      whenLoaded(code, () => {
        if (!isDue()) return;
        if (!code.isLoaded) this.#failure = 'refused';
        else
          this.#place(
            mode,
            code.now({
              ...this.options,
              filterView: this.options.filterView,
              filterState: this.#filterState,
              slots: this.slots,
            }),
          );
      });
    }
    if (!this.content) this.requestRender();
  }

  #place(mode: ModeId, content: ModeView): void {
    const { liveShare } = this;
    this.content = this.addView('content', content);
    this.render();
    content.render();
    this.#count();
    this.trigger('event:loadView', mode);
    if (this.#tourAskedFor) content.maybeRenderOnboarding?.(this.#tourAskedFor.isReplay);
    this.#tourAskedFor = undefined;
    liveShare.requestUpdate();
    if (mode === 'feed') return;
    // Someone who follows and has arrived in the presenter's mode takes over the presenter's
    // selection. In the other cases the own selected task is announced again, because the new mode
    // was not there when it was selected.
    this.after(0, () => {
      if (liveShare.isFollowingPresenter && this.model.getPresentation()?.view === mode)
        liveShare.updateFromPresenterOptions();
      else Events.trigger('task:select', { taskId: liveShare.selectedTaskId });
    });
  }

  #followFilters(filterView: FilterBar): void {
    const { entityManager, model } = this.options;
    const offerMembers = (): void =>
      filterView.updateUsers(entityManager.getCollection('USER').filterByIds(model.getSortedMemberUserIds()));
    offerMembers();
    this.listenTo(model, 'change:members', offerMembers);
    // Users may arrive later than the board that names them as members, so additions offer the
    // list anew.
    this.listenTo(entityManager.getCollection('USER'), 'settled', ({ added }) => added.length && offerMembers());
    this.listenTo(filterView, 'filters:updated', (filterState) => {
      // Stored even when no content is there yet; the next mode gets it through its options.
      this.#filterState = filterState;
      this.content?.setFilters?.(filterState);
      this.#count();
    });
    const recount = (): void => {
      if (isFiltering(this.#filterState)) this.#count();
    };
    this.listenTo(entityManager.getCollection('TASK'), 'settled', recount);
    this.listenTo(entityManager.getCollection('GROUP'), 'settled', recount);
  }

  #countShown(): void {
    const { entityManager, model, filterView } = this.options;
    if (this.currentView === 'archived' || this.currentView === 'feed') return filterView?.disableTasksShownCount();
    // Archived tasks and those in archived categories count in neither number. With 10 living
    // tasks and a filter that fits 3 of them, the bar gets shown 3 and total 10.
    const tasks = entityManager.getCollection('TASK').filterByProjectId(model.id);
    const living = tasks.filterByNotArchived().filterByNotInArchivedGroup(entityManager);
    filterView?.setTasksShownCount({ shown: living.filterByState(this.#filterState).length, total: living.length });
  }
}
