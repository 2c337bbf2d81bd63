import { Attachments } from '../../entity/attachments';
import type { ChatOptions } from '../history_view';
import { canDragAttachment, followDragPlace } from '../util';

/** All the files of a chat. They can be dragged while the open board would take them. */
export class AttachmentsList extends Attachments {
  constructor({ entityManager, model, currentAppContent }: ChatOptions) {
    const place = { entityManager, currentAppContent };
    super({ entityManager, model, isDraggable: () => canDragAttachment(place) });
    followDragPlace(this, place, () => this.requestRender());
  }
}
