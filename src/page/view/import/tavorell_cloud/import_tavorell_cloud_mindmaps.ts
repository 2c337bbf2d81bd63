import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../../shared/i18n/current';
import type { CloudFolder, CloudMap } from '../../../../shared/protocol/routes';
import { getFormattedDateShort } from '../../../base/date/util';
import { debounce } from '../../../base/timing/debounce';
import type { ShellEntityManager } from '../../app/contracts';
import { BoardDialog, type FadeOption } from '../../board/board_dialog';
import { drawCloseButton, isChecked } from '../../common/dialog_parts';
import { drawSearchField, searchAfterPause } from '../../common/search_field';
import {
  drawWaiting,
  folderLine,
  listedMaps,
  type ListOrder,
  needsSignIn,
  tellRefusedImport,
  unexpectedError,
} from './cloud';

const searchPauseMs = 300;

/** The maps that the person keeps in the cloud of Tavorell, to choose those that are to be imported. */
export class ImportTavorellCloud extends BoardDialog<{ showImportMindmaps: boolean; showImportFiles?: boolean }> {
  readonly #entityManager: ShellEntityManager;
  #maps: readonly CloudMap[] | 'loading' | 'failed' = 'loading';
  #folders = new Map<unknown, CloudFolder>();
  #order: ListOrder = { searchText: '', sortBy: 'name', sortOrder: 'asc' };
  /** In the order of choosing. */
  #selected = new Set<string>();
  readonly #search = debounce((searchText: string) => this.#reorder({ searchText }), searchPauseMs);

  constructor(options: FadeOption & { entityManager: ShellEntityManager }) {
    super(options, { focus: '[type=search]' });
    this.#entityManager = options.entityManager;
    this.own(() => this.#search.cancel());
    const request = options.entityManager.getAPI().importTavorellCloudGetMindmaps((result) => {
      if (this.isRemoved || result.aborted) return;
      if (needsSignIn(result)) return this.handOver({ showImportMindmaps: true, showImportFiles: true });
      const { mindmaps = [], folders } = result.body ?? {};
      this.#maps = result.status === 200 ? mindmaps : 'failed';
      this.#folders = new Map(folders?.folders.map((folder) => [folder.id, folder]));
      this.render();
    });
    this.own(() => request.abort());
  }

  /** Whoever leaves it without an import is back at the files. */
  override get result(): { showImportMindmaps: boolean; showImportFiles?: boolean } {
    return super.result ?? { showImportMindmaps: true };
  }

  #reorder(change: Partial<ListOrder>): void {
    this.#order = { ...this.#order, ...change };
    this.render();
  }

  #select(ids: Iterable<string>): void {
    this.#selected = new Set(ids);
    this.render();
  }

  #import(): void {
    if (!this.modal.isOpen) return;
    this.#entityManager
      .getAPI()
      .importTavorellCloudImportMindmaps({ mindmapIds: [...this.#selected] }, tellRefusedImport);
    this.close({ showImportMindmaps: false });
  }

  protected override template(): TemplateResult {
    const { sortBy, sortOrder } = this.#order;
    const direction = sortOrder === 'asc' ? i18n.getSingular('Ascending') : i18n.getSingular('Descending');
    const sortChoice = (key: ListOrder['sortBy'], label: string): TemplateResult =>
      html`<button
        type="button"
        class=${key === sortBy ? 'active' : ''}
        aria-pressed=${key === sortBy}
        @click=${() => this.#reorder({ sortBy: key })}
      >
        ${label}
      </button>`;
    return html`<div class="modal import-cloud">
      <header>
        <h2>${i18n.getSingular('Import from Tavorell Cloud')}</h2>
        ${drawCloseButton()}
      </header>
      <div class="tools">
        ${drawSearchField(i18n.getSingular('Search by name'), searchAfterPause(this.#search), { type: 'search' })}
        <div class="segmented" role="group" aria-label=${i18n.getSingular('Sort by')}>
          ${sortChoice('name', i18n.getSingular('Name'))}${sortChoice('lastModified', i18n.getSingular('Last updated'))}
        </div>
        <button
          type="button"
          class="btn btn-quiet btn-icon sort-order"
          title=${direction}
          aria-label=${direction}
          @click=${() => this.#reorder({ sortOrder: sortOrder === 'asc' ? 'desc' : 'asc' })}
        >
          <i class="icon-arrow-right ${sortOrder}"></i>
        </button>
      </div>
      <div class="body">${this.#drawList()}</div>
      ${typeof this.#maps === 'object' && this.#maps.length ? this.#drawFooter(this.#maps) : nothing}
    </div>`;
  }

  #drawFooter(maps: readonly CloudMap[]): TemplateResult {
    const count = this.#selected.size;
    const selectAll = (event: Event): void => this.#select(isChecked(event) ? maps.map(({ id }) => id) : []);
    return html`<footer>
      <label class="choice start select-all">
        <input type="checkbox" class="check" .checked=${live(count === maps.length)} @change=${selectAll} />
        ${i18n.getSingular('Select all')} (${maps.length})
      </label>
      ${
        count
          ? html`<button type="button" class="btn btn-primary do-import" @click=${() => this.#import()}>
              ${i18n.getPlural('Import 1 Mind Map', 'Import {{count}} Mind Maps', { count })}
            </button>`
          : nothing
      }
    </footer>`;
  }

  #drawList(): TemplateResult {
    if (this.#maps === 'loading') return drawWaiting();
    if (this.#maps === 'failed') return html`<p class="messages error" role="alert">${unexpectedError()}</p>`;
    const maps = listedMaps(this.#maps, this.#order);
    if (!maps.length)
      return html`<p class="import-waiting" role="status">${i18n.getSingular('No Mind Maps found')}</p>`;
    const items = this.#entityManager.getCollection('IMPORT_JOB').models.flatMap((job) => job.get('items'));
    const imported = new Set(
      items.map(({ status, error, data }) => status === 'COMPLETED' && !error && data?.mindmapId),
    );
    return html`<ul>
      ${repeat(
        maps,
        ({ id }) => id,
        (map) => this.#drawRow(map, imported.has(map.id)),
      )}
    </ul>`;
  }

  #drawRow(map: CloudMap, wasImported: boolean): TemplateResult {
    const { id, filename, lastModified, previewUrl } = map;
    const isSelected = this.#selected.has(id);
    const toggle = (): void =>
      this.#select(isSelected ? [...this.#selected].filter((each) => each !== id) : [...this.#selected, id]);
    const folders = folderLine(map, this.#folders);
    const time = new Date(lastModified).toJSON() as string | null;
    const updated = time && i18n.getSingular('Last Updated on {{date}}', { date: getFormattedDateShort(time) });
    return html`<li>
      <button type="button" class="row ${isSelected ? 'selected' : ''}" aria-pressed=${isSelected} @click=${toggle}>
        <span class="preview"
          >${previewUrl ? html`<img alt="" loading="lazy" src=${previewUrl} />` : html`<i class="icon-mind-map"></i>`}</span
        >
        <span class="main">
          <strong class="clip" dir="auto" title=${filename}>${filename}</strong>
          <span class="small">${updated}</span>
          ${folders ? html`<span class="small clip" title=${folders}>${folders}</span>` : nothing}
        </span>
        ${wasImported ? html`<span class="end">${i18n.getSingular('(Imported)')}</span>` : nothing}
        <i class=${isSelected ? 'icon-done' : 'icon-plus'}></i>
      </button>
    </li>`;
  }
}
