import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { TaskRight } from '../../../shared/protocol/rights';
import { Alert } from '../../base/alert/alert';
import { createEvent } from '../../base/analytics/analytics';
import { Cache } from '../../base/cache/cache';
import { create as makeCopyButton } from '../../base/clipboard/clipboard';
import { linkTo } from '../../base/router/links';
import type { View } from '../../base/halvoran/view';
import { increment, track } from '../../base/tracking/tracking';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import { updateWithReminders } from '../../model/date_reminder/batch';
import { type Destination, ProjectsPopover, type ProjectsPopoverOptions } from '../widgets/projects_popover';
import { moveTask } from './component/move';
import type { TaskContext } from './context';

type Owner = Pick<View, 'replaceView'>;

export function deleteTask(context: TaskContext): void {
  const ask = (): boolean =>
    context.ask('task/update/deleted', {
      otherwise: i18n.getSingular('You do not have the permission to delete this task.'),
    });
  if (!ask()) return;
  Alert.deleteConfirm(
    { entityType: i18n.getSingular('task'), name: escapeHtml(context.task.getName()) },
    (isConfirmed) => {
      if (!isConfirmed || !ask()) return;
      context.edit(new PatchBuilder().update('deleted', true), 'Delete');
      track('task deleted');
      increment('#tasks deleted');
    },
  );
}

/** Asks for a board and category for as long as the right holds. */
function chooseDestination(
  owner: Owner,
  context: TaskContext,
  right: TaskRight,
  options: Pick<ProjectsPopoverOptions, 'targetEl' | 'action' | 'hideActiveGroup'>,
  confirm: (destination: Destination) => void,
): void {
  const { entityManager, task: model } = context;
  const popover = owner.replaceView('destination', new ProjectsPopover({ ...options, entityManager, model }));
  popover.on('event:projects-popover-confirm', confirm).on('view:closed', () => popover.remove());
  context.follow(popover, () => context.can(right) || popover.hidePopover());
  document.body.append(popover.render().el);
}

/** The copy arrives from the service like any new task. */
export function duplicateTask(owner: Owner, context: TaskContext, targetEl: Element): void {
  const texts = {
    onTemplate: i18n.getSingular('Template tasks cannot be duplicated'),
    otherwise: i18n.getSingular('You do not have the permission to duplicate this task.'),
  };
  if (!context.ask('task/duplicate', texts)) return;
  chooseDestination(owner, context, 'task/duplicate', { targetEl, action: 'copy' }, ({ projectId, groupId }) => {
    const data = { taskId: context.task.id, projectId, ...(groupId && { groupId }) };
    context.entityManager.queueCustomMessage({ messageType: 'DUPLICATE_TASK', data });
    sendWebEvent('Task', 'Duplicate');
    createEvent({ type: 'EDIT_TASK', data: { type: 'DUPLICATE' } });
  });
}

export function askToMoveTask(owner: Owner, context: TaskContext, targetEl: Element): void {
  const texts = {
    onTemplate: i18n.getSingular('Template tasks cannot be moved to another Task Board or template'),
    otherwise: i18n.getSingular('You do not have the permission to move this task.'),
  };
  if (!context.ask('task/update/projectId', texts)) return;
  chooseDestination(owner, context, 'task/update/projectId', { targetEl, hideActiveGroup: true }, (destination) =>
    moveTask(context, destination, { keepsPlace: true, leavesCanvas: true }),
  );
}

/** The category takes the place of the task, which is deleted. */
export const mayConvertTask = (context: TaskContext): boolean =>
  !context.isInbox &&
  context.can('task/update/deleted') &&
  context.board?.checkPermission('project/task/create') === true &&
  context.board.checkPermission('project/group/create');

export function convertTask(context: TaskContext): void {
  if (!context.board || context.isInbox) return;
  if (!mayConvertTask(context))
    return Alert.warn(i18n.getSingular("You don't have the permission to convert this task to a category."));
  const question = i18n.getSingular(
    'Are you sure you want to convert this task to a category? Please note that task details such as attachments and comments will be lost.',
  );
  const convert = (): void => {
    // Also the one that was not sent yet.
    new Cache(context).updateTaskAddCommentCache(context.task.id);
    context.entityManager.queueCustomMessage({
      messageType: 'CONVERT_TASK_TO_GROUP',
      data: { taskId: context.task.id },
    });
    context.report('Convert To Group');
    if (!context.isTemplate) createEvent({ type: 'EDIT_TASK', data: { type: 'CONVERT_TO_GROUP' } });
  };
  Alert.confirm(question, (isConfirmed) => isConfirmed && convert(), { isRisky: true });
}

export function toggleMilestone(context: TaskContext): void {
  if (!context.ask('task/update/milestone')) return;
  const { task, entityManager } = context;
  const { milestone, startAt, dueAt } = task.attributes;
  const builder = new PatchBuilder().update('milestone', !milestone);
  // The one date that it shows is its due date.
  if (!milestone && startAt && !dueAt) builder.update('dueAt', startAt);
  updateWithReminders({ task, patches: builder.getPatches(), entityManager });
}

export function toggleFollowing(context: TaskContext): void {
  const { task, entityManager, userId } = context;
  if (!context.ask('task/update/followers')) return;
  const isFollowing = task.isUserFollowing(userId);
  const builder = new PatchBuilder();
  if (isFollowing) builder.removeByObject('followers', { userId });
  else builder.add('followers', { userId, reason: 'SUBSCRIBED' }, { userId });
  sendWebEvent('Task', isFollowing ? 'Unfollow' : 'Follow');
  entityManager.updateEntity({ entity: task, patches: builder.getPatches() });
}

/** Makes the host's button with the class "copy-task-link" copy the task's address. To be called once, after it is drawn. */
export function bindCopyLink(host: Pick<View, 'el' | 'own'>, { task }: TaskContext): void {
  const button = host.el.querySelector('.copy-task-link');
  const binding = button && makeCopyButton(button, { text: () => linkTo('task', { taskId: task.id }) });
  host.own(() => binding?.destroy());
}
