/*
 * Holds the state of the people sidebar and carries out each change between the strip, the list, a
 * chat and the dialog for a new one. Requests come as method calls or as shared events; those that
 * leave a chat first ask about an unsaved sketch, then go through one private step that sets the
 * mode, drops the old content and informs the controls and tours. Controls and content are two
 * separately loaded pieces of code. A counter, raised with each change, keeps content that arrives
 * late from replacing what was asked for since.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { type SubView, View } from '../../base/halvoran/view';
import { askForSketch } from '../../base/on_screen';
import { lazy } from '../../base/lazy';
import type { ContentRecord, PeopleSidebarView, ShellEntityManager, SyncState } from '../app/contracts';
import { openDirectChat } from '../discussion/chats';
import type { ViewType } from './sidebar/direct_chat_content';
import type { PeopleControls } from './sidebar/expanded_sidebar_content';
import type { ChatTours } from './sidebar/tours';

/**
 * Loaded at first use, so that the strip costs little at the start. The types above are imported
 * as types alone and do not pull this code in.
 */
export const controlsCode = lazy(() => import('./sidebar/controls_code'));
export const contentCode = lazy(() => import('./sidebar/content'));

/** Each with the class on the body by which the window is laid out. */
const modes = {
  DEFAULT: 'people-sidebar-extended',
  ADD_CHAT: 'people-sidebar-add-discussion',
  SELECTED_CHAT: 'people-sidebar-selection',
} as const;
export type SidebarMode = keyof typeof modes;

/**
 * How long a change counts as under way before it is announced as opened or closed.
 */
const settleMs = 300;

/**
 * The left edge of the window, where every way to a chat ends: a strip of faces that opens into the list, a chat or the dialog
 * for a new one. It is there from the start; all that it shows is loaded when it is first shown.
 */
export class PeopleSidebar extends View<{ 'event:minimize': [] }> implements PeopleSidebarView {
  readonly entityManager: ShellEntityManager;
  /** None while it is only the strip. */
  mode: SidebarMode | undefined;
  selectedDiscussionId: string | undefined;
  /** What is open of the person whose chat is selected; none while no person is shown. */
  personTab: ViewType | undefined;
  /** A button stands in its place. */
  isHidden = false;
  /** It has opened or closed a moment ago. */
  sidebarAnimating = false;
  openEntity: { kind?: string | undefined; id?: string | undefined } = {};
  syncState: SyncState = 'sync-ok';
  /** Of the open menu beside it. */
  menuWidth = 0;
  #parts: { controls: PeopleControls; tours: ChatTours } | undefined;
  #currentAppContent: ContentRecord | undefined;
  #dropSettling: (() => void) | undefined;
  /** Counts what was asked for: code that comes late shows only the last. */
  #requests = 0;

  constructor({ entityManager }: { entityManager: ShellEntityManager }) {
    super();
    if (!entityManager) throw new Error('entityManager is required');
    this.entityManager = entityManager;
    this.el.className = 'people-sidebar';
    this.listenTo(Events, 'people/sidebar/shown', () => {
      this.isHidden = false;
      this.#withParts(({ controls }) => controls.requestRender());
    });
    this.listenTo(Events, 'people/sidebar/hidden', () => {
      this.isHidden = true;
      this.closeSidebarWithoutCondition();
    });
    this.listenTo(Events, 'people/sidebar/chat/open', (id, forceChatTab) => this.selectDiscussion(id, forceChatTab));
    this.listenTo(Events, 'people/sidebar/chat/addOrOpen', ({ id }) => openDirectChat(entityManager, id));
    this.listenTo(Events, 'people/sidebar/chat/add', () => this.addDiscussion());
    this.listenTo(Events, 'people/sidebar/close', (next) => this.closeSidebar(next));
    this.listenTo(Events, 'people/sidebar/collapse', () => this.minimizeSidebar());
    this.listenTo(Events, 'menu/sidebar/opening', (width) => (this.menuWidth = width));
    this.listenTo(Events, 'menu/sidebar/closing', () => (this.menuWidth = 0));
    this.listenTo(Events, 'app/content/updated', (content) => (this.#currentAppContent = content));
    // The body outlives this view, and a class left on it would keep the window laid out for an
    // open sidebar.
    this.own(() => document.body.classList.remove(...Object.values(modes)));
  }

  setOpenEntity(kind?: string, id?: string): void {
    this.openEntity = { kind, id };
    // Before the controls are loaded there is nothing to refresh; the field keeps the value until
    // they read it.
    this.#parts?.controls.refresh();
  }

  updateSyncIndicator(state: SyncState): void {
    this.syncState = state;
    this.#parts?.controls.requestRender();
  }

  maybeRenderOnboarding(key: string, isReplay = false): void {
    this.#withParts(({ tours }) => tours.maybeRenderOnboarding(key, isReplay));
  }

  selectDiscussion(discussionId: string, forceChatTab = false): void {
    // The chat is open already: no question about a sketch and no new view, which would lose what
    // is being typed.
    if (discussionId === this.selectedDiscussionId) {
      const content = this.getView('people-content');
      // The view is tested first, as the loaded code can be relied on just when something made
      // from it may be there.
      if (content && content instanceof contentCode.now.PeopleContent) content.enter(forceChatTab);
      return;
    }
    this.#leaveChat(() => {
      this.#change('SELECTED_CHAT', discussionId);
      this.#show(
        ({ PeopleContent }) =>
          new PeopleContent({
            sidebar: this,
            discussionId,
            forceChatTab,
            currentAppContent: this.#currentAppContent,
            // A function, because the tours load apart from the content and may not exist yet when
            // it is made.
            getTours: () => this.#parts?.tours,
          }),
      );
    });
  }

  addDiscussion(): void {
    // Keeps the people already picked when the dialog is asked for again.
    if (this.mode === 'ADD_CHAT') return;
    this.#leaveChat(() => {
      this.#change('ADD_CHAT');
      this.#show(({ makeAddDiscussion }) => makeAddDiscussion(this));
    });
  }

  /** Shows the list with names and counters. */
  openSidebar(): void {
    this.#leaveChat(() => this.#change('DEFAULT'));
  }

  closeSidebar(next?: () => void): void {
    this.#leaveChat(() => {
      this.closeSidebarWithoutCondition();
      next?.();
    });
  }

  closeSidebarWithoutCondition(): void {
    // The strip alone has nothing to close, and no closing is announced for it.
    if (this.mode) this.#change(undefined);
  }

  minimizeSidebar(): void {
    this.#leaveChat(() => {
      this.closeSidebarWithoutCondition();
      this.trigger('event:minimize');
    });
  }

  protected override template(): TemplateResult {
    return html`${this.slot('people-controls')}
      <section class="people-sidebar-content" aria-label=${i18n.getSingular('Chat')}>
        ${this.slot('people-content')}
      </section>`;
  }

  /** A sketch goes with the chat that it is drawn for. */
  #leaveChat(goOn: () => void): void {
    // The answer may come much later, when the sidebar itself has been removed; then nothing goes
    // on.
    askForSketch((isAgreed) => isAgreed && !this.isRemoved && goOn(), this.el);
  }

  /**
   * Width and focus are read first, since the lines below change both. Mode and selection are set
   * before the events fire, so that listeners find the new state.
   */
  #change(mode: SidebarMode | undefined, discussionId?: string): void {
    const [former, formerWidth] = [this.mode, this.el.offsetWidth];
    const hadFocus = this.getView('people-content')?.el.contains(document.activeElement);
    const formerId = this.selectedDiscussionId;
    this.mode = mode;
    this.selectedDiscussionId = discussionId;
    this.personTab = undefined;
    // Makes content that is still loading for the former state outdated.
    this.#requests++;
    this.removeView('people-content');
    // Leaves one of the three classes on the body, or none for the strip.
    for (const [name, className] of Object.entries(modes)) document.body.classList.toggle(className, name === mode);
    this.el.parentElement?.classList.toggle('is-extended', mode !== undefined);
    // The distance without its direction: from 60 to 300 pixels and back both give 240.
    const width = Math.abs(this.el.offsetWidth - formerWidth);
    // Going from the list to a chat fires neither event, as the sidebar was open before and still
    // is.
    if (!former) Events.trigger('people/sidebar/opening', width);
    if (!mode) Events.trigger('people/sidebar/closing', width);
    this.#withParts(({ controls, tours }) => {
      controls.onModeChange();
      // The focused element went with the content, so the focus moves to the chat that was just
      // left.
      if (hadFocus && !this.mode) controls.focusChat(formerId);
      tours.onChanging();
    });
    this.sidebarAnimating = true;
    // A second change within the 300 ms cancels the first one's timer, so just the last state is
    // announced.
    this.#dropSettling?.();
    this.#dropSettling = this.after(settleMs, () => {
      Events.trigger(mode ? 'people/sidebar/opened' : 'people/sidebar/closed');
      this.sidebarAnimating = false;
      this.#parts?.tours.onChanged();
    });
  }

  #show(make: (code: (typeof contentCode)['now']) => SubView): void {
    // If chat A is asked for at count 1 and chat B at count 2 while the code loads, A's turn finds
    // 1 against 2 and stops.
    const request = this.#requests;
    contentCode.use((code) => {
      if (this.isRemoved || request !== this.#requests) return;
      const view = this.replaceView('people-content', make(code));
      this.render();
      view.render();
    });
  }

  /**
   * Loads the controls at the first call and builds them once; later calls get the same pair. The
   * tours are given the controls, which therefore come first.
   */
  #withParts(run: (parts: { controls: PeopleControls; tours: ChatTours }) => void): void {
    controlsCode.use((code) => {
      if (this.isRemoved) return;
      if (!this.#parts) {
        const controls = this.addView('people-controls', new code.PeopleControls(this));
        this.#parts = { controls, tours: new code.ChatTours(this, controls) };
        this.render();
        controls.render();
      }
      run(this.#parts);
    });
  }
}
