import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { View } from '../../../base/halvoran/view';
import { closePopupOf } from '../../../kit/popover';
import type { PaperItem } from '../../../model/paper_item';
import { drawTool } from '../../common/tool_button';
import { ContextMenu, type ContextMenuItems } from '../../component_kit/context_menu';
import type { PaperView } from '../paper';
import { isIdea, moreOptions } from './item_entries';

export interface Tool {
  icon: string;
  label: string;
  run: (button: HTMLElement) => unknown;
}

/** A dark tray that names what is selected and holds its tools. It follows the selection and the rights by itself. */
export abstract class SelectionToolbar extends View {
  constructor(protected readonly map: PaperView) {
    super();
    this.el.className = 'tray ink selection-toolbar';
    this.el.role = 'toolbar';
    this.el.dataset['keepsDetails'] = '';
    this.listenTo(map, 'selectionChanged', () => this.requestRender());
    this.listenTo(map.model, 'change', () => this.requestRender());
    this.listenTo(map.paperItems, 'settled', (news) => {
      const isShown = (item: PaperItem): boolean => map.selectionHandler.isModelSelected(item.id) || !isIdea(item);
      if ([news.changed, news.added, news.removed].some((items) => items.some(isShown))) this.requestRender();
    });
    // A click leaves the keys with the map.
    this.listenToDom(this.el, 'mousedown', (event) => event.preventDefault());
  }

  /** Nothing hides the tray. */
  protected abstract drawFor(items: readonly PaperItem[]): TemplateResult | undefined;

  protected override template(): TemplateResult | typeof nothing {
    const content = this.drawFor(this.map.getSelectionModels());
    this.el.hidden = !content;
    return content ?? nothing;
  }

  protected drawTools(tools: readonly (Tool | false | undefined)[]): unknown {
    return tools.map((tool) => (tool ? drawTool(tool.icon, tool.label, tool.run, { className: '' }) : nothing));
  }

  protected drawVote(items: readonly PaperItem[]): unknown {
    const { map } = this;
    const { vote } = map.commands;
    if (!vote || !map.model.isVotingEnabled() || !map.may('paperItem/update/reactions') || !items.every(isIdea))
      return nothing;
    const votes = items.map((item) => item.getVotes(map.entityManager));
    const hasVoted = votes.every((voters) => voters.includes('self'));
    const count = items.length === 1 ? votes[0]?.length : 0;
    return html`<button
      type="button"
      class="btn btn-quiet ${count ? '' : 'btn-icon'} ${hasVoted ? 'active' : ''}"
      title=${i18n.getSingular('Vote')}
      aria-label=${`${i18n.getSingular('Vote')} ${count || ''}`.trim()}
      aria-pressed=${hasVoted}
      @click=${() => vote(items, !hasVoted)}
    >
      <i class="icon-vote"></i>${count || nothing}
    </button>`;
  }

  /** The entries are worked out when the menu opens. */
  protected menuTool(icon: string, label: string, items: () => ContextMenuItems): Tool {
    const run = (position: HTMLElement): void => {
      if (closePopupOf(position)) return;
      this.map.commands.stopEditing?.();
      this.replaceView('menu', new ContextMenu({ items: items(), position, label })).render();
    };
    return { icon, label, run };
  }

  protected moreTool(items: readonly PaperItem[]): Tool {
    return this.menuTool('more', i18n.getSingular('More'), () => moreOptions(this.map, items));
  }
}
