/*
 * Draws everything around the list of chats: the head with its tools, the search field, scroll
 * arrows, hints and the user's own row. Search text and sort order are held or read here, and the
 * list asks for them through a function each time it draws. In return the list fires 'drawn', and
 * the frame redraws to match, for instance to show the empty state. A new search or order restarts
 * the list at its top. The sidebar owns the mode and the selected chat, and calls in when they
 * change.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { conf } from '../../../base/conf';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { openDialog } from '../../../base/overlay/dialog';
import { debounce } from '../../../base/timing/debounce';
import { presenceStatusOf, UserPresence } from '../../../base/user/presence';
import { getVideo, getVideoTitle } from '../../../base/video/util';
import { type MenuEntry, openMenu } from '../../../kit/menu';
import { motionMs } from '../../../kit/slide';
import type { User } from '../../../model/user';
import { updateUser } from '../../../model/user_state';
import { drawFace } from '../../avatar/face_template';
import { typedIn } from '../../common/dialog_parts';
import { drawSearchField, searchAfterPause } from '../../common/search_field';
import { markAsSeen } from '../../common/seen';
import { signedInUser } from '../../common/signed_in';
import { drawTool } from '../../common/tool_button';
import { VideoPopup } from '../../video/popup';
import type { PeopleSidebar } from '../sidebar';
import { PeopleDiscussionsList } from './expanded_sidebar_list';

const searchPauseMs = 300;
const videoPromptKey = 'VIDEO_PROMPT_CHAT';

/** The frame around the list of chats. The same markup is the strip of faces and the wide list: its width decides. */
export class PeopleControls extends View<{ 'event:start-onboarding-clicked': [] }> {
  readonly #list: PeopleDiscussionsList;
  readonly #user: User;
  /**
   * Typing waits for a pause of 300 ms before the list is searched. A pending call can be
   * cancelled or flushed, and both are needed below.
   */
  readonly #searchSoon = debounce((text: string) => this.#search(text), searchPauseMs);
  /**
   * The search the list is showing, which lags behind the field while #searchSoon is pending.
   */
  #searchText = '';
  #offersTour = false;

  constructor(private readonly sidebar: PeopleSidebar) {
    super();
    const redraw = (): void => this.requestRender();
    this.el.className = 'people-sidebar-controls';
    this.#user = signedInUser(sidebar.entityManager);
    // The list gets a function rather than values, so that a draw after a change sees the present
    // order and text.
    this.#list = this.addView(
      'discussions-list',
      new PeopleDiscussionsList(sidebar, () => ({ sortBy: this.#sortBy, searchText: this.#searchText })),
    );
    // The template reads the list's chats to decide on the empty state, so the frame has to follow
    // after the list has found them.
    this.#list.on('drawn', redraw);
    this.listenTo(Events, 'people/sidebar/shown', () => this.refresh());
    this.listenTo(this.#user, 'change', redraw);
    // The sort order is kept in the settings, so a change there, even one not made in this menu,
    // must reach the list as well as the frame.
    this.listenTo(this.#user, 'change:settings', () => this.refresh());
    this.own(() => this.#searchSoon.cancel());
    // Starts the first draw of the list, whose 'drawn' event then brings the frame to redraw.
    this.refresh();
  }

  refresh(): void {
    this.#list.requestRender();
  }

  /** The sidebar has opened, closed, or shows another chat. */
  onModeChange(): void {
    const { mode, selectedDiscussionId } = this.sidebar;
    // Opening the sidebar withdraws the offer of a tour. No redraw is asked for here, as the
    // list's render below causes one through 'drawn'.
    if (mode) this.#offersTour = false;
    // A search lasts just as long as the default mode; in the others it would go on filtering the
    // chats.
    if (mode !== 'DEFAULT') this.removeSearchFilter();
    // Rendered at once, not requested: the next two steps need the new chats and their rows to be
    // there.
    this.#list.render();
    if (mode) this.#list.loadTasksAndRenderCounters();
    if (selectedDiscussionId) this.#list.findRow(selectedDiscussionId)?.scrollIntoView({ block: 'nearest' });
  }

  /**
   * Without an id findRow gives the first row. If there is no matching row, focus goes to the
   * button for a new chat, so that it is not lost.
   */
  focusChat(discussionId: string | undefined): void {
    (this.#list.findRow(discussionId) ?? this.el.querySelector<HTMLElement>('.new-discussion'))?.focus();
  }

  offerTour(isOffered: boolean): void {
    this.#offersTour = isOffered;
    this.requestRender();
  }

  removeSearchFilter(): void {
    const field = this.el.querySelector('input');
    // Setting the value from code fires no input event, so the search has to be emptied by hand
    // below.
    if (field) field.value = '';
    // A call still waiting would bring the old text back after the filter is gone.
    this.#searchSoon.cancel();
    this.#search('');
  }

  protected override template(): TemplateResult {
    const { sidebar } = this;
    const hide = i18n.getSingular('Hide chats');
    const tool = (
      icon: string,
      label: string,
      run: (button: HTMLElement) => unknown,
      className: string,
    ): TemplateResult => drawTool(icon, label, run, { className });
    // The search field is marked for the wide layout, so the sidebar is opened before the field is
    // given focus.
    const widen = (): void => {
      sidebar.openSidebar();
      this.el.querySelector('input')?.focus();
    };
    return html`<header class="people-head" role="none">
        <button
          type="button"
          class="people-mark"
          title=${hide}
          aria-label=${hide}
          @click=${() => sidebar.minimizeSidebar()}
        >
          <img src=${new URL('../../../assets/art/mark.svg', import.meta.url).href} alt="" /><i
            class="icon-chevron-left"
          ></i>
        </button>
        <h2 class="when-wide">${i18n.getSingular('Chats')}</h2>
        ${this.#drawSyncIndicator()}
        ${tool('search', i18n.getSingular('Search people and chats'), widen, 'when-narrow open-sidebar')}
        ${tool('sort', i18n.getSingular('Sort'), (button) => this.#openSortMenu(button), 'when-wide sort-by')}
        ${tool('plus', i18n.getSingular('New chat'), () => Events.trigger('people/sidebar/chat/add'), 'new-discussion')}
        ${tool('chevron-left', i18n.getSingular('Show faces only'), () => sidebar.closeSidebar(), 'when-wide close-sidebar')}
      </header>
      ${this.#drawSearch()}
      <div class="people-contacts">
        ${this.#drawArrow(-1)}${this.slot('discussions-list')}${this.#drawArrow(1)}${this.#list.chats.length ? nothing : this.#drawEmpty()}
      </div>
      ${this.#offersTour ? tool('help', i18n.getSingular('Learn about chat'), () => this.trigger('event:start-onboarding-clicked'), 'start-onboarding') : nothing}
      ${this.#drawVideoPrompt()}${this.#drawUser()}`;
  }

  get #sortBy(): string {
    return this.#user.getSetting('peopleSortBy') ?? 'recent';
  }

  #search(text: string): void {
    // The same text again keeps the scroll position and the pages already drawn, which a restart
    // would reset.
    if (text === this.#searchText) return;
    this.#searchText = text;
    this.#list.restart();
  }

  #drawSearch(): TemplateResult {
    const label = i18n.getSingular('Search people and chats');
    const onKeyDown = (event: KeyboardEvent): void => {
      // Escape is used up here when it clears typed text; otherwise it travels on to whoever else
      // listens for it.
      if (event.key === 'Escape' && typedIn(event)) {
        event.stopPropagation();
        this.removeSearchFilter();
      } else if (event.key === 'ArrowDown' || event.key === 'Enter') {
        event.preventDefault();
        // Runs a waiting search now, and the list renders within that call. The focus on the next
        // line thus lands on the first result for the text as typed, not for the text before it.
        this.#searchSoon.flush();
        this.#list.findRow(undefined)?.focus();
      }
    };
    return drawSearchField(label, searchAfterPause(this.#searchSoon), { onKey: onKeyDown, className: 'when-wide' });
  }

  #openSortMenu(button: Element): void {
    // Anything but 'recent' counts as alphabetical. With a stored value of 'name' the first entry
    // compares true with false and is off, the second compares false with false and is on.
    const entry = (sortBy: string, label: string): MenuEntry => ({
      label,
      isActive: (sortBy === 'recent') === (this.#sortBy === 'recent'),
      run: () => {
        if (sortBy === this.#sortBy) return;
        // The setting is written before the restart, because the list reads the order back through
        // #sortBy.
        updateUser(
          this.sidebar.entityManager,
          new PatchBuilder().updateObject('settings', 'peopleSortBy', sortBy).getPatches(),
        );
        this.#list.restart();
      },
    });
    openMenu(button, [
      entry('recent', i18n.getSingular('Most recent')),
      entry('name', i18n.getSingular('Alphabetical')),
    ]);
  }

  /** The strip has no room for a scroll bar. Its style sheet shows an arrow only while there is more that way. */
  #drawArrow(direction: 1 | -1): TemplateResult {
    // Moves by four fifths of the visible height, so some rows stay in sight: in a strip 500
    // pixels high it goes 400 up or down. If motionMs returns 0, the jump is made without
    // animation.
    const scroll = (): void => {
      const { el } = this.#list;
      el.scrollBy({ top: direction * el.clientHeight * 0.8, behavior: motionMs(1) ? 'smooth' : 'instant' });
    };
    const [way, label] =
      direction < 0 ? ['up', i18n.getSingular('Scroll up')] : ['down', i18n.getSingular('Scroll down')];
    return drawTool(`chevron-${way}`, label, scroll, { className: `small when-narrow scroll-${way}` });
  }

  #drawEmpty(): TemplateResult {
    // An empty result of a search says nothing about having chats, so the invitation to start one
    // is kept for the unfiltered list.
    if (this.#searchText) return html`<div class="empty when-wide"><p>${i18n.getSingular('No chats found')}</p></div>`;
    return html`<div class="empty when-wide">
      <p>${i18n.getSingular('Your chats with people, groups and boards will be here.')}</p>
      <button type="button" class="btn" @click=${() => this.sidebar.addDiscussion()}>
        ${i18n.getSingular('Start a chat')}
      </button>
    </div>`;
  }

  #drawSyncIndicator(): unknown {
    const { syncState } = this.sidebar;
    if (!conf.sync.showSyncUI || syncState === 'sync-ok') return nothing;
    // Every state that gets here and is not offline is told as syncing, 'sync-ok' having been
    // dealt with above.
    const title =
      syncState === 'sync-offline'
        ? i18n.getSingular('You are offline. Your changes will not sync with the Zuvo servers while you are offline.')
        : i18n.getSingular('Changes are currently syncing.');
    return html`<span class="people-sync when-wide" role="img" title=${title} aria-label=${title}
      ><i class="icon-${syncState}"></i
    ></span>`;
  }

  #drawVideoPrompt(): unknown {
    const video = getVideo('chat');
    // Shown until dismissed: the close button marks this key as seen for the user, and watching
    // the video alone does not.
    if (!video || this.#user.hasSeenInfoMessage(videoPromptKey)) return nothing;
    return html`<p class="people-video when-wide">
      <button type="button" class="btn btn-quiet" @click=${() => void openDialog(new VideoPopup(video))}>
        <img src=${this.assetUrl(video.thumbUrl)} alt="" />${getVideoTitle('chat', true)}
      </button>
      ${drawTool('close', i18n.getSingular('Dismiss'), () => markAsSeen(this.sidebar.entityManager, videoPromptKey))}
    </p>`;
  }

  #drawUser(): TemplateResult {
    const user = this.#user;
    const id = user.getPersonalDiscussionId();
    const isSelected = this.sidebar.selectedDiscussionId === id;
    // An empty status text counts as none, hence || and not ??; the label for the kind of presence
    // takes its place.
    const status = user.get('presenceStatusText') || UserPresence.getStatusTypeLabel(presenceStatusOf(user));
    return html`<footer class="people-me">
      <button
        type="button"
        class="row ${isSelected ? 'selected' : ''}"
        title=${i18n.getSingular('Your notes, tasks and status')}
        aria-current=${isSelected}
        @click=${() => Events.trigger('people/sidebar/chat/open', id)}
      >
        ${drawFace(user, { showPresence: true, isDecorative: true })}
        <span class="main">
          <strong><bdi class="clip">${user.getDisplayName()}</bdi></strong>
          <span class="small clip"
            >${user.isEarlyAdopter() ? `${i18n.getSingular('Early adopter')} · ` : ''}${status}</span
          >
        </span>
        <i class="icon-note when-wide"></i>
      </button>
    </footer>`;
  }
}
