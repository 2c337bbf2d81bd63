import type { PaperItem } from '../../model/paper_item';
import { UploadAttachments, type UploadStore } from './attachments';

/** Files of an item on a mind map. */
export class UploadPaperItemAttachments extends UploadAttachments {
  protected override readonly eventTrackingLabel = 'Branch';
  readonly #item: PaperItem | undefined;

  constructor(options: { entityManager: UploadStore; entity?: PaperItem | undefined; showProgress: () => void }) {
    super(options);
    this.#item = options.entity;
  }

  protected override onLoadSuccess(): void {
    const { entityManager } = this;
    const paperId = this.#item?.get('paperId');
    if (paperId) entityManager.getCollection('PAPER').get(paperId)?.updateLocalLastUpdatedValues(entityManager);
  }
}
