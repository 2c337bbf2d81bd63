/*
 * Lists the zones as radio entries and writes the chosen one to the task for the signed-in user.
 * The mark is read from the task at each render, and a change of its zones requests a new one, so
 * it follows the model and not the click. A choice may also assign the user, and both writes form
 * one compound update before "event:zone-set" is raised.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { UnscheduledZone, type ZoneChoice, Zones } from '../../../../shared/protocol/fields/task';
import { View } from '../../../base/halvoran/view';
import type { EntityStore } from '../../../collection/entities';
import { steerMenu } from '../../../kit/menu';
import type { Task } from '../../../model/task';
import { GetFriendlyZoneName, GetUnscheduledZoneLabel } from '../../../model/task_labels';

/**
 * Fixes the order of the menu: taking the task out comes first, then the zones as `Zones` lists
 * them.
 */
const choices: readonly ZoneChoice[] = [UnscheduledZone, ...Object.values(Zones)];

/** The menu that puts a task into a zone of the signed-in user's planner, or takes it out. Tab raises "view:closed". */
export class ActionZoneDropdownContent extends View<{ 'event:zone-set': [] }> {
  /**
   * Rendering repeats with each change of zones, but the steering is attached to the lasting root
   * element, where a second call would add it twice.
   */
  #isSteered = false;

  constructor(private readonly options: { entityManager: EntityStore; task: Task }) {
    super();
    this.el.className = 'dropdown-menu action-zone-dropdown';
    this.listenTo(options.task, 'change:zones', () => this.requestRender());
  }

  override render(): this {
    super.render();
    if (!this.#isSteered) this.own(steerMenu(this.el, () => this.trigger('view:closed')));
    this.#isSteered = true;
    return this;
  }

  protected override template(): TemplateResult {
    const { entityManager, task } = this.options;
    // Without a user or a stored zone the task counts as unscheduled, so that entry carries the
    // mark.
    const current = task.getZones(entityManager.user?.id ?? '')?.zone ?? UnscheduledZone;
    return html`${choices.map(
      (zone) =>
        html`<button
          type="button"
          class="menu-item ${zone === current ? 'active selected' : ''}"
          role="menuitemradio"
          aria-checked=${zone === current}
          data-zone=${zone}
          @click=${() => this.#choose(zone)}
        >
          <span>${GetFriendlyZoneName(zone) || GetUnscheduledZoneLabel()}</span>${
            zone === current ? html`<i class="icon-check end"></i>` : nothing
          }
        </button>`,
    )}`;
  }

  #choose(zone: ZoneChoice): void {
    const { entityManager, task } = this.options;
    const { user } = entityManager;
    // Compares with the stored zone, without the fallback used for drawing.
    if (!user || zone === task.getZones(user.id)?.zone) return;
    entityManager.beginCompoundUpdate();
    try {
      // The planner shows only one's own tasks.
      const isReady =
        zone === UnscheduledZone || task.isUserAssigned(user.id) || task.addAssignee(entityManager, user.id);
      // Taking a task out needs no assignment. For any other zone addAssignee runs only if the
      // user is not yet assigned, and a falsy result keeps the zone from being written.
      if (isReady) task.updateZone(entityManager, zone);
    } finally {
      // In a finally block, so the compound update is closed even if a write throws.
      entityManager.endCompoundUpdate();
    }
    this.trigger('event:zone-set');
  }
}
