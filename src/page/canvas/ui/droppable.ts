// In no screen of the program.
import type { TaskFields } from '../../../shared/protocol/fields/task';
import { Events } from '../../base/halvoran/events';
import type { EntityStore } from '../../collection/entities';
import type { DragSession } from '../../kit/drag/drag';
import { makeDropTarget } from '../../kit/drag/drop_target';
import type { Group } from '../../model/group';
import { calculateGroupListPosition } from '../../model/list_positions/list_positions';
import { Project } from '../../model/project';
import type { StorageOwner } from '../../model/user';
import { PillTask } from '../../style/pill_task';
import { palettes } from '../../style/theme/themes';

/** What a target stands for. */
export interface DropAttributes {
  project?: Project | undefined;
  /** The category that it shows. */
  group?: Group | undefined;
  /** Categories may be nested in the columns of this board. */
  allowSubCategories?: boolean | undefined;
  /** It lies in another target. */
  greedy?: boolean | undefined;
  /** The body of a category's list, or the whole column around it. */
  innerWrapper?: boolean | undefined;
  outerWrapper?: boolean | undefined;
  /** Takes tasks from lists: a menu of a column, or its head. */
  sortableDrop?: boolean | undefined;
  acceptPillTasks?: boolean | undefined;
  /** The zone of tasks for some day. */
  someday?: boolean | undefined;
  urgency?: TaskFields['urgency'] | undefined;
  importance?: TaskFields['importance'] | undefined;
  zones?: TaskFields['zones'] | undefined;
  /** The day of a task that is made here. */
  startAtUtc?: string | undefined;
  dueAtUtc?: string | undefined;
  saveSelectedProject?: boolean | undefined;
  assignedUserId?: string | undefined;
  /** Takes a new task in place of the form. */
  onCreateTaskDroppableDrop?: ((drag: DragSession) => void) | undefined;
  onSortableDrop?: ((drag: DragSession, dropped: DroppedTask) => void) | undefined;
  onSortableOver?: ((drag: DragSession) => void) | undefined;
  onSortableOut?: ((drag: DragSession) => void) | undefined;
}

export interface DroppedTask {
  item: HTMLElement;
  helper: HTMLElement;
  group?: Group | undefined;
}

type Owner = EntityStore & StorageOwner;

/** What was left out is not handed on. */
const given = (values: Readonly<Record<string, unknown>>): Record<string, unknown> =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined && value !== null));

const createButtons = '.create-group, .create-task';

const wholeDay = (date: string | undefined): unknown => date && { date, hasTime: false };

/** A place in a column where tasks can be dropped, and the buttons that make new tasks and categories. */
export class Droppable {
  /** The category whose colours are shown: the outermost one. */
  readonly #firstParent: Group | undefined;
  readonly #end: () => void;
  #isEnabled = true;
  /** What is over the target. */
  #drag: DragSession | undefined;
  #previews: number[] = [];

  constructor(
    private readonly entityManager: Owner,
    private readonly el: HTMLElement,
    options: { accept: string },
    private readonly attributes: DropAttributes,
  ) {
    const { group, allowSubCategories } = attributes;
    if (group && allowSubCategories) {
      this.#firstParent = entityManager.getCollection('GROUP').getFirstParent(group);
    }
    this.#end = makeDropTarget(el, {
      accept: options.accept,
      canDrop: ({ item }) => this.#isEnabled && (item.matches(createButtons) || this.#takesTasks()),
      onOver: (drag) => this.#onOver(drag),
      onOut: (drag) => this.#onOut(drag),
      onDrop: (drag) => this.#onDrop(drag),
    });
  }

  enable(): void {
    this.#isEnabled = true;
  }

  disable(): void {
    this.#isEnabled = false;
  }

  destroy(): void {
    this.#end();
    const drag = this.#drag;
    this.#endHover();
    if (drag) this.#endPreview(drag);
  }

  getStyle(group: Group | undefined): PillTask {
    return PillTask.createStyle(group?.get('style'), palettes.DEFAULT);
  }

  #onOver(drag: DragSession): void {
    const { greedy, group, innerWrapper, outerWrapper, someday, onSortableOver } = this.attributes;
    this.#drag = drag;
    this.#colourHead();
    if (someday) drag.helper.dataset['overSomeday'] = 'true';
    if (greedy) this.#preview(drag, null, 150);
    if (group) this.#preview(drag, this.#style, greedy ? 200 : innerWrapper ? 150 : outerWrapper ? 100 : 0);
    onSortableOver?.(drag);
  }

  /** Also follows a drop, which has ended the hovering: its marks stay for the list that the task came from. */
  #onOut(drag: DragSession): void {
    if (!this.#drag) return;
    this.#endHover();
    this.#endPreview(drag);
    if (this.attributes.someday) drag.helper.dataset['overSomeday'] = 'false';
    this.attributes.onSortableOut?.(drag);
  }

  #endHover(): void {
    this.#drag = undefined;
    for (const timer of this.#previews) clearTimeout(timer);
    this.#previews = [];
    this.#colourHead();
  }

  /** The head of a column shows that it would take the drop. */
  #colourHead(): void {
    if (!this.el.matches('.column-header-content')) return;
    const colour = this.#drag ? this.getStyle(this.#firstParent).getSortingColumnHeaderFillColor() : '#fff';
    this.el.style.backgroundColor = colour;
  }

  get #style(): string | null {
    return this.#firstParent?.get('style') ?? null;
  }

  /** Shows what is dragged to make a task or category in the colours of the place that would take it; none for its own look. */
  #preview({ item }: DragSession, style: string | null, delayMs: number): void {
    const event = item.matches('.create-group') ? 'group:create:updateStyle' : 'task:create:updateStyle';
    if (!item.matches(createButtons)) return;
    this.#previews.push(window.setTimeout(() => Events.trigger(event, style), delayMs));
  }

  #endPreview(drag: DragSession): void {
    const { greedy, group, outerWrapper } = this.attributes;
    // The column around it has the same colours.
    if (greedy && this.#style) this.#preview(drag, this.#style, 0);
    if (group) this.#preview(drag, null, outerWrapper ? 50 : 0);
  }

  #onDrop(drag: DragSession): void {
    const { item } = drag;
    this.#endHover();
    if (item.matches('.create-group')) this.#createGroup(drag);
    else if (item.matches('.create-task')) this.#createTask(drag);
    else this.#takeTask(drag);
  }

  /** Others leave them to the lists around. */
  #takesTasks(): boolean {
    const { someday, sortableDrop, acceptPillTasks } = this.attributes;
    return Boolean(someday || sortableDrop || acceptPillTasks);
  }

  #takeTask(drag: DragSession): void {
    const { someday, sortableDrop, acceptPillTasks } = this.attributes;
    // It only returns to the list that it came from.
    if (someday && drag.item.closest('[data-id="someday"]')) return;
    if (sortableDrop || acceptPillTasks) drag.helper.dataset['overSortableDrop'] = 'true';
    this.entityManager.getStorage().remove('taskBeingDragged');
    this.onSortableDrop(drag);
  }

  onSortableDrop(drag: DragSession): void {
    const { onSortableDrop, group } = this.attributes;
    onSortableDrop?.(drag, { item: drag.item, helper: drag.helper, ...(group && { group }) });
  }

  #baseAttributes(): Record<string, unknown> {
    const { project, urgency, importance } = this.attributes;
    return given({ projectId: project?.id, urgency, importance });
  }

  #createGroup({ point }: DragSession): void {
    const { project, group } = this.attributes;
    if (!project?.checkPermission('project/group/create')) return;
    Events.trigger('group/create/view', {
      attributes: { ...this.#baseAttributes(), ...(group && this.#placeBeside(group, project)), projectId: project.id },
      type: project.get('type'),
      mouseCoords: point,
    });
  }

  #placeBeside(group: Group, project: Project): Record<string, unknown> {
    const { entityManager } = this;
    if (this.#firstParent) return { parentId: group.id, style: this.#firstParent.get('style') };
    const place = { projectId: project.id, previousGroupId: group.id, entityManager };
    return { listPosition: calculateGroupListPosition(place) };
  }

  #createTask(drag: DragSession): void {
    const { project, group, startAtUtc, dueAtUtc, zones, assignedUserId, ...rest } = this.attributes;
    if (rest.onCreateTaskDroppableDrop) return rest.onCreateTaskDroppableDrop(drag);
    const { saveSelectedProject } = rest;
    const common = { value: drag.helper.dataset['taskName'], saveSelectedProject, mouseCoords: drag.point };
    const attributes = this.#baseAttributes();
    if (!project?.checkPermission('project/task/create')) {
      // The form lets people choose another board.
      const label = Project.GetTypeLabel('NORMAL');
      return void Events.trigger('task/create/view', { ...common, attributes, type: 'NORMAL', label });
    }
    const here = { groupId: group?.id, startAt: wholeDay(startAtUtc), dueAt: wholeDay(dueAtUtc), zones };
    Events.trigger('task/create/view', {
      ...common,
      attributes: { ...attributes, ...given(here) },
      type: project.get('type'),
      label: project.getTypeLabel(),
      assignedUserId,
    });
  }
}
