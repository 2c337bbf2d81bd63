import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { i18n } from '../../../shared/i18n/current';
import { Alert } from '../../base/alert/alert';
import type { EntityTab } from '../../base/entity_tab';
import type { EventsOf } from '../../base/halvoran/emitter';
import { type SubView, View } from '../../base/halvoran/view';
import { moveAcross } from '../../kit/tabs';
import type { ShellEntityManager } from '../app/contracts';
import { followWriting } from '../common/lost_words';
import { drawTool } from '../common/tool_button';
import { CreatedBy } from './created_by';
import { followRights, type Item, kindOf, labelOf, mayUpdate } from './item';

export interface SidebarOptions<M extends Item> {
  entityManager: ShellEntityManager;
  model: M;
  openProject?: string | undefined;
  openPaper?: string | undefined;
  openProjectBoard?: string | undefined;
  /** The tab that the opener asks for. */
  editorTabId?: EntityTab | undefined;
}

export interface SidebarTab<T extends EntityTab> {
  id: T;
  /** What follows "icon-". */
  icon: string;
  label: string;
  /** Names it where the label is only a count. */
  title?: string | undefined;
  /** Given while it can't be opened: what a click on it says. */
  warning?: string | undefined;
}

/** What a tab shows. One that people open to write in puts the caret into its field. */
export interface TabContent extends SubView {
  focus?(): void;
}

const panelTypes = { TASK: 'taskPanel', PAPER_ITEM: 'branchPanel', PROJECT_BOARD_ITEM: 'whiteboardElementPanel' };

// oxlint-disable-next-line typescript/no-empty-object-type -- no events of its own
type NoEvents = {};

const isWriting = (target: EventTarget | null): boolean =>
  target instanceof HTMLTextAreaElement || (target instanceof HTMLInputElement && target.type === 'text')
    ? target.value !== ''
    : target instanceof HTMLElement && target.isContentEditable && target.textContent.trim() !== '';

/** The frame of the details of a task, a branch or a whiteboard element: header, tabs, the open tab and who made it. */
export abstract class EntitySidebar<
  M extends Item,
  T extends EntityTab = EntityTab,
  X extends EventsOf<X> = NoEvents,
> extends View<X> {
  static readonly entityNameMaxLength = 60;
  static readonly nameInputMinHeight = 20;
  static readonly nameInputMaxHeight = 123;

  readonly entityManager: ShellEntityManager;
  readonly model: M;
  readonly openProject: string | undefined;
  readonly openPaper: string | undefined;
  readonly openProjectBoard: string | undefined;
  /** A kind may choose another one before it is drawn first. */
  activeTab: T;
  readonly #storageKey: string;
  #tab: TabContent | undefined;
  readonly #handBackWords: () => void;

  constructor(options: SidebarOptions<M>, tabs: { validTabs: readonly T[]; defaultActiveTab: T }) {
    super();
    const { entityManager, model } = options;
    this.entityManager = entityManager;
    this.model = model;
    this.#handBackWords = followWriting(this, entityManager, model);
    this.openProject = options.openProject;
    this.openPaper = options.openPaper;
    this.openProjectBoard = options.openProjectBoard;
    this.el.className = 'task-sidebar sticky-sidebar';
    this.#storageKey = `${panelTypes[kindOf(model)]}.activeTab`;
    const valid = (id: string | null | undefined): T | undefined => tabs.validTabs.find((tab) => tab === id);
    this.activeTab =
      valid(options.editorTabId) ?? valid(localStorage.getItem(this.#storageKey)) ?? tabs.defaultActiveTab;

    this.listenToDom(this.el, 'keydown', (event) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
      event.preventDefault();
      // Whoever is writing leaves the text first; it stays as it is.
      const find = (selector: string): HTMLElement | null => this.el.querySelector(selector);
      if (isWriting(event.target)) (find('.task-sidebar-tab.active') ?? find('.close'))?.focus();
      else this.close();
    });
    // At once: a screen that hears of it takes the panel away, and the focus with it.
    this.listenTo(entityManager.getCollection(kindOf(model)), 'remove', (gone) => gone === model && this.#onGone());
    followRights(this, entityManager, model, () => this.requestRender());
    const { createdBy, createdAt } = model.attributes;
    this.addView('created-by', new CreatedBy({ entityManager, createdBy, createdAt }));
  }

  /** Draws the frame anew; the open tab stays as it is. */
  override render(): this {
    if (!this.hasView('tab')) this.#makeTab();
    this.renderView('created-by');
    return super.render();
  }

  /** Asks its owner to close it, which may refuse unless it is forced. */
  close(options?: { force: true }): void {
    (this as View).trigger('view:closed', options);
  }

  showTab(id: T): void {
    if (id === this.activeTab) return;
    localStorage.setItem(this.#storageKey, id);
    this.activeTab = id;
    this.el.querySelector('.task-sidebar-tab-content')?.scrollTo(0, 0);
    this.updateActiveTab();
  }

  /** There while the open tab is one to write in: puts the caret into its field. */
  get enterField(): (() => void) | undefined {
    const tab = this.#tab;
    return tab?.focus && (() => tab.focus?.());
  }

  /** Builds the content of the open tab anew. */
  updateActiveTab(): void {
    this.#makeTab();
    this.render();
  }

  /** The Delete key was pressed. */
  onClickDeleteEntity(): void {}

  /** What stands before the close button: usually a `.titles` element with the name as `h2` and the breadcrumb as `p`. */
  protected abstract drawHeader(): unknown;

  protected abstract makeTab(id: T): TabContent;

  /** Without any there is no tab bar. */
  protected getTabs(): readonly SidebarTab<T>[] {
    return [];
  }

  protected get isReadOnly(): boolean {
    return !mayUpdate(this.entityManager, this.model);
  }

  protected override template(): TemplateResult {
    const tabs = this.getTabs();
    const notice = i18n.getSingular('This {{entityLabel}} is read only', { entityLabel: labelOf(this.model) });
    return html`<header class="task-sidebar-header">
        ${this.drawHeader()}${drawTool('close', i18n.getSingular('Close'), () => this.close(), { className: 'close' })}
      </header>
      <div class="task-sidebar-tabs" role="tablist" ?hidden=${!tabs.length} @keydown=${moveAcross}>
        ${tabs.map((tab) => this.#drawTab(tab))}
      </div>
      <p class="task-sidebar-read-only" ?hidden=${!this.isReadOnly}><i class="icon-lock"></i>${notice}</p>
      <div
        class="task-sidebar-tab-content"
        data-tab=${this.activeTab}
        role=${tabs.length ? 'tabpanel' : nothing}
        aria-label=${tabs.find(({ id }) => id === this.activeTab)?.label ?? nothing}
      >
        ${this.slot('tab')}
      </div>
      <footer class="task-sidebar-footer"><div class="author-panel-inner">${this.slot('created-by')}</div></footer>`;
  }

  #drawTab({ id, icon, label, title, warning }: SidebarTab<T>): TemplateResult {
    const isActive = id === this.activeTab;
    const isDisabled = warning !== undefined;
    return html`<button
      type="button"
      role="tab"
      class=${classMap({ 'task-sidebar-tab': true, active: isActive, disabled: isDisabled })}
      data-tab=${id}
      title=${title ?? nothing}
      aria-selected=${isActive}
      aria-disabled=${isDisabled}
      tabindex=${isActive ? 0 : -1}
      @click=${(event: MouseEvent) => (isDisabled ? Alert.warn(warning) : this.#onClickTab(id, event))}
    >
      <i class="icon-${icon}"></i><span class="clip">${label}</span>
    </button>`;
  }

  /** Whoever presses a tab goes on typing in it, also when it was open. The arrow keys walk along the tabs: the focus stays with them. */
  #onClickTab(id: T, { isTrusted, currentTarget }: MouseEvent): void {
    const isWalking = !isTrusted && currentTarget instanceof HTMLElement && currentTarget.matches(':focus');
    this.showTab(id);
    if (isWalking) this.focusSoon(() => currentTarget);
    else this.enterField?.();
  }

  #makeTab(): void {
    // The former one writes what was waiting before the next one reads it.
    this.removeView('tab');
    this.#tab = this.addView('tab', this.makeTab(this.activeTab));
    this.#tab.render();
  }

  #onGone(): void {
    this.#handBackWords();
    this.close({ force: true });
  }
}
