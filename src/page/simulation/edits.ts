/*
 * Picks one edit by chance from the merged tables of tasks, maps, boards and people, carries it
 * out on the given entity manager and answers its name. Opening a board is handled apart, because
 * it also changes which board counts as being on screen. That board is remembered here between
 * calls, and contentOnScreen() turns it into the request for contents. One picker, fed by the
 * random function from the constructor, serves all the choices.
 */
import type { InitRequest } from '../../shared/protocol/routes';
import type { Paper } from '../model/paper';
import type { Project } from '../model/project';
import type { ProjectBoard } from '../model/project_board';
import type { EntityManager } from '../sync/entity_manager';
import { boardEdits } from './board_edits';
import type { Edit } from './editing';
import { emptyCategory, mapEdits } from './map_edits';
import { peopleEdits } from './people_edits';
import { Picker } from './picker';
import { taskEdits } from './task_edits';

/**
 * Where two tables use the same name, the later one replaces the earlier edit, so names have to
 * differ across the four tables.
 */
const edits: Record<string, Edit> = { ...taskEdits, ...mapEdits, ...boardEdits, ...peopleEdits };
const names = Object.keys(edits);

const requested = { PROJECT: 'projectIds', PAPER: 'paperIds', PROJECT_BOARD: 'projectBoardIds' } as const;

/** What people do, by chance: each edit through the same entity manager as the screens. */
export class Edits {
  #onScreen: { kind: keyof typeof requested; id: string } | undefined;
  readonly #pick: Picker;

  constructor(random: () => number) {
    this.#pick = new Picker(random);
  }

  make(entityManager: EntityManager): string | undefined {
    const name = this.#pick.one(names);
    if (name === 'openBoard') return this.#open(entityManager);
    const edit = name === undefined ? undefined : edits[name];
    // Only an exact false means that nothing was done. An edit that returns undefined or any other
    // value still counts as made.
    if (!edit || edit({ entityManager, pick: this.#pick }) === false) return undefined;
    return name;
  }

  emptyCategory(entityManager: EntityManager): string[] {
    return emptyCategory({ entityManager, pick: this.#pick });
  }

  /** A board that has gone is left. */
  contentOnScreen(entityManager: EntityManager): InitRequest {
    if (!this.#onScreen) return {};
    const { kind, id } = this.#onScreen;
    // With the paper "p1" on screen this gives { paperIds: ["p1"] }, and {} once "p1" is no longer
    // in its collection.
    return entityManager.getCollection(kind).get(id) ? { [requested[kind]]: [id] } : {};
  }

  /** As a screen does: contents come with the board when they are not here yet. */
  #open(entityManager: EntityManager): string | undefined {
    const kind = this.#pick.one(['PROJECT', 'PAPER', 'PROJECT_BOARD'] as const) ?? 'PROJECT';
    const boards: readonly (Project | Paper | ProjectBoard)[] = entityManager.getCollection(kind).models;
    const board = this.#pick.one(boards);
    if (!board) return undefined;
    const { id } = board;
    this.#onScreen = { kind, id };
    // After opening a PROJECT undo stays disabled; for the other two kinds it is enabled again at
    // once.
    entityManager.undoManager.disable();
    if (kind !== 'PROJECT') entityManager.undoManager.enable(null);
    // A loaded board needs no request and is reported as "shows". Otherwise the answer "opens" is
    // returned without waiting for the contents, which are marked as loaded in the success
    // callback.
    if (board.loaded) return `shows ${kind} ${id}`;
    entityManager.retrieveEntity({
      type: kind,
      id,
      force: true,
      skipDefaultErrorHandling: true,
      success: (loaded) => {
        if (kind === 'PROJECT') entityManager.setProjectLoaded(loaded as never, true);
        else if (kind === 'PAPER') entityManager.setPaperLoaded(loaded as never, true);
        else entityManager.setProjectBoardLoaded(loaded as never, true);
      },
    });
    return `opens ${kind} ${id}`;
  }
}
