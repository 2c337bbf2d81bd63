/*
 * Picks out the reminders of one or several tasks and orders them by time.
 */
import { Collection } from '../base/halvoran/collection';
import type { Reminder } from '../model/reminder';

export class CollectionReminder extends Collection<Reminder> {
  protected override get indexRules() {
    return indexRules;
  }

  filterByTaskId(taskId: string): this {
    // The index still holds deleted reminders, so they are left out here.
    return this.result(this.indexed('taskId', taskId).filter((reminder) => !reminder.isDeleted()));
  }

  /** Deleted ones too. */
  filterByTaskIds(taskIds: readonly string[]): this {
    // A set keeps the check for each reminder quick, however many tasks are asked for.
    const wanted = new Set(taskIds);
    return this.filtered(({ attributes }) => wanted.has(attributes.taskId));
  }

  /** The earliest first, after those without a time. */
  orderByRemindAt(): this {
    // An empty string sorts before any date text, which puts reminders without a time in front.
    return this.sorted(({ attributes }) => attributes.remindAt?.date ?? '');
  }

  orderByCreatedAt(): this {
    return this.sorted(({ attributes }) => attributes.createdAt);
  }
}

const indexRules = {
  taskId: { reads: ['taskId'], keysOf: ({ taskId }: Reminder['attributes']) => [taskId] },
} as const;
