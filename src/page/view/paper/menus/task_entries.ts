import { html } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import { Alert } from '../../../base/alert/alert';
import { Events } from '../../../base/halvoran/events';
import type { EntityStore } from '../../../collection/entities';
import type { PaperItem } from '../../../model/paper_item';
import { hasPermission } from '../../../model/permissions/permissions';
import type { Task } from '../../../model/task';
import type { ShellEntityManager } from '../../app/contracts';
import { getPillTaskStyle } from '../../common/pill_style';
import type { ContextMenuItem, ContextMenuItems } from '../../component_kit/context_menu';
import { createTask } from '../../widgets/task/create_task';
import type { PaperView } from '../paper';

/** The one name of what makes tasks of branches, wherever it is offered. */
export const linkedTasksLabel = (count: number): string =>
  i18n.getPlural('Turn into linked task', 'Turn into linked tasks', { count });

/** The ways from an idea to a task. */
export function taskEntries(map: PaperView, item: PaperItem): ContextMenuItems {
  const { model, entityManager } = map;
  if (model.isTypeTemplate() || !model.isUserMember(entityManager.user?.id)) return [];
  const { sendToTaskBoard } = map.commands;
  const mayLink = map.may('paperItem/update/linkedEntities', item);
  return [
    mayLink &&
      model.supportsTaskBarV2() && {
        label: i18n.getSingular('Add linked task'),
        icon: 'tasks',
        onClick: () => addLinkedTask(map, entityManager, item),
      },
    {
      label: i18n.getSingular('Copy as task to'),
      icon: 'task-board',
      items: categoryEntries(entityManager, map.settings.taskBarProjectId, item),
    },
    sendToTaskBoard &&
      mayLink && {
        label: linkedTasksLabel(1),
        icon: 'send',
        onClick: () => sendToTaskBoard([item]),
      },
  ];
}

/** The outermost categories of the board in the map's task bar. */
export function categoryEntries(
  entityManager: EntityStore,
  boardId: string | null | undefined,
  item: PaperItem,
): ContextMenuItem[] {
  const board = entityManager.getCollection('PROJECT').get(boardId);
  if (!board || !hasPermission('project/task/create', board.get('permissions'))) return [];
  const projectId = board.id;
  const groups = entityManager.getCollection('GROUP').filterByProjectId(projectId).filterByParentId(null);
  return groups
    .filterByNotArchived(entityManager)
    .orderByListPosition()
    .models.map((group) => {
      const background = getPillTaskStyle(group, projectId, undefined, entityManager).getCompleteBackgroundColor();
      return {
        label: html`<span class="colour-dot" style=${styleMap({ background })}></span>${group.get('name')}`,
        rightLabel: `(${entityManager.getCollection('TASK').filterByGroupId(group.id).filterByNotArchived().length})`,
        onClick: () =>
          createTask(entityManager, {
            name: item.getLabel() || i18n.getSingular('New Task'),
            projectId,
            groupId: group.id,
          }),
      };
    });
}

/** Opens the form for a task on the map's own task board, unless the asker has gone before that board is there. */
export function addLinkedTask(asker: { isRemoved: boolean }, entityManager: ShellEntityManager, item: PaperItem): void {
  const link = (task: Task | undefined): void => {
    if (task && !item.isDeleted()) entityManager.compound(() => item.addTask(entityManager, task.id));
  };
  item.getPaper(entityManager)?.getOrCreateLinkedProject({ entityManager, ensureLoaded: false }, (board) => {
    if (asker.isRemoved) return;
    if (!board) return Alert.warn(i18n.getSingular('An unexpected error occurred. Please try again later.'));
    Events.trigger('task/create/view', {
      attributes: { projectId: board.id },
      saveSelectedProject: false,
      showSections: { group: true },
      successCallback: link,
      goesOn: true,
    });
  });
}
