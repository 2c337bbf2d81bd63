import { html, nothing, type TemplateResult } from 'lit-html';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { conf } from '../../base/conf';
import { View } from '../../base/halvoran/view';
import { serverNow } from '../../base/server_time/server_time';
import { updateUser } from '../../model/user_state';
import type { ContentView, ScreenEvents, ShellEntityManager } from '../app/contracts';
import { linkFolders } from '../folder/tree';
import { BoardsPanel } from './boards_panel';
import { followDrops } from './drops';
import { FoldersPanel } from './folders_panel';
import { MenuPanel } from './menu_panel';
import { goTo, type HomePlace, placeOf } from './places';

export type WidthSize = 'small' | 'medium' | 'large';

/** All boards and folders of the person. It stays while they go from one of its places to the next. */
export class Home extends View<ScreenEvents> implements ContentView {
  protected readonly entityManager: ShellEntityManager;
  /** The widths above which it is medium and large. */
  protected readonly widths: readonly [medium: number, large: number] = [850, 950];
  protected place: HomePlace | undefined;
  protected size: WidthSize = 'large';
  readonly #menu: MenuPanel;
  /** Where the person goes when the open folder is deleted. */
  #parentId: string | undefined;

  constructor({ entityManager }: { entityManager: ShellEntityManager }) {
    super();
    this.entityManager = entityManager;
    this.el.id = 'home-wrapper';
    this.#menu = this.addView('menu-panel', new MenuPanel({ entityManager }));
    followDrops(this, entityManager);
    this.listenTo(entityManager.getCollection('FOLDER'), 'settled', ({ removed }) => {
      const isGone = removed.some(({ id }) => id === this.place?.folderId);
      if (isGone && !this.#findOpenFolder()) this.#leaveFolder();
      else this.#rememberParent();
    });
    const observer = new ResizeObserver(() => this.#measure());
    observer.observe(this.el);
    this.own(() => observer.disconnect());
    this.focusOnceSeen(() => this.takeKeys());
  }

  loadView(typeId: string, options: Readonly<Record<string, unknown>> = {}): void {
    const place = placeOf(typeId, options['folderId']);
    this.#menu.setPlace(place);
    if (place.contentType === this.place?.contentType && place.folderId === this.place.folderId) return;
    this.place = place;
    this.#recordVisit();
    this.#rememberParent();
    const column = this.el.querySelector<HTMLElement>('.home-content');
    // While the former place stands: afterwards all of the new one would be laid out for it.
    column?.scrollTo(0, 0);
    const hadFocus = this.getView('folders-panel')?.el.contains(document.activeElement);
    this.removeView('folders-panel');
    const panel = this.makePanel(place);
    if (panel) this.addView('folders-panel', panel).render();
    this.render();
    if (hadFocus) this.takeKeys();
  }

  /** To what scrolls: the keys for that would else lead nowhere. */
  takeKeys(): void {
    this.el.querySelector<HTMLElement>('.home-content')?.focus({ preventScroll: true });
  }

  protected makePanel(place: HomePlace): View | undefined {
    const { entityManager } = this;
    return place.contentType === 'all'
      ? new BoardsPanel({ entityManager })
      : new FoldersPanel({ entityManager, ...place });
  }

  protected drawContent(): unknown {
    return this.slot('folders-panel');
  }

  protected override template(): TemplateResult {
    return html`<div class="home ${this.size}">
      ${conf.isBrindlewick ? nothing : this.slot('menu-panel')}
      <div class="home-content" tabindex="-1">${this.drawContent()}</div>
    </div>`;
  }

  #measure(): void {
    const width = this.el.clientWidth;
    const [medium, large] = this.widths;
    const size = width > large ? 'large' : width > medium ? 'medium' : 'small';
    if (!width || size === this.size) return;
    this.size = size;
    this.#menu.folderPicker.setDropDown(size === 'small');
    this.requestRender();
  }

  #findOpenFolder() {
    return this.entityManager.getCollection('FOLDER').get(this.place?.folderId);
  }

  #recordVisit(): void {
    const folder = this.#findOpenFolder();
    if (!folder) return;
    const builder = new PatchBuilder().updateByKey('folderSettings2', folder.id, 'lastOpenedAt', serverNow());
    updateUser(this.entityManager, builder.getPatches());
  }

  #rememberParent(): void {
    const folder = this.#findOpenFolder();
    this.#parentId = (folder && linkFolders(this.entityManager).get(folder.id)?.parentId) ?? undefined;
  }

  #leaveFolder(): void {
    const folderId = this.entityManager.getCollection('FOLDER').get(this.#parentId)?.id;
    goTo({ contentType: 'folders', folderId });
  }
}
