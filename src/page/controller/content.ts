import { textIn } from '../../shared/json';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { InitRequest } from '../../shared/protocol/routes';
import { Events } from '../base/halvoran/events';
import { mayLoseSketch, onScreen } from '../base/on_screen';
import { type ContentOptions, textOption } from '../base/router/content_options';
import { shorten } from '../base/text/clip';
import type { ModelOf } from '../collection/entities';
import type { Paper } from '../model/paper';
import { nextTurn } from '../sync/slices';
import type { App } from '../view/app/app';
import { untilWordsAreRead } from '../view/common/lost_words';
import { addressOf } from '../base/router/content_address';
import type { Board, Controller } from './controller';
import { defer } from './defer';
import {
  boardContents,
  entityContents,
  type EntityContentId,
  isBoardContent,
  isEntityContent,
  isInbox,
} from './entity_content';
import type { Session } from './session';

const planner = 'overview-action-zone';
const authContents: readonly string[] = ['login', 'signup', 'two-factor-auth', 'activation-required'];
/** All that somebody may see who has opened a public board without an account. */
const publicContents: readonly string[] = ['project', 'paper', 'project-board'];

/** A board of any kind. */
interface Named {
  getName(): string;
  on(event: 'change:name', run: () => void, owner: unknown): unknown;
  off(event: 'change:name', run: undefined, owner: unknown): unknown;
}

/** Brings what is asked for onto the screen. Of several requests that wait for something, the newest is shown. */
export class Content {
  #newest = 0;
  #isLinkOpening = false;

  constructor(private readonly controller: Controller) {}

  /** What a screen asks for. */
  async load(contentId: string, options: ContentOptions = {}): Promise<void> {
    const { viewApp } = this.controller;
    if (isEntityContent(contentId) && viewApp && !viewApp.canCloseEntityDetails()) return;
    await this.show(contentId, options);
  }

  /** Answers false when the person stays where they are. */
  async show(contentId: string, options: ContentOptions = {}): Promise<boolean> {
    const ids = Object.entries(options).filter(([name]) => name.endsWith('Id'));
    console.log('CTRL: showAppContent', contentId, Object.fromEntries(ids));
    const { controller } = this;
    controller.viewAuth?.remove();
    controller.viewAuth = undefined;
    if (!(await mayLoseSketch())) return false;
    // Of a board that is gone there is nothing to stay on.
    const isChoice = !isEntityContent(contentId) && !options.isRedirect;
    if (isChoice && !(await mayCloseGuide())) return false;
    await this.#dispatch(contentId, options, ++this.#newest);
    return true;
  }

  /** Who joins the map on screen may do more on it than before: it is drawn anew. Once for each signed-in run. */
  watch(session: Session): void {
    const { user } = session.entityManager;
    const isMember = ({ userId }: { userId: string }): boolean => userId === user?.id;
    const redraw = (paper: Paper): void => {
      const { viewApp } = this.controller;
      const hasJoined = paper.get('members').some(isMember) && !paper.previous('members').some(isMember);
      if (!viewApp || !hasJoined || viewApp.content?.model !== paper) return;
      viewApp.renderContent(viewApp.currentContentTypeId, { paperId: paper.id, forceRender: true });
    };
    session.entityManager.getCollection('PAPER').on('change:members', redraw, session);
    // A board that is not held here is known only once the service has answered.
    Events.on('app/content/updated', () => this.setCurrentBoard(this.controller.viewApp?.currentBoard), session);
    session.own(() => Events.off('app/content/updated', undefined, session));
    if (user?.isAnonUser() && !user.isRenderer()) this.#watchAsGuest(session);
  }

  /** A guest whose one board is taken back opens its link anew: that says why, or asks for the password that it has now. */
  #watchAsGuest(session: Session): void {
    for (const [contentId, { kind, idName }] of Object.entries(boardContents)) {
      // The kinds have no event table in common.
      const boards = session.entityManager.getCollection(kind as 'PROJECT');
      const openLink = ({ id }: { id: string }): void => {
        // The board of a task on the map.
        if (this.controller.currentBoard?.id !== id) return;
        this.#isLinkOpening = true;
        // What was being written on the board is given back in the same turn.
        void nextTurn()
          .then(untilWordsAreRead)
          .then(() => location.replace(`/${addressOf(contentId, { [idName]: id })}`));
      };
      boards.on('remove', openLink, session);
      boards.on('change:archived', openLink, session);
    }
  }

  /**
   * Writes the address of the content, and tells the screens which entity is selected. That of details may name the address of what
   * lies under them, which has not been written.
   */
  updateUri(contentId: string, options: ContentOptions = {}, under?: string): void {
    const address = addressOf(contentId, options);
    if (isEntityContent(contentId)) Events.trigger('router/navigate/save', under);
    if (address !== undefined) Events.trigger('router/navigate', address, { replace: options.isRedirect });
    this.#tellSelected(contentId, options);
  }

  #tellSelected(contentId: string, options: ContentOptions): void {
    const id = isEntityContent(contentId) ? (options[entityContents[contentId].idName] ?? null) : null;
    if (contentId === 'task') {
      defer(() => Events.trigger('task:select', { taskId: id, lookAtTask: true }));
    } else if (contentId === 'paperItem') {
      defer(() => Events.trigger('paperItem:select', { paperItemId: id, lookAtPaperItem: true }));
    } else if (contentId === 'project-board-item') {
      defer(() => Events.trigger('projectBoardItem:select', { projectBoardItemId: id, lookAtProjectBoardItem: true }));
    }
    if (contentId !== 'task') defer(() => Events.trigger('task:select', { taskId: null, contentId }));
    if (contentId !== 'paperItem') defer(() => Events.trigger('paperItem:select', { paperItemId: null, contentId }));
    if (contentId !== 'project-board-item') {
      defer(() => Events.trigger('projectBoardItem:select', { projectBoardItemId: null, contentId }));
    }
  }

  /** The window is named after the board on screen. */
  setCurrentBoard(board?: Board): void {
    const former: Named | undefined = this.controller.currentBoard;
    former?.off('change:name', undefined, this);
    this.controller.currentBoard = board;
    const named: Named | undefined = board;
    const updateTitle = (): void => {
      document.title = named?.getName() ? `${shorten(named.getName(), 120)} - Zuvo` : 'Zuvo';
    };
    named?.on('change:name', updateTitle, this);
    updateTitle();
  }

  async #dispatch(contentId: string, options: ContentOptions, request: number): Promise<void> {
    const { controller } = this;
    if (await this.#showAuthScreen(contentId, options)) return;
    const isStart = !controller.viewApp;
    if (isStart && !(await controller.showApp(toLoad(options)))) return;
    // The home alone shows nothing that may still be on its way from the disk.
    if (contentId && contentId !== 'all') await this.#whenWhole(isStart);
    const { viewApp } = controller;
    if (!viewApp || !this.#isWanted(request, viewApp)) return;
    if (isEntityContent(contentId)) await this.#showEntity(viewApp, contentId, options, request);
    else if (contentId === 'chat') this.#showChat(viewApp, options);
    // Without an id: somebody has just been signed out, or there is no last place.
    else this.#showPlace(viewApp, contentId || 'all', options);
  }

  /** The splash stays for so long: an empty shell would look like a board without anything on it. */
  async #whenWhole(isStart: boolean): Promise<void> {
    const { controller } = this;
    if (isStart) controller.showSplash(true);
    await controller.entityManager?.whenWhole({ isUrgent: true });
    if (isStart && controller.viewApp) controller.showSplash(false);
  }

  /** Answers whether a sign-in screen was shown, asked for or not. */
  async #showAuthScreen(contentId: string, options: ContentOptions): Promise<boolean> {
    const { controller } = this;
    const isSignedIn = controller.service.isAuthenticated();
    if (isSignedIn && !authContents.includes(contentId)) return false;
    this.setCurrentBoard();
    switch (contentId) {
      case 'signup':
      case 'two-factor-auth':
        Events.trigger('router/navigate', contentId);
        await (contentId === 'signup' ? controller.showSignup(options) : controller.showTwoFactorAuth(options));
        return true;
      case 'activation-required':
        controller.showActivationRequired({ source: options.source ?? 'LOGIN' });
        return true;
      default:
        await controller.showLogin();
        return true;
    }
  }

  #showPlace(viewApp: App, contentId: string, options: ContentOptions): void {
    if (!this.#mayShow(contentId)) return;
    if (this.#isElsewhere(contentId, options)) return location.assign(`/${addressOf(contentId, options)}`);
    this.updateUri(contentId, options);
    this.#render(viewApp, contentId, options);
  }

  #showChat(viewApp: App, options: ContentOptions): void {
    if (!this.#mayShow(planner)) return;
    this.#render(viewApp, planner, options);
    this.updateUri(planner, options);
    const discussionId = options.discussionId ?? this.controller.entityManager?.user?.getPersonalDiscussionId();
    if (discussionId) defer(() => Events.trigger('people/sidebar/chat/open', discussionId));
  }

  /** Whether nobody has asked for something else, or signed out, while an answer was on its way. */
  #isWanted(request: number, viewApp: App): boolean {
    return request === this.#newest && viewApp === this.controller.viewApp;
  }

  /** Shows the board that the entity stands on, then the entity's details. */
  async #showEntity(viewApp: App, contentId: EntityContentId, given: ContentOptions, request: number): Promise<void> {
    const { kind, idName, notice, boardContentId } = entityContents[contentId];
    const entity = await this.#retrieve(kind, given[idName], request);
    if (!this.#isWanted(request, viewApp)) return;
    if (!entity) return viewApp[notice]();

    const place = boardContents[boardContentId];
    const boardId = textIn(entity.attributes, place.idName);
    const board = boardId && (await this.#retrieve(place.kind, boardId, request));
    if (!this.#isWanted(request, viewApp)) return;
    if (boardId && !board) return viewApp[place.notice]();

    const isOnBoard = board && !isInbox(board);
    const home = isOnBoard ? boardContentId : planner;
    const options = { ...given, ...(isOnBoard && textOption(place.idName, board.id)), dontCloseEntitySidebar: true };
    if (!this.#mayShow(home)) return;
    if (!board && kind !== 'TASK') return this.#render(viewApp, home, options);
    const isInPlace = kind === 'TASK' && given.ensureEntityParentLoaded === false;
    if (!isInPlace) {
      this.#tellSelected(home, options);
      this.#render(viewApp, home, options);
    }
    this.controller.activeEntity = entity;
    this.updateUri(contentId, textOption(idName, entity.id), isInPlace ? undefined : addressOf(home, options));
    if (kind === 'TASK') viewApp.entityDetailsOpen(entity, options);
    // Behind the selections that the address has brought on: each other one closes the sidebar.
    else if (kind === 'PAPER_ITEM' && given.editorTabId) {
      defer(
        () => this.#isWanted(request, viewApp) && viewApp.renderSidebar(entity, { editorTabId: given.editorTabId }),
      );
    }
  }

  /** The entity as it is held here, else as the service gives it. A newer request ends the wait. */
  #retrieve<K extends EntityKind>(kind: K, id: string | undefined, request: number): Promise<ModelOf<K> | undefined> {
    const { controller } = this;
    controller.retrieveEntityRequest?.abort();
    controller.retrieveEntityRequest = null;
    return new Promise((resolve) => {
      const finish = (entity?: ModelOf<K>): void => {
        if (request === this.#newest) controller.retrieveEntityRequest = null;
        resolve(entity);
      };
      if (!id || !controller.entityManager) return finish();
      const handle = controller.entityManager.retrieveEntity({
        type: kind,
        id,
        success: finish,
        error: () => finish(),
        skipDefaultErrorHandling: true,
      });
      if (handle) controller.retrieveEntityRequest = handle;
    });
  }

  #mayShow(contentId: string): boolean {
    if (!this.controller.entityManager?.user?.isAnonUser() || publicContents.includes(contentId)) return true;
    console.log('CTRL: cannot access view as public user', contentId);
    if (!this.#isLinkOpening) void this.controller.redirectSignup();
    return false;
  }

  /** A guest sees one board. Another one that is public lets them in by its own link. */
  #isElsewhere(contentId: string, options: ContentOptions): boolean {
    const user = this.controller.entityManager?.user;
    const place = isBoardContent(contentId) ? boardContents[contentId] : undefined;
    const entityId = place && options[place.idName];
    if (!entityId || !user?.isAnonUser() || user.isRenderer()) return false;
    return !user.hasPublicDocument({ entityType: place.kind, entityId });
  }

  #render(viewApp: App, contentId: string, options: ContentOptions): void {
    const { controller } = this;
    const place = isBoardContent(contentId) ? boardContents[contentId] : undefined;
    const boards = place && controller.entityManager?.getCollection(place.kind);
    this.setCurrentBoard(boards?.get(place && options[place.idName]));
    viewApp.renderContent(contentId, options);
  }
}

/** Whoever stays in the guide stays where they are. */
const mayCloseGuide = (): Promise<boolean> =>
  new Promise((resolve) => {
    if (onScreen.hasGuide)
      Events.trigger(
        'onboarding:quit',
        () => resolve(true),
        () => resolve(false),
      );
    else resolve(true);
  });

const loadedWith = [
  ['projectId', 'projectIds'],
  ['taskId', 'taskIds'],
  ['paperId', 'paperIds'],
  ['projectBoardId', 'projectBoardIds'],
  ['paperItemId', 'paperItemIds'],
] as const;

/** What a start must bring in full for the content. */
function toLoad(options: ContentOptions): InitRequest {
  return Object.fromEntries(
    loadedWith.flatMap(([option, list]) => (options[option] ? [[list, [options[option]]]] : [])),
  );
}
