import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { segmented } from '../../kit/tabs';
import type { Folder } from '../../model/folder';
import type { ShellEntityManager } from '../app/contracts';
import type { FolderSelection } from '../folder/bus_events';
import { FolderList, type FolderListOptions } from '../folder/list';
import { SelectionTray } from '../folder/selection_tray';
import { SortTools } from '../folder/sort_tools';
import { FolderSubHeader } from '../folder/sub_header';
import {
  type EntityFunc,
  filterModels,
  getBoardEntityFunc,
  getFolderEntityFunc,
  getModelsFromEntities,
  kindOfFilter,
  shownIn,
} from '../folder/util';
import { drawPlaceholder } from './placeholders';
import { goTo, type HomePlace } from './places';

type ListType = FolderListOptions['listType'];

export interface FoldersPanelOptions extends HomePlace {
  entityManager: ShellEntityManager;
}

const titles: Readonly<Record<string, () => string>> = {
  'shared-with-me': () => i18n.getSingular('Shared With Me'),
  recent: () => i18n.getSingular('Recently Opened'),
  archive: () => i18n.getSingular('Archived Boards'),
  templates: () => i18n.getSingular('Templates'),
  folders: () => i18n.getSingular('Folders'),
};

/** Among all boards, hundreds of folders must not stand in the way. */
const mostFoldersAmongAll = 6;

/** One place of the home: its title and tools, its folders and its boards. */
export class FoldersPanel extends View {
  protected readonly options: FoldersPanelOptions;
  readonly #counts = new Map<ListType, number>();
  readonly #collapsed = new Set<ListType>();
  readonly #boards: EntityFunc;
  #filterBy = 'ALL';
  #isStarted = false;

  constructor(options: FoldersPanelOptions) {
    super();
    this.options = options;
    const { entityManager, contentType, folderId } = options;
    this.el.className = 'folders-panel';
    this.addView('sub-header', new FolderSubHeader(options));
    this.addView('sort-tools', new SortTools(entityManager, this.#hasViews));
    this.addView('selection', new SelectionTray(entityManager));
    this.listenTo(entityManager.getCollection('FOLDER'), 'settled', () => this.requestRender());
    this.listenTo(Events, 'folders:change:view', (view) => {
      this.#filterBy = view;
      this.requestRender();
    });

    const selection: FolderSelection = { documents: [] };
    const addList = (
      listType: ListType,
      entityFunc: EntityFunc | undefined,
      more: Partial<FolderListOptions> = {},
    ): void => {
      if (!entityFunc) return;
      const list = new FolderList({ entityManager, listType, entityFunc, selection, ...shownIn(contentType), ...more });
      this.addView(listType, list).on('rendered:documents', (count) => {
        if (this.#counts.get(listType) !== count) this.requestRender();
        this.#counts.set(listType, count);
      });
    };
    const inFolder = (isFolder: boolean) => () =>
      this.#folder?.getDocuments().filter(({ entityType }) => (entityType === 'FOLDER') === isFolder) ?? [];
    const boards = folderId ? inFolder(false) : getBoardEntityFunc(entityManager, contentType);
    this.#boards = boards;
    const showFolderInfo = contentType !== 'folders';
    addList(
      'folders',
      folderId ? inFolder(true) : getFolderEntityFunc(entityManager, contentType),
      contentType === 'all' ? { most: mostFoldersAmongAll } : {},
    );
    if (contentType === 'shared-with-me') addList('newly-shared-boards', boards, { filterBy: 'NEW', showFolderInfo });
    addList('boards', boards, { showFolderInfo });
  }

  /** Among folders one chooses what to list from a menu that also has the folders, the archive and the templates. */
  get #hasViews(): boolean {
    return this.options.contentType === 'folders';
  }

  /** Also archived boards and templates, which are listed only when asked for. */
  #holdsAnything(): boolean {
    const { entityManager } = this.options;
    const all = { showArchived: true, showTemplates: true };
    return filterModels(entityManager, getModelsFromEntities(entityManager, this.#boards()), all).length > 0;
  }

  get #folder(): Folder | undefined {
    return this.options.entityManager.getCollection('FOLDER').get(this.options.folderId);
  }

  override render(): this {
    if (!this.#isStarted) for (const view of this.getViews().values()) view.render();
    this.#isStarted = true;
    return super.render();
  }

  protected title(): string {
    return this.#folder?.getName() ?? titles[this.options.contentType]?.() ?? i18n.getSingular('Boards');
  }

  /** What stands between the title and the lists. */
  protected drawLead(): unknown {
    const cover = this.#folder?.getCoverImageLargeUrl();
    return cover ? html`<img class="folder-cover" src=${cover} alt="" />` : nothing;
  }

  protected override template(): TemplateResult {
    const filterBy = this.#filterBy;
    const count = (listType: ListType): number => this.#counts.get(listType) ?? 0;
    const isFiltered = filterBy !== 'ALL' && filterBy !== 'PARENT';
    const hasOthers = count('folders') + count('newly-shared-boards') > 0;
    const isAllEmpty = !isFiltered && !hasOthers && !count('boards');
    const hasHidden = this.#hasViews && isAllEmpty && this.#holdsAnything();
    const placeholder = (): TemplateResult =>
      drawPlaceholder({ ...this.options, filterBy: isFiltered ? filterBy : undefined, hasOthers, hasHidden });
    const boards = this.#drawSection('boards', hasOthers ? i18n.getSingular('Boards') : undefined);
    return html`<header>
        <h1 class="clip" dir="auto">${this.title()}</h1>
        ${this.slot('sub-header')}
      </header>
      ${this.drawLead()}
      <div class="tools" ?hidden=${isAllEmpty && !hasHidden}>
        ${this.#hasViews ? nothing : this.#drawFilterBar()}${this.slot('sort-tools')}
      </div>
      ${count('folders') ? this.#drawSection('folders', i18n.getSingular('Folders')) : nothing}
      ${count('newly-shared-boards') ? this.#drawSection('newly-shared-boards', i18n.getSingular('Newly shared')) : nothing}
      ${filterBy === 'FOLDERS' ? nothing : boards}
      ${count(filterBy === 'FOLDERS' ? 'folders' : 'boards') ? nothing : placeholder()} ${this.slot('selection')}`;
  }

  #drawFilterBar(): TemplateResult {
    const choices = [
      { id: 'ALL', label: i18n.getSingular('All') },
      { id: 'PAPER', label: i18n.getSingular('Mind Maps') },
      { id: 'PROJECT', label: i18n.getSingular('Task Boards') },
      { id: 'PROJECT_BOARD', label: i18n.getSingular('Whiteboards') },
    ];
    const chosen = kindOfFilter(this.#filterBy) ?? (this.#filterBy === 'PARENT' ? 'ALL' : this.#filterBy);
    return segmented(
      choices,
      chosen,
      (id) => Events.trigger('folders:change:view', id),
      i18n.getSingular('Kind of board'),
    );
  }

  /** A list that stands alone needs no heading. */
  #drawSection(listType: ListType, title: string | undefined): TemplateResult {
    const isCollapsed = title !== undefined && this.#collapsed.has(listType);
    const count = this.#counts.get(listType) ?? 0;
    const toggle = (): void => {
      if (!this.#collapsed.delete(listType)) this.#collapsed.add(listType);
      this.render();
    };
    const hasMore = listType === 'folders' && this.options.contentType === 'all' && count > mostFoldersAmongAll;
    const more = html`<button
      type="button"
      class="btn btn-quiet small"
      @click=${() => goTo({ contentType: 'folders' })}
    >
      ${i18n.getSingular('Show all')}
    </button>`;
    const heading = html`<h2>
      <button type="button" class="btn btn-quiet small collapser" aria-expanded=${!isCollapsed} @click=${toggle}>
        ${title}<span class="muted">${count}</span><i class="icon-chevron-down"></i></button
      >${hasMore ? more : nothing}
    </h2>`;
    return html`<section data-list=${listType}>
      ${title === undefined ? nothing : heading}
      <div ?hidden=${isCollapsed}>${this.slot(listType)}</div>
    </section>`;
  }
}
