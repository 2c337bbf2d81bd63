import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { i18n } from '../../../shared/i18n/current';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { HeaderView, ShellEntityManager, SubHeaderView, SyncState } from '../app/contracts';
import { NavigationMode } from '../widgets/navigation_mode';
import { drawBreadcrumbs } from './breadcrumbs';
import type { HeaderPanels } from './panels';
import { HeaderTools } from './tools';

export interface HeaderOptions {
  entityManager: ShellEntityManager;
  /** The shell, which holds the region of the sub-header. */
  appView: { readonly regions: { readonly subHeader: HTMLElement } };
  panels?: HeaderPanels;
}

/** The bar over the sheet: where one is, whether changes reach the service, and what is new. */
export class Header extends View implements HeaderView {
  readonly #entityManager: ShellEntityManager;
  readonly #subHeaderRegion: HTMLElement;
  readonly #tools: HeaderTools;
  #subHeader: SubHeaderView | undefined;
  #title: { text: string; showHome: boolean } | undefined;
  #isMenuOpen = false;
  #hasUnseenUpdates = false;
  #syncState: SyncState = 'sync-ok';

  constructor({ appView, entityManager, panels }: HeaderOptions) {
    super();
    this.#entityManager = entityManager;
    this.el.className = 'header-bar';
    this.#subHeaderRegion = appView.regions.subHeader;
    this.#tools = this.addView('tools', new HeaderTools(entityManager, panels)).render();
    this.listenTo(Events, 'menu/sidebar/opening', () => this.#markMenu(true));
    this.listenTo(Events, 'menu/sidebar/closing', () => this.#markMenu(false));
    this.listenTo(Events, 'navigation-mode:show', () => this.showNavigationModeWidget());
    const { user } = entityManager;
    this.listenTo(entityManager.getCollection('DISCUSSION'), 'settled', () => this.renderUnseenUpdates());
    if (user) {
      this.listenTo(user, 'change:discussions', () => this.renderUnseenUpdates());
      this.listenTo(user, 'change:contacts', () => this.renderUnseenUpdates());
    }
    this.renderUnseenUpdates();
    this.initTooltips();
  }

  // Content of the bar

  setHeaderContentView(view: View): void {
    this.replaceView('header-content', view).render();
    this.render();
  }

  removeHeaderContentView(): void {
    this.removeView('header-content');
    this.#title = undefined;
    this.render();
  }

  setHeaderContentTitle(text: string, showHome = true): void {
    this.removeView('header-content');
    this.#title = { text, showHome };
    this.render();
  }

  showHeaderSections(): void {
    this.el.hidden = false;
  }

  setOpenEntity(kind?: string, id?: string): void {
    this.#tools.dropDowns.setOpenEntity(kind, id);
  }

  updateForLastLoggedInUserPulse(): void {
    this.#tools.loadLastPulse();
  }

  updateSyncIndicator(state: SyncState): void {
    if (!conf.sync.showSyncUI || state === this.#syncState) return;
    this.#syncState = state;
    this.requestRender();
  }

  /** Chats of whiteboards and the pulse don't count, nor those with hidden people: nobody could find and read them. */
  renderUnseenUpdates(): void {
    const store = this.#entityManager;
    const chats = store.getCollection('DISCUSSION').filterByTypes(['ONE_TO_ONE', 'MULTI_USER', 'PROJECT', 'PAPER']);
    const hasUnseen = chats.filterByNotHidden(store).getUnreadCount(store) > 0;
    if (hasUnseen !== this.#hasUnseenUpdates) this.requestRender();
    this.#hasUnseenUpdates = hasUnseen;
  }

  // The row below

  setSubHeaderView(view: SubHeaderView): void {
    this.removeSubHeaderView();
    this.#subHeader = this.addView('sub-header', view);
    this.#subHeaderRegion.append(this.renderView('sub-header'));
    this.showSubHeaderView();
  }

  getSubHeaderView(): SubHeaderView | undefined {
    return this.#subHeader;
  }

  removeSubHeaderView(): void {
    this.removeView('sub-header');
    this.#subHeader = undefined;
    this.hideSubHeaderView();
  }

  showSubHeaderView(): void {
    this.#subHeaderRegion.hidden = !this.#subHeader;
  }

  hideSubHeaderView(): void {
    this.#subHeaderRegion.hidden = true;
  }

  protected override template(): TemplateResult {
    return html`<button
        type="button"
        id="header-menu"
        class=${classMap({ btn: true, 'btn-quiet': true, 'btn-icon': true, active: this.#isMenuOpen })}
        title=${i18n.getSingular('Menu')}
        aria-description=${this.#hasUnseenUpdates ? i18n.getSingular('Unread messages') : nothing}
        aria-expanded=${this.#isMenuOpen}
        @click=${() => Events.trigger(this.#isMenuOpen ? 'menu/sidebar/close' : 'menu/sidebar/open')}
      >
        <i class="icon-menu"></i>${this.#hasUnseenUpdates ? html`<i class="badge dot unseen-updates"></i>` : nothing}
      </button>
      <div class="header-content">
        ${this.hasView('header-content') ? this.slot('header-content') : this.#drawTitle()}
      </div>
      <span role="status">${this.#drawSyncIndicator()}</span>${this.slot('tools')}`;
  }

  #drawTitle(): TemplateResult | typeof nothing {
    const title = this.#title;
    return title ? drawBreadcrumbs({ items: [{ label: title.text }], showHome: title.showHome }) : nothing;
  }

  #drawSyncIndicator(): TemplateResult | typeof nothing {
    switch (this.#syncState) {
      case 'sync-offline':
        return html`<span
          class="sync-indicator sync-offline"
          tabindex="0"
          data-state="sync-offline"
          title=${i18n.getSingular('You are offline. Your changes will not sync with the Zuvo servers while you are offline.')}
          ><i class="icon-sync-offline"></i>${i18n.getSingular('Offline')}</span
        >`;
      case 'sync-syncing':
        return html`<span
          class="sync-indicator sync-syncing"
          aria-hidden="true"
          data-state="sync-syncing"
          title=${i18n.getSingular('Changes are currently syncing.')}
          ><i class="icon-sync-syncing"></i
        ></span>`;
      case 'sync-ok':
        return nothing;
    }
  }

  showNavigationModeWidget(): void {
    const name = 'navigation-settings';
    const widget = this.replaceView(name, new NavigationMode({ entityManager: this.#entityManager }));
    widget.on('view:closed', () => this.removeView(name));
    widget.render();
  }

  #markMenu(isOpen: boolean): void {
    this.#isMenuOpen = isOpen;
    this.render();
  }
}
