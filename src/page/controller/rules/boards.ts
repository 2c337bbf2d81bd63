import { linkedProjectChange, taskPositionPatches, visibilityAfterArchive } from '../../../shared/derive/board';
import { updatePatch } from '../../../shared/derive/change';
import type { BoardKind } from '../../../shared/derive/permissions';
import { tasksAfterMembersChange } from '../../../shared/derive/project_members';
import type { Paper } from '../../model/paper';
import { getOwnerPermissions } from '../../model/permissions/permissions';
import type { Project } from '../../model/project';
import type { ProjectBoard } from '../../model/project_board';
import type { RuledRun } from './ruled_run';
import { archivePatches } from './archive_stamps';
import { removeUnassignedTasks } from './assigned_tasks';
import { changeLocally, deleteLocally } from './local_change';

type Board = Project | Paper | ProjectBoard;

/** Who was taken off a board no longer sees it. Answers whether that was the signed-in user. */
function leaveWhenRemoved(board: Board, before: Board['attributes']['members'], { entityManager }: RuledRun): boolean {
  const { user } = entityManager;
  const wasMember = before.some(({ userId }) => userId === user?.id);
  if (!user || !wasMember || board.isUserMember(user.id)) return false;
  deleteLocally(entityManager, board);
  return true;
}

export const onChangeProjectBoardMembers = (projectBoard: ProjectBoard, run: RuledRun): void =>
  void leaveWhenRemoved(projectBoard, projectBoard.previous('members'), run);

export const onChangePaperMembers = (paper: Paper, run: RuledRun): void =>
  void leaveWhenRemoved(paper, paper.previous('members'), run);

export function onChangeProjectMembers(project: Project, run: RuledRun): void {
  const { entityManager } = run;
  const before = project.previous('members');
  if (leaveWhenRemoved(project, before, run)) return;
  const tasks = entityManager.getCollection('TASK');
  const changes = tasksAfterMembersChange({ members: before }, project.attributes, () =>
    tasks.filterByProjectId(project.id).models.map(({ attributes }) => attributes),
  );
  for (const { id, patches } of changes) {
    const task = tasks.get(id);
    if (task) changeLocally(entityManager, task, patches);
  }
  const former = before.find(({ userId }) => userId === entityManager.user?.id)?.permissionGroup;
  const group = project.getUserPermission(entityManager.user?.id);
  if (!former || former === group) return;
  if (group === 'ASSIGNED_TASKS') removeUnassignedTasks(project, entityManager);
  else if (former === 'ASSIGNED_TASKS') fetchWhatWasHidden(project, run);
}

function fetchWhatWasHidden(project: Project, run: RuledRun): void {
  run.entityManager.showTasksOf(project);
  run.entityManager.retrieveEntity({
    type: 'PROJECT',
    id: project.id,
    force: true,
    success: () => undefined,
    error: () => run.reInit(),
  });
}

/** An owner's rights on an archived board are others; the service has yet to tell them. */
function updateOwnerPermissions(board: Board, kind: BoardKind, { entityManager }: RuledRun): boolean {
  const { user } = entityManager;
  if (!user || board.attributes.ownerUserId !== user.id) return false;
  const name = { PROJECT: 'project', PAPER: 'paper', PROJECT_BOARD: 'project board' }[kind];
  console.log(`CTRL: ${name} archived updated. Setting permission values`, { archived: board.isArchived() });
  const permissions = getOwnerPermissions(user, kind, board.attributes);
  changeLocally(entityManager, board, [updatePatch('permissions', permissions)]);
  return true;
}

export const onChangeProjectArchived = (project: Project, run: RuledRun): void =>
  void updateOwnerPermissions(project, 'PROJECT', run);

export const onChangeProjectBoardArchived = (projectBoard: ProjectBoard, run: RuledRun): void =>
  void updateOwnerPermissions(projectBoard, 'PROJECT_BOARD', run);

export function onChangePaperArchived(paper: Paper, run: RuledRun): void {
  const { entityManager } = run;
  const project = entityManager.getCollection('PROJECT').getByParentBoardId(paper.id);
  const patches = archivePatches(
    paper.attributes,
    paper.previous('archivedAt'),
    run,
    (stamped) => linkedProjectChange(stamped, 'archived', paper.id).patches,
  );
  if (updateOwnerPermissions(paper, 'PAPER', run)) {
    changeLocally(entityManager, paper, visibilityAfterArchive(paper.isArchived()));
  }
  if (project) changeLocally(entityManager, project, patches);
}

export function onChangePaperName(paper: Paper, { entityManager }: RuledRun): void {
  const project = entityManager.getCollection('PROJECT').getByParentBoardId(paper.id);
  if (project) changeLocally(entityManager, project, linkedProjectChange(paper.attributes, 'name', project.id).patches);
}

/** A board that turns private is gone for those who only visited it. */
export function onChangeBoardVisibility(board: Board, { entityManager }: RuledRun): void {
  const { user } = entityManager;
  if (user && !board.isPublic() && !board.isUserMember(user.id)) deleteLocally(entityManager, board);
}

export function onChangePaperTaskBarV2(paper: Paper, { entityManager }: RuledRun): void {
  if (!paper.supportsTaskBarV2()) return;
  for (const item of entityManager.getCollection('PAPER_ITEM').filterByPaperId(paper.id).filterByHasTasks()) {
    changeLocally(entityManager, item, taskPositionPatches(item.get('linkedEntities')));
  }
}
