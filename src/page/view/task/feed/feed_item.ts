/*
 * Draws one record of a task's or a board's history and lets people react to it, or answer, edit
 * or delete the comment it stands for. A comment is looked up in the task by the id the record
 * carries, so its text and files are current when drawn; other records get a sentence and perhaps
 * a cover picture. Text goes through a converter that may answer late, and its last result is kept
 * between drawings. The editor and the reply box are child views, 'input' and 'reply'; opening one
 * remembers the focus and a shared closing method gives it back.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { isRecord } from '../../../../shared/json';
import type { AttachmentEntry, CommentEntry } from '../../../../shared/protocol/fields/entries';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { isPictureAddress } from '../../../../shared/pictures';
import { Alert } from '../../../base/alert/alert';
import { getFormattedDateShort } from '../../../base/date/util';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { getFeedItemText } from '../../../base/i18n/feed_item_text';
import { writtenText } from '../../../base/text/entity_names';
import { rememberFocus } from '../../../base/overlay/focus';
import { drawHtml } from '../../../base/text/draw_html';
import { getHTMLOfHistory } from '../../../base/text/entity_html';
import { sendWebEvent } from '../../../base/tracking/web_analytics';
import { wordAdded } from '../../../model/attachments';
import type { Task } from '../../../model/task';
import type { TaskFeedItem } from '../../../model/task_feed_item';
import { User } from '../../../model/user';
import type { ShellEntityManager } from '../../app/contracts';
import { drawFace, followPeople } from '../../avatar/face_template';
import { CommentInputView } from '../../comment/comment_input';
import {
  type CommentPlaceholder,
  handBackEdit,
  mayDeleteComment,
  removeComment,
  showGlimpse,
  showWrittenText,
} from '../../comment/comments';
import { attachEventHandlers } from '../../common/entity_links';
import { drawTool } from '../../common/tool_button';
import { openEmojiPicker } from '../../emoji/emoji_picker';
import { drawAttachment } from '../../entity/attachments/list_item';
import { Input } from '../../input/input';
import { drawReactions, type ReactionOptions } from '../../reaction/reaction';
import { addReaction } from '../../reaction/reactions';
import { drawName } from '../component/field';
import { drawSayCongrats } from '../component/say_congrats_button';
import { TaskContext } from '../context';

export interface FeedItemOptions {
  entityManager: ShellEntityManager;
  model: TaskFeedItem;
  /** None for a record of the board itself. */
  task?: Task | undefined;
  /** The record only stands in for the service's: nobody can react to it. */
  placeholder?: boolean;
  /** False offers to answer a comment right under it. */
  hideReply?: boolean;
  showCommentSuccessConfirmation?: boolean;
  /** Marks the face beside a comment, where other records stand around it. */
  showAvatarSpeechBubbles?: boolean;
  /** Only the first lines of a comment are seen. */
  isGlimpse?: boolean;
  /** Of the task's files; the host draws the record again when they have come. */
  thumbnails?: { get(attachmentId: string): string | undefined };
}

export interface FeedItemEvents {
  'click-say-congrats': [];
  'event:inline-edit-shown': [el: HTMLElement];
  'event:inputInlineChange': [];
  'comment:add': [placeholder: CommentPlaceholder];
}

const maxNameLength = 100;
const confirmationMs = 1000;

/** One record of a history: who did what and when, a comment with its files, and the reactions to it. */
export class FeedItem extends View<FeedItemEvents> {
  readonly #options: FeedItemOptions;
  readonly #context: TaskContext | undefined;
  #shown: { markup: string; html: string } | undefined;
  /** As it was when its editor was opened. */
  #edited: CommentEntry | undefined;
  #isPosted = false;
  #isCoverGone = false;
  #giveFocusBack: (() => void) | undefined;

  constructor(options: FeedItemOptions) {
    super();
    const { entityManager, model, task } = options;
    this.#options = { ...options };
    this.#context = task && TaskContext.of(entityManager, task);
    // The type becomes a class name: 'UPDATE_COMMENTS_ADD' gives 'update-comments-add'. A record
    // without a type adds none.
    this.el.className = `chat-comment feed-item ${model.get('type')?.toLowerCase().replaceAll('_', '-') ?? ''}`;
    attachEventHandlers(this.el);
    this.#context?.follow(this, () => this.#onChange());
    this.listenTo(model, 'change', () => this.requestRender());
    // Says whether a person matters to this record, as its author or because their id stands in
    // the text. The options are read when it is called, so it also holds after takeRecord.
    const isNamed = (id: string): boolean => {
      const { user, text } = this.#options.model.attributes;
      return user._id === id || (this.#comment?.text ?? text).includes(id);
    };
    // A plain redraw would not do: names in the text are already part of the converted HTML, which
    // has to be made again.
    followPeople(this, entityManager, () => this.#convertAgain(), isNamed);
    // Lets other code open the editor by the record's id, not the comment's. #startEditing itself
    // turns down what may not be edited.
    this.listenTo(Events, 'taskComment:startEdit', (id) => id === this.#options.model.id && this.#startEditing());
  }

  /** The service's record has come; an open editor stays. */
  takeRecord(model: TaskFeedItem): void {
    if (model === this.#options.model) return;
    // Only the model and the flag change, so the element and its child views live on, and
    // reactions open up if the rights allow them.
    Object.assign(this.#options, { model, placeholder: false });
    this.listenTo(model, 'change', () => this.requestRender());
    this.requestRender();
  }

  #onChange(): void {
    // True when the comment vanished while its editor was open. #edited still holds it, as the
    // lookup in the task finds nothing any more.
    if (this.#edited && !this.#comment) {
      // Has to come before #close, which removes the input view and clears #edited.
      handBackEdit(this.#options.entityManager, this.getView('input'), this.#edited);
      this.#close('input');
    }
    this.requestRender();
  }

  protected override template(): TemplateResult {
    const { model, showAvatarSpeechBubbles } = this.#options;
    const comment = this.#comment;
    const author = this.#author;
    const time = comment?.addedAt ?? model.get('createdAt');
    const onClick = (): void => void this.trigger('click-say-congrats');
    const congrats =
      this.#context && model.isTaskCompleted() && drawSayCongrats(this.#context, { showCongratulators: true, onClick });
    return html`<div class="chat-comment-avatar">
        ${drawFace(author, { size: 32, isDecorative: true })}${showAvatarSpeechBubbles && model.isComment() ? html`<span class="speech-bubble"><i class="icon-comment"></i></span>` : nothing}
      </div>
      <div class="chat-comment-body">
        <p class="chat-comment-header">
          ${drawName(author.getDisplayName() || i18n.getSingular('Unknown'), maxNameLength + 1)}<time datetime=${time}
            >${getFormattedDateShort(time)}</time
          >
        </p>
        ${model.isComment() ? this.#drawComment(comment) : this.#drawHappening()}${drawReactions(this.#reactions)}${congrats || nothing}
        ${this.slot('reply')}${this.#isPosted ? html`<p class="feed-posted" role="status">${i18n.getSingular('Posted succesfully.')}</p>` : nothing}
      </div>
      ${this.hasView('input') ? nothing : this.#drawTools(comment)}`;
  }

  /**
   * The id is in the record's data value. Gives undefined for other kinds of record, without a
   * task, and when the task no longer has the comment, so callers look it up again after a wait.
   */
  get #comment(): CommentEntry | undefined {
    const { model, task } = this.#options;
    const { value } = model.get('data');
    return model.isComment() && typeof value === 'string' ? task?.getComment(value) : undefined;
  }

  /** Somebody who is not known here is shown as the record remembers them. */
  get #author(): User {
    const { entityManager, model } = this.#options;
    const { _id, fullname = '', email = '', avatarUrl = null, avatarPalette = null } = model.get('user');
    return entityManager.getCollection('USER').get(_id) ?? new User({ _id, fullname, email, avatarUrl, avatarPalette });
  }

  get #reactions(): ReactionOptions {
    const { entityManager, model, placeholder } = this.#options;
    const right = 'taskFeedItem/update/reactions';
    const board = entityManager.getCollection('PROJECT').get(model.get('projectId'));
    // The board is asked only when there is no task context: a false from the context stands. A
    // board that is not known here counts as a refusal.
    const mayReact = this.#context?.can(right) ?? board?.checkPermission(`project/${right}`) ?? false;
    return { entityManager, model, hasUpdateReactionsPermission: mayReact && !placeholder };
  }

  #convertAgain(): void {
    // Emptying the markup makes the next drawing convert again, while the old HTML is kept and
    // stays on screen until the new one is ready.
    if (this.#shown) this.#shown = { ...this.#shown, markup: '' };
    this.requestRender();
  }

  /** Names in it may have to be fetched: until then the former text stays, and the newest wins. */
  #htmlOf(markup: string, convert: typeof showWrittenText): unknown {
    if (this.#shown?.markup !== markup) {
      // Each conversion gets its own object. If text A is followed by B before A is ready, A's
      // answer lands in the object that was dropped, and B's is the one drawn. The former HTML is
      // carried over to fill the wait.
      const shown = (this.#shown = { markup, html: this.#shown?.html ?? '' });
      // Tells an answer given during the call from one given later. An immediate answer is in
      // place before the return below, so it needs no further drawing.
      let isLate = false;
      convert(markup, this.#options.entityManager, (converted) => {
        shown.html = converted;
        if (isLate) this.requestRender();
      });
      isLate = true;
    }
    return drawHtml(this.#shown.html);
  }

  #drawHappening(): TemplateResult {
    const { model } = this.#options;
    const { value } = model.get('data');
    const cover = model.isCoverImage() && isRecord(value) ? value['largeUrl'] : undefined;
    // The address comes out of the record's data, so it must be a string and pass the picture
    // check before it becomes an image source; otherwise no picture is drawn.
    const url = typeof cover === 'string' && isPictureAddress(cover) ? cover : undefined;
    const onError = (): void => {
      this.#isCoverGone = true;
      this.requestRender();
    };
    const picture = this.#isCoverGone
      ? html`<p class="chat-comment-notice">${i18n.getSingular('This image has been deleted')}</p>`
      : url && html`<img class="feed-cover" src=${url} alt="" loading="lazy" @error=${onError} />`;
    const wordsOf = (text: string): string => writtenText(this.#options.entityManager, text);
    const markup = getFeedItemText(model.attributes, wordsOf) ?? model.get('text');
    return html`<p class="feed-text" dir="auto">${this.#htmlOf(markup, getHTMLOfHistory)}</p>
      ${picture}`;
  }

  #drawComment(comment: CommentEntry | undefined): TemplateResult {
    const { task, isGlimpse } = this.#options;
    if (!comment || !task)
      return html`<p class="chat-comment-notice">${i18n.getSingular('This discussion message has been deleted')}</p>`;
    // Files that the task no longer has drop out here. With three ids and two files found, count
    // is 3 and lost is 1, which brings up the notice about one deleted attachment.
    const files = comment.attachments.flatMap(({ attachmentId }) => task.getAttachment(attachmentId) ?? []);
    const count = comment.attachments.length;
    const lost = count - files.length;
    const text = comment.text
      ? html`<p class="chat-comment-content" dir="auto">
          ${this.#htmlOf(comment.text, isGlimpse ? showGlimpse : showWrittenText)}
        </p>`
      : html`<p class="feed-text">${wordAdded(count, files)}</p>`;
    const { entityManager } = this.#options;
    const drawFile = (attachment: AttachmentEntry): TemplateResult =>
      drawAttachment({
        entityManager,
        model: task,
        attachment,
        thumbnailUrl: this.#options.thumbnails?.get(attachment._id),
        canEdit: false,
        canDelete: false,
        showUploaderAndDate: false,
      });
    const deleted = i18n.getPlural('1 attachment has been deleted', '{{count}} attachments have been deleted', {
      count: lost,
    });
    const reply = this.hasView('reply') ? i18n.getSingular('Cancel reply') : i18n.getSingular('Reply');
    return html`${this.hasView('input') ? this.slot('input') : text}${files.map(drawFile)}
    ${lost ? html`<p class="chat-comment-notice">${deleted}</p>` : nothing}
    ${this.#canReply(comment) ? html`<button type="button" class="link feed-reply" @click=${() => this.#toggleReply()}>${reply}</button>` : nothing}`;
  }

  #drawTools(comment: CommentEntry | undefined): unknown {
    // The right is checked again when an emoji is picked, since it may have changed while the
    // picker was open.
    const react = (button: Element): unknown =>
      openEmojiPicker(
        button,
        (emoji) => this.#reactions.hasUpdateReactionsPermission && addReaction(this.#reactions, emoji),
      );
    const tools = [
      this.#reactions.hasUpdateReactionsPermission && drawTool('smile', i18n.getSingular('Add reaction'), react),
      comment &&
        this.#canEdit(comment) &&
        drawTool('edit', i18n.getSingular('Edit this comment'), () => this.#startEditing()),
      comment &&
        this.#canDelete(comment) &&
        drawTool('delete', i18n.getSingular('Delete this comment'), () => this.#askToDelete(comment)),
    ].map((tool) => tool || nothing);
    return tools.some((tool) => tool !== nothing) ? html`<div class="chat-comment-options">${tools}</div>` : nothing;
  }

  #canEdit({ addedBy }: CommentEntry): boolean {
    return addedBy === this.#context?.userId && this.#context.can('task/update/comments/add');
  }

  #canDelete(comment: CommentEntry): boolean {
    const { entityManager, task } = this.#options;
    // A comment without text whose files are all gone has nothing left to delete, so the tool is
    // not offered.
    const hasContent =
      comment.text !== '' || comment.attachments.some(({ attachmentId }) => task?.getAttachment(attachmentId));
    return task !== undefined && hasContent && mayDeleteComment(entityManager, task, comment);
  }

  #canReply(comment: CommentEntry): boolean {
    // Replying stays hidden unless the host passes false. It is also not offered on comments the
    // user may delete.
    const { hideReply = true } = this.#options;
    return !hideReply && !this.#canDelete(comment) && (this.#context?.can('task/update/comments/add') ?? false);
  }

  #startEditing(): void {
    const { entityManager, task } = this.#options;
    const comment = this.#comment;
    // The event from outside can name a record that is no comment, belongs to somebody else or is
    // already being edited; each of these ends here.
    if (!comment || !this.#canEdit(comment) || this.hasView('input')) return;
    // Taken before the input exists, because the input is told to focus itself.
    this.#giveFocusBack = rememberFocus(this.el);
    this.#edited = comment;
    const input = new Input({
      entityManager,
      model: task,
      initialText: comment.text,
      editedId: comment._id,
      placeholder: i18n.getSingular('Add comment'),
      isEditing: true,
      autoFocus: true,
      submitOnEnterKey: true,
      allowEmptyValue: true,
      onCancel: () => this.#close('input'),
      onSubmit: ({ text }) => {
        this.#close('input');
        const stored = this.#comment;
        // Nothing is written if the comment is gone, if the text equals the stored or the opening
        // one, or if neither text nor files would be left. Example: opened with 'a', changed
        // elsewhere to 'b', submitted still as 'a': the 'b' stays.
        if (!stored || text === stored.text || text === comment.text || (!text && !stored.attachments.length)) return;
        this.#context?.edit(
          new PatchBuilder().updateByObject('comments', { _id: stored._id }, 'text', text),
          'Edit Comment',
        );
      },
    });
    this.addView('input', input).render();
    // Draws at once rather than on request, so that the editor stands in the element when the
    // event is told.
    this.render();
    this.trigger('event:inline-edit-shown', this.el);
  }

  #close(id: 'input' | 'reply'): void {
    this.#giveFocusBack?.();
    // Closing a reply must not forget the comment under edit, as both boxes can be open together.
    if (id === 'input') this.#edited = undefined;
    this.removeView(id);
    this.requestRender();
  }

  #askToDelete({ attachments }: CommentEntry): void {
    const { entityManager, task } = this.#options;
    const message = attachments.length
      ? i18n.getSingular('Deleting this comment and its attachments is permanent and cannot be undone.')
      : i18n.getSingular('Deleting this comment is permanent and cannot be undone.');
    Alert.deleteConfirm({ entityType: i18n.getSingular('comment'), message }, (isConfirmed) => {
      // Looked up again after the question, as the comment can disappear while the dialog is open.
      const comment = this.#comment;
      if (!isConfirmed || !comment || !task) return;
      removeComment(entityManager, task, comment, { withAttachments: true });
      sendWebEvent('Task', 'Delete Comment');
    });
  }

  #toggleReply(): void {
    const { entityManager, task, showCommentSuccessConfirmation = false } = this.#options;
    const open = this.getView('reply');
    if (open instanceof CommentInputView) open.composer.discard();
    if (!task || open) return this.#close('reply');
    this.#giveFocusBack = rememberFocus(this.el);
    const onChange = (): void => void this.trigger('event:inputInlineChange');
    const options = {
      entityManager,
      model: task,
      initialMention: this.#author,
      draftId: this.#comment?._id,
      autoFocus: true,
      sidebar: true,
      onChange,
    };
    const reply = this.addView('reply', new CommentInputView(options)).render();
    // It is told just before the comment is written.
    reply.on('comment:add', (placeholder) =>
      queueMicrotask(() => {
        // Set before #close, so the redraw that it requests shows the notice. The timer below
        // takes it down again after confirmationMs, 1000 ms.
        this.#isPosted = showCommentSuccessConfirmation;
        this.#close('reply');
        this.trigger('comment:add', placeholder);
        this.after(confirmationMs, () => {
          this.#isPosted = false;
          this.requestRender();
        });
      }),
    );
    this.render();
  }
}
