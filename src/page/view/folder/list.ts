import { html, type TemplateResult } from 'lit-html';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { makeDraggable } from '../../kit/drag/drag';
import { scrollAtEdge } from '../../kit/drag/edge_scroll';
import { RowList } from '../../kit/row_list';
import { tellPlaces } from '../../kit/row_places';
import { Folder } from '../../model/folder';
import type { ShellEntityManager } from '../app/contracts';
import { startFromTemplate } from '../board/actions';
import { type AnyBoard, kindOf } from '../board/kinds';
import { DocumentPreview } from '../document_preview/document_preview';
import { openFiled } from './board_actions';
import { refOf } from './boards';
import type { FolderSelection } from './bus_events';
import { followBoardsAndFolders } from './follow';
import { drawDocumentItem, runDocumentAction } from './list/document_item';
import { drawFolderItem, runFolderAction } from './list/folder_item';
import { Paging } from './paging';
import {
  directionOf,
  type EntityFunc,
  filedDrag,
  type Filed,
  type Filter,
  filterModels,
  getModelsFromEntities,
  type Sort,
  type SortDirection,
  sortModels,
  sortOf,
} from './util';

export interface FolderListOptions extends Filter {
  entityManager: ShellEntityManager;
  /** Asked at every drawing. */
  entityFunc: EntityFunc;
  listType: 'folders' | 'boards' | 'newly-shared-boards';
  selection: FolderSelection;
  /** Names the folder of each board. */
  showFolderInfo?: boolean;
  /** No more than these are shown. */
  most?: number;
}

interface FolderListEvents {
  /** How many it lists, drawn or not. */
  'rendered:documents': [count: number];
}

/** Folders or boards in the person's order. Rows stay through every change, and with them focus, popovers and drags. */
export class FolderList extends View<FolderListEvents> {
  readonly #options: FolderListOptions;
  readonly #rows = new RowList<Filed>(
    ({ id }) => id,
    (model) => this.#drawRow(model),
    (row, model) => this.#dressRow(row, model),
  );
  readonly #paging = new Paging(this);
  #sortBy: Sort;
  #direction: SortDirection;
  #filterBy: string | undefined;
  #shown = new Map<string | undefined, Filed>();
  #selectedIds = new Set<string>();

  constructor(options: FolderListOptions) {
    super();
    const { entityManager, listType, selection } = options;
    this.#options = options;
    this.#sortBy = sortOf(entityManager);
    this.#direction = directionOf(entityManager);
    this.#filterBy = options.filterBy;
    this.el.className = 'document-list';
    const list = this.#rows.el;
    list.className = listType === 'folders' ? 'folder-tiles' : 'board-rows';

    followBoardsAndFolders(this, entityManager);
    this.listenTo(Events, 'folders:change:sort-by', (sortBy) => this.#change(() => (this.#sortBy = sortBy)));
    this.listenTo(Events, 'folders:change:sort-direction', (direction) =>
      this.#change(() => (this.#direction = direction)),
    );
    if (listType === 'boards')
      this.listenTo(Events, 'folders:change:view', (view) => this.#change(() => (this.#filterBy = view)));
    this.listenTo(Events, 'folders:clear:selection', () => selection.documents.length && this.#select([]));
    this.listenTo(Events, 'folders:change:selection', () => this.requestRender());
    this.listenToDom(list, 'click', (event) => this.#onClick(event));
    this.listenToDom(document, 'keydown', (event) => this.#onKeydown(event));
    this.own(
      makeDraggable(list, {
        items: 'li',
        distance: 10,
        findScreen: () => this.el.closest<HTMLElement>('.folders-panel'),
        isThere: (row) => {
          const model = this.#modelOf(row);
          return model !== undefined && !model.isDeleted();
        },
        grip: { x: -12, y: -8 },
        makeHelper: (row) => makeHelper(row, this.#takenWith(row).length),
        onStart: (drag) => {
          filedDrag.carry(drag, this.#takenWith(drag.item));
          drag.item.classList.add('dragging');
        },
        onStep: (drag) => drag.hit instanceof HTMLElement && scrollAtEdge(drag.hit, drag, 'vertical'),
        onEnd: ({ item }) => item.classList.remove('dragging'),
      }),
    );
    if (entityManager.user?.hasFeature('INTERNAL_DOCUMENT_PREVIEWS')) {
      const findBoard = (el: Element): AnyBoard | undefined => {
        const model = this.#modelOf(el);
        return model instanceof Folder ? undefined : model;
      };
      this.addView(
        'document-preview',
        new DocumentPreview({ entityManager, container: list, documentSelector: '.document-content', findBoard }),
      );
    }
  }

  override render(): this {
    const { entityManager, entityFunc, selection, listType, most } = this.#options;
    const filterBy = this.#filterBy;
    const held = getModelsFromEntities(entityManager, entityFunc());
    const kept = filterModels(entityManager, held, {
      filterBy,
      showArchived: this.#options.showArchived || filterBy === 'ARCHIVED',
      showTemplates: this.#options.showTemplates || filterBy === 'TEMPLATE',
    });
    if (listType === 'boards') this.#dropUnlisted(kept);
    const models = sortModels(entityManager, kept, this.#sortBy, this.#direction);
    const listed = models.slice(0, most);
    const shown = this.#paging.take(listed, this.#rows.el);
    this.#shown = new Map(shown.map((model) => [model.id, model]));
    this.#selectedIds = new Set(selection.documents.map(({ entityId }) => entityId));
    this.el.classList.toggle('has-selection', this.#selectedIds.size > 0);
    const hadFocus = this.el.contains(document.activeElement);
    this.#rows.show(shown);
    tellPlaces(this.#rows.el, listed.length);
    // The row has left the list: the keys go on from the screen.
    if (hadFocus && !this.el.contains(document.activeElement)) this.#focusScreen();
    super.render();
    this.trigger('rendered:documents', models.length);
    return this;
  }

  protected override template(): TemplateResult {
    return html`${this.#rows.el}${this.#paging.marker}`;
  }

  #drawRow(model: Filed): TemplateResult {
    const { entityManager, showArchived, showTemplates, showFolderInfo = false } = this.#options;
    const sortBy = this.#sortBy;
    if (model instanceof Folder) return drawFolderItem(entityManager, model, sortBy);
    const selectionEnabled = !showArchived && !showTemplates;
    return drawDocumentItem(entityManager, model, {
      sortBy,
      showFolderInfo,
      selectionEnabled,
      selected: this.#selectedIds.has(model.id),
    });
  }

  #dressRow(row: HTMLElement, model: Filed): void {
    row.classList.toggle('selected', this.#selectedIds.has(model.id));
    if (row.dataset['entityId']) return;
    const isFolder = model instanceof Folder;
    row.classList.add(isFolder ? 'folder-list-item' : 'document-list-item');
    Object.assign(row.dataset, { entityId: model.id, entityType: isFolder ? 'FOLDER' : kindOf(model) });
    if (isFolder) Object.assign(row.dataset, { drop: 'folder', folderId: model.id });
  }

  #modelOf(el: Element): Filed | undefined {
    return this.#shown.get(el.closest('li')?.dataset['id']);
  }

  /** A ticked board takes the others along. */
  #takenWith(row: HTMLElement): Filed[] {
    const { entityManager, selection } = this.#options;
    const model = this.#modelOf(row);
    if (!model) return [];
    return this.#selectedIds.has(model.id) ? getModelsFromEntities(entityManager, selection.documents) : [model];
  }

  #onClick(event: MouseEvent): void {
    const { target } = event;
    const model = target instanceof Element && this.#modelOf(target);
    if (!model) return;
    const { entityManager, selection } = this.#options;
    if (target.closest('.checkbox-wrapper')) {
      // A press on the label comes again as one on its box.
      if (!(target instanceof HTMLInputElement) || model instanceof Folder) return;
      const others = selection.documents.filter(({ entityId }) => entityId !== model.id);
      return this.#select(target.checked ? [...others, refOf(model)] : others);
    }
    event.preventDefault();
    const button = target.closest<HTMLElement>('[data-action]');
    if (model instanceof Folder) return button ? runFolderAction(entityManager, model, button) : openFiled(model);
    if (button) void this.#runAction(model, button);
    else if (model.isTypeTemplate() && !model.isArchived()) void startFromTemplate(entityManager, model);
    else openFiled(model);
  }

  /** The browser answers the key End, and would lead only to the end of what is drawn. */
  #onKeydown({ key, target }: KeyboardEvent): void {
    if (key !== 'End' || !(target instanceof Node)) return;
    if (!target.contains(this.el) && !this.el.contains(target)) return;
    this.#paging.takeAll();
    this.render();
  }

  async #runAction(board: AnyBoard, button: HTMLElement): Promise<void> {
    await runDocumentAction(this.#options.entityManager, board, button);
    if (!button.isConnected && document.activeElement === document.body) this.#focusScreen();
  }

  #focusScreen(): void {
    this.el.closest<HTMLElement>('[tabindex]')?.focus({ preventScroll: true });
  }

  #select(documents: FolderSelection['documents']): void {
    const { selection } = this.#options;
    selection.documents = documents;
    Events.trigger('folders:change:selection', selection);
  }

  /** Nothing is moved that the person can no longer see. */
  #dropUnlisted(listed: readonly Filed[]): void {
    const { documents } = this.#options.selection;
    if (!documents.length) return;
    const ids = new Set(listed.map(({ id }) => id));
    const kept = documents.filter(({ entityId }) => ids.has(entityId));
    if (kept.length < documents.length) this.#select(kept);
  }

  #change(set: () => unknown): void {
    set();
    this.#paging.reset();
    this.requestRender();
  }
}

/** A small label beside the pointer, which hides no target. */
function makeHelper(row: HTMLElement, count: number): HTMLElement {
  const helper = document.createElement('div');
  helper.className = 'filed-helper';
  for (const part of [row.querySelector('.board-kind, .icon-folder'), row.querySelector('.name')]) {
    if (part) helper.append(part.cloneNode(true));
  }
  if (count > 1) {
    const badge = document.createElement('span');
    badge.className = 'badge calm';
    badge.textContent = String(count);
    helper.append(badge);
  }
  return helper;
}
