import { updatePatch } from '../../shared/derive/change';
import type { ExportJobItem } from '../../shared/protocol/fields/export_job';
import type { Core } from '../core/core';
import { type BoardKind, type Held, held } from '../core/entity';
import { endVisit } from '../core/guests';
import { Refusal } from '../core/refusal';
import { requireRight, requireSight } from '../core/rights';
import type { Delivery } from '../core/work';
import type { CallContext } from '../http/call';

/** How an export ended: the file under its address, or why there is none. */
export type Outcome = Pick<ExportJobItem, 'result' | 'error'>;

const cancelCheckMs = 500;
/** They are done one after another; nobody waits for more. */
const maxRunning = 20;

/** Names of files on all systems, whatever a board is called. */
export const fileNameOf = (name: string): string =>
  name
    .replaceAll(/[\\/:*?"<>|\p{Cc}]/gu, ' ')
    .trim()
    .slice(-200);

/** A board that the caller sees and may export. */
export function requireExported({ core, session }: CallContext, kind: BoardKind, id: string): Held<BoardKind> {
  const work = core.work(session);
  const board = held<BoardKind>(kind, work.require(kind, id));
  requireSight(work, board, session.userId);
  requireRight(board, 'export', session.userId);
  return board;
}

/** Tells the export panel of a job and answers its id at once. The signal tells the work that the job was cancelled. */
export function startJob(
  { core, session, push }: CallContext,
  type: string,
  data: NonNullable<ExportJobItem['data']>,
  run: (signal: AbortSignal) => Outcome | Promise<Outcome>,
): { exportJobId: string } {
  const running = core.storage.countEntities({ name: 'EXPORT_JOB.running', value: session.userId });
  if (running >= maxRunning) throw new Refusal(429, 'TOO_MANY_EXPORTS');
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
    const cancelling = new AbortController();
    const watch = setInterval(() => {
      if (core.work(session).find('EXPORT_JOB', exportJobId)?.status !== 'IN_PROGRESS') cancelling.abort();
    }, cancelCheckMs);
    try {
      outcome = await run(cancelling.signal);
    } catch (error) {
      if (!cancelling.signal.aborted) core.environment.report(`export ${type}`, error);
      outcome = { error: { code: 'UNKNOWN_ERROR' } };
    } finally {
      clearInterval(watch);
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

/** Jobs that were running when the service last ended will never be done, and their renderers have nothing more to see. */
export function endAbandonedJobs(core: Core): void {
  const work = core.work({ userId: '' });
  for (const { _id, status } of work.linked('USER.guest', 'all')) {
    if (status === 'RENDERER') core.change({ userId: _id }, endVisit);
  }
  for (const { _id, createdBy } of work.linked('EXPORT_JOB.open', 'all')) {
    if (createdBy) endJob(core, createdBy, _id, { error: { code: 'INTERRUPTED' } });
  }
}
