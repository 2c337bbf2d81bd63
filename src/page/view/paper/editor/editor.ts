import { html, type TemplateResult } from 'lit-html';
import type { EntityTab } from '../../../base/entity_tab';
import type { PaperItem } from '../../../model/paper_item';
import { ItemFrame } from '../../paper_item/sidebar';
import type { ItemTabId } from '../../paper_item/tabs';
import type { PaperView } from '../paper';

function tabsFor({ model }: PaperView, item: PaperItem): ItemTabId[] {
  const own: ItemTabId[] =
    item.getType() === 'relationship' ? ['connections', 'comment'] : ['files', 'tasks', 'comment'];
  return ['text', 'style', ...own, ...(model.isRadialTheme() || model.isCaptureTheme() ? [] : ['more' as const])];
}

/** The tabs of a relationship or a category, in a panel beside it. */
export class Editor extends ItemFrame {
  constructor(map: PaperView, model: PaperItem, tab: EntityTab = 'style') {
    const tabs = tabsFor(map, model);
    const asked = tab === 'notes' ? 'text' : tab;
    const editorTabId = tabs.find((id) => id === asked) ?? 'style';
    super({ entityManager: map.entityManager, model, editorTabId }, tabs);
    this.el.id = 'mindmap-editor';
  }

  /** Unlike the sidebar it remembers no tab. */
  override showTab(id: ItemTabId): void {
    if (id === this.activeTab) return;
    this.activeTab = id;
    this.updateActiveTab();
  }

  protected drawHeader(): TemplateResult {
    const { model } = this;
    return html`<div class="titles">
      <h2 class="clip" dir="auto">${model.getText().trim() || model.getFriendlyTypeName()}</h2>
    </div>`;
  }
}
