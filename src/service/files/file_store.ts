import { createHmac, randomBytes, randomUUID, timingSafeEqual } from 'node:crypto';
import {
  createReadStream,
  createWriteStream,
  mkdirSync,
  type ReadStream,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { writeFile } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import busboy from 'busboy';
import { dayMs, hourMs, minuteMs } from '../../shared/days';
import { localServiceOrigin } from '../../shared/desktop_conf';
import { servicePrefixes } from '../../shared/protocol/routes';
import type { Core } from '../core/core';
import type { Held } from '../core/entity';
import { filesPath, findFile, isDrawing, opensFile, type StoredFile } from '../core/files';
import { invalid, notFound, Refusal } from '../core/refusal';
import { headOf } from './picture_size';

export const uploadByteLimit = 100 * 1024 * 1024;
/** Many large files wait for each other, and one whose line breaks is sent again. */
const locationMs = dayMs;
/** A post whose line has died without being closed says nothing any more. */
const silentMs = 2 * minuteMs;
const signatureMs = 10 * minuteMs;

export const uploadsPath = `${servicePrefixes.api}/uploads/`;

interface Location extends StoredFile {
  fileId: string;
  until: number;
}

/** The name as a part of an address. Half a character, as is left where a long name was cut, has no place there. */
export const encodedName = (name: string): string => encodeURIComponent(Buffer.from(name).toString());

/** Uploaded files in a folder, under names of the service's own; what is known of them lies in the store. */
export class FileStore {
  readonly #core: Core;
  readonly #folder: string;
  /** Uploads on their way. What a killed process leaves there nobody waits for. */
  readonly #unfinished: string;
  readonly #receiving = new WeakSet<IncomingMessage>();
  #tidyAt = 0;

  constructor(core: Core, folder: string) {
    this.#core = core;
    this.#folder = folder;
    this.#unfinished = join(folder, 'unfinished');
    rmSync(this.#unfinished, { recursive: true, force: true });
    mkdirSync(this.#unfinished, { mode: 0o700 });
  }

  /** A place for one file of one size. */
  newLocation(file: StoredFile): { uploadId: string; url: string } {
    if (file.size > uploadByteLimit) throw new Refusal(400, 'FILESIZE_TOO_LARGE', { uploadByteLimit });
    const { storage, environment } = this.#core;
    const now = Date.now();
    const fileId = environment.newId();
    const uploadId = randomBytes(24).toString('hex');
    const location: Location = { ...file, fileId, until: now + locationMs };
    storage.transaction(() => {
      if (now > this.#tidyAt) this.#forgetLocations(now);
      storage.writeRecord('upload', uploadId, JSON.stringify(location));
    });
    return { uploadId, url: this.addressOf(fileId, file.name) };
  }

  /** Thousands may wait: they are not all read for each new one. */
  #forgetLocations(now: number): void {
    const { storage } = this.#core;
    this.#tidyAt = now + hourMs;
    for (const { key, text } of storage.findRecords('upload', '')) {
      if ((JSON.parse(text) as Location).until < now) storage.writeRecord('upload', key, undefined);
    }
  }

  #findLocation(uploadId: string): Location | undefined {
    const text = this.#core.storage.readRecord('upload', uploadId);
    const location = text === undefined ? undefined : (JSON.parse(text) as Location);
    return location && location.until > Date.now() ? location : undefined;
  }

  isReceiving(request: IncomingMessage): boolean {
    return this.#receiving.has(request);
  }

  /** After a break of the line the same file comes again, while the first post may still hang, or was stored without an answer. */
  async receive(uploadId: string, request: IncomingMessage): Promise<void> {
    const location = this.#findLocation(uploadId);
    if (!location) throw notFound();
    const { fileId, userId, name, size: wanted, contentType, isPublic } = location;
    const file: StoredFile = { userId, name, size: wanted, contentType, isPublic };
    const partial = join(this.#unfinished, randomUUID());
    request.setTimeout(silentMs);
    this.#receiving.add(request);
    try {
      const size = await writeFilePart(request, partial, file.size);
      if (size !== file.size) throw invalid('filesize');
      if (this.find(fileId)) return;
      // Given up meanwhile.
      if (!this.#findLocation(uploadId)) throw notFound();
      renameSync(partial, this.#pathOf(fileId));
    } finally {
      this.#receiving.delete(request);
      rmSync(partial, { force: true });
    }
    this.#core.storage.writeRecord('file', fileId, JSON.stringify(file));
  }

  /** Its owner has given the file up. What is attached to something by now stays. */
  discard(uploadId: string): void {
    const { storage } = this.#core;
    const location = this.#findLocation(uploadId);
    if (!location) return;
    const { fileId } = location;
    storage.writeRecord('upload', uploadId, undefined);
    if (!this.find(fileId) || storage.findRecords('file-place', `${fileId}/`).length > 0) return;
    storage.writeRecord('file', fileId, undefined);
    rmSync(this.#pathOf(fileId), { force: true });
  }

  /** Keeps a file that the service has made, and answers its address. */
  async store(userId: string, name: string, contentType: string, content: Uint8Array): Promise<string> {
    const fileId = this.#core.environment.newId();
    await writeFile(this.#pathOf(fileId), content, { mode: 0o600, flush: true });
    return this.#note(fileId, { userId, name, size: content.length, contentType, isPublic: false });
  }

  /** The same for the upgrade, which lets nobody in between. */
  storeNow(file: Omit<StoredFile, 'size'>, content: Uint8Array): string {
    const fileId = this.#core.environment.newId();
    writeFileSync(this.#pathOf(fileId), content, { mode: 0o600, flush: true });
    return this.#note(fileId, { ...file, size: content.length });
  }

  #note(fileId: string, file: StoredFile): string {
    this.#core.storage.writeRecord('file', fileId, JSON.stringify(file));
    return this.addressOf(fileId, file.name);
  }

  find(fileId: string): StoredFile | undefined {
    return findFile(this.#core.storage, fileId);
  }

  /** The file behind an address that stands in the entity; none that the entity does not open to its readers. */
  fileOf(one: Held, address: unknown): string | undefined {
    const fileId = this.fileIdOf(address);
    return fileId !== undefined && opensFile(this.#core.storage, one, fileId) ? fileId : undefined;
  }

  read(fileId: string): ReadStream {
    return createReadStream(this.contentOf(fileId));
  }

  /** How many points the picture has, if it is one. */
  pointsOf(fileId: string): number | undefined {
    try {
      const head = headOf(this.contentOf(fileId));
      return head && head.width * head.height;
    } catch {
      // A file that is gone or cut short: whoever reads it is told.
      return undefined;
    }
  }

  /** Another address for the same contents, with an owner and readers of its own. */
  copy(fileId: string, userId: string, isPublic: boolean): string {
    const file = this.find(fileId);
    if (!file) throw notFound();
    const copyId = this.#core.environment.newId();
    const copy: StoredFile = { ...file, userId, isPublic, contentId: file.contentId ?? fileId };
    this.#core.storage.writeRecord('file', copyId, JSON.stringify(copy));
    return this.addressOf(copyId, file.name);
  }

  /** The address that entities keep: it names no port, which may be another one at each start. */
  addressOf(fileId: string, name: string): string {
    return `${localServiceOrigin}${filesPath}${fileId}/${encodedName(name)}`;
  }

  /** The file behind an address of this service; none for addresses elsewhere. */
  fileIdOf(address: unknown): string | undefined {
    if (typeof address !== 'string' || !address.startsWith(`${localServiceOrigin}${filesPath}`)) return undefined;
    const [id = ''] = address.slice(`${localServiceOrigin}${filesPath}`.length).split('/');
    return this.find(id) ? id : undefined;
  }

  isDrawing(address: string): boolean {
    const file = this.find(this.fileIdOf(address) ?? '');
    return file !== undefined && isDrawing(file);
  }

  /** An address that opens the entity's file for some minutes to whoever holds it. Those elsewhere stay as they are. */
  signed(one: Held, address: string): string | undefined {
    if (this.fileIdOf(address) === undefined) return address;
    const fileId = this.fileOf(one, address);
    if (fileId === undefined) return undefined;
    const until = Date.now() + signatureMs;
    return `${address.split('?')[0]}?until=${until}&signature=${this.#signature(fileId, until)}`;
  }

  isOpen(fileId: string, file: StoredFile, query: URLSearchParams): boolean {
    if (file.isPublic) return true;
    const until = Number(query.get('until'));
    const given = Buffer.from(query.get('signature') ?? '');
    const right = Buffer.from(this.#signature(fileId, until));
    return until > Date.now() && given.length === right.length && timingSafeEqual(given, right);
  }

  #signature(fileId: string, until: number): string {
    return createHmac('sha256', this.#key()).update(`${fileId} ${until}`).digest('hex');
  }

  #key(): string {
    const { storage } = this.#core;
    const held = storage.readRecord('setting', 'file-key');
    if (held !== undefined) return held;
    const key = randomBytes(32).toString('hex');
    storage.writeRecord('setting', 'file-key', key);
    return key;
  }

  /** The path of what the file holds. */
  contentOf(fileId: string): string {
    return this.#pathOf(this.find(fileId)?.contentId ?? fileId);
  }

  /** Ids are the service's own; what has another form leads nowhere. */
  #pathOf(fileId: string): string {
    if (!/^[\da-f-]{36}$/.test(fileId)) throw notFound();
    const folder = join(this.#folder, fileId.slice(0, 2));
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    return join(folder, fileId);
  }
}

function formParser(request: IncomingMessage, size: number): busboy.Busboy {
  const limits = { files: 1, fields: 20, fieldSize: 10_000, fileSize: size + 1 };
  try {
    return busboy({ headers: request.headers, limits });
  } catch {
    throw invalid('form');
  }
}

/** Writes the part named "file" to the disk and answers its size. */
async function writeFilePart(request: IncomingMessage, path: string, size: number): Promise<number> {
  const parser = formParser(request, size);
  let writing: Promise<number> | undefined;
  let fault: Error | undefined;
  parser.on('file', (name, stream) => {
    if (name !== 'file') {
      // When the post is cut off this stream fails too; the parser tells of it.
      stream.on('error', () => undefined).resume();
      return;
    }
    const file = createWriteStream(path, { mode: 0o600, flush: true });
    writing = pipeline(stream, file).then(() => file.bytesWritten);
    writing.catch((error: unknown) => {
      // A fault of the disk: the parser would wait for ever for somebody to take the rest.
      if (!(error instanceof Error && 'syscall' in error)) return;
      fault = error;
      parser.destroy();
    });
  });
  await pipeline(request, parser).catch(() => {
    throw fault ?? invalid('form');
  });
  if (!writing) throw invalid('file');
  return writing;
}
