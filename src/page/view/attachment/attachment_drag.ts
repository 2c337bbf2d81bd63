import type { AnyEntity } from '../../collection/entities';
import { type DragSession, makeDraggable } from '../../kit/drag/drag';
import { makeDropTarget } from '../../kit/drag/drop_target';
import type { UploadStore } from '../../sync/upload/attachments';
import { DuplicateTarget, readAttachmentSource } from '../../sync/upload/duplicate_target';

const accept = '.attachment-draggable';

/** Lets every attachment within the host that carries "attachment-draggable" be dragged, shown by its file name. */
export function makeAttachmentsDraggable(host: HTMLElement): () => void {
  return makeDraggable(host, {
    items: accept,
    grip: { x: 5, y: 5 },
    makeHelper(item) {
      const helper = document.createElement('div');
      helper.className = 'attachment-helper';
      helper.dir = 'auto';
      helper.textContent = readAttachmentSource(item.dataset)?.attachment.filename ?? '';
      return helper;
    },
  });
}

export interface AttachmentTargetOptions {
  entityManager: UploadStore;
  /** The entity that gets a copy of what is dropped. */
  model: AnyEntity;
  /** Asked at the drop: it says why when it refuses. */
  mayTake?: (() => boolean) | undefined;
  /** Runs before the copy is asked for. */
  dropExtra?: ((drag: DragSession, target: Element) => void) | undefined;
  over?: ((drag: DragSession, target: Element) => void) | undefined;
  out?: ((drag: DragSession, target: Element) => void) | undefined;
}

/** Takes attachments that are dragged here from elsewhere. Answers how to end that. */
export function makeAttachmentTarget(el: Element, options: AttachmentTargetOptions): () => void {
  const { dropExtra, over: onOver, out: onOut } = options;
  const target = new DuplicateTarget(options);
  return makeDropTarget(el, {
    accept,
    onOver,
    onOut,
    onDrop(drag, at) {
      if (options.mayTake?.() === false) return;
      dropExtra?.(drag, at);
      target.handleDropEvent(drag.item);
    },
  });
}
