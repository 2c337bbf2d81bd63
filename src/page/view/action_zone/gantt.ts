/*
 * Shows the signed-in user's plan as a Gantt chart, with the zones as headings and the planned
 * tasks as rows under them. The base view asks this class for tasks, headings and places, and
 * hands back moved rows and requests for new tasks. Zone names double as the ids of the headings,
 * so the `parentId` of a row tells its zone, and `zoneOf` turns it back into one.
 */
import { type Zone, Zones } from '../../../shared/protocol/fields/task';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Events } from '../../base/halvoran/events';
import { serverNow } from '../../base/server_time/server_time';
import type { CollectionTask } from '../../collection/task';
import type { Landing } from '../../kit/gantt/tree';
import type { Dependency } from '../../model/dependency';
import {
  calculateNextTaskZoneListPosition,
  calculateTaskZoneListPosition,
} from '../../model/list_positions/list_positions';
import type { Task } from '../../model/task';
import { GetFriendlyZoneName } from '../../model/task_labels';
import { GanttView, type NewTask } from '../gantt/gantt';
import type { Parent, Row, TaskPlace } from '../gantt/rows';
import { mayOnTask } from '../list/task_rights';

/**
 * The order of this list is the order of the headings, because `getParents` uses the index as
 * their position.
 */
const zones = Object.values(Zones);
/** The further away, the quieter. */
const hues: Record<Zone, string> = { NOW: 'hue-5', NEXT: 'hue-12', LATER: 'hue-11' };

/**
 * Narrows a row's parent to a zone; null or an id that is no zone gives undefined.
 */
const zoneOf = (id: string | null | undefined): Zone | undefined => zones.find((zone) => zone === id);

/** What one has planned, on a timeline under the three zones. */
export class PlannerGantt extends GanttView {
  readonly showGanttOptions = true;
  protected readonly allowParentlessTasks = false;
  protected readonly blankGanttRangeStartDate = serverNow();

  get #userId(): string {
    return this.entityManager.user?.id ?? '';
  }

  /**
   * Unplanned tasks have no heading to stand under, and `getPlaceOf` marks them with a null
   * parent.
   */
  isOwnTask(task: Task): boolean {
    return this.getPlaceOf(task).parentId !== null;
  }

  getGanttExportEntityName(): string {
    return 'planner';
  }

  canCreateTask(): boolean {
    return true;
  }

  showCreateTaskView({ parentId, ...given }: NewTask): void {
    const { entityManager } = this;
    const userId = this.#userId;
    const inbox = entityManager.getCollection('PROJECT').findInbox();
    const zone = zoneOf(parentId);
    // Asked for under a heading, the task goes to the end of that zone. Without a zone `entry` is
    // undefined, and the form opens with no plan filled in.
    const entry = zone && { zone, listPosition: calculateNextTaskZoneListPosition({ zone, userId, entityManager }) };
    // Nothing is stored here: the event carries the prepared attributes to whoever opens the form.
    // Without an inbox the project is left out.
    Events.trigger('task/create/view', {
      attributes: { ...given, ...(inbox && { projectId: inbox.id }), ...(entry && { zones: { [userId]: entry } }) },
      saveSelectedProject: false,
      assignedUserId: userId,
      canChangeAssignee: false,
      allowAddingToInbox: true,
      showSections: { dates: true, zone: true },
    });
  }

  /**
   * Headings are rows without a task and stay where they are.
   */
  canMoveRow({ task }: Row): boolean {
    return task !== undefined && mayOnTask(this.entityManager, task, 'task/update/zones');
  }

  moveRow({ task }: Row, { parentId, previousId, nextId }: Landing): void {
    const { entityManager } = this;
    const [userId, zone] = [this.#userId, zoneOf(parentId)];
    // A landing outside the three zones changes nothing.
    if (!task || !zone) return;
    // The neighbours at the landing decide the position. The moved task is ignored, since it may
    // already be in that zone.
    const position = calculateTaskZoneListPosition({
      zone,
      userId,
      previousTaskId: previousId,
      nextTaskId: nextId,
      ignoreTaskId: task.id,
      entityManager,
    });
    const patches = new PatchBuilder().updateByKey('zones', userId, 'listPosition', position);
    // The zone is added only when the row has crossed into another one. A task moved from "Now" to
    // between 1000 and 2000 in "Later" gets the position 1500 and the new zone in one update.
    if (this.getPlaceOf(task).parentId !== zone) patches.updateByKey('zones', userId, 'zone', zone);
    entityManager.updateEntity({ entity: task, patches: patches.getPatches() });
  }

  protected override getClasses(): string {
    return 'planner-gantt-wrapper';
  }

  protected getTasks(): CollectionTask {
    const { entityManager } = this;
    const planned = entityManager.getCollection('TASK').filterByZoned(this.#userId);
    // Tasks without a project stay in, while those of archived projects drop out even though they
    // keep their zone.
    return planned
      .filterByProjectTypesOrNoProject(entityManager, ['NORMAL', 'INBOX'])
      .filterByNotInArchivedProject(entityManager);
  }

  protected getParents(): Parent[] {
    // The headings stand at the top level and are returned even when a zone has no tasks, so there
    // is always a place to drop a row.
    return zones.map((id, listPosition) => ({
      id,
      parentId: null,
      listPosition,
      text: GetFriendlyZoneName(id),
      hue: hues[id],
    }));
  }

  protected getDependencies(): readonly Dependency[] {
    return this.entityManager.getCollection('DEPENDENCY').models;
  }

  protected getPlaceOf(task: Task): TaskPlace {
    // The place comes from the user's own entry in `zones`, so the plans that others have for the
    // same task play no part.
    const entry = task.getZones(this.#userId);
    return { parentId: zoneOf(entry?.zone) ?? null, listPosition: entry?.listPosition };
  }
}
