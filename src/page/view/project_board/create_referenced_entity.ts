/*
 * Offers the boards of one kind in a list with a search, and hands back the id of the one that was
 * picked. Each render asks the store for the boards again, filters them and gives the list fresh
 * rows. The choice lives in `#selected` alone and the rows only copy it, so a new choice needs
 * another render before its mark and the Add button follow.
 */
import { html, type TemplateResult } from 'lit-html';
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import { Dialog } from '../../base/overlay/dialog';
import type { EntityStore } from '../../collection/entities';
import type { ProjectBoard } from '../../model/project_board';
import type { AnyBoard } from '../board/kinds';
import { drawCancelButton, drawCloseButton } from '../common/dialog_parts';
import { signedInUser } from '../common/signed_in';
import { EntityList, type EntityRow } from '../component_kit/entity_list';

interface Options {
  /** The whiteboard that the element is for. */
  model: ProjectBoard;
  entityManager: EntityStore;
  type: BoardKind;
}

const recentProjectsLimit = 5;

/**
 * The branches look alike but can't be merged easily: comparing `type` with a literal narrows it,
 * so that `getCollection` returns the collection whose own methods are called next. After the
 * first two, only whiteboards are left.
 */
function findBoards(store: EntityStore, type: BoardKind) {
  const user = signedInUser(store);
  if (type === 'PROJECT') {
    const boards = store.getCollection(type);
    const title = i18n.getSingular('Select a Task Board');
    return { title, icon: 'task-board', all: boards.getActiveProjects(user), recent: boards.getRecentProjects(user) };
  }
  if (type === 'PAPER') {
    const boards = store.getCollection(type);
    const title = i18n.getSingular('Select a Mind Map');
    return { title, icon: 'mind-map', all: boards.getActivePapers(user), recent: boards.getRecentPapers(user) };
  }
  const boards = store.getCollection(type);
  const [all, recent] = [boards.getActiveProjectBoards(user), boards.getRecentProjectBoards(user)];
  return { title: i18n.getSingular('Select a Whiteboard'), icon: 'whiteboard', all, recent };
}

/** Lets one of the person's boards be picked, and closes with its id. */
export class CreateReferencedEntity extends Dialog<{ boardId: string }> {
  readonly #list = new EntityList(i18n.getSingular('Search'), i18n.getSingular('Nothing found'));
  #selected: AnyBoard | undefined;

  constructor(private readonly options: Options) {
    super();
    this.addView('list', this.#list);
    this.#list.el.role = null;
    this.#list.el.ariaLabel = null;
  }

  protected override template(): TemplateResult {
    const { model, entityManager, type } = this.options;
    const { title, icon, all, recent } = findBoards(entityManager, type);
    // A whiteboard isn't offered to itself. That is compared by identity, so `model` has to be the
    // very object that the store holds. A board without a type counts as NORMAL.
    const isOffered = (board: AnyBoard): boolean => board !== model && (board.attributes.type ?? 'NORMAL') === 'NORMAL';
    const offered = (boards: readonly AnyBoard[]): AnyBoard[] => boards.filter(isOffered);
    const rowOf = (board: AnyBoard, heading: string, isRepeated: boolean): EntityRow => ({
      name: board.getName(),
      mark: html`<i class="icon-${icon}"></i>`,
      heading,
      isRepeated,
      isChosen: board === this.#selected,
      // A second Enter or click adds it.
      run: () => (board === this.#selected ? this.#add() : this.#select(board)),
    });
    const boards = offered(all.models);
    // With 5 boards or fewer there is no Recent group, and the full list goes without a heading.
    // From 6 on, up to 5 recent ones come first and appear again under All. The filter runs before
    // the cut, so a board that isn't offered takes none of the 5 places.
    const latest = boards.length > recentProjectsLimit ? offered(recent.models).slice(0, recentProjectsLimit) : [];
    this.#list.setRows([
      ...latest.map((board) => rowOf(board, i18n.getSingular('Recent'), true)),
      ...boards.map((board) => rowOf(board, latest.length ? i18n.getSingular('All') : '', false)),
    ]);
    return html`<div class="modal whiteboard-dialog">
      <header>
        <h2>${title}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">${this.slot('list')}</div>
      <footer>
        ${drawCancelButton()}
        <button type="button" class="btn btn-primary" ?disabled=${!this.#selected} @click=${() => this.#add()}>
          ${i18n.getSingular('Add')}
        </button>
      </footer>
    </div>`;
  }

  #select(board: AnyBoard): void {
    this.#selected = board;
    this.render();
  }

  /**
   * Reached from the button and from running a chosen row again. Without a choice it does nothing.
   */
  #add(): void {
    if (this.#selected) this.close({ boardId: this.#selected.id });
  }
}
