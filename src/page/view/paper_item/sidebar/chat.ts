import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../../shared/i18n/current';
import type { CommentEntry } from '../../../../shared/protocol/fields/entries';
import { localDayOf } from '../../../base/date/today';
import { getFormattedDateDiscussionHeader } from '../../../base/date/util';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import type { ShellEntityManager } from '../../app/contracts';
import { CommentInputView } from '../../comment/comment_input';
import { drawNoComments } from '../../comment/comments';
import { followItem, type Item, kindOf } from '../../entity/item';
import { ChatComment } from '../../entity/sidebar/chat/chat_comment';
import { type Cursor, findStart, listEntries, pageBefore } from './timeline';

interface Context {
  entityManager: ShellEntityManager;
  model: Item;
}

const namespace = 'chat-comments';
/** Pixels from an end of the list that count as being there. */
const reach = 40;

const dayOf = ({ addedAt }: CommentEntry): string => localDayOf(addedAt);

/** The comments and files of an item by day, the newest at the end, and the field for the next one. */
export class CommentsTab extends View {
  readonly #context: Context;
  #entries: readonly CommentEntry[] = [];
  #cursor: Cursor | undefined;
  #isAtEnd = true;
  #lastTop = 0;

  constructor({ entityManager, model }: Context) {
    super();
    this.#context = { entityManager, model };
    this.el.className = 'item-comments';
    this.#entries = this.#read();
    this.#cursor = pageBefore(this.#entries, this.#entries.length);
    followItem(this, model, ['comments', 'attachments'], () => this.requestRender());

    const options = { entityManager, model, allowAttachments: true, draftId: model.id, sidebar: true };
    const input = this.addView('input', new CommentInputView(options)).render();
    this.focus = () => input.focus();
    input.composer.takeDropsOn(this.el);
    input.on('comment:add', () => (this.#isAtEnd = true));
    input.on('event:editPreviousComment', () => {
      const own = model.attributes.comments.findLast(({ addedBy }) => addedBy === entityManager.user?.id);
      if (own) Events.trigger('paperComment:startEdit', own._id);
    });

    // Texts and pictures fill in late, and the field grows: the newest stays in sight.
    const observer = new ResizeObserver(() => this.#isAtEnd && this.#goToEnd());
    this.#observe = (el) => observer.observe(el);
    this.own(() => observer.disconnect());
  }

  readonly focus: () => void;
  readonly #observe: (el: Element) => void;

  override render(): this {
    const all = this.#read();
    const shown = all.slice(findStart(all, this.#cursor));
    const ids = new Set(shown.map(({ _id }) => _id));
    this.#entries = all;
    for (const [id, view] of this.getViews(namespace))
      if (!ids.has(id) || view.isRemoved) this.removeView(id, namespace);
    for (const comment of shown) {
      const held = this.getView(comment._id, namespace);
      const view = held ?? this.addView(comment._id, new ChatComment({ ...this.#context, comment }), namespace);
      if (view instanceof ChatComment) view.updateLocalComments(shown);
      view.render();
    }
    super.render();
    for (const el of this.el.querySelectorAll('.chat-history, .chat-comments-list')) this.#observe(el);
    return this;
  }

  protected override template(): TemplateResult {
    const start = findStart(this.#entries, this.#cursor);
    const shown = this.#entries.slice(start);
    const drawEntry = (entry: CommentEntry, index: number): TemplateResult => {
      const before = shown[index - 1];
      const beginsDay = !before || dayOf(before) !== dayOf(entry);
      return html`${beginsDay ? html`<h3 class="comment-date-marker">${getFormattedDateDiscussionHeader(entry.addedAt)}</h3>` : nothing}${this.slot(entry._id, namespace)}`;
    };
    const { entityManager, model } = this.#context;
    const chat = model.getFriendlyTypeName().toLowerCase();
    return html`<div class="chat-history" tabindex="0" @scroll=${() => this.#onScroll()}>
        <div class="chat-comments-list" role="log" aria-label=${i18n.getSingular('Comments')}>
          ${
            start
              ? html`<button type="button" class="btn btn-quiet small older" @click=${() => this.#showOlder()}>
                  ${i18n.getSingular('Show older comments')}
                </button>`
              : nothing
          }
          ${repeat(shown, ({ _id }) => _id, drawEntry)}
        </div>
        ${
          shown.length
            ? nothing
            : drawNoComments(entityManager, model, i18n.getSingular('Comment on this {{chat}}', { chat }))
        }
      </div>
      ${this.slot('input')}`;
  }

  get #history(): Element | null {
    return this.el.querySelector('.chat-history');
  }

  #read(): CommentEntry[] {
    const { model } = this.#context;
    const { comments, attachments } = model.attributes;
    // The file of a whiteboard element is the element itself: listed here, it could be deleted from under it.
    return listEntries(comments, kindOf(model) === 'PROJECT_BOARD_ITEM' ? [] : attachments);
  }

  /** Kept at once: whoever moves up before the scrolling is told has moved up all the same. */
  #goToEnd(): void {
    const history = this.#history;
    if (!history) return;
    history.scrollTop = history.scrollHeight;
    this.#lastTop = history.scrollTop;
  }

  #onScroll(): void {
    const { scrollTop = 0, scrollHeight = 0, clientHeight = 0 } = this.#history ?? {};
    // Told a frame late: what has filled in meanwhile is no reason to leave the end, only a move upwards is.
    const hasMovedUp = scrollTop < this.#lastTop;
    this.#isAtEnd = scrollHeight - scrollTop - clientHeight < reach || (this.#isAtEnd && !hasMovedUp);
    this.#lastTop = scrollTop;
    if (scrollTop < reach && !this.#isAtEnd) this.#showOlder();
  }

  /** What is in sight stays where it is. */
  #showOlder(): void {
    const [history, start] = [this.#history, findStart(this.#entries, this.#cursor)];
    if (!history || !start) return;
    const fromEnd = history.scrollHeight - history.scrollTop;
    this.#cursor = pageBefore(this.#entries, start);
    this.render();
    history.scrollTop = history.scrollHeight - fromEnd;
  }
}
