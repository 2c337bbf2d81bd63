/*
 * Adds a task bar to a map and, for a user known not to be anonymous, the commands that lead from
 * its branches to tasks. Sending settles the map's own board first where the map supports that,
 * then shows a form in a popover; form and popover end together.
 */
import { Events } from '../../../base/halvoran/events';
import { openPopover } from '../../../kit/popover';
import type { PaperItem } from '../../../model/paper_item';
import type { Project } from '../../../model/project';
import { TaskBar } from '../../task_bar/task_bar';
import { SendToTaskBoard } from '../editor/send_to_task_board';
import { linkedTasksLabel } from '../menus/task_entries';
import type { PaperView } from '../paper';

/** The ways from the ideas of any kind of map to tasks. */
export function offerTasks(map: PaperView): void {
  const { entityManager, model } = map;
  const container = map.el.appendChild(document.createElement('div'));
  container.className = 'task-bar-container';
  map.renderComponent({ container, component: TaskBar, props: { parentBoard: model, entityManager } });

  map.listenTo(Events, 'event:task-bar-state-changed', () => map.keepSelectionInSight());

  // A missing user yields undefined here, which is not false, so it counts as anonymous.
  if (entityManager.user?.isAnonUser() !== false) return;
  map.provide({ showTasks: (item) => map.commands.showDetails?.(item, 'tasks') });
  if (model.isTypeTemplate()) return;
  map.provide({
    sendToTaskBoard: (models, button) => {
      if (!models.length) return;
      if (!model.supportsTaskBarV2()) return askWhereToSend(map, models, button);
      model.getOrCreateLinkedProject({ entityManager, ensureLoaded: false }, (ownBoard) => {
        // The board may arrive late: by then the map can be gone, or the button can have left the
        // page and no longer serve as an anchor.
        if (!map.isRemoved) askWhereToSend(map, models, button?.isConnected ? button : undefined, ownBoard);
      });
    },
  });
}

function askWhereToSend(map: PaperView, models: readonly PaperItem[], button?: Element, ownBoard?: Project): void {
  const { entityManager, model } = map;
  const { x, y, width, height } = map.el.getBoundingClientRect();
  // An empty rectangle at half the width and a third of the height stands in for a button.
  const middle = { getBoundingClientRect: () => new DOMRect(x + width / 2, y + height / 3) };
  const view = map
    .replaceView('send-to-task', new SendToTaskBoard({ entityManager, paper: model, models, ownBoard }))
    .render();
  const popup = openPopover(view.el, {
    anchor: button ?? middle,
    hasArrow: button !== undefined,
    hasBackdrop: true,
    className: 'send-task-popover',
    label: linkedTasksLabel(models.length),
    onClose: () => view.remove(),
  });
  // Removing the view closes the popover, just as closing the popover removes the view.
  view.own(() => popup?.close());
  view.on('event:cancel', () => view.remove());
  view.on('event:sent', () => {
    view.remove();
    map.deselectAllModels();
    map.focus();
  });
}
