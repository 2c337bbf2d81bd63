/*
 * Makes random changes to tasks, groups and their links, as someone at work on a board might.
 * Edits of one existing task or group go through `onOneOf`, which is given the models and a
 * function that turns one of them into patches; there `undefined` stands for no change. The other
 * edits call the entity manager or `create` themselves, several with `false` when there is nothing
 * to work on. Choices and texts are drawn from the `pick` of the context, but ids come from
 * `crypto.randomUUID` and times from `serverNow`, so those differ between runs with one seed.
 */
import type { UserDate } from '../../shared/protocol/fields/user_date';
import type { Patch } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { serverNow } from '../base/server_time/server_time';
import type { Project } from '../model/project';
import type { Task } from '../model/task';
import type { Group } from '../model/group';
import { create, type Edit, type EditContext, onOneOf, set } from './editing';

/**
 * Undefined while there is no board: in an empty list the drawn place is 0, and nothing stands
 * there.
 */
const boardOf = ({ entityManager, pick }: EditContext): Project | undefined =>
  pick.one(entityManager.getCollection('PROJECT').models);

/**
 * The models are read through a function of the context, so tasks made by earlier edits can be
 * drawn too.
 */
const onTask = (patchesFor: (task: Task, context: EditContext) => readonly Patch[] | undefined): Edit =>
  onOneOf(({ entityManager }) => entityManager.getCollection('TASK').models, patchesFor);

const onGroup = (patchesFor: (group: Group, context: EditContext) => readonly Patch[] | undefined): Edit =>
  onOneOf(({ entityManager }) => entityManager.getCollection('GROUP').models, patchesFor);

function someDate({ pick }: EditContext): UserDate | null {
  if (pick.chance(0.3)) return null;
  // `below(28)` gives 0 to 27, so the day runs from 1 to 28 and is padded to two digits: a drawn 4
  // becomes `2026-05-05`.
  const day = `2026-05-${String(1 + pick.below(28)).padStart(2, '0')}`;
  // Of the 70% that get here half have a time, so about 35% of all answers are whole days, written
  // as midnight UTC, and 35% have a time.
  return pick.chance(0.5)
    ? { date: `${day}T00:00:00.000Z`, hasTime: false }
    : { date: `${day}T09:30:00.000Z`, hasTime: true };
}

/**
 * The comparison is strict, so null finds groups whose board is null, but not those where it is
 * undefined.
 */
const groupsOf = ({ entityManager }: EditContext, projectId: string | null | undefined): string[] =>
  entityManager
    .getCollection('GROUP')
    .models.filter((group) => group.get('projectId') === projectId)
    .map(({ id }) => id);

const createTask: Edit = (context) => {
  const { pick } = context;
  const projectId = pick.chance(0.9) ? boardOf(context)?.id : null;
  // The group is drawn from the chosen board only, so the two ids agree. Without a board neither
  // the chance nor the group is drawn, so the random numbers used up depend on what exists.
  const groupId = projectId && pick.chance(0.7) ? pick.one(groupsOf(context, projectId)) : null;
  return create(context, 'TASK', { name: pick.text(), projectId: projectId ?? null, groupId: groupId ?? null });
};

const createGroup: Edit = (context) => {
  const { pick } = context;
  const projectId = boardOf(context)?.id;
  if (!projectId) return false;
  // A parent comes from the same board, in half of the cases. On a board without groups the draw
  // is undefined, which `??` turns into null.
  const parentId = pick.chance(0.5) ? (pick.one(groupsOf(context, projectId)) ?? null) : null;
  return create(context, 'GROUP', { name: pick.text(), projectId, parentId });
};

/**
 * One slot for each entity manager, so that several in one process don't restore each other's
 * tasks. A later deletion replaces the earlier one, and the weak key lets the entry go with its
 * manager.
 */
const lastDeleted = new WeakMap<EditContext['entityManager'], Task>();

export const taskEdits: Record<string, Edit> = {
  createTask,
  createAnotherTask: createTask,
  createGroup,
  name: onTask((_, { pick }) => set('name', pick.text())),
  notes: onTask((task, { pick }) => new PatchBuilder().rewrite('notes', pick.text(), task.get('notes')).getPatches()),
  /** One more word, wherever in the notes. */
  notesTogether: onTask((task, { pick }) => {
    const notes = task.get('richNotes');
    const words = notes?.split(' ') ?? [];
    // There is one place more than there are words, so the new word can also come last. With the
    // notes `a b` and the text `t7-42`, place 1 gives `a wordt7x42 b`.
    const written = words.toSpliced(pick.below(words.length + 1), 0, `word${pick.text().replace('-', 'x')}`).join(' ');
    return new PatchBuilder().rewrite('richNotes', written, notes).getPatches();
  }),
  status: onTask((_, { pick }) =>
    set('status', pick.one(['NOT_STARTED', 'IN_PROGRESS', 'ON_HOLD', 'COMPLETED', 'COMPLETED', 'ARCHIVED'])),
  ),
  importance: onTask((_, { pick }) => set('importance', pick.one(['NORMAL', 'HIGH', 'VHIGH']))),
  tag: onTask((_, { pick }) => new PatchBuilder().add('tags', pick.one(['a', 'b', 'c'])).getPatches()),
  untag: onTask((_, { pick }) =>
    new PatchBuilder().removeByValue('tags', pick.one(['a', 'b', 'c']) ?? 'a').getPatches(),
  ),
  subtask: onTask((_, { entityManager, pick }) => {
    // Positions are drawn from 0 to 99 without a look at the others, so two subtasks can share
    // one.
    const subtask = {
      _id: crypto.randomUUID(),
      addedBy: entityManager.user?.id ?? '',
      addedAt: serverNow(),
      name: pick.text(),
      status: 'NOT_STARTED' as const,
      listPosition: pick.below(100),
    };
    return new PatchBuilder().add('subtasks', subtask).getPatches();
  }),
  tickSubtask: onTask((task, { pick }) => {
    // A task without subtasks gives undefined here, and so no patches. The drawn one is then
    // addressed by its `_id`, not by its place in the list.
    const subtask = pick.one(task.get('subtasks'));
    return (
      subtask && new PatchBuilder().updateByObject('subtasks', { _id: subtask._id }, 'status', 'COMPLETED').getPatches()
    );
  }),
  removeSubtask: onTask((task, { pick }) => {
    const subtask = pick.one(task.get('subtasks'));
    return subtask && new PatchBuilder().removeByObject('subtasks', { _id: subtask._id }).getPatches();
  }),
  comment: onTask((_, { entityManager, pick }) => {
    const comment = {
      _id: crypto.randomUUID(),
      addedBy: entityManager.user?.id ?? '',
      addedAt: serverNow(),
      notifiedUsers: [],
      attachments: [],
      text: pick.text(),
    };
    return new PatchBuilder().add('comments', comment).getPatches();
  }),
  reactToComment: onTask((task, { entityManager, pick }) => {
    // Only the first comment is reacted to. The empty object lets the destructuring succeed when
    // there are no comments, and the missing `_id` then ends the edit.
    const { _id, reactions } = task.get('comments')[0] ?? {};
    if (!_id) return undefined;
    const [addedBy, emoji] = [entityManager.user?.id ?? '', pick.one(['👍', '🌱'])];
    const before = reactions ?? [];
    // Works as a switch. Leaving out the user's own entry with this emoji shortens the list only
    // if it was there: from two entries to one means it is taken back, while two that stay two get
    // a third.
    const others = before.filter((entry) => entry.addedBy !== addedBy || entry.emoji !== emoji);
    const isGiven = others.length < before.length;
    const list = isGiven ? others : [...before, { addedBy, emoji, addedAt: serverNow() }];
    return new PatchBuilder().rewriteByObject('comments', { _id }, 'reactions', list, before).getPatches();
  }),
  assign: onTask((_, { entityManager, pick }) => {
    const userId = pick.one(entityManager.getCollection('USER').models)?.id;
    if (!userId) return undefined;
    const value = { userId, byUserId: entityManager.user?.id ?? '', addedAt: serverNow() };
    return new PatchBuilder().add('assigned', value, { userId }).getPatches();
  }),
  unassign: onTask((task, { pick }) => {
    const userId = pick.one(task.get('assigned'))?.userId;
    return userId ? new PatchBuilder().removeByObject('assigned', { userId }).getPatches() : undefined;
  }),
  startAt: onTask((_, context) => set('startAt', someDate(context))),
  dueAt: onTask((_, context) => set('dueAt', someDate(context))),
  importantDate: onTask((_, context) => {
    const startAt = someDate(context);
    // `someDate` gives null in about 30% of cases, and then no entry is added, as each needs a
    // start.
    if (!startAt) return undefined;
    const value = { _id: crypto.randomUUID(), notes: '', startAt, endAt: null };
    return new PatchBuilder().add('importantDates', value).getPatches();
  }),
  plan: onTask((_, { entityManager, pick }) => {
    // The entry in `zones` is kept under the id of the user, so without a user there is no key to
    // write to.
    const { id } = entityManager.user ?? {};
    if (!id) return undefined;
    const value = { zone: pick.one(['NOW', 'NEXT', 'LATER']), listPosition: pick.below(1000) };
    return new PatchBuilder().updateObject('zones', id, value).getPatches();
  }),
  toCategory: onTask((task, context) => {
    // On a board without groups this is null, which takes the task out of its group. The drawn
    // group may also be the one it is in already.
    const groupId = context.pick.one(groupsOf(context, task.get('projectId'))) ?? null;
    return new PatchBuilder()
      .update('groupId', groupId)
      .update('projectListPosition', context.pick.below(1000))
      .getPatches();
  }),
  toBoard: onTask((_, context) => {
    const projectId = context.pick.chance(0.85) ? boardOf(context)?.id : null;
    return new PatchBuilder()
      .update('projectId', projectId ?? null)
      .update('groupId', null)
      .getPatches();
  }),
  several: onTask((_, context) => {
    // One chain of the builder gives one list of patches, so a change of board, assignee and date
    // goes out as a single edit.
    const projectId = boardOf(context)?.id ?? null;
    const userId = context.entityManager.user?.id ?? '';
    return new PatchBuilder()
      .update('projectId', projectId)
      .update('groupId', null)
      .add('assigned', { userId, byUserId: userId, addedAt: serverNow() }, { userId })
      .update('dueAt', someDate(context))
      .getPatches();
  }),
  deleteTask: onTask((task, { entityManager }) => {
    lastDeleted.set(entityManager, task);
    return set('deleted', true);
  }),
  // Answers `false` when nothing was deleted through this manager, or when the task is no longer
  // deleted, for instance after an earlier restore.
  restoreTask: ({ entityManager }) => {
    const entity = lastDeleted.get(entityManager);
    return entity?.isDeleted() ? entityManager.updateEntity({ entity, patches: set('deleted', false) }) : false;
  },
  groupName: onGroup((_, { pick }) => set('name', pick.text())),
  groupStyle: onGroup((_, { pick }) => set('style', pick.one(['STYLE_1', 'STYLE_2', 'STYLE_3']))),
  groupArchived: onGroup((_, { pick }) => set('archived', pick.chance(0.5))),
  groupParent: onGroup((group, { entityManager, pick }) => {
    // The group itself is left out, so it cannot become its own parent. When it is alone on its
    // board the parent becomes null.
    const others = entityManager
      .getCollection('GROUP')
      .models.filter((other) => other !== group && other.get('projectId') === group.get('projectId'));
    return set('parentId', pick.one(others)?.id ?? null);
  }),
  deleteGroup: onGroup((_, { pick }) => (pick.chance(0.5) ? set('deleted', true) : undefined)),
  dependency: (context) => {
    const { entityManager, pick } = context;
    const tasks = entityManager.getCollection('TASK').models;
    const before = pick.one(tasks);
    // Both ends must be on one board and differ. Two tasks without a board pass this filter, but
    // the check for `projectId` below turns them away.
    const after = pick.one(
      tasks.filter((task) => task.get('projectId') === before?.get('projectId') && task !== before),
    );
    const projectId = before?.get('projectId');
    if (!before || !after || !projectId) return false;
    const ends = { predecessorTaskId: before.id, successorTaskId: after.id };
    return create(context, 'DEPENDENCY', { projectId, ...ends });
  },
  deleteDependency: ({ entityManager, pick }) => {
    const entity = pick.one(entityManager.getCollection('DEPENDENCY').models);
    return entity ? entityManager.updateEntity({ entity, patches: set('deleted', true) }) : false;
  },
  // Only a message is queued here; no copy is made in this function.
  duplicateTask: ({ entityManager, pick }) => {
    const taskId = pick.one(entityManager.getCollection('TASK').models)?.id;
    return taskId ? entityManager.queueCustomMessage({ messageType: 'DUPLICATE_TASK', data: { taskId } }) : false;
  },
  taskToGroup: ({ entityManager, pick }) => {
    const taskId = pick.one(entityManager.getCollection('TASK').models.filter((task) => task.get('projectId')))?.id;
    if (!taskId) return false;
    return entityManager.queueCustomMessage({ messageType: 'CONVERT_TASK_TO_GROUP', data: { taskId } });
  },
  batch: ({ entityManager, pick }) => {
    const batchId = entityManager.beginBatch();
    // The 6 is no upper limit: each task is taken with a chance of 3 divided by their number. Of
    // 12 tasks each has 0.25, about three in all; up to three tasks are all taken.
    for (const entity of pick.some(entityManager.getCollection('TASK').models, 6)) {
      entityManager.addBatchItemOrRollback({
        batchId,
        addItem: () =>
          entityManager.updateEntity({ entity, patches: set('urgency', pick.one(['NORMAL', 'HIGH'])), batchId }),
      });
    }
    // The batch is ended on either path, also when no task was taken; about one in five is rolled
    // back.
    if (pick.chance(0.2)) entityManager.rollbackBatch(batchId);
    else entityManager.commitBatch({ batchId });
  },
};
