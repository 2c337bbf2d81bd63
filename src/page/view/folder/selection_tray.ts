/*
 * Shows a small toolbar while boards are ticked and moves them to a folder picked from a tree. The
 * selection is not owned here: it arrives with the 'folders:change:selection' event, and clearing
 * it is likewise an event for others to act on. What is kept are references, which are turned into
 * models when the picker opens and again when a folder is chosen.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { FolderDocumentRef } from '../../../shared/protocol/fields/folder';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { announce } from '../../kit/announce';
import type { Folder } from '../../model/folder';
import { moveToFolder } from '../board/move_to_folder';
import { openEntityTreePicker } from './entity_tree_picker';
import { getModelsFromEntities } from './util';

/** The tools for the ticked boards; there while some are. */
export class SelectionTray extends View {
  #documents: readonly FolderDocumentRef[] = [];

  constructor(private readonly entityManager: EntityStore) {
    super();
    this.el.className = 'folder-selection';
    this.listenTo(Events, 'folders:change:selection', ({ documents }) => {
      // A copy, so that a later change to the sender's list cannot alter this one without a
      // render.
      this.#documents = [...documents];
      this.requestRender();
    });
  }

  protected override template(): TemplateResult | typeof nothing {
    const count = this.#documents.length;
    // Drawing nothing leaves the view's element in place and listening, ready for the next
    // selection.
    if (!count) return nothing;
    const label = i18n.getSingular('{{count}} selected', { count });
    return html`<div class="tray ink" role="group" aria-label=${label}>
      <span class="label">${label}</span><i class="divider"></i>
      <button type="button" class="btn btn-quiet" aria-haspopup="dialog" @click=${(event: Event) => this.#pick(event)}>
        <i class="icon-folder"></i>${i18n.getSingular('Move to...')}
      </button>
      <button
        type="button"
        class="btn btn-quiet btn-icon"
        title=${i18n.getSingular('Clear selection')}
        @click=${() => this.#clear()}
      >
        <i class="icon-close"></i>
      </button>
    </div>`;
  }

  #pick({ currentTarget: button }: Event): void {
    const { entityManager } = this;
    const folders = entityManager.getCollection('FOLDER');
    if (!(button instanceof Element)) return;
    // The blank option is offered when at least one ticked board lies in a folder; with none in a
    // folder there would be nothing to take out.
    openEntityTreePicker(button, {
      entityManager,
      showBlankOption: getModelsFromEntities(entityManager, this.#documents).some((board) =>
        folders.findByDocument(board),
      ),
      onEntitySelect: (folder) => this.onFolderSelect(folder),
    });
  }

  /**
   * Undefined stands for no folder. The boards are looked up before the clearing, because the
   * clear event may bring back an empty selection and there would be nothing left to move.
   */
  onFolderSelect(folder: Folder | undefined): void {
    const boards = getModelsFromEntities(this.entityManager, this.#documents);
    this.#clear();
    moveToFolder(this.entityManager, boards, folder);
    announce(i18n.getSingular('Moved to {{name}}', { name: folder?.getName() ?? i18n.getSingular('No Folder') }));
  }

  /** The keys go on from the screen when the tray has gone. */
  #clear(): void {
    // The focus moves before the event, while the pressed button still exists; `preventScroll`
    // keeps the list where it is.
    this.el.closest<HTMLElement>('[tabindex]')?.focus({ preventScroll: true });
    Events.trigger('folders:clear:selection');
  }
}
