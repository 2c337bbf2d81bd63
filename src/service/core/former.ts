import type { EntityKind } from '../../shared/protocol/kinds';
import { isBoard, isBoardKind, type Held } from './entity';
import { isGuest, isMember, publicBoardIds } from './sight';
import type { Work } from './work';

/**
 * What somebody has left on a board keeps their name there, also after they have gone. So the service notes who was a member, and which
 * visitors have left something. Who did something elsewhere, before it was moved here, is not among them.
 */
export function noteOnBoard({ storage }: Work, boardId: string, userId: string): void {
  const key = `${boardId}/${userId}`;
  if (storage.readRecord('was-on-board', key) === undefined) storage.writeRecord('was-on-board', key, '1');
}

export const formerOn = ({ storage }: Work, boardId: string): string[] =>
  storage.findRecords('was-on-board', `${boardId}/`).map(({ key }) => key.slice(boardId.length + 1));

/** Finds it in what earlier versions have kept: histories, messages and notices, and who has opened a public board. */
export function noteTrace(work: Work, id: string): void {
  const one = work.get(id);
  for (const [boardId, userId] of one ? tracesIn(work, one) : []) {
    const board = work.get(boardId);
    if (userId && board && isBoard(board) && !isMember(board.entity, userId)) noteOnBoard(work, boardId ?? '', userId);
  }
}

type Trace = readonly [boardId: string | null | undefined, userId: string | undefined];

function tracesIn(work: Work, { kind, entity }: Held): Trace[] {
  if (kind === 'TASK_FEED_ITEM') return [[entity.projectId, entity.user._id]];
  if (kind === 'DISCUSSION_MESSAGE') {
    return [[work.find('DISCUSSION', entity.discussionId)?.parentId, entity.createdBy]];
  }
  if (kind === 'NOTIFICATION' && isBoardKind(entity.type as EntityKind)) {
    const { projectId, paperId, projectBoardId } = entity.data;
    return [[projectId ?? paperId ?? projectBoardId, entity.userId]];
  }
  if (kind === 'USER' && !entity.silent) return publicBoardIds(entity).map((boardId) => [boardId, entity._id]);
  // A guest was let in for this one map.
  const isGuests = kind === 'PAPER_ITEM' && isGuest(work.find('USER', entity.createdBy));
  return isGuests ? [[entity.paperId, entity.createdBy]] : [];
}
