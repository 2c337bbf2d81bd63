/*
 * Lets the cards of one list take drops: a dragged member, a dragged attachment of another entity,
 * or files. Two drop targets cover the whole list from the start, while a zone for files is made
 * card by card as a drag first enters it. Each way finds its task through the card's `data-id` and
 * has a check of the user's rights. Running uploads are counted by task, which feeds
 * `isUploading`, and the card is redrawn at each step of that count.
 */
import { i18n } from '../../../shared/i18n/current';
import type { TaskRight } from '../../../shared/protocol/rights';
import { Alert } from '../../base/alert/alert';
import { makeDropTarget } from '../../kit/drag/drop_target';
import { makeDropZone } from '../../kit/drop_zone';
import type { Task } from '../../model/task';
import type { UploadStore } from '../../sync/upload/attachments';
import { DuplicateTarget } from '../../sync/upload/duplicate_target';
import { UploadTaskAttachments } from '../../sync/upload/task_attachments';
import type { CardHost } from './task';
import { askOnTask, mayOnTask } from './task_rights';

export const cardSelector = '.pill-task-wrapper';
const addAttachment = 'task/update/attachments/add';

/** The task of the card that an element stands in. */
export function taskAt(store: UploadStore, el: EventTarget | null): Task | undefined {
  // `closest` also matches the element itself, so a card can be passed as well as something inside
  // it.
  const card = el instanceof Element ? el.closest<HTMLElement>(cardSelector) : null;
  return store.getCollection('TASK').get(card?.dataset['id']);
}

/** For the face of a member that was dropped on a task. */
export function assignDropped(store: UploadStore, task: Task, userId: string | undefined): void {
  // A missing id or a member who is assigned already ends here in silence. The warning is reached
  // only when `addAssignee` was tried and returned false.
  if (!userId || task.isUserAssigned(userId) || task.addAssignee(store, userId)) return;
  Alert.warn(i18n.getSingular('Only members of its Task Board can be assigned to this task.'));
}

/** What can be dropped on the cards of one list: members, attachments of other entities, and files. */
export class CardDrops {
  /** How many files are on their way, by task. */
  readonly #uploads = new Map<string, number>();
  /**
   * Keeps repeated `dragenter` events from giving a card a second zone. It holds the cards weakly,
   * so those taken off the page can still be collected.
   */
  readonly #zones = new WeakSet<Element>();

  constructor(
    private readonly host: CardHost,
    private readonly list: HTMLElement,
    private readonly store: UploadStore,
    private readonly redraw: (task: Task) => void,
  ) {
    this.#accept('.member-draggable', 'assignment-drop', 'task/update/assigned/add', (task, { dataset }) =>
      assignDropped(store, task, dataset['id']),
    );
    this.#accept('.attachment-draggable', 'attachment-drop', addAttachment, (model, dragged) =>
      new DuplicateTarget({ entityManager: store, model }).handleDropEvent(dragged),
    );
    // Capturing runs on the list before the event gets down to the card, so a zone made here can
    // still receive the same `dragenter`.
    host.listenToDom(list, 'dragenter', ({ target }) => this.#makeZone(target), { capture: true });
  }

  isUploading(task: Task): boolean {
    return this.#uploads.has(task.id);
  }

  #accept(accept: string, mark: string, path: TaskRight, take: (task: Task, dragged: HTMLElement) => void): void {
    const end = makeDropTarget(this.list, {
      accept,
      targets: cardSelector,
      onOver: (_drag, card) => card.classList.add('indicate-drop', mark),
      onOut: (_drag, card) => card.classList.remove('indicate-drop', mark),
      onDrop: ({ item }, card) => {
        // Looked up at the drop, not at the start of the drag, so a task that has gone meanwhile
        // is skipped. `askOnTask` tells the user when the right is missing, and `take` is not
        // called then.
        const task = taskAt(this.store, card);
        if (task && askOnTask(this.store, task, path)) take(task, item);
      },
    });
    this.host.own(end);
  }

  /** Only a card that something was dragged over gets one; it goes with the card. */
  #makeZone(target: EventTarget | null): void {
    const card = target instanceof Element ? target.closest<HTMLElement>(cardSelector) : null;
    const task = taskAt(this.store, card);
    if (!card || !task || this.#zones.has(card)) return;
    this.#zones.add(card);
    makeDropZone(card, {
      // Asked through a function, so that rights that change after the zone was made still count.
      mayDrop: () => mayOnTask(this.store, task, addAttachment),
      onFiles: (files) => this.#upload(task, files),
    });
  }

  #upload(task: Task, files: readonly File[]): void {
    // The entry is deleted at zero because `isUploading` goes by the key alone. Three files give
    // 3, 2, 1 and then no entry, with four redraws; two more dropped while one is left make 3.
    const count = (step: number): void => {
      const left = (this.#uploads.get(task.id) ?? 0) + step;
      if (left) this.#uploads.set(task.id, left);
      else this.#uploads.delete(task.id);
      this.redraw(task);
    };
    const uploader = new UploadTaskAttachments({ entityManager: this.store, entity: task, showProgress: () => {} });
    // The whole batch is counted before the first upload starts. Otherwise a callback that came at
    // once would step from 0 to -1, which would be stored as if files were under way.
    count(files.length);
    for (const file of files) uploader.upload({ file, generateThumbnail: true }, () => count(-1));
  }
}
