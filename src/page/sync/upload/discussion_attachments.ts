import { UploadAttachments } from './attachments';

/** Files of a chat. */
export class UploadDiscussionAttachments extends UploadAttachments {
  protected override readonly eventTrackingLabel = 'Discussion';
}
