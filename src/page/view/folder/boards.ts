import type { BoardKind } from '../../../shared/derive/permissions';
import type { FolderDocumentRef } from '../../../shared/protocol/fields/folder';
import type { EntityStore } from '../../collection/entities';
import { Project } from '../../model/project';
import { type AnyBoard, kindOf } from '../board/kinds';

export const boardKinds: readonly BoardKind[] = ['PROJECT_BOARD', 'PROJECT', 'PAPER'];

export const refOf = (board: AnyBoard): FolderDocumentRef => ({ entityType: kindOf(board), entityId: board.id });

const refsOf = (...lists: Iterable<AnyBoard>[]): FolderDocumentRef[] => lists.flatMap((list) => [...list].map(refOf));

function collections(store: EntityStore) {
  return {
    whiteboards: store.getCollection('PROJECT_BOARD'),
    projects: store.getCollection('PROJECT'),
    papers: store.getCollection('PAPER'),
  };
}

export function activeBoards(store: EntityStore): FolderDocumentRef[] {
  const { user } = store;
  if (!user) return [];
  const { whiteboards, projects, papers } = collections(store);
  return refsOf(
    whiteboards.getActiveProjectBoards(user),
    projects.getActiveProjects(user),
    papers.getActivePapers(user),
  );
}

/** The same for one board, without going through all. */
export function isActiveBoard({ user }: EntityStore, board: AnyBoard): boolean {
  if (!user || board.isArchived() || (board.attributes.type ?? 'NORMAL') !== 'NORMAL' || isPartOfMap(board))
    return false;
  return board.isUserMember(user.id) || user.hasPublicDocument(refOf(board));
}

/** The tasks of a mind map stand on a board of their own, which no list shows. */
export const isPartOfMap = (board: AnyBoard): boolean =>
  board instanceof Project && Boolean(board.get('parentBoardId'));

/** With archived boards and templates, which the lists leave out by themselves. */
export function getSharedEntities(store: EntityStore): FolderDocumentRef[] {
  const { user } = store;
  if (!user) return [];
  const { whiteboards, papers, projects } = collections(store);
  const lists = [whiteboards, papers, projects.filterByNoParentBoardId()];
  // A board that was just made here has no owner until the service has answered.
  const isOfOthers = ({ attributes }: AnyBoard): boolean =>
    (attributes.ownerUserId ?? attributes.createdBy) !== user.id;
  return refsOf(lists.flatMap((list): AnyBoard[] => [...list.filterByOwnerUserId(user.id, true)]).filter(isOfOthers));
}

/** One kind after the other, each with the last opened first. */
export function getRecentEntities(store: EntityStore): FolderDocumentRef[] {
  const { user } = store;
  if (!user) return [];
  const { whiteboards, papers, projects } = collections(store);
  return refsOf(
    whiteboards.getRecentProjectBoards(user),
    papers.getRecentPapers(user),
    projects.getRecentProjects(user),
  );
}

export function archivedBoards(store: EntityStore): FolderDocumentRef[] {
  const { whiteboards, projects, papers } = collections(store);
  const lists = [whiteboards, projects.filterByNoParentBoardId(), papers];
  return refsOf(...lists.map((list) => list.filterByArchived(true)));
}

/** Our own templates are offered where boards are made; only those who publish them find them here. */
export function templateBoards(store: EntityStore): FolderDocumentRef[] {
  const types = store.user?.hasFeature('INTERNAL_TEMPLATE_PUBLISHING') ? undefined : (['TEMPLATE'] as const);
  const { whiteboards, projects, papers } = collections(store);
  return refsOf(
    whiteboards.getTemplateProjectBoards(store, types),
    projects.getTemplateProjects(store, types),
    papers.getTemplatePapers(store, types),
  );
}
