/*
 * Draws a button with the zone that a task has for one user, and draws it again when the zones or
 * the assignment of the task change. It handles no clicks and writes nothing to the task.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { View } from '../../../base/halvoran/view';
import type { EntityStore } from '../../../collection/entities';
import type { Task } from '../../../model/task';

export interface ActionZonePickerButtonOptions {
  entityManager: EntityStore;
  model: Task;
  /**
   * Read in the constructor for the disabled state; leaving it out disables the button.
   */
  canEdit?: boolean;
  /**
   * Counts as true when left out, but the caret also needs canEdit.
   */
  showCaret?: boolean;
  /** Whose zone it shows; the signed-in user's when not given. */
  userId?: string;
}

/** Shows in which zone of somebody's planner a task stands. Its owner listens to clicks on it. */
export class ActionZonePickerButton extends View {
  constructor(private readonly options: ActionZonePickerButtonOptions) {
    // The view takes this button as its root, so the template draws only what is inside it.
    super(Object.assign(document.createElement('button'), { type: 'button', disabled: !options.canEdit }));
    this.el.className = `btn small action-dropdown-toggle ${options.canEdit ? '' : 'read-only-zone'}`;
    this.el.ariaHasPopup = 'menu';
    for (const name of ['change:zones', 'change:assigned'] as const)
      this.listenTo(options.model, name, () => this.requestRender());
  }

  protected override template(): TemplateResult {
    const { entityManager, model, canEdit, showCaret = true, userId = entityManager.user?.id ?? '' } = this.options;
    // The invitation to plan appears only for the signed-in user's own zone; for somebody else a
    // task without a zone gets an empty label.
    const unplanned = userId === entityManager.user?.id ? i18n.getSingular('Plan this') : '';
    return html`<i class="icon-planner zone-icon"></i
      ><span class="zone-label">${model.getFriendlyZoneName(model.getZones(userId)?.zone) || unplanned}</span>${
        canEdit && showCaret ? html`<i class="icon-chevron-down caret"></i>` : nothing
      }`;
  }
}
