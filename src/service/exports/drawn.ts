import { isRecord } from '../../shared/json';
import type { ExportJobItem } from '../../shared/protocol/fields/export_job';
import type { ExportAnswer } from '../../shared/protocol/routes';
import { invalid, notFound } from '../core/refusal';
import type { FileStore } from '../files/file_store';
import type { Accounts } from '../http/accounts';
import type { CallContext, Handlers } from '../http/call';
import { Turns } from '../http/turns';
import { Values } from '../http/values';
import { drawUp } from './beside';
import type { PictureFormat } from './browser';
import { linkedNames } from './conversion';
import { fileNameOf, requireExported, startJob } from './jobs';
import { asRenderer } from './renderer';
import type { PageLayout, Printer } from './uploaded_page';

/** While others wait for theirs, one file gets no more at a time: then it begins anew after them. */
const shareMs = 20_000;
const mostTurns = 5;

const contentTypes = { png: 'image/png', jpeg: 'image/jpeg', pdf: 'application/pdf' };

interface DrawnFile {
  format: keyof typeof contentTypes;
  /** Under which name the job tells the name of the file. */
  nameField: keyof NonNullable<ExportJobItem['data']>;
  /** For a request that names no file. */
  stem?: string;
  draw: (printer: Printer, signal: AbortSignal) => Promise<Uint8Array>;
}

function pictureFormatOf(given = 'png'): PictureFormat {
  const name = given.toLowerCase().replace('image/', '');
  if (name === 'png') return name;
  if (name === 'jpeg' || name === 'jpg') return 'jpeg';
  throw invalid('format');
}

function dimensionsOf({ all }: Values): Pick<PageLayout, 'width' | 'height'> {
  const dimensions = new Values(all['dimensions']);
  return { width: dimensions.optionalNumber('width'), height: dimensions.optionalNumber('height') };
}

/** The exports that a browser draws: of an uploaded page, or of a board as the program shows it. */
export function drawnExportHandlers(files: FileStore, accounts: Accounts): Handlers {
  /** One browser at a time: each takes a lot of memory. */
  const turns = new Turns(shareMs);

  async function drawInTurn(
    userId: string,
    cancelled: AbortSignal,
    draw: (signal: AbortSignal) => Promise<Uint8Array>,
  ): Promise<Uint8Array> {
    for (let turn = 1; ; turn++) {
      const drawn = await turns.take(userId, async (endNow) => {
        try {
          return await draw(AbortSignal.any([cancelled, endNow]));
        } catch (error) {
          if (!endNow.aborted || cancelled.aborted || turn === mostTurns) throw error;
          return undefined;
        }
      });
      if (drawn) return drawn;
    }
  }

  function start(call: CallContext, { format, nameField, stem, draw }: DrawnFile): ExportAnswer {
    const { session, settings, request, values } = call;
    const { browser } = settings;
    const servicePort = request.socket.localPort ?? 0;
    const fileName = fileNameOf(values.optionalText(nameField) || `${stem || 'Export'}.${format}`);
    return startJob(call, format === 'pdf' ? 'PDF' : 'IMAGE', { [nameField]: fileName }, async (signal) => {
      if (!browser) return { error: { code: 'NOT_AVAILABLE' } };
      const drawn = await drawInTurn(session.userId, signal, (turn) => draw({ browser, servicePort }, turn));
      return { result: { fileName, url: await files.store(session.userId, fileName, contentTypes[format], drawn) } };
    });
  }

  /** Only the page that somebody has just stored for this is drawn for them. */
  function requirePage({ values, session }: CallContext): string {
    const file = isRecord(values.all['file']) ? values.all['file'] : {};
    const fileId = files.fileIdOf(file['url']);
    if (fileId === undefined || files.find(fileId)?.userId !== session.userId) throw notFound();
    return files.contentOf(fileId);
  }

  return {
    exportPDF: (call) => {
      const { values, settings } = call;
      const path = requirePage(call);
      const layout: PageLayout = {
        format: values.optionalText('format') ?? 'A4',
        isLandscape: values.optionalText('orientation') === 'landscape',
        hasMargin: values.flag('showMargin'),
        ...dimensionsOf(values),
      };
      return start(call, {
        format: 'pdf',
        nameField: 'pdfFileName',
        draw: (printer, signal) => drawUp(settings.exporter, 'page', { ...printer, path, layout }, signal),
      });
    },
    exportImage: (call) => {
      const path = requirePage(call);
      const format = pictureFormatOf(call.values.optionalText('type'));
      const layout = { format, ...dimensionsOf(call.values) };
      return start(call, {
        format,
        nameField: 'imageFileName',
        draw: (printer, signal) => drawUp(call.settings.exporter, 'picture', { ...printer, path, layout }, signal),
      });
    },
    exportWebappRenderer: (call) => {
      const { values } = call;
      const kind = values.text('entityType');
      if (kind !== 'PAPER' && kind !== 'PROJECT_BOARD') throw invalid('entityType');
      const id = values.id('entityId');
      const given = values.text('format');
      const format = given === 'PDF' ? 'pdf' : pictureFormatOf(given);
      const options = {
        model: values.optionalId('selectedBranch'),
        // The request for a PDF has no such choice: there a branch comes with all that hangs on it.
        includeDescendants: format === 'pdf' || values.flag('includeDescendants'),
        includeBranchIcons: values.flag('includeBranchIcons'),
      };
      const draw = (printer: Printer, signal: AbortSignal): Promise<Uint8Array> => {
        // The right may have gone while the job waited.
        const board = requireExported(call, kind, id);
        const names = kind === 'PROJECT_BOARD' ? linkedNames(call.core.work(call.session), id) : {};
        const drawing = { kind, id, format, options: { ...options, linkedNames: names } } as const;
        return asRenderer(call, accounts, board, (token) =>
          drawUp(call.settings.exporter, 'board', { ...printer, ...drawing, token }, signal),
        );
      };
      return start(call, { format, nameField: 'filename', stem: requireExported(call, kind, id).entity.name, draw });
    },
  };
}
