/*
 * Shows one whiteboard, from fetching its elements to drawing them on a canvas with a task bar
 * beside it. The first render starts the load; once the elements are there, the canvas is built,
 * placed and started, and 'view:rendered' tells everything that waited for it. A single state
 * field decides whether the failure message is drawn and whether coming back online may try again.
 * Later changes to the colour or the person's settings only request a redraw, while the global
 * event bus brings in creation dialogs, undo and paste progress, and steps of a guided tour.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import type { ProjectBoardSettings } from '../../../shared/protocol/fields/user';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { RendererHooks, RendererOptions } from '../../../shared/protocol/renderer';
import { Alert } from '../../base/alert/alert';
import { conf } from '../../base/conf';
import type { EntityTab } from '../../base/entity_tab';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { isLight } from '../../base/luminance/util';
import type { Size } from '../../canvas/scroller/engine';
import type { ProjectBoard as Board } from '../../model/project_board';
import type { ContentView, ScreenEvents, ShellEntityManager } from '../app/contracts';
import { chooseNewBoard } from '../board/actions';
import { openBoard, takeExportWish } from '../board/kinds';
import { drawLoadFailure } from '../common/states';
import { Loading } from '../loading/loading';
import type { TourRequest } from '../members_bar/bus_events';
import { TaskBar } from '../task_bar/task_bar';
import { playVideo } from '../video/popup';
import type { CreateOptions } from './bus_events';
import { Canvas } from './canvas/canvas';
import { colourOf } from './elements';
import { drawForPage, pageSizeOf } from './export';
import { showMoreOptions } from './header/more_options';
import { rememberView, shareLive } from './live_share';

export interface ProjectBoardOptions {
  model: Board;
  entityManager: ShellEntityManager;
  /** The element to begin with. */
  projectBoardItemId?: string | undefined;
  /** Asked for with the element: its panel takes the keys, which else stay on the board. */
  editorTabId?: EntityTab | undefined;
}

/** The screen of one whiteboard: loads it, shows its canvas, and keeps that in step with the rest of the program. */
export class ProjectBoard extends View<ScreenEvents> implements ContentView {
  readonly model: Board;
  readonly entityManager: ShellEntityManager;

  /** There once the elements are. */
  canvas: Canvas | undefined;
  /** Slides or somebody else have zoomed the board: its zoom is not the person's own. */
  isLed = false;
  readonly #projectBoardItemId: string | undefined;
  readonly #editorTabId: EntityTab | undefined;
  /**
   * Made once and put into every redraw as the same node, so the task bar component rendered into
   * it survives.
   */
  readonly #taskBar = Object.assign(document.createElement('div'), { className: 'task-bar-container' });
  /**
   * Goes from 'new' to 'shown' directly if the elements are already there, else by way of
   * 'loading'. A failed load can go back to 'loading' through the retry button or on coming
   * online.
   */
  #state: 'new' | 'loading' | 'failed' | 'shown' = 'new';

  constructor({ model, entityManager, projectBoardItemId, editorTabId }: ProjectBoardOptions) {
    super();
    if (!entityManager) throw new Error('entityManager is required');
    console.log('View.ProjectBoard.Init');
    this.model = model;
    this.entityManager = entityManager;
    this.#projectBoardItemId = projectBoardItemId;
    this.#editorTabId = editorTabId;
    this.el.className = 'project_board own-colours';
    entityManager.currentProjectBoardId = model.id;
    // The store names this board as the current one for as long as the screen lives; the clean-up
    // handed to own() takes the name away again.
    this.own(() => (entityManager.currentProjectBoardId = undefined));

    rememberView(this);
    this.#addListeners();
  }

  /** The ids of the selected elements. */
  get selection(): string[] {
    return this.canvas?.selected.map(({ id }) => id) ?? [];
  }

  get backgroundColour(): string {
    return colourOf(this.model.get('backgroundColor')) ?? '#ffffff';
  }

  /** What the person has chosen for this whiteboard. */
  get settings(): ProjectBoardSettings {
    return this.entityManager.user?.getProjectBoardSettings2(this.model.id) ?? {};
  }

  /**
   * Does nothing without a user, for a renderer, for a deleted board or once the message manager
   * has no user. The comparison is by identity, so a new array with the same content still counts
   * as a change and is sent.
   */
  updateSettings<K extends keyof ProjectBoardSettings>(key: K, value: Required<ProjectBoardSettings>[K]): void {
    const { entityManager, model } = this;
    const { user } = entityManager;
    const isGone = !entityManager.getOutboundMessageManager().user || model.isDeleted();
    if (!user || user.isRenderer() || isGone || this.settings[key] === value) return;
    const patches = new PatchBuilder().updateByKey('projectBoardSettings2', model.id, key, value).getPatches();
    entityManager.updateEntity({ entity: user, patches });
  }

  override render(): this {
    this.el.style.setProperty('--board-background', this.backgroundColour);
    this.el.classList.toggle('is-dark', !isLight(this.backgroundColour));
    // The comparison with true matters: toggle() given undefined as its second argument would flip
    // the class at each redraw instead of removing it.
    this.el.classList.toggle('is-presenting', this.settings.presenterActive === true);
    super.render();
    // Only the first render loads. #load() leaves 'new' before it causes another render, which
    // keeps the two from calling each other endlessly.
    if (this.#state === 'new') this.#load();
    return this;
  }

  protected override template(): TemplateResult {
    const failure = drawLoadFailure(
      i18n.getSingular('This Whiteboard could not be loaded. Check your connection and try again.'),
      () => this.#load(),
      'cannot-load',
    );
    return html`${this.slot('canvas')}${this.#taskBar}${this.slot('loading')}${this.#state === 'failed' ? failure : nothing}`;
  }

  /** It fades in late, so that a short wait brings no unrest. */
  setLoadingView(isLoading: boolean): void {
    // Null takes the attribute away altogether.
    this.el.ariaBusy = isLoading ? 'true' : null;
    if (isLoading)
      this.replaceView(
        'loading',
        new Loading({ isFilling: this.model.marks.importLoading?.loaded === false }),
      ).render();
    else this.removeView('loading');
    this.render();
  }

  showDeleteItemConfirmation({ multi = false } = {}): void {
    const names = {
      entityType: i18n.getSingular('Whiteboard Element'),
      entityTypePlural: i18n.getSingular('Whiteboard Elements'),
    };
    // The answer goes out on the event bus, not back to the caller, so whoever asked has to listen
    // for 'deleteConfirmation:closed'.
    Alert.deleteConfirm({ ...names, multi, canBeUndone: true }, (isConfirmed) =>
      Events.trigger('deleteConfirmation:closed', isConfirmed),
    );
  }

  async showCreate(kind: BoardKind, options: CreateOptions = {}): Promise<void> {
    const { entityManager, model } = this;
    const prefilledUsers = options.prefillUsers ? model.get('members') : [];
    const board = await chooseNewBoard(entityManager, kind, { prefilledUsers });
    // The dialog may be closed without a board, or this screen may be removed while it is open;
    // either way nothing more happens here.
    if (!board || this.isRemoved) return;
    // Opening the new board wins over showing it in the task bar if both are asked for. The event
    // name carries this board's id, so that only its own task bar is addressed.
    if (options.openBoard) openBoard(board);
    else if (options.openTaskBar) Events.trigger(`event:task-bar:${model.id}:open-board`, { projectId: board.id });
  }

  /** The size of the page for a picture of the board. It is answered once the elements are there. */
  getDimensionsForWebappRendererExport(_options: unknown, callback: (size: Size) => void): void {
    // While loading, the answer waits for 'view:rendered', which is triggered after the canvas is
    // set. In any other state it is given at once, even if there is no canvas.
    if (this.#state === 'loading') this.once('view:rendered', () => callback(pageSizeOf(this.canvas)));
    else callback(pageSizeOf(this.canvas));
  }

  /** To be called when the window has the size of the page: after it, the window shows the picture. */
  async fitToPage({ linkedNames = {} }: RendererOptions = {}): Promise<void> {
    if (!this.canvas) throw new Error(`The whiteboard ${this.model.id} has not been loaded`);
    // The names have to be set before drawing, since the picture is drawn from this canvas.
    this.canvas.linkedNames = linkedNames;
    await drawForPage(this.canvas);
  }

  /**
   * Undefined until the canvas exists, so a caller can tell from it whether the board is ready to
   * be measured. The callback of the measuring method is wrapped into a promise here.
   */
  get rendererHooks(): RendererHooks | undefined {
    return (
      this.canvas && {
        measure: (options) => new Promise((done) => this.getDimensionsForWebappRendererExport(options, done)),
        prepare: (options) => this.fitToPage(options),
      }
    );
  }

  /**
   * Shows the board at once if its elements are there and no import is still filling it; otherwise
   * waits for the import or fetches the board. After an import it runs again from the top, so a
   * model that is still not loaded is then fetched.
   */
  #load(): void {
    const { model, entityManager } = this;
    const { importLoading } = model.marks;
    const isFilling = importLoading && !importLoading.loaded;
    if (model.loaded && !isFilling) return this.#show();
    // Has to come before setLoadingView(), which renders: in state 'new' that render would call
    // #load() again.
    this.#state = 'loading';
    this.setLoadingView(true);
    if (isFilling) {
      this.listenToOnce(Events, importLoading.loadedEventName, () => {
        // Without this mark the second call would take the board for still filling and wait for an
        // event that has already passed.
        importLoading.loaded = true;
        this.#load();
      });
      return;
    }
    const request = entityManager.retrieveEntity({
      type: 'PROJECT_BOARD',
      id: model.id,
      force: true,
      success: () => {
        // The store is told even if the screen has been removed meanwhile, because the elements
        // have arrived all the same. Only the drawing is skipped then.
        entityManager.setProjectBoardLoaded(model, conf.supportOffline);
        if (this.isRemoved) return;
        this.#show();
        Events.trigger('event:board-loaded', model.id);
      },
      error: ({ status }) => {
        if (this.isRemoved) return;
        // A 401 ends the loading view without the failure message. The state stays 'loading', so
        // coming online does not start a retry either.
        if (status !== 401) this.#state = 'failed';
        this.setLoadingView(false);
      },
    });
    this.own(() => request?.abort());
  }

  takeKeys(): void {
    (this.canvas ?? this.el).focus();
  }

  #show(): void {
    try {
      this.#showCanvas();
    } catch (error) {
      // Listeners learn of the failure first; the error is then thrown on and not swallowed.
      this.trigger('view:failed');
      throw error;
    }
  }

  #showCanvas(): void {
    console.log('View.ProjectBoard.Render');
    const { model, entityManager, settings } = this;
    const canvas = new Canvas({
      projectBoard: model,
      entityManager,
      selectedProjectBoardItem: this.#projectBoardItemId,
      initialSelection: settings.lastSelected,
      initialScale: settings.lastZoom,
      showDeleteItemConfirmation: (question) => this.showDeleteItemConfirmation(question),
    });
    // Set before the loading view goes, as that renders: after a retry the failure message must no
    // longer be drawn.
    this.#state = 'shown';
    this.canvas = this.addView('canvas', canvas);
    this.setLoadingView(false);
    // By now the redraw in setLoadingView(false) has put the canvas into its slot.
    canvas.start();
    this.focusOnceSeen(() => canvas.focus());
    const asked = canvas.scene.find(this.#projectBoardItemId);
    // Without a tab the second argument is false and the keys stay on the board; with one it is
    // left undefined.
    if (asked) canvas.actions.showComments(asked, this.#editorTabId ? undefined : false);
    shareLive(this, canvas);
    const props = { parentBoard: model, entityManager };
    this.renderComponent({ container: this.#taskBar, component: TaskBar, props });
    // Comes last, because those waiting for it, such as the page measurement and the strip of
    // tools, use the finished canvas.
    this.trigger('view:rendered');
  }

  #addListeners(): void {
    const { model, entityManager } = this;
    this.listenTo(model, 'change:backgroundColor', () => this.requestRender());
    this.listenTo(model, 'change:members', () => {
      // Fires only when a board with exactly one member gets company: from 1 to 3 it does, from 2
      // to 3 it does not.
      if (model.previous('members')?.length !== 1 || model.get('members').length < 2) return;
      Events.trigger('event:onboarding', { event: { type: 'PROJECT_BOARD', action: 'on:members:added' } });
    });
    this.listenTo(model, 'subheader:moreButtonClicked', (button) => showMoreOptions(this, button));
    this.listenTo(model, 'boardOptions:export', () => {
      // This button is drawn by the sub-header. Where there is none, the export request has no
      // effect.
      const button = document.querySelector<HTMLElement>('#project-board-more-bar-wrapper > .more-bar');
      if (button) showMoreOptions(this, button, 'export');
    });
    if (takeExportWish(model))
      this.once('view:rendered', () => this.after(0, () => model.trigger('boardOptions:export')));
    const { user } = entityManager;
    if (user) {
      this.listenTo(user, 'change:projectBoardSettings2', () => this.requestRender());
      this.listenTo(user, 'change:settings', () =>
        Events.trigger('projectboard:autocenter:update', user.getSetting('centreSelected') === true),
      );
    }
    // Limited to the failed state, so that a load under way is not started twice.
    this.listenTo(Events, 'app:network', (state) => state === 'online' && this.#state === 'failed' && this.#load());
    this.listenTo(Events, 'event:new-paper', (options) => void this.showCreate('PAPER', options));
    this.listenTo(Events, 'event:new-project', (options) => void this.showCreate('PROJECT', options));
    this.listenTo(Events, 'event:new-project-board', (options) => void this.showCreate('PROJECT_BOARD', options));
    this.listenTo(Events, 'event:watch-whiteboards-video', (event) => this.#onClickWatchVideo(event));
    this.listenTo(Events, 'event:onboarding', (request) => this.#handleOnboardingEvent(request));
    for (const [begins, ends] of [
      ['undo_manager/undo_redo_start', 'undo_manager/undo_redo_end'],
      ['projectBoard:paste_start', 'projectBoard:paste_end'],
    ] as const) {
      this.listenTo(Events, begins, () => {
        // Ends any writing in progress before undo or paste changes the elements.
        this.canvas?.editing.finish();
        this.setLoadingView(true);
      });
      // The end of an undo or paste must not take away the loading view of a board that is still
      // being fetched.
      this.listenTo(Events, ends, () => this.#state === 'shown' && this.setLoadingView(false));
    }
  }

  #onClickWatchVideo(event: Event | undefined): void {
    event?.preventDefault();
    playVideo(this, 'whiteboards');
  }

  /** A guided tour asks for something to be switched on or off. */
  #handleOnboardingEvent({ event, cb }: TourRequest): void {
    const { type, action, target, targetIsActiveClass, callbackDelay = 0 } = event;
    if (type !== 'PROJECT_BOARD' || (action !== 'click' && action !== 'unclick')) return;
    this.after(0, () => {
      const el = typeof target === 'string' ? document.querySelector<HTMLElement>(target) : target;
      const isActive = !!targetIsActiveClass && !!el?.classList.contains(targetIsActiveClass);
      // Clicks only if that changes something: 'click' on an inactive target gives false === false
      // and clicks, 'click' on an active one gives true === false and does not. Without an active
      // class the target counts as inactive, so 'unclick' never clicks.
      if (isActive === (action === 'unclick')) el?.click();
      // The tour goes on even if the target was not found.
      if (cb) this.after(callbackDelay, cb);
    });
  }
}
