/*
 * Offers the ways to bring in maps and carries out the upload of files itself. Dropped and chosen
 * files both end in the same upload, which stores them, asks the service to import those that
 * arrived, closes the dialog and then names the ones that failed. The cloud is only a way out of
 * here: the dialog closes with a result that tells the caller to show the list of maps. While
 * files are uploading, both ways are held back.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { hasAbility } from '../../base/abilities';
import { Alert } from '../../base/alert/alert';
import { prettyJoin } from '../../base/text/util';
import { chooseFiles, makeDropZone, runFiveAtOnce } from '../../kit/drop_zone';
import { uploadFile } from '../../sync/upload/stored_file';
import type { ShellEntityManager } from '../app/contracts';
import { BoardDialog, type FadeOption } from '../board/board_dialog';
import { drawCloseButton } from '../common/dialog_parts';
import { CloudAccount } from './tavorell_cloud/account';
import { drawWaiting, tellRefusedImport } from './tavorell_cloud/cloud';

/** The way in for maps of Tavorell: as files, or through its cloud. */
export class ImportMindmaps extends BoardDialog<{ showImportTavorellCloud?: boolean; filesToImport?: boolean }> {
  readonly #entityManager: ShellEntityManager;
  /**
   * Set when an upload starts and not set back, since the upload ends with the dialog closed.
   */
  #isUploading = false;

  constructor(options: FadeOption & { entityManager: ShellEntityManager }) {
    super(options);
    this.#entityManager = options.entityManager;
    // A function and not a value, because the answer changes once an upload has begun.
    const mayDrop = (): boolean => hasAbility('TVX_IMPORT') && !this.#isUploading;
    this.own(makeDropZone(this.el, { mayDrop, onFiles: (files) => void this.#upload(files) }));
    // The drop zone is set up before this, so files can still be dropped by somebody who lacks the
    // cloud.
    if (!hasAbility('TAVORELL_IMPORT')) return;
    const account = this.addView('cloud', new CloudAccount(options.entityManager)).render();
    account.on('event:view-mindmaps', () => this.#isUploading || this.handOver({ showImportTavorellCloud: true }));
  }

  protected override template(): TemplateResult {
    const choose = (): void => void chooseFiles().then((files) => this.#upload(files));
    const zone = html`<button type="button" class="drop-zone" @click=${choose}>
      <i class="icon-upload"></i>
      <strong>${i18n.getSingular('Drop Tavorell files here, or choose them')}</strong>
      <span class="small">${i18n.getSingular('Each .tvx file becomes a new Mind Map.')}</span>
    </button>`;
    const ways = html`${hasAbility('TVX_IMPORT') ? zone : nothing}${this.slot('cloud')}`;
    return html`<div class="modal import-mindmaps">
      <header>
        <h2>${i18n.getSingular('Import Mind Maps')}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">${this.#isUploading ? drawWaiting(i18n.getSingular('Uploading...')) : ways}</div>
    </div>`;
  }

  /** Closing the dialog meanwhile calls the import off. */
  async #upload(files: readonly File[]): Promise<void> {
    // Files may be chosen after the dialog has gone or while others are uploading, so each way in
    // is checked here and not only where it begins.
    if (!files.length || this.#isUploading || this.isRemoved) return;
    this.#isUploading = true;
    // Drawing the waiting text takes away the button that may have had the focus, so the first
    // button still in the dialog receives it.
    this.render().el.querySelector('button')?.focus();
    const api = this.#entityManager.getAPI();
    // Whether the dialog is open is asked when each file's turn comes. After closing, the files
    // still waiting give false and are not uploaded.
    const results = await runFiveAtOnce(files, async (file) => this.modal.isOpen && uploadFile(api, file, file.name));
    if (!this.modal.isOpen) return;
    // Failures stay in the list as undefined so that positions match those of the files. With
    // seven files of which the first and last were stored, entries 1 to 5 are undefined, and these
    // positions give the names for the message.
    const stored = results.map((result) =>
      result.status === 'fulfilled' && typeof result.value === 'object' ? result.value : undefined,
    );
    const tvxFiles = stored.filter((file) => file !== undefined);
    // Without a single stored file nothing is requested, and the result of the dialog is false.
    // The message about failures comes after closing, so it appears either way.
    if (tvxFiles.length) api.importTvx({ tvxFiles }, tellRefusedImport);
    this.close({ filesToImport: tvxFiles.length > 0 });
    const failed = files.filter((_, index) => !stored[index]).map(({ name }) => name);
    if (failed.length) Alert.error(i18n.getSingular('{{names}} could not be uploaded.', { names: prettyJoin(failed) }));
  }
}
