import { followerPatches } from '../../shared/derive/task_people';
import {
  achievementPatches,
  congratsReset,
  statusOfProgress,
  statusPatches,
  statusStamps,
  statusWhenReopened,
} from '../../shared/derive/task_status';
import {
  type Importance,
  type Size,
  type Status,
  UnscheduledZone,
  type Urgency,
  type ZoneChoice,
} from '../../shared/protocol/fields/task';
import type { Patch } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import type { EntityStore } from '../collection/entities';
import { serverNow } from '../base/server_time/server_time';
import { increment, track } from '../base/tracking/tracking';
import { sendWebEvent } from '../base/tracking/web_analytics';
import {
  calculateNextTaskGroupListPosition,
  calculateNextTaskUrgencyListPosition,
  calculateNextTaskZoneListPosition,
} from './list_positions/list_positions';
import type { Project } from './project';
import { TaskReader } from './task_reader';

/** What people do with a task, apart from its dates. */
export abstract class TaskActions extends TaskReader {
  /** Changes the task and tells the service. An empty list does nothing. */
  protected abstract edit(entityManager: EntityStore, patches: readonly Patch[]): void;
  /** Changes it on this client only: the service works out the same for itself. */
  protected abstract editLocally(entityManager: EntityStore, patches: readonly Patch[]): void;

  // Status and progress

  updateStatus(entityManager: EntityStore, status: Status): void {
    const former = this.get('status');
    if (status === former) return;
    if (status === 'COMPLETED') {
      track('task completed');
      increment('#tasks completed');
      sendWebEvent('Task', 'Complete');
    } else {
      sendWebEvent('Task', 'Edit Status');
      if (former === 'COMPLETED') this.resetCongrats(entityManager);
    }
    this.edit(entityManager, statusPatches(this.attributes, status));
    this.updateLocalStatusValues(entityManager, status);
    if (status === 'COMPLETED') this.incrementCompletedTasksAchievementCurrentCount(entityManager);
  }

  /** Takes back that it was done, or brings it back from the archive. */
  reopen(entityManager: EntityStore): void {
    const isArchivedWhenDone = entityManager.user?.getSetting('autoArchiveTasks') === true;
    this.updateStatus(entityManager, statusWhenReopened(this.attributes, isArchivedWhenDone));
  }

  /** Confirming the progress that the task has already only moves its status on. */
  updatePercentComplete(entityManager: EntityStore, percentComplete: number): void {
    const isArchivedWhenDone = entityManager.user?.getSetting('autoArchiveTasks') === true;
    const status = statusOfProgress(this.attributes, percentComplete, isArchivedWhenDone);
    if (percentComplete === this.get('percentComplete')) {
      // Nothing done yet on a task that waits: confirming that says that work has begun.
      if (status) this.updateStatus(entityManager, status === 'NOT_STARTED' ? 'IN_PROGRESS' : status);
      return;
    }
    const patches = new PatchBuilder().update('percentComplete', percentComplete);
    if (status) patches.update('status', status);
    this.edit(entityManager, patches.getPatches());
    if (status) this.updateLocalStatusValues(entityManager, status);
  }

  /** Who completed or archived the task and when. The service sets its own. */
  updateLocalStatusValues(entityManager: EntityStore, status: Status): void {
    const { user } = entityManager;
    if (user) this.editLocally(entityManager, statusStamps(status, { userId: user.id, now: serverNow() }));
  }

  addCongrats(entityManager: EntityStore): void {
    const { user } = entityManager;
    if (!user) return;
    const entry = { userId: user.id, addedAt: serverNow() };
    this.edit(entityManager, new PatchBuilder().add('congrats', entry, { userId: user.id }).getPatches());
    track('task congrats');
    increment('#tasks congratulated');
  }

  resetCongrats(entityManager: EntityStore): void {
    this.editLocally(entityManager, congratsReset());
  }

  incrementCompletedTasksAchievementCurrentCount(entityManager: EntityStore): void {
    const { user } = entityManager;
    if (!user) return;
    const patches = achievementPatches(user.attributes, this.id, user.id);
    entityManager.updateEntity({ entity: user, patches, sendToServer: false });
  }

  // Rank and plan

  updateImportance(entityManager: EntityStore, importance: Importance): void {
    if (importance === this.get('importance')) return;
    this.#rank(entityManager, 'Importance', new PatchBuilder().update('importance', importance));
    track('importance updated', { importance });
  }

  /** The task goes to the end of its board's order by urgency. */
  updateUrgency(entityManager: EntityStore, urgency: Urgency): void {
    if (urgency === this.get('urgency')) return;
    const patches = new PatchBuilder().update('urgency', urgency);
    const projectId = this.get('projectId');
    const position =
      projectId === null
        ? null
        : calculateNextTaskUrgencyListPosition({ projectId, ignoreTaskId: this.id, entityManager });
    if (typeof position === 'number') patches.update('urgencyListPosition', position);
    this.#rank(entityManager, 'Urgency', patches);
    track('urgency updated', { urgency });
  }

  updateSize(entityManager: EntityStore, size: Size): void {
    if (size === this.get('size')) return;
    this.#rank(entityManager, 'Effort', new PatchBuilder().update('size', size));
    track('effort updated', { size });
  }

  /** Puts the task at the end of one of the signed-in user's planner zones, or takes it out of the planner. */
  updateZone(entityManager: EntityStore, zone: ZoneChoice): void {
    const { user } = entityManager;
    if (!user || zone === (this.getZones(user.id)?.zone ?? UnscheduledZone)) return;
    const patches = new PatchBuilder();
    if (zone === UnscheduledZone) {
      patches.removeByKey('zones', user.id);
    } else {
      const place = { zone, userId: user.id, ignoreTaskId: this.id, entityManager };
      patches.updateByKey('zones', user.id, 'zone', zone);
      patches.updateByKey('zones', user.id, 'listPosition', calculateNextTaskZoneListPosition(place));
    }
    this.edit(entityManager, patches.getPatches());
    track('task planned', { zone });
    increment('#tasks planned');
  }

  /**
   * The task's place in the order of its new board; none when the task keeps the one that it has, because it stays under the
   * same top category.
   */
  maybeCalculateNextTaskGroupListPosition({
    projectId,
    groupId,
    ignoreTaskId,
    entityManager,
  }: {
    projectId: string;
    groupId: string | null;
    ignoreTaskId?: string;
    entityManager: EntityStore;
  }): number | null | undefined {
    const groups = entityManager.getCollection('GROUP');
    const topOf = (id: string | null): string | undefined => {
      const group = groups.get(id);
      return group && groups.getFirstParent(group).id;
    };
    const isSamePlace = projectId === this.get('projectId') && topOf(groupId) === topOf(this.get('groupId'));
    if (isSamePlace && !this.getProject(projectId, entityManager)?.get('allowWorkflowSubCategories')) return undefined;
    return calculateNextTaskGroupListPosition({ projectId, ignoreTaskId, entityManager });
  }

  // People

  /** False when the user can't be assigned: only members of its board are. */
  addAssignee(entityManager: EntityStore, userId: string): boolean {
    const project = this.#board(entityManager);
    if (!entityManager.user || (project && !project.isUserMember(userId))) return false;
    this.addAssignees(entityManager, [userId]);
    return true;
  }

  /** Assigns those who aren't yet; all of them follow the task from then on. */
  addAssignees(entityManager: EntityStore, userIds: readonly string[]): void {
    const { user } = entityManager;
    if (!user) return;
    const patches = new PatchBuilder();
    const addedAt = serverNow();
    for (const userId of new Set(userIds)) {
      if (this.isUserAssigned(userId)) continue;
      patches.add('assigned', { userId, byUserId: user.id, addedAt }, { userId });
      const whom = userId === user.id ? 'self' : 'other';
      sendWebEvent('Task', 'Add Assigned');
      track(`task assigned ${whom}`);
      increment(`#tasks assigned ${whom}`);
    }
    this.edit(entityManager, patches.getPatches());
    user.updateLocalContactLastInteractedValues(entityManager, userIds);
    this.editLocally(entityManager, followerPatches(this.attributes, userIds));
  }

  // Cover

  /** Whether the name is drawn over the cover. */
  updateHideTaskName(entityManager: EntityStore, hideTaskName: boolean): void {
    const cover = this.get('coverImage');
    if (!cover) return;
    const { largeUrl, smallUrl, attachmentId } = cover;
    this.#sendEvent(entityManager, hideTaskName ? 'Hide Name' : 'Show Name');
    const value = { largeUrl, smallUrl, attachmentId, hideTaskName };
    this.edit(entityManager, new PatchBuilder().update('coverImage', value).getPatches());
  }

  #rank(entityManager: EntityStore, what: string, patches: PatchBuilder): void {
    this.#sendEvent(entityManager, `Edit ${what}`);
    this.edit(entityManager, patches.getPatches());
  }

  /** Edits of templates are counted apart. */
  #sendEvent(entityManager: EntityStore, action: string): void {
    if (this.#board(entityManager)?.get('type') === 'TEMPLATE') sendWebEvent('Templates', `Task - ${action}`);
    else sendWebEvent('Task', action);
  }

  #board(entityManager: EntityStore): Project | undefined {
    return this.getProject(this.get('projectId'), entityManager);
  }
}
