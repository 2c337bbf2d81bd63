import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { type GroupFields, type GroupStyle, GroupStyles } from '../../../../shared/protocol/fields/group';
import type { ProjectType } from '../../../../shared/protocol/fields/project';
import { Events } from '../../../base/halvoran/events';
import { increment, track } from '../../../base/tracking/tracking';
import { sendWebEvent } from '../../../base/tracking/web_analytics';
import type { EntityStore } from '../../../collection/entities';
import type { Group } from '../../../model/group';
import { calculateNextGroupListPosition } from '../../../model/list_positions/list_positions';
import { getPermissionReason } from '../../../model/permissions/permissions';
import { ColorManager } from '../../../style/color_manager';
import { getThemeFromProjectId } from '../../../style/theme/themes';
import { showPermissionAlert } from '../../common/permission_alerts';
import { FormPopover, type FormPopoverOptions } from '../form_popover';
import { findLivingGroup, groupTree, hueOfStyle, setHue } from '../task/common/group_tree';
import { drawGroupPicker } from '../task/common/project_group_picker';
import { drawStyles } from './styles';

export interface GroupCreateOptions extends FormPopoverOptions {
  attributes: Partial<GroupFields> & { projectId: string };
  type?: ProjectType | undefined;
  /** The shell calls it once the popover has gone. */
  onGroupCreated?: ((group: Group) => void) | undefined;
}

const styles = Object.values(GroupStyles);

/** The first style that the board's categories have not used in the present round of twelve. */
export function nextGroupStyle(entityManager: EntityStore, projectId: string): GroupStyle {
  const used = entityManager.getCollection('GROUP').filterByProjectId(projectId).pluck('style');
  const next = new ColorManager({ colors: styles, used }).getNextColor();
  return styles.find((style) => style === next) ?? 'STYLE_1';
}

/** Creates one category: its name, its parent and its colour. */
export class CreatePopover extends FormPopover {
  protected override readonly popoverClass = 'create-popover create-group-popover';
  protected override readonly label = i18n.getSingular('New category');
  readonly #options: GroupCreateOptions & { entityManager: EntityStore };
  readonly #name = document.createElement('input');
  #parentId: string | null;
  #style: GroupStyle;

  constructor(options: GroupCreateOptions & { entityManager: EntityStore }) {
    super(options);
    this.#options = options;
    const { entityManager, attributes } = options;
    this.#parentId = attributes.parentId ?? null;
    this.#style = attributes.style ?? nextGroupStyle(entityManager, attributes.projectId);
    const placeholder = i18n.getSingular('Category name');
    Object.assign(this.#name, { dir: 'auto', autocomplete: 'off', placeholder, ariaLabel: placeholder });
    this.#name.className = 'name-input group-create-name-input';
    this.listenToDom(this.#name, 'input', () => this.clearFormFieldStatus(this.#name));
    this.listenTo(entityManager.getCollection('GROUP'), 'settled', () => this.requestRender());
  }

  protected content(): TemplateResult {
    const { entityManager, attributes } = this.#options;
    const { projectId } = attributes;
    const { parentId, style } = this.#choices();
    const palette = getThemeFromProjectId({ entityManager, projectId });
    setHue(this.el, hueOfStyle(style));
    return html`<form class="create-group-form" @submit=${(event: Event) => this.onSubmitForm(event)}>
      <div class="name-row"><i class="new-group"></i>${this.#name}</div>
      ${drawStyles({ style, palette, hasParent: parentId !== null, onChoose: (each) => this.#chooseStyle(each) })}
      <footer>
        ${
          groupTree(entityManager, projectId).length
            ? drawGroupPicker({
                entityManager,
                projectId,
                groupId: parentId,
                label: i18n.getSingular('Parent category'),
                noneLabel: i18n.getSingular('No parent category'),
                allowSubCategories:
                  entityManager.getCollection('PROJECT').get(projectId)?.get('allowWorkflowSubCategories') === true,
                onSelect: (id) => this.#chooseParent(id),
              })
            : nothing
        }
        <button type="button" class="btn btn-quiet cancel" @click=${() => this.hidePopover()}>
          ${i18n.getSingular('Cancel')}
        </button>
        <button class="btn btn-primary">${i18n.getSingular('Create')}</button>
      </footer>
    </form>`;
  }

  onSubmitForm(event?: Event): void {
    event?.preventDefault();
    const { entityManager, attributes: base, type } = this.#options;
    const { projectId } = base;
    const name = this.#name.value.trim();
    if (!name) {
      this.setFormFieldError(this.#name);
      return this.#name.focus();
    }
    // It may have been lost while the popover stood open.
    const project = entityManager.getCollection('PROJECT').get(projectId);
    if (!entityManager.user || !project?.checkPermission('project/group/create')) {
      return showPermissionAlert(getPermissionReason('project/group/create', project?.get('permissions')));
    }
    const { parentId, style } = this.#choices();
    const listPosition = base.listPosition ?? calculateNextGroupListPosition({ projectId, parentId, entityManager });
    const attributes = { ...base, name, createdBy: entityManager.user.id, parentId, style, listPosition };
    // A place on the canvas counts from the parent that it was chosen in.
    if (parentId !== (base.parentId ?? null)) attributes.position = null;
    const group = entityManager.addEntity({ entityType: 'GROUP', attributes });
    if (type === 'TEMPLATE') sendWebEvent('Templates', 'Category - Create');
    else sendWebEvent('Category', 'Create');
    track('category create');
    increment('#categories created');
    Events.trigger('group/created', group);
    this.hidePopover();
  }

  #choices(): { parentId: string | null; style: GroupStyle } {
    const { entityManager, attributes } = this.#options;
    const parent = findLivingGroup(entityManager, attributes.projectId, this.#parentId);
    return {
      parentId: parent?.id ?? null,
      style: parent?.getTopLevelParent(entityManager).get('style') ?? this.#style,
    };
  }

  #chooseStyle(style: GroupStyle): void {
    if (!this.#choices().parentId) this.#style = style;
    this.render();
  }

  #chooseParent(parentId: string | null): void {
    this.#parentId = parentId;
    this.render();
    this.#name.focus();
  }
}
