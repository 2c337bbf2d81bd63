/*
 * Holds the signed-in window together. The constructor builds the frame and the helpers, and
 * render fills the regions, connects the listeners and starts the background work. After that,
 * calls about content go to the router, those about details to the panel, and those about dialogs
 * to the launchers, prompts or notices. Events report changes of network and content, from which
 * the window keeps its own record of both. A view that stands over the window goes through hold,
 * which ties its name to its lifetime.
 */
import type { BoardKind } from '../../../shared/derive/permissions';
import { Alert } from '../../base/alert/alert';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { ContentOptions } from '../../base/router/content_options';
import { Dialog } from '../../base/overlay/dialog';
import type { AnyEntity } from '../../collection/entities';
import type { VideoMeeting } from '../../model/video_meeting';
import type { LocalStorage } from '../../sync/storage/local_storage';
import { FailingWritesBanner } from '../banner/failing_writes';
import { OfflineBanner } from '../banner/offline';
import { resumeFillings } from '../board/make_board';
import { Header } from '../header/header';
import { resumeInvitations } from '../user_groups/waiting_invitations';
import { followAchievements } from './achievement';
import { Activity } from './activity';
import { getAnnouncekitOpts } from './announcements';
import { Banners } from './banners';
import { followBoards } from './board_changes';
import { closeDetailsOnClickAway } from './click_away';
import { Companion, type MountOptions } from './companion';
import type { ContentRecord, ContentView, FilterBar, HeaderView, ShellEntityManager, SyncState } from './contracts';
import { ContentRouter } from './content_router';
import { EntityPanel, type PanelCloseOptions, type PanelOpenOptions } from './entity_panel';
import { watchFileDrags } from './file_drags';
import { buildFrame, type Regions } from './frame';
import { updateInactiveOwnerBanner } from './inactive_owner';
import { Launchers } from './launchers';
import { type Board, Lookups } from './lookups';
import { type Parts, parts as builtParts } from './parts';
import { renderProgressPanels } from './progress_panels';
import { fetchPressedBoards } from './pressed_board';
import { Prompts } from './prompts';
import { offerRendererHooks } from './renderer';
import { FocusKeeper } from './focus_keeper';
import { followRequests } from './requests';
import { followSelection } from '../common/selection';
import { SidePanels } from './side_panels';
import { forgetClosedMeetings } from './closed_meetings';
import { UnavailableNotices } from './unavailable';

export type { SyncState } from './contracts';
type Options = Readonly<Record<string, unknown>>;

export interface AppOptions {
  el: HTMLElement;
  entityManager: ShellEntityManager;
  isOnline: boolean;
  /**
   * Left out, the built-in parts are used. The filters are made from it in the constructor.
   */
  parts?: Parts;
}

/** The signed-in window: its regions, what fills them, and the dialogs that others ask for. */
export class App extends View {
  readonly entityManager: ShellEntityManager;
  readonly parts: Parts;
  readonly localStorage: LocalStorage;
  readonly regions: Regions;
  readonly header: HeaderView;
  readonly filters: FilterBar;
  readonly lookups: Lookups;
  /**
   * Helpers made in field initialisers get their App right after super(), before entityManager,
   * parts and regions are set. Their constructors may keep the reference or use what View offers,
   * as Banners does with addView, but must not read those fields yet.
   */
  readonly launchers = new Launchers(this);
  readonly prompts = new Prompts(this);
  readonly notices = new UnavailableNotices(this);
  readonly companion: Companion;
  readonly panel: EntityPanel;
  readonly sidePanels: SidePanels;
  readonly focus: FocusKeeper;
  /** Behind everything: canvases keep and measure here what they don't show. */
  readonly backLayer = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  /**
   * Kept up to date by #followNetwork. Activity reads it before it reports that the person is
   * there.
   */
  isOnline: boolean;
  /**
   * Undefined until the first 'app/content/updated' arrives.
   */
  currentAppContent: ContentRecord | undefined;
  readonly #router = new ContentRouter(this);
  readonly #banners = new Banners(this);
  readonly #activity = new Activity(this);

  constructor({ el, entityManager, isOnline, parts = builtParts }: AppOptions) {
    super(el);
    this.entityManager = entityManager;
    this.parts = parts;
    this.localStorage = entityManager.getStorage();
    this.isOnline = isOnline;
    this.regions = buildFrame(el);
    this.backLayer.classList.add('back-layer');
    this.backLayer.ariaHidden = 'true';
    this.lookups = new Lookups(entityManager);
    this.own(() => this.lookups.abort());
    // From here on the helpers receive an App that is still being built. In its constructor each
    // can rely only on what is assigned above it: the header, for one, finds no panel or companion
    // yet. Keep this in mind before changing the order.
    this.header = this.addView('header', new Header({ appView: this, entityManager }));
    this.filters = this.addView('filters', parts.filters({ entityManager }));
    this.focus = new FocusKeeper(this);
    this.sidePanels = new SidePanels(this);
    this.panel = new EntityPanel(this);
    this.companion = new Companion(this);
  }

  /**
   * To be called once, since each call adds its listeners and clean-ups anew.
   */
  override render(): this {
    const { regions, entityManager } = this;
    const isRenderer = entityManager.user?.isRenderer() ?? false;
    this.el.classList.toggle('is-renderer', isRenderer);
    // For a deployment that adds the widget of its announcements; the program itself loads nothing from outside.
    const announcements = getAnnouncekitOpts(entityManager.user);
    // The options travel as JSON in the data-announcements attribute, which is left out where no
    // widget address is configured.
    if (announcements.widget) this.el.dataset['announcements'] = JSON.stringify(announcements);
    regions.header.append(this.renderView('header'));
    this.addView('failing-writes', new FailingWritesBanner());
    regions.banner.append(this.renderView('failing-writes'), this.renderView('banner'));
    regions.filters.append(this.renderView('filters'));
    this.sidePanels.render();
    this.listenTo(Events, 'app:network', (state) => this.#followNetwork(state === 'online'));
    this.listenTo(Events, 'app:reloaded', () => this.header.updateForLastLoggedInUserPulse?.());
    this.listenTo(Events, 'app/content/updated', (record) => this.#onAppContentUpdated(record));
    followRequests(this);
    this.own(followSelection());
    closeDetailsOnClickAway(this);
    watchFileDrags(this);
    followAchievements(this);
    followBoards(this);
    fetchPressedBoards(this);
    resumeFillings(entityManager);
    resumeInvitations(entityManager);
    forgetClosedMeetings(entityManager);
    this.#watchWidth();
    // The layer goes into the body, outside the window's own element, so it needs a clean-up of
    // its own on the next line.
    document.body.prepend(this.backLayer);
    this.own(() => this.backLayer.remove());
    this.own(() => Alert.refuseQuestions());
    // For a renderer the work ends here: the regions are filled and the listeners connected, but
    // no service notices, progress panels or prompts are started.
    if (isRenderer) {
      offerRendererHooks(this);
      return this;
    }
    this.#banners.load();
    renderProgressPanels(this);
    // Deferred, so that the prompts start only after render has returned to its caller.
    this.after(0, () => this.prompts.start());
    return this;
  }

  // Content

  get currentContentTypeId(): string {
    return this.#router.typeId;
  }

  get currentContentView(): string | undefined {
    return this.#router.viewName;
  }

  get currentContentOpts(): Options {
    return this.#router.opts;
  }

  get content(): ContentView | undefined {
    return this.#router.content;
  }

  /** The board on screen. */
  get currentBoard(): Board | undefined {
    // What is open is an object with kind and id only for a board; the planner, for one, is the
    // plain string 'PLANNER'. The answer is also undefined when the collection doesn't hold the
    // board.
    const { open } = this.#router;
    return typeof open === 'object' ? this.entityManager.getCollection(open.kind).get(open.id) : undefined;
  }

  get openProject(): string | undefined {
    return this.#openBoard('PROJECT');
  }

  get openPaper(): string | undefined {
    return this.#openBoard('PAPER');
  }

  get openProjectBoard(): string | undefined {
    return this.#openBoard('PROJECT_BOARD');
  }

  get openPlanner(): boolean {
    return this.#router.open === 'PLANNER';
  }

  renderContent(typeId: string, options?: ContentOptions): void {
    this.#router.renderContent(typeId, options);
  }

  /** Where somebody goes whose board is no longer there. */
  showDefaultContent(): void {
    Events.trigger('controller/load/view', 'all', { isRedirect: true });
  }

  updateSyncIndicator(state: SyncState): void {
    this.header.updateSyncIndicator(state);
    this.sidePanels.people.updateSyncIndicator?.(state);
  }

  /** Shows a guide, or a guide that was seen before, on the screen that it belongs to. */
  maybeShowOnboarding(show?: string, replay?: string): void {
    if (!show && !replay) return;
    // Deferred, so that a screen put up in the same turn is there first. The guide is looked up
    // inside the callback for that reason; looked up earlier, it could belong to the screen
    // before.
    this.after(0, () => {
      if (show) this.#guideOf(show)?.maybeRenderOnboarding?.();
      if (replay) this.#guideOf(replay)?.maybeRenderOnboarding?.(true);
    });
  }

  /** When there is no pulse, its screen has nothing to show: answers whether the home screen comes in its place. */
  maybeShowNoPulseAccess(): boolean {
    const hasPulse = this.entityManager.getCollection('DISCUSSION').filterByType('PULSE').models.length > 0;
    if (!hasPulse) Events.trigger('controller/load/view', 'all', { isRedirect: true });
    return !hasPulse;
  }

  // Details and sidebar

  canCloseEntityDetails(): boolean {
    return this.panel.canClose();
  }

  entityDetailsOpen(entity: AnyEntity, options?: PanelOpenOptions): void {
    this.panel.open(entity, options);
  }

  entityDetailsClose(options?: PanelCloseOptions): void {
    this.panel.close(options);
  }

  renderSidebar(entity: AnyEntity, options?: MountOptions): void {
    this.companion.render(entity, options);
  }

  removeSidebar(isAnimated?: boolean): void {
    this.companion.remove(isAnimated);
  }

  // Dialogs

  /** Holds and draws a view that stands over the window until it closes, whatever becomes of its opener. */
  hold<V extends View>(name: string, view: V, closed?: (result: Options) => void): V {
    this.addView(name, view);
    view.on('view:closed', (result) => {
      // One that was replaced has nothing more to say.
      if (this.getView(name) !== view) return;
      // Removed before the callback runs, so that the callback can hold another view under the
      // same name without losing it again.
      this.removeView(name);
      closed?.(result ?? {});
    });
    view.render();
    // A Dialog is left to place itself on the page. Another view goes to the end of the body,
    // unless its own render has attached it somewhere.
    if (!(view instanceof Dialog) && !view.el.isConnected) document.body.append(view.el);
    return view;
  }

  renderSettingsEdit(options?: Options): void {
    this.launchers.renderSettingsEdit(options);
  }

  showJitsiMeetingWindow(options: { videoMeeting: VideoMeeting }): void {
    this.launchers.showJitsiMeetingWindow(options);
  }

  showForceUpdatePopup(): void {
    this.prompts.showForceUpdatePopup();
  }

  renderErrorBasic(title: string, body: string): void {
    this.notices.renderErrorBasic(title, body);
  }

  renderTaskUnavailable(): void {
    this.notices.show('task');
  }

  renderProjectUnavailable(): void {
    this.notices.show('project');
  }

  renderFolderUnavailable(): void {
    this.notices.show('folder');
  }

  renderPaperItemUnavailable(): void {
    this.notices.show('paperItem');
  }

  renderPaperUnavailable(): void {
    this.notices.show('paper');
  }

  renderProjectBoardItemUnavailable(): void {
    this.notices.show('projectBoardItem');
  }

  renderProjectBoardUnavailable(): void {
    this.notices.show('projectBoard');
  }

  renderUnsupportedBrowser(browser: string): void {
    this.notices.showUnsupportedBrowser(browser);
  }

  // Side panels

  closePeopleSidebar(isAnimated?: boolean): void {
    this.sidePanels.closePeopleSidebar(isAnimated);
  }

  /**
   * Answers only for the kind asked for. With a PAPER open, openPaper gives its id while
   * openProject and openProjectBoard are undefined, so no two of them are set at once.
   */
  #openBoard(kind: BoardKind): string | undefined {
    const { open } = this.#router;
    return typeof open === 'object' && open.kind === kind ? open.id : undefined;
  }

  /**
   * Finds the view that can show a guide. Keys for mind maps are matched by their beginning, so
   * variants with a longer ending count too. For an unknown key the answer is undefined, and the
   * caller's ?. then does nothing.
   */
  #guideOf(key: string): { maybeRenderOnboarding?(isReplay?: boolean): void } | undefined {
    const isOnScreen = ['WEBAPP_ONBOARDING_CANVAS', 'WEBAPP_ONBOARDING_WORKFLOW', 'WEBAPP_ONBOARDING_AZ'].includes(key);
    if (isOnScreen || key.startsWith('WEBAPP_ONBOARDING_MINDMAP')) return this.content;
    return key === 'WEBAPP_ONBOARDING_PROJECT_INVITE' ? this.header.getSubHeaderView() : undefined;
  }

  #followNetwork(isOnline: boolean): void {
    // Activity notes the time even while offline, when it sends nothing. Without the reset, that
    // note could hold back the first report after the connection returns. A repeated 'online'
    // changes nothing here.
    if (isOnline && !this.isOnline) this.#activity.resetLastActiveAtThrottle();
    this.isOnline = isOnline;
    if (conf.supportOffline) return;
    // Taken away on either change, so that a second 'offline' in a row leaves one banner and not
    // two.
    this.removeView('offline-banner');
    if (!isOnline) document.body.prepend(this.addView('offline-banner', new OfflineBanner()).render().el);
  }

  #onAppContentUpdated(record: ContentRecord): void {
    this.currentAppContent = record;
    updateInactiveOwnerBanner(this, record.typeId, this.currentBoard);
    // The menu knows the home screen as 'all', the same name that showDefaultContent loads,
    // whatever type id the record carries.
    this.sidePanels.menu.setCurrentContent?.(this.#router.findType(record.typeId).isHome ? 'all' : record.typeId);
  }

  /**
   * Waits until the width has been still for 300 ms, as each resize drops the timer before it.
   * Events at 0, 100 and 250 ms lead to one refresh at about 550 ms, for the content on screen by
   * then.
   */
  #watchWidth(): void {
    let drop: (() => void) | undefined;
    this.listenToDom(window, 'resize', () => {
      drop?.();
      drop = this.after(300, () => this.content?.refreshWaypoints?.());
    });
  }
}
