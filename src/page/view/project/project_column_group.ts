/*
 * Turns drops and new tasks in one workflow list into category ids and positions. The workflow
 * supplies the tasks, the fold state and the kind of order; the base class is told through the
 * overrides what may be dropped and what a drop does. The key that the workflow gives for a task's
 * category is compared with the identifier of the list, and this decides whether the drop changes
 * the category or just the position. The header is made here, but the column draws that of the top
 * list.
 */
import { nothing } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Alert } from '../../base/alert/alert';
import { Events } from '../../base/halvoran/events';
import type { Group } from '../../model/group';
import { calculateTaskGroupListPosition } from '../../model/list_positions/list_positions';
import type { Task } from '../../model/task';
import type { AddTaskOptions } from '../column/add_task';
import { ColumnGroup, type ListPlace, type TaskDrop } from '../column/column_group';
import { allThemes } from '../list/task_look';
import { ProjectColumnHeader } from './project_column_header';
import { ungrouped, type Workflow } from './workflow';

/** The list of one category in the workflow, or that of the tasks without one. */
export class ProjectColumnGroup extends ColumnGroup {
  /** That of the top-most list stands over the whole column. */
  readonly header: ProjectColumnHeader;

  constructor(
    private readonly workflow: Workflow,
    readonly model: Group | undefined,
    private readonly topMostGroup: boolean,
  ) {
    const { entityManager, project, options } = workflow;
    super({
      entityManager,
      project,
      identifier: model?.id ?? ungrouped,
      supportedThemes: allThemes,
      showPaperBreadcrumb: options.showPaperBreadcrumbs,
      connectWithSelectors: options.connectWithSelectors,
      scrollOpts: options.vertical ? { scrollLists: true, listClass: '.project-columns' } : undefined,
    });
    this.el.classList.add('project-column-group');
    if (model) this.el.dataset['groupId'] = model.id;
    // The header gets a function and not a number, so it shows the count of the moment it is
    // drawn.
    this.header = this.addView('header', new ProjectColumnHeader(workflow, model, () => this.getTasksCount()));
    this.takeHeader(this.header.el);
  }

  override render(): this {
    this.setCollapsed(this.workflow.isCollapsed(this.identifier));
    this.list.ariaLabel = this.header.name;
    super.render();
    this.header.render();
    return this;
  }

  protected override drawLabel(): unknown {
    // The column places the header of its top list above the body. An element can stand in one
    // place only, so the list must not draw it again.
    return this.topMostGroup ? nothing : this.header.el;
  }

  filterTasks(): readonly Task[] {
    return this.workflow.tasksOf(this.identifier);
  }

  /** Somebody else may have deleted or archived its category. */
  override canReceive(task: Task): boolean {
    return super.canReceive(task) && this.workflow.keyOf(this.model?.id ?? null) === this.identifier;
  }

  override canFollow(task: Task): boolean {
    return this.canReceive(task);
  }

  override onTaskDrop(drop: TaskDrop): void {
    const { task } = drop;
    const hasChangedGroup = this.workflow.keyOf(task.get('groupId')) !== this.identifier;
    const builder = this.#planDrop(drop, hasChangedGroup);
    if (builder) {
      this.entityManager.updateEntity({ entity: task, patches: builder.getPatches() });
    }
    // Told after every drop, also when the plan was empty and nothing was saved.
    Events.trigger('task/moved', task, { hasChangedGroup });
  }

  /** Within its list a task keeps its category, which may lie deeper than that of the list. */
  #planDrop({ task, isOnHeader, ...place }: TaskDrop, hasChangedGroup: boolean): PatchBuilder | undefined {
    const { isOrderedByDate } = this.workflow;
    // In date order the neighbours of the drop are left out of the calculation. The task's own id
    // goes along as the one to ignore.
    const position = this.#positionAt(isOrderedByDate ? {} : place, task.id);
    const builder = new PatchBuilder();
    // A change of category is planned in date order too, without the warning below.
    if (hasChangedGroup) {
      return builder
        .update('groupId', this.model?.id ?? null)
        .update('position', null)
        .update('projectListPosition', position);
    }
    // A drop on the header of the sub-category that the task already belongs to changes nothing.
    // On the header of the top list it goes on and may yield a new position, even in date order,
    // as the warning is for drops that miss the header.
    if (isOnHeader && !this.topMostGroup) return undefined;
    if (isOrderedByDate && !isOnHeader) {
      Alert.warn(i18n.getSingular('You cannot custom order tasks if they are already ordered by due date'));
      return undefined;
    }
    // undefined instead of an empty builder keeps onTaskDrop from sending an update that changes
    // nothing.
    return position === task.get('projectListPosition') ? undefined : builder.update('projectListPosition', position);
  }

  /**
   * A new task gets its position from the cards around it, by the same calculation as a dropped
   * one but with no id to ignore.
   */
  override getInlineAddTaskOpts(place: ListPlace): AddTaskOptions {
    const { project, hasSubLists } = this.workflow;
    return {
      attributes: {
        projectId: project.id,
        groupId: this.model?.id ?? null,
        projectListPosition: this.#positionAt(place),
      },
      type: project.get('type'),
      label: project.getTypeLabel(),
      allowSubCategories: hasSubLists,
    };
  }

  #positionAt({ previousTaskId, nextTaskId }: ListPlace, ignoreTaskId?: string): number {
    const { entityManager, project } = this.workflow;
    return calculateTaskGroupListPosition({
      previousTaskId,
      nextTaskId,
      ignoreTaskId,
      projectId: project.id,
      entityManager,
    });
  }
}
