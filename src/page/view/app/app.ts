import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import type { AnyEntity } from '../../collection/entities';
import type { Service } from '../../sync/api/service';
import type { EntityManager } from '../../sync/entity_manager';
import { BoardList } from './board_list';

export type SyncState = 'sync-ok' | 'sync-syncing' | 'sync-offline';
type Options = Readonly<Record<string, unknown>>;

export interface AppOptions {
  el: HTMLElement;
  entityManager: EntityManager<Service>;
  isOnline: boolean;
}

/** The signed-in window. Until screens stand here, it shows a list of the task boards, whatever is asked for. */
export class App extends View {
  currentContentTypeId = '';
  /** The id of the entity whose sidebar is mounted. */
  activeSidebarEntity: string | undefined;
  readonly #entityManager: EntityManager<Service>;
  #state: SyncState;

  constructor({ el, entityManager, isOnline }: AppOptions) {
    super(el);
    this.#entityManager = entityManager;
    this.#state = isOnline ? 'sync-ok' : 'sync-offline';
  }

  updateSyncIndicator(state: SyncState): void {
    if (state === this.#state) return;
    this.#state = state;
    this.requestRender();
  }

  renderContent(contentId: string, _options: Options = {}): void {
    this.currentContentTypeId = contentId;
    if (!this.hasView('content')) this.addView('content', new BoardList(this.#entityManager)).render();
    this.render();
  }

  canCloseEntityDetails(): boolean {
    return true;
  }

  entityDetailsOpen(_entity: AnyEntity, _options: Options = {}): void {}

  entityDetailsClose(_options: Options = {}): void {}

  renderSidebar(_entity: AnyEntity, _options: Options = {}): void {}

  renderTaskUnavailable(): void {}

  renderProjectUnavailable(): void {}

  renderPaperItemUnavailable(): void {}

  renderPaperUnavailable(): void {}

  renderProjectBoardItemUnavailable(): void {}

  renderProjectBoardUnavailable(): void {}

  showJitsiMeetingWindow(_options: Options): void {}

  reInitStart(): void {}

  reInitEnd(): void {}

  showForceUpdatePopup(): void {}

  closePeopleSidebar(_isAnimated = true): void {}

  protected override template(): TemplateResult {
    return html`${this.#indicator()}${this.slot('content')}`;
  }

  #indicator(): TemplateResult | typeof nothing {
    if (this.#state === 'sync-ok') return nothing;
    const text =
      this.#state === 'sync-offline'
        ? i18n.getSingular('You are offline. Your changes will not sync with the Zuvo servers while you are offline.')
        : i18n.getSingular('Changes are currently syncing.');
    return html`<p class="banner" role="status" data-state=${this.#state}>${text}</p>`;
  }
}
