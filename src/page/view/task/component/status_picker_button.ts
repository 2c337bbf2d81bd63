/*
 * Draws a task's status as a coloured button and opens a menu to choose another. The button keeps
 * no state: its click builds a fresh menu view for that one opening, and closing the popup removes
 * the view. A choice is stored only if it differs from the present status, and either way an event
 * then closes the popup.
 */
import { html, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import { type Status, Statuses } from '../../../../shared/protocol/fields/task';
import { settle } from '../../../base/halvoran/settle';
import { steerMenu } from '../../../kit/menu';
import { closePopupOf, openPopup } from '../../../kit/popover';
import { GetStatusColors } from '../../../model/task_labels';
import { drawStatusFace } from '../../widgets/task/status_picker_button_template';
import type { TaskContext } from '../context';
import { TaskField, withButton } from './field';

/** The statuses that can be chosen. It asks no right: whoever opens it has. */
export class StatusDropdownContent extends TaskField<{ 'event:status-set': [] }> {
  constructor(context: TaskContext) {
    super(context, 'dropdown-menu status-dropdown');
    this.el.ariaLabel = i18n.getSingular('Status');
  }

  protected override template(): TemplateResult {
    const present = this.context.task.get('status');
    // Archiving is not offered as a choice of its own, so for an archived task no item is marked
    // as selected.
    const offered = Object.values(Statuses).filter((status) => status !== 'ARCHIVED');
    return html`${offered.map(
      (status) =>
        html`<button
          type="button"
          class="menu-item ${status === present ? 'active selected' : ''}"
          role="menuitemradio"
          aria-checked=${status === present}
          @click=${() => this.#choose(status)}
        >
          ${drawStatusFace({ status, showCaret: false })}
        </button>`,
    )}`;
  }

  #choose(status: Status): void {
    const { task, entityManager, isArchivedWhenDone } = this.context;
    if (status !== task.get('status')) {
      // With isArchivedWhenDone set, choosing COMPLETED stores ARCHIVED; every other choice is
      // stored as it is.
      settle(() =>
        task.updateStatus(entityManager, status === 'COMPLETED' && isArchivedWhenDone ? 'ARCHIVED' : status),
      );
      this.trigger('event:status-set');
    }
    this.trigger('view:closed');
  }
}

function openStatusList(context: TaskContext, anchor: HTMLElement): void {
  // The order matters: a second click on the button closes its open list and asks for no right.
  // Only an opening asks, and ask tells the user why it is refused.
  if (closePopupOf(anchor) || !context.ask('task/update/status')) return;
  const list = new StatusDropdownContent(context).render();
  // The arrow function is needed because close is declared on the next line; passing close itself
  // would read it too early and throw.
  list.own(steerMenu(list.el, () => close()));
  const { close } = openPopup(list.el, { anchor, placement: 'bottom-start', onClose: () => list.remove() });
  list.on('view:closed', close);
  // The list closes by itself if the right is lost while it is open, since its items do not check
  // again.
  context.follow(list, () => context.can('task/update/status') || close());
}

/** The task's status in its colours; a click opens the others. Its host draws it again when the task changes. */
export function drawStatusPicker(context: TaskContext): TemplateResult {
  const status = context.task.get('status');
  // This only changes the look. The button is marked with aria-disabled and not disabled, so a
  // click still arrives and openStatusList can explain the refusal.
  const canEdit = context.can('task/update/status');
  const { color, backgroundColor, boxShadow } = GetStatusColors(status);
  return html`<button
    type="button"
    class="value-button status-dropdown-toggle ${canEdit ? '' : 'disabled'}"
    style=${styleMap({ color, backgroundColor, boxShadow })}
    aria-haspopup="menu"
    aria-disabled=${!canEdit}
    @click=${withButton((button) => openStatusList(context, button))}
  >
    ${drawStatusFace({ status, showCaret: canEdit })}
  </button>`;
}
