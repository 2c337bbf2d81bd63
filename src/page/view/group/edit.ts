/*
 * Draws a modal dialog in which one category is renamed, recoloured or deleted, and writes the
 * outcome through the entity store. A new name or colour goes through one method that checks the
 * right, reports the action and patches the entity. Deleting takes a longer way: it counts tasks,
 * asks, checks the right again and then archives. Changes in the store, the theme or the board's
 * permissions ask for a redraw, and a drawing reads the rights afresh. Once the store settles with
 * the category deleted or archived, the dialog closes itself.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Alert } from '../../base/alert/alert';
import { settle } from '../../base/halvoran/settle';
import { Dialog } from '../../base/overlay/dialog';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { EntityStore } from '../../collection/entities';
import { InlineEdit } from '../../kit/inline_edit';
import type { Group } from '../../model/group';
import type { Project } from '../../model/project';
import { getThemeFromProjectId, onThemeChange } from '../../style/theme/themes';
import { drawCloseButton } from '../common/dialog_parts';
import { showPermissionAlert } from '../common/permission_alerts';
import { drawTool } from '../common/tool_button';
import { drawStyles } from '../widgets/group/styles';
import { hueOfStyle } from '../widgets/task/common/group_tree';

/** One category: its name, its colour, and its end. */
export class Edit extends Dialog {
  readonly #entityManager: EntityStore;
  readonly #group: Group;
  readonly #board: Project | undefined;
  readonly #name: InlineEdit;
  /**
   * Rendering happens again at every redraw, so this keeps a later drawing from showing the modal
   * a second time.
   */
  #wasShown = false;

  constructor({ entityManager, model }: { entityManager: EntityStore; model: Group }) {
    super();
    this.#entityManager = entityManager;
    this.#group = model;
    const projectId = model.get('projectId');
    // Without a board no right can be checked, and #may then refuses everything.
    this.#board = model.getProject(projectId, entityManager);
    this.#name = new InlineEdit(document.createElement('div'), {
      value: model.getName(),
      label: i18n.getSingular('Category name'),
      placeholder: i18n.getSingular('Edit name'),
      opensOnClick: true,
      hasButtons: true,
      onBlur: 'ignore',
      // Any text that is not empty passes here, so a name of blanks is refused only if the field
      // trims it first.
      validate: (name) => (name ? undefined : i18n.getSingular('Category name cannot be empty')),
    });
    const redraw = (): void => this.requestRender();
    this.#name.on('save', (name) => this.#write('name', name, 'Edit Name'));
    // The template hides the edit tools and the delete button while the field is open, so opening
    // and closing it must both redraw.
    this.#name.on('shown', redraw).on('hidden', redraw);
    this.own(() => this.#name.destroy());
    this.own(onThemeChange({ entityManager, projectId }, redraw));
    // What was typed is not lost with the dialog.
    this.modal.on('hide', () => this.#isGone || this.#name.submit());
    this.listenTo(model, 'change:name', () => this.#name.setValue(model.getName()));
    // The colour may come from a category further up, so a change to any group can matter here and
    // not just one to this model.
    this.listenTo(entityManager.getCollection('GROUP'), 'settled', () => (this.#isGone ? this.close() : redraw()));
    if (this.#board) this.listenTo(this.#board, 'change:permissions', redraw);
    this.initTooltips();
  }

  override render(): this {
    // The right to rename can go while the field is open. Cancelling has to come before the
    // drawing, because the template reads the field's open state and leaves the field out when the
    // right is gone.
    if (!this.#may('name')) this.#name.cancel();
    super.render();
    if (!this.#wasShown) this.modal.show();
    this.#wasShown = true;
    return this;
  }

  /**
   * Also guards the handlers: a category that is gone gets no name on hiding and is not archived a
   * second time.
   */
  get #isGone(): boolean {
    return this.#group.isDeleted() || this.#group.isArchived(this.#entityManager);
  }

  /**
   * The field is the last part of the permission's path, as in project/group/update/style. A
   * missing board counts as a refusal.
   */
  #may(field: 'name' | 'style' | 'archived'): boolean {
    return this.#board?.checkPermission(`project/group/update/${field}`) ?? false;
  }

  protected override template(): TemplateResult {
    const [entityManager, group] = [this.#entityManager, this.#group];
    // A sub-category shows the colour of its topmost ancestor: Oak below Shelves, which has
    // STYLE_7, is drawn with STYLE_7.
    const style = group.getTopLevelParent(entityManager).get('style');
    const { isOpen: isRenaming } = this.#name;
    const rename = i18n.getSingular('Edit the category name');
    return html`<div class="modal group-edit ${hueOfStyle(style)}" aria-label=${i18n.getSingular('Edit category')}>
      <header class="keeps-short">
        ${this.#may('name') ? this.#name.el : html`<h2 dir="auto">${group.getName()}</h2>`}
        <span class="tools" ?hidden=${isRenaming}>
          ${this.#may('name') ? drawTool('edit', rename, () => this.#name.open(), { className: 'edit-name' }) : nothing}
          ${drawCloseButton()}
        </span>
      </header>
      <div class="body">
        <span class="label">${i18n.getSingular('Color')}</span>
        ${drawStyles({
          style,
          palette: getThemeFromProjectId({ entityManager, projectId: group.get('projectId') }),
          hasParent: group.hasParent(),
          isDisabled: !this.#may('style'),
          onChoose: (chosen) => this.#write('style', chosen, 'Edit Color'),
        })}
      </div>
      <footer>
        <button
          type="button"
          class="btn btn-quiet warn start delete-group"
          ?hidden=${isRenaming}
          ?disabled=${!this.#may('archived')}
          @click=${() => this.#askToDelete()}
        >
          <i class="icon-delete"></i>${i18n.getSingular('Delete category')}
        </button>
        <button type="button" class="btn btn-primary" @click=${() => this.#name.submit() && this.close()}>
          ${i18n.getSingular('Done')}
        </button>
      </footer>
    </div>`;
  }

  /**
   * Both ways of editing end here. The right is checked once more, since it may have changed after
   * the control was drawn.
   */
  #write(field: 'name' | 'style', value: string, action: string): void {
    const [entityManager, entity, board] = [this.#entityManager, this.#group, this.#board];
    if (!board || !this.#may(field)) return showPermissionAlert();
    if (board.isTypeTemplate()) sendWebEvent('Templates', `Category - ${action}`);
    else sendWebEvent('Category', action);
    // Choosing the present value sends the event above but makes no patch, so clicking colour 3
    // twice writes the style once.
    if (value === entity.get(field)) return;
    entityManager.updateEntity({ entity, patches: new PatchBuilder().update(field, value).getPatches() });
  }

  /** In the category and in all below it. */
  #countTasks(): number {
    // The category's own id is added to those found below it, or the tasks lying directly in it
    // would be left out.
    const below = this.#entityManager.getCollection('GROUP').filterByParentId(this.#group.id, true);
    const tasks = this.#entityManager.getCollection('TASK').filterByGroupIds([this.#group.id, ...below.pluck('_id')]);
    // Completed tasks count, archived ones do not. One archived and one completed task in Oak and
    // a completed one in its child make 2.
    return tasks.filterByNotArchived().length;
  }

  #askToDelete(): void {
    const count = this.#countTasks();
    // With a count of 0 the consequence stays undefined, so the question mentions no tasks.
    const question = {
      entityType: i18n.getSingular('category'),
      name: escapeHtml(this.#group.getName()),
      consequence: count
        ? i18n.getPlural('1 task goes to the archive.', '{{count}} tasks go to the archive.', { count })
        : undefined,
    };
    Alert.deleteConfirm(question, (isConfirmed) => {
      // The category may have been archived or deleted elsewhere while the question stood. After a
      // confirmed deletion nothing here closes the dialog: the listener for 'settled' does it.
      if (!isConfirmed || this.#isGone) return;
      // The right may have gone while the question stood.
      if (this.#may('archived')) settle(() => this.#group.updateArchived(this.#entityManager, true));
      else Alert.warn(i18n.getSingular('You do not have the permission to delete this Category.'));
    });
  }
}
