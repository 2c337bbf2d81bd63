import { html, nothing, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { nextIndex } from '../../kit/menu';
import { openPopover } from '../../kit/popover';
import type { Folder } from '../../model/folder';
import { drawSearchField } from '../common/search_field';
import { buildFolderTree, type FolderTreeEntry } from './tree';

export interface EntityTreePickerOptions {
  entityManager: EntityStore;
  /** Offers "No Folder". */
  showBlankOption: boolean;
  onEntitySelect: (folder: Folder | undefined) => void;
}

/** All folders as a tree, with a field that finds them by name. */
class EntityTreePicker extends View {
  #text = '';

  constructor(private readonly options: EntityTreePickerOptions) {
    super();
    this.el.className = 'entity-tree-picker';
    this.listenTo(options.entityManager.getCollection('FOLDER'), 'settled', () => this.requestRender());
    this.listenToDom(this.el, 'keydown', (event) => this.#onKey(event));
  }

  #findFolders(): { folder: Folder; depth: number }[] {
    const { entityManager } = this.options;
    const folders = entityManager.getCollection('FOLDER');
    if (this.#text) return folders.filterByName(this.#text).models.map((folder) => ({ folder, depth: 0 }));
    const list = (entries: readonly FolderTreeEntry[], depth: number): { folder: Folder; depth: number }[] =>
      entries.flatMap(({ entityId, children = [] }) => {
        const folder = folders.get(entityId);
        return folder ? [{ folder, depth }, ...list(children, depth + 1)] : [];
      });
    return list(buildFolderTree(entityManager, true), 0);
  }

  protected override template(): TemplateResult {
    const found = this.#findFolders();
    const hasBlank = this.options.showBlankOption && !this.#text;
    const search = (text: string): void => {
      this.#text = text.trim();
      this.render();
    };
    const label = i18n.getSingular('Search folders');
    return html`${drawSearchField(label, search)}
      <div class="entries">
        ${hasBlank ? this.#drawEntry(undefined, 0) : nothing}
        ${found.map(({ folder, depth }) => this.#drawEntry(folder, depth))}
        ${found.length || hasBlank ? nothing : html`<p class="muted" role="status">${i18n.getSingular('Nothing was found')}</p>`}
      </div>`;
  }

  #drawEntry(folder: Folder | undefined, depth: number): TemplateResult {
    const choose = (): void => {
      this.trigger('view:closed');
      this.options.onEntitySelect(folder);
    };
    return html`<button type="button" class="menu-item" style=${styleMap({ '--depth': depth })} @click=${choose}>
      <i class=${folder ? 'icon-folder' : 'icon-close'}></i
      ><span class="clip" dir="auto">${folder ? folder.getName() : i18n.getSingular('No Folder')}</span>
    </button>`;
  }

  #onKey(event: KeyboardEvent): void {
    const stops = [...this.el.querySelectorAll<HTMLElement>('input, .menu-item')];
    const at = stops.findIndex((stop) => stop === event.target);
    if (event.isComposing) return;
    if (event.key === 'Enter' && at === 0 && this.#text) stops[1]?.click();
    else if (event.key.startsWith('Arrow') && nextIndex(event.key, at, stops.length) !== undefined) {
      stops[nextIndex(event.key, at, stops.length) ?? 0]?.focus();
    } else return;
    event.preventDefault();
  }
}

/** Lets the person choose a folder, beside a button. */
export function openEntityTreePicker(anchor: Element, options: EntityTreePickerOptions): void {
  const picker = new EntityTreePicker(options).render();
  const label = i18n.getSingular('Folders');
  const popup = openPopover(picker.el, { anchor, label, placement: 'top', onClose: () => picker.remove() });
  if (popup) picker.on('view:closed', popup.close);
  else picker.remove();
}
