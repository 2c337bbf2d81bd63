import type { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { type Stamp, UploadAttachments } from './attachments';

/** Files of a task; its history tells of them by a comment. */
export class UploadTaskAttachments extends UploadAttachments {
  protected override readonly eventTrackingLabel = 'Task';

  protected override addPatches(builder: PatchBuilder, stamp: Stamp, attachmentIds: readonly string[]): PatchBuilder {
    return builder.add('comments', {
      _id: crypto.randomUUID(),
      ...stamp,
      notifiedUsers: [],
      attachments: attachmentIds.map((attachmentId) => ({ attachmentId })),
      text: '',
    });
  }
}
