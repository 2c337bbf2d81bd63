import { type ExportJobFields, JobStatuses } from '../../shared/protocol/fields/export_job';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { Model } from '../base/halvoran/model';

/** Files or boards that the service makes out of a board. */
export class ExportJob extends Model<ExportJobFields> {
  static readonly Statuses = JobStatuses;

  constructor(attributes: Partial<EntityRecord<'EXPORT_JOB'>> = {}) {
    super('EXPORT_JOB', { status: 'NOT_STARTED', items: [] }, attributes);
  }
}
