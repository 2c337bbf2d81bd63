/*
 * Passes a category's style and archive state to its child categories and brings tasks into line
 * with an archived category. The patches come from the shared derive functions, and changeLocally
 * writes them without sending anything.
 */
import { patchesInArchivedCategory } from '../../../shared/derive/archive';
import { handedDownArchive, handedDownStyle } from '../../../shared/derive/group';
import type { Status } from '../../../shared/protocol/fields/task';
import type { Patch } from '../../../shared/protocol/patch';
import { serverNow } from '../../base/server_time/server_time';
import type { Group } from '../../model/group';
import type { Task } from '../../model/task';
import type { RuledRun } from './ruled_run';
import { archivePatches } from './archive_stamps';
import { changeLocally } from './local_change';

/** Each category that changes by it hands it on to those below it. */
function handDown(group: Group, patches: readonly Patch[], { entityManager }: RuledRun): void {
  for (const child of entityManager.getCollection('GROUP').filterByParentId(group.id)) {
    changeLocally(entityManager, child, patches);
  }
}

export const onChangeGroupStyle = (group: Group, run: RuledRun): void =>
  handDown(group, handedDownStyle(group.attributes), run);

export function onChangeGroupArchived(group: Group, run: RuledRun): void {
  handDown(group, archivePatches(group.attributes, group.previous('archivedAt'), run, handedDownArchive), run);
  // Coming out of the archive ends here: child categories have been told, but the tasks keep the
  // status they have.
  if (!group.get('archived')) return;
  for (const task of run.entityManager.getCollection('TASK').filterByGroupId(group.id)) followCategory(task, run);
}

/**
 * The status from before goes along, so that a task leaving the archive can be told from one whose
 * category was archived, where `before` is undefined.
 */
export const onChangeTaskStatus = (task: Task, run: RuledRun): void =>
  followCategory(task, run, { status: task.previous('status'), deleted: false });

/** Of what others do, the service tells the consequences. */
function followCategory(task: Task, { entityManager }: RuledRun, before?: { status: Status; deleted: boolean }): void {
  const { user } = entityManager;
  const group = entityManager.getCollection('GROUP').get(task.get('groupId'));
  // Without a signed-in user there would be no id for the stamps below.
  if (!entityManager.isWithinOwnEdit || !user || !group?.get('archived')) return;
  const acting = { userId: user.id, now: serverNow() };
  changeLocally(entityManager, task, patchesInArchivedCategory(before, task.get('status'), acting));
}
