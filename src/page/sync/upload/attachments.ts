import { i18n } from '../../../shared/i18n/current';
import { drawingType } from '../../../shared/pictures';
import { type AttachmentEntry, AttachmentTypes } from '../../../shared/protocol/fields/entries';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { UploadLocation } from '../../../shared/protocol/routes';
import { Alert } from '../../base/alert/alert';
import { getFileContentType, isFileImage } from '../../base/file/util';
import { serverNow } from '../../base/server_time/server_time';
import { increment, track } from '../../base/tracking/tracking';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { AnyEntity, EntityStore } from '../../collection/entities';
import type { API } from '../api/api';
import type { ApiResult } from '../service_types';
import { createFileForExtraSize, type ImageFileSize, type PictureCopy } from './picture_copy';
import { noteOnTheWay } from './on_the_way';
import { discardUpload, UploadFailure, uploadFileToS3, uploadInTurn, wordFailure } from './util';

export interface UploadStore extends EntityStore {
  getAPI(): Pick<API, 'getUploadLocation' | 'duplicateAttachment'>;
}

export interface UploadOptions {
  file: File;
  generateThumbnail?: boolean;
  /** Copies to make of a picture, besides the thumbnail. */
  extraImageFileSizes?: readonly ImageFileSize[];
  /** Hears the ids of all files chosen together once the service has them on the entity. */
  updateEntityCallback?: ((attachmentIds: string[]) => void) | undefined;
  data?: unknown;
  /** "UPLOAD" when not given. */
  attachmentType?: string;
  /** Anyone with the address can read the file, as is needed for avatars and covers. */
  publicUpload?: boolean;
  /** Hears how much of the file has been sent, from 0 to 100. */
  onProgress?: (percent: number) => void;
  /** Breaks the upload off. Nothing of the file stays, also when it was stored already. */
  signal?: AbortSignal | undefined;
}

export type UploadCallback = (error: Error | null, attachment?: AttachmentEntry) => void;

export interface UploadInProgress {
  readonly file: File;
  /** From 0 to 100. */
  progress: number;
  done: boolean;
  readonly options: UploadOptions;
  /** Breaks it off, whatever the reason. */
  readonly signal: AbortSignal;
  readonly signedOut: AbortSignal;
  /** Called once the file has its place, or has failed. */
  readonly end: () => void;
  /** What the storage and the copies say about the file so far. */
  fields: { url: string; thumbnailUrl: string | null; [sizeField: string]: string | number | null };
}

/** Such a file may be refused, which is told before its turn has come. Thousands that ask at once would wait too long for an answer. */
const largeBytes = 32 * 1024 * 1024;
const thumbnailSize: ImageFileSize = { id: 'thumbnail', size: 256, forceSquare: true, urlProperty: 'thumbnailUrl' };
/** The larger preview that pictures have in a chat and on a whiteboard. */
export const mediumSize: ImageFileSize = {
  id: 'medium',
  size: 600,
  urlProperty: 'mediumUrl',
  dimensionProperties: { height: 'mediumHeight', width: 'mediumWidth' },
};

/** Stores files, and adds those chosen together to their entity in one edit. */
export class UploadAttachments {
  readonly entityManager: UploadStore;
  /** Without one, each file is only handed to the caller. */
  readonly entity: AnyEntity | undefined;
  protected readonly eventTrackingLabel: string = '';
  readonly #showProgress: () => void;
  readonly #uploads = new Map<string, UploadInProgress>();

  constructor(options: { entityManager: UploadStore; entity?: AnyEntity | undefined; showProgress: () => void }) {
    if (!options.entityManager) throw new Error('Must specify opts.entityManager');
    if (!options.showProgress) throw new Error('Must specify opts.showProgress function');
    this.entityManager = options.entityManager;
    this.entity = options.entity;
    this.#showProgress = options.showProgress;
  }

  /** By attachment id, in the order in which they began; empty when nothing is on its way. */
  getUploadsInProgress(): ReadonlyMap<string, UploadInProgress> {
    return this.#uploads;
  }

  upload(options: UploadOptions, callback?: UploadCallback): void {
    const { file } = options;
    const { signal: signedOut, end } = noteOnTheWay();
    options.signal?.addEventListener('abort', end);
    const signal = options.signal ? AbortSignal.any([options.signal, signedOut]) : signedOut;
    const fields = { url: '', thumbnailUrl: null };
    const upload = { file, progress: 0, done: false, options, signal, signedOut, end, fields };
    const id = crypto.randomUUID();
    this.#uploads.set(id, upload);
    this.#showProgress();
    void this.#run(id, upload, callback);
  }

  /** Adds what else belongs into the same edit. */
  protected addPatches(builder: PatchBuilder, _stamp: Stamp, _attachmentIds: readonly string[]): PatchBuilder {
    return builder;
  }

  async #run(id: string, upload: UploadInProgress, callback: UploadCallback | undefined): Promise<void> {
    let failure: Error | undefined;
    try {
      await this.#store(upload);
    } catch (error) {
      failure = error instanceof Error ? error : new Error('Failed to upload file', { cause: error });
    }
    // Nobody is left to be told, and nothing may follow under the next sign-in.
    if (upload.signedOut.aborted) return;
    const { user } = this.entityManager;
    upload.done = !failure;
    // The other files are still wanted.
    if (failure || !user) {
      this.#uploads.delete(id);
      upload.end();
    }
    if (!user) return;
    if (failure && !upload.signal.aborted) tellFailure(failure);
    try {
      if (failure) callback?.(failure);
      else callback?.(null, entryOf(id, upload, { addedBy: user.id, addedAt: serverNow() }));
    } finally {
      // Its caller has named it.
      if (!this.entity) upload.end();
      this.#endBatch(user.id);
    }
  }

  /** One file after the other, the chosen one first. */
  async #store(upload: UploadInProgress): Promise<void> {
    const { file, fields, options, signal } = upload;
    const early = file.size > largeBytes ? await this.#findPlace(file, upload) : undefined;
    await uploadInTurn(file.size, async () => {
      signal.throwIfAborted();
      // Drawing the copies of one that is refused would hold up the page.
      const place = early ?? (await this.#findPlace(file, upload));
      const copies = await copiesOf(options);
      const progressCallback = (event: ProgressEvent): void => {
        if (event.lengthComputable) upload.progress = (event.loaded / event.total) * 100;
        else console.log('VIEW:ATTACHMENT: cannot compute percent');
        options.onProgress?.(upload.progress);
      };
      await uploadFileToS3({ file, form: place.form, progressCallback, signal });
      fields.url = place.url;
      for (const [{ urlProperty, dimensionProperties }, copy] of copies) {
        const { url, form } = await this.#findPlace(copy.file, upload);
        await uploadFileToS3({ file: copy.file, form, signal });
        fields[urlProperty] = url;
        if (!dimensionProperties) continue;
        fields[dimensionProperties.height] = copy.height;
        fields[dimensionProperties.width] = copy.width;
      }
    });
  }

  async #findPlace(file: File, { options, signal }: UploadInProgress): Promise<UploadLocation> {
    const request = {
      filename: file.name,
      filesize: file.size,
      contentType: getFileContentType(file),
      public: options.publicUpload ?? false,
      useV2Upload: true,
    };
    const result = await new Promise<ApiResult<UploadLocation>>((resolve) => {
      this.entityManager.getAPI().getUploadLocation(request, resolve);
    });
    const { url, form } = result.body ?? {};
    if (result.status !== 200 || !url || !form) throw new UploadFailure(result, false);
    signal.throwIfAborted();
    signal.addEventListener('abort', () => void discardUpload(form));
    return { url, form };
  }

  #endBatch(userId: string): void {
    const uploads = [...this.#uploads];
    if (!uploads.length || uploads.some(([, { done }]) => !done)) return;
    this.#uploads.clear();
    try {
      if (this.entity && !this.entity.isDeleted()) this.#addTo(this.entity, uploads, userId);
    } finally {
      for (const [, { end }] of uploads) end();
    }
  }

  #addTo(entity: AnyEntity, uploads: readonly [string, UploadInProgress][], addedBy: string): void {
    const addedAt = serverNow();
    const builder = new PatchBuilder();
    for (const [id, upload] of uploads) {
      const entry = entryOf(id, upload, { addedBy, addedAt });
      builder.add('attachments', entry);
      sendWebEvent(this.eventTrackingLabel, 'Attach File');
      track('attachment uploaded', { source: entry.type });
      increment('#attachments uploaded');
    }
    const ids = uploads.map(([id]) => id);
    const callbacks = new Set(uploads.map(([, { options }]) => options.updateEntityCallback));
    this.entityManager.updateEntity({
      entity,
      patches: this.addPatches(builder, { addedBy, addedAt }, ids).getPatches(),
      processedCallback: ({ status }) => {
        if (status === 200) for (const callback of callbacks) callback?.(ids);
      },
    });
  }
}

/** Who added something, and when by the service's time. */
export type Stamp = Pick<AttachmentEntry, 'addedBy' | 'addedAt'>;

function entryOf(_id: string, { file, fields, options }: UploadInProgress, stamp: Stamp): AttachmentEntry {
  const { attachmentType: type = AttachmentTypes.UPLOAD, data = null } = options;
  return { _id, ...stamp, filename: file.name, filesize: file.size, type, ...(data !== null && { data }), ...fields };
}

/** Only what can be drawn has copies. A picture that the browser can't read is stored alone, like any other file. */
async function copiesOf({
  file,
  extraImageFileSizes = [],
  generateThumbnail = false,
}: UploadOptions): Promise<[ImageFileSize, PictureCopy][]> {
  const isVector = file.type === drawingType;
  if (!isFileImage(file) && !isVector) return [];
  const copies: [ImageFileSize, PictureCopy][] = [];
  const sizes = generateThumbnail ? [...extraImageFileSizes, thumbnailSize] : extraImageFileSizes;
  try {
    for (const size of isVector ? [mediumSize, thumbnailSize] : sizes)
      copies.push([size, await createFileForExtraSize({ mainFile: file, data: size })]);
  } catch {
    return [];
  }
  return copies;
}

function tellFailure(error: Error): void {
  console.error('Upload failed', error);
  const failure = error instanceof UploadFailure ? error : undefined;
  const code = failure?.answer.body?.error?.code;
  if (code === 'FILESIZE_TOO_LARGE') return;
  if (failure?.isUnanswered) {
    Alert.error(
      failure.hasBegun
        ? i18n.getSingular('The upload was broken off: the service does not answer. Please try again.')
        : i18n.getSingular('There is no connection. Files and images can be uploaded once you are back online.'),
    );
    return;
  }
  // A guest has pasted it, for instance.
  if (code === 'PERMISSION_DENIED') {
    Alert.warn(i18n.getSingular('You need an account to add files and images here.'));
    return;
  }
  const unknown = i18n.getSingular(
    'An unknown error occurred during upload. Please try again, or if this continues to happen contact {{emailLink}}.',
    { emailLink: i18n.supportEmail },
  );
  Alert.error(wordFailure(error, unknown));
}
