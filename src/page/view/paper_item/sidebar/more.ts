import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { create } from '../../../base/clipboard/clipboard';
import { linkTo } from '../../../base/router/links';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { followRights } from '../../entity/item';
import { isBranchOrCentre, isIdea, itemsExported } from '../../paper/menus/item_entries';
import { findOpenMap, type ItemContext, mayChange } from '../context';
import { askToDelete, mayDeleteItem } from '../deletion';
import { MapLinks } from '../map_links';
import { drawSection } from './style/choices';

/** What else can be done with an item, and its links. The clipboard and the export need its map on screen. */
export class MoreTab extends View {
  readonly #context: ItemContext;
  #isCopyBound = false;

  constructor({ entityManager, model }: ItemContext) {
    super();
    this.#context = { entityManager, model };
    this.el.className = 'item-more';
    this.addView('links', new MapLinks(this.#context)).render();
    followRights(this, entityManager, model, () => this.requestRender());
    this.listenTo(Events, 'paper:viewLoaded', () => this.requestRender());
  }

  override render(): this {
    super.render();
    const button = this.el.querySelector('[data-action="copy-branch-link"]');
    if (!button || this.#isCopyBound) return this;
    this.#isCopyBound = true;
    const binding = create(button, { text: linkTo('paperItem', { paperItemId: this.#context.model.id }) });
    this.own(() => binding.destroy());
    return this;
  }

  protected override template(): TemplateResult {
    const { model } = this.#context;
    const map = findOpenMap(model.getPaperId());
    const { copy, cut, paste, exportItems } = map?.commands ?? {};
    const mayEdit = mayChange(this.#context);
    // The commands of a map act on its selection.
    const onItem = (command: (() => void) | undefined) => (): void => {
      if (map?.getSelectionIds().join() !== model.id) map?.selectionHandler.selectModels([model]);
      if (map?.getSelectedModel() === model) command?.();
    };
    const row = (action: string, icon: string, label: string, isEnabled: unknown, run?: () => void): TemplateResult =>
      html`<button type="button" class="menu-item" data-action=${action} ?disabled=${!isEnabled} @click=${run}>
        <i class="icon-${icon}"></i>${label}
      </button>`;
    const clipboard = [
      row('branch-copy', 'copy', i18n.getSingular('Copy'), copy && model.isNode(), onItem(copy)),
      row('branch-cut', 'cut', i18n.getSingular('Cut'), cut && model.isNode() && mayEdit, onItem(cut)),
      row(
        'branch-paste',
        'paste',
        i18n.getSingular('Paste'),
        paste && isBranchOrCentre(model) && mayEdit,
        onItem(paste),
      ),
    ];
    const mayExport = exportItems && model.getType() !== 'relationship';
    const exported = map?.may('export') ? itemsExported(map, [model]) : [];
    const mayDelete = mayDeleteItem(this.#context);
    return html`<div class="more-actions">
        ${isIdea(model) ? clipboard : nothing}
        ${row('copy-branch-link', 'link', i18n.getSingular('Copy branch link'), true)}
        ${mayExport ? row('export-branch', 'export', i18n.getSingular('Export'), exported.length, () => exportItems(exported)) : nothing}
        ${
          model.getType() === 'mainidea'
            ? nothing
            : html`<button
                type="button"
                class="menu-item danger"
                data-action="delete-branch"
                aria-disabled=${!mayDelete}
                @click=${() => askToDelete(this.#context)}
              >
                <i class="icon-delete"></i>${i18n.getSingular('Delete')}
              </button>`
        }
      </div>
      ${drawSection(i18n.getSingular('Mind map links'), this.slot('links'))}`;
  }
}
