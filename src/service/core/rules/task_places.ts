import { updatePatch } from '../../../shared/derive/change';
import { compareListItems, makePlaces } from '../../../shared/derive/list_position';
import { keepersOf } from '../../../shared/derive/task_people';
import type { ScheduleEntry } from '../../../shared/protocol/fields/task';
import type { Patch } from '../../../shared/protocol/patch';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { Entity, Held } from '../entity';
import { readersOf } from '../sight';
import type { PlainQuery } from '../storage';
import type { Work } from '../work';

type Task = Entity<'TASK'>;

const boardFields = ['projectListPosition', 'urgencyListPosition'] as const;
type BoardPlaces = Pick<Task, (typeof boardFields)[number]>;

/** One of the orders in which a task stands: all in it, and where in each of them its place is told. */
interface Order {
  tasks: PlainQuery;
  path: readonly string[];
  put: (patches: PatchBuilder, position: number) => PatchBuilder;
}

const boardOrder = (projectId: string, field: keyof BoardPlaces): Order => ({
  tasks: { name: 'TASK.projectId', value: projectId, to: '' },
  path: [field],
  put: (patches, position) => patches.update(field, position),
});

const scheduleOrder = (userId: string, field: keyof ScheduleEntry): Order => ({
  tasks: { name: 'TASK.assigned', value: userId, to: '' },
  path: ['schedule', userId, field],
  put: (patches, position) => patches.updateByKey('schedule', userId, field, position),
});

/** Places right behind the task; none in an order in which it has none itself. Those who share its place move on. */
function placesBehind(
  work: Work,
  original: Task,
  own: number | null | undefined,
  { tasks, path, put }: Order,
  count: number,
): number[] {
  if (typeof own !== 'number') return [];
  const items = work.storage
    .findNumbers(tasks, path)
    .map(({ id, number }) => ({ id, listPosition: number }))
    .toSorted(compareListItems);
  // In the archive it is none of them any more.
  const before = items.filter((item) => compareListItems(item, { id: original._id, listPosition: own }) <= 0);
  const { places, moved } = makePlaces(items, before.length, count);
  for (const [id, position] of moved) {
    work.update('TASK', id, put(new PatchBuilder(), position).getPatches(), { isWhole: true });
  }
  return places;
}

/** What goes with a change that takes a task off its board, besides what its maker has said. */
export function patchesOffBoard(work: Work, one: Held, patches: readonly Patch[]): Patch[] {
  const isLeaving = patches.some(({ path, value }) => path === '/projectId' && value === null);
  if (one.kind !== 'TASK' || !one.entity.projectId || !isLeaving) return [];
  return [updatePatch('keepers', keepersOf(one.entity, readersOf(work, one), work.actor.userId))];
}

/** What so many new tasks on the same board take over of the task's places: each gets its own, right behind it. */
export function boardPlacesBehind(work: Work, original: Task, count = 1): BoardPlaces[] {
  const { projectId } = original;
  const [column = [], urgency = []] = boardFields.map((field) =>
    placesBehind(work, original, original[field], boardOrder(projectId ?? '', field), count),
  );
  return Array.from({ length: count }, (_, index) => ({
    projectListPosition: column[index] ?? null,
    urgencyListPosition: urgency[index] ?? null,
  }));
}

/** The same in the schedules of those who are assigned to the task. */
export function schedulePlacesBehind(work: Work, original: Task): Task['schedule'] {
  const planned = original.assigned.filter(({ userId }) => original.schedule[userId]);
  return Object.fromEntries(
    planned.map(({ userId }) => {
      const place = (field: keyof ScheduleEntry): number | null => {
        const own = original.schedule[userId]?.[field];
        return placesBehind(work, original, own, scheduleOrder(userId, field), 1)[0] ?? null;
      };
      return [userId, { listPosition: place('listPosition'), dueAtListPosition: place('dueAtListPosition') }];
    }),
  );
}
