/*
 * Draws the chip that chooses a planner zone, built on the shared choice chip. The caller holds
 * the zone and passes it in for drawing; a pick goes back through `onSelect`.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../../shared/i18n/current';
import { type Zone, Zones } from '../../../../../shared/protocol/fields/task';
import { GetFriendlyZoneName } from '../../../../model/task_labels';
import { drawChoiceChip } from './choice_chip';

export interface PlannerPicker {
  zone: Zone | null;
  /** The entry for no zone; without it one must be chosen. */
  noneLabel: string | undefined;
  /** What the chip says without a zone. */
  placeholder: string;
  onSelect: (zone: Zone | null) => void;
}

export function drawPlannerPicker({ zone, noneLabel, placeholder, onSelect }: PlannerPicker): TemplateResult {
  return drawChoiceChip({
    className: 'planner-picker',
    label: i18n.getSingular('My Planner'),
    text: zone ? GetFriendlyZoneName(zone) : placeholder,
    mark: html`<i class="icon-planner"></i>`,
    // With an empty or absent `noneLabel` there is no null entry, so a null `zone` leaves the menu
    // without an active one.
    entries: () =>
      [...(noneLabel ? [null] : []), ...Object.values(Zones)].map((each) => ({
        label: each ? GetFriendlyZoneName(each) : (noneLabel ?? ''),
        isActive: each === zone,
        run: () => onSelect(each),
      })),
  });
}
