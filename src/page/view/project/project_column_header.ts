/*
 * Draws the heading of a category with its count and tools, and starts what the tools ask for.
 * Name, depth, fold, permission and presentation are read anew at each render and not kept, so the
 * header has to be rendered again when one of them changes. Folding goes to the workflow, while
 * editing and focusing go out as global events. A new focus also fires a scroll wish for the
 * column to pass on.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { Group } from '../../model/group';
import { nameWith } from '../common/tool_button';
import { drawStems } from '../widgets/task/common/group_tree';
import type { Workflow } from './workflow';

/**
 * A click on the focus mark takes effect this much later, so the selection has not changed yet
 * when the click handler returns.
 */
const focusDelayMs = 250;

/** Name, count and tools of a column, or of the list of a sub-category. Its list draws it. */
export class ProjectColumnHeader extends View<{ 'event:scrollToTask': [place: { groupId: string }] }> {
  constructor(
    private readonly workflow: Workflow,
    private readonly model: Group | undefined,
    private readonly countTasks: () => number,
  ) {
    super();
    this.el.className = 'column-header group-header';
    this.el.classList.toggle('ungrouped', !model);
  }

  get name(): string {
    return this.model?.getName() ?? i18n.getSingular('Uncategorized');
  }

  protected override template(): TemplateResult {
    const { model, name } = this;
    // Without a category the depth is -1, at the top it is 0, and below that 1 or more. So a top
    // category gets drawStems(1) and heading level 2, and one that lies two levels down gets
    // drawStems(3) and level 3.
    const depth = model ? this.workflow.entityManager.getCollection('GROUP').getParentIds(model).length : -1;
    return html`${model ? drawStems(depth + 1) : nothing}
      <span
        class="header-text-wrapper clip"
        role="heading"
        aria-level=${depth > 0 ? 3 : 2}
        dir="auto"
        title=${model ? name : nothing}
        >${name}</span
      ><span class="column-tasks-count numbers">${this.countTasks()}</span
      >${model ? this.#drawControls(model) : nothing}`;
  }

  #drawControls(group: Group): TemplateResult {
    const { workflow } = this;
    const mayUpdate = workflow.project.checkPermission('project/group/update');
    const isCollapsed = workflow.isCollapsed(group.id);
    const fold = isCollapsed ? i18n.getSingular('Expand') : i18n.getSingular('Collapse');
    const handle = html`<button
      type="button"
      class="btn btn-quiet btn-icon small group-sort handle"
      title=${i18n.getSingular('Drag to move')}
      aria-label=${nameWith(i18n.getSingular('Drag to move'), group.getName())}
    >
      <i class="icon-grip"></i>
    </button>`;
    const edit = html`<button
      type="button"
      class="btn btn-quiet btn-icon small group-edit"
      title=${i18n.getSingular('Edit category')}
      aria-label=${nameWith(i18n.getSingular('Edit category'), group.getName())}
      @click=${() => Events.trigger('group/details/view', group)}
    >
      <i class="icon-edit"></i>
    </button>`;
    // The handle is for top-level categories, while sub-categories can still be edited with the
    // same permission. Folding needs no permission.
    return html`<div class="group-controls">
      ${mayUpdate && !group.hasParent() ? handle : nothing}${mayUpdate ? edit : nothing}<button
        type="button"
        class="btn btn-quiet btn-icon small group-expand-collapse"
        aria-expanded=${!isCollapsed}
        title=${fold}
        aria-label=${nameWith(fold, group.getName())}
        @click=${() => workflow.toggleCollapsed(group.id)}
      >
        <i class=${isCollapsed ? 'icon-chevron-down' : 'icon-chevron-up'}></i></button
      >${this.#drawFocus(group)}
    </div>`;
  }

  /** The presenter has the mark on every category; the others see it on the one in focus. */
  #drawFocus({ id }: Group): unknown {
    const { project, entityManager } = this.workflow;
    const shared = project.getPresentation();
    const isFocus = shared?.selected.includes(id);
    const isPresenter = shared?.presenter === entityManager.user?.id;
    // The presenter has to be tested by itself: with neither a presentation nor a user, the
    // comparison above would find undefined equal to undefined.
    if (!shared?.presenter || !(isFocus || isPresenter)) return nothing;
    // isFocus is the state at the time of drawing. Pressing the mark that is in focus sends null,
    // which clears the focus, and only a new focus asks to be scrolled to.
    const focus = (): void => {
      Events.trigger('group:select', { groupId: isFocus ? null : id, remote: false });
      if (!isFocus) this.trigger('event:scrollToTask', { groupId: id });
    };
    return html`<button
      type="button"
      class="btn btn-quiet btn-icon small presenter-focus ${isFocus ? 'active' : 'inactive'}"
      title=${isFocus ? i18n.getSingular('Current focus in Live Share') : i18n.getSingular('Click to focus in Live Share')}
      @click=${() => this.after(focusDelayMs, focus)}
    >
      <i class="icon-show"></i>
    </button>`;
  }
}
