import type { AnyEntity } from '../collection/entities';
import { Project } from '../model/project';
import type { App } from '../view/app/app';

type Notice = {
  [K in keyof App]: K extends `render${string}Unavailable` ? K : never;
}[keyof App];

interface Place<K extends string> {
  kind: K;
  /** The option, and the field of what stands on a board, that holds the id. */
  idName: string;
  /** What the shell says when it can't be shown. */
  notice: Notice;
}

export const boardContents = {
  project: { kind: 'PROJECT', idName: 'projectId', notice: 'renderProjectUnavailable' },
  paper: { kind: 'PAPER', idName: 'paperId', notice: 'renderPaperUnavailable' },
  'project-board': { kind: 'PROJECT_BOARD', idName: 'projectBoardId', notice: 'renderProjectBoardUnavailable' },
} as const satisfies Record<string, Place<'PROJECT' | 'PAPER' | 'PROJECT_BOARD'>>;
export type BoardContentId = keyof typeof boardContents;

/** What is shown with its details beside or over the board that it stands on. */
export const entityContents = {
  task: { kind: 'TASK', idName: 'taskId', notice: 'renderTaskUnavailable', boardContentId: 'project' },
  paperItem: {
    kind: 'PAPER_ITEM',
    idName: 'paperItemId',
    notice: 'renderPaperItemUnavailable',
    boardContentId: 'paper',
  },
  'project-board-item': {
    kind: 'PROJECT_BOARD_ITEM',
    idName: 'projectBoardItemId',
    notice: 'renderProjectBoardItemUnavailable',
    boardContentId: 'project-board',
  },
} as const satisfies Record<
  string,
  Place<'TASK' | 'PAPER_ITEM' | 'PROJECT_BOARD_ITEM'> & { boardContentId: BoardContentId }
>;
export type EntityContentId = keyof typeof entityContents;

export const isBoardContent = (contentId: string): contentId is BoardContentId =>
  Object.hasOwn(boardContents, contentId);
export const isEntityContent = (contentId: string): contentId is EntityContentId =>
  Object.hasOwn(entityContents, contentId);

export const contentIdOf = (entity: AnyEntity): EntityContentId | undefined => {
  const kind = entity.getEntityType();
  return Object.keys(entityContents)
    .filter(isEntityContent)
    .find((contentId) => entityContents[contentId].kind === kind);
};

/** A person's inbox is no board of its own: its tasks stand in the planner. */
export const isInbox = (board: AnyEntity): boolean => board instanceof Project && board.isTypeInbox();
