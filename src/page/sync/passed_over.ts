import type { EntityKind, EntityRecord } from '../../shared/protocol/kinds';
import type { Attributes } from '../../shared/protocol/patch';

/** Tasks and what comes with them, with the fields that name the record itself and its tasks. */
const aroundTasks: { readonly [K in EntityKind]?: readonly (keyof EntityRecord<K>)[] } = {
  TASK: ['_id'],
  REMINDER: ['_id', 'taskId'],
  DATE_REMINDER: ['_id', 'entityId'],
  DEPENDENCY: ['_id', 'predecessorTaskId', 'successorTaskId'],
};

/**
 * The messages that changed something which was not held, or took it away as it was. An answer from before them lacks that. People tidy
 * up all day, one task after the other: such an answer is taken without these, and only for all else it has to be asked for again.
 */
export class PassedOver {
  /** The last one that was not about tasks. */
  #last = 0;
  /** The last one about each task, and about each thing that comes with tasks. */
  readonly #gone = new Map<string, number>();

  note(kind: EntityKind, id: string, sequenceNumber: number): void {
    if (aroundTasks[kind]) this.#gone.set(id, sequenceNumber);
    else this.#last = sequenceNumber;
  }

  /** Whether an answer with this number, to a question for this entity, is worth nothing any more. */
  outdates(id: string, answeredAt: number): boolean {
    return answeredAt < this.#last || this.hasGone(id, answeredAt);
  }

  /** What is left of a list in an answer with this number: a task that has gone since takes along what names it. */
  leftOf(kind: EntityKind, records: readonly Attributes[], answeredAt: number): readonly Attributes[] {
    const fields = aroundTasks[kind];
    if (!fields || !this.#gone.size) return records;
    return records.filter((record) => !fields.some((field) => this.hasGone(record[field], answeredAt)));
  }

  /** Everything was loaded anew, and the numbers may count from an earlier one. */
  clear(): void {
    this.#last = 0;
    this.#gone.clear();
  }

  /** Of a task, or of what comes with tasks: an answer with this number tells nothing of it any more. */
  hasGone(id: unknown, answeredAt: number): boolean {
    return typeof id === 'string' && answeredAt < (this.#gone.get(id) ?? 0);
  }
}
