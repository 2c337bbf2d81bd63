import type { IncomingMessage, ServerResponse } from 'node:http';
import { localServiceOrigin } from '../../shared/desktop_conf';
import { isEntityKind } from '../../shared/protocol/kinds';
import { filesPath, isDrawing, type StoredFile } from '../core/files';
import { invalid, notFound } from '../core/refusal';
import { requireSight } from '../core/rights';
import { handled, send } from '../http/answers';
import { type CallContext, type Handlers, siteOf } from '../http/call';
import { addressOfAttachment, attachmentsOf, requireOwner, thumbnailsOf } from './attachments';
import { encodedName, type FileStore, uploadsPath } from './file_store';
import { mostPoints } from './picture_size';

/** Pictures that a browser draws without running anything in them. */
const inlineTypes = new Set(['image/png', 'image/jpeg', 'image/gif', 'image/webp']);

const thumbnails =
  (kind: Parameters<typeof thumbnailsOf>[1], list: string, files: FileStore) =>
  ({ core, session, values }: CallContext): ReturnType<typeof thumbnailsOf> => {
    const sizes = typeof values.all['extraSizes'] === 'string' ? [] : values.texts('extraSizes');
    return thumbnailsOf(core.work(session), kind, values.ids(list), sizes, files);
  };

export function fileHandlers(files: FileStore): Handlers {
  return {
    getUploadLocation: ({ session, settings, values, request }) => {
      const size = values.number('filesize');
      if (!Number.isInteger(size) || size < 0) throw invalid('filesize');
      const { uploadId, url } = files.newLocation({
        userId: session.userId,
        name: values.text('filename').slice(0, 255),
        size,
        contentType: values.optionalText('contentType')?.slice(0, 255) || 'application/octet-stream',
        isPublic: values.flag('public'),
      });
      // The window knows the service by one name, whatever lies in between. All others post where they have asked.
      const isOfWindow = request.headers.origin === settings.origin;
      const site = isOfWindow ? localServiceOrigin : siteOf(request, settings);
      return { url, form: { url: `${site}${uploadsPath}${uploadId}` } };
    },
    getDownloadLocation: ({ core, session, params, values }) => {
      const { word, id, attachmentId } = params;
      const owner = requireOwner(core.work(session), word, id);
      const address = addressOfAttachment(owner, attachmentId);
      // Who names copies wants to show the file in a page, where a drawing has no other picture.
      const copies = files.isDrawing(address) ? values.texts('extraSizes') : [];
      const url = files.signed(owner, copies.length ? addressOfAttachment(owner, attachmentId, copies) : address);
      if (url === undefined) throw notFound();
      return { url };
    },
    getTaskThumbnailUrls: thumbnails('TASK', 'taskIds', files),
    getPaperItemThumbnailUrls: thumbnails('PAPER_ITEM', 'paperItemIds', files),
    getDiscussionThumbnailUrls: thumbnails('DISCUSSION', 'discussionIds', files),
    duplicateAttachment: ({ core, session, values }) => {
      const one = core.work(session).get(values.id('entityId'));
      const kind = values.text('entityType');
      if (!isEntityKind(kind) || one?.kind !== kind) throw notFound();
      requireSight(core.work(session), one, session.userId);
      const attachmentId = values.text('attachmentId');
      const isCoverImage = values.flag('isCoverImage');
      const attachment = attachmentsOf(one).find(({ _id }) => _id === attachmentId);
      const cover = 'coverImage' in one.entity ? one.entity.coverImage : undefined;
      const fileId = files.fileOf(one, attachment?.url ?? (isCoverImage ? cover?.largeUrl : undefined));
      if (fileId === undefined) throw notFound();
      return { newUrl: files.copy(fileId, session.userId, isCoverImage) };
    },
    getImage: ({ core, session, values, request, response }) => {
      const one = core.work(session).get(values.id('entityId'));
      if (!one || one.kind !== values.text('entityType')) throw notFound();
      requireSight(core.work(session), one, session.userId);
      const fileId = files.fileOf(one, addressOfAttachment(one, values.text('id')));
      const file = fileId && files.find(fileId);
      if (!file) throw notFound();
      sendFile(files, fileId, file, request, response);
      return handled;
    },
  };
}

function sendFile(
  files: FileStore,
  fileId: string,
  file: StoredFile,
  { headers }: IncomingMessage,
  response: ServerResponse,
): void {
  const isHuge = (files.pointsOf(fileId) ?? 0) > mostPoints;
  // Browsers draw a picture whatever its type is said to be. They name what they want it for; a download is a navigation.
  if (isHuge && (headers['sec-fetch-mode'] ?? 'navigate') !== 'navigate') {
    send(response, 415);
    return;
  }
  // Whoever opens a drawing by itself sees it there: from a disk its scripts would run. No page gets it as a picture.
  const isOpenedDrawing = isDrawing(file) && !!headers.accept?.includes('text/html');
  const isInline = isOpenedDrawing || (inlineTypes.has(file.contentType) && !isHuge);
  const name = encodedName(file.name).replaceAll("'", '%27');
  const reading = files.read(fileId);
  reading.once('error', () => send(response, 404));
  reading.once('open', () => {
    response.writeHead(200, '', {
      'Content-Type': isInline ? file.contentType : 'application/octet-stream',
      'Content-Length': file.size,
      'Content-Disposition': `${isInline ? 'inline' : 'attachment'}; filename*=UTF-8''${name}`,
      // Without its styles a drawing is black.
      'Content-Security-Policy':
        "default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:; sandbox",
      Vary: 'Origin, Accept',
      'X-Content-Type-Options': 'nosniff',
      'Cross-Origin-Resource-Policy': 'cross-origin',
      'Cache-Control': file.isPublic ? 'public, max-age=31536000, immutable' : 'private, max-age=600',
    });
    reading.pipe(response);
  });
  response.once('close', () => reading.destroy());
}

/** The posts of new files and the files themselves, whose addresses are no calls. Answers false for other paths. */
export function serveFiles(files: FileStore) {
  return async (request: IncomingMessage, response: ServerResponse, url: URL): Promise<boolean> => {
    const { pathname, searchParams } = url;
    if (request.method === 'POST' && pathname.startsWith(uploadsPath)) {
      const [uploadId = '', action] = pathname.slice(uploadsPath.length).split('/');
      if (action === 'discard') files.discard(uploadId);
      else await files.receive(uploadId, request);
      send(response, 204);
      return true;
    }
    if (request.method !== 'GET' || !pathname.startsWith(filesPath)) return false;
    const [fileId = ''] = pathname.slice(filesPath.length).split('/');
    const file = files.find(fileId);
    if (!file || !files.isOpen(fileId, file, searchParams)) throw notFound();
    sendFile(files, fileId, file, request, response);
    return true;
  };
}
