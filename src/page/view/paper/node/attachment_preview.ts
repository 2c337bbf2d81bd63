// In no screen of the program.
import { html, type TemplateResult } from 'lit-html';
import type { AttachmentEntry } from '../../../../shared/protocol/fields/entries';
import { View } from '../../../base/halvoran/view';
import type { PaperItem } from '../../../model/paper_item';
import type { API } from '../../../sync/api/api';
import { drawThumbnail } from '../../entity/attachments/list_item';
import { badgeOf } from '../../input/pending_rows';

export interface AttachmentPreviewOptions {
  entityManager: { getAPI(): Pick<API, 'getDownloadLocation'> };
  model: PaperItem;
  attachment: AttachmentEntry;
}

/**
 * A failed request is repeated after the wait until three have been made, so there are at most two
 * waits. After that the badge stays without a picture.
 */
const [RETRY_WAIT_TIME, mostRequests] = [3000, 3];

/** The small picture of one file of an item. An address that the service hands out holds for a while only, so it stays in here. */
export class AttachmentPreview extends View {
  /**
   * Starts with the thumbnail address of the entry, if it has one; then nothing is requested.
   * Otherwise the answer of #ask fills it.
   */
  #url: string | null | undefined;
  #requests = 0;

  constructor(private readonly options: AttachmentPreviewOptions) {
    super();
    this.el.className = 'attachment-thumbnail-container attachment-preview-container';
    this.#url = options.attachment.thumbnailUrl;
  }

  override render(): this {
    // Only the first drawing without an address starts a request. The counter keeps later drawings
    // from starting another chain beside the retries, and the badge is drawn at once without
    // waiting for the answer.
    if (!this.#url && !this.#requests) this.#ask();
    return super.render();
  }

  protected override template(): TemplateResult {
    return html`<span class="file-badge attachment-thumb"
      >${badgeOf(this.options.attachment)}${drawThumbnail(this.#url)}</span
    >`;
  }

  #ask(): void {
    const { entityManager, model, attachment } = this.options;
    const asked = { entityType: 'PAPER_ITEM', entityId: model.id, attachmentId: attachment._id } as const;
    this.#requests++;
    const request = entityManager.getAPI().getDownloadLocation(asked, ({ status, body }) => {
      // An answer that comes after removal must neither draw nor plan another attempt.
      if (this.isRemoved) return;
      // A 200 without an address counts as a failure too, and leads to the retry below.
      this.#url = status === 200 ? body?.url : undefined;
      if (this.#url) this.requestRender();
      else if (this.#requests < mostRequests) this.after(RETRY_WAIT_TIME, () => this.#ask());
    });
    this.own(() => request.abort());
  }
}
