import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { View } from '../../../base/halvoran/view';
import { containsSubString } from '../../../base/text/util';
import type { PaperItem } from '../../../model/paper_item';
import { typedIn } from '../../common/dialog_parts';
import { drawTool } from '../../common/tool_button';
import { followItem, followRights } from '../../entity/item';
import { Paging } from '../../folder/paging';
import { type ItemContext, mayChange } from '../../paper_item/context';
import { ItemName } from './name';

/** The name of a category and the branches in it. A branch is in one category at most. */
export class CategoryMembers extends View<{ centreOnNode: [member: PaperItem] }> {
  readonly name: ItemName;
  readonly #context: ItemContext;
  readonly #paging = new Paging(this);
  #isAdding = false;
  #searched = '';

  constructor({ entityManager, model }: ItemContext) {
    super();
    this.#context = { entityManager, model };
    this.el.className = 'category-members';
    this.name = this.addView('name', new ItemName(this.#context));
    followItem(this, model, ['categoryMembers'], () => this.requestRender());
    followRights(this, entityManager, model, () => this.requestRender());
    this.listenTo(entityManager.getCollection('PAPER_ITEM'), 'settled', () => this.requestRender());
  }

  protected override template(): TemplateResult {
    const mayEdit = mayChange(this.#context);
    const isAdding = this.#isAdding && mayEdit;
    const items = this.#findRows(isAdding);
    const turn = (): void => {
      this.#isAdding = !isAdding;
      this.#showAnew('');
      this.el.querySelector<HTMLElement>('[type="search"]')?.focus();
    };
    const label = i18n.getSingular('Type to search Branches');
    const nothingToAdd = this.#searched
      ? i18n.getSingular('No results found.')
      : i18n.getSingular('No uncategorised branches to add.');
    return html`${this.slot('name')}
      ${isAdding ? html`<input class="input" type="search" autocomplete="off" placeholder=${label} aria-label=${label} @input=${(event: Event) => this.#showAnew(typedIn(event).trim())} />` : nothing}
      <div class="rows">
        <ul>
          ${this.#paging.take(items).map((item) => this.#drawRow(item, isAdding, mayEdit))}
        </ul>
        ${this.#paging.marker}
      </div>
      ${isAdding && !items.length ? html`<p class="muted">${nothingToAdd}</p>` : nothing}
      <button type="button" class="btn add-branches" ?disabled=${!mayEdit} @click=${turn}>
        ${isAdding ? i18n.getSingular('Done') : html`<i class="icon-plus"></i>${i18n.getSingular('Add branches')}`}
      </button>`;
  }

  /** Another list begins at its top. */
  #showAnew(searched: string): void {
    this.#searched = searched;
    this.#paging.reset();
    this.render();
    this.el.querySelector('.rows')?.scrollTo(0, 0);
  }

  #findRows(isAdding: boolean): PaperItem[] {
    const { entityManager, model } = this.#context;
    const items = entityManager.getCollection('PAPER_ITEM');
    const isFree = (item: PaperItem): boolean =>
      item.getCategoryModels(entityManager).isEmpty() && containsSubString(item.getText(), this.#searched);
    const rows = isAdding
      ? items.filterOutOrphansForPaperId(model.getPaperId()).models.filter(isFree)
      : model.getCategoryMembers().flatMap((id) => items.get(id) ?? []);
    return rows.filter((item) => item.canEditInCaptureMode(entityManager));
  }

  #drawRow(item: PaperItem, isAdding: boolean, mayEdit: boolean): TemplateResult {
    const { entityManager, model } = this.#context;
    const add = (): void => model.addCategoryMember(entityManager, item.id);
    // The category goes with its last member.
    const remove = (): void => entityManager.compound(() => item.cleanUpRemovedPaperItem(entityManager));
    return html`<li class="category-member">
      <bdi class="clip">${item.getWords(entityManager)}</bdi>
      ${drawTool('focus-in', i18n.getSingular('Go to branch'), () => this.trigger('centreOnNode', item))}
      ${
        isAdding
          ? drawTool('plus', i18n.getSingular('Add to category'), add)
          : drawTool('minus', i18n.getSingular('Remove from category'), remove, {
              isDisabled: !mayEdit,
              removes: 'branch',
            })
      }
    </li>`;
  }
}
