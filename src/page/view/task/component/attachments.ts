// In no screen of the program.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../../shared/i18n/current';
import type { AttachmentEntry } from '../../../../shared/protocol/fields/entries';
import { getFormattedDateShort } from '../../../base/date/util';
import type { View } from '../../../base/halvoran/view';
import { makeDropZone } from '../../../kit/drop_zone';
import { openMenu } from '../../../kit/menu';
import { mayChangeFiles } from '../../attachment/rights';
import { chooseAttachments } from '../../attachment/sources';
import { drawFace } from '../../avatar/face_template';
import { EntityFiles } from '../../entity/attachments/files';
import { drawAttachment } from '../../entity/attachments/list_item';
import { Thumbnails } from '../../entity/attachments/thumbnails';
import { attachEntries, type AttachmentKind } from '../../input/attach_menu';
import type { TaskContext } from '../context';
import { drawUploadProgress, TaskField } from './field';

const attachmentsToShowDefault = 3;

/** Opens the places from which files can come, beside a button. */
export function openAttachMenu(owner: View, { entityManager, task }: TaskContext, button: HTMLElement): void {
  if (!mayChangeFiles(entityManager, task, 'attachments/add', true)) return;
  const choose = (kind: AttachmentKind): unknown =>
    kind === 'link' || chooseAttachments(kind, owner, entityManager, EntityFiles.of(entityManager, task));
  openMenu(button, attachEntries(entityManager, choose, { without: ['link', 'sketch'] }));
}

/** Who added a file, when, and the cloud in which it lies. */
function drawOrigin(context: TaskContext, { addedBy, addedAt, type }: AttachmentEntry): TemplateResult {
  const addedDate = getFormattedDateShort(addedAt);
  const inCloud: Record<string, string> = {
    DROPBOX: i18n.getSingular('{{addedDate}} - Dropbox File', { addedDate }),
    GOOGLE_DRIVE: i18n.getSingular('{{addedDate}} - Google Drive File', { addedDate }),
  };
  const faces = context.findUsers([addedBy]).map((user) => drawFace(user, { size: 20 }));
  return html`<span class="attachment-byline with-face">${faces}${inCloud[type] ?? addedDate}</span>`;
}

/** The first few files of a task, the others a click away, and a place to drop more. */
export class TaskAttachments extends TaskField {
  readonly #files: EntityFiles;
  readonly #thumbnails: Thumbnails;
  #isShowingAll = false;

  constructor(context: TaskContext) {
    super(context, 'task-attachments');
    const { entityManager, task } = context;
    const files = EntityFiles.of(entityManager, task);
    this.#files = files;
    this.#thumbnails = new Thumbnails(this, entityManager, task);
    const loadThumbnails = (): void => this.#thumbnails.load(task.get('attachments'));
    loadThumbnails();
    this.listenTo(task, 'change:attachments', loadThumbnails);
    this.listenTo(files, 'stored', loadThumbnails);
    this.listenTo(files, 'progress', () => this.requestRender());
    this.own(
      makeDropZone(this.el, {
        onFiles: (dropped) => files.addFiles(dropped),
        mayDrop: () => context.can('task/update/attachments/add'),
      }),
    );
  }

  protected override template(): TemplateResult {
    const { context } = this;
    const { entityManager, task: model } = context;
    const all = model.get('attachments');
    const count = all.length - attachmentsToShowDefault;
    const canDelete = context.can('task/update/attachments/remove');
    const drawRow = (attachment: AttachmentEntry): TemplateResult => {
      const thumbnailUrl = this.#thumbnails.get(attachment._id);
      return drawAttachment({
        entityManager,
        model,
        attachment,
        thumbnailUrl,
        byline: drawOrigin(context, attachment),
        canEdit: false,
        canDelete,
        onDelete: () => this.#files.remove(attachment),
      });
    };
    const toggle = (): void => {
      this.#isShowingAll = !this.#isShowingAll;
      this.render();
    };
    const more = html`<button type="button" class="link" @click=${toggle}>
      ${this.#isShowingAll ? i18n.getSingular('Show less') : i18n.getSingular('Show {{count}} more', { count })}
    </button>`;
    const zone = html`<button
      type="button"
      class="drop-zone"
      @click=${() => chooseAttachments('computer', this, entityManager, this.#files)}
    >
      ${i18n.getSingular('Drag files here or click to select from computer')}
    </button>`;
    return html`${repeat(this.#isShowingAll ? all : all.slice(0, attachmentsToShowDefault), ({ _id }) => _id, drawRow)}
    ${count > 0 ? more : nothing}${drawUploadProgress(this.#files.progress)}${context.can('task/update/attachments/add') ? zone : nothing}`;
  }
}
