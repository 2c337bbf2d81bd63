import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import type { ShellEntityManager } from '../app/contracts';
import { followBoardsAndFolders } from '../folder/follow';
import { boardsOfPlace } from '../folder/util';
import { FolderPicker } from './folder_picker';
import { goTo, type HomeContent, type HomePlace } from './places';

/** The places of the home. The archive, the templates and every folder take what is dragged there. */
export class MenuPanel extends View {
  readonly folderPicker: FolderPicker;
  readonly #entityManager: ShellEntityManager;
  #place: HomePlace = { contentType: 'all' };

  constructor({ entityManager }: { entityManager: ShellEntityManager }) {
    super(document.createElement('nav'));
    this.#entityManager = entityManager;
    this.el.className = 'menu-panel';
    this.el.ariaLabel = i18n.getSingular('Home');
    this.folderPicker = this.addView('folder-picker', new FolderPicker({ entityManager }));
    followBoardsAndFolders(this, entityManager);
  }

  setPlace(place: HomePlace): void {
    this.#place = place;
    this.folderPicker.setPlace(place);
    this.render();
  }

  protected override template(): TemplateResult {
    const entityManager = this.#entityManager;
    const shared = boardsOfPlace(entityManager, 'shared-with-me');
    const newCount = shared.filter((board) => board.getLastOpenedAtTimestamp(entityManager) >= 0).length;
    const isLost = (): boolean => !shared.length && this.#place.contentType === 'shared-with-me';
    if (isLost()) this.after(0, () => isLost() && goTo({ contentType: 'all' }));
    return html`${this.#drawEntry('all', 'browse', i18n.getSingular('All boards'))}
      ${shared.length ? this.#drawEntry('shared-with-me', 'shared', i18n.getSingular('Shared with me'), newCount) : nothing}
      ${this.slot('folder-picker')}
      <hr />
      ${this.#drawEntry('templates', 'template', i18n.getSingular('Templates'))}
      ${this.#drawEntry('archive', 'archive', i18n.getSingular('Archive'))}`;
  }

  #drawEntry(contentType: HomeContent, icon: string, label: string, newCount = 0): TemplateResult {
    const isActive = contentType === this.#place.contentType;
    return html`<button
      type="button"
      class=${classMap({ 'nav-item': true, active: isActive })}
      data-place=${contentType}
      data-drop=${contentType === 'archive' || contentType === 'templates' ? contentType : nothing}
      aria-current=${isActive ? 'page' : nothing}
      @click=${() => goTo({ contentType })}
    >
      <i class="icon-${icon}"></i
      ><span class="clip">${label}</span>${newCount ? html`<span class="badge">${newCount}</span>` : nothing}
    </button>`;
  }
}
