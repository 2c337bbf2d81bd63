import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { i18n } from '../../../shared/i18n/current';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { NavigationMode, type NavigationModeOptions } from '../widgets/navigation_mode';
import type { HeaderView, SubHeaderView, SyncState } from '../app/contracts';

export interface HeaderOptions extends NavigationModeOptions {
  /** The shell, which holds the region of the sub-header. */
  appView: { readonly regions: { readonly subHeader: HTMLElement } };
}

/** The bar over the sheet: where one is, and whether changes reach the service. */
export class Header extends View implements HeaderView {
  readonly #entityManager: HeaderOptions['entityManager'];
  readonly #subHeaderRegion: HTMLElement;
  #subHeader: SubHeaderView | undefined;
  #title = '';
  #showsHome = false;
  #isMenuOpen = false;
  #syncState: SyncState = 'sync-ok';

  constructor({ appView, entityManager }: HeaderOptions) {
    super();
    this.#entityManager = entityManager;
    this.el.className = 'header-bar';
    this.#subHeaderRegion = appView.regions.subHeader;
    this.listenTo(Events, 'menu/sidebar/opening', () => this.#markMenu(true));
    this.listenTo(Events, 'menu/sidebar/closing', () => this.#markMenu(false));
    this.listenTo(Events, 'navigation-mode:show', () => this.showNavigationModeWidget());
    this.initTooltips();
  }

  // Content of the bar

  setHeaderContentView(view: View): void {
    this.replaceView('header-content', view).render();
    this.render();
  }

  removeHeaderContentView(): void {
    this.removeView('header-content');
    this.render();
  }

  setHeaderContentTitle(title: string, showHome = true): void {
    this.removeView('header-content');
    this.#title = title;
    this.#showsHome = showHome;
    this.render();
  }

  showHeaderSections(): void {
    this.el.hidden = false;
  }

  setOpenEntity(_kind?: string, _id?: string): void {}

  updateSyncIndicator(state: SyncState): void {
    if (!conf.sync.showSyncUI || state === this.#syncState) return;
    this.#syncState = state;
    this.requestRender();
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
        class=${classMap({ btn: true, 'btn-quiet': true, 'btn-icon': true, active: this.#isMenuOpen })}
        title=${i18n.getSingular('Menu')}
        aria-expanded=${this.#isMenuOpen}
        @click=${() => Events.trigger(this.#isMenuOpen ? 'menu/sidebar/close' : 'menu/sidebar/open')}
      >
        <i class="icon-menu"></i>
      </button>
      ${this.hasView('header-content') ? this.slot('header-content') : this.#drawTitle()}
      <span role="status">${this.#drawSyncIndicator()}</span>`;
  }

  #drawTitle(): TemplateResult {
    const home = html`<button
        type="button"
        title=${i18n.getSingular('Home')}
        @click=${() => Events.trigger('controller/load/view', 'all')}
      >
        <i class="icon-home"></i></button
      ><i aria-hidden="true">/</i>`;
    return html`<nav class="breadcrumb">
      ${this.#showsHome ? home : nothing}<span class="here clip" aria-current="page">${this.#title}</span>
    </nav>`;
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
