import type { DependencyFields } from '../../shared/protocol/fields/dependency';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { Model } from '../base/halvoran/model';

/** A link from a task to one that cannot begin before it has ended. */
export class Dependency extends Model<DependencyFields> {
  constructor(attributes: Partial<EntityRecord<'DEPENDENCY'>> = {}) {
    super('DEPENDENCY', { createdBy: '', projectId: '', predecessorTaskId: '', successorTaskId: '' }, attributes);
  }
}
