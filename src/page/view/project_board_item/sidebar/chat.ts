/*
 * Shows the comments of one element as a scrolling list that starts with the newest page and grows
 * backwards. `#since` is the lower bound of what is drawn: moving it to an earlier time and
 * rendering again is how older comments appear. `render` first brings the comment views in line
 * with the shown comments, then draws the template that holds their slots, then adjusts the scroll
 * position. `#isAtEnd` decides whether that position follows the newest comment, and it has to be
 * current before each render.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../../shared/i18n/current';
import type { CommentEntry } from '../../../../shared/protocol/fields/entries';
import { createMomentFast, getFormattedDateDiscussionHeader } from '../../../base/date/util';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import type { ProjectBoardItem } from '../../../model/project_board_item';
import type { ShellEntityManager } from '../../app/contracts';
import { CommentInputView } from '../../comment/comment_input';
import { ChatComment } from '../../entity/sidebar/chat/chat_comment';

interface Options {
  entityManager: ShellEntityManager;
  model: ProjectBoardItem;
  autoFocus?: boolean;
}

const pageSize = 30;
/** So near to an end of the list counts as being there, in pixels. */
const nearEnd = 40;
const dayOf = ({ addedAt }: CommentEntry): string => createMomentFast(addedAt).format('YYYY-MM-DD');

/** The comments of a whiteboard element, day by day, over the field for a new one. Older ones come as one scrolls up. */
export class SidebarChat extends View {
  /** The time of the oldest comment that is drawn. */
  #since: string;
  #isAtEnd = true;
  #isStarted = false;

  constructor(private readonly options: Options) {
    super();
    const { entityManager, model, autoFocus } = options;
    if (!entityManager) throw new Error('entityManager is required');
    this.el.className = 'element-comments';
    // With 45 comments, `at(-30)` is index 15, so 15 to 44 are shown and 15 older ones wait. The
    // bound stays put when comments are added, so the list grows past 30.
    this.#since = this.#comments.at(-pageSize)?.addedAt ?? '';
    const field = { entityManager, model, autoFocus, allowAttachments: true, cacheComment: true, sidebar: true };
    const input = this.addView('input', new CommentInputView(field)).render();
    input.composer.takeDropsOn(this.el);
    // Whoever writes a comment is taken to the end by the next render, even after scrolling up.
    input.on('comment:add', () => (this.#isAtEnd = true));
    input.on('event:editPreviousComment', () => {
      // The list is sorted by time, so the last match is the newest comment of this user.
      const own = this.#comments.findLast(({ addedBy }) => addedBy === entityManager.user?.id);
      if (own) Events.trigger('paperComment:startEdit', own._id);
    });
    this.listenTo(model, 'change:comments', () => this.requestRender());
  }

  override render(): this {
    const { entityManager, model } = this.options;
    const shown = this.#shown;
    const ids = new Set(shown.map(({ _id }) => `chat-comment-${_id}`));
    // Views of comments that are gone are removed before the others are made or reused.
    for (const id of this.getViews('comments').keys()) if (!ids.has(id)) this.removeView(id, 'comments');
    for (const comment of shown) {
      const id = `chat-comment-${comment._id}`;
      const held = this.getView(id, 'comments');
      const isThere = held instanceof ChatComment && !held.isRemoved;
      const view = isThere
        ? held
        : this.replaceView(id, new ChatComment({ entityManager, model, comment }), 'comments').render();
      // Held views get the new list too, since a comment beside them may have come or gone.
      view.updateLocalComments(shown);
      view.toggleIsGroupedClass();
    }
    // Comes after the loop, because the template asks for a slot of each shown comment.
    super.render();
    this.#keepAtEnd();
    // The observer is set up once, after the first draw, when the elements it watches exist.
    if (this.#isStarted) return this;
    this.#isStarted = true;
    // Texts are filled in late, and the field grows.
    const sizes = new ResizeObserver(() => this.#keepAtEnd());
    for (const el of this.el.querySelectorAll('.comment-history, .comment-list')) sizes.observe(el);
    this.own(() => sizes.disconnect());
    return this;
  }

  protected override template(): TemplateResult {
    const shown = this.#shown;
    const type = this.options.model.getFriendlyTypeName().toLowerCase();
    const drawComment = (comment: CommentEntry, index: number): TemplateResult => {
      // Undefined for the first comment, which therefore gets a day heading in any case.
      const before = shown[index - 1];
      const day = html`<p class="day"><span>${getFormattedDateDiscussionHeader(comment.addedAt)}</span></p>`;
      return html`${before && dayOf(before) === dayOf(comment) ? nothing : day}
      ${this.slot(`chat-comment-${comment._id}`, 'comments')}`;
    };
    return html`<div
        class="comment-history"
        role="log"
        tabindex="0"
        aria-label=${i18n.getSingular('Comments')}
        @scroll=${() => this.#onScroll()}
      >
        <div class="comment-list">${repeat(shown, ({ _id }) => _id, drawComment)}</div>
        <div class="empty" ?hidden=${shown.length > 0}>
          <i class="icon-comment"></i>
          <p>${i18n.getSingular('Nobody has commented on this {{type}} yet.', { type })}</p>
        </div>
      </div>
      ${this.slot('input')}`;
  }

  get #comments(): CommentEntry[] {
    // `toSorted` makes a new array and leaves the one in the model as it is.
    return this.options.model.get('comments').toSorted((a, b) => Date.parse(a.addedAt) - Date.parse(b.addedAt));
  }

  get #shown(): CommentEntry[] {
    return this.#comments.filter(({ addedAt }) => addedAt >= this.#since);
  }

  get #history(): Element | null {
    return this.el.querySelector('.comment-history');
  }

  #keepAtEnd(): void {
    const history = this.#history;
    if (history && this.#isAtEnd) history.scrollTop = history.scrollHeight;
    // A list too short to scroll could not ask for older comments, so they are fetched here.
    // `#showOlder` renders and so comes back to this line, until the list overflows or nothing
    // older is left. A box without height is passed over; otherwise 0 <= 0 would draw the whole
    // history.
    if (history?.clientHeight && history.scrollHeight <= history.clientHeight) this.#showOlder();
  }

  #onScroll(): void {
    const history = this.#history;
    if (!history) return;
    const fromEnd = history.scrollHeight - history.scrollTop;
    // Set before `#showOlder`, whose render would otherwise jump to the end on an outdated value.
    // With a height of 1000, a position of 20 and a box of 400, `fromEnd` is 980, and 580 is not
    // near the end. If older comments make the height 1600, the position becomes 620 and the same
    // comment stays in view.
    this.#isAtEnd = fromEnd - history.clientHeight < nearEnd;
    // What was being read stays in its place.
    if (history.scrollTop < nearEnd && this.#showOlder()) history.scrollTop = history.scrollHeight - fromEnd;
  }

  #showOlder(): boolean {
    const older = this.#comments.filter(({ addedAt }) => addedAt < this.#since);
    if (!older.length) return false;
    // Takes the newest 30 of the older comments, as the constructor does with all of them.
    this.#since = older.at(-pageSize)?.addedAt ?? '';
    this.render();
    return true;
  }
}
