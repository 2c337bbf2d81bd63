import { createEvent } from '../../base/analytics/analytics';
import { conf } from '../../base/conf';
import { reportFailure } from '../../base/error_reporting/error_reporting';
import { Events } from '../../base/halvoran/events';
import { whenLoaded } from '../../base/lazy';
import { noteOpening } from '../../base/overlay/openings';
import { i18n } from '../../../shared/i18n/current';
import type { ContentOptions } from '../../base/router/content_options';
import type { BoardKind } from '../../../shared/derive/permissions';
import { fields } from '../../kit/drag/drag';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { EntityStore } from '../../collection/entities';
import { Project } from '../../model/project';
import { deleteBoard, removeMember } from '../board/changes';
import { mayOnBoard } from '../board/kinds';
import type { App } from './app';
import type { ContentView, OpenPlace } from './contracts';
import { setFilterControls } from './filter_controls';
import type { Board, LookupError } from './lookups';
import { failureText, NoticeScreen, type WayOut } from './notice_screen';
import { ScreenModes } from './screen_modes';
import { type ContentType, type Place, type Screen, unknownContent } from './screens';
import type { UnavailableKind } from './unavailable';
import { markUnfinished, wasLeftUnfinished } from './unfinished_drawing';

/** Members leave a board, and its owner deletes it. */
function wayOutOf(store: EntityStore, board: Board): WayOut | undefined {
  const { user } = store;
  if (user && board.findUserMemberByUserId(user.id) && board.getMemberDeletePermission(user.id, user)) {
    return { label: i18n.getSingular('Leave board'), run: () => removeMember(store, board, user.id) };
  }
  if (!mayOnBoard(board, 'update/deleted')) return undefined;
  return { label: i18n.getSingular('Delete'), run: () => deleteBoard(store, board) };
}

/** One request to show something. */
export interface Asked {
  typeId: string;
  type: ContentType;
  options: ContentOptions;
}

const unavailable: Readonly<Record<BoardKind, UnavailableKind>> = {
  PROJECT: 'project',
  PAPER: 'paper',
  PROJECT_BOARD: 'projectBoard',
};
/** Maps and whiteboards keep the sidebar of the selected item. */
const hasCompanion = ({ board }: Screen): boolean => board === 'PAPER' || board === 'PROJECT_BOARD';
/** Their details open over the board: the panel stays. */
const entityTypes = ['task', 'paperItem', 'project-board-item'];
const firstTypes = ['first-paper', 'first-project'];
const importTypes = ['tavorell-import', 'tavorell-file-import', 'tavorell-cloud-import', 'tavorell-export'];

/** Decides what the content region shows. The newest request wins. */
export class ContentRouter {
  /** What the region shows; these change only after the event that asked for it. */
  typeId = '';
  viewName: string | undefined;
  opts: Readonly<Record<string, unknown>> = {};
  open: OpenPlace;
  content: ContentView | undefined;
  #screen: Screen | undefined;
  #newest: Asked | undefined;
  readonly #modes: ScreenModes;
  #endDrawing: () => void = () => undefined;

  constructor(private readonly app: App) {
    this.#modes = new ScreenModes(app, this);
  }

  findType(typeId: string): ContentType {
    const { contentTypes } = this.app.parts;
    return (Object.hasOwn(contentTypes, typeId) ? contentTypes[typeId] : undefined) ?? unknownContent;
  }

  isNewest(asked: Asked): boolean {
    return asked === this.#newest && !this.app.isRemoved;
  }

  renderContent(typeId: string, options: ContentOptions = {}): void {
    if (importTypes.includes(typeId)) return this.#showImport(typeId, options);
    const asked: Asked = { typeId, type: this.findType(typeId), options };
    // Somebody who starts at home sees the ways from there; a board needs the width.
    if (!this.#newest && asked.type.isHome) this.app.sidePanels.openSidebarMenu(true);
    this.#newest = asked;
    whenLoaded(asked.type.screen.code, () => this.isNewest(asked) && this.#render(asked));
  }

  #render(asked: Asked): void {
    const { typeId } = asked;
    this.#prepare(asked);
    const { board } = asked.type.screen;
    if (board && firstTypes.includes(typeId)) {
      // The one that was just made: there is no other.
      return this.#showBoard(asked, board, this.app.entityManager.getCollection(board).last());
    }
    if (board) {
      const { content } = this.app.regions;
      content.ariaBusy = 'true';
      this.#findBoard(board, asked.options, (error, model) => {
        if (!this.isNewest(asked)) return;
        content.ariaBusy = null;
        if (error?.body?.error?.code === 'PUBLIC_PASSWORD_REQUIRED') this.#askForPassword(asked, board);
        else this.#showBoard(asked, board, model);
      });
      return;
    }
    if (typeId === 'pulse' && this.app.maybeShowNoPulseAccess()) return;
    if (typeId === 'overview-action-zone') this.open = 'PLANNER';
    this.#place(asked);
    const { folderId } = asked.options;
    if (typeId === 'folder' && folderId && !this.app.entityManager.getCollection('FOLDER').get(folderId)) {
      this.app.notices.show('folder');
    }
    this.finish(asked);
  }

  /** Nothing of what was on screen may lie over the new content. */
  #prepare({ typeId, type, options }: Asked): void {
    const { app } = this;
    app.regions.content.ariaBusy = null;
    app.launchers.cleanupOverlay();
    if (!hasCompanion(type.screen)) app.removeSidebar();
    this.open = undefined;
    if (!options.dontCloseEntitySidebar && !entityTypes.includes(typeId)) app.panel.leave();
    app.removeView('first-project-onboarding');
    app.removeView('public-board-auth-popup');
    app.notices.maybeClose();
    app.header.showHeaderSections();
    app.regions.header.hidden = conf.device !== undefined;
    if (Boolean(this.#screen?.hasUndo) !== Boolean(type.screen.hasUndo)) Events.trigger('undo_manager/disable');
  }

  #findBoard(
    kind: BoardKind,
    options: ContentOptions,
    found: (error: LookupError | undefined, board?: Board) => void,
  ): void {
    const { lookups } = this.app;
    switch (kind) {
      case 'PROJECT':
        if (!options.projectId) return found(undefined);
        return lookups.getEntity({ type: kind, id: options.projectId }, found);
      case 'PAPER':
        return lookups.getPaper(options, found);
      case 'PROJECT_BOARD':
        return lookups.getProjectBoardAndItem(options, (error, both) => found(error, both?.projectBoard));
    }
  }

  /** Somebody who isn't a member has opened a public board. */
  #askForPassword({ typeId, options }: Asked, entityType: BoardKind): void {
    const { projectId, paperId, projectBoardId } = options;
    const entityId = { PROJECT: projectId, PAPER: paperId, PROJECT_BOARD: projectBoardId }[entityType];
    if (!entityId) return this.app.notices.show(unavailable[entityType]);
    this.app.prompts.showPublicBoardAuthPopup({ entityId, entityType }, () => this.renderContent(typeId, options));
  }

  #showBoard(asked: Asked, kind: BoardKind, board: Board | undefined): void {
    const { app } = this;
    if (board instanceof Project && board.isTypeInbox()) {
      // Its tasks stand in the planner.
      return void Events.trigger('controller/load/view', 'overview-action-zone', { isRedirect: true });
    }
    if (conf.device) return this.#showSplash(kind, board);
    if (kind === 'PROJECT' && app.prompts.isWelcomeDue())
      return void Events.trigger('controller/load/view', 'welcome', { isRedirect: true });

    if (!board) {
      // The former screen stays behind the notice, and so do its filters.
      app.notices.show(unavailable[kind]);
      return this.finish(asked);
    }
    const isThere = this.#isOnScreen(asked, board);
    if (isThere) this.#goOn(asked);
    else app.filters.reset();
    this.open = { kind, id: board.id };
    if (!isThere) {
      app.companion.leaveOtherThan(board);
      this.#recordVisit(kind, board);
      this.#place(asked, board);
    }
    app.maybeShowOnboarding(asked.options.showOnboarding, asked.options.replayOnboarding);
    this.finish(asked);
  }

  /** The board stands already; only what was selected on it may be another. */
  #isOnScreen({ type, options }: Asked, board: Board): boolean {
    const { content } = this;
    if (this.#screen !== type.screen || content?.model !== board || options.forceShow || options.forceRender)
      return false;
    // One that has failed is tried again, and so is a task board whose question for its view went with the overlay.
    if (content instanceof NoticeScreen || (board instanceof Project && !content.currentView)) return false;
    return !options.projectView || options.projectView === content.currentView;
  }

  #goOn({ options }: Asked): void {
    const { projectBoardItemId, editorTabId } = options;
    const { app } = this;
    app.focus.comeBack();
    if (!projectBoardItemId) return;
    const item = app.entityManager.getCollection('PROJECT_BOARD_ITEM').get(projectBoardItemId);
    // Who has asked for no tab looks at the element: the panel only follows.
    if (item) app.renderSidebar(item, { editorTabId, takesFocus: editorTabId !== undefined });
    Events.trigger('projectBoardItem:select', { projectBoardItemId });
  }

  #recordVisit(entityType: BoardKind, entity: Board): void {
    const { entityManager } = this.app;
    const { user } = entityManager;
    if (!user) return;
    if (entityType === 'PROJECT_BOARD') createEvent({ type: 'MAIN_CONTENT', data: { mainContentType: entityType } });
    const patchBuilder = new PatchBuilder();
    user.maybeAddPublicDocument({ patchBuilder, entityType, entity });
    user.maybeUpdateDocumentLastOpenedAt({ patchBuilder, entityType, entity });
    const patches = patchBuilder.getPatches();
    if (patches.length) entityManager.updateEntity({ entity: user, patches });
    this.app.prompts.maybeShowPublicUserNamePopup(entity);
  }

  #place(asked: Asked, model?: Board): void {
    const { app } = this;
    const { type, typeId, options } = asked;
    const { screen } = type;
    const place: Place = { entityManager: app.entityManager, filterView: app.filters, typeId, options, model };
    const isKept = screen.isKept && this.#screen === screen && this.content?.loadView !== undefined;
    const isFirst = this.content === undefined;
    this.#screen = screen;
    noteOpening(app.regions.content);
    this.#endDrawing();
    if (screen.hasUndo) Events.trigger('undo_manager/disable');
    app.regions.mainContent.classList.toggle('has-canvas', screen.isCanvas === true);
    app.regions.filters.hidden = !type.keepsFilters;
    setFilterControls(app.filters, type.filters);
    if (isFirst && model && wasLeftUnfinished(model)) {
      const text = i18n.getSingular(
        'The program ended while it was opening this board. So it was not opened by itself this time.',
      );
      this.#showNotice(asked, place, text);
      return;
    }
    if (model) this.#endDrawing = markUnfinished(app, model);
    const showFailure = (): void => {
      this.#endDrawing();
      this.#showNotice(asked, place, failureText());
    };
    try {
      if (isKept) this.#setHeaderContent(place, type);
      else this.#build(place, type, showFailure);
      this.#modes.start(asked, model);
    } catch (error) {
      reportFailure(`The screen "${typeId}" could not be shown`, error);
      showFailure();
    }
    if (screen.hasUndo && model) Events.trigger('undo_manager/enable', model.id);
  }

  /** In place of a screen. Whoever was invited to what can't be shown can leave it all the same. */
  #showNotice({ typeId, type, options }: Asked, place: Place, text: string): void {
    const { app } = this;
    const title = titleOf(place, type);
    const retry = (): void => this.renderContent(typeId, options);
    const { model } = place;
    const wayOut = model && wayOutOf(app.entityManager, model);
    this.#show(new NoticeScreen({ title, icon: type.screen.icon, text, retry, model, wayOut }));
    app.header.removeSubHeaderView();
    app.header.setHeaderContentTitle(title);
  }

  #build(place: Place, type: ContentType, showFailure: () => void): void {
    const { header } = this.app;
    const { screen } = type;
    this.#removeContent();
    const content = screen.make(place);
    // One that fails while it is being built is told of by the error.
    content.on('view:failed', () => queueMicrotask(() => this.content === content && showFailure()));
    this.#show(content);
    const subHeader = screen.makeSubHeader?.(place, content);
    if (subHeader) header.setSubHeaderView(subHeader);
    else header.removeSubHeaderView();
    this.#setHeaderContent(place, type);
  }

  #setHeaderContent(place: Place, type: ContentType): void {
    const { header } = this.app;
    const headerContent = type.screen.makeHeaderContent?.(place);
    if (headerContent) header.setHeaderContentView(headerContent);
    else header.setHeaderContentTitle(titleOf(place, type), !type.isHome);
  }

  #show(content: ContentView): void {
    const { app } = this;
    this.content = app.replaceView('content', content);
    // Drawn in its place: screens measure themselves.
    app.regions.content.append(content.el);
    content.render();
  }

  #removeContent(): void {
    const { app } = this;
    const { content } = app.regions;
    const { activeElement } = document;
    const hasKeys = app.focus.goAlong();
    // What is being written is finished before its field goes. Others just go, for this too lays out the window.
    if (hasKeys && activeElement instanceof HTMLElement && activeElement.matches(fields)) activeElement.blur();
    app.panel.unshift();
    this.content = undefined;
    this.viewName = undefined;
    app.removeView('content');
    // Keys go on to the new screen. The browser lays the window out for this: now there is least in it.
    if (hasKeys) content.focus({ preventScroll: true });
    // What fills the whole screen goes with it, or the header would be lost.
    app.el.classList.remove('presenter-fullscreen');
    if (document.fullscreenElement) void document.exitFullscreen();
  }

  /** The dialogs stand over the home and leave its address, or each start would open them again. */
  #showImport(typeId: string, { tavorellDataId }: ContentOptions): void {
    const { launchers } = this.app;
    this.renderContent('all');
    Events.trigger('router/navigate', '', { replace: true });
    const home = this.#newest;
    whenLoaded(home?.type.screen.code, () => {
      if (!home || !this.isNewest(home)) return;
      if (typeId === 'tavorell-cloud-import') launchers.renderTavorellCloudImport();
      else if (typeId === 'tavorell-file-import') launchers.renderTavorellFileImport();
      else if (typeId === 'tavorell-import' && tavorellDataId) launchers.renderTavorellProjectImport(tavorellDataId);
    });
  }

  #showSplash(entityType: BoardKind, board: Board | undefined): void {
    const entity = entityType === 'PAPER' && board ? { entityId: board.id, entityType } : {};
    Events.trigger('controller/load/view', 'mobile', { invited: this.#newest?.options.invited, ...entity });
  }

  /** Tells everyone what is on screen now. */
  finish(asked: Asked): void {
    const { app, open } = this;
    const place = typeof open === 'object' ? ([open.kind, open.id] as const) : ([] as const);
    app.header.setOpenEntity(...(open === 'PLANNER' ? (['PLANNER'] as const) : place));
    app.sidePanels.maybeShowPeopleSidebar();
    app.sidePanels.people.setOpenEntity(...place);
    app.after(0, () => {
      if (!this.isNewest(asked)) return;
      const map: unknown = this.content && 'content' in this.content ? this.content.content : undefined;
      const opts = asked.typeId === 'paper' && map ? { ...asked.options, mindmap: map } : { ...asked.options };
      this.announce({ typeId: asked.typeId, viewName: this.content?.currentView, opts });
    });
  }

  announce({ typeId, viewName, opts }: { typeId: string; viewName: string | undefined; opts: object }): void {
    const { app } = this;
    app.panel.unshift();
    this.typeId = typeId;
    this.viewName = viewName;
    this.opts = { ...opts };
    app.panel.maybeUpdateContentPosition();
    Events.trigger('app/content/updated', { typeId, ...(viewName && { viewName }), opts: this.opts });
  }
}

const titleOf = ({ model }: Place, { title }: ContentType): string => model?.getName() || title();
