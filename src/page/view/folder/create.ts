import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Dialog, openDialog } from '../../base/overlay/dialog';
import { increment, track } from '../../base/tracking/tracking';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { EntityStore } from '../../collection/entities';
import type { Folder } from '../../model/folder';
import { getDefaultPermissions } from '../../model/permissions/permissions';
import { drawCancelButton, drawCloseButton } from '../common/dialog_parts';

/** Asks for the name of a new folder and makes it, at the top. */
export class FolderCreate extends Dialog<{ folderId: string }> {
  readonly #entityManager: EntityStore;

  constructor({ entityManager }: { entityManager: EntityStore }) {
    super();
    this.#entityManager = entityManager;
  }

  protected override template(): TemplateResult {
    return html`<form class="modal folder-dialog" @submit=${(event: Event) => this.#submit(event)}>
      ${drawDialogHeader(i18n.getSingular('New folder'))}
      <div class="body">
        <div class="field">
          <label for="folder-name">${i18n.getSingular('Name')}</label>
          <input
            id="folder-name"
            class="input"
            dir="auto"
            autocomplete="off"
            placeholder=${i18n.getSingular('e.g. My Folder')}
          />
        </div>
      </div>
      <footer>
        ${drawCancelButton()}
        <button class="btn btn-primary">${i18n.getSingular('Create folder')}</button>
      </footer>
    </form>`;
  }

  #submit(event: Event): void {
    event.preventDefault();
    const entityManager = this.#entityManager;
    const { user } = entityManager;
    const field = this.el.querySelector('input');
    if (!field || !user || !this.modal.isOpen) return;
    const name = field.value.trim();
    if (!name) {
      this.setFormFieldError(field);
      return field.focus();
    }
    sendWebEvent('Folder', 'Create');
    const permissions = structuredClone(getDefaultPermissions(user, 'folder'));
    const attributes = { name, createdBy: user.id, documents: [], permissions };
    const folder = entityManager.addEntity({ entityType: 'FOLDER', attributes });
    track('folder create');
    increment('#folders created');
    this.close({ folderId: folder.id });
  }
}

export const drawDialogHeader = (title: string): TemplateResult =>
  html`<header>
    <h2>${title}</h2>
    ${drawCloseButton()}
  </header>`;

/** Lets the person make a folder, inside the one that is open. Answers its id. */
export async function createFolder(
  entityManager: EntityStore,
  parent: Folder | undefined,
): Promise<string | undefined> {
  const { folderId } = (await openDialog(new FolderCreate({ entityManager }))) ?? {};
  if (folderId && parent && !parent.getDeleted()) parent.addDocument(entityManager, 'FOLDER', folderId);
  return folderId;
}
