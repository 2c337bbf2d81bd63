/*
 * Finds the board for an entity by its class: items, tasks, groups and dependencies name theirs by
 * an id, and a board stands for itself. `boardOf` looks that id up in the store, while `boardIdOf`
 * needs no store.
 */
import type { AnyEntity, EntityStore, ModelOf } from '../collection/entities';
import { Dependency } from './dependency';
import { Group } from './group';
import { Paper } from './paper';
import { PaperItem } from './paper_item';
import { Project } from './project';
import { ProjectBoard } from './project_board';
import { ProjectBoardItem } from './project_board_item';
import { Task } from './task';

/** The board on which something stands, or that it is. */
export function boardOf(
  store: Pick<EntityStore, 'getCollection'>,
  entity: AnyEntity,
): ModelOf<'PROJECT' | 'PAPER' | 'PROJECT_BOARD'> | undefined {
  if (entity instanceof PaperItem) return store.getCollection('PAPER').get(entity.get('paperId'));
  if (entity instanceof ProjectBoardItem) return store.getCollection('PROJECT_BOARD').get(entity.get('projectBoardId'));
  if (entity instanceof Task || entity instanceof Group || entity instanceof Dependency)
    return store.getCollection('PROJECT').get(entity.attributes.projectId);
  // Any other kind of entity has no board here and gives undefined.
  return entity instanceof Project || entity instanceof Paper || entity instanceof ProjectBoard ? entity : undefined;
}

/** The id of that board, which need not be held here. */
export function boardIdOf(entity: AnyEntity): string | null {
  if (entity instanceof PaperItem) return entity.get('paperId');
  if (entity instanceof ProjectBoardItem) return entity.get('projectBoardId');
  const isOnTaskBoard = entity instanceof Task || entity instanceof Group || entity instanceof Dependency;
  // Whatever is left answers with its own id, even a kind for which `boardOf` gives undefined, so
  // the id alone does not prove that there is a board.
  return isOnTaskBoard ? entity.attributes.projectId : entity.id;
}
