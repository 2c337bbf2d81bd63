import { Events } from '../../base/halvoran/events';
import type { EntityStore } from '../../collection/entities';
import { makeDropTarget } from '../../kit/drag/drop_target';
import { markingOver } from '../column/column_drag';
import { createTaskDrag, formOptionsOf } from '../column/drag_kinds';
import { signedInUser } from '../common/signed_in';
import { boardForNewTasks } from '../overview/settings';
import type { TaskAttributes } from '../widgets/task/create_task';

/** A new task that is dropped where there is no list opens the floating form. Answers how to end that. */
export function takeNewTasks(el: HTMLElement, store: EntityStore, getAttributes: () => TaskAttributes): () => void {
  return makeDropTarget(el, {
    accept: createTaskDrag,
    ...markingOver,
    onDrop: (drag) => {
      const projectId = boardForNewTasks(store)?.id;
      const attributes = getAttributes();
      Events.trigger('task/create/view', {
        attributes: { ...(projectId && { projectId }), ...attributes },
        ...formOptionsOf(store, createTaskDrag.of(drag)),
        assignedUserId: signedInUser(store).id,
        canChangeAssignee: false,
        saveSelectedProject: Boolean(attributes.startAt ?? attributes.dueAt),
        showSections: { project: true, group: true, dates: true },
      });
    },
  });
}
