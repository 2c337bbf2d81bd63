import { UploadAttachments } from './attachments';

/** Files of an item on a mind map. */
export class UploadPaperItemAttachments extends UploadAttachments {
  protected override readonly eventTrackingLabel = 'Branch';
}
