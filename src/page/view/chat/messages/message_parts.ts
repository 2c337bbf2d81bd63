/*
 * Supplies the pieces from which the messages of one discussion are drawn, and watches what can
 * make them outdated. Changes to messages, rights, people, thumbnails or the open board end in the
 * redraw callback, with an id where one message is enough; the host then calls the draw methods
 * again. Two pieces of state link these calls: the set of drawn messages with files, which tells
 * what pictures to load and redraw, and the one open editor, which takes the place of its
 * message's text and tools.
 */
import { html, nothing } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { Events } from '../../../base/halvoran/events';
import { slot } from '../../../base/halvoran/slot';
import type { View } from '../../../base/halvoran/view';
import { rememberFocus } from '../../../base/overlay/focus';
import { highlightMatches } from '../../../base/search/util';
import { drawHtml } from '../../../base/text/draw_html';
import { getHTMLFromHalvoranXML } from '../../../base/text/entity_html';
import type { Discussion } from '../../../model/discussion';
import type { DiscussionMessage } from '../../../model/discussion_message';
import type { User } from '../../../model/user';
import type { ContentRecord, ShellEntityManager } from '../../app/contracts';
import { makeAttachmentsDraggable } from '../../attachment/attachment_drag';
import { showWrittenText } from '../../comment/comments';
import { attachEventHandlers } from '../../common/entity_links';
import { drawTool } from '../../common/tool_button';
import { canEditMessage, canReact, followChat } from '../../discussion/rights';
import { openEmojiPicker } from '../../emoji/emoji_picker';
import { Thumbnails } from '../../entity/attachments/thumbnails';
import { Input } from '../../input/input';
import { drawReactions } from '../../reaction/reaction';
import { addReaction, toggleReaction } from '../../reaction/reactions';
import { askToDeleteMessage, editMessage } from '../send';
import { canDragAttachment, type DragPlace, followDragPlace } from '../util';
import { drawMessageAttachments, filesOfMessage } from './chat_message_attachments';
import { drawCreateEntity, makeMessagesDraggable } from './chat_message_create_entity';
import { MessageTexts } from './message_text';

export interface MessagePartsOptions {
  entityManager: ShellEntityManager;
  discussion: Discussion;
  currentAppContent?: ContentRecord | undefined;
  /** These parts of a message have changed; without one, those of any. */
  redraw: (messageId?: string) => void;
  /** The editor of a message has been asked for. */
  onEdit?: (messageId: string) => void;
}

/**
 * A vote is an ordinary reaction with exactly this emoji: drawTools looks for it among the
 * reactions, and the button toggles it.
 */
const vote = '\u{1F44D}';

/**
 * What messages are made of, in chats and in the pulse: text or editor, files, reactions and tools. One for all the messages of a
 * list: it listens for them and tells its host what to draw again.
 */
export class MessageParts {
  /**
   * One object shared by the drag listeners, followDragPlace and the drawing, so that all of them
   * see the same open board. Replacing it would leave the listeners with the old one.
   */
  readonly #place: DragPlace;
  readonly #texts: MessageTexts;
  readonly #thumbnails: Thumbnails;
  /** The drawn ones that have files. */
  readonly #withFiles = new Set<DiscussionMessage>();
  /**
   * Set means that drawText gives the editor's slot for this message and drawTools gives nothing.
   */
  #editing: { message: DiscussionMessage; input: Input; giveFocusBack: () => void } | undefined;
  /**
   * True from the first request until the deferred load runs; requests in between are covered by
   * that load.
   */
  #arePicturesAsked = false;

  constructor(
    private readonly host: View,
    private readonly options: MessagePartsOptions,
  ) {
    const { entityManager, discussion, currentAppContent, redraw } = options;
    this.#place = { entityManager, currentAppContent };
    this.#texts = new MessageTexts(
      host,
      entityManager,
      (markup, message, done) =>
        (message.isTypeUser() ? showWrittenText : getHTMLFromHalvoranXML)(markup, entityManager, done),
      (message) => redraw(message?.id),
    );
    const redrawFiles = (): void => this.#withFiles.forEach(({ id }) => redraw(id));
    this.#thumbnails = new Thumbnails(
      { own: (end) => host.own(end), requestRender: redrawFiles },
      entityManager,
      discussion,
    );
    attachEventHandlers(host.el);
    host.own(makeMessagesDraggable(host.el, this.#place));
    host.own(makeAttachmentsDraggable(host.el));
    followDragPlace(host, this.#place, () => redraw());
    // The last known right. It decides on tools and reactions of every message, so all are redrawn
    // when it flips, and only those with files otherwise.
    let mayReact = this.canReact;
    followChat(host, entityManager, discussion, () => {
      // Also when the service has stored a file: only then it has a picture of it.
      this.#askForPictures();
      redrawFiles();
      if (mayReact !== this.canReact) redraw();
      mayReact = this.canReact;
    });
    const messages = entityManager.getCollection('DISCUSSION_MESSAGE');
    // The collection is not limited to this discussion, hence the check of discussionId. If the
    // message being edited is removed, its editor closes without saving.
    host.listenTo(messages, 'settled', ({ changed, removed }) => {
      for (const message of changed) if (message.get('discussionId') === discussion.id) redraw(message.id);
      for (const message of removed) this.#withFiles.delete(message);
      if (this.#editing && removed.includes(this.#editing.message)) this.#endEditing();
    });
    host.listenTo(Events, 'app:network', (state) => state === 'online' && this.#askForPictures());
  }

  get canReact(): boolean {
    return canReact(this.options.entityManager, this.options.discussion);
  }

  get editedId(): string | undefined {
    return this.#editing?.message.id;
  }

  findAuthor(message: DiscussionMessage): User | undefined {
    return this.options.entityManager.getCollection('USER').get(message.get('createdBy'));
  }

  drawText(message: DiscussionMessage, search?: string): unknown {
    // The editor's own element is put in, so a redraw of the message does not lose what has been
    // typed.
    if (this.#editing?.message === message) return slot(this.#editing.input.el);
    const shown = highlightMatches(this.#texts.get(message), search);
    return html`<p class="discussion-message-content" dir="auto">${drawHtml(shown)}</p>`;
  }

  drawFiles(message: DiscussionMessage): unknown {
    const { entityManager, discussion, redraw } = this.options;
    if (!message.get('data').attachmentIds?.length) return nothing;
    // Only the first drawing of a message asks. Asking before the message is in the set does no
    // harm, since the load is deferred and reads the set when it runs.
    if (!this.#withFiles.has(message)) this.#askForPictures();
    this.#withFiles.add(message);
    return drawMessageAttachments({
      entityManager,
      discussion,
      message,
      thumbnails: this.#thumbnails,
      isDraggable: canDragAttachment(this.#place),
      redraw: () => redraw(message.id),
    });
  }

  drawReactions(model: DiscussionMessage): unknown {
    return drawReactions({
      entityManager: this.options.entityManager,
      model,
      hasUpdateReactionsPermission: this.canReact,
    });
  }

  /** Drag handle, vote, emoji, and for one's own messages edit and delete. */
  drawTools(model: DiscussionMessage): unknown {
    const { entityManager, discussion } = this.options;
    if (this.#editing?.message === model) return nothing;
    const place = { entityManager, model };
    // Looks for the signed-in user's own vote. Whoever has voted keeps the button even after
    // losing the right to react.
    const hasVoted = model
      .get('reactions')
      .some(({ addedBy, emoji }) => addedBy === entityManager.user?.id && emoji === vote);
    // Right and message are checked again when an emoji is picked, as both may have changed while
    // the picker was open.
    const react = (button: Element): unknown =>
      openEmojiPicker(button, (emoji) => this.canReact && !model.isDeleted() && addReaction(place, emoji));
    const isOwn = canEditMessage(entityManager, model);
    const tools = [
      !discussion.isPulse() && drawCreateEntity(model, this.#place),
      (this.canReact || hasVoted) &&
        drawTool('vote', i18n.getSingular('Vote'), () => toggleReaction(place, vote), {
          isPressed: hasVoted,
          className: 'small toggle-vote',
        }),
      this.canReact && drawTool('smile', i18n.getSingular('Add reaction'), react),
      isOwn && drawTool('edit', i18n.getSingular('Edit this message'), () => this.startEditing(model)),
      isOwn &&
        drawTool('delete', i18n.getSingular('Delete this message'), () => askToDeleteMessage(entityManager, model)),
    ];
    // Tools that do not apply are false; if all are, not even the empty wrapper is drawn.
    return tools.some(Boolean)
      ? html`<div class="message-tools">${tools.map((tool) => tool || nothing)}</div>`
      : nothing;
  }

  /** One at a time: an editor that is open elsewhere saves what it holds. */
  startEditing(message: DiscussionMessage): void {
    // Does nothing without the right to edit, or if this message is already in the editor, so a
    // second click keeps the text typed so far.
    const { entityManager, discussion, redraw, onEdit } = this.options;
    if (!canEditMessage(entityManager, message) || this.#editing?.message === message) return;
    // If this submit has already reached the callback below, editing has ended there and the next
    // call returns at once; if not, that call closes the old editor.
    this.#editing?.input.onSubmit();
    this.#endEditing();
    const input = new Input({
      entityManager,
      model: discussion,
      initialText: message.get('text'),
      editedId: message.id,
      placeholder: discussion.getPlaceholderText(entityManager),
      isEditing: true,
      autoFocus: true,
      submitOnEnterKey: true,
      allowEmptyValue: true,
      onCancel: () => this.#endEditing(),
      // Closes the editor before the text is sent. The message comes from the closure, because
      // #editing is already empty by then.
      onSubmit: ({ text }) => {
        this.#endEditing();
        editMessage(entityManager, message, text);
      },
    });
    // Has to be set before the redraw, as drawText finds the slot through it. The focus is
    // remembered here, before the editor is rendered and takes it.
    this.#editing = { message, input, giveFocusBack: rememberFocus(input.el) };
    // Asked for first: the editor takes the focus once it stands in the page.
    redraw(message.id);
    this.host.addView('message-editor', input).render();
    onEdit?.(message.id);
  }

  #endEditing(): void {
    const editing = this.#editing;
    if (!editing) return;
    // Emptied first: a further call made by the steps below finds nothing to do, and the redraw at
    // the end draws the text instead of the slot.
    this.#editing = undefined;
    editing.giveFocusBack();
    this.host.removeView('message-editor');
    this.options.redraw(editing.message.id);
  }

  /** Once for all that are drawn together. */
  #askForPictures(): void {
    if (this.#arePicturesAsked) return;
    this.#arePicturesAsked = true;
    // Ten messages drawn in one pass lead to one load with the files of all ten. The flag falls
    // before the load, so a request made from then on starts a new round.
    this.host.after(0, () => {
      this.#arePicturesAsked = false;
      const { discussion } = this.options;
      this.#thumbnails.load([...this.#withFiles].flatMap((message) => filesOfMessage(discussion, message)));
    });
  }
}
