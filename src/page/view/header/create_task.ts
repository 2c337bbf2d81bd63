import { i18n } from '../../../shared/i18n/current';
import { GroupStyles } from '../../../shared/protocol/fields/group';
import { Events } from '../../base/halvoran/events';
import type { DragSession } from '../../kit/drag/drag';
import { Project } from '../../model/project';
import { createTaskDrag } from '../column/drag_kinds';
import { hueOfStyle, setHue } from '../widgets/task/common/group_tree';
import type { CreateFormOptions } from '../widgets/task/create_form';
import type { TaskAttributes } from '../widgets/task/create_task';
import { CreateButton, type CreateViewType } from './create_button';

export interface HeaderCreateTaskOptions extends Pick<
  CreateFormOptions,
  'assignedUserId' | 'canChangeAssignee' | 'showSections'
> {
  /** None in the planner. */
  project?: Project | undefined;
  viewType?: CreateViewType | undefined;
  baseAttributes?: TaskAttributes | undefined;
}

export class HeaderCreateTask extends CreateButton {
  #baseAttributes: TaskAttributes;

  constructor(private readonly options: HeaderCreateTaskOptions) {
    const [label, tooltip] = [i18n.getSingular('Task'), i18n.getSingular('Drag to create task')];
    super({ className: 'btn-primary create-task', icon: 'plus', label, tooltip }, options.viewType);
    this.#baseAttributes = options.baseAttributes ?? {};
    this.listenTo(Events, 'task:create:updateStyle', (styleId) => {
      const style = Object.values(GroupStyles).find((known) => known === styleId);
      if (this.picture) setHue(this.picture, hueOfStyle(style ?? 'STYLE_10'));
    });
  }

  updateAttributes(baseAttributes: TaskAttributes): void {
    this.#baseAttributes = baseAttributes;
  }

  protected onDragStart(drag: DragSession): void {
    createTaskDrag.carry(drag, {});
    drag.helper.classList.add('hue-10');
  }

  protected openForm(): void {
    const { project, assignedUserId, canChangeAssignee, showSections } = this.options;
    if (project && !project.checkPermission('project/task/create')) return;
    const type = project?.get('type') ?? 'NORMAL';
    Events.trigger('task/create/view', {
      attributes: { ...this.#baseAttributes, ...(project && { projectId: project.id }) },
      type,
      label: Project.GetTypeLabel(type),
      saveSelectedProject: this.viewType === 'calendar',
      assignedUserId,
      canChangeAssignee,
      showSections,
      goesOn: true,
      allowSubCategories: project && (this.viewType !== 'column' || project.get('allowWorkflowSubCategories') === true),
    });
  }
}
