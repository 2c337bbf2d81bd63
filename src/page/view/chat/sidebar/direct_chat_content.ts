/*
 * Shows the chat with one person and the tasks exchanged with them, one tab at a time. The header,
 * the chat and the task pane are child views, and their requests to add a task arrive here. Tab
 * changes go through #select, which stores the choice, redraws the tabs, shows or hides the chat,
 * gives the task pane its new exchange and then tells the listeners. The first render takes that
 * path as well; later ones just redraw the template.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { View } from '../../../base/halvoran/view';
import { track } from '../../../base/tracking/tracking';
import { type Choice, tabs } from '../../../kit/tabs';
import type { User } from '../../../model/user';
import { signedInUser } from '../../common/signed_in';
import { followChat } from '../../discussion/rights';
import { Chat } from '../chat';
import type { ChatOptions } from '../history_view';
import type { Exchange } from '../tasks/periods';
import { PersonOverviewTasksContent } from '../tasks/tasks_content';
import { PersonOverviewControls } from './direct_chat_header';

export type ViewType = 'discussion' | Exchange;

export interface PersonOptions extends ChatOptions {
  /** The other one of the chat; the user in their own notes. */
  person: User;
}

interface PersonOverviewEvents {
  'event:tabSelected': [viewType: ViewType];
  'event:toggleArchivedTasks': [];
}

const viewTypeKey = 'peopleViewType';

/** One person: the chat with them, and the tasks that went either way. */
export class PersonOverview extends View<PersonOverviewEvents> {
  readonly #chat: Chat;
  readonly #tasks: PersonOverviewTasksContent;
  #viewType: ViewType = 'discussion';
  /**
   * Set by the first render, which alone reads the stored tab. Without it a mere redraw would
   * select a tab and announce it again.
   */
  #hasBegun = false;

  constructor(private readonly options: PersonOptions & { forceChatTab: boolean }) {
    super();
    const { entityManager, model, person } = options;
    // Compared by identity: own notes are recognised when person is the very object the entity
    // manager holds as its user.
    const isSelf = person === entityManager.user;
    const redraw = (): void => this.requestRender();
    this.el.className = 'person-overview';
    this.addView('controls', new PersonOverviewControls(options))
      .render()
      .on('event:addTask', () => this.#addTask());
    this.#chat = this.addView(
      'chat',
      new Chat({ ...options, onAddTask: isSelf ? undefined : () => this.#addTask() }),
    ).render();
    this.#tasks = this.addView('tasks', new PersonOverviewTasksContent(options));
    this.#tasks.on('event:toggleArchivedTasks', () => this.trigger('event:toggleArchivedTasks'));
    this.#tasks.on('event:updateTasksCount', redraw);
    followChat(this, entityManager, model, redraw);
    this.listenTo(entityManager.getCollection('DISCUSSION_MESSAGE'), 'settled', redraw);
    this.listenTo(signedInUser(entityManager), 'change:discussions', redraw);
    track(isSelf ? 'people view [self]' : 'people view [other]');
  }

  override render(): this {
    if (this.#hasBegun) return super.render();
    this.#hasBegun = true;
    // A forced chat tab skips the stored value, and because #select writes what it shows, it also
    // replaces that value.
    const stored = this.options.forceChatTab ? null : this.options.entityManager.getStorage().get(viewTypeKey);
    // Storage may hold nothing or some other text, so just the two task values pass: 'sent' stays
    // 'sent', null becomes 'discussion'.
    this.#select(stored === 'received' || stored === 'sent' ? stored : 'discussion');
    return this;
  }

  showChat(): void {
    if (this.#viewType !== 'discussion') this.#select('discussion');
    this.#chat.focus();
  }

  protected override template(): TemplateResult {
    const { entityManager, model, person } = this.options;
    const isSelf = person === entityManager.user;
    const { counts } = this.#tasks;
    const choices: Choice<ViewType>[] = [
      { id: 'discussion', label: isSelf ? i18n.getSingular('Notes') : i18n.getSingular('Chat') },
      { id: 'received', icon: 'inbox', label: i18n.getSingular('Tasks Received'), count: counts.received },
      { id: 'sent', icon: 'sent', label: i18n.getSingular('Tasks Sent'), count: counts.sent },
    ];
    // The mark on the tabs is for messages that arrive while the chat itself is out of view.
    const isUnread = this.#viewType !== 'discussion' && model.hasUnreadMessages(entityManager);
    return html`${this.slot('controls')}
      <div class="person-sheet people-sheet">
        <div class="tabs-wrapper ${isUnread ? 'show-unseen-indicator' : ''}">
          ${tabs(choices, this.#viewType, (id) => this.#select(id), person.getDisplayName())}
        </div>
        ${this.slot('chat')}${this.slot('tasks')}
      </div>`;
  }

  #select(viewType: ViewType): void {
    // Set before the redraw, because the template reads it for the active tab and the unread mark.
    this.#viewType = viewType;
    this.options.entityManager.getStorage().set(viewTypeKey, viewType);
    super.render();
    this.#chat.setShown(viewType === 'discussion');
    this.#tasks.updateContent(viewType === 'discussion' ? undefined : viewType);
    this.trigger('event:tabSelected', viewType);
  }

  #addTask(): void {
    // The new task is one the user sends, so that list has to be up before the inline field is
    // drawn. If it is already up, nothing is stored or announced again.
    if (this.#viewType !== 'sent') this.#select('sent');
    this.#tasks.renderInlineAddTaskAtStart();
  }
}
