import { containsSubString } from '../../base/text/util';
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { tabs } from '../../kit/tabs';
import { Folder } from '../../model/folder';
import { kindOf } from '../board/kinds';
import { openFiled } from '../folder/board_actions';
import { followBoardsAndFolders } from '../folder/follow';
import { drawKind } from '../folder/list/board_look';
import { Paging } from '../folder/paging';
import { boardsOfPlace, type Filed } from '../folder/util';

interface Results {
  id: string;
  label: string;
  models: readonly Filed[];
}

/** What a search by name finds at a place of the home, by kind. Among folders it looks into all of them. */
export function findByName(entityManager: EntityStore, contentType: string, text: string): Results[] {
  const term = text.trim();
  const matches = (model: Filed): boolean => containsSubString(model.getName(), term);
  const hasFolders = contentType === 'folders' || contentType === 'all';
  const boards = boardsOfPlace(entityManager, hasFolders ? 'all' : contentType).filter(matches);
  const ofKind = (id: string, label: string): Results => ({
    id,
    label,
    models: boards.filter((board) => kindOf(board) === id),
  });
  const folders = {
    id: 'FOLDER',
    label: i18n.getSingular('Folders'),
    models: entityManager.getCollection('FOLDER').models.filter(matches),
  };
  return [
    ...(hasFolders ? [folders] : []),
    ofKind('PROJECT', i18n.getSingular('Task Boards')),
    ofKind('PAPER', i18n.getSingular('Mind Maps')),
    ofKind('PROJECT_BOARD', i18n.getSingular('Whiteboards')),
  ];
}

/** The results under the search field of the home. */
export class HomeSearchPanel extends View {
  readonly #paging = new Paging(this);
  #text = '';
  /** Until the person chooses one, the first tab that has results is open. */
  #chosen: string | undefined;

  constructor(private readonly options: { entityManager: EntityStore; contentType: string }) {
    super();
    this.el.className = 'home-search-panel';
    followBoardsAndFolders(this, options.entityManager);
  }

  onSearchChanged(text: string): void {
    this.#text = text;
    this.#paging.reset();
    this.render();
  }

  protected override template(): TemplateResult {
    const kinds = findByName(this.options.entityManager, this.options.contentType, this.#text);
    const open = kinds.find(({ id, models }) => (this.#chosen ? id === this.#chosen : models.length)) ?? kinds[0];
    const choose = (id: string): void => {
      this.#chosen = id;
      this.onSearchChanged(this.#text);
    };
    const choices = kinds.map(({ id, label, models }) => ({ id, label, count: models.length }));
    return html`${tabs(choices, open?.id ?? '', choose)}
      <div class="results" role="tabpanel" aria-label=${open?.label ?? nothing}>
        ${this.#paging.take(open?.models ?? []).map((model) => this.#drawResult(model))}${this.#paging.marker}
        ${open?.models.length ? nothing : html`<p class="empty muted" role="status">${i18n.getSingular('Nothing was found')}</p>`}
      </div>`;
  }

  #drawResult(model: Filed): TemplateResult {
    const sign =
      model instanceof Folder
        ? html`<span class="board-kind hue-11"><i class="icon-folder"></i></span>`
        : drawKind(model);
    const open = (): void => {
      this.trigger('view:closed');
      openFiled(model);
    };
    return html`<button type="button" class="menu-item search-result" data-id=${model.id} @click=${open}>
      ${sign}<span class="clip" dir="auto">${model.getName()}</span>
    </button>`;
  }
}
