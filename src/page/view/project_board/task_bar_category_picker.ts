// In no screen of the program.
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import type { PaperItem } from '../../model/paper_item';
import { categoryEntries } from '../paper/menus/task_entries';

interface Options {
  entityManager: EntityStore;
  /** The idea that becomes a task. */
  model: PaperItem;
  closePopup: () => void;
  /** Without it, the board in the task bar of the idea's map. */
  defaultProjectId?: string | undefined;
}

/** The categories of a task board as a plain list; the chosen one gets a task. */
export class TaskBarCategoryPicker extends View {
  constructor(private readonly options: Options) {
    super();
    if (!options.entityManager) throw new Error('entityManager is required');
    if (!options.model) throw new Error('model is required');
    if (!options.closePopup) throw new Error('close callback is required');
    this.el.className = 'option-rows';
    this.listenTo(options.entityManager.getCollection('GROUP'), 'settled', () => this.requestRender());
  }

  protected override template(): TemplateResult {
    const { entityManager, model, closePopup, defaultProjectId } = this.options;
    const projectId = defaultProjectId ?? entityManager.user?.getPaperSettings2(model.getPaperId())?.taskBarProjectId;
    const entries = categoryEntries(entityManager, projectId, model);
    if (!entries.length)
      return html`<p class="muted">${i18n.getSingular('There is no category to add a task to.')}</p>`;
    return html`${entries.map(({ label, rightLabel, onClick }) => {
      const choose = (): void => {
        onClick?.();
        closePopup();
      };
      return html`<button type="button" class="menu-item" @click=${choose}>
        <span class="clip">${label}</span><span class="end">${rightLabel}</span>
      </button>`;
    })}`;
  }
}
