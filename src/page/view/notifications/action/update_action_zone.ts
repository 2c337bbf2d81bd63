/*
 * Shows the zone button for a task and opens the list of zones under it. The button lives as long
 * as the view, while the list is made anew at each opening and removed at closing. The rule for
 * who may plan stands apart from the view, which draws its button as editable without asking it,
 * so the caller has to check first.
 */
import { View } from '../../../base/halvoran/view';
import { closePopupOf, openPopup } from '../../../kit/popover';
import type { TaskContext } from '../../task/context';
import { ActionZoneDropdownContent } from '../../widgets/task/action_zone_dropdown_content';
import { ActionZonePickerButton } from '../../widgets/task/action_zone_picker_button';

/** Planning a task makes one its assignee. */
export const mayPlan = (context: TaskContext): boolean =>
  context.can('task/update/zones') &&
  (context.task.isUserAssigned(context.userId) || context.can('task/update/assigned'));

/** Shows where a task stands in the signed-in person's planner, and opens the list of zones. */
export class UpdateActionZone extends View {
  constructor(private readonly context: TaskContext) {
    super();
    const { entityManager, task } = context;
    const { el } = this.addView(
      'button',
      new ActionZonePickerButton({ entityManager, model: task, canEdit: true }),
    ).render();
    this.el.append(el);
    // When closePopupOf reports that it closed a list, the click ends there; otherwise a second
    // click would open the list again at once.
    this.listenToDom(el, 'click', () => closePopupOf(el) || this.#open(el));
  }

  #open(anchor: HTMLElement): void {
    const list = this.replaceView('list', new ActionZoneDropdownContent(this.context)).render();
    const popup = openPopup(list.el, { anchor, placement: 'bottom-end', onClose: () => this.removeView('list') });
    list.own(popup.close);
    list.on('event:zone-set', popup.close).on('view:closed', popup.close);
  }
}
