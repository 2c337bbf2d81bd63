/*
 * Supplies a general timeline with the tasks, categories and dependencies of one project, and
 * turns what a person does there into patches or events. The base view reads rows through the
 * protected getters, which go to the entity collections afresh on each call. A category is a group
 * in the model and a parent in the timeline, so names are translated between the two here. Moves
 * become a list position, plus whatever else a change of parent brings with it, and are written
 * through a single method.
 */
import { i18n } from '../../../shared/i18n/current';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { hasAbility } from '../../base/abilities';
import { Events } from '../../base/halvoran/events';
import { track } from '../../base/tracking/tracking';
import type { CollectionTask } from '../../collection/task';
import type { Landing } from '../../kit/gantt/tree';
import type { MenuItem } from '../../kit/menu';
import type { Dependency } from '../../model/dependency';
import type { Group } from '../../model/group';
import { calculateGroupListPosition, calculateTaskGroupListPosition } from '../../model/list_positions/list_positions';
import type { Project } from '../../model/project';
import type { Task } from '../../model/task';
import { onThemeChange } from '../../style/theme/themes';
import { type GanttOptions, GanttView, type NewTask } from '../gantt/gantt';
import { renameRow } from '../gantt/rename';
import type { Parent, Row, TaskPlace } from '../gantt/rows';
import type { GanttTour } from '../gantt/tour';
import { allThemes, hueClassOf, themeClassOf } from '../list/task_look';
import { mayOnTask } from '../list/task_rights';
import type { OnboardingStep } from '../onboarding/onboarding';
import { canShowOnboarding } from './board_tour';

/** The tasks of one board on a timeline, under its categories. */
export class BoardGantt extends GanttView {
  readonly project: Project;
  readonly showGanttOptions = false;
  protected readonly allowParentlessTasks = true;
  protected readonly blankGanttRangeStartDate: string;

  /**
   * The project is set before the listeners, which go on to use it.
   */
  constructor(options: GanttOptions & { model: Project }) {
    super(options);
    const { model } = options;
    this.project = model;
    this.blankGanttRangeStartDate = model.getCreatedAt();
    this.listenTo(model, 'gantt:toggleShowUnscheduled', (isShown) => this.toggleShowUnscheduled(isShown));
    // The archive loads on demand. Its listener is also a signal to the board's menu, and the one
    // below removes it once everything is there.
    this.listenTo(model, 'boardOptions:loadAllArchivedTasks', () => this.archived.load(model.id));
    // The board's menu offers the load while somebody listens.
    this.listenTo(Events, 'gantt:loadedAllArchivedTasks', () =>
      model.off('boardOptions:loadAllArchivedTasks', undefined, this),
    );
    // Either ability is enough to answer the export.
    if (hasAbility('CSV_EXPORT') || hasAbility('PDF_EXPORT'))
      this.listenTo(model, 'boardOptions:export', () => this.showExporter(model));
    // Hues and theme classes are worked out while drawing, so a new theme needs a new drawing. The
    // view owns the subscription, which ends with it.
    this.own(onThemeChange({ entityManager: this.entityManager, projectId: model.id }, () => this.requestRender()));
    this.listenTo(Events, 'group/created', ({ id }) => this.showRow(id));
  }

  /**
   * Null means that the selection was cleared, and then the chart stays where it is.
   */
  onGroupSelected(groupId: string | null): void {
    if (groupId) this.showRow(groupId);
  }

  isOwnTask(task: Task): boolean {
    return task.get('projectId') === this.project.id;
  }

  getGanttExportEntityName(): string {
    return this.project.getNameForExport();
  }

  canCreateTask(): boolean {
    return this.project.checkPermission('project/task/create');
  }

  /**
   * The parent of the new task becomes its groupId. Without one the key is left out altogether,
   * and projectId comes after the given values so that they cannot replace it.
   */
  showCreateTaskView({ parentId, ...given }: NewTask): void {
    const { project, entityManager } = this;
    Events.trigger('task/create/view', {
      attributes: { ...given, projectId: project.id, ...(parentId && { groupId: parentId }) },
      type: project.get('type'),
      label: project.getTypeLabel(),
      saveSelectedProject: false,
      assignedUserId: entityManager.user?.id,
      showSections: { dates: true, group: true },
    });
  }

  /**
   * An archived project or a read-only role forbids every move. Past that, a task needs its own
   * right to be reordered, and a category the right to update groups.
   */
  canMoveRow({ task }: Row): boolean {
    const { project, entityManager } = this;
    if (project.isArchived() || project.getUserPermission(entityManager.user?.id) === 'READ_ONLY') return false;
    return task ? mayOnTask(entityManager, task, 'task/update/projectListPosition') : this.canEditParents();
  }

  /**
   * Rights are not asked here, so callers have to go through canMoveRow first. A row that is
   * neither a task nor a known group is left alone.
   */
  moveRow({ id, task }: Row, landing: Landing): void {
    const group = this.#findGroup(id);
    if (task) this.#write(task, this.#taskMove(task, landing));
    else if (group) this.#write(group, this.#groupMove(group, landing));
  }

  override canEditParents(): boolean {
    return this.project.checkPermission('project/group/update');
  }

  override editParent(id: string, anchor: Element): void {
    const group = this.#findGroup(id);
    // The category may have gone since its row was drawn.
    if (!group) return;
    renameRow(anchor, {
      value: group.getName(),
      label: i18n.getSingular('Category name'),
      refusal: i18n.getSingular('A category needs a name.'),
      // The right is asked again on saving, as it may have been lost while the field was open.
      save: (name) => this.canEditParents() && this.#write(group, new PatchBuilder().update('name', name)),
    });
  }

  /**
   * The condition holds for replays as well.
   */
  override maybeRenderOnboarding(isReplay = false): void {
    if (canShowOnboarding(this.project, this.entityManager)) super.maybeRenderOnboarding(isReplay);
  }

  override getOwnTourSteps(tour: GanttTour): Record<string, OnboardingStep> {
    const text = i18n.getSingular('Create categories for your tasks by going to <strong>New > New Category</strong>.');
    const onRender = (): void => track('OB view [gantt create categories]');
    // The step from the tour is kept as it is, and only its tracking is added.
    return { ADD_GROUP: { ...tour.step(i18n.getSingular('Add Categories'), text), onRender } };
  }

  protected override getClasses(): string {
    return themeClassOf(this.entityManager, this.project.id, allThemes);
  }

  protected override getCreateEntityOptions(): MenuItem[] {
    const { project } = this;
    // Inserts the entry in second place, in a copy, so the list from the base class is not
    // changed.
    return super.getCreateEntityOptions().toSpliced(1, 0, {
      icon: 'category',
      label: i18n.getSingular('New Category'),
      isDisabled: !project.checkPermission('project/group/create'),
      run: () =>
        Events.trigger('group/create/view', { attributes: { projectId: project.id }, type: project.get('type') }),
    });
  }

  protected getTasks(): CollectionTask {
    return this.entityManager.getCollection('TASK').filterByProjectId(this.project.id);
  }

  /**
   * Archived groups are left out. The parentId lets categories nest, and the hue is looked up by
   * the group's id.
   */
  protected getParents(): Parent[] {
    const { entityManager, project } = this;
    const groups = entityManager
      .getCollection('GROUP')
      .filterByProjectId(project.id)
      .filterByNotArchived(entityManager);
    return groups.models.map(({ id, attributes: { name, parentId, listPosition } }) => ({
      id,
      parentId,
      listPosition,
      text: name,
      hue: hueClassOf(entityManager, id),
    }));
  }

  protected getDependencies(): readonly Dependency[] {
    return this.entityManager.getCollection('DEPENDENCY').filterByProjectId(this.project.id).models;
  }

  /**
   * Order on the timeline comes from projectListPosition, the same field that a move writes.
   */
  protected getPlaceOf({ attributes }: Task): TaskPlace {
    return { parentId: attributes.groupId, listPosition: attributes.projectListPosition };
  }

  #findGroup(id: string | null): Group | undefined {
    return this.entityManager.getCollection('GROUP').get(id);
  }

  /**
   * The new position is worked out from the two neighbours, without counting the task itself.
   * Archived tasks are taken into account once all of them are loaded.
   */
  #taskMove(task: Task, { parentId, previousId, nextId }: Landing): PatchBuilder {
    const position = calculateTaskGroupListPosition({
      entityManager: this.entityManager,
      projectId: this.project.id,
      previousTaskId: previousId,
      nextTaskId: nextId,
      ignoreTaskId: task.id,
      includeAllArchived: this.archived.state === 'loaded',
    });
    const patches = new PatchBuilder();
    // Its place on the canvas belonged to the former category.
    if (task.get('groupId') !== parentId) patches.update('groupId', parentId).update('position', null);
    // A move within its category writes this patch alone; a move to another writes groupId,
    // position and projectListPosition, in that order.
    return patches.update('projectListPosition', position);
  }

  #groupMove(group: Group, { parentId, previousId, nextId }: Landing): PatchBuilder {
    const position = calculateGroupListPosition({
      entityManager: this.entityManager,
      projectId: this.project.id,
      parentId,
      previousGroupId: previousId,
      nextGroupId: nextId,
      ignoreGroupId: group.id,
    });
    const patches = new PatchBuilder();
    // A category takes the style of its new parent. At the top level there is no parent group, so
    // it keeps its own.
    const style = (this.#findGroup(parentId) ?? group).get('style');
    // Tied to a change of parent, so that reordering among siblings never repaints a category.
    if (group.get('parentId') !== parentId) patches.update('style', style).update('parentId', parentId);
    return patches.update('listPosition', position);
  }

  #write(entity: Task | Group, patches: PatchBuilder): void {
    const { entityManager } = this;
    entityManager.updateEntity({ entity, patches: patches.getPatches() });
  }
}
