/*
 * Offers a menu that fits the mode on screen: the order of the tasks for columns, the unscheduled
 * tasks for the timeline. The mode arrives by an event, and before the first one there is no
 * button. The entries are built when the button is pressed, so they read the state of that moment
 * and a change of it needs no new drawing.
 */
import { nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { type MenuEntry, openMenu } from '../../kit/menu';
import type { OrderTasksBy, Project } from '../../model/project';
import { drawTool } from '../common/tool_button';
import type { ModeId } from './modes';

/** How the mode on screen shows its tasks. A mode without such choices has no button. */
export class ProjectDisplayOptions extends View {
  #mode: ModeId | undefined;
  #showsUnscheduled = true;

  constructor(
    private readonly board: Project,
    private readonly entityManager: EntityStore,
  ) {
    super();
    this.el.className = 'tray-part';
    this.listenTo(Events, 'update:projectView', (mode) => {
      this.#mode = mode;
      // Each change of mode starts with the unscheduled tasks shown, whatever was chosen before.
      this.#showsUnscheduled = true;
      this.requestRender();
    });
    // The menu entry triggers this same event on the project, so its own choice comes back here,
    // as does one triggered elsewhere.
    this.listenTo(board, 'gantt:toggleShowUnscheduled', (isShown) => (this.#showsUnscheduled = isShown));
  }

  protected override template(): TemplateResult | typeof nothing {
    if (this.#mode !== 'column' && this.#mode !== 'gantt') return nothing;
    const label = i18n.getSingular('Display options');
    const open = (button: HTMLElement): unknown =>
      openMenu(button, this.#entries(), { placement: 'bottom-end', label });
    return drawTool('sort', label, open, { className: 'display-options' });
  }

  #entries(): MenuEntry[] {
    const { board, entityManager } = this;
    if (this.#mode === 'gantt') {
      const isActive = this.#showsUnscheduled;
      // isActive dates from the opening of the menu: a ticked entry sends false, an unticked one
      // true.
      const run = (): void => void board.trigger('gantt:toggleShowUnscheduled', !isActive);
      return [{ icon: 'unscheduled', label: i18n.getSingular('Show unscheduled tasks'), isActive, run }];
    }
    const entry = (order: OrderTasksBy, icon: string, label: string): MenuEntry => {
      const isActive = board.getOrderTasksBy(entityManager) === order;
      const run = (): void => {
        // Picking the order already in force neither stores nor announces it.
        if (isActive) return;
        board.setOrderTasksBy(entityManager, order);
        // Goes out after the order was set, so that a listener can ask the project for the new
        // one.
        Events.trigger('project:changeOrderTasksBy', order);
      };
      return { icon, label, isActive, run };
    };
    return [
      { heading: i18n.getSingular('Order tasks by') },
      entry('custom', 'grip', i18n.getSingular('Custom order')),
      entry('date', 'due', i18n.getSingular('Due date')),
    ];
  }
}
