import { AttachmentTypes } from '../../shared/protocol/fields/entries';
import {
  CompletedFilterTypes,
  DependencyFilterTypes,
  FollowerReasons,
  Importances,
  RepeatTypes,
  Sizes,
  Statuses,
  SubtaskStatuses,
  UnscheduledZone,
  Urgencies,
  Zones,
} from '../../shared/protocol/fields/task';
import type { Patch } from '../../shared/protocol/patch';
import type { EntityStore } from '../collection/entities';
import {
  addImportantDate,
  type ImportantDateChange,
  type NewImportantDate,
  updateImportantDate,
} from './important_dates';
import { TaskActions } from './task_actions';
import * as dates from './task_dates';
import { canAddTaskAsSuccessor, updateLocalDependantTasks } from './task_dependencies';
import * as labels from './task_labels';

/** One task, on a task board or on its own. */
export class Task extends TaskActions {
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

  protected edit(entityManager: EntityStore, patches: readonly Patch[]): void {
    if (patches.length) entityManager.updateEntity({ entity: this, patches });
  }

  protected editLocally(entityManager: EntityStore, patches: readonly Patch[]): void {
    if (patches.length) entityManager.updateEntity({ entity: this, patches, sendToServer: false });
  }
}
