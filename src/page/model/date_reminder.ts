import { remindedDate } from '../../shared/derive/date_reminder';
import { i18n } from '../../shared/i18n/current';
import {
  dateReminderDefaults,
  type DateReminderFields,
  DateReminderTypes,
  RemindBeforeAllDayTypes,
  type RemindBeforeType,
  RemindBeforeTypes,
} from '../../shared/protocol/fields/date_reminder';
import type { UserDate } from '../../shared/protocol/fields/user_date';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { Model } from '../base/halvoran/model';
import type { EntityStore } from '../collection/entities';
import type { Task } from './task';

/** Reminds one person some time before a date of a task. */
export class DateReminder extends Model<DateReminderFields> {
  static readonly Types = DateReminderTypes;
  static readonly RemindBeforeTypes = RemindBeforeTypes;
  static readonly RemindBeforeAllDayTypes = RemindBeforeAllDayTypes;

  /** Looked up when read: the person's language is known only after this file has been loaded. */
  static get RemindTypeStrings(): Record<RemindBeforeType, string> {
    return {
      MINUTES: i18n.getSingular('minute(s)'),
      HOURS: i18n.getSingular('hour(s)'),
      DAYS: i18n.getSingular('day(s)'),
    };
  }

  constructor(attributes: Partial<EntityRecord<'DATE_REMINDER'>> = {}) {
    super('DATE_REMINDER', dateReminderDefaults(), attributes);
  }

  getParentEntityType(): 'TASK' | undefined {
    return Object.hasOwn(DateReminderTypes, this.get('type') ?? '') ? 'TASK' : undefined;
  }

  isParentEntityTypeTask(): boolean {
    return this.getParentEntityType() === 'TASK';
  }

  getParentEntity(entityManager: EntityStore): Task | undefined {
    return this.isParentEntityTypeTask() ? entityManager.getCollection('TASK').get(this.get('entityId')) : undefined;
  }

  /** The date that the reminder follows; none when the task has no such date. */
  getDate(entityManager: EntityStore): UserDate | null {
    const task = this.getParentEntity(entityManager);
    return task ? remindedDate(task.attributes, this.get('type'), this.get('data')) : null;
  }

  hasDate(entityManager: EntityStore): boolean {
    return this.getDate(entityManager) !== null;
  }
}
