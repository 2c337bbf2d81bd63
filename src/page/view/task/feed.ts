import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { slot } from '../../base/halvoran/slot';
import { singularMarkup } from '../../base/i18n/markup';
import { EndMark } from '../../kit/end_mark';
import { RowList } from '../../kit/row_list';
import { motionMs } from '../../kit/slide';
import { CommentInputView } from '../comment/comment_input';
import { drawNoComments } from '../comment/comments';
import { drawRetry, drawSpinner } from '../common/states';
import { Thumbnails } from '../entity/attachments/thumbnails';
import { TaskField } from './component/field';
import type { TaskContext } from './context';
import { FeedItem } from './feed/feed_item';
import { drawFoldLine, type FoldLine, foldMinorRuns } from './feed/feed_type_group';
import { type FeedFilter, type FeedRow, TaskHistory } from './feed/task_history';

export interface FeedOptions {
  feedFilter: FeedFilter;
  /** Reads like a chat and scrolls by itself: the newest last, the comment field below. Otherwise both stand first. */
  sidebar?: boolean;
  onFeedCommentChange?: () => void;
}

/** What one person writes within this time stands under one name. */
const sameBreathMs = 5 * 60_000;

const shakeMs = 400;
const flashMs = 1000;

const isSameBreath = ({ record, time }: FeedRow, before: FeedRow | FoldLine | undefined): boolean =>
  before !== undefined &&
  'record' in before &&
  before.record.get('user')._id === record.get('user')._id &&
  before.record.isComment() === record.isComment() &&
  Math.abs(Date.parse(time) - Date.parse(before.time)) < sameBreathMs;

/** The comments or the whole history of a task, fetched page by page as one reads on. */
export class Feed extends TaskField {
  readonly #options: FeedOptions;
  readonly #history: TaskHistory;
  readonly #items = new Map<string, FeedItem>();
  readonly #unfolded = new Set<string>();
  readonly #lines = new RowList<FeedRow | FoldLine>(
    ({ key }) => key,
    (line) =>
      'record' in line ? html`${slot(this.#items.get(line.key)?.el)}` : drawFoldLine(line, () => this.#toggleRun(line)),
  );
  /** Lies at the old end of the list: once it is seen, the next page is wanted. */
  readonly #end = new EndMark(this, () => this.#history.state === 'idle' && this.#history.loadPage(), 0);
  readonly #input: CommentInputView | undefined;
  readonly #thumbnails: Thumbnails;
  #isWarning = false;

  constructor(context: TaskContext, options: FeedOptions) {
    super(context, `task-feed ${options.sidebar ? 'newest-last' : ''}`);
    this.#options = options;
    this.#history = new TaskHistory(this, context, options.feedFilter);
    this.#thumbnails = this.#followThumbnails();

    if (options.feedFilter === 'comments' && !context.isTemplate) this.#input = this.#addInput();
  }

  override render(): this {
    super.render();
    this.#end.watch(this.#history.hasMore);
    return this;
  }

  focus(): void {
    this.#input?.focus();
  }

  hasPendingComment(): boolean {
    return this.#input?.hasPendingComment() ?? false;
  }

  hasPendingAttachments(): boolean {
    return this.#input?.hasPendingAttachments() ?? false;
  }

  warnOfPendingComment(): void {
    this.#isWarning = true;
    this.render();
    this.el.querySelector('.feed-comment-area')?.scrollIntoView({ block: 'nearest' });
    const translate = ['0', '-6px', '6px', '-4px', '4px', '0'];
    this.el.querySelector('.feed-warning')?.animate({ translate }, motionMs(shakeMs));
  }

  protected override template(): TemplateResult {
    const { sidebar } = this.#options;
    const { rows } = this.#history;
    this.#showRows(sidebar ? rows : rows.toReversed());
    const end = html`${slot(this.#end.el)}${this.#drawState(rows.length)}`;
    const list = html`<div class="feed-scroller">
      <div class="feed-list">${sidebar ? end : nothing}${slot(this.#lines.el)}${sidebar ? nothing : end}</div>
    </div>`;
    const okIcon = html`<i class="icon-send" role="img" aria-label=${i18n.getSingular('Send')}></i>`;
    const warning = html`<p class="feed-warning" role="alert">
      ${i18n.getSingular('Your comment was not sent.')}<br />${singularMarkup('Press "{{okIcon}}" to submit it.', { okIcon })}
    </p>`;
    const field =
      this.#input &&
      html`<div class="feed-comment-area">${this.#isWarning ? warning : nothing}${this.slot('input')}</div>`;
    return sidebar ? html`${list}${field}` : html`${field}${list}`;
  }

  /** The service has the picture of a new file once it has written the comment's record. */
  #followThumbnails(): Thumbnails {
    const { entityManager, task } = this.context;
    const requestRender = (): void => this.#items.forEach((item) => item.requestRender());
    const thumbnails = new Thumbnails({ own: (end) => this.own(end), requestRender }, entityManager, task);
    const load = (): void => thumbnails.load(task.get('attachments'));
    this.listenTo(entityManager.getCollection('TASK_FEED_ITEM'), 'settled', ({ added }) => {
      if (added.some((record) => record.isComment() && record.get('taskId') === task.id)) load();
    });
    load();
    return thumbnails;
  }

  #addInput(): CommentInputView {
    const { entityManager, task, userId } = this.context;
    const { sidebar, onFeedCommentChange } = this.#options;
    const onChange = (): void => {
      if (this.#isWarning) this.requestRender();
      this.#isWarning = false;
      onFeedCommentChange?.();
    };
    const options = {
      entityManager,
      model: task,
      allowAttachments: true,
      draftId: task.id,
      sidebar,
      onChange,
    };
    const input = this.hold('input', new CommentInputView(options));
    input.composer.takeDropsOn(this.el);
    input.on('comment:add', ({ _id }) => {
      onChange();
      this.after(0, () => this.#reveal(`comment-${_id}`));
    });
    input.on('event:editPreviousComment', () => {
      const isOwn = ({ record }: FeedRow): boolean =>
        task.getComment(String(record.get('data').value))?.addedBy === userId;
      const row = this.#history.rows.findLast(isOwn);
      if (row) Events.trigger('taskComment:startEdit', row.record.id);
    });
    return input;
  }

  /** A row that had to be scrolled to lights up, so that the eye finds it. */
  #reveal(key: string): void {
    const el = this.#items.get(key)?.el;
    if (!el) return;
    const { top } = el.getBoundingClientRect();
    el.scrollIntoView({ block: 'nearest' });
    if (Math.abs(el.getBoundingClientRect().top - top) < 1) return;
    el.animate({ backgroundColor: 'var(--accent-soft)', offset: 0 }, flashMs);
  }

  #showRows(rows: readonly FeedRow[]): void {
    const lines = foldMinorRuns(rows, this.#unfolded);
    for (const [index, line] of lines.entries()) {
      if (!('record' in line)) continue;
      const item = this.#items.get(line.key) ?? this.#addItem(line);
      item.takeRecord(line.record);
      item.el.classList.toggle('is-grouped-child', isSameBreath(line, lines[index - 1]));
    }
    this.#lines.show(lines);
  }

  #addItem({ key, record: model, isPlaceholder: placeholder }: FeedRow): FeedItem {
    const { entityManager, task } = this.context;
    const { sidebar, feedFilter } = this.#options;
    const showAvatarSpeechBubbles = !sidebar && feedFilter === 'all';
    const options = { entityManager, task, model, placeholder, showAvatarSpeechBubbles, thumbnails: this.#thumbnails };
    const item = this.hold(key, new FeedItem(options));
    item.on('event:inline-edit-shown', (el) => el.scrollIntoView({ block: 'nearest' }));
    this.#items.set(key, item);
    return item;
  }

  #toggleRun({ runKeys, isOpen }: FoldLine): void {
    for (const key of runKeys) {
      if (isOpen) this.#unfolded.delete(key);
      else this.#unfolded.add(key);
    }
    this.render();
  }

  #drawState(count: number): unknown {
    const { state, hasMore } = this.#history;
    const isOfComments = this.#options.feedFilter === 'comments';
    if (state === 'failed') {
      const text = isOfComments
        ? i18n.getSingular('Reactions to comments could not be loaded.')
        : i18n.getSingular('The activity could not be loaded.');
      const notice = html`<p class="feed-state failed" role="status">
        ${text} ${drawRetry(() => this.#history.loadPage(), 'link')}
      </p>`;
      if (count || !isOfComments) return notice;
    }
    // The task holds all its comments itself: that there are none is known without the service.
    if (isOfComments && !count) {
      const { entityManager, task } = this.context;
      return drawNoComments(entityManager, task, i18n.getSingular('Comment on this task'));
    }
    if (state === 'loading') return html`<p class="feed-state">${drawSpinner('small')}</p>`;
    return count || hasMore
      ? nothing
      : html`<p class="feed-state">${i18n.getSingular('There has been no activity on this task')}</p>`;
  }
}
