import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { drags } from '../../kit/drag/drag';
import { nextIndex } from '../../kit/menu';
import { RowList } from '../../kit/row_list';
import type { ShellEntityManager } from '../app/contracts';
import { createFolder } from '../folder/create';
import { ancestorsOf, buildFolderTree, linkFolders } from '../folder/tree';
import { drawLine, dressLine, expandedFolderIds, listLines, type TreeLine } from './folder_picker_item';
import { goTo, type HomePlace } from './places';

const hintKey = 'seenFoldersHint';

/** The folders in the menu of the home. Where the menu lies in a row, the tree drops down from its entry. */
export class FolderPicker extends View {
  readonly #entityManager: ShellEntityManager;
  readonly #rows = new RowList<TreeLine>(
    ({ key }) => key,
    drawLine,
    (row, line) => dressLine(row, line, line.folder.id === this.#place.folderId),
  );
  #lines: TreeLine[] = [];
  #place: HomePlace = { contentType: 'all' };
  #isExpanded = true;
  #isDropDown = false;

  constructor({ entityManager }: { entityManager: ShellEntityManager }) {
    super();
    this.#entityManager = entityManager;
    this.el.id = 'folder-container';
    const tree = this.#rows.el;
    tree.role = 'tree';
    tree.ariaLabel = i18n.getSingular('Folders');
    this.listenTo(entityManager.getCollection('FOLDER'), 'settled', (news) => {
      if (news.changed.some((folder) => news.hasChanged(folder, 'documents'))) this.#revealActive();
      this.requestRender();
    });
    this.listenToDom(tree, 'click', ({ target }) => {
      const line = this.#lineOf(target);
      if (!line) return;
      const isOnArrow = target instanceof Element && target.closest('.expand-arrow') && line.isExpanded !== undefined;
      if (isOnArrow) this.#expand(line, !line.isExpanded);
      else this.#open(line);
    });
    this.listenToDom(this.el, 'keydown', (event) => this.#onKey(event));
    this.listenToDom(
      document,
      'pointerdown',
      (event) => event.composedPath().includes(this.el) || this.#foldDropDown(),
    );
    this.listenTo(drags, 'start', ({ item }) => this.#isDropDown && item.dataset['entityId'] && this.#showTree(true));
    this.listenTo(drags, 'end', () => this.#foldDropDown());
  }

  setPlace(place: HomePlace): void {
    this.#place = place;
    this.#revealActive();
    this.#foldDropDown();
    this.render();
  }

  setDropDown(isDropDown: boolean): void {
    if (isDropDown === this.#isDropDown) return;
    this.#isDropDown = isDropDown;
    this.#showTree(!isDropDown);
  }

  override render(): this {
    const folders = this.#entityManager.getCollection('FOLDER');
    this.#lines = listLines(buildFolderTree(this.#entityManager, true), (id) => folders.get(id));
    this.#rows.show(this.#lines);
    const rows = this.#elements();
    const stop =
      rows.find((row) => row === document.activeElement) ?? rows.find((row) => row.matches('.active')) ?? rows[0];
    for (const row of rows) row.tabIndex = row === stop ? 0 : -1;
    return super.render();
  }

  protected override template(): TemplateResult {
    const { contentType, folderId } = this.#place;
    const isActive = contentType === 'folders' && (!folderId || this.#isDropDown);
    const hasFolders = this.#lines.length > 0;
    return html`<div class=${classMap({ 'nav-item': true, 'folder-root': true, active: isActive })} data-drop="folder">
        <button
          type="button"
          class="place"
          aria-current=${isActive ? 'page' : nothing}
          @click=${() => goTo({ contentType: 'folders' })}
        >
          <i class="icon-folder"></i>${i18n.getSingular('Folders')}
        </button>
        ${
          hasFolders
            ? html`<button
                type="button"
                class="btn btn-quiet btn-icon small root-arrow"
                title=${this.#isExpanded ? i18n.getSingular('Hide folders') : i18n.getSingular('Show folders')}
                aria-expanded=${this.#isExpanded}
                @click=${() => this.#showTree(!this.#isExpanded)}
              >
                <i class="icon-chevron-down"></i>
              </button>`
            : nothing
        }
        <button
          type="button"
          class="btn btn-quiet btn-icon small new-folder"
          title=${i18n.getSingular('New folder')}
          @click=${() => void this.#createFolder()}
        >
          <i class="icon-plus"></i>
        </button>
      </div>
      <div class="folder-tree" ?hidden=${!this.#isExpanded || !hasFolders}>${this.#rows.el}${this.#drawHint()}</div>`;
  }

  #drawHint(): TemplateResult | typeof nothing {
    const storage = this.#entityManager.getStorage();
    if (storage.get(hintKey)) return nothing;
    const close = (): void => {
      storage.set(hintKey, true);
      this.render();
    };
    return html`<p class="folder-hint small muted">
      ${i18n.getSingular('Drag boards onto a folder to file them.')}
      <button type="button" class="btn btn-quiet btn-icon small" title=${i18n.getSingular('Close')} @click=${close}>
        <i class="icon-close"></i>
      </button>
    </p>`;
  }

  async #createFolder(): Promise<void> {
    const parent = this.#entityManager.getCollection('FOLDER').get(this.#place.folderId);
    const folderId = await createFolder(this.#entityManager, parent);
    if (folderId && !this.isRemoved) goTo({ contentType: 'folders', folderId });
  }

  #revealActive(): void {
    const { folderId } = this.#place;
    if (folderId)
      for (const id of ancestorsOf(linkFolders(this.#entityManager).get(folderId))) expandedFolderIds.add(id);
  }

  #showTree(isExpanded: boolean): void {
    this.#isExpanded = isExpanded;
    this.render();
  }

  #foldDropDown(): void {
    if (!this.#isDropDown || !this.#isExpanded) return;
    if (this.#rows.el.contains(document.activeElement)) this.el.querySelector<HTMLElement>('.root-arrow')?.focus();
    this.#showTree(false);
  }

  #elements(): HTMLElement[] {
    return [...this.#rows.el.querySelectorAll<HTMLElement>('li')];
  }

  #lineOf(target: EventTarget | null): TreeLine | undefined {
    const key = target instanceof Element ? target.closest('li')?.dataset['id'] : undefined;
    return this.#lines.find((line) => line.key === key);
  }

  #open({ folder }: TreeLine): void {
    goTo({ contentType: 'folders', folderId: folder.id });
  }

  #expand({ folder }: TreeLine, isExpanded: boolean): void {
    if (isExpanded) expandedFolderIds.add(folder.id);
    else expandedFolderIds.delete(folder.id);
    this.render();
  }

  #onKey(event: KeyboardEvent): void {
    const { key } = event;
    if (key === 'Escape') return this.#foldDropDown();
    const line = this.#lineOf(event.target);
    if (!line) return;
    const at = this.#lines.indexOf(line);
    let next = nextIndex(key, at, this.#lines.length);
    if (key === 'Enter' || key === ' ') this.#open(line);
    else if (key === 'ArrowRight' && line.isExpanded) next = at + 1;
    else if (key === 'ArrowRight' || (key === 'ArrowLeft' && line.isExpanded)) this.#expand(line, key === 'ArrowRight');
    else if (key === 'ArrowLeft')
      next = this.#lines.findLastIndex(({ depth }, index) => index < at && depth < line.depth);
    else if (next === undefined) return;
    event.preventDefault();
    if (next === undefined) return;
    this.#elements()[next]?.focus();
    this.render();
  }
}
