/*
 * Decides which edits each chart row allows and writes what is done on the chart back to tasks and
 * dependencies. `mayOnRow` answers from the row's kind, its span and the task's rights whether a
 * grip works at all. `followEdits` listens to the chart's events: dates pass through `shiftDates`
 * or `datesOfDays` before they reach the task, while row moves and new tasks are handed to the
 * view. Renaming and linking ask for the right again at the moment of writing, since it can change
 * after the row was drawn.
 */
import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import type { UserDate } from '../../../shared/protocol/fields/user_date';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Alert } from '../../base/alert/alert';
import { getMomentDateFromUserDate } from '../../base/date/util';
import { Events } from '../../base/halvoran/events';
import type { EntityStore } from '../../collection/entities';
import { makeDropTarget } from '../../kit/drag/drop_target';
import type { Grip } from '../../kit/gantt/contracts';
import type { GanttLink } from '../../kit/gantt/tree';
import type { Task } from '../../model/task';
import type { PickedDate } from '../../model/task_dates';
import { DuplicateTarget } from '../../sync/upload/duplicate_target';
import { editItem } from '../entity/item';
import { askOnTask, mayOnTask } from '../list/task_rights';
import { datesOfDays, shiftDates, type TaskDates } from './dates';
import type { GanttView } from './gantt';
import { renameRow } from './rename';
import type { Row } from './rows';

/** Asked of the board of the task that the link leaves. */
export const mayLink = (store: EntityStore, task: Task | undefined, action: 'create' | 'update'): boolean =>
  task?.getProject(task.get('projectId'), store)?.checkPermission(`project/dependency/${action}`) ?? true;

/**
 * The grips fall into three groups, asked in this order: moving the row itself, rows without a
 * task, and the bar of a task, where each grip needs the rights for just the fields it writes.
 */
export function mayOnRow(view: GanttView, grip: Grip, row: Row): boolean {
  const { task, kind, span } = row;
  // Asked before the test for a task, because parent rows have none and can still be moved.
  // Placeholders and the spacer stay put, and so does every row in the order by date, where
  // positions play no part.
  if (grip === 'row')
    return view.sortBy === 'CUSTOM' && (kind === 'parent' || task !== undefined) && view.canMoveRow(row);
  // Without a task there is no bar to pull, so only drawing is left, and it makes a new task.
  if (!task) return grip === 'draw' && kind !== 'parent' && view.canCreateTask();
  const may = (field: 'startAt' | 'dueAt' | 'status'): boolean =>
    mayOnTask(view.entityManager, task, `task/update/${field}`);
  // False for a task with one date, whose span starts and ends at the same point. With both dates
  // the span is one day long at least.
  const hasLength = span !== undefined && span.end > span.start;
  switch (grip) {
    case 'move':
    case 'draw':
      return may('dueAt') && (kind === 'milestone' || may('startAt'));
    // Pulling a bar of one date longer writes both.
    case 'start':
      return kind === 'task' && may('startAt') && (hasLength || may('dueAt'));
    case 'end':
      return kind === 'task' && may('dueAt') && (hasLength || may('startAt'));
    case 'progress':
      return hasLength && may('status');
    case 'link':
      return mayLink(view.entityManager, task, 'create');
  }
}

/** Turns what is done on the chart into changes of tasks and dependencies. */
export function followEdits(view: GanttView): void {
  const { chart, entityManager } = view;
  const picked = (date: UserDate | null): PickedDate => ({
    date: getMomentDateFromUserDate(date),
    hasTime: date?.hasTime ?? false,
  });
  // The due date takes the task's present `repeats` along, so that a change of day hands on the
  // repetition as well.
  const due = (task: Task, date: UserDate | null): PickedDate => ({ ...picked(date), repeats: task.get('repeats') });
  const setDates = (task: Task, { startAt, dueAt }: TaskDates): void =>
    task.updateStartAndDueAt({ entityManager, startAt: picked(startAt), dueAt: due(task, dueAt) });

  // The time zone is read when the bar is let go, not here, because each build of the view may set
  // another one.
  view.listenTo(
    chart,
    'bar:shift',
    ({ task }, shift) => task && setDates(task, shiftDates(task.attributes, shift, view.timeZone)),
  );
  view.listenTo(chart, 'bar:progress', ({ task }, percent) => {
    // Letting go at the old value writes nothing.
    if (task && percent !== task.get('percentComplete')) task.updatePercentComplete(entityManager, percent);
  });
  view.listenTo(chart, 'range:draw', ({ task, parentId }, days) => {
    // A span from day 10 to day 13 becomes the dates of days 10 and 12, both without a time. A
    // milestone takes only the first of them.
    const dates = datesOfDays(days);
    if (!task) view.showCreateTaskView({ ...dates, parentId });
    else if (task.isMilestone()) task.updateDueAt({ entityManager, dueAt: due(task, dates.startAt) });
    else setDates(task, dates);
  });
  view.listenTo(
    chart,
    'link:draw',
    (source, target) => source.task && target.task && addLink(entityManager, source.task, target.task),
  );
  view.listenTo(chart, 'link:delete', (link) => askToDeleteLink(entityManager, link));
  view.listenTo(chart, 'row:drop', (row, landing) => view.moveRow(row, landing));
  view.listenTo(chart, 'row:add', ({ parentId }) => view.addTask(parentId));
  view.listenTo(chart, 'row:click', (row, target) => onClick(view, row, target));
  view.listenToDom(chart.el, 'keydown', ({ key }) => {
    // For other keys this is false and the page isn't searched. F2 does nothing either while no
    // row is active.
    const el = key === 'F2' && chart.el.querySelector('.gantt-row.active');
    if (el && chart.activeNode) rename(view, chart.activeNode.row, el);
  });
  view.own(
    makeDropTarget(chart.el, {
      accept: '.attachment-draggable',
      targets: '.gantt-row:is(.task, .milestone) :is(.gantt-cells, [data-grip="move"])',
      onOver: (_drag, target) => target.toggleAttribute('data-takes-drop', true),
      onOut: (_drag, target) => target.toggleAttribute('data-takes-drop', false),
      onDrop({ item }, target) {
        // The element dropped on is traced back to its row here, and the right to add attachments
        // is asked only now, not while dragging over it.
        const model = chart.nodeAt(target)?.row.task;
        if (model && askOnTask(entityManager, model, 'task/update/attachments/add'))
          new DuplicateTarget({ entityManager, model }).handleDropEvent(item);
      },
    }),
  );
}

/**
 * A parent row goes to `editParent` and then stops at the missing task. Task rows get a field
 * under their name.
 */
function rename(view: GanttView, { id, task, parent }: Row, part: Element): void {
  const { entityManager } = view;
  if (parent && view.canEditParents()) view.editParent(id, part);
  // Asked when the field opens and again on saving, as the task may be deleted or the rights
  // withdrawn while someone types.
  const mayRename = (): boolean => !!task && !task.isDeleted() && askOnTask(entityManager, task, 'task/update/name');
  if (!task || !mayRename()) return;
  renameRow(part, {
    value: task.getName(),
    label: i18n.getSingular('Task name'),
    refusal: i18n.getSingular('Task title cannot be empty'),
    save: (name) =>
      name !== task.getName() && mayRename() && editItem(entityManager, task, new PatchBuilder().update('name', name)),
  });
}

/**
 * The order matters: the add and edit buttons return early, so that a click on them doesn't open
 * the task too. A missing `target` means the row was chosen by key.
 */
function onClick(view: GanttView, row: Row, target: Element | undefined): void {
  const { id, task, parent } = row;
  // True without a target as well, so a choice by key is treated like a click in the grid. A click
  // in the lane ends after opening the task and doesn't bring the row into view.
  const isInGrid = !target?.closest('.gantt-lane');
  const editButton = target?.closest('.edit-name');
  if (target?.closest('.add-gantt-task')) return view.addTask(id);
  if (editButton) return rename(view, row, editButton);
  if (task && !target?.closest('.jump-to-task')) view.openTask(task, !target);
  if (!isInGrid) return;
  // Only parents found among the groups are announced; a parent of another sort has no group to
  // select.
  if (parent && view.entityManager.getCollection('GROUP').has(id)) Events.trigger('group:select', { groupId: id });
  if (task ?? parent) view.chart.showRow(id);
}

function addLink(entityManager: EntityStore, predecessor: Task, successor: Task): void {
  const { user } = entityManager;
  const projectId = predecessor.get('projectId');
  const [startTask, endTask] = [predecessor.getName(), successor.getName()];
  // `mayLink` says yes when it finds no board, so the missing `projectId` has to be refused
  // separately.
  if (!user || !projectId || !mayLink(entityManager, predecessor, 'create'))
    return Alert.warn(i18n.getSingular("'{{taskName}}' is read only and can't be edited", { taskName: startTask }));
  if (!predecessor.canAddTaskAsSuccessor(successor.id, entityManager)) {
    return Alert.warn(
      i18n.getSingular(
        "You cannot create a dependency from '{{startTask}}' to '{{endTask}}' as this would create a cyclic dependency",
        { startTask, endTask },
      ),
    );
  }
  const attributes = {
    createdBy: user.id,
    projectId,
    predecessorTaskId: predecessor.id,
    successorTaskId: successor.id,
  };
  entityManager.addEntity({ entityType: 'DEPENDENCY', attributes });
}

/**
 * Nothing is asked or shown without the right, which is that of the board of the source task.
 */
function askToDeleteLink(entityManager: EntityStore, { id, source, target }: GanttLink): void {
  const tasks = entityManager.getCollection('TASK');
  if (!mayLink(entityManager, tasks.get(source), 'update')) return;
  const nameOf = (taskId: string): string => escapeHtml(tasks.get(taskId)?.getName() ?? '');
  const message = i18n.getSingular(
    "Deleting the dependency between '{{startTask}}' and '{{endTask}}' is permanent and cannot be undone.",
    { startTask: nameOf(source), endTask: nameOf(target) },
  );
  Alert.deleteConfirm({ entityType: i18n.getSingular('dependency'), message }, (isConfirmed) => {
    // Looked up only after the answer, because the dependency may have gone while the question
    // stood open. It is marked as deleted by a patch.
    const entity = entityManager.getCollection('DEPENDENCY').get(id);
    if (isConfirmed && entity)
      entityManager.updateEntity({ entity, patches: new PatchBuilder().update('deleted', true).getPatches() });
  });
}
