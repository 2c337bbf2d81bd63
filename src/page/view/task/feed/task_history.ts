import type { PagedAnswer } from '../../../../shared/protocol/routes';
import { Events } from '../../../base/halvoran/events';
import type { View } from '../../../base/halvoran/view';
import { TaskFeedItem } from '../../../model/task_feed_item';
import type { TaskContext } from '../context';

export type FeedFilter = 'comments' | 'all';

/** A record of the service, or one that stands in for a comment until that has come. */
export interface FeedRow {
  /** Stays when the record takes the placeholder's place. */
  readonly key: string;
  record: TaskFeedItem;
  isPlaceholder: boolean;
  /** Together they give its place, which it keeps from when it was first seen. */
  readonly time: string;
  readonly turn: number;
}

const patienceMs = 20_000;
/** How many of the task's comments are shown while the first page is on its way. */
const firstComments = 25;

const keyOf = (record: TaskFeedItem): string =>
  record.isComment() ? `comment-${String(record.get('data').value)}` : record.id;

/** What is known of one task's history: the pages so far, the records that arrived since, and its comments that have none here. */
export class TaskHistory {
  state: 'idle' | 'loading' | 'failed' = 'loading';
  hasMore = true;
  readonly #rows = new Map<string, FeedRow>();
  /** The last record of the last page. */
  #oldest: TaskFeedItem | undefined;
  #newestTime = '';
  #turns = 0;
  #isAsking = false;
  /** What was shown after a failure stays while the first page is asked for again. */
  #hasFailed = false;
  #endPatience: (() => void) | undefined;

  constructor(
    private readonly host: Pick<View, 'listenTo' | 'own' | 'after' | 'requestRender'>,
    private readonly context: TaskContext,
    private readonly filter: FeedFilter,
  ) {
    const { entityManager, task } = context;
    this.#takeComments(false);
    host.listenTo(task, 'change:comments', () => this.#takeComments(true));
    host.listenTo(task, 'change:persisted', () => this.#oldest || this.loadPage());
    host.listenTo(entityManager.getCollection('TASK_FEED_ITEM'), 'settled', ({ added, origin }) => {
      const records = origin === 'load' ? [] : added.filter((record) => record.get('taskId') === task.id);
      if (!records.length) return;
      for (const record of records) this.#take(record, true);
      // So the service can be reached again.
      if (this.state === 'failed') this.loadPage();
      host.requestRender();
    });
    host.listenTo(Events, 'app:network', (state) => state === 'online' && this.state === 'failed' && this.loadPage());
    this.loadPage();
  }

  /** The oldest first. Comments from before the pages so far wait for their page, unless that can't be had. */
  get rows(): FeedRow[] {
    const all = [...this.#rows.values()].sort((a, b) =>
      a.time === b.time ? a.turn - b.turn : a.time < b.time ? -1 : 1,
    );
    if (!this.hasMore || this.state === 'failed') return all;
    if (!this.#oldest) return this.#hasFailed ? all : all.slice(-firstComments);
    const since = this.#oldest.get('createdAt');
    return all.filter(({ isPlaceholder, time }) => !isPlaceholder || time >= since);
  }

  /** One request at a time, and none for a task that the service does not know yet. */
  loadPage(): void {
    const { host } = this;
    const { entityManager, task } = this.context;
    if (this.#isAsking || !this.hasMore) return;
    this.#enter('loading');
    this.#endPatience = host.after(patienceMs, () => this.#enter('failed'));
    if (!task.isPersisted()) return;
    this.#isAsking = true;
    const query = {
      taskId: task.id,
      ...(this.#oldest && { lt: this.#oldest.id }),
      ...(this.filter === 'comments' && { filter: 'comments' }),
    };
    const request = entityManager.getAPI().getTaskFeedItems(query, ({ status, body, aborted }) => {
      this.#isAsking = false;
      if (aborted) return;
      if (status === 200 && body) this.#takePage(body);
      else console.warn('API Error: couldnt get task feed items');
      this.#enter(status === 200 && body ? 'idle' : 'failed');
    });
    host.own(() => request.abort());
  }

  #enter(state: TaskHistory['state']): void {
    this.#endPatience?.();
    this.state = state;
    this.#hasFailed ||= state === 'failed';
    this.host.requestRender();
  }

  #takePage({ taskFeedItems = [], users = [], more = false }: Partial<PagedAnswer>): void {
    const { entityManager } = this.context;
    entityManager.loadEntities({ data: { taskFeedItems, users } });
    const records = taskFeedItems.flatMap(({ _id }) => entityManager.getCollection('TASK_FEED_ITEM').get(_id) ?? []);
    for (const record of records) this.#take(record, false);
    this.#oldest = records.at(-1) ?? this.#oldest;
    // The same request again would give the same empty page.
    this.hasMore = more && records.length > 0;
  }

  #take(record: TaskFeedItem, isLive: boolean): void {
    if (this.filter === 'comments' ? !record.isComment() : isLive && record.get('type') === 'UPDATE_PROJECT_ID_SOURCE')
      return;
    const row = this.#rows.get(keyOf(record));
    if (row) Object.assign(row, { record, isPlaceholder: false });
    else this.#add(record, false, isLive);
  }

  #takeComments(isLive: boolean): void {
    const { task } = this.context;
    const comments = task.get('comments');
    for (const { _id, addedAt, addedBy } of isLive ? comments : comments.toReversed()) {
      if (this.#rows.has(`comment-${_id}`)) continue;
      const place = { taskId: task.id, projectId: task.get('projectId') };
      const attributes = {
        ...place,
        _id: crypto.randomUUID(),
        createdAt: addedAt,
        data: { value: _id },
        user: { _id: addedBy },
      };
      this.#add(new TaskFeedItem({ ...attributes, type: 'UPDATE_COMMENTS_ADD' }), true, isLive);
    }
    this.host.requestRender();
  }

  /** What happens while one looks on goes to the new end, whatever its time. All else comes the newest first. */
  #add(record: TaskFeedItem, isPlaceholder: boolean, isLive: boolean): void {
    const key = keyOf(record);
    const createdAt = record.get('createdAt');
    if (createdAt > this.#newestTime) this.#newestTime = createdAt;
    const turn = ++this.#turns;
    this.#rows.set(key, {
      key,
      record,
      isPlaceholder,
      time: isLive ? this.#newestTime : createdAt,
      turn: isLive ? turn : -turn,
    });
  }
}
