import type { DerivedChange } from '../../../shared/derive/change';
import { changesAfterDeletion } from '../../../shared/derive/paper_item';
import { changesAfterElementDeletion } from '../../../shared/derive/project_board_item';
import { conf } from '../../base/conf';
import { settle } from '../../base/halvoran/settle';
import type { AnyEntity } from '../../collection/entities';
import type { Discussion } from '../../model/discussion';
import type { Paper } from '../../model/paper';
import type { Project } from '../../model/project';
import type { PaperItem } from '../../model/paper_item';
import type { ProjectBoard } from '../../model/project_board';
import type { ProjectBoardItem } from '../../model/project_board_item';
import type { EntityManager } from '../../sync/entity_manager';
import type { RuledRun } from './ruled_run';

/*
 * What depends on a board or chat goes with it, however it left its collection. Should it come back, its contents are loaded
 * anew.
 */

export function onRemoveProject(project: Project, { entityManager }: RuledRun): void {
  console.log('CTRL: onRemoveProject', project.id);
  project.loaded = false;
  entityManager.removeProjectRelatedEntities(project);
  entityManager.updateLinkedEntityTasks(project);
  if (conf.supportOffline) entityManager.setProjectNotLoaded(project.id);
}

export function onRemovePaper(paper: Paper, { entityManager }: RuledRun): void {
  console.log('CTRL: onRemovePaper', paper.id);
  paper.loaded = false;
  entityManager.removePaperRelatedEntities(paper);
  if (conf.supportOffline) entityManager.setPaperNotLoaded(paper.id);
}

export function onRemoveProjectBoard(projectBoard: ProjectBoard, { entityManager }: RuledRun): void {
  console.log('CTRL: onRemoveProjectBoard', projectBoard.id);
  projectBoard.loaded = false;
  entityManager.removeProjectBoardRelatedEntities(projectBoard);
  if (conf.supportOffline) entityManager.setProjectBoardNotLoaded(projectBoard.id);
}

export function onRemoveDiscussion(discussion: Discussion, { entityManager }: RuledRun): void {
  console.log('CTRL: onRemoveDiscussion', discussion.id);
  discussion.tasksLoaded = false;
  entityManager.removeDiscussionRelatedEntities(discussion);
  if (!conf.supportOffline) return;
  entityManager.setDiscussionNotLoaded(discussion.id);
  entityManager.setDiscussionTasksNotLoaded(discussion.id);
}

/*
 * What hangs on an item goes at once, as part of the same edit: the next deletion of that edit, and its undo, reckon with it. Of
 * other people's deletions the service tells it. From below, so that each has nothing left to take along.
 */

export function onRemovePaperItem(item: PaperItem, { entityManager }: RuledRun): void {
  if (!item.isDeleted() || !entityManager.isWithinOwnEdit) return;
  const items = entityManager.getCollection('PAPER_ITEM');
  takeAlong(entityManager, items, changesAfterDeletion(item.id, items.sourceOf(item.get('paperId'))));
}

export function onRemoveProjectBoardItem(item: ProjectBoardItem, { entityManager }: RuledRun): void {
  if (!item.isDeleted() || !entityManager.isWithinOwnEdit) return;
  const items = entityManager.getCollection('PROJECT_BOARD_ITEM');
  const childrenOf = items.recordsWithin(item.get('projectBoardId'));
  takeAlong(entityManager, items, changesAfterElementDeletion(item.id, childrenOf));
}

function takeAlong(
  entityManager: EntityManager,
  items: { get(id: string): AnyEntity | undefined },
  changes: readonly DerivedChange[],
): void {
  settle(() => {
    for (const { id, patches } of changes.toReversed()) {
      const entity = items.get(id);
      if (entity) entityManager.updateEntity({ entity, patches, sendToServer: false });
    }
  });
}
