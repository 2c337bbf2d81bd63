import type { AttachmentEntry } from '../../../../shared/protocol/fields/entries';
import type { View } from '../../../base/halvoran/view';
import { isImageAttachment } from '../../../model/attachments';
import type { API } from '../../../sync/api/api';
import { type Holder, kindOf } from '../item';

export interface ThumbnailStore {
  getAPI(): Pick<API, 'getEntityAttachmentThumbnailUrls'>;
}

const requestKeys = { TASK: 'taskIds', PAPER_ITEM: 'paperItemIds', DISCUSSION: 'discussionIds' } as const;

/** The addresses of the small pictures of an entity's files. They hold for a while only, so they live no longer than their host. */
export class Thumbnails {
  readonly #urls = new Map<string, Readonly<Record<string, string>>>();
  #abort: (() => void) | undefined;

  constructor(
    private readonly host: Pick<View, 'own' | 'requestRender'>,
    private readonly store: ThumbnailStore,
    private readonly model: Holder,
  ) {}

  /** Pictures in a chat also have a larger one. */
  get(attachmentId: string, isLarge = false): string | undefined {
    const urls = this.#urls.get(attachmentId);
    return (isLarge && urls?.['mediumUrl']) || urls?.['thumbnailUrl'];
  }

  /** Asks once for all that are missing, and draws the host again when they have come. */
  load(entries: readonly AttachmentEntry[]): void {
    const { id } = this.model;
    const kind = kindOf(this.model);
    const isMissing = (entry: AttachmentEntry): boolean =>
      !this.#urls.has(entry._id) && (Boolean(entry.thumbnailUrl) || isImageAttachment(entry));
    if (kind === 'PROJECT_BOARD_ITEM' || !entries.some(isMissing)) return;
    this.#abort?.();
    const request = this.store
      .getAPI()
      .getEntityAttachmentThumbnailUrls(
        { [requestKeys[kind]]: [id], ...(kind === 'DISCUSSION' && { extraSizes: ['mediumUrl'] }) },
        ({ status, body }) => {
          if (status !== 200) return;
          for (const [attachmentId, url] of Object.entries(body?.[id] ?? {})) {
            if (url && !this.#urls.has(attachmentId))
              this.#urls.set(attachmentId, typeof url === 'string' ? { thumbnailUrl: url } : url);
          }
          this.host.requestRender();
        },
      );
    this.#abort = this.host.own(() => request.abort());
  }
}
