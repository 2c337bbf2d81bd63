/*
 * Picks and sorts the reminders of a collection by entity, type, data, user and time. The filters
 * give back a collection of the same class, so they can be chained. The lookup by a single entity
 * goes through an index, while the others pass over the whole collection.
 */
import type { DateReminderData, DateReminderType } from '../../shared/protocol/fields/date_reminder';
import { matches } from '../../shared/protocol/patch';
import { Collection } from '../base/halvoran/collection';
import type { DateReminder } from '../model/date_reminder';
import type { EntityStore } from './entities';

export class CollectionDateReminder extends Collection<DateReminder> {
  protected override get indexRules() {
    return indexRules;
  }

  filterByHasDate(entityManager: EntityStore): this {
    return this.filtered((reminder) => reminder.hasDate(entityManager));
  }

  filterByEntityId(entityId: string): this {
    // The key of the index is the entity alone, so whether a reminder is deleted must be asked
    // here.
    return this.result(this.indexed('entityId', entityId).filter((reminder) => !reminder.isDeleted()));
  }

  /** Deleted ones too. */
  filterByEntityIds(entityIds: readonly string[]): this {
    const wanted = new Set(entityIds);
    return this.filtered(({ attributes }) => wanted.has(attributes.entityId));
  }

  filterByType(type: DateReminderType): this {
    return this.filtered(({ attributes }) => attributes.type === type);
  }

  /** Those whose data hold all of these. */
  filterByData(data: DateReminderData): this {
    return this.filtered(({ attributes }) => matches(attributes.data, { ...data }));
  }

  filterByUserId(userId: string): this {
    return this.filtered(({ attributes }) => attributes.userId === userId);
  }

  /** The earliest first, after those whose time the service has not set yet. */
  orderByRemindAt(): this {
    return this.sorted(({ attributes }) => attributes.remindAt?.date ?? '');
  }
}

/**
 * The getter reads this only when it is called, which is why the constant may stand below the
 * class.
 */
const indexRules = {
  entityId: { reads: ['entityId'], keysOf: ({ entityId }: DateReminder['attributes']) => [entityId] },
} as const;
