/*
 * Draws the column of one urgency: a header with icon, label and add button, and below it a body
 * that holds the task group. The header is one lasting element that the group also receives. It is
 * filled by a render call of its own, while the column's template merely puts it in place.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { Task } from '../../model/task';
import { showCardInStrip } from '../column/util';
import { nameWith } from '../common/tool_button';
import { ListColumnGroup, type ListColumnGroupOptions } from './list_column_group';

/**
 * NORMAL has no icon; the header then draws nothing in that spot.
 */
const icons = { NORMAL: undefined, HIGH: 'icon-urgent', VHIGH: 'icon-very-urgent' } as const;

/** The column of one urgency: its header over its list. */
export class ListColumn extends View {
  readonly group: ListColumnGroup;
  readonly #header = document.createElement('div');

  constructor(private readonly options: ListColumnGroupOptions) {
    super(document.createElement('section'));
    const { urgency, project } = options;
    this.el.className = 'list-column';
    this.el.dataset['id'] = urgency;
    this.#header.className = 'column-header';
    this.group = this.addView(
      'list-column-group',
      new ListColumnGroup({ ...options, name: Task.GetUrgencyLabel(urgency) }),
    );
    // The header is still empty here. The group gets the element itself, so it must stay the same
    // one through all later drawings.
    this.group.takeHeader(this.#header);
    this.listenTo(this.group, 'event:scrollToTask', ({ taskEl }) => showCardInStrip(taskEl, this.el));
    // The header asks canCreateTask each time it is drawn, so new permissions need a new drawing
    // for the Add button to come or go.
    if (project) this.listenTo(project, 'change:permissions', () => this.requestRender());
  }

  override render(): this {
    // Needed besides super.render(): the column's template inserts the header element but knows
    // nothing of what is inside it.
    render(this.#drawHeader(), this.#header);
    super.render();
    this.group.render();
    return this;
  }

  protected override template(): TemplateResult {
    return html`${this.#header}
      <div class="column-body">${this.group.el}</div>`;
  }

  #drawHeader(): TemplateResult {
    const { urgency } = this.options;
    const { group } = this;
    const add = html`<button
      type="button"
      class="btn btn-quiet small"
      aria-label=${nameWith(i18n.getSingular('Add'), Task.GetUrgencyLabel(urgency))}
      @click=${() => group.entry.openAtStart()}
    >
      <i class="icon-plus"></i>${i18n.getSingular('Add')}
    </button>`;
    return html`${icons[urgency] ? html`<i class=${icons[urgency]}></i>` : nothing}
      <h2 class="header-text-wrapper clip" dir="auto">${Task.GetUrgencyLabel(urgency)}</h2>
      ${group.canCreateTask() ? add : nothing}`;
  }
}
