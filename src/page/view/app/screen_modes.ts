/*
 * Chooses the mode in which a screen opens, leads it to the next one, and keeps header and filter
 * bar in step. `start` parts requests three ways: task boards, overviews, and the rest, which go
 * straight to the screen's `loadView`. A task board's mode comes from the picker, the sub-header
 * or `findFirstMode`, and the screen's `event:loadView` then sets the filters and announces it. An
 * overview does all this in `#loadOverview`. Callbacks that may come late ask the router whether
 * their request is still the newest.
 */
import { updatePatch } from '../../../shared/derive/change';
import { askForSketch } from '../../base/on_screen';
import { Project } from '../../model/project';
import type { App } from './app';
import type { Asked, ContentRouter } from './content_router';
import { isFirstBoardTourDue, showFirstBoardTour } from './first_board_tour';
import { afterGuide } from './guides';
import type { Board } from './lookups';
import { findFirstMode, rememberMode } from './task_board_modes';

/** What lies over the mode on screen goes with it. */
const afterWork = (load: () => void): void => askForSketch((shouldGoOn) => shouldGoOn && afterGuide(load));

/** Leads screens that have several modes from one to the next. */
export class ScreenModes {
  constructor(
    private readonly app: App,
    private readonly router: ContentRouter,
  ) {}

  /** Loads the first mode of a screen that was just placed, or the next one of a screen that was kept. */
  start(asked: Asked, board: Board | undefined): void {
    // Boards of other kinds fall through to the last branch, where the optional calls do nothing
    // for a screen without `loadView`.
    if (board instanceof Project) this.#startTaskBoard(asked, board);
    else if (asked.typeId.startsWith('overview-')) this.#startOverview(asked);
    else this.router.content?.loadView?.(asked.typeId, asked.options);
  }

  // Task boards

  #startTaskBoard(asked: Asked, board: Project): void {
    const { content } = this.router;
    const { header } = this.app;
    if (!content?.loadView) return;
    // Listened to before a first mode is loaded, or an event sent during that load would be lost.
    content.on('event:loadView', (mode) => this.#onTaskBoardMode(asked, mode));
    header.getSubHeaderView()?.on('view/project/load', (mode, leavesGuide) => {
      const load = (): void => this.#loadTaskBoardMode(board, mode);
      if (leavesGuide) afterWork(load);
      else load();
    });
    if (isFirstBoardTourDue(this.app)) {
      header.hideSubHeaderView();
      // The person may have gone elsewhere by the end of the tour; the picker must not open over
      // another screen.
      showFirstBoardTour(this.app, () => this.router.isNewest(asked) && this.#pickMode(asked, board));
    } else if (asked.options.showProjectViewPicker) this.#pickMode(asked, board);
    else this.#loadFirstMode(asked, board);
  }

  #loadFirstMode({ options }: Asked, board: Project): void {
    const { localStorage: storage, entityManager } = this.app;
    const defaultProjectView = entityManager.user?.getSetting('defaultProjectView');
    const { projectView } = options;
    this.#loadTaskBoardMode(board, findFirstMode({ board, storage, projectView, defaultProjectView }));
  }

  /**
   * First loads and later switches both come through here, so each mode that is shown is also
   * remembered for its board.
   */
  #loadTaskBoardMode(board: Project, mode: string): void {
    rememberMode(this.app.localStorage, board.id, mode);
    this.app.header.getSubHeaderView()?.updateProjectView?.(mode);
    this.router.content?.loadView?.(mode);
  }

  /** A new board is asked for the mode in which it is to open from now on. */
  #pickMode(asked: Asked, board: Project): void {
    const { app } = this;
    const { entityManager, filters, header } = app;
    // Filters and sub-header stay hidden until the picker has closed, as there is no mode yet for
    // them to serve.
    filters.reset();
    filters.hide();
    header.hideSubHeaderView();
    app.launchers.cleanupOverlay();
    app.launchers.hold(
      'overlay',
      'projectViewPicker',
      {},
      {
        closed: ({ projectView }) => {
          const view =
            typeof projectView === 'string' ? Project.convertDefaultViewLocalIdToEnum(projectView) : undefined;
          // Saved before the test for the newest request, so the choice holds for the board even
          // if the person has moved on. A close that brings no string changes nothing on the
          // board, and a first mode is loaded all the same.
          if (view) entityManager.updateEntity({ entity: board, patches: [updatePatch('defaultView', view)] });
          if (!this.router.isNewest(asked)) return;
          filters.show();
          header.showSubHeaderView();
          this.#loadFirstMode(asked, board);
        },
      },
    );
  }

  #onTaskBoardMode({ typeId, options }: Asked, mode: string): void {
    const { filters, header } = this.app;
    // The sub-header knows two types: 'visual' becomes 'canvas', and any other mode, 'feed'
    // included, becomes 'column'.
    header.getSubHeaderView()?.updateViewType?.(mode === 'visual' ? 'canvas' : 'column');
    if (mode === 'feed') filters.hide();
    else filters.show();
    filters.updateFilterControls();
    this.router.announce({ typeId, viewName: mode, opts: options });
  }

  // All tasks

  #startOverview(asked: Asked): void {
    const { typeId, options } = asked;
    const subHeader = this.app.header.getSubHeaderView();
    // The screen and its tools stay from one view to the next.
    subHeader?.off('view/overview/load', undefined, this);
    // The last argument, `this`, is how the `off` above finds this handler again. Without that
    // pair, two starts on one kept sub-header would load each chosen view twice.
    subHeader?.on(
      'view/overview/load',
      (viewName, given) => afterWork(() => this.#loadOverview(viewName, given)),
      this,
    );
    const { initialViewBy, plannerView } = options;
    if (typeId === 'overview-calendar') this.#loadOverview(typeId, initialViewBy ? { initialViewBy } : {});
    else this.#loadOverview(typeId, typeId === 'overview-action-zone' && plannerView ? { plannerView } : {});
  }

  #loadOverview(viewName: string, options: Readonly<Record<string, unknown>> = {}): void {
    const { router, app } = this;
    const { entityManager, filters, header } = app;
    if (!router.content?.loadView) return;
    // Asking for 'overview-calendar' while the router holds 'overview-list' clears the filters;
    // asking for the same view again keeps them.
    if (viewName !== router.typeId) filters.reset();
    const subHeader = header.getSubHeaderView();
    subHeader?.selectMenuItem?.(viewName, options);
    router.content.loadView(viewName, options);
    // Only the person picker would serve archived tasks.
    const hasPicker = entityManager.user?.hasLegacyFeature('ALL_TASKS_USER_PICKER');
    if (viewName === 'overview-archived' && !hasPicker) header.hideSubHeaderView();
    else header.showSubHeaderView();
    // An overview's view name is itself a content type, so it is announced as both.
    router.announce({ typeId: viewName, viewName, opts: options });
  }
}
