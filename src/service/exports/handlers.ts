import { isRecord } from '../../shared/json';
import { notAvailable, notFound, Refusal } from '../core/refusal';
import { requireRight, requireSight } from '../core/rights';
import { held } from '../core/entity';
import type { Work } from '../core/work';
import type { FileStore } from '../files/file_store';
import { handled, sendJson } from '../http/answers';
import type { CallContext, Handlers } from '../http/call';
import { Values } from '../http/values';
import { docx, docxType, type Paragraph } from './docx';
import { startJob } from './jobs';
import { type DocumentOptions, mapParagraphs } from './map_document';
import { type PageLayout, printPdf } from './pdf';
import { pptx, pptxType } from './pptx';
import { slidesOf } from './slides';
import { csvOf, taskRows } from './task_csv';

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
    return startJob(call, type, data, () => ({ error: { code: 'NOT_AVAILABLE' } }));
  };

/** Names of files on all systems, whatever a board is called. */
const fileNameOf = (name: string): string =>
  name
    .replaceAll(/[\\/:*?"<>|\p{Cc}]/gu, ' ')
    .trim()
    .slice(-200);

/** One browser at a time: each takes a lot of memory. */
const printing = {
  last: Promise.resolve(),
  add<T>(run: () => Promise<T>): Promise<T> {
    const next = this.last.then(run);
    this.last = next.then(
      () => undefined,
      () => undefined,
    );
    return next;
  },
};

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
  const paper = held('PAPER', work.require('PAPER', values.id('paperId')));
  requireSight(work, paper, session.userId);
  requireRight(paper, 'export', session.userId);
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
    const board = held('PROJECT', work.require('PROJECT', projectId));
    requireSight(work, board, session.userId);
    requireRight(board, 'export', session.userId);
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
  exportPDF: (call) => {
    const { session, values, settings, request } = call;
    const file = isRecord(values.all['file']) ? values.all['file'] : {};
    const fileId = files.fileIdOf(file['url']);
    // Only the page that somebody has just stored for this is printed for them.
    if (fileId === undefined || files.find(fileId)?.userId !== session.userId) throw notFound();
    const pdfFileName = fileNameOf(values.optionalText('pdfFileName') || 'Export.pdf');
    const { browser } = settings;
    if (!browser) return startJob(call, 'PDF', { pdfFileName }, () => ({ error: { code: 'NOT_AVAILABLE' } }));
    const dimensions = new Values(values.all['dimensions']);
    const layout: PageLayout = {
      format: values.optionalText('format') ?? 'A4',
      isLandscape: values.optionalText('orientation') === 'landscape',
      hasMargin: values.flag('showMargin'),
      width: dimensions.optionalNumber('width'),
      height: dimensions.optionalNumber('height'),
    };
    const port = request.socket.localPort ?? 0;
    return startJob(call, 'PDF', { pdfFileName }, async () => {
      const pdf = await printing.add(() => printPdf(browser, files.readText(fileId), layout, port));
      return {
        result: { fileName: pdfFileName, url: files.store(session.userId, pdfFileName, 'application/pdf', pdf) },
      };
    });
  },
  exportImage: failedJob('IMAGE'),
  exportWebappRenderer: failedJob('IMAGE'),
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
