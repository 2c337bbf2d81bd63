import { type Entity, parseEntity } from '../core/entity';
import { filesIn, opensFile } from '../core/files';
import { invalid, notAvailable, Refusal } from '../core/refusal';
import type { Storage, StoredEntity } from '../core/storage';
import type { FileStore } from '../files/file_store';
import { handled, sendJson } from '../http/answers';
import type { CallContext, Handlers } from '../http/call';
import { Values } from '../http/values';
import { Turns } from '../http/turns';
import { drawUp } from './beside';
import { makeBoard, piecesOf } from './conversion';
import { fileNameOf, type Outcome, requireExported, startJob } from './jobs';
import type { MapSource } from './map_document';
import { type BoardSource, boardSource } from './task_csv';
import { within } from './time_limit';
import type { Given, WorkName } from './works';

const office = 'application/vnd.openxmlformats-officedocument';

interface Format {
  type: string;
  work: 'doc' | 'ppt';
  ending: string;
  contentType: string;
}

/** So long a text takes at most. */
const longestMs = 120_000;

/** Writes files that need no browser, one at a time and beside the service. */
class Writer {
  readonly #turns = new Turns();

  constructor(private readonly files: FileStore) {}

  /**
   * Answers the file as the result of its job. What it is made of is read when its turn has come: many may wait, and somebody may have
   * lost the right to it by then.
   */
  async write<N extends WorkName>(
    { session, settings }: CallContext,
    { fileName, contentType }: { fileName: string; contentType: string },
    name: N,
    read: () => Given<N>,
    cancelled: AbortSignal,
  ): Promise<Outcome> {
    const content = await this.#turns.take(session.userId, () =>
      within(longestMs, cancelled, (signal) => drawUp(settings.exporter, name, read(), signal)),
    );
    if (!content.length) return { error: { code: 'TOO_LARGE' } };
    return { result: { fileName, url: await this.files.store(session.userId, fileName, contentType, content) } };
  }
}

/** Each is looked up, while everybody waits. Notes can name any number that doesn't exist. */
const mostFiles = 10_000;

/** Where the files lie that the records name and open to their readers, by the ids of the files. */
function pathsOf(files: FileStore, storage: Storage, items: readonly StoredEntity[]): Map<string, string> {
  const paths = new Map<string, string>();
  let count = 0;
  for (const item of items) {
    const fileIds = filesIn(item.text);
    if ((count += fileIds.size) > mostFiles) break;
    const one = fileIds.size && parseEntity(item);
    for (const fileId of fileIds) {
      if (one && opensFile(storage, one, fileId)) paths.set(fileId, files.contentOf(fileId));
    }
  }
  return paths;
}

function exportMap(files: FileStore, writer: Writer, call: CallContext, format: Format): { exportJobId: string } {
  const { core, session, settings, values } = call;
  const requirePaper = (): Entity<'PAPER'> =>
    core.work(session).require('PAPER', requireExported(call, 'PAPER', values.id('paperId')).entity._id);
  const paper = requirePaper();
  const fileName = fileNameOf(values.optionalText('fileName') || `${paper.name || 'Mind Map'}.${format.ending}`);
  const chosen: unknown = values.all['items'];
  const chosenItems = Array.isArray(chosen) ? chosen.map(chosenItem) : undefined;
  const read = (): MapSource => {
    const { _id, captureMode, members, themeId } = requirePaper();
    const items = core.storage.findEntities({ name: 'PAPER_ITEM.paperId', value: _id });
    return {
      paper: { captureMode, members, themeId },
      items,
      files: pathsOf(files, core.storage, items),
      readerId: session.userId,
      title: values.optionalText('title') ?? paper.name,
      chosen: chosenItems,
      citationStyle: values.optionalText('citationStyle') ?? '',
      hideLinkText: values.flag('hideLinkText'),
      browser: settings.browser,
    };
  };
  const file = { fileName, contentType: format.contentType };
  return startJob(call, format.type, { fileName }, (signal) => writer.write(call, file, format.work, read, signal));
}

function chosenItem(item: unknown): NonNullable<MapSource['chosen']>[number] {
  const entry = new Values(item);
  return { paperItemId: entry.id('paperItemId'), level: entry.number('level'), getChildren: entry.flag('getChildren') };
}

const unavailable = (): never => {
  throw notAvailable();
};
const nothing = (): undefined => undefined;
const needsEvernote = (): never => {
  throw new Refusal(422, 'AUTH_REQUIRED', { service: 'EVERNOTE' });
};

/** Exports and imports; what only an outside service could do is refused in the way that its screens expect. */
export function exportHandlers(files: FileStore): Handlers {
  const writer = new Writer(files);
  return {
    exportCSV: (call) => {
      const { core, session, values } = call;
      const { entity: board } = requireExported(call, 'PROJECT', values.id('projectId'));
      const options = {
        projectId: board._id,
        includeSubtasks: values.flag('includeSubtasks'),
        includeArchivedTasks: values.flag('includeArchivedTasks'),
        removeNotesNewlines: values.flag('removeNotesNewlines'),
      };
      const read = (): BoardSource => {
        requireExported(call, 'PROJECT', board._id);
        return boardSource(core.work(session), options);
      };
      const file = { fileName: fileNameOf(`${board.name || 'Task Board'}.csv`), contentType: 'text/csv' };
      return startJob(call, 'CSV_FILE', {}, (signal) => writer.write(call, file, 'csv', read, signal));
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
      return startJob(call, 'PROJECT_BOARD', data, async () => {
        const { id: entityId, deliveries } = await makeBoard(core, session, entityType, name, pieces);
        push(deliveries);
        return { result: { entityType, entityId } };
      });
    },
    exportDoc: (call) =>
      exportMap(files, writer, call, {
        type: 'DOC',
        work: 'doc',
        ending: 'docx',
        contentType: `${office}.wordprocessingml.document`,
      }),
    exportPPT: (call) =>
      exportMap(files, writer, call, {
        type: 'PPT',
        work: 'ppt',
        ending: 'pptx',
        contentType: `${office}.presentationml.presentation`,
      }),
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
  };
}
