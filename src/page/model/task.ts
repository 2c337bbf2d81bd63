import { followerPatches } from '../../shared/derive/task_people';
import {
  achievementPatches,
  congratsReset,
  statusOfProgress,
  statusPatches,
  statusStamps,
} from '../../shared/derive/task_status';
import { AttachmentTypes } from '../../shared/protocol/fields/entries';
import {
  CompletedFilterTypes,
  DependencyFilterTypes,
  FollowerReasons,
  type Importance,
  Importances,
  RepeatTypes,
  type Size,
  Sizes,
  type Status,
  Statuses,
  SubtaskStatuses,
  UnscheduledZone,
  Urgencies,
  type Urgency,
  type ZoneChoice,
  Zones,
} from '../../shared/protocol/fields/task';
import type { Patch } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import type { EntityStore } from '../collection/entities';
import { serverNow } from '../base/server_time/server_time';
import { increment, track } from '../base/tracking/tracking';
import { sendWebEvent } from '../base/tracking/web_analytics';
import {
  addImportantDate,
  type ImportantDateChange,
  type NewImportantDate,
  updateImportantDate,
} from './important_dates';
import {
  calculateNextTaskGroupListPosition,
  calculateNextTaskUrgencyListPosition,
  calculateNextTaskZoneListPosition,
} from './list_positions/list_positions';
import type { Project } from './project';
import * as dates from './task_dates';
import { canAddTaskAsSuccessor, updateLocalDependantTasks } from './task_dependencies';
import * as labels from './task_labels';
import { TaskReader } from './task_reader';

/** One task, on a task board or on its own. */
export class Task extends TaskReader {
  static readonly Statuses = Statuses;
  static readonly Zones = Zones;
  static readonly UnscheduledZone = UnscheduledZone;
  static readonly Importances = Importances;
  static readonly Urgencies = Urgencies;
  static readonly Sizes = Sizes;
  static readonly RepeatTypes = RepeatTypes;
  static readonly SubtaskStatuses = SubtaskStatuses;
  static readonly FollowerReasons = FollowerReasons;
  static readonly AttachmentTypes = AttachmentTypes;
  static readonly DependencyFilterTypes = DependencyFilterTypes;
  static readonly CompletedFilterTypes = CompletedFilterTypes;
  static readonly ImportanceLabels = labels.ImportanceLabels;
  static readonly UrgencyLabels = labels.UrgencyLabels;
  static readonly ImportanceColors = labels.ImportanceColors;
  static readonly UrgencyColors = labels.UrgencyColors;
  static readonly SizeLabels = labels.SizeLabels;
  static readonly StatusIcons = labels.StatusIcons;
  static readonly RepeatTypeStrings = labels.RepeatTypeStrings;
  static readonly GetImportanceLabel = labels.GetImportanceLabel;
  static readonly GetImportanceColor = labels.GetImportanceColor;
  static readonly GetUrgencyLabel = labels.GetUrgencyLabel;
  static readonly GetUrgencyColor = labels.GetUrgencyColor;
  static readonly GetStatusLabel = labels.GetStatusLabel;
  static readonly GetStatusColors = labels.GetStatusColors;
  static readonly GetFriendlyZoneName = labels.GetFriendlyZoneName;
  static readonly GetZoneColor = labels.GetZoneColor;
  static readonly GetRecursionText = labels.GetRecursionText;
  static get UnscheduledZoneLabel(): string {
    return labels.GetUnscheduledZoneLabel();
  }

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
    this.#edit(entityManager, statusPatches(this.attributes, status));
    this.updateLocalStatusValues(entityManager, status);
    this.#stampBoard(entityManager);
    if (status === 'COMPLETED') this.incrementCompletedTasksAchievementCurrentCount(entityManager);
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
    this.#edit(entityManager, patches.getPatches());
    this.#stampBoard(entityManager);
    if (status) this.updateLocalStatusValues(entityManager, status);
  }

  /** Who completed or archived the task and when. The service sets its own. */
  updateLocalStatusValues(entityManager: EntityStore, status: Status): void {
    const { user } = entityManager;
    if (user) this.#editLocally(entityManager, statusStamps(status, { userId: user.id, now: serverNow() }));
  }

  addCongrats(entityManager: EntityStore): void {
    const { user } = entityManager;
    if (!user) return;
    const entry = { userId: user.id, addedAt: serverNow() };
    this.#edit(entityManager, new PatchBuilder().add('congrats', entry, { userId: user.id }).getPatches());
    track('task congrats');
    increment('#tasks congratulated');
  }

  resetCongrats(entityManager: EntityStore): void {
    this.#editLocally(entityManager, congratsReset());
  }

  incrementCompletedTasksAchievementCurrentCount(entityManager: EntityStore): void {
    const { user } = entityManager;
    if (!user) return;
    const patches = achievementPatches(user.attributes, this.id);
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
    this.#edit(entityManager, patches.getPatches());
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

  // Dates

  generateUpdateStartAtPatches(change: dates.StartAtChange & { maybeUpdateDueAt?: boolean }): Patch[] {
    return dates.generateUpdateStartAtPatches(this, change);
  }

  generateUpdateDueAtPatches(change: dates.DueAtChange & { maybeUpdateStartAt?: boolean }): Patch[] {
    return dates.generateUpdateDueAtPatches(this, change);
  }

  updateStartAt(change: dates.StartAtChange): void {
    dates.updateStartAt(this, change);
  }

  updateDueAt(change: dates.DueAtChange): void {
    dates.updateDueAt(this, change);
  }

  updateStartAndDueAt(change: dates.StartAtChange & dates.DueAtChange): void {
    dates.updateStartAndDueAt(this, change);
  }

  addImportantDate(added: NewImportantDate): void {
    addImportantDate(this, added);
  }

  updateImportantDate(change: ImportantDateChange): void {
    updateImportantDate(this, change);
  }

  /** Whether the other task may come to depend on this one. */
  canAddTaskAsSuccessor(taskId: string | null | undefined, entityManager: EntityStore): boolean {
    return canAddTaskAsSuccessor(this, taskId, entityManager);
  }

  /** Lets the tasks that this one depends on, and those that depend on it, give way to its dates. */
  updateLocalDependantTasks(entityManager: EntityStore): void {
    updateLocalDependantTasks(this, entityManager);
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
    this.#edit(entityManager, patches.getPatches());
    this.#stampBoard(entityManager);
    user.updateLocalContactLastInteractedValues(entityManager, userIds);
    this.#editLocally(entityManager, followerPatches(this.attributes, userIds));
  }

  // Cover

  /** Whether the name is drawn over the cover. */
  updateHideTaskName(entityManager: EntityStore, hideTaskName: boolean): void {
    const cover = this.get('coverImage');
    if (!cover) return;
    const { largeUrl, smallUrl, attachmentId } = cover;
    this.#sendEvent(entityManager, hideTaskName ? 'Hide Name' : 'Show Name');
    const value = { largeUrl, smallUrl, attachmentId, hideTaskName };
    this.#edit(entityManager, new PatchBuilder().update('coverImage', value).getPatches());
    this.#stampBoard(entityManager);
  }

  #rank(entityManager: EntityStore, what: string, patches: PatchBuilder): void {
    this.#sendEvent(entityManager, `Edit ${what}`);
    this.#edit(entityManager, patches.getPatches());
    this.#stampBoard(entityManager);
  }

  /** Edits of templates are counted apart. */
  #sendEvent(entityManager: EntityStore, action: string): void {
    if (this.#board(entityManager)?.get('type') === 'TEMPLATE') sendWebEvent('Templates', `Task - ${action}`);
    else sendWebEvent('Task', action);
  }

  #board(entityManager: EntityStore): Project | undefined {
    return this.getProject(this.get('projectId'), entityManager);
  }

  #stampBoard(entityManager: EntityStore): void {
    this.#board(entityManager)?.updateLocalLastUpdatedValues(entityManager);
  }

  #edit(entityManager: EntityStore, patches: readonly Patch[]): void {
    if (patches.length) entityManager.updateEntity({ entity: this, patches });
  }

  #editLocally(entityManager: EntityStore, patches: readonly Patch[]): void {
    if (patches.length) entityManager.updateEntity({ entity: this, patches, sendToServer: false });
  }
}
