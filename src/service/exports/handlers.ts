import { updatePatch } from '../../shared/derive/change';
import type { ExportJobItem } from '../../shared/protocol/fields/export_job';
import { notAvailable, Refusal } from '../core/refusal';
import { requireRight } from '../core/rights';
import { held } from '../core/entity';
import type { FileStore } from '../files/file_store';
import { handled, sendJson } from '../http/answers';
import type { CallContext, Handlers } from '../http/call';
import { csvOf, taskRows } from './task_csv';

/** Tells the export panel of a job, and then how it ended: only a file that is finished under its eyes is fetched. */
function runJob(
  { core, session, push }: CallContext,
  type: string,
  data: NonNullable<ExportJobItem['data']>,
  run: () => Partial<ExportJobItem>,
): { exportJobId: string } {
  const exportJobItemId = core.environment.newId();
  const item: ExportJobItem = { exportJobItemId, status: 'IN_PROGRESS', data };
  let exportJobId = '';
  push(
    core.change(session, (work) => {
      const job = { type, status: 'IN_PROGRESS' as const, items: [item], createdBy: session.userId };
      exportJobId = work.create('EXPORT_JOB', job)._id;
    }),
  );
  const items = [{ ...item, ...run(), status: 'COMPLETED' }];
  push(
    core.change(session, (work) =>
      work.update('EXPORT_JOB', exportJobId, [updatePatch('items', items), updatePatch('status', 'COMPLETED')]),
    ),
  );
  return { exportJobId };
}

/** What needs a renderer ends as a failed job: of every other answer people would hear nothing. */
const failedJob =
  (type: string) =>
  (call: CallContext): { exportJobId: string } => {
    const { values } = call;
    const names = ['pdfFileName', 'imageFileName', 'fileName', 'filename'] as const;
    const data = Object.fromEntries(
      names.flatMap((name) => {
        const value = values.all[name];
        return typeof value === 'string' ? [[name, value.slice(0, 255)]] : [];
      }),
    );
    return runJob(call, type, data, () => ({ error: { code: 'NOT_AVAILABLE' } }));
  };

const unavailable = (): never => {
  throw notAvailable();
};
const nothing = (): undefined => undefined;
const needsEvernote = (): never => {
  throw new Refusal(422, 'AUTH_REQUIRED', { service: 'EVERNOTE' });
};

/** Exports and imports; what only an outside service could do is refused in the way that its screens expect. */
export const exportHandlers = (files: FileStore): Handlers => ({
  exportCSV: (call) => {
    const { core, session, values } = call;
    const projectId = values.id('projectId');
    const work = core.work(session);
    const board = work.require('PROJECT', projectId);
    const rows = taskRows(work, {
      projectId,
      includeSubtasks: values.flag('includeSubtasks'),
      includeArchivedTasks: values.flag('includeArchivedTasks'),
      removeNotesNewlines: values.flag('removeNotesNewlines'),
    });
    requireRight(held('PROJECT', board), 'export', session.userId);
    return runJob(call, 'CSV_FILE', {}, () => {
      const fileName = `${board.name.replaceAll(/[\\/:*?"<>|\p{Cc}]/gu, ' ').trim() || 'Task Board'}.csv`;
      const url = files.store(session.userId, fileName, 'text/csv', csvOf(rows));
      return { result: { fileName, url } };
    });
  },
  exportPDF: failedJob('PDF'),
  exportImage: failedJob('IMAGE'),
  exportWebappRenderer: failedJob('IMAGE'),
  exportDoc: failedJob('DOC'),
  exportPPT: failedJob('PPT'),
  importTvx: ({ core, session, values, push }) => {
    const list = values.all['tvxFiles'];
    const names = (Array.isArray(list) ? (list as unknown[]) : []).map((file) =>
      typeof file === 'object' && file !== null && 'name' in file ? String(file.name).slice(0, 255) : '',
    );
    push(
      core.change(session, (work) => {
        const items = names.slice(0, 100).map((tvxFileName) => ({
          status: 'COMPLETED' as const,
          error: { code: 'NOT_AVAILABLE' },
          data: { tvxFileName },
        }));
        work.create('IMPORT_JOB', { type: 'TVX', status: 'COMPLETED', items, createdBy: session.userId });
      }),
    );
    return undefined;
  },
  importTavorellCloudGetMindmaps: () => {
    throw new Refusal(422, 'NOT_AVAILABLE', { reasonCode: 'LOGIN_REQUIRED' });
  },
  importTavorellCloudLogout: nothing,
  importTavorellCloudLogin: unavailable,
  importTavorellCloudImportMindmaps: unavailable,
  unsplashSearch: ({ response }) => {
    // The chooser shows this text as it is.
    sendJson(response, 403, JSON.stringify({ error: 'Photo search is not available on this service.' }));
    return handled;
  },
  unsplashDownload: nothing,
  createZoomMeeting: unavailable,
  finishZoomMeeting: nothing,
  getGoogleContacts: () => ({ contacts: [] }),
  getNotebooks: needsEvernote,
  checkMapping: needsEvernote,
  sendToEvernote: needsEvernote,
});
