/*
 * Sorts out jobs by status, for any model that can tell its status.
 */
import type { JobStatus } from '../../shared/protocol/fields/export_job';
import { Collection, type Member } from '../base/halvoran/collection';

interface Job extends Member {
  get(key: 'status'): JobStatus;
}

/** What is asked of exports and imports alike. */
export abstract class CollectionJob<M extends Job> extends Collection<M> {
  /**
   * Any status but NOT_STARTED counts, so completed and cancelled jobs are included.
   */
  filterByStarted(): this {
    return this.filtered((job) => job.get('status') !== 'NOT_STARTED');
  }

  filterByCompleted(): this {
    return this.filtered((job) => job.get('status') === 'COMPLETED');
  }

  /** Cancelled ones too. */
  filterByNotCompleted(): this {
    return this.filtered((job) => job.get('status') !== 'COMPLETED');
  }

  /**
   * Leaves the jobs that may still finish, among them those not started.
   */
  filterByNotCompletedOrCancelled(): this {
    return this.filterByNotCompleted().filtered((job) => job.get('status') !== 'CANCELLED');
  }
}
