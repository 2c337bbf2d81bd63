import type { AttachmentEntry } from '../../../shared/protocol/fields/entries';
import { Cache } from '../../base/cache/cache';
import { type Stamp, UploadAttachments, type UploadOptions, type UploadStore } from '../../sync/upload/attachments';
import type { AttachmentDraft, AttachmentTaker } from '../attachment/sources';
import type { PendingRow } from './pending_rows';

/** The copies that are made of a picture. */
export type PictureSizes = Pick<UploadOptions, 'generateThumbnail' | 'extraImageFileSizes'>;

interface Pending extends PendingRow {
  type: string;
  /** Once the storage has it. */
  draft?: AttachmentDraft;
  /** Of a file: breaks the upload off, and takes back what the storage has. */
  cancel?: AbortController;
}

/** Uploads come first, whatever their type. */
const rankOf = ({ type }: Pending): number => ['DROPBOX', 'GOOGLE_DRIVE', 'LINK'].indexOf(type);

interface PendingOptions {
  /** Under this name they outlast the program, like the text beside them: a file once it is stored. */
  draftId?: string | undefined;
  pictureSizes?: PictureSizes;
  sortsAttachments?: boolean;
}

/** The files and links that wait to go with the next text. A file is one of them from the moment it is chosen. */
export class PendingAttachments implements AttachmentTaker {
  /** Set by whoever shows them now. */
  onChange = (): void => {};
  readonly #items = new Map<string, Pending>();

  constructor(
    private readonly entityManager: UploadStore,
    private readonly options: PendingOptions = {},
  ) {
    const { draftId } = options;
    const kept = draftId && new Cache({ entityManager }).getCommentFilesCache(draftId);
    if (kept) this.addDrafts(JSON.parse(kept) as AttachmentDraft[]);
  }

  get rows(): PendingRow[] {
    return this.#ordered();
  }

  get size(): number {
    return this.#items.size;
  }

  get isUploading(): boolean {
    return [...this.#items.values()].some(({ draft }) => !draft);
  }

  /** A file that fails is told and leaves; the others stay. */
  addFiles(files: readonly File[], type = 'UPLOAD', onEnd?: (isStored: boolean) => void, givenUp?: AbortSignal): void {
    const uploader = new UploadAttachments({ entityManager: this.entityManager, showProgress: () => {} });
    for (const file of files) {
      const cancel = new AbortController();
      const item: Pending = { _id: crypto.randomUUID(), filename: file.name, type, progress: 0, cancel };
      this.#items.set(item._id, item);
      givenUp?.addEventListener('abort', () => this.remove(item._id));
      const change = (changes: Partial<Pending>): void => {
        Object.assign(item, changes);
        if (this.#items.has(item._id)) this.onChange();
      };
      const onProgress = (progress: number): void => change({ progress });
      const { signal } = cancel;
      const options = { ...this.options.pictureSizes, file, attachmentType: type, onProgress, signal };
      uploader.upload(options, (_error, draft) => {
        if (draft) change({ draft, progress: undefined });
        else this.remove(item._id);
        this.#keep();
        onEnd?.(draft !== undefined);
      });
    }
    this.onChange();
  }

  addDrafts(drafts: readonly AttachmentDraft[]): void {
    for (const draft of drafts) {
      const _id = crypto.randomUUID();
      this.#items.set(_id, { _id, filename: draft.filename, type: draft.type, draft });
    }
    this.#keep();
    this.onChange();
  }

  /** It is not wanted. */
  remove(id: string): void {
    const item = this.#items.get(id);
    if (!this.#items.delete(id)) return;
    item?.cancel?.abort();
    this.#keep();
    this.onChange();
  }

  /** They have gone with their text. */
  clear(): void {
    this.#items.clear();
    this.#keep();
    this.onChange();
  }

  /** Those that are ready, as they are stored. */
  getEntries(stamp: Stamp): AttachmentEntry[] {
    return this.#ordered().flatMap(({ _id, draft }) => (draft ? { ...draft, _id, ...stamp } : []));
  }

  #keep(): void {
    const { draftId } = this.options;
    if (!draftId) return;
    const drafts = [...this.#items.values()].flatMap(({ draft }) => draft ?? []);
    const { entityManager } = this;
    new Cache({ entityManager }).updateCommentFilesCache(draftId, drafts.length ? JSON.stringify(drafts) : undefined);
  }

  #ordered(): Pending[] {
    const items = [...this.#items.values()];
    return this.options.sortsAttachments ? items.toSorted((a, b) => rankOf(a) - rankOf(b)) : items;
  }
}
