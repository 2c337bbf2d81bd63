import { i18n } from '../../../shared/i18n/current';
import { GroupStyles } from '../../../shared/protocol/fields/group';
import { Events } from '../../base/halvoran/events';
import type { EntityStore } from '../../collection/entities';
import type { DragSession } from '../../kit/drag/drag';
import type { Project } from '../../model/project';
import { createGroupDrag } from '../column/drag_kinds';
import { nextGroupStyle } from '../widgets/group/create_popover';
import { hueOfStyle, setHue } from '../widgets/task/common/group_tree';
import { CreateButton, type CreateViewType } from './create_button';

export class HeaderCreateGroup extends CreateButton {
  constructor(private readonly options: { entityManager: EntityStore; project: Project; viewType?: CreateViewType }) {
    const [label, tooltip] = [i18n.getSingular('Category'), i18n.getSingular('Drag to create category')];
    super({ className: 'create-group', icon: 'category', label, tooltip }, options.viewType);
    this.listenTo(Events, 'group:create:updateStyle', (style) => this.updateStyle(style));
  }

  /** Without a style the picture takes the next free one. */
  updateStyle(styleId?: string | null): void {
    const { entityManager, project } = this.options;
    const style = Object.values(GroupStyles).find((known) => known === styleId);
    if (this.picture) setHue(this.picture, hueOfStyle(style ?? nextGroupStyle(entityManager, project.id)));
  }

  protected onDragStart(drag: DragSession): void {
    createGroupDrag.carry(drag, this.options.project);
    this.updateStyle();
  }

  protected openForm(): void {
    const { project } = this.options;
    if (!project.checkPermission('project/group/create')) return;
    Events.trigger('group/create/view', { attributes: { projectId: project.id }, type: project.get('type') });
  }
}
