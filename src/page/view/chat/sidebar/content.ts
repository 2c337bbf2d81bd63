/*
 * Decides what stands beside the list for a selected chat: the chat itself, the overview of a
 * person, a notice that the contact is hidden, or one that the chat was not found. Each time chats
 * or users settle in the store it decides again and compares the result with the former one, so
 * that it swaps the view or closes the sidebar just when something relevant has changed. It also
 * supplies the dialog for a new chat, which ends by handing the id of the chat to the sidebar.
 */
import { html, type TemplateResult } from 'lit-html';
import { Events } from '../../../base/halvoran/events';
import { type SubView, View } from '../../../base/halvoran/view';
import type { EntityStore } from '../../../collection/entities';
import type { Discussion } from '../../../model/discussion';
import type { ContentRecord } from '../../app/contracts';
import { signedInUser } from '../../common/signed_in';
import { getOrCreateDirectChat } from '../../discussion/chats';
import { Chat } from '../chat';
import { Edit } from '../edit';
import { ChatNotFound } from '../error/chat_not_found';
import { ContactIsHidden } from '../error/contact_is_hidden';
import type { PeopleSidebar } from '../sidebar';
import { PersonOverview } from './direct_chat_content';
import type { ChatTours } from './tours';

export interface PeopleContentOptions {
  sidebar: PeopleSidebar;
  discussionId: string;
  forceChatTab: boolean;
  currentAppContent: ContentRecord | undefined;
  getTours: () => ChatTours | undefined;
}

type Shown = 'chat' | 'person' | 'hidden' | 'missing';

/**
 * The order matters: a chat that is absent or does not belong in the sidebar is missing whatever
 * its members are, and a group is shown without looking at contacts. Without a contact, a direct
 * chat still shows the person if it is one's own or one has begun it.
 */
function findShown(store: EntityStore, chat: Discussion | undefined): Shown {
  if (!chat?.isChatSidebarChat(store)) return 'missing';
  if (!chat.isOneToOneDiscussion()) return 'chat';
  const other = chat.getOtherMember(store);
  if (!other) return 'missing';
  const contact = store.user?.getContact(other.id);
  if (contact) return contact.hidden ? 'hidden' : 'person';
  // The service makes the other one a contact once it has heard of the chat.
  return other === store.user || chat.get('createdBy') === store.user?.id ? 'person' : 'missing';
}

/** What stands beside the list for the selected chat. It closes the sidebar when that chat goes, is closed, or its person is hidden. */
export class PeopleContent extends View {
  #state: { shown: Shown; chat: Discussion | undefined; isOpen: boolean } | undefined;
  #currentAppContent: ContentRecord | undefined;

  constructor(private readonly options: PeopleContentOptions) {
    super();
    const { entityManager: store } = options.sidebar;
    const user = signedInUser(store);
    this.el.className = 'people-content';
    this.#currentAppContent = options.currentAppContent;
    // The personal chat may not exist yet. It is made before the first render, which would
    // otherwise report it as missing.
    if (options.discussionId === user.getPersonalDiscussionId()) getOrCreateDirectChat(store, user.id);
    this.listenTo(Events, 'app/content/updated', (content) => (this.#currentAppContent = content));
    this.listenTo(store.getCollection('DISCUSSION'), 'settled', () => this.requestRender());
    this.listenTo(store.getCollection('USER'), 'settled', () => this.requestRender());
  }

  /** It is asked for again. */
  enter(forceChatTab: boolean): void {
    const shown = this.getView('shown');
    // Without the force the person's open tab stays as it is.
    if (shown instanceof PersonOverview && forceChatTab) shown.showChat();
    else if (shown instanceof Chat) shown.focus();
  }

  override render(): this {
    const { sidebar, discussionId } = this.options;
    const store = sidebar.entityManager;
    const chat = store.getCollection('DISCUSSION').get(discussionId);
    const former = this.#state;
    const shown = findShown(store, chat);
    const isOpen = chat?.isOpen(store) ?? false;
    // Stored before any return below, so that one change is acted on once. If the contact gets
    // hidden and the user refuses to leave a sketch, the next render compares hidden with hidden,
    // does not ask again and keeps the chat on screen.
    this.#state = { shown, chat, isOpen };
    // Needs a chat that was open at the last render and has a closing time now, so one that was
    // closed when selected does not shut the sidebar.
    const wasClosedNow = former?.isOpen && !isOpen && store.user?.getDiscussionClosedAt(discussionId);
    const wasEndedNow = wasClosedNow || (former?.shown === 'person' && shown === 'hidden');
    const hasGone = former?.chat && !chat;
    // A chat that has left the store can not be kept for a sketch, so here nobody is asked.
    if (hasGone) sidebar.closeSidebarWithoutCondition();
    else if (wasEndedNow) sidebar.closeSidebar();
    if (hasGone || wasEndedNow) return this;
    // Settling is frequent; the same result for the same chat keeps the view with its state.
    if (former?.shown === shown && former.chat === chat) return this;
    const view = this.replaceView('shown', this.#make(shown, chat));
    super.render();
    view.render();
    return this;
  }

  protected override template(): TemplateResult {
    return html`${this.slot('shown')}`;
  }

  #make(shown: Shown, model: Discussion | undefined): SubView {
    const { sidebar, forceChatTab, getTours } = this.options;
    const { entityManager } = sidebar;
    // Clears the tab of the former view; the overview sets it again by its event.
    sidebar.personTab = undefined;
    if (!model || shown === 'missing') return new ChatNotFound();
    const options = { entityManager, model, currentAppContent: this.#currentAppContent };
    // Left empty for a group, which then gets the plain chat below.
    const person = shown === 'chat' ? undefined : model.getOtherMember(entityManager);
    if (!person) return new Chat(options).on('event:open', (id) => sidebar.selectDiscussion(id));
    if (shown === 'hidden') return new ContactIsHidden({ entityManager, model: person });
    return new PersonOverview({ ...options, person, forceChatTab })
      .on('event:tabSelected', (viewType) => {
        sidebar.personTab = viewType;
        // The sidebar must know the new tab before the tours look at it.
        getTours()?.onTab();
      })
      .on('event:toggleArchivedTasks', () => getTours()?.onToggleArchivedTasks());
  }
}

export function makeAddDiscussion(sidebar: PeopleSidebar): SubView {
  const { entityManager } = sidebar;
  // Runs once the dialog has a chat, new or found. The times are written before the selection, so
  // that the list can place the chat when it opens.
  const open = (id: string): void => {
    const chat = entityManager.getCollection('DISCUSSION').get(id);
    const user = signedInUser(entityManager);
    const personId = chat?.isOneToOneDiscussion() ? chat.getOtherMember(entityManager)?.id : undefined;
    // Also in the chat's own entry: without one it would not be listed before the first message.
    user.setDiscussionLastInteractedAt(entityManager, id);
    // Skipped for a group and for a person who is not a contact yet, as there is no entry to
    // update.
    if (personId && user.getContact(personId)) user.updateContactLastInteractedAt(entityManager, personId);
    // Forces the chat tab, since whoever has just begun a chat wants to write.
    sidebar.selectDiscussion(id, true);
  };
  return new Edit({ entityManager }).on('view:closed', () => sidebar.closeSidebar()).on('event:open', open);
}
