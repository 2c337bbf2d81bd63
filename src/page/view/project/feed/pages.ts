/*
 * Fetches the history of a board page by page and holds each page back until its tasks are known.
 * loadMore asks for records older than the last one received; the answer goes into the entity
 * store, the tasks it names are fetched, and then the page joins the earlier ones. The callback
 * tells the owner of each change of state, upon which it can read the items again. The query is
 * fixed, so another filter needs another instance.
 */
import type { PagedAnswer, TaskFeedItemsRequest } from '../../../../shared/protocol/routes';
import { Task } from '../../../model/task';
import type { TaskFeedItem } from '../../../model/task_feed_item';
import type { RequestHandle } from '../../../sync/service_types';
import type { ShellEntityManager } from '../../app/contracts';

/** The history of a board under one filter, as far as it has been fetched. */
export class FeedPages {
  /**
   * 'loading' and 'whole' stop loadMore. From 'offline' and 'failed' it asks for the same page
   * again, which serves as the retry.
   */
  state: 'loading' | 'more' | 'whole' | 'offline' | 'failed' = 'more';
  readonly #items: TaskFeedItem[] = [];
  /** An empty task stands for one that the person may not read. */
  readonly #tasks = new Map<string, Task>();
  readonly #requests: (RequestHandle | null)[] = [];
  #oldestId: string | undefined;
  #isEnded = false;

  constructor(
    private readonly entityManager: ShellEntityManager,
    private readonly query: TaskFeedItemsRequest & { projectId: string },
    private readonly onChange: () => void,
  ) {}

  /** Newest first, without those of tasks that are deleted or can't be had. */
  get items(): TaskFeedItem[] {
    // A task that could not be fetched is not in the map, so undefined is compared with false and
    // its records drop out. Records without a task stay.
    return this.#items.filter(
      ({ attributes: { taskId } }) => !taskId || this.#tasks.get(taskId)?.isDeleted() === false,
    );
  }

  /**
   * Taken before the filter of items, so it may name a record that isn't listed.
   */
  get newestId(): string | undefined {
    return this.#items[0]?.id;
  }

  findTask(id: string | null): Task | undefined {
    return id ? this.#tasks.get(id) : undefined;
  }

  /** One page at a time. */
  loadMore(): void {
    if (this.state === 'loading' || this.state === 'whole') return;
    this.#enter('loading');
    const query = { ...this.query, ...(this.#oldestId && { lt: this.#oldestId }) };
    const request = this.entityManager.getAPI().getTaskFeedItems(query, ({ status, body, aborted }) => {
      if (aborted || this.#isEnded) return;
      // The state stays 'loading' until the tasks are there too, which keeps the same page from
      // being requested twice.
      if (status === 200 && body) return void this.#take(body);
      if (status) console.error("API Error: couldn't get task feed items", status);
      this.#enter(status ? 'failed' : 'offline');
    });
    this.#requests.push(request);
  }

  end(): void {
    this.#isEnded = true;
    for (const request of this.#requests) request?.abort();
  }

  /** A page shows when its tasks are there, all at once. */
  async #take(page: Partial<PagedAnswer>): Promise<void> {
    const { entityManager } = this;
    const records = page.taskFeedItems ?? [];
    entityManager.loadEntities({ data: page });
    const items = entityManager.getCollection('TASK_FEED_ITEM').filterByIds(records.map(({ _id }) => _id));
    const taskIds = new Set([...items].flatMap((item) => item.get('taskId') ?? []));
    // Tasks known from earlier pages aren't fetched again. One that failed has no entry, so a
    // later page that names it tries once more.
    await Promise.all([...taskIds].filter((id) => !this.#tasks.has(id)).map((id) => this.#fetchTask(id)));
    if (this.#isEnded) return;
    this.#items.push(...items);
    // Taken from the answer and not from the items found in the store. An empty page gives no id
    // to go on from and so ends the history.
    this.#oldestId = records.at(-1)?._id;
    this.#enter(page.more && this.#oldestId ? 'more' : 'whole');
  }

  async #fetchTask(id: string): Promise<void> {
    const { projectId } = this.query;
    const task = await new Promise<Task | undefined>((resolve) => {
      const error = ({ status }: { status: number }): void =>
        resolve(status === 403 ? new Task({ projectId }) : undefined);
      this.#requests.push(
        this.entityManager.retrieveEntity({
          type: 'TASK',
          id,
          success: resolve,
          error,
          skipDefaultErrorHandling: true,
        }),
      );
    });
    if (task) this.#tasks.set(id, task);
  }

  #enter(state: FeedPages['state']): void {
    this.state = state;
    this.onChange();
  }
}
