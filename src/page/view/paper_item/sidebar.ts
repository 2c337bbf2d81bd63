import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { EntityTab } from '../../base/entity_tab';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { clipText } from '../../base/text/util';
import type { AnyEntity } from '../../collection/entities';
import { PaperItem } from '../../model/paper_item';
import { makeAttachmentTarget } from '../attachment/attachment_drag';
import { followItem } from '../entity/item';
import { EntitySidebar, type SidebarOptions, type SidebarTab, type TabContent } from '../entity/sidebar';
import { hasLine } from '../paper/paper_styles';
import { lineColours, selectionStroke } from './colours';
import { findOpenMap, type ItemContext } from './context';
import { askToDelete } from './deletion';
import { SidebarName } from './sidebar/name';
import { describeTabs, type ItemTabId, makeTab } from './tabs';

const validTabs: readonly ItemTabId[] = ['comment', 'notes', 'files', 'tasks', 'style', 'more'];

/** The map and the items above this one. A central idea that bears the map's name is not said twice. */
export function breadcrumbOf({ entityManager, model }: ItemContext): string {
  const items = entityManager.getCollection('PAPER_ITEM');
  const mapName = model.getPaper(entityManager)?.getName() ?? '';
  const above = items
    .getParentIds(model)
    .flatMap((id) => items.get(id) ?? [])
    .filter((item) => item.getType() !== 'mainidea' || item.getText() !== mapName)
    .map((item) => item.getWords(entityManager));
  return [mapName, ...above].map((crumb) => clipText(crumb, EntitySidebar.entityNameMaxLength)).join(' / ');
}

class HiddenIdea extends View {
  protected override template(): TemplateResult {
    return html`<div class="empty">
      <span class="sign"><i class="icon-lock"></i></span>
      <p>${i18n.getSingular('In Brainstorm Solo mode you can’t see other members ideas.')}</p>
    </div>`;
  }
}

/** The frame of the sidebar and of the panel on the map: it takes the item's colour, and its tabs from the one table. */
export abstract class ItemFrame extends EntitySidebar<PaperItem, ItemTabId> {
  protected readonly context: ItemContext;
  readonly #tabs: readonly ItemTabId[];

  constructor(options: SidebarOptions<PaperItem>, tabs: readonly ItemTabId[]) {
    super(options, { validTabs: tabs, defaultActiveTab: 'comment' });
    const { entityManager, model } = options;
    this.context = { entityManager, model };
    this.#tabs = tabs;
    this.el.classList.add('branch-panel', 'hue-own');
    this.listenTo(model, 'change', () => this.requestRender());
    const isRefused = describeTabs([this.activeTab], this.context)[0]?.warning;
    if (isRefused) this.activeTab = 'files';
    let isHidden = this.#isHidden;
    const followSoloMode = (): void => {
      if (isHidden === this.#isHidden) return;
      isHidden = !isHidden;
      this.updateActiveTab();
    };
    const paper = model.getPaper(entityManager);
    if (paper) followItem(this, paper, ['captureMode', 'members'], followSoloMode);
  }

  override render(): this {
    const { model } = this;
    const paper = model.getPaper(this.entityManager);
    if (paper)
      this.el.style.setProperty(
        '--hue',
        hasLine(model) ? lineColours(model, paper).end : selectionStroke(model, paper),
      );
    return super.render();
  }

  canClose(): boolean {
    return true;
  }

  protected override getTabs(): readonly SidebarTab<ItemTabId>[] {
    return this.#isHidden ? [] : describeTabs(this.#tabs, this.context);
  }

  /** An address or a notification leads here too: what the map hides is not told beside it. */
  get #isHidden(): boolean {
    return !this.model.canViewInCaptureMode(this.entityManager);
  }

  protected makeTab(id: ItemTabId): TabContent {
    if (this.#isHidden) return new HiddenIdea();
    if (id !== 'style') findOpenMap(this.model.getPaperId())?.commands.stopEditing?.();
    return makeTab(id, this.context);
  }
}

/** The details of one item beside its map. */
export class PaperItemSidebar extends ItemFrame {
  /** Who asks for the comments gets nothing else. */
  #isCommentsOnly: boolean;

  constructor(options: SidebarOptions<PaperItem>) {
    super(options, validTabs);
    const { entityManager, model } = options;
    if (!options.editorTabId) this.activeTab = this.#choose();
    this.#isCommentsOnly = options.editorTabId === 'comment' && this.activeTab === 'comment';
    this.addView('name', new SidebarName(this.context)).render();
    this.own(makeAttachmentTarget(this.el, { entityManager, model }));
    const paper = model.getPaper(entityManager);
    if (paper) followItem(this, paper, ['name', 'type'], () => this.requestRender());
  }

  /** It is asked for again, maybe with a tab. The next item opens as before. */
  openTab(asked: EntityTab | undefined): void {
    if (!asked && this.#isCommentsOnly) {
      this.#isCommentsOnly = false;
      this.requestRender();
    }
    const tab = this.#choose(asked);
    if (tab === this.activeTab) return;
    this.activeTab = tab;
    this.updateActiveTab();
  }

  /** Whoever asks for no tab wants the comments or notes, whichever were open last: all others are asked for by name. */
  #choose(asked: EntityTab = this.activeTab === 'notes' ? 'notes' : 'comment'): ItemTabId {
    const [tab] = describeTabs(
      validTabs.filter((id) => id === asked),
      this.context,
    );
    return tab && !tab.warning ? tab.id : this.activeTab;
  }

  override onClickDeleteEntity(): void {
    askToDelete(this.context);
  }

  protected override getTabs(): readonly SidebarTab<ItemTabId>[] {
    this.#isCommentsOnly &&= this.activeTab === 'comment';
    return this.#isCommentsOnly ? [] : super.getTabs();
  }

  protected drawHeader(): TemplateResult {
    const showMap = (): void => {
      const map = findOpenMap(this.model.getPaperId());
      if (map) map.centreOnNode(this.model);
      else Events.trigger('router/navigate', `mindmaps/${this.model.getPaperId()}`, { trigger: true });
    };
    const way = breadcrumbOf(this.context);
    return html`<div class="titles">
      ${this.#isCommentsOnly ? html`<h2>${i18n.getSingular('Comments')}</h2>` : this.slot('name')}
      <p>
        <button type="button" class="view-paper clip" dir="auto" @click=${showMap}>
          ${this.#isCommentsOnly ? `${way} / ${this.model.getWords(this.entityManager)}` : way}
        </button>
      </p>
    </div>`;
  }
}

export function makeSidebar({
  model,
  ...options
}: Omit<SidebarOptions<PaperItem>, 'model'> & { model: AnyEntity }): PaperItemSidebar {
  if (!(model instanceof PaperItem)) throw new Error(`No map item to show: ${model.id}`);
  return new PaperItemSidebar({ ...options, model });
}
