import { conf } from '../../base/conf';
import type { Discussion } from '../../model/discussion';
import type { Paper } from '../../model/paper';
import type { Project } from '../../model/project';
import type { ProjectBoard } from '../../model/project_board';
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
