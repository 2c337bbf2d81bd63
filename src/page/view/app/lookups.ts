import type { BoardKind } from '../../../shared/derive/permissions';
import type { EntityKind } from '../../../shared/protocol/kinds';
import type { ModelOf } from '../../collection/entities';
import type { ApiResult, RequestHandle } from '../../sync/service_types';
import type { ShellEntityManager } from './contracts';

export type Board = ModelOf<BoardKind>;
/** What the service answered in place of the entity. */
export type LookupError = Pick<ApiResult, 'status' | 'body'>;
type Found<T> = (error: LookupError | undefined, entity?: T) => void;

/**
 * Finds what a screen is to show. An entity that is held here answers before the call returns, so that its screen stands in the
 * same turn.
 */
export class Lookups {
  #request: RequestHandle | null = null;

  constructor(private readonly entityManager: ShellEntityManager) {}

  getEntity<K extends EntityKind>({ type, id }: { type: K; id: string }, found: Found<ModelOf<K>>): void {
    const request = this.entityManager.retrieveEntity({
      type,
      id,
      success: (entity) => found(undefined, entity),
      error: (result) => found(result),
      skipDefaultErrorHandling: true,
    });
    // Null for an entity that was held: an older request may still be under way.
    if (request) this.#request = request;
  }

  /** The map itself, or that of one of its branches. */
  getPaper(
    ids: { paperId?: string | undefined; paperItemId?: string | undefined },
    found: Found<ModelOf<'PAPER'>>,
  ): void {
    const { paperId, paperItemId } = ids;
    if (paperId) return this.getEntity({ type: 'PAPER', id: paperId }, found);
    if (!paperItemId) return found(undefined);
    this.getEntity({ type: 'PAPER_ITEM', id: paperItemId }, (error, item) => {
      const id = item?.get('paperId');
      if (id) this.getEntity({ type: 'PAPER', id }, found);
      else found(error);
    });
  }

  getProjectBoardAndItem(
    ids: { projectBoardId?: string | undefined; projectBoardItemId?: string | undefined },
    found: Found<{ projectBoard?: ModelOf<'PROJECT_BOARD'>; projectBoardItem?: ModelOf<'PROJECT_BOARD_ITEM'> }>,
  ): void {
    const findBoard = (projectBoardItem?: ModelOf<'PROJECT_BOARD_ITEM'>): void => {
      const held = projectBoardItem && { projectBoardItem };
      const id = projectBoardItem?.get('projectBoardId') ?? ids.projectBoardId;
      if (!id) return found(undefined, { ...held });
      this.getEntity({ type: 'PROJECT_BOARD', id }, (error, projectBoard) =>
        found(error, { ...held, ...(projectBoard && { projectBoard }) }),
      );
    };
    if (!ids.projectBoardItemId) return findBoard();
    this.getEntity({ type: 'PROJECT_BOARD_ITEM', id: ids.projectBoardItemId }, (error, item) => {
      if (error) found(error, {});
      else findBoard(item);
    });
  }

  /** Takes the service's present state of a board. */
  reload(type: BoardKind, id: string): void {
    const label = { PROJECT: 'project', PAPER: 'paper', PROJECT_BOARD: 'project board' }[type];
    this.#request = this.entityManager.retrieveEntity({
      type,
      id,
      force: true,
      success: () => console.log(`successfully loaded ${label}.`),
      error: () => console.log(`failed to load ${label}.`),
      skipDefaultErrorHandling: true,
    });
  }

  abort(): void {
    this.#request?.abort();
    this.#request = null;
  }
}
