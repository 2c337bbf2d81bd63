/*
 * Decides whether a circle may be dragged and works out the patches for letting it go, without
 * sending them. A drop that keeps the parent yields the position alone, or an empty list where
 * nothing moved. One that changes the parent also rewrites the list order and, for a category, the
 * style.
 */
import type { Patch } from '../../../shared/protocol/patch';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { Point } from '../../canvas/math/vector';
import type { EntityStore } from '../../collection/entities';
import {
  calculateNextGroupListPosition,
  calculateNextTaskGroupListPosition,
} from '../../model/list_positions/list_positions';
import type { Project } from '../../model/project';
import { mayOnTask } from '../list/task_rights';
import { type Circle, type GroupCircle, positionIn } from './board_tree';

export const mayDrag = (store: EntityStore, board: Project, { kind, model }: Circle): boolean =>
  kind === 'task'
    ? mayOnTask(store, model, 'task/update/position') && mayOnTask(store, model, 'task/update/groupId')
    : board.checkPermission('project/group/update/position') && board.checkPermission('project/group/update/style');

/** What a circle stores when its middle is let go at a point of the canvas, in a category or in none. */
export function planDrop(
  entityManager: EntityStore,
  projectId: string,
  { kind, model, id, parent }: Circle,
  target: GroupCircle | undefined,
  middle: Point,
): Patch[] {
  const builder = new PatchBuilder();
  const parentId = target?.id ?? null;
  const position = positionIn(target, middle);
  // Null stands for no category on both sides, so a circle that stays outside of all categories
  // counts as unmoved here.
  if (parentId !== (parent?.id ?? null)) {
    if (kind === 'group') {
      const listPosition = calculateNextGroupListPosition({ entityManager, projectId, parentId, ignoreGroupId: id });
      // A category takes over the style of the one it lands in, and keeps its own where it lands
      // in none.
      builder.update('style', (target?.model ?? model).get('style')).update('parentId', parentId);
      builder.update('listPosition', listPosition);
    } else {
      const listPosition = calculateNextTaskGroupListPosition({ entityManager, projectId, ignoreTaskId: id });
      builder.update('groupId', parentId).update('projectListPosition', listPosition);
    }
  } else if (model.attributes.position?.x === position.x && model.attributes.position.y === position.y) return [];
  // A new parent leads here even if x and y are unchanged.
  return builder.update('position', position).getPatches();
}
