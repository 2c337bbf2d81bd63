import { updatePatch } from '../../shared/derive/change';
import type { ExportJobItem } from '../../shared/protocol/fields/export_job';
import type { Core } from '../core/core';
import type { Delivery } from '../core/work';
import type { CallContext } from '../http/call';

/** How an export ended: the file under its address, or why there is none. */
export type Outcome = Pick<ExportJobItem, 'result' | 'error'>;

/**
 * Tells the export panel of a job and answers its id at once. The job ends with a change of its own: only a file that is
 * finished under the panel's eyes is fetched.
 */
export function startJob(
  { core, session, push }: CallContext,
  type: string,
  data: NonNullable<ExportJobItem['data']>,
  run: () => Outcome | Promise<Outcome>,
): { exportJobId: string } {
  const exportJobId = core.environment.newId();
  const item: ExportJobItem = { exportJobItemId: core.environment.newId(), status: 'IN_PROGRESS', data };
  push(
    core.change(session, (work) => {
      const common = { _id: exportJobId, createdBy: session.userId, type };
      work.create('EXPORT_JOB', { ...common, status: 'IN_PROGRESS', items: [item] });
    }),
  );
  const finish = async (): Promise<void> => {
    let outcome: Outcome;
    try {
      outcome = await run();
    } catch (error) {
      core.environment.report(`export ${type}`, error);
      outcome = { error: { code: 'UNKNOWN_ERROR' } };
    }
    push(endJob(core, session.userId, exportJobId, outcome));
  };
  finish().catch((error: unknown) => core.environment.report('export', error));
  return { exportJobId };
}

function endJob(core: Core, userId: string, id: string, outcome: Outcome): Delivery[] {
  return core.change({ userId }, (work) => {
    const job = work.find('EXPORT_JOB', id);
    // Somebody may have cancelled it meanwhile.
    if (job?.status !== 'IN_PROGRESS') return;
    const items = job.items.map((item): ExportJobItem => ({ ...item, ...outcome, status: 'COMPLETED' }));
    work.update('EXPORT_JOB', id, [updatePatch('items', items), updatePatch('status', 'COMPLETED')]);
  });
}

/** Jobs that were running when the service last ended will never be done. */
export function endAbandonedJobs(core: Core): void {
  for (const { _id, createdBy } of core.work({ userId: '' }).linked('EXPORT_JOB.open', 'all')) {
    if (createdBy) endJob(core, createdBy, _id, { error: { code: 'INTERRUPTED' } });
  }
}
