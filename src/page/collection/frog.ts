import { Collection } from '../base/halvoran/collection';
import type { Frog } from '../model/frog';

export class CollectionFrog extends Collection<Frog> {
  filterByTaskId(taskId: string): this {
    return this.filtered(({ attributes }) => attributes.taskId === taskId && !attributes.deleted);
  }

  /** Deleted ones too. */
  filterByTaskIds(taskIds: readonly string[]): this {
    const wanted = new Set<string | undefined>(taskIds);
    return this.filtered(({ attributes }) => wanted.has(attributes.taskId));
  }

  filterByNotCompleted(): this {
    return this.filtered((frog) => !frog.isCompleted());
  }

  filterByCompleted(): this {
    return this.filtered((frog) => frog.isCompleted());
  }

  /** The newest first. */
  orderByCreatedAt(): this {
    return this.sorted(({ attributes }) => attributes.createdAt, { isDescending: true });
  }

  /** The earliest first with "asc", else the latest; open frogs count as the earliest of all. */
  orderByCompletedAt(direction: string): this {
    return this.sorted(({ attributes }) => attributes.completedAt ?? '', { isDescending: direction !== 'asc' });
  }
}
