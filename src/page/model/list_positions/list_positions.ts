import { yieldingPatches } from '../../../shared/derive/change';
import {
  calculateListPosition,
  LIST_POSITION_INCREMENT,
  type ListItem,
  listItemOf,
  makeListPosition,
  partOfTyped,
  positionAt,
  scheduleFields,
} from '../../../shared/derive/list_position';
import type { TaskFields, Zone } from '../../../shared/protocol/fields/task';
import type { UserDate } from '../../../shared/protocol/fields/user_date';
import type { Patch } from '../../../shared/protocol/patch';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { compareUserDates } from '../../../shared/user_dates';
import type { EntityStore } from '../../collection/entities';
import type { CollectionGroup } from '../../collection/group';
import type { CollectionTask } from '../../collection/task';
import { localTimeZone } from '../../base/date/today';
import { calculateServerTime } from '../../base/server_time/server_time';
import type { PaperItem } from '../paper_item';
import { hasTaskPermission } from '../permissions/permissions';
import type { OrderTasksBy } from '../project';
import type { Task } from '../task';
import { type BoardOrderAttribute, boardPositions, type DateAttribute } from '../task_reader';

export { calculateListPosition, LIST_POSITION_INCREMENT };

type Id = string | null | undefined;

interface InStore {
  entityManager: EntityStore;
}

/** Where a task goes: between its new neighbours, of which the next one counts only without a previous one. */
interface TaskPlace extends InStore {
  previousTaskId?: Id;
  nextTaskId?: Id;
  /** The task that is being moved. */
  ignoreTaskId?: Id;
}

type TaskEnd = Pick<TaskPlace, 'ignoreTaskId' | 'entityManager'>;

/** How a list keeps the places of its tasks. */
interface TaskOrder {
  positionOf: (task: Task) => number | null | undefined;
  write: (entityManager: EntityStore, task: Task, position: number) => void;
}

/**
 * Members between which nothing fits, for they share a place, get places of their own first. That is no step to undo: nobody sees
 * a difference.
 */
function positionIn(
  placement: Parameters<typeof makeListPosition>[0],
  write: (id: string, position: number) => void,
): number {
  const { place, moved } = makeListPosition(placement);
  for (const [id, position] of moved) write(id, position);
  return place;
}

function taskPosition(
  tasks: readonly Task[],
  { positionOf, write }: TaskOrder,
  { previousTaskId, nextTaskId, ignoreTaskId, entityManager }: TaskPlace,
): number {
  return positionIn(
    {
      items: tasks.map((task) => ({ id: task.id, listPosition: positionOf(task) })),
      previousItemId: previousTaskId,
      nextItemId: nextTaskId,
      ignoreItemId: ignoreTaskId,
      part: ignoreTaskId ? undefined : partOfTyped(),
    },
    (id, position) => {
      const task = entityManager.getCollection('TASK').get(id);
      if (task) write(entityManager, task, position);
    },
  );
}

/** An order whose places stand in a field of the tasks. */
const orderIn = (
  field: keyof TaskFields,
  positionOf: TaskOrder['positionOf'],
  patchesTo: (task: Task, position: number) => readonly Patch[],
): TaskOrder => ({
  positionOf,
  write(entityManager, entity, position) {
    const board = entity.getProject(entity.get('projectId'), entityManager);
    if (!hasTaskPermission(`task/update/${field}`, entity, board, entityManager.user?.id)) return;
    entityManager.updateEntity({ entity, patches: patchesTo(entity, position), undoable: false });
  },
});

function boardOrder(taskAttribute: BoardOrderAttribute): TaskOrder {
  const field = boardPositions[taskAttribute];
  return orderIn(
    field,
    (task) => task.getProjectListPosition(taskAttribute),
    ({ attributes }, position) => yieldingPatches(attributes, { [field]: position }),
  );
}

const zoneOrder = (zone: Zone, userId: string): TaskOrder =>
  orderIn(
    'zones',
    (task) => task.getZoneListPosition(zone, userId),
    (_task, position) => new PatchBuilder().updateByKey('zones', userId, 'listPosition', position).getPatches(),
  );

const scheduleOrder = (userId: string, taskAttribute: DateAttribute): TaskOrder =>
  orderIn(
    'schedule',
    (task) => task.getScheduleListPosition(userId, taskAttribute),
    (_task, position) =>
      new PatchBuilder().updateByKey('schedule', userId, scheduleFields[taskAttribute], position).getPatches(),
  );

const isBoardLoaded = ({ entityManager }: InStore, projectId: Id): boolean =>
  entityManager.getCollection('PROJECT').get(projectId)?.loaded === true;

// The tasks of a board, in its column order and in its order by urgency

interface BoardTasks extends InStore {
  projectId: string;
  taskAttribute: BoardOrderAttribute;
  includeAllArchived?: boolean;
}

export function getProjectOrderedTasks(list: BoardTasks): CollectionTask {
  const { projectId, taskAttribute, entityManager, includeAllArchived = false } = list;
  const tasks = entityManager
    .getCollection('TASK')
    .filterByProjectId(projectId)
    .filterByNotInArchivedGroup(entityManager)
    .filterByHasProjectListPositionOrNoProject(taskAttribute);
  const shown = includeAllArchived ? tasks : tasks.filterByShowInListViewOrNotArchived(entityManager);
  return shown.orderByProjectListPosition(taskAttribute);
}

export const calculateTaskProjectListPosition = (place: BoardTasks & TaskPlace): number =>
  taskPosition(getProjectOrderedTasks(place).models, boardOrder(place.taskAttribute), place);

/** None while the board's tasks are not held on this client. */
export const calculateNextTaskProjectListPosition = (end: BoardTasks & TaskEnd): number | null =>
  isBoardLoaded(end, end.projectId)
    ? calculateTaskProjectListPosition({ ...end, previousTaskId: null, nextTaskId: null })
    : null;

/**
 * The end of a board that is not loaded is not known, and a task without a position would stand in no list. The present time is
 * far behind all positions that counting gives, and behind those that it gave earlier.
 */
export const orLast = (position: number | null): number => position ?? calculateServerTime().getTime();

type OnBoard<P> = P & Omit<BoardTasks, 'taskAttribute'>;

export const calculateTaskGroupListPosition = (place: OnBoard<TaskPlace>): number =>
  calculateTaskProjectListPosition({ ...place, taskAttribute: 'groupId' });

export const calculateNextTaskGroupListPosition = (end: OnBoard<TaskEnd>): number | null =>
  calculateNextTaskProjectListPosition({ ...end, taskAttribute: 'groupId' });

export const calculateTaskUrgencyListPosition = (place: OnBoard<TaskPlace>): number =>
  calculateTaskProjectListPosition({ ...place, taskAttribute: 'urgency' });

export const calculateNextTaskUrgencyListPosition = (end: OnBoard<TaskEnd>): number | null =>
  calculateNextTaskProjectListPosition({ ...end, taskAttribute: 'urgency' });

// A user's tasks of all boards

interface UserTasks extends InStore {
  userId: string;
}

/** What the planner knows of: the user's tasks in sight, on ordinary boards, in the inbox or on none. */
const getPlannerTasks = ({ userId, entityManager }: UserTasks): CollectionTask =>
  entityManager
    .getCollection('TASK')
    .filterByAssignedUserId(userId)
    .filterByShowInListViewOrNotArchived(entityManager)
    .filterByNotInArchivedGroup(entityManager)
    .filterByNotInArchivedProject(entityManager)
    .filterByProjectTypesOrNoProject(entityManager, ['NORMAL', 'INBOX']);

/** Board by board in the user's order of boards, each in its own order. For "anybody" and "nobody" it is one's own order. */
export function getAllOrderedTasks(list: UserTasks & { taskAttribute: BoardOrderAttribute }): CollectionTask {
  const { userId, taskAttribute, entityManager } = list;
  const user = entityManager.getCollection('USER').get(userId) ?? entityManager.user;
  const boards = user ? entityManager.getCollection('PROJECT').getActiveProjects(user).models : [];
  return getPlannerTasks(list)
    .filterByHasProjectListPositionOrNoProject(taskAttribute)
    .orderByProjectListPosition(taskAttribute)
    .orderByProjectIdList(boards.map(({ id }) => id));
}

interface ZoneTasks extends UserTasks {
  zone: Zone;
}

/** Whoever else planned a task may have given it no place: then it stands at the end. */
export function getZoneOrderedTasks(list: ZoneTasks & { orderTasksBy?: OrderTasksBy }): CollectionTask {
  const { zone, userId, orderTasksBy = 'custom' } = list;
  const tasks = getPlannerTasks(list).filterByZone(zone, userId).orderByZoneListPosition(zone, userId);
  return orderTasksBy === 'custom' ? tasks : tasks.orderByDueAt();
}

export function calculateTaskZoneListPosition(place: ZoneTasks & TaskPlace): number {
  const { zone, userId, entityManager } = place;
  const tasks = getZoneOrderedTasks({ zone, userId, entityManager });
  return taskPosition(tasks.models, zoneOrder(zone, userId), place);
}

export const calculateNextTaskZoneListPosition = ({
  zone,
  userId,
  ignoreTaskId,
  entityManager,
}: ZoneTasks & TaskEnd): number => calculateTaskZoneListPosition({ zone, userId, ignoreTaskId, entityManager });

// A user's schedule by start and by due date

interface ScheduledTasks extends UserTasks {
  taskAttribute: DateAttribute;
}

export function getScheduleOrderedTasks(list: ScheduledTasks): CollectionTask {
  const { userId, taskAttribute } = list;
  const tasks = getPlannerTasks(list).filterByHasScheduleListPosition(userId, taskAttribute);
  const dated = taskAttribute === 'startAt' ? tasks.filterByHasStartAt() : tasks.filterByHasDueAt();
  return dated.orderByScheduleListPosition(userId, taskAttribute);
}

export const calculateTaskScheduleListPosition = (place: ScheduledTasks & TaskPlace): number =>
  taskPosition(getScheduleOrderedTasks(place).models, scheduleOrder(place.userId, place.taskAttribute), place);

export const calculateTaskStartAtScheduleListPosition = (place: UserTasks & TaskPlace): number =>
  calculateTaskScheduleListPosition({ ...place, taskAttribute: 'startAt' });

export const calculateTaskDueAtScheduleListPosition = (place: UserTasks & TaskPlace): number =>
  calculateTaskScheduleListPosition({ ...place, taskAttribute: 'dueAt' });

export const calculateNextTaskStartAtScheduleListPosition = ({
  startAt,
  ignoreTaskId,
  ...list
}: UserTasks & TaskEnd & { startAt: UserDate }): number =>
  new ScheduleOrder({ ...list, taskAttribute: 'startAt' }).place(ignoreTaskId, startAt);

export const calculateNextTaskDueAtScheduleListPosition = ({
  dueAt,
  ignoreTaskId,
  ...list
}: UserTasks & TaskEnd & { dueAt: UserDate }): number =>
  new ScheduleOrder({ ...list, taskAttribute: 'dueAt' }).place(ignoreTaskId, dueAt);

/** One of a user's schedules, read once, in which any number of tasks get new dates one after another. */
export class ScheduleOrder {
  readonly #timeZone = localTimeZone();
  #items: (ListItem & { date: UserDate })[];

  constructor(list: ScheduledTasks) {
    const { userId, taskAttribute } = list;
    this.#items = getScheduleOrderedTasks(list).models.flatMap((task) => {
      const date = task.get(taskAttribute);
      return date ? [{ id: task.id, listPosition: task.getScheduleListPosition(userId, taskAttribute), date }] : [];
    });
  }

  /** The position right after the last task that is not later, or before them all. */
  place(taskId: Id, date: UserDate): number {
    const others = this.#items.filter(({ id }) => id !== taskId);
    const before = others.findLastIndex((item) => compareUserDates(item.date, date, this.#timeZone) <= 0) + 1;
    const listPosition = positionAt(others, before);
    this.#items = taskId ? others.toSpliced(before, 0, { id: taskId, listPosition, date }) : others;
    return listPosition;
  }
}

// A task's checklist

interface SubtaskPlace extends InStore {
  taskId: string;
  previousSubtaskId?: Id;
  nextSubtaskId?: Id;
  ignoreSubtaskId?: Id;
}

export function calculateSubtaskListPosition(place: SubtaskPlace): number {
  const { entityManager } = place;
  const entity = entityManager.getCollection('TASK').get(place.taskId);
  return positionIn(
    {
      items: entity?.getOrderedSubtasks().map(listItemOf) ?? [],
      previousItemId: place.previousSubtaskId,
      nextItemId: place.nextSubtaskId,
      ignoreItemId: place.ignoreSubtaskId,
    },
    (_id, position) => {
      const patches = new PatchBuilder().updateByObject('subtasks', { _id }, 'listPosition', position).getPatches();
      if (entity) entityManager.updateEntity({ entity, patches, undoable: false });
    },
  );
}

export const calculateNextSubtaskListPosition = ({
  taskId,
  ignoreSubtaskId,
  entityManager,
}: Pick<SubtaskPlace, 'taskId' | 'ignoreSubtaskId' | 'entityManager'>): number =>
  calculateSubtaskListPosition({ taskId, ignoreSubtaskId, entityManager });

// The tasks linked to a branch

interface BranchTasks extends InStore {
  paperItem: Pick<PaperItem, 'getPaperId' | 'getTaskIds' | 'getTaskListPosition'>;
}

const branchOrder = (entity: PaperItem): TaskOrder => ({
  positionOf: ({ id }) => entity.getTaskListPosition(id),
  write(entityManager, { id }, position) {
    const patches = new PatchBuilder().updateByObject('linkedEntities', { entityId: id }, 'listPosition', position);
    entityManager.updateEntity({ entity, patches: patches.getPatches(), undoable: false });
  },
});

export function getPaperItemOrderedTasks({ paperItem, entityManager }: BranchTasks): CollectionTask {
  // The map's own task board goes to the archive with the map, which still shows its tasks.
  const ownBoard = entityManager.getCollection('PROJECT').getByParentBoardId(paperItem.getPaperId());
  return entityManager
    .getCollection('TASK')
    .filterByIds(paperItem.getTaskIds())
    .filterByNotArchived()
    .filterByNotInArchivedGroup(entityManager)
    .filterByNotInArchivedProject(entityManager, false, ownBoard ? [ownBoard.id] : [])
    .orderByPaperItemListPosition(paperItem);
}

export const calculatePaperItemTaskListPosition = (place: TaskPlace & { paperItem: PaperItem }): number =>
  taskPosition(getPaperItemOrderedTasks(place).models, branchOrder(place.paperItem), place);

export const calculateNextPaperItemTaskListPosition = (end: BranchTasks & TaskEnd): number =>
  calculateListPosition({
    items: getPaperItemOrderedTasks(end).models.map(({ id }) => ({
      id,
      listPosition: end.paperItem.getTaskListPosition(id),
    })),
    ignoreItemId: end.ignoreTaskId,
  });

// The categories of a board

interface BoardGroups extends InStore {
  projectId: string;
  /** Only those directly below it; without it the categories of all levels. */
  parentId?: Id;
}

interface GroupPlace extends BoardGroups {
  previousGroupId?: Id;
  nextGroupId?: Id;
  ignoreGroupId?: Id;
}

export function getProjectOrderedGroups({ projectId, parentId, entityManager }: BoardGroups): CollectionGroup {
  const groups = entityManager.getCollection('GROUP').filterByProjectId(projectId).filterByNotArchived(entityManager);
  return (parentId ? groups.filterByParentId(parentId) : groups).orderByListPosition();
}

const groupItems = (list: BoardGroups): ListItem[] =>
  getProjectOrderedGroups(list).models.map(({ attributes }) => listItemOf(attributes));

export function calculateGroupListPosition(place: GroupPlace): number {
  const { entityManager, projectId } = place;
  const board = entityManager.getCollection('PROJECT').get(projectId);
  return positionIn(
    {
      items: groupItems(place),
      previousItemId: place.previousGroupId,
      nextItemId: place.nextGroupId,
      ignoreItemId: place.ignoreGroupId,
    },
    (id, position) => {
      const entity = entityManager.getCollection('GROUP').get(id);
      if (!entity || !board?.checkPermission('project/group/update/listPosition')) return;
      const patches = yieldingPatches(entity.attributes, { listPosition: position });
      entityManager.updateEntity({ entity, patches, undoable: false });
    },
  );
}

/** None while the board's categories are not held on this client. */
export const calculateNextGroupListPosition = (end: BoardGroups & Pick<GroupPlace, 'ignoreGroupId'>): number | null =>
  isBoardLoaded(end, end.projectId)
    ? calculateListPosition({ items: groupItems(end), ignoreItemId: end.ignoreGroupId })
    : null;
