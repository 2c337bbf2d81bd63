import { limits, sizeOf } from '../../../shared/protocol/limits';
import type { BoardKind, Held } from '../entity';
import type { LinkName } from '../links';
import { Refusal } from '../refusal';
import { type ContentKind, homeId } from '../rights';
import type { Storage } from '../storage';
import type { Work } from '../work';

const contents: Readonly<Record<BoardKind, readonly LinkName[]>> = {
  PROJECT: ['TASK.projectId', 'GROUP.projectId', 'DEPENDENCY.projectId'],
  PAPER: ['PAPER_ITEM.paperId'],
  PROJECT_BOARD: ['PROJECT_BOARD_ITEM.projectBoardId'],
};

/** How much stands on a board. Everybody who opens it gets all that in one piece, but for what lies in the archive. */
export function loadOf({ storage }: Work, kind: BoardKind, id: string): { count: number; bytes: number } {
  const queries = contents[kind].map((name) => ({ name, value: id, to: '' }));
  return {
    count: queries.reduce((sum, query) => sum + storage.countEntities(query), 0),
    bytes: queries.reduce((sum, query) => sum + storage.countBytes(query), 0),
  };
}

/** What clients have brought to each board since it was last measured: to do that each time would take too long. */
const brought = new WeakMap<Storage, Map<string, number>>();
const unmeasured = 250_000;

/** Refuses what would fill a board so that opening it holds up everybody. What is too full already may shrink. */
export function requireRoomOnBoard(work: Work, before: Held<ContentKind> | undefined, after: Held<ContentKind>): void {
  const [kind, boardId] = homeId(after);
  if (!boardId) return;
  const wasHere = before && !before.entity.deleted && homeId(before)[1] === boardId;
  const growth = sizeOf(after.entity).message - (wasHere ? sizeOf(before.entity).message : 0);
  if (growth <= 0) return;
  const boards = brought.get(work.storage) ?? new Map<string, number>();
  brought.set(work.storage, boards);
  const since = (boards.get(boardId) ?? 0) + growth;
  const isOver = since > unmeasured;
  if (isOver && loadOf(work, kind, boardId).bytes + growth > limits.board) throw new Refusal(413, 'BOARD_FULL');
  boards.set(boardId, isOver ? 0 : since);
}
