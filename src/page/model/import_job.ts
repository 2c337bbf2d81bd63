import { JobStatuses } from '../../shared/protocol/fields/export_job';
import type { ImportJobFields } from '../../shared/protocol/fields/import_job';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { Model } from '../base/halvoran/model';

/** Maps that the service brings in from outside. */
export class ImportJob extends Model<ImportJobFields> {
  static readonly Statuses = JobStatuses;

  constructor(attributes: Partial<EntityRecord<'IMPORT_JOB'>> = {}) {
    super('IMPORT_JOB', { status: 'NOT_STARTED', items: [] }, attributes);
  }
}
