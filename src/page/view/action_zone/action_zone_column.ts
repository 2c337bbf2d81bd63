/*
 * Draws one zone of the planner as a header, a list of tasks and, in one's own "Now", the frog.
 * The list is the work of an `ActionZoneColumnGroup`, and this view wraps it and listens to it.
 * When the group has drawn its tasks, the header is drawn again with the new count.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { Task } from '../../model/task';
import { showCardInStrip } from '../column/util';
import { nameWith } from '../common/tool_button';
import { EatThatFrog } from '../etf/etf';
import { ActionZoneColumnGroup, type ZoneOptions } from './action_zone_column_group';

/** One zone: its header over its list. Under one's own "Now" sits the frog. */
export class ActionZoneColumn extends View {
  readonly group: ActionZoneColumnGroup;
  /** Below what the empty list says. */
  #hint: unknown = nothing;
  /**
   * Kept apart from the template and drawn on its own, so that a new count does not redraw the
   * whole column.
   */
  readonly #header = Object.assign(document.createElement('div'), { className: 'column-header' });

  constructor(private readonly options: ZoneOptions) {
    super(document.createElement('section'));
    const { zone, entityManager } = options;
    this.el.className = `action-zone-column ${zone.toLowerCase()}`;
    this.group = this.addView('group', new ActionZoneColumnGroup(options));
    // The style sheet says it while the list is empty.
    this.group.list.dataset['empty'] = this.group.canCreateTask()
      ? i18n.getSingular('Drag a task here, or add one')
      : i18n.getSingular('Nothing is planned here');
    this.group.takeHeader(this.#header);
    this.listenTo(this.group, 'event:tasksRendered', () => render(this.#drawHeader(), this.#header));
    this.listenTo(this.group, 'event:scrollToTask', ({ taskEl }) => showCardInStrip(taskEl, this.el));
    // `canCreateTask` holds just in one's own planner, so another person's "Now" gets no frog.
    if (zone === 'NOW' && this.group.canCreateTask()) this.addView('frog', new EatThatFrog({ entityManager })).render();
  }

  override render(): this {
    super.render();
    // The header has no content until the group reports `event:tasksRendered`, so the group is
    // drawn right after the frame around it.
    this.group.render();
    return this;
  }

  setHint(hint: unknown): void {
    // The planner calls this after each drawing of a list, mostly with the same value, and an
    // unchanged hint must not cause another drawing.
    if (hint === this.#hint) return;
    this.#hint = hint;
    this.requestRender();
  }

  protected override template(): TemplateResult {
    return html`${this.#header}
      <div class="column-body">${this.#hint}${this.group.el}</div>
      ${this.slot('frog')}`;
  }

  #drawHeader(): TemplateResult {
    const { zone } = this.options;
    const { group } = this;
    // Completed tasks that are still in the list are left out: three tasks with one completed give
    // 2. A count of 0 is not shown.
    const count = group.tasks.filter((task) => !task.isCompleted()).length;
    const add = html`<button
      type="button"
      class="btn btn-quiet small"
      aria-label=${nameWith(i18n.getSingular('Add'), Task.GetFriendlyZoneName(zone))}
      @click=${() => group.entry.openAtStart()}
    >
      <i class="icon-plus"></i>${i18n.getSingular('Add')}
    </button>`;
    return html`<i class="icon-${zone.toLowerCase()}"></i>
      <h2>${Task.GetFriendlyZoneName(zone)}</h2>
      <span class="column-tasks-count numbers">${count || nothing}</span>${group.canCreateTask() ? add : nothing}`;
  }
}
