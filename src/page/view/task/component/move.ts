import { i18n } from '../../../../shared/i18n/current';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { Alert } from '../../../base/alert/alert';
import { shorten } from '../../../base/text/clip';
import { prettyJoin } from '../../../base/text/util';
import {
  calculateNextTaskGroupListPosition,
  calculateNextTaskUrgencyListPosition,
  orLast,
} from '../../../model/list_positions/list_positions';
import type { Paper } from '../../../model/paper';
import { hasTaskPermission } from '../../../model/permissions/permissions';
import type { Project } from '../../../model/project';
import type { TaskContext } from '../context';

export interface TaskPlace {
  projectId: string | null;
  groupId: string | null;
}

/** Whether the branches on which the task stands are still on their way: they may lie on maps that were never opened here. */
export const areLinksComing = ({ entityManager: { needs }, task }: TaskContext): boolean =>
  !needs.branchesOf([task.id]) && !needs.isCutOff;

/** The maps on which the task is linked to something. */
function findLinkedPapers({ entityManager, task }: TaskContext): Paper[] {
  const items = entityManager.getCollection('PAPER_ITEM').filterByLinkedTaskId(task.id).models;
  return items.flatMap((item) => entityManager.getCollection('PAPER').get(item.get('paperId')) ?? []);
}

/** Those who have to do with the task, also through these maps, and would lose sight of it on the board. */
export function getUserIdsNotOnProject(
  context: TaskContext,
  board: Project,
  papers = findLinkedPapers(context),
): string[] {
  const { task } = context;
  const involved = [
    ...papers.flatMap((paper) => paper.getMemberUserIds()),
    task.get('createdBy') ?? [],
    ...task.getAssignedUserIds(),
  ];
  return [...new Set(involved.flat())].filter((id) => !board.isUserMember(id));
}

/** Answers whether nobody is missing, and else names them. */
export function checkNobodyMissing({ entityManager }: TaskContext, userIds: readonly string[]): boolean {
  if (!userIds.length) return true;
  const names = userIds.map((id) =>
    shorten(entityManager.getCollection('USER').get(id)?.getDisplayName() ?? i18n.getSingular('an unknown user')),
  );
  Alert.warn(
    i18n.getPlural(
      "Task cannot be moved to this Task Board because {{userName}} isn't a member of this Task Board",
      "Task cannot be moved to this Task Board because {{userNames}} aren't members of this Task Board",
      { count: names.length, userName: names[0] ?? '', userNames: prettyJoin(names) },
    ),
  );
  return false;
}

export const mayCreateOn = ({ task, userId }: TaskContext, board: Project): boolean =>
  hasTaskPermission('task/create', task, board, userId);

export function checkMayCreateOn(context: TaskContext, board: Project): boolean {
  if (mayCreateOn(context, board)) return true;
  Alert.warn(i18n.getSingular("You don't have permission to move task to this Task Board"));
  return false;
}

export interface MoveOptions {
  /** Under the same top category the task keeps its place in the column. */
  keepsPlace?: boolean;
  /** It loses its place on the canvas even when it stays on the board. */
  leavesCanvas?: boolean;
}

/** One update; none when the task is there already. */
export function moveTask(
  context: TaskContext,
  { projectId, groupId }: TaskPlace,
  { keepsPlace, leavesCanvas }: MoveOptions = {},
): void {
  const { task, entityManager } = context;
  const isSameBoard = projectId === task.get('projectId');
  if (projectId === null || (isSameBoard && groupId === task.get('groupId'))) return;
  const end = { projectId, ignoreTaskId: task.id, entityManager };
  const position = keepsPlace
    ? task.maybeCalculateNextTaskGroupListPosition({ ...end, groupId })
    : calculateNextTaskGroupListPosition(end);
  const builder = new PatchBuilder();
  if (isSameBoard) builder.update('groupId', groupId);
  else builder.update('projectId', projectId);
  if (!isSameBoard || leavesCanvas) builder.update('position', null);
  if (position !== undefined) builder.update('projectListPosition', orLast(position));
  if (!isSameBoard)
    builder.update('urgencyListPosition', orLast(calculateNextTaskUrgencyListPosition(end))).update('groupId', groupId);
  context.edit(builder);
}
