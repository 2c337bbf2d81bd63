/*
 * Takes one file, dropped or chosen, uploads it at once and lets it be added only when the upload
 * has delivered an entry. Both ways in end in `handleFileSelect`, which puts a new upload record
 * in place of the last. Progress and completion write to that record and ask for a render, and the
 * template draws whatever the current record says.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { AttachmentEntry } from '../../../shared/protocol/fields/entries';
import { Dialog } from '../../base/overlay/dialog';
import { chooseFiles, makeDropZone } from '../../kit/drop_zone';
import { UploadAttachments, type UploadStore } from '../../sync/upload/attachments';
import { drawCancelButton, drawCloseButton } from '../common/dialog_parts';
import { drawProgress } from '../input/pending_rows';

/**
 * The entry is there only after a successful upload, so it also tells a finished upload from a
 * running one.
 */
interface Upload {
  name: string;
  percent: number;
  cancel: AbortController;
  entry?: AttachmentEntry;
}

/** Uploads one file, and closes with its entry when that is to go on the whiteboard. */
export class CreateAttachmentEntity extends Dialog<{ entry: AttachmentEntry }> {
  readonly #uploader: UploadAttachments;
  /** The one that was chosen last. */
  #upload: Upload | undefined;
  #information = '';

  constructor({ entityManager }: { entityManager: UploadStore }) {
    super();
    this.#uploader = new UploadAttachments({ entityManager, showProgress: () => {} });
    this.own(makeDropZone(this.el, { onFiles: (files) => this.handleFileSelect(files) }));
    // Without a result nothing will use the upload, so it is aborted. With one, the entry has been
    // handed on.
    this.own(() => !this.result && this.#upload?.cancel.abort());
  }

  handleFileSelect([file, ...others]: readonly File[]): void {
    // An empty list changes nothing: message and upload stay as they were.
    if (!file) return;
    this.requestRender();
    // Only the first file counts here. An image returns before the abort below, so a file chosen
    // earlier keeps uploading, or stays ready to be added.
    if (file.type.startsWith('image/')) {
      this.#information = i18n.getSingular('This is an image. Add it with Image, or drop it on the whiteboard.');
      return;
    }
    this.#information = others.length ? i18n.getSingular('An element holds one file: only the first was taken.') : '';
    this.#upload?.cancel.abort();
    const upload: Upload = { name: file.name, percent: 0, cancel: new AbortController() };
    this.#upload = upload;
    // Writes to the record of its own upload, not to `#upload`: late progress of a replaced file
    // can't move the bar of the new one.
    const onProgress = (percent: number): void => {
      upload.percent = percent;
      this.requestRender();
    };
    this.#uploader.upload({ file, onProgress, signal: upload.cancel.signal }, (_error, entry) => {
      // Only the current upload may clear the field. Choose A and then B: if A's callback comes
      // without an entry, `#upload` is B by then and stays.
      if (entry) upload.entry = entry;
      else if (this.#upload === upload) this.#upload = undefined;
      this.requestRender();
    });
  }

  protected override template(): TemplateResult {
    const upload = this.#upload;
    const entry = upload?.entry;
    const choose = async (): Promise<void> => this.handleFileSelect(await chooseFiles({ isMultiple: false }));
    return html`<div class="modal whiteboard-dialog">
      <header>
        <h2>${i18n.getSingular('Select an Attachment')}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">
        <button type="button" class="drop-zone" autofocus @click=${choose}>
          <i class="icon-upload"></i>${i18n.getSingular('Drop files here or click to select from computer')}
        </button>
        ${
          upload
            ? html`<p class="chosen-file">
                <i class="icon-${entry ? 'done' : 'file'}"></i><span class="clip" dir="auto">${upload.name}</span>
                ${entry ? nothing : drawProgress(upload.percent)}
              </p>`
            : nothing
        }
        <p class="muted" role="status" ?hidden=${!this.#information}>${this.#information}</p>
      </div>
      <footer>
        ${drawCancelButton()}
        <button
          type="button"
          class="btn btn-primary"
          ?disabled=${!entry}
          @click=${() => entry && this.close({ entry })}
        >
          ${i18n.getSingular('Add')}
        </button>
      </footer>
    </div>`;
  }
}
