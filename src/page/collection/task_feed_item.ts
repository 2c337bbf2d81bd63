import { Collection } from '../base/halvoran/collection';
import type { TaskFeedItem } from '../model/task_feed_item';

/** The newest first: the service gives later entries greater ids. */
const newestFirst = (a: TaskFeedItem, b: TaskFeedItem): number => (a.id < b.id ? 1 : a.id > b.id ? -1 : 0);

/** The loaded history of tasks and task boards, always the newest first. */
export class CollectionTaskFeedItem extends Collection<TaskFeedItem> {
  protected override get order() {
    return newestFirst;
  }

  protected override get indexRules() {
    return indexRules;
  }

  filterByTaskId(taskId: string): this {
    return this.result(this.indexed('taskId', taskId));
  }

  filterByComments(): this {
    return this.filtered((item) => item.isComment());
  }

  filterByCreatedByUser(userId: string): this {
    return this.filtered(({ attributes }) => attributes.user._id === userId);
  }
}

const indexRules = {
  taskId: { reads: ['taskId'], keysOf: ({ taskId }: TaskFeedItem['attributes']) => [taskId] },
} as const;
