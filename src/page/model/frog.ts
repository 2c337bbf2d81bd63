import type { FrogFields } from '../../shared/protocol/fields/frog';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { Model } from '../base/halvoran/model';

/** One naming of a task as the most important one to get done. */
export class Frog extends Model<FrogFields> {
  constructor(attributes: Partial<EntityRecord<'FROG'>> = {}) {
    super('FROG', { completedAt: null, completedBy: null }, attributes);
  }

  isCompleted(): boolean {
    return this.get('completedAt') !== null;
  }
}
