import { html, nothing, type TemplateResult } from 'lit-html';
import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import { create as bindCopy } from '../../base/clipboard/clipboard';
import { settle } from '../../base/halvoran/settle';
import { Dialog } from '../../base/overlay/dialog';
import { blurBehind } from '../../base/overlay/modal';
import { linkTo } from '../../base/router/links';
import type { EntityStore } from '../../collection/entities';
import { InlineEdit } from '../../kit/inline_edit';
import type { Folder } from '../../model/folder';
import { hasPermission } from '../../model/permissions/permissions';
import { drawDialogHeader } from './create';

/** The settings of a folder: its name, its link, and its end. */
export class Edit extends Dialog {
  readonly #entityManager: EntityStore;
  readonly #folder: Folder;
  readonly #name: InlineEdit;

  constructor({ entityManager, model }: { entityManager: EntityStore; model: Folder }) {
    super();
    this.#entityManager = entityManager;
    this.#folder = model;
    this.#name = new InlineEdit(document.createElement('div'), {
      value: model.getName(),
      label: i18n.getSingular('Name'),
      placeholder: model.getName() ? i18n.getSingular('e.g. My Folder') : i18n.getSingular('Set folder name'),
      opensOnClick: true,
    });
    this.#name.on('save', (name) => (name ? model.setName(entityManager, name) : this.#name.setValue(model.getName())));
    this.own(() => this.#name.destroy());
    this.own(blurBehind());
    this.listenTo(model, 'change:name', () => this.#name.setValue(model.getName()));
    this.listenTo(model, 'change:permissions', () => this.requestRender());
    this.listenTo(model, 'change:deleted', () => this.close());
    this.modal.on('hide', () => model.getDeleted() || this.#name.submit());
    this.modal.on('shown', () => {
      const button = this.el.querySelector('.copy-link');
      const binding =
        button && bindCopy(button, { text: linkTo('folder', { folderId: model.id }), container: this.el });
      this.own(() => binding?.destroy());
    });
  }

  #mayDelete(): boolean {
    return hasPermission('folder/update/deleted', this.#folder.get('permissions'));
  }

  protected override template(): TemplateResult {
    const mayDelete = this.#mayDelete();
    return html`<div class="modal folder-dialog">
      ${drawDialogHeader(i18n.getSingular('Folder settings'))}
      <div class="body">
        <div class="field folder-name"><span class="label">${i18n.getSingular('Name')}</span>${this.#name.el}</div>
      </div>
      <footer>
        <button
          type="button"
          class="btn btn-quiet warn start delete-folder"
          ?disabled=${!mayDelete}
          title=${mayDelete ? nothing : i18n.getSingular("You don't have permission to delete this Folder")}
          @click=${() => this.#askToDelete()}
        >
          <i class="icon-delete"></i>${i18n.getSingular('Delete Folder')}
        </button>
        <button type="button" class="btn copy-link"><i class="icon-link"></i>${i18n.getSingular('Copy link')}</button>
        <button type="button" class="btn btn-primary" @click=${() => this.close()}>${i18n.getSingular('Done')}</button>
      </footer>
    </div>`;
  }

  #askToDelete(): void {
    const entityManager = this.#entityManager;
    const folder = this.#folder;
    const entityLabel = folder.getTypeLabel();
    const warning = i18n.getSingular('Deleting the {{entityLabel}} {{entityName}} is permanent and cannot be undone.', {
      entityLabel,
      entityName: `'<bdi>${escapeHtml(folder.getName())}</bdi>'`,
    });
    const note = i18n.getSingular(
      "<strong>Please Note:</strong> Only the Folder itself will be deleted - your boards will return to the 'Boards' list on the Home screen.",
    );
    Alert.deleteConfirm({ entityType: entityLabel, message: `${warning}<br><br>${note}` }, (isConfirmed) => {
      if (!isConfirmed || folder.getDeleted() || !this.#mayDelete()) return;
      settle(() => {
        // The service takes it out of its parent by itself.
        const parent = entityManager.getCollection('FOLDER').findByDocument(folder);
        parent?.removeDocument(entityManager, 'FOLDER', folder.id, false);
        folder.setDeleted(entityManager);
      });
    });
  }
}
