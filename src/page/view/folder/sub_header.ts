/*
 * Draws the tools in the header of a place and chooses them by its contentType and folder. The
 * search field is a child view, made once in the constructor and put into each drawing through its
 * slot, while the buttons are drawn anew. The folder is looked up through a getter, both for
 * drawing and at a press.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { openDialog } from '../../base/overlay/dialog';
import type { Folder } from '../../model/folder';
import type { ShellEntityManager } from '../app/contracts';
import { drawImportButton, importMaps } from '../board/import_flow';
import type { HomePlace } from '../home/places';
import { offerNewEntity } from './board_actions';
import { Edit } from './edit';
import { SearchField } from './search_field';

/** What stands beside the title of a place: the settings of its folder, the search, and the way to something new. */
export class FolderSubHeader extends View {
  constructor(private readonly options: HomePlace & { entityManager: ShellEntityManager }) {
    super();
    this.el.className = 'folder-sub-header';
    // The child must exist under this name before the template asks for `slot('search')`.
    this.addView('search', new SearchField(options)).render();
  }

  /**
   * Undefined when the place has no folder or the store does not hold it; the settings button is
   * then left out.
   */
  get #folder(): Folder | undefined {
    return this.options.entityManager.getCollection('FOLDER').get(this.options.folderId);
  }

  protected override template(): TemplateResult {
    const { entityManager, contentType } = this.options;
    const model = this.#folder;
    const settings =
      model &&
      html`<button
        type="button"
        class="btn btn-quiet btn-icon folder-settings"
        title=${i18n.getSingular('Folder settings')}
        @click=${() => void openDialog(new Edit({ entityManager, model }))}
      >
        <i class="icon-settings"></i>
      </button>`;
    const offer = ({ currentTarget: anchor }: Event): void => {
      // The folder is read at the press, so something new goes to the folder as it is then, even
      // if it came after the last drawing.
      if (anchor instanceof HTMLElement)
        offerNewEntity(entityManager, anchor, { folder: this.#folder, isTemplate: contentType === 'templates' });
    };
    const create = html`<button type="button" class="btn btn-primary new-entity" aria-haspopup="menu" @click=${offer}>
      <i class="icon-plus"></i>${i18n.getSingular('New')}
    </button>`;
    // These two places offer nothing new. Import is narrower still and appears for 'all' alone:
    // 'templates' has New without Import.
    const hasNewButton = contentType !== 'shared-with-me' && contentType !== 'archive';
    return html`${settings ?? nothing}${this.slot('search')}${contentType === 'all' ? drawImportButton(() => importMaps(entityManager)) : nothing}${hasNewButton ? create : nothing}`;
  }
}
