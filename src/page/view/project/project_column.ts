/*
 * Stacks the list of a category and those of its sub-categories in one body. A call to show() with
 * the current sub-categories reuses or makes their lists, drops the rest and redraws the column
 * before its lists. A scroll wish from a list is first met inside the body and then passed up,
 * while one from a header is just passed up. The event for the task count is passed up from the
 * top list.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { View } from '../../base/halvoran/view';
import type { Group } from '../../model/group';
import { scrollBehavior, scrollTaskIntoView } from '../column/util';
import { hueClassOf, setLook } from '../list/task_look';
import { ProjectColumnGroup } from './project_column_group';
import type { Workflow } from './workflow';

interface ColumnEvents {
  /** It wants to be seen; with a card, that one too. */
  'event:scrollToTask': [taskEl?: HTMLElement];
  'event:updateTasksCount': [];
}

/** One column of the workflow: the header and list of its category, then the lists of the categories below it. */
export class ProjectColumn extends View<ColumnEvents> {
  readonly topLevelGroupView: ProjectColumnGroup;
  #subLists = new Map<string, ProjectColumnGroup>();

  constructor(
    private readonly workflow: Workflow,
    readonly model?: Group,
  ) {
    super(document.createElement('section'));
    this.el.className = 'project-column';
    if (model) this.el.dataset['groupId'] = model.id;
    this.topLevelGroupView = this.#addList(model);
    this.listenTo(this.topLevelGroupView, 'event:updateTasksCount', () => this.trigger('event:updateTasksCount'));
  }

  get lists(): readonly ProjectColumnGroup[] {
    return [this.topLevelGroupView, ...this.#subLists.values()];
  }

  /** A list that stays keeps its cards, its form and its place. */
  show(subGroups: readonly Group[] = []): void {
    // With lists a and b, showing c and b makes c, keeps b and removes a. The new map takes the
    // order of subGroups, and the template draws in that order.
    const former = this.#subLists;
    this.#subLists = new Map(subGroups.map((group) => [group.id, former.get(group.id) ?? this.#addList(group)]));
    for (const id of former.keys()) if (!this.#subLists.has(id)) this.removeView(id);
    setLook(this.el, hueClassOf(this.workflow.entityManager, this.model?.id));
    this.render();
    for (const list of this.lists) list.render();
  }

  /** Brings the list of a category to the top of the body. */
  scrollToGroup(groupId: string | null): void {
    // null, an unknown id and the id of the column itself all lead to the top list.
    const { el } = this.#subLists.get(groupId ?? '') ?? this.topLevelGroupView;
    const body = el.parentElement;
    body?.scrollBy({
      top: el.getBoundingClientRect().top - body.getBoundingClientRect().top,
      behavior: scrollBehavior(),
    });
  }

  protected override template(): TemplateResult {
    // A column with a category has its header in every layout; the one without a category has none
    // in the vertical layout.
    const hasHeader = this.model ?? !this.workflow.options.vertical;
    return html`${hasHeader ? this.topLevelGroupView.header.el : nothing}
      <div class="column-body">
        ${repeat(
          this.lists,
          ({ identifier }) => identifier,
          ({ el }) => el,
        )}
      </div>`;
  }

  #addList(group: Group | undefined): ProjectColumnGroup {
    // For the column without a category both sides are undefined, so its list is top-most as well.
    // This relies on model being set before the constructor calls this method.
    const list = new ProjectColumnGroup(this.workflow, group, group === this.model);
    list.header.on('event:scrollToTask', () => this.trigger('event:scrollToTask'));
    list.on('event:scrollToTask', ({ taskEl, columnGroupEl: { parentElement: body } }) => {
      if (body) scrollTaskIntoView(body, taskEl);
      this.trigger('event:scrollToTask', taskEl);
    });
    return this.addView(list.identifier, list);
  }
}
