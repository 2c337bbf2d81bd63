/*
 * Keeps the one signed-in run of the page and leads it from the start to the sign-out. A start
 * makes a Session, loads it and, once that is ready, puts the App on the page; other results lead
 * to a question, a sign-out or no shell at all. Screens reach the controller through Events, the
 * Session through the methods of SessionWindow, and most work is handed on to helpers. They share
 * its public fields, which a sign-out may empty during a wait, so whoever has waited must compare
 * the session or view again.
 */
import { i18n } from '../../shared/i18n/current';
import type { InitRequest } from '../../shared/protocol/routes';
import { Alert } from '../base/alert/alert';
import { conf } from '../base/conf';
import { reportFailure } from '../base/error_reporting/error_reporting';
import { Events } from '../base/halvoran/events';
import { endDialogs } from '../base/overlay/modal';
import type { ContentOptions } from '../base/router/content_options';
import { letterOf } from '../base/shell/letter_of';
import type { AnyEntity, EntityStore } from '../collection/entities';
import type { CollectionNotification } from '../collection/notification';
import { Paper } from '../model/paper';
import { Project } from '../model/project';
import type { ProjectBoard } from '../model/project_board';
import type { Service } from '../sync/api/service';
import type { EntityManager, RefusedEdit } from '../sync/entity_manager';
import type { ApiResult, RequestHandle } from '../sync/service_types';
import type { LocalStorage } from '../sync/storage/local_storage';
import { App } from '../view/app/app';
import { SyncDebugger } from '../view/sync_debugger/sync_debugger';
import { Account, type LogoutOptions } from './account';
import { AuthScreens, type SignupOptions, type TwoFactorOptions } from './auth_screens';
import { Content } from './content';
import { closeEntityDetails, showEntityDetails } from './content_details';
import { authSiteAddress, type SignupWishes } from './auth_site';
import { readGuestToken } from './guest_token';
import { introduceUser } from './introduce_user';
import { Meetings } from './meetings';
import { Notices } from './notices';
import { RefusedWork } from './refused_work';
import { Session, type SessionWindow } from './session';
import { writesEnded } from './sign_out';
import { keepCopyOfParted, tellRecordsMissing, tellUnsentLost } from './unsafe_edits';
import { startSession, type StartResult } from './start';

/**
 * contentOnScreen tells the first two by their class and takes what remains for a ProjectBoard. A
 * further kind would need a case there.
 */
export type Board = Project | Paper | ProjectBoard;

export interface ControllerOptions {
  service: Service;
  /** The address of the sign-in site. */
  authUrl: string;
  storage: LocalStorage;
}

/**
 * The InitRequest part goes to the loading of the run, the rest only to the sign-up screen.
 */
export type StartOptions = InitRequest & SignupOptions;

/** Leads from the start to the synchronised program, and to whatever is asked for in it. */
export class Controller implements SessionWindow {
  readonly service: Service;
  readonly authUrl: string;
  readonly storage: LocalStorage;
  /** The signed-in run; none on the sign-in screens. */
  session: Session | undefined;
  /**
   * Set once the shell is rendered and emptied by closeApp. Content takes a missing view as the
   * sign that a start is needed first.
   */
  viewApp: App | undefined;
  /**
   * Content removes it before it shows anything else.
   */
  viewAuth: { remove(): void } | undefined;
  /**
   * Changed through setCurrentBoard of Content, which also moves the listener for the name and
   * sets the window title. Only forgetSession empties it directly.
   */
  currentBoard: Board | undefined;
  /** The task, branch or whiteboard element whose details are open. */
  activeEntity: AnyEntity | undefined;
  /**
   * Kept so that the next retrieval of an entity can abort this one.
   */
  retrieveEntityRequest: RequestHandle | null = null;
  /**
   * The start under way, shared by all who ask for one meanwhile.
   */
  #starting: Promise<boolean> | undefined;
  #syncDebugger: SyncDebugger | undefined;
  /**
   * These helpers are made before the body of the constructor runs, when service, authUrl and
   * storage are not set yet. None of them may read those in its own constructor.
   */
  readonly #content = new Content(this);
  readonly #meetings = new Meetings(this);
  readonly #notices = new Notices();
  readonly #refusedWork = new RefusedWork();
  readonly #account = new Account(this);
  readonly #authScreens = new AuthScreens(this);

  constructor({ service, authUrl, storage }: ControllerOptions) {
    this.service = service;
    this.authUrl = authUrl;
    this.storage = storage;
    // The listeners belong to the controller and not to a session, so they outlast a sign-out.
    // Those that need the run look it up when the event comes, and do nothing without one.
    Events.on('controller/load/view', (contentId, options) => void this.#content.load(contentId, options), this);
    Events.on('entity/details/view', (entity, options) => showEntityDetails(this, entity, options), this);
    Events.on('entity/details/close', () => closeEntityDetails(this), this);
    Events.on('videoMeeting/open', ({ videoMeeting }) => this.#meetings.openVideoMeeting(videoMeeting), this);
    Events.on('auth/logout', () => void this.logout(), this);
    Events.on('api/401', (response) => this.#account.handleAPI401Error(response), this);
    addEventListener('online', () => this.session?.network.setAppOnline());
    addEventListener('offline', () => this.session?.network.setAppOffline());
    document.addEventListener('visibilitychange', () => this.session && this.#followTab(this.session));
    addEventListener('keydown', (event) => {
      const { ctrlKey, altKey, shiftKey } = event;
      if (ctrlKey && altKey && shiftKey && letterOf(event) === 'd') this.toggleSyncDebugger();
    });
    addEventListener('beforeunload', () => this.session?.inbound.rest());
    // The tabs of a browser are signed in each by itself.
    if (conf.platform !== 'web') addEventListener('storage', () => this.onStorageAuthenticatedChanged());
  }

  get entityManager(): EntityManager<Service> | undefined {
    return this.session?.entityManager;
  }

  get notifications(): CollectionNotification | undefined {
    return this.entityManager?.getCollection('NOTIFICATION');
  }

  get isOnline(): boolean {
    return this.session?.network.isOnline ?? false;
  }

  // Start

  /** Starts the signed-in run. Answers whether it has ended with the shell on screen. */
  showApp(options: StartOptions = {}): Promise<boolean> {
    // Somebody is being signed out, which ends in a sign-in screen.
    if (this.#account.isLeaving) return Promise.resolve(false);
    // The options of such a later call are not used: showApp({ taskIds: ['t1'] }) during a plain
    // showApp() gets the promise of the plain one, and t1 is not asked for.
    if (this.#starting) return this.#starting;
    // forgetSession may have dropped this start and a newer one taken its place. Without the
    // comparison, the end of the old one would clear the newer.
    const starting = this.#start(options).finally(() => {
      if (this.#starting === starting) this.#starting = undefined;
    });
    this.#starting = starting;
    return starting;
  }

  /**
   * Doesn't keep the session: the caller has to. The tab is looked at right away, because a page
   * opened in the background gets no visibilitychange until somebody turns to it.
   */
  createSession(): Session {
    const session = new Session({ service: this.service, storage: this.storage, window: this });
    this.#followTab(session);
    return session;
  }

  /** A browser keeps six connections to the service, for all its tabs. Those of guests take none while nobody looks at them. */
  #followTab({ network }: Session): void {
    const { authToken } = this.service;
    const isOfGuest = authToken !== null && authToken === readGuestToken();
    // A guest in a hidden tab gives false, a guest in a visible one true, and somebody with an
    // account true in both.
    network.needsNews = !(isOfGuest && document.hidden);
  }

  // Content

  showAppContent(contentId: string, options: ContentOptions = {}): Promise<boolean> {
    return this.#content.show(contentId, options);
  }

  /** Writes the address of content that is on screen already. */
  updateUri(contentId: string, options?: ContentOptions): void {
    this.#content.updateUri(contentId, options);
  }

  // Network and recovery

  /** Loads everything anew. */
  reInit(): void {
    this.session?.reInit();
  }

  reRegisterClientAndReInit(reason: string): void {
    this.session?.recovery.request({ reason, isRegistrationNeeded: true });
  }

  updateSyncIndicator(isSyncing = false): void {
    // Syncing goes before the connection: with isSyncing the sign is 'sync-syncing' even while
    // offline.
    this.viewApp?.updateSyncIndicator(isSyncing ? 'sync-syncing' : this.isOnline ? 'sync-ok' : 'sync-offline');
  }

  /**
   * Puts the board on screen in the form that a start takes, so a Paper with the id p1 gives {
   * paperIds: ['p1'] }. Without a board the request is empty.
   */
  contentOnScreen(): InitRequest {
    const { currentBoard: board } = this;
    if (board instanceof Project) return { projectIds: [board.id] };
    if (board instanceof Paper) return { paperIds: [board.id] };
    return board ? { projectBoardIds: [board.id] } : {};
  }

  reloadEnded(): void {
    Events.trigger('app:reloaded');
  }

  editsRefused(edits: readonly RefusedEdit[], store: EntityStore): void {
    // The collection of refused work belongs to the controller, so it isn't dropped along with the
    // session that the edits came from.
    this.#refusedWork.add(edits, store);
  }

  setAside(): Promise<boolean> {
    return keepCopyOfParted();
  }

  unsentLost(keptFile: string | undefined): void {
    tellUnsentLost(keptFile);
  }

  recordsMissing(): void {
    tellRecordsMissing();
  }

  clientTooOld(): void {
    this.handleMinVersionError();
  }

  // Account

  showLogin(): Promise<void> {
    return this.#authScreens.showLogin();
  }

  showSignup(options: SignupOptions = {}): Promise<void> {
    return this.#authScreens.showSignup(options);
  }

  showTwoFactorAuth(options: Partial<TwoFactorOptions>): Promise<void> {
    return this.#authScreens.showTwoFactorAuth(options);
  }

  showActivationRequired(options: { source: 'LOGIN' | 'SIGNUP' }): void {
    this.#authScreens.showActivationRequired(options);
  }

  redirectLogin(): void {
    this.#redirect('login', {});
  }

  /** Leaves for the sign-up of the sign-in site; a program with sign-in screens of its own shows them. */
  async redirectSignup(wishes: SignupWishes = {}): Promise<void> {
    // Read before leaving, since the user is reached through the session, which a sign-out may
    // drop.
    const isFromPublicBoard = this.entityManager?.user?.isAnonUser() ?? false;
    if (this.service.isAuthenticated()) await this.leave();
    if (conf.localAuth) await this.showAppContent('signup');
    else this.#redirect('signup', { ...wishes, isFromPublicBoard });
  }

  logout(options: LogoutOptions = {}): Promise<void> {
    return this.#account.logout(options);
  }

  /** Signs out without asking, because a sign-in screen is to be shown. What was not sent yet is kept. */
  leave(options: LogoutOptions = { force: true }): Promise<void> {
    // Options that are given replace the default as a whole: { keepsCopy: true } alone comes
    // without force.
    return this.#account.leave(options);
  }

  handleAPI400Error(response: ApiResult): void {
    this.session?.recovery.handleAPI400Error(response);
  }

  handleMinVersionError(): void {
    this.#account.handleMinVersionError();
  }

  /** Another page of this origin has cleared the storage: the person has signed out there. */
  onStorageAuthenticatedChanged(): void {
    // The storage event comes for any key, so the mark itself is looked at. A page that is signed
    // out already stops here.
    if (this.storage.get('authenticated') || !this.service.isAuthenticated()) return;
    console.log('CTRL.onStorageAuthenticatedChanged');
    void this.logout({ force: true, logoutAtServer: false });
  }

  /** Ends all synchronisation. The entity manager stays where its writes are still wanted. */
  reset(cleanupEntityManager = true): void {
    // Ending comes first, because forgetSession drops the only reference held here. With false the
    // ended session stays in its field, and entityManager still answers.
    this.session?.end();
    if (cleanupEntityManager) this.forgetSession();
  }

  /**
   * Ends nothing by itself: a session that still runs must be ended before, or it would go on out
   * of reach. A retry question left open notices the change by comparing sessions.
   */
  forgetSession(): void {
    this.session = undefined;
    // A start that was cut off never ends.
    this.#starting = undefined;
    this.currentBoard = undefined;
    this.activeEntity = undefined;
  }

  // Window

  showSplash(isShown: boolean): void {
    const splash = document.querySelector<HTMLElement>('#splash');
    if (splash) splash.hidden = !isShown;
  }

  /** For developers: shows the message queues at work, or takes that away again. */
  toggleSyncDebugger(): void {
    if (this.#syncDebugger) {
      this.#syncDebugger.remove();
      this.#syncDebugger = undefined;
      return;
    }
    this.#syncDebugger = new SyncDebugger();
    // The queues are handed over once, as they are at this moment. After a new start, toggle twice
    // to see those of the new run.
    this.#syncDebugger.setOutboundMessageManager(this.session?.outboundMessageManager);
    this.#syncDebugger.setInboundMessageManager(this.session?.inboundMessageManager);
    document.body.append(this.#syncDebugger.render().el);
    this.#syncDebugger.postRender();
  }

  /**
   * An emptied viewApp also tells content requests still waiting for an answer that they are no
   * longer wanted. The splash then covers the page until another screen hides it.
   */
  closeApp(): void {
    this.viewApp?.closePeopleSidebar(false);
    this.viewApp?.remove();
    this.viewApp = undefined;
    endDialogs();
    this.showSplash(true);
  }

  #redirect(page: 'login' | 'signup', wishes: SignupWishes): void {
    const { authUrl, service } = this;
    // Replaces the entry in the history, so that going back doesn't lead to this page again. The
    // present address goes along as continueAt.
    location.replace(
      authSiteAddress({ authUrl, page, wishes, clientId: service.getClientId(), continueAt: location.href }),
    );
  }

  /**
   * Answers true only with the shell on screen. Content stops at false, because another screen or
   * a sign-out has taken over.
   */
  async #start(options: StartOptions): Promise<boolean> {
    console.log('CTRL: showApp', Object.keys(options));
    this.showSplash(true);
    // Takes the sign-up wishes out, so that only what is to be loaded reaches startSession.
    const { nextStep, accountTeamInvites, zuvoPartnerId, ...asked } = options;
    // A sign-up that has just been finished leaves its run behind.
    this.session?.end();
    const session = this.createSession();
    // Stored before the first wait: reset can end only the session that it finds in this field.
    this.session = session;
    // A sign-out meanwhile ends this start.
    await session.during(writesEnded());
    const result = await this.#load(session, asked);
    switch (result) {
      case 'ready':
        break;
      case 'unreachable':
      case 'unreadable':
        // The whole options are passed on, sign-up wishes included, so that a retry asks for the
        // same as the first try.
        return this.#offerRetry(session, options, result);
      case 'signOut':
        void this.logout();
        return false;
      case 'tooOld':
        this.handleMinVersionError();
        return false;
      case 'unauthorised':
        return false;
    }
    const { user } = session.entityManager;
    if (user) introduceUser(user);
    // Each start has its own session, so the watchers are added once for each run. They come
    // before the question of an unfinished sign-up, and such a run has them too.
    this.#content.watch(session);
    this.#notices.watch(session);
    this.#meetings.watch(session);
    // An account with an unfinished sign-up gets that screen in place of the shell. A step named
    // by the caller goes before the stored one.
    if (user?.get('signupStep')) {
      void this.showSignup({ nextStep: nextStep ?? user.get('signupStep') ?? '', accountTeamInvites, zuvoPartnerId });
      return false;
    }
    this.#showShell(session);
    return true;
  }

  /** A store that can't be opened is no empty store: nothing is written over it. */
  async #load(session: Session, asked: InitRequest): Promise<StartResult | 'unreadable'> {
    try {
      // The await matters: a promise returned bare would reject outside this try, and the failure
      // would never become 'unreadable'.
      return await startSession(session, asked);
    } catch (error) {
      reportFailure('The local stores could not be opened', error);
      return 'unreadable';
    }
  }

  async #offerRetry(session: Session, options: StartOptions, failure: 'unreachable' | 'unreadable'): Promise<boolean> {
    // Nothing may synchronise while the question is open. The ended session stays in its field,
    // where it serves below as the mark that nobody has signed out or started anew.
    session.end();
    const isWanted = await new Promise<boolean>((resolve) => {
      Alert.custom(
        {
          type: 'error',
          title: i18n.getSingular('Something went wrong'),
          text:
            failure === 'unreadable'
              ? i18n.getSingular('Your local data could not be opened.')
              : i18n.getSingular('Unable to connect to Zuvo. Please check your internet connection and try again.'),
          confirmButtonText: i18n.getSingular('Try again'),
          showCancelButton: true,
          cancelButtonText: i18n.getSingular('Logout'),
        },
        resolve,
      );
    });
    // The question may stand open longer than the person is signed in.
    if (this.#account.isLeaving || this.session !== session) return false;
    // Calls #start and not showApp: #starting still holds the promise of this very start, so
    // showApp would hand that back and it would wait for itself.
    if (isWanted) return this.#start(options);
    void this.logout();
    return false;
  }

  #showShell(session: Session): void {
    const el = document.createElement('div');
    el.id = 'app-content';
    this.showSplash(false);
    document.querySelector('#app')?.append(el);
    const { isOnline } = session.network;
    // The field is set only after render has returned, so whoever finds a viewApp finds it drawn.
    this.viewApp = new App({ el, entityManager: session.entityManager, isOnline }).render();
    // Works through viewApp, so it must follow the assignment; before it, the call would do
    // nothing.
    this.updateSyncIndicator();
  }
}
