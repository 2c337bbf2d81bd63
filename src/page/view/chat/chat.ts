import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { NativeNotification } from '../../base/notification/native_notification';
import { makeDropZone } from '../../kit/drop_zone';
import { followFaces } from '../avatar/face_template';
import { kindLabel, kindOf, openBoard } from '../board/kinds';
import { signedInUser } from '../common/signed_in';
import { canEditMembers, canWrite, followChat } from '../discussion/rights';
import { EntityFiles } from '../entity/attachments/files';
import { drawProgress } from '../input/pending_rows';
import { ChatControls } from './chat_controls';
import { boardIcons, drawChatFace } from './chat_face_template';
import { DiscussionInput } from './chat_input';
import { ChatName, renameChat } from './chat_name';
import { ChatVideoMeetingInfo } from './chat_video_meeting_info';
import { Edit } from './edit';
import { drawChatTools } from './header_tools';
import { type ChatOptions, HistoryView } from './history_view';
import { groupOptions } from './popover/group_options_popover';

export interface ChatWindowOptions extends ChatOptions {
  /** Offered by the input where a task can be sent to the other person. */
  onAddTask?: (() => void) | undefined;
}

/** One chat: its head, its messages and the input. That of two people has no head: the person's stands above it. */
export class Chat extends View<{ 'event:open': [discussionId: string] }> {
  readonly #history: HistoryView;
  readonly #input: DiscussionInput;
  readonly #files: EntityFiles;
  readonly #name = this.addView('name', new ChatName());

  constructor(private readonly options: ChatWindowOptions) {
    super();
    const { entityManager, model, onAddTask } = options;
    const redraw = (): void => this.requestRender();
    this.el.className = 'chat-window';
    const history = (this.#history = this.addView('history', new HistoryView(options)).render());
    const controls = this.addView('controls', new ChatControls(options)).render();
    controls.on('search', (text) => text === history.history.search || history.history.start(text));
    controls.on('editMembers', () => this.#edit());
    this.addView('meeting', new ChatVideoMeetingInfo(options)).render();
    this.#input = this.addView(
      'input',
      new DiscussionInput({
        entityManager,
        model,
        onAddTask,
        draftId: model.id,
        onSent: () => history.showNewest(),
        onEditPreviousMessage: () => history.editPreviousMessage(),
      }),
    ).render();

    this.#files = EntityFiles.of(entityManager, model);
    this.listenTo(this.#files, 'progress', redraw);
    history.el.dataset['dropText'] = i18n.getSingular('Drop files here to attach them to this chat');
    this.own(
      makeDropZone(history.el, {
        onFiles: (files) => this.#files.addFiles(files),
        mayDrop: () => canWrite(entityManager, model),
      }),
    );

    this.#name.on('save', (name) => renameChat(entityManager, model, name));
    this.#name.on('toggle', redraw);
    followChat(this, entityManager, model, redraw);
    followFaces(this, entityManager, redraw);
    this.listenTo(signedInUser(entityManager), 'change:discussions', redraw);
    this.listenTo(Events, 'abilities:changed', redraw);
  }

  /** A chat that waits behind something else keeps what is being written, and marks nothing as read. */
  setShown(isShown: boolean): void {
    this.el.classList.toggle('is-behind', !isShown);
    this.#history.readState.setShown(isShown);
  }

  focus(): void {
    this.#input.input.focus();
  }

  protected override template(): TemplateResult {
    const { progress } = this.#files;
    return html`<div class="chat-front" ?inert=${this.hasView('edit-discussion')}>
        ${this.options.model.isOneToOneDiscussion() ? nothing : this.#drawHeader()}
        <div class="discussion-body people-sheet">
          ${this.slot('controls')}${NativeNotification.IsSupported() && NativeNotification.PermissionRequired() ? this.#drawBanner() : nothing}
          ${this.slot('meeting')}${this.slot('history')}${progress === undefined ? nothing : drawProgress(progress)}${this.slot('input')}
        </div>
      </div>
      ${this.slot('edit-discussion')}`;
  }

  #drawHeader(): TemplateResult {
    const { entityManager, model } = this.options;
    const { name } = model.getDiscussionName(entityManager);
    const board = model.getParent(entityManager);
    return html`<header role="none" class="chat-header">
      ${drawChatFace(entityManager, model)}
      <div class="titles">
        ${model.isGroupDiscussion() ? this.#name.show(name, model.get('name')) : html`<h2 class="clip" title=${name}><bdi>${name}</bdi></h2>`}
        ${
          board
            ? html`<button type="button" class="link small chat-board" @click=${() => openBoard(board)}>
                <i class="icon-${boardIcons[kindOf(board)]}"></i>${kindLabel(kindOf(board))}
              </button>`
            : nothing
        }
      </div>
      ${this.#name.isOpen ? nothing : drawChatTools(entityManager, model, () => groupOptions(entityManager, model, () => this.#edit()))}
    </header>`;
  }

  #drawBanner(): TemplateResult {
    const redraw = (): void => this.requestRender();
    return html`<div class="banner" id="native-notifications">
      <i class="icon-notifications"></i>
      <p>${i18n.getSingular('Hear of new messages while you work elsewhere.')}</p>
      <button type="button" class="btn small" @click=${() => void NativeNotification.RequestPermission(redraw, redraw)}>
        ${i18n.getSingular('Turn on')}
      </button>
    </div>`;
  }

  #edit(): void {
    const { entityManager, model } = this.options;
    if (!canEditMembers(entityManager, model))
      return Alert.warn(i18n.getSingular("You don't have permission to edit this chat"));
    const edit = this.replaceView('edit-discussion', new Edit({ entityManager, model })).render();
    const end = (): void => {
      this.removeView('edit-discussion');
      this.render();
      this.#history.readState.setShown(true);
      this.focus();
    };
    edit.on('view:closed', end);
    edit.on('event:open', (id) => {
      end();
      this.trigger('event:open', id);
    });
    this.#history.readState.setShown(false);
    this.render();
  }
}
