import { type UserTaskDataFields, UserTaskDataServices } from '../../shared/protocol/fields/user_task_data';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { Model } from '../base/halvoran/model';

/** What an outside service knows about one task for the signed-in user. */
export class UserTaskData extends Model<UserTaskDataFields> {
  static readonly Services = UserTaskDataServices;

  constructor(attributes: Partial<EntityRecord<'USER_TASK_DATA'>> = {}) {
    super('USER_TASK_DATA', {}, attributes);
  }
}
