import { invalid, notAvailable, Refusal } from '../core/refusal';
import type { Work } from '../core/work';
import type { FileStore } from '../files/file_store';
import { handled, sendJson } from '../http/answers';
import type { CallContext, Handlers } from '../http/call';
import { Values } from '../http/values';
import { makeMap, makeTaskBoard, piecesOf } from './conversion';
import { docx, docxType, type Paragraph } from './docx';
import { fileNameOf, requireExported, startJob } from './jobs';
import { type DocumentOptions, mapParagraphs } from './map_document';
import { pptx, pptxType } from './pptx';
import { slidesOf } from './slides';
import { csvOf, taskRows } from './task_csv';

interface Format {
  type: string;
  ending: string;
  contentType: string;
  convert: (text: readonly Paragraph[]) => Buffer;
}

function exportMap(
  files: FileStore,
  call: CallContext,
  { type, ending, contentType, convert }: Format,
): { exportJobId: string } {
  const { core, session, values } = call;
  const work = core.work(session);
  const paper = requireExported(call, 'PAPER', values.id('paperId'));
  const fileName = fileNameOf(values.optionalText('fileName') || `${paper.entity.name || 'Mind Map'}.${ending}`);
  const items: unknown = values.all['items'];
  const options: DocumentOptions = {
    paperId: paper.entity._id,
    title: values.optionalText('title') ?? paper.entity.name,
    items: Array.isArray(items) ? items.map(chosenItem) : wholeMap(work, paper.entity._id),
    citationStyle: values.optionalText('citationStyle') ?? '',
    hideLinkText: values.flag('hideLinkText'),
  };
  return startJob(call, type, { fileName }, () => {
    const url = files.store(session.userId, fileName, contentType, convert(mapParagraphs(work, options)));
    return { result: { fileName, url } };
  });
}

function chosenItem(item: unknown): DocumentOptions['items'][number] {
  const entry = new Values(item);
  return { paperItemId: entry.id('paperItemId'), level: entry.number('level'), getChildren: entry.flag('getChildren') };
}

const wholeMap = (work: Work, paperId: string): DocumentOptions['items'] =>
  work
    .linked('PAPER_ITEM.paperId', paperId)
    .filter(({ type }) => type === 'mainidea')
    .map(({ _id }) => ({ paperItemId: _id, level: 0, getChildren: true }));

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
    const board = requireExported(call, 'PROJECT', projectId);
    const rows = taskRows(work, {
      projectId,
      includeSubtasks: values.flag('includeSubtasks'),
      includeArchivedTasks: values.flag('includeArchivedTasks'),
      removeNotesNewlines: values.flag('removeNotesNewlines'),
    });
    return startJob(call, 'CSV_FILE', {}, () => {
      const fileName = fileNameOf(`${board.entity.name || 'Task Board'}.csv`);
      const url = files.store(session.userId, fileName, 'text/csv', csvOf(rows));
      return { result: { fileName, url } };
    });
  },
  exportProjectBoard: (call) => {
    const { core, session, values, push } = call;
    const { entity: source } = requireExported(call, 'PROJECT_BOARD', values.id('projectBoardId'));
    const entityType = values.text('entityType');
    if (entityType !== 'PROJECT' && entityType !== 'PAPER') throw invalid('entityType');
    const name = (values.text('name').trim() || source.name).slice(0, 255);
    const pieces = piecesOf(core.work(session), source._id, values.texts('projectBoardItemIds'));
    if (!pieces.length) throw new Refusal(422, 'NOTHING_TO_EXPORT');
    const data = { exportProjectBoardId: source._id, exportedProjectBoardName: name };
    return startJob(call, 'PROJECT_BOARD', data, () => {
      const make = entityType === 'PAPER' ? makeMap : makeTaskBoard;
      let entityId = '';
      push(core.change(session, (work) => (entityId = make(work, name, pieces))));
      return { result: { entityType, entityId } };
    });
  },
  exportDoc: (call) => exportMap(files, call, { type: 'DOC', ending: 'docx', contentType: docxType, convert: docx }),
  exportPPT: (call) => {
    const convert = (text: readonly Paragraph[]): Buffer => pptx(slidesOf(text));
    return exportMap(files, call, { type: 'PPT', ending: 'pptx', contentType: pptxType, convert });
  },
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
