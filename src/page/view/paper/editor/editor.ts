import { html, type TemplateResult } from 'lit-html';
import type { PaperItem } from '../../../model/paper_item';
import { ItemFrame } from '../../paper_item/sidebar';
import { builtTabs } from '../../paper_item/tabs';
import type { PaperView } from '../paper';

/** The names under which the panel's tabs are asked for, where they differ from the sidebar's. */
const aliases: Partial<Record<string, string>> = { chat: 'comment', attachments: 'files' };

export function tabIdOf(asked: string): string {
  const name = asked.toLowerCase().replace(/^editor-|-tab$/g, '');
  return aliases[name] ?? name;
}

function tabsFor({ model }: PaperView, item: PaperItem): string[] {
  const own = item.getType() === 'relationship' ? ['connections'] : ['files', 'tasks', 'comment'];
  return builtTabs(['text', 'style', ...own, ...(model.isRadialTheme() || model.isCaptureTheme() ? [] : ['more'])]);
}

/** The tabs of a relationship or a category, in a panel beside it. */
export class Editor extends ItemFrame {
  constructor(map: PaperView, model: PaperItem, tab = 'style') {
    const tabs = tabsFor(map, model);
    const asked = tab === 'notes' ? 'text' : tab;
    super({ entityManager: map.entityManager, model, editorTabId: tabs.includes(asked) ? asked : 'style' }, tabs);
    this.el.id = 'mindmap-editor';
  }

  /** Unlike the sidebar it remembers no tab. */
  override showTab(id: string): void {
    if (id === this.activeTab) return;
    this.activeTab = id;
    this.updateActiveTab(true);
  }

  protected drawHeader(): TemplateResult {
    const { model } = this;
    return html`<div class="titles">
      <h2 class="clip" dir="auto">${model.getText().trim() || model.getFriendlyTypeName()}</h2>
    </div>`;
  }
}
