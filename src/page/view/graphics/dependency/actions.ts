/*
 * Checks a board's dependencies and writes their changes to the entity store. The functions share
 * no state: each works from the store, board, tasks or link it is given. Creating runs its own
 * refusal check first, while flipping only writes, so a caller asks `canFlip` beforehand. Deleting
 * waits for a confirmation and tests its conditions when the answer comes.
 */
import { escapeHtml } from '../../../../shared/html_text';
import { i18n } from '../../../../shared/i18n/current';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { Alert } from '../../../base/alert/alert';
import { sendWebEvent } from '../../../base/tracking/web_analytics';
import type { EntityStore } from '../../../collection/entities';
import type { Dependency } from '../../../model/dependency';
import type { Project } from '../../../model/project';
import type { Task } from '../../../model/task';

// What can be done with the dependencies of a board.

export const mayChangeDependencies = (board: Project): boolean =>
  board.checkPermission('project/dependency/create') && board.checkPermission('project/dependency/update');

/** Why `end` can't come to wait for `start`; nothing when it can. */
export function refuseDependency(store: EntityStore, board: Project, start: Task, end: Task): string | undefined {
  if (!board.checkPermission('project/dependency/create')) {
    return i18n.getSingular("You don't have permission to create dependencies on this Task Board");
  }
  // This answers only yes or no, so the lines below work out which message fits.
  if (start.canAddTaskAsSuccessor(end.id, store)) return undefined;
  const names = { startTask: start.getName(), endTask: end.getName() };
  // The tasks that `end` already waits for. If `start` is among them the link is a duplicate; any
  // other refusal is reported as a cycle.
  const before = store.getCollection('DEPENDENCY').filterBySuccessorTaskId(end.id).pluck('predecessorTaskId');
  return before.includes(start.id)
    ? i18n.getSingular("A dependency already exists from '{{startTask}}' to '{{endTask}}'", names)
    : i18n.getSingular(
        "You cannot create a dependency from '{{startTask}}' to '{{endTask}}' as this would create a cyclic dependency",
        names,
      );
}

export function createDependency(store: EntityStore, board: Project, start: Task, end: Task): void {
  // Ends silently without a user or on a refusal; a caller that wants to show the reason calls
  // `refuseDependency` itself.
  if (!store.user || refuseDependency(store, board, start, end)) return;
  const link = { predecessorTaskId: start.id, successorTaskId: end.id, projectId: board.id };
  store.addEntity({ entityType: 'DEPENDENCY', attributes: { ...link, createdBy: store.user.id } });
}

/**
 * Tests the link with its ends swapped and leaves the link itself out, since A to B together with
 * B to A would always be a cycle. With A to B, A to C and C to B, flipping the first is refused: B
 * to A would close the ring through C.
 */
export const canFlip = (store: EntityStore, { id, attributes }: Dependency): boolean =>
  !store.getCollection('DEPENDENCY').checkCreatingCyclicDependency({
    predecessorTaskId: attributes.successorTaskId,
    successorTaskId: attributes.predecessorTaskId,
    projectId: attributes.projectId,
    ignoreDependencyId: id,
  });

export function flipDependency(store: EntityStore, board: Project, link: Dependency): void {
  const { predecessorTaskId, successorTaskId } = link.attributes;
  // Both ends go into one update, so the store is never handed a link with the same task at each
  // end.
  const builder = new PatchBuilder().update('predecessorTaskId', successorTaskId);
  store.updateEntity({ entity: link, patches: builder.update('successorTaskId', predecessorTaskId).getPatches() });
}

export function askToDeleteDependency(store: EntityStore, board: Project, link: Dependency): void {
  const nameOf = (id: string): string => escapeHtml(store.getCollection('TASK').get(id)?.getName() ?? '');
  const message = i18n.getSingular(
    "Deleting the dependency between '{{startTask}}' and '{{endTask}}' is permanent and cannot be undone.",
    { startTask: nameOf(link.get('predecessorTaskId')), endTask: nameOf(link.get('successorTaskId')) },
  );
  Alert.deleteConfirm({ entityType: i18n.getSingular('dependency'), message }, (isConfirmed) => {
    // The board may change while the question is open, so the link and the permissions are looked
    // at again here.
    if (!isConfirmed || link.isDeleted() || !mayChangeDependencies(board)) return;
    if (board.isTypeTemplate()) sendWebEvent('Templates', 'Dependency - Deleted');
    else sendWebEvent('Dependency', 'Deleted');
    store.updateEntity({ entity: link, patches: new PatchBuilder().update('deleted', true).getPatches() });
  });
}
