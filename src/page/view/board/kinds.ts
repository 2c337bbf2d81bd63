import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import type { BoardRight, Right } from '../../../shared/protocol/rights';
import { Events } from '../../base/halvoran/events';
import { type ContentOptions, textOption } from '../../base/router/content_options';
import type { View } from '../../base/halvoran/view';
import type { EntityStore, ModelOf } from '../../collection/entities';
import { Paper } from '../../model/paper';
import { hasPermission } from '../../model/permissions/permissions';
import { Project } from '../../model/project';
import type { User } from '../../model/user';

export type AnyBoard = ModelOf<BoardKind>;

/** The names that differ between the three kinds of boards. */
export const boardNames = {
  PAPER: {
    prefix: 'paper',
    contentType: 'paper',
    idKey: 'paperId',
    useTemplate: 'paper/importTemplateIntoPaper',
    icon: 'mind-map',
    event: 'MINDMAP',
    category: 'Paper',
  },
  PROJECT: {
    prefix: 'project',
    contentType: 'project',
    idKey: 'projectId',
    useTemplate: 'project/importTemplateIntoProject',
    icon: 'task-board',
    event: 'PROJECT',
    category: 'Project',
  },
  PROJECT_BOARD: {
    prefix: 'projectBoard',
    contentType: 'project-board',
    idKey: 'projectBoardId',
    useTemplate: 'projectBoard/importTemplateIntoProjectBoard',
    icon: 'whiteboard',
    event: 'PROJECT_BOARD',
    category: 'ProjectBoard',
  },
} as const;

export function kindOf(board: AnyBoard): BoardKind {
  if (board instanceof Paper) return 'PAPER';
  return board instanceof Project ? 'PROJECT' : 'PROJECT_BOARD';
}

export function kindLabel(kind: BoardKind): string {
  if (kind === 'PAPER') return i18n.getSingular('Mind Map');
  return kind === 'PROJECT' ? i18n.getSingular('Task Board') : i18n.getSingular('Whiteboard');
}

export function templateLabel(kind: BoardKind): string {
  if (kind === 'PAPER') return i18n.getSingular('Mind Map Template');
  return kind === 'PROJECT' ? i18n.getSingular('Task Board Template') : i18n.getSingular('Whiteboard Template');
}

export function namePrompt(kind: BoardKind): string {
  if (kind === 'PAPER') return i18n.getSingular('e.g. My Mind Map');
  return kind === 'PROJECT' ? i18n.getSingular('e.g. My Task Board') : i18n.getSingular('e.g. My Whiteboard');
}

export function descriptionPrompt(kind: BoardKind, isTemplate: boolean): string {
  if (isTemplate) return i18n.getSingular('Add a short description for this template');
  if (kind === 'PAPER') return i18n.getSingular('Add a short description for this Mind Map');
  return kind === 'PROJECT'
    ? i18n.getSingular('Add a short description for this Task Board')
    : i18n.getSingular('Add a short description for this Whiteboard');
}

export const findBoard = (store: EntityStore, kind: BoardKind, id: string | null | undefined): AnyBoard | undefined =>
  store.getCollection(kind).get(id);

/** The whole path of a right on this board, such as "paper/update/name" for "update/name". */
export const pathOn = (board: AnyBoard, path: BoardRight): Right => `${boardNames[kindOf(board)].prefix}/${path}`;

export const mayOnBoard = (board: AnyBoard, path: BoardRight): boolean =>
  hasPermission(pathOn(board, path), board.attributes.permissions);

/** The owner first, then the others as they joined; without those who are not known here. */
export const membersOf = (store: EntityStore, board: AnyBoard): User[] =>
  store.getCollection('USER').filterByIds([...new Set(board.getSortedMemberUserIds())]);

/** A template of somebody else, which the person may look at and copy, but not manage. */
export function isSharedTemplate(board: AnyBoard, user: User | undefined): boolean {
  if (!board.isTypeTemplate() || !user) return false;
  const isStaffMember = board.isUserMember(user.id) && user.hasFeature('INTERNAL_TEMPLATE_PUBLISHING');
  return board.attributes.ownerUserId !== user.id && !board.isUserAdmin(user.id) && !isStaffMember;
}

/** The map's own board, which nobody has made and no list shows, says what it is; cards and breadcrumbs have its name. */
export const nameWithinMap = (board: Project): string =>
  board.get('parentBoardId') ? i18n.getSingular('Tasks of this Mind Map') : board.getName();

export function openBoard(board: AnyBoard, options: ContentOptions = {}): void {
  const { contentType, idKey } = boardNames[kindOf(board)];
  Events.trigger('controller/load/view', contentType, { ...textOption(idKey, board.id), ...options });
}

/** The screen of a board knows how to export it: one that is not on screen is opened for that. */
export function exportBoard(board: AnyBoard): void {
  const asked: { trigger(event: 'boardOptions:export'): unknown } = board;
  if (board.hasListeners('boardOptions:export')) return void asked.trigger('boardOptions:export');
  board.marks.isExportWanted = true;
  openBoard(board);
}

/** For the screen of a board, as it begins: whether it was opened for that. */
export function takeExportWish({ marks }: AnyBoard): boolean {
  const { isExportWanted = false } = marks;
  delete marks.isExportWanted;
  return isExportWanted;
}

/** Tells a view of every change of a board, and when the board has gone: it was deleted, or the person has left it. */
export function followBoard(
  view: Pick<View, 'listenTo'>,
  store: EntityStore,
  board: AnyBoard,
  { changed, gone }: { changed: () => void; gone?: () => void },
): void {
  const hear = (news: Record<'changed' | 'removed', readonly AnyBoard[]>): void => {
    if (news.removed.includes(board)) gone?.();
    else if (news.changed.includes(board)) changed();
  };
  view.listenTo(store.getCollection(kindOf(board)), 'settled', hear);
}
