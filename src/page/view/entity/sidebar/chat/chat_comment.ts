/*
 * Draws one chat comment with its author, text, files, reactions and tools, and handles editing,
 * reacting and deleting in place. Changed comments of the entity arrive in #onChangeComments,
 * which takes over the new record or removes the view; other news, such as changed rights or
 * people, leads to a redraw. render brings the converted text and the grouping up to date before
 * the template is drawn. Rights are asked when the tools are drawn and again when an action is
 * carried out, since they can change in between.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../../shared/i18n/current';
import type { AttachmentEntry, CommentEntry } from '../../../../../shared/protocol/fields/entries';
import { Alert } from '../../../../base/alert/alert';
import { createMomentFast, getFormattedDateShort } from '../../../../base/date/util';
import { Events } from '../../../../base/halvoran/events';
import { View } from '../../../../base/halvoran/view';
import { rememberFocus } from '../../../../base/overlay/focus';
import { drawHtml } from '../../../../base/text/draw_html';
import type { EntityFinder } from '../../../../base/text/entity_names';
import { drawFace, followPeople } from '../../../avatar/face_template';
import {
  editComment,
  handBackEdit,
  mayDeleteComment,
  mayEditComment,
  removeComment,
  showWrittenText,
} from '../../../comment/comments';
import { attachEventHandlers } from '../../../common/entity_links';
import { drawTool } from '../../../common/tool_button';
import { openEmojiPicker } from '../../../emoji/emoji_picker';
import { Input } from '../../../input/input';
import { badgeOf } from '../../../input/pending_rows';
import { drawReactions, type ReactionOptions } from '../../../reaction/reaction';
import { addReaction } from '../../../reaction/reactions';
import { drawAttachmentLink } from '../../attachments/list_item';
import { followItem, followRights, type Item, mayUpdate } from '../../item';

export interface ChatCommentOptions {
  entityManager: EntityFinder;
  model: Item;
  /** One of the model's, or a record that stands for an attachment which was added without a comment. */
  comment: CommentEntry;
  /** Among which its neighbours are looked for, in the order of time; all of the model's when not given. */
  localComments?: readonly CommentEntry[] | undefined;
}

/**
 * Without a neighbour the first comparison fails, so the date of b is read only when there is one.
 * The calendar day counts, not the distance: 23:50 and 00:10 are apart.
 */
const belongTogether = (a: CommentEntry, b: CommentEntry | undefined): boolean =>
  a.addedBy === b?.addedBy && createMomentFast(a.addedAt).isSame(createMomentFast(b.addedAt), 'day');

/** One comment with its files and reactions. It follows the entity by itself, and removes itself when the comment is deleted. */
export class ChatComment extends View {
  comment: CommentEntry;
  /** Its place among the comments that one person wrote on one day, one after the other. */
  isGrouped: 'child' | 'parent' | undefined;
  readonly #entityManager: EntityFinder;
  readonly #model: Item;
  /** Of the neighbours that were stored then, those that are not any more count as gone. */
  #neighbours: { all: readonly CommentEntry[]; storedIds: ReadonlySet<string> } | undefined;
  /**
   * Whether the model's comments held this record at the last look. It stays false for a record
   * that stands for an attachment, which therefore can't be edited, deleted or reacted to, and
   * isn't taken for deleted when it is missing from the model.
   */
  #isStored: boolean;
  /**
   * The text that was last converted, with its result. render compares the text to see whether a
   * new conversion is due.
   */
  #shown: { text: string; html: string } | undefined;
  #giveFocusBack: (() => void) | undefined;

  constructor({ entityManager, model, comment, localComments }: ChatCommentOptions) {
    super();
    this.#entityManager = entityManager;
    this.#model = model;
    this.comment = comment;
    // Needs this.comment to be set already, as the stored record is looked up by its id.
    this.#isStored = this.#findStored() !== undefined;
    this.el.className = 'chat-comment';
    this.el.dataset['id'] = comment._id;
    if (localComments) this.updateLocalComments(localComments);
    attachEventHandlers(this.el);
    followItem(this, model, ['comments'], () => this.#onChangeComments());
    // A comment without files shows nothing of this list and needs no redraw.
    followItem(this, model, ['attachments'], () => this.comment.attachments.length && this.requestRender());
    followRights(this, entityManager, model, () => this.requestRender());
    this.listenTo(Events, 'day:changed', () => this.requestRender());
    // The event goes to all comment views; only the one with the matching id opens its input.
    this.listenTo(Events, 'paperComment:startEdit', (id) => id === comment._id && this.startEditing());
    // Somebody matters here as the author, as one who reacted, or when their id occurs in the raw
    // text. It reads this.comment at each call, so it also holds for a record that was taken over
    // later.
    const isNamed = (id: string): boolean =>
      [this.comment, ...(this.comment.reactions ?? [])].some(({ addedBy }) => addedBy === id) ||
      this.comment.text.includes(id);
    // Converts even though the text is the same: render would keep the old HTML, and with it a
    // name that is out of date.
    const redraw = (): void => {
      this.#convert(this.comment.text);
      this.requestRender();
    };
    followPeople(this, entityManager, redraw, isNamed);
  }

  override render(): this {
    const { text, reactions } = this.comment;
    if (this.#shown?.text !== text) this.#convert(text);
    this.el.classList.toggle('has-reactions', Boolean(reactions?.length));
    this.toggleIsGroupedClass();
    return super.render();
  }

  /**
   * Takes note of which ids are stored at this moment, so that #listed can later tell a deleted
   * neighbour from one that was never stored. It doesn't redraw; the marks change with the next
   * render or toggleIsGroupedClass.
   */
  updateLocalComments(all: readonly CommentEntry[]): void {
    this.#neighbours = { all, storedIds: this.#storedIds() };
  }

  toggleIsGroupedClass(): void {
    const list = this.#listed();
    const at = list.findIndex(({ _id }) => _id === this.comment._id);
    // Without the check of at, a comment missing from the list (at = -1) would be compared with
    // the first one, at index 0.
    const isWith = (index: number): boolean => at >= 0 && belongTogether(this.comment, list[index]);
    // The predecessor is asked first, so in a run of three the marks are parent, child, child. A
    // comment without a fitting neighbour gets none.
    this.isGrouped = isWith(at - 1) ? 'child' : isWith(at + 1) ? 'parent' : undefined;
    this.el.classList.toggle('is-grouped-child', this.isGrouped === 'child');
    this.el.classList.toggle('is-grouped-parent', this.isGrouped === 'parent');
  }

  canReact(): boolean {
    return this.#isStored && mayUpdate(this.#entityManager, this.#model);
  }

  canEdit(): boolean {
    return this.#isStored && mayEditComment(this.#entityManager, this.#model, this.comment);
  }

  canDelete(): boolean {
    return this.#isStored && mayDeleteComment(this.#entityManager, this.#model, this.comment);
  }

  startEditing(): void {
    // A second start while the input is open changes nothing, which keeps what has been typed.
    if (!this.canEdit() || this.hasView('input')) return;
    // Has to come before the input is made and drawn, because that takes the focus for itself.
    this.#giveFocusBack = rememberFocus(this.el);
    const input = new Input({
      entityManager: this.#entityManager,
      model: this.#model,
      initialText: this.comment.text,
      editedId: this.comment._id,
      isEditing: true,
      autoFocus: true,
      submitOnEnterKey: true,
      allowEmptyValue: true,
      onCancel: () => this.#endEditing(),
      onSubmit: ({ text }) => {
        // Closes the input first, so the comment is shown again whether or not the edit may still
        // be written. The right is asked anew because it can be lost while somebody types.
        this.#endEditing();
        if (this.canEdit()) editComment(this.#entityManager, this.#model, this.comment, text);
      },
    });
    // The second render puts the input into its slot and hides the text and the tools, which
    // depend on hasView('input').
    this.addView('input', input).render();
    this.render();
  }

  protected override template(): TemplateResult {
    const { addedAt, addedBy, attachments } = this.comment;
    const author = this.#entityManager.getCollection('USER').get(addedBy);
    const unknown = i18n.getSingular('Unknown');
    const isEditing = this.hasView('input');
    // Ids that the model can't resolve drop out here, and the difference in length is the number
    // of deleted files: three ids with two found give a count of 1.
    const found = attachments.flatMap(({ attachmentId }) => this.#model.getAttachment(attachmentId) ?? []);
    const count = attachments.length - found.length;
    return html`<div class="chat-comment-avatar">
        ${author ? drawFace(author, { size: 32, isDecorative: true }) : html`<span class="avatar"><i class="icon-user"></i></span>`}
      </div>
      <div class="chat-comment-body">
        <p class="chat-comment-header">
          <bdi title=${author?.get('fullname') || unknown}>${author?.getFirstName() || unknown}</bdi>
          <time datetime=${addedAt} title=${getFormattedDateShort(addedAt)}
            >${i18n.formatDate(createMomentFast(addedAt), 'HH:mm')}</time
          >
        </p>
        ${this.slot('input')}
        ${isEditing || !this.#shown?.html ? nothing : html`<p class="chat-comment-content" dir="auto">${drawHtml(this.#shown.html)}</p>`}
        ${
          count
            ? html`<p class="chat-comment-notice">
                ${i18n.getPlural('1 attachment has been deleted', '{{count}} attachments have been deleted', { count })}
              </p>`
            : nothing
        }
        ${found.map((entry) => this.#drawFile(entry))}${drawReactions(this.#reactions())}
      </div>
      ${isEditing ? nothing : this.#drawTools()}`;
  }

  #drawFile(entry: AttachmentEntry): TemplateResult {
    const content = html`<span class="file-badge">${badgeOf(entry)}</span
      ><span class="attachment-details"
        ><bdi class="attachment-name clip" title=${entry.filename}>${entry.filename}</bdi
        ><span class="attachment-byline">${getFormattedDateShort(entry.addedAt)}</span></span
      >`;
    return html`<div class="attachments-list-item has-link">${drawAttachmentLink(this.#model, entry, content)}</div>`;
  }

  #drawTools(): unknown {
    // The picker can still be open when the view is removed or the right is lost, so both are
    // checked at the moment an emoji is chosen.
    const react = (button: Element): unknown =>
      openEmojiPicker(button, (emoji) => this.isRemoved || (this.canReact() && addReaction(this.#reactions(), emoji)));
    const tools = [
      this.canReact() && drawTool('smile', i18n.getSingular('Add reaction'), react),
      this.canEdit() && drawTool('edit', i18n.getSingular('Edit this message'), () => this.startEditing()),
      this.canDelete() && drawTool('delete', i18n.getSingular('Delete this comment'), () => this.#askToDelete()),
    ].filter(Boolean);
    return tools.length ? html`<div class="chat-comment-options">${tools}</div>` : nothing;
  }

  #reactions(): ReactionOptions {
    return {
      entityManager: this.#entityManager,
      model: this.#model,
      updateSubEntity: { attribute: 'comments', entityId: this.comment._id },
      hasUpdateReactionsPermission: this.canReact(),
    };
  }

  /**
   * Keeps the former HTML until the new one arrives, so the comment doesn't go blank in between.
   * Each call has its own record: a late answer for an older text writes into a record that #shown
   * no longer points to, and can't overwrite the newer one.
   */
  #convert(text: string): void {
    const shown = { text, html: this.#shown?.html ?? '' };
    // An answer that comes during the call needs no redraw, as the caller goes on to render or
    // asks for it itself. Only one that comes after the call has to request it.
    let isLate = false;
    this.#shown = shown;
    showWrittenText(text, this.#entityManager, (converted) => {
      shown.html = converted;
      if (isLate) this.requestRender();
    });
    isLate = true;
  }

  #findStored(): CommentEntry | undefined {
    return this.#model.attributes.comments.find(({ _id }) => _id === this.comment._id);
  }

  #storedIds(): Set<string> {
    return new Set(this.#model.attributes.comments.map(({ _id }) => _id));
  }

  /**
   * A neighbour is left out once it was stored and is not any more. If a, b and c were stored and
   * b is deleted, a and c remain; a record that stands for an attachment was never stored and
   * stays in the list.
   */
  #listed(): readonly CommentEntry[] {
    if (!this.#neighbours) return this.#model.attributes.comments;
    const { all, storedIds } = this.#neighbours;
    const now = this.#storedIds();
    // Adds the ids stored now, so that a neighbour which is stored only later also counts as gone
    // when it is deleted.
    this.#neighbours.storedIds = new Set([...storedIds, ...now]);
    return all.filter(({ _id }) => now.has(_id) || !storedIds.has(_id));
  }

  #onChangeComments(): void {
    const stored = this.#findStored();
    // Only a record that was stored before can have been deleted; one that never was just stays.
    if (!stored && this.#isStored) {
      // Comes before the removal, while the input with the unsaved text still belongs to this
      // view.
      handBackEdit(this.#entityManager, this.getView('input'), this.comment);
      return this.remove();
    }
    // A record that turns up among the stored ones only now gains its tools with the redraw.
    this.#isStored = stored !== undefined;
    this.comment = stored ?? this.comment;
    this.requestRender();
  }

  #endEditing(): void {
    // The focus is given back while the input still exists; removing a focused element would leave
    // the focus on the body of the page.
    this.#giveFocusBack?.();
    this.removeView('input');
    this.render();
  }

  #askToDelete(): void {
    if (!this.canDelete()) return;
    Alert.deleteConfirm({ entityType: i18n.getSingular('message') }, (isConfirmed) => {
      // Somebody else may have deleted the comment while the question was open; then nothing is
      // left to remove.
      if (isConfirmed && this.#findStored()) removeComment(this.#entityManager, this.#model, this.comment);
    });
  }
}
