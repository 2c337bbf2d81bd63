import type { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { Task } from '../../model/task';
import { type Stamp, UploadAttachments, type UploadStore } from './attachments';

/** Files of a task; its history tells of them by a comment. */
export class UploadTaskAttachments extends UploadAttachments {
  protected override readonly eventTrackingLabel = 'Task';
  readonly #task: Task | undefined;

  constructor(options: { entityManager: UploadStore; entity?: Task | undefined; showProgress: () => void }) {
    super(options);
    this.#task = options.entity;
  }

  protected override addPatches(builder: PatchBuilder, stamp: Stamp, attachmentIds: readonly string[]): PatchBuilder {
    return builder.add('comments', {
      _id: crypto.randomUUID(),
      ...stamp,
      notifiedUsers: [],
      attachments: attachmentIds.map((attachmentId) => ({ attachmentId })),
      text: '',
    });
  }

  protected override onLoadSuccess(): void {
    const { entityManager } = this;
    const projectId = this.#task?.get('projectId');
    if (projectId) entityManager.getCollection('PROJECT').get(projectId)?.updateLocalLastUpdatedValues(entityManager);
  }
}
