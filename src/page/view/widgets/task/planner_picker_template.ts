/*
 * Draws the planner's zones as buttons and reports each click through onPick, without changing a
 * task itself. The owner passes in the selection and the right to edit, and has to draw again
 * after a change.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { UnscheduledZone, type ZoneChoice, Zones } from '../../../../shared/protocol/fields/task';
import { GetFriendlyZoneName, GetUnscheduledZoneLabel } from '../../../model/task_labels';

export interface ZoneButtons {
  /**
   * With null or undefined no zone is marked as active or pressed.
   */
  selectedZone: ZoneChoice | null | undefined;
  canEdit: boolean;
  allowUnplan: boolean;
  /** Also without the right, so that the owner can say why. */
  onPick: (zone: ZoneChoice) => void;
}

/** The zones of the planner as a row of buttons. */
export function drawZoneButtons({ selectedZone, canEdit, allowUnplan, onPick }: ZoneButtons): TemplateResult {
  // The lack of the right shows only as a class and as aria-disabled. The real disabled attribute
  // would swallow the click, and onPick would not be called.
  const disabled = canEdit ? '' : 'disabled';
  const unplanned = GetUnscheduledZoneLabel();
  return html`<div class="segmented planner-buttons" role="group" aria-label=${i18n.getSingular('My Planner')}>
    ${Object.values(Zones).map(
      (zone) =>
        html`<button
          type="button"
          class="planner-button-item ${zone.toLowerCase()} ${zone === selectedZone ? 'active' : ''} ${disabled}"
          data-zone=${zone}
          aria-pressed=${zone === selectedZone}
          aria-disabled=${!canEdit}
          @click=${() => onPick(zone)}
        >
          ${GetFriendlyZoneName(zone)}
        </button>`,
    )}${
      allowUnplan
        ? html`<button
            type="button"
            class="unplan-item ${disabled}"
            data-zone=${UnscheduledZone}
            title=${unplanned}
            aria-label=${unplanned}
            aria-disabled=${!canEdit}
            @click=${() => onPick(UnscheduledZone)}
          >
            <i class="icon-close"></i>
          </button>`
        : nothing
    }
  </div>`;
}
