/*
 * Shows a side column of tasks that lack the date in use, and takes that date away from a card
 * that is dropped on it. The base class gets the choice of tasks, the right that is needed and the
 * request; the constructor then fills the inherited overlay and makes it a target for existing
 * cards and for new tasks. During a drag isCoveredDuring decides whether the overlay is offered,
 * and after the drop of a card #removeDate makes the change.
 */
import { html, render } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { settle } from '../../base/halvoran/settle';
import { onScreen } from '../../base/on_screen';
import { clipPlain } from '../../base/text/clip';
import type { DragSession } from '../../kit/drag/drag';
import { makeDropTarget } from '../../kit/drag/drop_target';
import { anybody, type DateAttribute, nobody } from '../../model/task_reader';
import type { ShellEntityManager } from '../app/contracts';
import { markingOver } from '../column/column_drag';
import { createTaskDrag, taskDrag } from '../column/drag_kinds';
import { askOnTask } from '../list/task_rights';
import { SideColumn } from '../overview/side_column';
import { moveToDay } from './move_to_day';
import { takeNewTasks } from './new_task_drop';

export interface SomedayOptions {
  entityManager: ShellEntityManager;
  assignedUserId: string;
  viewBy: DateAttribute;
}

/** The tasks without the date that the schedule goes by. A card that is dropped on it loses that date. */
export class ViewSomedayColumn extends SideColumn {
  constructor(private readonly someday: SomedayOptions) {
    const { entityManager, assignedUserId, viewBy } = someday;
    super({
      entityManager,
      assignedUserId,
      identifier: 'someday',
      name: i18n.getSingular('Someday'),
      right: `task/update/${viewBy}`,
      select: (tasks) => tasks.filterBySomeday(viewBy),
      request: { taskAttribute: viewBy },
    });
    const { overlay } = this;
    overlay.id = 'someday-drop';
    render(html`<p><i class="icon-inbox"></i>${i18n.getSingular('Drop here for someday')}</p>`, overlay);
    this.own(makeDropTarget(overlay, { accept: taskDrag, ...markingOver, onDrop: (drag) => this.#removeDate(drag) }));
    // The project is passed as a function, so the one chosen at the time of the call counts, not
    // the one at construction.
    this.own(
      takeNewTasks(overlay, entityManager, () => (this.chosenProjectId ? { projectId: this.chosenProjectId } : {})),
    );
  }

  protected override isCoveredDuring(drag: DragSession): boolean {
    const { entityManager, assignedUserId } = this.someday;
    // Looking at somebody else's tasks, or at those of nobody, the column is never covered,
    // whatever is dragged. On one's own, a new task counts as well as what the base class accepts.
    return (
      assignedUserId === entityManager.user?.id &&
      (super.isCoveredDuring(drag) || createTaskDrag.of(drag) !== undefined)
    );
  }

  #removeDate(drag: DragSession): void {
    const { entityManager, viewBy } = this.someday;
    const task = taskDrag.of(drag);
    // A task that has no such date is left alone, as is a deleted one. The right is asked for
    // last, so just for a drop that would change something.
    if (!task?.get(viewBy) || task.isDeleted() || !askOnTask(entityManager, task, `task/update/${viewBy}`)) return;
    settle(() => moveToDay(task, { entityManager, viewBy, day: null }));
    if (onScreen.details) Events.trigger('entity/details/view', task, { takesFocus: false });
  }

  protected emptyText(): string {
    const { entityManager, assignedUserId } = this.someday;
    if (assignedUserId === nobody) return i18n.getSingular('Tasks not assigned to anyone will appear in this sidebar.');
    if (assignedUserId === entityManager.user?.id) {
      return i18n.getSingular("When you're assigned to any unscheduled tasks they'll appear in this sidebar.");
    }
    // Three cases end without a name and share the last sentence: anybody is chosen, the user
    // isn't in the collection, or the first name is empty.
    const name =
      assignedUserId === anybody ? '' : entityManager.getCollection('USER').get(assignedUserId)?.getFirstName();
    return name
      ? i18n.getSingular("When {{userName}} is assigned to any unscheduled tasks they'll appear in this sidebar.", {
          userName: clipPlain(name, 22),
        })
      : i18n.getSingular("When anyone is assigned to any unscheduled tasks they'll appear in this sidebar.");
  }
}
