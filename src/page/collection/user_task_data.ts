/*
 * Narrows a collection of user task data by task or by service; each filter builds on filtered,
 * and two of the three leave out deleted records.
 */
import type { UserTaskDataService } from '../../shared/protocol/fields/user_task_data';
import { Collection } from '../base/halvoran/collection';
import type { UserTaskData } from '../model/user_task_data';

export class CollectionUserTaskData extends Collection<UserTaskData> {
  filterByTaskId(taskId: string): this {
    return this.filtered(({ attributes }) => attributes.taskId === taskId && !attributes.deleted);
  }

  /** Deleted ones too. */
  filterByTaskIds(taskIds: readonly string[]): this {
    // A record without a taskId passes the type check here but matches nothing, since taskIds
    // holds strings only.
    const wanted = new Set<string | undefined>(taskIds);
    return this.filtered(({ attributes }) => wanted.has(attributes.taskId));
  }

  filterByService(service: UserTaskDataService): this {
    return this.filtered(({ attributes }) => attributes.service === service && !attributes.deleted);
  }
}
