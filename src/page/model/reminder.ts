import type { Dayjs } from 'dayjs';
import type { ReminderFields } from '../../shared/protocol/fields/reminder';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { getMomentDateFromUserDate } from '../base/date/util';
import { Model } from '../base/halvoran/model';

/** Reminds one person of a task at a chosen time. */
export class Reminder extends Model<ReminderFields> {
  constructor(attributes: Partial<EntityRecord<'REMINDER'>> = {}) {
    super('REMINDER', { taskId: '', userId: '', createdBy: '', remindAt: null, notes: '' }, attributes);
  }

  hasRemindAt(): boolean {
    return this.get('remindAt') !== null;
  }

  /** In local time when a time was chosen, else the day in UTC. */
  getRemindAt(): Dayjs | null {
    return getMomentDateFromUserDate(this.get('remindAt'));
  }
}
